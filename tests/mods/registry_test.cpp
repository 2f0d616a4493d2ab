// Mods on the disk: their manifests, the player's choices, and the installer.
#include "mods/errors.h"
#include "mods/installer.h"
#include "tests/mods/mod_folder.h"
#include "tests/shown_errors.h"

using namespace zarn::mods;
using namespace zarn::config;
using testing::ElementsAre, testing::HasSubstr, testing::IsEmpty;

static std::string with_options(const std::string& options) { return R"("config_schema": {"options": [)" + options + "]}"; }

static const std::string speed =
    R"({"id": "speed", "name": "", "type": "Enum", "options": ["Low", "Mid", "High"], "default": "HIGH"})";

TEST(Manifest, IsRefusedForItsFirstFault)
{
    using enum ModOpenError;
    const auto with = [](const std::string& members) { return manifest_of("a", members); };
    const auto option = [&](const std::string& members) {
        return with(with_options(speed + R"(, {"id": "x", "name": "", "type": "Bool", )" + members + "}"));
    };
    const std::tuple<std::string, ModOpenError, std::string> cases[] = {
        {with("") + " // comment", FailedToParseManifest, ""},
        {std::string(100'000, '[') + std::string(100'000, ']'), InvalidManifestSchema, ""},
        {R"({"game_id": "dravik", "id": "a"})", MissingManifestField, "display_name"},
        {with(R"("description": 5)"), IncorrectManifestFieldType, "description"},
        {with(R"("authors": ["me", 2])"), IncorrectManifestFieldType, "authors"},
        {manifest_of("../settings"), IncorrectManifestFieldType, "id"},
        {with(R"("version": "1.2")"), InvalidVersionString, "1.2"},
        {with(R"("minimum_zarn_version": "x")"), InvalidMinimumZarnVersionString, "x"},
        {with(R"("dependencies": ["*", ".", "_b1:1.0.0", "b:"])"), InvalidDependencyString, "b:"},
        {with(R"("optional_dependencies": ["1b"])"), InvalidDependencyString, "1b"},
        {with(R"("dependencies": ["b-c"])"), InvalidDependencyString, "b-c"},
        {with(R"("native_libraries": {"x": "f"})"), IncorrectManifestFieldType, "native_libraries"},
        {with(R"("config_schema": {})"), MissingConfigSchemaField, "options"},
        {with(R"("config_schema": {"options": {}})"), IncorrectManifestFieldType, "options"},
        {with(with_options("5")), MissingConfigSchemaField, "id"},
        {option(R"("type": "bool")"), IncorrectConfigSchemaType, "type"},
        {option(R"("default": 1)"), IncorrectConfigSchemaType, "default"},
        {option(R"("type": "Enum", "options": ["Low", "low"])"), DuplicateEnumStrings, "options"},
        {option(R"("type": "Enum", "options": ["Low"], "default": "High")"), InvalidConfigSchemaDefault, "default"},
        {option(R"("disabled_from": {"id": "speed", "matches": ["Top", "Low"]})"), InvalidDisableOptionDependency,
         "disabled_from"},
        {option(R"("hidden_from": {"id": "nobody", "matches": true})"), InvalidHiddenOptionDependency, "hidden_from"},
        {option(R"("hidden_from": 3)"), InvalidHiddenOptionDependency, "hidden_from"},
    };
    for (const auto& [text, error, parameter] : cases) {
        try {
            parse_mod_manifest(text);
            ADD_FAILURE() << "accepted: " << text;
        } catch (const OpenFailure& failure) {
            EXPECT_STREQ(error_to_string(failure.error), error_to_string(error)) << text.substr(0, 400);
            EXPECT_EQ(failure.parameter, parameter);
        }
    }
}

TEST(Manifest, HasOnlyAnOptionOfTwoStatesAsTheSwitchOfItsTextures)
{
    const std::string id(texture_pack_option);
    const auto choice = [](std::size_t count) { return EnumOptionData{std::vector<EnumOptionValue>(count)}; };
    const std::tuple<ConfigOption, bool, std::string> cases[] = {
        {{id, "", "", BoolOptionData()}, true, ""},
        {{id, "", "", choice(2)}, true, ""},
        {{"other", "", "", BoolOptionData()}, false, ""},
        {{id, "", "", choice(3)}, false, "exactly 2 values."},
        {{id, "", "", NumberOptionData()}, false, "is not an enum."},
    };
    for (const auto& [option, is_switch, complaint] : cases) {
        const ShownErrors errors;
        EXPECT_EQ(validate_texture_pack_option(option, false), is_switch);
        EXPECT_EQ(errors.text, "");
        EXPECT_EQ(validate_texture_pack_option(option, true), is_switch);
        EXPECT_TRUE(complaint.empty() ? errors.text.empty() : errors.text.ends_with(complaint)) << errors.text;
    }
}

namespace {

class Mods : public testing::Test, public ModFolder {
protected:
    // In their order: in capitals those that are enabled, with a star those that another needs.
    static std::string state_of(const ModContext& context, const std::string& game = "")
    {
        std::string state;
        for (const ModDetails& mod : context.get_all_mod_details(game)) {
            state += context.is_mod_enabled(mod.id()) ? char(std::toupper(mod.id()[0])) : mod.id()[0];
            if (context.is_mod_auto_enabled(mod.id())) state += '*';
        }
        return state;
    }

    // What lies in the player's folders beside his downloads and the list of his mods.
    std::set<std::string> installed() const
    {
        EXPECT_TRUE(base::finish_saving(std::chrono::seconds(10)));
        std::set<std::string> names;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(data.parent_path()))
            if (entry.is_regular_file() && entry.path().parent_path() != downloads &&
                !entry.path().filename().string().starts_with("mods.json"))
                names.insert(entry.path().lexically_relative(mods));
        return names;
    }

    ModInstallation install(const Files& files) const
    {
        write(downloads, files);
        std::vector<base::Path> paths;
        for (const auto& file : files) paths.push_back(downloads / file.first);
        return install_mods(*start(), paths);
    }

    const std::string off = R"("enabled_by_default": false)";
};

}

