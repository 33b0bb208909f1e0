#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include "services/recording/lookup/recorded_sessions.hpp"

namespace tarnivel::recording {

// What is known of a recorded match once its official record is there
struct RecordedGameSources {
    std::filesystem::path session_directory;
    std::string focus_role;            // "TOP" … "SUPPORT" or "UNKNOWN"
    Json telemetry_identity;           // services/recording/replay/official_truth.hpp: the match
    std::optional<Json> match_source;  // and what happened in it
    std::uint64_t started_at_ms = 0;
};

// Nothing unless the recording has ended, is this player's and began no earlier. Reads files.
std::optional<RecordedGameSources> collect_recorded_game_sources(const std::filesystem::path& folder,
                                                                 std::string_view account_key,
                                                                 std::string_view user_scope_key,
                                                                 std::uint64_t earliest_start_ms);

}
