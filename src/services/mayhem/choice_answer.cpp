/*
 * Matches the backend's answer to the offered cards and judges whether that answer can be used.
 * build_current_augments wraps the answer in Entries, which finds the entry meant for each slot;
 * entry_for then copies it and fills in place, ids, names and, where nothing was said, the no-data
 * fields. choice_is_actionable takes the same path and inspects its result. needs_v2_compatibility
 * instead compares the raw answer with the question and doesn't look at slots.
 */
#include "services/mayhem/choice_answer.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"

namespace tarnivel::mayhem {

namespace {

constexpr std::string_view no_data_text = "暂无数据";

bool is_positive_int(const Json& value) { return positive(value.as_i64()).has_value(); }

// The "id" wins; "augment_id" only counts when "id" is no positive integer.
std::optional<std::int64_t> entry_augment_id(const Json& entry) {
    const auto id = positive(entry["id"].as_i64());
    return id ? id : positive(entry["augment_id"].as_i64());
}

std::optional<std::int64_t> entry_offered_index(const Json& entry) {
    const Json* index = first_member(entry, {"offered_index", "offeredIndex"});
    return index ? index->as_i64() : std::nullopt;
}

// Last check before an entry is given to a card. A card without an id can't contradict anything,
// so there the caller's flag decides.
bool entry_matches_slot(const Json& entry, const MayhemOfferSlot& slot, bool accept_without_id) {
    if (!slot.augment_id) return accept_without_id;
    // Two valid ids that differ make the entry ambiguous, so it is refused even if one of them is
    // the card's.
    if (is_positive_int(entry["id"]) && is_positive_int(entry["augment_id"]) && entry["id"] != entry["augment_id"])
        return false;
    if (const auto id = entry_augment_id(entry)) return id == slot.augment_id;
    const std::string_view key = text_of(entry["augment_key"]);
    // Without any id the keys decide. A key that is absent on either side is no contradiction, and
    // the entry stands by its position alone.
    return key.empty() || slot.augment_key.empty() || ascii_equal(key, slot.augment_key);
}

// The answer's entries, and how they tell which card they mean
class Entries {
public:
    explicit Entries(const Json& answer) : legacy_(!answer.contains("recommendations")) {
        entries_ = answer[legacy_ ? "card_footer_blocks" : "recommendations"].items();
        for (const Json& entry : entries_)
            if (const auto index = entry_offered_index(entry)) {
                indexed_ = true;
                // A single index of 0 switches the whole answer to counting from zero; otherwise
                // it counts from one. With indexes 1, 2, 3 the first card looks for 1, with 0, 1,
                // 2 it looks for 0.
                from_zero_ |= *index == 0;
            }
    }

    // An id beats the position, as the answer may be in another order than the cards. The check at
    // the end keeps an entry found by position from landing on a card with another id. Cards
    // without an id get the entry of their position only from the older generation.
    const Json* for_card(const MayhemOfferSlot& slot, std::size_t position) const {
        const Json* found = only_with_id(slot.augment_id);
        if (!found) found = at(position);
        return found && entry_matches_slot(*found, slot, legacy_) ? found : nullptr;
    }

private:
    // An id that two entries share doesn't tell which is meant, so it yields null and for_card
    // goes on by position.
    const Json* only_with_id(std::optional<std::int64_t> id) const {
        if (!id) return nullptr;
        const auto has_id = [&](const Json& entry) { return entry_augment_id(entry) == id; };
        const auto found = std::ranges::find_if(entries_, has_id);
        if (found == entries_.end()) return nullptr;
        const std::span later(std::next(found), entries_.end());
        return std::ranges::none_of(later, has_id) ? &*found : nullptr;
    }

    const Json* at(std::size_t position) const {
        // As soon as one entry has an index, array order no longer counts: a card whose index
        // nobody names gets null, not its neighbour's entry.
        if (!indexed_) return position < entries_.size() ? &entries_[position] : nullptr;
        const auto index = static_cast<std::int64_t>(position + (from_zero_ ? 0 : 1));
        const auto found =
            std::ranges::find_if(entries_, [&](const Json& entry) { return entry_offered_index(entry) == index; });
        return found == entries_.end() ? nullptr : &*found;
    }

