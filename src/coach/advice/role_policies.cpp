#include "coach/advice/role_policies.hpp"
#include <algorithm>
#include "base/core/text.hpp"

namespace tarnivel::coach {

namespace {

struct RolePolicy {
    MatchRole role;
    bool is_opening;
    std::string_view scope;
    std::string_view focus;  // words with blanks between them
    std::string_view ahead_gate, behind_repair;
};

constexpr RolePolicy policies[] = {
    {MatchRole::top, true, "top_opening_turning_point", "level_window wave_size recall_or_tp jungle_risk",
     "weak lane becomes ahead: crash or recall only with wave and river information",
     "strong lane becomes behind: XP, thin wave, tower catch, bounce-back timing"},
    {MatchRole::jungle, true, "jungle_opening_turning_point",
     "first_clear camp_loss scuttle_or_gank enemy_jungle_position",
     "conservative route becomes ahead: upgrade only when camp cycle and lane movement allow",
     "proactive route becomes behind: protect camps and level; skip low-confidence scuttle or invade"},
    {MatchRole::mid, true, "mid_opening_turning_point", "first_three_waves mid_wave hp_mana jungle_sync",
     "weak mid becomes ahead: handle mid wave first, then punish cooldowns or roam without losing XP",
     "strong mid becomes behind: protect HP and XP, thin or catch wave, delay river moves"},
    {MatchRole::adc, true, "adc_opening_turning_point", "cs_safety support_sync level2_race recall_wave",
     "ADC lane becomes ahead: require support sync, threat spacing, and minion support before plates or recall "
     "pressure",
     "ADC lane becomes behind: protect CS route and HP; give up forced level race or plates"},
    {MatchRole::support, true, "support_opening_turning_point",
     "adc_follow_distance brush_permission trade_window recall_roam",
     "support lane becomes ahead: confirm ADC follow and wave support before brush pressure, entrance ward, or engage",
     "support lane becomes behind: protect ADC farm and HP, give brush, wait for cooldown, bounce, or jungle cover"},
    {MatchRole::top, false, "top_mid_late_turning_point", "side_lane tp resource_arrival teamfight_role",
     "ahead top needs side-lane safety, TP or arrival timing, and river information before forcing",
     "behind top catches safe waves, avoids collapse, and arrives early for key resources"},
    {MatchRole::jungle, false, "jungle_mid_late_turning_point",
     "camp_cycle objective_permission enemy_jungle_tracking strong_side_cover",
     "ahead jungle needs lane priority, smite or level, entrance vision, and enemy jungle position",
     "behind jungle trades map, protects next camps, counterganks, and avoids low-evidence invade"},
    {MatchRole::mid, false, "mid_mid_late_turning_point", "mid_wave roam_permission river_objective teamfight_job",
     "ahead mid pushes mid first, then moves through vision side or resource setup",
     "behind mid protects wave and tower, lowers roam commitment, waits for jungle or cooldown windows"},
    {MatchRole::adc, false, "adc_mid_late_turning_point", "safe_farm support_sync objective_dps_permission death_cost",
     "ahead ADC needs cover, wave priority, and threat filtering before tower, mid move, or objective DPS",
     "behind ADC prioritizes safe XP/farm, peel coverage, and item timing before upgrading fights"},
    {MatchRole::support, false, "support_mid_late_turning_point",
     "adc_safety entrance_vision roam_permission engage_or_peel",
     "ahead support secures wave and carry safety, then enters with strong teammate for vision or pick",
     "behind support protects carry catch, uses shallow wards, avoids empty roams or solo facechecks"},
};
constexpr RolePolicy unknown_role{MatchRole::unknown,
                                  false,
                                  "unknown_role_turning_point",
                                  "current_role_required",
                                  "resolve current role before writing a turning-point plan",
                                  "if role is unknown, keep advice conservative and avoid lane-specific claims"};

// A late dragon is worth the way from the top lane.
bool is_late_dragon(std::string_view objective) {
    constexpr double late_from = 900;  // seconds
    const auto parts = split(objective, ':');
    if (parts.size() < 2) return false;
    const auto time = parse_f64(parts[1]);
    return time && *time >= late_from;
}

}

bool is_lane_role(MatchRole role) { return !one_of(role, {MatchRole::jungle, MatchRole::unknown}); }

bool objective_trigger_relevant(MatchRole role, std::string_view objective) {
    if (one_of(role, {MatchRole::jungle, MatchRole::support})) return true;
    if (role != MatchRole::top) return false;
    for (const char* name : {"voidgrubs", "herald", "baron"})
        if (objective.starts_with(name)) return true;
    return objective.starts_with("dragon") && is_late_dragon(objective);
}

Json turning_point_role_policy(MatchRole role, std::string_view phase) {
    const bool is_opening = ascii_equal(trim(phase), "opening");
    const auto found = std::ranges::find_if(
        policies, [&](const RolePolicy& policy) { return policy.role == role && policy.is_opening == is_opening; });
    const RolePolicy& policy = found == std::end(policies) ? unknown_role : *found;
    return Json::object({{"scope", policy.scope},
                         {"focus", split(policy.focus, ' ')},
                         {"ahead_gate", policy.ahead_gate},
                         {"behind_repair", policy.behind_repair}});
}

}
