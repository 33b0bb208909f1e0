/*
 * Presses keys on a display of the test's own and checks what the program makes of them: shortcuts
 * that reach its pages, combinations that the player teaches it, and a key that is held to talk.
 * Pages collect the events they hear in lists on their window, which the tests read and compare as
 * text. As keys and events travel through several processes, most checks wait for a number of
 * entries. Where nothing may be heard, a later key or a pause gives a wrong event time to show up.
 */
#include <gmock/gmock.h>
#include "services/settings/shortcut_bindings.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/patience.hpp"
#include "support/program/coached_match.hpp"

// What the player's keys do while other programs have the keyboard.
namespace tarnivel::test {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// X11 key symbols. Letters need no names here, since their symbols equal their character codes.
constexpr unsigned long control = 0xffe3, shift = 0xffe1, enter = 0xff0d, escape = 0xff1b, home = 0xff50, f8 = 0xffc5,
                        f9 = 0xffc6;

struct Shortcuts : testing::Test {
    Shortcuts() { program.wait_for("main_ready"); }

    void listen() {
        // The list lives in the page's window, so a reload loses both it and the listener. A
        // second call starts with an empty list.
        program.evaluate("main", R"(window.heard = [];
            window.tarnivel.listen("tarn:shortcut-triggered", (name) => window.heard.push(name)); true)");
    }
    std::string heard(int count) {
        // Waits for at least this many but returns all there are, so that one too many spoils the
        // comparison.
        program.wait_until("main", fmt::format("window.heard?.length >= {}", count));
        return std::string(program.evaluate("main", "window.heard.flat().join()").as_text().value());
    }
    void tap(unsigned long key) {
        display.press_key(key);
        display.release_key(key);
    }
    // Control goes down first and up last. The test of learning relies on this order of four
    // events.
    void tap_with_control(unsigned long key) {
        display.press_key(control);
        tap(key);
        display.release_key(control);
    }

    Profile profile;
    // Declared before the program, which is started on it.
    Display display{1920, 1080};
    StartedProgram program{profile, display, {.environment = {{"TARNIVEL_PERF_SAFE_MODE", "0"}}}};
};

TEST_F(Shortcuts, ReachThePagesWhileAGameHasTheKeyboard) {
    listen();
    // Keys now go to whoever grabbed the keyboard, as with a game, and the program has to notice
    // them all the same.
    ASSERT_TRUE(display.grab_keyboard());
    display.press_key(control);
    display.press_key(shift);
    // With Shift held as well this is another combination and must trigger nothing. The same key
    // without Shift and then D give the two names expected.
    tap('h');
    display.release_key(shift);
    tap('h');
    tap('d');
    display.release_key(control);
    EXPECT_EQ(heard(2), "hide_guidance,nav_next");
}

TEST_F(Shortcuts, WorkAgainWhenThePageThatLearnedOneIsLoadedAnew) {
    const Json session = Json::object({{"payload", Json::object({{"sessionId", "test"}})}});
    EXPECT_EQ(program.invoke("main", "settings_shortcut_learning_start", session)["active"], true);
    // The mark tells the old page from the new one: after a reload the window no longer has it.
    program.evaluate("main", R"(window.isOld = true; window.learned = [];
        window.tarnivel.listen("tarn:shortcut-learning-key-event", (event) => window.learned.push(event)); true)");
    listen();
    tap_with_control('h');
    program.wait_until("main", "window.learned.length === 4");
    EXPECT_EQ(program.evaluate("main", "window.learned.map((event) => event.eventType + event.keyCode).join()"),
              "keydown162,keydown72,keyup72,keyup162");
    // While the program learns, the keys go to the learning page alone, although Ctrl+H is a
    // shortcut.
    EXPECT_EQ(program.evaluate("main", "window.heard.length"), 0);

    // Nobody stops the learning here. The page that began it is gone, and that alone has to bring
    // the shortcuts back.
    program.evaluate("main", "location.reload(), true");
    // In the middle of a reload there may be no page to ask, which must count as "not yet".
    EXPECT_TRUE(eventually([&] {
        return program.evaluate_if_there("main", "!window.isOld && document.querySelector('nav') !== null") ==
               Json(true);
    }));
    listen();
    tap_with_control('h');
    EXPECT_EQ(heard(1), "hide_guidance");
}

TEST_F(Shortcuts, ThePlayerChoosesThemByPressingThem) {
    // Gives the whole list as one text, with "+" between the keys of a shortcut and "," between
    // shortcuts.
    constexpr const char* keys = R"([...document.querySelectorAll(".shortcut")].map((button) =>
        [...button.querySelectorAll("kbd")].map((key) => key.innerText).join("+")).join())";
    const auto shows = [&](const std::string& text) {
        return eventually([&] { return program.evaluate("main", keys) == Json(text); });
    };
    // Clicks the second button, that of hideCurrentGuidance, and presses until the page no longer
    // waits for keys. The button already looks pressed before the program listens, so a first try
    // may go unheard.
    const auto choose = [&](const std::function<void()>& press) {
        program.evaluate("main", "document.querySelectorAll('.shortcut')[1].click(), true");
        program.wait_until("main", "document.querySelector('.shortcut[aria-pressed=true]') !== null");
        // The program learns from now on.
        EXPECT_TRUE(eventually([&] {
            press();
            return program.evaluate("main", "document.querySelector('.shortcut[aria-pressed=true]') === null") ==
                   Json(true);
        }));
    };
    program.evaluate("main", "location.hash = '/settings/shortcuts', true");
    program.wait_until("main", "document.querySelectorAll('.shortcut').length > 1");

    std::map<std::string, std::string> at_first;
    for (const auto& [action, combo] : settings::effective_shortcut_list(Json::object())) at_first[action] = combo;
    // What comes after the first two. These must stay as they are through all the changes below.
    const std::string others = fmt::format("Ctrl+空格,Ctrl+`,{},Ctrl+J,Ctrl+T", at_first["tabHold"]);
    EXPECT_TRUE(shows(fmt::format("{},{},{}", at_first["toggle"], at_first["hideCurrentGuidance"], others)));

    choose([&] { tap_with_control('v'); });  // of an action that no page has any more
    EXPECT_TRUE(shows(fmt::format("{},Ctrl+V,{}", at_first["toggle"], others)));

    // This key is refused with a message that names another action, and the shortcut chosen before
    // has to survive the refusal.
    choose([&] { tap(home); });
    program.wait_until("main", "document.querySelector('.failed')?.innerText.includes('显示悬浮窗')");
    EXPECT_EQ(program.invoke("main", "settings_get_shortcuts")["hideCurrentGuidance"], "Ctrl+V");

    choose([&] { tap(f9); });
    EXPECT_TRUE(shows(fmt::format("{},F9,{}", at_first["toggle"], others)));
    listen();
    // The old combination comes first: if it still worked, the name would be heard twice.
    tap_with_control('h');
    tap(f9);
    EXPECT_EQ(heard(1), "hide_guidance");
}

