/*
 * Builds the receipts of lines that weren't spoken and passes receipts on to the log, the
 * recording of the match and the player's history. A skipped card and a merged reminder start from
 * the same skeleton, add their own fields and go out through one publishing function. The history
 * lives in the shared voice state; it is matched to the present user and game under the lock
 * before each write and each read. The last two functions cut what a page reports down to bounded
 * numbers and known codes.
 */
#include "coach/speech/voice_receipts.hpp"
#include <algorithm>
#include <array>
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "coach/context/match_record.hpp"
#include "coach/speech/coach_voice.hpp"
#include "coach/speech/decision_speech.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view schema = "coach_voice_receipt_v1";

std::uint64_t now_ms(const bridge::ServiceContext& context) { return context.bridge.clock().unix_ms_u64(); }

// Both kinds of unspoken line begin with this, so they share phase and stage and differ in their
// reason and the fields added later.
Json skipped(const bridge::ServiceContext& context, std::string_view reason) {
    return Json::object({{"schemaVersion", schema},
                         {"phase", "skipped"},
                         {"stage", "native_delivery"},
                         {"reason", reason},
                         {"atMs", now_ms(context)}});
}

}

// Without a sign-in the game id stays empty even during a match, and an empty id keeps receipts
// out of the history.
VoiceHistoryScope voice_history_scope(const bridge::ServiceContext& context) {
    const bool is_signed_in = settings::runtime_auth_token(context.settings).has_value();
    return {.user = settings::auth_token_scope_hash(context.settings),
            .game_id = is_signed_in ? bridge::current_game_id_text(context.bridge) : std::string()};
}

void record_coach_voice_receipt(const bridge::ServiceContext& context, const Json& card, std::string_view reason) {
    const auto key = voice_budget_key(card);
    // The budget key serves as the receipt's semantic key; a card that has none gets no receipt.
    if (!key) return;
    Json receipt = skipped(context, reason);
    receipt.set("gameId", card["voiceContext"]["gameId"]);
    receipt.set("planId", card["voiceContext"]["planId"]);
    receipt.set("semanticKey", *key);
    receipt.set("source", card["trigger"]);
    for (const char* field :
         {"receiptId", "topic", "text", "generatedAtMs", "expiresAtMs", "startBeforeMs", "copyReference"})
        receipt.set(field, card["speech"][field]);
    publish_coach_voice_receipt(context, receipt);
}

void reminder_voice_verdict(const bridge::ServiceContext& context, std::string_view game_id, const Json& verdict) {
    // The first entry is also the fallback: a missing reason or one that isn't listed is reported
    // as merged_with_builtin. Reordering the list would change that.
    constexpr std::array<std::string_view, 6> reasons{"merged_with_builtin", "merged_with_similar",
                                                      "same_moment_limit",   "opening_limit",
                                                      "cooldown_same_side",  "cooldown_side_unknown"};
    const auto* known = std::ranges::find(reasons, text_of(verdict["reason"]));
    const std::string_view reason = known == reasons.end() ? reasons[0] : *known;
    const std::string_view rule = text_of(verdict["ruleId"]);

    Json receipt = skipped(context, reason);
    receipt.set("gameId", game_id);
    // The rule goes in as JSON text, quotes included, while the receipt id below takes it bare.
    // Rule r1 at game time 615 gives custom:"r1" and merged:r1:615, so the same rule at the same
    // game time yields the same id again.
    receipt.set("semanticKey", fmt::format("custom:{}", Json(rule).to_text()));
    receipt.set("receiptId", fmt::format("merged:{}:{}", rule, verdict["gameTime"].to_text()));
    receipt.set("source", "custom");
    for (const char* field : {"text", "ruleId", "gameTime"}) receipt.set(field, verdict[field]);
    // The other line is named just for these two reasons; with the rest, the fields stay off the
    // receipt even if the verdict has them.
    if (reason == "merged_with_similar" || reason == "same_moment_limit")
        for (const char* field : {"otherRuleId", "otherText"}) receipt.set(field, verdict[field]);
    publish_coach_voice_receipt(context, receipt);
}

void publish_coach_voice_receipt(const bridge::ServiceContext& context, const Json& receipt) {
    // The log goes to support: what the player has his reminders say stays out of it.
    Json logged = receipt;
    // The words are taken from the copy alone. The recording and the history below get the receipt
    // whole.
    for (const char* words : {"text", "otherText"}) logged.erase(words);
    log::info({"tarnivel_app_lib::coach_voice"}, "coach voice receipt", {{"receipt", std::move(logged)}});
    keep_decision_event(context,
                        Json::object({{"schemaVersion", schema}, {"kind", "voice_playback"}, {"receipt", receipt}}));
    // The false says that no claim was checked on this path. A caller that has checked one calls
    // the history function itself, with true.
    note_voice_history_receipt(context, receipt, false);
}

// The scope is worked out before the lock is taken, so settings and bridge aren't read while
// others wait for the voice state. The reset comes before the event, or a line of a new match
// would join those of the last one.
void note_voice_history_receipt(const bridge::ServiceContext& context, const Json& receipt, bool started) {
    const VoiceHistoryScope scope = voice_history_scope(context);
    const auto state = coach_voice_state().lock();
    state->voice_history.reset_voice_history_scope(scope.user, scope.game_id);
    if (!scope.game_id.empty()) state->voice_history.apply_voice_history_event(receipt, started, now_ms(context));
}

Json coach_voice_alert_history(const bridge::ServiceContext& context) {
    const VoiceHistoryScope scope = voice_history_scope(context);
    const auto state = coach_voice_state().lock();
    // Reading matches the scope too, since the user or game may have changed without a receipt
    // arriving in between. Otherwise one user could be shown the lines of another.
    state->voice_history.reset_voice_history_scope(scope.user, scope.game_id);
    return state->voice_history.voice_history_snapshot();
}

// A longer duration is dropped, not cut to the limit: 300000 is returned, 300001 gives nothing,
// just like a missing or unfit value.
std::optional<std::uint64_t> report_duration_ms(const Json& report, std::string_view key) {
    constexpr std::uint64_t longest_ms = 300'000;
    const auto duration = report[key].as_u64();
    return duration && *duration <= longest_ms ? duration : std::nullopt;
}

// The page's own text isn't handed back: a listed code returns the entry of the list, anything
// else unknown, and a missing text none. The result points at constants, so it stays valid after
// the report is gone.
std::string_view report_reason_code(const Json& report, std::string_view key) {
    constexpr std::array<std::string_view, 20> codes{"timeout",
                                                     "answered",
                                                     "disabled",
                                                     "ack_timeout",
                                                     "not_in_game",
                                                     "ack_rejected",
                                                     "not_question",
                                                     "not_on_this_map",
                                                     "question_busy",
                                                     "listener_failed",
                                                     "listener_timeout",
                                                     "question_invalid",
                                                     "speech_unavailable",
                                                     "service_unavailable",
                                                     "runtime_unavailable",
                                                     "invalid_live_question",
                                                     "live_client_unavailable",
                                                     "question_stale_or_invalid",
                                                     "voice_surface_unavailable",
                                                     "invoke_failed"};
    const auto text = report[key].as_text();
    if (!text) return "none";
    const auto* known = std::ranges::find(codes, *text);
    return known == codes.end() ? "unknown" : *known;
}

}
