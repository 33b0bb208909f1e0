#pragma once
#include <functional>
#include <optional>
#include "platform/system/pointer.hpp"
#include "platform/web_view/web_window.hpp"
#include "services/bridge/service_context.hpp"
#include "services/overlays/places/rects.hpp"

namespace tarnivel::overlays {

struct PoolQueuePanel {
    bool collapsed = false;
    double scale = 1;
    std::uint32_t height = 0;  // of what the page shows, at scale 1
};

// Beside the client, or where the player has dragged it, but never over the client's middle. Nothing where it finds no
// room.
std::optional<LogicalRect> pool_queue_geometry(const LogicalRect& client, const LogicalRect& work_area,
                                               std::optional<LogicalPosition> position, const PoolQueuePanel& panel);

// Where the player has dragged it
Result<> forget_pool_queue_position(settings::Settings& settings);

// The champion pool beside the League client, in a window of its own while the player queues.
class PoolQueueWindow {
public:
    explicit PoolQueueWindow(const bridge::ServiceContext& context,
                             std::function<PointerReader()> watch = watch_pointer)
        : context_(context), watch_pointer_(std::move(watch)) {}

    // Called again and again, with what pages see of the pool
    void place_pool_queue_window(const Json& snapshot, std::uint32_t height);
    void hide_pool_queue_window();

private:
    std::optional<LogicalPosition> dragged_to(const WebWindow& window) const;
    void show_at(std::optional<WebWindow> window, const LogicalRect& rect);

    const bridge::ServiceContext context_;
    const std::function<PointerReader()> watch_pointer_;
    PointerReader pointer_;              // made with the first drag
    std::optional<LogicalRect> placed_;  // while it is shown
};

}
