#pragma once
#include <optional>
#include <string_view>
#include "commands/dispatch/command_handler.hpp"

namespace tarnivel::commands {

// "diamond_plus", "platinum_emerald" or "gold_and_below", by the solo queue. None without a certain rank there.
std::optional<std::string_view> solo_rank_band(const Json& ranked_stats);

// The rank of the player whose client is connected.
void add_ranked_stats_commands(CommandRegistry& registry);

}
