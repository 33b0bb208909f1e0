/*
 * Steps the champion tracker through scripted moments and checks where it believes champions to
 * be. A test fills in the shared scene's evidence and snapshot, moves the clock with at() or
 * look(), and compares two lists of the result: the candidates that it holds and the smaller
 * choice that it admits. The tracker's state lives on from call to call, so the order of calls
 * within a test matters, and setting state to {} starts over.
 */
#include "coach/facts/champion_tracker/champion_tracker.hpp"
#include <gmock/gmock.h>
#include "coach/facts/champion_tracker/tracked_scene.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct ChampionTracker : testing::Test, TrackedScene {
    // Keeps the order of the estimates, so ElementsAre checks the tracker's order along with the
    // keys.
    static std::vector<std::string> names(const std::vector<TrackedChampionEstimate>& estimates) {
        std::vector<std::string> keys;
        for (const auto& estimate : estimates) keys.push_back(estimate.champion_key);
        return keys;
    }
    // Where somebody is thought to be who was seen once, at 600
    std::optional<double> radius_after(double seconds, std::string_view champion) {
        // Each call starts from nothing, so that only the sighting at 0 can explain the result.
        state = {};
        at(0);
        // The evidence put in its place is usable but names no icons: the map was looked at and
        // nobody was found. The sightings return below, so a test can call this several times and
        // add icons in between.
        const Json seen = std::exchange(evidence, parsed(R"({"availability": {"usable": true}})"));
        const auto result = at(seconds);
        evidence = seen;
        const auto* found = estimate_of(result.admitted, champion);
        // No radius means that he isn't admitted; he may still be a candidate.
        return found ? std::optional(found->radius) : std::nullopt;
    }
};

TEST_F(ChampionTracker, ReliesOnEnemiesAndThePlayerOnlyWhileTheyAreSeen) {
    see("ally", "Jinx", 5000);
    see("ally", "Lulu", 9000);
    see("enemy", "Zed", 7000);
    see("enemy", "Ashe", 7000);
    // A second icon 100 units from the first takes Ashe out of both lists, while the others are
    // kept.
    see("enemy", "Ashe", 7100);
    const auto seen = at(0);
    EXPECT_THAT(names(seen.candidates), ElementsAre("zed", "jinx", "lulu")) << "of two icons, either may be Ashe's";
    EXPECT_THAT(names(seen.admitted), ElementsAre("zed", "jinx"));
    EXPECT_EQ(estimate_of(seen.admitted, "zed")->at, (MapPoint{7000, 7000}));
    see_nobody();
    // Two seconds without icons leave all three as candidates, but Zed is no longer admitted.
    // After 30.5 seconds the candidates are gone too.
    const auto later = at(2);
    EXPECT_THAT(names(later.candidates), ElementsAre("zed", "jinx", "lulu"));
    EXPECT_THAT(names(later.admitted), ElementsAre("jinx"));
    EXPECT_THAT(names(at(30.5).candidates), IsEmpty());
}

// The radius grows by 250 units a second: 0.25 seconds give 62.5, and one second gives 250. Lulu
// alone is admitted for 0.25 seconds; once Vi has been seen 800 units from her, that lasts for a
// second. The times just beyond, 0.26 and 1.1, guard both limits.
TEST_F(ChampionTracker, AllyOutOfSightIsNearForAMoment) {
    see("ally", "Lulu", 9000);
    EXPECT_EQ(radius_after(0.25, "lulu"), 62.5);
    EXPECT_EQ(radius_after(0.26, "lulu"), std::nullopt);
    see("ally", "Vi", 9800);
    EXPECT_EQ(radius_after(1, "lulu"), 250);
    EXPECT_EQ(radius_after(1.1, "lulu"), std::nullopt);
}