    bool legacy_, indexed_ = false, from_zero_ = false;
    // A view into the answer, which must outlive this object and the pointers that for_card hands
    // out.
    std::span<const Json> entries_;
};

// Fills gaps only, so what the answer said is kept; the callers use set where the card has to win.
void add(Json& entry, std::string_view key, Json value) {
    if (!entry.contains(key)) entry.set(key, std::move(value));
}

// Overwrites whatever numbering the answer used, so that all three spellings carry the slot's own
// index.
void name_place(Json& entry, const MayhemOfferSlot& slot) {
    for (const char* key : {"index", "offeredIndex", "offered_index"}) entry.set(key, slot.index);
    entry.set("is_offered", true);
    entry.set("ocr_text", slot.ocr_text);
    entry.set("ocr_confidence", slot.ocr_confidence);
}

void say_no_data(Json& entry) {
    add(entry, "status", "unknown");
    for (const char* key : {"no_data", "noData"}) add(entry, key, true);
    for (const char* key : {"display_status", "summary", "tip_short"}) add(entry, key, no_data_text);
    add(entry, "render_lines", Json::array({no_data_text}));
}

Json entry_for(const MayhemOfferSlot& slot, const Json* answered) {
    // Only an explicit "unknown" counts as unread; a slot without matchState passes as read. An
    // unread card accepts an answer only if that carries an id.
    const bool was_read = slot.raw["matchState"].as_text() != "unknown";
    if (!was_read && !(answered && entry_augment_id(*answered))) return no_data_augment_entry(slot);

    // Has to be settled before the entry is filled below, since afterwards even an empty answer
    // would look as if it had content.
    const bool has_content = answered && answered->is_object() && !answered->empty();
    Json entry = answered && answered->is_object() ? *answered : no_data_augment_entry(slot);
    name_place(entry, slot);
    if (!slot.augment_key.empty()) add(entry, "augment_key", slot.augment_key);
    // An id in the answer that is no positive integer is replaced; a valid one stays.
    if (slot.augment_id)
        for (const char* key : {"augment_id", "id"})
            if (!is_positive_int(std::as_const(entry)[key])) entry.set(key, *slot.augment_id);
    // Must come before "name", which falls back on the augment_name of the entry.
    add(entry, "augment_name", slot.label);
    if (const std::string_view name = text_of(slot.raw["matchedNameEn"]); !name.empty()) add(entry, "name_en", name);
    add(entry, "name", std::as_const(entry)["augment_name"].as_text().value_or(slot.label));
    if (!has_content) say_no_data(entry);
    return entry;
}

}

bool is_choice_v3(const Json& answer) {
    return answer["schema_version"].as_text() == "mayhem_overlay_choice_v3" && answer["recommendations"].is_array();
}

bool is_choice_answer(const Json& answer) { return is_choice_v3(answer) || answer["card_footer_blocks"].is_array(); }

bool needs_v2_compatibility(const Json& answer, const Json& question) {
    const auto asked = question["offered_augment_ids"].items();
    const auto answered = answer["recommendations"].items();
    // Equal sizes are also what allows the loop to use one index for both lists.
    if (!is_choice_v3(answer) || !question["offered_augment_ids"].is_array() || answered.size() != asked.size())
        return true;
    for (std::size_t i = 0; i < asked.size(); ++i) {
        const Json& entry = answered[i];
        for (const char* key :
             {"id", "offered_index", "grade", "score", "reason", "status", "pick_rate", "synergy_ids"})
            if (!entry.contains(key)) return true;
        // The backend may leave the id null if it says outright that it has no data; that is a
        // proper answer and no reason to ask again.
        const bool without_data = entry["id"].is_null() && entry["no_data"].as_bool() == true;
        // Order is part of the contract: the third entry (i = 2) must have offered_index 3 and the
        // third id that was asked.
        if (entry["offered_index"].as_u64() != i + 1 || (entry["id"] != asked[i] && !without_data)) return true;
    }
    return false;
}

// Has the shape of the older generation, so is_choice_answer accepts it and Entries reads its
// card_footer_blocks. Each entry says no_data, hence choice_is_actionable is false for it.
Json unavailable_choice_payload(std::string_view hero_key, const OfferSlots& slots, std::string_view reason) {
    Json texts = Json::array(), entries = Json::array();
    for (const MayhemOfferSlot& slot : slots) {
        texts.push(slot.ocr_text);
        entries.push(no_data_augment_entry(slot));
    }
    return Json::object({{"schema_version", "mayhem_overlay_choice_v2"},
                         {"hero_key", hero_key},
                         {"response_version", "v2"},
                         {"status", "unavailable"},
                         {"reason", reason},
                         {"offered_augments", std::move(texts)},
                         {"card_footer_blocks", std::move(entries)},
                         {"main_overlay", Json::object()}});
}

Json build_current_augments(const Json& answer, const OfferSlots& slots) {
    const Entries entries(answer);
    Json augments = Json::array();
    for (std::size_t i = 0; i < slots.size(); ++i) augments.push(entry_for(slots[i], entries.for_card(slots[i], i)));
    return augments;
}

Json no_data_augment_entry(const MayhemOfferSlot& slot) {
    Json entry = Json::object({{"augment_name", slot.label}, {"name", slot.label}});
    name_place(entry, slot);
    say_no_data(entry);
    if (slot.raw["matchState"].as_text() == "unknown") entry.set("recognition_missing", true);
    if (!slot.augment_key.empty()) entry.set("augment_key", slot.augment_key);
    if (slot.augment_id)
        for (const char* key : {"augment_id", "id"}) entry.set(key, *slot.augment_id);
    return entry;
}

bool choice_is_actionable(const Json& answer, const OfferSlots& slots) {
    const Json augments = build_current_augments(answer, slots);
    // all_of is true for an empty list, so an offer without cards is ruled out first. One card
    // without data or grade spoils the whole: two graded cards of three give false.
    return !slots.empty() && std::ranges::all_of(augments.items(), [](const Json& entry) {
        return entry["no_data"].as_bool() != true && !text_of(entry["grade"]).empty();
    });
}

}
