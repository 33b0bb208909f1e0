#pragma once
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>
#include "base/core/result.hpp"

namespace tarnivel::mayhem {

// What the player was seen to choose in Mayhem matches, match by match. A choice is only likely until the finished
// match confirms it. Each account of each user has its own (settings::account_scope_hash).
class ChoiceLedger {
public:
    virtual ~ChoiceLedger() = default;

    // At most ten of the matches, in their order: those with a choice that nothing has confirmed yet
    virtual Result<std::vector<std::int64_t>> select_unconfirmed_mayhem_games(
        std::string_view account_scope, std::span<const std::int64_t> game_ids) = 0;
    virtual Result<> confirm_mayhem_choices_from_history(std::string_view account_scope, std::int64_t game_id,
                                                         std::span<const std::int64_t> augments) = 0;
};

ChoiceLedger& choice_ledger();

}
