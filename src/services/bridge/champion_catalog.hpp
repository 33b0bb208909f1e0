#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include "services/bridge/bridge_state.hpp"

// The champions as the connected League client names them; those that it hasn't told stand there as the program itself
// knows them.
namespace tarnivel::bridge {

struct ChampionEntry {
    std::string key;
    std::string name;
};
using ChampionEntries = std::unordered_map<std::uint64_t, ChampionEntry>;
void store_champion_catalog(BridgeState& state, ChampionEntries from_client);
void insert_champion_catalog_entry(BridgeState& state, std::uint64_t id, ChampionEntry champion);

std::optional<ChampionEntry> champion_entry_for_id(const BridgeState& state, std::int64_t id);
std::optional<std::uint64_t> champion_id_for_key(const BridgeState& state, std::string_view key);  // in any ASCII case

// The key in lower case of a champion given by its id or key; another text stays, in lower case. Nothing for "None".
std::optional<std::string> normalize_champion_reference(const BridgeState& state, std::string_view reference);

}
