#pragma once
#include <variant>
#include "platform/system/pointer_hook.hpp"
#include "services/overlays/places/panel_motion.hpp"
#include "services/overlays/pointer/passive_surfaces.hpp"

namespace tarnivel::overlays {

// For the main overlay's page: what was done to one of its surfaces.
struct SurfaceEvent {
    enum class Kind { down, up, wheel };
    Kind kind = Kind::down;
    std::string surface;
    LogicalPosition point;  // in the page's own pixels
    bool is_click = false;  // of an "up"
    int wheel = 0;

    Json to_json() const;
};

// A press that moves something. The newest move after it is in the `WorkspaceDragPointer`.
struct DragPress {
    std::uint64_t sequence = 0;  // of the drag
    std::string session;         // of the report
    WorkspaceSetting made_in;
    std::optional<std::string> workspace;  // the panel; none for the overlay itself
    int x = 0, y = 0;                      // on the screen
};
struct DragRelease {
    std::uint64_t sequence = 0;
    int x = 0, y = 0;
    bool given_up = false;  // another button was pressed
};

// A press or release that the game has.
struct GameButton {
    bool is_press = false;
    int x = 0, y = 0;
    bool other_button_down = false;
};

// The first stands for nothing but a reason to look around.
using PointerMessage = std::variant<std::monostate, SurfaceEvent, DragPress, DragRelease, GameButton>;

// Decides what belongs to the overlay's surfaces and what to the game. Nobody waits for another here.
class PressRouting {
public:
    explicit PressRouting(WorkspaceDragPointer& drag_pointer) : drag_pointer_(drag_pointer) {}

    // True when it is kept from the game; for a move, when a press there would be.
    bool route(const PointerAction& action, const std::shared_ptr<const PassiveSurfaces>& surfaces);

    bool owns_press() const { return press_.has_value(); }

    // What has come of it for others, since this was last asked
    std::vector<PointerMessage> take_messages() { return std::exchange(messages_, {}); }

private:
    using Surfaces = std::shared_ptr<const PassiveSurfaces>;
    using Rect = PassiveSurfaceReport::Rect;
    struct Hit {
        const PassiveSurfaceReport::Surface* surface = nullptr;
        const Rect* action = nullptr;  // none: the surface itself
        bool may_become_drag = false;
        LogicalPosition point;
    };
    struct Press {
        Surfaces surfaces;  // as they were
        Hit hit;
        int x = 0, y = 0;
        std::uint64_t drag = 0;  // its sequence, once it is one
    };

    static std::optional<Hit> find_hit(const PointerAction& action, const Surfaces& surfaces);
    bool pressed(const PointerAction& action, const Surfaces& surfaces);
    void moved(const PointerAction& action);
    void released(const PointerAction& action, const Surfaces& surfaces);
    bool turned(const PointerAction& action, const Surfaces& surfaces);
    void begin_drag();
    void tell(SurfaceEvent::Kind kind, const Hit& hit, bool is_click = false, int wheel = 0);

    std::optional<Press> press_;
    WorkspaceDragPointer& drag_pointer_;
    std::vector<PointerMessage> messages_;
};

}
