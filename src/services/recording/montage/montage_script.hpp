#pragma once
#include <filesystem>
#include <span>
#include <string>
#include <vector>
#include "services/recording/montage/montage_plan.hpp"

// How ffmpeg is told to make a montage.
namespace tarnivel::recording {

inline constexpr const char* montage_file = "montage.mp4";
inline constexpr const char* caption_font = "caption.ttc";
inline constexpr const char* progress_file = "progress.txt";
std::string caption_file(std::size_t clip);

struct PictureSize {
    std::int64_t width = 0, height = 0;
};
PictureSize montage_size(const MontageOptions& options);

struct MontageScript {
    std::vector<std::string> arguments;  // all files but the films lie in the folder that ffmpeg is started in
    double length = 0;                   // of the finished video, in seconds
};
MontageScript montage_script(std::span<const MontageClip> clips, const MontageOptions& options, bool has_sound);

}
