/*
 * Puts texts through check_user_text and compares the code of the rule they break, an empty code
 * meaning that the text passes. The table covers blank texts, length, forbidden characters,
 * contact information and blocked terms. The second test tries the digit rule on one character
 * after another.
 */
#include "services/settings/ugc_text_rules.hpp"
#include <gmock/gmock.h>
#include "base/core/text.hpp"

namespace tarnivel::settings {
namespace {

TEST(UserText, NamesTheFirstRuleThatIsBroken) {
    struct Case {
        const char* name;
        std::string text;
        const char* code;  // empty: passes
    };
    // Length is counted in characters: sixty Chinese ones take 180 bytes and pass, while two
    // spaces and 59 letters make 61 and fail. Five digits in a row are refused, even from mixed
    // scripts, but in "12 345" the space breaks the run.
    const Case cases[] = {
        {"blank", " \u3000\n", "invalid_text"},
        {"one letter", " a ", ""},
        {"white space counts", "  " + std::string(59, 'a'), "text_too_long"},
        {"sixty Chinese characters", replace_all(std::string(60, 'a'), "a", "好"), ""},
        {"a joiner between letters", "a\u200Bb", "forbidden_characters"},
        {"a line break", "a\nb", "forbidden_characters"},
        {"a private character", "a\U000F0000", "forbidden_characters"},
        {"four digits", "1234", ""},
        {"five", "a12345", "contact_information"},
        {"a broken run", "12 345", ""},
        {"full-width digits", "１２３４５", "contact_information"},
        {"digits of several scripts", "12٣४५", "contact_information"},
        {"digits of a young script", "\U00010D40\U00010D41\U0001CCF0\U0001E5F1\U00016D79", "contact_information"},
        {"a domain with a Chinese full stop", "name。com", "contact_information"},
        {"in full-width capitals", "ＮＡＭＥ．ＣＯＭ", "contact_information"},
        {"with a half-width full stop", "name｡com", "contact_information"},
        {"one letter after the dot", "a.b", ""},
        {"a sentence", "好。我们走", ""},
        {"Chinese letters after a dot", "好.我们", "contact_information"},
        {"a scheme", "go git+ssh://x", "contact_information"},
        {"a scheme without a letter", "1://x", ""},
        {"no scheme", "://x", ""},
        {"the second one has letters", "1:// a1://", "contact_information"},
        {"three letters and a dot", "WWW.", "contact_information"},
        {"a blocked term", "so BADword", "blocked_term"},
    };
    for (const Case& c : cases) {
        // The empty term must not block anything, although every text contains it. The full-width
        // term has to be found in "so BADword", so the width of letters doesn't count.
        const auto checked = check_user_text(c.text, 60, {"", "ＢＡＤ"});
        EXPECT_EQ(checked ? "" : checked.error().text(), c.code) << c.name;
    }
}

// Counts the scripts' digit runs, so that a newer Unicode library doesn't go unnoticed.
TEST(UserText, KnowsTheDigitsOfSeventyOneRanges) {
    int ranges = 0;
    bool before = false;
    for (char32_t c = 0x30; c < 0x20000; ++c) {
        // Surrogates are not characters of their own and have no valid form in UTF-8.
        if (c >= 0xD800 && c < 0xE000) continue;
        std::string five;
        // Five is the shortest run that the digit rule refuses, and the limit of 5 just lets it
        // through the length rule.
        for (int i = 0; i < 5; ++i) append_character(five, c);
        const auto checked = check_user_text(five, 5, {});
        const bool digit = !checked && checked.error().text() == "contact_information";
        // A range counts once, at its first digit: 0 adds one and 1 to 9 add nothing. Ranges that
        // touch each other therefore count as one.
        ranges += digit && !before;
        before = digit;
    }
    EXPECT_EQ(ranges, 71);
}

}
}
