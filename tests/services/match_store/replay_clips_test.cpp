/*
 * Stores replay clips, lets the retention run and checks which files, rows and manifest entries
 * are left. A clip lives in three places: its files on disk, a row per file in artifact_refs and
 * an entry in the match's manifest, which is a derived product. Retention removes what is older
 * than 30 days, then the oldest until the rest fits into 20 GiB, and spares what is protected in a
 * row or kept by the manifest. The last two tests run the player's choice against another writer
 * in threads, to show that the three places stay in agreement.
 */
#include "services/match_store/replay_clips.hpp"
#include <gtest/gtest.h>
#include <fstream>
#include <thread>
#include "base/core/atomic_file.hpp"
#include "base/core/clock.hpp"
#include "services/match_store/replay_retention.hpp"
#include "support/match_data.hpp"
#include "support/parsed.hpp"
#include "support/settled_clock.hpp"

namespace tarnivel::match_store {
namespace {

namespace fs = std::filesystem;

constexpr const char* account = "riot:p-1";
constexpr std::int64_t day_ms = 24ll * 60 * 60 * 1000;

class ReplayClips : public testing::Test {
protected:
    void SetUp() override { test::settle_clock(); }

    // A clip of game 7 with these files: their artifact ids and paths.
    void store_clip(const char* id, const std::vector<std::pair<std::string, std::string>>& files, double age_days) {
        // An artifact is given by kind, id, path, content hash and whether it is protected.
        std::vector<ArtifactRef> artifacts;
        for (const auto& [file, path] : files) artifacts.emplace_back("replay_video", file, path, "", false);
        ASSERT_TRUE(store_replay_clip(account, 7, clip(id), artifacts));
        // Storing stamps rows with the present, so the age is set afterwards through SQL.
        // Fractions of a day work: 30.01 days is about a quarter of an hour past the limit.
        const auto created = system_clock().unix_ms() - static_cast<std::int64_t>(age_days * day_ms);
        for (const auto& [file, path] : files)
            ASSERT_TRUE(idle_.run("UPDATE artifact_refs SET created_at = ? WHERE artifact_id = ?", {created, file}));
    }

    static Json clip(std::string_view id) {
        return Json::object({{"clipId", id}, {"sceneId", "scene"}, {"status", "ready"}});
    }

    // The content is five bytes long, which is where sizes such as 10 for two removed files come
    // from.
    fs::path write(const fs::path& path) const {
        const fs::path whole = data_.path() / path;
        EXPECT_TRUE(replace_file(whole, "12345"));
        return whole;
    }

    // Each id is followed by a space, so expected texts end in one, and an empty text means no
    // rows.
    std::string rows() {
        std::string ids;
        EXPECT_TRUE(
            idle_.each("SELECT artifact_id FROM artifact_refs ORDER BY artifact_id", {}, [&](const SqlRow& row) {
                ids += *row.text(0) + " ";
                return true;
            }));
        return ids;
    }

    // Clips are in the order in which they were first stored. Without a manifest this throws.
    Json stored_clip(int index) {
        return read_derived_product(account, 7, clip_manifest_consumer).value().value()["clips"][index];
    }

