#include "services/bridge/player_inspector.hpp"
#include "base/core/text.hpp"

namespace tarnivel::bridge {

namespace {

bool is_active(const BridgeInner& inner) { return inner.inspector_active || !inner.inspector_watchers.empty(); }

void next_generation(BridgeInner& inner) {
    if (inner.inspector_generation < UINT64_MAX) ++inner.inspector_generation;
}

void reset(BridgeInner& inner) {
    next_generation(inner);
    inner.inspector_key.clear();
    inner.inspector_list.clear();
    inner.inspector_snapshot = {};
}

template <class Change>
void switch_inspector(BridgeState& state, Change change) {
    auto inner = state.inner.lock();
    const bool before = is_active(*inner);
    change(*inner);
    if (is_active(*inner) != before) reset(*inner);
}

bool matches(const BridgeInner& inner, const InspectorSession& session) {
    return inner.inspector_generation == session.generation && inner.inspector_key == session.roster_key;
}

}

std::string InspectorSession::mark(std::string_view text) const { return fmt::format("{}#{}", text, generation); }

bool is_player_inspector_active(const BridgeState& state) { return is_active(*state.inner.lock()); }
bool inspector_has_holders(const BridgeState& state) { return !state.inner.lock()->inspector_watchers.empty(); }

void set_player_inspector_holder(BridgeState& state, std::string_view holder, bool on) {
    const std::string_view name = trim(holder).empty() ? "default" : trim(holder);
    switch_inspector(state, [&](BridgeInner& inner) {
        if (on)
            inner.inspector_watchers.emplace(name);
        else if (const auto found = inner.inspector_watchers.find(name); found != inner.inspector_watchers.end())
            inner.inspector_watchers.erase(found);
    });
}

void set_inspector_keep_alive(BridgeState& state, bool on) {
    switch_inspector(state, [&](BridgeInner& inner) { inner.inspector_active = on; });
}

void reset_player_inspector(BridgeState& state) { reset(*state.inner.lock()); }

Json player_inspector_snapshot(const BridgeState& state) { return state.inner.lock()->inspector_snapshot; }
void set_player_inspector_snapshot(BridgeState& state, Json snapshot) {
    state.inner.lock()->inspector_snapshot = std::move(snapshot);
}

std::optional<Json> inspector_snapshot_for_key(const BridgeState& state, std::string_view roster_key) {
    const auto inner = state.inner.lock();
    if (inner->inspector_key != roster_key) return {};
    return inner->inspector_snapshot;
}

std::optional<std::uint64_t> begin_inspector_refresh(BridgeState& state, std::string_view roster_key, Json skeleton,
                                                     std::vector<std::string> queryable_puuids) {
    auto inner = state.inner.lock();
    if (!is_active(*inner)) return {};
    if (inner->inspector_key != roster_key) {
        next_generation(*inner);
        inner->inspector_key = roster_key;
    }
    inner->inspector_snapshot = std::move(skeleton);
    inner->inspector_list = std::move(queryable_puuids);
    return inner->inspector_generation;
}

bool commit_inspector_snapshot(BridgeState& state, const InspectorSession& session, Json snapshot,
                               std::vector<std::string> queryable_puuids) {
    auto inner = state.inner.lock();
    if (!is_active(*inner) || !matches(*inner, session)) return false;
    inner->inspector_snapshot = std::move(snapshot);
    inner->inspector_list = std::move(queryable_puuids);
    return true;
}

bool inspector_session_matches(const BridgeState& state, const InspectorSession& session) {
    const auto inner = state.inner.lock();
    return is_active(*inner) && matches(*inner, session);
}

std::optional<Json> store_inspector_season_champion(BridgeState& state, const InspectorSession& session,
                                                    std::string_view slot, std::uint64_t fetched_at, Json summary) {
    auto inner = state.inner.lock();
    if (inner->inspector_watchers.empty() || !matches(*inner, session)) return {};
    if (inner->inspector_snapshot["players"][slot]["fetchedAt"].as_u64() != fetched_at) return {};
    inner->inspector_snapshot.member("players").member(slot).set("seasonChampion", std::move(summary));
    return inner->inspector_snapshot;
}

}
