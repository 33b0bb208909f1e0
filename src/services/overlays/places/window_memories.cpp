/*
 * Keeps the newest place of each window in memory and lets a task carry it into the settings, at
 * intervals for each key. Callers leave a pending place under the lock and raise a signal; the
 * task collects what is due, releases the lock and writes. Readers can ask for the stored place
 * alone or for the pending one first. Stored places carry the scale they were written at, and are
 * converted to the present one when read.
 */
#include "services/overlays/places/window_memories.hpp"
#include "base/core/log.hpp"
#include "services/overlays/places/monitor_areas.hpp"

namespace tarnivel::overlays {

namespace {

constexpr log::Target log_target{"tarnivel_app_lib::overlays::window_memories"};
constexpr std::string_view setting = "windowMemories", viewport_key = "referenceViewport", scale_key = "scale";
constexpr auto between_writes = 500ms;

std::optional<LogicalRect> read_rect(const Json& value) {
    const auto x = value["x"].as_f64(), y = value["y"].as_f64();
    const auto width = value["width"].as_f64(), height = value["height"].as_f64();
    if (!x || !y || !width || !height) return {};
    return LogicalRect{*x, *y, *width, *height};
}

// Taken from the first monitor in the list. It is 1 when there is none or its scale isn't
// positive, so the result can be divided by.
double present_scale() {
    const Monitors monitors = current_monitors();
    return monitors.empty() || !(monitors.front().scale > 0) ? 1 : monitors.front().scale;
}

// Logical pixels may have become larger or smaller since a place was written, but it is still the same on the screen.
double growth_since(const Json& memory) {
    // A place written at scale 1.5 and read at scale 1 grows by 1.5: x 100 becomes 150, the same
    // physical pixel. A memory without a scale is taken as it stands.
    const double then = memory[scale_key].as_f64().value_or(0), now = present_scale();
    return then > 0 ? then / now : 1;
}

// Only the position is converted. The size stays in logical pixels, unlike a viewport's, which is
// converted as a whole.
std::optional<LogicalRect> read_place(const Json& memory) {
    const auto rect = read_rect(memory);
    if (!rect) return {};
    const double growth = growth_since(memory);
    return LogicalRect{rect->x * growth, rect->y * growth, rect->width, rect->height};
}

std::optional<LogicalRect> read_viewport(const Json& memory) {
    const auto viewport = read_rect(memory[viewport_key]);
    if (!viewport || !(viewport->width > 1) || !(viewport->height > 1)) return {};
    const double growth = growth_since(memory);
    return LogicalRect{viewport->x * growth, viewport->y * growth, viewport->width * growth, viewport->height * growth};
}

}

// The task uses the other members from its first moment, so `task_` has to stay the last one
// declared.
WindowMemoryStore::WindowMemoryStore(settings::Settings& settings, TaskPool& tasks)
    : settings_(settings),
      clock_(tasks.clock()),
      task_(tasks.start("window memories", [this](Scope& scope) { run(scope); })) {}

WindowMemoryStore::~WindowMemoryStore() {
    // The task must have ended before the last write, so that the two don't work on the same keys.
    // A key waits at most `between_writes` after its last write, so a time moved ahead by that
    // much makes each pending place due.
    task_.request_stop();
    task_.join();
    write_due(clock_.now() + between_writes);  // windows may have moved until the very end
}

std::optional<LogicalRect> WindowMemoryStore::load_window_memories(std::string_view key) const {
    const auto memories = settings_.read_setting_value(setting);
    return read_place(memories[key]);
}

std::optional<LogicalRect> WindowMemoryStore::cached_window_memory(std::string_view key) const {
    {
        const auto memories = memories_.lock();
        const auto memory = memories->find(key);
        // A pending place is already in present pixels and needs no conversion. The lock is given
        // up before the settings are read.
        if (memory != memories->end() && memory->second.pending) return memory->second.pending;
    }
    return load_window_memories(key);
}

std::optional<LogicalRect> WindowMemoryStore::reference_viewport(std::string_view key) const {
    {
        const auto memories = memories_.lock();
        const auto memory = memories->find(key);
        // The outer optional tells whether this run has chosen at all; the inner one may be empty,
        // which means no viewport. That answer counts too and must not fall through to the stored
        // one.
        if (memory != memories->end() && memory->second.viewport) return *memory->second.viewport;
    }
    const auto stored = settings_.read_setting_value(setting);
    return read_viewport(stored[key]);
}

bool WindowMemoryStore::remember_window_geometry(std::string_view key, const LogicalRect& rect) {
    bool at_once = false;
    {
        const auto memories = memories_.lock();
        // A new key may be written from the beginning of time, so its first place doesn't wait.
        Memory& memory = memories->try_emplace(std::string(key)).first->second;
        memory.pending = rect;
        at_once = memory.may_be_written <= clock_.now();
    }
    changed_.raise();
    return at_once;
}

bool WindowMemoryStore::remember_window_geometry_with_viewport(std::string_view key, const LogicalRect& rect,
                                                               const LogicalRect& viewport) {
    // The viewport goes first: once the new place is pending, a write that picks it up finds its
    // viewport as well.
    choose_viewport(key, viewport);
    return remember_window_geometry(key, rect);
}

bool WindowMemoryStore::remember_window_geometry_without_viewport(std::string_view key, const LogicalRect& rect) {
    choose_viewport(key, {});
    return remember_window_geometry(key, rect);
}

Result<> WindowMemoryStore::forget_window_geometry(std::span<const std::string_view> keys) {
    {
        // Memory is emptied before the settings, so that a later write has nothing to bring back.
        // The entries themselves stay, because `write` looks its keys up without checking that
        // they exist.
        const auto memories = memories_.lock();
        for (const std::string_view key : keys)
            if (const auto memory = memories->find(key); memory != memories->end()) {
                memory->second.pending.reset();
                memory->second.viewport.reset();
            }
    }
    return settings_.change_settings([&](settings::SettingsDocument& document) -> Result<> {
        Json memories = document[setting];
        if (!memories.is_object()) return {};
        for (const std::string_view key : keys) memories.erase(key);
        document.set(setting, std::move(memories));
        return {};
    });
}

void WindowMemoryStore::choose_viewport(std::string_view key, std::optional<LogicalRect> viewport) {
    memories_.lock()->try_emplace(std::string(key)).first->second.viewport = viewport;
}

void WindowMemoryStore::run(const Scope& scope) {
    while (!scope.stopping()) {
        const TimePoint next = write_due(scope.clock().now());
        // Whether a signal or the time ended the wait makes no difference: the next round looks at
        // all keys again.
        static_cast<void>(changed_.wait(scope.until(next)));
    }
}

// A key written at 0 ms and moved at 200 ms isn't due yet, so 500 ms is returned as the time to
// come back. With nothing waiting it is `Scope::never`.
TimePoint WindowMemoryStore::write_due(TimePoint now) {
    std::vector<std::string> due;
    TimePoint next = Scope::never;
    {
        const auto memories = memories_.lock();
        for (auto& [key, memory] : *memories) {
            if (!memory.pending) continue;
            if (memory.may_be_written > now) {
                next = std::min(next, memory.may_be_written);
            } else {
                // Keys are copied and written after the lock is released, since `write` takes the
                // same lock. The next interval counts from here, whether or not the write
                // succeeds.
                due.push_back(key);
                memory.may_be_written = now + between_writes;
            }
        }
    }
    if (!due.empty()) write(due);
    return next;
}

// Other windows' memories may change at the same time, by this store or by others: only these keys are touched, while
// nobody else writes. What was forgotten since they became due stays forgotten.
void WindowMemoryStore::write(std::span<const std::string> keys) {
    const double scale = present_scale();
    // The views point into `keys`, which outlives this map.
    std::map<std::string_view, LogicalRect> kept;
    const auto take_waiting = [&](settings::SettingsDocument& document) -> Result<> {
        Json stored = document[setting];
        if (!stored.is_object()) stored = Json::object();
        for (const std::string& key : keys) {
            // A copy, so the lock is held only for a moment within the settings change. `pending`
            // is looked at again because the key may have been forgotten since it was collected.
            const Memory memory = memories_.lock()->find(key)->second;
            if (!memory.pending) continue;
            Json place = rect_json(*memory.pending);
            place.set(scale_key, scale);
            // Without a choice in this run the stored viewport is carried on, converted to the
            // present scale, because the new entry has a single scale for both. A width of 1000
            // stored at 1.5 is written as 1500 at scale 1.
            if (const auto viewport = memory.viewport ? *memory.viewport : read_viewport(stored[key]))
                place.set(viewport_key, rect_json(*viewport));
            stored.set(key, std::move(place));
            kept.emplace(key, *memory.pending);
        }
        if (!kept.empty()) document.set(setting, std::move(stored));
        return {};
    };
    const auto written = settings_.change_settings(take_waiting, settings::Settings::Unwritten::kept);
    const auto memories = memories_.lock();
    for (const auto& [key, rect] : kept) {
        if (!written)
            log::warn(log_target, "windowMemories: persist failed", {{"err", written.error().text()}, {"label", key}});
        // It may have moved on meanwhile.
        auto& pending = memories->find(key)->second.pending;
        if (pending == rect) pending.reset();
    }
}

}
