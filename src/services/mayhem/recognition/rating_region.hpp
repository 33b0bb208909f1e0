#pragma once
#include "services/mayhem/recognition/slot_records.hpp"

namespace tarnivel::mayhem {

// The framed band near a card's lower edge, in the coordinates of the card's rectangle on the screen.
std::optional<Bounds> find_rating_region(const OfferPicture& picture, const Bounds& card_on_screen);

// Adds it to the cards' records where it is found.
void locate_rating_regions(const OfferPicture& picture, std::initializer_list<SlotRecords*> lists);

}
