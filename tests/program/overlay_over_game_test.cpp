/*
 * Runs the whole program beside a scripted game window on a display of its own, once with a
 * compositor and once without one at double scale. The fixture starts the program, opens the
 * window and lets the scripted client and game tell of a match. The tests then move the window,
 * send events to the overlay's page or press buttons and keys, and judge by the window list, the
 * colours on the screen and the window's record of what reached it. Most of them first wait until
 * the overlay lies on the game, since positions on its page only then lead to points on the
 * screen.
 */
#include <gmock/gmock.h>
#include <cmath>
#include "base/core/atomic_file.hpp"
#include "platform/system/pointer_hook.hpp"
#include "platform/system/windows.hpp"
#include "platform/web_view/geometry.hpp"
#include "services/lcu/client_http.hpp"
#include "support/certificates.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/league_client/scripted_league_client.hpp"
#include "support/net/match_story.hpp"
#include "support/net/scripted_game.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/program/started_program.hpp"

// The main overlay over the running game: what the player sees of both, and what the game gets of his mouse.
namespace tarnivel::test {
namespace {

// A point of this colour inside the game's window shows the game itself, with nothing of the
// overlay over it.
constexpr std::uint32_t game_blue = 0x1f4f9f;

struct Desktop {
    const char* name;
    bool blends_windows;  // has a compositor
    const char* scale;    // how many pixels of the screen stand for one of a page
};

struct OverTheGame : testing::TestWithParam<Desktop> {
    OverTheGame() {
        // Set before all else, since the window list and the pointer hook are later asked for in
        // this process without naming a display.
        setenv("DISPLAY", display.name().c_str(), 1);
        if (GetParam().blends_windows) display.start_compositor();
        profile.store_settings(parsed(R"({"authSession": {"token": "t"}})"));
        // The program gets this path in its environment, so the file has to be there before the
        // start.
        replace_file(folder.path() / "authority.pem", local_certificate().certificate).value();
        start_program_and_game();
        client.update(lcu::resource::gameflow_phase, "InProgress");
        client.update(lcu::resource::gameflow_session, story_session());
        game.show(story_at(290));
    }

    // The game last, so that the player looks at it.
    void start_program_and_game() {
        // Profile, display, folder, game and client outlive a restart. So saved settings are found
        // again, and the scripts still tell of the same match without another update.
        window.reset();
        program.reset();
        program.emplace(
            profile, display,
            StartedProgram::Options{.environment = {{"GDK_SCALE", GetParam().scale},
                                                    {"TARNIVEL_PERF_SAFE_MODE", "0"},
                                                    {"TARNIVEL_LIVE_CLIENT_CA", folder.path() / "authority.pem"}}});
        program->wait_for_main_window();
        window.emplace(Bounds{100, 50, 1280, 720}, display.name());
    }

    // A text and a light of the coach, once the text is there. Which of both the page shows then.
    Json panels_of_a_reminder() {
        // Each try sends both events anew, because one sent before the page listens would be lost.
        // Only the text is waited for; a light that the player has hidden would never come.
        program->wait_until("overlay-main", R"((() => {
            const light = { sourceKey: "ward", label: "Ward river" };
            window.tarnivel?.emitTo("overlay-main", "tarn:reminder-light-update", [light]);
            const card = { primaryTip: "Ward river", displayDurationMs: 60000 };
            window.tarnivel?.emitTo("overlay-main", "tarn:live-guidance-update", [card]);
            return document.querySelector(".guidance");
        })() !== null)");
        // The names come in the order of the document, so both panels give guidance first and
        // lights second.
        return program->evaluate(
            "overlay-main", "[...document.querySelectorAll('.guidance, .lights')].map((panel) => panel.className)");
    }

