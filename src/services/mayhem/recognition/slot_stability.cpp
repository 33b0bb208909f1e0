/*
 * Carries a card's reading over pictures in which it couldn't be read, as long as its pixels stay
 * the same. For each slot it remembers the last matched record with the look it was read from, and
 * separately how long the same unknown text has been there. An update first settles the remembered
 * matches, then follows the texts still unknown, then sorts. Both memories depend on the times
 * passed in, so these must not run backwards.
 */
#include "services/mayhem/recognition/slot_stability.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"

namespace tarnivel::mayhem {

namespace {

// `held_for` limits two things: how long ago the look was last confirmed, and how long ago the
// card was really matched.
constexpr Duration held_for = 2800ms, text_gap = 500ms, text_is_stable_after = 1s;

constexpr const char* geometry[] = {"rawRect",     "absoluteRect", "effectiveRect",     "captureBounds",
                                    "calibration", "panelScore",   "panelVisibleSlots", "panelSlotScores"};

// The middle half of the card's width, in its upper part: a card of 200 by 360 at the origin gives
// x 50, y 30, 100 wide and 90 high.
Bounds icon_area(const Bounds& card, ClientSize client) {
    return clamp_rect({card.x + card.width / 4, card.y + card.height / 12, card.width / 2, card.height / 4}, client);
}

}

SlotLooks slot_looks(const OfferPicture& picture, const CardLayout& layout) {
    SlotLooks looks;
    for (std::size_t slot = 0; slot < std::min(looks.size(), layout.size()); ++slot) {
        const Bounds icon = icon_area(layout[slot].card, picture.size());
        const Bounds name = pad_name_band(layout[slot].name_band, picture.size());
        SlotLook look{icon, name, picture.cut(icon), picture.cut(name)};
        if (!look.icon.pixels.empty()) looks[slot] = std::move(look);
    }
    return looks;
}

bool SlotStability::Held::icon_is_same(TimePoint now, const SlotLook& other) const {
    return now - confirmed_at <= held_for && look.icon_place == other.icon_place && look.icon == other.icon;
}

// Two names that couldn't be cut out would compare as equal, so an empty one is never taken as the
// same.
bool SlotStability::Held::name_is_same(const SlotLook& other) const {
    return !look.name.pixels.empty() && look.name_place == other.name_place && look.name == other.name;
}

// True when the remembered reading takes the place of the present one.
bool SlotStability::hold(std::size_t slot, TimePoint now, const std::optional<SlotLook>& look, const SlotRecords& panel,
                         SlotRecords& records) {
    auto& held = held_[slot];
    if (!look) {
        held.reset();
        return false;
    }
    if (const Json* matched = find_matched_slot(records, slot)) {
        held = Held{*look, now, now, *matched};
        return false;
    }
    if (!held) return false;
    const Json* place = find_slot(panel, slot);
    if (!place || !held->icon_is_same(now, *look)) {
        held.reset();
        return false;
    }
    // Another name under the same icon isn't replaced, but the memory is kept, as the name may
    // look the same again. It isn't confirmed either, so it lapses after 2.8 seconds.
    if (!held->name_is_same(*look)) return false;
    held->confirmed_at = now;
    // Matched at 0 s and unchanged at 2 s, the reading is used; at 3 s it no longer is. The time
    // of confirmation moves on all the same, so `unchanged` can still recognise the card.
    if (now - held->matched_at > held_for) return false;

    Json record = held->record;
    // The card may have been measured anew since the reading, so all that tells its place comes
    // from the present panel record. The stored record itself stays as it was read.
    for (const char* key : geometry)
        if (const Json* value = place->find(key)) record.set(key, *value);
    std::erase_if(records, [&](const Json& other) { return slot_index_of(other) == slot; });
    records.push_back(std::move(record));
    return true;
}

void SlotStability::follow_unknown_texts(TimePoint now, const SlotLooks& looks, std::size_t slots,
                                         SlotRecords& records) {
    SlotSet followed;
    for (Json& record : records) {
        const auto slot = slot_index_of(record);
        const std::string text(trim(text_of(std::as_const(record)["text"])));
        if (!slot || *slot >= slots || std::as_const(record)["matchState"].as_text() != "unknown" || text.empty() ||
            !looks[*slot] || looks[*slot]->name.pixels.empty())
            continue;
        auto& unknown = unknown_[*slot];
        // Text seen at 0, 0.4, 0.8 and 1.2 s is stable at the last of these. Other text, or a gap
        // of more than half a second, starts the count again.
        if (!unknown || unknown->text != text || now - unknown->last_seen_at > text_gap)
            unknown = UnknownText{text, now, now};
        unknown->last_seen_at = now;
        record.set("unknownTextStable", now - unknown->first_seen_at >= text_is_stable_after);
        followed.set(*slot);
    }
    for (std::size_t slot = 0; slot < unknown_.size(); ++slot)
        if (!followed[slot]) unknown_[slot].reset();
}

SlotSet SlotStability::update(TimePoint now, const SlotLooks& looks, const SlotRecords& panel, std::size_t slots,
                              SlotRecords& records) {
    SlotSet remembered;
    for (std::size_t slot = 0; slot < std::min(slots, looks.size()); ++slot)
        remembered[slot] = hold(slot, now, looks[slot], panel, records);
    // This has to follow `hold`: a slot that got its remembered match back has no unknown record
    // any more, so its text count is dropped.
    follow_unknown_texts(now, looks, slots, records);
    sort_slots(records);
    return remembered;
}

bool SlotStability::unchanged(TimePoint now, const SlotLooks& looks, SlotSet seen_clearly) const {
    for (std::size_t slot = 0; slot < looks.size(); ++slot)
        if (held_[slot] && looks[slot] && held_[slot]->icon_is_same(now, *looks[slot]) &&
            (seen_clearly[slot] || held_[slot]->name_is_same(*looks[slot])))
            return true;
    return false;
}

}
