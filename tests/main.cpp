#include <gmock/gmock.h>

int main(int count, char** arguments)
{
    // Each death test begins anew in a process of its own. A copy of this one would wait for what its threads held.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    testing::InitGoogleMock(&count, arguments);
    return RUN_ALL_TESTS();
}
