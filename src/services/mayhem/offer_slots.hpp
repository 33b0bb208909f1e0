#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>
#include "base/core/json.hpp"

// The augments that the game offers, read from what the recognition last saw of them: its panel.
namespace tarnivel::mayhem {

// How a card was found: where cards always lie, or by a search for text. Part of every card's record.
inline constexpr std::string_view fixed_region_source = "fixed_region";
inline constexpr std::string_view detector_fallback_source = "detector_fallback";

// One card of an augment offer, as it was recognised on the screen.
struct MayhemOfferSlot {
    std::uint64_t index = 0;
    std::string label;  // the augment's name
    Json raw;           // the card as the recognition describes it
    std::optional<std::int64_t> augment_id;
    std::optional<double> ocr_confidence;
    std::string ocr_text;
    std::string augment_key;

    bool is_identified() const { return augment_id || !augment_key.empty(); }
    std::string_view source() const;  // one of the two above, or another text
};
using OfferSlots = std::vector<MayhemOfferSlot>;
inline constexpr std::size_t least_cards = 2;  // fewer aren't an offer that can be judged

std::uint64_t mayhem_offer_slot_count(const Json& panel);  // 4 or 3
// The first card at the left has place 0; nothing where there is none, or where it lies beyond the offer.
std::optional<std::uint64_t> card_index(const Json& card, std::uint64_t slot_count);

// Older than three seconds, the offer counts as gone.
Json apply_panel_staleness(Json panel, std::uint64_t now_ms);
std::string_view panel_status(const Json& panel);  // "visible", "hidden", another text, or empty

// The cards that can be trusted, from left to right
OfferSlots recognised_offer_slots(const Json& panel);

// For a card that was found but not read: only its place is known. Nothing for one beyond the offer's cards.
std::optional<MayhemOfferSlot> augment_panel_slot(std::uint64_t slot_count, const Json& entry);
OfferSlots preserved_panel_slots(const Json& panel);

// The panel's cards at places that aren't covered, as far as it is known where they lie.
Json::Items unrecognised_panel_cards(const Json& panel, const std::vector<std::uint64_t>& covered);
// All cards that can be shown, read or not
OfferSlots display_slots(const Json& panel, const OfferSlots& recognised);

// One offer to one champion, as a text: equal for equal offers.
std::string offer_signature(std::string_view hero_key, const OfferSlots& slots);
std::string offer_key(std::string_view hero_key, const OfferSlots& slots, std::uint64_t slot_count);
std::string slot_rects_json(const OfferSlots& slots);

// What the overlay is told of each card, once it stands in `currentAugments`
bool slot_not_marked_missing(const MayhemOfferSlot& slot, const Json& augments);

}
