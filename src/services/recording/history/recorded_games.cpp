/*
 * Lists the matches that the player has recordings of, and reads a window of what was recorded in
 * one of them. Both walk the session folders below the recording roots and let the manifest, not
 * the folder's name, decide whose match it is. The list goes from the folder written last to older
 * ones and stops early once nothing older can matter. The window gathers the recordings of one
 * match with the latest start first; that order decides which film is the main one and which count
 * as earlier.
 */
#include "services/recording/history/recorded_games.hpp"
#include <algorithm>
#include <map>
#include <ranges>
#include <set>
#include "base/core/file_times.hpp"
#include "base/core/json_fields.hpp"
#include "platform/recorder/mp4_validation.hpp"
#include "services/recording/documents/json_documents.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/files/recording_addresses.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/recording/history/minute_buckets.hpp"
#include "services/recording/lookup/recorded_sessions.hpp"
#include "services/recording/research/record_indexes.hpp"
#include "services/recording/storage/stored_recordings.hpp"
#include "services/recording/video/video_clock.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::recording {

namespace {

// The list and the window both take the first roots up to this number, so a match that was listed
// is looked for in the same places.
constexpr std::size_t most_roots = 8;

struct Player {
    std::string_view account, user_scope;
};

// The members that are wanted from a manifest when one match is opened. A member that is to be
// read from session.manifest has to be named here. Some, such as "paths" and "storageCleanup",
// aren't read below but go along with the sessions to query_recorded_evidence.
const JsonSelection& manifest_of_match() {
    static const auto whole = JsonSelection::whole();
    static const auto wanted = JsonSelection::members({{"gameId", whole},
                                                       {"accountKey", whole},
                                                       {"userScopeKey", whole},
                                                       {"startedAtUnixMs", whole},
                                                       {"status", whole},
                                                       {"playbackVideo", whole},
                                                       {"researchVisualClock", whole},
                                                       {"paths", whole},
                                                       {"retentionState", whole},
                                                       {"runtimeDecisionEventCount", whole},
                                                       {"storageCleanup", whole}});
    return *wanted;
}

// Fewer members than for one match, because the list may go through hundreds of manifests. These
// are enough to tell whose match it is and when it began.
const JsonSelection& manifest_in_list() {
    static const auto whole = JsonSelection::whole();
    static const auto wanted = JsonSelection::members(
        {{"gameId", whole}, {"accountKey", whole}, {"userScopeKey", whole}, {"startedAtUnixMs", whole}});
    return *wanted;
}

std::uint64_t start_of(const RecordedSession& session) {
    // A recording without a start counts as the oldest.
    return session.manifest["startedAtUnixMs"].as_u64().value_or(0);
}

struct WrittenFolder {
    fs::file_time_type written;
    fs::path path;
    // Compares in the order of the members: the time first, then the path. The path keeps two
    // folders written at the same moment apart, as a set would otherwise drop one of them.
    auto operator<=>(const WrittenFolder&) const = default;
};
struct Folders {
    std::set<WrittenFolder, std::greater<>> latest;  // the one written last comes first
    bool are_all = true;
};
// Keeps the folders written last, over all the roots together. are_all turns false when a root or
// a folder had to be left out for number, and the list then calls itself limited.
Folders latest_folders() {
    constexpr std::size_t most_folders = 512;
    const auto roots = recording_root_directories();
    Folders found{.are_all = roots.size() <= most_roots};
    for (const fs::path& root : roots | std::views::take(most_roots))
        for (const fs::path& folder : list_recorder_session_dirs(root)) {
            std::error_code unreadable;
            const auto written = fs::last_write_time(folder, unreadable);
            if (unreadable) continue;
            // Inserted first and trimmed after: with 512 folders held, a 513th goes in and the
            // oldest goes out, which may be the new one itself.
            found.latest.insert({written, folder});
            if (found.latest.size() <= most_folders) continue;
            found.latest.erase(std::prev(found.latest.end()));
            found.are_all = false;
        }
    return found;
}

// The latest start first
std::vector<RecordedSession> sessions_of_game(std::int64_t game, const Player& player) {
    std::vector<RecordedSession> sessions;
    // The names merely narrow the search, since a folder without a number in its name is let
    // through. The manifest then has to name this very match for this player, and a folder whose
    // manifest can't be read is skipped.
    for (const fs::path& root : recording_root_directories() | std::views::take(most_roots))
        for (const fs::path& folder : recordings_of_game(root, game))
            if (auto manifest = read_session_json(folder, session_files::manifest, manifest_of_match());
                manifest && own_recorded_game(*manifest, player.account, player.user_scope) == game)
                sessions.push_back({folder, *std::move(manifest)});
    // Stable, so recordings with the same start keep the order of their roots and folders, and the
    // same one is the latest each time.
    std::ranges::stable_sort(sessions, std::greater(), start_of);
    return sessions;
}

// The video as a player can open it; null where there is none to show
Json whole_recording(const RecordedSession& session) {
    const Json& video = session.manifest["playbackVideo"];
    // Each flag is compared with the value it must have, so a missing one refuses the video. Even
    // ai_eligible has to be there and say false.
    if (text_of(session.manifest["status"]) != "finished" || video["ready"].as_bool() != true ||
        text_of(video["status"]) != "ready" || text_of(video["purpose"]) != "user_playback_only" ||
        video["ai_eligible"].as_bool() != false || !video["path"].is_text())
        return {};
    const auto file = resolve_recording_path(session.folder, text_of(video["path"]));
    // The path comes from the manifest and could point anywhere, so the file must really lie in
    // its own session folder before it is opened.
    if (!file || !file_within_directory(session.folder, *file)) return {};
    // The length is taken from the file itself, not from the manifest.
    const auto summary = recorder::validate_playback_mp4(*file);
    const auto url = overlay_url_for_recording_path(file->string());
    if (!summary || !url) return {};
    return Json::object({{"url", *url}, {"durationSec", summary->duration_seconds}});
}

Json aligned_windows(const RecordedSession& session, const Json& recording) {
    // A null recording has no duration, so a session without a film to show gets an empty list and
    // not an error. The same goes for a film marked as unaligned, which can be played but has no
    // known place on the game's clock.
    const auto duration = recording["durationSec"].as_f64();
    if (!duration || text_of(session.manifest["playbackVideo"]["reason"]) == "obs_experimental_unaligned")
        return Json::array();
    return build_video_clock_segments(session.manifest["researchVisualClock"], *duration);
}

// The films of a match that was interrupted, but the last one: the oldest first
Json earlier_recordings(std::span<const RecordedSession> latest_first) {
    Json films = Json::array();
    // Drops the first because read_live_history_window gives the latest film by itself. Starts of
    // 300, 200 and 100 leave 200 and 100, which are turned round to 100 and 200.
    for (const RecordedSession& session : latest_first | std::views::drop(1) | std::views::reverse) {
        Json film = whole_recording(session);
        if (film.is_null()) continue;
        // Each film gets windows of its own, made from the clock of its own session.
        film.set("alignedWindows", aligned_windows(session, film));
        films.push(std::move(film));
    }
    return films;
}

// Checks what the page asked for and puts it into the form that parse_review_request reads. The
// account comes from the caller; a query that names one is refused like any other unknown member.
Result<ResearchRequest> read_window_query(std::string_view account, const Json& query) {
    constexpr std::string_view known[] = {"gameId", "kind", "startMs", "endMs"};
    const auto is_known = [&](const Json::Member& member) {
        return std::ranges::find(known, member.key) != std::end(known);
    };
    const auto game = query["gameId"].as_i64();
    // Whether it is an object is settled before its members are walked. A missing or unreadable
    // gameId counts as 0 and is refused with the negative ones.
    if (!query.is_object() || !std::ranges::all_of(query.members(), is_known) || game.value_or(0) <= 0)
        return fail("history_query_invalid");
    constexpr int most_results = 120;
    ResearchRequest request =
        TRY(parse_review_request(Json::object({{"gameId", *game},
                                               {"accountKey", account},
                                               {"query", Json::object({{"query_id", "client-history"},
                                                                       {"kind", query["kind"]},
                                                                       {"start_ms", query["startMs"]},
                                                                       {"end_ms", query["endMs"]},
                                                                       {"limit", most_results}})}})));
    // Refused here even where the parser would accept such a kind, and with the same error as a
    // malformed query.
    if (request.query.kind.starts_with("visual_")) return fail("history_query_invalid");
    return request;
}

}

