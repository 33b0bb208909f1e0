/*
 * Plays one rule through a game, look by look, and checks when it fires. Each look writes level,
 * deaths, rule and clocks into the match and then evaluates it against the state that the earlier
 * looks have left. That state remembers what was seen, said and charged, so the order of the looks
 * is part of every test, and emptying it stands for a new start. Game time decides when conditions
 * fall due, while the wall clock governs delays; most tests let both run together.
 */
#include "coach/reminders/engine/evaluation.hpp"
#include <gmock/gmock.h>
#include <set>
#include "coach/reminders/conditions/watched_match.hpp"
#include "coach/reminders/engine/spoken_lines.hpp"
#include "coach/reminders/engine/state.hpp"
#include "support/stored_reminders.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct Reminders : testing::Test {
    ReminderEngineState state;
    WatchedMatch match;
    Json rule = stored_rule();
    int level = 1;
    std::set<std::size_t> dead;  // places in the roster

    Reminders() {
        watch(R"({"kind": "stat", "metric": "level", "value": 6, "team": "my", "position": "self", "compare": "gte"})");
    }
    // Replaces all conditions by this one. The next look sees it as an edited rule.
    void watch(std::string_view condition) { rule.set("conditions", Json::array({parsed(condition)})); }

    // Without a wall clock of its own, a look gets one that moves with the game: 100 seconds give
    // 1,000,100,000 ms. All ten players get the same level, so a test on levels never creates a
    // difference between teams.
    std::vector<Json> at(double game_time, std::uint64_t now = 0) {
        for (std::size_t i = 0; i < 10; ++i) {
            match.player(i).set("isDead", dead.contains(i));
            match.player(i).set("level", level);
        }
        match.rules = Json::array({rule});
        match.game_time = game_time;
        match.now_ms = now != 0 ? now : 1'000'000'000 + static_cast<std::uint64_t>(game_time * 1000);
        return match.ask([&](const ConditionContext& context) { return evaluate_reminder_rules(state, context.pass); });
    }
    // With a dragon that comes at 300
    std::size_t see_dragon(double time) {
        // The game id must be the one that WatchedMatch asks with, and observedAtMs is the wall
        // clock that at() works out for the same time, so the observation is fresh at each look.
        match.cycles = Json::object(
            {{"gameId", "7001"},
             {"available", true},
             {"observedGameTime", time},
             {"observedAtMs", 1'000'000'000 + static_cast<std::int64_t>(time * 1000)},
             {"cycles", Json::array({Json::object({{"objective", "dragon"}, {"spawnAtGameTime", 300.0}})})}});
        return at(time).size();
    }
    std::vector<std::size_t> notices_at_levels(std::initializer_list<int> levels) {
        std::vector<std::size_t> notices;
        for (const int each : levels) {
            level = each;
            // The looks are one second apart, from 100 on, as the number of results so far gives
            // the time.
            notices.push_back(at(100 + static_cast<double>(notices.size())).size());
        }
        return notices;
    }
};

// He needs 34.2 seconds to walk there.
TEST_F(Reminders, KnowTheWayBackToTheLane) {
    watch(
        R"({"kind": "self_travel", "target": "mid", "seconds": 35, "team": "my", "position": "self", "compare": "lte"})");
    // Dead with ten seconds left, he would need 10 + 34.2 = 44.2 seconds, which is over 35. Alive
    // again at 611 he needs 34.2, so the condition is met for the first time.
    dead = {2};
    match.player(2).set("respawnTimer", 10.0);
    EXPECT_THAT(at(600), IsEmpty());
    EXPECT_THAT(at(601), IsEmpty());
    dead = {};
    match.player(2).set("respawnTimer", 0.0);
    EXPECT_EQ(at(611).size(), 1u);
    EXPECT_THAT(at(612), IsEmpty());
}

// The step from 5 to 6 fires, and staying at 6 does not.
TEST_F(Reminders, FireWhenAFigureIsReached) { EXPECT_THAT(notices_at_levels({5, 6, 6}), ElementsAre(0, 1, 0)); }

