/*
 * Puts ten thousand randomly damaged plans, position evidence and match documents to
 * answer_question and checks that each gives either an answer or the error question_invalid. Every
 * round starts from the intact context that the fixture has built, and builds the match facts anew
 * once the damage is done. English answers are also searched for Chinese letters and for sentences
 * that run together.
 */
#include <gtest/gtest.h>
#include <algorithm>
#include <limits>
#include "base/core/json_fields.hpp"
#include "coach/questions/answer_families.hpp"
#include "coach/questions/match_facts.hpp"
#include "question_match.hpp"
#include "support/disturbed.hpp"

namespace tarnivel::coach {
namespace {

constexpr std::uint64_t now_ms = 700'000;
constexpr std::string_view families[] = {"team_plan",   "objective_timer",  "objective_fight",
                                         "push_wave",   "gank_risk",        "combat_budget",
                                         "mana_budget", "fight_assessment", "participation_brief"};

Json plan_for(std::string_view family) {
    Json plan = parsed(R"({"destination": "dragon", "voiceLine": "Go, now.", "caption": "Walk to the pit.",
        "objective": "next", "lane": "mid", "targetRef": "p7", "gankEvidence": {"a": 1}, "skills": ["Q", "E", "R"]})");
    plan.set("family", family);
    return plan;
}

// The limit lies above curly quotes and long dashes (U+2019, U+2014), so English text may hold
// those, while Chinese characters and full-width punctuation are caught.
bool has_chinese(std::string_view text) {
    return std::ranges::any_of(characters(text), [](char32_t letter) { return letter >= U'\u2E80'; });
}
// Two sentences without a gap
bool runs_together(std::string_view text) {
    // The bounds guarantee a neighbour on both sides of the point. "now.Go" is found, "1.5" is
    // not, and a text of fewer than three bytes gives false.
    for (std::size_t i = 1; i + 1 < text.size(); ++i)
        if (text[i] == '.' && is_ascii_letter(static_cast<unsigned char>(text[i - 1])) &&
            is_ascii_letter(static_cast<unsigned char>(text[i + 1])))
            return true;
    return false;
}

struct AnyQuestion : testing::Test, QuestionMatch {
    AnyQuestion() {
        waves(0.7, 0.5, 0.3);
        context.map_position_evidence.set("availability", parsed(R"({"usable": true})"));
        context.map_position_evidence.set("observedAtMs", now_ms - 100);
        for (const char* champion : {"garen", "vi", "ahri"})
            context.sightings.allies[champion] = {.last = {699, {9000, 5000}}};
        context.sightings.enemies["leesin"] = {690, {6000, 10000}, "upper"};
    }
};

// What comes from a game, a picture or a service may be anything.
TEST_F(AnyQuestion, HasAnAnswerOrAReason) {
    // The fixed seed repeats the same rounds on each run, so a failure can be reproduced.
    std::minstd_rand chance(7);
    const CoachLiveContext real = context;
    int answers = 0, in_bad_english = 0;
    for (int i = 0; i < 10'000; ++i) {
        // Without this, the damage of one round would pile up in the next.
        context = real;
        const std::string_view family = families[chance() % std::size(families)];
        Json plan = plan_for(family);
        for (Json* told : {&context.map_position_evidence, &plan})
            if (chance() % 2 == 0) disturb(*told, chance);
        if (chance() % 2 == 0) {
            // The damage goes into a copy, as document has to stay whole for the later rounds.
            Json strange = document;
            disturb(strange, chance);
            context.lcu_cycle.match = live_match(strange);
        }
        // One round in five has no usable time; the others lie between 0 and 1990 in steps of ten.
        context.game_time = chance() % 5 == 0 ? std::numeric_limits<double>::quiet_NaN() : 10.0 * (chance() % 200);
        const Json facts = build_live_match_facts(context, now_ms, now_ms);
        const std::string_view locale = chance() % 2 == 0 ? "en-US" : "zh-CN";
        const int version = 1 + static_cast<int>(chance() % 2);
        const auto answer = answer_question({context, plan, facts, "7:1", locale, version, now_ms});
        EXPECT_TRUE(answer || answer.error().cause() == "question_invalid");
        answers += answer.has_value();
        if (!answer || locale != "en-US") continue;
        for (const char* text : {"voiceLine", "caption"}) {
            const std::string_view line = text_of((*answer)[text]);
            // The count goes up for bad lines alone, and the first four are printed, so that one
            // common mistake doesn't flood the output.
            if ((has_chinese(line) || runs_together(line)) && ++in_bad_english < 5)
                ADD_FAILURE() << family << ": " << line;
        }
    }
    // Without this floor the test would also pass if every question were refused.
    EXPECT_GT(answers, 5000);
}

}
}
