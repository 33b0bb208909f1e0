/*
 * Takes pictures of a real window on a display of its own, and checks that the last argument of
 * take_offer_picture decides the way of capture.
 */
#include <gtest/gtest.h>
#include "services/mayhem/recognition/mayhem_recognition.hpp"
#include "support/display.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/patience.hpp"

namespace tarnivel::mayhem {
namespace {

TEST(OfferPicture, IsTakenTheWayThatTheSettingsAskFor) {
    const test::Display screen(1400, 900);
    ::setenv("DISPLAY", screen.name().c_str(), 1);
    test::ScriptedGameWindow game({50, 40, 1280, 720});
    game.show(1, 1, std::array<std::uint8_t, 3>{200, 120, 80});
    std::string handle;
    ASSERT_TRUE(test::eventually([&] {
        // The window may take a while to appear in the list, so it is searched for again until its
        // title is found; its id is then written as hex with 0x.
        const auto windows = list_windows().value();
        for (const DesktopWindow& window : windows)
            if (window.title.starts_with("League of Legends")) handle = fmt::format("{:#x}", window.id);
        return !handle.empty();
    }));
    for (const auto& [own_picture, way] : {std::pair(true, "wgc_window"), {false, "bitblt_client_dc"}}) {
        const auto picture = take_offer_picture(handle, 3, own_picture);
        ASSERT_TRUE(picture) << picture.error().message;
        EXPECT_EQ(picture->backend, way);
    }
}

}
}
