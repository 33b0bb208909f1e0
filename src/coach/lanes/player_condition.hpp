#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "coach/lanes/status_evidence.hpp"

// In what shape a player is, as far as the game tells it.
namespace tarnivel::coach {

std::optional<double> live_health_ratio(const Json& player);  // of a player or the active player
std::optional<std::uint64_t> player_level(const Json& player);
std::optional<std::uint64_t> completed_item_count(const Json& player);

bool has_teleport_spell(const Json& player);  // also by its plain name

inline constexpr double enough_resource = 0.3;  // of a mana bar
// Whether the champion has mana left to fight with. Other resources come back while fighting, so they're always enough.
Answer mana_sufficient(const Json& player, std::string_view champion);
// Whether it is mana at all that he needs; false when that isn't known.
bool needs_mana(const Json& player, std::string_view champion);

}
