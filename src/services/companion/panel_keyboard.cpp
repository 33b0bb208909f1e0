/*
 * Moves the keyboard to the companion's panels and hides a panel that has lost it. A request for
 * typing raises generation_, notes the new effort in the store and starts a task, which tries up
 * to six times until the page's report, a cancellation or a newer request closes the effort.
 * Losing the keyboard starts a delayed hide, which carries the counter's value as a token and does
 * nothing if that counter has moved on since. The hiding tasks take the turn before they check
 * anything, so whoever else shows or moves panels under it cannot come between check and hide.
 */
#include "services/companion/panel_keyboard.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "services/companion/panel_table.hpp"
#include "services/companion/screen_store.hpp"
#include "services/companion/window_layers.hpp"

namespace tarnivel::companion {

namespace {

constexpr log::Target target{"tarnivel_app_lib::companion::panels"};
using Visibility = CompanionDesktop::Visibility;

// Running sums of the pauses between attempts, not the pauses themselves: run() sleeps 0, 80, 100,
// 140, 200 and 300 ms. The wait for the page's answer comes on top, so the second attempt begins
// about 48 + 80 = 128 ms after the first.
constexpr std::array attempts_at{0ms, 80ms, 180ms, 320ms, 520ms, 820ms};
// With forced_from at 320 ms, attempts 1 to 3 are polite and 4 to 6 are forced.
constexpr auto forced_from = 320ms, page_answers_within = 48ms;
// The wait for the input panel must stay longer than fade_ms, or the window would vanish before
// its page has faded out: 180 against 150 ms.
constexpr auto input_returns_within = 180ms, menu_returns_within = 120ms;
constexpr int fade_ms = 150;

}

// A game that fills the screen would hide what the player types: whatever has the keyboard lies above it.
Result<> PanelKeyboard::give(std::string_view label) {
    // Counted before the window is touched, so that a hide still waiting in leave_menu_panel()
    // finds its token outdated and lets the menu stand.
    if (label == menu_panel.label) ++menu_turns_;
    TRY(parts_.desktop.set_always_on_top(label, true));
    return parts_.desktop.focus(label);
}

// Runs apply on the recorded focus inside of one store change, with the reason and the store's
// time. What apply returns says whether the focus took the change; attempt() and take_report() go
// by the result.
template <class F>
bool PanelKeyboard::change_focus(std::string_view reason, F apply) {
    return parts_.store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
        return record.shell.change_input_focus({reason, now_ms}, apply);
    });
}

void PanelKeyboard::request_input_focus(std::string_view reason) {
    // The new number makes an older effort end at its next check. The reason is copied into a
    // string because the task goes on after the caller's view may be gone.
    Effort effort{++generation_, std::string(trim(reason))};
    // Recorded before the task starts, since run() and attempt() go on only while the store has
    // this generation as recovering.
    change_focus(reason, [&](InputFocus& focus, Change change) {
        focus.begin(effort.generation, change);
        return true;
    });
    // The task keeps a bare pointer to this object, which therefore has to outlive it.
    parts_.tasks.start("companion keyboard",
                       [this, effort = std::move(effort)](const Scope& scope) { run(scope, effort); });
}

void PanelKeyboard::cancel_input_focus(std::string_view reason) {
    // Raised although no effort begins: a running effort stops at its next attempt, and a hide
    // that waits with the old token is dropped.
    ++generation_;
    change_focus(reason, [](InputFocus& focus, Change change) {
        focus.cancel(change);
        return true;
    });
}

Result<> PanelKeyboard::give_back(std::string_view reason) {
    // Comes first, or the next attempt of a running effort could fetch the keyboard back from the
    // game.
    cancel_input_focus(reason);
    TRY(parts_.desktop.set_takes_focus(input_panel.label, false));  // whoever had the keyboard before has it again
    // Restored at once, so that a later request for typing can focus the window again.
    return parts_.desktop.set_takes_focus(input_panel.label, true);
}

