#pragma once
#include <array>
#include <set>
#include <span>
#include <string>
#include <vector>
#include "base/core/json.hpp"
#include "base/store/sqlite.hpp"

// What the ledger knows of a match's offers, and which augment of each the player must have taken.
namespace tarnivel::mayhem {

constexpr bool is_augment_id(std::int64_t id) { return id >= 1 && id <= 1'000'000; }

struct OfferEvidence {
    std::string session;
    std::int64_t episode = 0;
    Json payload;  // null when it can't be read
    std::array<std::optional<std::int64_t>, 4> cards;
    std::set<std::int64_t> offered;
    bool complete = false;  // every card is known, and no look says otherwise
};

Result<bool> has_fourth_slot(Database& database);
Result<std::vector<OfferEvidence>> load_choice_entries(Database& database, const std::string& account_scope,
                                                       std::int64_t game_id);

// Writes into the payloads what the final augments say about each offer.
void conclude_choices(std::vector<OfferEvidence>& offers, std::span<const std::int64_t> final_augments);

}
