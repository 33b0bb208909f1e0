/*
 * Checks how counts of turret plates read off the minimap become events, one for each plate lost.
 * read() makes a new sample and hands it to the tracker through look(), while falls() reports the
 * turret's death and looks again without a new sample. The tracker remembers between calls and its
 * list of pending events grows, so an expectation names everything lost so far and not just what
 * the last call added.
 */
#include "coach/facts/turret_plates.hpp"
#include <gmock/gmock.h>
#include "coach/facts/tower_keys.hpp"
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Jinx of ORDER looks at CHAOS's outer turret in the middle.
struct TurretPlates : testing::Test {
    TurretPlateTracker tracker;
    std::uint64_t now_ms = 1'000'000;
    // Numbers the samples, so that no two reads share a sampleId.
    int sample = 0;
    double game_time = 700;
    Json snapshot = parsed(R"({"gameData": {"mapNumber": 11, "gameMode": "CLASSIC"}, "events": {"Events": []},
        "activePlayer": {"riotId": "Jinx#1"},
        "allPlayers": [{"riotId": "Jinx#1", "championName": "Jinx", "team": "ORDER"},
                       {"riotId": "Zed#1", "championName": "Zed", "team": "CHAOS"}]})");
    Json reading = parsed(R"({"towerKey": "CHAOS:mid:outer", "ownerTeam": "CHAOS", "lane": "mid", "tier": "outer",
        "iconColour": "red", "templateScore": 0.9, "templateMargin": 0.1})");
    Json evidence = parsed(R"({"availability": {"usable": true}, "sourceFrameId": "f1", "sourceInstanceId": "a",
        "sourceGeneration": 1, "minimap": {"box": [0, 0, 200, 200]},
        "turret_plates": {"sampleAgeMs": 0, "available": true, "schemaVersion": "minimap_turret_plates_v1",
            "method": "fixed_position_template_v1", "minimapBox": [0, 0, 200, 200], "captureFrameId": 5}})");

    // What has fallen by then: plates that are left, and when
    std::vector<std::string> look() {
        // Tests only assign game_time; it reaches the snapshot here.
        snapshot.member("gameData").set("gameTime", game_time);
        track_turret_plates(tracker, live_match(snapshot), evidence, "7:Jinx", now_ms);
        std::vector<std::string> fallen;
        for (const Json& event : tracker.pending_plate_events) {
            // Each event made must also name a tower that the rest of the code can read back.
            EXPECT_TRUE(plate_event_tower(event)) << event.to_text();
            // "4 705" means that four plates were left at second 705.
            fallen.push_back(fmt::format("{} {}", *event["remainingAfter"].as_i64(), *event["EventTime"].as_f64()));
        }
        return fallen;
    }
    // At the usual 300 ms, three reads lie 600 ms apart from first to last, just enough to settle
    // a count. A shorter or longer step tests the limits.
    std::vector<std::string> read(std::int64_t remaining, std::uint64_t after_ms = 300) {
        now_ms += after_ms;
        reading.set("remaining", remaining);
        evidence.set("observedAtMs", now_ms);
        evidence.member("turret_plates").set("sampleId", fmt::format("s{}", ++sample));
        evidence.member("turret_plates").set("observations", Json::array({reading}));
        return look();
    }
    std::vector<std::string> read_thrice(std::int64_t remaining) {
        read(remaining);
        read(remaining);
        return read(remaining);
    }
    // The turret falls at 710 but is noticed at 711, so that a test can tell which of the two
    // times is used.
    std::vector<std::string> falls(std::string_view turret, std::string_view killer = "Jinx#1") {
        Json& events = snapshot.member("events").member("Events");
        events.push(Json::object({{"EventName", "TurretKilled"},
                                  {"EventID", events.size()},
                                  {"EventTime", 710.0},
                                  {"TurretKilled", turret},
                                  {"KillerName", killer}}));
        game_time = 711;
        return look();
    }
};

