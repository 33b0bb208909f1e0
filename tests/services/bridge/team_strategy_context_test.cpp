/*
 * Builds team strategies from the JSON of an analysis and checks the path from there to a running
 * match. build_team_strategy filters the cues, reserves one for a third item and shortens the
 * context; the record it returns is then read for cues, voice or live context. The first
 * successful read binds the record to a game, which is why those readers take it as changeable and
 * why the order of calls matters in the tests. The last test goes the whole way through
 * BridgeState, from the draft to a question asked during the game.
 */
#include "services/bridge/team_strategy_context.hpp"
#include <gmock/gmock.h>
#include <cmath>
#include "services/bridge/bridge_inner.hpp"
#include "support/parsed.hpp"

namespace tarnivel::bridge {
namespace {

using testing::ElementsAre;

// Tokens are in lower case, while the cues below write "Ahri" or "Zed" and still match.
const TeamPicks picks{{"ahri", "garen", "leesin", "jinx", "lulu"}, {"zed", "darius", "amumu", "ashe", "thresh"}};

// A result with a line-up coach, whose members can be changed
Json coached(std::string_view cues = "[]", std::string_view more_strategy = "", std::string_view more_result = "") {
    // Doubled braces are literal ones for fmt. The two additions go behind the last member of
    // their object, so a text that isn't empty has to start with a comma. The blanks around "Go"
    // are there to be trimmed.
    return parsed(
        fmt::format(R"({{"team_strategy":{{"win_condition":"Win","lineup_coach":{{"cues":{},"voice":" Go "}}{}}}{}}})",
                    cues, more_strategy, more_result));
}

// Here the comma stands in the template already, so "more" starts with a member and must not be
// empty.
std::string cue(int id, std::string_view more, std::string_view say = "Fight now") {
    return fmt::format(R"({{"id":"cue-{}","to":[],"say":"{}",{}}})", id, say, more);
}

std::vector<std::string> ids(const std::vector<Json>& cues) {
    std::vector<std::string> found;
    for (const Json& each : cues) found.emplace_back(each["id"].as_text().value_or("?"));
    return found;
}

TEST(TeamStrategy, IsBuiltForFullTeamsAndKnownRoles) {
    struct Case {
        const char* name;
        TeamPicks picks;
        const char* role;
        std::optional<std::string> expected;
    };
    // "UTILITY" is translated to SUPPORT, but "mid" isn't raised to MID. A repeated or empty
    // champion makes a team incomplete just as a list of four does, and no record is built.
    const Case cases[] = {
        {"support by its official name", picks, "UTILITY", "SUPPORT"},
        {"lower case is no role", picks, "mid", {}},
        {"four allies", {{"ahri", "garen", "leesin", "jinx"}, picks.enemies}, "MID", {}},
        {"one champion twice", {{"ahri", "ahri", "leesin", "jinx", "lulu"}, picks.enemies}, "MID", {}},
        {"an open pick", {{"", "garen", "leesin", "jinx", "lulu"}, picks.enemies}, "MID", {}},
    };
    for (const Case& c : cases) {
        const auto record = build_team_strategy(coached(), c.picks, c.role);
        EXPECT_EQ(record ? std::optional(record->role) : std::nullopt, c.expected) << c.name;
    }
    EXPECT_EQ(build_team_strategy(parsed("{}"), picks, "MID"), std::nullopt);
}

TEST(TeamStrategy, TakesOnlyCuesThatFitAndCanBeSpoken) {
    const std::string stage = R"("when":"game_stage","stage":"mid")";
    const std::string long_line(111, 'a');
    struct Case {
        const char* name;
        std::string cue;
        bool accepted;
    };
    // A line is refused for a digit, a full-width bracket or a typographic apostrophe, while the
    // plain one in "Don't" passes. Levels are taken for allies alone, items for enemies too, and
    // the champion must belong to the side that the cue names. The last case is written out in
    // full because cue() leaves "to" empty.
    const Case cases[] = {
        {"stage", cue(1, stage), true},
        {"early stage", cue(1, R"("when":"game_stage","stage":"early")"), false},
        {"objective", cue(1, R"("when":"objective_soon","objective":"herald")"), true},
        {"turret", cue(1, R"("when":"ally_outer_turret_down","lane":"ADC")"), false},
        {"id out of range", cue(6, stage), false},
        {"digit", cue(1, stage, "In 2 minutes"), false},
        {"bracket", cue(1, stage, "Go （now）"), false},
        {"too long", cue(1, stage, long_line), false},
        {"apostrophe", cue(1, stage, "Don't"), true},
        {"Chinese apostrophe", cue(1, stage, "上’吧"), false},
        {"level", cue(1, R"("when":"champion_level","side":"ally","role":"MID","champion":"Ahri","level":6)"), true},
        {"odd level", cue(1, R"("when":"champion_level","side":"ally","role":"MID","champion":"Ahri","level":7)"),
         false},
        {"enemy's level", cue(1, R"("when":"champion_level","side":"enemy","role":"MID","champion":"Zed","level":6)"),
         false},
        {"enemy's items", cue(1, R"("when":"champion_items","side":"enemy","role":"MID","champion":"Zed","count":1)"),
         true},
        {"champion of the other side",
         cue(1, R"("when":"champion_items","side":"enemy","role":"MID","champion":"Ahri","count":1)"), false},
        {"unknown target", R"({"id":"cue-1","to":["MIDDLE"],"say":"Go","when":"fight_objective_soon"})", false},
    };
    for (const Case& c : cases) {
        const auto record = build_team_strategy(coached("[" + c.cue + "]"), picks, "MID");
        EXPECT_EQ(record && !record->cues.empty(), c.accepted) << c.name;
    }
    // Of two cues with one id a single one stays, and the order is that of the input: cue-2 stays
    // ahead of cue-1.
    const std::string cues = "[" + cue(2, stage) + "," + cue(2, stage) + "," + cue(1, stage) + "]";
    EXPECT_THAT(ids(build_team_strategy(coached(cues), picks, "MID")->cues), ElementsAre("cue-2", "cue-1"));
}

TEST(TeamStrategy, ReservesTheThirdItemOfOneAlly) {
    const auto items = [](int id, const char* champion, int count) {
        return cue(id, fmt::format(R"("when":"champion_items","side":"ally","role":"MID","champion":"{}","count":{})",
                                   champion, count));
    };
    struct Case {
        const char* name;
        std::string cues, overview;
        std::vector<std::string> ids;
        const char* champion;
    };
    // The first name is Zed's, who plays for the enemy, so the choice falls on the next one, Jinx.
    // Names may be plain texts or objects with name_cn.
    const std::string core = R"(,"overview":{"key_scores":{"core":["劫",{"name_cn":"金克丝"}]}})";
    // The order of preference: a cue for an ally's second item wins even over the overview, so
    // Ahri gets the extra cue. With a cue for three items the overview comes first and names Jinx.
    // Without an overview no cue is added, and Ahri's own one is marked as reserved.
    const Case cases[] = {
        {"who was told for two items", items(1, "Ahri", 2), core, {"cue-1", "core-three-items"}, "Ahri"},
        {"the overview's strongest ally", items(1, "Ahri", 3), core, {"cue-1", "core-three-items"}, "Jinx"},
        {"who was told already", items(1, "Ahri", 3), "", {"cue-1"}, "Ahri"},
        {"nobody", "", "", {}, ""},
    };
    for (const Case& c : cases) {
        const auto record = build_team_strategy(coached("[" + c.cues + "]", "", c.overview), picks, "MID");
        ASSERT_EQ(ids(record->cues), c.ids) << c.name;
        // Nothing was reserved in this case, and back() on an empty list is undefined.
        if (c.ids.empty()) continue;
        EXPECT_EQ(record->cues.back()["champion"], c.champion) << c.name;
        EXPECT_EQ(record->cues.back()["reservedCoreItems"], true) << c.name;
    }
    // With no cues from the coach the reserved one is the only one, and its two lines are made
    // from the champion's names in both languages.
    const auto record = build_team_strategy(coached("[]", "", core), picks, "MID");
    EXPECT_EQ(record->cues.front()["say"], "金克丝三件套了。");
    EXPECT_EQ(record->cues.front()["sayEn"], "Jinx has three completed items.");

    // NewHero has the cue for two items that won for Ahri above, yet the reservation passes to the
    // overview's Jinx.
    const TeamPicks newer{{"newhero", "garen", "leesin", "jinx", "lulu"}, picks.enemies};
    const auto other = build_team_strategy(coached("[" + items(1, "NewHero", 2) + "]", "", core), newer, "MID");
    EXPECT_EQ(other->cues.back()["champion"], "Jinx") << "a champion that the program doesn't know yet";
}

TEST(TeamStrategy, LeavesOutAdviceUntilTheContextIsShortEnough) {
    const auto context = [](std::size_t dont_do, std::size_t enemy_plan, std::size_t win_condition) {
        Json result = coached();
        // A reference into result, so the changes below land in the document that is built from.
        // Each call starts from a fresh coached().
        Json& strategy = result.member("team_strategy");
        strategy.set("win_condition", std::string(win_condition, 'w'));
        strategy.set("dont_do", Json::array({"short", std::string(dont_do, 'd')}));
        strategy.member("lineup_coach").set("enemy_plan", std::string(enemy_plan, 'e'));
        const auto record = build_team_strategy(result, picks, "MID");
        return record ? fmt::format("{} {}", record->context["dont_do"].size(), record->context.contains("enemy_plan"))
                      : "none";
    };
    // The advice in dont_do goes first, from its end: in the second case the 800 letters go,
    // "short" stays and the enemy's plan is kept. In the third, dont_do is emptied before
    // enemy_plan goes as well. The win condition isn't given up, so with 901 letters there is no
    // record at all.
    EXPECT_EQ(context(10, 10, 10), "2 true");
    EXPECT_EQ(context(800, 100, 10), "1 true");
    EXPECT_EQ(context(10, 891, 10), "0 false");
    EXPECT_EQ(context(10, 10, 901), "none");
}

TEST(TeamStrategy, ShowsTheCardOfThePhase) {
    // The strategy lies under "dashboard" this time and is found there too. The 7 among the
    // threats is dropped, and Zed's entry gets empty texts for the members it lacks.
    const Json result = parsed(R"({"dashboard":{"team_strategy":{"role_assignments":{"MID":{"duty":" Roam "}},
        "strategies":{"early":[{"title":"Early","do":"Farm"}],"mid":[{"title":"Mid","do":["a"," ","b","c"]}]},
        "coach_brief":{"priority_threats":[{"champion":"Zed"},7]}}}})");
    auto record = build_team_strategy(result, picks, "MIDDLE");
    ASSERT_TRUE(record);
    EXPECT_EQ(record->context["coach_brief"]["role_jobs"], "Roam");
    EXPECT_EQ(record->context["coach_brief"]["priority_threats"],
              parsed(R"([{"champion":"Zed","skill_or_pattern":"","response":""}])"));

    // Always asks for game 1, since the record belongs to that game from the first call that
    // succeeds.
    const auto card = [&](double seconds) {
        const auto context = team_strategy_live_context(*record, 1, picks, "MID", seconds);
        return context ? (*context)["phase_card"]["title"] : Json("none");
    };
    EXPECT_EQ(card(-1), "none");
    EXPECT_EQ(card(NAN), "none");
    // A negative time and NaN were turned down before the record was bound, so they can't claim it
    // for a game.
    EXPECT_EQ(record->bound_game_id, std::nullopt);
    // The middle phase starts at exactly 1500 s and the next at 2100 s. There is no strategy for
    // that last one, so its card exists but has an empty title.
    EXPECT_EQ(card(1499.9), "Early");
    EXPECT_EQ(card(1500), "Mid");
    EXPECT_EQ(card(2100), "");
    // The blank entry is left out first and the list is cut to two after that; otherwise "b" would
    // be lost.
    EXPECT_EQ((*team_strategy_live_context(*record, 1, picks, "MID", 1500))["phase_card"]["do"],
              parsed(R"(["a","b"])"));
}

