/*
 * Turns the panel left by screen recognition into ordered offer slots, at most one for each place.
 * recognised_offer_slots judges the cards together, drops doubtful ones, reads the rest and keeps
 * the surest reading of each place. display_slots then fills places still open with cards that
 * were seen but not recognised. The signature functions turn the resulting slots into text keys
 * for comparing offers. Nothing is stored between calls; card_index and mayhem_offer_slot_count
 * set the bounds that the others rely on.
 */
#include "services/mayhem/offer_slots.hpp"
#include <algorithm>
#include <set>
#include "base/core/json_fields.hpp"

namespace tarnivel::mayhem {

namespace {

constexpr std::uint64_t panel_lasts_ms = 3'000;

std::span<const Json> cards_of(const Json& panel) { return (panel.is_array() ? panel : panel["slots"]).items(); }

std::string trimmed(const Json& value) { return std::string(trim(text_of(value))); }

// Which cards without a match may stand beside those with one
struct Trust {
    bool stable_unknown = false, lone_fallback = false;
};

// Looks at all cards before any is accepted. If place 0 was matched by the fallback detector and
// place 1 is unknown, the match stands alone and both cards are dropped. With fallback matches in
// places 0 and 2, the matches stay, and the unknown card may stay too if its text is stable. A
// matched card that names no source counts as a primary one.
Trust judge(std::span<const Json> cards, std::uint64_t slot_count) {
    std::set<std::uint64_t> matched;
    bool any_unknown = false, any_primary = false;
    for (const Json& card : cards) {
        const auto state = card["matchState"].as_text();
        if (state == "unknown") any_unknown = true;
        if (state != "matched") continue;
        const auto index = card_index(card, slot_count);
        if (!index) continue;
        matched.insert(*index);
        any_primary |= card["slotSource"].as_text() != detector_fallback_source;
    }
    const bool lone = !any_primary && any_unknown && matched.size() == 1;
    return {.stable_unknown = !matched.empty() && !lone, .lone_fallback = lone};
}

// A card whose state is neither "unknown" nor "matched" passes here; read_card still drops it if
// it has no valid place or no text.
bool is_trusted(const Json& card, Trust trust) {
    const auto state = card["matchState"].as_text();
    if (state == "unknown") return trust.stable_unknown && card["unknownTextStable"].as_bool() == true;
    return state != "matched" || !trust.lone_fallback;
}

// Name and text stand in for each other, so a slot has both a label and a text. A card with
// neither is dropped.
std::optional<MayhemOfferSlot> read_card(const Json& card, std::uint64_t slot_count) {
    const auto index = card_index(card, slot_count);
    if (!index) return {};
    const std::string name = trimmed(card["matchedName"]);
    std::string text = trimmed(card["text"]);
    if (text.empty()) text = name;
    if (text.empty()) return {};
    return MayhemOfferSlot{.index = *index,
                           .label = name.empty() ? text : name,
                           .raw = card,
                           .augment_id = card["matchedId"].as_i64(),
                           .ocr_confidence = card["confidence"].as_f64(),
                           .ocr_text = text,
                           .augment_key = trimmed(card["matchedKey"])};
}

// unique removes only neighbours that are equal, so the slots must be sorted by index first. The
// order within a place decides which one survives.
void keep_first_of_each_place(OfferSlots& slots) {
    const auto same = std::ranges::unique(slots, {}, &MayhemOfferSlot::index);
    slots.erase(same.begin(), same.end());
}

bool has_place_on_screen(const Json& card) {
    // The first of the three rectangles that is an object decides. If it lacks a coordinate or has
    // no area, the others aren't tried.
    const Json* rect = nullptr;
    for (const char* name : {"absoluteRect", "rawRect", "effectiveRect"})
        if (!rect && card[name].is_object()) rect = &card[name];
    if (!rect || !(*rect)["x"].as_f64() || !(*rect)["y"].as_f64()) return false;
    return (*rect)["width"].as_f64().value_or(0) > 0 && (*rect)["height"].as_f64().value_or(0) > 0;
}

// Uses the steadiest mark the slot has: the id, then the key, then the text. Letter case and
// spacing are evened out, so that "Big  Brain" and "big brain" in place 2 both give "2:text:big
// brain" and a small change in the reading doesn't look like a new offer.
std::string token(const MayhemOfferSlot& slot) {
    if (slot.augment_id) return fmt::format("{}:id:{}", slot.index, *slot.augment_id);
    if (!slot.augment_key.empty()) return fmt::format("{}:key:{}", slot.index, ascii_lower(slot.augment_key));
    const auto words = split_white_space(slot.ocr_text);
    return fmt::format("{}:text:{}", slot.index, to_lower(fmt::format("{}", fmt::join(words, " "))));
}

}

std::string_view MayhemOfferSlot::source() const { return raw["slotSource"].as_text().value_or(fixed_region_source); }

std::uint64_t mayhem_offer_slot_count(const Json& panel) { return panel["slotCount"].as_u64() == 4u ? 4 : 3; }

// Places count from zero, so index 3 is valid in an offer of four and refused in one of three.
std::optional<std::uint64_t> card_index(const Json& card, std::uint64_t slot_count) {
    const Json* place = first_member(card, {"slotIndex", "offeredIndex"});
    const auto index = place ? place->as_u64() : std::nullopt;
    return index && *index < slot_count ? index : std::nullopt;
}

Json apply_panel_staleness(Json panel, std::uint64_t now_ms) {
    const auto updated = panel["updatedAt"].as_u64();
    // A panel updated at 10,000 is still shown at 13,000 and hidden at 13,001. One without a time,
    // or with a time ahead of now, is left as it is; checking the order first also keeps the
    // unsigned subtraction from wrapping.
    if (!updated || now_ms <= *updated || now_ms - *updated <= panel_lasts_ms) return panel;
    panel.set("panelStatus", "hidden");
    panel.set("slots", Json::array());
    panel.set("panelSlots", Json::array());
    panel.set("recognizedCount", 0);
    return panel;
}

std::string_view panel_status(const Json& panel) { return trim(text_of(panel["panelStatus"])); }

OfferSlots recognised_offer_slots(const Json& panel) {
    const std::uint64_t slot_count = mayhem_offer_slot_count(panel);
    const auto cards = cards_of(panel);
    const Trust trust = judge(cards, slot_count);
    OfferSlots slots;
    for (const Json& card : cards)
        if (is_trusted(card, trust))
            if (auto slot = read_card(card, slot_count)) slots.push_back(*std::move(slot));
    // Of two readings of one card the surer one counts; one without a figure comes last.
    std::ranges::stable_sort(slots, {}, [](const MayhemOfferSlot& slot) {
        // The tuple sorts by place, then puts readings with a figure first, then the higher
        // figure. For place 1, confidences 0.6, none and 0.9 come out as 0.9, 0.6, none, and the
        // first is kept. Equal ones keep the panel's order.
        return std::tuple(slot.index, !slot.ocr_confidence, -slot.ocr_confidence.value_or(0));
    });
    keep_first_of_each_place(slots);
    return slots;
}

std::optional<MayhemOfferSlot> augment_panel_slot(std::uint64_t slot_count, const Json& entry) {
    const auto index = card_index(entry, slot_count);
    if (!index) return {};
    // The label counts from one, so index 0 reads "#1". No id, key or text is set, because the
    // card wasn't recognised.
    return MayhemOfferSlot{.index = *index, .label = fmt::format("海克斯#{}", *index + 1), .raw = entry};
}

OfferSlots preserved_panel_slots(const Json& panel) {
    OfferSlots slots;
    for (const Json& card : panel["panelSlots"].items())
        if (auto slot = augment_panel_slot(mayhem_offer_slot_count(panel), card)) slots.push_back(*std::move(slot));
    std::ranges::stable_sort(slots, {}, &MayhemOfferSlot::index);
    keep_first_of_each_place(slots);
    return slots;
}

// Gives cards for places that aren't covered yet, and only while the panel is visible. A card
// without a usable rectangle doesn't claim its place, so a later card for the same place can still
// fill it.
Json::Items unrecognised_panel_cards(const Json& panel, const std::vector<std::uint64_t>& covered) {
    if (panel["panelStatus"].as_text() != "visible") return {};
    const std::uint64_t slot_count = mayhem_offer_slot_count(panel);
    std::set<std::uint64_t> taken(covered.begin(), covered.end());
    Json::Items cards;
    for (const Json& card : panel["panelSlots"].items())
        if (const auto index = card_index(card, slot_count);
            index && !taken.contains(*index) && has_place_on_screen(card)) {
            taken.insert(*index);
            cards.push_back(card);
        }
    std::ranges::stable_sort(cards, {}, [&](const Json& card) { return card_index(card, slot_count); });
    return cards;
}

OfferSlots display_slots(const Json& panel, const OfferSlots& recognised) {
    std::vector<std::uint64_t> covered;
    for (const MayhemOfferSlot& slot : recognised) covered.push_back(slot.index);
    // The cards are wrapped in a small panel so that preserved_panel_slots can read them.
    // slotCount must go along: without it the count would be three, and a card in the fourth place
    // would be lost. The covered places were left out, so the merged list has no place twice.
    const Json others = Json::object(
        {{"panelSlots", unrecognised_panel_cards(panel, covered)}, {"slotCount", mayhem_offer_slot_count(panel)}});
    OfferSlots slots = recognised;
    std::ranges::move(preserved_panel_slots(others), std::back_inserter(slots));
    std::ranges::stable_sort(slots, {}, &MayhemOfferSlot::index);
    return slots;
}

// The slots are taken in the order given, so callers must pass them sorted for equal offers to
// match. Hero "Abc" with ids 12 and 40 in places 0 and 1 gives "abc|0:id:12|1:id:40".
std::string offer_signature(std::string_view hero_key, const OfferSlots& slots) {
    std::string signature = ascii_lower(hero_key);
    for (const MayhemOfferSlot& slot : slots) signature += "|" + token(slot);
    return signature;
}

// The suffix keeps an offer of four with one card still unread apart from an offer of three with
// the same cards.
std::string offer_key(std::string_view hero_key, const OfferSlots& slots, std::uint64_t slot_count) {
    return offer_signature(hero_key, slots) + (slot_count == 4 ? "|slots:4" : "");
}

std::string slot_rects_json(const OfferSlots& slots) {
    Json rects = Json::array();
    for (const MayhemOfferSlot& slot : slots)
        rects.push(Json::object({{"slot", slot.index},
                                 {"capture", slot.raw["captureBounds"]},
                                 {"absolute", slot.raw["absoluteRect"]},
                                 {"raw", slot.raw["rawRect"]},
                                 {"effective", slot.raw["effectiveRect"]}}));
    return rects.to_text();
}

// An entry counts against the slot only if it is marked missing and names the same place. A slot
// that no entry mentions therefore passes, as does any slot when the list is empty.
bool slot_not_marked_missing(const MayhemOfferSlot& slot, const Json& augments) {
    return std::ranges::none_of(augments.items(), [&](const Json& entry) {
        const Json* index = first_member(entry, {"offeredIndex", "offered_index", "index"});
        return entry["recognition_missing"].as_bool() == true && index && index->as_u64() == slot.index;
    });
}

}