TEST_F(Shortcuts, SayThatTheKeyToTalkWithIsTaken) {
    // Gives F8 to another action first, so that choosing it for talking has to fail.
    const Json toggle = Json::object({{"payload", Json::object({{"toggle", "F8"}})}});
    ASSERT_EQ(program.invoke("main", "settings_save_shortcuts", toggle)["toggle"], "F8");
    program.evaluate("main", "location.hash = '/settings/voice-input', true");
    constexpr const char* f8_choice =
        "[...document.querySelectorAll('[role=radio]')].find((each) => each.innerText === 'F8')";
    // The two exclamation marks turn the element into a plain true, as the page's objects can't be
    // handed over.
    program.wait_until("main", fmt::format("!!{}", f8_choice));
    program.evaluate("main", fmt::format("{}.click(), true", f8_choice));
    program.wait_until("main", "document.querySelector('.failed')?.innerText.includes('已是别的快捷键')");
}

// With the input hook switched off no key is heard, yet the commands must answer just as they do
// with it.
TEST(WithoutAKeyboard, TheSettingsOfShortcutsWorkAsBefore) {
    Profile profile;
    Display display{1920, 1080};
    StartedProgram program(profile, display,
                           {.environment = {{"TARNIVEL_PERF_SAFE_MODE", "0"}, {"TARNIVEL_DISABLE_INPUT_HOOK", "1"}}});
    program.wait_for("main_ready");
    const Json session = Json::object({{"payload", Json::object({{"sessionId", "test"}})}});
    EXPECT_EQ(program.invoke("main", "settings_shortcut_learning_start", session)["active"], true);
    EXPECT_EQ(program.invoke("main", "settings_shortcut_learning_stop", session)["stopped"], true);
    const Json change = Json::object({{"payload", Json::object({{"toggle", "F9"}})}});
    EXPECT_EQ(program.invoke("main", "settings_save_shortcuts", change)["toggle"], "F9");
}

