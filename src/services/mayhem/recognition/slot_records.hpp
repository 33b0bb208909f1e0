#pragma once
#include <bitset>
#include <optional>
#include <vector>
#include "services/mayhem/catalogue/augment_catalog.hpp"
#include "services/mayhem/recognition/panel_score.hpp"

// What is told of each card: one record, made of what was read on it and of where it lies.
namespace tarnivel::mayhem {

using SlotRecords = std::vector<Json>;
using SlotSet = std::bitset<4>;

// How the panel was found, as every record tells it
struct PanelCalibrationInfo {
    PanelMeasurement panel;
    bool locked = false;
    unsigned streak = 0;
};

struct CardReading {
    std::string text;
    double confidence = 0;
    const AugmentEntry* matched = nullptr;
    std::string_view variant;
    Bounds crop;  // in the window's content
    double preprocess_ms = 0, inference_ms = 0, decode_ms = 0, total_ms = 0;
};

Json slot_record(const OfferPicture& picture, const PanelCalibrationInfo& panel, std::size_t slot,
                 const OfferCard& card, const CardReading& reading);
// Found by a search for text
Json detector_slot_record(const OfferPicture& picture, std::size_t slot, const Bounds& card, float box_score,
                          const Bounds& searched, const CardReading& reading);
// Only where the cards lie
SlotRecords panel_slot_records(const OfferPicture& picture, const PanelCalibrationInfo& panel,
                               const CardLayout& layout);

std::optional<std::size_t> slot_index_of(const Json& record);  // 0 to 3
bool is_matched(const Json& record);
const Json* find_slot(const SlotRecords& records, std::size_t slot);
const Json* find_matched_slot(const SlotRecords& records, std::size_t slot);
SlotSet matched_slots(const SlotRecords& records);
void sort_slots(SlotRecords& records);  // those without a place come last

// The augments of the first three cards, once at least two texts there name none, or one beside a card that does: what
// another layout would look like.
struct OfferLayoutClass {
    std::optional<std::int64_t> ids[3];
    bool operator==(const OfferLayoutClass&) const = default;
};
std::optional<OfferLayoutClass> classify_offer_layout(const SlotRecords& records);
bool has_two_matched_offers(const SlotRecords& records);  // different augments on different cards

// Takes over the new record of a card, unless the present one is matched already. False when nothing changed.
bool merge_targeted_slot(SlotRecords& records, std::size_t slot, const SlotRecords& candidates);
SlotSet merge_detector_slots(SlotRecords& records, const SlotRecords& candidates, std::size_t slots);

// The next card that hasn't been matched, in turn from that one on
std::optional<std::size_t> next_unmatched(const SlotRecords& records, std::size_t slots, std::size_t from);

}
