/*
 * Answers requests about how the figure's window takes the pointer, and drags or shifts that
 * window. A closed switch, or a missing window where one is checked for, gives a JSON answer with
 * success false and a reason, while a failed desktop or policy call comes back as an error.
 * Changes go to the shared policy first, and the store hears of a new mode only once the policy
 * has accepted it.
 */
#include "services/companion/pointer_answers.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "services/companion/window_answers.hpp"

namespace tarnivel::companion {

namespace {

using Visibility = CompanionDesktop::Visibility;
// The furthest that one call may shift the window along either axis, in physical pixels.
constexpr double largest_step = 220;

Json gates() {
    const auto source = companion_native_window_switch();
    // Success only says that the question was answered. Whether the native window is switched on
    // stands in enabled, and a switch that is off shows as an empty text.
    return Json::object({{"success", true},
                         {"enabled", source.has_value()},
                         {"enabledSource", source.value_or("")},
                         {"clickThroughGate", click_through_switch().value_or("")},
                         {"regionHitTestGate", region_hit_test_switch().value_or("")},
                         {"label", pet}});
}

Json closed_gate(std::string_view gate, std::string_view variable) {
    // The gate is the same field that gates() fills. It is empty here because this answer is given
    // only when that switch is off.
    return Json::object({{"success", false},
                         {"enabled", companion_native_window_switch().has_value()},
                         {"reason", "flag_disabled"},
                         {"label", pet},
                         {"requiredFlag", variable},
                         {gate, ""}});
}

Json not_open() { return Json::object({{"success", false}, {"label", pet}, {"reason", "not_open"}}); }

int step(double pixels) {
    // NaN would pass through the clamp, and casting it to int is undefined, so anything not finite
    // becomes 0. Otherwise 2.5 becomes 3, and 300 becomes 220.
    return std::isfinite(pixels) ? static_cast<int>(std::clamp(std::round(pixels), -largest_step, largest_step)) : 0;
}

}

Json AnchorPointer::state() const {
    Json answer = gates();
    const Visibility visibility = desktop.visibility(pet);
    answer.set("exists", visibility != Visibility::missing);
    answer.set("visible", visibility == Visibility::visible);
    return answer;
}

Result<Json> AnchorPointer::set_policy(Wish wish) const {
    // Both switches are checked before anything changes, so a wish for both modes with only one
    // switch on changes nothing.
    if (wish.click_through && !click_through_switch())
        return closed_gate("clickThroughGate", "TARNIVEL_COMPANION_CLICK_THROUGH_ENABLED");
    if (wish.region_hit_test && !region_hit_test_switch())
        return closed_gate("regionHitTestGate", "TARNIVEL_COMPANION_REGION_HIT_TEST_ENABLED");
    if (desktop.visibility(pet) == Visibility::missing) {
        // Without a window the policy is told to forget its state, and the answer still reports
        // the switches along with the failure.
        policy.forget("not_open_restore");
        Json answer = state();
        answer.set("success", false);
        answer.set("reason", "not_open");
        return answer;
    }
    // Regions win when both are wished for. With neither, the window takes the whole pointer
    // again, which needs no switch.
    TRY(wish.region_hit_test ? policy.take_regions()
        : wish.click_through ? policy.let_everything_through()
                             : policy.take_everything("manual_restore"));
    // The store doesn't learn which of the two modes is on, only that one of them is.
    store_shell_pointer_policy(store, wish.region_hit_test || wish.click_through);
    return state();
}

Result<Json> AnchorPointer::update_regions(const Json& payload) const {
    // Absent or not a boolean counts as not forced. The switches are not checked here, only
    // reported in the answer.
    const bool forced = payload["forceInteractive"].as_bool().value_or(false);
    TRY(policy.update({.regions = read_interactive_regions(payload["regions"]),
                       .force_interactive = forced,
                       .reason = text_of(payload["reason"])}));
    Json answer = gates();
    answer.set("forceInteractive", forced);
    return answer;
}

Result<Json> AnchorPointer::start_drag() const {
    if (desktop.visibility(pet) == Visibility::missing) return not_open();
    policy.hold("native_drag_started");
    TRY(in("start companion native window drag", desktop.start_dragging(pet)));
    return Json::object({{"success", true}, {"label", pet}});
}

Result<Json> AnchorPointer::move_by(double x, double y) const {
    if (desktop.visibility(pet) == Visibility::missing) return not_open();
    // Held even if the step turns out to be zero, so a call that moves nothing still counts as
    // handling the window.
    policy.hold();
    const int right = step(x), down = step(y);
    const bool moves = right != 0 || down != 0;
    if (moves) {
        // Steps are physical pixels, but the window is placed in logical units, so they are
        // divided by its scale: at 1.5, a step of 30 moves it by 20.
        const auto window = desktop.placement(pet);
        if (!window) return fail("read companion native window position");
        TRY(in("move companion native window",
               desktop.move(pet, {window->rect.x + right / window->scale, window->rect.y + down / window->scale})));
    }
    // The deltas are the rounded and limited ones, so a wish for 300 reports 220. A zero step is a
    // success with moved false.
    return Json::object({{"success", true}, {"label", pet}, {"moved", moves}, {"deltaX", right}, {"deltaY", down}});
}

}