    void click_in_settings(std::string_view group, std::string_view selector) {
        // The selector is put between single quotes, so it must not contain any itself.
        const std::string control = fmt::format("document.querySelector('{}')", selector);
        program->evaluate("main", fmt::format("location.hash = '/settings/{}'", group));
        program->wait_until("main", control + " !== null");
        // The click itself yields nothing; the true after the comma gives the evaluation a value
        // to return.
        program->evaluate("main", control + ".click(), true");
    }

    // A window that exists but is hidden counts as none.
    static std::optional<Bounds> overlay() {
        const auto windows = list_windows().value();
        for (const DesktopWindow& found : windows)
            if (found.title == "Tarnivel — overlay-main" && found.visible) return found.bounds;
        return {};
    }
    static bool comes_to(const Bounds& place) {
        // Without a visible overlay the comparison is false, so this also waits for one to appear.
        return eventually([&] { return overlay() == place; });
    }
    static bool is_gone() {
        return eventually([] { return !overlay(); });
    }

    // Shows a reminder. The middle of its grip on the screen.
    PhysicalPosition grip_of_a_reminder(const Bounds& game_place) {
        // Gives null until the grip is there, which makes the wait try again and send the card
        // once more. The page counts in its own pixels from the overlay's corner: at double scale
        // a grip at 60, 20 is 120, 40 on the screen, and with the game at 100, 50 the result is
        // 220, 90.
        const Json grip = program->wait_until("overlay-main", R"((() => {
            const card = { primaryTip: "Ward river", displayDurationMs: 60000 };
            window.tarnivel?.emitTo("overlay-main", "tarn:live-guidance-update", [card]);
            const grip = document.querySelector(".guidance .grip")?.getBoundingClientRect();
            return grip && [grip.left + grip.width / 2, grip.top + grip.height / 2].map((value) => value * devicePixelRatio);
        })())");
        return {game_place.x + static_cast<int>(grip[0].as_f64().value()),
                game_place.y + static_cast<int>(grip[1].as_f64().value())};
    }
    // Counted in screen pixels from the overlay's corner, unlike the grip, which is counted from
    // the screen's. It sends no card itself, so a reminder must have been shown before or the wait
    // is in vain.
    PhysicalPosition place_of_the_reminder() {
        const Json place = program->wait_until("overlay-main", R"((() => {
            const panel = document.querySelector(".guidance")?.getBoundingClientRect();
            return panel && [panel.left, panel.top].map((value) => value * devicePixelRatio);
        })())");
        return {static_cast<int>(std::lround(place[0].as_f64().value())),
                static_cast<int>(std::lround(place[1].as_f64().value()))};
    }

    // A click on the panel and one beside it, which shows the game.
    void click_around_panel(const Bounds& game_place) {
        const Json panel = program->wait_until("overlay-main", R"((() => {
            const card = { primaryTip: "Ward river", displayDurationMs: 60000 };
            window.tarnivel?.emitTo("overlay-main", "tarn:live-guidance-update", [card]);
            const panel = document.querySelector(".guidance")?.getBoundingClientRect();
            return panel && [panel.left + 8, panel.top + 8].map((value) => value * devicePixelRatio);
        })())");
        const int x = static_cast<int>(panel[0].as_f64().value()), y = static_cast<int>(panel[1].as_f64().value());
        const auto colour = [&](int dx, int dy) { return display.colour_at(game_place.x + dx, game_place.y + dy); };
        // Both points are looked at in one try: the panel has to cover the game, and 40 pixels
        // above its inner point the game has to show through.
        EXPECT_TRUE(eventually([&] { return colour(x, y) != game_blue && colour(x, y - 40) == game_blue; }))
            << fmt::format("{:06x} on the panel, {:06x} beside it", colour(x, y), colour(x, y - 40));
        // First on the panel, then above it. The window reports clicks from its own corner: with
        // the game at 100, 50 and the point at 20, 90, the clicks go to 120, 140 and 120, 100 and
        // are reported as 20, 90 and 20, 50.
        for (const int beside : {0, 40}) {
            display.click(game_place.x + x, game_place.y + y - beside);
            EXPECT_TRUE(window->wait_for(fmt::format("click {} {}", x, y - beside)));
        }
    }

    Profile profile;
    Display display{1920, 1080};
    TemporaryFolder folder;
    ScriptedGame game;
    ScriptedLeagueClient client;
    // The program and the window come last so that they are destroyed first, while the display and
    // the profile they were started with still exist.
    std::optional<StartedProgram> program;
    std::optional<ScriptedGameWindow> window;
};