void PanelKeyboard::run(const Scope& scope, const Effort& effort) {
    Attempt next{.number = 0, .manner = InputFocus::Manner::polite};
    Duration slept = 0ms;
    for (const Duration at : attempts_at) {
        // A sleep that returns false ends the effort without a further change to the record.
        if (!scope.sleep(at - std::exchange(slept, at))) return;
        next.number += 1;
        if (at >= forced_from) next.manner = InputFocus::Manner::forced;
        if (!attempt(effort, next) || !scope.sleep(page_answers_within)) return;
        // The effort may have been closed during the 48 ms, by the page's report, a cancellation
        // or a newer request. Then there is nothing left to retry.
        const bool is_open = parts_.store.read(
            [&](const RuntimeRecord& record) { return record.shell.input_focus().is_recovering(effort.generation); });
        if (!is_open) return;
    }
    // Reached only after the sixth attempt has had its 48 ms too. The generation goes along so
    // that the focus can tell this effort from a newer one.
    change_focus("input_focus_retries_exhausted", [&](InputFocus& focus, Change change) {
        return focus.give_up(effort.generation, "renderer_focus_not_acknowledged", change);
    });
}

// False when there is nothing left to try.
bool PanelKeyboard::attempt(const Effort& effort, Attempt attempt) {
    if (generation_ != effort.generation) return false;
    // Cancels the effort only if it is still the one recorded, checked within the same change, so
    // that an old task cannot cancel a newer request. Returns false so that attempt() can pass it
    // straight on.
    const auto end = [&](std::string_view reason) {
        change_focus(reason, [&](InputFocus& focus, Change change) {
            if (!focus.is_recovering(effort.generation)) return false;
            focus.cancel(change);
            return true;
        });
        return false;
    };
    const bool is_wanted = parts_.store.read([](const RuntimeRecord& record) {
        return record.shell.anchor().visible && record.shell.shows(input_panel.key);
    });
    if (!is_wanted) return end("input_focus_surface_not_visible");
    // Noted before the page is told, so that its report finds the attempt already on record.
    const bool is_taken =
        change_focus(fmt::format("input_focus_attempt_{}", attempt.number), [&](InputFocus& focus, Change change) {
            return focus.attempt(effort.generation, attempt.number, attempt.manner, change);
        });
    if (!is_taken) return false;

    const Visibility visibility = parts_.desktop.visibility(input_panel.label);
    if (visibility == Visibility::missing) {
        change_focus("input_focus_window_missing", [&](InputFocus& focus, Change change) {
            return focus.give_up(effort.generation, "input_window_missing", change);
        });
        return false;
    }
    if (visibility == Visibility::hidden) return end("input_focus_window_hidden");
    // A failure here does not end the effort: it is logged, the page is asked all the same, and
    // the later attempts still follow.
    if (auto given = give(input_panel.label); !given)
        log::debug(target, "companion input focus attempt requested with native warnings",
                   {{"generation", effort.generation},
                    {"attempt", attempt.number},
                    {"errors", "companion_input_set_focus_failed:" + given.error().text()}});
    // The result may be dropped, because a request that does not arrive leaves the effort open and
    // run() tries again. The page has to send generation and attempt back for take_report().
    static_cast<void>(
        parts_.desktop.tell(input_panel.label, "companion-input-focus-request",
                            Json::object({{"schemaVersion", "tarnivel_companion_input_focus_request_v1"},
                                          {"generation", effort.generation},
                                          {"attempt", attempt.number},
                                          {"maxAttempts", attempts_at.size()},
                                          {"forceForeground", attempt.manner == InputFocus::Manner::forced},
                                          {"reason", effort.reason}})));
    return true;
}

Result<Json> PanelKeyboard::take_report(const Report& report) {
    // Zero means that nothing was ever requested: the counter starts there and is raised before
    // its first use.
    if (report.generation == 0) return fail("companion_input_focus_generation_required");
    // Has to stand before the narrowing to eight bits below, where an attempt of 257 would turn
    // into 1.
    if (report.attempt < 1 || report.attempt > attempts_at.size()) return fail("companion_input_focus_attempt_invalid");
    // The page can believe that it has the focus while its window lacks the keyboard, so only both
    // together count.
    const bool native = parts_.desktop.is_focused(input_panel.label), focused = report.focused && native;
    std::string_view reason = trim(report.reason);
    if (reason.empty())
        reason = focused          ? "renderer_focus_acquired"
                 : report.focused ? "renderer_focus_native_window_missed"
                                  : "renderer_focus_missed";
    const bool accepted = change_focus(reason, [&](InputFocus& focus, Change change) {
        return focus.report(report.generation, static_cast<std::uint8_t>(report.attempt), focused, change);
    });
    // Taken after the change, so the answer shows the state that this report led to.
    Json snapshot = parts_.store.to_json();
    // The order of the last two members matters: the focus state is read from the snapshot before
    // the snapshot is moved away, and a braced list is evaluated from left to right.
    return Json::object({{"schemaVersion", "tarnivel_companion_input_focus_report_v1"},
                         {"success", accepted && focused},
                         {"accepted", accepted},
                         {"generation", report.generation},
                         {"attempt", report.attempt},
                         {"rendererFocused", report.focused},
                         {"nativeFocused", native},
                         {"effectiveFocused", focused},
                         {"focusState", snapshot["windowShell"]["inputFocus"]},
                         {"runtimeSnapshot", std::move(snapshot)}});
}

