/*
 * Keeps the bytes of all copies in one vector and notes each by its offset, which stays right when
 * the vector grows; spans from find do not.
 */
#include "renderer/record/framebuffers/ram_copies.h"

#include <algorithm>

namespace Vantor {

void RdramCopyBuffer::clear()
{
    content.clear();
    copies.clear();
}

void RdramCopyBuffer::append(u32 pair, u32 address, std::span<const u8> bytes)
{
    copies.push_back({pair, address, content.size(), bytes.size()});
    content.insert(content.end(), bytes.begin(), bytes.end());
}

std::span<const u8> RdramCopyBuffer::find(u32 pair, u32 address) const
{
    // From the back, so the newest wins: with pairs 1 and 3 stored, pair 2 gets that of pair 1.
    const auto found = std::find_if(copies.rbegin(), copies.rend(),
                                    [&](const Copy& copy) { return copy.address == address && copy.pair <= pair; });
    return found == copies.rend() ? std::span<const u8>{} : std::span(content).subspan(found->offset, found->size);
}

}
