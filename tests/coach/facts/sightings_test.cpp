/*
 * Each test plays a small match tick by tick and checks what the coach still knows about champions
 * who have left the minimap. The fixture holds the scoreboard snapshot, the minimap evidence, one
 * clock and the memory. A tick moves the clock, may replace the evidence and then feeds all of it
 * to remember_moment, while facts() asks for the battlefield as it looks at the current clock.
 * Memory therefore learns only from updates, and a test that just moves the clock sees old
 * knowledge age. The LaneWaves tests at the end need no memory and read single wave samples.
 */
#include "coach/facts/sightings.hpp"
#include <gtest/gtest.h>
#include "base/core/json_fields.hpp"
#include "coach/context/lane_assignment.hpp"
#include "coach/facts/battlefield.hpp"
#include "coach/facts/lane_wave_reading.hpp"
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

constexpr std::uint64_t start_ms = 1'000'000;

struct Icon {
    const char *champion, *team;
    double x, y;
};

// Match 7 of Ahri, who plays with Vi against Lee Sin in the jungle and Syndra
struct Sightings : testing::Test {
    // A second later, the minimap shows this.
    void see(std::initializer_list<Icon> icons, double after = 1) {
        // The clock has to move first, since the frame's name and time below are both taken from
        // it.
        pass(after);
        Json positions = Json::array();
        for (const auto& [champion, team, x, y] : icons)
            positions.push(Json::object({{"champion", champion},
                                         {"team", team},
                                         {"confidence", 0.9},
                                         {"bindingAuthority", "official_roster_unique_token"},
                                         {"game_coord", Json::object({{"x", x}, {"y", y}})}}));
        // The name comes from the clock, so two calls count as different frames only if time
        // passes between them.
        evidence.set("sourceFrameId", std::to_string(now_ms()));
        evidence.set("observedAtMs", now_ms());
        evidence.set("minimap_positions", std::move(positions));
        update();
    }
    // Moves the clock and nothing else: the evidence stays that of the last see(), so it grows
    // older, and memory hears of the new time only with the next update().
    void pass(double seconds) {
        game_time += seconds;
        snapshot.member("gameData").set("gameTime", game_time);
    }
    void update() { remember_moment(memory, "7", live_match(snapshot), evidence, now_ms()); }
    // The player is a place in allPlayers: 0 is Ahri, 1 Vi, 2 Lee Sin and 3 Syndra. Memory learns
    // of the change with the next update().
    void set(int player, const char* changes) {
        Json& entry = snapshot.member("allPlayers").item(static_cast<std::size_t>(player));
        entry = changed(entry, changes);
    }
    // Wall clock and game clock run together, 1'000'000 ms apart: game time 601 is 1'601'000.
    // Setting game_time back therefore sets both back.
    std::uint64_t now_ms() const { return start_ms + static_cast<std::uint64_t>(game_time * 1000); }

    // Asks at the current clock without an update() before it. The lanes name only the own team's
    // MID and JUNGLE, and the question is put as the mid laner.
    Json facts() {
        const Json lanes = parsed(R"({"myLaneAssignments": {"MID": "Ahri", "JUNGLE": "Vi"}})");
        return build_battlefield_facts(
            memory, {read_match_with_lanes(snapshot, lanes), lanes, MatchRole::mid, game_time, now_ms(), "7"},
            evidence);
    }
    // In this match place 0 is Lee Sin and place 1 is Syndra.
    Json enemy(int place) { return facts()["battlefield"]["enemies"][place]; }

    SightingsMemory memory;
    double game_time = 600;
    Json evidence = parsed(R"({"availability": {"usable": true}, "sourceInstanceId": "a", "sourceGeneration": 1,
                               "freshForMs": 1200})");
    Json snapshot = parsed(R"({
        "activePlayer": {"riotId": "Me#1"}, "events": {"Events": []}, "gameData": {"mapNumber": 11},
        "allPlayers": [
            {"riotId": "Me#1", "team": "ORDER", "championName": "Ahri", "position": "MIDDLE", "isDead": false},
            {"riotId": "Vi#1", "team": "ORDER", "championName": "Vi", "position": "JUNGLE", "isDead": false},
            {"riotId": "Lee#1", "team": "CHAOS", "championName": "Lee Sin", "position": "JUNGLE", "isDead": false},
            {"riotId": "Syn#1", "team": "CHAOS", "championName": "Syndra", "position": "MIDDLE", "isDead": false}]})");
};

