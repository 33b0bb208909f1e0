/*
 * Checks how icons seen on the minimap get a team and a role from the known line-ups.
 * build_map_position_evidence looks each icon's champion up in a roster, writes the outcome into
 * the icon and counts the outcomes. RosterIndex, tested on its own below, is such a roster,
 * gathered from the client, the lane assignments and the running game. Where sources disagree the
 * better one wins, and where nothing can decide, the icon stays unbound.
 */
#include "services/evidence/minimap_binding.hpp"
#include <gtest/gtest.h>
#include "services/evidence/roster_index.hpp"
#include "support/live_match.hpp"

namespace tarnivel::evidence {
namespace {

TEST(MinimapBinding, SaysWhoAnIconIs) {
    // Vi is listed as middle but assigned to JUNGLE, and the assignment wins. Jinx is on both
    // teams, so her name alone can't tell the side.
    const Json lineup = parsed(R"({
        "myTeam": [{"championName": "Vi", "position": "middle"}, "Jinx"], "theirTeam": ["Darius", "Jinx"],
        "allyLaneAssignments": {"JUNGLE": "Vi"}})");
    struct Case {
        const char *icon, *expected;
    };
    // The first two are bound; Darius keeps the role he came with. An icon that contradicts the
    // roster loses its team, and one already marked so stays that way on a second run. Jinx keeps
    // the team she came with but counts as ambiguous.
    const Case cases[] = {
        {R"({"champion": "vi", "team": " Ally"})",
         R"({"team": "ally", "role": "JUNGLE", "teamSource": "ostrel_existing+official_roster",
             "role_source": "lcu_lane_assignments", "bindingAuthority": "official_roster_unique_token"})"},
        {R"({"championName": "Darius", "role": "top"})",
         R"({"champion": "darius", "team": "enemy", "role": "TOP", "teamSource": "lcu_team",
             "roleSource": "ostrel_existing"})"},
        {R"({"champion": "vi", "team": "enemy"})",
         R"({"team": "unknown", "role": "unknown", "teamSource": "conflict_unbound",
             "bindingAuthority": "existing_team_conflicts_with_roster"})"},
        {R"({"champion": "vi", "binding_authority": "existing_team_conflicts_with_roster"})",
         R"({"team": "unknown", "teamSource": null})"},
        {R"({"champion": "jinx", "team": "ally"})",
         R"({"team": "ally", "binding_authority": "unbound_ambiguous_roster_token"})"},
        {R"({"champion": "ahri"})", R"({"team": "unknown", "bindingAuthority": "unbound_no_roster_match"})"},
        {R"({})", R"({"bindingAuthority": "unbound_no_champion_token", "teamSource": "unbound"})"},
        {R"({"champion": "vi", "appearanceOnly": true, "team": "ally"})",
         R"({"team": "unknown", "bindingAuthority": "unbound_ambiguous_appearance", "teamSource": null})"},
        {R"({"championName": "Vi", "className": "Ahri"})",
         R"({"identityAmbiguous": true, "bindingAuthority": "unbound_conflicting_champion_fields"})"},
    };
    // The 1 stands where a list belongs and has to be replaced by the bound positions.
    Json seen = parsed(R"({"minimap_positions": 1, "map_position_evidence": {"space": "lol"}})");
    for (const Case& c : cases) seen.member("map_position_evidence").member("positions").push(parsed(c.icon));
    build_map_position_evidence(seen, lineup, {}, {});

    for (std::size_t i = 0; i < std::size(cases); ++i) {
        // Only the keys named in a case are compared, so each case shows just what it is about.
        const Json wanted = parsed(cases[i].expected);
        for (const auto& [key, value] : wanted.members())
            EXPECT_EQ(seen["minimap_positions"][i][key], value) << cases[i].icon << " " << key;
    }
    // Both spellings of the evidence carry the bound list, and fields beside it, such as space,
    // survive.
    EXPECT_EQ(seen["mapPositionEvidence"]["positions"], seen["minimap_positions"]);
    EXPECT_EQ(seen["map_position_evidence"]["space"], Json("lol"));
    // The outcomes add up to the total: 2 bound, 3 ambiguous (Jinx, appearance only, conflicting
    // names), 2 conflicts and 2 without a match (Ahri and the empty icon) make 9.
    EXPECT_EQ(seen["minimapBindingDiagnostics"], parsed(R"({"schemaVersion": "minimap_roster_binding_diagnostics_v1",
                         "schema_version": "minimap_roster_binding_diagnostics_v1", "total": 9, "bound": 2,
                         "ambiguous": 3, "conflicts": 2, "teamOverrides": 1, "team_overrides": 1, "roleBound": 1,
                         "role_bound": 1, "noMatch": 2, "no_match": 2})"));
}

TEST(RosterIndex, PrefersTheBestSource) {
    const auto role_of = [](const char* client, const char* lanes) {
        // The role is copied out before the temporary index is gone.
        return std::string(RosterIndex(parsed(client), parsed(lanes), {}).find("vi").claim.role);
    };
    // A lane assignment beats the role in the team list.
    EXPECT_EQ(role_of(R"({"myTeam": [{"name": "Vi", "role": "MID"}], "myLaneAssignments": {"TOP": "Vi"}})", "{}"),
              "TOP");
    // The list names no role, so the lanes fill it in, with BOTTOM turned into ADC.
    EXPECT_EQ(role_of(R"({"myTeam": ["Vi"]})", R"({"ally": {"BOTTOM": {"champion": "Vi"}}})"), "ADC");
    EXPECT_EQ(role_of("{}", R"({"ally": {"MID": "Vi", "TOP": "Vi"}})"), "") << "the same source contradicts itself";
}

TEST(RosterIndex, TellsTheTeamsOfTheRunningGame) {
    // " me " and "Me" are the same player, since spaces and case don't count. That puts the player
    // in CHAOS, which makes Vi in ORDER an enemy.
    const LiveMatch running = live_match(R"({"activePlayer": {"riotIdGameName": " me "}, "allPlayers": [
        {"riotIdGameName": "Me", "team": "CHAOS", "championName": "Ahri"},
        {"riotIdGameName": "She", "team": "ORDER", "championName": "Vi", "position": "JUNGLE"}]})");
    const auto [match, claim] = RosterIndex({}, {}, running).find("vi");
    EXPECT_EQ(match, RosterIndex::Match::one);
    EXPECT_EQ(claim, (RosterClaim{"enemy", "JUNGLE", "liveclientdata.allPlayers.position"}));
}

}
}
