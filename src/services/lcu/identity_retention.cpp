/*
 * Keeps a record of the match that the signed-in player was in and checks it against what the
 * bridge reports now. A caller starts the record once and then asks repeatedly whether it still
 * holds; when it doesn't, the record is emptied and stays inactive until started anew.
 */
#include "services/lcu/identity_retention.hpp"
#include "base/core/text.hpp"
#include "services/bridge/game_window.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/client_data.hpp"
#include "services/lcu/connection_timeline.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::lcu {

static bool game_process_running(const bridge::BridgeState& state, bool exit_observed) {
    if (exit_observed) return false;
    const auto window = bridge::tracked_window(state);
    return window && window->process_id > 0 && ascii_equal(window->process_name, "League of Legends.exe");
}

std::optional<std::int64_t> live_match_game_id(bridge::BridgeState& state) {
    const auto game_id = bridge::current_game_id(state);
    if (!game_id || !is_playing(bridge::current_gameflow_phase(state)) || !summoner_has_puuid(current_summoner(state)))
        return {};
    using State = bridge::LiveGameSessionView::State;
    // A pending live session counts like an active one; in any other state there is no id, and a
    // retention that was running ends.
    const State seen = bridge::current_live_game_session(state).state;
    return seen == State::active || seen == State::pending ? game_id : std::nullopt;
}

IdentityRetention start_identity_retention(bridge::BridgeState& state, bool exit_observed) {
    const auto game_id = live_match_game_id(state);
    if (!game_id) return {};
    return {true, *game_id, game_process_running(state, exit_observed)};
}

bool keep_identity_retention(IdentityRetention& retention, bridge::BridgeState& state, bool exit_observed) {
    if (!retention.active) return false;
    // Once seen, the process stays seen. An observed exit makes the check on this line false, so
    // the exit ends the retention only if an earlier call saw the process.
    retention.game_process_seen |= game_process_running(state, exit_observed);
    const bool exited = retention.game_process_seen && exit_observed;
    if (!exited && live_match_game_id(state) == retention.game_id) return true;
    retention = {};
    return false;
}

void clear_retained_identity(bridge::BridgeState& state) {
    if (!current_summoner(state).is_null()) set_current_summoner(state, {});
    settings::set_current_account_puuid("");
}

}