// Who answers a question knows a later second than the tick that still runs.
TEST_F(Sightings, OutliveAClockThatStumbles) {
    see({{"syndra", "enemy", 8000, 8100}});
    // The steps add up: the clock reads 601.4, then 600.8, then 591.8. Even a step back of 9
    // seconds has to leave the memory as it is.
    for (const double later : {0.4, -0.6, -9.0}) {
        pass(later);
        update();
        EXPECT_TRUE(memory.enemies.contains("syndra")) << game_time;
    }
    // A snapshot without a time must not be taken for time 0, which would look like a new match
    // and wipe the memory.
    snapshot.member("gameData").erase("gameTime");
    game_time = 0;
    update();
    EXPECT_TRUE(memory.enemies.contains("syndra")) << "without a time";
    // pass() writes gameTime again, now 200. That is a real time far before the sighting at 601,
    // so the memory has to go.
    pass(200);
    update();
    EXPECT_TRUE(memory.enemies.empty()) << "the game was put back";
}

TEST_F(Sightings, RememberWhereAnEnemyWas) {
    // Syndra stands in two places in one frame, so neither can be believed and she counts as not
    // sighted at all.
    see({{"leesin", "enemy", 9000, 4000}, {"syndra", "enemy", 8000, 8100}, {"syndra", "enemy", 1, 1}});
    pass(7.5);
    const Json jungler = enemy(0);
    // Seen at 601 and asked about at 608.5, which makes 7.5 seconds.
    EXPECT_EQ(jungler["sighted"]["ageS"], Json(7.5));
    EXPECT_EQ(jungler["sighted"]["side"], Json("lower"));
    EXPECT_NEAR(*jungler["sighted"]["dragon"].as_f64(), 995.2, 0.1);
    EXPECT_EQ(jungler["spot"]["state"], Json("seen"));
    EXPECT_TRUE(enemy(1)["sighted"].is_null()) << "two icons of one champion";
    // The frame is 7.5 seconds old by now, but its freshForMs is 1200.
    EXPECT_FALSE(*facts()["battlefield"]["observationCurrent"].as_bool());
    // This keeps the time of the sighting, 601, and not that of the question. At 631.1 the
    // sighting is 30.1 seconds old and no longer given out.
    EXPECT_EQ(fresh_battlefield_facts(memory, "7", game_time), parsed(R"({"gameTime": 601.0, "side": "lower"})"));
    EXPECT_TRUE(fresh_battlefield_facts(memory, "7", 631.1).is_null());

    // The clock falls to 588.5, which is 12.5 seconds before the last update at 601. That is too
    // far for a stumble, unlike the 9 seconds in the test above.
    pass(-20);
    update();
    EXPECT_TRUE(enemy(0)["sighted"].is_null()) << "another match";
}

TEST_F(Sightings, CountHowOftenTheJunglerComesIntoSight) {
    const auto seen = [&] { see({{"leesin", "enemy", 9000, 4000}}); };
    // Each second brings a new frame with nobody on it. A bare pass() would not do, as it leaves
    // the last frame with the jungler in place.
    const auto gone_for = [&](int seconds) {
        for (int i = 0; i < seconds; ++i) see({});
    };
    const auto sequence = [&] { return facts()["enemyJungler"]["seenSequence"].as_u64().value_or(0); };
    seen();
    EXPECT_EQ(sequence(), 1u);
    // Seen at 601 and again at 605: the gap of 4 seconds still belongs to the same appearance.
    gone_for(3);
    seen();
    EXPECT_EQ(sequence(), 1u) << "he was away for too short a time";
    // Now he is seen at 605 and again at 611. A gap of 6 seconds starts a second appearance, and
    // both were in the lower half.
    gone_for(5);
    seen();
    EXPECT_EQ(sequence(), 2u);
    EXPECT_EQ(facts()["enemyJungler"]["areaSequences"], parsed(R"({"lower": 2})"));
}

