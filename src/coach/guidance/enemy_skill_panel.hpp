#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "coach/context/tick_view.hpp"

// "enemy_skill_context_v1": the player's lane opponent with level, items and estimated cooldowns, for the overlay.
namespace tarnivel::coach {

// Says that nothing is known when the opponent can't be told for certain.
Json build_enemy_skill_panel(const TickView& tick, std::optional<std::string_view> patch);
Json build_enemy_skill_context(std::uint64_t now_ms);  // nothing is known

// What to tell after what was told last: a snapshot from an earlier moment of the match doesn't replace a later one.
Json merge_enemy_skill_context(const Json& previous, Json next);

}
