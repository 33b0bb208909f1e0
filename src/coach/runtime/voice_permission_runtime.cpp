/*
 * Decides whether a line may begin, go on or be shown as a card. An envelope meets the general
 * obstacles (phase, game, voice setting, sign-in, surface) and is then compared with the live
 * state by the part of the coach whose decision it carries. Refusals travel as short reasons, and
 * an empty one means permission. Several helpers lock the live state themselves, so they run
 * before refusal_by_owner, which works with the lock held.
 */
#include "coach/runtime/voice_permission_runtime.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "base/game/match_queues.hpp"
#include "coach/context/runtime_features.hpp"
#include "coach/lanes/return_runtime.hpp"
#include "coach/reminders/engine/notice_acceptance.hpp"
#include "coach/reminders/library/notice_standing.hpp"
#include "coach/runtime/advice/mainline_narration.hpp"
#include "coach/runtime/live_state.hpp"
#include "coach/runtime/questions/mayhem_question.hpp"
#include "coach/speech/decision_speech.hpp"
#include "coach/speech/line_source.hpp"
#include "coach/speech/voice_policy.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::coach {

namespace {

using Asked = LineSource::Asked;

// Default-constructed and so empty. Callers test empty(), which means that a refusal with an empty
// reason would count as permission.
constexpr std::string_view granted;  // every refusal has a reason

bool is_loading_narration(const Json& envelope) {
    return is_mainline_narration(envelope) && envelope["loading"].as_bool() == true;
}
bool is_lineup_notice(const Json& notice) { return text_of(notice["kind"]) == "lineup"; }

// The empty key is ruled out first; otherwise an envelope with an empty gameId would match while
// no game is known.
bool is_for_current_game(const CoachServices& services, const Json& envelope) {
    const std::string game_key = bridge::current_game_id_text(services.bridge);
    return !game_key.empty() && envelope["voiceContext"]["gameId"].as_text() == game_key;
}

// The rule id picks the switch: "opening-book-x" depends on openingMainline, any other id or none
// on liveBubbles. The role is the envelope's, not the one the coach follows now.
bool role_voice_feature_enabled(const CoachServices& services, const Json& envelope) {
    const bool is_opening = text_of(envelope["coachNoticeDecision"]["ruleId"]).starts_with("opening-book-");
    return role_feature_enabled(services.settings, match_role_named(text_of(envelope["voiceContext"]["role"])),
                                is_opening ? "openingMainline" : "liveBubbles");
}

// Mainline narration, line-up notices and companion lines with a Mayhem generation don't depend on
// the role switches; everything else does.
bool surface_is_on(const CoachServices& services, const Json& envelope) {
    return is_mainline_narration(envelope) || is_lineup_notice(envelope["coachNoticeDecision"]) ||
           mayhem_identity_generation(envelope["companionVoiceDecision"]) ||
           role_voice_feature_enabled(services, envelope);
}

// What stands in the way of a line whatever it says, in this order. The log and the cards' receipts each have their own
// words for it.
struct Obstacle {
    std::string_view for_log, for_receipt;
};
// Callers test one of the two words for emptiness, so a real obstacle needs both. A line from
// another match, for example, is logged as "game_id" while its card is told "match_changed".
constexpr Obstacle no_obstacle, phase_obstacle{"phase", "match_context_unavailable"},
    game_obstacle{"game_id", "match_changed"}, setting_obstacle{"voice_setting", "voice_disabled"},
    sign_in_obstacle{"auth", "auth_required"}, surface_obstacle{"live_bubbles_disabled", "coach_surface_unavailable"};

// Whether the player wants to hear the coach at all
enum class VoiceSetting : bool { counts, is_ignored };

Obstacle find_obstacle(const CoachServices& services, const GuardedLiveState& live, const Json& envelope,
                       VoiceSetting setting = VoiceSetting::counts) {
    // The first obstacle found is the one reported, so the order of these checks decides which
    // reason the log and the receipt show.
    const GamePhase phase = bridge::current_gameflow_phase(services.bridge);
    // During game_start only narration marked as loading may pass; other lines wait for a phase
    // that counts as playing.
    if (!is_playing(phase) && !(phase == GamePhase::game_start && is_loading_narration(envelope)))
        return phase_obstacle;
    if (!is_for_current_game(services, envelope)) return game_obstacle;
    if (setting == VoiceSetting::counts && !player_wants_to_hear(services, live, envelope)) return setting_obstacle;
    if (!settings::runtime_auth_token(services.settings)) return sign_in_obstacle;
    return surface_is_on(services, envelope) ? no_obstacle : surface_obstacle;
}

bool game_is_loading(const CoachServices& services, const GuardedLiveState& live) {
    // Phase and game id are read from the bridge before the live state is locked.
    const GamePhase phase = bridge::current_gameflow_phase(services.bridge);
    const auto game_id = bridge::current_game_id(services.bridge);
    return game_still_loading(live.lock()->game_clock, phase, game_id);
}

// By the part of the coach that made the decision. Each gives a reason, or nothing when the decision still holds.

std::string_view refusal_by_notices(const CoachLiveState& state, const Json& envelope, std::uint64_t now_ms,
                                    Asked asked) {
    const Json& notice = envelope["coachNoticeDecision"];
    const bool is_playing = asked == Asked::while_it_plays;
    // Only an explicit false refuses; a notice without the field goes on to the checks below.
    if (notice["speak"].as_bool() == false) return "speak_false";
    // A line that is already playing answers only for its resource evidence. The wider reminder
    // check and the teaching window apply before it begins, so a window that closes in
    // mid-sentence doesn't cut the line off here.
    if (is_playing) {
        if (!reminder_resource_accepts(*state.reminders, notice, now_ms)) return "resource_evidence";
    } else {
        const std::string_view accepted = reminder_voice_accepts(*state.reminders, notice, now_ms);
        if (accepted != "ok") return accepted;
        if (!notice_in_teaching_window(*state.reminders, notice)) return "teaching_window";
    }
    const Json& call = notice["jungleCall"];
    if (call.is_object() && !match_jungle_call_event(state.jungle.call, call, now_ms)) return "jungle_call";
    if (is_lineup_notice(notice) && !lineup_cue_receipt(state.notices.lineup, notice, now_ms, is_playing))
        return "lineup_cue";
    return is_voice_payload(DecisionKind::coach_notice, envelope) ? granted : "is_coach_notice";
}

std::string_view refusal_by_answers(const CoachLiveState& state, const Json& envelope, std::uint64_t now_ms) {
    if (!is_voice_payload(DecisionKind::live_question, envelope)) return "speech_shape";
    const std::string_view receipt = state.questions.answers.state_of(envelope["liveQuestionDecision"], now_ms);
    // Any state other than "accepted" is passed on as the reason itself.
    return receipt == "accepted" ? granted : receipt;
}

// Reminders, statuses and strategies belong to the plan that the coach follows.
bool plan_decision_holds(const CoachLiveState& state, const Json& envelope, std::uint64_t now_ms) {
    const Json& context = envelope["voiceContext"];
    const Json& reminder = envelope["reminderDecision"];
    // Supply planning comes before the plan comparison because its planId must be present and
    // empty: "" against a followed plan "p1" would be refused below. The is_text test keeps two
    // missing roles from counting as equal.
    if (text_of(reminder["kind"]) == "supply_planning")
        return reminder["role"].is_text() && reminder["role"] == context["role"] && context["planId"].as_text() == "" &&
               short_reminder_holds(state.short_reminder, reminder, now_ms);
    // Role and plan must both match the plan followed now. An envelope with a countdownDecision
    // object is refused here whatever its plan.
    if (context["role"].as_text() != state.voice_plan.role || context["planId"].as_text() != state.voice_plan.plan_id ||
        envelope["countdownDecision"].is_object())
        return false;
    // A reminder is judged before a status, and a status before a strategy; what carries neither
    // of the first two must hold as the current strategy.
    if (reminder.is_object()) return short_reminder_holds(state.short_reminder, reminder, now_ms);
    if (status_action_decision(envelope).is_object())
        return status_authority_revision(state.status_authority, envelope, now_ms);
    return is_current_strategy_voice_payload(envelope, now_ms);
}

std::string_view refusal_by_owner(const CoachLiveState& state, const Json& envelope, std::uint64_t now_ms,
                                  Asked asked) {
    constexpr std::string_view outdated = "source_changed";
    // Permission needs both a decision that still holds and a payload of the right shape. Either
    // failure gives the same reason, "source_changed".
    auto spoken = [&](bool holds, DecisionKind kind) {
        return holds && is_voice_payload(kind, envelope) ? granted : outdated;
    };
    auto decision = [&](std::string_view key) {
        const Json& found = envelope[key];
        return found.is_object() ? &found : nullptr;
    };
    // The first decision object found in this order judges the line, so an envelope with both a
    // companion decision and a coach notice is treated as a companion line. The caller holds the
    // live-state lock meanwhile.
    if (const Json* event = decision("companionVoiceDecision"))
        return spoken(companion_voice_event_still_valid(state.companion, *event, now_ms), DecisionKind::companion);
    if (decision("liveQuestionDecision")) return refusal_by_answers(state, envelope, now_ms);
    if (const Json* notice = decision("equipmentNoticeDecision"))
        return spoken(equipment_notice_is_current(state.notices.equipment, *notice, now_ms),
                      DecisionKind::equipment_notice);
    if (const Json* notice = decision("wardNoticeDecision"))
        return spoken(ward_notice_is_current(state.notices.wards, *notice, now_ms), DecisionKind::ward_notice);
    if (const Json* notice = decision("advisorNoticeDecision"))
        return spoken(advisor_notice_is_current(state.advisor, *notice, now_ms), DecisionKind::advisor_notice);
    if (decision("coachNoticeDecision")) return refusal_by_notices(state, envelope, now_ms, asked);
    if (const Json* event = decision("laneReturnDecision")) {
        // Without the is_text test, a decision and a context that both lack a role would compare
        // as equal.
        const bool is_own_role = (*event)["role"].is_text() && (*event)["role"] == envelope["voiceContext"]["role"];
        return spoken(is_own_role && lane_return_event(state.lanes.opportunity, *event, now_ms),
                      DecisionKind::lane_return);
    }
    return plan_decision_holds(state, envelope, now_ms) ? granted : outdated;
}

// Why the line may not be spoken; nothing when it may.
std::string_view refusal_to_speak(const CoachServices& services, const GuardedLiveState& live, const Json& envelope,
                                  Asked asked, VoiceSetting setting = VoiceSetting::counts) {
    const Json& question = envelope["liveQuestionDecision"];
    // Mayhem answers and loading narration are checked before the general obstacles, so that their
    // own reason is reported even when the phase has changed as well.
    if (mayhem_identity_generation(question) && !mayhem_answer_holds(services, live, question))
        return "mayhem_generation";
    if (is_loading_narration(envelope) && !game_is_loading(services, live)) return "loading";
    const Obstacle obstacle = find_obstacle(services, live, envelope, setting);
    if (!obstacle.for_log.empty()) return obstacle.for_log;
    // Mainline narration is settled here by its own check and doesn't reach refusal_by_owner.
    if (is_mainline_narration(envelope))
        return mainline_narration_current(services, live, envelope) ? granted : "narration";

    const Json& notice = envelope["coachNoticeDecision"];
    // Line-up notices skip the rule check; refusal_by_notices tests them against their cue
    // instead.
    if (notice.is_object() && !is_lineup_notice(notice) && !notice_still_stands(services, notice))
        return "custom_rule_current";
    const std::uint64_t now = services.bridge.clock().unix_ms_u64();
    // The temporary lock lives until refusal_by_owner has returned, so all its comparisons see one
    // state.
    return refusal_by_owner(*live.lock(), envelope, now, asked);
}

// Only questions and coach notices leave a trace in the log; refusals of other lines pass
// silently. A question takes precedence when both are present.
void log_denial(const Json& envelope, std::string_view reason) {
    const Json& question = envelope["liveQuestionDecision"];
    const Json& notice = envelope["coachNoticeDecision"];
    if (question.is_object())
        log::warn({"live_question"}, "live question voice lease denied",
                  {{"step", reason}, {"event_key", question["eventKey"]}});
    else if (notice.is_object())
        log::warn({"coach_voice"}, "coach notice voice lease denied",
                  {{"step", reason}, {"event_key", notice["eventKey"]}, {"rule_id", notice["ruleId"]}});
}

}