TEST_P(OverTheGame, TheOverlayFollowsIt) {
    EXPECT_TRUE(comes_to({100, 50, 1280, 720}));
    // The page gives its place in its own pixels: 100 at single scale, 50 at double scale, and 100
    // for both after the multiplication.
    program->wait_until("overlay-main", "screenX * devicePixelRatio === 100");  // the program has heard of it too
    window->move({101, 50, 1280, 720});
    // Looks again and again for 300 ms, as a single look could come before the overlay has
    // reacted.
    for (const Scope moment = Scope().within(300ms); moment.sleep(10ms);)
        ASSERT_EQ(overlay(), (Bounds{100, 50, 1280, 720})) << "a pixel is nothing";
    window->move({140, 90, 1280, 720});
    EXPECT_TRUE(comes_to({140, 90, 1280, 720}));
    // The game would have noted the loss of the focus, so the overlay must have come and moved
    // without taking it.
    EXPECT_THAT(window->seen(), testing::Not(testing::Contains("unfocused")));
}

// Any program can give its window the game's name, and a size that no screen has.
TEST_P(OverTheGame, AFalseWindowDoesItNoHarm) {
    ASSERT_TRUE(comes_to({100, 50, 1280, 720}));
    // The second turn starts from a proper place again, which shows that the overlay recovers more
    // than once.
    for (int turn = 0; turn < 2; ++turn) {
        window->move({0, 0, 30000, 30000});
        // The page has to answer and show its panels even while the window claims 30000 by 30000
        // pixels.
        EXPECT_EQ(panels_of_a_reminder(), Json::array({"guidance", "lights"}));
        // Leaves the program time to notice the false size before the window takes a proper one.
        static_cast<void>(Scope().sleep(500ms));
        window->move({160, 90, 1600, 900});
        EXPECT_TRUE(comes_to({160, 90, 1600, 900}));
    }
}

TEST_P(OverTheGame, TheGameGetsAllClicks) {
    ASSERT_TRUE(comes_to({100, 50, 1280, 720}));
    click_around_panel({100, 50, 1280, 720});
    // Now the game's corner is the screen's, so the same clicks are tried with no offset and at
    // another size.
    window->fill_screen();
    ASSERT_TRUE(comes_to({0, 0, 1920, 1080}));
    click_around_panel({0, 0, 1920, 1080});
    EXPECT_THAT(window->seen(), testing::Not(testing::Contains("unfocused")));
}

