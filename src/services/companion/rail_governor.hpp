#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "services/companion/record_change.hpp"

namespace tarnivel::companion {

// What keeps the companion from answering, listening and looking, the gravest first
struct RailGates {
    bool terminal = false;  // the conversation is over for good
    bool queue = false;     // the user waits until it is his turn
    bool runtime = false;   // the companion may not run, or must recover before
    bool activity = false;  // nobody is there
    bool mute = false;      // he wants quiet
    bool first_say = false;

    bool operator==(const RailGates&) const = default;
};

// What looks at the screen for the companion, and goes on when the gates open again
struct VisualRails {
    bool main_screen = false, second_window = false;
};

// The one gate before all that the companion does by itself: a part of its record. Times are Unix milliseconds.
class RailGovernor {
public:
    enum class Outcome { none, blocked, changed, resumed, terminal };

    explicit RailGovernor(std::uint64_t now_ms) : last_change_{.at_ms = now_ms} {}

    Outcome apply(const RailGates& gates, VisualRails running, Change change);
    VisualRails take_resume_intents(Change change);       // what was to go on
    void resume_later(VisualRails rails, Change change);  // somebody wants them while they may not run
    void forget_resuming(VisualRails rails, Change change);

    bool is_blocked() const { return gates_ != RailGates(); }
    std::string_view reason() const;  // the gravest; "allowed" when there is none
    const RailGates& gates() const { return gates_; }
    const VisualRails& resumes() const { return resumes_; }  // what is to go on
    Json to_json() const;

private:
    void note(Change change, std::string_view default_reason);

    RailGates gates_;
    VisualRails resumes_;
    std::uint64_t generation_ = 0, suspend_count_ = 0, resume_count_ = 0;
    std::optional<std::uint64_t> suspended_at_ms_, resumed_at_ms_;
    LastChange last_change_;  // its time is that of the last look
};

}
