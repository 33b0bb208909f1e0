/*
 * Reads shortcut texts into a key number and a set of modifier bits and compares both with a table
 * of spellings.
 */
#include "services/settings/shortcut_combo.hpp"
#include <gtest/gtest.h>

namespace tarnivel::settings {
namespace {

TEST(Shortcuts, ReadsCombinationsInAnySpelling) {
    struct Case {
        const char* text;
        std::uint32_t key;  // 0: no combination
        int modifiers;
    };
    // The modifiers are bits: Ctrl alone is 1 and Ctrl+Alt is 5, so a repeated Ctrl still gives 1.
    // Case doesn't matter for f8 or return, but pgup is refused where PgUp is read. The digit 9
    // and Num9 are different keys, 57 and 105.
    const Case cases[] = {{"Ctrl+Alt+M", 77, 5},
                          {" ctrl + alt + m ", 77, 5},
                          {"Control+Option+M", 77, 5},
                          {"cmd+Shift+f8", 119, 10},
                          {"PgUp", 33, 0},
                          {"pgup", 0, 0},
                          {"Shift", 0, 0},
                          {"Ctrl+", 0, 0},
                          {"Ctrl+A+B", 0, 0},
                          {"", 0, 0},
                          {"Ctrl+Ctrl+backquote", 192, 1},
                          {"Mouse4", 5, 0},
                          {"Down", 40, 0},
                          {"F16", 127, 0},
                          {"Divide", 111, 0},
                          {"Quote", 222, 0},
                          {"return", 13, 0},
                          {"Num9", 105, 0},
                          {"9", 57, 0}};
    for (const Case& c : cases) {
        const auto combo = parse_shortcut_combo(c.text);
        // A text that can't be read counts as 0 here, for the key as for the modifiers.
        EXPECT_EQ(combo ? combo->key : 0, c.key) << c.text;
        EXPECT_EQ(combo ? combo->modifiers : 0, c.modifiers) << c.text;
    }
}

}
}
