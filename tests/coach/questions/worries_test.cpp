/*
 * Puts worried or blaming questions in English and Chinese to the adviser and checks a telling
 * fragment of the answer. A test first changes the stats, items, clock or events of the match its
 * fixture holds and then asks, since the answer follows the match as it stands. Phrases that
 * merely sound like blame are checked a step earlier, at the plan made of the words.
 */
#include <gmock/gmock.h>
#include "coach/questions/question_match.hpp"

namespace tarnivel::coach {
namespace {

using testing::HasSubstr;

// He is Ahri, with Garen, Vi, Jinx and Thresh, against Darius, Lee Sin, Syndra, Caitlyn and Nautilus.
struct Worries : AskedForAdvice {};

TEST_F(Worries, AreAnsweredByWhatTheMatchShows) {
    Json& stats = document.member("activePlayer").member("championStats");
    for (const char* key : {"armor", "magicResist"}) stats.set(key, 40.0);
    set(7, R"({"items": [{"itemID": 3157, "count": 1}, {"itemID": 3089, "count": 1}]})");
    const std::pair<const char*, const char*> cases[] = {
        {"am i a burden", "You're behind Syndra"},
        {"队友一直喷我，我这局真的很坑吗", "比辛德拉落后"},
        {"is my ability power normal", "You have 100 ability power"},
        {"why did i just explode", "Syndra deals magic damage"},
        {"who is the weak link", "is your weakest"},
        {"谁能带我赢", "我们最肥的是"},
        {"do we have tower damage", "Mostly Jinx"},
        {"队里没几个物理，塔推得动吗", "主要靠金克丝"},
        {"this game still playable", "chance of winning"},
        {"is jinx trolling", "Jinx"},
        {"is it safe to leave jinx alone", "Jinx"},
        {"队友喷我 他们说得对吗", "比辛德拉落后"},
        {"金克丝缺啥装备", "金克丝"},
        {"what do i do when lee sin ults bot", "Lee Sin has no ultimate for you"},
        {"what do i do when lee sin ults mid", "Lee Sin"},
    };
    for (const auto& [words, expected] : cases) EXPECT_THAT(ask(words), HasSubstr(expected)) << words;
    // The table expects just the name for mid, which the answer for bot would satisfy too, so that
    // answer is ruled out here.
    EXPECT_FALSE(ask("what do i do when lee sin ults mid").contains("has no ultimate")) << "that is his own lane";
}

// Words of blame are said of much else, too.
TEST_F(Worries, AreAboutPlayersAlone) {
    for (const char* words : {"do my autos matter on minions", "龙坑吗", "is my q useless", "why is the tower gone",
                              "让他们自己打自己吗", "我这辅助装任务做完了没有"})
        EXPECT_EQ(plan_of(words)["family"], Json("not_question")) << words;
}

// A monster that appears soon draws their jungler, and whoever stays in his lane not yet.
TEST_F(Worries, KnowWhereAnEnemyIsDrawn) {
    // Ten seconds short of 300, when the first dragon appears: hence the 10 in the answer.
    at(290);
    EXPECT_THAT(ask("where does lee sin go next"), HasSubstr("Probably to the dragon pit: Dragon in 10 seconds"));
    EXPECT_FALSE(ask("where does darius go next").contains("Probably"));
}

TEST_F(Worries, TellWhatSomebodyIsWorth) {
    // Death 1 falls at 360 seconds and death 2 at 420. Doubled braces are how fmt writes a literal
    // one.
    const auto death = [](int id) {
        return fmt::format(R"({{"EventID": {}, "EventName": "ChampionKill", "EventTime": {}.0, "KillerName": "P7",
                               "VictimName": "P2", "Assisters": []}})",
                           id, 300 + 60 * id);
    };
    // Asked before any death is reported, so that the change in the next answer comes from the
    // deaths.
    EXPECT_THAT(ask("am i worth anything"), HasSubstr("I can't see the bounty"));
    happened(fmt::format("[{}, {}]", death(1), death(2)).c_str());
    EXPECT_THAT(ask("am i worth anything"), HasSubstr("Less than usual, after 2 deaths in a row"));
    EXPECT_THAT(ask("我还值钱吗"), HasSubstr("连死2次"));
}

}
}
