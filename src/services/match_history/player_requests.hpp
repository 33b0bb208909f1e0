#pragma once
#include <cstdint>
#include <string_view>

// What a request for a player's matches means for the client and for what is stored.
namespace tarnivel::match_history {

// Whether something that last happened at the stamp is still fresh. Without a stamp it isn't. Times in Unix
// milliseconds.
bool is_within_freshness_window(std::int64_t stamp_ms, std::uint64_t now_ms, std::uint64_t window_ms, bool enabled);

enum class RequestedPlayer : std::uint8_t { local_connected = 0, local_offline = 1, other = 2 };

// During a game the local player's own matches need not come from the network. Outside one, everybody counts as other.
RequestedPlayer classify_requested_player(std::string_view requested_id, std::string_view local_id, bool connected,
                                          bool in_game);

}