TEST_P(OverTheGame, APanelThatMovesUpIsThereAtOnce) {
    // The ground colour of the panels, against which points on the screen are compared.
    constexpr std::uint32_t panel = 0x12161c;
    ASSERT_TRUE(comes_to({100, 50, 1280, 720}));
    // The match's own would come above and below it meanwhile.
    program->invoke("main", "settings_update_visuals", parsed(R"({"payload": {"overlaySurfaceVisuals":
        {"objective-timers": {"visible": false}, "enemy-skill-reference": {"visible": false}}}})"));
    const auto change_flash = [&](const char* payload) {
        return program->invoke("overlay-main", "coach_voice_control", Json::object({{"payload", parsed(payload)}}));
    };
    // Sends the timer with each call, so the panel is there whenever it is asked for. The point
    // lies a little inside the panel's corner and is counted from the overlay's; without a panel
    // the result is null.
    const auto place = [&] {  // of a point on the reminders' panel
        return program->evaluate("overlay-main", R"((() => {
            const timer = { id: "a", label: "Baron", expiresAtMs: Date.now() + 600000 };
            window.tarnivel?.emitTo("overlay-main", "tarn:coach-reminder-timers-update", { timers: [timer] });
            const panel = document.querySelector("[data-surface=coach-timers]")?.getBoundingClientRect();
            return panel ? [panel.x + 8, panel.y + 6].map((value) => value * devicePixelRatio) : null;
        })())");
    };
    const auto is_there = [&](const Json& at) {  // a panel that has just faded in may be a step off
        if (at.is_null()) return false;
        // 100 and 50 are the game's place, which stays the same throughout this test.
        const std::uint32_t seen = display.colour_at(100 + static_cast<int>(at[0].as_f64().value()),
                                                     50 + static_cast<int>(at[1].as_f64().value()));
        // Compares one byte of the colour, chosen by a shift of 0, 8 or 16. The middle byte of the
        // panel's colour is 22, so 20 to 24 pass and 25 does not.
        const auto differs = [&](int part) { return std::abs(int(seen >> part & 255) - int(panel >> part & 255)) > 2; };
        return !differs(0) && !differs(8) && !differs(16);
    };
    Json upper, lower;
    // Keeps the place of the panel while nothing lies above it.
    ASSERT_TRUE(eventually([&] { return is_there(upper = place()); }));
    for (int turn = 0; turn < 3; ++turn) {
        ASSERT_TRUE(eventually([&] {
            // The reply says whether the report was taken; until it was, the report is made again.
            return change_flash(R"({"op": "report_flash", "text": "Enemy mid, no flash."})")["recorded"] == Json(true);
        }));
        // The report puts another panel above, which pushes this one down. Both points must show
        // the panels' colour before the change, or a gap afterwards would prove nothing.
        ASSERT_TRUE(eventually([&] { return (lower = place()) != upper && is_there(lower) && is_there(upper); }));
        change_flash(R"({"op": "clear_flash", "role": "MID", "champion": "Syndra"})");
        const Scope limit = Scope().within(patience);
        // From the moment the report is cleared until the lower place is empty, the upper one must
        // be covered at each look. A panel that vanished there before the other had moved up would
        // be caught here.
        do ASSERT_PRED1(is_there, upper);
        while (is_there(lower) && limit.sleep(1ms));
        // Goes on for another 300 ms, so that a late flicker is caught too.
        for (const Scope moment = Scope().within(300ms); moment.sleep(1ms);) ASSERT_PRED1(is_there, upper);
    }
}

TEST_P(OverTheGame, ThePlayerMovesAPanelByItsGrip) {
    constexpr Bounds game_place{100, 50, 1280, 720};
    ASSERT_TRUE(comes_to(game_place));
    const PhysicalPosition grip = grip_of_a_reminder(game_place), before = place_of_the_reminder();
    // The panel has to move by as much as the pointer does below, 200 to the right and 100 down.
    const PhysicalPosition after{before.x + 200, before.y + 100};
    const auto is_moved = [&] {
        const PhysicalPosition now = place_of_the_reminder();
        // One pixel is allowed for rounding between the page's pixels and the screen's.
        return std::abs(now.x - after.x) <= 1 && std::abs(now.y - after.y) <= 1;
    };
    // Nobody else gets the button any more when the program has it.
    const auto is_taken = [] {
        const auto another = PointerHook::open();
        // Only this error counts. A hook that opens, or one that fails for another reason, means
        // that the wait goes on.
        return !another && another.error().text() == "pointer_taken";
    };
    display.move_pointer(grip.x, grip.y);
    // The program takes the button once the pointer is on the grip. A press before that would go
    // to the game.
    ASSERT_TRUE(eventually(is_taken));
    display.press();
    display.move_pointer(grip.x + 120, grip.y + 70);
    display.move_pointer(grip.x + 200, grip.y + 100);
    display.release();
    EXPECT_TRUE(eventually(is_moved));
    const std::string on_grip = fmt::format("click {} {}", grip.x - game_place.x, grip.y - game_place.y);
    // The press that moved the panel must not have reached the game as a click on the same spot.
    EXPECT_THAT(window->seen(), testing::Not(testing::Contains(on_grip)));

    // The grip has moved along with its panel, so it has to be looked up again.
    const PhysicalPosition grip_now = grip_of_a_reminder(game_place);
    // 40 pixels to the left of the grip, where a click belongs to the game as before.
    display.click(grip_now.x - 40, grip_now.y);
    EXPECT_TRUE(
        window->wait_for(fmt::format("click {} {}", grip_now.x - 40 - game_place.x, grip_now.y - game_place.y)));
    // On the grip itself too, the right button still goes to the game.
    display.click(grip_now.x, grip_now.y, 3);
    EXPECT_TRUE(window->wait_for(fmt::format("click {} {}", grip_now.x - game_place.x, grip_now.y - game_place.y)));
    EXPECT_THAT(window->seen(), testing::Not(testing::Contains("unfocused")));

    start_program_and_game();
    // Only shows the reminder again in the restarted program; the place must come from what the
    // profile has kept.
    grip_of_a_reminder(game_place);
    EXPECT_TRUE(eventually(is_moved)) << "after a restart";
}

