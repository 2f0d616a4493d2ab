/*
 * Checks the settings store from declaration through loading, pending changes and saving to use by
 * several threads. Most tests declare the same set of options on a Config, let it read a file in a
 * temporary folder and compare the values as short texts. A change goes to a temporary value first
 * when the Config is made with true, and applying or saving makes it permanent. The fixture
 * records each change callback in calls and each message to the player in shown_errors, and tests
 * clear these between steps.
 */
#include "settings/options.h"

#include "base/folders.h"
#include "base/version.h"
#include "tests/folder.h"
#include "tests/shown_errors.h"

#include <gmock/gmock.h>

#include <fstream>
#include <thread>

#include <nlohmann/json.hpp>

using namespace zarn::config;
using testing::HasSubstr;
using Values = std::vector<ConfigValue>;

namespace {

std::string text_of(const ConfigValue& value)
{
    // The kind of a value shows in its text: a choice prints as 3, a number as 3.0, a word in
    // quotes. A comparison therefore also notices a value of the wrong kind.
    return std::visit(
        [](const auto& content) -> std::string {
            if constexpr (std::is_same_v<decltype(content), const std::monostate&>) return "none";
            else return nlohmann::json(content).dump();
        },
        value);
}

class Options : public testing::Test {
    const TestFolder folder;
    const ShownErrors errors;

protected:
    // Refers to the text inside errors, so that member must be declared first.
    std::string& shown_errors = errors.text;
    std::string calls;  // of the change callbacks

    void SetUp() override { base::data_folder = folder.path; }

    void declare(Config& config)
    {
        config.add_option({"mode", "Mode", "", EnumOptionData{{{2, "Slow", "Slow"}, {5, "Fast", "Fast"}}, 2}});
        // The last true stores this choice in the file as its number, such as 0, while mode is
        // stored by name, such as \"Fast\".
        config.add_option({"factor", "Factor", "", EnumOptionData{{{0, "Off", "Off"}, {4, "4x", "4x"}}, 0, true}});
        config.add_option({"size", "Size", "", NumberOptionData{.min = -10, .default_value = 3}});
        config.add_option({"ratio", "Ratio", "", NumberOptionData{.precision = 2, .default_value = 1}});
        config.add_option({"word", "Word", "", StringOptionData{"hello"}});
        config.add_option({"flag", "Flag", "", BoolOptionData{true}});
        config.add_option({"heading", "Heading", "", {}});
        for (const ConfigOption& option : config.get_options())
            config.add_option_change_callback(option.id, [&](const auto& value, const auto& old, auto context) {
                // An entry such as \"2>5T\" gives the old value, the new one and the context as a
                // letter, where T is a temporary change and P a permanent one.
                calls += text_of(old) + ">" + text_of(value) + "LTP"[int(context)] + ' ';
            });
        // Tests expect an empty record, whatever was called while the options were set up.
        calls.clear();
    }

    static std::string values(const Config& config)
    {
        std::string all;
        for (const ConfigOption& option : config.get_options()) all += text_of(config.get_option_value(option.id)) + ' ';
        return all;
    }

    static void write(const std::string& name, const std::string& text) { std::ofstream(base::data_folder / name) << text; }
    static std::string read(const std::string& name) { return base::read_file(base::data_folder / name).value_or("-"); }
};

}

// Whatever a file holds, each option gets a value that it can have.
TEST_F(Options, TakeWhatTheyCanFromTheirFile)
{
    const std::string defaults = "2 0 3.0 1.0 \"hello\" true none ";
    // Names match whatever their case, but not by a part such as \"Fas\". A choice must come in
    // the form it is saved in, so 5 for mode and \"4x\" for factor both give the default. Numbers
    // out of range are moved to the nearest limit: 1e300 becomes 100 and -1e300 becomes 0. Text
    // after the first complete object is ignored.
    const struct {
        const char *text, *values;
    } cases[] = {
        {R"({"mode": "fAST", "factor": 4, "size": 7, "ratio": 2.5, "word": "", "flag": false, "heading": 1, "other": 1})",
         "5 4 7.0 2.5 \"\" false none "},
        {R"({"mode": 5, "factor": "4x", "size": "7", "ratio": null, "word": 1, "flag": 0})", defaults.c_str()},
        {R"({"mode": "Fas", "factor": 3, "size": {}, "word": ["a"]})", defaults.c_str()},
        {R"({"factor": -4, "size": 1e300, "ratio": -1e300})", "2 0 100.0 0.0 \"hello\" true none "},
        {"{}}", defaults.c_str()},
        {R"({"size": 7}, "flag": false})", "2 0 7.0 1.0 \"hello\" true none "},
    };
    for (const auto& test : cases) {
        Config config("Test", "test", false);
        declare(config);
        write("test.json", test.text);
        EXPECT_TRUE(config.load_config());
        EXPECT_EQ(values(config), test.values) << test.text;
        // Loading must leave the file as it was, even where values were refused.
        EXPECT_EQ(read("test.json"), test.text);
    }
    EXPECT_EQ(shown_errors, "");
}

