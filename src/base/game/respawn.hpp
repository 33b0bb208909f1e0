#pragma once
#include <cstdint>
#include <optional>
#include <string_view>

namespace tarnivel {

// How long a champion stays dead who dies at this level and time of an ordinary match on the usual map. Nothing for
// versions of the game and queues for which the figures aren't known to hold.
struct Death {
    std::uint64_t level = 0;
    double game_time = 0;
};
std::optional<double> respawn_formula_seconds(Death death, std::string_view client_version, std::uint64_t queue_id);

}
