#pragma once
#include <atomic>
#include <cstdint>
#include <initializer_list>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// Structured logging. Every call names its target, because targets decide which file a line goes to:
//   constexpr log::Target target{"tarnivel_app_lib::lcu::ws"};
//   log::warn(target, "connection lost", {{"error", error.text()}});
namespace tarnivel::log {

enum class Level { error, warn, info, debug, trace };

struct Target {
    std::string_view name;
};

struct Field {
    std::string_view key;
    Json value;
};
using Fields = std::initializer_list<Field>;

struct Event {
    Level level;
    std::string_view target;
    std::string_view message;
    std::span<const Field> fields;
    std::int64_t unix_ms;
};

// Where events go. Called from any thread and by several at once, so that nobody waits for another area's file.
class Sink {
public:
    virtual ~Sink() = default;
    virtual Level most_verbose() const { return Level::trace; }  // beyond it no event is even looked at
    virtual bool takes(Level level, std::string_view target) const = 0;
    virtual void write(const Event& event) = 0;
};

// Replaces the sink and returns the one before. Until a program sets one, warnings and errors go to standard error.
std::shared_ptr<Sink> set_sink(std::shared_ptr<Sink> sink);

namespace detail {
extern std::atomic<Level> most_verbose;
bool taken(Level level, Target target);
void write(Level level, Target target, std::string_view message, Fields fields);
}

// Asks first where fields are costly to build.
inline bool enabled(Level level, Target target) {
    return level <= detail::most_verbose.load(std::memory_order_relaxed) && detail::taken(level, target);
}

inline void write(Level level, Target target, std::string_view message, Fields fields = {}) {
    if (level <= detail::most_verbose.load(std::memory_order_relaxed)) detail::write(level, target, message, fields);
}

inline void error(Target t, std::string_view message, Fields fields = {}) { write(Level::error, t, message, fields); }
inline void warn(Target t, std::string_view message, Fields fields = {}) { write(Level::warn, t, message, fields); }
inline void info(Target t, std::string_view message, Fields fields = {}) { write(Level::info, t, message, fields); }
inline void debug(Target t, std::string_view message, Fields fields = {}) { write(Level::debug, t, message, fields); }
inline void trace(Target t, std::string_view message, Fields fields = {}) { write(Level::trace, t, message, fields); }

// "target LEVEL message key=value ..." on one line. Line breaks are escaped; texts that aren't one word are quoted.
std::string one_line(const Event& event);
std::string_view level_name(Level level);  // "WARN"

}
