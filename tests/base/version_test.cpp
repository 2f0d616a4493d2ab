#include "base/version.h"

#include <gtest/gtest.h>

using namespace base;

TEST(Version, IsReadWholeOrNotAtAll)
{
    const std::pair<const char*, const char*> versions[] = {
        {"0.1.82", "0 1 82 "},
        {"65535.0.1+b.7", "65535 0 1 +b.7"},
        {"1.0.0-beta", "1 0 0 -beta"},
        {"", "-"},
        {"1.2", "-"},
        {"1..2", "-"},
        {"1.2.", "-"},
        {"1.2.3.4", "-"},
        {"1.2.3b", "-"},
        {"1.65536.0", "-"},
        {"-1.2.3", "-"},
        {"1.+2.3", "-"},
        {" 1.2.3", "-"},
    };
    for (const auto& [text, expected] : versions) {
        const auto version = parse_version(text);
        const auto number = [](int value) { return std::to_string(value) + ' '; };
        EXPECT_EQ(version ? number(version->major) + number(version->minor) + number(version->patch) + version->suffix : "-",
                  expected)
            << text;
    }
}
