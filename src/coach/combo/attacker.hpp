#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// What the attacker brings into a combo, read from the match. What it doesn't tell is missing.
namespace tarnivel::coach {

struct AttackerStats {
    double attack_damage = 0;
    double ability_power = 0;
    double bonus_attack_damage = 0;  // above the champion's own at its level
    std::uint64_t level = 1;
};
std::optional<AttackerStats> combo_attacker_stats(const Json& snapshot, const Json& attacker);

// The ids of what a player carries
class CarriedItems {
public:
    explicit CarriedItems(const Json& player);
    bool has(std::uint64_t id) const;
    bool are_known() const { return are_known_; }  // a list, and an id on every item

private:
    std::vector<std::uint64_t> ids_;
    bool are_known_ = false;
};

// 0 for what isn't learned yet
std::optional<std::uint64_t> ability_level_of(const Json& snapshot, std::string_view slot);
// The same for ordinary champions: at most 5, and 3 for R. An attack has rank 1.
std::optional<std::uint64_t> action_rank(const Json& snapshot, std::string_view action);
// By action, also for champions who level in their own way
std::vector<std::optional<std::uint64_t>> combo_step_ranks(const Json& snapshot, std::span<const std::string> actions,
                                                           std::string_view champion, std::uint64_t level);
std::uint64_t aphelios_r_rank(std::uint64_t level);

// What the attacker has above its champion's own values
struct SelfStats {
    std::optional<double> bonus_armor, bonus_magic_resist, bonus_health, bonus_mana;

    std::optional<double> by_name(std::string_view name) const;  // "bonusArmor" and so on
};
SelfStats combo_self_stats(const Json& snapshot, const Json& attacker, std::string_view champion);
std::optional<double> maximum_mana(const Json& champion_stats);  // only of those who use mana

enum class Reach : std::uint8_t { melee, ranged, unknown };
// The range that the game tells, else the champion's own
std::optional<double> attack_range(const Json& snapshot, std::string_view champion);
Reach reach_of(std::optional<double> range);

}