void observe_game_clock(GameClock& clock, std::optional<std::int64_t> game_id, std::optional<double> game_time) {
    // A changed id, including one that is now missing, replaces the whole clock and so clears
    // clock_started. From {7, started}, a tick with game 8 at 0.0 gives {8, not started}, and a
    // later tick at 0.5 starts it.
    if (game_id != clock.game_id) clock = {.game_id = game_id};
    // An empty optional is never greater than 0.0, so a tick without a game time leaves the clock
    // as it was.
    if (game_time > 0.0) clock.clock_started = true;
}

bool game_still_loading(const GameClock& clock, GamePhase phase, std::optional<std::int64_t> game_id) {
    // The clock must have been observed for this same game. Until a tick has recorded the new id,
    // the answer is false even on the loading screen.
    return game_id && *game_id > 0 && game_id == clock.game_id &&
           (phase == GamePhase::in_progress || phase == GamePhase::game_start) && !clock.clock_started;
}

bool player_wants_to_hear(const CoachServices& services, const GuardedLiveState& live, const Json& envelope) {
    const Json& companion = envelope["companionVoiceDecision"];
    if (!companion.is_object()) return settings::coach_voice_enabled(services.settings);
    const Json preferences = settings::resolve_visual_config(services.settings);
    const auto generation = mayhem_identity_generation(companion);
    const MayhemVoice voice = voice_permission_for_game(services, live, text_of(envelope["voiceContext"]["gameId"]));
    // In a Mayhem game the line must carry the generation of the present account binding: one made
    // under 4 stays silent once the binding is 5, even with the switch on.
    if (voice.applies)
        return generation && generation == voice.generation &&
               preferences["mayhemCompanionVoiceEnabled"].as_bool() == true;
    // voice.applies is also false when the Mayhem voice isn't offered, so the session is asked
    // again; otherwise the Rift switch could let lines into a Mayhem game.
    return !generation && !bridge::is_current_session_mayhem(services.bridge) &&
           preferences["riftCompanionVoiceEnabled"].as_bool() == true;
}

