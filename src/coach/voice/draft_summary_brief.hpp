#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// What is known of a draft when its analysis has made another step
struct DraftOutlook {
    std::string_view draft_key;    // of this champion select
    std::string_view request_key;  // of the analysis that counts
    std::string_view locale;
    const Json& session;   // as the League client tells it
    const Json& analysis;  // null while there is none
    const Json& own_team;  // its five champions: `key` and `name_cn`
};

// What can be told of the own team: which composition it is, who matters most in it, and how to play it. Null while the
// draft isn't final, or not all of that is known.
Json build_draft_summary_brief(const DraftOutlook& draft);

bool draft_timer_is_final(const Json& session);
std::optional<std::string> draft_roster_signature(const Json& session);  // all ten champions in their places

}
