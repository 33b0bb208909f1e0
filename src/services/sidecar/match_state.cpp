/*
 * Reads one live snapshot and what the League client reports, and refreshes the match flags from
 * them. The two map flags are computed afresh on each call, while the practice session builds on
 * the values of the call before, so the same state has to be passed in every time. Times come from
 * the caller's clock, and game time only shows whether the session moves on.
 */
#include "services/sidecar/match_state.hpp"
#include <algorithm>
#include <array>
#include "base/core/json_fields.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/match_queues.hpp"
#include "base/game/player_lookup.hpp"

namespace tarnivel::sidecar {

namespace {

constexpr std::int64_t practice_queue = 3140;

bool is_on_rift(const Json& snapshot) {
    const Json* map = first_member(snapshot["gameData"], {"mapNumber", "mapId"});
    return map && map->as_i64() == summoners_rift;
}

void update_practice_session(PracticeSession& session, const Json& snapshot, const WatchedGame& game,
                             std::uint64_t now_ms) {
    constexpr double longest = 86'400;
    const auto game_time = snapshot_game_time(snapshot);
    // One player in the list isn't enough: the active player must also be found in the roster.
    const bool is_alone =
        snapshot_all_players(snapshot).size() == 1 && active_player_roster_entry_by(snapshot, Json()) != nullptr;
    const bool was_active = session.active;
    session.active = game.queue_id == practice_queue && game.game_id != 0 &&
                     snapshot["gameData"]["gameMode"].as_text() == "PRACTICETOOL" && is_on_rift(snapshot) && is_alone &&
                     game_time && *game_time >= 0 && *game_time <= longest;
    // The old id and times stay behind here, but the next active call finds was_active false and
    // starts a new session over them.
    if (!session.active) return;

    // Game time running backwards means a restart under the same id: after 300, a reading of 301
    // goes on, while 12 sets started_ms anew.
    const bool goes_on = was_active && session.game_id == game.game_id && *game_time >= session.game_time;
    if (!goes_on) session.started_ms = now_ms;
    // An unchanged game time leaves last_progress_ms alone, so its age tells how long the clock
    // has stood still.
    if (!goes_on || *game_time != session.game_time) session.last_progress_ms = now_ms;
    session.game_id = game.game_id;
    session.game_time = *game_time;
}

}

std::optional<std::int64_t> queue_id_of(const Json& gameflow_session) {
    return json_i64_or_text(gameflow_session["gameData"]["queue"]["id"]);
}

bool is_classic_queue(std::optional<std::int64_t> queue_id) {
    return queue_id && has_queue(queues_before_swift_play, *queue_id);
}

void update_match_state(MatchState& state, const Json& snapshot, const WatchedGame& game, std::uint64_t now_ms) {
    state.classic_queue =
        game.in_game && snapshot["gameData"]["mapNumber"].as_i64() == summoners_rift && is_classic_queue(game.queue_id);
    state.on_rift = game.in_game && is_on_rift(snapshot);
    update_practice_session(state.practice, snapshot, game, now_ms);
}

}