TEST_F(Reminders, StartFromWhatTheyFirstSee) {
    // Level 6 at the first look is where the rule starts from, so nothing has been reached since.
    EXPECT_THAT(notices_at_levels({6, 6}), ElementsAre(0, 0));
    rule.set("text", "Other.");
    EXPECT_THAT(at(110), IsEmpty()) << "an edited rule is a new one";
}

TEST_F(Reminders, AreForgottenWhenTheClockGoesFarBack) {
    at(100);
    // The count is a mark that shows whether the state was emptied. Going back exactly 30 seconds
    // keeps it, and 30.1 seconds lose it.
    state.fire_counts["r1"] = 1;
    at(70);
    EXPECT_EQ(state.fire_counts["r1"], 1u);
    at(100);
    at(69.9);
    EXPECT_TRUE(state.fire_counts.empty());
}

TEST_F(Reminders, KeepTheirCooldownAndTheirNumber) {
    watch(R"({"kind": "interval", "value": 60, "team": "my", "position": "self", "compare": "gte"})");
    rule.set("cooldownSec", 90);
    std::vector<std::string> keys;
    // The minute at 120 comes 60 seconds after the fire at 60 and falls within the cooldown of 90;
    // at 180 it is over. The number in the key counts fires and not minutes, so the second is 2.
    for (const double time : {59, 60, 61, 120, 180})
        for (const Json& notice : at(time)) keys.emplace_back(*notice["eventKey"].as_text());
    EXPECT_THAT(keys, ElementsAre("notice:r1:1", "notice:r1:2"));

    state = {};
    rule.set("maxPerGame", 1);
    std::size_t fired = 0;
    for (const double time : {59, 60, 61, 120, 180}) fired += at(time).size();
    EXPECT_EQ(fired, 1u);
}

TEST_F(Reminders, AClockThatGoesBackALittleRepeatsNothing) {
    watch(R"({"kind": "interval", "value": 60, "team": "my", "position": "self", "compare": "gte"})");
    rule.set("cooldownSec", 0);
    std::vector<std::size_t> fired;
    // At 60.1 the clock passes 60 once more, but that minute has been told. With no cooldown in
    // the way, the memory of the rule itself has to prevent the repeat.
    for (const double time : {59.0, 60.0, 59.8, 60.1, 120.0}) fired.push_back(at(time).size());
    EXPECT_THAT(fired, ElementsAre(0, 1, 0, 0, 1));
}

TEST_F(Reminders, WhatIsOverDoesNotComeAgainWithTheClock) {
    rule.set("cooldownSec", 0);
    rule.set("conditions", parsed(R"([
        {"kind": "before_time", "value": 300, "team": "my", "position": "self", "compare": "gte"},
        {"kind": "stat", "metric": "level", "value": 1, "team": "my", "position": "self", "compare": "gte"}])"));
    level = 0;
    EXPECT_THAT(at(298), IsEmpty());
    level = 1;
    EXPECT_EQ(at(299).size(), 1u);
    EXPECT_THAT(at(300), IsEmpty());
    // Both conditions hold again at 299.5, since the clock is back before 300. What had ended at
    // 300 must not count as newly begun.
    EXPECT_THAT(at(299.5), IsEmpty());
}

