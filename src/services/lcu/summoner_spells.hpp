#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/async.hpp"
#include "base/core/json.hpp"

namespace tarnivel::lcu {

struct ClientLink;

// By the game's own key or its English name, however these are written: "SummonerDot", "ignite"
std::optional<std::int64_t> summoner_spell_id_from_key(std::string_view text);
std::optional<std::int64_t> summoner_spell_entry_id(const Json& entry);

// {spell1Id, spell2Id}, or "summoner_spells_missing_ids". Flash goes where the plan says, else where the player has it.
Result<Json> build_summoner_spell_body(const Json& plan, const Json& current_selection);

// Sets the player's two spells in the running champion select.
Json apply_summoner_spells(ClientLink& link, const Scope& scope, const Json& plan);

}
