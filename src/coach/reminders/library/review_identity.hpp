#pragma once
#include <optional>
#include <string>
#include "coach/reminders/library/library.hpp"
#include "services/settings/settings.hpp"

namespace tarnivel::coach {

// Whose reviews of matches these are: a signed-in user with his League account; nobody while either isn't sure.
struct ReviewIdentity {
    std::string account_key, user_scope_key;
};
std::optional<ReviewIdentity> review_identity(const settings::Settings& settings);

// Where a rule comes from that is saved from a review, as our own page says it. Fails with
// "invalid_review_reminder_source", or with "review_source_identity_changed" when the review is another player's.
Result<ReviewSource> reminder_review_source(const settings::Settings& settings, const Json& request,
                                            std::string_view rule_id);

}
