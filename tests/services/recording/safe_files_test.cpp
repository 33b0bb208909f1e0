#include "services/recording/files/safe_files.hpp"
#include <gtest/gtest.h>
#include <fstream>
#include "services/recording/storage/stored_recordings.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::recording {
namespace {

namespace fs = std::filesystem;

TEST(SafeFiles, NothingBehindALinkBelongsToARecording) {
    const test::TemporaryFolder place;
    const fs::path root = place.path() / "root", session = root / "game_1_razu_razerudu",
                   outside = place.path() / "other";
    fs::create_directories(session / "scenes/empty");
    fs::create_directories(outside);
    std::ofstream(session / "scenes/a.png") << "a";
    std::ofstream(outside / "secret") << "s";
    fs::create_directory_symlink(outside, session / "link");
    fs::create_symlink(outside / "secret", session / "file");

    EXPECT_TRUE(file_within_directory(session, session / "scenes/../scenes/a.png"));
    EXPECT_FALSE(file_within_directory(session, session / "link/secret"));
    EXPECT_FALSE(file_within_directory(session, session / "file"));
    EXPECT_FALSE(file_within_directory(session, session / "../../other/secret"));
    EXPECT_TRUE(is_recorder_session_dir(root, session));
    EXPECT_FALSE(directory_within_root(root, session / "link"));
    const auto stored = read_stored_session(root, session).files;
    ASSERT_EQ(stored.size(), 1u);
    EXPECT_EQ(stored[0].name, "scenes/a.png");

    prune_empty_directories(root, session);
    EXPECT_FALSE(fs::exists(session / "scenes/empty"));
    EXPECT_TRUE(fs::exists(session / "scenes/a.png"));
    EXPECT_TRUE(fs::exists(outside / "secret"));
}

}
}
