/*
 * Lists which open questions about a fight could matter for a given combo, as keys for scenarios.
 * General conditions depend on crit chance, items and a few champions; the others belong to one
 * champion each and come from a table or, where having an action isn't enough, from tests of
 * counts, order and ranks. Both functions only offer keys and reckon no damage. The keys are
 * string literals, so the returned views stay valid after the fight is gone.
 */
#include "coach/combo/scenario_conditions.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/text.hpp"

namespace tarnivel::coach {

namespace {

// Holds when the combo has one of the actions
struct ActionCondition {
    std::string_view champion;
    Words actions;
    std::string_view condition;
};
// Rows are checked one by one, so a champion can get several: Viktor with E and R gets both of
// his. Several actions in a row are alternatives, so Kayn needs Q or R, not both.
const ActionCondition by_action[] = {
    {"xerath", {"W"}, "sweet_spot"},
    {"aatrox", {"W"}, "w_pull"},
    {"irelia", {"W"}, "w_charge"},
    {"anivia", {"R"}, "r_full_storm"},
    {"syndra", {"R"}, "r_seven_spheres"},
    {"viktor", {"E"}, "e_aftershock"},
    {"viktor", {"R"}, "r_six_ticks"},
    {"hecarim", {"Q"}, "q_prior_stacks"},
    {"evelynn", {"E"}, "e_empowered"},
    {"zac", {"R"}, "r_full_bounces"},
    {"kayn", {"Q", "R"}, "darkin_form"},
    {"jax", {"E"}, "e_five_dodges"},
    {"camille", {"W"}, "camille_w_outer"},
    {"sett", {"AA"}, "sett_right_first"},
    {"sett", {"W"}, "sett_w_center"},
    {"zoe", {"W"}, "zoe_w_shard"},
    {"kaisa", {"Q"}, "q_evolved_isolated"},
    {"brand", {"R"}, "r_rebounds"},
    {"vayne", {"E"}, "e_wall"},
    {"swain", {"Q"}, "swain_five_bolts"},
    {"fiora", {"Q", "AA"}, "fiora_vitals"},
    {"urgot", {"AA", "W"}, "urgot_one_leg"},
    {"urgot", {"W"}, "urgot_w_full"},
    {"gnar", {"R"}, "gnar_r_wall"},
    {"katarina", {"Q", "W"}, "one_dagger"},
    {"pantheon", {"R"}, "r_edge"},
    {"vladimir", {"Q"}, "vladimir_empowered_q"},
    {"vladimir", {"E"}, "vladimir_full_e"},
    {"kassadin", {"R"}, "r_prior_stacks"},
};

}

std::vector<std::string_view> general_conditions(const ComboFight& fight) {
    constexpr std::uint64_t opportunity = 3179, heartsteel = 3084, riftmaker = 4633, liandrys = 6653;
    const CarriedItems carried(fight.attacker);
    const std::string_view champion = fight.champion;
    const auto has = [&](std::string_view action) { return fight.count(action) > 0; };
    const double crits = fight.own.crit_chance.value_or(0);

    std::vector<std::string_view> found;
    const auto add = [&](bool may_hold, std::string_view condition) {
        if (may_hold) found.push_back(condition);
    };
    // A chance of 0 or 1 leaves nothing open, so only those between are asked about. An unknown
    // chance counts as 0.
    add(crits > 0 && crits < 1 && (has("AA") || (champion == "garen" && has("E"))), "critical");
    add(one_of(champion, {"masteryi", "mordekaiser", "khazix", "kaisa"}) && has("Q"), "isolated");
    add((one_of(champion, {"jinx", "fizz"}) && has("R")) || (one_of(champion, {"zoe", "nidalee"}) && has("Q")) ||
            (champion == "hecarim" && has("E") && has("AA")),
        "max_distance");
    add(carried.has(opportunity) && has("AA"), "out_of_sight");
    add((carried.has(heartsteel) && has("AA")) || (champion == "vi" && has("Q")), "charged");
    // No action is asked for here: the champion or one of the two items is enough.
    add(one_of(champion, {"lux", "ekko", "darius"}) || carried.has(riftmaker) || carried.has(liandrys), "prior_stacks");
    return found;
}

std::vector<std::string_view> champion_conditions(const ComboFight& fight) {
    const std::string_view champion = fight.champion;
    const auto has = [&](std::string_view action) { return fight.count(action) > 0; };
    // An unknown rank counts as not learned.
    const auto is_learned = [&](std::string_view slot) { return fight.own.rank(slot).value_or(0) > 0; };
    std::vector<std::string_view> found;
    for (const auto& [of, actions, condition] : by_action)
        if (of == champion && std::ranges::any_of(actions, has)) found.push_back(condition);
    const auto add = [&](std::string_view of, bool may_hold, std::string_view condition) {
        if (of == champion && may_hold) found.push_back(condition);
    };

    add("thresh", has("AA") && is_learned("E"), "thresh_first_charged");
    add("camille", fight.count("Q") >= 2, "camille_q2_ramped");
    add("sett", has("W") && fight.own.max_health > 0.0, "sett_w_full_grit");
    // Without an R this is the end of the actions, and before_r then searches the whole combo. So
    // E, Q, R and a bare Q, E both pass, while Q, R, E doesn't; the order of Q and E among
    // themselves is free.
    const auto r = std::ranges::find(fight.actions, "R");
    const auto before_r = [&](std::string_view action) { return std::find(fight.actions.begin(), r, action) != r; };
    add("jayce", before_r("Q") && before_r("E") && is_learned("E"), "jayce_q_gate");
    add("jayce", has("W") && has("R"), "jayce_full_aura");
    // Two casts of either kind will do, such as Q and W or Q twice. The table above still offers
    // one_dagger beside it.
    add("katarina", fight.count("Q") + fight.count("W") >= 2, "two_daggers");
    // The same test offers both cards, as alternatives to be tried one at a time.
    add("twistedfate", has("W") && has("AA"), "blue_card");
    add("twistedfate", has("W") && has("AA"), "red_card");
    // The two have to follow each other directly: W, AA counts, but W, Q, AA doesn't.
    const std::string then[] = {"W", "AA"};
    const bool strikes_after_w = !std::ranges::search(fight.actions, then).empty();
    // Q's rank has to be known, though not above zero.
    add("illaoi", strikes_after_w && fight.own.rank("Q").has_value(), "illaoi_one_tentacle");
    return found;
}

}
