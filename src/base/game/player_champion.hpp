#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "base/core/json_fields.hpp"

// Which champion a record speaks of. The game, the League client and the coach's own documents each name it under other
// members and in other forms. Texts that are returned as a view point into the record or last for ever.
namespace tarnivel {

// From a number or a text that holds one
std::optional<std::int64_t> champion_id_of_field(const Json& value);

struct ResolvedChampion {
    std::optional<std::int64_t> id;
    bool conflict = false;  // the record names two different champions
};
ResolvedChampion resolve_champion_id(const Json& record, Keys name_fields);

// The champion's key where it is known, else the name as it stands; empty when there is none, or two.
std::string_view champion_name_of_player(const Json& player);
// The same over other members, in the form in which champions are compared
std::string resolve_champion_key(const Json& record, Keys name_fields);
std::string lineup_champion_key(const Json& player);  // of a line-up, where a player may be a name alone
// The form in which champions are compared, of a player as well as of an icon on the minimap or a health bar: by the
// first name that is a champion's. Empty when there is none.
std::string tracked_champion_key(const Json& entry);
// Of an icon on the minimap, as it was recognised, and in the form in which champions are compared
std::string_view player_champion_name(const Json& entry);
std::string icon_champion_key(const Json& entry);

// The form in which champions are compared: lower-case ASCII letters and digits, without the game's prefixes
std::string normalize_champion_key(std::string_view text);
std::string champion_key_from_alias(std::string_view alias);  // of any name a champion has; empty when none has it

// All the keys under which a record names its champion, each once
std::vector<std::string> champion_identity_from_json(const Json& record);
bool player_matches_champion_key(const Json& player, std::string_view key);

}
