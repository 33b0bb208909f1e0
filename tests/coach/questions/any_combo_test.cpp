/*
 * Puts ten thousand random questions about combos through the whole chain and checks that words
 * come out. Each round picks two champions, a question and a language, may damage the documents,
 * then plans, answers and hands the resulting plan to the next round, as if the talk went on. It
 * doesn't check whether the figures are right, but that both texts are there, that figures come
 * often enough and that English answers hold no Chinese.
 */
#include <gtest/gtest.h>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "coach/questions/combos/combo_advice.hpp"
#include "coach/questions/combos/combo_answer.hpp"
#include "coach/questions/combos/combo_intent.hpp"
#include "coach/questions/combos/combo_target.hpp"
#include "coach/questions/question_match.hpp"
#include "support/disturbed.hpp"

namespace tarnivel::coach {
namespace {

// The language of the answer is drawn apart from the question, so the two may differ. One entry
// begins with bytes that are not valid UTF-8.
constexpr const char* questions[] = {"R多少血能秒",
                                     "我一套多少伤害",
                                     "E空了呢",
                                     "加点燃",
                                     "换一套",
                                     "好的",
                                     "连招怎么打",
                                     "短连招",
                                     "他一套打我多少",
                                     "这套能秒吗",
                                     "他的Q伤害多少",
                                     "没大能秒吗",
                                     "Q两次接普攻",
                                     "Can I kill her with Q, E?",
                                     "What if R misses?",
                                     "Which combo?",
                                     "yes",
                                     "another one",
                                     "Can she kill me?",
                                     "How much do Q, W, E and R do with Ignite?",
                                     "\xff\xfe QE",
                                     ""};

// From U+2E80 on lie the Chinese characters and their full-width punctuation, such as U+FF0C;
// accented letters and dashes lie below and pass.
bool is_chinese(char32_t letter) { return letter >= U'\u2E80'; }

// Any champion against any other, and whatever a game or a service may send
TEST(AnyCombo, HasAnAnswer) {
    // The fixed seed gives the same rounds in each run, so a failure can be repeated. A draw added
    // or removed changes the rounds after it.
    std::minstd_rand chance(11);
    const Json combos = json_resource("game/combos.json");
    std::vector<std::string> champions;
    for (const auto& [champion, written] : combos["champions"].members()) champions.push_back(champion);
    constexpr int items[] = {3157, 3084, 6653, 3078, 3031, 3074, 6333, 3153, 2003, 99999};

    QuestionMatch match;
    // Points into the document, which the loop assigns anew, so it serves just for setting up
    // before the copy is taken.
    Json& player = match.document.member("activePlayer");
    for (const char* slot : {"Q", "W", "E", "R"}) player.member("abilities").member(slot).set("abilityLevel", 3);
    for (const auto& [stat, value] :
         {std::pair("critChance", 0.25), {"attackSpeed", 0.9}, {"armor", 80.0}, {"magicResist", 50.0}})
        player.member("championStats").set(stat, value);
    const Json whole = match.document;
    int answers = 0, with_figures = 0, in_bad_english = 0;
    Json previous;
    for (int i = 0; i < 10'000; ++i) {
        match.document = whole;
        // Place 2 is the player, and place 7 is p7, the target of the plan below.
        for (const std::size_t place : {2, 7}) {
            Json& one = match.document.member("allPlayers").item(place);
            const std::string& champion = champions[chance() % champions.size()];
            one.set("championName", champion);
            one.set("rawChampionName", "game_character_displayname_" + champion);
            one.set("level", 1 + chance() % 18);
            one.set("items", Json::array({Json::object(
                                 {{"itemID", items[chance() % std::size(items)]}, {"slot", 0}, {"count", 1}})}));
            if (chance() % 2 == 0)
                one.set(
                    "summonerSpells",
                    parsed(
                        R"({"summonerSpellOne": {"displayName": "Ignite"}, "summonerSpellTwo": {"displayName": "Flash"}})"));
        }
        Json planned = parsed(R"({"targetRef": "p7"})");
        planned.set("family", chance() % 3 == 0 ? "fight_assessment" : "combat_budget");
        // Each of the three is damaged in about a third of the rounds, so some 8 in 27 have none
        // damaged, nearly 3,000 of the 10,000.
        for (Json* document : {&match.document, &planned, &previous})
            if (chance() % 3 == 0) disturb(*document, chance);
        // Has to follow the damage, or the context would still hold the match of the round before.
        match.read();

        const std::string_view locale = chance() % 2 == 0 ? "en-US" : "zh-CN";
        Json plan = plan_with_combo_intent(questions[chance() % std::size(questions)], planned,
                                           plan_with_combo_target(previous, match.context.match()));
        remember_combo_target(plan, match.context.match());
        const QuestionInputs inputs{match.context, plan, {}, "7:1", locale, 2, 1000};
        // This answer has no evidence, so a total counted below must come from the reckoning of
        // the combo.
        const Json own = Json::object({{"voiceLine", "It is close."}, {"caption", "Both are level 9."}});
        const Json answer = answer_with_combo(inputs, own);
        answers += answer["voiceLine"].is_text() && answer["caption"].is_text();
        with_figures += answer["evidence"]["total"].is_number();
        previous = plan_after_advice(plan, answer);
        for (const char* text : {"voiceLine", "caption"}) {
            const std::string_view line = text_of(answer[text]);
            // The count stands last in the condition, so it grows just for bad lines, and after
            // seven of them no more are printed.
            if (locale == "en-US" && std::ranges::any_of(characters(line), is_chinese) && ++in_bad_english < 8)
                ADD_FAILURE() << line;
        }
    }
    EXPECT_EQ(answers, 10'000);
    EXPECT_GT(with_figures, 2'000);
}

}
}
