/*
 * Answers what a team's champions have in common: a tag, a strength in a phase, a range or the
 * kind of damage. Damage is judged for the team as a whole. Everything else is judged player by
 * player and then counted, where unknown and absent players widen the range of possible counts
 * instead of being taken as misses. A condition on a lane position looks only at the player there.
 */
#include "coach/reminders/conditions/lineup.hpp"
#include <algorithm>
#include <array>
#include "base/core/json_fields.hpp"
#include "base/game/champion_lineup.hpp"
#include "base/game/live_snapshot.hpp"
#include "coach/reminders/conditions/rule_players.hpp"
#include "coach/reminders/rules/condition_fields.hpp"

namespace tarnivel::coach {

namespace {

Truth has_tag(const LivePlayer& player, const Json& condition) {
    const auto has = champion_has_tag(player, text_of(condition["tag"]));
    // The level matters only to a champion who has the tag; without it the answer is no at any
    // level.
    if (has != true || !condition.contains("minLevel")) return has ? truth_of(*has) : Truth::unknown;
    return player.level ? truth_of(static_cast<double>(*player.level) >= number_of(condition, "minLevel"))
                        : Truth::unknown;
}

Truth has_strength(const LivePlayer& player, const Json& condition) {
    constexpr std::array<std::string_view, 3> phases{"early", "mid", "late"};
    const auto phase = std::ranges::find(phases, text_of(condition["phase"])) - phases.begin();
    const auto strength = champion_phase_strength(player, static_cast<int>(phase));
    // The strength is 1 when strong and -1 when weak, so any other value fits neither.
    return strength ? truth_of(*strength == (text_of(condition["strength"]) == "strong" ? 1 : -1)) : Truth::unknown;
}

// The first field present decides, in the order tag, phase, range; the others aren't looked at.
Truth fits(const LivePlayer& player, const Json& condition) {
    if (condition.contains("tag")) return has_tag(player, condition);
    if (condition.contains("phase")) return has_strength(player, condition);
    const auto range = champion_lineup_facts(player)["range"].as_text();
    return range ? truth_of(range == condition["range"].as_text()) : Truth::unknown;
}

std::optional<std::string_view> damage_profile(std::span<const LivePlayer* const> team) {
    std::array<double, 3> totals{};  // physical, magic, true
    // A sum over part of the team could tip the profile, so one missing player or figure leaves it
    // open.
    if (team.size() != team_size) return {};
    for (const LivePlayer* player : team)
        for (std::size_t i = 0; i < totals.size(); ++i) {
            const auto damage = champion_lineup_facts(*player)["damage"][i].as_f64();
            if (!damage) return {};
            totals[i] += *damage;
        }
    const double sum = totals[0] + totals[1] + totals[2];
    if (sum <= 0) return {};
    const Json& shares = champion_damage_shares();
    // True damage belongs to the sum and so lowers both shares: 30 physical, 15 magic and 5 true
    // make 0.6 and 0.3.
    if (totals[0] / sum >= shares["physicalShare"].as_f64()) return "physical";
    return totals[1] / sum >= shares["magicShare"].as_f64() ? "magic" : "mixed";
}

ConditionAnswer by_damage(const Json& condition, std::span<const LivePlayer* const> team) {
    const auto profile = damage_profile(team);
    if (!profile) return {};
    const std::string_view wanted = text_of(condition["damage"]);
    return {.truth = truth_of(*profile == wanted || (wanted == "single" && *profile != "mixed")),
            .facts = Json::object({{"damage_type", *profile}})};
}

}

ConditionAnswer evaluate_lineup_roster(const Json& condition, std::span<const LivePlayer* const> team) {
    if (condition.contains("damage")) return by_damage(condition, team);
    const bool is_lane = is_lane_position(condition["position"]);
    std::size_t players = 0, unknown = 0;
    Json matched = Json::array();
    for (const LivePlayer* player : team) {
        if (is_lane && lane_label_of(*player) != condition["position"].as_text()) continue;
        ++players;
        const Truth truth = fits(*player, condition);
        unknown += truth == Truth::unknown;
        if (truth == Truth::yes) matched.push(player->champion);
    }
    // Two players with the same lane leave open which of them is meant.
    if (is_lane && players > 1) return {};

    // Who isn't in the list could be anybody.
    const std::size_t expected = is_lane ? 1 : team_size, count = matched.size();
    // The highest count that could still be true. With four of five players listed, one match and
    // one unknown, it is 1 + 1 + 1 = 3. If two are wanted, both "at least" and "at most" stay
    // unknown, since the true count lies between 1 and 3.
    const std::size_t possible = count + unknown + (expected > players ? expected - players : 0);
    const std::uint64_t wanted = condition["count"].as_u64().value_or(1);
    ConditionAnswer answer{.facts = Json::object({{"lineup_keys", std::move(matched)}})};
    if (text_of(condition["compare"]) == "lte")
        answer.truth = count > wanted ? Truth::no : possible > wanted ? Truth::unknown : Truth::yes;
    else
        answer.truth = count >= wanted ? Truth::yes : possible >= wanted ? Truth::unknown : Truth::no;
    return answer;
}

}