Json list_live_history(std::string_view account_key, std::string_view user_scope_key) {
    constexpr std::size_t most_matches = 40;
    struct Match {
        std::uint64_t started_at = 0;
        std::int64_t game = 0;
        // By start, then by number, so two matches with the same start both find a place.
        auto operator<=>(const Match&) const = default;
    };
    std::map<std::int64_t, std::uint64_t> starts;  // of each match, its latest recording's
    std::set<Match, std::greater<>> matches;
    // A recording began before it was last written, so when the list is full nothing older can come into it.
    const auto is_done = [&](const WrittenFolder& folder) {
        // Waits for a 41st match, as only that proves that the list is limited. The 40th is then
        // the last one shown; a folder written before that one began holds a recording that began
        // earlier still, and so do the folders after it.
        return matches.size() > most_matches &&
               unix_ms_of(folder.written) < std::next(matches.begin(), most_matches - 1)->started_at;
    };
    const Folders folders = latest_folders();
    for (const WrittenFolder& folder : folders.latest) {
        if (is_done(folder)) break;
        const auto manifest = read_session_json(folder.path, session_files::manifest, manifest_in_list());
        // A manifest that can't be read is treated like a match that isn't the player's own: both
        // give 0 and are skipped.
        const std::int64_t game = manifest ? own_recorded_game(*manifest, account_key, user_scope_key) : 0;
        if (game == 0) continue;
        const std::uint64_t started_at = (*manifest)["startedAtUnixMs"].as_u64().value_or(0);
        // emplace leaves a known match as it is and hands back its entry, so the start found
        // earlier can be compared with this one.
        const auto [known, is_new] = starts.emplace(game, started_at);
        if (!is_new && known->second >= started_at) continue;
        // The old entry has to go before the start is changed, because the set finds it by that
        // start. If match 7 stood at 100 and a recording from 150 turns up, {100, 7} goes out and
        // {150, 7} comes in. For a new match there is nothing to erase.
        matches.erase({known->second, game});
        known->second = started_at;
        matches.insert({started_at, game});
    }

    Json listed = Json::array();
    for (const auto& [started_at, game] : matches | std::views::take(most_matches))
        listed.push(Json::object({{"id", std::to_string(game)},
                                  {"source", "local_recording"},
                                  {"startedAt", started_at ? Json(started_at) : Json()}}));
    return Json::object({{"success", true},
                         {"schemaVersion", "client_live_history_v1"},
                         {"matches", std::move(listed)},
                         {"limited", !folders.are_all || matches.size() > most_matches}});
}

