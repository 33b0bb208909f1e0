/*
 * Keeps the champion catalogue in the inner record and looks champions up by id or key. Each
 * function takes the lock itself, so none may be called with it held.
 */
#include "services/bridge/champion_catalog.hpp"
#include "base/core/text.hpp"
#include "base/game/champion_identity.hpp"
#include "services/bridge/bridge_inner.hpp"

namespace tarnivel::bridge {

void store_champion_catalog(BridgeState& state, ChampionEntries champions) {
    // try_emplace leaves the client's entries alone and fills only the gaps. This happens before
    // the lock is taken, and the finished map then replaces the old one whole.
    for (const auto& [id, known] : champion_id_table())
        champions.try_emplace(static_cast<std::uint64_t>(id), ChampionEntry{known.key, known.name_zh});
    state.inner.lock()->champion_catalog = std::move(champions);
}

void insert_champion_catalog_entry(BridgeState& state, std::uint64_t id, ChampionEntry champion) {
    state.inner.lock()->champion_catalog[id] = std::move(champion);
}

std::optional<ChampionEntry> champion_entry_for_id(const BridgeState& state, std::int64_t id) {
    auto inner = state.inner.lock();
    const auto found = inner->champion_catalog.find(static_cast<std::uint64_t>(id));
    if (found == inner->champion_catalog.end()) return {};
    return found->second;
}

std::optional<std::uint64_t> champion_id_for_key(const BridgeState& state, std::string_view key) {
    auto inner = state.inner.lock();
    for (const auto& [id, champion] : inner->champion_catalog)
        if (ascii_equal(champion.key, key)) return id;
    return {};
}

std::optional<std::string> normalize_champion_reference(const BridgeState& state, std::string_view reference) {
    reference = trim(reference);
    if (reference.empty() || reference == "None") return {};
    // A number that is no known id falls through and comes back as its own digits.
    if (const auto id = parse_i64(reference))
        if (const auto champion = champion_entry_for_id(state, *id)) return ascii_lower(champion->key);
    return ascii_lower(reference);
}

}
