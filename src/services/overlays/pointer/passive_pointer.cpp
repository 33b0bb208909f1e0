/*
 * Gives clicks and drags to the main overlay's surfaces while the window itself lets the mouse
 * through. The page's reports are stored in SharedSurfaces, where the hook's thread looks them up
 * to decide on a mouse action, and that thread queues messages about what happened. A worker
 * thread in run takes the messages, moves the drags, installs and removes the hook, and follows
 * clicks on the game's scoreboard. An empty message just wakes the worker, so that changed
 * surfaces count at once.
 */
#include "services/overlays/pointer/passive_pointer.hpp"
#include "base/core/failures.hpp"
#include "base/core/log.hpp"
#include "platform/system/thread_priority.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/overlays/content/game_gates.hpp"
#include "services/overlays/content/labels.hpp"
#include "services/overlays/windows/window_drag.hpp"
#include "services/overlays/windows/workspace_reports.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::overlays {

namespace {

constexpr log::Target target{"tarnivel_app_lib::overlays::passive_input"};
constexpr Duration between_checks = 100ms, between_logs = 15s;
constexpr int click_distance = 12;  // on the game, in pixels of the screen

// Stands between the mouse and the game.
class SurfaceGuard : public PointerGuard {
public:
    SurfaceGuard(const SharedSurfaces& surfaces, WorkspaceDragPointer& drag_pointer, Queue<PointerMessage>& messages,
                 HookFigures& figures)
        : surfaces_(surfaces), messages_(messages), figures_(figures), routing_(drag_pointer) {}

    // The routing is used on the hook's thread while the worker asks this, so the answer is a
    // separate atomic copy.
    bool owns_press() const { return owns_press_; }

    bool keeps(const PointerAction& action) override {
        asked_at_ = figures_.clock.now();
        // The mouse waits for this decision, so a busy lock isn't waited for. Busy, out-of-date
        // and absent surfaces all reach the routing as the same null pointer.
        auto surfaces = surfaces_.glance();
        if (!surfaces) ++figures_.snapshot_contention;
        if (surfaces && *surfaces && !(*surfaces)->is_fresh(asked_at_)) surfaces.reset();
        const bool kept = routing_.route(action, surfaces.value_or(nullptr));
        owns_press_ = routing_.owns_press();
        if (action.kind != PointerAction::Kind::move) {
            ++figures_.edges;
            if (kept) ++figures_.suppressed_edges;
        }
        decided_at_ = figures_.clock.now();
        return kept;
    }

    void answered() override {
        const TimePoint now = figures_.clock.now();
        // Uses the times that keeps left for the same action. Asked at 0, decided at 30 and
        // answered at 80 microseconds give 30 for the routing, 50 for the next hook and 80 for the
        // minute.
        figures_.routing.record_hook_latency(decided_at_ - asked_at_, figures_.clock);
        figures_.next_hook.record_hook_latency(now - decided_at_, figures_.clock);
        figures_.minutes.record_hook_callback_minute(now - asked_at_);
        // Messages wait until the mouse has its answer, and only those that the queue accepts are
        // counted.
        for (PointerMessage& message : routing_.take_messages())
            if (messages_.offer(std::move(message))) ++figures_.queued_events;
    }

private:
    const SharedSurfaces& surfaces_;
    Queue<PointerMessage>& messages_;
    HookFigures& figures_;
    PressRouting routing_;
    std::atomic<bool> owns_press_{false};
    TimePoint asked_at_, decided_at_;
};

}

bool SharedSurfaces::take(const PassiveSurfaceReport& report, const WorkspaceSetting& made_in, TimePoint now) {
    const std::lock_guard lock(mutex_);
    return newest_.take(report, made_in, now);
}

SharedSurfaces::Surfaces SharedSurfaces::get() const {
    const std::lock_guard lock(mutex_);
    return newest_.get();
}

std::optional<SharedSurfaces::Surfaces> SharedSurfaces::glance() const {
    const std::unique_lock lock(mutex_, std::try_to_lock);
    // An empty optional means that the lock was busy; a null pointer inside it means that there
    // are no surfaces.
    return lock ? std::optional(newest_.get()) : std::nullopt;
}

void SharedSurfaces::forget() {
    const std::lock_guard lock(mutex_);
    newest_.forget();
}

struct PassivePointer::Hook {
    std::unique_ptr<PointerHook> mouse;
    SurfaceGuard guard;
    Task task;
};

// The controller gets references to other members and callbacks that hold this, so the object has
// to stay where it was built, and those members are declared before the controller.
PassivePointer::PassivePointer(const bridge::ServiceContext& context)
    : context_(context),
      clock_(context.bridge.clock()),
      figures_(clock_),
      drags_(context),
      controller_(
          {drags_, drag_pointer_, clock_,
           [this](const DragPress& press) { return passive_surface_still_current(press); },
           [this](int x, int y) { return MainOverlayDrag::begin_overlay_main_drag(context_, x, y, "left_title"); }}) {}

// --- What can be clicked ---

