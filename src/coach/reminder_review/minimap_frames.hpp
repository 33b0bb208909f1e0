#pragma once
#include "coach/reminder_review/reviewed_match.hpp"

// The samples of a match often lack the minimap. It was also kept on its own, every second, and what nobody could read
// during the match is read from the video afterwards. Both become frames that share all else with the sample before.
namespace tarnivel::coach {

ReviewedMatch read_match_with_minimap(const recording::ReminderSources& sources, std::string_view account,
                                      const Scope& scope);

// Takes the video's frames in place of the match's own, where these saw nothing. True when it did.
bool take_minimap_of_video(ReviewedMatch& match, const recording::ReminderSources& sources);

bool shows_minimap(const ReviewFrame& frame);

}
