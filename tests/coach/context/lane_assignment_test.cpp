/*
 * Checks which source decides a player's lane when the game's position, the draft and the user's
 * corrections differ, and what is reported when they contradict each other. The cases run through
 * read_match_with_lanes and look at both the role and its source. The second test covers how
 * stored corrections are brought into one spelling before they are handed on.
 */
#include "coach/context/lane_assignment.hpp"
#include <gtest/gtest.h>
#include "services/bridge/champion_catalog.hpp"
#include "services/bridge/draft_choices.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(LaneAssignment, CorrectionsComeFirstThenThePositionThenTheDraft) {
    struct Case {
        const char *position, *drafted, *corrected;
        MatchRole role;
        RoleSource source;
    };
    using enum MatchRole;
    using enum RoleSource;
    // MID and MIDDLE are one lane, so naming both is no contradiction, but MID and TOP are. A
    // correction that gives Ahri's lane to Jinx also contradicts the position, while null corrects
    // nothing. Smite makes a jungler only where no lane is known, with nobody as the source, and
    // not if the draft or a correction has Jinx in the jungle.
    const Case cases[] = {
        {"TOP", "{}", R"({"MIDDLE": "Ahri"})", mid, user},
        {"TOP", "{}", R"({"MID": "Ahri", "TOP": {"championKey": "Ahri"}})", unknown, contradictions},
        {"TOP", "{}", R"({"MID": "Ahri", "MIDDLE": "Ahri"})", mid, user},
        {"BOTTOM", "{}", R"({"ADC": "Jinx"})", unknown, contradictions},
        {"BOTTOM", "{}", R"({"ADC": null})", adc, game},
        {"", R"({"SUPPORT": "Ahri", "nowhere": "Ahri"})", "{}", support, draft},
        {"", R"({"SUPPORT": "Jinx"})", "{}", jungle, nobody},
        {"", R"({"JUNGLE": "Jinx"})", "{}", unknown, nobody},
        {"NONE", "{}", R"({"JUNGLE": "Jinx"})", unknown, nobody},
        {"", R"({"SUPPORT": "Ahri", "TOP": "Ahri"})", "{}", unknown, contradictions},
    };
    for (const Case& c : cases) {
        const Json player = changed(parsed(R"({"riotId": "P#1", "championName": "Ahri", "team": "ORDER",
                                               "summonerSpells": {"summonerSpellOne": {"displayName": "Smite"}}})"),
                                    Json::object({{"position", c.position}}).to_text());
        // The same player is the active one and the list's entry, which lets me() find the user.
        const Json game = Json::object({{"activePlayer", player}, {"allPlayers", Json::array({player})}});
        const Json client =
            Json::object({{"myLaneAssignments", parsed(c.drafted)},
                          {"laneCorrections", Json::object({{"myLaneAssignments", parsed(c.corrected)}})}});
        const LiveMatch match = read_match_with_lanes(game, client);
        ASSERT_TRUE(match.me());
        EXPECT_EQ(match.me()->role, c.role) << c.position << c.drafted << c.corrected;
        EXPECT_EQ(match.me()->role_source, c.source) << c.position << c.drafted << c.corrected;
    }
}

TEST(LaneAssignment, CorrectionsNameChampionsAndRolesInOneWay) {
    bridge::BridgeState bridge;
    // The number 266 can be turned into a name only through this entry.
    bridge::insert_champion_catalog_entry(bridge, 266, {"Aatrox", "Aatrox"});
    EXPECT_EQ(build_lane_assignment_lists(bridge).to_text(), R"({"enemyLaneAssignments":{},"myLaneAssignments":{}})");
    bridge.area<bridge::DraftChoices>().lock()->lane_correction =
        parsed(R"({"myLaneAssignments": {"top": 266, "jungle": "99999", "mid": "Ahri", "sup": true, "river": "Vi"}})");
    // 99999 isn't in the catalog and becomes null, a value that is no champion stays as it is, and
    // "river" is dropped because it is no role.
    EXPECT_EQ(build_lane_assignment_lists(bridge)["myLaneAssignments"].to_text(),
              R"({"JUNGLE":null,"MID":"Ahri","SUPPORT":true,"TOP":"Aatrox"})");
}

}
}
