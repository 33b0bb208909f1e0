/*
 * Turns the cues of the team plan into cards that are shown and spoken. run_lineup_cues_runtime
 * checks that cues may run, fetches those for this game and these picks, and lets due_cues choose
 * what is due under the live state's lock. The cards are built and queued once that lock is
 * released.
 */
#include "coach/runtime/lineup_cues_runtime.hpp"
#include "base/core/text.hpp"
#include "base/game/live_snapshot.hpp"
#include "coach/context/runtime_features.hpp"
#include "coach/reminders/engine/notice_record.hpp"
#include "coach/runtime/guidance_delivery.hpp"
#include "coach/runtime/live_state.hpp"
#include "coach/runtime/voice_permission_runtime.hpp"
#include "coach/speech/decision_speech.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/team_strategy_context.hpp"
#include "services/settings/client_locale.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::coach {

namespace {

// How long the card is displayed; the notice inside it has its own lifetime from the cue's
// duration.
constexpr int shown_ms = 10'000;

struct DueCue {
    Json notice;
    // Empty if the cue has no deadline; its speech then gets no start limit here.
    std::optional<std::uint64_t> start_before_ms;
};

// There is no card yet at this point, so the player's wish is asked with an empty value.
bool may_run(const CoachServices& services, const GuardedLiveState& live) {
    return bridge::current_map_id(services.bridge) == summoners_rift &&
           settings::runtime_auth_token(services.settings) && player_wants_to_hear(services, live, Json());
}

bridge::TeamPicks picks_of(const LiveMatch& match) {
    bridge::TeamPicks picks;
    for (const LivePlayer& player : match.allies()) picks.allies.push_back(player.champion);
    for (const LivePlayer& player : match.enemies()) picks.enemies.push_back(player.champion);
    return picks;
}

// Of the plan that was made for exactly these champions
std::optional<std::vector<Json>> cues_for_game(bridge::BridgeState& bridge, std::int64_t game_id,
                                               const bridge::TeamPicks& picks) {
    const auto inner = bridge.inner.lock();
    // Plan and session are read under one lock, so both belong to the same moment. If the session
    // has moved on to another game, the plan is not used.
    if (!inner->team_strategy || bridge::extract_game_id(inner->gameflow_session) != game_id) return {};
    return bridge::team_strategy_cues(*inner->team_strategy, game_id, picks);
}

std::vector<DueCue> due_cues(CoachLiveState& state, const TickView& tick, const std::vector<Json>& cues,
                             bool is_english, const VoiceInterrupts& interrupts) {
    std::vector<DueCue> due;
    const Json objectives = build_advisor_event_json(state.advisor);
    for (const SpokenLineupCue& cue :
         run_lineup_cues(state.notices.lineup, tick, cues, objectives, is_english, interrupts)) {
        Json notice = lineup_notice_record(*state.reminders, {.cue_id = cue.cue_id,
                                                              .text = cue.text,
                                                              .observed_at_ms = tick.now_ms,
                                                              .game_time = tick.game_time,
                                                              .lives_ms = cue.duration_ms});
        // Needs the finished notice, so it has to come before the notice is moved into the list.
        register_lineup_cue_event_key(state.notices.lineup, cue.cue_id, notice);
        due.push_back({std::move(notice), cue.deadline_ms});
    }
    return due;
}

Json card_for(const CoachServices& services, const TickView& tick, DueCue cue) {
    // Taken as a copy first, because the notice itself is moved into the card below.
    const Json text = cue.notice["text"];
    Json card = with_locale_field(services.settings, Json::object({{"show", true},
                                                                   {"displayMode", "coach_notice"},
                                                                   {"trigger", "lineup_coach"},
                                                                   {"primaryTip", text},
                                                                   {"displayDurationMs", shown_ms},
                                                                   {"coachNoticeDecision", std::move(cue.notice)}}));
    finalize_decision_speech(card, tick.game_key, match_role_label(tick.role), tick.now_ms);
    // Comes after the speech is finalized, since the limit is written into the card's existing
    // speech and does nothing unless that is enabled.
    if (cue.start_before_ms) limit_speech_start(card, *cue.start_before_ms);
    return card;
}

}

// A cue that has been armed counts as done, the others stay pending: with A armed at 5000 and B at
// 0, A moves to done_cues and B remains.
void sweep_finished_lineup_cues(LineupCueState& state) {
    std::erase_if(state.pending_cues, [&](const auto& entry) {
        const bool is_finished = entry.second.armed_at_ms != 0;
        if (is_finished) state.done_cues.insert(entry.first);
        return is_finished;
    });
}

void limit_speech_start(Json& card, std::uint64_t start_before_ms) {
    if (card["speech"]["enabled"].as_bool() != true) return;
    // Edited as a copy and written back under both keys, so that "speech" and "tts" carry the same
    // limit.
    Json speech = card["speech"];
    speech.set("startBeforeMs", start_before_ms);
    card.set("speech", speech);
    card.set("tts", std::move(speech));
}

void run_lineup_cues_runtime(const CoachServices& services, GuardedLiveState& live, const TickView& tick) {
    if (!may_run(services, live)) return sweep_finished_lineup_cues(live.lock()->notices.lineup);
    const auto game_id = parse_i64(tick.game_key);
    // Without the own team, allies and enemies can't be told apart to match the plan's picks. This
    // return leaves the pending cues as they are, unlike the one above.
    if (!game_id || tick.match.own_team == Team::unknown) return;
    const auto cues = cues_for_game(services.bridge, *game_id, picks_of(tick.match));
    if (!cues) return;

    const VoiceInterrupts interrupts = coach_voice_interrupt_snapshot();
    const bool is_english = settings::client_locale_from_settings(services.settings) == "en-US";
    // The lock lasts only for this statement, so the cards below are made and queued without it.
    std::vector<DueCue> due = due_cues(*live.lock(), tick, *cues, is_english, interrupts);
    for (DueCue& cue : due) queue_live_guidance_job(services, live, card_for(services, tick, std::move(cue)));
}

}