Result<bool> apply_passive_surfaces(const bridge::ServiceContext& context, const WebWindow& caller,
                                    const PassiveSurfaceReport& report) {
    if (caller.label() != main_overlay) return fail("overlay_main_only");
    if (!validate_passive_surfaces(report)) return fail("invalid_passive_surfaces");
    auto* const pointer = context.application.managed().find<PassivePointer>();
    return pointer ? pointer->follow(caller, report) : false;
}

Result<bool> PassivePointer::follow(const WebWindow& overlay, const PassiveSurfaceReport& report) {
    const std::string_view obstacle = find_obstacle(overlay);
    if (obstacle.empty()) TRY(overlay.native_handle());
    const auto made_in = obstacle.empty() ? current_workspace_setting(context_, overlay) : std::nullopt;
    // Without a known workspace setting the old surfaces mustn't stay clickable. They are
    // forgotten, and the worker is woken to see whether the hook is still wanted.
    if (!made_in) {
        log_passive_input_state(obstacle.empty() ? "geometry_unavailable" : obstacle);
        surfaces_.forget();
        messages_.offer({});
        return false;
    }

    const bool is_ready = figures_.is_registered;
    if (!report.renew_only)
        log_passive_input_state(report.surfaces.empty() ? "no_surfaces" : is_ready ? "ready" : "hook_pending");
    const bool is_taken = surfaces_.take(report, *made_in, clock_.now());
    if (is_taken) messages_.offer({});
    // With the hook in place, a full report that take turns down still gives true, but a renewal
    // that is turned down gives false. Without the hook the answer is false, even when the
    // surfaces were taken.
    return is_ready && (is_taken || !report.renew_only);
}

// The first obstacle found is the one reported. The texts are literals, so the view stays valid
// after the return.
std::string_view PassivePointer::find_obstacle(const WebWindow& overlay) const {
    if (!figures_.is_working) return "hook_unavailable";
    if (!is_overlay_game_in_progress(context_.bridge)) return "scene_inactive";
    if (!settings::is_runtime_authenticated(context_.settings)) return "auth_required";
    if (!overlay.is_visible().value_or(false)) return "surface_hidden";
    if (!in_game_tracked_window(context_.settings, context_.bridge)) return "game_not_foreground";
    if (!overlay.is_click_through().value_or(false)) return "native_style_not_passive";
    return {};
}

void PassivePointer::log_passive_input_state(std::string_view reason) {
    {
        const auto logged = logged_.lock();
        // The same reason is logged again only after 15 seconds, a different one at once. The lock
        // is left before the log is written.
        if (*logged && (*logged)->reason == reason && clock_.now() - (*logged)->at < between_logs) return;
        *logged = Logged{std::string(reason), clock_.now()};
    }
    log::info(target, "passive overlay input state",
              {{"reason", reason},
               {"hook_ready", figures_.is_registered.load()},
               {"physical_edges", figures_.edges.load()},
               {"suppressed_edges", figures_.suppressed_edges.load()},
               {"queued_events", figures_.queued_events.load()},
               {"snapshot_contention", figures_.snapshot_contention.load()}});
}

bool PassivePointer::is_current(const PassiveSurfaces& surfaces) const {
    const auto overlay = context_.application.window(main_overlay);
    return surfaces.is_fresh(clock_.now()) && overlay &&
           current_workspace_setting(context_, *overlay) == surfaces.made_in;
}

bool PassivePointer::passive_surface_still_current(const DragPress& press) const {
    const Surfaces surfaces = surfaces_.get();
    // The surfaces themselves may have been reported anew since the press; what has to match is
    // the session and the workspace setting.
    return surfaces && surfaces->report.session == press.session && surfaces->made_in == press.made_in &&
           is_current(*surfaces);
}

// --- Whether the mouse is followed ---

bool PassivePointer::is_hook_wanted() {
    const Surfaces surfaces = surfaces_.get();
    const bool can_be_clicked = surfaces && is_current(*surfaces);
    // The hook itself asks nobody whether the match is still looked at.
    if (surfaces && !can_be_clicked) surfaces_.forget();
    // can_be_clicked is false for a null pointer, so surfaces is read only when it's there. A
    // report without surfaces doesn't call for a hook, but a scoreboard region does.
    return (can_be_clicked && !surfaces->report.surfaces.empty()) || active_scoreboard_flash_region(context_.bridge);
}

void PassivePointer::look_after_hook(bool wanted) {
    const TimePoint now = clock_.now();
    // A task that ended by itself counts as a failed hook. It's cleared before the decision, which
    // then sees nothing installed and, if the wish is unchanged, waits out the pause.
    if (hook_ && !hook_->task.running()) {
        remove_hook();
        ++figures_.registration_failures;
        lifecycle_.record_hook_request_failure(now);
    }
    using enum HookLifecycle::Action;
    const auto action =
        lifecycle_.decide_hook_request(wanted, hook_ != nullptr, hook_ && hook_->guard.owns_press(), now);
    figures_.is_draining = action == hold;
    if (action == install) install_hook();
    if (action == remove) remove_hook();
}

