/*
 * Lets go of a match that is over and settles what it leaves behind. end_match takes the leftovers
 * out with begin_anew, which swaps in a fresh live state under the lock, and then does the telling
 * and keeping without it. Lights and a gank follow-up are dealt with in any case. Training, the
 * phase rating and the clearing of the bridge's game caches follow only if a match was played.
 */
#include "coach/runtime/match_end.hpp"
#include "base/core/log.hpp"
#include "base/core/spellings.hpp"
#include "coach/guidance/decision_records.hpp"
#include "coach/guidance/reminder_light_runtime.hpp"
#include "coach/quests/phase_rating.hpp"
#include "coach/quests/training_challenge/prompt.hpp"
#include "coach/reminders/engine/phase_notices.hpp"
#include "coach/runtime/quests/phase_ratings.hpp"
#include "coach/runtime/quests/quest_capture_runtime.hpp"
#include "coach/runtime/request_upkeep.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/coach_documents.hpp"
#include "services/bridge/draft_session.hpp"
#include "services/bridge/ws_messages.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach"};

// What the finished match leaves behind
struct FinishedMatch {
    bool was_played = false;
    std::optional<std::int64_t> game_id;  // the client may speak of the next match already
    SharedJson quest_state;
    std::unique_ptr<TrainingMatch> training;
    Json gank_followup;        // its record, if one was still being followed
    std::vector<Json> lights;  // what takes the reminders' light away
};

FinishedMatch begin_anew(CoachLiveState& state, std::uint64_t now_ms) {
    // An active session or a known mainline identity is enough to count as played. What is moved
    // out here would otherwise be lost when the state is replaced below.
    FinishedMatch finished{.was_played = state.tick.in_game_session_active || !state.tick.mainline.identity.empty(),
                           .game_id = state.game_clock.game_id,
                           .quest_state = std::move(state.quests.last_quest_state),
                           .training = std::move(state.quests.training),
                           .gank_followup = observe_followup_game(state.status.followup, {}, 0, now_ms),
                           .lights = clear_reminder_lights(state.notices.lights, now_ms)};
    // Dropping a stop_source does not ask its request to stop, so this must happen before the old
    // state is overwritten.
    state.abort_pending_request_tasks();
    // Done on the old parts, because the generation, runes and status authority are carried into
    // the fresh state below.
    reset_quest_plan_ticket(state.quests.plan_request_generation);
    reset_rune_reference_state(state.runes);
    note_native_clear(state.status_authority, now_ms);

    // These tell late answers and readers that something has changed, so they go on counting.
    CoachLiveState fresh;
    fresh.runes = std::move(state.runes);
    fresh.status_authority = std::move(state.status_authority);
    fresh.quests.plan_request_generation = std::move(state.quests.plan_request_generation);
    fresh.tick.seen_session_generation = state.tick.seen_session_generation;
    fresh.tick.heartbeat_at_ms = state.tick.heartbeat_at_ms;
    fresh.tick.mainline.session = state.tick.mainline.session;
    fresh.tick.accepted_plans = state.tick.accepted_plans;
    fresh.support_pilot.enabled_until_ms = state.support_pilot.enabled_until_ms;  // asked for anew only now and then
    fresh.jungle.call = std::move(state.jungle.call);
    reset_jungle_call_state(fresh.jungle.call);
    // Swapped, so the engine lives on with what prune_to_phase_notices leaves in it, and neither
    // state is left with a null pointer.
    fresh.reminders.swap(state.reminders);
    prune_to_phase_notices(*fresh.reminders);
    state = std::move(fresh);
    return finished;
}

// What the player has trained in the match counts now; its tasks are told with that.
void settle_training(const CoachServices& services, FinishedMatch& finished) {
    if (!finished.training) return;
    // The remembered id comes first, then "gameId", then "game_id" of the quest state, each only
    // if positive. If none fits, the training is settled with an empty id.
    std::optional<std::int64_t> game_id = positive(finished.game_id);
    for (const char* key : {"gameId", "game_id"})
        if (!game_id) game_id = positive(json_i64_or_text((*finished.quest_state)[key]));
    const Json view = finished.training->settle(services.bridge, game_id ? std::to_string(*game_id) : "");
    // A copy is changed and put in place of the shared value, so other holders of the old one see
    // no change.
    Json state = *finished.quest_state;
    if (state.is_object()) set_both(state, "trainingChallenge", "training_challenge", view);
    finished.quest_state = std::move(state);
    const TrainingProfile profile = current_training_profile(services.bridge, current_profile_owner());
    bridge::emit_to_all(services.application, "training-challenge-profile-update",
                        told_training_profile(services, profile));
}

}

void end_match(CoachRuntime& coach) {
    const CoachServices& services = coach.services;
    reset_match_value_display(services, coach.match_value);
    sync_mainline_request_state(coach);
    // The lock ends with this statement; what follows records and sends messages, which must not
    // happen under it.
    FinishedMatch finished = begin_anew(*coach.live.lock(), coach.now_ms());
    publish_reminder_lights(services, finished.lights);
    if (!finished.gank_followup.is_null()) record_runtime_decision_event(services, std::move(finished.gank_followup));
    // After a first call the state is fresh, so repeated calls for the same ended match normally
    // stop here and rate nothing twice.
    if (!finished.was_played) return;

    // Must come before the rating: it replaces the quest state with one that holds the settled
    // training, and the lines below rate, keep and capture that.
    settle_training(services, finished);
    if (const Json rating = build_quest_phase_rating(finished.quest_state); !rating.is_null()) {
        keep_phase_rating(services, finished.game_id, finished.quest_state, rating);
        capture_final_quest_state(services, finished.quest_state, rating);
        bridge::tell_everyone(services, "quest-early-summary-update", rating);
        bridge::tell_everyone(services, "quest-phase-rating-update", rating);
    }
    bridge::clear_game_caches(services.bridge);
    bridge::reset_draft_session(services.bridge);
    log::info(target, "realtime coach context cleared after leaving game");
}

}