// Starts a match with a game window and gets the talk key working before the test's body begins.
// The overlay's page keeps each hold with its reason and the time it was heard, and the tests take
// these from it in portions.
struct HeldKey : CoachedMatch {
    HeldKey() : program(start(Json::object())) {
        program.wait_for_main_window();
        begin_match();
        window.emplace(Bounds{100, 50, 1280, 720}, display.name());
        EXPECT_TRUE(eventually([&] {
            return program.evaluate_if_there("overlay-main", "window.tarnivel?.listen !== undefined") == Json(true);
        }));
        // timeOrigin and now together are milliseconds since 1970, which can be compared with the
        // system clock of the test.
        program.evaluate("overlay-main", R"(window.holds = [];
            window.tarnivel.listen("tarn:voice-ptt-hold",
                (hold) => window.holds.push({ ...hold, heardAt: performance.timeOrigin + performance.now() })); true)");
        // Until the program has seen match and window
        program.invoke("main", "settings_save_shortcuts", f8_key);
        // F8 is tried until a hold is heard, which proves that match and window are known. Only
        // then does V become the key, and what the tries left is thrown away.
        EXPECT_TRUE(eventually([&] {
            hold(f8, 1ms);
            return program.evaluate("overlay-main", "window.holds.length > 0") == Json(true);
        }));
        program.invoke("main", "settings_save_shortcuts", letter);
        take();
    }

    void hold(unsigned long key, Duration time) {
        display.press_key(key);
        static_cast<void>(Scope().sleep(time));
        display.release_key(key);
    }
    std::string wait_for_reasons(int count) {
        program.wait_until("overlay-main", fmt::format("window.holds.length >= {}", count));
        return take();
    }
    std::string take() {
        // Reads and empties the list in a single script, so that no hold can arrive in between and
        // be lost. Every count begins at zero again afterwards.
        return std::string(program.evaluate("overlay-main", "window.holds.splice(0).map(({ reason }) => reason).join()")
                               .as_text()
                               .value());
    }

    static Json key(std::string_view combination) {
        return Json::object({{"payload", Json::object({{"companionVoicePushToTalk", combination}})}});
    }
    const Json letter = key("V"), f8_key = key("F8");
    StartedProgram program;
    std::optional<ScriptedGameWindow> window;
};

TEST_F(HeldKey, CountsWhileTheGameIsPlayedAndNothingIsWritten) {
    // Too short for a letter, which may be meant for the game. The pause gives an event that comes
    // late the time to be seen.
    hold('v', 150ms);
    static_cast<void>(Scope().sleep(300ms));
    EXPECT_EQ(take(), "");
    // Long enough to be told as pressed, but let go so soon that it ends as a tap. The limit for a
    // letter thus lies between 150 and 300 ms.
    hold('v', 300ms);
    EXPECT_EQ(wait_for_reasons(2), "pressed,tap");

    // Enter opens the game's chat, where V is a letter like others, even when held for 400 ms.
    // Escape closes it, and the key counts again.
    display.press_key(enter);
    display.release_key(enter);
    hold('v', 400ms);
    EXPECT_EQ(take(), "") << "he writes";
    display.press_key(escape);
    display.release_key(escape);

    display.press_key('v');
    EXPECT_EQ(wait_for_reasons(1), "pressed");
    // Saved while V is down. Even the same key ends the hold at once, without waiting for its
    // release.
    program.invoke("main", "settings_save_shortcuts", letter);
    EXPECT_EQ(wait_for_reasons(1), "reset") << "the keys mean something else now";
    display.release_key('v');

    display.press_key('v');
    EXPECT_EQ(wait_for_reasons(1), "pressed");
    // The second window takes the focus while V is still down, so the hold has to end because the
    // game was left and not because of a release.
    const ScriptedGameWindow other({300, 300, 400, 300}, display.name(), "browser");
    ASSERT_TRUE(other.wait_for("focused"));
    const auto left_at = std::chrono::steady_clock::now();
    EXPECT_EQ(wait_for_reasons(1), "game_left");
    // Only recorded, with no limit to fail at.
    RecordProperty("game_left_ms", static_cast<int>((std::chrono::steady_clock::now() - left_at) / 1ms));
    display.release_key('v');
}

// The player speaks from the press on.
TEST_F(HeldKey, IsHeardByThePageAtOnce) {
    constexpr int times = 100;
    program.invoke("main", "settings_save_shortcuts", f8_key);
    std::vector<double> delays;
    for (int i = 0; i < times; ++i) {
        const auto pressed_at =
            std::chrono::duration<double, std::milli>(std::chrono::system_clock::now().time_since_epoch());
        hold(f8, 1ms);
        // Waits for the second event of the hold, then removes both and returns the time of the
        // first. Otherwise the end of this hold would be taken for the start of the next.
        const Json heard_at =
            program.wait_until("overlay-main", "window.holds[1] && window.holds.splice(0)[0].heardAt");
        delays.push_back(heard_at.as_f64().value() - pressed_at.count());
    }
    // The median, here the value at index 50 of 100 in sorted order, isn't moved by a few slow
    // rounds on a busy machine.
    std::ranges::nth_element(delays, delays.begin() + times / 2);
    RecordProperty("median_ms", fmt::format("{:.1f}", delays[times / 2]));
    EXPECT_LT(delays[times / 2], 50);
}

}
}
