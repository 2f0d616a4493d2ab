#include "app/log.h"
#include "tests/folder.h"

#include <gmock/gmock.h>

using testing::MatchesRegex;

TEST(LogFile, TakesWhatWouldBeLostAndKeepsThatOfTheRunBefore)
{
    const SharedFolder folder;
    const base::Path data = folder.path / "data";
    const auto run = [&](const char* name, bool hasConsole) {
        if (!hasConsole) std::ignore = std::freopen("/dev/null", "w", stderr);
        dravik::open_log_file(data, name);
        if (!hasConsole) std::puts("output");
        std::fputs("error\n", stderr);
        std::_Exit(0);
    };
    for (const char* const name : {"first", "second", "third"}) EXPECT_EXIT(run(name, false), testing::ExitedWithCode(0), "");
    EXPECT_EXIT(run("fourth", true), testing::ExitedWithCode(0), "error");

    const std::string rest = ", started [0-9-]{10} [0-9:]{8}\noutput\nerror\n";
    EXPECT_THAT(base::read_file(data / "dravik.log").value(), MatchesRegex("third" + rest));
    EXPECT_THAT(base::read_file(data / "dravik.old.log").value(), MatchesRegex("second" + rest));
}
