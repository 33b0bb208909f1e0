/*
 * Checks how the mates from a list of matches are counted, named and ranked by games and win rate.
 */
#include "services/match_history/duo_partners.hpp"
#include <gmock/gmock.h>
#include "services/bridge/bridge_state.hpp"
#include "support/client_matches.hpp"
#include "support/parsed.hpp"

namespace tarnivel::match_history {
namespace {

TEST(DuoPartners, AreTheMostFrequentMates) {
    // Three matches with friend-2 to friend-5; in the last two somebody without a name has friend-5's place.
    Json::Items matches{test::client_match(3), test::client_match(2), test::client_match(1)};
    for (int index : {1, 2})
        matches[static_cast<std::size_t>(index)]
            .member("participantIdentities")
            .item(4)
            .set("player", parsed(R"({"puuid":"unnamed"})"));
    // Participant 1 is friend-2, who thus wins two of three, or 66.7%. The other mates keep their
    // wins, so the rate comes from each mate's own row.
    matches[2].member("participants").item(1).member("stats").set("win", false);
    const bridge::BridgeState state;
    const Json partners = compute_duo_partners(state, matches, "P-1");
    std::vector<std::string> told;
    for (const Json& partner : partners.items())
        told.push_back(fmt::format("{} {} {}", *partner["name"].as_text(), partner["games"].to_text(),
                                   *partner["winRate"].as_text()));
    // More games come first, and among equals the higher win rate, so friend-2 is behind friend-4.
    // The mate without a name is told under a general one.
    EXPECT_THAT(told, testing::ElementsAre("friend-3 3 100.0%", "friend-4 3 100.0%", "friend-2 3 66.7%",
                                           "队友 2 100.0%", "friend-5 1 100.0%"));
    // Without an id there is nobody whose mates could be counted.
    EXPECT_TRUE(compute_duo_partners(state, matches, "").empty());
}

}
}
