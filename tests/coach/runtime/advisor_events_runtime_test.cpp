/*
 * Checks when an objective's announcement is so near that a spoken reminder should give way to it,
 * and which timers are passed on to the pages. A state built by knows() fixes the game time at 600
 * and the moment it was observed, so a case varies little more than the spawn time, the current
 * time and the length of the line. Such states are also put into the live state, to test the shop
 * reminder and the snapshot for the pages.
 */
#include "coach/runtime/advisor_events_runtime.hpp"
#include <gmock/gmock.h>
#include "coach/runtime/running_coach.hpp"

namespace tarnivel::coach {
namespace {

constexpr std::uint64_t now = 1'000'000;

// At game time 600; a dragon's announcement is due 35 seconds before it appears.
AdvisorEventsState knows(std::string_view objective, double spawns_at, std::string role = "MID") {
    return {.observed_at_ms = now,
            .last_game_time = 600,
            .game_id = "7",
            .role = std::move(role),
            .timers = {{objective, spawns_at}},
            .available = true};
}

TEST(AdvisorEvents, AnAnnouncementDuringTheLineIsForeseen) {
    struct Case {
        const char* name;
        AdvisorEventsState state;
        std::uint64_t at, speech;
        bool due;
    };
    // The key joins the objective and its spawn time; with it in the set, an announcement that
    // would be due in one second counts as made.
    AdvisorEventsState told = knows("dragon", 636), blind = knows("dragon", 636);
    told.announced_windows.insert("dragon:636");
    blind.available = false;
    // The dragon is due at its spawn time minus 35: 639.9 gives 604.9, inside the five seconds of
    // a short line, while 640 gives 605 and is out. With three seconds gone, 642 gives 607 against
    // a game time of 603, so four seconds remain. One millisecond more and the observation is too
    // old to use.
    const Case cases[] = {
        {"at once", knows("dragon", 635), now, 3000, true},
        {"just missed", knows("dragon", 634.9), now, 3000, false},
        {"short line: five seconds", knows("dragon", 639.9), now, 3000, true},
        {"exactly five", knows("dragon", 640), now, 3000, false},
        {"long line: ten seconds at most", knows("dragon", 644.9), now, 9000, true},
        {"exactly ten", knows("dragon", 645), now, 60'000, false},
        {"time has passed", knows("dragon", 642), now + 3000, 3000, true},
        {"the baron comes earlier", knows("baron", 665), now, 3000, true},
        {"known objectives only", knows("cow", 635), now, 3000, false},
        {"not for this role", knows("voidgrubs", 635, "ADC"), now, 3000, false},
        {"told already", told, now, 3000, false},
        {"nothing is known", blind, now, 3000, false},
        {"too long ago", knows("dragon", 642), now + 3001, 3000, false},
        {"a clock that went back", knows("dragon", 636), now - 1, 3000, false},
    };
    for (const Case& c : cases) EXPECT_EQ(objective_advisory_due_within(c.state, c.at, c.speech), c.due) << c.name;
}

TEST(AdvisorEvents, OnlyAReminderToShopMakesWay) {
    RunningCoach coach;
    // Due at 609, nine seconds ahead: within reach of a line of 8 s, out of reach of one of 1 s.
    coach.live.lock()->advisor = knows("dragon", 644);
    auto yields = [&](std::string_view decision) {
        return supply_reminder_yields_to_objective(coach.services, coach.live, parsed(decision), now);
    };
    EXPECT_TRUE(yields(R"({"trigger": "supply_planning_reminder", "speech": {"topic": "supply"}})"))
        << "8 s unless told";
    EXPECT_FALSE(yields(
        R"({"trigger": "supply_planning_reminder", "speech": {"topic": "supply", "estimatedDurationMs": 1000}})"));
    EXPECT_FALSE(yields(R"({"trigger": "supply_planning_reminder", "speech": {"topic": "jungle"}})"));
    EXPECT_FALSE(yields(R"({"trigger": "custom", "speech": {"topic": "supply"}})"));
    coach.settings.store_setting_value("disabledSystemReminders", Json::array({"resources"})).value();
    EXPECT_FALSE(yields(R"({"trigger": "supply_planning_reminder", "speech": {"topic": "supply"}})"));
}

TEST(AdvisorEvents, PagesAreToldOfWhatComesNext) {
    GuardedLiveState live;
    AdvisorEventsState state = knows("baron", 660);
    state.timers.push_back({"dragon", 630.5});  // beyond half a minute
    state.timers.push_back({"herald", 631});
    state.timers.push_back({"voidgrubs", 600});
    live.lock()->advisor = state;
    const Json payload = objective_timers_snapshot(live);
    // At 600 the baron is 60 seconds away and is kept, while the last timer's moment has already
    // come. The expiry is 1,000,000 ms plus those 60 seconds.
    ASSERT_EQ(payload["timers"].size(), 1u);
    EXPECT_EQ(
        payload["timers"][0].to_text(),
        R"({"expiresAtMs":1060000,"id":"baron:660","objective":"baron","observedAtMs":1000000,"observedGameTime":600.0,"spawnAtGameTime":660.0})");
    live.lock()->advisor.available = false;
    EXPECT_EQ(objective_timers_snapshot(live)["timers"].size(), 0u);
}

}
}
