/*
 * Keeps the matrix state that vertices are transformed with, and marks what has to be derived from
 * it again. Loads, pops and inserts change the stacks and set flags; the products and the
 * workload's records follow when the next vertices are loaded. Matrix groups work the same way: a
 * stack with a changed flag, written to the workload on demand.
 */
#include "renderer/record/limits.h"
#include "renderer/record/rsp/rsp.h"

#include <utility>

namespace Vantor {

void RSP::loadMatrix(u32 address, u32 parameters)
{
    if (const auto* const matrix = find<FixedMatrix>(address)) setMatrix(readFixedMatrix(*matrix), address, parameters);
}

void RSP::loadMatrixFloat(u32 address, u32 parameters)
{
    if (const auto* const matrix = find<Matrix>(address)) setMatrix(*matrix, address, parameters);
}

void RSP::setMatrix(const Matrix& matrix, u32 address, u32 parameters)
{
    const bool loads = parameters & constants.loadMatrix;
    // The product depends on both stacks, so it is out of date whichever of them is changed.
    modelViewProjChanged = true;
    if (!(parameters & constants.projectionMatrix)) {
        if (parameters & constants.pushMatrix) modelView.push();
        modelView.top() = {loads ? matrix : matrix * modelView->matrix, address, fromSegmentedMasked(address)};
        return;
    }

    ProjectionLevel& level = projection.top();
    projectionChanged = true;
    level.physicalAddress = fromSegmentedMasked(address);
    if (loads) {
        level.matrix = matrix;
        // A projection that also holds a camera is split in two. Otherwise the whole matrix counts
        // as lens and the view is the identity.
        const bool mixed = Matrix4::needsDecompose(matrix);
        const auto [view, lens] = mixed ? Matrix4::decompose(matrix) : Matrix4::ViewAndProjection{identity, matrix};
        level.view = view;
        level.lens = lens;
    } else {
        level.matrix = matrix * level.matrix;
        Matrix& part = Matrix4::isAffine(matrix) && matrix != identity ? level.view : level.lens;
        part = matrix * part;
    }
}

void RSP::popMatrix(u32 count)
{
    while (count-- && modelView.pop()) modelViewProjChanged = true;
}

void RSP::popProjectionMatrix()
{
    if (projection.pop()) modelViewProjChanged = projectionChanged = true;
}

// The given product replaces the calculated one. Clearing the changed flag keeps
// updateWorldTransform from rebuilding it, and the inserted flag makes that method work out the
// world matrix backwards from it.
void RSP::forceMatrix(u32 address)
{
    const auto* const matrix = find<FixedMatrix>(address);
    if (!matrix) return;
    modelViewProj = readFixedMatrix(*matrix);
    modelViewProjChanged = false;
    modelViewProjInserted = true;
}

// The console keeps three matrices in a row: model view, projection, and their product, to which the offsets refer.
void RSP::insertMatrix(u16 offset, u32 value)
{
    // The sum wraps at 16 bits: offset 0 becomes 128, in the product, and offset 0xFF80 becomes 0,
    // the start of the model view.
    const u32 place = u16(offset + 128);
    if (place >= 3 * sizeof(FixedMatrix)) return;
    if (place >= 128) modelViewProjInserted = true;
    else if (place >= 64) projectionChanged = true;
    Matrix& matrix = place >= 128 ? modelViewProj : place >= 64 ? projection->matrix : modelView->matrix;

    // In each matrix 32 bytes of integer halves precede 32 bytes of fractions. Place 164 is 128 +
    // 32 + 4: a fraction of the product, row 0, columns 2 and 3.
    const bool isFraction = place & 32;
    f32* const elements = &matrix[place >> 3 & 3][place >> 1 & 2];
    const auto set = isFraction ? setMatrixFraction : setMatrixInteger;
    set(elements[0], value >> 16);
    set(elements[1], value);
}

void RSP::rebuildModelViewProjection()
{
    modelViewProj = modelView->matrix * projection->matrix;
    modelViewProjChanged = modelViewProjInserted = false;
}

void RSP::loadExtendedMatrix(u32 address, Matrix RSP::* reference)
{
    const auto* const matrix = find<Matrix>(address);
    if (!matrix) return;
    this->*reference = *matrix;
    extWorldMatrix = extViewMatrix * extProjMatrix;
    // Projections, lights and look-at vectors are written to the workload with these matrices
    // worked in, so their records are stale too.
    projectionChanged = modelViewProjChanged = lightsChanged = lookAtChanged = true;
}

void RSP::Groups::update(Workload& workload)
{
    if (!std::exchange(changed, false)) return;
    index = u32(workload.transformGroups.size());
    workload.transformGroups.push_back(stack.top());
}

void RSP::pushMatrixGroup(bool push, bool isProjection, const TransformGroup& group)
{
    Groups& groups = isProjection ? projectionGroups : modelViewGroups;
    if (push) groups.stack.push();
    groups.stack.top() = group;
    groups.changed = true;
}

// Changes the groups of all matrices that came from an address, if they allow it.
void RSP::editMatrixGroups(u32 address, bool isProjection, const TransformGroup& group)
{
    const auto [first, last] = workload.worldKeyMap.equal_range(fromSegmentedMasked(address));
    for (auto entry = first; entry != last && cursor.spend(cost_of_group_edit); ++entry) {
        const u32 index = entry->second;
        const bool ofProjection = isProjection && index < workload.viewProjGroupIndices.size();
        const auto& indices = ofProjection ? workload.viewProjGroupIndices : workload.worldGroupIndices;
        if (index >= indices.size()) continue;
        TransformGroup& edited = workload.transformGroups[indices[index]];
        // Other values of edit leave a group as it was recorded. An edited one keeps its own id.
        if (edited.edit != 1) continue;
        const u32 id = edited.matrixId;
        edited = group;
        edited.matrixId = id;
    }
}

void RSP::popMatrixGroups(u32 count, bool isProjection)
{
    Groups& groups = isProjection ? projectionGroups : modelViewGroups;
    while (count-- && groups.stack.pop()) groups.changed = true;
}

}
