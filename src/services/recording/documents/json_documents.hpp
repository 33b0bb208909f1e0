#pragma once
#include <filesystem>
#include <optional>
#include <span>
#include <string_view>
#include "base/core/json_selection.hpp"
#include "base/game/game_phase.hpp"

// How recordings write their documents, and the readers that they share.
namespace tarnivel::recording {

// A document of a recording, if it really lies there and is no larger than such documents are. A manifest lists every
// sample of a match with a video, so who needs little of it says what.
std::optional<Json> read_session_json(const std::filesystem::path& folder, std::string_view name,
                                      const JsonSelection& wanted = *JsonSelection::whole());

Result<> write_recording_json(const std::filesystem::path& path, const Json& value);  // whole or not at all
// For what comes into a recording after its match. Clean-up goes by the age of the folder and of all in it, so neither
// becomes any younger.
Result<> write_late_recording_json(const std::filesystem::path& path, const Json& value);
// One line each. What didn't fit leaves no part of a line.
Result<> append_json_lines(const std::filesystem::path& path, std::span<const Json> values, std::string_view label);

struct SideFileRecord {
    std::filesystem::path file;
    Json value;
};
// A file that can't be written takes nothing from the others. Fails with the first failure.
Result<> append_side_file_batch(std::span<const SideFileRecord> records);

std::string error_code_from_message(std::string_view message);  // its first word, fit for a log

std::optional<double> recording_snapshot_game_time(const Json& snapshot);
std::optional<std::int64_t> snapshot_map_id(const Json& snapshot);
std::optional<std::int64_t> snapshot_queue_id_for_game(const Json& gameflow_session,
                                                       std::optional<std::int64_t> game_id);
// The game goes on although the client says that there is none.
bool game_clock_conflict(GamePhase phase, std::optional<double> before, std::optional<double> now);

}
