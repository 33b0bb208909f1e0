/*
 * Turns the outcome of each look into the record shown to others, and smooths over short gaps.
 * OfferPublisher remembers the last record with enough recognised cards; when the panel vanishes
 * it stays silent, holds the places for a while, or lets go. Separately, expiry hides a record
 * that nobody has renewed. The paths that end an offer also forget the remembered record, so it
 * can't come back.
 */
#include "services/mayhem/recognition/detections.hpp"
#include <algorithm>
#include <set>
#include "base/core/json_fields.hpp"
#include "services/mayhem/offer_slots.hpp"
#include "services/mayhem/session_generation.hpp"

namespace tarnivel::mayhem {

namespace {

constexpr std::uint64_t lasts_ms = 3'000;
constexpr Duration short_miss = 250ms, long_miss = 1500ms;

Json record(std::string_view panel, std::size_t slot_count, Json environment, std::uint64_t updated_ms) {
    return Json::object({{"schemaVersion", "mayhem_ocr_detections_v2"},
                         {"panelStatus", panel},
                         {"slotCount", slot_count},
                         {"recognizedCount", 0},
                         {"slots", Json::array()},
                         {"panelSlots", Json::array()},
                         {"environment", std::move(environment)},
                         {"updatedAt", updated_ms}});
}

// A slot counts if it has an index and either some text that isn't blank or a numeric id.
bool is_recognized(const Json& slot) {
    const Json* index = first_member(slot, {"slotIndex", "offeredIndex"});
    const Json* text = first_member(slot, {"text", "matchedName", "matchedKey"});
    return index && index->as_u64() &&
           ((text && !trim(text_of(*text)).empty()) || slot["matchedId"].as_i64().has_value());
}

bool has_place(const Json& slot) {
    const Json& rect = slot["absoluteRect"].is_object() ? slot["absoluteRect"] : slot["rawRect"];
    return rect["x"].as_i64() && rect["y"].as_i64() && positive(rect["width"].as_i64()) &&
           positive(rect["height"].as_i64());
}

}

std::size_t count_recognized_slots(const Json& slots) {
    return std::size_t(std::ranges::count_if(slots.items(), is_recognized));
}

Json build_detections_record(const RecognitionOutcome& outcome, Json environment, std::uint64_t now_ms) {
    Json detections = record(name_of(outcome.panel), outcome.slot_count, std::move(environment), now_ms);
    detections.set("slots", outcome.slots);
    detections.set("panelSlots", outcome.panel_slots);
    // Counted from the slots just stored, so the number and the list agree.
    detections.set("recognizedCount", count_recognized_slots(std::as_const(detections)["slots"]));
    return detections;
}

void OfferPublisher::publish(const RecognitionOutcome& outcome, Json environment) {
    const TimePoint now = state_.clock().now();
    Json detections = build_detections_record(outcome, std::move(environment), state_.clock().unix_ms_u64());
    if (std::as_const(detections)["recognizedCount"].as_u64().value_or(0) >= least_cards) {
        last_good_ = detections;
        last_good_at_ = now;
    } else {
        // A card that is hidden for a moment, as by the pointer, doesn't end the offer.
        if (outcome.panel == PanelState::hidden && last_good_at_) {
            // With a good record at 0 ms, a hidden panel at 200 ms changes nothing. At 900 ms the
            // places are held if a card was seen, and at 1600 ms the offer ends. Holding doesn't
            // move last_good_at_, so it can't prolong itself.
            if (now - *last_good_at_ <= short_miss) return;
            if (outcome.saw_a_card && now - *last_good_at_ <= long_miss)
                if (auto held = build_held_detections()) return set_mayhem_ocr_panel(state_, *std::move(held));
        }
        last_good_ = {};
        last_good_at_.reset();
    }
    set_mayhem_ocr_panel(state_, std::move(detections));
}

// Keeps where the cards were but not what they said: the slots stay empty, the count stays 0 and
// each place is marked as unread.
std::optional<Json> OfferPublisher::build_held_detections() const {
    const std::uint64_t slot_count = mayhem_offer_slot_count(last_good_);
    std::set<std::uint64_t> taken;
    Json places = Json::array();
    for (const Json& slot : last_good_["panelSlots"].items()) {
        const auto index = card_index(slot, slot_count);
        // The insertion comes last, so a slot without a usable place doesn't take the index from a
        // later one that has it. Of duplicates the first wins.
        if (!index || !has_place(slot) || !taken.insert(*index).second) continue;
        Json place = Json::object({{"slotIndex", *index}, {"offeredIndex", *index}, {"matchState", "ocr_failed"}});
        for (const char* key :
             {"rawRect", "absoluteRect", "ratingRect", "effectiveRect", "captureBounds", "calibration", "slotSource"})
            if (const Json* value = slot.find(key)) place.set(key, *value);
        places.push(std::move(place));
    }
    const auto updated = last_good_["updatedAt"].as_u64();
    if (!updated || places.empty()) return {};
    // The old time is kept, so expiry still counts from the last good look.
    Json held = record("visible", slot_count, last_good_["environment"], *updated);
    held.set("panelSlots", std::move(places));
    return held;
}

void OfferPublisher::expire_stale_detections() {
    const Json shown = current_mayhem_ocr_panel(state_);
    const std::uint64_t now = state_.clock().unix_ms_u64();
    const auto updated = shown["updatedAt"].as_u64();
    // The comparison comes before the subtraction, which would wrap round if the clock had been
    // set back. An age of 3000 ms still stands, 3001 doesn't.
    if (!updated || now <= *updated || now - *updated <= lasts_ms) return;
    set_mayhem_ocr_available(state_, false);
    // A hidden record needs no replacement; only the availability had to be told.
    if (shown["panelStatus"].as_text() == "hidden") return;
    last_good_ = {};
    last_good_at_.reset();
    set_mayhem_ocr_panel(state_, record("hidden", mayhem_offer_slot_count(shown),
                                        Json::object({{"stateSource", "source_expired"}}), now));
}

// Shows an empty value instead of a "hidden" record; having no time of update, it isn't touched by
// expiry.
void OfferPublisher::clear_detections() {
    last_good_ = {};
    last_good_at_.reset();
    set_mayhem_ocr_panel(state_, {});
}

}
