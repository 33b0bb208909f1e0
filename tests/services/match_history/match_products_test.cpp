#include "services/match_history/match_products.hpp"
#include <gtest/gtest.h>
#include "services/match_store/derived_products.hpp"
#include "support/match_data.hpp"
#include "support/scored_match.hpp"

namespace tarnivel::match_history {
namespace {

TEST(MatchProducts, AreStoredForMatchesThatCanBeScored) {
    const test::MatchDataFolder data;
    const auto stored = [](std::int64_t game_id) {
        return match_store::read_derived_product("riot:p-1", game_id, "match_impact").value().value_or(Json());
    };
    store_gank_profile(7, scored_match(), "p-1");
    store_gank_profile(8, Json::object({{"gameId", 8}}), "p-1");
    EXPECT_EQ(stored(7)["participants"].size(), 10U);
    EXPECT_EQ(stored(8), Json());
}

}
}
