/*
 * Builds the payloads that tell the overlay what to show, one builder for each state. Where cards
 * are on the screen, a common head, a visible runtime and a list of card entries are put together,
 * and the list goes under two keys. The waiting and the hidden payload also draw on what was shown
 * before, so that text already known for a card isn't lost. Nothing is sent or stored here; the
 * caller does that with the finished object.
 */
#include "services/mayhem/overlay_payloads.hpp"
#include <algorithm>
#include <limits>
#include "base/core/json_fields.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/mayhem/choice_answer.hpp"
#include "services/mayhem/session_generation.hpp"

namespace tarnivel::mayhem {

namespace {

constexpr std::string_view native_source = "native_ocr";

Json payload_for(const bridge::BridgeState& state, std::string_view hero_key) {
    return Json::object({{"mode", "aram_mayhem"},
                         {"presentation", augments_presentation},
                         {"queueId", bridge::current_game_facts(state).queue},
                         {"champion", Json::object({{"key", hero_key}})},
                         {"updatedAt", state.clock().unix_ms_u64()}});
}

Json visible_runtime(const bridge::BridgeState& state, const SeenOffer& offer, std::string_view source_suffix,
                     std::string_view augment_source) {
    return Json::object({{"stateSource", fmt::format("{}{}", native_source, source_suffix)},
                         {"augmentSource", augment_source},
                         {"ocrAvailable", is_mayhem_ocr_available(state)},
                         {"recognizedCount", offer.slots.size()},
                         {"panelStatus", "visible"},
                         {"panelVisible", true},
                         {"refreshing", false}});
}

// Both keys carry the same list, so whoever changes one later has to change the other too.
void set_augments(Json& payload, Json augments) {
    payload.set("card_footer_blocks", augments);
    payload.set("currentAugments", std::move(augments));
}

Json payload_with_choice(const bridge::BridgeState& state, const SeenOffer& offer, const Json& choice, Json runtime) {
    Json payload = payload_for(state, offer.hero_key);
    set_augments(payload, build_current_augments(choice, offer.slots));
    payload.set("choicePayload", choice);
    payload.set("ocrDetections", offer.panel);
    // The generation the offer was seen in. `publish` reads it from here before the current one is
    // written over it.
    runtime.set("mayhemRuntimeGeneration", offer.generation);
    payload.set("runtime", std::move(runtime));
    return payload;
}

// Keeps the earlier entry only if it has finished loading and both its place and its augment key
// still fit. If just the middle card of three is exchanged, places 0 and 2 keep their text and
// place 1 starts loading. A slot without a key never matches, or else two empty keys would pass
// for the same augment.
Json waiting_entry(const MayhemOfferSlot& slot, const Json& shown) {
    for (const Json& entry : shown["currentAugments"].items()) {
        const Json* index = first_member(entry, {"offeredIndex", "index"});
        if (entry["loading"].as_bool() != true && index && index->as_u64() == slot.index && !slot.augment_key.empty() &&
            ascii_equal(text_of(entry["augment_key"]), slot.augment_key))
            return entry;
    }
    Json waiting = Json::object({{"offeredIndex", slot.index}, {"name", slot.label}, {"loading", true}});
    // This mark lets `merge_missing_card_placeholders` take the entry out again and put a
    // placeholder there.
    if (slot.raw["matchState"].as_text() == "unknown") waiting.set("recognition_missing", true);
    return waiting;
}

// Members other than these four stay as they are, such as `augmentSource`.
void hide(Json& runtime, std::string_view source) {
    if (!runtime.is_object()) runtime = Json::object();
    runtime.set("stateSource", source);
    runtime.set("panelStatus", "hidden");
    runtime.set("panelVisible", false);
    runtime.set("refreshing", false);
}

// A key that is present stays, whatever its value.
void add(Json& object, std::string_view key, const Json& value) {
    if (!object.contains(key)) object.set(key, value);
}

// Entries without a place go to the end.
std::uint64_t sort_key(const Json& entry) {
    return entry["offeredIndex"].as_u64().value_or(std::numeric_limits<std::uint64_t>::max());
}

}

Json answered_payload(const bridge::BridgeState& state, const SeenOffer& offer, const Json& answer, bool from_cache) {
    Json runtime = visible_runtime(state, offer, from_cache ? "_cache" : "", "ocr_detected");
    if (!from_cache) runtime.set("minRecognizedCount", least_cards);
    return payload_with_choice(state, offer, answer, std::move(runtime));
}

Json unanswered_payload(const bridge::BridgeState& state, const SeenOffer& offer, std::string_view reason) {
    Json runtime = visible_runtime(state, offer, "_no_data", "no_data");
    // Makes `render_state` say "no_data" for the payload as a whole, whatever the single entries
    // hold.
    runtime.set("choiceUnavailable", true);
    runtime.set("unavailableReason", reason);
    runtime.set("minRecognizedCount", least_cards);
    return payload_with_choice(state, offer, unavailable_choice_payload(offer.hero_key, offer.slots, reason),
                               std::move(runtime));
}

// No generation is set in the runtime here, so the publication is recorded without one for its
// source.
Json ocr_waiting_payload(const bridge::BridgeState& state, const SeenOffer& offer, const Json& shown) {
    Json entries = Json::array();
    for (const MayhemOfferSlot& slot : offer.slots) entries.push(waiting_entry(slot, shown));
    Json payload = payload_for(state, offer.hero_key);
    set_augments(payload, std::move(entries));
    payload.set("ocrDetections", offer.panel);
    payload.set("runtime", visible_runtime(state, offer, "_loading", "loading"));
    return payload;
}

Json hidden_payload(const bridge::BridgeState& state, std::string_view hero_key, Json shown, bool seen_to_go) {
    // Only a payload of this presentation is carried on; with another one, the hidden payload
    // starts empty.
    Json payload =
        std::as_const(shown)["presentation"].as_text() == augments_presentation ? std::move(shown) : Json::object();
    const Json present = payload_for(state, hero_key);
    // The fresh head goes over the old members, but of the champion only the key is replaced, so
    // that its other members last.
    for (const auto& [key, value] : present.members())
        if (key != "champion") payload.set(key, value);
    payload.member("champion").set("key", hero_key);
    add(payload, "currentAugments", Json::array());
    hide(payload.member("runtime"), seen_to_go ? "ocr_panel_hidden" : "ocr_waiting");
    return payload;
}

// Starts from nothing, so unlike `hidden_payload` it drops the earlier cards, the champion and the
// answer.
Json phase_clear_payload(const bridge::BridgeState& state) {
    Json payload = Json::object({{"mode", "aram_mayhem"},
                                 {"presentation", augments_presentation},
                                 {"currentAugments", Json::array()},
                                 {"updatedAt", state.clock().unix_ms_u64()}});
    hide(payload.member("runtime"), "phase_clear");
    return payload;
}

Json static_prefetch_payload(const bridge::BridgeState& state, std::string_view hero_key, Json answer) {
    Json payload = payload_for(state, hero_key);
    Json runtime =
        Json::object({{"augmentSource", "static_full_detail"}, {"ocrAvailable", is_mayhem_ocr_available(state)}});
    hide(runtime, "ingame_static_prefetch");
    payload.set("runtime", std::move(runtime));
    payload.set("currentAugments", Json::array());
    payload.set("hero", Json::object({{"hero_key", hero_key}, {"hero_name_zh", hero_key}}));
    if (answer.is_object()) {
        // The two objects fill each other. First the answer gets the members it lacks, then the
        // payload takes champion and hero back from it. So an answer that brings its own hero
        // keeps it and passes it on, while one without gets the plain one made from `hero_key`.
        // The second loop needs the first, which makes sure that both keys exist.
        for (const char* key : {"mode", "presentation", "currentAugments", "updatedAt", "runtime", "champion", "hero"})
            add(answer, key, std::as_const(payload)[key]);
        add(answer, "card_footer_blocks", Json::array());
        for (const char* key : {"champion", "hero"}) payload.set(key, std::as_const(answer)[key]);
    }
    payload.set("choicePayload", std::move(answer));
    return payload;
}

// With entries at places 0 and 2, and unread cards at 1 and 2, only place 1 gets a placeholder.
// Earlier placeholders go first, so that none stays behind for a card that has since left.
Json merge_missing_card_placeholders(const Json& augments, const Json::Items& cards) {
    Json::Items merged;
    std::ranges::copy_if(augments.items(), std::back_inserter(merged),
                         [](const Json& entry) { return entry["recognition_missing"].as_bool() != true; });
    for (const Json& card : cards) {
        // The largest number as the count means that no card is turned away here for lying beyond
        // the offer.
        const auto index = card_index(card, std::numeric_limits<std::uint64_t>::max());
        // Looks through the placeholders just added as well, so two cards at one place give a
        // single entry.
        const auto stands_there = [&](const Json& entry) { return entry["offeredIndex"].as_u64() == index; };
        if (!index || std::ranges::any_of(merged, stands_there)) continue;
        merged.push_back(Json::object({{"index", *index},
                                       {"offeredIndex", *index},
                                       {"offered_index", *index},
                                       {"is_offered", true},
                                       {"status", "unknown"},
                                       {"no_data", true},
                                       {"noData", true},
                                       {"recognition_missing", true}}));
    }
    std::ranges::stable_sort(merged, {}, sort_key);
    return merged;
}

}
