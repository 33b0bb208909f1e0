/*
 * Imported lessons of champion books are planned for one match: which of them apply, which speaks
 * at a given moment and how far the others are put off. Most tests build small lessons, let the
 * planner change the list and compare it as a line of text. Two more look at neighbours of the
 * planner, the expansion of branches and the preview of a selection.
 */
#include "coach/reminders/library/champion_lessons.hpp"
#include <fmt/format.h>
#include <gtest/gtest.h>
#include "coach/reminders/rules/rule_branches.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {

namespace {

Json sentence(std::string_view id, std::string_view book, int at = 300) {
    return parsed(fmt::format(R"({{"id":"{}","championBook":{},"teachingOrigin":"imported","delaySec":5,"op":"and",
                                   "conditions":[{{"kind":"at_time","value":{}}}]}})",
                              id, book, at));
}

// Takes the rules by value, as the plan rewrites them in place. Each comes back as its id with its
// delay in seconds, or with "shown" when its voice was taken away; rules left out of the plan are
// missing from the line.
std::string planned(Json rules, const std::vector<std::string>& disabled = {}) {
    const ReminderBookContext match{
        .game_id = "7", .own_champion = "ahri", .role = "MID", .lane_opponent = "zed", .enemies = {"zed", "lux"}};
    plan_book_rule_delivery(rules, {match, disabled});
    std::vector<std::string> texts;
    for (const Json& rule : std::as_const(rules).items())
        texts.push_back(fmt::format("{}:{}", *rule["id"].as_text(),
                                    rule["speak"].as_bool() == false ? "shown" : rule["delaySec"].to_text()));
    return fmt::format("{}", fmt::join(texts, " "));
}

}

TEST(ChampionLessons, FollowOneAnother) {
    const Json plain = parsed(R"({"id":"plain"})");
    // Three lessons fall due together. The first keeps its 5 s, the second follows 12 s later and
    // the third is only shown. The plain rule isn't a lesson: it gets no delay and moves behind
    // them.
    EXPECT_EQ(planned(Json::array({plain, sentence("a", "{}"), sentence("b", "{}"), sentence("c", "{}")})),
              "a:5 b:17 c:shown plain:null");
    Json late = sentence("b", "{}"), first = sentence("a", "{}");
    for (Json* each : {&late, &first}) each->set("delaySec", 595);
    // Twelve seconds after 595 would be 607, but the delay stops at 600.
    EXPECT_EQ(planned(Json::array({first, late})), "a:595 b:600");
}

TEST(ChampionLessons, LeaveTheWordToTheOneThatFitsBest) {
    const char *own = R"({"ownChampion":"Ahri"})", *opponent = R"({"ownChampion":"Ahri","laneOpponent":"Zed"})";
    const Json rules = Json::array({sentence("all", "{}"), sentence("own", own), sentence("zed", opponent),
                                    sentence("later", own, 400), sentence("lux", R"({"ownChampion":"Lux"})")});
    // At 300 the lesson for Ahri against Zed beats the one for Ahri, which beats the one for
    // everybody. "later" has 400 to itself, and Lux's book isn't for this match. With Ahri's book
    // disabled, the general lesson is left.
    EXPECT_EQ(planned(rules), "zed:5 later:5");
    EXPECT_EQ(planned(rules, {"ahri"}), "all:5");
}

TEST(ChampionLessons, DontAskAgainWhatTheirBookSays) {
    const auto conditions_of = [](std::string_view champion, std::string_view more = "") {
        const Json lesson = parsed(fmt::format(
            R"({{"id":"a","enabled":true,"teachingOrigin":"imported","championBook":{{"ownChampion":"Ahri"}},
                 "branches":[{{"id":"b","enabled":true,"op":"and","conditions":[{{"kind":"roster","team":"my",
                     "position":"any","compare":"gte","championKey":"{}"{}}}]}}]}})",
            champion, more));
        return expand_rule_branches(lesson).at(0);
    };
    // The book is Ahri's already, so asking for her in the team adds nothing and becomes an
    // opening condition. Zed isn't answered by the book, and a count of 2 asks for more than her
    // presence, so both of those stay.
    EXPECT_EQ(conditions_of("ahri")["conditions"],
              parsed(R"([{"kind":"opening_once","team":"my","position":"self","compare":"gte"}])"));
    EXPECT_EQ(conditions_of("zed")["conditions"][0]["kind"], "roster");
    EXPECT_EQ(conditions_of("ahri", R"(,"count":2)")["conditions"][0]["kind"], "roster");
}

TEST(ChampionLessons, ArePreviewed) {
    const auto line = [](std::string_view lesson, std::string_view book, std::string_view role) {
        Json made = changed(sentence(lesson, book), fmt::format(R"({{"roles": ["{}"]}})", role));
        made.set("_logicalRuleId", lesson);
        return made;
    };
    const Json rules = Json::array({line("all", "{}", "MID"), line("own", R"({"ownChampion":"Ahri"})", "MID"),
                                    line("top", "{}", "TOP"), line("lux", R"({"ownChampion":"Lux"})", "MID")});
    const auto preview = [&](std::string_view role) {
        const ReminderBookContext match{.own_champion = "ahri", .role = std::string(role), .lane_opponent = "zed"};
        return preview_book_selection(rules, {match, {}}).to_text();
    };
    EXPECT_EQ(preview("MID"), R"({"overridden":["all"],"selected":["own"]})");
    // Without a role none is filtered out, so the top lane's lesson is selected too. It isn't
    // overridden by Ahri's own, which is for another role, while a role that fits no lesson
    // selects nothing.
    EXPECT_EQ(preview(""), R"({"overridden":["all"],"selected":["own","top"]})");
    EXPECT_EQ(preview("BENCH"), R"({"overridden":[],"selected":[]})");
}

}
