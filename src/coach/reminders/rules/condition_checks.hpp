#pragma once
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

// Whether conditions of reminders are well formed, by families of kinds. One that isn't would silence the player's
// whole library, so what is refused here never gets in.
namespace tarnivel::coach {

bool is_valid_condition(const Json& rule, const Json& condition);  // of any kind

bool check_jungle_condition(const Json& condition);
bool is_ally_jungler_relation(std::string_view area);  // areas that depend on where the own jungler is

bool is_valid_map_state_condition(const Json& condition);

bool is_valid_situation_condition(const Json& condition);
bool is_valid_lineup_roster(const Json& condition);
bool has_lineup_fields(const Json& condition);

bool validate_flash_down_condition(const Json& condition);
std::optional<std::uint64_t> check_cannon_wave_condition(const Json& condition);  // its value, when it is valid
bool check_team_diff_side(const Json& side);
bool structure_event_filter(const Json& condition);

}
