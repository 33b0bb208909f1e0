/*
 * Checks the short summary of a match that is built from the client's detail and timeline. The
 * detail and events first become a full payload, from that comes a scene manifest, and the summary
 * is drawn from both. The matches are made up, with the player as participant 1 and champion ids
 * that are 100 plus the participant's number.
 */
#include "commands/postgame/popup/match_summary.hpp"
#include <gtest/gtest.h>
#include "base/core/json_fields.hpp"
#include "base/game/match_context.hpp"
#include "commands/postgame/payload/postgame_payload.hpp"
#include "commands/postgame/scenes/scene_manifest.hpp"
#include "support/client_matches.hpp"
#include "support/client_timeline.hpp"
#include "support/parsed.hpp"

namespace tarnivel::commands {
namespace {

using test::champion_kill;

Json summary_of(const Json& detail, std::initializer_list<test::TimelineEvent> events) {
    // Has to outlive the building of the payload below, which also needs the match context made
    // from the same detail for the account p-1.
    const Json timeline = test::client_timeline(30, events);
    const Json payload =
        postgame_payload(
            {.game_id = 7, .detail = detail, .timeline = timeline, .detail_source = "lcu", .timeline_source = "lcu"},
            build_match_context_from_detail(detail, "p-1", "lcu"), {})
            .value();
    return match_summary(payload,
                         build_scene_manifest({.game_id = 7, .payload = payload, .recording = {}, .clips = {}}));
}

TEST(MatchSummary, PutsThePlayerBesideHisOpponentAndTellsTheBestScenes) {
    // The places are far enough apart to tell the fights from one another; the doubled braces are
    // how fmt writes a single one.
    const auto at = [](int x) { return parsed(fmt::format(R"({{"position": {{"x": {}, "y": 4000}}}})", x)); };
    const Json told = summary_of(
        test::client_match(7),
        {{300'000, champion_kill(1, 6, at(1000))},
         {310'000, champion_kill(6, 1, at(5000))},
         {600'000, parsed(R"({"type": "ELITE_MONSTER_KILL", "killerId": 7, "monsterType": "DRAGON"})")},
         {900'000, champion_kill(6, 1, at(9000))},
         {1'200'000, champion_kill(2, 6, at(12000))},
         {1'204'000, champion_kill(3, 7, at(12000))},
         {1'206'000, champion_kill(8, 1, at(12000))},
         {1'500'000, parsed(R"({"type": "BUILDING_KILL", "killerId": 1, "buildingType": "TOWER_BUILDING"})")}});
    EXPECT_EQ(told["result"], "WIN");
    EXPECT_EQ(told["own"]["championId"], 101);
    EXPECT_EQ(told["own"]["assists"], 10);
    // Participant 6 is 106, the one who stands against the player in the same role.
    EXPECT_EQ(told["opponent"]["championId"], 106) << "though the client only hints at the roles";

    std::vector<std::string> scenes;
    for (const Json& scene : told["scenes"].items())
        scenes.push_back(
            fmt::format("{} {} {}", scene["time"].to_text(), text_of(scene["tag"]), scene["championId"].to_text()));
    // The kills at 1200, 1204 and 1206 seconds happen in one place and become a single teamfight,
    // told at 1206 with 108, who killed the player then. The death at 310, the dragon taken by
    // participant 7 and the tower get no entry, and the scenes stand in order of time.
    EXPECT_EQ(scenes, (std::vector<std::string>{"300.0 kill 106", "900.0 death 106", "1206.0 teamfight 108"}));
}

TEST(MatchSummary, HasNoOpponentWhereThereAreNoLanes) {
    Json aram = test::client_match(7, "p-1", 450);
    // The queue alone was passed above, so the mode and the map are set to match it.
    aram.set("gameMode", "ARAM");
    aram.set("mapId", 12);
    EXPECT_TRUE(summary_of(aram, {})["opponent"].is_null());
}

}
}
