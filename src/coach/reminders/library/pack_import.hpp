#pragma once
#include "coach/reminders/library/library.hpp"

// How packs that players and creators pass on become decks of a library. A request brings the pack as its `code` or
// `item`. When one of these fails, the library is as it was.
namespace tarnivel::coach {

// Gives the id of the deck that holds the pack then. A creator's pack takes the place of its earlier revision; every
// other makes a new deck, which isn't switched on.
Result<std::string> import_pack(ReminderLibrary& library, const Json& request);

// Brings a deck to a newer revision of its pack. What the player has added to it stays.
Result<> update_pack(ReminderLibrary& library, const Json& request);

enum class Branches { paused, allowed };
// Several `items` of one creator's pack, all or none
Result<> import_creator_pack(ReminderLibrary& library, const Json& request, Branches branches);
bool has_branched_rules(const Json& pack);

// Which decks are there from this pack already; none where the id is empty.
struct EarlierDecks {
    std::string replaced;   // by import_pack
    std::string updatable;  // by update_pack
};
EarlierDecks decks_of_pack(const ReminderLibrary& library, const Json& pack);

}
