#include "mods/mod_list.h"

#include "base/errors.h"
#include "base/folders.h"
#include "base/save_writer.h"
#include "mods/files/json_fields.h"

namespace zarn::mods {

static base::Path list_path() { return base::data_folder / "mods.json"; }

// Players edit this file: what has the wrong type counts as missing.
template <class T> static T member_or_empty(const json& document, const char* key)
{
    const json* const member = find_member(document, key);
    return member && holds<T>(*member) ? member->get<T>() : T();
}

static json read_list_document()
{
    json document;
    const auto is_sound = [&](const std::string& text) { return (document = json::parse(text, nullptr, false)).is_object(); };
    const std::optional<std::string> text = base::read_file(list_path());
    if (text && is_sound(*text)) return document;
    if (text) base::report_error("The list of mods is damaged. It is kept as " + base::put_aside(list_path()).string());
    if (!base::read_document(list_path(), is_sound)) return json::object();
    return document;
}

ModList read_mod_list()
{
    const json document = read_list_document();
    ModList list;
    for (const std::string& id : member_or_empty<Texts>(document, "enabled_mods")) list.enabled.insert(id);
    for (const std::string& id : member_or_empty<Texts>(document, "mod_order")) {
        std::erase(list.order, id);
        list.order.push_back(id);
    }
    list.latest_game_mode = member_or_empty<std::string>(document, "latest_game_mode");
    return list;
}

void save_mod_list(const ModList& list)
{
    base::save_later(list_path(), [list] {
        const json document{
            {"enabled_mods", list.enabled}, {"mod_order", list.order}, {"latest_game_mode", list.latest_game_mode}};
        return document.dump(4, ' ', false, json::error_handler_t::replace);
    });
}

}
