#include <gtest/gtest.h>
#include "coach/reminders/conditions/situation.hpp"

namespace tarnivel::coach {
namespace {

Json match(std::size_t enemies) {
    const char* champions[] = {"Garen", "Vi", "Ahri", "Ashe", "Leona"};
    const char* positions[] = {"TOP", "JUNGLE", "MIDDLE", "BOTTOM", "UTILITY"};
    Json players = Json::array();
    for (std::size_t i = 0; i < 5 + enemies; ++i) {
        const char* second = i == 7 ? "SummonerDot" : "Heal";
        players.push(Json::object(
            {{"riotId", fmt::format("p{}#1", i)},
             {"team", i < 5 ? "ORDER" : "CHAOS"},
             {"championName", i == 7 ? "Zed" : champions[i % 5]},
             {"position", positions[i % 5]},
             {"runes", Json::object({{"keystone", Json::object({{"id", i == 7 ? 8112 : 8005}})}})},
             {"summonerSpells", Json::object({{"summonerSpellOne", Json::object({{"displayName", "Flash"}})},
                                              {"summonerSpellTwo", Json::object({{"displayName", second}})}})}}));
    }
    return Json::object({{"activePlayer", Json::object({{"riotId", "p2#1"}})}, {"allPlayers", players}});
}

TEST(RosterConditions, TellWhatATeamBrought) {
    struct Case {
        const char* condition;
        std::size_t enemies;
        Truth expected;
    };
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
    for (const Case& c : cases)
        EXPECT_EQ(evaluate_roster(parse_json(c.condition).value(), match(c.enemies), Json(), "MID").truth, c.expected)
            << c.condition << c.enemies;
}

}
}
