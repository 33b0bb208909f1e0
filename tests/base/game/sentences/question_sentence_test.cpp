/*
 * Checks how the words of a sentence get their meanings, above all which champion a nickname
 * stands for. Reading takes the sentence together with the match, and player_called then links a
 * word to one of its players. The tests guard against names found in ordinary words, and against
 * names shared by two champions.
 */
#include "base/game/sentences/question_sentence.hpp"
#include <set>
#include "base/core/json_fields.hpp"
#include "base/game/champion_aliases.hpp"
#include "base/game/champion_identity.hpp"
#include "support/sentences.hpp"

namespace tarnivel::sentences {
namespace {

// The result points into match, which must therefore outlive it. It is empty if no word calls a
// player.
std::string_view first_called(std::string_view said, const Json& match) {
    for (const Word& word : read_question(said, match))
        if (const Json* player = player_called(word, match)) return text_of((*player)["id"]);
    return "";
}

TEST(QuestionSentence, PlayersAreFoundByTheirChampionsNicknames) {
    struct Case {
        std::string_view said, player;
    };
    // Ids follow the order of this list from p0: nasus is p0, twitch p8.
    const Json match = match_of("nasus khazix lucian yuumi *thresh urgot viego twistedfate twitch sett");
    // "rate" isn't the rat and "set up" isn't Sett. "螃蟹" alone is the crab in the river, and only
    // "机械螃蟹" means Urgot.
    const Case cases[] = {
        {"where's the rat", "p8"},     {"does the cat have flash", "p3"},
        {"are the rats coming", "p8"}, {"is nasus's ult up", "p0"},
        {"奥巴马有没有闪现", "p2"},    {"猫还有闪吗", "p3"},
        {"对面机械螃蟹几级了", "p5"},  {"破败王在哪", "p6"},
        {"发牌员没闪了", "p7"},        {"how long at this rate", ""},
        {"rate my play", ""},          {"螃蟹刷了吗", ""},
        {"set up for the dragon", ""},
    };
    for (const auto& [said, player] : cases) EXPECT_EQ(first_called(said, match), player) << said;
}

TEST(QuestionSentence, APetIsNoPlayer) {
    // The cat is Yuumi's nickname, but a cat of one's own has to be read as talk about something
    // else.
    for (const char* said : {"my cat is hungry", "我的猫饿了"}) {
        const auto sentence = read_question(said, match_of_questions());
        EXPECT_TRUE(says_any(sentence, {"other"})) << said;
        EXPECT_FALSE(says_any(sentence, {"champion"})) << said;
    }
}

// "Viking" and "Vik" are the same word to whoever reads sentences.
TEST(QuestionSentence, EveryNameMeansOneChampionAlone) {
    for (const auto& [id, champion] : champion_localization_catalog()["champions"].members())
        for (const std::string& name : champion_aliases(text_of(champion["key"]))) {
            // A set, since several words of a name may point to the same champion. Other kinds of
            // meanings are ignored.
            std::set<std::string> named;
            for (const Word& word : read_question(name, Json::object()))
                for (const Meaning& meaning : word.meanings)
                    if (meaning.group == "champion") named.insert(meaning.value);
            // Fails for an alias shared with another champion, and also for one that isn't
            // recognised, as the set is then empty. The empty match above means that no player
            // helps the reading.
            EXPECT_EQ(named, std::set{std::string(text_of(champion["key"]))}) << name;
        }
}

}
}
