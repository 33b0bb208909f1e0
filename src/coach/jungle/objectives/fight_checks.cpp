/*
 * Weighs the dragon as a team fight and the baron as an approach, and writes codes for what speaks
 * for, against or is unknown into the caller's reasons. The dragon needs a lead of two with the
 * enemy jungler dead and fit allies, or a wiped enemy team. The baron starts from the numbers and
 * the lanes, and then the allies' places on the minimap and the difference in power can take
 * readiness away. Places are sorted into an upper and a lower half of the map, with a gap between
 * them that belongs to neither.
 */
#include "coach/jungle/objectives/fight_checks.hpp"
#include <algorithm>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/player_champion.hpp"
#include "coach/facts/lane_positions.hpp"
#include "coach/facts/live_champion_state.hpp"
#include "coach/facts/presence_readers.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/jungle/objectives/jungle_power.hpp"
#include "coach/lanes/side_by_side.hpp"

namespace tarnivel::coach {

namespace {

// Heights between 5200 and 7000 belong to neither half, so an icon near the middle isn't placed by
// its coordinates alone.
constexpr double upper_from = 7000, lower_to = 5200;  // map units, from the bottom
constexpr double clear_power_lead = 5000;

// Health and resource must be confirmed as ready, while a death rules the lane out only when
// any_dead is true. A champion at home can't join, however fit he is.
bool lane_can_fight(const ObjectiveView& view, std::string_view lane) {
    const AllyLaneUnits allies = ally_lane_unit_state(view.champions, lane);
    return allies.health_ready() && allies.resource_ready() && allies.any_dead != true &&
           !champion_lane_position(view.visual_evidence, view.champions, team_label(view.match.own_team), lane).at_home;
}

enum class Half { lower, upper };

// The whole circle of uncertainty has to lie in one half. With a radius of 400, a height of 7400
// is upper, as 7000 just reaches the border; 7300 is neither, as its circle starts at 6900.
std::optional<Half> half_at(std::optional<double> y, double radius = 0) {
    if (y && *y - radius >= upper_from) return Half::upper;
    return y && *y + radius <= lower_to ? std::optional(Half::lower) : std::nullopt;
}

std::optional<Half> half_by_words(const Json& icon) {
    const Json* semantic = icon.find("semantic");
    const std::string words = to_lower(fmt::format(
        "{} {}",
        json_first_string(icon,
                          {"side", "objectiveSide", "objective_side", "region", "zone", "lane_region", "laneRegion"}),
        json_first_string(semantic ? *semantic : icon, {"side", "segment_tag", "segmentTag", "segment_code",
                                                        "segmentCode", "zone_role", "zoneRole", "region"})));
    const auto says = [&](Words places) {
        return std::ranges::any_of(places, [&](std::string_view place) { return words.contains(place); });
    };
    // The lower words have to be tested first: "river" is among the upper words, so "dragon river"
    // would otherwise become upper. "mid" counts as upper as well.
    if (says({"bot", "lower", "dragon", "下"})) return Half::lower;
    const bool is_upper = says({"top", "upper", "mid", "baron", "herald", "grub", "river", "上", "中", "大龙", "男爵"});
    return is_upper ? std::optional(Half::upper) : std::nullopt;
}

std::optional<Half> half_of(const Json& icon) {
    // For an estimated icon the coordinates with their radius decide alone. Its words and lane
    // aren't consulted, even when the circle lies across both halves and the result is none.
    if (icon["estimated"].as_bool() == true)
        return half_at(icon["game_coord"]["y"].as_f64(), estimated_position_radius(icon));
    if (const auto lane = evidence::evidence_lane_region(icon)) return *lane == "bot" ? Half::lower : Half::upper;
    if (const auto half = half_by_words(icon)) return half;
    return half_at(json_first_number({icon["game_coord"]["y"], icon["gameCoord"]["y"], icon["y"]}));
}

std::string_view role_of(const Json& icon, const ObjectiveView& view) {
    // A role written on the icon wins over the one the match gives for its champion. An empty
    // result means that neither gave a role.
    for (const char* key : {"role", "position", "assignedRole", "assigned_role", "lane"})
        if (const auto role = normalize_role(text_of(icon[key]))) return *role;
    const std::string champion = icon_champion_key(icon);
    if (champion.empty()) return {};
    const LivePlayer* player = view.match.player(view.match.own_team, champion);
    return player && player->role != MatchRole::unknown ? match_role_label(player->role) : "";
}

// Allies are kept by name in sets, so two icons with the same role count once towards the three
// that the baron needs.
struct TeamHalves {
    std::set<std::string> located, upper;
    bool support_is_low = false, marksman_is_low = false;
};

TeamHalves locate_team(const ObjectiveView& view) {
    TeamHalves team;
    for (const Json& icon : frame_positions(view.visual_evidence).items()) {
        if (icon["team"].as_text() != "ally" || is_doubtful_icon(icon)) continue;
        const auto half = half_of(icon);
        // An ally whose half is unclear doesn't count as located either, so several such icons can
        // lead to "insufficient evidence".
        if (!half) continue;
        const std::string_view role = role_of(icon, view);
        std::string name = role.empty() ? icon_champion_key(icon) : std::string(role);
        // The size of the set numbers the nameless icons. It grows with each one inserted, so they
        // don't fall together into one ally.
        if (name.empty()) name = fmt::format("ally_position_{}", team.located.size());
        if (*half == Half::upper) team.upper.insert(name);
        team.support_is_low |= *half == Half::lower && role == "SUPPORT";
        team.marksman_is_low |= *half == Half::lower && role == "ADC";
        // The name is moved away here, so this has to come after the copy into upper.
        team.located.insert(std::move(name));
    }
    return team;
}

class BaronCheck {
public:
    BaronCheck(const ObjectiveView& view, const FightState& state, ObjectiveReasons& reasons)
        : view_(view), state_(state), reasons_(reasons) {}

