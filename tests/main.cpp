#include <gmock/gmock.h>

int main(int count, char** arguments)
{
    // For what tests start: in Turkish, the capital of "i" is another, and some programs don't find their own words.
    setenv("LC_ALL", "C.UTF-8", true);
    // Each death test begins anew in a process of its own. A copy of this one would wait for what its threads held.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    testing::InitGoogleMock(&count, arguments);
    return RUN_ALL_TESTS();
}