TEST_F(Options, MayStandInTheirFileInAFormOfTheirOwn)
{
    // The first round has no file, so the deserializer gets no text and answers 7 instead of the
    // default 3. The round then saves \"3.0 feet\", which the second one reads.
    for (const char* const size : {"7.0", "3.0"}) {
        Config config("Test", "test", false);
        declare(config);
        config.set_option_serializer("size", [](const ConfigValue& value) { return text_of(value) + " feet"; });
        config.set_option_deserializer("size", [](const nlohmann::json& member) -> ConfigValue {
            // std::stod stops at the first character that isn't part of the number, so the unit
            // does no harm.
            return member.is_string() ? std::stod(member.get<std::string>()) : 7;
        });
        config.set_option_deserializer(
            "word", [](const nlohmann::json& member) -> ConfigValue { return member.at("text").get<std::string>(); });
        EXPECT_TRUE(config.load_config());
        EXPECT_EQ(text_of(config.get_option_value("size")), size);
        EXPECT_EQ(text_of(config.get_option_value("word")), "\"hello\"") << "what can't be read gets its default";
        config.set_option_value("size", 3.0);
        EXPECT_TRUE(config.save_config());
        EXPECT_THAT(read("test.json"), HasSubstr("\"size\": \"3.0 feet\""));
    }
}

TEST_F(Options, SurviveADamagedFile)
{
    const std::string good = R"({"size": 7})";
    const struct {
        const char *file, *backup, *message;
        // A cut-off object, a number too large for a double and a list instead of an object all
        // count as damage. The backup is used first and the defaults only when it is no use
        // either. If just the main file is missing, the backup is taken without a message.
        double size;
    } cases[] = {
        {nullptr, nullptr, "", 3},
        {nullptr, good.c_str(), "", 7},
        {"{\"size\": 8", good.c_str(), "The settings saved before are used.", 7},
        {R"({"size": 1e999})", good.c_str(), "The settings saved before are used.", 7},
        {"[]", "", "The default settings are used.", 3},
    };
    for (const auto& test : cases) {
        for (const char* name : {"test.json", "test.json.bak"}) std::filesystem::remove(base::data_folder / name);
        if (test.file) write("test.json", test.file);
        if (test.backup) write("test.json.bak", test.backup);
        shown_errors.clear();
        Config config("Test", "test", true);
        declare(config);
        EXPECT_TRUE(config.load_config());
        EXPECT_EQ(config.get_option_value("size"), ConfigValue(test.size));
        EXPECT_THAT(shown_errors, HasSubstr(test.message));
        // HasSubstr accepts anything for an empty message, so this line makes sure that silence
        // was really silence.
        EXPECT_EQ(shown_errors.empty(), !*test.message);
        // The comma matters: it rules out a longer number, and it is there because \"word\"
        // follows in the sorted file.
        EXPECT_EQ(read("test.json").find("\"size\": 3,") != std::string::npos, test.size == 3) << "the defaults are written";
        // A damaged main file must not replace the good backup that was just used.
        if (test.size == 7) { EXPECT_EQ(read("test.json.bak"), good); }

        shown_errors.clear();
        EXPECT_TRUE(config.load_config());
        EXPECT_EQ(config.get_option_value("size"), ConfigValue(test.size));
        EXPECT_EQ(shown_errors, "") << "the player is told once";
    }
    // This is what the last case leaves: its backup was empty, so the damaged file could take that
    // place.
    EXPECT_EQ(read("test.json.bak"), "[]") << "the damaged file is kept";

    // Without the folder, loading still succeeds with the defaults, and only saving reports the
    // error.
    base::data_folder /= "missing";
    Config config("Test", "test", false);
    declare(config);
    shown_errors.clear();
    EXPECT_TRUE(config.load_config());
    EXPECT_EQ(shown_errors, "") << "nothing is lost yet";
    EXPECT_EQ(config.save_config().error, std::errc::no_such_file_or_directory);
}

