#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include "base/core/json.hpp"
#include "base/core/result.hpp"
#include "base/game/game_phase.hpp"
#include "services/bridge/bridge_state.hpp"

// The running match as the backend needs it to plan items: who plays what, at which level, with which items.
namespace tarnivel::draft {

// What is known beside the game's own document
struct PictureContext {
    std::optional<std::int64_t> game_id;
    GamePhase phase{};
    Json version;  // where the game doesn't tell its own
    std::string locale;
    const Json& client;  // the League client's word on the lanes: lcu_update_payload
    std::int64_t map_id = 0;
};

// Fails with a code unless it is an unambiguous match on Summoner's Rift with a known player.
Result<Json> project_build_plan(const Json& snapshot, const Json& own_entry, const PictureContext& context,
                                const bridge::BridgeState& state);

// [match, champion, role, version]: another one means another match or player. Null for what isn't known.
Json projection_identity_key(const Json& snapshot, const Json& own_entry, const PictureContext& context,
                             const bridge::BridgeState& state);

// How strong one ability of three champions is: the backend compares its own sums with it. Null for all others.
Json project_ability_snapshot(const Json& snapshot, std::int64_t champion, double game_time);

}