TEST_F(ChampionTracker, KnowsWhoIsAtTheFountain) {
    // Every call is a step of the tracker, not a mere question. Here unknown also stands for
    // having no estimate of Jinx.
    auto source = [&](double seconds) {
        const auto result = at(seconds);
        const auto* jinx = estimate_of(result.candidates, "jinx");
        return jinx ? jinx->source : EstimateSource::unknown;
    };
    player(0).set("isDead", true);
    EXPECT_EQ(source(0), EstimateSource::unknown);
    // The change from dead to alive between two looks is what puts him at the fountain. The next
    // look has no new reason and only retains the place.
    player(0).set("isDead", false);
    const auto revived = at(1);
    ASSERT_TRUE(estimate_of(revived.candidates, "jinx"));
    EXPECT_EQ(estimate_of(revived.candidates, "jinx")->at, (MapPoint{554, 581}));
    EXPECT_EQ(estimate_of(revived.candidates, "jinx")->source, EstimateSource::respawn);
    EXPECT_EQ(source(2), EstimateSource::retained);

    auto buy = [&](const char* item) { player(0).member("items").push(parsed(item)); };
    // Neither this item nor the free one below counts as a purchase, so the source stays retained.
    // The same item 1001 at a price of 300 does count.
    buy(R"({"itemID": 2420, "price": 100, "count": 1})");
    buy(R"({"itemID": 1001, "price": 0, "count": 1})");
    EXPECT_EQ(source(3), EstimateSource::retained);
    buy(R"({"itemID": 1001, "price": 300, "count": 1})");
    EXPECT_EQ(source(4), EstimateSource::purchase);

    player(0).set("isDead", true);
    source(5);
    player(0).set("isDead", false);
    // The estimate is missing altogether here, so the place known from the purchase at 4 hasn't
    // outlived the death at 5 either.
    player(0).set("observed", parsed(R"({"isDead": false})"));
    EXPECT_EQ(source(6), EstimateSource::unknown) << "he was seen alive earlier, so he didn't revive now";
}

TEST_F(ChampionTracker, TakesOnlyFreshEvidence) {
    see("ally", "Jinx", 5000);
    // look() leaves this time as it is, where at() would set it to the present. That lets the
    // evidence age: 1500 milliseconds are still accepted, 1501 aren't.
    evidence.set("observedAtMs", start_ms);
    const auto old = look(1, start_ms + 1500);
    ASSERT_TRUE(estimate_of(old.candidates, "jinx"));
    EXPECT_EQ(estimate_of(old.candidates, "jinx")->age, 1.5);
    // Without this Jinx would be retained from the look before, and the refusal wouldn't show.
    state = {};
    EXPECT_THAT(look(1, start_ms + 1501).candidates, IsEmpty());
}

TEST_F(ChampionTracker, AnOpenMapVouchesForAlliesAlone) {
    see("ally", "Jinx", 5000);
    see("enemy", "Zed", 7000);
    // The evidence as a whole is unusable, yet its receipt covers allied positions, so Jinx counts
    // and Zed doesn't. The frame is the text "42" outside and the number 42 within the receipt,
    // and the two still match. The receipt's gameId has to be the "7001" that look() passes.
    evidence = changed(evidence, R"({"availability": {"usable": false, "status": "degraded"}, "sourceFrameId": "42",
        "sourceInstanceId": "a", "sourceGeneration": 1, "observationSeq": 3, "sourceCapturedAtMs": 999900,
        "minimapPositionReceipt": {"schemaVersion": "minimap_position_receipt_v1", "scope": "allied_positions_only",
            "reason": "central_panel_map_visible", "sourceFrameId": 42, "capturedAtMs": 999900, "gameId": "7001",
            "matchContextId": "m"}})");
    EXPECT_THAT(names(at(0).candidates), ElementsAre("jinx"));
    evidence.member("minimapPositionReceipt").set("gameId", "7002");
    state = {};
    EXPECT_THAT(at(0).candidates, IsEmpty());
}