TEST_F(Reminders, AWallClockThatIsSetBackSilencesNothingForLong) {
    // Starting from a hundred hours leaves room to set the clock back by one without falling below
    // zero.
    constexpr std::uint64_t hour = 3'600'000, now = 100 * hour;
    at(100, now);
    level = 6;
    EXPECT_EQ(at(101, now + 1000).size(), 1u);
    rule.set("delaySec", 5);
    // The delay makes it an edited rule, which needs a look at level 5 before the rise to 6 can
    // fire.
    level = 5;
    at(140, now + 40'000);
    level = 6;
    EXPECT_THAT(at(141, now + 41'000), IsEmpty()) << "it waits";

    level = 5;
    at(142, now - hour);
    // By the wall clock the waiting notice would be due right now, 41,000 + 5000 = 46,000 ms, but
    // 3605 seconds of the game have passed since its fire. It must not come so late.
    EXPECT_THAT(at(3746, now + 46'000), IsEmpty()) << "an hour late";
    rule.erase("delaySec");
    // The clock goes back a second time. A fire 31 seconds after that shows that the times kept
    // from the hour ahead don't hold the rule back.
    at(3747, now - hour);
    at(3777, now - hour + 30'000);
    level = 6;
    EXPECT_EQ(at(3778, now - hour + 31'000).size(), 1u) << "only the cooldown has begun anew";
}

TEST_F(Reminders, AnAdvantageMustLastASecond) {
    watch(
        R"({"kind": "alive_diff", "team": "my", "position": "self", "compare": "gte", "value": 1, "withinSeconds": 0})");
    std::vector<std::size_t> fired;
    auto see = [&](double time, std::set<std::size_t> are_dead) {
        dead = std::move(are_dead);
        fired.push_back(at(time).size());
    };
    see(100, {});
    see(101, {7});  // theirs, and then one of ours
    // One dead on each side ends the advantage after half a second. It begins anew at 102, has
    // lasted a second at 103 and fires there, and at 104 it is nothing new.
    see(101.5, {7, 1});
    see(102, {7});
    see(103, {7});
    see(104, {7});
    EXPECT_THAT(fired, ElementsAre(0, 0, 0, 0, 1, 0));
}

TEST_F(Reminders, MayOnlyShowSomething) {
    rule.set("text", "");
    rule.set("speak", false);
    // The capsule gives the rule something to deliver, so it fires like any other though it has no
    // text.
    rule.set("capsule", parsed(R"({"show": "lane", "seconds": 30})"));
    EXPECT_THAT(notices_at_levels({5, 6, 6}), ElementsAre(0, 1, 0));
}

TEST_F(Reminders, NameWhomTheySpeakOf) {
    rule.set("text", "{position} {champion} is strong");
    level = 5;
    at(100);
    level = 6;
    const auto notices = at(101);
    ASSERT_EQ(notices.size(), 1u);
    // The names come from the match as it is when the rule fires, and the one that begins the
    // sentence gets its capital.
    EXPECT_EQ(notices[0]["text"], Json("Mid Ahri is strong"));
}

TEST_F(Reminders, MayComeLater) {
    rule.set("delaySec", 5);
    constexpr std::uint64_t fired_at = 2'000'000'000;
    at(100, fired_at - 1000);
    level = 6;
    EXPECT_THAT(at(101, fired_at), IsEmpty());
    // This copy lets the test play the wait twice: once looked at in time, once too late.
    const ReminderEngineState waiting = state;
    EXPECT_THAT(at(105.9, fired_at + 4999), IsEmpty());
    const auto notices = at(106, fired_at + 5000);
    ASSERT_EQ(notices.size(), 1u);
    // The notice keeps both moments: when the rule fired and when it was delivered.
    EXPECT_EQ(notices[0]["triggeredAtMs"], Json(fired_at));
    EXPECT_EQ(notices[0]["observedAtMs"], Json(fired_at + 5000));

    state = waiting;
    // Three seconds after it was due the notice is dropped. Count and last time are given back, so
    // the rule may fire again as if nothing had happened.
    EXPECT_THAT(at(109, fired_at + 8000), IsEmpty()) << "too late";
    EXPECT_EQ(state.fire_counts["r1"], 0u);
    EXPECT_FALSE(state.last_fire_ms.contains("r1")) << "and it costs nothing";
}

TEST_F(Reminders, AtTimeFiresOnceAndNotForWhoComesLate) {
    watch(R"({"kind": "at_time", "value": 300, "team": "my", "position": "self", "compare": "gte"})");
    std::size_t fired = at(290).size();
    EXPECT_EQ(fired, 0u);
    const auto notices = at(300);
    ASSERT_EQ(notices.size(), 1u);
    EXPECT_EQ(notices[0]["kind"], Json("custom"));
    EXPECT_EQ(notices[0]["role"], Json("MID"));
    // It lives for 22 seconds after it was observed.
    EXPECT_EQ(notices[0]["expiresAtMs"].as_u64().value() - notices[0]["observedAtMs"].as_u64().value(), 22'000u);
    for (double time = 301; time < 320; ++time) EXPECT_THAT(at(time), IsEmpty());
    state = {};
    // A new state first looks ten seconds after the moment, so that moment had passed before
    // anyone watched.
    EXPECT_THAT(at(310), IsEmpty());
}

TEST_F(Reminders, WhatFellDueInAnAbsencePassesSilently) {
    const Json time =
                   parsed(R"({"kind": "at_time", "value": 300, "team": "my", "position": "self", "compare": "gte"})"),
               minutes =
                   parsed(R"({"kind": "interval", "value": 60, "team": "my", "position": "self", "compare": "gte"})"),
               alive = parsed(
                   R"({"kind": "life_state", "dead": false, "team": "my", "position": "self", "compare": "gte"})");
    struct Case {
        const char* op;
        Json conditions;
        double back_at;
        std::size_t told;
    };
    const Case cases[] = {
        {"and", Json::array({time}), 309, 1},         {"and", Json::array({time}), 311, 0},
        {"or", Json::array({time, minutes}), 335, 0}, {"and", Json::array({minutes}), 309, 1},
        {"and", Json::array({minutes}), 335, 0},      {"and", Json::array({time, alive}), 335, 1},
    };
    for (const Case& each : cases) {
        state = {};
        rule.set("op", each.op);
        rule.set("conditions", each.conditions);
        // Two looks before the gap, so the rule is known and the silence is due to the absence
        // alone.
        at(249);
        at(250);
        // The look a second later counts as well, so something told late would be noticed.
        const std::size_t told = at(each.back_at).size() + at(each.back_at + 1).size();
        EXPECT_EQ(told, each.told) << rule.to_text() << " at " << each.back_at;
    }
}

TEST_F(Reminders, OnlyWhatHappensFromNowOnCounts) {
    watch(R"({"kind": "event", "event": "BaronKill", "byTeam": "enemy", "actorFilter": false, "team": "my",
              "position": "self", "compare": "gte"})");
    // Without a time of their own, events get the game time of the last look, here still 600. Both
    // are there before the first look and are therefore history.
    match.happens(R"({"EventID": 0, "EventName": "GameStart"})");
    match.happens(R"({"EventID": 5, "EventName": "BaronKill", "KillerName": "P5"})");
    EXPECT_THAT(at(1500), IsEmpty());
    EXPECT_THAT(at(1501), IsEmpty());
    match.happens(R"({"EventID": 9, "EventName": "BaronKill", "KillerName": "P5"})");
    EXPECT_EQ(at(1502).size(), 1u);
    // P0 plays for ORDER, so this kill is not one of the enemy.
    match.happens(R"({"EventID": 12, "EventName": "BaronKill", "KillerName": "P0"})");
    EXPECT_THAT(at(1540), IsEmpty());
}

TEST_F(Reminders, TheHistoryThatAReconnectBringsIsNoNews) {
    rule.set("cooldownSec", 0);
    watch(R"({"kind": "event", "event": "BaronKill", "actorFilter": false, "team": "my", "position": "self",
              "compare": "gte"})");
    auto after = [&](double time, std::initializer_list<double> kills) {
        Json events = Json::array();
        // The ids follow the place in the list, so after an empty one they begin at 0 again, as if
        // the events were new. An id alone can't tell what has been told already.
        for (const double kill : kills)
            events.push(Json::object({{"EventID", events.size()}, {"EventName", "BaronKill"}, {"EventTime", kill}}));
        match.snapshot.member("events").set("Events", std::move(events));
        return at(time).size();
    };
    EXPECT_EQ(after(1500, {1300}), 0u);
    EXPECT_EQ(after(1501, {1300, 1500.5}), 1u);
    EXPECT_EQ(after(1502, {}), 0u);
    // The empty list stands for the lost connection. What comes back piece by piece has been seen
    // before and must stay silent, while the kill at 1504.5 is new and fires.
    EXPECT_EQ(after(1503, {1300}), 0u);
    EXPECT_EQ(after(1504, {1300, 1500.5}), 0u) << "told once more";
    EXPECT_EQ(after(1505, {1300, 1500.5, 1504.5}), 1u);
    // Between 1505 and 1600 there was no look, and the kill at 1530 is 70 seconds old by then.
    EXPECT_EQ(after(1600, {1300, 1500.5, 1504.5, 1530}), 0u) << "nobody looked";
    EXPECT_EQ(after(1601, {1300, 1500.5, 1504.5, 1530, 1600.5}), 1u);
}

TEST_F(Reminders, ComeBeforeAGreatMonster) {
    watch(R"({"kind": "objective_spawn", "objective": "dragon", "value": 60, "team": "my", "position": "self",
              "compare": "gte"})");
    // The dragon comes at 300, so 60 seconds before it is 240: a second earlier is too soon, and
    // later looks repeat nothing.
    EXPECT_EQ(see_dragon(239), 0u);
    EXPECT_EQ(see_dragon(240), 1u);
    EXPECT_EQ(see_dragon(241), 0u);
}

// Joined with another condition it waits for that one, but not for the player.
TEST_F(Reminders, WhoJoinsLateIsNotToldToPrepare) {
    const Json conditions = parsed(R"([
        {"kind": "objective_spawn", "objective": "dragon", "value": 60, "team": "my", "position": "self", "compare": "gte"},
        {"kind": "stat", "metric": "level", "value": 1, "team": "my", "position": "self", "compare": "gte"}])");
    // At 292 only eight seconds are left, too few to prepare, whether the player has just come or
    // was away since 200. At 241 there are still 59, and the reminder is given though its exact
    // moment was missed.
    for (const auto& [first_look, second_look, expected] :
         {std::tuple(292, 293, 0), {200, 292, 0}, {241, 242, 1}, {200, 241, 1}}) {
        state = {};
        rule.set("conditions", conditions);
        const std::size_t told = see_dragon(first_look) + see_dragon(second_look);
        EXPECT_EQ(told, static_cast<std::size_t>(expected)) << first_look << " " << second_look;
    }
    state = {};
    rule.set("conditions", parsed(R"([{"kind": "opening_once"}])"));
    // A look every second keeps the player present across 240, where the reminder would have
    // fallen due. So the rule that is written at 255 may still speak, 15 seconds late.
    for (double time = 230; time < 255; ++time) see_dragon(time);
    rule.set("conditions", conditions);
    EXPECT_EQ(see_dragon(255), 1u) << "he writes it while he plays";
    rule.set("text", "Ward now, please.");
    // An edit makes the rule new in other respects, but this dragon has had its reminder.
    EXPECT_EQ(see_dragon(256), 0u) << "it was said of this dragon";
}

TEST_F(Reminders, WhatAnotherHasSaidIsNotTriedAgain) {
    rule.set("_packDeckId", "a");
    rule.set("conditions", parsed(R"([
        {"kind": "objective_spawn", "objective": "dragon", "value": 90, "team": "my", "position": "self", "compare": "gte"},
        {"kind": "stat", "metric": "level", "value": 1, "team": "my", "position": "self", "compare": "gte"}])"));
    EXPECT_EQ(see_dragon(209), 0u);
    // The line of deck b is said at 209, one second before this rule falls due at 300 - 90 = 210.
    remember_spoken_line(state, Json::object({{"id", "other"}, {"_packDeckId", "b"}}), "Ward now!",
                         {.game_time = 209, .now_ms = state.last_now_ms});
    // Both conditions hold at each of these 90 looks, so a rule that tried again would speak as
    // soon as the other line is forgotten, or add a verdict each second.
    for (double time = 210; time < 300; ++time) EXPECT_EQ(see_dragon(time), 0u) << time;
    EXPECT_EQ(state.voice_verdicts.size(), 1u) << "why it was silent is told once";
}

TEST_F(Reminders, AWrongRuleSetFiresNothing) {
    // A negative cooldown makes the set invalid, so even the rise to 6, which fires otherwise,
    // gives nothing.
    rule.set("cooldownSec", -1);
    EXPECT_THAT(notices_at_levels({5, 6}), ElementsAre(0, 0));
}

}
}
