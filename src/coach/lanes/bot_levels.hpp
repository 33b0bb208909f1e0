#pragma once
#include <array>
#include "coach/lanes/status_candidate.hpp"

// The levels of the four at the bottom. Two enemies who reach a level with new abilities first are a danger.
namespace tarnivel::coach {

// In this order: own ADC and support, then the enemies'
struct BotLevelsSample {
    std::array<std::string, 4> identities, champions;
    std::array<std::uint64_t, 4> levels{};
    std::array<bool, 4> alive{};
    double game_time = 0;
    std::size_t own_index = 0;  // which of them the player is
    std::uint64_t observed_at_ms = 0;
};
struct BotLevelsMemory {
    std::optional<double> last_game_time;
    std::optional<BotLevelsSample> stored;
};
// The sample that holds in this tick; none unless all four are known for sure while the lanes are being played.
const BotLevelsSample* observe_bot_levels(BotLevelsMemory& memory, const TickView& tick);

// None unless the enemies stand near, too.
std::optional<RoleStatusCandidate> enemy_pair_key_level_candidate(const BotLevelsSample& sample,
                                                                  const TopStatusEvidence& evidence,
                                                                  std::uint64_t now_ms);

Json bot_levels_json(const BotLevelsSample& sample);  // "bot_levels_a_v1"
// The observation that a status about these levels rests on: {key, observedAtMs, freshForMs}; else null.
const Json& bot_levels_record(const Json& status);

}
