#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include "base/core/json.hpp"
#include "services/companion/record_change.hpp"

namespace tarnivel::companion {

// How the panel for typing gets the keyboard: that takes several attempts, and its page says whether one has succeeded.
// Each effort has a number, so that what belongs to an earlier one changes nothing: then these return false.
class InputFocus {
public:
    explicit InputFocus(std::uint64_t now_ms) : last_change_{.at_ms = now_ms} {}

    void begin(std::uint64_t generation, Change change);
    enum class Manner { polite, forced };  // forced: the window comes to the front for it
    bool attempt(std::uint64_t generation, std::uint8_t number, Manner manner, Change change);
    bool report(std::uint64_t generation, std::uint8_t number, bool focused, Change change);
    bool give_up(std::uint64_t generation, std::string_view error, Change change);
    void cancel(Change change);

    std::uint64_t generation() const { return generation_; }
    bool is_recovering() const { return status_ == Status::recovering; }
    bool is_recovering(std::uint64_t generation) const { return is_recovering() && generation == generation_; }
    bool is_focused() const { return status_ == Status::focused; }

    // While it is won, the keyboard may be lost again for a moment: that doesn't count.
    bool is_blur_suppressed(std::uint64_t now_ms) const;
    Json to_json() const;

private:
    enum class Status { idle, recovering, focused, failed, cancelled };
    static constexpr std::uint8_t most_attempts = 6;

    void finish(Status status, std::string_view error, Change change);
    void note(Change change, std::string_view default_reason);

    std::uint64_t generation_ = 0;
    Status status_ = Status::idle;
    std::uint8_t attempt_ = 0;
    Manner manner_ = Manner::polite;
    bool acknowledged_ = false;  // by the page
    std::optional<std::uint64_t> blur_suppressed_until_ms_, started_at_ms_, focused_at_ms_, completed_at_ms_;
    std::string last_error_;
    LastChange last_change_;
};

}
