/*
 * Compares a shortcut with the key bindings a game keeps below its Config directory, which each
 * test writes into a temporary folder of its own.
 */
#include "services/rooms/voice_room/game_bindings.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::rooms {
namespace {

struct GameFolder : testing::Test {
    Json check(std::string_view shortcut) const { return check_game_bindings(folder.path() / "League.exe", shortcut); }
    void write(const char* name, std::string_view content) const {
        folder.write(std::string("Config/") + name, content);
    }
    const test::TemporaryFolder folder;
};

TEST_F(GameFolder, TellsWhatTheGameUses) {
    EXPECT_EQ(check("Q")["status"], Json("unavailable"));
    EXPECT_EQ(check("")["status"], Json("invalid"));
    write("input.ini", "[GameEvents]\nevtCastSpell1=[q],[Shift][w]\nevtPing=[<Unbound>]\n");
    write("PersistedSettings.json", R"({"files": [{"name": "Input.ini", "sections":
        [{"settings": [{"value": "[q]"}, {"value": "[button 4]"}]}]}]})");
    struct Case {
        const char* shortcut;
        int conflicts;
    };
    // The bare [q] stands in both files, so Q gives 2, and Ctrl+Q meets it too. [Shift][w] is met
    // by Shift+W but not by W or Ctrl+W.
    for (const Case& c :
         {Case{"Q", 2}, {"Ctrl+Q", 2}, {"Shift+W", 1}, {"Ctrl+W", 0}, {"W", 0}, {"Mouse4", 1}, {"X", 0}}) {
        EXPECT_EQ(check(c.shortcut)["conflictCount"], Json(c.conflicts)) << c.shortcut;
        EXPECT_EQ(check(c.shortcut)["status"], Json("checked")) << c.shortcut;
    }
    // This is UTF-16 with its byte order mark. The length of 20 is given because the text would
    // otherwise end at its first zero byte.
    write("input.ini", std::string_view("\xFF\xFE[\0a\0]\0\n\0b\0=\0[\0x\0]\0", 20));
    EXPECT_EQ(check("X")["conflictCount"], Json(1));
    write("input.ini", "evtCastSpell1=[x]");
    EXPECT_EQ(check("X"), parsed(R"({"conflict": false, "conflictCount": 0, "status": "partial"})"));
}

}
}
