#pragma once
#include "services/mayhem/augment_advice.hpp"
#include "services/mayhem/publication.hpp"

// Between the two sources of AugmentAdvice: what it sees, and what it asks.
namespace tarnivel::mayhem {

// What is on the screen at this moment
struct AugmentAdvice::Look {
    std::string hero_key;
    std::uint64_t generation = 0, slot_count = 3;
    PlatformSnapshot platform;
    Json panel;
    OfferSlots slots;
    std::string status;  // of the panel

    bool is_offer() const { return slots.size() >= least_cards; }
    SeenOffer seen() const { return {hero_key, panel, slots, generation}; }
};

// What the backend is asked, and for whom
struct AugmentAdvice::Question {
    std::string hero_key, offer_key, answer_key;
    std::uint64_t epoch = 0, generation = 0;
    PlatformSnapshot platform;
    OfferSlots slots;
    Json body;
    std::optional<Json> older_body;  // for a backend that doesn't know ids
    std::optional<MayhemOfferObservation> observation;
    diagnostics::RequestContext request;  // as the timeline of deliveries knows it
};

}
