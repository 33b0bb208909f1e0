#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// What pages are told while a draft's analysis is under way.
namespace tarnivel::draft {

// The stored result for the question that is being asked now: with the player's pick, and without what the backend had
// worked out only provisionally for another question.
struct CurrentPick {
    Json selected_pick, selected_context;  // null without a pick
};
Json finalize_algo_result(Json result, const CurrentPick& pick, std::string_view request_key);

struct DraftProgress {
    std::size_t allies = 0, enemies = 0;  // how many champions are known
    std::string_view detected_role;
    std::optional<std::string> focused_role;
    std::string_view session_key;
    Json training_challenge;  // what the player is asked about his challenge
};
Json build_draft_session_payload(const DraftProgress& progress);

}
