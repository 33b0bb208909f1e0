/*
 * Keeps the latest panel of enemy skills in the live state and sends it to the overlay. The tick
 * path merges new data into the stored panel, and the query path hands that panel out only while
 * it still holds, with an empty context as fallback.
 */
#include "coach/runtime/enemy_skills_runtime.hpp"
#include "base/core/numbers.hpp"
#include "base/game/patch_version.hpp"
#include "coach/guidance/enemy_skill_panel.hpp"
#include "coach/runtime/live_state.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::coach {

void tell_enemy_skills(const CoachServices& services, GuardedLiveState& live, const TickView& tick) {
    Json panel = settings::is_runtime_authenticated(services.settings)
                     ? build_enemy_skill_panel(tick, played_patch(tick.match))
                     : build_enemy_skill_context(tick.now_ms);
    {
        // Merging and storing share one lock, so no other update slips in between; the sending
        // waits until it is released.
        const auto state = live.lock();
        panel = merge_enemy_skill_context(state->enemy_skills, std::move(panel));
        state->enemy_skills = panel;
    }
    bridge::emit_to_overlay_main(services.application, "coach-enemy-skill-update", std::move(panel));
}

Json enemy_skill_state(const CoachServices& services, const GuardedLiveState& live) {
    constexpr std::uint64_t fresh_for_ms = 3000;
    const std::uint64_t now = services.bridge.clock().unix_ms_u64();
    Json known = live.lock()->enemy_skills;
    const Json& read = known;
    const auto observed = read["observedAtMs"].as_u64();
    // All conditions must hold together. A panel observed at 10000 ms is still given at 13000, but
    // not at 13001.
    const bool is_current = settings::is_runtime_authenticated(services.settings) &&
                            is_playing(bridge::current_gameflow_phase(services.bridge)) &&
                            read["gameId"].as_text() == bridge::current_game_id_text(services.bridge) && observed &&
                            ms_since(*observed, now) <= fresh_for_ms;
    return is_current ? std::move(known) : build_enemy_skill_context(now);
}

}
