// The console's rumble motor knows only on and off, and takes its time to follow. A PC's motors are told a strength.
#pragma once

#include <cstdint>

namespace zarninput {

class Motor {
    float level = 0;

public:
    bool is_on = false;

    void advance();  // by one retrace
    std::uint16_t intensity() const;
};

}