TEST_F(TurretPlates, FallWhenTheCountIsSureToBeLower) {
    EXPECT_THAT(read_thrice(5), IsEmpty());
    game_time = 705;
    // Two agreeing reads are not enough. The third settles it, and the drop from five to three
    // gives two events with the same time.
    read(3);
    EXPECT_THAT(read(3), IsEmpty());
    EXPECT_THAT(read(3), ElementsAre("4 705", "3 705"));
    EXPECT_THAT(read_thrice(4), ElementsAre("4 705", "3 705")) << "plates don't grow back";
}

TEST_F(TurretPlates, NeedThreeSamplesOverHalfASecond) {
    read_thrice(5);
    // Five reads 100 ms apart span only 400 ms, however many they are. The sixth makes it 500,
    // which is enough.
    for (int i = 0; i < 5; ++i) EXPECT_THAT(read(4, 100), IsEmpty());
    EXPECT_THAT(read(4, 100), ElementsAre("4 700"));
    read(3);
    read(3);
    // This would be the third read of 3, but 3001 ms after the second it counts as the first. The
    // new sourceGeneration below starts the count again in the same way, so three reads are needed
    // from there.
    EXPECT_THAT(read(3, 3001), ElementsAre("4 700")) << "after a gap it begins anew";
    read(3);
    evidence.set("sourceGeneration", 2);
    EXPECT_THAT(read(3), ElementsAre("4 700")) << "somebody else reads it now";
    read(3);
    EXPECT_THAT(read(3), ElementsAre("4 700", "3 700"));
}

TEST_F(TurretPlates, DoubtfulReadingsCountForNothing) {
    // Each change spoils one thing in a reading that is otherwise good: the score, the margin, the
    // colour, or a lane that contradicts the towerKey.
    for (const char* change : {R"({"templateScore": 0.61})", R"({"templateMargin": 0.03})", R"({"iconColour": "grey"})",
                               R"({"lane": "top"})"}) {
        tracker = {};
        read_thrice(5);
        // Puts the spoilt reading in place and keeps the good one, which the next round needs for
        // its first count of 5.
        const Json good = std::exchange(reading, changed(reading, change));
        EXPECT_THAT(read_thrice(4), IsEmpty()) << change;
        reading = good;
    }
    tracker = {};
    // A sample this old doesn't even start a track, so there is nothing to compare later counts
    // with.
    evidence.member("turret_plates").set("sampleAgeMs", 2501);
    read_thrice(5);
    EXPECT_THAT(tracker.tracks, IsEmpty());
}

TEST_F(TurretPlates, AllThatAreLeftGoWithTheTurret) {
    read_thrice(2);
    // Two plates were left, so two events come, dated 710 by the turret's own event.
    EXPECT_THAT(falls("Turret_TChaos_L1_P3_2254202041"), ElementsAre("1 710", "0 710"));
    // The made-up ids are negative, while the game's events in falls() count up from 0. The last
    // digit here is the number of plates left.
    EXPECT_EQ(tracker.pending_plate_events[0]["EventID"], Json(-9'000'000'000'121));
    EXPECT_EQ(tracker.pending_plate_events[1]["EventID"], Json(-9'000'000'000'120));
    // Reading a plate on a fallen turret adds nothing.
    EXPECT_EQ(read_thrice(1).size(), 2u);
    // The clock goes back from 711, which drops the pending events, though TurretKilled is still
    // in the snapshot.
    game_time = 600;
    EXPECT_THAT(look(), IsEmpty()) << "another match";
}

TEST_F(TurretPlates, OnlyEnemiesTakeThem) {
    read_thrice(2);
    // Zed belongs to the turret's own side, so his kill earns nobody plates. It doesn't use up the
    // track either: the same turret gives both plates once Jinx is named.
    EXPECT_THAT(falls("Turret_T2_C_05_A", "Zed#1"), IsEmpty());
    EXPECT_THAT(falls("Turret_T2_C_04_A"), IsEmpty()) << "nobody has read that one's";
    EXPECT_EQ(falls("Turret_T2_C_05_A").size(), 2u);
    // A change of mode clears what was already pending.
    snapshot.member("gameData").set("gameMode", "ARAM");
    EXPECT_THAT(look(), IsEmpty());
}

}
}
