/*
 * Checks conditions about what a team brought into the match: champions, summoner spells and
 * keystones. Each case builds a fresh match, shortens the list of enemies if asked to, and
 * evaluates one condition. What matters most is the difference between no and unknown when
 * somebody is missing from the list.
 */
#include <gtest/gtest.h>
#include "coach/reminders/conditions/situation.hpp"
#include "coach/reminders/conditions/watched_match.hpp"

namespace tarnivel::coach {
namespace {

// Zed alone has Ignite and Electrocute. Enemies at the end of the list may be missing.
Truth truth(std::string_view condition, std::size_t enemies) {
    WatchedMatch match;
    for (std::size_t i = 0; i < 10; ++i) {
        const bool is_zed = i == 7;
        // The match data calls the spell "SummonerDot" while the conditions ask for "ignite", so
        // the evaluation has to bring the two names together.
        const Json second = Json::object({{"displayName", is_zed ? "SummonerDot" : "Heal"}});
        match.player(i).set("summonerSpells", Json::array({Json::object({{"displayName", "Flash"}}), second}));
        match.player(i).set("runes", Json::object({{"keystone", Json::object({{"id", is_zed ? 8112 : 8005}})}}));
    }
    // The list is taken out of the snapshot to be cut, and must be put back before the condition
    // is asked.
    Json::Items players = match.snapshot.member("allPlayers").take_items();
    // The five allies come first, so a count of 4 drops the last enemy.
    players.resize(5 + enemies);
    match.snapshot.set("allPlayers", std::move(players));
    return match.ask(
        [&](const ConditionContext& context) { return evaluate_roster(parsed(condition), context).truth; });
}

TEST(RosterConditions, TellWhatATeamBrought) {
    struct Case {
        const char* condition;
        std::size_t enemies;
        Truth expected;
    };
    // Teemo isn't in the match. With five enemies listed that is a no, but with four the missing
    // one could be him. The position "self" means the enemy on the player's own lane, which is Zed
    // here.
    const Case cases[] = {
        {R"({"kind":"roster","team":"enemy","position":"any","championKey":"Zed"})", 5, Truth::yes},
        {R"({"kind":"roster","team":"my","position":"any","championKey":"Zed"})", 5, Truth::no},
        {R"({"kind":"roster","team":"enemy","position":"any","championKey":"Teemo"})", 5, Truth::no},
        {R"({"kind":"roster","team":"enemy","position":"any","championKey":"Teemo"})", 4, Truth::unknown},
        {R"({"kind":"roster","team":"enemy","position":"self","championKey":"Zed"})", 5, Truth::yes},
        {R"({"kind":"roster","team":"enemy","position":"self","championKey":"Garen"})", 5, Truth::no},
        {R"({"kind":"roster","team":"enemy","position":"any","summoner":"ignite"})", 5, Truth::yes},
        {R"({"kind":"roster","team":"my","position":"any","summoner":"ignite"})", 5, Truth::no},
        {R"({"kind":"roster","team":"enemy","position":"any","keystone":8112})", 5, Truth::yes},
        {R"({"kind":"roster","team":"my","position":"any","keystone":8112})", 5, Truth::no},
        {R"({"kind":"roster","team":"enemy","position":"any","championKey":"Zed","minLevel":6})", 5, Truth::no},
    };
    for (const Case& c : cases) EXPECT_EQ(truth(c.condition, c.enemies), c.expected) << c.condition << c.enemies;
}

TEST(RosterConditions, WhoHasNoLaneHasNoOpponentThere) {
    WatchedMatch match;
    // An unknown role and an empty position must not be matched as if they were the same lane, or
    // Zed would pass for the opponent.
    match.role = "UNKNOWN";
    match.player(7).set("position", "");
    const Json zed = parsed(R"({"kind":"roster","team":"enemy","position":"self","championKey":"Zed"})");
    EXPECT_EQ(match.ask([&](const ConditionContext& context) { return evaluate_roster(zed, context).truth; }),
              Truth::unknown);
}

}
}