    // The folder has to be declared before the connection: it is there before the database is
    // opened, and the connection is closed before the folder goes.
    test::MatchDataFolder data_;
    Database idle_ = open_match_data_hub().value();
};

TEST_F(ReplayClips, OldOnesGoWithAllTheirFiles) {
    EXPECT_EQ(
        run_replay_artifact_retention().value().to_text(),
        R"({"expiredClips":0,"maxBytes":21474836480,"protectedClips":0,"quotaSatisfied":true,"remainingBytes":0,)"
        R"("removedBytes":0,"removedFiles":0,"retentionDays":30,"schemaVersion":"replay_artifact_retention_v1"})");
    const fs::path video = write("data/raw/replay/a/b/1.mp4"), picture = write("data/raw/replay/a/1.png");
    const fs::path young = write("data/raw/replay/2.mp4");
    // One path is absolute and one relative to the data folder; both files must be found and
    // removed.
    store_clip("clip_1", {{"clip_1", video.string()}, {"clip_1:cover", "data/raw/replay/a/1.png"}}, 30.01);
    // The second artifact has no file at all, and its row must stay as long as the clip does.
    store_clip("clip_2", {{"clip_2", young.string()}, {"clip_22", ""}}, 29.99);
    const Json report = run_replay_artifact_retention().value();
    EXPECT_EQ(report["expiredClips"], 1);
    EXPECT_EQ(report["removedFiles"], 2);
    EXPECT_EQ(report["removedBytes"], 10);
    EXPECT_EQ(report["remainingBytes"], 5);
    // Folders that became empty are removed with the files, here b and then a; the replay folder
    // still holds 2.mp4.
    EXPECT_FALSE(fs::exists(data_.path() / "data/raw/replay/a"));
    EXPECT_TRUE(fs::exists(young));
    EXPECT_EQ(rows(), "clip_2 clip_22 ");
    // An expired clip keeps its entry in the manifest with a changed status, although its rows are
    // gone.
    EXPECT_EQ(stored_clip(0)["status"], "expired");
    EXPECT_EQ(stored_clip(0)["retentionState"], "expired");
    EXPECT_EQ(stored_clip(1)["status"], "ready");
}

TEST_F(ReplayClips, TheOldestGoUntilTheRestFits) {
    const char* ids[] = {"clip_1", "clip_2", "clip_3", "clip_4"};
    // The clips are 9, 8, 7 and 6 days old, so age alone removes none and clip_1 is the first in
    // line.
    for (int i = 0; i < 4; ++i)
        store_clip(ids[i], {{ids[i], write(fmt::format("data/raw/replay/{}", i)).string()}}, 9 - i);
    const auto set_sizes = [&](std::int64_t size) {
        ASSERT_TRUE(idle_.run("UPDATE artifact_refs SET byte_size = ?", {size}));
    };
    // Four times 5 GiB is exactly the 20 GiB allowed. One byte more for each puts them over it,
    // and removing one clip is then enough. The sizes come from the rows: the files themselves
    // have five bytes.
    set_sizes(5ll << 30);
    EXPECT_EQ(run_replay_artifact_retention().value()["expiredClips"], 0);
    set_sizes((5ll << 30) + 1);
    ASSERT_TRUE(idle_.run("UPDATE artifact_refs SET protected = 1 WHERE artifact_id = 'clip_1'"));
    // The oldest clip is protected, so the next one, clip_2, goes in its place.
    EXPECT_EQ(run_replay_artifact_retention().value()["removedBytes"], (5ll << 30) + 1);
    EXPECT_EQ(rows(), "clip_1 clip_3 clip_4 ");

    // What the player keeps may be more than there is room for.
    ASSERT_TRUE(idle_.run("UPDATE artifact_refs SET protected = 1"));
    // Three protected clips of 8 GiB make 24 GiB. None may be removed, so the report has to admit
    // that the limit isn't met.
    set_sizes(8ll << 30);
    const Json report = run_replay_artifact_retention().value();
    EXPECT_EQ(report["quotaSatisfied"], false);
    EXPECT_EQ(report["protectedClips"], 3);
    EXPECT_EQ(rows(), "clip_1 clip_3 clip_4 ");
}

TEST_F(ReplayClips, OnlyFilesInTheReplayFolderAreDeleted) {
    // The name replay-2 begins like the replay folder's, so comparing paths as mere text would let
    // this file through.
    const fs::path outside = write("settings.json"), beside = write("data/raw/replay-2/a.mp4");
    write("data/raw/replay/a.mp4");
    const fs::path link = data_.path() / "data/raw/replay/link.mp4", folder = data_.path() / "data/raw/replay/folder";
    fs::create_symlink(outside, link);
    fs::create_directory(folder);
    int number = 0;
    // A file outside, the same file reached through "..", a file in the neighbouring folder, a
    // link that leads outside and a folder. The clips expire and lose their rows, but nothing on
    // disk may be touched.
    for (const std::string& path : {outside.string(), std::string("data/raw/replay/../../../settings.json"),
                                    beside.string(), link.string(), folder.string()}) {
        const std::string id = fmt::format("clip_{}", ++number);
        store_clip(id.c_str(), {{id, path}}, 40);
    }
    const Json report = run_replay_artifact_retention().value();
    EXPECT_EQ(report["expiredClips"], 5);
    EXPECT_EQ(report["removedFiles"], 0);
    EXPECT_EQ(rows(), "");
    for (const fs::path& path : {outside, beside, link, folder}) EXPECT_TRUE(fs::exists(path)) << path;
}

TEST_F(ReplayClips, AFileThatCannotBeDeletedKeepsItsRow) {
    const fs::path circle = data_.path() / "data/raw/replay/circle.mp4";
    const fs::path video = write("data/raw/replay/a.mp4");
    // A link to itself can't be resolved, so asking the system about it gives an error and not "no
    // such file".
    fs::create_symlink(circle, circle);
    // Nothing of clip_1 gets deleted: one file fails and the other is already missing. The clip
    // stays as it was, with both rows, and a later run can try again.
    store_clip("clip_1", {{"clip_1", circle.string()}, {"clip_1:gone", "data/raw/replay/none.mp4"}}, 40);
    // Here the video is deleted before or after the failure, so the clip is no longer whole: it
    // expires, and the row of the stubborn file is what remains.
    store_clip("clip_2", {{"clip_2", circle.string()}, {"clip_2:video", video.string()}}, 40);
    EXPECT_EQ(run_replay_artifact_retention().value()["expiredClips"], 1);
    EXPECT_EQ(rows(), "clip_1 clip_1:gone clip_2 ");
    EXPECT_EQ(stored_clip(0)["status"], "ready");
    EXPECT_EQ(stored_clip(1)["status"], "expired");
    // What is left of it is no clip that could be kept.
    EXPECT_EQ(set_replay_clip_retention(account, 7, "scene", "clip_2").value()->files, 0);
}

// Both clips name one path. The old clip loses its row, but the file stays because the young
// clip's row still refers to it.
TEST_F(ReplayClips, AFileThatAnotherClipNeedsStays) {
    const fs::path video = write("data/raw/replay/a.mp4");
    store_clip("clip_1", {{"clip_1", video.string()}}, 40);
    store_clip("clip_2", {{"clip_2", video.string()}}, 1);
    EXPECT_EQ(run_replay_artifact_retention().value()["removedFiles"], 0);
    EXPECT_EQ(rows(), "clip_2 ");
    EXPECT_TRUE(fs::exists(video));
}

TEST_F(ReplayClips, WhatTheManifestKeepsStays) {
    struct Case {
        const char* manifest;
        const char* expected;
    };
    // Either spelling of the keys counts, and spaces around values are ignored. Protected must be
    // a real boolean: the text "true" keeps nothing, nor does an unknown state or an entry for
    // another clip. Entries that aren't objects are skipped, and a manifest that is a mere number
    // keeps nothing.
    const Case cases[] = {
        {R"({"clips":[{"clipId":"clip_1","retentionState":" pinned "}]})", "clip_1 "},
        {R"({"clips":[{"clip_id":"clip_1","retention_state":"final_review"}]})", "clip_1 "},
        {R"({"clips":[7,{"clipId":" clip_1 ","protected":true}]})", "clip_1 "},
        {R"({"clips":[{"clipId":"clip_1","protected":"true","retentionState":"other"}]})", ""},
        {R"({"clips":[{"clipId":"clip_2","protected":true}]})", ""},
        {"7", ""},
    };
    for (const Case& c : cases) {
        store_clip("clip_1", {{"clip_1", ""}}, 40);
        // This replaces the manifest that storing the clip has just made, so it has to come
        // second.
        ASSERT_TRUE(store_derived_product(account, 7, clip_manifest_product(parsed(c.manifest))));
        EXPECT_TRUE(run_replay_artifact_retention());
        EXPECT_EQ(rows(), c.expected) << c.manifest;
        ASSERT_TRUE(idle_.run_script("DELETE FROM artifact_refs; DELETE FROM derived_products"));
    }
}

// An unreadable manifest might have kept the clip, so the clip stays. The copied row belongs to
// game 8, which has no manifest, and is just as old: it expires, so one bad manifest doesn't stop
// the whole run.
TEST_F(ReplayClips, AnUnreadableManifestCostsNoClip) {
    store_clip("clip_1", {{"clip_1", ""}}, 40);
    ASSERT_TRUE(idle_.run("UPDATE derived_products SET data_blob = x'00'"));
    ASSERT_TRUE(
        idle_.run("INSERT INTO artifact_refs SELECT account_key, 8, artifact_kind, 'clip_9', path, '', 0, "
                  "created_at, 0, 0 FROM artifact_refs"));
    EXPECT_EQ(run_replay_artifact_retention().value()["expiredClips"], 1);
    EXPECT_EQ(rows(), "clip_1 ");
}

TEST_F(ReplayClips, ThePlayerKeepsOne) {
    // Files belong to a clip by its exact id or by the id and a colon. So clip_12 isn't part of
    // clip_1, and keeping clip_1 protects two files.
    store_clip("clip_1", {{"clip_1", ""}, {"clip_1:cover", ""}, {"clip_12", ""}}, 1);
    store_clip("clip_3", {}, 1);
    EXPECT_FALSE(set_replay_clip_retention(account, 8, "scene", "clip_1").value());
    EXPECT_FALSE(set_replay_clip_retention(account, 7, "other", "clip_1").value());
    // The clip is found but has no files. It isn't marked as kept, unlike an unknown game or
    // scene, for which nothing is returned at all.
    EXPECT_EQ(set_replay_clip_retention(account, 7, "scene", "clip_3").value()->files, 0);
    EXPECT_TRUE(stored_clip(1)["retentionState"].is_null());

    const auto kept = set_replay_clip_retention(account, 7, "scene", "clip_1").value().value();
    EXPECT_EQ(kept.files, 2);
    EXPECT_EQ(kept.clip["retentionState"], "user_kept");
    EXPECT_EQ(stored_clip(0), kept.clip);
    EXPECT_EQ(idle_.value("SELECT count(*) FROM artifact_refs WHERE protected = 1"), SqlValue(2));

    // Storing a file again doesn't give it up, nor does it make it younger.
    const auto created = idle_.value("SELECT created_at FROM artifact_refs WHERE artifact_id = 'clip_1'");
    const fs::path video = write("data/raw/replay/a.mp4");
    // The artifact is passed as not protected, yet the row stays protected and keeps its time. The
    // size is renewed: 1 for protected plus 5 bytes gives the 6 below.
    ASSERT_TRUE(store_replay_clip(account, 7, clip("clip_1"), {{"replay_video", "clip_1", video.string(), "", false}}));
    EXPECT_EQ(idle_.value("SELECT created_at FROM artifact_refs WHERE artifact_id = 'clip_1'"), created);
    EXPECT_EQ(idle_.value("SELECT protected + byte_size FROM artifact_refs WHERE artifact_id = 'clip_1'"), SqlValue(6));
}

// Not an object, another game, another schema, and clips that aren't a list. Storing is refused
// with an error, the manifest stays as it was, and no artifact row is left behind.
TEST_F(ReplayClips, AManifestOfAnotherMatchIsNeverTouched) {
    const char* manifests[] = {"7", R"({"schemaVersion":"replay_clip_manifest_v1","gameId":8,"clips":[]})",
                               R"({"schemaVersion":"replay_clip_manifest_v2","gameId":7,"clips":[]})",
                               R"({"schemaVersion":"replay_clip_manifest_v1","gameId":7,"clips":{}})"};
    for (const char* manifest : manifests) {
        ASSERT_TRUE(store_derived_product(account, 7, clip_manifest_product(parsed(manifest))));
        EXPECT_EQ(store_replay_clip(account, 7, clip("clip_1"), {{"replay_video", "clip_1", "", "", false}}).error(),
                  Error("replay_clip_manifest_invalid"));
        EXPECT_EQ(read_derived_product(account, 7, clip_manifest_consumer).value(), parsed(manifest));
        EXPECT_EQ(rows(), "");
    }
}

// The player keeps one clip while another one of the same match is being stored.
TEST_F(ReplayClips, NoneForgetsThatItIsKept) {
    store_clip("clip_1", {{"clip_1", ""}}, 1);
    for (int round = 0; round < 1000; ++round) {
        ASSERT_TRUE(idle_.transaction(
            [&] { return idle_.run_script("UPDATE artifact_refs SET protected = 0; DELETE FROM derived_products"); }));
        // The clip is stored without files, as its row from before the loop is still there. This
        // puts it first in the new manifest.
        ASSERT_TRUE(store_replay_clip(account, 7, clip("clip_1"), {}));
        {
            std::jthread recorder([&] { EXPECT_TRUE(store_replay_clip(account, 7, clip("clip_2"), {})); });
            std::jthread player([&] {
                // Yielding 0 to 49 times shifts the player's start from round to round, so the two
                // calls meet at different points. The threads are joined at the end of the block,
                // before the manifest is read.
                for (int wait = round % 50; wait > 0; --wait) std::this_thread::yield();
                EXPECT_EQ(set_replay_clip_retention(account, 7, "scene", "clip_1").value()->files, 1);
            });
        }
        ASSERT_EQ(stored_clip(0)["retentionState"], "user_kept") << round;
        ASSERT_EQ(stored_clip(1)["clipId"], "clip_2") << round;
    }
}

// The player keeps a clip at the very moment in which it is cleaned up.
TEST_F(ReplayClips, NoneIsReportedAsKeptWhoseFileIsGone) {
    const fs::path video = write("data/raw/replay/a.mp4");
    store_clip("clip_1", {{"clip_1", video.string()}}, 31);
    // Two tables hold the rows and the manifest as they are before any cleaning, so that a round
    // can begin from the same state.
    ASSERT_TRUE(
        idle_.run_script("CREATE TABLE files AS SELECT * FROM artifact_refs;"
                         "CREATE TABLE manifests AS SELECT * FROM derived_products"));
    int kept_count = 0;
    for (int round = 0; round < 1000; ++round) {
        // The cleaner may have removed the emptied folder in the round before.
        fs::create_directories(video.parent_path());
        // The stream is a temporary and closes at the end of this statement, so the file is
        // complete before the threads start.
        std::ofstream(video) << "video";
        ASSERT_TRUE(idle_.transaction([&] {
            return idle_.run_script(
                "DELETE FROM artifact_refs; INSERT INTO artifact_refs SELECT * FROM files;"
                "DELETE FROM derived_products; INSERT INTO derived_products SELECT * FROM manifests");
        }));
        // The player's thread writes this and the join at the end of the block makes it visible
        // here, so it needs no lock.
        std::int64_t kept = 0;
        {
            std::jthread cleaner([] { EXPECT_TRUE(run_replay_artifact_retention()); });
            std::jthread player([&] {
                for (int wait = round % 50; wait > 0; --wait) std::this_thread::yield();
                kept = set_replay_clip_retention(account, 7, "scene", "clip_1").value()->files;
            });
        }
        // Whoever comes first decides: if the player does, a file is kept and must exist; if the
        // cleaner does, the player is told of 0 files and the file must be gone.
        ASSERT_EQ(kept > 0, fs::exists(video)) << round;
        if (kept > 0) ++kept_count;
    }
    // Both outcomes have to occur at least once in the thousand rounds. Otherwise one side would
    // have come first every time, and the loop would have shown nothing about the other order.
    EXPECT_GT(kept_count, 0);
    EXPECT_LT(kept_count, 1000);
}

}
}
