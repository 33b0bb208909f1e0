/*
 * Checks which relative paths count as a recording's video or picture, and how a path is written
 * into a URL.
 */
#include "services/recording/files/recording_addresses.hpp"
#include <gtest/gtest.h>

namespace tarnivel::recording {
namespace {

TEST(RecordingAddresses, AreOnlyForVideosAndPictures) {
    for (const char* path : {"data/raw/a/b.MP4", "data/raw/a.b/c d.webp"})
        EXPECT_TRUE(is_safe_recording_relative_path(path)) << path;
    for (const char* path : {"data/raw/a//b.mp4", "data/raw/./b.mp4", "data/raw/../b.mp4", "data/raw/b",
                             "data/raw/b.mov", "data/raw\\b.mp4", "data/raw/a:b.mp4", "data/raw/.mp4", "raw/b.mp4"})
        EXPECT_FALSE(is_safe_recording_relative_path(path)) << path;
    // In UTF-8 the é is two bytes, C3 and A9, and each is escaped by itself; the slash stays.
    EXPECT_EQ(percent_encode_url_path("a b/é~:_"), "a%20b/%C3%A9~:_");
    EXPECT_EQ(overlay_url_for_recording_path(" "), std::nullopt);
    EXPECT_EQ(overlay_url_for_recording_path("/etc/passwd"), std::nullopt);
}

}
}