void PassivePointer::install_hook() {
    const auto refuse = [&](std::string_view reason) {
        ++figures_.registration_failures;
        lifecycle_.record_hook_request_failure(clock_.now());
        log::warn(target, "the mouse can't be followed; all clicks go to the game", {{"error", reason}});
    };
    auto mouse = PointerHook::open();
    if (!mouse) return refuse(mouse.error().text());
    std::shared_ptr<Hook> hook(new Hook{*std::move(mouse), {surfaces_, drag_pointer_, messages_, figures_}, {}});
    try {
        // The task gets a plain pointer, since a shared one would let the hook be kept alive by
        // its own task. The pointer stays valid because remove_hook joins the task before it lets
        // go of the hook.
        hook->task = context_.tasks.start("overlay-pointer-hook", [this, hook = hook.get()](const Scope& scope) {
            const TimeCriticalThread first;
            figures_.is_time_critical = first.is_granted();
            if (auto served = hook->mouse->serve(scope, hook->guard); !served)
                log::warn(target, "the mouse isn't followed any more", {{"error", served.error().text()}});
        });
    } catch (const std::system_error& no_thread) {
        // hook_ is still empty here, so a missing thread is tried again later just like a mouse
        // that couldn't be opened.
        return refuse(no_thread.what());
    }
    hook_ = std::move(hook);
    lifecycle_.record_hook_request_success();
    figures_.registered();
}

void PassivePointer::remove_hook() {
    // Needs a hook. Its thread uses the mouse and the guard until join returns, so the reset has
    // to come last.
    hook_->task.request_stop();
    hook_->task.join();
    hook_.reset();
    figures_.removed();
}

// --- What the mouse has done ---

void PassivePointer::run(const Scope& scope) {
    figures_.is_working = true;
    const AtExit end([&] {
        // Cleared first, so that follow turns new reports down while the hook's thread is being
        // joined.
        figures_.is_working = false;
        if (hook_) remove_hook();
    });
    while (!scope.stopping()) {
        const bool wanted = is_hook_wanted();
        look_after_hook(wanted);
        controller_.tick();
        drags_.check_workspace_drag();

        const bool may_change = wanted || hook_ || drags_.is_dragging();
        // An active drag gets a round at least every 16 ms; a wanted or installed hook gets one
        // every 100 ms. Otherwise the thread sleeps until a message or the stop, so new surfaces
        // are noticed only if a message follows them.
        const Scope pause = controller_.workspace_drag_active() ? scope.within(DragController::between_moves)
                            : may_change                        ? scope.within(between_checks)
                                                                : scope;
        if (auto message = messages_.pop(pause)) deliver(*std::move(message));
    }
}

void PassivePointer::deliver(PointerMessage message) {
    struct Deliver {
        PassivePointer& pointer;
        // The surfaces may have changed while the pointer rests.
        void operator()(std::monostate) const {
            if (pointer.hook_) pointer.hook_->mouse->look_again();
        }
        void operator()(const SurfaceEvent& event) const {
            bridge::emit_to_overlay_main(pointer.context_.application, "overlay-passive-pointer", event.to_json());
        }
        void operator()(const DragPress& press) const { pointer.controller_.press(press); }
        void operator()(const DragRelease& release) const { pointer.controller_.release(release); }
        void operator()(const GameButton& button) const { pointer.follow_game_button(button); }
    };
    std::visit(Deliver{*this}, message);
}

// A click on the scoreboard makes the game say something that is worth reading.
void PassivePointer::follow_game_button(const GameButton& button) {
    // Taken out at each button event, so a press can be paired only with the very next one.
    const auto press = std::exchange(game_press_, std::nullopt);
    const auto region = active_scoreboard_flash_region(context_.bridge);
    if (!region) return;
    if (button.is_press) {
        if (button.other_button_down || !contains_point(region->place, button.x, button.y)) return;
        game_press_ = GamePress{*region, button.x, button.y, clock_.now()};
        return submit_scoreboard_pointer_event({region->game_window, game_press_->at, {}});
    }
    // On either axis, from a press at 500 a release at 512 still counts and one at 513 doesn't.
    // The event carries the time of the press, as the first one did.
    if (press && press->region.game_id == region->game_id && std::abs(button.x - press->x) <= click_distance &&
        std::abs(button.y - press->y) <= click_distance)
        submit_scoreboard_pointer_event(
            {region->game_window, press->at, ScoreboardPointerEvent::Point{button.x, button.y}});
}

void start_passive_overlay_pointer(const bridge::ServiceContext& context) {
    auto pointer = std::make_shared<PassivePointer>(context);
    if (!context.application.managed().manage(pointer)) return;
    start_scoreboard_flash_worker(context);
    try {
        // The task shares ownership, so the object lives as long as run needs it. If no thread can
        // be started, is_working stays false and follow finds the hook unavailable.
        context.tasks.start("overlay-pointer-events", [pointer](const Scope& scope) { pointer->run(scope); });
    } catch (const std::system_error& no_thread) {
        log::error(target, "the mouse can't be followed; all clicks go to the game", {{"error", no_thread.what()}});
    }
}

}
