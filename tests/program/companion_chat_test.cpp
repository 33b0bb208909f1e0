/*
 * Types to the companion with real key presses on a test display while a scripted game window
 * stands behind it, and checks where the keyboard goes before and after. The keys go to the
 * display and not to a chosen window, so each test waits until the chat's text field has the focus
 * before it types. The first two tests open the chat over a match and end with the keyboard back
 * at the game. The last one follows a reply from its arrival to its dismissal.
 */
#include <gmock/gmock.h>
#include "platform/system/windows.hpp"
#include "support/backend/scripted_backend.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/program/coached_match.hpp"

// Writing to the companion
namespace tarnivel::test {
namespace {

constexpr std::uint32_t game_blue = 0x1f4f9f;
constexpr unsigned long enter = 0xff0d, escape = 0xff1b, alt = 0xffe9, shift = 0xffe1, control = 0xffe3;

class CompanionChat : public CoachedMatch {
protected:
    // The test process lists windows itself in place_of, so its own DISPLAY has to name the test's
    // display, replacing any value it had.
    CompanionChat() : CoachedMatch(1920, 1080) {
        setenv("DISPLAY", display.name().c_str(), 1);
        display.start_compositor();
    }

    void tap(unsigned long key) {
        display.press_key(key);
        display.release_key(key);
    }
    // Uses each character's code as its key, which holds for plain ASCII. Text beyond that would
    // go out byte by byte as wrong keys.
    void type(std::string_view text) {
        for (const char c : text) tap(static_cast<unsigned char>(c));
    }
    // By the toolkit's own input method, which takes the character's number and Enter
    void compose(std::string_view number) {
        // Control, Shift and U begin the entry of a character by its hexadecimal number. Both
        // modifiers are released before the digits, or these would be taken as shortcuts; "4f60"
        // gives 你.
        display.press_key(control);
        display.press_key(shift);
        tap('u');
        display.release_key(shift);
        display.release_key(control);
        type(number);
        tap(enter);
    }
    // The latest focus event decides: "focused" and then "unfocused" gives false, and so does a
    // window that has seen neither.
    static bool has_keyboard(const ScriptedGameWindow& game) {
        std::string last;
        for (const std::string& event : game.seen())
            if (event == "focused" || event == "unfocused") last = event;
        return last == "focused";
    }
    // A hidden window counts as absent, and so does every window when the list can't be read.
    static std::optional<Bounds> place_of(std::string_view title) {
        const auto windows = list_windows().value_or(std::vector<DesktopWindow>());
        for (const DesktopWindow& window : windows)
            if (window.title == title && window.visible) return window.bounds;
        return {};
    }

    // Set when the fixture is built, before a test starts the program, which then finds it in its
    // environment.
    const Variable companion{"TARNIVEL_COMPANION_NATIVE_WINDOW_ENABLED", "1"};
};

TEST_F(CompanionChat, HeWritesAboveTheGameAndThenPlaysOn) {
    // Live question answers are off here, and the text typed below is answered as something that
    // isn't a command.
    StartedProgram program =
        start(parsed(R"({"clientLocale": "en-US", "activeVisualConfig": {"liveQuestionAnswersEnabled": false}})"));
    program.wait_for_main_window();
    program.invoke("main", "companion_open_native_window");
    const ScriptedGameWindow window({0, 0, 1920, 1080});
    begin_match();
    play(story_at(300));

    const Json open_input = parsed(R"({"payload": {"op": "open_input"}})");
    EXPECT_EQ(program.invoke("overlay-main", "coach_voice_control", open_input)["ok"], Json(true));
    program.wait_until("companion-input", "document.hasFocus() && document.activeElement.matches('textarea')");
    EXPECT_TRUE(eventually([] {
        return place_of("Tarnivel Chat") == Bounds{1540, 536, 288, 76};
    })) << "above the game's map";
    program.wait_until("companion-input", "document.querySelector('small')?.textContent.includes('hold V')");
    compose("4f60");
    program.wait_until("companion-input", "document.activeElement.value === '你'");  // and nothing is sent
    tap(0xff08);
    type("hello there");
    tap(enter);
    program.wait_until("companion-input", R"(document.querySelector("[role=status]")?.textContent.includes(
        'That isn\'t an in-game command. Try "enemy mid no Flash".'))");
    // The chat covers 1540 to 1828 across and 536 to 612 down, so this point lies inside it. Any
    // colour but the game's blue means that the chat is really drawn on top.
    EXPECT_TRUE(eventually([&] { return display.colour_at(1700, 590) != game_blue; }));

