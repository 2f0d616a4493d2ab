// What the command line can ask of the sound.
#pragma once

#include <string>
#include <string_view>

namespace dravik {

enum class OrvaneMode {
    Default,    // the high-level mixer, in high quality if the player wants it
    Native,     // the same, always at the game's own rate
    Microcode,  // with the signal processor's arithmetic
    Compare,    // the same, and now and then both
};

inline OrvaneMode orvane_mode_named(std::string_view name)
{
    using enum OrvaneMode;
    return name == "native" ? Native : name == "lle" ? Microcode : name == "compare" ? Compare : Default;
}

struct SoundOptions {
    OrvaneMode mode = OrvaneMode::Default;
    std::string audio_dump;   // a file for the game's sound as it arrives; empty for none
    std::string output_dump;  // one for what the device gets
};

}
