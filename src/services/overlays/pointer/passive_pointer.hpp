#pragma once
#include "platform/system/pointer_hook.hpp"
#include "services/overlays/pointer/drag_controller.hpp"
#include "services/overlays/pointer/hook_figures.hpp"
#include "services/overlays/pointer/hook_lifecycle.hpp"
#include "services/overlays/scoreboard/scoreboard_clicks.hpp"

namespace tarnivel::overlays {

// The surfaces that the main overlay's page last reported.
class SharedSurfaces {
public:
    using Surfaces = std::shared_ptr<const PassiveSurfaces>;  // none when there are none

    bool take(const PassiveSurfaceReport& report, const WorkspaceSetting& made_in, TimePoint now);
    Surfaces get() const;
    std::optional<Surfaces> glance() const;  // without waiting: nothing when somebody else has them just now
    void forget();

private:
    mutable std::mutex mutex_;
    NewestReport<PassiveSurfaceReport> newest_;
};

// During a match the main overlay leaves the mouse to the game. Its few surfaces that can be clicked or dragged get
// their presses from here: the mouse is followed while there is such a surface, and at no other time. One managed
// object.
class PassivePointer {
public:
    explicit PassivePointer(const bridge::ServiceContext& context);

    // A valid report of the main overlay. True when presses on its surfaces are taken from now on.
    Result<bool> follow(const WebWindow& overlay, const PassiveSurfaceReport& report);

    void look_again() { messages_.offer({}); }  // what can be clicked may have changed

    Json passive_mouse_hook_diagnostic() const { return figures_.passive_mouse_hook_diagnostic(); }

    void run(const Scope& scope);  // until the scope ends

private:
    struct Hook;
    using Surfaces = SharedSurfaces::Surfaces;

    std::string_view find_obstacle(const WebWindow& overlay) const;  // why nothing can be clicked; empty when it can
    void log_passive_input_state(std::string_view reason);
    bool passive_surface_still_current(const DragPress& press) const;
    bool is_current(const PassiveSurfaces& surfaces) const;

    void deliver(PointerMessage message);
    void follow_game_button(const GameButton& button);
    bool is_hook_wanted();
    void look_after_hook(bool wanted);
    void install_hook();
    void remove_hook();

    const bridge::ServiceContext context_;
    Clock& clock_;
    SharedSurfaces surfaces_;
    HookFigures figures_;
    WorkspaceDragPointer drag_pointer_;
    Queue<PointerMessage> messages_{128};

    // Of the thread that runs it
    WorkspaceDrags drags_;
    DragController controller_;
    HookLifecycle lifecycle_;
    std::shared_ptr<Hook> hook_;
    struct GamePress {
        ScoreboardRegion region;
        int x = 0, y = 0;
        TimePoint at;
    };
    std::optional<GamePress> game_press_;

    struct Logged {
        std::string reason;
        TimePoint at;
    };
    Guarded<std::optional<Logged>> logged_;
};

// The main overlay's page tells what can be clicked on it.
Result<bool> apply_passive_surfaces(const bridge::ServiceContext& context, const WebWindow& caller,
                                    const PassiveSurfaceReport& report);

// Follows the pointer for overlays that let clicks through, from now to the end of the program.
void start_passive_overlay_pointer(const bridge::ServiceContext& context);

}
