/*
 * Passes log events to one exchangeable sink and formats them as single lines. The inline
 * functions compare an event's level with an atomic limit first; what gets past it fetches the
 * current sink, asks whether it takes the target, and then writes. set_sink() keeps that limit in
 * step with the sink.
 */
#include "base/core/log.hpp"
#include <fmt/format.h>
#include <algorithm>
#include <array>
#include <cstdio>
#include <iterator>
#include <mutex>
#include "base/core/clock.hpp"
#include "base/core/text.hpp"

namespace tarnivel::log {

std::atomic<Level> detail::most_verbose = Level::warn;

namespace {

class StandardError : public Sink {
public:
    Level most_verbose() const override { return Level::warn; }
    bool takes(Level level, std::string_view) const override { return level <= Level::warn; }
    void write(const Event& event) override {
        // The line break is part of the one fwrite, so that lines from several threads don't mix.
        const std::string line = one_line(event) + '\n';
        std::fwrite(line.data(), 1, line.size(), stderr);
    }
};

struct Current {
    std::mutex mutex;
    std::shared_ptr<Sink> sink = std::make_shared<StandardError>();
};

// Never destroyed: tasks and other statics may log until the very end.
Current& current() {
    static Current& place = *new Current;
    return place;
}

std::shared_ptr<Sink> current_sink() {
    // Held only to copy the pointer; sinks write without this lock.
    std::lock_guard lock(current().mutex);
    return current().sink;
}

// Without the cast, bytes of UTF-8 from 0x80 up would be negative where char is signed, and would
// count as control characters.
bool is_control(char c) { return static_cast<unsigned char>(c) < 0x20 || c == 0x7f; }

void append_message(std::string& line, std::string_view text) {
    for (char c : text) {
        if (c == '\n')
            line += "\\n";
        else if (c == '\r')
            line += "\\r";
        else if (c == '\t')
            line += "\\t";
        else if (is_control(c))
            fmt::format_to(std::back_inserter(line), "\\u{:04x}", static_cast<unsigned char>(c));
        else
            line += c;
    }
}

bool is_one_word(std::string_view text) {
    // An empty text has no words, so it is written as "" in quotes.
    return split_white_space(text).size() == 1 &&
           std::ranges::none_of(text, [](char c) { return is_control(c) || c == ' ' || c == '"' || c == '\\'; });
}

}

std::shared_ptr<Sink> set_sink(std::shared_ptr<Sink> sink) {
    if (!sink) sink = std::make_shared<StandardError>();
    std::lock_guard lock(current().mutex);
    // Set under the same lock as the sink, so that two calls at once can't leave the limit of one
    // with the sink of the other.
    detail::most_verbose = sink->most_verbose();
    return std::exchange(current().sink, std::move(sink));
}

bool detail::taken(Level level, Target target) { return current_sink()->takes(level, target.name); }

void detail::write(Level level, Target target, std::string_view message, Fields fields) {
    // This own pointer keeps the sink alive if another thread replaces it during the write.
    const std::shared_ptr<Sink> sink = current_sink();
    if (!sink->takes(level, target.name)) return;
    // The event only refers to the caller's message and fields, so a sink that needs them after
    // write() must copy them.
    sink->write({.level = level,
                 .target = target.name,
                 .message = message,
                 .fields = {fields.begin(), fields.size()},
                 .unix_ms = system_clock().unix_ms()});
}

std::string_view level_name(Level level) {
    static constexpr std::array<std::string_view, 5> names{"ERROR", "WARN", "INFO", "DEBUG", "TRACE"};
    // The names stand in the order of the values of Level.
    return names[static_cast<std::size_t>(level)];
}

std::string one_line(const Event& event) {
    std::string line;
    line.append(event.target).append(" ").append(level_name(event.level)).append(" ");
    append_message(line, event.message);
    for (const Field& field : event.fields) {
        line.append(" ").append(field.key).append("=");
        const auto text = field.value.as_text();
        if (text && is_one_word(*text))
            line += *text;
        else
            line += field.value.to_text();
    }
    return line;
}

}
