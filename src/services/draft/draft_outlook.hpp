#pragma once
#include <functional>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::draft {

// What is known of a draft when its analysis has made another step
struct DraftOutlook {
    std::string_view draft_key;    // of this champion select
    std::string_view request_key;  // of the analysis that counts
    std::string_view locale;
    const Json& session;   // as the League client tells it
    const Json& analysis;  // null while there is none
    const Json& own_team;  // its five champions: `key` and `name_cn`
};

// What lies above the draft and goes along with it
struct DraftFollowers {
    std::function<void(const DraftOutlook&)> draft_analysed = [](const DraftOutlook&) {};
    std::function<void()> draft_over = [] {};
    // What the player is asked about his training challenge; null when there is nothing to ask.
    std::function<Json(std::string_view session_key, std::string_view role)> challenge_prompt = [](auto...) {
        return Json();
    };
};

}
