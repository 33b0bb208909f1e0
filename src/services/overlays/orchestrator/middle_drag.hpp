#pragma once
#include <functional>
#include <memory>
#include "base/core/async.hpp"
#include "platform/system/pointer.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::overlays {

// What the player has taken hold of. The pointer is in pixels of the screen.
class HeldOverlay {
public:
    virtual ~HeldOverlay() = default;
    virtual bool move(int x, int y) = 0;  // false, here and below: it can't go on
    virtual bool scale(int x, int y, int wheel) = 0;
    virtual void finish() = 0;   // it stays where it is
    virtual void give_up() = 0;  // it goes back
    virtual bool is_build_overlay() const { return false; }
};

// During a match the player moves the overlays with the middle button of his mouse, and scales them with the wheel,
// while the game keeps the keyboard. Nothing of it waits for the overlays.
class MiddleDrag {
public:
    struct Parts {
        TaskPool& tasks;
        PointerReader read_pointer;
        std::function<bool()> is_game_in_front;
        std::function<std::unique_ptr<HeldOverlay>(int x, int y)> take_hold;  // none when nothing can be moved there
    };
    explicit MiddleDrag(Parts parts) : parts_(std::move(parts)) {}
    static Parts parts_of(const bridge::ServiceContext& context);

    void begin();
    void scale(int wheel) { tell({.wheel = wheel}); }
    void end() { tell({.end = End::kept}); }
    void cancel() { tell({.end = End::given_up}); }
    void leave_build_overlay() { tell({.end = End::given_up_build}); }  // the player wants it gone

private:
    enum class End : std::uint8_t { none, kept, given_up, given_up_build };
    struct Step {
        int wheel = 0;
        End end = End::none;
    };
    using Steps = Queue<Step>;

    void tell(const Step& step);
    void run(const Scope& scope, Steps& steps, PointerState pointer) const;

    const Parts parts_;
    std::shared_ptr<Steps> steps_;  // of the last drag
    Task task_;
};

}
