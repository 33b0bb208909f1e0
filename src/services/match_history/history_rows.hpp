#pragma once
#include <cstdint>
#include <functional>
#include <span>
#include <vector>
#include "base/core/json.hpp"

namespace tarnivel::bridge {
class BridgeState;
}

// Match histories as their sources tell them, made into one list of matches in the client's shape.
namespace tarnivel::match_history {

// Queues whose matches the list takes in besides the usual ones: Mayhem always, and what is being played now.
using QueueIds = std::vector<std::int64_t>;
QueueIds extra_history_queue_ids(const bridge::BridgeState& state);
bool has_extra_queue_game(std::span<const Json> rows, const QueueIds& extra_queues);

Json::Items history_rows_from_response(const Json& response);
Json::Items listed_rows(const Json& response, const QueueIds& extra_queues);  // those that the list takes in

void append_rows(Json::Items& rows, Json::Items more);
void dedup_by_game_id(Json::Items& rows);  // the first of each stays; rows without an id all do

// Asks for page after page until there are enough rows, a page brings no match that wasn't there before, or an answer
// fails. The function gets the first match's place.
struct HistoryWalk {
    std::uint32_t page_size = 0;
    std::size_t target = 0;
};
struct WalkedHistory {
    Json::Items rows;
    bool is_whole = true;  // no answer failed
};
WalkedHistory walk_history(HistoryWalk walk, const QueueIds& extra_queues,
                           const std::function<Result<Json>(std::uint32_t start)>& ask);

}
