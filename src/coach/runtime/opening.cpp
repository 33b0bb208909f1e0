#include "coach/runtime/opening.hpp"
#include "base/core/json_fields.hpp"
#include "base/game/lane_champions.hpp"
#include "base/game/live_snapshot.hpp"
#include "coach/advice/advice_stages.hpp"
#include "coach/backend/mainline_session.hpp"
#include "coach/context/lane_authority.hpp"
#include "coach/context/lcu_snapshot.hpp"
#include "coach/context/mainline_phase.hpp"
#include "coach/context/runtime_features.hpp"
#include "coach/context/user_role.hpp"
#include "coach/facts/item_price_refresh.hpp"
#include "coach/guidance/economy_overlay.hpp"
#include "coach/runtime/advice/session_gate.hpp"
#include "coach/voice/voice_tick.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/lcu_payload.hpp"
#include "services/bridge/match_documents.hpp"
#include "services/bridge/team_strategy_context.hpp"
#include "services/bridge/ws_messages.hpp"

namespace tarnivel::coach {

namespace {

// What the plan for these ten champions says; null when there is none.
Json build_lineup_context(const CoachServices& services, const Json& context, std::int64_t game_id,
                          std::string_view role) {
    const auto allies = texts_of(ordered_role_values(context["myTeam"], context["myLaneAssignments"]));
    const auto enemies = texts_of(ordered_role_values(context["enemyTeam"], context["enemyLaneAssignments"]));
    const auto inner = services.bridge.inner.lock();
    if (inner->map_id != summoners_rift || !inner->team_strategy ||
        bridge::extract_game_id(inner->gameflow_session) != game_id)
        return {};
    const auto picks = bridge::picks_from_catalog(*inner, allies, enemies);
    return bridge::team_strategy_live_context(*inner->team_strategy, game_id, picks, role, 0).value_or(Json());
}

void tell_line_up(CoachRuntime& coach, const Json& line_up, std::int64_t game_id) {
    const auto state = coach.live.lock();
    MainlineMemory& mainline = state->tick.mainline;
    if (mainline.teaching.active || !state->quests.current_quest_plan.is_null() || mainline.narrated_game == game_id)
        return;
    mainline.narrated_game = game_id;
    mainline.teaching.brief = speak_lineup_overview(line_up);
}

void emit_teaching(CoachRuntime& coach, Json signal) {
    signal.set("gameId", bridge::current_game_id(coach.services.bridge));
    const Json brief = coach.live.lock()->tick.mainline.teaching.brief;
    if (!brief.is_null()) deliver_opening_brief(coach.services, brief);
    bridge::emit_to_all(coach.services.application, "mainline-teaching-signal", std::move(signal));
}

}

void start_opening_request(CoachRuntime& coach, const Json& client_context, std::uint64_t session) {
    if (!opening_request_gate(coach.live.lock()->tick.mainline.opening, coach.now_ms())) return;
    coach.services.tasks.start("opening teaching", [&coach, client_context, session](Scope& scope) {
        std::optional<Json> told;
        const AtExit settle([&] {
            const auto state = coach.live.lock();
            MainlineMemory& mainline = state->tick.mainline;
            if (mainline.session != session) return;
            mainline.opening.in_flight = false;
            if (told) mainline.opening.result = std::move(*told);
        });
        if (auto answer = request_opening_teaching(coach.services, scope, client_context)) told = std::move(*answer);
    });
}

void run_pregame_teaching_pass(CoachRuntime& coach) {
    const CoachServices& services = coach.services;
    if (bridge::is_current_session_mayhem(services.bridge)) return;
    coach.feature_policy.refresh_ai_feature_policy();

    const auto game_id = bridge::current_game_id(services.bridge);
    const Json context = attach_match_context(bridge::build_lcu_update_payload(services.bridge), {}, game_id);
    if (const auto session = mainline_session_gate(coach, context, "opening", 0))
        start_opening_request(coach, context, session->number);
    if (game_id) {
        const std::string_view role = resolve_user_role(context, services.bridge).value_or("");
        const Json line_up = build_lineup_context(services, context, *game_id, role);
        if (!line_up.is_null()) tell_line_up(coach, line_up, *game_id);
    }
    Json loading;
    bool teaches;
    {
        const auto state = coach.live.lock();
        TeachingState& teaching = state->tick.mainline.teaching;
        loading = teaching_loading_signal(teaching, coach.now_ms());
        teaches = teaching.active;
    }
    if (teaches && game_id.value_or(0) > 0) mark_tick_narration(std::to_string(*game_id), coach.now_ms());
    if (!loading.is_null()) emit_teaching(coach, std::move(loading));
}

void emit_economy_overlay(CoachRuntime& coach, const TickView& tick) {
    item_price_runtime().refresh_item_price_catalog(coach.services, tick.snapshot, tick.client_context);
    Json economy = build_economy_overlay(tick.snapshot, tick.client_context, coach.now_ms());
    if (!economy.is_null()) bridge::emit_to_all(coach.services.application, "economy-data", std::move(economy));
}

std::string_view emit_mainline_phase(CoachRuntime& coach, const TickView& tick) {
    const std::string_view phase = mainline_phase_at(tick.game_time);
    {
        const auto state = coach.live.lock();
        if (state->tick.mainline.phase == phase) return phase;
        state->tick.mainline.phase = phase;
    }
    Json payload = Json::object(
        {{"phase", phase}, {"gameTime", tick.game_time}, {"game_time", tick.game_time}, {"updatedAt", coach.now_ms()}});
    bridge::emit_to_all(coach.services.application, "mainline-phase-update", payload);
    bridge::broadcast_envelope(coach.services.bridge, "MAINLINE_PHASE_UPDATE", std::move(payload));
    return phase;
}

void emit_teaching_signal(CoachRuntime& coach, const TickView& tick) {
    Json signal = next_teaching_signal(coach.services, tick);
    if (!signal.is_null()) emit_teaching(coach, std::move(signal));
}

}