TEST_F(Mods, AreFoundAsFoldersAndPackages)
{
    add_mod("a", "", {{"thumb.png", "png"}});
    add_mod("w", R"("game_id": "chess")");
    write(mods,
          {{"b.vxk", zipped({{"mod.json", manifest_of("b")}, {"thumb.dds", "dds"}, {"thumb.png", "png"}, {"patch.bps", ""}})},
           {"c.vtz", zipped({{"vantor.json", "{}"}, {"mod_syms.bin", ""}})},
           {"d.vxk", zipped({{"mod.json", manifest_of("a")}})},
           {"e.vxk", zipped({{"Mod.json", manifest_of("e")}, {"e/mod.json", manifest_of("e")}})},
           {"f.vxk", "no zip"},
           {"h.vxk", zipped({{"mod.json", manifest_of("h") + std::string(1 << 20, ' ')}})},
           {"g.zip", zipped({{"mod.json", manifest_of("g")}})}});
    testing::internal::CaptureStderr();
    const auto context = start();
    const std::string output = testing::internal::GetCapturedStderr();

    EXPECT_EQ(state_of(*context), "ABC");
    EXPECT_THAT(output, HasSubstr("Skipping non-mod g.zip\n"));
    EXPECT_EQ(context->get_problems(), "d.vxk: Duplicate mod found (a)\n"
                                       "e.vxk: Mod is missing a mod.json\n"
                                       "f.vxk: Mod is an invalid zip file\n"
                                       "h.vxk: Error reading mod file(s) (mod.json)\n"
                                       "w: Mod is for a different game (chess)");
    EXPECT_EQ(context->get_mod_thumbnail("a") + context->get_mod_thumbnail("b") + context->get_mod_thumbnail("c"), "pngdds");
    EXPECT_FALSE(context->get_installed("b", {}).at(0).runtime_toggleable);
    EXPECT_TRUE(context->get_installed("c", {}).at(0).runtime_toggleable);
    EXPECT_EQ(state_of(*context, "other"), "C");
}

// As a port does it whose program brings mods of its own.
TEST_F(Mods, CanBelongToTheProgram)
{
    const auto package = [](const std::string& id, const std::string& members = "") {
        const std::string content = zipped({{"mod.json", manifest_of(id, members)}, {"thumb.png", "own"}});
        const base::Bytes bytes = base::bytes_of(content);
        return std::vector(bytes.begin(), bytes.end());
    };
    const auto error_of = [](const auto& work) {
        try {
            work();
        } catch (const OpenFailure& failure) {
            return to_string(failure);
        }
        return std::string();
    };
    add_mod("a");
    ModContext context({"dravik"});
    for (const char* id : {"a", "b"}) context.open_mod_from_memory(package(id));
    EXPECT_EQ(error_of([&] { context.open_mod_from_memory(package("b")); }), "Duplicate mod found (b)");
    EXPECT_EQ(error_of([&] { context.open_mod_from_memory({}); }), "Mod is an invalid zip file");
    EXPECT_EQ(error_of([&] { context.open_mod_from_memory(package("c", R"("game_id": "chess")")); }),
              "Mod is for a different game (chess)");
    for (int i = 0; i < 2; ++i) {
        context.scan_mods();
        EXPECT_EQ(state_of(context), "AB");
        EXPECT_EQ(context.get_problems(), "");
        EXPECT_EQ(context.get_mod_thumbnail("a"), "") << "the player's own goes before";
        EXPECT_EQ(context.get_mod_thumbnail("b"), "own");
    }
}

