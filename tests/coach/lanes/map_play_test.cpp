/*
 * Puts evaluate_map_play in front of made-up late-game situations and compares its verdict, status
 * key and objective as one string. A LateMatch gets its game time first, a case then writes
 * monster kills and deaths into it, and tick() hands the result over to be judged. The player is
 * the ADC of ORDER, so CHAOS stands for the enemy.
 */
#include "coach/lanes/map_play.hpp"
#include <gtest/gtest.h>
#include "coach/lanes/laning_match.hpp"

namespace tarnivel::coach {
namespace {

struct LateMatch : LaningMatch {
    explicit LateMatch(double seconds) : LaningMatch("ADC") { set_time(seconds); }

    void take(std::string_view monster, std::string_view team, double at) {
        Json& events = snapshot.member("events").member("Events");
        // The id is the length of the list before the push, so it goes up by one with each event.
        // The killer gets a name such as CHAOSJUNGLE, which tells whose monster it was.
        events.push(Json::object({{"EventName", fmt::format("{}Kill", monster)},
                                  {"EventID", events.size()},
                                  {"EventTime", at},
                                  {"KillerName", fmt::format("{}JUNGLE", team)},
                                  {"DragonType", "Fire"}}));
    }
    void lose(std::string_view team, int count, double respawn_seconds = 30) {
        constexpr std::string_view roles[] = {"TOP", "MID", "SUPPORT"};
        // Roles are taken from the front, so count must not exceed 3. ADC is left out: even when
        // ORDER loses two, the player himself stays alive.
        for (int i = 0; i < count; ++i) kill(player(team, roles[i]), respawn_seconds);
    }
};

TEST(MapPlay, TellsWhatTheMatchIsAbout) {
    struct Case {
        const char* name;
        double time;
        void (*prepare)(LateMatch&);
        const char* expected;
    };
    const auto three_dragons = [](LateMatch& m) {
        for (const double at : {400, 800, 1120}) m.take("Dragon", "CHAOS", at);
    };
    const Case cases[] = {
        {"they have just taken Baron", 1250,
         [](LateMatch& m) {
             m.take("Dragon", "ORDER", 1190);
             m.take("Baron", "CHAOS", 1210);
         },
         "prepare map_play.their_baron baron"},
        {"the dragon is near", 950,
         [](LateMatch& m) {
             // 250 seconds have passed since this dragon and the next one counts as near. In the
             // case after this one just 50 have passed, and the answer is calm.
             m.take("Dragon", "ORDER", 700);
             m.take("Herald", "ORDER", 920);
         },
         "prepare map_play.soon.{objective} dragon"},
        {"between two monsters", 950,
         [](LateMatch& m) {
             m.take("Dragon", "ORDER", 900);
             m.take("Herald", "ORDER", 920);
         },
         "stable map_play.calm "},
        {"the dragon would bring a soul", 1400, three_dragons, "prepare map_play.deciding_dragon dragon"},
        {"two enemies are dead", 1300,
         [](LateMatch& m) {
             m.take("Dragon", "ORDER", 1290);
             m.lose("CHAOS", 2);
         },
         "go map_play.free.{objective} baron"},
        {"they are nearly back", 1300,
         [](LateMatch& m) {
             m.take("Dragon", "ORDER", 1290);
             // 6 seconds to the respawn instead of the default 30 turn go into stable.
             m.lose("CHAOS", 2, 6);
         },
         "stable map_play.up.{objective} baron"},
        {"two enemies are dead, and nothing is there", 1300,
         [](LateMatch& m) {
             m.take("Dragon", "ORDER", 1290);
             // With Baron gone as well there is no objective to name, so the expected string ends
             // in a blank.
             m.take("Baron", "ORDER", 1280);
             m.lose("CHAOS", 2);
         },
         "go map_play.push "},
        {"two of us are dead", 1300, [](LateMatch& m) { m.lose("ORDER", 2); }, "prepare map_play.outnumbered "},
    };
    for (const Case& c : cases) {
        LateMatch match(c.time);
        c.prepare(match);
        const LaneOpportunity found = evaluate_map_play(match.tick());
        ASSERT_TRUE(found.decision) << c.name;
        const LaneOpportunityDecision& decision = *found.decision;
        EXPECT_EQ(fmt::format("{} {} {}", decision.verdict, decision.status_key, decision.objective), c.expected)
            << c.name;
    }
}

TEST(MapPlay, SaysNothingToTheDeadOrWhenNobodyKnowsWhoLives) {
    LateMatch match(1300);
    // One enemy whose life or death is unknown is enough to withhold the decision.
    match.enemy("TOP").erase("isDead");
    EXPECT_FALSE(evaluate_map_play(match.tick()).decision);
    LateMatch dead(1300);
    dead.kill(dead.player("ORDER", "ADC"), 20);
    EXPECT_FALSE(evaluate_map_play(dead.tick()).decision);
}

}
}
