#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "coach/reminders/library/library.hpp"

// How the program's own packs become decks of a library.
namespace tarnivel::coach {

struct InstalledPack {
    std::string deck_id;
    bool was_present = false;  // from before; nothing has changed then
};
// Asked for by `packId`, `locale` and `expectedRevision`. The new deck isn't switched on.
Result<InstalledPack> import_official_pack(ReminderLibrary& library, const Json& request);

// Gives a new user one deck for each role, in "zh-CN" or "en-US", all of them switched on.
void seed_official_general_packs(ReminderLibrary& library, std::string_view locale);

// What tells later where a deck and its rules came from
bool is_official_deck(const Deck& deck, std::string_view pack_id);
Json official_source(std::string_view pack_id, const Json& revision, const Json& pack);
std::string official_origin(std::string_view pack_id, const Json& revision);

// The pack's rules as new ones of a library
Result<Json> pack_rules_for_install(const Json& pack, std::string_view origin);

// What a deck is called and shown with, and for which champion it is
Result<> describe_by_pack(Deck& deck, const Json& pack, std::optional<std::string_view> champion);

// Decks from the first revision of a pack follow its second one; what the player has changed stays. True when there was
// one.
Result<bool> refresh_official_decks(ReminderLibrary& library, std::string_view pack_id);

}
