#include "services/recording/montage/match_playback.hpp"
#include "base/core/json_fields.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/recording/lookup/match_artifacts.hpp"
#include "services/recording/session/recording_session.hpp"
#include "services/recording/video/video_clock.hpp"

namespace tarnivel::recording {

const Json& MatchPlayback::scene(std::string_view id) const {
    static const Json none;
    for (const Json& scene : scenes.items())
        if (scene["scene_id"].as_text() == id) return scene;
    return none;
}

Result<MatchPlayback> find_match_playback(const RecordedMatch& match) {
    const Json recorded = recorded_match_artifacts(match);
    const Json& index = recorded["sceneIndex"];
    const std::filesystem::path folder = std::filesystem::path(text_of(recorded["sceneIndexPath"])).parent_path();
    const std::filesystem::path video = folder / session_files::scenes / playback_file_name;
    if (recorded["videoReady"].as_bool() != true || folder.empty() || !index["scenes"].is_array() ||
        json_i64_or_text(index["game_id"]) != match.game_id || !file_within_directory(folder, video) ||
        !is_usable_file(video))
        return fail("montage_recording_unavailable");
    return MatchPlayback{video, index["scenes"]};
}

std::optional<double> SceneClock::video_time(double game_time) const {
    return media_time_for_game_time(pieces, game_time);
}

std::optional<SceneClock> clock_of_scene(const Json& scene) {
    const Json& pieces = scene["video_clock_segments"];
    if (pieces.items().empty()) return {};
    const auto start = pieces[0]["startSec"].as_f64(), end = pieces[pieces.size() - 1]["endSec"].as_f64();
    if (!start || !end) return {};
    return SceneClock{Json::object({{"clockSegments", pieces}}), *start, *end};
}

}