// Unlike the other two questions about speaking, this one logs its refusals, so each call for a
// refused question or notice writes a warning.
bool line_may_begin(const CoachServices& services, const GuardedLiveState& live, const Json& envelope) {
    const std::string_view reason = refusal_to_speak(services, live, envelope, Asked::before_it_begins);
    if (!reason.empty()) log_denial(envelope, reason);
    return reason.empty();
}

bool holds_unheard(const CoachServices& services, const GuardedLiveState& live, const Json& envelope) {
    // The setting must really be off: a valid line that the player does want to hear gives false.
    // is_ignored then leaves that obstacle out, so that any other one still shows.
    return !player_wants_to_hear(services, live, envelope) &&
           refusal_to_speak(services, live, envelope, Asked::before_it_begins, VoiceSetting::is_ignored).empty();
}

// When the clock starts, narration that still says loading: true is refused as "loading" before
// the general checks are reached. The second part therefore repeats phase, game, sign-in and
// setting itself, and lets only the "lineup-voice" paragraph finish.
bool line_may_go_on(const CoachServices& services, const GuardedLiveState& live, const Json& envelope) {
    if (refusal_to_speak(services, live, envelope, Asked::while_it_plays).empty()) return true;
    // What is said of the line-ups begins on the loading screen and may end after it.
    return envelope["loading"].as_bool() == true && text_of(envelope["paragraph"]["id"]) == "lineup-voice" &&
           bridge::current_gameflow_phase(services.bridge) == GamePhase::in_progress &&
           is_for_current_game(services, envelope) && !game_is_loading(services, live) &&
           settings::runtime_auth_token(services.settings) && player_wants_to_hear(services, live, envelope) &&
           loading_narration_current(services, live, envelope);
}

