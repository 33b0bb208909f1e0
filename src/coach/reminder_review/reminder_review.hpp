#pragma once
#include "coach/reminder_review/official_evidence.hpp"

namespace tarnivel::coach {

// What would have helped in a match, and what recommended reminders have changed in it: "coach_reminder_postgame_v1".
// The rules are the recommended ones that were in force.
Json build_reminder_review(const ReviewedMatch& match, std::string_view account, const OfficialRecord& record,
                           const std::vector<Json>& rules);

// What followed a moment of the match within 20 seconds: {alliedDeaths, confirmedAlliedDeaths, lostTwo, ownVictory}.
// What nobody could see for sure is null.
Json outcome_of_moment(const ReviewedMatch& match, double game_time);

}
