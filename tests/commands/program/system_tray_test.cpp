#include "commands/program/system_tray.hpp"
#include <gmock/gmock.h>

namespace tarnivel::commands {
namespace {

TEST(SystemTray, ShowsAndHidesTheCompanion) {
    struct Case {
        const char* name;
        companion::CompanionWindows::TrayFlags figure;
        const char* expected;
    };
    const Case cases[] = {
        {"switched off", {}, "tray.companion_show"},
        {"never opened", {.available = true}, "tray.companion_show on"},
        {"on the desktop", {true, true, true}, "tray.companion_hide on, reset, hides"},
        {"hidden", {true, true, false}, "tray.companion_restore on, reset"},
        {"visible while signed out", {false, true, true}, "tray.companion_hide on, hides"},
        {"hidden while signed out", {false, true, false}, "tray.companion_restore"},
    };
    for (const Case& c : cases) {
        const CompanionTrayState state = companion_tray_state(c.figure);
        EXPECT_EQ(fmt::format("{}{}{}{}", state.toggle, state.toggle_enabled ? " on" : "",
                              state.reset_enabled ? ", reset" : "", state.hides ? ", hides" : ""),
                  c.expected)
            << c.name;
    }
}

}
}
