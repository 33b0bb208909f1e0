/*
 * Checks the helpers that prepare what a status is judged from: the notice for the next big
 * monster, lane tables filled up from portraits, the player's rank band, and the reason why no
 * enemy was sighted. Each is called directly with small inputs, without a running coach. Expected
 * results include the fallbacks for missing or malformed data.
 */
#include "coach/runtime/status/status_inputs.hpp"
#include <gtest/gtest.h>
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/bridge_state.hpp"
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

// A notice holds from 45 s before the spawn to 60 s after it: for 480 that is 435 to 540, and 541
// is too late. The label changes at the spawn itself. Later spawns count from the last kill, as in
// 720 + 300 = 1020 for a dragon and 1500 + 360 = 1860 for a baron or for the dragon after a fourth
// one of the same team.
TEST(UpcomingObjective, TellsTheNearestMonsterAroundItsTime) {
    struct Case {
        const char* name;
        double game_time;
        MonsterKills kills;
        const char *key, *label;
    };
    const Case cases[] = {
        {"45 s before", 435, {}, "voidgrubs:480", "第一组巢虫即将刷新"},
        {"a minute after", 540, {}, "voidgrubs:480", "第一组巢虫已刷新"},
        {"no longer", 541, {}, "", ""},
        {"two grubs are dead", 470, {.grubs = 2}, "voidgrubs:480", "第一组巢虫即将刷新"},
        {"three grubs are dead", 470, {.grubs = 3}, "", ""},
        {"the first dragon", 300, {}, "dragon:300", "小龙已刷新"},
        {"a dragon after another", 1000, {.dragon = 720}, "dragon:1020", "小龙即将刷新"},
        {"the elder dragon", 1850, {.dragon = 1500, .dragons = {.chaos = 4}}, "dragon:1860", "小龙即将刷新"},
        {"the herald is dead", 890, {.heralds = 1}, "", ""},
        {"the next baron", 1815, {.baron = 1500}, "baron:1860", "大龙即将刷新"},
        {"as near as the dragon", 1200, {.dragon = 900}, "dragon:1200", "小龙已刷新"},
    };
    for (const Case& c : cases) {
        const auto notice = upcoming_objective_notice(c.game_time, c.kills);
        // No notice is compared as an empty text, which is what the empty rows stand for.
        EXPECT_EQ(notice ? notice->key : "", c.key) << c.name;
        EXPECT_EQ(notice ? notice->label : "", c.label) << c.name;
    }
}

TEST(VisualMapState, PortraitsFillUpWhatTheGameDoesNotTell) {
    Json lanes = parsed(R"({"ally": {"TOP": {"healthPct": 0.9, "visualHud": 1}, "MID": "Ahri"}})");
    build_visual_map_state(
        lanes,
        parsed(
            R"({"championState": {"ally": {"TOP": {"hp_ratio": 0.4, "dead": null}, "MID": {"dead": true}, "ADC": {"slotIndex": 3}, "SUPPORT": 5}}})"));
    // The portrait's 0.4 goes under health_pct beside the known healthPct, and the number in
    // visualHud gives way to an object. A null dead is taken over as it is, and no alive is
    // derived from it.
    const Json& top = std::as_const(lanes)["ally"]["TOP"];
    EXPECT_EQ(top["healthPct"], Json(0.9)) << "what is known stays";
    EXPECT_EQ(top["health_pct"], Json(0.4));
    EXPECT_EQ(top["visualHud"]["hp_ratio"], Json(0.4));
    EXPECT_TRUE(top.contains("dead") && !top.contains("alive"));
    // An entry that is plain text isn't overwritten, a missing one is created, and a portrait that
    // isn't an object is ignored.
    EXPECT_EQ(std::as_const(lanes)["ally"]["MID"], Json("Ahri"));
    EXPECT_EQ(std::as_const(lanes)["ally"]["ADC"]["slot_index"], Json(3));
    EXPECT_FALSE(std::as_const(lanes)["ally"].contains("SUPPORT"));

    Json none;
    build_visual_map_state(none, parsed(R"({"champion_state": {"ally": {"TOP": {}}}})"));
    EXPECT_TRUE(none.is_null());
}

// A bracket without a summoner isn't used: the band falls back to platinum_emerald until a puuid
// is there.
TEST(RankBand, NeedsAPlayerWhomItBelongsTo) {
    bridge::BridgeState bridge;
    bridge.inner.lock()->rank_bracket = "diamond_plus";
    EXPECT_EQ(bridge_rank_band(bridge), "platinum_emerald");
    bridge.inner.lock()->current_summoner = parsed(R"({"puuid": "p-1"})");
    EXPECT_EQ(bridge_rank_band(bridge), "diamond_plus");
}

// The cases go through the checks in order, each input passing one more than the last, up to an
// enemy marker with confidence and coordinates that is measured.
TEST(Sightings, SayWhyNoEnemyWasSeen) {
    const Json snapshot = parsed(
        R"({"allPlayers": [{"summonerName": "Me", "team": "ORDER", "isDead": false}, {"summonerName": "Late", "team": "ORDER", "isDead": true}]})");
    // The text is pasted in before the closing brace, so it has to begin with a comma or be empty.
    auto seen = [](std::string_view positions) {
        return parsed(R"({"availability": {"usable": true}, "observedAtMs": 1000, "sourceFrameId": "f")" +
                      std::string(positions) + "}");
    };
    using enum SightingSituation;
    auto situation = [&](const char* name, const Json& visual) {
        const Json active = Json::object(
            {{"activePlayer", Json::object({{"summonerName", name}})}, {"allPlayers", snapshot["allPlayers"]}});
        return count_enemy_sightings(live_match(active), visual, 1000);
    };
    const char* me = "Me";
    EXPECT_EQ(situation(me, {}), stale);
    EXPECT_EQ(situation("Other", seen("")), no_roster_match);
    EXPECT_EQ(situation("Late", seen("")), dead);
    EXPECT_EQ(situation(me, seen("")), no_map);
    EXPECT_EQ(situation(me, seen(R"(, "minimap_positions": [{"team": "ally"}])")), no_enemy_marker);
    EXPECT_EQ(situation(me, seen(R"(, "minimap_positions": [{"team": "enemy"}])")), rejected_marker);
    EXPECT_EQ(
        situation(
            me,
            seen(R"(, "minimap_positions": [{"team": "enemy", "confidence": 0.9, "game_coord": {"x": 1, "y": 1}}])")),
        measured);
}

}
}
