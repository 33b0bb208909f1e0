#pragma once
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "services/overlays/places/rects.hpp"
#include "services/settings/settings.hpp"

namespace tarnivel::overlays {

// Where the user has put the windows, kept in the settings. A window that is being dragged tells its place many times a
// second, so each key is written at most every 500 ms, on a task of its own, and at the end of the program. One managed
// object.
class WindowMemoryStore {
public:
    WindowMemoryStore(settings::Settings& settings, TaskPool& tasks);
    ~WindowMemoryStore();

    std::optional<LogicalRect> load_window_memories(std::string_view key) const;
    std::optional<LogicalRect> cached_window_memory(std::string_view key) const;  // also what isn't written yet
    std::optional<LogicalRect> reference_viewport(std::string_view key) const;

    // A viewport is what the place was measured against: a game window or a monitor, which may be another one the next
    // time. Without a word about it the key keeps the one that it has. True when the place is written at once.
    bool remember_window_geometry(std::string_view key, const LogicalRect& rect);
    bool remember_window_geometry_with_viewport(std::string_view key, const LogicalRect& rect,
                                                const LogicalRect& viewport);
    bool remember_window_geometry_without_viewport(std::string_view key, const LogicalRect& rect);

    Result<> forget_window_geometry(std::span<const std::string_view> keys);

private:
    struct Memory {
        std::optional<LogicalRect> pending;
        std::optional<std::optional<LogicalRect>> viewport;  // as it was last chosen in this run
        TimePoint may_be_written = TimePoint::min();
    };

    void run(const Scope& scope);
    TimePoint write_due(TimePoint now);  // returns when there is more to write
    void write(std::span<const std::string> keys);
    void choose_viewport(std::string_view key, std::optional<LogicalRect> viewport);

    settings::Settings& settings_;
    Clock& clock_;
    Guarded<std::map<std::string, Memory, std::less<>>> memories_;
    Signal changed_;
    Task task_;
};

}