TEST_F(ChampionTracker, ForgetsWhatIsOfAnotherMatch) {
    see("ally", "Jinx", 5000);
    at(10);
    see_nobody();
    EXPECT_THAT(names(at(10).candidates), ElementsAre("jinx"));
    // A game time that runs backwards clears what was known, though the match keeps its id.
    EXPECT_THAT(at(9).candidates, IsEmpty()) << "the game went back";

    // Player 3 was Zed, so now two enemies play Ashe and her icon fits both.
    player(3).set("championName", "Ashe");
    see("enemy", "Ashe", 5000);
    EXPECT_THAT(at(11).candidates, IsEmpty()) << "nobody can tell one from the other";
    // Now two players bear the active player's name. Even Vi, whose icon is plain to see, isn't
    // placed then.
    player(1).set("riotId", "Jinx#1");
    see("ally", "Vi", 5000);
    EXPECT_THAT(at(12).candidates, IsEmpty()) << "who is the player?";
}

TEST_F(ChampionTracker, EventsTellWhereSomebodyStood) {
    struct Case {
        // Fields of the event, put into the common frame below.
        const char* event;
        std::optional<MapPoint> vi;
    };
    // Objectives and buildings have fixed places, and both ways of naming a turret lead to the
    // same one; a name that lacks its last part leads nowhere. A kill puts Vi where the victim is
    // known to be: Zed has an icon at 7000, Ashe has none.
    const Case cases[] = {
        {R"("EventName": "DragonKill")", MapPoint{9866, 4414}},
        {R"("EventName": "HordeKill")", MapPoint{5007, 10471}},
        {R"("EventName": "TurretKilled", "TurretKilled": "Turret_TChaos_L1_P2_1234")", MapPoint{9767, 10113}},
        {R"("EventName": "TurretKilled", "TurretKilled": "Turret_T200_C_04_A")", MapPoint{9767, 10113}},
        {R"("EventName": "TurretKilled", "TurretKilled": "Turret_TChaos_L1")", std::nullopt},
        {R"("EventName": "InhibKilled", "InhibKilled": "Inhib_TOrder_L0_P1_5")", MapPoint{3468, 1230}},
        {R"("EventName": "InhibKilled", "InhibKilled": "Inhib_TOrder_L0_P2_5")", std::nullopt},
        {R"("EventName": "ChampionKill", "VictimName": "Zed#1")", MapPoint{7000, 7000}},
        {R"("EventName": "ChampionKill", "VictimName": "Ashe#1")", std::nullopt},
    };
    see("enemy", "Zed", 7000);
    for (const Case& each : cases) {
        state = {};
        snapshot.member("events").set("Events", Json::array());
        // The tracker sees an empty log first, so that the event is new at the next look. That
        // comes at 602.5, when the event of 601 is 1.5 seconds old.
        at(0);
        const std::string event = fmt::format(
            R"({{{}, "EventID": 7, "EventTime": 601, "KillerName": "Vi#1", "Assisters": ["LULU#1"]}})", each.event);
        snapshot.member("events").member("Events").push(parsed(event));
        const auto result = at(2.5);
        const auto* vi = estimate_of(result.candidates, "vi");
        EXPECT_EQ(vi ? std::optional(vi->at) : std::nullopt, each.vi) << event;
        // Who assists is placed like the killer, and "LULU#1" shows that the case of a name
        // doesn't matter.
        EXPECT_EQ(estimate_of(result.candidates, "lulu") != nullptr, each.vi.has_value()) << event;
        EXPECT_FALSE(estimate_of(at(2.6).candidates, "vi")) << "each event counts once";
    }
    state = {};
    EXPECT_FALSE(estimate_of(at(2.6).candidates, "vi")) << "1.6 seconds are too long";
}

TEST_F(ChampionTracker, SightCountsForMoreThanAnEvent) {
    snapshot.member("events").member("Events").push(
        parsed(R"({"EventName": "DragonKill", "EventID": 0, "EventTime": 600, "KillerName": "Vi#1"})"));
    // The icon and the event are of the same moment but name different places; the icon decides.
    see("ally", "Vi", 4000);
    EXPECT_EQ(estimate_of(at(0).candidates, "vi")->source, EstimateSource::minimap);
}

}
}
