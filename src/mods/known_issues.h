// Mods that the program refuses to install or enable, and why.
#pragma once

#include "base/version.h"

namespace zarn::mods {

enum class KnownIssueType { None, Integrated, BadVersion, BadMod };

KnownIssueType get_mod_known_issue(std::string_view mod_id, const base::Version& version);
inline bool mod_has_known_issue(std::string_view mod_id, const base::Version& version)
{
    return get_mod_known_issue(mod_id, version) != KnownIssueType::None;
}

const char* known_issue_to_string(KnownIssueType issue);

}
