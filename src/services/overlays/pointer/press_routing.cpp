/*
 * Splits pointer actions between the overlay's surfaces and the game, and queues what follows from
 * them until take_messages fetches it. A press that hits a surface is kept in `press_` with the
 * report it was found in, and later moves are measured by that report even if a newer one has
 * come. A drag begins with the press itself or with the first move that goes far enough. From then
 * on its positions go through the WorkspaceDragPointer, while its start and end go through the
 * queue.
 */
#include "services/overlays/pointer/press_routing.hpp"
#include <algorithm>
#include "base/core/json.hpp"

namespace tarnivel::overlays {

namespace {

constexpr double click_distance = 6;  // in the page's own pixels

bool is_near(LogicalPosition a, LogicalPosition b) {
    // Each axis counts by itself: 6 across and 6 down is still near, 7 across alone is not.
    return std::abs(a.x - b.x) <= click_distance && std::abs(a.y - b.y) <= click_distance;
}

const PassiveSurfaceReport::Rect* find_rect(const std::vector<PassiveSurfaceReport::Rect>& rects,
                                            LogicalPosition point) {
    const auto found = std::ranges::find_if(rects, [&](const auto& rect) { return contains(rect, point); });
    return found == rects.end() ? nullptr : &*found;
}

}

Json SurfaceEvent::to_json() const {
    static constexpr std::string_view kinds[] = {"down", "up", "wheel"};
    Json json =
        Json::object({{"kind", kinds[static_cast<int>(kind)]}, {"id", surface}, {"x", point.x}, {"y", point.y}});
    if (kind == Kind::up) json.set("click", is_click);
    if (kind == Kind::wheel) json.set("delta", wheel);
    return json;
}

bool PressRouting::route(const PointerAction& action, const Surfaces& surfaces) {
    using enum PointerAction::Kind;
    // This is only noted for others: `press_` stays as it is, and the action isn't kept from the
    // game.
    if (action.passed_on) {
        messages_.push_back(GameButton{action.kind == press, action.x, action.y, action.other_button_down});
        return false;
    }
    switch (action.kind) {
        case press:
            return pressed(action, surfaces);
        case wheel:
            return turned(action, surfaces);
        case release:
            released(action, surfaces);
            return true;
        case move:
            break;
    }
    if (!press_) return !action.other_button_down && find_hit(action, surfaces);
    moved(action);
    return true;
}

// The pointers in a Hit lead into the report behind `surfaces`, so a Hit may not outlive it; Press
// holds the shared pointer for that reason.
std::optional<PressRouting::Hit> PressRouting::find_hit(const PointerAction& action, const Surfaces& surfaces) {
    if (!surfaces) return {};
    const LogicalPosition point = page_position(*surfaces, action.x, action.y);
    const auto* const surface = passive_surface_hit(*surfaces, point, action.kind != PointerAction::Kind::wheel);
    if (!surface) return {};
    // Where both kinds of action overlap the drag action wins, and it alone lets a press turn into
    // a drag later.
    const Rect* const drag_action = find_rect(surface->drag_actions, point);
    return Hit{surface, drag_action ? drag_action : find_rect(surface->actions, point), drag_action != nullptr, point};
}

bool PressRouting::pressed(const PointerAction& action, const Surfaces& surfaces) {
    const auto hit = action.other_button_down ? std::nullopt : find_hit(action, surfaces);
    if (!hit) {
        messages_.push_back(GameButton{true, action.x, action.y, action.other_button_down});
        return false;
    }
    press_ = Press{surfaces, *hit, action.x, action.y};
    tell(SurfaceEvent::Kind::down, *hit);
    // On a surface not marked `drag`, a press beside a panel's actions drags at once, one on a
    // drag action waits for the pointer to move on, and one on a plain action never drags.
    const bool moves_at_once = hit->surface->drag || (hit->surface->workspace && !hit->action);
    if (moves_at_once) begin_drag();
    return true;
}

void PressRouting::moved(const PointerAction& action) {
    if (!press_->drag) {
        const LogicalPosition point = page_position(*press_->surfaces, action.x, action.y);
        // Pressed at a page x of 100, a move to 106 changes nothing, while 107 ends the press and
        // starts the drag.
        if (!press_->hit.may_become_drag || is_near(point, press_->hit.point)) return;
        tell(SurfaceEvent::Kind::up, press_->hit);  // no click has come of it
        begin_drag();
    }
    drag_pointer_.publish_workspace_drag_pointer({press_->drag, action.x, action.y});
}

void PressRouting::released(const PointerAction& action, const Surfaces& surfaces) {
    if (!press_) return;
    // The press is taken out before anything else, so none of the returns below can leave it
    // behind.
    Press press = *std::exchange(press_, std::nullopt);
    if (press.drag) messages_.push_back(DragRelease{press.drag, action.x, action.y, action.other_button_down});
    if (press.drag && press.hit.may_become_drag) return;  // its "up" was told when it became one

    const auto now = find_hit(action, surfaces);
    // Rectangles are compared by value, as the two hits may come from different reports. A surface
    // or action that has shifted since the press therefore gives no click.
    const auto action_of = [](const Hit& hit) { return hit.action ? *hit.action : hit.surface->rect; };
    const bool is_click = !press.drag && !action.other_button_down && now &&
                          now->surface->id == press.hit.surface->id && action_of(*now) == action_of(press.hit) &&
                          is_near(now->point, press.hit.point);
    // The point may change only now, since the check above still needed the place of the press.
    press.hit.point = page_position(*press.surfaces, action.x, action.y);
    tell(SurfaceEvent::Kind::up, press.hit, is_click);
}

bool PressRouting::turned(const PointerAction& action, const Surfaces& surfaces) {
    const auto hit = action.other_button_down ? std::nullopt : find_hit(action, surfaces);
    if (hit) tell(SurfaceEvent::Kind::wheel, *hit, false, action.wheel);
    return hit.has_value();
}

void PressRouting::begin_drag() {
    // A sequence of 0 reads as "not dragging" wherever `drag` is tested.
    press_->drag = drag_pointer_.next_workspace_drag_sequence();
    // The place sent is that of the press, so a drag that began late still counts from where the
    // pointer took hold.
    messages_.push_back(DragPress{press_->drag, press_->surfaces->report.session, press_->surfaces->made_in,
                                  press_->hit.surface->workspace, press_->x, press_->y});
}

void PressRouting::tell(SurfaceEvent::Kind kind, const Hit& hit, bool is_click, int wheel) {
    messages_.push_back(SurfaceEvent{kind, hit.surface->id, hit.point, is_click, wheel});
}

}
