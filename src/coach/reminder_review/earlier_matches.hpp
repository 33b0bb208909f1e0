#pragma once
#include <cstdint>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

namespace tarnivel::coach {

bool is_formal_queue(const Json& queue_id);  // a ranked or normal one

// The ids of the last five usual matches before the current one, the latest first
std::vector<std::int64_t> earlier_formal_games(const std::vector<Json>& matches, const Json& current,
                                               std::int64_t current_id);

// The player's match list as the League client gives it, page by page
struct HistoryPages {
    const std::vector<Json>& pages;
    const Json& known_matches;     // {matches}: they complete what a page leaves out
    bool is_whole = false;         // the client has no more
    std::string_view stop_reason;  // why nobody reads on
};
// Which matches those are by this list, and whether it reaches back far enough to be sure of them
Json load_postgame_match_history(const HistoryPages& history, const Json& current, std::int64_t current_id,
                                 std::string_view puuid);

}