    // approach_ already holds the verdict from numbers and lanes. The checks can only take
    // readiness away: lack() clears it and leaves the risk as it was, while warn() also sets the
    // risk. Nothing sets it ready again, so one missing fact or warning is enough.
    BaronApproach run() {
        if (!state_.entry_supported && !state_.leads_by(1))
            reasons_.missing.emplace_back("baron_entry_support_missing");
        if (state_.lanes_blocked) reasons_.risks.emplace_back("baron_front_side_blocked");
        if (view_.visual_evidence.is_null())
            lack("baron_ally_positions_unknown");
        else
            check_positions();
        if (power_lead_)
            check_gold();
        else
            lack("baron_gold_context_unknown");
        return approach_;
    }

private:
    void lack(const char* code) {
        reasons_.missing.emplace_back(code);
        approach_.is_ready = false;
    }
    void warn(const char* code) {
        reasons_.risks.emplace_back(code);
        approach_ = {.is_risk = true, .is_ready = false};
    }

    void check_positions() {
        constexpr std::size_t enough = 3;
        const TeamHalves team = locate_team(view_);
        // With fewer than three located allies the check ends here, so absence from the upper half
        // isn't held against a team that was hardly seen.
        if (team.located.size() < enough) return lack("baron_ally_positions_insufficient_evidence");
        if (team.upper.size() >= enough)
            reasons_.stable.emplace_back("baron_upper_presence_ready");
        else
            warn("baron_upper_presence_insufficient");
        // An unknown lead counts as 0, so the warning stands. Three allies above and the pair
        // below give both the ready code and this warning, and the warning decides.
        if (team.support_is_low && team.marksman_is_low && power_lead_.value_or(0) < clear_power_lead)
            warn("baron_bot_duo_lower_side");
    }

    // Expects a known lead; run() calls it only then. Being behind is excused by a dead enemy
    // jungler, a lead of two players or at most three living enemies.
    void check_gold() {
        constexpr int few_enemies = 3;
        const auto enemies = state_.enemies_alive;
        if (*power_lead_ >= clear_power_lead) {
            reasons_.stable.emplace_back("baron_gold_meaningfully_ahead");
        } else if (*power_lead_ >= 0) {
            reasons_.stable.emplace_back("baron_gold_not_behind");
        } else if (state_.enemy_jungler_dead || state_.leads_by(2) || (enemies && *enemies <= few_enemies)) {
            reasons_.stable.emplace_back("baron_gold_behind_offset_by_pick_or_numbers");
        } else {
            warn("baron_gold_behind");
            // At 5 against 4 the lead is one player, which excuses nothing. If the dead one is the
            // top laner, a second code tells that his death alone isn't enough.
            if (enemies == few_enemies + 1 && is_enemy_role_dead(view_, "TOP") == true)
                reasons_.risks.emplace_back("baron_enemy_top_only_dead_not_enough");
        }
    }

    const ObjectiveView& view_;
    const FightState& state_;
    ObjectiveReasons& reasons_;
    // Without knowing the player's own team the difference has no sign to trust, so it stays empty
    // and run() reports the gold as unknown.
    std::optional<double> power_lead_ =
        view_.match.own_team == Team::unknown ? std::nullopt : std::optional(team_power_diff(view_.match));
    // A lead of one player outweighs blocked lanes: 4 against 3 starts as ready and without risk.
    // At 5 against 5 with blocked lanes it starts as a risk, even when a lane supports the entry.
    BaronApproach approach_{.is_risk = state_.lanes_blocked && !state_.leads_by(1),
                            .is_ready = state_.leads_by(1) || (state_.entry_supported && !state_.lanes_blocked)};
};

}

bool evaluate_dragon_teamfight(const ObjectiveView& view, const FightState& state, ObjectiveReasons& reasons) {
    bool is_ready = false;
    if (state.enemy_jungler_dead && state.leads_by(2)) {
        reasons.stable.emplace_back("dragon_teamfight_numbers_lead_two");
        reasons.stable.emplace_back("dragon_teamfight_enemy_jungler_dead");
        // The two codes above stay in the reasons even if this fails. Missing health counts as 0.
        is_ready = view.match.own.health_share().value_or(0) >= enough_health && lane_can_fight(view, "mid") &&
                   lane_can_fight(view, "bot");
        if (is_ready) reasons.stable.emplace_back("dragon_teamfight_state_ready");
    }
    // An unknown number of enemies doesn't equal 0, so it isn't taken for a wiped team. A wiped
    // team is enough alone, without the health and lane checks.
    const bool is_aced = state.enemies_alive == 0;
    if (is_aced) reasons.stable.emplace_back("dragon_enemy_team_aced");
    return is_ready || is_aced;
}

BaronApproach evaluate_baron_approach(const ObjectiveView& view, const FightState& state, ObjectiveReasons& reasons) {
    return BaronCheck(view, state, reasons).run();
}

std::optional<bool> is_enemy_role_dead(const ObjectiveView& view, std::string_view role) {
    const LivePlayer* player = view.match.enemy_in(match_role_named(role));
    // The first test asks whether the game tells the state, not whether he is dead. A known
    // "alive" is therefore returned as false, and the champion state is read only when the game is
    // silent.
    return player && player->dead ? player->dead : view.champions["enemy"][role]["dead"].as_bool();
}

}
