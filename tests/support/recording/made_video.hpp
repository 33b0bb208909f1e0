#pragma once
#include <gtest/gtest.h>
#include <filesystem>
#include "base/core/atomic_file.hpp"
#include "platform/system/child_process.hpp"
#include "support/patience.hpp"

namespace tarnivel::test {

// What it writes to its output
inline std::string made_by_ffmpeg(std::vector<std::string> arguments) {
    arguments.insert(arguments.begin(), {"-loglevel", "error", "-y"});
    const auto made = run_program(Scope().within(patience), {.path = "ffmpeg", .arguments = std::move(arguments)});
    EXPECT_TRUE(made && made->exit_code == 0) << (made ? made->output : made.error().text());
    return made ? made->output : "";
}

// A video as a recorder writes it, in pieces of two seconds. Its picture is a source of ffmpeg's, with so many frames
// in two seconds.
inline void make_recorded_video(const fs::path& file, int seconds,
                                const std::string& picture = "testsrc=s=320x180:r=10", int frames = 20) {
    fs::create_directories(file.parent_path());
    made_by_ffmpeg({"-f",         "lavfi",
                    "-i",         picture,
                    "-f",         "lavfi",
                    "-i",         "sine",
                    "-t",         std::to_string(seconds),
                    "-c:v",       "libx264",
                    "-preset",    "ultrafast",
                    "-pix_fmt",   "yuv420p",
                    "-g",         std::to_string(frames),
                    "-c:a",       "aac",
                    "-movflags",  "frag_keyframe+empty_moov+default_base_moof",
                    file.string()});
}

// Red, green and blue of a place in the upper middle, at that second of the video
inline std::vector<int> colour(const fs::path& video, double second) {
    const std::string pixel =
        made_by_ffmpeg({"-ss", fmt::format("{}", second), "-i", video.string(), "-vf",
                        "crop=2:2:iw/2:ih*0.1,scale=1:1,format=rgb24", "-frames:v", "1", "-f", "rawvideo", "-"});
    std::vector<int> found;
    for (const char value : pixel) found.push_back(static_cast<unsigned char>(value));
    return found;
}

// Ends the file in the middle of its last piece, as a killed recorder does.
inline void cut_off(const fs::path& file, std::uintmax_t bytes = 3000) {
    fs::resize_file(file, fs::file_size(file) - bytes);
}

}
