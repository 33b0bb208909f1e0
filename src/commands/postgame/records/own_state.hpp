#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <utility>
#include <vector>
#include "base/core/json.hpp"

namespace tarnivel::commands {

// Which time of the game it was at a time of the clock on the wall. Both in milliseconds.
class RecordedClock {
public:
    RecordedClock() = default;
    explicit RecordedClock(std::vector<std::pair<std::int64_t, std::int64_t>> moments);  // wall and game, in any order

    std::optional<std::int64_t> game_time_at(std::int64_t wall_ms) const;  // none where nothing was recorded around it

private:
    std::vector<std::pair<std::int64_t, std::int64_t>> moments_;
};

struct OwnState {
    Json entries = Json::array();  // gold, health, mana and time since the last purchase, every few seconds
    RecordedClock clock;
};
// How the reviewed player fared, as his recordings tell it
OwnState recorded_own_state(const Json& payload, std::int64_t game_id, std::int64_t focus,
                            std::span<const Json> samples);

}