TEST_P(OverTheGame, TheMiddleButtonMovesAPanelAndTheWheelScalesIt) {
    constexpr Bounds game_place{100, 50, 1280, 720};
    ASSERT_TRUE(comes_to(game_place));
    grip_of_a_reminder(game_place);
    const PhysicalPosition before = place_of_the_reminder();
    // The size of the letters stands for the scale of the panel.
    constexpr const char* letters = "getComputedStyle(document.querySelector('.guidance')).fontSize";
    const Json size = program->evaluate("overlay-main", letters);
    // The panel is held 12 pixels inside its corner, so this point asks for a move by 150 to the
    // right and 80 down. It is worked out once, so that each further try aims at the same place.
    const PhysicalPosition aim{game_place.x + before.x + 162, game_place.y + before.y + 92};
    // The program may not have heard yet where the panel is; a busy one follows the pointer part of the way, or lets
    // go.
    ASSERT_TRUE(eventually([&] {
        // A try that gave up has left the middle button down, so each one begins by letting go of
        // it.
        display.release(2);
        grip_of_a_reminder(game_place);
        const PhysicalPosition at = place_of_the_reminder(), held{game_place.x + at.x + 12, game_place.y + at.y + 12};
        display.move_pointer(held.x, held.y);
        display.press(2);
        // Time for the program to take hold of the panel before the pointer leaves it.
        static_cast<void>(Scope().sleep(100ms));
        display.move_pointer(aim.x - 20, aim.y - 10);
        display.move_pointer(aim.x, aim.y);
        static_cast<void>(Scope().sleep(200ms));
        const PhysicalPosition now = place_of_the_reminder();
        // 100 of the 150 pixels and 50 of the 80 are enough, as a busy program may lose part of
        // the way.
        if (now.x <= before.x + 100 || now.y <= before.y + 50) return false;
        // One step of the wheel upwards, which X reports as button 4, while the middle button is
        // still held.
        display.press(4);
        display.release(4);
        static_cast<void>(Scope().sleep(200ms));
        return program->evaluate("overlay-main", letters) != size;
    }));
    display.release(2);
    EXPECT_TRUE(eventually([&] {
        const Json visuals = program->invoke("main", "settings_get_visuals");
        // A scale not yet saved counts as 1 and so keeps the wait going; turning the wheel upwards
        // must have made it larger.
        return visuals.at_pointer("/overlaySurfaceVisuals/live-guidance/scale").as_f64().value_or(1) > 1;
    }));
    EXPECT_THAT(window->seen(), testing::Not(testing::Contains("unfocused")));
}

