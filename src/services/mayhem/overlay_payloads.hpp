#pragma once
#include "services/bridge/bridge_state.hpp"
#include "services/mayhem/offer_slots.hpp"

// What the overlay over the augment cards is told, in each of its states.
namespace tarnivel::mayhem {

inline constexpr std::string_view augments_presentation = "overlay_mayhem_augments";

// The cards as they lie on the screen at this moment
struct SeenOffer {
    std::string_view hero_key;
    const Json& panel;
    const OfferSlots& slots;
    std::uint64_t generation = 0;
};
Json answered_payload(const bridge::BridgeState& state, const SeenOffer& offer, const Json& answer, bool from_cache);
// All attempts failed: "request_failed", or "not_offered".
Json unanswered_payload(const bridge::BridgeState& state, const SeenOffer& offer, std::string_view reason);

// While the backend is asked. What `shown` says of a card that is still there stays.
Json ocr_waiting_payload(const bridge::BridgeState& state, const SeenOffer& offer, const Json& shown);

// The cards are gone; what was said of them stays in the payload, unseen.
Json hidden_payload(const bridge::BridgeState& state, std::string_view hero_key, Json shown, bool seen_to_go);
Json phase_clear_payload(const bridge::BridgeState& state);

// Everything known about a champion, before anything is offered
Json static_prefetch_payload(const bridge::BridgeState& state, std::string_view hero_key, Json answer);

// An entry for each card that was found and can't be read, in place of those of an earlier look.
Json merge_missing_card_placeholders(const Json& augments, const Json::Items& cards);

}
