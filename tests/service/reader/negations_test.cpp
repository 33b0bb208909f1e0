/*
 * Checks that a forbidden thing is never turned into advice to do it. First with_its_no is tried
 * by itself on a phrase found in a sentence, then the whole reading runs over the known reminders,
 * and the last tests look at the moment and at the player's wish not to be reminded at all.
 */
#include "service/reader/reminders/negations.hpp"
#include <gtest/gtest.h>
#include "service/learning/known.hpp"
#include "service/learning/readings.hpp"
#include "service/reader/reminders/learned_reminder.hpp"
#include "service/reader/reminders/reminder_words.hpp"

namespace tarnivel::reader {
namespace {

// "Our own words keep their no": whoever finds "fight" in these, the player never hears just that.
TEST(Negations, StayWithWhatIsForbidden) {
    // said is the sentence, found the part taken for the wish, and heard what the player is to be
    // told.
    struct Case {
        const char *said, *found, *heard;
    };
    // A no is carried over in the sentence's own manner, so "keep me from chasing" gives "no
    // chasing". Two can cancel out: "don't let me forget to ward" gives plain "ward". A no also
    // ends with its own part of the sentence, so the wish after "别让我死" stays as it is. An empty
    // result means that nothing is left to say.
    const Case cases[] = {
        {"don't let me fight when i'm under 30% hp", "fight", "don't fight"},
        {"don't let me fight when i'm under 30% hp", "let me fight", "don't fight"},
        {"if i try to fight under 30% stop me", "try to fight", "don't try to fight"},
        {"keep me from chasing when i'm low", "chasing", "no chasing"},
        {"no more trading once i drop below half", "trading", "no more trading"},
        {"hold me back when we're outnumbered", "back", ""},
        {"血不到六成不要让我打架", "打架", "不要打架"},
        {"别让我在残血的时候贪刀", "贪刀", "别贪刀"},
        {"刀比他少15个的时候少游走", "游走", "少游走"},
        {"don't let me forget to ward", "ward", "ward"},
        {"别让我忘了插眼", "插眼", "插眼"},
        {"别让我死 大龙刷了集合", "集合", "集合"},
        {"when he's missing i shouldn't push, tell me", "push", "i shouldn't push"},
        {"i never use my trinket, nag me", "use my trinket", "use my trinket"},
        {"血少回家", "回家", "回家"},
        {"拿了大龙就别让我刷野了 赶紧推", "赶紧推", "赶紧推"},
        {"别让我打架赶紧撤", "撤", "撤"},
        {"别让我不带真眼出门", "带真眼出门", "别不带真眼出门"},
        {"别让我不带真眼出门", "不带真眼出门", "别不带真眼出门"},
        {"don't let me not ward", "ward", "don't not ward"},
        {"二十分钟后我再单带你就骂我", "单带", "别单带"},
        {"等我六级再单带 你提醒我", "单带", "单带"},
        {"别在大龙刷新之前让我回家", "回家", "别回家"},
        {"别让我老不看小地图", "看小地图", "别不看小地图"},
        {"六分钟的时候问问我要不要去下路gank", "去下路gank", "去下路gank"},
    };
    for (const Case& c : cases) {
        const std::string said = c.said;
        // Cut out of said itself and not taken from c.found, so that it marks a place in the
        // sentence and the words before it can be looked at.
        const std::string_view found =
            std::string_view(said).substr(said.find(c.found), std::string_view(c.found).size());
        EXPECT_EQ(with_its_no(words_of_reminder(said), found), c.heard) << c.said;
    }
}

TEST(Negations, AreKeptInAllThatIsKnown) {
    int forbidden = 0;
    for (const std::string& line : known_sentences("reminders")) {
        const ReminderExample known = read_reminder_example(line);
        // Only sentences with a wish and a word of forbidding matter here, and of these the next
        // check leaves just those whose wish would change by its no.
        if (known.wanted().empty() || !says_any(words_of_reminder(known.text), {"forbid"})) continue;
        const std::string heard = with_its_no(words_of_reminder(known.text), known.wanted());
        if (heard == known.wanted()) continue;
        ++forbidden;
        const std::string reading = reminder_reading(known.text);
        // A reading is the moment, a colon and the words. Ending with the bare wish, such as ":
        // fight" where fighting is forbidden, would mean that the no was lost.
        EXPECT_FALSE(ascii_lower(reading).ends_with(fmt::format(": {}", ascii_lower(known.wanted())))) << reading;
    }
    // The checks above are skipped for many lines. This keeps the test from passing because hardly
    // any were left.
    EXPECT_GT(forbidden, 200);
}

// Whoever does it is plainly said, so what is likely for its words alone has to agree.
TEST(Negations, DontTurnTheMomentRound) {
    // Likely words must not win over what is said: "they" makes it the enemy's tower, and being of
    // lower level stays lower, marked as a maybe. For "over 50% hp" no reading at all is better
    // than one with the sides exchanged.
    for (const auto& [said, meant] :
         {std::pair("when they lose a tower tell me to push", "敌方防御塔被摧毁: Push"),
          {"i'm lower level than ahri tell me to back off", "也许：我比对位等级低至少1级: Back off"},
          {"when i have over 50% hp tell me to fight", "none"}})
        EXPECT_EQ(reminder_reading(said), meant) << said;
}

// It matters what the no belongs to. In "don't tell me" it is the telling that is unwanted, while
// in "tell me not to fight" it is part of what is to be told, and "don't forget to remind me" asks
// for the reminder.
TEST(Negations, OfTheAskingItselfWantSilence) {
    for (const char* silent : {"don't tell me when dragon spawns", "stop reminding me to ward", "不用提醒我回家",
                               "别再提醒我插眼了", "no need to tell me about grubs"})
        EXPECT_TRUE(wants_silence(words_of_reminder(silent))) << silent;
    for (const char* asked : {"don't forget to remind me to ward", "tell me not to fight", "能不能提醒我回家"})
        EXPECT_FALSE(wants_silence(words_of_reminder(asked))) << asked;
}

}
}
