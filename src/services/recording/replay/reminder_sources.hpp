#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>
#include "services/recording/lookup/recorded_sessions.hpp"

// Reminders are tried out on what was recorded of earlier matches. Here are the files to read for that. All of this
// reads folders and small documents.
namespace tarnivel::recording {

struct ReminderSources {
    using SessionFile = std::pair<std::filesystem::path, std::string>;  // and the session's id

    std::vector<std::filesystem::path> live_client_sample_paths;
    std::vector<std::filesystem::path> runtime_decision_event_paths;
    std::vector<SessionFile> review_reminder_starts;
    std::vector<SessionFile> minimap_tracks;
    std::int64_t game_id = 0;
    bool all_sessions_finished = true;
    bool was_not_recorded = false;  // there are no samples, and none will come
};

bool session_is_finished(const Json& manifest);

// Of all recordings of the match, in their order
ReminderSources reminder_sources_for_game(const RecordedMatch& match, std::span<const std::filesystem::path> roots);

// The match first, then the five that were played before it, the latest first. None when the match isn't the present
// player's, or nobody is signed in.
std::optional<std::vector<ReminderSources>> review_reminder_source_plan(const RecordedMatch& match);

// The last five matches of the present player; of the match only whose it is counts.
std::optional<std::vector<ReminderSources>> recent_game_reminder_sources(const RecordedMatch& player);

}
