/*
 * Turns what the overlay reports into texts for two questions, which augment to take and who
 * killed the player. For the first, read_mayhem_offer checks that the overlay shows a complete
 * offer of this very moment and sorts its cards by place, read_mayhem_choice checks the reply
 * against the number of slots, and mayhem_pick_text words the result. Places count from zero
 * throughout and from one only in the text keys. A doubtful card or place voids the whole offer or
 * reply, so no partial result gets through.
 */
#include "coach/questions/mayhem_answers.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/game/champion_identity.hpp"
#include "coach/notices/companion_voice.hpp"
#include "services/mayhem/offer_slots.hpp"

namespace tarnivel::coach {

namespace {

// Holds only if the panel is visible and settled and all generations match the moment, so that an
// offer from an earlier game or refresh isn't answered. The session is compared twice, for the
// panel and for its delivery, because either could lag behind the other.
bool is_shown_for(const Json& data, const MayhemMoment& moment) {
    const Json &runtime = data["runtime"], &delivery = runtime["deliveryDiagnostic"], &debug = runtime["debug"];
    // An absent number equals nothing, not even a wanted 0.
    const auto is = [](const Json& value, std::uint64_t wanted) { return value.as_u64() == wanted; };
    // An absent flag counts as off. So panelVisible has to be there and true, while "refreshing"
    // or "interactive" may be left out.
    const auto is_on = [](const Json& value) { return value.as_bool() == true; };
    return data["presentation"].as_text() == "overlay_mayhem_augments" && is_on(runtime["panelVisible"]) &&
           runtime["panelStatus"].as_text() == "visible" && !is_on(runtime["refreshing"]) &&
           !is_on(runtime["choiceUnavailable"]) && is(runtime["mayhemIdentityGeneration"], moment.identity) &&
           is(runtime["mayhemRuntimeGeneration"], moment.session) &&
           is(runtime["mayhemSourceGeneration"], moment.platform) &&
           delivery["schemaVersion"].as_text() == "mayhem_overlay_delivery_key_v1" &&
           is(delivery["mayhemRuntimeGeneration"], moment.session) && is(delivery["refreshGeneration"], moment.data) &&
           !is_on(debug["interactive"]) && !is_on(debug["calibration"]["sessionActive"]);
}

// Tries the names in the wanted language first and then the others, so a card with only a Chinese
// name is still named in English answers.
std::string_view augment_name(const Json& card, std::string_view locale) {
    return locale == "en-US"
               ? first_nonempty_text(card, {"name_en", "augment_name_en", "nameEn", "name", "augment_name", "name_zh"})
               : first_nonempty_text(card, {"name", "augment_name", "name_zh", "name_en", "augment_name_en", "nameEn"});
}

std::optional<MayhemOffer::Augment> read_augment(const Json& card, std::string_view locale) {
    // One raised flag or one such status is enough to refuse the card, even if it has an id and a
    // name.
    const bool is_unknown = std::ranges::any_of(Keys{"loading", "no_data", "noData", "recognition_missing"},
                                                [&](std::string_view key) { return card[key].as_bool() == true; }) ||
                            one_of(card["status"], {"trap", "unknown"});
    const auto id = json_i64_or_text(first_present_key(card, {"id", "augment_id"}));
    const std::string_view name = augment_name(card, locale);
    // An id of zero must be refused here, because read_mayhem_offer takes 0 as the mark of a place
    // not yet filled.
    if (is_unknown || !positive(id) || name.empty()) return {};
    return MayhemOffer::Augment{static_cast<std::uint64_t>(*id), std::string(name)};
}

// One name gets the text for that number of slots, such as "mayhem.pick_of_3"; otherwise the names
// are joined as tied.
std::string pick_sentence(const std::vector<std::string>& names, std::size_t slots, std::string_view locale) {
    if (names.size() == 1)
        return native_text(locale, fmt::format("mayhem.pick_of_{}", slots), fmt::arg("name", names.front()));
    return native_text(locale, "mayhem.tied",
                       fmt::arg("names", join(names, native_text(locale, "mayhem.between_names"))));
}

}

std::optional<MayhemOffer> read_mayhem_offer(const Json& data, const MayhemMoment& moment, std::string_view locale) {
    const auto seq = data["runtime"]["deliveryDiagnostic"]["publishSeq"].as_u64();
    const Json& cards = data["currentAugments"];
    const std::size_t slots = mayhem::mayhem_offer_slot_count(data);
    // A sequence number of 0 counts as nothing published.
    if (!seq || *seq == 0 || !is_shown_for(data, moment) || cards.size() != slots) return {};

    MayhemOffer offer{*seq, std::vector<MayhemOffer::Augment>(slots)};
    for (const Json& card : cards.items()) {
        const auto place = card["offeredIndex"].as_u64();
        auto augment = read_augment(card, locale);
        // Refuses a place outside the offer, a place already filled and an augment seen before. As
        // there are as many cards as slots and none shares a place, each slot is filled when the
        // loop ends. With two cards at index 1, the second finds an id other than 0 there and the
        // offer is void.
        if (!augment || !place || *place >= slots || offer.augments[*place].id != 0 ||
            std::ranges::find(offer.augments, augment->id, &MayhemOffer::Augment::id) != offer.augments.end())
            return {};
        offer.augments[*place] = *std::move(augment);
    }
    return offer;
}

std::optional<std::vector<std::size_t>> read_mayhem_choice(const Json& reply, std::size_t slots) {
    const Json& places = reply["slots"];
    if (!places.is_array() || places.size() > slots) return {};
    std::vector<std::size_t> best;
    for (const Json& place : places.items()) {
        const auto index = place.as_u64();
        // One bad place voids the whole reply, since dropping it could turn a tie into a clear
        // pick.
        if (!index || *index >= slots) return {};
        best.push_back(*index);
    }
    // Sorting gives the ascending order and also brings duplicates side by side for adjacent_find:
    // [2, 0] becomes [0, 2], while [1, 1] gives none.
    std::ranges::sort(best);
    return std::ranges::adjacent_find(best) == best.end() ? std::optional(best) : std::nullopt;
}

// `best` has to come from read_mayhem_choice with this offer's number of slots, because its places
// index the augments unchecked.
std::string mayhem_pick_text(const MayhemOffer& offer, const std::vector<std::size_t>& best, std::string_view locale) {
    constexpr std::size_t longest = 96;
    const std::size_t slots = offer.augments.size();
    std::vector<std::string> names, places;
    for (const std::size_t slot : best) {
        names.push_back(offer.augments[slot].name);
        // Slot 0 of 3 takes the text "mayhem.place_1_of_3".
        places.emplace_back(native_text(locale, fmt::format("mayhem.place_{}_of_{}", slot + 1, slots)));
    }
    std::string sentence = pick_sentence(names, slots, locale);
    // A sentence of up to 96 characters keeps the names; a longer one is worded again with the
    // places on screen.
    return count_characters(sentence) <= longest ? sentence : pick_sentence(places, slots, locale);
}

// Tells apart no death, a death whose killer can't be named, and a named killer. A killer without
// a champion id, or with one that has no name in this locale, falls back to the second text.
std::string mayhem_killer_text(const LiveMatch& match, std::string_view locale) {
    const RecentKiller death = companion_recent_killer(match);
    if (!death.has_died) return std::string(native_text(locale, "mayhem.no_death"));
    const auto id = death.killer ? death.killer->champion_id : std::nullopt;
    const auto name = id ? champion_localized_name(*id, locale) : std::nullopt;
    return name ? native_text(locale, "mayhem.killer", fmt::arg("name", *name))
                : std::string(native_text(locale, "mayhem.unknown_killer"));
}

}
