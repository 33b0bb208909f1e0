#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "services/bridge/bridge_state.hpp"

// The player inspector's document and who looks at it. What is looked up for players who are no longer shown is dropped
// here.
namespace tarnivel::bridge {

// One refresh of the document. Its results count while the same players are shown.
struct InspectorSession {
    std::string roster_key;
    std::uint64_t generation = 0;
    std::uint32_t history_count = 0;  // games for each player

    std::string mark(std::string_view text) const;  // "text#generation"
};

bool is_player_inspector_active(const BridgeState& state);
bool inspector_has_holders(const BridgeState& state);  // a share room alone doesn't count
void set_player_inspector_holder(BridgeState& state, std::string_view holder, bool on);
void set_inspector_keep_alive(BridgeState& state, bool on);
void reset_player_inspector(BridgeState& state);

// Whether the player is among those who are shown, whose data may be looked up; in any ASCII case.
bool is_inspected_player(const BridgeState& state, std::string_view puuid);

Json player_inspector_snapshot(const BridgeState& state);
void set_player_inspector_snapshot(BridgeState& state, Json snapshot);
std::optional<Json> inspector_snapshot_for_key(const BridgeState& state, std::string_view roster_key);

// The refresh's generation; nothing while nobody looks.
std::optional<std::uint64_t> begin_inspector_refresh(BridgeState& state, std::string_view roster_key, Json skeleton,
                                                     std::vector<std::string> queryable_puuids);
// False when other players are shown by now.
bool commit_inspector_snapshot(BridgeState& state, const InspectorSession& session, Json snapshot,
                               std::vector<std::string> queryable_puuids);
bool inspector_session_matches(const BridgeState& state, const InspectorSession& session);

// One player's figures, for the data that was fetched at that time. The whole document, when they still belong to it.
std::optional<Json> store_inspector_season_champion(BridgeState& state, const InspectorSession& session,
                                                    std::string_view slot, std::uint64_t fetched_at, Json summary);

}