TEST(TeamStrategy, BelongsToTheFirstMatchThatReadsIt) {
    auto record = build_team_strategy(coached(), picks, "MID");
    EXPECT_EQ(team_strategy_cues(*record, 1, picks), std::nullopt);  // none there: not bound yet
    EXPECT_EQ(team_strategy_voice(*record, 0, picks), std::nullopt);
    // Game 2 with the sides exchanged isn't the match of this draft, and the attempt must not bind
    // the record. Only the next call does, after which game 1 gets nothing.
    EXPECT_EQ(team_strategy_voice(*record, 2, {picks.enemies, picks.allies}), std::nullopt);
    EXPECT_EQ(team_strategy_voice(*record, 2, picks), "Go");
    EXPECT_EQ(team_strategy_voice(*record, 1, picks), std::nullopt);
}

TEST(TeamStrategy, IsKeptForTheDraftAndAnswersItsGame) {
    // The same team as in picks, given partly by number and in other spellings: 103 is Ahri and 64
    // is Lee Sin. The question below uses the plain tokens and still finds the record, so names
    // are normalised before they are compared.
    const std::vector<std::string> allies{"103", "GAREN", "64", "Jinx", "Lulu"};
    BridgeState state;
    store_team_strategy(state, coached(), allies, picks.enemies, "MID");
    EXPECT_FALSE(state.inner.lock()->team_strategy);

    // Outside champion select the store above kept nothing. The lock is a temporary that is
    // released at the end of this statement, before the next store looks at the phase.
    state.inner.lock()->raw_gameflow_phase = "ChampSelect";
    store_team_strategy(state, coached(), allies, picks.enemies, "MID");
    ASSERT_TRUE(state.inner.lock()->team_strategy);
    // A strategy without a line-up coach doesn't push out one that has it, as long as the teams
    // and the role are the same.
    const Json plain = parsed(R"({"team_strategy":{"win_condition":"Other"}})");
    store_team_strategy(state, plain, allies, picks.enemies, "MID");
    EXPECT_TRUE(state.inner.lock()->team_strategy->has_lineup_coach);

    Json players = Json::array();
    for (const std::string& token : picks.allies) players.push(Json::object({{"side", "ally"}, {"token", token}}));
    for (const std::string& token : picks.enemies) players.push(Json::object({{"side", "enemy"}, {"token", token}}));
    const Json question = Json::object({{"players", players}, {"role", "MID"}, {"gameTimeSec", 60}});
    EXPECT_EQ(team_strategy_for_live_question(state, 7, question), std::nullopt);
    // The question names game 7, but it is answered only once the session of the state knows that
    // game too.
    state.inner.lock()->gameflow_session = parsed(R"({"gameData":{"gameId":7}})");
    EXPECT_EQ((*team_strategy_for_live_question(state, 7, question))["win_condition"], "Win");

    store_team_strategy(state, plain, allies, picks.enemies, "TOP");  // another role: another plan
    EXPECT_FALSE(state.inner.lock()->team_strategy->has_lineup_coach);
}

}
}
