/*
 * Compares the wanted overlay labels with what the desktop reports, and hides, keeps or restores
 * their windows. A pass forgets the records of labels no longer wanted, hides their windows, sends
 * each wanted label to keep_visible or restore, and at the end brings visible_ in line with the
 * desktop. states_ holds a label's target and failed attempts, while visible_ tells a window that
 * was shown before from one that is new. Reapplying first reveals the windows already visible and
 * then runs the same pass.
 */
#include "services/overlays/orchestrator/enforcement.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/log.hpp"
#include "services/bridge/draft_session.hpp"
#include "services/overlays/content/overlay_state.hpp"
#include "services/overlays/places/mayhem_surfaces.hpp"
#include "services/overlays/windows/window_factory.hpp"

namespace tarnivel::overlays {

namespace {

using Visibility = OverlayDesktop::Visibility;

constexpr log::Target target{"tarnivel_app_lib::overlays::orchestrator"};
constexpr Duration pauses[] = {250ms, 1000ms, 3000ms};  // after the first three failures; after the fourth it rests
constexpr std::string_view with_own_life[] = {"overlay-main", "overlay-build", "overlay-economy"};

// Clamping comes before the cast, since casting a double outside the range of int is undefined.
// NaN would pass through the clamp, so it is turned into 0 first.
int saturated(double value) {
    constexpr double limit = std::numeric_limits<int>::max();
    return std::isnan(value) ? 0 : static_cast<int>(std::clamp(std::round(value), -limit, limit));
}

// Width and height are at least one pixel: 0.3 units at scale 1 round to 0 and become 1.
Bounds physical(const LogicalRect& rect, double scale) {
    return {saturated(rect.x * scale), saturated(rect.y * scale), std::max(saturated(rect.width * scale), 1),
            std::max(saturated(rect.height * scale), 1)};
}

}

bool OverlayEnforcement::Target::is_same_as(const Target& other) const {
    // Once both are known to have bounds or both to have none, the other's bounds may be read
    // below.
    if (eligible != other.eligible || bounds.has_value() != other.bounds.has_value()) return false;
    return !bounds || rects_nearly_equal(*bounds, *other.bounds);
}

bool OverlayEnforcement::is_wanted(std::string_view label, const LabelSet& desired) const {
    return desired.contains(label) && !bridge_.area<OverlayState>().lock()->manually_hidden_overlays.contains(label);
}

// Goes through the managed labels rather than the desired ones, so that a visible window nobody
// asked for is found too.
void OverlayEnforcement::hide_unwanted(const LabelSet& desired) {
    for (const std::string_view label : managed_overlay_labels)
        if (!is_wanted(label, desired) && desktop_.overlay_visibility_state(label) == Visibility::visible)
            reveal_.hide_overlay_by_label(label);
}

void OverlayEnforcement::reapply_overlay_visibility(GamePhase phase, const LabelSet& desired) {
    hide_unwanted(desired);
    std::erase_if(visible_, [&](const std::string& label) { return !is_wanted(label, desired); });
    // Hidden and missing windows are left to the pass below, which keeps to the pauses between
    // attempts.
    for (const std::string& label : desired)
        if (is_wanted(label, desired) && desktop_.overlay_visibility_state(label) == Visibility::visible)
            reveal_.reveal_overlay_window(label, phase);
    enforce_desired_overlay_visibility(phase, desired);
}

void OverlayEnforcement::enforce_desired_overlay_visibility(GamePhase phase, const LabelSet& desired) {
    // A label that is wanted again later starts with no failed attempts.
    std::erase_if(states_, [&](const auto& entry) { return !is_wanted(entry.first, desired); });
    hide_unwanted(desired);
    for (const std::string& label : desired) {
        if (!is_wanted(label, desired)) continue;
        OverlayEnforcementState& state = states_[label];
        const Target now = find_target(label, phase);
        // A new target resets attempts, pause and told together, so an overlay that had run out of
        // attempts gets four more.
        if (!state.target || !state.target->is_same_as(now)) state = {.target = now};
        if (desktop_.overlay_visibility_state(label) == Visibility::visible)
            keep_visible(label, state);
        else
            restore(label, phase, state);
    }
    finish_overlay_enforcement(desired);
}

OverlayEnforcement::Target OverlayEnforcement::find_target(std::string_view label, GamePhase phase) {
    Target found;
    const auto rect = reveal_.place_of(label, phase);
    const auto window = desktop_.placement(label);
    // Without a window the scale is taken as 1. When one then appears at scale 1.5, a width of 400
    // becomes 600 pixels, which counts as a new target.
    if (rect) found.bounds = physical(*rect, window ? std::max(window->scale, 0.1) : 1);
    if (label != "overlay-mayhem") return found;

    const Json data = bridge::mayhem_overlay_data(bridge_);
    // A stored position is already in pixels and replaces the computed one, but only if the
    // overlay has a place at all.
    if (const auto exact = stored_mayhem_overlay_position(data); exact && rect) found.bounds = exact;
    found.eligible =
        desktop_.overlay_visibility_state(label) == Visibility::visible || mayhem_overlay_should_show(data);
    return found;
}

// A window whose mouse policy can't be applied isn't left on the screen. The attempts are reset
// before that is known, so such a failure counts as the first and the next try waits 250 ms.
void OverlayEnforcement::keep_visible(std::string_view label, OverlayEnforcementState& state) {
    state.attempts = 0;
    state.next_attempt_at.reset();
    state.told = false;
    const bool main_ignored = bridge_.area<OverlayState>().lock()->overlay_main_mouse_ignored;
    if (auto applied = desktop_.apply_overlay_mouse_policy(label, overlay_mouse_policy_for(label, true, main_ignored));
        !applied) {
        log::warn(target, "orchestrator: visible input policy failed",
                  {{"label", label}, {"error", applied.error().text()}});
        static_cast<void>(desktop_.hide_if_visible(label));
        visible_.erase(std::string(label));
        return count_failed_attempt(state);
    }
    visible_.emplace(label);
    desktop_.reassert_overlay_topmost(label);
}

void OverlayEnforcement::restore(std::string_view label, GamePhase phase, OverlayEnforcementState& state) {
    if (!state.target->bounds || !state.target->eligible || state.attempts > int(std::size(pauses))) return;
    if (state.next_attempt_at && bridge_.clock().now() < *state.next_attempt_at) return;

    // Only a window that was seen shown and still exists appears again; a missing one appears
    // anew.
    const bool was_hidden = visible_.contains(label) && desktop_.overlay_visibility_state(label) == Visibility::hidden;
    // Logged once for a round of attempts: told stays true while the window isn't shown, and is
    // reset by an outcome or a new target.
    if (!std::exchange(state.told, true))
        log::info(target,
                  was_hidden ? "orchestrator: desired overlay hidden, restoring visibility"
                             : "orchestrator: desired overlay missing or newly hidden, restoring visibility",
                  {{"label", label}, {"phase", game_phase_label(phase)}});
    using Appearance = OverlayReveal::Appearance;
    const auto outcome = reveal_.reveal_overlay_window(label, phase, was_hidden ? Appearance::again : Appearance::anew);
    // This outcome isn't a failure. It uses up no attempt and sets no pause, so the next pass may
    // ask again.
    if (outcome == RevealOutcome::not_shown) return;

    state.told = false;
    // The reveal's own word isn't enough; the desktop must also report the window as visible.
    if (outcome == RevealOutcome::shown && desktop_.overlay_visibility_state(label) == Visibility::visible) {
        visible_.emplace(label);
        state.attempts = 0;
        state.next_attempt_at.reset();
    } else {
        visible_.erase(std::string(label));
        count_failed_attempt(state);
    }
}

void OverlayEnforcement::count_failed_attempt(OverlayEnforcementState& state) {
    // The count is read before it is raised. The first failure reads 0 and waits 250 ms, the third
    // reads 2 and waits 3000 ms. The fourth reads 3 and gets no pause, but leaves attempts at 4,
    // which restore turns away.
    const std::size_t failures = static_cast<std::size_t>(state.attempts++);
    state.next_attempt_at.reset();
    if (failures < std::size(pauses)) state.next_attempt_at = bridge_.clock().now() + pauses[failures];
}

void OverlayEnforcement::finish_overlay_enforcement(const LabelSet& desired) {
    for (const std::string& label : desired) {
        const auto now = desktop_.overlay_visibility_state(label);
        const bool is_visible = is_wanted(label, desired) && now == Visibility::visible;
        // visible_ still holds the earlier view here, so the comparison must come before the
        // update below.
        if (is_visible != visible_.contains(label) && now != Visibility::missing && is_wanted(label, desired) &&
            std::ranges::find(with_own_life, label) != std::end(with_own_life))
            log::info(target, "overlay native visibility changed", {{"label", label}, {"native_visible", is_visible}});
        if (is_visible)
            visible_.insert(label);
        else
            visible_.erase(label);
    }
}

}