TEST_F(Mods, AreEnabledWithWhatTheyNeed)
{
    add_mod("a", off + R"(, "dependencies": ["b", "missing"], "optional_dependencies": ["e"])");
    add_mod("b", off + R"(, "dependencies": ["c"])");
    add_mod("c", off + R"(, "dependencies": ["b"], "custom_gamemode": true)");
    add_mod("d", off + R"(, "dependencies": ["c"])");
    add_mod("e", off);
    const auto context = start();
    EXPECT_EQ(context->num_custom_gamemode_mods("dravik"), 0);
    EXPECT_EQ(context->num_custom_gamemode_mods("dravik", true), 1);
    context->enable_mod("a", true);
    context->enable_mod("b", false);
    EXPECT_EQ(state_of(*context), "Ab*c*de");
    EXPECT_EQ(context->num_custom_gamemode_mods("dravik"), 1);
    context->enable_mod("d", true);
    context->enable_mod("a", false);
    EXPECT_EQ(state_of(*start()), "ab*c*De");
    context->enable_mod("d", false);
    EXPECT_EQ(state_of(*context), "abcde");
}

TEST_F(Mods, MoveAmongThoseOfTheirGame)
{
    for (const char* id : {"a", "c", "d"}) add_mod(id);
    add_mod("b", R"("game_id": "other")");
    const auto context = start();
    const std::tuple<const char*, std::size_t, const char*> moves[] = {
        {"d", 0, "DABC"}, {"d", 1, "ABDC"}, {"d", 1, "ABDC"}, {"a", 2, "BDCA"}, {"d", 99, "BCAD"}, {"nobody", 0, "BCAD"}};
    for (const auto& [id, index, order] : moves) {
        context->set_mod_index("dravik", id, index);
        EXPECT_EQ(state_of(*context), order);
    }
    EXPECT_EQ(state_of(*start()), "BCAD");
}

TEST_F(Mods, KeepThePlayersChoices)
{
    for (const char* id : {"a", "b", "c"}) add_mod(id);
    add_mod("d", off);
    write(data,
          {{"mods.json", R"({"enabled_mods": ["a", "d", "x"], "mod_order": ["a", "b", "x", "a"], "latest_game_mode": "m"})"}});
    const auto context = start();
    EXPECT_EQ(state_of(*context), "CDbA") << "new mods come first";
    EXPECT_EQ(context->get_latest_game_mode(), "m");

    context->enable_mod("c", false);
    context->scan_mods();
    EXPECT_EQ(state_of(*context), "cDbA");
    add_mod("x", off);
    EXPECT_EQ(state_of(*start()), "cDbXA") << "one that was missing for a while";
    EXPECT_EQ(output_of("jq -cS . " + (data / "mods.json").string()).str(),
              R"({"enabled_mods":["a","d","x"],"latest_game_mode":"m","mod_order":["c","d","b","x","a"]})"
              "\n");

    const ShownErrors errors;
    write(data, {{"mods.json", "{"}});
    EXPECT_EQ(state_of(*start()), "CDbXA") << "from the backup";
    EXPECT_THAT(errors.text, HasSubstr("mods.json.damaged"));
}

TEST_F(Mods, StayInTheOrderInWhichTheyCame)
{
    add_mod("a");
    const auto context = start();
    add_mod("b");
    context->scan_mods();
    EXPECT_EQ(state_of(*context), "BA");
    EXPECT_EQ(state_of(*start()), "BA");
}

