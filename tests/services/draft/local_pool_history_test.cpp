/*
 * Checks how a player's match history and mastery become a champion pool, and for which role that
 * pool is worked out. Literal JSON goes through the history builders, and their shape of result is
 * then fed by hand into a PoolState. Saved pools go through real settings in a temporary folder,
 * so the stored form is covered too.
 */
#include "services/draft/local_pool_history.hpp"
#include <gmock/gmock.h>
#include "services/draft/champion_pool.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::draft {
namespace {

// Four games, of which the one in queue 450 must vanish from each result. The last two name their
// role by timeline instead of teamPosition, and the last has no stats, so it counts as a game
// without a win.
const Json& matches() {
    static const Json history = parsed(R"({"games":{"games":[
        {"queueId":420,"participants":[{"championId":103,"teamPosition":"MIDDLE","stats":{"win":true}}]},
        {"queueId":450,"participants":[{"championId":1,"teamPosition":"MIDDLE","stats":{"win":true}}]},
        {"queueId":420,"participants":[{"championId":103,"timeline":{"lane":"MIDDLE"},"stats":{"win":false}}]},
        {"queueId":400,"participants":[{"championId":412,"timeline":{"lane":"BOTTOM","role":"DUO_SUPPORT"}}]}]}})");
    return history;
}

TEST(LocalPoolHistory, CountsGamesOfDrafts) {
    EXPECT_EQ(
        build_local_pool_history(
            parsed(R"([{"championId":7,"championPoints":5},{"championId":3,"championLevel":9,"championPoints":8}])"),
            matches()),
        parsed(R"({"source":"lcu_local",
                  "mastery":[{"championId":3,"level":9,"points":8},{"championId":7,"level":0,"points":5}],
                  "recentChampions":[{"championId":103,"games":2,"wins":1},{"championId":412,"games":1,"wins":0}]})"));
    // No data at all gives null, not an object with empty lists.
    EXPECT_TRUE(build_local_pool_history({}, {}).is_null());
    EXPECT_EQ(recent_champions_by_role(matches(), "me"), parsed(R"({"MID":[103,103],"SUPPORT":[412]})"));
}

TEST(ChampionPool, IsThePlayersOrWorkedOut) {
    const test::TemporaryFolder folder;
    settings::Settings settings(folder.path() / "settings.json", settings::SettingsDocument());
    const auto save = [&](const char* role, const char* pool) {
        settings.commit_setting_value(pool_setting_key("d", role), parsed(pool)).value();
    };
    // Duplicates, 0 and 100000 are dropped and the order stays, so TOP becomes [17,1].
    save("TOP", R"({"heroes":[17,17,0,100000,1],"source":"user"})");
    // An empty pool of the user's is still a choice and stays empty, while SUPPORT's "auto" pool
    // is ignored.
    save("ADC", R"({"heroes":[],"source":"user"})");
    save("SUPPORT", R"({"heroes":[5],"source":"auto"})");
    PoolState state;
    // MID has no saved pool: recent champions come first without repeats, then mastery that is
    // eligible, giving [103,7,4] without 3.
    state.inputs = parsed(R"({"_bp_pool_recent":{"MID":[103,103,7]},"mastery":[{"championId":3},{"championId":4}]})");
    state.eligible_by_role = parsed(R"({"MID":[4]})");
    EXPECT_EQ(hero_pool_json(role_pools(state, settings, "d")), parsed(R"({"TOP":[17,1],"ADC":[],"MID":[103,7,4]})"));
}

TEST(ChampionPool, WorksWithTheRoleThatThePlayerMeans) {
    PoolState state;
    EXPECT_EQ(current_pool_role(state), "MID");
    // TOP and ADC tie at three games, and ADC wins.
    state.inputs = parsed(R"({"_bp_pool_recent":{"TOP":[1,2,3],"ADC":[1,2,3]}})");
    EXPECT_EQ(current_pool_role(state), "ADC");
    state.selected_role = "TOP";
    EXPECT_EQ(current_pool_role(state), "TOP");
    // The selected TOP isn't among these roles, so the first of them wins.
    state.preferred_roles = {"MID", "ADC"};
    EXPECT_EQ(current_pool_role(state), "MID");
}

}
}
