/*
 * Holds at most one drag from a press to its release, either of a workspace panel or of the main
 * overlay's window. press starts it, tick moves it along with the pointer, and release brings it
 * to its last place. Sequence numbers tie pointer positions and releases to their press. A drag is
 * given up after 30 seconds, or once its surfaces are no longer current.
 */
#include "services/overlays/pointer/drag_controller.hpp"

namespace tarnivel::overlays {

namespace {

constexpr Duration longest_press = 30s;

}

std::optional<decltype(DragController::Active::drag)> DragController::take_hold(const DragPress& press) const {
    if (press.workspace) return parts_.drags.begin_workspace_drag(*press.workspace, press.x, press.y);
    return parts_.hold_main_overlay(press.x, press.y);
}

void DragController::press(const DragPress& press) {
    if (std::exchange(active_, std::nullopt)) parts_.drags.clear_workspace_drag();
    if (!parts_.is_current(press)) return;
    auto drag = take_hold(press);
    const TimePoint now = parts_.clock.now();
    if (drag) active_ = Active{press, *std::move(drag), now, now, press.x, press.y};
}

void DragController::release(const DragRelease& release) {
    if (!active_ || active_->press.sequence != release.sequence) return;
    Active active = *std::exchange(active_, std::nullopt);
    if (release.given_up || !is_allowed(active)) return parts_.drags.clear_workspace_drag();
    // The pointer may have gone on since the last tick, so the panel is brought to the place of
    // the release before the drag is finished.
    move(active, release.x, release.y);
    if (const auto* const panel = std::get_if<WorkspaceDrag>(&active.drag)) parts_.drags.finish_workspace_drag(*panel);
}

void DragController::tick() {
    if (!active_) return;
    if (!is_allowed(*active_)) {
        active_.reset();
        return parts_.drags.clear_workspace_drag();
    }
    const TimePoint now = parts_.clock.now();
    if (now - active_->moved_at < between_moves) return;
    active_->moved_at = now;
    const auto pointer = parts_.pointer.take();
    if (pointer && pointer->sequence == active_->press.sequence) move(*active_, pointer->x, pointer->y);
}

bool DragController::is_allowed(const Active& active) const {
    return parts_.clock.now() - active.pressed_at < longest_press && parts_.is_current(active.press);
}

void DragController::move(Active& active, int x, int y) {
    // A step of one pixel is left out, but x and y stay as they were, so slow steps add up: from
    // 100, 101 is ignored and 102 moves the panel.
    if (std::abs(x - active.x) <= 1 && std::abs(y - active.y) <= 1) return;
    if (auto* const panel = std::get_if<WorkspaceDrag>(&active.drag))
        parts_.drags.move_workspace_drag(*panel, x, y);
    else
        std::get<MainOverlayDrag>(active.drag).move(x, y);
    active.x = x;
    active.y = y;
}

}
