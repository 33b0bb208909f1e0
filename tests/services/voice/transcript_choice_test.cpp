#include "services/voice/transcript_choice.hpp"
#include <gmock/gmock.h>

namespace tarnivel::voice {
namespace {

TEST(TranscriptChoice, KeepsWhatAReportLivesBy) {
    struct Case {
        const char *first, *second;
        bool takes_first;
    };
    const Case cases[] = {
        {"their jungler has no flash", "there jungler has no flash", true},
        {"does mid have flash", "this mid have flash", true},
        {"我方打野没闪", "our jungle has no flash", false},
        {"mid used flash", "mid didn\u2019t use flash", false},
        {"he doesn't have flash", "he has flash", false},
        {"maybe he flashed", "he flashed", true},
        {"anything", "  ", true},
        {"ahri flash", "i flash", true},
        {"malpite flashed", "my pie flashed", false},  // "my" comes first
        {"malpite flashed", "mall pie flashed", true},
        {"enemy mid flashed", "enemy mid flashed", false},
    };
    for (const Case& c : cases)
        EXPECT_EQ(prefer_first_transcript(c.first, c.second, "Ahri, Malphite,"), c.takes_first) << c.first;
}

TEST(TranscriptChoice, KnowsNamesWithALetterMissing) {
    struct Case {
        const char *text, *name;
        bool matches;
    };
    const Case cases[] = {
        {"malpite flashed", "Malphite", true}, {"malphit flashed", "Malphite", false}, {"malphites", "Malphite", false},
        {"lee sin flashed", "Lee Sin", true},  {"le sin flashed", "Lee Sin", false},   {"阿狸没闪", "阿狸", false},
        {"阿狸 没闪", "阿狸", true},           {"xahri ahri", "Ahri", true},
    };
    for (const Case& c : cases) EXPECT_EQ(matches_hot_word(c.text, c.name), c.matches) << c.text;
}

TEST(TranscriptChoice, TellsEnglishFromChinese) {
    EXPECT_TRUE(looks_english("enemy mid no flash"));
    EXPECT_FALSE(looks_english("对面中单没闪"));
    EXPECT_FALSE(looks_english("ez 没闪"));
}

}
}