    // Closing the chat isn't enough: the game must have the keyboard again, which the next key
    // proves by arriving there.
    tap(escape);
    EXPECT_TRUE(eventually([&] { return !place_of("Tarnivel Chat") && has_keyboard(window); }));
    tap('q');
    EXPECT_TRUE(window.wait_for("key q"));

    // The game has the keyboard now, so this shortcut has to work while the program's own windows
    // don't.
    display.press_key(alt);
    tap('b');
    display.release_key(alt);
    EXPECT_TRUE(eventually([] { return place_of("Tarnivel Chat").has_value(); }));
}

TEST_F(CompanionChat, HisNextEnterSavesTheReminderThatHeHasWritten) {
    ScriptedBackend backend;
    // The backend turns the typed sentence into a finished reminder, which the program offers for
    // a decision before it is saved.
    backend.answer("POST /api/coach/reminder-parse", parsed(R"({"schemaVersion": "coach_reminder_parse_v2",
        "kind": "composed", "spec": {"conditions": ["我到六级"], "operator": "and", "text": "Ward",
        "cooldown": 45, "sessionOnly": false}})"));
    StartedProgram program = start(parsed(R"({"clientLocale": "en-US"})"));
    program.wait_for_main_window();
    program.invoke("main", "companion_open_native_window");
    const ScriptedGameWindow window({0, 0, 1920, 1080});
    begin_match();
    play(story_at(300));
    program.invoke("overlay-main", "coach_voice_control", parsed(R"({"payload": {"op": "open_input"}})"));
    program.wait_until("companion-input", "document.hasFocus() && document.activeElement.matches('textarea')");
    type("remind me to ward at six");
    tap(enter);
    // The second Enter may come only when the decision is on show, since it is meant to accept
    // that and not to send text.
    program.wait_until("companion-input", "document.querySelector('.decision') !== null");
    tap(enter);
    program.wait_until("companion-input", "document.body.innerText.includes('Reminder saved.')");
    // Saving gives the keyboard back without an Escape.
    EXPECT_TRUE(eventually([&] { return has_keyboard(window); }));
}

TEST_F(CompanionChat, ItsReplyStandsBesideItUntilItIsRead) {
    StartedProgram program = start(parsed(R"({"clientLocale": "en-US"})"));
    program.wait_for_main_window();
    program.invoke("main", "companion_open_native_window");
    const Json reply = parsed(R"({"payload": {"item": {"itemId": "dl-1", "replyTurnId": "t-1",
        "reply": {"visible": true, "text": "Good evening"}}}})");
    const Json shown = program.invoke("main", "companion_session_apply_reply_downlink", reply);
    EXPECT_EQ(shown["visibleReplyPresentationSurface"], Json("reply_panel"));
    program.wait_until("companion-reply", "document.querySelector('.reply')?.textContent.includes('Good evening')");
    // Asked anew at each call, so it can be polled while the phase changes from "replying" to
    // "idle".
    const auto phase = [&] { return program.invoke("main", "companion_session_get_state")["session"]["phase"]; };
    EXPECT_EQ(phase(), Json("replying"));
    // Dismissing the reply must both end the phase and take its window away.
    program.evaluate("companion-reply", "document.querySelector('.reply button').click(), true");
    EXPECT_TRUE(eventually([&] { return phase() == Json("idle"); }));
    EXPECT_TRUE(eventually([] { return !place_of("Tarnivel Reply"); }));
}

}
}
