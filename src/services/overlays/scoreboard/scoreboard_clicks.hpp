#pragma once
#include <optional>
#include "base/core/clock.hpp"
#include "base/core/json.hpp"
#include "platform/system/bounds.hpp"
#include "platform/system/windows.hpp"
#include "services/bridge/service_context.hpp"

// What the player does with the left button on the game's scoreboard. The game has each press before it is told here.
namespace tarnivel::overlays {

// Where the scoreboard lies while it is shown.
struct ScoreboardRegion {
    std::optional<std::int64_t> game_id;
    WindowId game_window = 0;
    Bounds place;
};
std::optional<ScoreboardRegion> active_scoreboard_flash_region(const bridge::BridgeState& state);

// The player holds the key that shows it, or has let it go. The main overlay's page hears where the rows lie.
void watch_scoreboard(const bridge::ServiceContext& context, bool shown);
Json read_scoreboard_flash_geometry(const bridge::ServiceContext& context);  // the same for who asks; null without

struct ScoreboardPointerEvent {
    struct Point {
        int x = 0, y = 0;  // on the screen
    };
    WindowId game_window = 0;
    TimePoint pressed_at;
    std::optional<Point> click;  // where a press became one by its release; none for the press itself
};

// Never waits: what comes faster than it can be read is dropped.
void submit_scoreboard_pointer_event(const ScoreboardPointerEvent& event);

// Reads what the clicks have made the game say, from now to the end of the program.
void start_scoreboard_flash_worker(const bridge::ServiceContext& context);

}
