#pragma once
#include "coach/lanes/bot_levels.hpp"
#include "coach/lanes/lane_news.hpp"
#include "coach/lanes/top_status.hpp"

// How each lane role's situation is judged. All give the status as a document, or null when there is nothing to say.
namespace tarnivel::coach {

// What the evaluators remember from tick to tick. Another match, role or champion begins with a new one.
struct BotLevelsState {
    struct TradeHold {
        std::uint64_t since_ms = 0, last_seen_ms = 0;
    };
    struct Decisions {
        double last_game_time = 0;
        OwnChanges own_changes;
        OpponentEquipmentState opponent_equipment;
        std::optional<TradeHold> trade_hold;
    };
    BotLevelsMemory levels;
    Decisions decisions;
};
struct LanesState {
    LaneOpportunityState opportunity;
    TopStatusState top;
    BotLevelsState bot_levels;
};

// For the lanes in the middle and at the bottom
Json evaluate_bot_levels_status(BotLevelsState& state, const RoleView& view, const LaneOpportunity& opportunity,
                                const Json& lane_trade);
// The status of a chance alone
Json decide_lane_role_status(MatchRole role, const LaneOpportunity& opportunity, double game_time);

}
