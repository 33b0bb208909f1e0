/*
 * Builds the lane return payload from the remembered lane opportunities, the current game id and
 * the clock.
 */
#include "coach/runtime/lane_return_timers.hpp"
#include "base/game/live_snapshot.hpp"
#include "coach/lanes/return_runtime.hpp"
#include "coach/runtime/live_state.hpp"
#include "services/bridge/gameflow.hpp"

namespace tarnivel::coach {

Json lane_return_timers_payload(const CoachServices& services, const GuardedLiveState& live) {
    const std::string game_key = bridge::current_game_id_text(services.bridge);
    // A false value doesn't stop the call; it tells lane_return_timers that no match on this map
    // is being played.
    const bool has_timers = !game_key.empty() && bridge::current_map_id(services.bridge) == summoners_rift &&
                            is_playing(bridge::current_gameflow_phase(services.bridge));
    const std::uint64_t now = services.bridge.clock().unix_ms_u64();
    return lane_return_timers(live.lock()->lanes.opportunity, game_key, now, has_timers);
}

}
