#include "services/overlays/pointer/drag_controller.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::overlays {

namespace {

constexpr Duration longest_press = 30s;

std::optional<WorkspaceDrag> begin_overlay_main_drag(const DragPress&) {
    return missing<"input: drags of whole windows">();
}

}

void DragController::press(const DragPress& press) {
    if (std::exchange(active_, std::nullopt)) parts_.drags.clear_workspace_drag();
    if (!parts_.is_current(press)) return;
    auto drag = press.workspace ? parts_.drags.begin_workspace_drag(*press.workspace, press.x, press.y)
                                : begin_overlay_main_drag(press);
    const TimePoint now = parts_.clock.now();
    if (drag) active_ = Active{press, *std::move(drag), now, now, press.x, press.y};
}

void DragController::release(const DragRelease& release) {
    if (!active_ || active_->press.sequence != release.sequence) return;
    Active active = *std::exchange(active_, std::nullopt);
    if (release.given_up || !is_allowed(active)) return parts_.drags.clear_workspace_drag();
    move(active, release.x, release.y);
    parts_.drags.finish_workspace_drag(active.drag);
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
    if (std::abs(x - active.x) <= 1 && std::abs(y - active.y) <= 1) return;
    parts_.drags.move_workspace_drag(active.drag, x, y);
    active.x = x;
    active.y = y;
}

}
