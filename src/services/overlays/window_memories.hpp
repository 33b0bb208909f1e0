#pragma once
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "services/overlays/rects.hpp"
#include "services/settings/settings.hpp"

namespace tarnivel::overlays {

// Where the user has put the windows, kept in the settings. A window that is being dragged tells its place many times a
// second, so each key is written at most every 500 ms, and at the end of the program. One managed object.
class WindowMemoryStore {
public:
    WindowMemoryStore(settings::Settings& settings, TaskPool& tasks);
    ~WindowMemoryStore();  // writes what still waits

    std::optional<LogicalRect> load_window_memories(std::string_view key) const;
    std::optional<LogicalRect> cached_window_memory(std::string_view key) const;  // also what isn't written yet
    std::optional<LogicalRect> reference_viewport(std::string_view key) const;

    // True when it was written at once.
    bool remember_window_geometry(std::string_view key, const LogicalRect& rect);

    // The viewport is what the place was measured against: a game window or a monitor, which may differ the next time.
    void remember_window_geometry_with_viewport(std::string_view key, const LogicalRect& rect,
                                                const LogicalRect& viewport);
    void remember_window_geometry_without_viewport(std::string_view key, const LogicalRect& rect);

private:
    settings::Settings& settings_;
    TaskPool& tasks_;
};

}
