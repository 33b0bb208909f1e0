/*
 * Reads back what the worker left in a recording's folder. Every reader goes through one function
 * that checks the document's kind, source, game and input id, and then takes either the id and
 * path or the observations. Observations are moved out of the parsed document, not copied, so a
 * result is used up by its reader.
 */
#include "services/recording/minimap/backfill_results.hpp"
#include <algorithm>
#include "base/core/atomic_file.hpp"
#include "base/core/codecs.hpp"
#include "base/core/json_fields.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/recording/minimap/session_lines.hpp"

namespace tarnivel::recording {

namespace {

constexpr std::size_t largest_result = 100'663'296, most_observations = 28'801;

// A result can be large, so it is read only once.
struct BackfillResult {
    MinimapBackfillCompletion completion;
    Json document;

    // The span points into the document, so it is valid only as long as this result lives and
    // stays unchanged.
    std::span<Json> observations() { return document.member("observations").items(); }
};

std::optional<BackfillResult> read_result(const fs::path& folder, std::int64_t game_id) {
    const fs::path file = folder / session_files::minimap_backfill;
    if (!file_within_directory(folder, file)) return {};
    const auto text = read_file(file, largest_result);
    // A file that is missing, too large or not JSON becomes a null document and is turned away by
    // the checks below.
    Json document = text ? parse_json(*text).value_or(Json()) : Json();
    const Json& read = document;
    const std::string_view input_id = text_of(read["input_id"]);
    if (read["schema_version"].as_text() != "postgame_minimap_backfill_v1" ||
        read["source"].as_text() != "postgame_video_minimap" || read["game_id"].as_i64() != game_id ||
        !is_hex(input_id, 64))
        return {};
    // The id is copied before the document is moved from, because input_id only looks into it; a
    // braced list is worked through from left to right.
    return BackfillResult{{std::string(input_id), file}, std::move(document)};
}

}

std::optional<MinimapBackfillCompletion> read_minimap_backfill_completion(const fs::path& session_folder,
                                                                          std::int64_t game_id) {
    auto result = read_result(session_folder, game_id);
    if (!result) return {};
    return std::move(result->completion);
}

std::optional<MinimapBackfillCompletion> session_backfill_completion(const Json& index_entry, std::int64_t game_id) {
    return read_minimap_backfill_completion(session_directory_of_entry(index_entry), game_id);
}

std::vector<Json> load_backfill_observations(const RecordedMatch& match, std::span<const Json> input_ids) {
    std::vector<Json> observations;
    // Nothing asked for means that not even the index is loaded.
    if (input_ids.empty()) return observations;
    for (const Json& entry : load_recording_source_index(match, recording_root_directories())) {
        auto result = read_result(session_directory_of_entry(entry), match.game_id);
        if (!result || std::ranges::find(input_ids, Json(result->completion.input_id)) == input_ids.end()) continue;
        // The limit holds for all results together. What exceeds it is dropped in the order of the
        // index, before sorting, so it need not be the latest observations that are lost.
        for (Json& observation : result->observations())
            if (observations.size() < most_observations) observations.push_back(std::move(observation));
    }
    // Observations without a readable time compare as less than any number and come first; equal
    // times keep their order.
    std::ranges::stable_sort(observations, {}, [](const Json& seen) { return seen["time_ms"].as_u64(); });
    return observations;
}

std::optional<std::vector<Json>> read_postgame_minimap_backfill(const RecordedVideo& video) {
    if (!video.usable || video.files.size() != 1) return {};
    auto result = read_result(video.files.front().parent_path(), video.game_id);
    const std::span<Json> seen = result ? result->observations() : std::span<Json>();
    // Unlike the loader above, which cuts off at the limit, too many observations reject the whole
    // result here.
    if (seen.empty() || seen.size() > most_observations) return {};
    return std::vector<Json>(std::make_move_iterator(seen.begin()), std::make_move_iterator(seen.end()));
}

}
