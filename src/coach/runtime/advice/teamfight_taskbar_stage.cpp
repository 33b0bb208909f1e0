#include "coach/runtime/advice/teamfight_taskbar_stage.hpp"
#include "base/core/missing.hpp"
#include "base/game/lane_roles.hpp"
#include "coach/context/game_key.hpp"
#include "coach/context/lane_authority.hpp"
#include "coach/context/runtime_features.hpp"
#include "coach/facts/teamfight_facts.hpp"
#include "coach/runtime/advice/own_skill_hud.hpp"
#include "coach/runtime/live_state.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/ws_messages.hpp"

namespace tarnivel::coach {

namespace {

// Null in a tick that has nothing new to show
Json next_coach_reference(CoachLiveState& state, const TickView& tick, const std::string& game_key) {
    build_teamfight_roster(state.teamfight, game_key, tick.snapshot, tick.client_context, tick.now_ms);
    return build_coach_reference(state.teamfight, game_key, tick.role, tick.now_ms, state.tick.mainline.opening_facts);
}

}

void run_teamfight_taskbar_stage(const CoachServices& services, GuardedLiveState& live, const TickView& tick) {
    const bool is_enabled = is_known_role(tick.role) &&
                            role_feature_enabled(services.settings, tick.role, "liveBubbles") &&
                            has_lane_authority(tick.client_context);
    const std::string game_key =
        match_context_game_id(tick.snapshot, tick.client_context, bridge::current_game_id(services.bridge));
    Json reference;
    if (is_enabled)
        reference = next_coach_reference(*live.lock(), tick, game_key);
    else
        live.lock()->teamfight = {};
    if (!reference.is_null()) {
        const Json& known = reference;
        const bool shows_skills = known["fresh"].as_bool() == true && !known["ownSkillUpgrade"].is_null();
        reference.set("ownSkillHud", shows_skills ? own_skill_hud_placement(services) : Json());
        bridge::emit_to_all(services.application, "coach-reference-update", reference);
        bridge::broadcast_envelope(services.bridge, "COACH_REFERENCE_UPDATE", std::move(reference));
    }
    missing<"advice: task bar of fights">();
}

}
