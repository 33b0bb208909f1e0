/*
 * Lists the matches of a player that are both stored whole and recorded, each as its stored
 * summary with marks for what the recording offers. The store names its games, the recording
 * folders are grouped by game with the highest id first, and manifests are judged until enough
 * matches are found. The store then delivers the summaries of just those games, and each is marked
 * on its way into the answer. A folder that can't be used is passed over, while a store that can't
 * be read fails the whole list.
 */
#include "services/recording/catalog/recorded_matches.hpp"
#include <fstream>
#include <map>
#include <optional>
#include <set>
#include <vector>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "services/match_store/whole_matches.hpp"
#include "services/recording/documents/json_documents.hpp"
#include "services/recording/documents/record_time.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/recording/lookup/recorded_sessions.hpp"
#include "services/recording/replay/recorded_rows.hpp"
#include "services/recording/session/recording_session.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::recording {

namespace {

// What there is of a match. Of several recordings, the one that counts is the one that stands last here.
enum class Recorded : std::uint8_t { telemetry_only, no_room, room_ran_out, video };

// Views of the caller's strings, which have to last as long as this does.
struct Player {
    std::string_view account, user_scope;
};

// Only the members named here are read. Code that wants another one from the manifest has to add
// it, or it will find nothing there.
std::optional<Json> read_manifest(const fs::path& folder) {
    static const auto whole = JsonSelection::whole();
    static const auto wanted =
        JsonSelection::members({{"gameId", whole},
                                {"accountKey", whole},
                                {"userScopeKey", whole},
                                {"sessionId", whole},
                                {"sessionMode", whole},
                                {"lifecycleStatus", whole},
                                {"playbackVideo", JsonSelection::members({{"status", whole}, {"reason", whole}})}});
    return read_session_json(folder, session_files::manifest, *wanted);
}

// Without a video, a recording tells something only if one of its first samples is whole and of this match.
bool has_sample(const fs::path& folder, const Json& manifest, std::int64_t game) {
    // Both limits keep a long recording from being read through. The bytes are checked before a
    // line is read, so the last line may go beyond the 8 MiB.
    constexpr int most_lines = 32;
    constexpr std::uint64_t most_bytes = 8 << 20;
    const fs::path file = folder / session_files::samples;
    const std::string_view session = text_of(manifest["sessionId"]);
    if (session.empty() || !file_within_directory(folder, file)) return false;
    std::ifstream lines(file, std::ios::binary);
    ContextAnchorSource context(file);
    std::uint64_t offset = 0;
    std::string line;
    for (int i = 0; i < most_lines && offset < most_bytes && std::getline(lines, line); ++i) {
        const auto stored = parse_json(line);
        const auto sample = stored ? decode_recording_sample(context, *stored, offset) : stored;
        // Decoding needs the byte at which a line starts. The 1 is the newline that getline drops:
        // after a first line of 120 bytes the next starts at 121. The file is opened as binary so
        // that this count holds.
        offset += line.size() + 1;
        if (sample && u64_or_digits((*sample)["gameId"]) == static_cast<std::uint64_t>(game) &&
            (*sample)["accountKey"] == manifest["accountKey"] && text_of((*sample)["sessionId"]) == session &&
            (*sample)["allGameData"].is_object())
            return true;
    }
    return false;
}

// A ready video counts whatever the lifecycle says, but only with a usable file. The other
// outcomes are told only of a finished recording. Nothing means that this folder doesn't put the
// match on the list.
std::optional<Recorded> what_is_recorded(const fs::path& folder, const Json& manifest, std::int64_t game) {
    const Json& video = manifest["playbackVideo"];
    const fs::path file = folder / session_files::scenes / playback_file_name;
    if (text_of(video["status"]) == "ready" && file_within_directory(folder, file) && is_usable_file(file))
        return Recorded::video;
    if (text_of(manifest["lifecycleStatus"]) != "finished") return {};
    const std::string_view mode = text_of(manifest["sessionMode"]);
    if (mode == "recording" && text_of(video["status"]) == "unavailable") {
        // Only what stands before a colon is compared. Without a colon, find gives npos and the
        // whole text stays.
        const std::string_view told = text_of(video["reason"]), reason = told.substr(0, told.find(':'));
        if (one_of(reason, {"stopped_low_disk_space", "stopped_low_disk_space_before_first_frame"}))
            return Recorded::room_ran_out;
        if (reason == "insufficient_disk_space") return Recorded::no_room;
    }
    if (mode == "telemetry_only" && has_sample(folder, manifest, game)) return Recorded::telemetry_only;
    return {};
}

// No recording's folder is ever removed, so most are old: their names tell which are of the latest matches.
using Folders = std::map<std::int64_t, std::vector<fs::path>, std::greater<>>;
// The manifest is opened only when the folder's name doesn't tell the game. Folders whose game
// stays unknown are gathered under 0.
Folders folders_by_game(const Player& player) {
    Folders folders;
    for (const fs::path& root : recording_root_directories())
        for (fs::path& folder : list_recorder_session_dirs(root)) {
            auto game = game_of_recording(folder);
            if (const auto manifest = game ? std::nullopt : read_manifest(folder))
                game = own_recorded_game(*manifest, player.account, player.user_scope);
            folders[game.value_or(0)].push_back(std::move(folder));
        }
    return folders;
}

using RecordedMatches = std::map<std::int64_t, Recorded, std::greater<>>;
Result<RecordedMatches> latest_recorded_matches(const Scope& scope, const Player& player,
                                                const std::set<std::int64_t>& stored) {
    constexpr std::size_t most_matches = 100;
    RecordedMatches found;
    for (const auto& [game, folders] : folders_by_game(player)) {
        if (!stored.contains(game)) continue;
        // Counts matches with a usable recording, not folders, so games without one don't use up
        // the limit.
        if (found.size() == most_matches) break;
        for (const fs::path& folder : folders) {
            // Reading many folders takes time, so a cancelled scope is noticed before each one.
            // Its error goes to the caller as it is.
            TRY(scope.check());
            const auto manifest = read_manifest(folder);
            // The name has only sorted the folder. Its manifest must give the same game for this
            // player, or the folder is skipped.
            if (!manifest || own_recorded_game(*manifest, player.account, player.user_scope) != game) continue;
            // A new entry starts as telemetry_only, the lowest value, so the maximum is right from
            // the first folder on: no_room and then video gives video. A new value of Recorded has
            // to keep that order.
            if (const auto recorded = what_is_recorded(folder, *manifest, game))
                found[game] = std::max(found[game], *recorded);
        }
    }
    return found;
}

// Replaces whatever the stored summary says about recordings. With room_ran_out, both flags are
// false and the reason is "stopped_low_disk_space"; with a video or telemetry alone, no reason is
// left.
void mark(Json& match, Recorded recorded) {
    match.set("recordingAvailable", recorded == Recorded::video);
    match.set("telemetryOnly", recorded == Recorded::telemetry_only);
    match.erase("videoUnavailableReason");
    if (recorded == Recorded::no_room) match.set("videoUnavailableReason", "insufficient_disk_space");
    if (recorded == Recorded::room_ran_out) match.set("videoUnavailableReason", "stopped_low_disk_space");
}

}

Result<Json> list_recorded_matches(const Scope& scope, std::string_view account_key, std::string_view user_scope_key) {
    constexpr const char* unavailable = "review_repository_unavailable";
    const auto stored = match_store::whole_matches(account_key);
    if (!stored) return fail(unavailable);
    RecordedMatches recorded;
    // For an unknown player or an empty store no folder is looked at, and the answer is an empty
    // list rather than an error.
    if (settings::is_known_player(account_key, user_scope_key) && !stored->empty())
        recorded = TRY(latest_recorded_matches(scope, {account_key, user_scope_key}, *stored));

    Json matches = Json::array();
    std::vector<std::int64_t> games;
    for (const auto& [game, what] : recorded) games.push_back(game);
    // Only games taken from recorded are asked for, which is what lets the callback use at. The
    // order of the answer is the order in which the store delivers them.
    const auto read = match_store::read_whole_matches(account_key, games, [&](std::int64_t game, Json summary) {
        mark(summary, recorded.at(game));
        matches.push(std::move(summary));
    });
    if (!read) return fail(unavailable);
    return Json::object({{"accountKey", account_key}, {"matches", std::move(matches)}});
}

}
