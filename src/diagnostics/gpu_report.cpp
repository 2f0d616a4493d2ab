#include "diagnostics/gpu_report.h"

#include <algorithm>
#include <numeric>

namespace dravik {

using enum Vantor::GpuWork;

template <class... Values> static std::string line(const char* format, Values... values)
{
    char text[256];
    std::snprintf(text, sizeof text, format, values...);
    return std::string("[gpuprofile] ") + text + "\n";
}

static double sum_of(const std::vector<double>& times) { return std::accumulate(times.begin(), times.end(), 0.0); }

static std::string summary(const char* label, std::vector<double> times, int seconds)
{
    if (times.empty()) return line("%s: no frames", label);
    std::ranges::sort(times);
    const std::size_t count = times.size();
    return line("%s: %zu frames (%.1f/s), mean %.3f ms, median %.3f, p95 %.3f, max %.3f", label, count, double(count) / seconds,
                sum_of(times) / double(count), times[count / 2], times[count * 95 / 100], times.back());
}

std::string gpu_report(const Vantor::GpuProfile::Frames& frames, int seconds)
{
    const double rendered = double(frames.renderTimes.size()), presented = double(frames.presentTimes.size());
    const auto mean = [&](Vantor::GpuWork work) {
        return frames.times[std::size_t(work)] / (work < Resolve ? rendered : presented);
    };

    std::string report = summary("render", frames.renderTimes, seconds);
    if (rendered > 0)
        report +=
            line("render parts, mean ms: uploads %.3f, vertices %.3f, setup %.3f, framebuffer operations %.3f, draws %.3f, "
                 "resolves %.3f; %.1f framebuffers and %.0f draw calls a frame",
                 mean(Uploads), mean(Vertices), mean(Setup), mean(FramebufferOperations), mean(Draws), mean(Resolves),
                 double(frames.framebuffers) / rendered, double(frames.drawCalls) / rendered);
    report += summary("present", frames.presentTimes, seconds);
    if (presented > 0)
        report += line("present parts, mean ms: resolve %.3f, VI %.3f, UI %.3f", mean(Resolve), mean(VideoInterface),
                       mean(Interface));
    return report + line("GPU busy %.1f%% of %d s", (sum_of(frames.renderTimes) + sum_of(frames.presentTimes)) / (seconds * 10),
                         seconds);
}

}
