#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "services/bridge/bridge_state.hpp"

// The backend's plan for the forming line-up: made during champion select, then told by the live coach and used by live
// questions. It holds for one role and the same ten champions, and the first match that reads it keeps it.
namespace tarnivel::bridge {

struct LineupSignature {
    std::vector<std::string> allies, enemies;  // sorted
    bool operator==(const LineupSignature&) const = default;
};

struct TeamStrategyRecord {
    std::optional<std::int64_t> bound_game_id;
    LineupSignature lineup;
    std::string role;
    std::string voice;
    std::vector<Json> cues;
    Json context;
    bool has_lineup_coach = false;
};

// The champions of both sides as tokens: their keys in lower case
struct TeamPicks {
    std::vector<std::string> allies, enemies;
};
std::optional<LineupSignature> lineup_signature(const TeamPicks& picks);  // only for five different champions a side

// Tokens for champions given as ids or keys
TeamPicks picks_from_catalog(const BridgeInner& inner, const std::vector<std::string>& allies,
                             const std::vector<std::string>& enemies);

// Outside champion select nothing is stored. A result without a line-up coach doesn't replace one of the same draft
// that had it.
void store_team_strategy(BridgeState& state, const Json& algo_result, const std::vector<std::string>& allies,
                         const std::vector<std::string>& enemies, std::string_view role);
// The same of a plan that comes by itself, also while the match runs already; then it is for this match. False when
// there is neither a draft nor a match, or the plan says nothing.
bool store_team_strategy_context(BridgeState& state, const Json& strategy, const std::vector<std::string>& allies,
                                 const std::vector<std::string>& enemies, std::string_view role);
std::optional<TeamStrategyRecord> build_team_strategy(const Json& algo_result, const TeamPicks& picks,
                                                      std::string_view role);
bool same_team_strategy_lineup(const TeamStrategyRecord& record, const TeamPicks& picks, std::string_view role);

// Reading binds the record to the match. Called with the bridge state's lock held.
std::optional<std::vector<Json>> team_strategy_cues(TeamStrategyRecord& record, std::int64_t game_id,
                                                    const TeamPicks& picks);
std::optional<std::string> team_strategy_voice(TeamStrategyRecord& record, std::int64_t game_id,
                                               const TeamPicks& picks);
// With the card of the game's current phase
std::optional<Json> team_strategy_live_context(TeamStrategyRecord& record, std::int64_t game_id, const TeamPicks& picks,
                                               std::string_view role, double game_time);

std::optional<Json> team_strategy_for_live_question(BridgeState& state, std::int64_t game_id,
                                                    const Json& question_context);

}
