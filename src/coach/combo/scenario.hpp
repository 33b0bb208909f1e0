#pragma once
#include <bitset>
#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace tarnivel::coach {

// What may hold in a fight and can't be read from the match. The names are the keys by which questions set them.
enum class Condition : std::uint8_t {
    critical,
    isolated,
    max_distance,
    out_of_sight,
    charged,
    prior_stacks,
    sweet_spot,
    q_prior_stacks,
    w_pull,
    r_prior_stacks,
    w_charge,
    e_empowered,
    r_full_bounces,
    r_rebounds,
    e_wall,
    r_full_storm,
    darkin_form,
    e_five_dodges,
    blue_card,
    red_card,
    r_seven_spheres,
    e_aftershock,
    r_six_ticks,
    one_dagger,
    two_daggers,
    r_edge,
    vladimir_empowered_q,
    vladimir_full_e,
    q_evolved,
    swain_five_bolts,
    thresh_first_charged,
    camille_q2_ramped,
    camille_w_outer,
    fiora_vitals,
    sett_right_first,
    sett_w_center,
    sett_w_full_grit,
    illaoi_one_tentacle,
    urgot_one_leg,
    urgot_w_full,
    zoe_w_shard,
    gnar_r_wall,
    jayce_q_gate,
    jayce_full_aura,
};
constexpr std::size_t condition_count = 44;

// One way in which a combo may go.
struct ComboScenario {
    std::vector<bool> missed;  // by action; none misses when it's empty
    double target_health = 0;  // before the first action
    std::bitset<condition_count> conditions;
    bool reference_parity = false;  // counts as the simulator does that the grades were measured against
    bool average_crits = false;     // by their chance; only together with the former

    bool has(Condition condition) const { return conditions[static_cast<std::size_t>(condition)]; }
    bool misses(std::size_t action) const { return action < missed.size() && missed[action]; }
};

ComboScenario new_combo_scenario(double target_health);
void apply_scenario_condition(ComboScenario& scenario, std::string_view key);  // unknown keys change nothing
// Which actions miss when that spell does. Of Akali's R only the second cast can.
std::vector<bool> slot_missed_list(std::span<const std::string> actions, std::string_view slot,
                                   std::string_view champion);

// The highest health from which a combo still kills, among 40 samples and then more closely.
struct KillLine {
    enum class Status : std::uint8_t {
        found,
        not_alone,  // a higher health is a kill again
        none,       // not even the lowest sample is one
        invalid,
    };
    double health = 0;
    double ratio = 0;  // of the range
    Status status = Status::invalid;

    bool kills() const { return status == Status::found || status == Status::not_alone; }
    bool is_whole() const { return kills() && ratio >= 0.999999999; }
};
// Damage must exceed the health by so much, as no model is exact.
inline constexpr double kill_margin = 1.05;
using DamageAtHealth = std::function<std::optional<double>(double health)>;
KillLine find_kill_line(double range, double margin, const DamageAtHealth& damage_at);

// The damage of one scenario at several healths, each reckoned once.
class ScenarioDamage {
public:
    explicit ScenarioDamage(DamageAtHealth evaluate) : evaluate_(std::move(evaluate)) {}
    std::optional<double> operator()(double health);

private:
    DamageAtHealth evaluate_;
    std::map<double, std::optional<double>> known_;
};

}
