#include "app/host/scripts.h"

#include "base/log.h"

#include <algorithm>
#include <cmath>
#include <fstream>

namespace dravik {

static f32 sound_stick(f32 value) { return std::isfinite(value) ? std::clamp(value, -1.0f, 1.0f) : 0; }

void Script::load(const char* option, const std::string& path)
{
    std::ifstream file(path);
    if (!file) {
        base::log("%s: can't open %s", option, path.c_str());
        return;
    }
    int number = 0;
    for (std::string text; std::getline(file, text);) {
        ++number;
        if (text.find_first_not_of(" \t\r") == text.npos || text[0] == '#') continue;
        ScriptLine line{};
        if (std::sscanf(text.c_str(), "%lf %x %f %f", &line.time, &line.buttons, &line.stick_x, &line.stick_y) < 2) {
            base::log("%s: line %d of %s is no input", option, number, path.c_str());
            continue;
        }
        line.stick_x = sound_stick(line.stick_x);
        line.stick_y = sound_stick(line.stick_y);
        lines.push_back(line);
    }
}

const ScriptLine* Script::active_line(f64 seconds) const
{
    const auto is_due = [=](const ScriptLine& line) { return seconds >= 0 && line.time <= seconds; };
    const auto line = std::find_if(lines.rbegin(), lines.rend(), is_due);
    return line == lines.rend() ? nullptr : &*line;
}

void ScriptClock::start_once()
{
    Clock::rep not_started = 0;
    start.compare_exchange_strong(not_started, Clock::now().time_since_epoch().count());
}

f64 ScriptClock::seconds() const
{
    const Clock::rep begin = start;
    if (begin == 0) return -1;
    return std::chrono::duration<f64>(Clock::now().time_since_epoch() - Clock::duration(begin)).count();
}

}
