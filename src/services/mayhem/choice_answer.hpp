#pragma once
#include "services/mayhem/offer_slots.hpp"

// What the backend says to an offer: one entry for each augment. There are two generations of the answer; `v3` names
// augments by their ids, in the order of the question, the older one by what was read on the cards.
namespace tarnivel::mayhem {

bool is_choice_v3(const Json& answer);
bool is_choice_answer(const Json& answer);  // of either generation
// The answer doesn't fit the question that named ids, so that the older one has to be asked.
bool needs_v2_compatibility(const Json& answer, const Json& question);
// Stands for the answer when none came
Json unavailable_choice_payload(std::string_view hero_key, const OfferSlots& slots, std::string_view reason);

// One entry for each card: what was answered to it, else that there is no data.
Json build_current_augments(const Json& answer, const OfferSlots& slots);
Json no_data_augment_entry(const MayhemOfferSlot& slot);
bool choice_is_actionable(const Json& answer, const OfferSlots& slots);  // every card has its grade

}
