#include "base/utf16.h"

#include <gtest/gtest.h>

using namespace std::string_view_literals;

TEST(Utf16, HoldsAllLetters)
{
    const Vantor::FileDialogFilter filter("Rüben, 大根 und 🥕\0!"sv, "");
    EXPECT_EQ(filter.name, u"Rüben, 大根 und 🥕\0!"sv);
    EXPECT_EQ(filter.spec, u"");
}

TEST(Utf16, RefusesWhatIsNoText)
{
    const std::pair<const char*, std::string_view> cases[] = {
        {"a byte that continues nothing", "a\x80"sv},
        {"a letter that ends too soon", "\xE2\x82"sv},
        {"and one that another letter ends", "\xE2\x82z"sv},
        {"a longer spelling of the slash", "\xC0\xAF"sv},
        {"half of a pair", "\xED\xA0\x80"sv},
        {"a number beyond all letters", "\xF4\x90\x80\x80"sv},
        {"a byte that begins nothing", "\xFF\x80\x80\x80\x80\x80\x80\x80"sv},
    };
    for (const auto& [what, text] : cases) {
        try {
            win32::utf8ToUtf16(text);
            ADD_FAILURE() << what;
        } catch (const win32::Utf8ConversionException& error) {
            EXPECT_EQ(error.errorCode, win32::no_unicode_translation) << what;
        }
    }
    EXPECT_THROW(win32::utf8ToUtf16({"", std::size_t(1) << 31}), std::overflow_error) << "nobody reads so far";
}
