/*
 * Checks that a remembered pregame window returns to a monitor that exists, and that the manual
 * placement flags hold in memory when saving fails.
 */
#include "services/overlays/places/pregame_layout.hpp"
#include <gtest/gtest.h>
#include "services/settings/settings.hpp"
#include "support/captured.hpp"

namespace tarnivel::overlays {
namespace {

TEST(PregameLayout, ComesBackToAMonitorThatIsThere) {
    const Monitors both{{.bounds = {0, 0, 1920, 1080}}, {.bounds = {1920, 0, 2560, 1440}}}, one{both[0]};
    const LogicalRect stored{2000, 800, 430, 540};
    EXPECT_EQ(remembered_mayhem_pregame_rect(both, stored), stored);
    // With the second monitor gone, the window goes to the first one's lower right: 1920 - 8 - 430
    // = 1482 and 1040 - 8 - 540 = 492.
    EXPECT_EQ(remembered_mayhem_pregame_rect(one, stored), (LogicalRect{1482, 492, 430, 540}));
}

TEST(PregameLayout, IsTheUsersOwnEvenWhenThatCantBeWritten) {
    const test::CapturedLog log;
    // Nothing can be created under /proc, so each save fails and leaves one warning.
    settings::Settings settings("/proc/nowhere/settings.json", settings::SettingsDocument());
    persist_rift_pregame_placement(settings, true);
    EXPECT_TRUE(rift_pregame_manual_placement(settings));
    EXPECT_FALSE(mayhem_pregame_manual_placement(settings));
    persist_mayhem_pregame_placement(settings, true);
    EXPECT_TRUE(mayhem_pregame_manual_placement(settings));
    EXPECT_EQ(log.count("WARN could not persist Rift pregame window preference error="), 1);
    EXPECT_EQ(log.count("WARN could not persist Mayhem pregame window preference error="), 1);
}

}
}
