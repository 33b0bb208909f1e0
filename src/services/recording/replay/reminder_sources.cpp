/*
 * Finds the files on which reminders can be tried out, match by match. The two plans read the
 * manifests below the recording roots to learn when the player's matches began, choose the latest
 * ones, and have the files of each collected from its index entries. They differ in where they
 * begin and in which start counts for a match recorded several times. Both need a signed-in
 * present player, whereas collecting for a single match doesn't check that itself.
 */
#include "services/recording/replay/reminder_sources.hpp"
#include <algorithm>
#include <functional>
#include <map>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/recording/lookup/open_recordings.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::recording {

namespace {

constexpr std::size_t most_games = 5;

template <class T>
void add_once(std::vector<T>& list, T value) {
    if (std::ranges::find(list, value) == list.end()) list.push_back(std::move(value));
}

// An entry without a scene index path adds nothing and leaves the flags alone. One unfinished
// session is enough to make `all_sessions_finished` false for the whole match, as nothing sets it
// back to true.
void add_session(ReminderSources& sources, const Json& entry) {
    const fs::path folder = fs::path(text_of(entry["sceneIndexPath"])).parent_path();
    if (folder.empty()) return;
    const Json manifest = read_json(folder / session_files::manifest).value_or(Json());
    const bool is_finished = session_is_finished(manifest);
    sources.all_sessions_finished = sources.all_sessions_finished && is_finished;

    const std::string id(text_of(manifest["sessionId"]));
    // These two files are named by the folder, not by the entry, and are taken only from a
    // finished session with an id, because the id goes along with the path.
    for (const auto& [name, files] : {std::pair(session_files::reminder_starts, &sources.review_reminder_starts),
                                      std::pair(session_files::minimap_track, &sources.minimap_tracks)})
        if (is_finished && !id.empty() && file_within_directory(folder, folder / name))
            add_once(*files, ReminderSources::SessionFile(folder / name, id));
    // These paths come from the entry itself, so each must lie within the recording's folder. They
    // are added even while the session is unfinished.
    for (const auto& [key, files] : {std::pair("liveClientSamplesPath", &sources.live_client_sample_paths),
                                     std::pair("runtimeDecisionEventsPath", &sources.runtime_decision_event_paths)})
        if (const fs::path file = text_of(entry[key]); !file.empty() && file_within_directory(folder, file))
            add_once(*files, file);
}

bool is_signed_in(const RecordedMatch& match) {
    return match.user_scope.starts_with(settings::signed_in_scope) && is_current_player(match);
}

// When each of the player's matches began. One that lies in several recordings has several times, of which one counts.
using Choose = const std::uint64_t& (*)(const std::uint64_t&, const std::uint64_t&);
std::map<std::int64_t, std::uint64_t> game_starts(const RecordedMatch& player, std::span<const fs::path> roots,
                                                  Choose choose) {
    std::map<std::int64_t, std::uint64_t> starts;
    for (const fs::path& root : roots)
        for (const fs::path& folder : list_recorder_session_dirs(root)) {
            const fs::path file = folder / session_files::manifest;
            const Json manifest = file_within_directory(folder, file) ? read_json(file).value_or(Json()) : Json();
            const auto game_id = positive(manifest["gameId"].as_i64());
            const auto started = manifest["startedAtUnixMs"].as_u64();
            if (!is_bound_to_player(manifest, player.account, player.user_scope) || !game_id || !started) continue;
            // try_emplace leaves a known start as it is, and `choose` then settles between the
            // two. For recordings begun at 1000 and 1600, std::min keeps 1000 and std::max keeps
            // 1600.
            const auto [known, is_new] = starts.try_emplace(*game_id, *started);
            if (!is_new) known->second = choose(known->second, *started);
        }
    return starts;
}

// The latest ones, with those of the greater number first where several began at once
std::vector<std::int64_t> latest_games(const std::map<std::int64_t, std::uint64_t>& starts, std::uint64_t before) {
    std::vector<std::pair<std::uint64_t, std::int64_t>> games;
    // The bound itself is excluded, so a match isn't listed among its own predecessors when its
    // start is the bound.
    for (const auto& [game_id, started] : starts)
        if (started < before) games.emplace_back(started, game_id);
    // Pairs compare by start and then by number. Starts 100, 100 and 200 of the games 7, 9 and 3
    // give the order 3, 9, 7.
    std::ranges::sort(games, std::greater());
    std::vector<std::int64_t> latest;
    for (const auto& [started, game_id] : games)
        if (latest.size() < most_games) latest.push_back(game_id);
    return latest;
}

// The match is a copy whose number is overwritten for each game, while account and scope stay
// those of the player.
void add_games(std::vector<ReminderSources>& plan, const std::vector<std::int64_t>& games, RecordedMatch match,
               std::span<const fs::path> roots) {
    for (const std::int64_t game_id : games) {
        match.game_id = game_id;
        plan.push_back(reminder_sources_for_game(match, roots));
    }
}

}

// "lifecycleStatus" is asked for before "status", and a manifest with neither counts as
// unfinished.
bool session_is_finished(const Json& manifest) {
    const Json* status = first_member(manifest, {"lifecycleStatus", "status"});
    return status && one_of(*status, {"completed", "finished"});
}

ReminderSources reminder_sources_for_game(const RecordedMatch& match, std::span<const fs::path> roots) {
    ReminderSources sources{.game_id = match.game_id};
    const auto entries = load_recording_source_index(match, roots);
    for (const Json& entry : entries) add_session(sources, entry);
    // One that is still being written isn't among those entries, nor one of which it isn't known yet whose it is.
    bool is_any_missing = false;
    // The folders are looked at again here, beyond the index. An open recording makes the match
    // unfinished, and recordings without any index entry keep it from being called unrecorded.
    for (const fs::path& root : roots) {
        const auto recordings = recordings_of_game(root, match.game_id);
        if (std::ranges::any_of(recordings, is_recording_open)) sources.all_sessions_finished = false;
        is_any_missing = is_any_missing || (entries.empty() && !recordings.empty());
    }
    // With no entries and no recordings at all, the paths are empty, the flag is still true and
    // nothing is missing, so the match counts as not recorded.
    sources.was_not_recorded =
        sources.live_client_sample_paths.empty() && sources.all_sessions_finished && !is_any_missing;
    return sources;
}

std::optional<std::vector<ReminderSources>> review_reminder_source_plan(const RecordedMatch& match) {
    if (match.game_id < 1 || !is_signed_in(match)) return {};
    const auto roots = recording_root_directories();
    std::vector<ReminderSources> plan = {reminder_sources_for_game(match, roots)};
    const auto starts = game_starts(match, roots, std::min<std::uint64_t>);
    // If no manifest tells when the match itself began, there is no bound for "earlier" and the
    // plan holds this match alone.
    if (const auto own = starts.find(match.game_id); own != starts.end())
        add_games(plan, latest_games(starts, own->second), match, roots);
    return plan;
}

std::optional<std::vector<ReminderSources>> recent_game_reminder_sources(const RecordedMatch& player) {
    // An empty optional means that nobody fitting is signed in; an empty list means that no
    // matches were found.
    if (!is_signed_in(player)) return {};
    const auto roots = recording_root_directories();
    std::vector<ReminderSources> plan;
    const auto starts = game_starts(player, roots, std::max<std::uint64_t>);
    // The greatest possible number as the bound lets the latest matches through without a limit in
    // time.
    add_games(plan, latest_games(starts, std::numeric_limits<std::uint64_t>::max()), player, roots);
    return plan;
}

}
