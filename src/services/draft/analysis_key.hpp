#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::draft {

// What decides an analysis of a draft
struct DraftQuestion {
    const Json& session;
    std::optional<std::string> chosen_role;  // by the player
    std::string_view style;
    const Json& lane_correction;  // null while there is none
    bool knows_history = false;   // what the player has played lately
};

// The same text for the same question, byte for byte: rooms on other devices compare it.
enum class MatchupPreview { included, left_out };
std::string strategy_request_fingerprint(const DraftQuestion& question, MatchupPreview preview);

// Who would meet whom, with the player's corrections
Json draft_matchup_preview(const Json& session, const Json& lane_correction);

}
