#pragma once
#include <cstddef>
#include <cstdint>
#include <limits>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <tuple>
#include <vector>
#include "base/core/json.hpp"

namespace tarnivel::recording {

struct WantedRecords {
    std::string_view key;  // of the index's entries, under which each names its file: "coachNotesPath" and the like
    std::int64_t game_id = 0;
    std::size_t limit = std::numeric_limits<std::size_t>::max();          // the last ones, where there are more
    std::optional<std::vector<std::string_view>> schemas = std::nullopt;  // else all
};

// The records of one kind out of all recordings of a match, each once and in the order of the match. The entries are
// the source index's. Reads files; never fails.
std::vector<Json> recording_session_sources(std::span<const Json> entries, const WantedRecords& wanted);

// What tells a coach's note from others; nothing when it holds nothing of that.
std::optional<std::string> coach_note_dedup_key(const Json& note);

// By the game's time, then by the clock, then by number
using RecordTime = std::tuple<std::int64_t, std::int64_t, std::int64_t>;
RecordTime record_time_key(const Json& record);

}
