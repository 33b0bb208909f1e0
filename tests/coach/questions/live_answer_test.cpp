/*
 * Checks the building blocks of an answer without going through a whole question: monster timers,
 * the reply to a dead player, the cutting of spoken and written lines, and the phrases about the
 * enemy jungler. The first tests need a match, which match_at makes as small as it can be; the
 * later ones work on plain text. English and Chinese are checked side by side because they have
 * different length limits and punctuation.
 */
#include "coach/questions/live_answer.hpp"
#include <gtest/gtest.h>
#include "coach/questions/answer_phrases.hpp"
#include "coach/questions/caption_texts.hpp"
#include "coach/questions/own_answers.hpp"
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

constexpr std::string_view english = "en-US", chinese = "zh-CN";

// A match in which nothing has happened yet
CoachLiveContext match_at(double game_time, int map = 11, const char* player = "{}") {
    const Json me = changed(parsed(R"({"riotId": "Me#1", "team": "ORDER", "championName": "Ahri"})"), player);
    return {.lcu_cycle = {.match = live_match(
                              Json::object({{"gameData", Json::object({{"gameTime", game_time}, {"mapNumber", map}})},
                                            {"events", parsed(R"({"Events": []})")},
                                            {"activePlayer", parsed(R"({"riotId": "Me#1"})")},
                                            {"allPlayers", Json::array({me})}}))},
            .game_time = game_time};
}

TEST(LiveAnswers, SayWhenAMonsterAppears) {
    const LiveAnswer dragon = answer_objective_timer(match_at(250), "dragon", english);
    EXPECT_EQ(dragon.voice_line(), "dragon in 50 seconds. Based on the current kill announcements.");
    EXPECT_EQ(dragon.caption(),
              "dragon in 50 seconds. Situation: dragon in 50 seconds. / Options: 1. Prepare the lanes for this timing "
              "(Retains wave income); 2. Set river vision early (May cost a wave)");
    EXPECT_EQ(dragon.evidence, parsed(R"({"objective": "dragon", "spawnAt": 300.0, "etaS": 50.0})"));
    // "next" picks the monster that comes first, which at 250 is the dragon of 300.
    EXPECT_EQ(answer_objective_timer(match_at(250), "next", chinese).voice_line(),
              "小龙还有50秒，按当前击杀播报计时。");
    // 1200 - 1100.4 = 99.6 seconds, rounded to 100 and told as 1 min 40s.
    EXPECT_EQ(answer_objective_timer(match_at(1100.4), "baron", english).conclusion, "Baron in 1 min 40s");
    EXPECT_EQ(answer_objective_timer(match_at(1100), "grubs", english).conclusion, "grubs is gone");
    EXPECT_EQ(answer_objective_timer(match_at(1300), "baron", english).conclusion, "Baron has spawned");
}

TEST(LiveAnswers, DontPretend) {
    // One case has a known monster on another map, the other the right map with something that is
    // no monster. Both must admit it instead of making up a time.
    for (const auto& [map, objective] : {std::pair(12, "dragon"), {11, "minions"}}) {
        const LiveAnswer answer = answer_objective_timer(match_at(250, map), objective, english);
        EXPECT_EQ(answer.voice_line(), "Cannot judge. Ask about an objective or a wave.");
        EXPECT_EQ(answer.unknowns, std::vector<std::string>{"question_not_supported"});
    }
}

TEST(LiveAnswers, OfTheDeadCanWait) {
    // 12.6 seconds are told as 13, in the text and in the evidence alike.
    const LiveMatch dead = match_at(700, 11, R"({"isDead": true, "respawnTimer": 12.6})").match();
    const auto answer = self_respawn_answer(dead, "gank_risk", chinese);
    ASSERT_TRUE(answer);
    EXPECT_EQ(answer->situation, "提问时还剩约13秒复活");
    EXPECT_EQ(answer->evidence["respawnS"], Json(13));
    // When a monster appears matters to the dead as well, so this kind of question isn't held
    // back.
    EXPECT_FALSE(self_respawn_answer(dead, "objective_timer", chinese));
    EXPECT_FALSE(self_respawn_answer(match_at(700, 11, R"({"isDead": false})").match(), "gank_risk", chinese));
}

TEST(LiveAnswers, AreShortToHear) {
    struct Case {
        std::string_view text, locale, spoken;
    };
    // A text that fits stays whole. The long English one is cut to 109 characters and a full stop,
    // even within a word, as no clause ends earlier. The first long Chinese one ends at its last
    // comma within the limit, which becomes a full stop; the second has no comma and is cut to 24
    // characters and the stop.
    const Case cases[] = {
        {"  Push now.  ", english, "Push now."},
        // The comma of a number ends nothing.
        {"You deal about 1,500 damage with that and he has some 1,900 health left which is more than you can do alone",
         english,
         "You deal about 1,500 damage with that and he has some 1,900 health left which is more than you can do alone"},
        {"Take the wave and go home with 1,500 gold before the dragon comes up and then meet the others in the river "
         "near the pit",
         english,
         "Take the wave and go home with 1,500 gold before the dragon comes up and then meet the others in the river "
         "ne."},
        {"先把这波兵线推进对面塔里，然后回家买装备，再去小龙坑集合等队友", chinese,
         "先把这波兵线推进对面塔里，然后回家买装备。"},
        {"一二三四五六七八九十一二三四五六七八九十一二三四五六七八九十", chinese,
         "一二三四五六七八九十一二三四五六七八九十一二三四。"},
    };
    for (const Case& c : cases) EXPECT_EQ(clip_voice_line(c.text, c.locale), c.spoken);
}

TEST(LiveAnswers, AreShortToRead) {
    std::string text;
    // Makes 100 characters. Each takes three bytes in UTF-8, so counting bytes would cut far too
    // early.
    for (int i = 0; i < 10; ++i) text += "一二三四五六七八九十";
    // The ellipsis counts among the 80, which leaves 79 of the text.
    EXPECT_EQ(count_characters(clip_caption(text, 80)), 80u);
    EXPECT_TRUE(clip_caption(text, 80).ends_with("…"));
    EXPECT_EQ(short_question_text("  when   is\n dragon "), "when is dragon");
    EXPECT_EQ(count_characters(*short_question_text(text)), 30u);
    EXPECT_EQ(short_question_text(" \n"), std::nullopt);
}

TEST(AnswerPhrases, TellTheEnemyJungler) {
    using enum JunglerSighting::Kind;
    struct Case {
        JunglerSighting sighting;
        std::string_view chinese, english;
    };
    // An age of 0.4 seconds becomes "just" instead of a number. With a relation and no zone the
    // side is named, and a sighting left at its defaults reads as unseen, without a time.
    const Case cases[] = {
        {{dead}, "对面打野死了", "their jungler is dead"},
        {{seen, "lower", {}, 0.4}, "对面打野刚在下半区", "their jungler just showed in lower half"},
        {{seen, "lower", {}, 75}, "对面打野75秒前在下半区", "their jungler showed in lower half 75s ago"},
        {{seen, "", JunglerSighting::Relation::this_side}, "对面打野就在这边", "their jungler showed on this side"},
        {{unseen, "", {}, 90}, "对面打野1分30秒没露头", "their jungler unseen for 1 min 30s"},
        {{}, "对面打野没露头", "their jungler is unseen"},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(jungler_sighting_phrase(c.sighting, chinese), c.chinese);
        EXPECT_EQ(jungler_sighting_phrase(c.sighting, english), c.english);
    }
    // Spaces and the full stops of both languages go from the ends, and the first letter is
    // raised. If nothing is left there is no piece, rather than an empty one.
    EXPECT_EQ(trim_sentence_piece("  ok.。 ", english), "Ok");
    EXPECT_EQ(trim_sentence_piece("...", english), std::nullopt);
}

}
}
