// How long something takes, in milliseconds: by CLOCK_MONOTONIC, or by the processor's work for the thread or the program.
#pragma once

#include <algorithm>
#include <ctime>
#include <vector>

inline double time_on(clockid_t clock)
{
    timespec time;
    clock_gettime(clock, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

// One round on average.
template <class Work> double milliseconds(const Work& work, int rounds = 1, clockid_t clock = CLOCK_MONOTONIC)
{
    const double start = time_on(clock);
    for (int round = 0; round < rounds; ++round) work();
    return (time_on(clock) - start) / rounds;
}

// By what the processor does for the calling thread, or for the whole program.
template <class Work> double thread_milliseconds(const Work& work, int rounds = 1)
{
    return milliseconds(work, rounds, CLOCK_THREAD_CPUTIME_ID);
}
template <class Work> double program_milliseconds(const Work& work, int rounds = 1)
{
    return milliseconds(work, rounds, CLOCK_PROCESS_CPUTIME_ID);
}

// Of many short runs some are not disturbed.
template <class Work> double fastest(int runs, const Work& work)
{
    double best = milliseconds(work);
    while (--runs > 0) best = std::min(best, milliseconds(work));
    return best;
}

inline double median_of(std::vector<double> times)
{
    std::ranges::sort(times);
    return times[times.size() / 2];
}
