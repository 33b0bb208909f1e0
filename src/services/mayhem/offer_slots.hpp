#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include "base/core/json.hpp"

namespace tarnivel::mayhem {

// One card of an augment offer, as it was recognised on the screen.
struct MayhemOfferSlot {
    std::uint64_t index = 0;
    std::string label;  // the augment's name
    Json raw;           // the card as the recognition describes it
    std::optional<std::int64_t> augment_id;
    std::optional<double> ocr_confidence;
    std::string ocr_text;
    std::string augment_key;
};

// For a card that was found but not read: only its place is known. Nothing for one beyond the offer's cards.
std::optional<MayhemOfferSlot> augment_panel_slot(std::uint64_t slot_count, const Json& entry);

}
