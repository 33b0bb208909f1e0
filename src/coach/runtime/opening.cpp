/*
 * Prepares the teaching of the opening before a match and sends its signals, the economy and the
 * phase as the match goes on. The pregame pass may request a lesson and puts a brief on the
 * line-ups in its place until there is one. Lessons and briefs are kept in the mainline memory of
 * the live state, from which emit_teaching takes what to deliver. The functions read or change
 * that memory under the lock and send after they have let it go.
 */
#include "coach/runtime/opening.hpp"
#include "base/core/json_fields.hpp"
#include "base/game/laning.hpp"
#include "coach/context/lcu_cycle.hpp"
#include "coach/context/lcu_snapshot.hpp"
#include "coach/context/mainline_phase.hpp"
#include "coach/context/user_role.hpp"
#include "coach/facts/item_price_refresh.hpp"
#include "coach/guidance/economy_overlay.hpp"
#include "coach/reminders/library/reminder_rules_runtime.hpp"
#include "coach/runtime/advice/opening_teaching.hpp"
#include "coach/runtime/advice/session_gate.hpp"
#include "coach/runtime/advice/teaching_delivery.hpp"
#include "coach/voice/voice_tick.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/lcu_payload.hpp"
#include "services/bridge/ws_messages.hpp"

namespace tarnivel::coach {

namespace {

// Until there is a lesson for the opening, what is said of the line-ups is one by itself.
void tell_line_up(CoachRuntime& coach, const Json& client_context, std::int64_t game_id) {
    const CoachServices& services = coach.services;
    // The text and the session key are worked out before the lock, which then covers just the
    // check and the storing.
    const std::string text = build_lineup_context(services, client_context);
    if (text.empty()) return;
    std::string session_key = narration_session_key(services);
    const auto state = coach.live.lock();
    MainlineMemory& mainline = state->tick.mainline;
    // A lesson with paragraphs, a quest plan or a line-up already told in this game makes the
    // brief needless. The check and the changes below share one lock, so no lesson can arrive
    // between them.
    if (mainline.teaching.has_paragraphs() || !state->quests.current_quest_plan->is_null() ||
        state->tick.lineup.lineup_spoken_game_id == game_id)
        return;
    state->tick.lineup.pending_lineup = {game_id, text};
    // The brief starts from an empty lesson. It is stored first, because the teaching queue is
    // then set from the stored one.
    mainline.teaching.pending_opening_brief = add_lineup_overview_paragraph({}, text);
    set_teaching_queue(mainline.teaching, mainline.teaching.pending_opening_brief, std::move(session_key));
    mainline.opening_facts.set("nativeGameId", std::to_string(game_id));
    // A role that can't be resolved is kept as empty text.
    mainline.opening_facts.set("nativeRole", resolve_user_role(client_context, services.bridge).value_or(""));
}

void emit_teaching(CoachRuntime& coach, Json signal) {
    signal.set("gameId", bridge::current_game_id(coach.services.bridge));
    Json lesson;
    std::uint64_t session;
    {
        const auto state = coach.live.lock();
        const TeachingState& teaching = state->tick.mainline.teaching;
        // What was already delivered goes before the brief that is still pending. The lesson is
        // copied out together with its session number under one lock, so that the two belong
        // together.
        lesson = teaching.delivered_teaching_queue.value_or(Json());
        if (lesson.is_null()) lesson = teaching.pending_opening_brief;
        session = state->tick.mainline.session;
    }
    // Without a lesson the signal goes out all the same.
    if (!lesson.is_null()) deliver_opening_brief(coach, session, lesson);
    bridge::emit_to_all(coach.services.application, "mainline-teaching-signal", std::move(signal));
}

}

void run_pregame_teaching_pass(CoachRuntime& coach) {
    const CoachServices& services = coach.services;
    if (bridge::is_current_session_mayhem(services.bridge)) return;
    coach.feature_policy.refresh_ai_feature_policy();

    // An id that isn't positive gives an empty value. The opening may still be requested then, but
    // the brief on the line-ups and the narration mark are left out.
    const auto game_id = positive(bridge::current_game_id(services.bridge));
    Json context = attach_match_context(bridge::build_lcu_update_payload(services.bridge), {}, game_id);
    // The gate decides whether a request is due; the role and the session number for it come from
    // its answer.
    if (const auto session = mainline_session_gate(coach, context, "opening", 0)) {
        const std::string game_key = bridge::current_game_id_text(services.bridge);
        LiveMatch match;  // of which only the client tells yet
        find_version(services, match, context);
        start_opening_request(coach, {std::move(match), context, session->role, 0, coach.now_ms(), game_key},
                              session->number);
    }
    // Comes before the teaching is read below, so that a brief stored here is already there when
    // emit_teaching looks for one.
    if (game_id) tell_line_up(coach, context, *game_id);
    Json loading;
    bool teaches;
    {
        // The block ends the lock before emit_teaching, which takes it again.
        const auto state = coach.live.lock();
        TeachingState& teaching = state->tick.mainline.teaching;
        loading = teaching_loading_signal(teaching, coach.now_ms());
        teaches = teaching.has_paragraphs();
    }
    // The narration is marked just when the teaching has paragraphs and the game is known.
    if (teaches && game_id) mark_tick_narration(std::to_string(*game_id), coach.now_ms());
    if (!loading.is_null()) emit_teaching(coach, std::move(loading));
}

void emit_economy_overlay(CoachRuntime& coach, const TickView& tick) {
    item_price_runtime().refresh_item_price_catalog(coach.services, tick.match);
    Json economy = build_economy_overlay(tick.match, coach.now_ms());
    // When there is nothing to show the builder gives null, and no message is sent.
    if (!economy.is_null()) bridge::emit_to_all(coach.services.application, "economy-data", std::move(economy));
}

std::string_view emit_mainline_phase(CoachRuntime& coach, const TickView& tick) {
    const std::string_view phase = match_stage_at(tick.game_time);
    {
        const auto state = coach.live.lock();
        // Comparing and storing happen under one lock, so of two callers with the same new phase
        // one tells of it. The phase is returned either way.
        if (state->tick.mainline.phase == phase) return phase;
        state->tick.mainline.phase = phase;
    }
    // The time stands under two spellings with the same value.
    Json payload = Json::object(
        {{"phase", phase}, {"gameTime", tick.game_time}, {"game_time", tick.game_time}, {"updatedAt", coach.now_ms()}});
    // The order of the two sends matters: this one gets a copy, the next one moves the payload
    // away.
    bridge::emit_to_all(coach.services.application, "mainline-phase-update", payload);
    bridge::broadcast_envelope(coach.services.bridge, "MAINLINE_PHASE_UPDATE", std::move(payload));
    return phase;
}

void emit_teaching_signal(CoachRuntime& coach, const TickView& tick) {
    // The lock lasts to the end of this statement, so it is free again when emit_teaching asks for
    // it.
    Json signal =
        refresh_teaching_signal(coach.live.lock()->tick.mainline.teaching, tick.match, tick.game_time, coach.now_ms());
    if (!signal.is_null()) emit_teaching(coach, std::move(signal));
}

}
