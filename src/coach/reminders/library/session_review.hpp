#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// After a match its reminders are reviewed, and perhaps one is recommended. When the player has saved such a rule, the
// next review is told how it went.
namespace tarnivel::coach {

struct ReminderSession;

struct SessionReview {
    std::string account_key, user_scope_key;  // whose it is
    bool in_flight = false;
    std::uint64_t requested_revision = 0, revision = 0;  // the latter counts the changes of what it rests on
    Json review;                                         // null until it has come
    std::uint64_t next_retry_ms = 0, attempts = 0;
    std::vector<Json> starts;                        // of recommended rules
    std::map<std::string, Json, std::less<>> rules;  // those that were in force, by id
};
// Another owner begins anew.
void bind_review_owner(ReminderSession& session, std::string_view account_key, std::string_view user_scope_key);

// The rules in force, each time when they are made during a match
void track_recommendation_rules(ReminderSession& session, const Json& rules);
// The record of a recommended rule's beginning; null for others
Json postgame_start_record(ReminderSession& session, const Json& decision, const Json& receipt,
                           std::string_view fire_id, std::optional<double> game_time, std::uint64_t now_ms);

struct ReviewRequest {
    std::string session_id, game_id;
    std::vector<Json> starts, rules;
    std::uint64_t revision = 0;
};
// Handed out once; the answer, or that there is none, comes back with its session and revision.
std::optional<ReviewRequest> session_review_payload(ReminderSession& session, std::uint64_t now_ms);
void finish_session_review(ReminderSession& session, std::string_view id, std::uint64_t revision,
                           std::optional<Json> review, std::uint64_t now_ms);

// Fails with "reminder_session_expired" or "reminder_recommendation_expired".
Result<Json> session_recommendation_state(const ReminderSession& session, std::string_view id,
                                          std::string_view recommendation_id);
void dismiss_recommendation(ReminderSession& session);
void mark_recommendation_saved(ReminderSession& session, std::string_view recommendation_id,
                               const std::optional<std::string>& deck_id, std::string_view saved_rule_id);

}
