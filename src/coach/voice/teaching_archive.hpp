#pragma once
#include <cstdint>
#include "base/core/json.hpp"
#include "base/core/result.hpp"

namespace tarnivel::coach {

// Adds a match's quests to what the player has been taught.
Result<> archive_teaching_quest_phases(std::int64_t game_id, const Json& entry);

}
