#pragma once
#include "coach/reminders/library/library_queries.hpp"
#include "coach/reminders/library/review_identity.hpp"

// A review may recommend a reminder. The player takes it over, or doesn't want to hear of it for a week.
namespace tarnivel::coach {

inline constexpr const char* dismissed_recommendations_key = "coachReminderRecommendationDismissalsV1";

// The stored list with this player's refusal; what is over goes.
Json with_recommendation_dismissed(const Json& dismissals, const ReviewIdentity& player, std::uint64_t now_ms);

struct SavedRecommendation {
    std::string rule_id;
    bool was_present = false;  // the player had such a rule already
};
Result<SavedRecommendation> save_recommended_rule(ReminderLibrary& library, DeckId deck, Json rule);

}
