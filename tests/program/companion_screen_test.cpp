#include <gmock/gmock.h>
#include "base/core/codecs.hpp"
#include "support/display.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/program/companion_desktop.hpp"

// What the companion may see of the player's screen, as the program's pages ask for it.
namespace tarnivel::test {
namespace {

class CompanionScreen : public CompanionDesktop {
protected:
    CompanionScreen() {
        start();
        game.emplace(Bounds{100, 50, 1280, 720});  // in front of it
    }

    Json invoke(std::string_view command, std::string_view arguments = "{}") {
        return program->invoke("main", command, parsed(arguments));
    }
    // Once the game is there: the window manager has just taken it over.
    Json windows() {
        Json listed;
        EXPECT_TRUE(eventually([&] {
            listed = invoke("companion_window_catalog_refresh")["windowCatalog"]["windows"];
            return listed[0]["isGameCandidate"] == Json(true);
        }));
        return listed;
    }
    // Both sides of a JPEG, and its colour at a point of it, as the page sees it
    std::string seen_in(const Json& base64, int x, int y) {
        program->evaluate("main", fmt::format(R"(
            window.shown = "";
            const picture = new Image();
            picture.onload = () => {{
                const canvas = document.createElement("canvas");
                canvas.width = picture.width;
                canvas.height = picture.height;
                const drawing = canvas.getContext("2d");
                drawing.drawImage(picture, 0, 0);
                const [red, green, blue] = drawing.getImageData({}, {}, 1, 1).data;
                const near = (a, b) => Math.abs(a - b) < 12;
                const game = near(red, 0x1f) && near(green, 0x4f) && near(blue, 0x9f);
                window.shown = `${{picture.width}} ${{picture.height}} ${{game ? "game" : `${{red}} ${{green}} ${{blue}}`}}`;
            }};
            picture.onerror = () => window.shown = "no picture";
            picture.src = "data:image/jpeg;base64,{}"; true)",
                                              x, y, *base64.as_text()));
        program->wait_until("main", "!!window.shown");
        return std::string(*program->evaluate("main", "window.shown").as_text());
    }

    std::optional<ScriptedGameWindow> game;
};

TEST_F(CompanionScreen, TheGameIsFirstAmongThePlayersWindows) {
    invoke("companion_open_native_window");
    const Json listed = windows();
    std::vector<std::string> names;
    for (const Json& window : listed.items()) names.emplace_back(*window["title"].as_text());
    EXPECT_THAT(names,
                testing::ElementsAre("League of Legends (TM) Client", "desktop_pet", "main_screen", "second_window"));

    const Json request = Json::object({{"windowId", listed[0]["windowId"]}});
    const Json taken = program->invoke("main", "companion_window_thumbnail_capture", request);
    EXPECT_EQ(seen_in(taken["thumbnail"]["imageBase64"], 700, 300), "1280 720 game");
    game.reset();
    EXPECT_TRUE(eventually([&] {
        return program->invoke("main", "companion_window_thumbnail_capture", request)["error"] ==
               Json("window_thumbnail_target_changed");
    }));
}

TEST_F(CompanionScreen, ASecondWindowIsSeenUntilItCloses) {
    const Json listed = windows();
    program->invoke("main", "companion_second_window_configure",
                    Json::object({{"windowId", listed[0]["windowId"]},
                                  {"nativeHandle", listed[0]["nativeHandle"]},
                                  {"roi", parsed(R"({"x": 0.25, "y": 0.25, "w": 0.5, "h": 0.5})")}}));
    const auto look = [&] {
        invoke("companion_second_window_set_running", R"({"running": true})");
        return invoke("companion_second_window_capture_tick")["secondWindowCapture"];
    };
    Json batch;
    EXPECT_TRUE(eventually([&] {
        look();
        batch = invoke("companion_second_window_drain_batch")["batch"];
        return !batch.is_null();
    }));
    EXPECT_EQ(seen_in(batch["images"][0], 100, 100), "640 360 game");

    // The program that comes next may get the same handles from the display.
    game.reset();
    const ScriptedGameWindow other(Bounds{100, 50, 1280, 720}, {}, "mail");
    EXPECT_TRUE(eventually([&] { return look()["requiresReselection"] == Json(true); }));
    EXPECT_EQ(look()["lastLossReason"], Json("window_lost"));
}

TEST_F(CompanionScreen, ThePlayersScreenIsSeenUntilHeWantsQuiet) {
    invoke("companion_open_native_window");
    program->wait_until("companion-pet", "document.readyState === 'complete'");
    invoke("companion_main_screen_configure_source", R"({"sourceId": "screen:0:0", "sourceType": "primary_display"})");
    invoke("companion_main_screen_set_visual_sampling", R"({"running": true})");
    Json drained;
    EXPECT_TRUE(eventually([&] {
        invoke("companion_main_screen_visual_sample_tick");
        drained = invoke("companion_main_screen_visual_sample_drain");
        return drained["success"] == Json(true);
    })) << drained["snapshot"]["mainScreenStream"].to_text();
    EXPECT_EQ(seen_in(drained["sample"]["imageBase64"], 700, 300), "1920 1080 game");

    const auto taken = [&] {
        return invoke("companion_main_screen_visual_sample_tick")["mainScreenStream"]["visualSampleSequence"];
    };
    EXPECT_TRUE(eventually([&] { return taken() != drained["snapshot"]["mainScreenStream"]["visualSampleSequence"]; }));
    program->invoke("companion-pet", "companion_audio_control_apply", parsed(R"({"payload": {"muted": true}})"));
    EXPECT_EQ(invoke("companion_main_screen_visual_sample_drain")["success"], Json(false));
    const Json last = taken();
    invoke("companion_main_screen_set_visual_sampling", R"({"running": true, "sampleIntervalMs": 250})");
    EXPECT_EQ(taken(), last);
}

TEST_F(CompanionScreen, AScreenIsChosenInAWindowOfItsOwn) {
    const auto open = [&] { return invoke("companion_screen_control_request", R"({"action": "open_picker"})"); };
    EXPECT_EQ(open()["reused"], Json(false));
    EXPECT_EQ(open()["reused"], Json(true));
    program->wait_until("companion-screen-picker", "document.readyState === 'complete'");
    const Json asked =
        program->invoke("companion-screen-picker", "companion_screen_control_request",
                        parsed(R"({"action": "start_window_reading", "details": {"windowId": "window:0x1"}})"));
    const Json id = Json::object({{"requestId", asked["requestId"]}});
    EXPECT_EQ(program->invoke("main", "companion_screen_control_claim", id)["intervalSeconds"], Json(10));
    const auto closes = [&] {
        return eventually([&] { return program->evaluate_if_there("companion-screen-picker", "true").is_null(); });
    };
    EXPECT_EQ(program->invoke("companion-screen-picker", "companion_screen_picker_close")["success"], Json(true));
    EXPECT_TRUE(closes());
    EXPECT_EQ(open()["reused"], Json(false));
    program->wait_until("companion-screen-picker", "document.readyState === 'complete'");
    invoke("auth_clear_session");
    EXPECT_TRUE(closes()) << "it shows what the last user had open";
}

}
}