TEST_F(Sightings, KnowWhoIsDeadAndBack) {
    see({{"leesin", "enemy", 9000, 4000}});
    set(2, R"({"isDead": true, "respawnTimer": 30})");
    // This tick at 602 is the one that reads the death, so his return is due at 602 + 30 = 632.
    // The sighting from 601 no longer says where he is.
    see({});
    EXPECT_EQ(enemy(0)["spot"], parsed(R"({"state": "dead", "respawnS": 30.0})"));
    EXPECT_TRUE(facts()["enemyJungler"]["last"].is_null());
    set(2, R"({"isDead": false, "respawnTimer": 0})");
    // The clock jumps to 636, past the time he was due back. His place is now the respawn, and its
    // age counts from 632, which gives 4 seconds.
    see({}, 34);
    EXPECT_EQ(enemy(0)["revivedAt"], Json(632.0));
    const Json spot = enemy(0)["spot"];
    EXPECT_EQ(spot["anchor"]["source"], Json("respawn"));
    EXPECT_EQ(spot["ageS"], Json(4.0));
    // Here the time is 636, the clock of the update that first reads him as alive, and not the 632
    // reckoned from the timer.
    EXPECT_EQ(facts()["enemyJungler"]["revivedAt"], Json(636.0));
}

TEST_F(Sightings, AKillGivesTheKillerAway) {
    see({{"vi", "ally", 2000, 12000}});
    // The killer is named without a tag and the others with one, so both ways of writing a name
    // have to find their player.
    snapshot.member("events").member("Events").push(parsed(
        R"({"EventID": 5, "EventName": "ChampionKill", "EventTime": 602.0, "KillerName": "Syn", "VictimName": "Vi#1",
            "Assisters": ["Lee#1"]})"));
    // Vi isn't in this frame. The kill is placed where she was last seen, at 2000, 12000, and that
    // spot passes to the killer and to the one who assisted.
    see({});
    const Json anchor = enemy(1)["spot"]["anchor"];
    EXPECT_EQ(anchor, parsed(R"({"time": 602.0, "x": 2000.0, "y": 12000.0, "source": "kill", "lane": "top",
                                 "victim": "vi"})"));
    EXPECT_EQ(enemy(0)["spot"]["anchor"]["source"], Json("assist"));
    // At 643 the kill is 41 seconds old and says nothing about where Syndra is now.
    pass(41);
    update();
    EXPECT_EQ(enemy(1)["spot"], parsed(R"({"state": "unknown"})"));
}

TEST_F(Sightings, FollowTheOwnTeam) {
    see({{"ahri", "ally", 7000, 7000}, {"vi", "ally", 2000, 2000}});
    // Two sightings a second apart give Ahri a speed of 300 units a second along x.
    see({{"ahri", "ally", 7300, 7000}, {"vi", "ally", 2000, 2000}});
    pass(2);
    const Json known = facts();
    // Two seconds after the last sighting her place is carried on: 7300 + 2 * 300 = 7900. The
    // observed place stays at 7300 and gives its age instead.
    EXPECT_EQ(known["selfPosition"], parsed(R"({"x": 7900.0, "y": 7000.0})"));
    EXPECT_EQ(known["selfObservedPosition"], parsed(R"({"x": 7300.0, "y": 7000.0, "ageSec": 2.0})"));
    EXPECT_EQ(known["allyPositions"]["JUNGLE"], parsed(R"({"x": 2000.0, "y": 2000.0, "ageS": 2.0, "dead": false})"));
    EXPECT_EQ(known["allies"]["MID"]["home"], Json(false));
    EXPECT_FALSE(known["allies"].contains("JUNGLE"));
    // After 6 seconds out of sight the place is no longer carried on, but the arrival position
    // still is there with its age.
    pass(4);
    EXPECT_FALSE(facts().contains("selfPosition"));
    EXPECT_EQ(facts()["selfArrivalPosition"]["ageSec"], Json(6.0));
}

