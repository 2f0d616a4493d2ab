// Reads the inspector's windows as those do who sit in front of them: by the letters that were drawn last.
#pragma once

#include <imgui.h>

#include <algorithm>
#include <span>
#include <string>
#include <vector>

struct ShownWords {
    std::string text;
    ImVec2 place;  // of its first letter
};

// Letters are recognised by their place in the picture that has all of them.
class Alphabet {
    static constexpr int corners = 4;
    std::string letters = "!";  // twice, to see how far it is from one to the next
    ImDrawList sample{ImGui::GetDrawListSharedData()};

public:
    float width = 0;

    Alphabet()
    {
        for (char letter = '!'; letter <= '~'; ++letter) letters += letter;
        sample._ResetForNewFrame();
        sample.PushClipRectFullScreen();
        sample.AddText({}, ~0u, letters.c_str());
        width = sample.VtxBuffer[corners].pos.x - sample.VtxBuffer[0].pos.x;
    }

    // The letter whose upper left corner this is, and where it stands in its line; 0 for what is no letter.
    char recognise(const ImDrawVert& corner, ImVec2& place) const
    {
        for (int i = 1; i < int(letters.size()); ++i) {
            const auto& [position, texel, color] = sample.VtxBuffer[corners * i];
            if (texel.x != corner.uv.x || texel.y != corner.uv.y) continue;
            place = {corner.pos.x - position.x + width * float(i), corner.pos.y - position.y};
            return letters[std::size_t(i)];
        }
        return 0;
    }
};

// What is whole in sight. The windows in front come last.
inline std::vector<ShownWords> readWindows()
{
    const Alphabet alphabet;
    std::vector<ShownWords> found;
    ImVec2 next;  // where the last words would go on
    const auto read = [&](const ImDrawVert& corner, const ImVec4& sight) {
        ImVec2 place;
        const char letter = alphabet.recognise(corner, place);
        if (!letter || place.y < sight.y || place.y + ImGui::GetFontSize() > sight.w) return;
        const float spaces = (place.x - next.x) / alphabet.width;
        if (found.empty() || place.y != next.y || (spaces != 0 && spaces != 1)) found.push_back({"", place});
        else if (spaces == 1) found.back().text += ' ';
        found.back().text += letter;
        next = {place.x + alphabet.width, place.y};
    };
    const ImDrawData& drawn = *ImGui::GetDrawData();
    for (int i = 0; i < drawn.CmdListsCount; ++i) {
        const ImDrawList& list = *drawn.CmdLists[i];
        std::vector<bool> isRead(std::size_t(list.VtxBuffer.Size));  // triangles share corners
        for (const ImDrawCmd& command : list.CmdBuffer)
            for (const ImDrawIdx index : std::span(list.IdxBuffer.Data + command.IdxOffset, command.ElemCount)) {
                const std::size_t corner = command.VtxOffset + index;
                if (!isRead[corner]) read(list.VtxBuffer[int(corner)], command.ClipRect);
                isRead[corner] = true;
            }
    }
    return found;
}
