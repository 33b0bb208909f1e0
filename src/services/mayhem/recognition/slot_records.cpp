/*
 * Builds the JSON record that describes one card, and answers questions about lists of such
 * records. Each record starts out as failed and with its place; a reading then turns it into
 * matched or unknown. The fixed regions, the text detector and the bare panel layout share these
 * steps, so their records have the same basic keys. Lists may lack slots or hold records without a
 * valid one, which is why lookups go by the slot index in the record and not by position. Merging
 * never replaces a matched record.
 */
#include "services/mayhem/recognition/slot_records.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "services/mayhem/offer_slots.hpp"

namespace tarnivel::mayhem {

namespace {

Json timings(const CardReading& reading) {
    return Json::object({{"preprocess", reading.preprocess_ms},
                         {"inference", reading.inference_ms},
                         {"decode", reading.decode_ms},
                         {"total", reading.total_ms}});
}

// What all records of a picture have in common
Json place_record(const OfferPicture& picture, std::size_t slot, std::string_view source) {
    // The state stays "ocr_failed" unless add_reading replaces it, so a record made only from the
    // layout counts neither as matched nor as unknown text.
    return Json::object({{"slotIndex", slot},
                         {"offeredIndex", slot},
                         {"matchState", "ocr_failed"},
                         {"slotSource", source},
                         {"ocrEngine", "mnn_cpu"},
                         {"configuredOcrEngine", picture.prefers_own_picture ? "legacy_d3d" : "roi_gdi"},
                         {"capturePreference", capture_preference(picture.prefers_own_picture)},
                         {"captureBackend", picture.backend},
                         {"captureBounds", rect_json(picture.client)}});
}

// Without a match the four matched keys are set to null instead of being left out, so each reading
// writes the same set of keys. The crop is relative to the window's content and is moved to screen
// coordinates here, like the card's rectangles.
void add_reading(Json& record, const OfferPicture& picture, const CardReading& reading) {
    const AugmentEntry* matched = reading.matched;
    record.set("text", reading.text);
    record.set("confidence", reading.confidence);
    record.set("matchState", matched ? "matched" : "unknown");
    record.set("matchedId", matched ? Json(matched->id) : Json());
    record.set("matchedKey", matched ? Json(matched->key) : Json());
    record.set("matchedName", matched ? Json(matched->name) : Json());
    record.set("matchedNameEn", matched ? Json(matched->name_en) : Json());
    record.set("ocrVariant", reading.variant);
    record.set("effectiveRect", rect_json(picture.on_screen(reading.crop)));
    record.set("timings", timings(reading));
}

void add_panel(Json& record, const PanelCalibrationInfo& panel) {
    Json scores = Json::array();
    for (const PanelCardScore& card : panel.panel.cards) scores.push(card.to_json());
    record.set("panelScore", panel.panel.score());
    record.set("panelVisibleSlots", panel.panel.visible());
    record.set("panelSlotScores", std::move(scores));
    record.set("calibration", Json::object({{"dx", panel.panel.offset.x},
                                            {"dy", panel.panel.offset.y},
                                            {"locked", panel.locked},
                                            {"offsetStreak", panel.streak}}));
}

void add_card(Json& record, const OfferPicture& picture, const Bounds& card) {
    for (const char* key : {"rawRect", "absoluteRect"}) record.set(key, rect_json(picture.on_screen(card)));
}

}

Json slot_record(const OfferPicture& picture, const PanelCalibrationInfo& panel, std::size_t slot,
                 const OfferCard& card, const CardReading& reading) {
    Json record = place_record(picture, slot, fixed_region_source);
    add_panel(record, panel);
    add_card(record, picture, card.card);
    add_reading(record, picture, reading);
    return record;
}

Json detector_slot_record(const OfferPicture& picture, std::size_t slot, const Bounds& card, float box_score,
                          const Bounds& searched, const CardReading& reading) {
    Json record = place_record(picture, slot, detector_fallback_source);
    // The detector doesn't measure the panel, so the defaults go in: not locked and a streak of 0.
    // This has to come before the next line, which adds to the calibration object made here.
    add_panel(record, {});
    record.member("calibration").set("source", "detector_fallback");
    add_card(record, picture, card);
    add_reading(record, picture, reading);
    record.set("detectorConfidence", box_score);
    record.set("detectorSearchRect", rect_json(picture.on_screen(searched)));
    return record;
}

SlotRecords panel_slot_records(const OfferPicture& picture, const PanelCalibrationInfo& panel,
                               const CardLayout& layout) {
    SlotRecords records;
    for (std::size_t slot = 0; slot < layout.size(); ++slot) {
        Json& record = records.emplace_back(place_record(picture, slot, fixed_region_source));
        add_panel(record, panel);
        add_card(record, picture, layout[slot].card);
        // No text has been read yet, so the whole name band stands where a reading would put its
        // crop. SlotStability copies this rectangle into remembered records.
        record.set("effectiveRect", rect_json(picture.on_screen(layout[slot].name_band)));
    }
    return records;
}

// Everything that indexes by slot relies on this check: SlotSet has four bits, and
// std::bitset::set throws beyond them. A missing index or one of 4 and more gives nothing, and
// callers then pass over the record.
std::optional<std::size_t> slot_index_of(const Json& record) {
    const auto index = record["slotIndex"].as_u64();
    return index && *index < 4 ? index : std::nullopt;
}

bool is_matched(const Json& record) { return record["matchState"].as_text() == "matched"; }

// The result points into `records`, so it is valid only until that list is changed. With several
// records for a slot the first one is found.
const Json* find_slot(const SlotRecords& records, std::size_t slot) {
    const auto found = std::ranges::find_if(records, [&](const Json& record) { return slot_index_of(record) == slot; });
    return found == records.end() ? nullptr : &*found;
}

const Json* find_matched_slot(const SlotRecords& records, std::size_t slot) {
    const auto found = std::ranges::find_if(
        records, [&](const Json& record) { return slot_index_of(record) == slot && is_matched(record); });
    return found == records.end() ? nullptr : &*found;
}

SlotSet matched_slots(const SlotRecords& records) {
    SlotSet slots;
    for (const Json& record : records)
        if (const auto slot = slot_index_of(record); slot && is_matched(record)) slots.set(*slot);
    return slots;
}

void sort_slots(SlotRecords& records) {
    // 99 is above any valid slot, which puts records without one at the end. The stable sort keeps
    // records of the same slot in their order, so the lookups go on finding the same one first.
    std::ranges::stable_sort(records, {}, [](const Json& record) { return slot_index_of(record).value_or(99); });
}

// Slot 0 matched with id 12 beside unknown text on slot 1 gives {12, none, none}. Unknown text on
// two slots gives a result even if all ids are empty, while a single one without any id gives
// nothing. Blank text doesn't count as unread, and a fourth card is ignored.
std::optional<OfferLayoutClass> classify_offer_layout(const SlotRecords& records) {
    OfferLayoutClass layout;
    SlotSet unread;
    for (const Json& record : records) {
        const auto slot = slot_index_of(record);
        if (!slot || *slot >= 3) continue;
        if (is_matched(record)) layout.ids[*slot] = positive(record["matchedId"].as_i64());
        if (record["matchState"].as_text() == "unknown" && !trim(text_of(record["text"])).empty()) unread.set(*slot);
    }
    const bool some_id = std::ranges::any_of(layout.ids, [](const auto& id) { return id.has_value(); });
    if (unread.none() || (unread.count() == 1 && !some_id)) return {};
    return layout;
}

// Ids 7 and 9 on slots 0 and 1 give true; id 7 on both gives false, as does a second id on the
// same slot. A match counts only with a valid slot and a positive id.
bool has_two_matched_offers(const SlotRecords& records) {
    const Json* first = nullptr;
    for (const Json& record : records) {
        if (!is_matched(record) || !slot_index_of(record) || !positive(record["matchedId"].as_i64())) continue;
        if (!first)
            first = &record;
        else if ((*first)["matchedId"] != record["matchedId"] && slot_index_of(*first) != slot_index_of(record))
            return true;
    }
    return false;
}

// The new record needn't be matched itself: a fresh unknown one replaces an older unknown or
// failed one, and that counts as a change too. Only a matched record keeps its place. A slot that
// has no record yet gets one, and sorting then puts it in order.
bool merge_targeted_slot(SlotRecords& records, std::size_t slot, const SlotRecords& candidates) {
    const Json* candidate = find_slot(candidates, slot);
    if (!candidate) return false;
    const auto present =
        std::ranges::find_if(records, [&](const Json& record) { return slot_index_of(record) == slot; });
    if (present == records.end()) {
        records.push_back(*candidate);
    } else {
        if (is_matched(*present)) return false;
        *present = *candidate;
    }
    sort_slots(records);
    return true;
}

SlotSet merge_detector_slots(SlotRecords& records, const SlotRecords& candidates, std::size_t slots) {
    SlotSet changed;
    for (const Json& candidate : candidates)
        if (const auto slot = slot_index_of(candidate); slot && *slot < slots)
            if (merge_targeted_slot(records, *slot, {candidate})) changed.set(*slot);
    return changed;
}

// With three slots and `from` 2 the order is 2, 0, 1. A slot without any record counts as
// unmatched. When `slots` is 0 the loop doesn't run, so there is no division by zero, and the
// result is empty, as it is when all are matched.
std::optional<std::size_t> next_unmatched(const SlotRecords& records, std::size_t slots, std::size_t from) {
    for (std::size_t i = 0; i < slots; ++i)
        if (const std::size_t slot = (from + i) % slots; !find_matched_slot(records, slot)) return slot;
    return {};
}

}
