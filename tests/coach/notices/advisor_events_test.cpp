/*
 * Plays a match to the advisor event by event and checks the monster timers, the notices made from
 * them and the recent events passed on to the backend. happens() adds to a log that is never
 * cleared, and at() hands over the whole log with a snapshot of that second, as the game would.
 * The state is carried from one at() to the next, so the order and spacing of the calls matter:
 * what is already in the log at the first look counts as past, and a notice is given once.
 */
#include "coach/notices/advisor_events.hpp"
#include <gmock/gmock.h>
#include "coach/context/lane_assignment.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct AdvisorEvents : testing::Test {
    AdvisorEventsState state;
    Json events = Json::array();
    std::string role = "MID";
    bool is_dead = false;

    // The EventID is the place in the log, so ids are unique and rise in the order of the calls,
    // even for events with the same time.
    void happens(std::string_view name, double time, std::string_view killer = "", Json more = Json::object()) {
        more.set("EventID", events.size());
        more.set("EventName", name);
        more.set("EventTime", time);
        more.set("KillerName", killer);
        events.push(std::move(more));
    }
    // P0 to P4 are ORDER and P5 to P9 CHAOS, with P0 as the player, so the killer's number tells
    // the side. Another game id makes it another match.
    std::vector<Json> at(double time, std::string_view game = "7") {
        Json players = Json::array();
        for (int i = 0; i < 10; ++i)
            players.push(Json::object({{"riotId", fmt::format("P{}#1", i)}, {"team", i < 5 ? "ORDER" : "CHAOS"}}));
        players.item(0).set("isDead", is_dead);
        const Json snapshot = Json::object(
            {{"activePlayer", Json::object({{"riotId", "P0#1"}})},
             {"allPlayers", std::move(players)},
             {"events", Json::object({{"Events", events}})},
             {"gameData", Json::object({{"gameMode", "CLASSIC"}, {"mapNumber", 11}, {"gameTime", time}})}});
        const Json context;
        return evaluate_advisor_events(
            state, {read_match_with_lanes(snapshot, context), context, match_role_named(role), time, now(time), game});
    }
    // The wall clock runs exactly with the match from a fixed start, so a deadline in milliseconds
    // can be written as a match time.
    static std::uint64_t now(double time) { return 1'000'000 + static_cast<std::uint64_t>(time * 1000); }
    std::vector<std::string> timers() const {
        std::vector<std::string> keys;
        for (const ObjectiveTimer& timer : state.timers) keys.push_back(objective_window_key(timer));
        return keys;
    }
};

TEST_F(AdvisorEvents, KnowWhenEachMonsterAppears) {
    at(0);
    EXPECT_THAT(timers(), ElementsAre("baron:1200", "herald:900", "voidgrubs:480", "dragon:300"));
    // The third grub ends their timer, and the herald's goes with its kill. The baron killed at
    // 1500 is due again 360 seconds later, at 1860.
    for (int i = 0; i < 3; ++i) happens("HordeKill", 500 + i);
    happens("RiftHeraldKill", 950);
    happens("BaronKill", 1500, "P1");
    // Three dragons for one team bring an ordinary one, 300 seconds after the last, at 1500.
    // Killers are recognised with and without the tag after their name.
    for (const double time : {600, 900, 1200}) happens("DragonKill", time, "P1#1");
    at(1550);
    EXPECT_THAT(timers(), ElementsAre("baron:1860", "dragon:1500"));
    // P4 is on P1's side, so this is that team's fourth. The elder comes after 360 seconds, at
    // 1910.
    happens("DragonKill", 1550, "P4");
    at(1560);
    EXPECT_THAT(timers(), ElementsAre("baron:1860", "elder:1910")) << "after a team's fourth";
    happens("DragonKill", 1570, "nobody");
    at(1580);
    EXPECT_THAT(timers(), ElementsAre("baron:1860")) << "whose it was isn't known";
}

