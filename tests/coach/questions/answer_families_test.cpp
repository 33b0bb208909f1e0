/*
 * Checks how a planned question becomes an answer or an error. ask() parses the plan and passes it
 * with the fixture's facts to answer_question. Words that come with the plan are said as they are,
 * and the caption gains the way or an assumption where the facts have one that fits. For a dead
 * player the answer rests on his return.
 */
#include "coach/questions/answer_families.hpp"
#include <gtest/gtest.h>
#include "base/core/json_fields.hpp"
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

struct Families : testing::Test {
    Result<Json> ask(const char* plan_text, std::string_view locale = "en-US", int version = 1) {
        const Json plan = parsed(plan_text);
        return answer_question({context, plan, facts, "7:1000", locale, version, 1000});
    }

    CoachLiveContext context;
    // p1 and p7 are equally far, 6 seconds, so the side alone makes the difference between them.
    // The way to top is null, and nothing is said of it.
    Json facts = parsed(R"({"travelFromSelf": {"seconds": {"dragon": 14, "top": null}},
        "players": [{"id": "p1", "side": "ally", "travelFromSelfSec": 6}, {"id": "p7", "side": "enemy", "travelFromSelfSec": 6}],
        "selfPosition": {"assumption": "按你在中路算"}})");
};

TEST_F(Families, SayTheServicesWordsWithTheWay) {
    const Json answer = ask(R"({"family": "team_plan", "destination": "dragon", "voiceLine": "Group for dragon.",
                "caption": "Walk to the pit together."})")
                            .value();
    EXPECT_EQ(answer["voiceLine"], Json("Group for dragon."));
    EXPECT_EQ(answer["caption"], Json("Walk to the pit together. Estimated travel from your position: 14s."));
    EXPECT_EQ(answer["evidence"], parsed(R"({"source": "model_advice", "snapshotId": "7:1000"})"));
    const auto caption_to = [&](const char* destination, std::string_view locale) {
        // Doubled braces are how fmt writes a single one.
        const std::string plan = fmt::format(
            R"({{"family": "team_plan", "voiceLine": "x", "caption": "Go.", "destination": "{}"}})", destination);
        return std::string(text_of(ask(plan.c_str(), locale).value()["caption"]));
    };
    EXPECT_EQ(caption_to("dragon", "zh-CN"), "Go. 从你的位置到龙坑约14秒（估算）。");
    EXPECT_EQ(caption_to("p1", "zh-CN"), "Go. 从你的位置到该队友当前位置约6秒（估算）。");
    EXPECT_EQ(caption_to("p7", "en-US"), "Go.") << "only teammates";
    EXPECT_EQ(caption_to("top", "en-US"), "Go.");
}

TEST_F(Families, TellWhatTheyAssume) {
    const char* plan = R"({"family": "participation_brief", "voiceLine": "去", "caption": "现在过去能赶上。"})";
    EXPECT_EQ(ask(plan, "zh-CN").value()["caption"], Json("按你在中路算，现在过去能赶上。"));
    // The assumption is written in Chinese, so the English answer goes without it.
    EXPECT_EQ(ask(plan, "en-US").value()["caption"], Json("现在过去能赶上。"));
}

TEST_F(Families, RefuseWhatTheyCantAnswer) {
    // In turn: no object, no family, an unknown family, no words, and a caption of a mere space.
    for (const char* plan : {"null", "{}", R"({"family": "cooking"})", R"({"family": "team_plan"})",
                             R"({"family": "team_plan", "voiceLine": "x", "caption": " "})"}) {
        const auto answer = ask(plan);
        ASSERT_FALSE(answer) << plan;
        EXPECT_EQ(answer.error().cause(), "question_invalid");
    }
    // A caption may have 600 letters; with one more the plan is refused.
    const std::string longest(600, 'x');
    const auto plan = [&](const std::string& caption) {
        return fmt::format(R"({{"family": "team_plan", "voiceLine": "x", "caption": "{}"}})", caption);
    };
    EXPECT_TRUE(ask(plan(longest).c_str()));
    EXPECT_FALSE(ask(plan(longest + "x").c_str()));
}

TEST_F(Families, LetTheDeadWait) {
    context.lcu_cycle.match = live_match(R"({"activePlayer": {"riotId": "Me#1"},
        "allPlayers": [{"riotId": "Me#1", "team": "ORDER", "isDead": true, "respawnTimer": 9.0}]})");
    // The facts say nothing of his death: it is read from the match in the context, as are the 9
    // seconds. The kind stays that of the question.
    const Json answer = ask(R"({"family": "gank_risk"})", "en-US", 2).value();
    EXPECT_EQ(answer["kind"], Json("gank_risk"));
    EXPECT_EQ(answer["evidence"]["respawnS"], Json(9));
}

}
}
