/*
 * Checks the record that describes a match to the quest knowledge: who plays, whom he faces, how
 * the teams stand and what kind of fight is going on. Both groups of tests build a tick from one
 * shared snapshot and a client context. The teamfight tests add a window with its own time and
 * kills, from which the trigger, type, confidence and id of the fight are derived.
 */
#include "coach/quests/knowledge_context.hpp"
#include <gmock/gmock.h>
#include "base/core/json_fields.hpp"
#include "coach/context/lane_assignment.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

// Vi is dead, which leaves one living ally against two enemies. The three kills are the only score
// here, so the goldDiff of 900 below comes to 300 a kill.
const Json snapshot = parsed(R"({"activePlayer": {"summonerName": "me"}, "allPlayers": [
    {"summonerName": "me", "championName": "Ahri", "team": "ORDER", "scores": {"kills": 3}},
    {"championName": "Vi", "team": "ORDER", "isDead": true},
    {"championName": "Syndra", "team": "CHAOS"}, {"championName": "Lux", "team": "CHAOS"}]})");

TEST(KnowledgeContext, NamesThePlayersAndCountsTheLiving) {
    // "myTeam" is text where a list belongs, and the lineup then has an empty ally side.
    const Json context = parsed(R"({"enemy_lane_assignments": {"MID": {"championName": "Syndra"}},
                                    "theirTeam": ["Syndra"], "myTeam": "nobody"})");
    const Json record = build_quest_knowledge_context(
        {read_match_with_lanes(snapshot, context), context, MatchRole::mid, 300, 0, ""}, 0);
    // A game id of 0 means none is known and gives the fallback name; 123 further down is used as
    // it is.
    EXPECT_EQ(record["gameId"], Json("runtime_game"));
    EXPECT_EQ(record["champion"], Json("ahri")) << "from the game itself";
    EXPECT_EQ(record["enemyHero"], Json("Syndra"));
    EXPECT_EQ(record["lineup"], parsed(R"({"ally": [], "enemy": ["Syndra"]})"));
    EXPECT_EQ(record["teamfightContext"]["teamState"], parsed(R"({"allyAlive": 1, "enemyAlive": 2, "goldDiff": 900})"));

    const Json match_up =
        build_quest_match_up({read_match_with_lanes(snapshot, context), context, MatchRole::mid, 300, 0, ""}, 0);
    for (const auto& [key, value] : match_up.members()) EXPECT_EQ(record[key], value) << key;
    // Without the size, the loop above would also pass for an empty match-up.
    EXPECT_EQ(match_up.size(), 4u);

    // A hero named by the client context comes before the snapshot and keeps its capital letter,
    // unlike the "ahri" above.
    const Json known = parsed(R"({"myHero": {"championKey": "Ahri"}})");
    EXPECT_EQ(
        build_quest_knowledge_context({read_live_match(snapshot), known, MatchRole::mid, 300, 0, ""}, 123)["gameId"],
        Json("123"));
    EXPECT_EQ(
        build_quest_knowledge_context({read_live_match(snapshot), known, MatchRole::mid, 300, 0, ""}, 123)["champion"],
        Json("Ahri"));
}

TEST(TeamfightWindows, AreToldApart) {
    struct Case {
        const char* name;
        TeamfightWindow window;
        const char *trigger, *fight;
        double confidence;
    };
    // A window with a kind has started, one with just a target is before the fight, and one with
    // neither is a gathering. Without a target, 275 and 1190 seconds still count as a fight for an
    // objective, but 301 and 1201, just past 300 and 1200, don't. Three, four and five kills give
    // 0.78, 0.84 and 0.9; two or none give 0.65.
    const Case cases[] = {
        {"a fight for the dragon",
         {.kind = "teamfight_window", .target_objective = "dragon", .game_time = 700, .kill_count = 3},
         "fight_started",
         "objective_fight",
         0.78},
        {"before it", {.target_objective = "dragon", .game_time = 700}, "prefight_objective", "objective_fight", 0.65},
        {"the first dragon is near",
         {.game_time = 275, .kill_count = 2},
         "multi_member_convergence",
         "objective_fight",
         0.65},
        {"the next one isn't", {.game_time = 301, .kill_count = 4}, "multi_member_convergence", "skirmish", 0.84},
        {"the baron is near", {.game_time = 1190}, "multi_member_convergence", "objective_fight", 0.65},
        {"neither is", {.game_time = 1201, .kill_count = 5}, "multi_member_convergence", "river_fight", 0.9},
    };
    const Json context, profile;
    for (const Case& c : cases) {
        // The tick stays at 300 seconds throughout, so the differences come from the window alone.
        const Json fight =
            detect_teamfight_windows({read_match_with_lanes(snapshot, context), context, MatchRole::mid, 300, 0, ""},
                                     c.window, profile, 7)["teamfightContext"];
        EXPECT_EQ(fight["triggerType"], Json(c.trigger)) << c.name;
        EXPECT_EQ(fight["fightType"], Json(c.fight)) << c.name;
        EXPECT_EQ(fight["confidence"], Json(c.confidence)) << c.name;
    }
}

TEST(TeamfightWindows, HaveANameThatStays) {
    const Json context, profile = parsed(R"({"role": "front"})");
    TeamfightWindow window{.kind = "teamfight_window", .game_time = 754.4, .power_lead = -1200.5};
    // Captures by reference, so that each call sees the window as last changed.
    auto record = [&] {
        return detect_teamfight_windows({read_match_with_lanes(snapshot, context), context, MatchRole::mid, 1, 0, ""},
                                        window, profile, 7);
    };
    const Json fight = record()["teamfight_context"];
    EXPECT_EQ(fight["dedupeKey"], Json("teamfight_window:754"));
    EXPECT_THAT(std::string(text_of(fight["episodeId"])), testing::MatchesRegex("tf_7_[0-9a-f]{16}"));
    // The half is rounded away from zero: -1200.5 becomes -1201.
    EXPECT_EQ(fight["goldDiff"], Json(-1201));
    EXPECT_EQ(record()["teamfightProfile"], profile);
    // 754.1 and 754.4 share the whole second 754, hence the same key and the same id.
    window.game_time = 754.1;
    EXPECT_EQ(record()["teamfightContext"]["episodeId"], fight["episodeId"]);
    // A key given by the window replaces the derived one, so the id changes with it.
    window.dedupe_key = "e1";
    EXPECT_NE(record()["teamfightContext"]["episodeId"], fight["episodeId"]);
}

}
}