TEST_P(OverTheGame, OneKeyFoldsHidesAndShowsIt) {
    constexpr unsigned long home = 0xff50;
    const auto press = [&] {
        display.press_key(home);
        display.release_key(home);
    };
    ASSERT_TRUE(comes_to({100, 50, 1280, 720}));
    ASSERT_EQ(panels_of_a_reminder(), Json::array({"guidance", "lights"}));
    // The key goes through three states: the text folds away and the light stays, then the whole
    // window goes, then both come back.
    press();
    const auto is_folded = [&] {
        return program->evaluate("overlay-main",
                                 "!document.querySelector('.guidance') && !!document.querySelector('.lights')");
    };
    EXPECT_TRUE(eventually([&] { return is_folded() == Json(true); }));
    press();
    EXPECT_TRUE(is_gone());
    press();
    EXPECT_TRUE(comes_to({100, 50, 1280, 720}));
    // The window alone isn't enough: it must come back unfolded, with its text.
    EXPECT_TRUE(eventually([&] { return is_folded() == Json(false); }));
}

TEST_P(OverTheGame, TheKeyOfTheScoreboardShowsWhatTheItemsCost) {
    constexpr unsigned long tab = 0xff09;
    ASSERT_TRUE(comes_to({100, 50, 1280, 720}));
    const auto is_shown = [] {
        return std::ranges::any_of(list_windows().value(), [](const DesktopWindow& found) {
            return found.title == "Tarnivel — overlay-economy" && found.visible;
        });
    };
    // Unlike the key that folds, this one is held: the window is there as long as the key is down.
    display.press_key(tab);
    EXPECT_TRUE(eventually(is_shown));
    display.release_key(tab);
    EXPECT_TRUE(eventually([&] { return !is_shown(); }));
}

TEST_P(OverTheGame, NothingIsShownWhileThePlayerLooksAtSomethingElse) {
    ASSERT_TRUE(comes_to({100, 50, 1280, 720}));
    // Proves that a panel was on the screen before, so that its absence afterwards means
    // something.
    click_around_panel({100, 50, 1280, 720});
    window->minimise();
    // The page itself must drop its panels, whether or not the window still exists.
    program->wait_until("overlay-main", "!document.querySelector('[data-surface]')");
}

TEST_P(OverTheGame, WhatThePlayerHidesStaysHidden) {
    const Json both = Json::array({"guidance", "lights"}), text = Json::array({"guidance"});
    ASSERT_EQ(panels_of_a_reminder(), both);
    click_in_settings("overlays", "[aria-label=状态灯]");
    EXPECT_TRUE(eventually(
        [&] { return program->evaluate("overlay-main", "document.querySelector('.lights') === null") == Json(true); }));

    click_in_settings("program", ".row > .button");
    program->wait_until("main", "document.body.innerText.includes('已经归位')");
    // Putting things back in their places must not bring back the light that the player switched
    // off.
    EXPECT_EQ(panels_of_a_reminder(), text);
    start_program_and_game();
    EXPECT_EQ(panels_of_a_reminder(), text);

    // After the restart the overlay may not be there yet, and then its absence below would be
    // found too early.
    ASSERT_TRUE(eventually([] { return overlay().has_value(); }));
    click_in_settings("overlays", "[aria-label=选人和对局中的悬浮窗]");  // for all of them
    EXPECT_TRUE(is_gone());
}

TEST_P(OverTheGame, ItsPageLacksTheKeyThatLeadsToTheSignIn) {
    // Without this wait a page that has received nothing yet couldn't be told from one that lacks
    // the key.
    program->wait_until("overlay-main", "window.__TARN_APP_BOOTSTRAP__");
    EXPECT_EQ(program->evaluate("overlay-main", "window.__TARN_APP_BOOTSTRAP__.wsClientKey"), Json());
}

