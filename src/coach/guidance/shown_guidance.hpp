#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>
#include "base/core/json.hpp"
#include "coach/context/status_bubble.hpp"

namespace tarnivel::coach {

// What the player has been shown in this match. A part of the coach's live state, under its lock.
struct ShownGuidance {
    std::optional<StatusLightEntry> last_light;
    std::vector<Json> notes;           // "coach_note_v1" of what was shown, the newest last
    std::uint64_t noted_revision = 0;  // of the status authority, when a status was last noted

    // A status is taken away once for each of the authority's versions, and again when one has been shown since.
    bool status_since_clear = false;
    std::optional<std::string> last_clear_key;
    bool needs_clear(std::string_view key) { return std::exchange(status_since_clear, false) || last_clear_key != key; }
    void record_clear(std::string key, bool is_sent) {
        last_clear_key = is_sent ? std::optional(std::move(key)) : std::nullopt;
    }
};

}
