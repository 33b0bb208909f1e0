/*
 * Keeps one shared document about the players on show, together with who wants it and whose data
 * may be looked up. A refresh begins by storing a skeleton and getting a generation, does its slow
 * work without the lock, and then commits under that generation and roster key. Results whose
 * generation or key has been overtaken are refused. Each function takes the area's lock for
 * itself, so a check made in one call may no longer hold in the next.
 */
#include "services/bridge/player_inspector.hpp"
#include <algorithm>
#include <set>
#include "base/core/text.hpp"

namespace tarnivel::bridge {

namespace {

// An area of the bridge's state
struct Inspector {
    Json snapshot;
    // The roster that the snapshot and the lookup list were made for.
    std::string key;
    // Raised by a reset and by a change of roster, which is what makes older sessions stale.
    std::uint64_t generation = 0;
    std::set<std::string, std::less<>> watchers;  // who has it switched on
    bool kept_on = false;                         // by a share room
    std::vector<std::string> queryable;           // the puuids that may be looked up
};

bool is_active(const Inspector& inspector) { return inspector.kept_on || !inspector.watchers.empty(); }

// Stays at the largest value instead of wrapping to 0, where old numbers would come round again.
void next_generation(Inspector& inspector) {
    if (inspector.generation < UINT64_MAX) ++inspector.generation;
}

// Drops the document and raises the generation, so a refresh that is still running can't commit
// into the emptied state.
void reset(Inspector& inspector) {
    next_generation(inspector);
    inspector.key.clear();
    inspector.queryable.clear();
    inspector.snapshot = {};
}

// Resets when the change turns the inspector on or off as a whole. With A on, then B on, then A
// off, then B off, the first and the last step reset, and the two between keep the document.
template <class Change>
void switch_inspector(BridgeState& state, Change change) {
    auto inspector = state.area<Inspector>().lock();
    const bool before = is_active(*inspector);
    change(*inspector);
    if (is_active(*inspector) != before) reset(*inspector);
}

bool matches(const Inspector& inspector, const InspectorSession& session) {
    return inspector.generation == session.generation && inspector.key == session.roster_key;
}

}

std::string InspectorSession::mark(std::string_view text) const { return fmt::format("{}#{}", text, generation); }

bool is_player_inspector_active(const BridgeState& state) { return is_active(*state.area<Inspector>().lock()); }
bool inspector_has_holders(const BridgeState& state) { return !state.area<Inspector>().lock()->watchers.empty(); }

void set_player_inspector_holder(BridgeState& state, std::string_view holder, bool on) {
    // Holders without a name share one entry, so one of them switching off does so for all of
    // them.
    const std::string_view name = trim(holder).empty() ? "default" : trim(holder);
    switch_inspector(state, [&](Inspector& inspector) {
        if (on)
            inspector.watchers.emplace(name);
        else if (const auto found = inspector.watchers.find(name); found != inspector.watchers.end())
            inspector.watchers.erase(found);
    });
}

void set_inspector_keep_alive(BridgeState& state, bool on) {
    switch_inspector(state, [&](Inspector& inspector) { inspector.kept_on = on; });
}

void reset_player_inspector(BridgeState& state) { reset(*state.area<Inspector>().lock()); }

bool is_inspected_player(const BridgeState& state, std::string_view puuid) {
    const auto inspector = state.area<Inspector>().lock();
    return !puuid.empty() && std::ranges::any_of(inspector->queryable,
                                                 [&](const std::string& shown) { return ascii_equal(shown, puuid); });
}

Json player_inspector_snapshot(const BridgeState& state) { return state.area<Inspector>().lock()->snapshot; }
// Stores without asking for a session or a holder, unlike commit_inspector_snapshot.
void set_player_inspector_snapshot(BridgeState& state, Json snapshot) {
    state.area<Inspector>().lock()->snapshot = std::move(snapshot);
}

std::optional<Json> inspector_snapshot_for_key(const BridgeState& state, std::string_view roster_key) {
    const auto inspector = state.area<Inspector>().lock();
    if (inspector->key != roster_key) return {};
    return inspector->snapshot;
}

std::optional<std::uint64_t> begin_inspector_refresh(BridgeState& state, std::string_view roster_key, Json skeleton,
                                                     std::vector<std::string> queryable_puuids) {
    auto inspector = state.area<Inspector>().lock();
    if (!is_active(*inspector)) return {};
    // The same roster keeps its generation, so a refresh of it that began earlier may still
    // commit. Another roster goes from, say, 4 to 5 and shuts out sessions with 4.
    if (inspector->key != roster_key) {
        next_generation(*inspector);
        inspector->key = roster_key;
    }
    inspector->snapshot = std::move(skeleton);
    // Replaced together with the snapshot under one lock, so the players who may be looked up fit
    // those who are shown.
    inspector->queryable = std::move(queryable_puuids);
    return inspector->generation;
}

bool commit_inspector_snapshot(BridgeState& state, const InspectorSession& session, Json snapshot,
                               std::vector<std::string> queryable_puuids) {
    auto inspector = state.area<Inspector>().lock();
    if (!is_active(*inspector) || !matches(*inspector, session)) return false;
    inspector->snapshot = std::move(snapshot);
    inspector->queryable = std::move(queryable_puuids);
    return true;
}

bool inspector_session_matches(const BridgeState& state, const InspectorSession& session) {
    const auto inspector = state.area<Inspector>().lock();
    return is_active(*inspector) && matches(*inspector, session);
}

std::optional<Json> store_inspector_season_champion(BridgeState& state, const InspectorSession& session,
                                                    std::string_view slot, std::uint64_t fetched_at, Json summary) {
    auto inspector = state.area<Inspector>().lock();
    // Stricter than a commit: a share room alone isn't enough here, somebody must be watching.
    if (inspector->watchers.empty() || !matches(*inspector, session)) return {};
    // If the player's data has been fetched anew meanwhile, the figures belong to the older data
    // and are dropped.
    if (inspector->snapshot["players"][slot]["fetchedAt"].as_u64() != fetched_at) return {};
    inspector->snapshot.member("players").member(slot).set("seasonChampion", std::move(summary));
    return inspector->snapshot;
}

}
