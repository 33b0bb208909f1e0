/*
 * Reads and writes the JSON documents and line files of a recording, and picks single values out
 * of game data. The readers give nothing where something is absent or unusable, so a caller can't
 * tell the causes apart. The writers return a Result whose error says which path was being
 * written. Batches of side records pass through append_json_lines, which hands a whole group of
 * lines to a single append.
 */
#include "services/recording/documents/json_documents.hpp"
#include <cmath>
#include "base/core/atomic_file.hpp"
#include "base/core/json_conversions.hpp"
#include "base/core/json_fields.hpp"
#include "base/game/live_snapshot.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/recording/files/safe_files.hpp"

namespace tarnivel::recording {

std::optional<Json> read_session_json(const std::filesystem::path& folder, std::string_view name,
                                      const JsonSelection& wanted) {
    // 16 MiB. A longer file ends like a missing or unparsable one: with nothing.
    constexpr std::size_t longest_document = 16 << 20;
    const std::filesystem::path file = folder / name;
    if (!file_within_directory(folder, file)) return {};
    const auto text = read_file(file, longest_document);
    auto document = text ? parse_selected_json(*text, wanted) : std::unexpected(text.error());
    if (!document) return {};
    return *std::move(document);
}

Result<> write_recording_json(const std::filesystem::path& path, const Json& value) {
    return in(fmt::format("replace JSON {}", path.string()),
              replace_file(path, value.to_pretty_text(), {.only_owner = true}));
}

Result<> write_late_recording_json(const std::filesystem::path& path, const Json& value) {
    std::error_code unknown, ignored;
    const std::filesystem::path folder = path.parent_path();
    // Read before the write, since replacing a file in a folder changes the folder's own time.
    const auto age = std::filesystem::last_write_time(folder, unknown);
    TRY(write_recording_json(path, value));
    // Where the old time couldn't be read, the document is still written and counts as a success.
    // A failure to set the time is ignored too.
    if (!unknown)
        for (const auto& each : {path, folder}) std::filesystem::last_write_time(each, age, ignored);
    return {};
}

Result<> append_json_lines(const std::filesystem::path& path, std::span<const Json> values, std::string_view label) {
    if (values.empty()) return {};
    std::string lines;
    // Line breaks go between the values only: two values become "a\nb".
    for (const Json& value : values) lines += (lines.empty() ? "" : "\n") + value.to_text();
    std::error_code failed;
    std::filesystem::create_directories(path.parent_path(), failed);
    if (failed)
        return in(fmt::format("create {} dir {}", label, path.parent_path().string()),
                  Result<>(fail(failed.message())));
    return in(fmt::format("write {} {}", label, path.string()), append_line(path, lines));
}

Result<> append_side_file_batch(std::span<const SideFileRecord> records) {
    Result<> all;
    // Records of one file are mostly neighbours: they are written together.
    for (std::size_t from = 0; from < records.size();) {
        std::vector<Json> values;
        std::size_t to = from;
        // Only neighbours are joined, so order is kept: files A, A, B, A give three appends, with
        // `to` at 2, 3 and 4.
        for (; to < records.size() && records[to].file == records[from].file; ++to) values.push_back(records[to].value);
        auto written = append_json_lines(records[from].file, values, "recording side file");
        // Keeps the first failure and goes on with the next group.
        if (!written && all) all = std::move(written);
        from = to;
    }
    return all;
}

// "Timeout: no answer" gives "timeout". Other characters than letters, digits, _ and - are
// dropped, and what leaves nothing over gives "unknown".
std::string error_code_from_message(std::string_view message) {
    constexpr std::size_t longest = 96;
    const std::string_view first =
        split(split_white_space(message).empty() ? "" : split_white_space(message).front(), ':').front();
    std::string code;
    for (const char c : ascii_lower(first))
        if (code.size() < longest &&
            (is_ascii_letter(char32_t(c)) || is_ascii_digit(char32_t(c)) || c == '_' || c == '-'))
            code += c;
    return code.empty() ? "unknown" : code;
}

std::optional<double> recording_snapshot_game_time(const Json& snapshot) {
    return json_f64_or_text(snapshot["gameData"]["gameTime"]);
}

std::optional<std::int64_t> snapshot_map_id(const Json& snapshot) {
    const Json* map = first_member(snapshot["gameData"], {"mapNumber", "mapId"});
    return map ? json_i64_or_text(*map) : std::nullopt;
}

std::optional<std::int64_t> snapshot_queue_id_for_game(const Json& session, std::optional<std::int64_t> game_id) {
    // Without a game id there is no match, even if the session names none either. A session of
    // another game must not lend its queue.
    if (!game_id || bridge::extract_game_id(session) != game_id) return {};
    return positive(json_i64_or_text(session["gameData"]["queue"]["id"]));
}

bool game_clock_conflict(GamePhase phase, std::optional<double> before, std::optional<double> now) {
    // Outside of play, a clock that went from 600 to 605 is a conflict; one that stands still or
    // went back is not.
    return !is_playing(phase) && before && now && std::isfinite(*before) && std::isfinite(*now) && *before < *now;
}

}
