/*
 * Finds the films of a recorded match and relates its scenes to them. find_match_playback gathers
 * the films of all recordings in the source index and takes the scenes from the match's own index.
 * A scene is then looked up by id, film_of tells which film it names, and clock_of_scene gives the
 * stretch of game time that can be turned into video time.
 */
#include "services/recording/montage/match_playback.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/recording/lookup/match_artifacts.hpp"
#include "services/recording/session/recording_session.hpp"
#include "services/recording/video/video_clock.hpp"

namespace tarnivel::recording {

namespace {

namespace fs = std::filesystem;

std::vector<fs::path> films_of(const RecordedMatch& match) {
    std::vector<fs::path> films;
    for (const Json& record : load_recording_source_index(match, recording_root_directories())) {
        const fs::path folder = fs::path(text_of(record["sceneIndexPath"])).parent_path();
        fs::path film = folder / session_files::scenes / playback_file_name;
        // A recording without a usable film is passed over, so the other parts of an interrupted
        // match can still be shown.
        if (file_within_directory(folder, film) && is_usable_file(film)) films.push_back(std::move(film));
    }
    return films;
}

}

// The result refers into the given scenes, or to a null that lasts for the whole program, so it
// must not outlive the scenes. With a repeated id the first scene counts.
const Json& find_scene(const Json& scenes, std::string_view id) {
    static const Json none;
    for (const Json& scene : scenes.items())
        if (scene["scene_id"].as_text() == id) return scene;
    return none;
}

std::optional<fs::path> MatchPlayback::film_of(const Json& scene) const {
    const auto file = resolve_recording_path(folder, text_of(scene["video_path"]));
    if (!file) return {};
    std::error_code none;
    const auto film =
        std::ranges::find_if(films, [&](const fs::path& each) { return fs::equivalent(each, *file, none); });
    return film == films.end() ? std::nullopt : std::optional(*film);
}

Result<MatchPlayback> find_match_playback(const RecordedMatch& match) {
    const Json recorded = recorded_match_artifacts(match);
    const Json& index = recorded["sceneIndex"];
    const bool is_filmed = recorded["videoReady"].as_bool() == true && index["scenes"].is_array() &&
                           json_i64_or_text(index["game_id"]) == match.game_id;
    std::vector<fs::path> films = is_filmed ? films_of(match) : std::vector<fs::path>();
    if (films.empty()) return fail("montage_recording_unavailable");
    return MatchPlayback{fs::path(text_of(recorded["sceneIndexPath"])).parent_path(), std::move(films),
                         index["scenes"]};
}

std::optional<double> SceneClock::video_time(double game_time) const {
    return media_time_for_game_time(pieces, game_time);
}

std::optional<SceneClock> clock_of_scene(const Json& scene) {
    const Json& pieces = scene["video_clock_segments"];
    if (pieces.items().empty()) return {};
    // Takes the first piece's start and the last one's end, so the pieces have to be in order: 100
    // to 130 and 130 to 165 give 100 to 165. The test for emptiness must come first, as size() - 1
    // would wrap round at zero.
    const auto start = pieces[0]["startSec"].as_f64(), end = pieces[pieces.size() - 1]["endSec"].as_f64();
    if (!start || !end) return {};
    return SceneClock{Json::object({{"clockSegments", pieces}}), *start, *end};
}

}
