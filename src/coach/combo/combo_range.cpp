/*
 * Plays a combo without a tracked target and gives a low and a high total with a report for each
 * action. The play and the item effects fill the combat with expected and upper figures before
 * resistances; these are then mitigated one action at a time. Any step that lacks data makes the
 * whole result empty.
 */
#include "coach/combo/combo_range.hpp"
#include <algorithm>
#include "coach/combo/assassins/assassins.hpp"
#include "coach/combo/late_effects.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t shadowflame = 4645;
constexpr double shadowflame_bonus = 0.2;

// Zed's mark takes its part of what the item adds.
std::optional<double> death_mark_share(const ComboRun& run) {
    const auto rank = action_rank(run.own(), "R");
    const auto ratio = rank ? rank_value(run.fight.profile["R"], "damageAmplification", *rank) : std::nullopt;
    if (!ratio) return {};
    double added = 0;
    for (const CombatAction& action : run.combat.actions) {
        // An upper magic figure of 500 gives 100 more.
        const DamageParts more = magic_damage(action.upper.magic * shadowflame_bonus);
        const auto dealt = run.combat.mitigated(more, action.weakening.armor, 1, 0);
        if (!dealt) return {};
        added += dealt->magic;
    }
    // With a ratio of 0.5, 80 added after resistances and an upper amplifier of 1, the mark gains
    // 40.
    return *ratio * added * run.combat.upper_amplifier;
}

// It strengthens damage to weak targets, which only the upper figures can tell of.
bool add_shadowflame(ComboRun& run) {
    ComboCombat& combat = run.combat;
    if (!run.carried.has(shadowflame)) return true;
    if (run.has_ignite) combat.leave_out("影焰与点燃交互");
    const auto gains = [](const CombatAction& action) { return action.upper.magic > 0 || action.upper.pure > 0; };
    // With no magic or true damage even in the upper figures the item adds nothing, so no
    // assumption is noted either.
    if (std::ranges::none_of(combat.actions, gains)) return true;

    const auto is_mark = [](const CombatAction& action) { return action.label == "R印记"; };
    double mark = 0;
    if (run.fight.champion == "zed" && std::ranges::any_of(combat.actions, is_mark)) {
        // Has to be reckoned before the loop below, which raises the very upper figures it reads.
        const auto share = death_mark_share(run);
        if (!share) return false;
        mark = *share;
    }
    for (CombatAction& action : combat.actions) {
        // The mark's gain is physical, as is the mark itself, and comes on top of what its other
        // parts gain.
        const DamageParts more = {is_mark(action) ? mark : 0, action.upper.magic * shadowflame_bonus,
                                  action.upper.pure * shadowflame_bonus};
        action.upper += more;
        // The total must grow with the actions, because combo_range decides by it which
        // penetration it needs.
        combat.upper_total += more;
    }
    combat.assume("影焰增伤仅计入上限，是否触发取决于目标生命");
    combat.require("影焰随目标血量变化");
    return true;
}

bool has_grouped_stages(const ComboFight& fight, std::string_view label) {
    if (one_of(label, {"兰德里灼烧", "德莱厄斯流血"})) return true;
    if (label == "W") return fight.champion == "talon";
    // Akali's E counts as grouped unless the combo has exactly two of them, while Leblanc's does
    // in either case.
    return label == "E" && (fight.champion == "leblanc" || (fight.champion == "akali" && fight.count("E") != 2));
}

// After resistances, and nothing of a kind for which the attacker's penetration isn't known
DamageParts dealt_by(const ComboCombat& combat, DamageParts raw, const Weakening& then, bool is_upper) {
    // Unknown kinds are set to zero first, since mitigated would otherwise return nothing for the
    // known ones too.
    if (!combat.profile.armor) raw.physical = 0;
    if (!combat.profile.magic) raw.magic = 0;
    return combat
        .mitigated(raw, then.armor, is_upper ? then.upper_magic_resist : then.magic_resist,
                   is_upper ? then.upper_penetration : 0)
        .value_or(DamageParts());
}

// Pairs the expected figures with the upper ones, both before resistances and after them. The
// labels checked here only choose the delivery shown in the report and don't change when damage is
// dealt.
Json report_of(const ComboFight& fight, const CombatAction& action, const DamageParts& low, const DamageParts& high) {
    const bool is_late =
        one_of(action.label, {"电刑", "焦灼", "W牵引", "E回身", "风暴狂涌", "兰德里灼烧", "德莱厄斯流血"});
    const Weakening& then = action.weakening;
    return Json::object({{"source", action.label},
                         {"groupedStages", has_grouped_stages(fight, action.label)},
                         {"delivery", is_late ? "delayed" : "action"},
                         {"armorScale", then.armor},
                         {"bonusFlatArmorPenHigh", then.upper_penetration},
                         {"magicResistScaleByDamageBound", Json::array({then.magic_resist, then.upper_magic_resist})},
                         {"rawPhysicalRange", Json::array({action.expected.physical, action.upper.physical})},
                         {"rawMagicRange", Json::array({action.expected.magic, action.upper.magic})},
                         {"physicalRange", Json::array({low.physical, high.physical})},
                         {"magicRange", Json::array({low.magic, high.magic})},
                         {"trueRange", Json::array({low.pure, high.pure})}});
}

}

std::optional<ComboRange> combo_range(const ComboFight& fight) {
    ComboRun run(fight, nullptr);
    if (!play_combo(run) || run.combat.actions.empty()) return {};
    // Shadowflame raises the actions recorded so far, so those that the later steps add get no
    // direct bonus from it. Nothing has to be applied here, as there is no target whose health
    // falls.
    if (!burn_with_liandrys(run) || !add_shadowflame(run) || !strike_with_heartsteel(run) ||
        !strike_with_stormsurge(run) || !return_spirit(run) || run.combat.has_failed)
        return {};

    // The combat is moved out, so run.combat must not be read from here on.
    ComboRange range{.combat = std::move(run.combat), .steps = Json::array()};
    const ComboCombat& combat = range.combat;
    // Judged by the upper total, so a kind of damage that is merely possible also needs known
    // penetration. A kind that can't come up leaves its field empty.
    if (combat.upper_total.physical > 0) {
        if (!combat.profile.armor) return {};
        range.armor = combat.profile.armor;
    }
    if (combat.upper_total.magic > 0) {
        if (!combat.profile.magic) return {};
        range.magic = combat.profile.magic;
    }
    for (const CombatAction& action : combat.actions) {
        // The low figure uses the expected magic resist factor and no extra penetration; the high
        // one uses the upper values of both.
        const DamageParts low = dealt_by(combat, action.expected, action.weakening, false);
        const DamageParts high = dealt_by(combat, action.upper, action.weakening, true);
        range.low += low;
        range.high += high;
        range.steps.push(report_of(fight, action, low, high));
    }
    return range;
}

}
