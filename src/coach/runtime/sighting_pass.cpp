/*
 * Runs the coach notices between two ticks when a pending sighting may matter to a reminder. It
 * fetches a new snapshot, makes sure that game, role and time still fit the last tick, and builds
 * a tick view from it. update_panel_sightings then consumes the pending sighting, and the notices
 * run only if it taught something. No lock is held during the fetch or the context cycle.
 */
#include "coach/runtime/sighting_pass.hpp"
#include "base/core/numbers.hpp"
#include "coach/context/lcu_cycle.hpp"
#include "coach/runtime/coach_notices_runtime.hpp"
#include "coach/runtime/live_state.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/evidence/visual_evidence.hpp"
#include "services/live_client/recording_live_client.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/settings/runtime_load_policy.hpp"
#include "services/sidecar/sidecar_manager.hpp"

namespace tarnivel::coach {

namespace {

// What the last tick knew, if somebody waits for the enemy jungler and something has been seen since
std::shared_ptr<const SightingContext> take_sighting_pass_request(const CoachLiveState& state, std::uint64_t now_ms) {
    constexpr std::uint64_t holds_ms = 2500;
    const auto& request = state.forwarding.context;
    // This only looks. The pending sighting stays where it is, so a pass that gives up early
    // leaves it for a later call of update_panel_sightings.
    const bool is_wanted = request && state.tick.watches_enemy_jungler && !request->game_key.empty() &&
                           ms_since(request->taken_at_ms, now_ms) <= holds_ms && state.forwarding.pending;
    return is_wanted ? request : nullptr;
}

bool live_session_idle_or_active(bridge::BridgeState& bridge) {
    using enum bridge::LiveGameSessionView::State;
    const auto state = bridge::current_live_game_session(bridge).state;
    return state == idle || state == active;
}

}

void run_sighting_pass(const CoachServices& services, GuardedLiveState& live, const Scope& scope) {
    const auto now = [&] { return services.bridge.clock().unix_ms_u64(); };
    const auto request = take_sighting_pass_request(*live.lock(), now());
    if (!request || !settings::is_runtime_authenticated(services.settings) ||
        !live_session_idle_or_active(services.bridge))
        return;
    const auto fetched = services.live_client.fetch_live_client_snapshot(scope.within(2s), 100ms);
    // The session is checked a second time because it may have changed during the fetch, which is
    // given up to two seconds.
    if (!fetched || !live_session_idle_or_active(services.bridge)) return;

    // Whatever has changed since the tick is for the next tick to sort out.
    LiveMatch match = read_live_match(live_client::document_of(*fetched));
    const double game_time = match.game_time.value_or(0);
    const std::string game_key = bridge::current_game_id_text(services.bridge);
    // The game clock must not run backwards: a snapshot at 598 s is dropped when the tick was at
    // 600. Written as a negation, the test also drops a time that isn't a number.
    if (game_key != request->game_key || !(game_time >= request->game_time)) return;
    LcuCycleResult cycle = run_lcu_cycle(services, std::move(match));
    // The sighting was noted for the tick's role, so it can't serve another one.
    if (cycle.role != request->role) return;
    const TickView tick{std::move(cycle.match), cycle.context, cycle.role, game_time, now(), game_key};
    if (update_panel_sightings(services, live, tick)) run_coach_notices_tick(services, live, tick);
}

bool update_panel_sightings(const CoachServices& services, GuardedLiveState& live, const TickView& tick) {
    // Taken out before any check, so that each sighting is used at most once. One for another game
    // or role, or one that comes in smooth mode, is dropped with it.
    const auto pending = std::exchange(live.lock()->forwarding.pending, {});
    if (!pending || pending->game_key != tick.game_key || pending->role != tick.role ||
        settings::smooth_mode_enabled(services.settings))
        return false;
    const Json& seen = pending->evidence;
    const std::uint64_t now_ms = services.bridge.clock().unix_ms_u64();
    // Minimap evidence must still be held by the sidecar, and counts as learned only if the
    // jungler's position was recorded. Other evidence needs to be fresh and then counts in any
    // case.
    if (pending->from_minimap)
        return services.sidecar.still_holds(seen) &&
               record_minimap_jungler_position(live.lock()->sightings, tick.game_key, tick.match, seen, now_ms);
    if (!evidence::evidence_hp_ratio_fresh(seen, now_ms)) return false;
    remember_moment(live.lock()->sightings, tick.game_key, tick.match, seen, now_ms);
    return true;
}

}
