#pragma once
#include <string_view>
#include "base/core/json.hpp"

// Whether there is an explicit reason to go back to base and shop now. Other parts of the coach, or their data, have
// marked it; nothing is concluded here.
namespace tarnivel::coach {

bool recall_local_state(std::string_view role, const Json& snapshot, const Json& player, const Json& context = {});

// The player's health, mana and gold for the notice that follows; null without a reason.
Json evaluate_recall_opportunity(std::string_view role, const Json& snapshot, const Json& player,
                                 const Json& context = {});

}
