/*
 * Keeps the one mod manager behind a mutex and lends it out through LockedContext, which holds the
 * lock for as long as it lives. Until set_context brings another, a plain ModContext answers as if
 * there were no mods.
 */
#include "runtime/mods.h"

#include "base/errors.h"
#include "base/folders.h"

namespace zarn::mods {

// Never destroyed: the renderer and the game may ask until the program is gone.
static std::mutex& context_mutex = *new std::mutex;
static auto& the_context = *new std::unique_ptr<ModContext>(new ModContext);

LockedContext::LockedContext() : lock(context_mutex) {}
ModContext* LockedContext::operator->() const { return the_context.get(); }

void set_context(std::unique_ptr<ModContext> context)
{
    const std::lock_guard lock(context_mutex);
    // The old manager is destroyed here with the lock held, so its destructor must not call
    // context(), which would wait for ever.
    the_context = std::move(context);
}

const char* known_issue_to_string(KnownIssueType issue)
{
    switch (issue) {
    case KnownIssueType::Integrated: return "This mod has already been integrated into the game";
    case KnownIssueType::BadVersion: return "This version of the mod is known to cause issues. Please update it";
    case KnownIssueType::BadMod: return "This mod is known to cause issues. Please uninstall it";
    default: return "Reason is unknown";
    }
}

base::Path get_mods_folder() { return base::data_folder / "mods"; }

void init_mod_folders()
{
    for (const base::Path& folder : {get_mods_folder(), base::data_folder / "mod_config"}) {
        std::error_code error;
        std::filesystem::create_directories(folder, error);
        if (error) base::report_error("The folder " + folder.string() + " can't be created: " + error.message());
    }
}

void scan_mods()
{
    // Nothing in the loop may call context(): depending on the language standard, the lock lasts
    // until the loop ends.
    for (const ModOpenErrorDetails& mod : context()->scan_mods(get_mods_folder()))
        std::printf("Error opening mod %s: %s (%s)\n", mod.path.c_str(), mod.error.c_str(), mod.parameter.c_str());
    context()->load_mods_config();
}

}
