#pragma once
#include <functional>
#include <initializer_list>
#include <memory>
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

// Where events go. Called from any thread, one event at a time.
class Sink {
public:
    virtual ~Sink() = default;
    virtual bool takes(Level level, std::string_view target) const = 0;
    virtual void write(const Event& event) = 0;
};

// Replaces the sink and returns the one before. Until a program sets one, warnings and errors go to standard error.
std::shared_ptr<Sink> set_sink(std::shared_ptr<Sink> sink);

void write(Level level, Target target, std::string_view message, Fields fields = {});
bool enabled(Level level, Target target);  // asks first where fields are costly to build

inline void error(Target t, std::string_view message, Fields fields = {}) { write(Level::error, t, message, fields); }
inline void warn(Target t, std::string_view message, Fields fields = {}) { write(Level::warn, t, message, fields); }
inline void info(Target t, std::string_view message, Fields fields = {}) { write(Level::info, t, message, fields); }
inline void debug(Target t, std::string_view message, Fields fields = {}) { write(Level::debug, t, message, fields); }
inline void trace(Target t, std::string_view message, Fields fields = {}) { write(Level::trace, t, message, fields); }

// "target level message key=value ..." on one line; line breaks in texts are escaped.
std::string one_line(const Event& event);

}
