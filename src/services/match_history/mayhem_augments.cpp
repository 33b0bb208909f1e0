#include "services/match_history/mayhem_augments.hpp"

namespace tarnivel::match_history {

Json player_augment_slot_value(int slot, const Json& statistics, const Json& participant) {
    const std::string key = fmt::format("playerAugment{}", slot);
    const Json* augment = statistics.find(key);
    return augment ? *augment : participant[key];
}

}
