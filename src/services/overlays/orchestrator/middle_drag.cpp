/*
 * Carries one overlay along with the pointer, on a task of its own, while the game is in front.
 * The button calls begin(), which reads the pointer and starts run(); wheel turns, release and
 * cancel travel to that task as steps through a queue. The task reads the pointer itself and
 * passes moves and scales to a HeldOverlay, whose three kinds adapt the build overlay, a workspace
 * panel and the main overlay to one interface. A drag ends in finish() only after a kept step;
 * otherwise it ends in give_up().
 */
#include "services/overlays/orchestrator/middle_drag.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/game_window.hpp"
#include "services/overlays/content/build_preferences.hpp"
#include "services/overlays/content/game_gates.hpp"
#include "services/overlays/orchestrator/build_gesture.hpp"
#include "services/overlays/orchestrator/overlay_windows.hpp"
#include "services/overlays/pointer/main_overlay_drag.hpp"
#include "services/overlays/pointer/workspace_drag.hpp"

namespace tarnivel::overlays {

namespace {

// The longest wait for a step: with none queued the loop still reads the pointer about 62 times a
// second (1000 / 16).
constexpr Duration between_moves = 16ms;

class HeldBuildOverlay : public HeldOverlay {
public:
    // The preferences are held by reference and have to outlive the drag; the gestures are shared,
    // so the drag itself keeps them alive.
    HeldBuildOverlay(std::shared_ptr<BuildGestures> gestures, BuildPreferences& preferences,
                     BuildOverlayGesture gesture)
        : gestures_(std::move(gestures)), preferences_(preferences), gesture_(std::move(gesture)) {}
    bool move(int x, int y) override { return gestures_->move_build_overlay_gesture(gesture_, x, y); }
    bool scale(int x, int y, int wheel) override {
        return gestures_->zoom_build_overlay_gesture(gesture_, x, y, wheel);
    }
    void finish() override { gestures_->end_build_overlay_gesture(gesture_); }
    void give_up() override { preferences_.clear_build_overlay_preview(); }
    bool is_build_overlay() const override { return true; }

private:
    const std::shared_ptr<BuildGestures> gestures_;
    BuildPreferences& preferences_;
    BuildOverlayGesture gesture_;
};

class HeldPanel : public HeldOverlay {
public:
    HeldPanel(std::shared_ptr<WorkspaceDrags> drags, WorkspaceDrag drag)
        : drags_(std::move(drags)), drag_(std::move(drag)) {}
    bool move(int x, int y) override { return drags_->move_workspace_drag(drag_, x, y); }
    bool scale(int x, int y, int wheel) override { return drags_->scale_workspace_drag(drag_, x, y, wheel); }
    void finish() override { drags_->finish_workspace_drag(drag_); }
    void give_up() override { drags_->clear_workspace_drag(); }

private:
    const std::shared_ptr<WorkspaceDrags> drags_;
    WorkspaceDrag drag_;
};

// Each move has placed the window already.
class HeldMainOverlay : public HeldOverlay {
public:
    explicit HeldMainOverlay(const MainOverlayDrag& drag) : drag_(drag) {}
    bool move(int x, int y) override { return drag_.move(x, y); }
    bool scale(int x, int y, int wheel) override { return drag_.scale(x, y, wheel); }
    void finish() override {}
    void give_up() override {}

private:
    MainOverlayDrag drag_;
};

}

MiddleDrag::Parts MiddleDrag::parts_of(const bridge::ServiceContext& context) {
    const auto desktop = std::make_shared<const OverlayWindows>(context);
    auto& preferences = context.application.managed().get<BuildPreferences>();
    // The gestures are built on *desktop, so the deleter holds a share of it: the desktop can't go
    // before the gestures are deleted, however long a drag keeps them.
    const std::shared_ptr<BuildGestures> build(
        new BuildGestures({*desktop, context.bridge, context.settings, preferences}),
        [desktop](const BuildGestures* gestures) { delete gestures; });
    const auto panels = std::make_shared<WorkspaceDrags>(context);
    return {.tasks = context.tasks,
            .read_pointer = watch_pointer(),
            .is_game_in_front = [&state = context.bridge] { return bridge::is_league_game_process(state); },
            .take_hold = [&context, &preferences, build, panels](int x, int y) -> std::unique_ptr<HeldOverlay> {
                if (auto gesture = build->begin_build_overlay_gesture(x, y))
                    return std::make_unique<HeldBuildOverlay>(build, preferences, *std::move(gesture));
                if (auto drag = panels->begin_workspace_drag_anywhere(x, y))
                    return std::make_unique<HeldPanel>(panels, *std::move(drag));
                // While a game is in progress a point outside the build overlay and the panels
                // holds nothing, so the main overlay stays put.
                if (is_overlay_game_in_progress(context.bridge)) return nullptr;
                const auto drag = MainOverlayDrag::begin_overlay_main_drag(context, x, y, "middle");
                return drag ? std::make_unique<HeldMainOverlay>(*drag) : nullptr;
            }};
}

void MiddleDrag::begin() {
    const auto pointer = parts_.read_pointer();  // at once, for the mouse moves on
    if (!pointer || task_.running() || !parts_.is_game_in_front()) return;
    // A new queue for each drag: a release that came after the last drag had broken off stays in
    // the old queue and can't end this one.
    steps_ = std::make_shared<Steps>();
    // The task has its own share of the queue, but only a bare pointer to this object, which must
    // therefore outlive it.
    task_ = parts_.tasks.start("overlay-middle-drag",
                               [this, steps = steps_, pointer](const Scope& scope) { run(scope, *steps, *pointer); });
}

void MiddleDrag::tell(const Step& step) {
    // Without a running drag the step is dropped, so a wheel turn or a release on its own does
    // nothing.
    if (steps_ && task_.running()) steps_->offer(step);
}

void MiddleDrag::run(const Scope& scope, Steps& steps, PointerState pointer) const {
    const auto held = parts_.take_hold(pointer.x, pointer.y);
    if (!held) return;
    while (!scope.stopping()) {
        // A wait that runs out gives an empty step, wheel 0 and no end, which just follows the
        // pointer.
        const Step step = steps.pop(scope.within(between_moves)).value_or(Step());
        const auto now = parts_.read_pointer();
        if (!now || !parts_.is_game_in_front()) break;
        const bool has_moved = now->x != pointer.x || now->y != pointer.y;
        pointer = *now;
        // Giving up comes before the move, so the last stretch isn't applied first. A wish to
        // leave the build overlay doesn't end the drag of anything else.
        if (step.end == End::given_up || (step.end == End::given_up_build && held->is_build_overlay())) break;
        // A kept step is still moved to the final pointer position before it finishes. From (100,
        // 200) to (103, 200) with wheel 1 and kept, the order is move, scale, finish; if the move
        // fails, the drag is given up instead.
        if (has_moved && !held->move(now->x, now->y)) break;
        if (step.wheel != 0 && !held->scale(now->x, now->y, step.wheel)) break;
        if (step.end == End::kept) return held->finish();
    }
    // Reached by each break and when the program stops the task.
    held->give_up();
}

}
