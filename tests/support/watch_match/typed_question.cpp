/*
 * Asks the companion a question through xdotool key presses: opens its text box from the game,
 * waits for the window to show, then types and sends.
 */
#include "support/watch_match/typed_question.hpp"
#include <algorithm>
#include <cstdio>
#include "base/core/text.hpp"
#include "platform/system/child_process.hpp"
#include "platform/system/windows.hpp"

namespace tarnivel::test {

namespace {

bool plays() {
    const auto window = active_window().and_then(find_window);
    return window && window->title == "League of Legends (TM) Client";
}

bool may_write() {
    // A failed listing counts as no windows, so the caller's loop simply looks again.
    return std::ranges::any_of(list_windows().value_or(std::vector<DesktopWindow>()), [](const DesktopWindow& window) {
        return window.visible && one_of(window.title, {"Tarnivel Chat", "Tarnivel 对话"});
    });
}

bool use_keyboard(const Scope& scope, std::vector<std::string> arguments) {
    const Program keyboard{
        .path = "xdotool", .arguments = std::move(arguments), .environment = {{"LC_ALL", "C.UTF-8"}}};
    const auto used = run_program(scope.within(10s), keyboard);
    return used && used->exit_code == 0;
}

}

void type_question(const Scope& scope, std::string_view words) {
    if (!plays() || !use_keyboard(scope, {"key", "alt+b"})) return;
    // 31 looks with 30 sleeps of 100 ms between them, so about 3 s before it gives up.
    for (int tries = 0; !may_write(); ++tries)
        if (tries == 30 || !scope.sleep(100ms)) return;
    if (!scope.sleep(500ms)) return;  // until it has the keyboard
    // At 90 ms a key, roughly 110 characters fit into use_keyboard's 10 s. Return follows only if
    // typing succeeded.
    if (!use_keyboard(scope, {"type", "--delay", "90", std::string(words)}) || !use_keyboard(scope, {"key", "Return"}))
        std::fputs("watch_match: the question couldn't be typed\n", stderr);
}

}
