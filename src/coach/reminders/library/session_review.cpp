/*
 * Gathers during a match what its review rests on, namely the recommended rules in force and their
 * starts, and afterwards hands out one request at a time for it. Each change of that evidence
 * raises a revision and discards the review, which makes a new request due. An answer is taken
 * only if session and revision still fit; a failure sets a pause before the next try. Once the
 * review has come, its recommendation can be read, dismissed or marked as saved.
 */
#include "coach/reminders/library/session_review.hpp"
#include <algorithm>
#include <array>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "coach/reminders/library/reminder_session.hpp"

namespace tarnivel::coach {

namespace {

// Indexed by the number of failures before this one; the last pause repeats for all further ones.
constexpr std::array<std::uint64_t, 4> retry_pauses_ms{3000, 7000, 20000, 30000};
constexpr std::string_view recommended = "postgame_recommendation";

// What the last review rested on isn't all any more.
void evidence_changed(SessionReview& review) {
    // A request under way stays in flight. The new revision makes finish_session_review drop its
    // answer, after which a fresh one can go out.
    ++review.revision;
    review.review = {};
    review.attempts = review.next_retry_ms = 0;
}

}

void bind_review_owner(ReminderSession& session, std::string_view account_key, std::string_view user_scope_key) {
    SessionReview& review = session.review;
    // Replacing the whole record also drops the former owner's starts, rules and retry times. The
    // same owner keeps everything.
    if (review.account_key != account_key || review.user_scope_key != user_scope_key)
        review = {.account_key = std::string(account_key), .user_scope_key = std::string(user_scope_key)};
}

void track_recommendation_rules(ReminderSession& session, const Json& rules) {
    if (!is_session_in_game(session)) return;
    bool has_changed = false;
    for (const Json& rule : rules.items()) {
        const auto id = rule["id"].as_text();
        // Rules are only added or updated here: one that is later disabled or removed stays known,
        // since it was in force for part of the match.
        if (!id || text_of(rule["origin"]) != recommended || rule["enabled"].as_bool() != true) continue;
        Json kept = rule;
        // Left out of the comparison, so that a change of this field alone doesn't discard a
        // finished review.
        kept.erase("_deckEpoch");
        Json& known = session.review.rules[std::string(*id)];
        if (known == kept) continue;
        known = std::move(kept);
        has_changed = true;
    }
    if (has_changed) evidence_changed(session.review);
}

Json postgame_start_record(ReminderSession& session, const Json& given, const Json& receipt, std::string_view fire_id,
                           std::optional<double> game_time, std::uint64_t now_ms) {
    const Json& decision = notice_decision(given);
    const auto version = decision["ruleVersion"].as_text();
    if (text_of(receipt["phase"]) != "started" || !version) return {};
    // The version is the rule itself as JSON text, so the record shows the rule that the decision
    // carried, even if the list has changed since.
    const auto rule = parse_json(*version);
    if (!rule || text_of(std::as_const(*rule)["origin"]) != recommended) return {};

    const std::string_view mode = text_of(receipt["playbackMode"]);
    // The startId joins time, receipt and fire: 5000, "r1" and "f1" give "5000:r1:f1".
    Json record =
        Json::object({{"startId", fmt::format("{}:{}:{}", now_ms, text_of(receipt["receiptId"]), fire_id)},
                      {"ruleId", decision["ruleId"]},
                      {"fireId", fire_id},
                      {"rule", *rule},
                      {"gameTime", game_time},
                      {"outputMode", mode == "audio" || mode == "caption_only" ? mode : std::string_view("unknown")},
                      {"validated", true},
                      {"hearingVerified", false}});
    session.review.starts.push_back(record);
    evidence_changed(session.review);
    return record;
}

std::optional<ReviewRequest> session_review_payload(ReminderSession& session, std::uint64_t now_ms) {
    SessionReview& review = session.review;
    // Nothing goes out before the match is over, while a review is present, while a request is
    // under way or during a retry pause.
    if (!is_session_post_game(session) || session.game_id.empty() || !review.review.is_null() || review.in_flight ||
        pause_lasts(review.next_retry_ms, now_ms, retry_pauses_ms.back()))
        return {};
    ++review.attempts;
    review.in_flight = true;
    // Remembered apart from the running revision, so that the answer is recognised even when the
    // evidence has changed meanwhile.
    review.requested_revision = review.revision;
    ReviewRequest request{session_id(session), session.game_id, review.starts, {}, review.revision};
    for (const auto& [id, rule] : review.rules) request.rules.push_back(rule);
    return request;
}

void finish_session_review(ReminderSession& session, std::string_view id, std::uint64_t revision,
                           std::optional<Json> answer, std::uint64_t now_ms) {
    SessionReview& review = session.review;
    if (!check_session(session, id) || !review.in_flight || revision != review.requested_revision) return;
    review.in_flight = false;
    if (review.revision != revision) return;  // the next request carries what has come meanwhile
    if (answer) {
        review.review = std::move(*answer);
    } else {
        // The first failure has attempts 1 and so waits 3000 ms, the second 7000; from the fourth
        // on it is 30000. New evidence sets attempts back to 0.
        const std::uint64_t failures = std::max<std::uint64_t>(review.attempts, 1) - 1;
        review.next_retry_ms = now_ms + retry_pauses_ms[std::min(failures, retry_pauses_ms.size() - 1)];
    }
}

Result<Json> session_recommendation_state(const ReminderSession& session, std::string_view id,
                                          std::string_view recommendation_id) {
    TRY(check_session(session, id));
    const Json& recommendation = session.review.review["recommendation"];
    // The id must match because the review may have been replaced, or its recommendation
    // dismissed, since the page showed it.
    if (recommendation["id"].as_text() != recommendation_id) return fail("reminder_recommendation_expired");
    return recommendation;
}

void dismiss_recommendation(ReminderSession& session) {
    // Only the recommendation becomes null. The review stays an object, so session_review_payload
    // doesn't ask for another.
    if (session.review.review.is_object()) session.review.review.set("recommendation", Json());
}

void mark_recommendation_saved(ReminderSession& session, std::string_view recommendation_id,
                               const std::optional<std::string>& deck_id, std::string_view saved_rule_id) {
    Json& review = session.review.review;
    // A recommendation that was replaced or dismissed in the meantime isn't marked.
    if (std::as_const(review)["recommendation"]["id"].as_text() != recommendation_id) return;
    Json& recommendation = review.member("recommendation");
    recommendation.set("savedRuleId", saved_rule_id);
    recommendation.set("savedDeckId", deck_id);
}

}
