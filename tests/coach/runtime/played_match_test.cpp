/*
 * Plays a made-up match through the coach for one player and a span of game seconds, then compares
 * what was spoken. Detail and timeline are joined into an OfficialMatch, which the listeners only
 * borrow for the run. One test compares the words, the other the game clock at which ordered
 * reminders are heard; lines of any other kind are dropped.
 */
#include <gmock/gmock.h>
#include "base/core/json_fields.hpp"
#include "base/game/live_snapshot.hpp"
#include "support/played_match/coached_player.hpp"
#include "support/played_match/made_up_match.hpp"

// What the coach tells in matches that go on for half an hour. `hear_coach` prints them whole.
namespace tarnivel::coach {
namespace {

using testing::ElementsAre;

struct PlayedMatch : testing::Test {
    static std::vector<std::string> spoken(std::string_view name, std::int64_t player, double from, double until) {
        auto [detail, timeline] = test::made_up_match(name);
        const test::OfficialMatch match(std::move(detail), timeline);
        std::vector<std::string> texts;
        for (const test::CoachLine& line :
             test::listen_to_coach({match, player, "en-US"}, {.from = from, .until = until}))
            if (line.kind == test::CoachLine::Kind::spoken) texts.push_back(line.text);
        return texts;
    }
};

TEST_F(PlayedMatch, WhatComesIsToldInTime) {
    EXPECT_THAT(spoken("comeback", 1, 385, 450),
                ElementsAre("The enemy jungler is near our top lane, on your side.",
                            "The enemy top laner may be returning.", "Void Grubs will spawn in 30 seconds."));
}

// What the player has ordered himself, beside all that the program says at that time
TEST_F(PlayedMatch, RemindersComeWhenTheyWerePromised) {
    auto [detail, timeline] = test::made_up_match("comeback");
    const test::OfficialMatch match(std::move(detail), timeline);
    struct Case {
        test::Wish wish;
        std::vector<const char*> heard;
    };
    // The span from 1055 to 1265 runs from 17:35 to 21:05, which leaves seven half-minute marks
    // from 18:00 on. The second wish is spoken at 1085, or 18:05; two minutes later is 20:05, and
    // the reminder is heard a second before that.
    const Case cases[] = {
        {{"say look at the map every 30 seconds"}, {"18:00", "18:30", "19:00", "19:30", "20:00", "20:30", "21:00"}},
        {{"remind me in two minutes to buy a control ward", 1085}, {"20:04"}},
    };
    std::vector<test::Wish> wishes;
    for (const Case& c : cases) wishes.push_back(c.wish);
    const auto reminded = test::listen_to_reminders({match, 3, "en-US"}, {.from = 1055, .until = 1265}, wishes);
    // Results are matched to cases by index, so the wishes must be passed in the order of the
    // cases.
    for (std::size_t i = 0; i < reminded.size(); ++i) {
        std::vector<std::string> heard;
        for (const test::CoachLine& line : reminded[i].lines)
            if (line.kind == test::CoachLine::Kind::spoken) heard.push_back(format_game_clock(line.time));
        EXPECT_THAT(heard, testing::ElementsAreArray(cases[i].heard))
            << wishes[i].sentence << ": " << reminded[i].answer;
    }
}

}
}