TEST_F(Sightings, TellHowTheWavesStand) {
    evidence.set("minimap_waves", parsed(R"({"available": true, "frame_age_ms": 100, "by_side": {"blue": {
        "top": {"source": "dots", "meet": 0.61, "ally_front": 0.6, "enemy_front": 0.62},
        "mid": {"source": "dots", "meet": 0.5, "ally_front": 0.5, "ally_dots": 4}}}})"));
    // The mid sample has dots of one side only, so its 0.5 gives way to this contact seen on the
    // screen.
    evidence.set("screenMidContactBlueProgress", 0.52);
    see({});
    // Set after see(), which has moved the clock, so that the capture has the time of the frame.
    evidence.set("capturedAtMs", now_ms());
    const Json waves = facts()["laneWaves"];
    EXPECT_EQ(waves["top"]["push"], Json("ally"));
    EXPECT_EQ(waves["top"]["waveAt"], Json("enemy_turret"));
    EXPECT_EQ(waves["top"]["positionSource"], Json("observed"));
    EXPECT_EQ(waves["mid"]["positionSource"], Json("screen_contact")) << "only the own minions are on the minimap";
    EXPECT_EQ(waves["mid"]["meet"], Json(0.52));
    EXPECT_EQ(waves["bot"]["push"], Json("unknown"));
}

TEST(LaneWaves, AreReadFromBothFronts) {
    struct Case {
        const char *sample, *push;
        bool both_fronts;
    };
    // Above 0.5 the wave has gone towards the enemy. Dots with only one front are unknown even at
    // 0.3 or 0.7, laners need no front, and an unlisted source or a meeting point beyond 1 is
    // refused.
    const Case cases[] = {
        {R"({"source": "dots", "meet": 0.55, "ally_front": 0.5, "enemy_front": 0.6})", "ally", true},
        {R"({"source": "laners", "meet": 0.45})", "enemy", false},
        {R"({"source": "dots", "meet": 0.3, "ally_front": 0.1})", "unknown", false},
        {R"({"source": "dots", "meet": 0.7, "enemy_front": 0.8})", "unknown", false},
        {R"({"source": "minimap", "meet": 0.5})", "unknown", false},
        {R"({"source": "dots", "meet": 1.2})", "unknown", false},
    };
    for (const Case& c : cases) {
        Json seen = parsed(R"({"minimap_waves": {"available": true, "frame_age_ms": 6000}})");
        // The waves of CHAOS are looked up under red. The parsed text has neither by_side nor red,
        // so member() has to make them on the way.
        seen.member("minimap_waves").member("by_side").member("red").set("top", parsed(c.sample));
        const LaneWaveReading reading = lane_wave_reading(seen, {"top", "CHAOS"}, {});
        EXPECT_EQ(reading.push, c.push) << c.sample;
        EXPECT_EQ(reading.both_fronts, c.both_fronts) << c.sample;
        // A reading may be exactly 6000 ms old; one more millisecond makes it unknown, whatever
        // the sample says.
        seen.member("minimap_waves").set("frame_age_ms", 6001);
        EXPECT_EQ(lane_wave_reading(seen, {"top", "CHAOS"}, {}).push, "unknown") << "too old";
    }
}

TEST(LaneWaves, RunIntoTheFirstTurretThatStands) {
    // Gives where a top wave meeting at this point stands, for ORDER and with the turrets that
    // these events leave.
    const auto at = [](double meet, const char* events) {
        Json seen = parsed(R"({"minimap_waves": {"available": true, "frame_age_ms": 0}})");
        seen.member("minimap_waves")
            .member("by_side")
            .member("blue")
            .set("top", Json::object({{"source", "dots"}, {"meet", meet}}));
        const Json snapshot = Json::object({{"events", Json::object({{"Events", parsed(events)}})}});
        return lane_wave_reading(seen, {"top", "ORDER"}, standing_turrets(live_match(snapshot))).at;
    };
    using enum LaneWaveReading::At;
    EXPECT_EQ(at(0.61, "[]"), enemy_turret);
    EXPECT_EQ(at(0.39, "[]"), ally_turret);
    EXPECT_EQ(at(0.5, "[]"), none);
    // T2 marks a turret of CHAOS and L the top lane. With it gone, a wave at 0.61 has open lane
    // before it.
    const char* fallen = R"([{"EventName": "TurretKilled", "EventTime": 9, "TurretKilled": "Turret_T2_L_03_A"}])";
    // A kill that names no turret may have been this one, so the wave isn't said to stand at it.
    EXPECT_EQ(at(0.61, fallen), none);
    EXPECT_EQ(at(0.61, R"([{"EventName": "TurretKilled", "EventTime": 9, "TurretKilled": 3}])"), none)
        << "nobody knows which one";
}

}
}
