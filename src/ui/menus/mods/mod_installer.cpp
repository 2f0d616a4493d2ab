#include "ui/menus/mods/mod_installer.h"

#include "runtime/start.h"
#include "ui/dialogs/file_dialog.h"
#include "ui/menus/errors.h"

namespace zarnui {

using base::Version;
using zarn::mods::ModInstallation, zarn::mods::ModInstallEntry;

constexpr char error_header[] = "Error Installing Mods";

static std::string as_lines(const std::vector<std::string>& lines)
{
    std::string text;
    for (const std::string& line : lines) text += (text.empty() ? "" : "\n") + line;
    return text;
}

// A texture pack may have no version.
static std::string describe_change(const std::string& old_name, const Version& old, const ModInstallEntry& entry)
{
    const auto is_set = [](const Version& version) { return version.major >= 0; };
    if (old_name == entry.display_name && is_set(old) && is_set(entry.mod_version))
        return old_name + " (" + to_string(old) + " -> " + to_string(entry.mod_version) + ")";
    const auto named = [&](const std::string& name, const Version& version) {
        return is_set(version) ? name + " (" + to_string(version) + ")" : name;
    };
    return named(old_name, old) + " -> " + named(entry.display_name, entry.mod_version);
}

static std::string describe_overwrites(const ModInstallation& installation)
{
    std::vector<std::string> lines;
    for (const ModInstallEntry& entry : installation.entries) {
        for (const ModDetails& old : entry.replaced)
            lines.push_back(describe_change(old.manifest.display_name, old.manifest.version, entry));
        if (entry.needs_overwrite && entry.replaced.empty()) lines.push_back(describe_change("?", {0, 0, 0, ""}, entry));
    }
    return as_lines(lines);
}

static std::string mods_folder() { return std::filesystem::absolute(zarn::mods::get_mods_folder()); }

void ModInstaller::drop_files(const Paths& paths)
{
    const std::lock_guard lock(mutex);
    dropped.insert(dropped.end(), paths.begin(), paths.end());
}

void ModInstaller::ask_for_files()
{
    dialog.start([] { return can_open_file_dialog() ? std::optional(open_file_dialog(FileChoice::Several)) : std::nullopt; });
}

void ModInstaller::show_mods_folder()
{
    folder_view.start([] { return show_folder(zarn::mods::get_mods_folder()); });
}

void ModInstaller::update()
{
    if (const auto answer = dialog.take_result()) {
        if (*answer) drop_files(**answer);
        else
            log_and_queue_error("No file dialog could be opened.",
                                "Drop the mods on this window, or put them into " + mods_folder() + ".");
    }
    if (!folder_view.take_result().value_or(true))
        log_and_queue_error("The folder could not be opened.", "The mods are in " + mods_folder() + ".");
    if (auto installation = staging.take_result()) {
        staged = std::move(*installation);
        review();
    }
    if (staging.is_under_way()) return;
    std::unique_lock lock(mutex);
    Paths paths = std::exchange(dropped, {});
    lock.unlock();
    if (!paths.empty() && !zarn::is_game_started()) stage(std::move(paths));
}

void ModInstaller::stage(Paths paths)
{
    discard();  // a question that is still open gets no answer any more
    open_mods_tab();
    prompt.show_prompt("Installing Mods", "Please Wait", {});
    staging.start([&manager = mods.manager, paths = std::move(paths)] { return install_mods(manager, paths); });
}

void ModInstaller::review()
{
    prompt.close_notice();
    if (!staged.errors.empty()) {
        log_and_queue_error(error_header, as_lines(staged.errors));
        return discard();
    }
    const std::string overwrites = describe_overwrites(staged);
    if (overwrites.empty()) return commit();
    const auto cancel = [this] { discard(); };
    prompt.show_prompt("Overwrite Mods?", overwrites,
                       {{"Overwrite", ButtonStyle::Success, [this] { commit(); }}, {"Cancel", ButtonStyle::Danger, cancel}},
                       cancel);
}

void ModInstaller::commit()
{
    if (zarn::is_game_started()) return discard();
    const std::vector<std::string> errors = commit_staged_installation(std::exchange(staged, {}));
    mods.rescan();
    if (!errors.empty()) log_and_queue_error(error_header, as_lines(errors));
}

void ModInstaller::discard() { discard_staged_installation(std::exchange(staged, {})); }

}
