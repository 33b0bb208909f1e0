#pragma once
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>
#include "base/game/combat_stats.hpp"
#include "coach/combo/combo_fight.hpp"

// Which of a champion's combos a player can use now, the best first.
namespace tarnivel::coach {

struct ComboVariantRequest {
    const OwnState& own;
    const LivePlayer& attacker;
    std::string_view champion;
    bool without_r = false;
    AttackerStats stats;
    MitigationProfile target;
    const Json& intent;         // {variantOffset, killLineRequested, igniteRequested}
    std::string_view category;  // "skills", "no_auto" and "short" exclude some, others nothing
};

struct ComboVariant {
    std::vector<std::string> actions;
    std::string_view source;  // "demo" for the champion's own combo, else "list_sample"
    std::optional<std::uint64_t> level;
    std::optional<std::string> category;
    double damage = 0;                  // to a target with all of its health
    std::optional<double> kill_health;  // up to which it kills, where that was asked for
};

struct ComboVariants {
    std::vector<ComboVariant> candidates;  // at least one
    std::size_t selected = 0;
    std::string category;
    bool unlearned_r_removed = false;
    bool ranks_kills = false;
    bool counts_ignite = false;

    const std::vector<std::string>& actions() const { return candidates[selected].actions; }
    Json notes() const;  // how it was found, for the answer's evidence
};
// Nothing when the player can use none of them.
std::optional<ComboVariants> combo_variants(const ComboVariantRequest& request);

// Whether he has learned all of it, and carries the item that it uses
bool can_play_combo(const OwnState& own, const LivePlayer& player, std::string_view champion,
                    std::span<const std::string> actions);

}
