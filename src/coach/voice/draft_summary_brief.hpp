#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"
#include "services/draft/draft_outlook.hpp"

namespace tarnivel::coach {

using draft::DraftOutlook;

// What can be told of the own team: which composition it is, who matters most in it, and how to play it. Null while the
// draft isn't final, or not all of that is known.
Json build_draft_summary_brief(const DraftOutlook& draft);

bool draft_timer_is_final(const Json& session);
std::optional<std::string> draft_roster_signature(const Json& session);  // all ten champions in their places

}
