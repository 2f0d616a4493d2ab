// The game's texts. Those that nobody has worded yet show their own number: "250", or "20.23" for the last of group 20.

#include "cartridge/texts.h"

#include "cartridge/data.h"
#include "cartridge/hud/hints.h"
#include "game/core/data/files.h"
#include "game/hud/hints.h"

#include <map>
#include <string>

namespace cartridge {

constexpr u32 text_count = 256;
constexpr u32 group_count = 64, texts_in_group = 24;
constexpr u32 option_count = 21, values_of_option = 10;

// Held inside a function, the map exists as soon as the first Words is constructed, whichever
// source file's static variables come first. The same goes for the two below.
static Words::Texts& all_texts()
{
    static Words::Texts texts;
    return texts;
}

static Words::Groups& all_groups()
{
    static Words::Groups groups;
    return groups;
}

static Words::Options& all_options()
{
    static Words::Options options;
    return options;
}

Words::Words(Texts texts, Groups groups, Options options)
{
    // merge keeps an entry that is already there, so of two wordings for one number the later one
    // is dropped without notice.
    all_options().merge(options);
    all_texts().merge(texts);
    all_groups().merge(groups);
}

static const Words::Texts shared_texts = {
    {26, "Wrong way"},
    {32, "Press Start"},
    {37, "%s"},
    {124, "Controller "},
    {125, " is missing. Connect it to port "},
    {126, ". Players: "},
    {127, ""},
    {128, ""},
    {130, "Points"},
    {170, "No rumble pak"},
    {171, "Rumble pak ready"},
    {198, "%d%s place"},
    {199, "%s wins!"},
    {200, "The computer wins"},
    {201, "%d players tie"},
    {202, "MPH"},
    {203, "KM/H"},
    {204, "GEAR"},
    {205, "Lap %d"},
    {206, "LAP %d/%d"},
    {207, "Did not finish"},
    {208, "Time"},
    {214, "Did not get through"},
    {216, "Are you sure?"},
    {226, "Insert rumble pak"},
    {233, "is missing"},
};

static const Words::Groups shared_groups = {
    {24, {"Yes", "No"}},
    {55, {"st", "nd", "rd", "th", "th", "th"}},
    {56,
     {"Pause", "Continue", "Settings", "Controls", "Sound", "Screen position", "Rumble paks", "Restart race", "Leave race"}},
};

static const Words shared_words(shared_texts, shared_groups);

// Texts with their places, which become known after the tables.
class TextFile {
    // Holds the tables while they are written. The texts wait beside them, each with the offset of
    // the word that is to point to it.
    File file;
    std::vector<std::pair<u32, std::string>> texts;

public:
    // Writes the count and then one word for each text, 0 until complete() fills it in. The second
    // cartridge marks the upper half of the count, and its empty texts get no_place instead of an
    // offset; on the first, an empty text is still stored.
    void add_texts(const std::vector<std::string>& added)
    {
        constexpr u32 unread_half = 0xABCD0000, no_place = 0xFFFFFFFF;
        file.add<u32>(u32(added.size()) | (is_second_cartridge() ? unread_half : 0));
        for (const std::string& text : added) {
            const bool has_place = !is_second_cartridge() || !text.empty();
            // The size is read before the word is added, so it is that word's own offset.
            if (has_place) texts.emplace_back(file.size(), text);
            file.add<u32>(has_place ? 0 : no_place);
        }
    }

    // The first of each so many.
    void add_steps(u32 count, u32 step)
    {
        // For 64 and 24 this gives 0, 24, 48 and so on up to 1512. An odd count of these half
        // words leaves the file off a multiple of four, hence the alignment before the next table.
        file.add<u32>(count);
        for (u32 i = 0; i < count; ++i) file.add<u16>(i * step);
        file.align(4);
    }

    // Called once, after the last table. The place is set before the text is added, while the
    // file's size is still where the text will start; the extra byte leaves room for its end.
    File complete()
    {
        for (const auto& [place, text] : texts) {
            file.set(place, file.size());
            file.add_text(text, u32(text.size()) + 1);
        }
        return file;
    }
};

// A language is as long-winded as its number says.
static std::string worded(const std::string& text, u32 language)
{
    // Texts with a format stay as they are, since repeating "%d" would ask for more arguments than
    // the game passes. Others are repeated: "No" becomes "No No No" in language 0 and eight times
    // "No" in language 5.
    if (!is_second_cartridge() || text.empty() || text.find('%') != text.npos) return text;
    std::string all = text;
    for (u32 i = 0; i < 2 + language; ++i) all += ' ' + text;
    return all;
}

static File text_file(u32 language)
{
    const Words::Texts& texts = all_texts();
    // An empty text on the second cartridge ends up as no_place in add_texts.
    const auto unworded = [](const std::string& number) { return is_second_cartridge() ? "" : number; };
    TextFile file;
    std::vector<std::string> single, grouped, options;
    for (u32 i = 0; i < text_count; ++i) single.push_back(texts.contains(i) ? texts.at(i) : unworded(std::to_string(i)));
    // All groups lie in one row, 24 to a group: entry 503 is 20 * 24 + 23 and shows "20.23".
    for (u32 i = 0; i < group_count * texts_in_group; ++i)
        grouped.push_back(unworded(std::to_string(i / texts_in_group) + '.' + std::to_string(i % texts_in_group)));
    // Words replace the numbers from the group's start, and what is left keeps its number. More
    // than 24 words would run into the next group.
    for (const auto& [group, words] : all_groups()) std::ranges::copy(words, grouped.begin() + group * texts_in_group);
    // Comes after the groups, so the titles of hints win over words given for the same places.
    for (u32 i = 0; i < hints.size(); ++i) grouped[game::hint_titles * texts_in_group + i] = hints[i].title;
    // Each option has 11 places, its name and ten values. Places without words stay empty.
    options.resize(option_count * (values_of_option + 1));
    for (u32 i = 0; i < option_count; ++i) {
        if (!all_options().contains(i)) continue;
        std::ranges::copy(all_options().at(i), options.begin() + i * (values_of_option + 1));
    }
    for (std::vector<std::string>* const all : {&single, &grouped, &options})
        for (std::string& text : *all) text = worded(text, language);
    // The order of these calls is the layout of the file: single texts, then the groups' starts
    // before their texts, then the options.
    file.add_texts(single);
    file.add_steps(group_count, texts_in_group);
    file.add_texts(grouped);
    file.add_steps(1, 0);
    file.add_steps(option_count, values_of_option + 1);
    file.add_texts(options);
    return file.complete();
}

static const Subject texts_subject("texts", [] {
    // Each language is a resource of its own, numbered on from the first.
    const u32 languages = is_second_cartridge() ? 6 : 1;
    for (u32 language = 0; language < languages; ++language) put_resource(game::file::texts + language, text_file(language));
    put<u8>(0x8002E860, languages - 1);  // the one that is loaded first, into whose room the others must fit
});

}
