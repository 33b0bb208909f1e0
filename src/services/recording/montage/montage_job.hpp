#pragma once
#include "services/recording/montage/montage_plan.hpp"
#include "services/recording/montage/video_tools.hpp"

namespace tarnivel::recording {

struct MontageJob {
    std::vector<MontageClip> clips;
    MontageOptions options;
    std::filesystem::path file;                   // comes into being once the video is finished and checked
    std::function<bool()> is_wanted;              // asked all the time, from the calling thread
    std::function<void(double)> report_progress;  // from 0 to 1
};

// Renders the clips into one video and describes it. Takes as long as ffmpeg does. Fails with a code that begins with
// "montage_"; with "montage_cancelled" when the scope ends or nobody wants it any more.
Result<Json> run_montage_job(const Scope& scope, const VideoTools& tools, const MontageJob& job);

}
