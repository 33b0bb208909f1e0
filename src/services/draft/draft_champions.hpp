#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// Champions as draft documents name them: a key such as "Garen", or an id in decimal. Both are called a champion's text
// here.
namespace tarnivel::bridge {
class BridgeState;
}

namespace tarnivel::draft {

bool is_usable_champion_text(std::string_view text);  // false for "None" and the like, and for what can be no key
std::optional<std::string> team_member_champion_text(const Json& member);
std::optional<std::string> ban_champion_text(const Json& value);

// All that has been banned, sorted, each once
std::vector<std::string> draft_bans(const Json& session);

// {id, championId, key, name_cn}, as far as the client's champions tell. A text that names none is its own key.
Json champion_reference(const bridge::BridgeState& state, std::string_view text);
std::string champion_key_of(const bridge::BridgeState& state, std::string_view text);

}
