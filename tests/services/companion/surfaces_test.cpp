/*
 * Checks which names lead to which persona slot, and what page address and title a surface gets
 * for a language.
 */
#include "services/companion/surfaces.hpp"
#include <gmock/gmock.h>
#include "support/surroundings.hpp"

namespace tarnivel::companion {

TEST(CompanionSurfaces, KnowPersonasByTheirNames) {
    // Blanks around a name and the case of its letters don't matter. A near miss such as "viviro2"
    // or an empty name gives no slot, not the default one.
    const std::pair<const char*, std::optional<std::string_view>> cases[] = {
        {" WARM ", "viviro"},
        {"coach", "viviro"},
        {"鸣羽", "viviro"},
        {"澪", "didi"},
        {"Sharp", "didi"},
        {"viviro2", {}},
        {"DEFAULT", "general_default"},
        {"", {}},
    };
    for (const auto& [name, slot] : cases) EXPECT_EQ(normalize_persona_slot(name), slot) << name;
}

TEST(CompanionSurfaces, TellTheirPagesWhoTheyAreAndInWhichLanguage) {
    EXPECT_EQ(surface_page(*find_surface("companion-menu"), "didi", "en-US"),
              "index.html?tarnivel_companion_surface=menu&desktop=true&tarnivel=true&persona=didi&locale=en-US");
    EXPECT_EQ(surface_title(*find_surface(pet), "en-US"), "Tarnivel Companion");
    EXPECT_EQ(surface_title(*find_surface(pet), "de-DE"), "Tarnivel 桌宠");
    for (const Surface& surface : surfaces) EXPECT_NE(surface_title(surface, "en-US"), "") << surface.label;
}

}