TEST_F(Mods, KeepNumbersAsFineAsTheirStep)
{
    const std::tuple<const char*, double, const char*> cases[] = {
        {R"("step": 0.25, "default": 0.5)", 0.25, "0.25"},
        {R"("step": 1, "default": 0.1)", 0.1, "0.1"},
        {R"("step": 1e-7)", 3e-7, "3e-07"},
        {R"("step": 1, "default": 1)", 1, "1"},
        {R"("step": 0.25, "precision": 0)", 0.25, "0"},
        {R"("default": 1)", 0.37, "0.37"},
        {R"("max": 100)", 37, "37"},
        {R"("min": 0.5, "max": 100.5)", 1.5, "1.5"},
        {R"("step": 1, "max": 4.5)", 4.5, "4.5"},
    };
    for (const auto& [members, chosen, kept] : cases) {
        add_mod("a", with_options(std::string(R"({"id": "size", "name": "", "type": "Number", "max": 1, )") + members + "}"));
        const auto config = start()->get_mod_config("a");
        config->set_option_value("size", chosen);
        ASSERT_TRUE(config->save_config());
        EXPECT_EQ(start()->get_mod_config("a")->get_option_value("size"), ConfigValue(std::stod(kept))) << members;
    }
}

// Without one, the slider's ends say nothing of what the mod can stand.
TEST_F(Mods, KeepNumbersInTheRangeThatTheyGive)
{
    add_mod("a", with_options(R"({"id": "open", "name": "", "type": "Number", "default": 100},
        {"id": "without end", "name": "", "type": "Number", "min": -10},
        {"id": "ranged", "name": "", "type": "Number", "max": 100, "default": 50})"));
    write(data / "mod_config", {{"a.json", R"({"mod_id": "a", "storage": {"open": 250, "without end": 250, "ranged": 250}})"}});
    for (int i = 0; i < 2; ++i) {
        const auto config = start()->get_mod_config("a");
        EXPECT_EQ(config->get_option_value("open"), ConfigValue(250.0));
        EXPECT_EQ(config->get_option_value("without end"), ConfigValue(250.0));
        EXPECT_EQ(config->get_option_value("ranged"), ConfigValue(100.0));
        ASSERT_TRUE(config->save_config());
    }
}

TEST_F(Mods, KeepTheirOptions)
{
    add_mod("a", with_options(speed + R"(, {"id": "size", "name": "", "type": "Number", "min": 1, "max": 4, "precision": 1.5,
        "default": 2, "disabled_from": {"id": "speed", "matches": ["low", "Top", "Mid"]}},
        {"id": "far", "name": "", "type": "Number", "precision": 1, "default": 5.5})"));
    const auto config = start()->get_mod_config("a");
    EXPECT_EQ(config->get_option_value("speed"), ConfigValue(2u));
    for (const std::uint32_t value : {1u, 0u}) {
        config->set_option_value("speed", value);
        EXPECT_EQ(config->get_option("size").disabled, value == 0);
    }
    config->set_option_value("size", 2.5);
    EXPECT_EQ(config->get_option_value("far"), ConfigValue(5.5));
    ASSERT_TRUE(config->save_config());
    EXPECT_EQ(output_of("jq -c '[.mod_version, .storage]' " + (data / "mod_config/a.json").string()).str(),
              R"(["1.2.3",{"far":5.5,"size":2.5,"speed":"Low"}])"
              "\n");
    EXPECT_EQ(start()->get_mod_config("a")->get_option_value("size"), ConfigValue(2.5));
    EXPECT_EQ(start()->get_mod_config("a")->get_option_value("far"), ConfigValue(5.5)) << "its range has no place for it";
}

TEST_F(Mods, AreInstalledOnlyWhenThePlayerAgrees)
{
    const auto package = [](const char* id) { return zipped({{"mod.json", manifest_of(id)}}); };
    const std::string pack = zipped({{"VANTOR.JSON", "{}"}}), first = package("b");
    const Files offered{{"a.vxk", package("a")},
                        {"all.zip", zipped({{"0.vtz", pack},
                                            {"1.vxk", first},
                                            {"2.vxk", package("c")},
                                            {"3.so", "new"},
                                            {"4.dll", ""},
                                            {"__MACOSX/._1.vxk", ""}})}};
    write(mods, {{"3.so", "old"}, {"a.vxk.new", "left by a crash"}});
    discard_staged_installation(install(offered));
    EXPECT_THAT(installed(), ElementsAre("3.so"));

    const ModInstallation installation = install(offered);
    EXPECT_THAT(installation.errors, IsEmpty());
    Texts entries;
    for (const ModInstallEntry& entry : installation.entries)
        entries.push_back(entry.display_name + " " + to_string(entry.mod_version) + (entry.needs_overwrite ? "!" : ""));
    EXPECT_THAT(entries, ElementsAre("Mod a 1.2.3", "0 0.0.0", "Mod b 1.2.3!", "Mod c 1.2.3"));
    EXPECT_EQ(base::read_file(mods / "3.so"), "old");

    write(mods, {{"2.vxk/in_the_way", ""}});
    EXPECT_THAT(commit_staged_installation(installation), ElementsAre("Unable to rename 2.vxk."));
    EXPECT_THAT(installed(), ElementsAre("0.vtz", "1.vxk", "2.vxk/in_the_way", "3.so", "a.vxk"));
    EXPECT_EQ(base::read_file(mods / "1.vxk"), first);
    EXPECT_EQ(base::read_file(mods / "3.so"), "new");
}

TEST_F(Mods, AreReplacedByTheirUpdatesWhateverTheFilesAreCalled)
{
    const auto package = [](const char* id, const char* version) {
        return zipped({{"mod.json", manifest_of(id, R"("version": ")" + std::string(version) + '"')}});
    };
    const auto install_all = [&](const Files& packages) {
        const ModInstallation installation = install(packages);
        EXPECT_TRUE(installation.entries.at(0).needs_overwrite);
        EXPECT_THAT(commit_staged_installation(installation), IsEmpty());
    };
    write(mods, {{"a-0.9.vxk", package("a", "0.9.0")}, {"a-1.0.vxk", package("a", "1.0.0")}});
    install_all({{"a-1.1.vxk", package("a", "1.1.0")}});
    EXPECT_THAT(installed(), ElementsAre("a-1.1.vxk"));
    EXPECT_EQ(to_string(start()->get_installed("a", {}).at(0).manifest.version), "1.1.0");

    install_all({{"a-1.1.vxk", package("b", "1.0.0")}, {"a-1.2.vxk", package("a", "1.2.0")}});
    EXPECT_THAT(installed(), ElementsAre("a-1.1.vxk", "a-1.2.vxk")) << "another mod has taken the old one's place";
}

TEST_F(Mods, ThatCantBeInstalledLeaveNothing)
{
    const std::string package = zipped({{"mod.json", manifest_of("a")}});
    const auto changed = [](std::string zip, const std::string& from, const std::string& to) {
        for (std::size_t place; (place = zip.find(from)) != zip.npos;) zip.replace(place, from.size(), to);
        return zip;
    };
    const auto named = [&](const std::string& name) {
        const std::string harmless(name.size(), 'x');
        return changed(zipped({{harmless, package}}), harmless, name);
    };
    const std::pair<Files, std::string> cases[] = {
        {{{"a.vxk", package}, {"b.so", ""}}, "must be installed without extracting"},
        {{{"a.txt", "text"}}, "a.txt is not a valid zip or mod."},
        {{{"a.vxk", zipped({{"vantor.json", "{}"}})}}, "downloads/a.vxk is not a mod."},
        {{{"a.vtz", zipped({{"vantor.json", "{}"}, {"mod.json", "{"}})}}, "downloads/a.vtz is not a mod."},
        {{{"a.zip", zipped({{"a.vxk", package}})}, {"z/a.vxk", zipped({{"mod.json", manifest_of("b")}})}},
         "Unable to install a.vxk to mod directory."},
        {{{"a-1.vxk", package}, {"a-2.vxk", package}}, "a-2.vxk: Duplicate mod found (a)"},
        {{{"w.vxk", zipped({{"mod.json", manifest_of("w", R"("game_id": "chess")")}})}},
         "w.vxk: Mod is for a different game (chess)"},
        {{{"a.zip", zipped({{"a.so", ""}})}}, "No mods found in a.zip."},
        {{{"a.zip", zipped({{"a.vxk", "text"}, {"a.so", ""}})}}, "Invalid mod (a.vxk) in a.zip."},
        {{{"a.zip", changed(zipped({{"a.vxk", "text"}}), "text", "next")}}, "Failed to install a.zip to mod directory."},
        {{{"a.zip", named("../../a.vxk")}}, "No mods found in a.zip."},
        {{{"a.zip", named((data / "a.vxk").string())}}, "No mods found in a.zip."},
        {{{"a.zip", named("link/a.vxk")}}, "Unable to write to mod directory."},
    };
    create_directory_symlink(data, mods / "link");
    for (const auto& [files, error] : cases) {
        const ModInstallation installation = install(files);
        EXPECT_THAT(installation.errors, ElementsAre(HasSubstr(error)));
        discard_staged_installation(installation);
        remove_all(downloads);
        EXPECT_THAT(installed(), IsEmpty()) << error;
    }
}
