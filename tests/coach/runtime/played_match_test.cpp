#include <gmock/gmock.h>
#include "support/played_match/coached_player.hpp"
#include "support/played_match/made_up_match.hpp"

// What the coach tells in matches that go on for half an hour. `hear_coach` prints them whole.
namespace tarnivel::coach {
namespace {

using testing::Contains;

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

TEST_F(PlayedMatch, AMonsterIsAnnouncedWithWhatItMeans) {
    EXPECT_THAT(spoken("comeback", 3, 1290, 1300),
                Contains("Dragon in 30 seconds. It would give them the soul: contest it."));
}

TEST_F(PlayedMatch, WhatIsFreeIsTold) {
    EXPECT_THAT(spoken("comeback", 2, 1310, 1330), Contains("Baron is up and only 3 enemies are alive. Take it."));
}

TEST_F(PlayedMatch, TheirJunglerIsSeenBeforeHeStrikes) {
    EXPECT_THAT(spoken("comeback", 1, 385, 398), Contains("The enemy jungler is near our top lane. Play it safe."));
}

}
}