Result<Json> read_live_history_window(const Scope& scope, std::string_view account_key, std::string_view user_scope_key,
                                      const Json& query) {
    const ResearchRequest request = TRY(read_window_query(account_key, query));
    const auto sessions = sessions_of_game(request.game_id, {account_key, user_scope_key});
    // A match that isn't this player's own ends here too, with the same answer as one that was
    // never recorded.
    if (sessions.empty()) return fail("history_not_found");

    Json result = TRY(query_recorded_evidence(scope, sessions, request, remembered_record_indexes(scope, request)));
    // Other kinds keep their evidence as the query found it.
    if (request.query.kind == "overview") apply_overview_minute_buckets(result);
    const RecordedSession& latest = sessions.front();
    // The windows need the recording's length, so they are made before the recording is moved into
    // the answer.
    Json recording = whole_recording(latest);
    Json windows = aligned_windows(latest, recording);
    // The parts are moved out of result, which isn't used afterwards. videoReady repeats what the
    // manifest says, while wholeRecording was checked against the file; so the first can be true
    // and the second null.
    return Json::object({{"success", true},
                         {"schemaVersion", "client_live_history_window_v1"},
                         {"source", "local_recording"},
                         {"gameId", std::to_string(request.game_id)},
                         {"kind", request.query.kind},
                         {"evidence", std::move(result.member("evidence"))},
                         {"coverage", std::move(result.member("coverage"))},
                         {"unknowns", std::move(result.member("unknowns"))},
                         {"videoReady", latest.manifest["playbackVideo"]["ready"].as_bool() == true},
                         {"wholeRecording", std::move(recording)},
                         {"alignedWindows", std::move(windows)},
                         {"earlierRecordings", earlier_recordings(sessions)}});
}

}
