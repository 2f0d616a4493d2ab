// How every benchmark says what it has measured: a line of the table that bench/run makes.
#pragma once

#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <string>

// Large numbers need no fractions.
inline std::string number(double value)
{
    const double size = std::abs(value);
    char text[32];
    std::snprintf(text, sizeof text, "%.*f", size >= 100 ? 0 : size >= 10 ? 1 : size >= 0.1 ? 2 : 4, value);
    return text;
}

// What a figure is held against. With a text alone it is only something to compare it with.
struct Limit {
    std::string text;
    double lowest = -HUGE_VAL, highest = HUGE_VAL;
};

inline Limit at_most(double value) { return {"at most " + number(value), -HUGE_VAL, value}; }
inline Limit at_least(double value) { return {"at least " + number(value), value}; }

// A peer that did the same work in the same run.
inline Limit beside(const std::string& peer, double value) { return {peer + ": " + number(value)}; }
inline Limit at_most(double times, const std::string& peer, double value)
{
    return {"at most " + number(times) + " x " + number(value) + " (" + peer + ")", -HUGE_VAL, times * value};
}
inline Limit at_least(double times, const std::string& peer, double value)
{
    return {"at least " + number(times) + " x " + number(value) + " (" + peer + ")", times * value};
}

inline void report(const std::string& what, double figure, const char* unit, const Limit& limit = {})
{
    const bool is_limited = limit.lowest > -HUGE_VAL || limit.highest < HUGE_VAL;
    const bool holds = figure >= limit.lowest && figure <= limit.highest;
    std::printf("%-58s %7s %-5s  %-42s %s\n", what.c_str(), number(figure).c_str(), unit, limit.text.c_str(),
                !is_limited ? ""
                : holds     ? "yes"
                            : "NO");
    std::fflush(stdout);
}

// For a benchmark that didn't do its work, so that its figures would mean nothing.
[[noreturn]] inline void give_up(const std::string& reason)
{
    std::fprintf(stderr, "%s\n", reason.c_str());
    std::_Exit(1);
}
