#pragma once
#include <optional>
#include <string>
#include <vector>
#include "base/core/json.hpp"
#include "services/draft/draft_lineup.hpp"
#include "services/draft/selected_player.hpp"

namespace tarnivel::draft {

// All that the backend is told when it is asked about a line-up
struct DraftRequestInput {
    Json session;  // a champion select, or the running match's line-up in that shape
    bool in_match = false;
    std::string locale;
    std::string role;  // that advice is wanted for
    std::string style;
    DraftTeams teams;  // with the player's corrections
    std::vector<std::string> bans;
    Json public_view;
    std::shared_ptr<const Json> history;  // what the player has been playing
    Json pool;                            // his champions by role; null when there are none for this queue
    std::optional<std::int64_t> queue;    // none unless it is a draft queue that the backend knows
    std::optional<OwnPick> own_pick;
    Json first_pick;       // null unless he is to pick now
    Json matchup_preview;  // null in a match
};
Json build_draft_request_body(const DraftRequestInput& input);

}
