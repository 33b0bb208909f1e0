/*
 * Checks what is derived from a match and the overview that gathers it with the match, its
 * timeline and its artifacts. Derived products are kept per consumer and schema, and the newest
 * one is read. The overview needs more than a derived product to exist; it then names its sources,
 * how much is covered and where sources disagree. The second test builds one match up step by step
 * and reads the overview between the steps.
 */
#include "services/match_store/match_overview.hpp"
#include <gtest/gtest.h>
#include "services/match_store/canonical_matches.hpp"
#include "services/match_store/derived_products.hpp"
#include "support/match_data.hpp"
#include "support/parsed.hpp"

namespace tarnivel::match_store {
namespace {

constexpr const char* account = "riot:p-1";

// The value is what tells one stored product from another when it is read back.
Result<> store(const char* consumer, const char* schema, int value) {
    return store_derived_product(account, 7, product_of_itself(consumer, schema, Json::object({{"value", value}})));
}

TEST(DerivedProducts, TheNewestOfAConsumerIsRead) {
    const test::MatchDataFolder data;
    EXPECT_FALSE(read_derived_product(account, 7, "a").value());
    ASSERT_TRUE(store("a", "v1", 1));
    ASSERT_TRUE(store("a", "v2", 2));
    // With the earlier times set to 1, the next store is certain to be the newest. It replaces the
    // row of v1, so two rows remain, and v1 is read although v2 sounds newer.
    ASSERT_TRUE(open_match_data_hub()->run("UPDATE derived_products SET cached_at = 1"));
    ASSERT_TRUE(store("a", "v1", 3));
    EXPECT_EQ(read_derived_product(account, 7, "a").value().value()["value"], 3);
    EXPECT_FALSE(read_derived_product(account, 0, "a").value());
    EXPECT_EQ(open_match_data_hub()->value("SELECT count(*) FROM derived_products"), SqlValue(2));
}

TEST(MatchOverview, ShowsAllThatIsKnownOfAMatch) {
    const test::MatchDataFolder data;
    ASSERT_TRUE(store("impact", "v1", 1));
    EXPECT_FALSE(read_match_overview(account, 7).value());
    const Json timeline = parsed(R"({"frames":[1,2]})");
    ASSERT_TRUE(store_canonical_timeline(account, 7, "lcu", timeline));
    Json overview = read_match_overview(account, 7).value().value();
    EXPECT_EQ(overview["primarySource"], "lcu");
    EXPECT_EQ(overview["coverage"].to_text(),
              R"({"match":0.0,"officialMatchAvailable":false,"officialTimelineAvailable":true,"timeline":1.0})");
    EXPECT_TRUE(overview["data"]["canonicalMatch"].is_null());

    // The timeline's document serves as the match from "lcu", so it differs from the one of "sgp".
    // That makes the one conflict below, and "sgp" becomes the primary source.
    ASSERT_TRUE(store_canonical_match(account, 7, "lcu", timeline));
    ASSERT_TRUE(store_canonical_match(account, 7, "sgp", parsed(R"({"a":1})")));
    ASSERT_TRUE(open_match_data_hub()->run("UPDATE derived_products SET cached_at = 1"));
    // The two review consumers are stored but must not show up among the derived products; of
    // "impact", v2 is newer than the v1 set back above.
    for (const char* consumer : {"impact", "review_record_index:a:b", "review_match_overview"})
        ASSERT_TRUE(store(consumer, "v2", 2));
    // The last value goes into protected: it is 2, and the overview reports true, as for any
    // number but 0.
    ASSERT_TRUE(open_match_data_hub()->run(
        "INSERT INTO artifact_refs VALUES(?, 7, 'replay_video', 'clip_1', '/a.mp4', '', 5, 1, 2, 2)", {account}));
    overview = read_match_overview(account, 7).value().value();
    EXPECT_EQ(overview["primarySource"], "sgp");
    EXPECT_EQ(overview["data"]["canonicalMatch"]["data"], parsed(R"({"a":1})"));
    std::string sources;
    for (const Json& source : overview["sources"].items())
        sources += source["domain"].to_text() + source["source"].to_text() + " ";
    EXPECT_EQ(sources, R"("match""lcu" "match""sgp" "timeline""lcu" )");
    EXPECT_EQ(overview["conflicts"].size(), 1u);
    EXPECT_EQ(overview["conflicts"][0]["domain"], "match");
    EXPECT_EQ(overview["data"]["derivedProducts"].size(), 1u);
    EXPECT_EQ(overview["data"]["derivedProducts"]["impact"]["data"]["value"], 2);
    EXPECT_EQ(overview["data"]["artifacts"].to_text(),
              R"([{"artifactId":"clip_1","byteSize":5,"contentHash":"","createdAt":1,"kind":"replay_video",)"
              R"("lastAccessedAt":2,"path":"/a.mp4","protected":true}])");

    // A damaged part fails the whole: half a truth would pass for all that is known.
    ASSERT_TRUE(open_match_data_hub()->run("UPDATE derived_products SET data_blob = x'00'"));
    EXPECT_FALSE(read_match_overview(account, 7));
}

}
}