TEST_P(OverTheGame, NothingIsLeftOfItWhenTheGameEnds) {
    ASSERT_TRUE(comes_to({100, 50, 1280, 720}));
    // Only the window goes here; the client's phase remains InProgress.
    window.reset();
    EXPECT_TRUE(is_gone()) << "the client still speaks of a match";

    window.emplace(Bounds{200, 100, 1280, 720}, display.name());
    // The game's process is looked for every 5 s.
    EXPECT_TRUE(comes_to({200, 100, 1280, 720})) << "the player is back";
    // The other way round: the window stays open and the client alone ends the match.
    client.update(lcu::resource::gameflow_phase, "EndOfGame");
    EXPECT_TRUE(is_gone());
}

TEST_P(OverTheGame, ItComesBackAsItWasWhenItsProcessIsKilled) {
    ASSERT_TRUE(comes_to({100, 50, 1280, 720}));
    program->wait_until("overlay-main", R"((() => {
        const light = { sourceKey: "ward", label: "Ward river" };
        window.tarnivel?.emitTo("overlay-main", "tarn:reminder-light-update", [light]);
        return document.querySelector(".lights");
    })() !== null)");
    // The mark lives in the page's window object and is lost with it, so a page without it is a
    // new one.
    program->evaluate("overlay-main", "window.isOld = true");
    program->end_web_processes();
    // False on the old page and nothing while the light is missing. The test doesn't send the
    // light again, so the new page has to get it from the program.
    constexpr const char* light = "!window.isOld && document.querySelector('.lights li')?.innerText";
    EXPECT_TRUE(eventually([&] { return program->evaluate_if_there("overlay-main", light) == Json("Ward river"); }));
}

// Its process ends with each match. The next one must find it as ready as the first.
TEST_P(OverTheGame, IsThereForTheNextMatchToo) {
    ASSERT_TRUE(comes_to({100, 50, 1280, 720}));
    click_around_panel({100, 50, 1280, 720});
    program->evaluate("overlay-main", "window.isOld = true");
    window.reset();
    client.update(lcu::resource::gameflow_phase, "EndOfGame");
    constexpr const char* renewed = "!window.isOld && document.readyState === 'complete'";
    // The page may be missing for a while between the old process and the new one, which this form
    // of the call allows for.
    ASSERT_TRUE(eventually([&] { return program->evaluate_if_there("overlay-main", renewed) == Json(true); }));
    // The new page is loaded in advance but must stay out of sight until the next match.
    EXPECT_EQ(overlay(), std::nullopt);

    window.emplace(Bounds{100, 50, 1280, 720}, display.name());
    client.update(lcu::resource::gameflow_phase, "InProgress");
    ASSERT_TRUE(comes_to({100, 50, 1280, 720}));
    click_around_panel({100, 50, 1280, 720});
}

TEST_P(OverTheGame, HidesNothingOfItWhenCompositorsComeAndGo) {
    ASSERT_TRUE(comes_to({100, 50, 1280, 720}));
    bool blends = GetParam().blends_windows;
    // A desktop that blends goes through stop, start, stop, the other through start, stop, start.
    // Each round first checks the panel and the clicks in the state that the last change has left.
    for (int i = 0; i < 3; ++i, blends = !blends) {
        click_around_panel({100, 50, 1280, 720});
        blends ? display.stop_compositor() : display.start_compositor();
    }
}

TEST_P(OverTheGame, PutBackToItsFirstPlaceItStillLiesOnTheGame) {
    ASSERT_TRUE(comes_to({100, 50, 1280, 720}));
    // With a game running, the reply must name the game and not some place of the overlay's own.
    EXPECT_EQ(program->invoke("main", "overlay_reset_main_window_bounds")["mode"], "Game");
    EXPECT_TRUE(comes_to({100, 50, 1280, 720}));
}

INSTANTIATE_TEST_SUITE_P(On, OverTheGame,
                         testing::Values(Desktop{"ADesktopThatBlendsWindows", true, "1"},
                                         Desktop{"AFineScreenWithoutACompositor", false, "2"}),
                         [](const auto& desktop) { return desktop.param.name; });

}
}