TEST_F(Options, StayPendingUntilTheyAreSaved)
{
    Config config("Test", "test", true);
    declare(config);
    int applied = 0;
    config.applied_callback = [&] { ++applied; };

    config.set_option_value("mode", 5u);
    config.set_option_value("size", -2.75);
    config.set_option_value("size", -2.75);
    // The option holds a double, so an unsigned value is ignored. So are an unknown name and a
    // value that is already set, which is why five more calls make just one more entry in the
    // record.
    config.set_option_value("size", 7u);  // not its kind
    config.set_option_value("unknown", 5u);
    EXPECT_EQ(calls, "2>5T 3.0>-2.75T ");
    EXPECT_EQ(config.get_option_value("mode"), ConfigValue(2u));
    EXPECT_EQ(config.get_temp_option_value("mode"), ConfigValue(5u));

    config.apply_option("mode");
    // Applying one option leaves the others pending: mode becomes permanent, while size is still
    // temporary and can be reverted.
    EXPECT_EQ(std::exchange(calls, ""), "2>5T 3.0>-2.75T 2>5P ");
    EXPECT_TRUE(config.has_unapplied_changes());
    config.revert_temp_config();
    EXPECT_EQ(std::exchange(calls, ""), "-2.75>3.0T ");
    EXPECT_FALSE(config.has_unapplied_changes());
    // Reverting does not count as applying, so the callback has run once, for mode.
    EXPECT_EQ(applied, 1);

    config.set_option_value("size", -2.75);
    // Saving applies what is pending first, hence the P entry and the second call of the callback.
    EXPECT_TRUE(config.save_config());
    EXPECT_EQ(calls, "3.0>-2.75T 3.0>-2.75P ");
    EXPECT_EQ(applied, 2);
    // Without a precision the number is cut to a whole one, so -2.75 is written as -2. The heading
    // has no value and is left out.
    EXPECT_EQ(read("test.json"), R"({
    "factor": 0,
    "flag": true,
    "mode": "Fast",
    "ratio": 1.0,
    "size": -2,
    "word": "hello"
})");
}

TEST_F(Options, DependOnOthers)
{
    Config config("Test", "test", true);
    declare(config);
    // The last true hides the option for good, whatever its dependency says.
    config.add_option({"secret", "", "", BoolOptionData{}, true});
    config.add_option_disable_dependency("size", "mode", {5u});
    config.add_option_disable_dependency("size", "flag", {false});
    config.add_option_hide_dependency("ratio", "mode", {5u, 6u});
    config.add_option_hide_dependency("secret", "mode", {5u});
    // First come the updates since the last call, with 0 for a change in being disabled and 1 for
    // one in being hidden. After them stands a \"-\" for each disabled option and the name of each
    // hidden one. Taking the updates empties them, so each call shows what is new.
    const auto state = [&] {
        std::string text;
        for (const auto& [index, update] : config.take_option_updates())
            text += config.get_options()[index].id + std::to_string(int(update)) + ' ';
        for (const ConfigOption& option : config.get_options())
            text += std::string(option.disabled ? "-" : "") + (option.hidden ? option.id : "");
        return text;
    };
    config.set_option_value("mode", 5u);
    // Pending values already count for dependencies. Nothing changes for secret, which was hidden
    // before, so it has no update.
    EXPECT_EQ(state(), "size0 ratio1 -ratiosecret");
    config.set_option_value("flag", false);
    config.set_option_value("mode", 2u);
    EXPECT_EQ(state(), "ratio1 -secret") << "one source still disables it";
    // Reverting brings flag back to true, which removes the last reason to disable size.
    config.revert_temp_config();
    EXPECT_FALSE(config.get_option("size").disabled);
    EXPECT_THROW(config.get_option("sizes"), std::out_of_range);
}

