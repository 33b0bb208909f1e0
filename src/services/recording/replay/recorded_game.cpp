/*
 * Decides whether a recording folder can speak for one match of the player and, if so, gathers
 * what is known of it. The checks go from cheap to dear: a few manifest members, then the official
 * evidence, then the samples line by line. The first one that fails ends everything with an empty
 * result. The sample that passes the binding check supplies the role and, together with the
 * evidence, what happened in the match.
 */
#include "services/recording/replay/recorded_game.hpp"
#include <fstream>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "base/game/roles.hpp"
#include "services/recording/documents/json_documents.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/recording/replay/official_truth.hpp"
#include "services/recording/replay/recorded_rows.hpp"
#include "services/recording/session/recording_session.hpp"

namespace tarnivel::recording {

namespace {

constexpr std::size_t longest_line = 8 << 20;
constexpr int most_lines = 50'000;

// The first sample that proves which match it is, with that match
std::optional<std::pair<Json, Json>> find_bound_sample(const fs::path& file, const Json& manifest,
                                                       const Json& evidence) {
    std::ifstream lines(file, std::ios::binary);
    ContextAnchorSource source(file);
    std::uint64_t offset = 0;
    std::string line;
    for (int i = 0; i < most_lines && std::getline(lines, line); ++i) {
        // std::getline sets eof when the file ran out before a newline, so a last line still
        // without its newline ends the search here and is never parsed.
        if (lines.eof() || line.size() >= longest_line) return {};  // a line without its end isn't whole
        const auto stored = parse_json(line);
        auto sample = stored ? decode_recording_sample(source, *stored, offset) : std::unexpected(stored.error());
        // A line that can't be decoded ends the search, while one that merely doesn't bind to the
        // match lets it go on to the next.
        if (!sample) return {};
        auto match = check_recorded_game_binding(manifest, evidence, *sample, text_of(manifest["accountKey"]),
                                                 text_of(manifest["userScopeKey"]));
        if (match) return std::pair(*std::move(sample), *std::move(match));
        // std::getline drops the newline, so 1 is added to stay at the byte where the next line
        // begins. Lines of 10 and 20 characters put the third at 11 + 21 = 32.
        offset += line.size() + 1;
    }
    return {};
}

}

std::optional<RecordedGameSources> collect_recorded_game_sources(const fs::path& folder, std::string_view account_key,
                                                                 std::string_view user_scope_key,
                                                                 std::uint64_t earliest_start_ms) {
    static const auto whole = JsonSelection::whole();
    // The checks below get only this selection of the manifest, so a member they come to need has
    // to be added here.
    static const auto wanted = JsonSelection::members({{"gameId", whole},
                                                       {"accountKey", whole},
                                                       {"userScopeKey", whole},
                                                       {"startedAtUnixMs", whole},
                                                       {"lifecycleStatus", whole}});
    const auto manifest = read_session_json(folder, session_files::manifest, *wanted);
    if (!manifest) return {};
    const Json& told = *manifest;
    // A missing start becomes 0, which is turned away even when earliest_start_ms is 0.
    const std::uint64_t started = told["startedAtUnixMs"].as_u64().value_or(0);
    if (started == 0 || started < earliest_start_ms || !is_bound_to_player(told, account_key, user_scope_key) ||
        told["lifecycleStatus"].as_text() != "finished")
        return {};
    const auto evidence = read_session_json(folder, session_files::official_evidence);
    const fs::path samples = folder / session_files::samples;
    if (!evidence || !check_official_record(told, *evidence, account_key, user_scope_key) ||
        !file_within_directory(folder, samples))
        return {};

    auto found = find_bound_sample(samples, told, *evidence);
    if (!found) return {};
    auto& [sample, match] = *found;
    const std::string_view role = text_of(sample.at_pointer("/replayContext/lcu/matchContext/focus/role"));
    // Read before the initializer below moves the match away, since match_source is evaluated
    // after that move.
    const std::uint64_t game_id = std::as_const(match)["gameId"].as_u64().value_or(0);
    return RecordedGameSources{.session_directory = folder,
                               .focus_role = std::string(is_match_role_label(role) ? role : "UNKNOWN"),
                               .telemetry_identity = std::move(match),
                               .match_source = collect_telemetry_match_source(*evidence, sample, game_id),
                               .started_at_ms = started};
}

}
