/*
 * Puts roster conditions to a match whose champions are partly exchanged, and checks both the
 * counting and the facts that come with it. Champions whose traits aren't known make it delicate:
 * they may leave a count open, but they don't undo one that is already decided. No readings or
 * memory are needed, since the answer comes from the players in the match.
 */
#include "coach/reminders/conditions/lineup.hpp"
#include <gtest/gtest.h>
#include "coach/reminders/conditions/situation.hpp"
#include "coach/reminders/conditions/watched_match.hpp"

namespace tarnivel::coach {
namespace {

ConditionAnswer answer(WatchedMatch& match, std::string_view condition) {
    return match.ask([&](const ConditionContext& context) { return evaluate_roster(parsed(condition), context); });
}

TEST(LineupConditions, CountWhatChampionsAreGoodAt) {
    struct Case {
        const char* name;
        const char* condition;
        // Index and new name; 0 to 4 are the player's team, 5 to 9 the enemies.
        std::vector<std::pair<std::size_t, const char*>> champions;  // instead of the usual ones
        Truth expected;
    };
    // "gte" is settled by one sure match, however little is known of the others, so Yuumi alone
    // answers "peel". A "no" has to rule out all five, which a newcomer prevents. The damage
    // question needs to know the whole team.
    const char
        *global = R"({"kind":"roster","team":"enemy","position":"any","compare":"gte","tag":"global","count":1})",
        *peel = R"({"kind":"roster","team":"enemy","position":"any","compare":"gte","tag":"peel","count":1})",
        *ranged = R"({"kind":"roster","team":"enemy","position":"any","compare":"lte","range":"ranged","count":1})",
        *jungler =
            R"({"kind":"roster","team":"enemy","position":"JUNGLE","compare":"gte","phase":"early","strength":"weak"})",
        *magic = R"({"kind":"roster","team":"my","position":"any","compare":"gte","damage":"single"})";
    const Case cases[] = {
        {"Nocturne goes anywhere", global, {}, Truth::yes},
        {"nobody does", global, {{6, "Vi"}}, Truth::no},
        {"somebody whom nobody knows", global, {{6, "Newcomer"}}, Truth::unknown},
        {"who protects isn't known of all", peel, {}, Truth::unknown},
        {"Yuumi does", peel, {{9, "Yuumi"}}, Truth::yes},
        {"one marksman", ranged, {}, Truth::yes},
        {"two", ranged, {{7, "Ahri"}}, Truth::no},
        {"a slow start", jungler, {{6, "Amumu"}}, Truth::yes},
        {"not known in this role", jungler, {{6, "Jayce"}}, Truth::unknown},
        {"damage of all five isn't known", magic, {}, Truth::unknown},
        {"it is", magic, {{0, "Ahri"}, {1, "Yuumi"}, {3, "Kayle"}, {4, "Kayle"}}, Truth::yes},
    };
    for (const Case& c : cases) {
        // A new match for each case, or the champions exchanged in one would still be there in the
        // next.
        WatchedMatch match;
        for (const auto& [index, champion] : c.champions) match.player(index).set("championName", champion);
        EXPECT_EQ(answer(match, c.condition).truth, c.expected) << c.name;
    }
}

TEST(LineupConditions, SayWhoArrivesFast) {
    WatchedMatch match;
    // The two ways to arrive are reported apart: this spell adds to teleport_count, while Nocturne
    // is listed by key for what he can do himself.
    match.player(7).set("summonerSpells", Json::array({"SummonerTeleport", "SummonerFlash"}));
    const auto found = answer(match, R"({"kind":"roster","team":"enemy","position":"any","category":"fast_arrival"})");
    EXPECT_EQ(found.truth, Truth::yes);
    EXPECT_EQ(found.facts.to_text(), R"({"fast_arrival_keys":["nocturne"],"teleport_count":1})");
}

}
}
