#include "services/match_history/match_products.hpp"
#include <gtest/gtest.h>
#include "services/match_store/canonical_matches.hpp"
#include "services/match_store/gank_profiles.hpp"
#include "support/ganked_match.hpp"
#include "support/match_data.hpp"
#include "support/scored_match.hpp"

namespace tarnivel::match_history {
namespace {

TEST(MatchProducts, AreStoredForMatchesThatCanBeScored) {
    const test::MatchDataFolder data;
    const auto stored = [](std::int64_t game_id) {
        return match_store::read_derived_product("riot:p-1", game_id, "match_impact").value().value_or(Json());
    };
    store_match_products(7, scored_match(), "p-1");
    store_match_products(8, Json::object({{"gameId", 8}}), "p-1");
    EXPECT_EQ(stored(7)["participants"].size(), 10U);
    EXPECT_EQ(stored(8), Json());
}

TEST(MatchProducts, AMatchWithATimelineTellsOfItsGanks) {
    const test::MatchDataFolder data;
    const Json match = test::ganked_match(), timeline = test::ganked_timeline({{300'000, 7, 1, 1000, 8000}});
    ASSERT_TRUE(match_store::store_canonical_match("riot:p-1", 7, "sgp", match));
    ASSERT_TRUE(match_store::store_canonical_timeline("riot:p-1", 7, "sgp", timeline));
    store_match_products(7, match, "p-1", &timeline);
    // Known by the same documents that are stored, so nobody reads them again
    const auto listed = match_store::list_canonical_match_bundles("riot:p-1", true, {}).value();
    EXPECT_EQ(listed.pending.size(), 0u);
    ASSERT_EQ(listed.profiled.size(), 1u);
    EXPECT_EQ(listed.profiled[0].participant_id, 1);
}

}
}
