/*
 * Builds an opponent's combat stats from a champion, level, items, runes and skill ranks, since
 * these can't be read from the opponent's own client. opponent_attacker gathers item and shard
 * gains, adds them to the champion's stats at that level, and gives up when a needed value is
 * missing; effects it doesn't model become notes. convert_crits is a separate step on the finished
 * attacker, for champions that turn critical chance into other stats. ranks_at_level supplies the
 * skill ranks when the build doesn't state them.
 */
#include "coach/combo/opponent_attacker.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/combat_stats.hpp"
#include "base/game/combat_values.hpp"
#include "coach/combo/critical_strikes.hpp"
#include "coach/combo/profile_values.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view winds_note = "champion:crit_conversion_and_critical_damage_unverified";
constexpr std::string_view jhin_note = "champion:jhin_passive_attack_speed_and_crit_interactions_unverified";

// What items and runes add up to
struct Gains {
    double attack_damage = 0, ability_power = 0, armor = 0, magic_resist = 0, health = 0, mana = 0, attack_speed = 0,
           crit_chance = 0, armor_penetration = 0, magic_penetration = 0;
    double armor_share = 0, magic_share = 0;  // the largest counts
    double power_factor = 1;
};

bool add_item(Gains& gains, const Json& item) {
    const std::pair<std::string_view, double*> sums[] = {
        {"ad", &gains.attack_damage},
        {"ap", &gains.ability_power},
        {"armor", &gains.armor},
        {"magicResist", &gains.magic_resist},
        {"health", &gains.health},
        {"mana", &gains.mana},
        {"attackSpeed", &gains.attack_speed},
        {"critChance", &gains.crit_chance},
        {"flatArmorPen", &gains.armor_penetration},
        {"flatMagicPen", &gains.magic_penetration},
    };
    // Each of these fields must be present, even if zero. An unknown item therefore fails here;
    // sums already changed don't matter, because the caller then drops the whole attacker.
    for (const auto& [name, sum] : sums) {
        const auto value = item[name].as_f64();
        if (!value) return false;
        *sum += *value;
    }
    gains.armor_share = std::max(gains.armor_share, item["percentArmorPen"].as_f64().value_or(0));
    gains.magic_share = std::max(gains.magic_share, item["percentMagicPen"].as_f64().value_or(0));
    // Multipliers compound across items, whereas the two penetration shares above keep just the
    // largest.
    gains.power_factor *= item["abilityPowerMultiplier"].as_f64().value_or(1);
    return true;
}

// The shards that players choose beside their runes
bool add_shard(Gains& gains, std::uint64_t id, const Json& effect, std::uint64_t level, bool prefers_power) {
    // Adds nothing and reports false when the effect lacks the field, so a shard with missing data
    // voids the attacker.
    const auto add = [&](double& sum, std::string_view name, double share = 1) {
        const auto gain = effect[name].as_f64();
        sum += gain.value_or(0) * share;
        return gain.has_value();
    };
    switch (id) {
        case 5001: {
            // Health moves in a straight line from StatGainMin at level 1 to StatGainMax at level
            // 18. The caller has already checked that the level lies in that range.
            const double grown = static_cast<double>(level - 1) / 17;
            return add(gains.health, "StatGainMin", 1 - grown) && add(gains.health, "StatGainMax", grown);
        }
        case 5002:
            return add(gains.armor, "StatGain");
        case 5003:
            return add(gains.magic_resist, "StatGain");
        case 5005:
            // The data holds percent, while attack speed gains are summed as shares: 10 becomes
            // 0.1.
            return add(gains.attack_speed, "StatGain", 0.01);
        case 5008:
            return prefers_power ? add(gains.ability_power, "StatGain2") : add(gains.attack_damage, "StatGain1");
        case 5011:
            return add(gains.health, "StatGain");
        // Ids that aren't handled here, such as ordinary runes, add no stats and are no failure.
        default:
            return true;
    }
}

std::optional<std::array<std::uint64_t, 4>> usual_ranks(const Json& champion, const OpponentBuild& build) {
    // Ranks that the build states win over any guess, even for champions with special leveling.
    if (build.ranks) return build.ranks;
    if (champion["specialLeveling"] == Json(true)) return {};
    const Json& orders = champion["skillOrders"];
    // The order for the build's role comes first; without one, that of the champion's common role
    // is used.
    const Json& own = orders[match_role_key(build.role).value_or("")];
    const Json& order = (own.is_object() ? own : orders[text_of(champion["commonRole"])])["order"];
    return ranks_at_level(join(texts_of(order), ""), build.level);
}

}

