/*
 * Runs the cache clearing on temporary folders that stand for the current data folder and an
 * earlier one, then compares the reported counts with what is left on disk. The first test is
 * about links, settings and folders that must survive. The second is about match files, which may
 * only go once matches_taken_over is true.
 */
#include "commands/settings/local_caches.hpp"
#include <gtest/gtest.h>
#include "base/core/atomic_file.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::commands {
namespace {

struct LocalCachesTest : testing::Test {
    test::TemporaryFolder folder;
    // Both paths are built from folder, so folder has to stay declared above them.
    const fs::path now = folder.path() / "now", before = folder.path() / "before";

    Json clear(bool taken_over) const {
        // The list names one folder twice and one that was never created. Neither may add a root,
        // which is why cacheRoots has two items and not four.
        return clear_local_caches({.current = now,
                                   .existing = {now, before, before, folder.path() / "never"},
                                   .matches_taken_over = taken_over});
    }
};

TEST_F(LocalCachesTest, GoWithoutWhatLiesBehindLinks) {
    // Five bytes here and three in deeper/b.json make the 8 removed bytes and 2 removed files
    // expected below. The two links add nothing to either number, and their targets stay.
    folder.write("now/data/mayhem_cache/a.json", "12345");
    folder.write("now/data/mayhem_cache/deeper/b.json", "678");
    folder.write("now/settings.json", "{}");
    folder.write("elsewhere/precious.txt", "precious");
    fs::create_directory_symlink(folder.path() / "elsewhere", now / "data/mayhem_cache/link");
    fs::create_symlink(folder.path() / "elsewhere/precious.txt", now / "data/mayhem_cache/file");
    folder.write("before/data/aram_request_broker.json", "{}");

    const Json cleared = clear(true);
    EXPECT_EQ(cleared["mayhemCache"]["removedBytes"], Json(8u));
    EXPECT_EQ(cleared["mayhemCache"]["removedFiles"], Json(2u));
    EXPECT_EQ(cleared["mayhemCache"]["dirs"].items().size(), 1u) << "the earlier release had none";
    EXPECT_EQ(cleared["aramBrokerState"]["removed"], Json(true));
    EXPECT_EQ(cleared["cacheRoots"].items().size(), 2u);
    EXPECT_EQ(cleared["cacheRoots"][1]["current"], Json(false));
    EXPECT_TRUE(fs::exists(folder.path() / "elsewhere/precious.txt"));
    EXPECT_TRUE(fs::exists(now / "data/mayhem_cache/deeper"));
    EXPECT_TRUE(fs::exists(now / "settings.json"));
    EXPECT_TRUE(fs::is_directory(now / "match_detail_cache")) << "the current folders are there afterwards";
    EXPECT_FALSE(fs::exists(before / "match_detail_cache"));
}

TEST_F(LocalCachesTest, MatchesStayUntilTheDatabaseHasThem) {
    // The three empty objects are what removedMatches counts later: 3 matches, though only one
    // file goes.
    const auto history = folder.write("before/match_history.json", R"({"matches":[{},{},{}]})");
    const auto detail = folder.write("now/match_detail_cache/7.json", "{}");
    const auto timeline = folder.write("now/match_timeline_cache/7.json", "{}");
    // Unlike its three neighbours this cache does not wait for the database, so the first call
    // already deletes it.
    const auto authority = folder.write("now/postgame_authority_cache/7.json", "{}");

    Json cleared = clear(false);
    EXPECT_EQ(cleared["localMatchHistory"]["removed"], Json(false));
    EXPECT_EQ(cleared["localMatchHistory"]["removedBytes"], Json(0u));
    EXPECT_EQ(cleared["matchDetailCache"]["removedBytes"], Json(0u));
    for (const auto& file : {history, detail, timeline}) EXPECT_TRUE(fs::exists(file)) << file;
    EXPECT_FALSE(fs::exists(authority));

    cleared = clear(true);
    EXPECT_EQ(cleared["localMatchHistory"]["removedMatches"], Json(3u));
    for (const auto& file : {history, detail, timeline}) EXPECT_FALSE(fs::exists(file)) << file;
}

}
}