std::optional<std::string> refusal_to_show(const CoachServices& services, const GuardedLiveState& live,
                                           const Json& envelope) {
    const Obstacle obstacle = find_obstacle(services, live, envelope);
    // General obstacles come first because they have their own words for the card.
    if (!obstacle.for_receipt.empty()) return std::string(obstacle.for_receipt);
    const Json& call = envelope["coachNoticeDecision"]["jungleCall"];
    const std::uint64_t now = services.bridge.clock().unix_ms_u64();
    // line_may_begin would refuse a changed jungle call too, but as "source_invalid"; testing it
    // here gives the card the more exact reason.
    if (call.is_object() && !match_jungle_call_event(live.lock()->jungle.call, call, now)) return "source_changed";
    // A card depends on its line: whatever stops the speech also stops the card, and the detailed
    // reason stays behind in the log.
    if (!line_may_begin(services, live, envelope)) return "source_invalid";
    return {};
}

bool voice_allowed_for_current_game(const CoachServices& services, const GuardedLiveState& live) {
    // Looks only at the phase and at the Mayhem voice; the player's voice switches aren't
    // consulted here.
    return is_playing(bridge::current_gameflow_phase(services.bridge)) &&
           voice_permission_for_game(services, live, bridge::current_game_id_text(services.bridge)).applies;
}

MayhemVoice voice_permission_for_game(const CoachServices& services, const GuardedLiveState& live,
                                      std::string_view game_key) {
    // These early answers carry no generation, which tells them from a voice that is offered but
    // doesn't apply.
    if (game_key.empty() || !settings::mayhem_companion_voice_available(services.settings)) return {};
    MayhemVoice voice{.generation = settings::account_binding_generation()};
    {
        const bridge::GameFacts facts = bridge::current_game_facts(services.bridge);
        // Either the queue or the mode is enough to recognise the game.
        voice.applies = is_mayhem_queue_id(facts.queue) || ascii_equal(facts.mode, "KIWI");
    }
    if (voice.applies) return voice;
    const auto state = live.lock();
    const CompanionVoiceMemory& memory = state->companion;
    // When the bridge's facts don't show Mayhem, the companion's memory may still do so, but only
    // for the same game and the same account binding. Memory from generation 4 doesn't count under
    // generation 5.
    voice.applies = memory.game_id == game_key && memory.mayhem.active && memory.mayhem_generation == voice.generation;
    return voice;
}

}
