/*
 * Holds the one shared FlashTimerState and takes its lock around each use here; a tick refreshes
 * it and hands back the snapshot for pages.
 */
#include "coach/voice/flash/flash_timers.hpp"

namespace tarnivel::coach {

Guarded<FlashTimerState>& flash_timer_state() {
    static Guarded<FlashTimerState> state;
    return state;
}

Json refresh_flash_timers(const TickView& tick) {
    // One lock spans all three steps, so nobody sees the new line-up with the old game time.
    const auto state = flash_timer_state().lock();
    state->begin_flash_tick(tick.game_key, tick.client_context["enemyLaneAssignments"], tick.now_ms);
    state->observe_flash_match(tick.match);
    return state->flash_timer_snapshot(tick.now_ms);
}

Json flash_timers_for_game(std::string_view game_id, std::uint64_t now_ms) {
    const auto state = flash_timer_state().lock();
    return state->game_id == game_id ? state->flash_timer_snapshot(now_ms) : Json();
}

bool store_flash_rune_references(std::string_view game_id, const Json& enemies_by_role, const Json& reference) {
    return flash_timer_state().lock()->store_flash_rune_references(game_id, enemies_by_role, reference);
}

}
