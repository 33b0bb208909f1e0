/*
 * Checks that questions in English and Chinese are classified as who_killed_me or augment_choice,
 * also after a name they open with, while near misses, such as who killed someone else or a bare
 * "which one", stay other.
 */
#include "coach/questions/question_phrase.hpp"
#include <gtest/gtest.h>

namespace tarnivel::coach {
namespace {

TEST(QuestionPhrase, IsKnownByItsWords) {
    using enum QuestionPhrase;
    const std::pair<const char*, QuestionPhrase> cases[] = {
        {"搭子， 刚才谁杀了我？", who_killed_me},
        {"Kelvra, who killed me?", who_killed_me},
        {"TISU who just killed me", who_killed_me},
        {"搭子搭子谁杀了我", other},
        {"谁杀了他", other},
        {"这三张海克斯该选哪个", augment_choice},
        {"这些强化符文应该怎么选", augment_choice},
        {"Tisu, which augment should I pick?", augment_choice},
        {"选哪个", other},
        {"", other},
    };
    for (const auto& [question, expected] : cases) EXPECT_EQ(classify_question_phrase(question), expected) << question;
}

}
}
