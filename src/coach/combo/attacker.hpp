#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>
#include "base/game/live_match.hpp"

// What the attacker brings into a combo, read from the match. What it doesn't tell is missing.
namespace tarnivel::coach {

struct AttackerStats {
    double attack_damage = 0;
    double ability_power = 0;
    double bonus_attack_damage = 0;  // above the champion's own at its level
    std::uint64_t level = 1;
};
std::optional<AttackerStats> combo_attacker_stats(const OwnState& own, const LivePlayer& attacker);

// What a player carries, for as long as his match is there
class CarriedItems {
public:
    explicit CarriedItems(const LivePlayer& player);
    bool has(std::uint64_t id) const;
    bool are_known() const { return are_known_; }
    auto begin() const { return items_.begin(); }
    auto end() const { return items_.end(); }

private:
    std::span<const LiveItem> items_;
    bool are_known_ = false;
};

// The rank of an ordinary champion's ability: at most 5, and 3 for R. An attack has rank 1.
std::optional<std::uint64_t> action_rank(const OwnState& own, std::string_view action);
// By action, also for champions who level in their own way
std::vector<std::optional<std::uint64_t>> combo_step_ranks(const OwnState& own, std::span<const std::string> actions,
                                                           std::string_view champion, std::uint64_t level);
std::uint64_t aphelios_r_rank(std::uint64_t level);

// What the attacker has above its champion's own values
struct SelfStats {
    std::optional<double> bonus_armor, bonus_magic_resist, bonus_health, bonus_mana;

    std::optional<double> by_name(std::string_view name) const;  // "bonusArmor" and so on
};
SelfStats combo_self_stats(const OwnState& own, const LivePlayer& attacker, std::string_view champion);
std::optional<double> maximum_mana(const OwnState& own);  // only of those who use mana

enum class Reach : std::uint8_t { melee, ranged, unknown };
// The range that the game tells, else the champion's own
std::optional<double> attack_range(const OwnState& own, std::string_view champion);
Reach reach_of(std::optional<double> range);

}