TEST_F(AdvisorEvents, AnnounceAMonsterOnceAndInTime) {
    EXPECT_THAT(at(264), IsEmpty());
    // At 264 seconds the dragon is still 36 seconds away, which is too early. At 265.5 there are
    // 34.5 left, told as 35, and the voice must start before 267.
    const auto notices = at(265.5);
    ASSERT_EQ(notices.size(), 1u);
    EXPECT_EQ(notices[0]["eventKey"], Json("objective:dragon:300"));
    EXPECT_EQ(notices[0]["remainingSeconds"], Json(35));
    EXPECT_EQ(notices[0]["startBeforeMs"], Json(now(267)));
    EXPECT_THAT(at(266), IsEmpty());

    // The last look was at 266, and a notice counts as current for 3000 ms after it.
    EXPECT_TRUE(advisor_notice_is_current(state, notices[0], now(269)));
    EXPECT_FALSE(advisor_notice_is_current(state, notices[0], now(269) + 1)) << "nobody has looked since";
    // A notice is also refused when its countdown doesn't fit the clock: at 266 there are 34
    // seconds left, not 20.
    Json other = notices[0];
    other.set("remainingSeconds", 20);
    EXPECT_FALSE(advisor_notice_is_current(state, other, now(266)));
    // The kill moves the timer on, so the notice for the dragon at 300 has no timer to belong to.
    happens("DragonKill", 266);
    at(267);
    EXPECT_FALSE(advisor_notice_is_current(state, notices[0], now(267))) << "it is another dragon's time now";
}

TEST_F(AdvisorEvents, SayNothingThatCantBeUsed) {
    // The dragon is 33 seconds away, just at the moment by which a voice would have had to start.
    EXPECT_THAT(at(267), IsEmpty()) << "too late";
    EXPECT_THAT(at(268, "8"), IsEmpty()) << "in another match as well";
    is_dead = true;
    EXPECT_THAT(at(445), IsEmpty()) << "the grubs, for one who is dead";
    // Coming back to life a second later doesn't bring back the notice that was withheld.
    is_dead = false;
    EXPECT_THAT(at(446), IsEmpty()) << "and their moment has passed";
    role = "ADC";
    EXPECT_THAT(at(1135), IsEmpty()) << "the baron isn't called for a bot laner";
    role = "UNKNOWN";
    // Without a known role the advisor reports itself as unavailable, which is more than having
    // nothing to say.
    at(1136);
    EXPECT_FALSE(state.available);
}

TEST_F(AdvisorEvents, WaitUntilTheClockHasCaughtUp) {
    at(500);
    // The clock has gone back by 1.1 seconds, and the advisor pauses. At 499 it is within one
    // second of the latest time it has seen, and that is enough to go on.
    at(498.9);
    EXPECT_FALSE(state.available);
    at(499);
    EXPECT_TRUE(state.available);
}

TEST_F(AdvisorEvents, TellTheBackendWhatHasJustHappened) {
    happens("BaronKill", 1300, "P1");
    at(1310);
    // Each event becomes "kind side lane". The elder has no lane, hence the space at the end of
    // its line.
    auto told = [&] {
        std::vector<std::string> lines;
        const Json context = build_coach_event_context(state);
        for (const Json& event : context["events"].items())
            lines.push_back(fmt::format("{} {} {}", *event["kind"].as_text(), *event["actingSide"].as_text(),
                                        *event["lane"].as_text()));
        return lines;
    };
    EXPECT_THAT(told(), IsEmpty()) << "it was over when the coach came";
    happens("DragonKill", 1320, "P6", Json::object({{"DragonType", "Elder"}}));
    // The side is that of whoever gained or lost by it: a fallen CHAOS turret is "enemy", a T1
    // turret "ally". C_05 is an outer turret and C_03 isn't, so that one goes untold. The two
    // names with TChaos_L1_P3 give one entry.
    happens("TurretKilled", 1320, "Minion", Json::object({{"TurretKilled", "Turret_TChaos_L1_P3_22542"}}));
    happens("TurretKilled", 1321, "Minion", Json::object({{"TurretKilled", "Turret_T1_C_05_A"}}));
    happens("TurretKilled", 1322, "Minion", Json::object({{"TurretKilled", "Turret_T1_C_03_A"}}));
    happens("TurretKilled", 1323, "Minion", Json::object({{"TurretKilled", "Turret_TChaos_L1_P3_rebuilt_22542"}}));
    at(1325);
    EXPECT_THAT(told(), ElementsAre("elder_killed enemy ", "outer_turret_destroyed ally MID",
                                    "outer_turret_destroyed enemy MID"));
    // The elder is now 150 seconds old and drops out, while the ally turret, at 149, is still
    // told.
    at(1470);
    EXPECT_THAT(told(), ElementsAre("outer_turret_destroyed ally MID", "outer_turret_destroyed enemy MID"));
}

}
}
