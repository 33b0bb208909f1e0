/*
 * Handles what the windows report about a fired reminder: the start of its line, the later phases
 * of it, and its sound. A start first updates the live state and then the reminder session; only a
 * start that the session accepts goes on to growth, the review of an earlier match and the
 * decision record. Start and sound reports fix one game key and clock value and estimate the game
 * time from them, which may stay unknown. The live and session locks are taken one after the
 * other, not nested.
 */
#include "coach/runtime/reminder_receipts_runtime.hpp"
#include <cmath>
#include "base/core/env_flags.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "coach/context/match_record.hpp"
#include "coach/guidance/decision_records.hpp"
#include "coach/reminders/engine/delivery_limits.hpp"
#include "coach/reminders/engine/state.hpp"
#include "coach/reminders/library/game_rules.hpp"
#include "coach/reminders/library/reminder_session_runtime.hpp"
#include "coach/reminders/library/review_identity.hpp"
#include "coach/reminders/library/review_reminders.hpp"
#include "coach/reminders/library/stored_library.hpp"
#include "coach/reminders/rules/condition_fields.hpp"
#include "coach/runtime/live_state.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/telemetry/growth/growth_sync.hpp"

namespace tarnivel::coach {

namespace {

// Game key and clock are read once, so that the records made from one report carry the same
// values.
struct Moment {
    explicit Moment(const CoachServices& services)
        : game_key(bridge::current_game_id_text(services.bridge)), now_ms(services.bridge.clock().unix_ms_u64()) {}
    std::string game_key;
    std::uint64_t now_ms;
};

// Seconds. The game tells its time once a second only.
std::optional<double> estimate_reminder_game_time(const CoachServices& services, const GuardedLiveState& live,
                                                  const Moment& moment) {
    constexpr std::uint64_t sample_holds_ms = 3000;
    if (!reminder_runtime_active(services)) return {};
    const auto state = live.lock();
    const ReminderEngineState& engine = *state->reminders;
    // The sample must be of the same game and at most 3000 ms old; a gap of exactly 3000 still
    // counts. A sample later than `moment` is refused before the subtraction, which is unsigned
    // and would wrap.
    if (!engine.last_game_time || engine.game_id != moment.game_key || engine.last_now_ms > moment.now_ms ||
        moment.now_ms - engine.last_now_ms > sample_holds_ms)
        return {};
    // With a game time of 600 s sampled at 10000 ms and a moment of 11500 ms, this gives 600 +
    // 1500 / 1000 = 601.5 s.
    return *engine.last_game_time + static_cast<double>(moment.now_ms - engine.last_now_ms) / 1000;
}

// Tells the review of an earlier match when a reminder that was saved from it plays in this one. `record_of` makes the
// record of what is in force.
template <class RecordOf>
void report_review_reminder(const CoachServices& services, const Moment& moment, std::string_view fire_id,
                            std::optional<double> game_time, RecordOf record_of) {
    // Three things are needed before the library is looked at: an identity, the environment
    // switch, which counts as on when it is not set, and an active reminder runtime.
    const auto identity = review_identity(services.settings);
    if (!identity || !is_switched_on(env_or("TARNIVEL_REVIEW_REMINDER_RECEIPTS", "on")) ||
        !reminder_runtime_active(services))
        return;
    const auto library = current_reminder_library(services);
    if (!library) return;
    // A copy, because entries are erased from it below and the library itself must keep them.
    std::vector<ReviewSource> sources = (*library)->review_sources;
    // Both keys must match, so that what was saved under another account or user scope gets no
    // record of this match.
    std::erase_if(sources, [&](const ReviewSource& source) {
        return source.account_key != identity->account_key || source.user_scope_key != identity->user_scope_key;
    });
    if (sources.empty()) return;
    const SharedRules rules = load_game_reminder_rules(services);
    Json record = record_of(ReviewPlayback{.sources = sources,
                                           .rules = *rules,
                                           .game_id = moment.game_key,
                                           .fire_id = fire_id,
                                           .game_time = game_time,
                                           .now_ms = moment.now_ms});
    // Records are kept under a numeric game id, so a key that does not parse drops the record. A
    // null record is not kept either.
    const auto game_id = parse_i64(moment.game_key);
    if (!record.is_null() && game_id) keep_review_reminder_start(services, *game_id, std::move(record));
}

// Of this match, and in words that are known
bool is_sound_report(const Json& report, const Moment& moment) {
    constexpr std::size_t longest_id = 128;
    const std::string_view fire_id = text_of(report["fireId"]);
    const Json& rule_id = report["ruleId"];
    // The empty game key is refused before the comparison, so a report cannot fit merely because
    // no game is known. The fire id must be there; the rule id may be null, but otherwise has to
    // be text of at most 128 bytes.
    return !moment.game_key.empty() && report["gameId"].as_text() == moment.game_key &&
           one_of(report["sound"], {"ding", "dingdong", "alert"}) &&
           one_of(report["status"], {"played", "muted", "skipped", "failed"}) && !fire_id.empty() &&
           fire_id.size() <= longest_id &&
           (rule_id.is_null() || (rule_id.is_text() && text_of(rule_id).size() <= longest_id));
}

}

void start_reminder_session(const CoachServices& services, GuardedLiveState& live, const Json& card,
                            const Json& receipt, std::string_view window) {
    const Moment moment(services);
    {
        // These two steps are done even if the session does not accept the start below.
        const auto state = live.lock();
        lineup_cues_observe_decisions(state->notices.lineup, card, moment.game_key, moment.now_ms);
        record_delivery_receipt(*state->reminders, card["coachNoticeDecision"], moment.now_ms);
    }
    // Locks the live state, so it is done between the two blocks and not inside either of them.
    const auto game_time = estimate_reminder_game_time(services, live, moment);
    std::optional<StartedFire> started;
    {
        const auto session = lock_reminder_session(services);
        started = record_started_receipt(*session, card, receipt,
                                         {.surface = window, .game_time = game_time, .now_ms = moment.now_ms});
    }
    if (!started) return;
    auto* growth = services.application.managed().find<telemetry::GrowthSync>();
    const auto game_id = parse_i64(moment.game_key);
    // Only a line that was played as audio counts as heard, and the game id and game time must
    // both be known.
    if (growth && game_id && game_time && receipt["phase"] == "started" && receipt["playbackMode"] == "audio")
        growth->note_heard_reminder(*game_id, card, *game_time);
    // The callback runs within this call, so it may capture the card and the receipt by reference.
    report_review_reminder(services, moment, started->fire_id, game_time, [&](const ReviewPlayback& playback) {
        return review_notice_started_record(playback, card, receipt);
    });
    // Does not depend on the review: this event is written even when no saved reminder belongs to
    // the fire.
    if (!started->record.is_null())
        record_runtime_decision_event(services, Json::object({{"schemaVersion", "coach_reminder_started_v1"},
                                                              {"kind", "reminder_started"},
                                                              {"start", std::move(started->record)}}));
}

void report_reminder_playback_phase(const CoachServices& services, GuardedLiveState& live, const Json& receipt,
                                    std::string_view window) {
    // Only overlay-main decides on the delivery: a failure reported by another window is not a
    // skip for the engine.
    if (window == "overlay-main" && one_of(receipt["phase"], {"failed", "skipped"}))
        record_delivery_skip(*live.lock()->reminders, receipt);
    // The session gets the receipt whatever its window or phase; the window is passed along for it
    // to judge.
    record_terminal_receipt(*lock_reminder_session(services), receipt, window);
    // The teaching card goes when its line is over, whether it ended, failed, was interrupted or
    // was skipped, but again only on word from overlay-main.
    if (window == "overlay-main" && one_of(receipt["phase"], {"ended", "failed", "interrupted", "skipped"}))
        clear_teaching_on_receipt(services.application.managed().get<ReminderRuntime>().lessons.lock()->cards, receipt);
}

void emit_reminder_sound(const CoachServices& services, const GuardedLiveState& live, const Json& report) {
    const Moment moment(services);
    const auto game_id = parse_u64(moment.game_key);
    // The record carries the game id as a number, so a key that does not parse ends here, as does
    // a report of another match or with an unlisted sound or status.
    if (!game_id || !is_sound_report(report, moment)) return;
    const auto game_time = estimate_reminder_game_time(services, live, moment);
    // Written for muted, skipped and failed sounds too. A known time is rounded to milliseconds,
    // so 601.5 s becomes 601500; an unknown one is null.
    record_runtime_decision_event(
        services, Json::object({{"schemaVersion", "coach_reminder_sound_v1"},
                                {"eventKind", "reminder_sound"},
                                {"gameId", *game_id},
                                {"gameTimeMs", game_time ? Json(std::llround(*game_time * 1000)) : Json()},
                                {"capturedAtUnixMs", moment.now_ms},
                                {"ruleId", text_of(report["ruleId"])},
                                {"fireId", report["fireId"]},
                                {"sound", report["sound"]},
                                {"status", report["status"]}}));
    // Only a sound that was really played counts as a playback of the saved reminder.
    if (text_of(report["status"]) == "played")
        report_review_reminder(
            services, moment, text_of(report["fireId"]), game_time, [&](const ReviewPlayback& playback) {
                return review_sound_started_record(playback, text_of(report["ruleId"]), text_of(report["sound"]));
            });
}

}
