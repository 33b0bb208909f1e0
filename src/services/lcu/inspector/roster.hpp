#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/game/game_phase.hpp"
#include "services/bridge/bridge_state.hpp"

// Who is in a champion select or a match, and whose data may be looked up.
namespace tarnivel::lcu {

struct RosterPlayer {
    std::string slot;                   // "ally-0": names the player in the inspector's document
    std::string_view side;              // "ally" or "enemy"
    std::size_t index = 0;              // in the team
    std::optional<std::string> puuid;   // only of players who may be looked up
    std::string_view visibilityReason;  // "self", "visible", "anonymous", "obfuscated", "not_visible", "queue_hidden"
    std::int64_t championId = 0;
    std::string assignedPosition;
    bool isSelf = false;
};

struct InspectorRoster {
    std::string key;  // changes with everything that the inspector shows of the roster
    std::string_view stage;
    std::int64_t queueId = 0;
    std::vector<RosterPlayer> players;
    std::vector<std::string> queryable_puuids;  // each once
};

InspectorRoster build_champ_select_roster(const Json& session, std::int64_t queue_id,
                                          const std::optional<std::string>& local_puuid);
InspectorRoster build_live_game_roster(const Json& session, const std::optional<std::string>& local_puuid);

std::int64_t champ_select_queue_id(const Json& session, const bridge::BridgeState& state);
GamePhase session_phase_or_current(const Json& session, const bridge::BridgeState& state);

// Ids of nobody (zeros and dashes) are no puuids; letter case makes no difference between two.
std::optional<std::string> normalize_puuid(const Json& value);
bool same_puuid(const Json& value, std::string_view puuid);
std::optional<std::string> current_summoner_puuid(const bridge::BridgeState& state);

}
