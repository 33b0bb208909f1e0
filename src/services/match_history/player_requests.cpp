#include "services/match_history/player_requests.hpp"
#include "base/core/numbers.hpp"

namespace tarnivel::match_history {

bool is_within_freshness_window(std::int64_t stamp_ms, std::uint64_t now_ms, std::uint64_t window_ms, bool enabled) {
    if (stamp_ms < 1 || !enabled) return false;
    return !has_passed(static_cast<std::uint64_t>(stamp_ms), now_ms, window_ms);
}

RequestedPlayer classify_requested_player(std::string_view requested_id, std::string_view local_id, bool connected,
                                          bool in_game) {
    if (!in_game || (!local_id.empty() && local_id != requested_id)) return RequestedPlayer::other;
    return local_id.empty() || !connected ? RequestedPlayer::local_offline : RequestedPlayer::local_connected;
}

}
