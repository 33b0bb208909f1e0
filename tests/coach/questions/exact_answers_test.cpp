/*
 * Asks one made-up match plain questions in English and Chinese and holds each answer against a
 * short piece of the expected text. A test first gives players new data or announces kills, then
 * hands its questions to expect, so the changes must come before that call. Players are addressed
 * by row, counted from zero: the asker is row 2 and Lee Sin row 6, whom an event calls P6.
 */
#include "coach/questions/question_match.hpp"

namespace tarnivel::coach {
namespace {

// Who asks for a price, a kind, a time or a person hears just that, and not something else about the same thing. He is
// Ahri, with Garen, Vi, Jinx and Thresh, against Darius, Lee Sin, Syndra, Caitlyn and Nautilus.
struct ExactAnswers : AskedInWords {};

TEST_F(ExactAnswers, TellPricesAlsoOfWhatHeHas) {
    set(2, R"({"items": [{"itemID": 1056, "count": 1, "price": 400}, {"itemID": 3020, "count": 1, "price": 1100}]})");
    // Buying costs the full 400 and selling returns 160, which is 40 percent of it, so the wording
    // has to decide which of the two is told.
    expect({{"how much is a doran's ring", "Doran's Ring costs 400, and you have one"},
            {"多兰戒多少钱", "多兰之戒400块"},
            {"how much do i get back if i sell dorans ring", "You get 160 gold for Doran's Ring"},
            {"鞋子卖多少钱", "法师之靴能卖"},
            {"羊刀多少钱", "鬼索的狂暴之刃3000块"}});
}

TEST_F(ExactAnswers, TellWhetherAMonsterWasTaken) {
    happened(
        R"([{"EventID": 1, "EventName": "DragonKill", "EventTime": 600.0, "KillerName": "P6", "DragonType": "Air"}])");
    expect({{"have they done dragon", "Yes, they did"},
            {"对面打了小龙没有", "对面拿的"},
            {"is drake gone", "Yes, they did"},
            {"have they taken baron", "No, nobody has taken it yet"},
            {"is baron taken", "No, nobody has taken it yet"},
            {"have we taken any dragons", "they have 1"}});
}

TEST_F(ExactAnswers, TellWhichAndWho) {
    happened(R"([
        {"EventID": 1, "EventName": "DragonKill", "EventTime": 400.0, "KillerName": "P1", "DragonType": "Fire"},
        {"EventID": 2, "EventName": "DragonKill", "EventTime": 600.0, "KillerName": "P6", "DragonType": "Air"}])");
    // Each side has taken one dragon of a different element, so an answer that mixes up the sides
    // names the wrong one.
    expect({{"which drakes did we get", "You took Infernal"},
            {"对面拿了哪条龙", "对面拿的是风龙"},
            {"who on our team is strong late", "Jinx"},
            {"我该跟着打野还是陪AD", "跟着蔚打"},
            {"who does syndra ult", "Probably"},
            {"who of us can kill darius", "Darius"},
            {"who falls off late", "late"},
            {"who outranges who caitlyn or jinx", "Jinx has about"},
            {"我该护着谁", "保"},
            {"which lane has the most kills", "Kills: top"},
            {"shadowflame or void staff first", "first"},
            {"what will syndra buy next", "I can't see that before it's bought"}});
}

TEST_F(ExactAnswers, AreAboutHimself) {
    set(2, R"({"summonerSpells": {"summonerSpellOne": {"displayName": "Flash"},
                                  "summonerSpellTwo": {"displayName": "Ghost"}}})");
    // Ignite is in neither slot, and that has to be said instead of anything about its cooldown.
    expect({{"is ghost up", "I can't see how much is left"},
            {"is my ignite up", "You didn't take Ignite"},
            {"ignite ready?", "You didn't take Ignite"},
            {"do i have ignite", "No, you took Flash and Ghost"},
            {"我带的什么召唤师技能", "你带的是"}});
}

TEST_F(ExactAnswers, BeginWithYesOrNo) {
    set(2, R"({"level": 8})");
    set(6, R"({"summonerSpells": {"summonerSpellOne": {"displayName": "Flash"},
                                  "summonerSpellTwo": {"displayName": "Smite"}}})");
    // The first word has to fit the way the question is put: "too late" gets a no while there is
    // still time, and the negated "isnt" gets a yes when the thing is true. His level 8 is below
    // the 9 he has when no test changes it, which makes him the lowest.
    expect({{"is it too late for plates", "No. Plates fall in"},
            {"现在吃塔皮晚不晚", "不，塔皮"},
            {"is it too late to come back", "No, your chance"},
            {"can lee sin solo the dragon", "Yes, Lee Sin can"},
            {"am i the lowest level", "Yes, you're"},
            {"is it too early to buy a control ward", "No, always carry one"},
            {"is the soul ours", "No, nobody has the soul yet"},
            {"can we win 5v5", "It could go either way"},
            {"isnt warding threshs job", "Yes. Thresh's first"}});
}

TEST_F(ExactAnswers, SayWhenAndWhere) {
    // He starts at level 9, so level 11 is 11 - 9 = 2 levels away.
    expect({{"when do i get my ult", "Your R takes"},
            {"how long until level 11", "2 more levels, you're level 9. About"},
            {"我到11级大概要几分钟", "照这个速度大概要"},
            {"where does baron spawn", "In the upper river"},
            {"小龙在哪", "在下河道"}});
}

}
}