TEST_F(Options, OfAModKeepToTheirMod)
{
    std::filesystem::create_directory(base::data_folder / "mod_config");
    // A null text writes nothing, so the file from the call before stays. The result is 1 or 0 for
    // acceptance, then the value in force.
    const auto load = [&](const char* text) {
        if (text) write("mod_config/racer.json", text);
        Config config("racer", "2.0");
        config.add_option({"size", "Size", "", NumberOptionData{.default_value = 3}});
        const bool is_accepted = config.load_config();
        return std::to_string(is_accepted) + ' ' + text_of(config.get_option_value("size"));
    };
    EXPECT_EQ(load(nullptr), "1 3.0");
    // Unlike the program's own settings, those of a mod are not written just because they were
    // loaded.
    EXPECT_EQ(read("mod_config/racer.json"), "-");
    EXPECT_EQ(load(R"({"mod_id": "racer", "storage": {"size": 4}})"), "1 4.0");
    // A file with another mod's id or without an object for storage is refused as a whole, and
    // size keeps its default.
    EXPECT_EQ(load(R"({"mod_id": "other", "storage": {"size": 4}})"), "0 3.0");
    EXPECT_EQ(load(R"({"mod_id": "racer", "storage": 4})"), "0 3.0");

    Config config("racer", "2.0");
    config.add_option({"size", "Size", "", NumberOptionData{.default_value = 3}});
    EXPECT_TRUE(config.save_config());
    // Parsing and dumping again removes the layout, so only the content is compared.
    EXPECT_EQ(nlohmann::json::parse(read("mod_config/racer.json")).dump(),
              R"({"mod_id":"racer","mod_version":"2.0","storage":{"size":3},"zarn_version":")" +
                  std::string(base::program_version) + "\"}");

    // A reader that called itself once per bracket would run out of stack here. As a value the
    // nesting is just one bad option, but as the id it makes the file unacceptable.
    const std::string nested = std::string(200000, '[') + std::string(200000, ']');
    EXPECT_EQ(load((R"({"mod_id": "racer", "storage": {"size": )" + nested + "}}").c_str()), "1 3.0");
    EXPECT_EQ(load((R"({"mod_id": )" + nested + R"(, "storage": {}})").c_str()), "0 3.0");

    // This id would lead out of mod_config to the program's own general.json.
    Config intruder("../general", "1.0.0");
    EXPECT_FALSE(intruder.load_config() || intruder.save_config());
    EXPECT_EQ(read("general.json"), "-");
}

// The menu, the renderer and the game's threads meet here.
TEST_F(Options, ServeManyThreads)
{
    Config config("Test", "test", true);
    for (const char* id : {"a", "b"}) config.add_option({id, "", "", NumberOptionData{}});
    config.add_option_disable_dependency("a", "b", {1.0});
    // Even rounds set b and reach 1.0, as in round 4, so the dependency that disables a keeps
    // switching while the other thread reads.
    const auto work = [&](int number) {
        for (int i = 0; i < 500; ++i) {
            config.set_option_value(i % 2 ? "a" : "b", double(i % 3));
            config.set_option_description("a", std::string(100, char('a' + number)));
            // Both threads write descriptions of the same length, so any other size would mean
            // that a half-written one was read.
            EXPECT_EQ(config.get_option("a").description.size(), 100);
            // One thread applies while the other reverts, so that both kinds of change meet.
            if (i % 10 == 0) number ? config.revert_temp_config() : config.apply_option("a");
            config.take_option_updates();
        }
    };
    std::thread other(work, 1);
    work(0);
    other.join();
}

// As when the full screen is switched while the menu saves what was chosen there.
TEST_F(Options, AreAllSavedWhenTwoThreadsDoSo)
{
    Config config("Test", "test", true);
    for (const char* id : {"a", "b"}) config.add_option({id, "", "", NumberOptionData{}});
    // Each thread counts its own option up to 50 and saves every step, one by save_option and the
    // other by save_config. A save that wrote an older copy last would lose a step of the other
    // thread.
    const auto choose = [&](const char* id, const auto& save) {
        for (int i = 1; i <= 50; ++i) {
            config.set_option_value(id, double(i));
            EXPECT_TRUE(save());
        }
    };
    std::thread other(choose, "a", [&] { return bool(config.save_option("a")); });
    choose("b", [&] { return bool(config.save_config()); });
    other.join();

    // A new Config sees only what reached the file, not the values still in memory.
    Config read_again("Test", "test", true);
    for (const char* id : {"a", "b"}) read_again.add_option({id, "", "", NumberOptionData{}});
    read_again.load_config();
    EXPECT_EQ(values(read_again), "50.0 50.0 ");
}
