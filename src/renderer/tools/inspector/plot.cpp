/*
 * Draws frame times as coloured lines over a labelled grid, with a legend whose boxes switch lines
 * on and off. Line i belongs to history i throughout, so there must be at least as many histories
 * as lines. The legend comes last, so a click changes the plot from the next frame on.
 */
#include "renderer/tools/inspector/plot.h"

#include <algorithm>
#include <cmath>
#include <imgui.h>

namespace Vantor {

static ImU32 colorOfLine(std::size_t line, std::size_t count) { return ImColor::HSV(float(line) / float(count), 0.65f, 1); }

static void drawLegend(std::span<PlottedLine> lines)
{
    const float end = ImGui::GetWindowPos().x + ImGui::GetWindowContentRegionMax().x;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        const float width = ImGui::CalcTextSize(lines[i].name).x + ImGui::GetFrameHeight() + 16;
        // A box stays in the row only if it would end before the window's content does.
        if (i > 0 && ImGui::GetItemRectMax().x + width < end) ImGui::SameLine();
        ImGui::PushStyleColor(ImGuiCol_CheckMark, colorOfLine(i, lines.size()));
        ImGui::Checkbox(lines[i].name, &lines[i].isShown);
        ImGui::PopStyleColor();
    }
}

// As high as what is shown, in steps that people can read.
static float findTop(std::span<const PlottedLine> lines, std::span<const FrameTimeHistory> histories)
{
    double highest = 20;
    for (std::size_t i = 0; i < lines.size(); ++i)
        if (lines[i].isShown) highest = std::max(highest, std::ranges::max(histories[i].samples));
    // Rounds up to full tens: 23.4 becomes 30. Starting from 20 keeps the result above zero, and
    // drawPlot divides by it.
    return std::ceil(float(highest) / 10) * 10;
}

void drawPlot(const char* title, std::span<PlottedLine> lines, std::span<const FrameTimeHistory> histories)
{
    constexpr float height = 220;
    constexpr int steps = 4;
    ImGui::TextUnformatted(title);
    const ImVec2 start = ImGui::GetCursorScreenPos(), size(ImGui::GetContentRegionAvail().x, height);
    ImGui::Dummy(size);
    ImDrawList& list = *ImGui::GetWindowDrawList();
    list.AddRectFilled(start, {start.x + size.x, start.y + size.y}, ImGui::GetColorU32(ImGuiCol_FrameBg));
    const float top = findTop(lines, histories);
    for (int step = 0; step <= steps; ++step) {
        const float y = start.y + size.y * float(steps - step) / steps;
        char label[32];
        std::snprintf(label, sizeof label, "%.1f ms", top * float(step) / steps);
        list.AddLine({start.x, y}, {start.x + size.x, y}, ImGui::GetColorU32(ImGuiCol_Border));
        // The lowest label stands above its line, to stay inside the plot; the others hang below
        // theirs.
        list.AddText({start.x + 4, step ? y + 2 : y - ImGui::GetTextLineHeight() - 2},
                     ImGui::GetColorU32(ImGuiCol_TextDisabled), label);
    }
    for (std::size_t i = 0; i < lines.size(); ++i) {
        if (!lines[i].isShown) continue;
        // The samples form a ring. With four of them and oldest at 2, they are read as 2, 3, 0, 1
        // from left to right.
        const auto& [samples, oldest] = std::tie(histories[i].samples, histories[i].index);
        std::vector<ImVec2> points;
        for (std::size_t k = 0; k < samples.size(); ++k)
            points.emplace_back(start.x + size.x * float(k) / float(samples.size() - 1),
                                start.y + size.y * (1 - float(samples[(oldest + k) % samples.size()]) / top));
        list.AddPolyline(points.data(), int(points.size()), colorOfLine(i, lines.size()), ImDrawFlags_None, 1.5f);
    }
    drawLegend(lines);
}

}