std::optional<std::array<std::uint64_t, 4>> ranks_at_level(std::string_view order, std::uint64_t level) {
    constexpr std::string_view basic = "QWE";
    // Sorting a copy checks that the order names Q, W and E exactly once each. Anything else, such
    // as an empty order, gives no ranks.
    std::string sorted(order);
    std::ranges::sort(sorted);
    if (sorted != "EQW") return {};
    std::array<std::uint64_t, 4> ranks{};
    for (std::uint64_t reached = 1; reached <= level; ++reached) {
        if (one_of(std::to_string(reached), {"6", "11", "16"})) {
            ++ranks[3];
            continue;
        }
        // A basic ability can have at most half the level, rounded up, and never more than 5. With
        // order QWE, level 7 raises Q to 4, level 8 has the same cap and so raises W, and level 9
        // allows Q its fifth rank.
        const std::uint64_t most = std::min<std::uint64_t>(reached - reached / 2, 5);
        const auto can_grow = [&](char spell) { return ranks[basic.find(spell)] < most; };
        // The first three levels follow the order directly. At level 3 the cap is already 2, so
        // the search would raise the first ability again instead of learning the third.
        const auto next = reached <= 3 ? order.begin() + (reached - 1) : std::ranges::find_if(order, can_grow);
        // Happens past level 18, when the three basic abilities have five ranks each.
        if (next == order.end()) return {};
        ++ranks[basic.find(*next)];
    }
    return ranks;
}

std::optional<OpponentAttacker> opponent_attacker(const OpponentBuild& build) {
    const std::string key = ascii_lower(build.champion);
    const Json& champion = combat_values()["champions"][key];
    if (build.level < 1 || build.level > 18 || !champion.is_object()) return {};
    const auto stat = [&](std::string_view name) { return champion_stat(champion, name, build.level); };
    const auto attack_damage = stat("attackdamage"), armor = stat("armor"), magic_resist = stat("spellblock"),
               health = stat("hp"), mana = stat("mana");
    const auto speed = champion["attackSpeed"].as_f64(), speed_growth = champion["attackSpeedGrowth"].as_f64(),
               range = champion["attackRange"].as_f64();
    if (!attack_damage || !armor || !magic_resist || !health || !mana || !speed || !speed_growth || !range) return {};

    OpponentAttacker attacker;
    const auto ranks = usual_ranks(champion, build);
    // Without known ranks the attacker keeps its default ones, and innate penetration that depends
    // on them is noted below instead of counted.
    if (ranks) std::ranges::copy(*ranks, attacker.own.ranks.begin());
    Gains gains;
    for (const std::uint64_t id : build.items) {
        const Json& item = combat_values()["items"][std::to_string(id)];
        if (!add_item(gains, item)) return {};
        if (item["stacking"] == Json(true)) attacker.notes.push_back(fmt::format("item:{}:stacks", id));
    }
    const double power = gains.ability_power * gains.power_factor;
    // Decided from the items before any shard is added, so the order of the shards can't change
    // it. On a tie the champion's default decides.
    const bool prefers_power =
        power == gains.attack_damage ? champion["adaptiveDefault"] == Json("ap") : power > gains.attack_damage;
    for (const std::uint64_t id : build.runes) {
        const Json& rune = combat_values()["runes"][std::to_string(id)];
        if (!add_shard(gains, id, rune["effect"], build.level, prefers_power)) return {};
        // A rune that isn't in the data is kept as a note; it doesn't void the attacker unless
        // add_shard needed its values.
        if (!rune.is_object())
            attacker.notes.push_back(fmt::format("rune:{}:unknown", id));
        else if (rune["offense"] == Json("unmodeled"))
            attacker.notes.push_back(fmt::format("rune:{}:effect", id));
    }

    double innate_armor = 0, innate_magic = 0;
    const Json& innate = champion["innatePenetration"];
    if (ranks) {
        const auto at_rank = [&](std::string_view name, std::uint64_t rank) {
            // An ability not yet learned, or a champion without this penetration, gives a plain 0.
            // An empty result is left for values that should exist but can't be read, and those
            // end the function.
            return rank == 0 || !innate.contains(name) ? std::optional(0.0) : rank_value(innate, name, rank);
        };
        const auto& [q, w, e, r] = *ranks;
        const auto by_e = at_rank("EArmorPen", e), by_r = at_rank("RMagicPen", r);
        const auto more_speed = key == "jarvaniv" && e > 0
                                    ? rank_value(combo_profile(key)["E"], "permanentAttackSpeed", e)
                                    : std::optional(0.0);
        if (!by_e || !by_r || !more_speed) return {};
        innate_armor = *by_e;
        innate_magic = *by_r;
        gains.attack_speed += *more_speed;
    } else if (!innate.empty()) {
        attacker.notes.emplace_back("champion:innate_penetration_rank");
    }
    if (champion["stacking"] == Json(true)) attacker.notes.emplace_back("champion:stacks");
    if (const auto ratio = champion["attackSpeedRatio"].as_f64(); ratio && std::abs(*ratio - *speed) > 0.0001)
        attacker.notes.emplace_back("champion:attack_speed_ratio_assumption");

    attacker.bonus_attack_damage = gains.attack_damage;
    // Kept without a limit, unlike own.crit_chance below, because convert_crits passes the raw sum
    // to double_crit_conversion.
    attacker.crit_chance = gains.crit_chance;
    OwnState& own = attacker.own;
    own.attack_damage = *attack_damage + gains.attack_damage;
    own.ability_power = gains.ability_power * gains.power_factor;
    own.armor = *armor + gains.armor;
    own.magic_resist = *magic_resist + gains.magic_resist;
    own.max_health = *health + gains.health;
    own.max_resource = *mana + gains.mana;
    own.resource_type = text_of(champion["resourceType"]);
    own.attack_range = *range;
    // Bonuses are added together before they multiply the base: 0.65 with gains of 0.4 and a
    // growth part of 0.1 gives 0.975.
    own.attack_speed = *speed * (1 + gains.attack_speed + *speed_growth * growth_at_level(build.level));
    own.crit_chance = std::clamp(gains.crit_chance, 0.0, 1.0);
    own.lethality = gains.armor_penetration;
    // The first value is the share of armor that remains. Innate and item penetration multiply:
    // 20% and 30% leave 0.8 × 0.7 = 0.56, not 0.5.
    own.armor_penetration = Penetration{(1 - innate_armor) * (1 - gains.armor_share), 1, gains.armor_penetration};
    own.magic_penetration = Penetration{(1 - innate_magic) * (1 - gains.magic_share), 1, gains.magic_penetration};
    // Left unset for an empty list, so that runes nobody reported aren't taken for a known lack of
    // runes.
    if (!build.runes.empty()) own.rune_ids.emplace(build.runes.begin(), build.runes.end());
    return attacker;
}

