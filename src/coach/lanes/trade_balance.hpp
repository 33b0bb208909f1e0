#pragma once
#include "coach/lanes/status_gates.hpp"

namespace tarnivel::coach {

// How the player stands against his opponent in the lane: what each of them carries, their levels, health and minions.
// At the bottom the two carries' items and the higher of the enemies' levels count.
class TradeBalance {
public:
    // The match-up as `evaluate_lane_trade` tells it
    TradeBalance(const TopStatusEvidence& evidence, const Json& matchup);

    Answer economy_behind() const;
    Answer economy_ahead() const;
    Answer self_health_ok() const;
    Answer level_not_worse() const;  // of the only enemy nearby
    Answer wave_not_worse() const;   // also when the rest makes up for it
    // Whether a trade pays only with more health, so that the opponent's must be known
    bool trade_needs_health_edge() const;
    bool wave_deficit_compensated() const;
    Answer positive_trade_advantage() const;
    // A weak wave, and a way in that nobody watches
    void record_trade_hazards(GateLists& gates) const;

    Json lane_economy_record() const;

private:
    struct Inventories {
        std::int64_t delta_gold = 0;  // own less the opponent's
        std::uint64_t own_completed = 0, opponent_completed = 0;
    };
    std::optional<Inventories> compare_inventory() const;
    std::optional<double> health_lead() const;
    bool has_level_lead() const { return levels_ && levels_->first > levels_->second; }

    const TopStatusEvidence& evidence_;
    const Json& matchup_;
    std::string_view tier_;
    bool is_bottom_;
    std::optional<Inventories> inventories_;
    std::optional<std::pair<std::uint64_t, std::uint64_t>> levels_;  // own and the opponent's
};

}
