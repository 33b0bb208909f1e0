#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include "base/game/live_match.hpp"

namespace tarnivel::coach {

// The lesson of a match: whether it has been asked for, what came of it, and how the player stood when it was last
// told. Belongs to the session of the match's plan, and ends with it.
struct TeachingState {
    bool request_pending = false;
    std::uint8_t request_attempts = 0;
    std::uint64_t next_request_at_ms = 0;
    std::optional<Json> delivered_teaching_queue;  // null when there is nothing to teach; none until that is known
    Json pending_opening_brief;                    // tells of the line-ups alone, until the lesson itself is there

    bool supplement_requested = false;

    Json signal_queue;  // the lesson that is told
    Json last_signal;   // null until there is one for this lesson
    std::uint64_t signal_refreshed_at_ms = 0;
    std::string signal_key;  // of what the pages were told last
    std::string narration_session_key;

    bool has_paragraphs() const { return !signal_queue["paragraphs"].items().empty(); }
    bool has_signal() const { return has_paragraphs() && !last_signal.is_null(); }
    bool signal_is_fresh(std::uint64_t now_ms) const;
};

// Whether the lesson may be asked for now, which then counts: three times at most, ten seconds apart.
bool opening_request_gate(TeachingState& state, std::uint64_t now_ms);

// From now on this lesson is told. The key is that of the moment (narration_session_key()).
void set_teaching_queue(TeachingState& state, Json teaching_queue, std::string session_key);

// What the pages are to be told: how the player stands, when that has changed, and every few seconds; or that the match
// is loading. Null for nothing new.
Json refresh_teaching_signal(TeachingState& state, const LiveMatch& match, double game_time, std::uint64_t now_ms);
Json teaching_loading_signal(TeachingState& state, std::uint64_t now_ms);

}
