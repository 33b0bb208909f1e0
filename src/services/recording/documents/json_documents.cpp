#include "services/recording/documents/json_documents.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::recording {

Result<> write_recording_json(const std::filesystem::path&, const Json&) { return missing<"recording: documents">(); }
Result<> append_json_lines(const std::filesystem::path&, std::span<const Json>, std::string_view) {
    return missing<"recording: lines">();
}
Result<> append_side_file_batch(std::span<const SideFileRecord>) { return missing<"recording: lines">(); }
std::string error_code_from_message(std::string_view) { return missing<"recording: error codes", std::string>(); }
std::optional<double> recording_snapshot_game_time(const Json&) { return missing<"recording: readers">(); }
std::optional<std::int64_t> snapshot_map_id(const Json&) { return missing<"recording: readers">(); }
std::optional<std::int64_t> snapshot_queue_id_for_game(const Json&, std::optional<std::int64_t>) {
    return missing<"recording: readers">();
}
bool game_clock_conflict(std::string_view, std::optional<double>, std::optional<double>) {
    return missing<"recording: readers", bool>();
}

}