bool convert_crits(OpponentAttacker& attacker, std::string_view champion, std::uint64_t level) {
    const std::string key = ascii_lower(champion);
    const bool is_wind_brother = one_of(key, {"yasuo", "yone"});
    if (!is_wind_brother && key != "jhin") return true;
    const std::string_view note = is_wind_brother ? winds_note : jhin_note;
    OwnState& own = attacker.own;
    // The note doubles as the mark that conversion has been done. A second call returns false, as
    // converting twice would count the critical chance again.
    if (std::ranges::find(attacker.notes, note) != attacker.notes.end() || !own.attack_damage || !own.crit_chance)
        return false;

    double now = 0;
    if (is_wind_brother) {
        const auto doubled = double_crit_conversion(attacker.crit_chance);
        if (!doubled) return false;
        now = *own.attack_damage + doubled->attack_damage;
        own.crit_chance = doubled->chance;
    } else {
        const auto innate = combat_values()["champions"][key]["attackSpeed"].as_f64();
        if (!own.attack_speed || !innate) return false;
        // Turns total speed back into its bonus share: 1.0 on an innate 0.625 gives 0.6. It must
        // be read before own.attack_speed is reset to the innate value below.
        const auto grown = jhin_attack_damage(*own.attack_damage, level, *own.crit_chance,
                                              std::max(*own.attack_speed / *innate - 1, 0.0));
        if (!grown) return false;
        now = *grown;
        own.attack_speed = innate;
    }
    // The gain goes wholly to the bonus, so attack damage minus bonus, which the spellblades scale
    // with, stays the same. This needs the old attack damage and must come before it is
    // overwritten.
    attacker.bonus_attack_damage += now - *own.attack_damage;
    own.attack_damage = now;
    attacker.notes.emplace_back(note);
    return true;
}

}
