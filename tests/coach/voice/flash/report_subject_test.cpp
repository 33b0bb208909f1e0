/*
 * Checks the text side of a flash report in three stages: rewriting a line into a few standard
 * phrases, taking out the words that say whose Flash is meant, and doing the same where speech
 * recognition got the verb wrong. Whether those words name a real enemy isn't decided here.
 * Questions and lines about the own team must yield nothing, since they would otherwise start a
 * timer.
 */
#include "coach/voice/flash/report_subject.hpp"
#include <gtest/gtest.h>
#include "coach/voice/flash/report_text.hpp"

namespace tarnivel::coach {
namespace {

// Stands for an empty result in the tables, so that a missing value can be compared as text.
constexpr const char* none = "-";

TEST(FlashReport, ManyWaysOfSayingItBecomeFew) {
    struct Case {
        const char *line, *expected;
    };
    // A result doesn't mean that Flash is gone: "please record does" and "notflash" come through
    // as they are. "not-flash" yields nothing, because the hyphen parts the words as in
    // "Mid-Laner".
    const Case cases[] = {
        {"对面 中单，没闪！", "对面中单没闪"},
        {"Enemy Mid-Laner Doesn't Have Flash", "enemy mid laner has no flash"},
        {"敌方打野闪现已经交了", "敌方打野没闪"},
        {"对面中单交了闪", "对面中单没闪"},
        {"对面中单把闪现交掉了", "对面中单没闪"},
        {"闪现还在冷却", "没闪"},
        {"闪现还在", none},
        {"我的对手没闪", "对线对手没闪"},
        {"我的中单没闪", none},
        {"my opponent has no flash", "lane opponent has no flash"},
        {"my mid has no flash", none},
        {"does zed have flash", none},
        {"please record is zed flash down", none},
        {"please record does", "please record does"},
        {"Ahri’s flash was used", "ahri flash used"},
        {"their mid burned his own flash", "their mid burned flash"},
        {"zed's flash timer has just been used", "zed flash used"},
        {"flash will be back in 5 minutes", "flash on cooldown"},
        {"flash on a 5 min cooldown", "flash on cooldown"},
        {"flash 300 seconds cd", "flash on cooldown"},
        {"闪现还有五分钟", "没闪"},
        {"闪进入300秒冷却", "没闪"},
        {"notflash", "notflash"},
        {"not-flash", none},
        {"enemy mid no flash？", none},
        {"对面现在谁没闪现", none},
        {"对面哪个没闪", none},
        {"who has no flash", none},
    };
    for (const Case& c : cases) EXPECT_EQ(rewrite_report_text(c.line).value_or(none), c.expected) << c.line;
}

TEST(FlashReport, TellsWhoseFlashIsMeant) {
    struct Case {
        const char *line, *subject;
    };
    // The subject may stand before or after the phrase. Behind a subject and its phrase only
    // filler such as "please record it" is let through; a further word such as "jungle" or
    // "nowhere" voids the line.
    const Case cases[] = {
        {"对面中单闪现已经交了", "对面中单"},
        {"对面没有闪现了", "对面"},
        {"没闪", none},
        {"没闪的是对面中单", "对面中单"},
        {"zed flashed", "zed"},
        {"zed unflashed", none},
        {"zed no flash jungle", none},
        {"zed no flash but ahri has", none},
        {"zed no flash 了啊", "zed"},
        {"zed no flash please record it", "zed"},
        {"zed no flash nowhere", none},
        {"ahri has just used flash", "ahri"},
        {"no flash on zed", "zed"},
        {"log my opponent no flash", "lane opponent"},
        // The recogniser writes whole sentences.
        {"Enemy mid, no flash.", "enemy mid"},
        {"对面中单没闪。", "对面中单"},
        {"对面中单没闪！", "对面中单"},
        {"Enemy mid, no flash?", none},
        {"对面中单没闪？！", none},
    };
    for (const Case& c : cases) EXPECT_EQ(extract_flash_subject(c.line).value_or(none), c.subject) << c.line;
}

TEST(FlashReport, AVerbMayHaveBeenMisheard) {
    struct Case {
        const char *line, *subject;
    };
    // "blue" and "bernt" pass for verbs, "red" doesn't. With so weak a verb the rest must be
    // plain: a subject has to be there, and an extra "jungle" voids the line while "now" doesn't.
    const Case cases[] = {
        {"enemy mid blue flash", "enemy mid"},
        {"Enemy mid blue his flash.", "enemy mid"},
        {"the enemy jungler bernt flash", "the enemy jungler"},
        {"blue flash", none},
        {"enemy mid red flash", none},
        {"enemy mid blew flash", none},  // well heard
        {"our mid blue flash", none},
        {"enemy mid blue flash jungle", none},
        {"enemy mid blue flash now", "enemy mid"},
    };
    for (const Case& c : cases) EXPECT_EQ(extract_homophone_subject(c.line).value_or(none), c.subject) << c.line;
}

}
}
