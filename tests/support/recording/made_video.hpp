#pragma once
#include <gtest/gtest.h>
#include <filesystem>
#include "base/core/atomic_file.hpp"
#include "platform/system/child_process.hpp"
#include "support/patience.hpp"

namespace tarnivel::test {

// A video as a recorder writes it, in pieces of two seconds. Its picture is a source of ffmpeg's, with so many frames
// in two seconds.
inline void make_recorded_video(const fs::path& file, int seconds,
                                const std::string& picture = "testsrc=s=320x180:r=10", int frames = 20) {
    fs::create_directories(file.parent_path());
    const auto made =
        run_program(Scope().within(patience),
                    {.path = "ffmpeg",
                     .arguments = {"-loglevel", "error",      "-f",        "lavfi",
                                   "-i",        picture,      "-f",        "lavfi",
                                   "-i",        "sine",       "-t",        std::to_string(seconds),
                                   "-c:v",      "libx264",    "-preset",   "ultrafast",
                                   "-pix_fmt",  "yuv420p",    "-g",        std::to_string(frames),
                                   "-c:a",      "aac",        "-movflags", "frag_keyframe+empty_moov+default_base_moof",
                                   "-y",        file.string()}});
    ASSERT_TRUE(made) << made.error().text();
    ASSERT_EQ(made->exit_code, 0) << made->output;
}

// Ends the file in the middle of its last piece, as a killed recorder does.
inline void cut_off(const fs::path& file, std::uintmax_t bytes = 3000) {
    fs::resize_file(file, fs::file_size(file) - bytes);
}

}
