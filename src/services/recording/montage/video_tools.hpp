#pragma once
#include <filesystem>
#include <functional>
#include <string>
#include <vector>
#include "base/core/async.hpp"
#include "base/core/json.hpp"

namespace tarnivel::recording {

// The programs that cut and join videos: those that came with this program, else those that are installed.
struct VideoTools {
    std::filesystem::path ffmpeg, ffprobe;
    std::filesystem::path font;  // for captions

    // Format, length and streams of a video. Fails with "montage_probe_failed".
    Result<Json> describe(const Scope& scope, const std::filesystem::path& video) const;

    // Runs ffmpeg in that folder, behind everything else: the next match may begin meanwhile. `go_on` is asked again
    // and again; once it says no the work is over, with "cancelled". Else fails with "not_started" or "failed".
    Result<> run(const Scope& scope, const std::filesystem::path& folder, std::vector<std::string> arguments,
                 const std::function<bool()>& go_on) const;
};

// Fails with "montage_ffmpeg_unavailable" or "montage_font_unavailable". Tries the programs out, which takes a moment.
Result<VideoTools> find_video_tools(const Scope& scope);

}
