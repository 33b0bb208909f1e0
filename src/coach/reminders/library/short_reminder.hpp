#pragma once
#include <cstdint>
#include <optional>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// The one small reminder about the player's task that is on display or waits for it
struct ShortReminderState {
    std::optional<double> observed_game_time;  // when it was last judged
};
bool short_reminder_still_current(const ShortReminderState& state, const Json& decision, double game_time,
                                  std::uint64_t now_ms);

}
