#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/async.hpp"
#include "coach/reminder_review/review_frame.hpp"
#include "services/recording/replay/reminder_sources.hpp"

namespace tarnivel::coach {

// A finished match as its recordings tell it
struct ReviewedMatch {
    std::string game_id;
    std::vector<ReviewFrame> frames;  // in the order of the game
    std::vector<Json> reminder_starts;
    std::vector<Json> jungle_events;  // the coach's calls to the jungler, and what he judged for him
    std::uint64_t rows = 0;           // that could be read
    std::uint64_t useless_rows = 0;   // those of another kind of match
    bool complete = false;            // none was lost
    bool events_complete = false;     // of those that tell of the coach's decisions
    bool has_minimap_track = false;   // some frames come from it

    bool can_be_replayed() const { return complete && !frames.empty(); }
};

// Reads large files, and stops with the scope. What belongs to another match or player ends its file.
ReviewedMatch read_reviewed_match(const recording::ReminderSources& sources, std::string_view account,
                                  const Scope& scope);

}
