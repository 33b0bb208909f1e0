#pragma once
#include "base/core/json.hpp"
#include "services/recording/replay/reminder_sources.hpp"

namespace tarnivel::coach {

// How the reminders were played in a match that the player had saved from reviews of earlier ones:
// {reviewSourcePlayback, reviewSourcePlaybackByGame, reviewSourcePlaybackUnattributed}, each with "audio", "sound",
// "caption_only" and "unknown" where there was such a playback. Reads files.
Json review_source_playback(const recording::ReminderSources& sources);

}
