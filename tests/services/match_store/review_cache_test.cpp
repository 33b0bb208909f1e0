/*
 * Checks that postgame reviews are cached apart for each language, that the best of several can be
 * picked, that unusable methods and locales are refused, and that storing a review protects the
 * replay clips it names. Reviews go in through store() and come back through the read functions,
 * which take just the account, the game and the wanted key. The database in the test's
 * MatchDataFolder is what the steps share, so some tests also change or read its rows with plain
 * SQL.
 */
#include "services/match_store/review_cache.hpp"
#include <gtest/gtest.h>
#include "services/match_store/replay_clips.hpp"
#include "support/match_data.hpp"
#include "support/parsed.hpp"

namespace tarnivel::match_store {
namespace {

constexpr const char* account = "riot:p-1";

// An entry that can't be built returns its error through TRY before the database is opened. The
// write stands in a transaction because storing a review also changes clip rows and the clip
// manifest.
Result<> store(const char* tier, const char* method, const Json& review) {
    const ReviewCacheEntry entry = TRY(review_cache_entry(tier, method, "hash", review));
    Database database = TRY(open_match_data_hub());
    return database.transaction([&] { return store_review_cache_entry(database, account, 7, entry); });
}

TEST(ReviewCache, EachLanguageHasItsOwn) {
    const test::MatchDataFolder data;
    const Json english = parsed(R"({"data":{"locale":"en-US"},"text":"well"})");
    // Without a locale, or with null, a review counts as zh-CN, so the second replaces the first.
    // The third names en-US inside data and gets a row of its own: two rows in all.
    ASSERT_TRUE(store("deep", "chat", parsed(R"({"text":"old"})")));
    ASSERT_TRUE(store("deep", "chat", parsed(R"({"text":"new","locale":null})")));
    ASSERT_TRUE(store("deep", "chat", english));
    EXPECT_EQ(read_review_cache(account, 7, "deep", "chat", "zh-CN").value().value()["data"]["text"], "new");
    Json found = read_review_cache(account, 7, "deep", "chat", "en-US").value().value();
    // The time comes from the clock, so it is only checked to be set, then removed for the exact
    // comparison.
    EXPECT_GT(found["cachedAt"].as_i64().value_or(0), 0);
    found.erase("cachedAt");
    EXPECT_EQ(found.to_text(),
              R"({"accountKey":"riot:p-1","analysisMethod":"chat","data":{"data":{"locale":"en-US"},"text":"well"},)"
              R"("gameId":7,"locale":"en-US","schemaVersion":"postgame_review_cache_v1","tier":"deep"})");
    EXPECT_FALSE(read_review_cache(account, 7, "basic", "chat", "zh-CN").value());
    EXPECT_EQ(open_match_data_hub()->value("SELECT count(*) FROM review_cache"), SqlValue(2));

    // With no WHERE, both rows now hold the English text. The zh-CN row then disagrees with its
    // own content and reads as absent, not as an error.
    ASSERT_TRUE(open_match_data_hub()->run("UPDATE review_cache SET data_blob = ?", {encode_blob(english)}));
    EXPECT_FALSE(read_review_cache(account, 7, "deep", "chat", "zh-CN").value());
    EXPECT_FALSE(read_review_cache_entries(account, 7, "zh-CN").value());
}

TEST(ReviewCache, TheDeepestThenTheNewestIsTheBest) {
    const test::MatchDataFolder data;
    for (const auto& [tier, method] :
         {std::pair("basic", "chat"), std::pair("basic", "coach"), std::pair("debrief", "chat")}) {
        // Ageing the stored rows before each new one keeps their times apart: chat ends 2000 back,
        // coach 1000 back and debrief newest. Basic still wins over debrief, so the tier counts
        // before the time.
        ASSERT_TRUE(open_match_data_hub()->run("UPDATE review_cache SET cached_at = cached_at - 1000"));
        ASSERT_TRUE(store(tier, method, Json::object()));
    }
    const Json best = read_review_cache_entries(account, 7, "zh-CN").value().value();
    EXPECT_EQ(best["tier"], "basic");
    EXPECT_EQ(best["analysisMethod"], "coach");
    EXPECT_FALSE(read_review_cache_entries(account, 7, "en-US").value());
    EXPECT_FALSE(read_review_cache_entries(account, 7, "de-DE").value());
}

TEST(ReviewCache, RefusesWhatItCouldNotFindAgain) {
    const test::MatchDataFolder data;
    EXPECT_EQ(store("deep", "Chat", {}).error().text(), "unsupported_review_cache_method");
    EXPECT_EQ(store("deep", "chat", parsed(R"({"locale":"en-US","data":{"locale":"zh-CN"}})")).error().text(),
              "postgame_review_locale_conflict");
    // Method and locale are both wrong here, and the method is reported. Only the spelling with an
    // underscore gets as far as the locale.
    EXPECT_EQ(read_review_cache(account, 7, "deep", "deep-review", "xx").error().text(),
              "unsupported_review_cache_method");
    EXPECT_EQ(read_review_cache(account, 7, "deep", "deep_review", "xx").error().text(),
              "unsupported_review_cache_locale");
}

TEST(ReviewCache, ClipsThatAReviewShowsAreKept) {
    const test::MatchDataFolder data;
    const Json manifest = parsed(R"({"gameId":7,"clips":[{"clipId":"clip_1"},{"clipId":"clip_2"},7]})");
    std::vector<ArtifactRef> files;
    // clip_12 begins like clip_1 but is another clip, while clip_1:cover belongs to clip_1 and
    // must be kept with it.
    for (const char* id : {"clip_1", "clip_1:cover", "clip_12", "clip_2"})
        files.emplace_back("replay_video", id, "", "", false);
    files.emplace_back("recording", "clip_1", "", "", false);
    Database database = open_match_data_hub().value();
    for (const ArtifactRef& file : files) ASSERT_TRUE(insert_artifact_ref(database, account, 7, file, 1));
    ASSERT_TRUE(store_derived_product(account, 7, clip_manifest_product(manifest)));
    // Clip ids are found at any depth and trimmed, and naming one twice does no harm. The number 2
    // is no clip id, so clip_2 stays unprotected.
    ASSERT_TRUE(store("deep", "chat", parsed(R"({"a":[{"clipId":" clip_1 "},{"b":{"clipId":"clip_1"}}],"clipId":2})")));

    std::string kept;
    ASSERT_TRUE(open_match_data_hub()->each(
        "SELECT artifact_kind || '/' || artifact_id FROM artifact_refs WHERE protected = 1 ORDER BY artifact_id", {},
        [&](const SqlRow& row) {
            kept += *row.text(0) + " ";
            return true;
        }));
    EXPECT_EQ(kept, "replay_video/clip_1 replay_video/clip_1:cover ");
    // The stored manifest is marked too, for clip_1 alone; the stray 7 in its list passes through
    // unchanged.
    EXPECT_EQ(read_derived_product(account, 7, clip_manifest_consumer).value().value()["clips"].to_text(),
              R"([{"clipId":"clip_1","protected":true,"retentionState":"final_review"},{"clipId":"clip_2"},7])");
}

}
}
