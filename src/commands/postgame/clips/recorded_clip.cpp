/*
 * Checks a recording against what was asked for, first by what the recorder reports and then by
 * the file it left. The time checks judge one reading of the clock, check_recording judges the
 * recorder's document and how far it got, and find_recorded_video looks for the result on disk.
 * They keep no state, so the caller has to hand in the last accepted time and the time reached.
 */
#include "commands/postgame/clips/recorded_clip.hpp"
#include <algorithm>
#include "base/core/atomic_file.hpp"
#include "base/game/match_fields.hpp"
#include "platform/system/drive_paths.hpp"

namespace tarnivel::commands {

namespace {

bool is_about(const Json& value, double expected, double tolerance) {
    const auto number = json_finite_f64(value);
    return number && std::abs(*number - expected) <= tolerance;
}

bool is_video(const fs::path& file) {
    std::error_code unreadable;
    // Asks about the entry itself, not what it links to, so a link with the right ending isn't a
    // video.
    return ascii_equal(file.extension().string(), ".webm") && fs::is_regular_file(fs::symlink_status(file, unreadable));
}

// The game is a Windows program: it names drives, or a place in the folder that it was given.
fs::path place_of(const fs::path& folder, std::string_view told_path) {
    if (told_path.empty()) return folder;
    if (auto native = native_path(told_path)) return *std::move(native);
    return folder / replace_all(std::string(told_path), "\\", "/");
}

std::vector<fs::path> videos_in(const fs::path& folder) {
    constexpr int deepest = 3;
    std::vector<fs::path> videos;
    std::error_code failed;
    // An error ends the walk, and the videos found until then still count.
    for (fs::recursive_directory_iterator entry(folder, failed), end; !failed && entry != end;
         entry.increment(failed)) {
        // Depth starts at 0, so files up to depth 3 are seen, but folders at that depth aren't
        // opened.
        if (entry.depth() >= deepest) entry.disable_recursion_pending();
        if (is_video(entry->path())) videos.push_back(entry->path());
    }
    return videos;
}

}

Result<> check_recording_time(double time, double last, const ClipWindow& window) {
    // A window of 100 to 130 accepts 98 to 132. After 110, a reading of 109.8 still passes and
    // 109.7 doesn't.
    constexpr double outside = 2, back = 0.25;
    if (time < window.start - outside || time > window.end + outside) return fail("replay_recording_time_out_of_range");
    if (last > time + back) return fail("replay_recording_time_regressed");
    return {};
}

bool is_recording_time_reset(double time, const ClipWindow& window) {
    constexpr double earliest_start = 2, zero = 0.25;
    // In a window that starts within the first 2 seconds, zero may be a real place and isn't taken
    // for a reset.
    return window.start > earliest_start && std::abs(time) <= zero;
}

Result<> check_recording(const Json& recorder, const ClipFormat& format, const ClipWindow& window, double reached) {
    constexpr double rate = 0.01, place = 0.5, missing_end = 1.5;
    if (lenient_i64(recorder["width"]) != format.width || lenient_i64(recorder["height"]) != format.height ||
        !is_about(recorder["framesPerSecond"], format.frames_per_second, rate) ||
        !ascii_equal(json_trimmed_string(recorder["codec"]), format.codec) ||
        !is_about(recorder["startTime"], window.start, place) || !is_about(recorder["endTime"], window.end, place))
        return fail("replay_recording_format_mismatch");
    // For an end at 130, having reached 128.5 is enough.
    if (reached < window.end - missing_end) return fail("replay_recording_incomplete");
    return {};
}

Result<fs::path> find_recorded_video(const fs::path& folder, std::string_view told_path) {
    std::error_code missing;
    const fs::path own = fs::canonical(folder, missing);
    if (missing) return fail("replay_recording_output_missing");
    const fs::path told = place_of(own, trim(told_path));
    // Both paths are resolved before they are compared, so links and ".." can't make a place
    // outside look like one inside. If the named file doesn't exist, its folder is searched
    // instead.
    const fs::path place = fs::canonical(fs::exists(told, missing) ? told : told.parent_path(), missing);
    if (missing) return fail("replay_recording_output_missing");
    if (!lies_within(place, own)) return fail("replay_recording_output_outside_clip");
    if (is_video(place)) return place;
    const auto videos = videos_in(fs::is_directory(place) ? place : place.parent_path());
    // Compares the paths, not the times of the files.
    const auto newest = std::ranges::max_element(videos);  // the game counts its files
    if (newest == videos.end()) return fail("replay_video_output_missing");
    return *newest;
}

}
