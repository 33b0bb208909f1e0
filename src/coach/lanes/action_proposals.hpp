#pragma once
#include "coach/context/status_variants.hpp"
#include "coach/lanes/lane_players.hpp"
#include "coach/lanes/status_candidate.hpp"
#include "coach/lanes/trade_balance.hpp"

namespace tarnivel::coach {

// What the proposals for all lane roles have in common. They differ in their wording, which the keys name.
class ActionProposals {
protected:
    ActionProposals(const TopStatusEvidence& evidence, const TradeBalance& balance)
        : evidence_(evidence), balance_(balance) {}

    GateLists& add(std::string_view action, std::string_view verdict, std::string_view key, std::uint8_t priority);
    // What follows is about the action that was added last.
    RoleStatusCandidate& latest() { return candidates_.back(); }
    void change(std::string_view verdict, std::string_view key);
    // It has to wait when one of its gates doesn't hold; the key's variants say for what.
    using VariantKey = std::string_view (*)(std::string_view base_key, GateNames blocked, GateNames missing);
    void downgrade(VariantKey variant, std::string_view base_key, std::uint8_t priority);

    void check_supplies(std::string_view key);
    void wait_for_wave(std::string_view key);
    void check_vision(std::string_view key);

    bool is_deep() const { return evidence_.overextended == Answer::yes; }
    bool is_laning() const { return evidence_.game_time < laning_ends; }
    bool is_threatened() const { return evidence_.near_enemy_count > 0 || evidence_.local_threat; }

    const TopStatusEvidence& evidence_;
    const TradeBalance& balance_;
    std::vector<RoleStatusCandidate> candidates_;
};

}
