#include "mods/known_issues.h"

#include <vector>

namespace zarn::mods {

namespace {

struct KnownIssue {
    std::string_view mod_id;
    KnownIssueType type;
    std::optional<base::Version> last_version;  // without one, every version has it
};

}

// None is known so far.
static const std::vector<KnownIssue> known_issues;

KnownIssueType get_mod_known_issue(std::string_view mod_id, const base::Version& version)
{
    for (const KnownIssue& issue : known_issues)
        if (issue.mod_id == mod_id && !(issue.last_version && is_older(*issue.last_version, version))) return issue.type;
    return KnownIssueType::None;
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

}