void PanelKeyboard::leave_input_panel() {
    if (parts_.desktop.visibility(input_panel.label) != Visibility::visible) return;
    // Both values are copied out, as they are used after the read has ended.
    const auto [focus, is_read] = parts_.store.read(
        [](const RuntimeRecord& record) { return std::pair(record.shell.input_focus(), record.shell.is_only_read()); });
    if (is_read) return;  // until its page says that he has done so
    if (focus.generation() == 0 || focus.is_blur_suppressed(parts_.store.now_ms())) return;
    // Two numbers are kept: the token also changes on a cancellation, while the record's
    // generation tells which effort the page was last part of.
    const std::uint64_t token = generation_;
    static_cast<void>(
        parts_.desktop.tell(input_panel.label, "companion-input-blur-hide-request",
                            Json::object({{"schemaVersion", "tarnivel_companion_input_blur_hide_request_v1"},
                                          {"generation", focus.generation()},
                                          {"visibilityEpoch", token},
                                          {"transitionDurationMs", fade_ms},
                                          {"reason", "input_panel_blurred"}})));
    // Waiting and taking the turn are left to a task, so that the user-interface thread is not
    // held up.
    parts_.tasks.start("companion left", [this, token, generation = focus.generation()](const Scope& scope) {
        if (scope.sleep(input_returns_within)) hide_input_panel(token, generation);
    });
}

void PanelKeyboard::hide_input_panel(std::uint64_t token, std::uint64_t generation) {
    const auto turn = begin_turn();
    const bool is_meant = parts_.store.read([&](const RuntimeRecord& record) {
        return record.shell.shows(input_panel.key) && record.shell.anchor().visible &&
               record.shell.input_focus().generation() == generation;
    });
    // Everything is asked anew, since the player may have come back. If the token was 5 and a new
    // request has made the counter 6, the panel stays.
    if (generation_ != token || !is_meant || !is_left(input_panel)) return;
    cancel_input_focus("input_panel_blurred");
    hide_left(input_panel);
}

void PanelKeyboard::leave_menu_panel() {
    if (parts_.desktop.visibility(menu_panel.label) != Visibility::visible) return;
    parts_.tasks.start("companion menu left", [this, token = menu_turns_.load()](const Scope& scope) {
        if (scope.sleep(menu_returns_within)) hide_menu_panel(token);
    });
}

void PanelKeyboard::hide_menu_panel(std::uint64_t token) {
    const auto turn = begin_turn();
    // Besides the token and the window's state, a screen feature can hold the menu open.
    if (menu_turns_ == token && is_left(menu_panel) && !screen_features_hold_menu_panel(parts_.store))
        hide_left(menu_panel);
}

bool PanelKeyboard::is_left(const PanelWindow& panel) const {
    return parts_.desktop.visibility(panel.label) == Visibility::visible && !parts_.desktop.is_focused(panel.label);
}

void PanelKeyboard::hide_left(const PanelWindow& panel) {
    const auto hidden = parts_.desktop.hide(panel.label);
    if (!hidden) log::warn(target, fmt::format("{} blur hide failed", panel.name), {{"error", hidden.error().text()}});
    // The record follows what really happened: if hiding failed, the panel remains recorded as
    // visible, under a reason that says so. The layers are put in order in both cases.
    update_companion_shell_surface(parts_.store, panel.key, {.visible = !hidden, .focusable = true},
                                   fmt::format("{}_{}", panel.key, hidden ? "blurred" : "blur_hide_failed"));
    apply_companion_window_layers(parts_.desktop, parts_.store, fmt::format("{}_blur_reconciled", panel.key));
}

}
