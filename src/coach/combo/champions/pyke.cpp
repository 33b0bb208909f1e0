/*
 * Weighs the target's health against a threshold when R is cast: below it R is refused with a
 * note, otherwise it deals a part of the threshold as damage.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Pyke : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    // Whoever has less health than the threshold dies, whatever he has left.
    bool change_base(SpellCast& cast) override {
        if (cast.action != "R" || !is_tracked()) return true;
        const auto base = by_level("P", "thresholdLevelPart"), by_attack = value("P", "thresholdBonusADRatio"),
                   by_lethality = value("P", "thresholdLethalityRatio"), lethality = run.own().lethality;
        if (!base || !by_attack || !by_lethality || !lethality) return refuse("派克R缺少穿甲或阈值资料");
        // With a base of 250, 0.8 of 100 bonus attack damage and 1.5 of 20 lethality, the
        // threshold is 250 + 80 + 30 = 360.
        const double threshold = *base + *by_attack * stats().bonus_attack_damage + *by_lethality * *lethality;
        combat.adjust("派克R模拟斩杀阈值", threshold);
        // A target that no longer lives takes this branch too; health equal to the threshold
        // doesn't.
        if (combat.target_health() < threshold || !combat.target_lives()) {
            assume("R未计时其他伤害假设目标仍可受击");
            return refuse("派克R模拟斩杀分支未折算为伤害");
        }
        assume("R按模拟生命未低于阈值计算物理伤害");
        cast.damage = threshold * need("R", "nonExecuteRatio");
        return true;
    }
};

}

MechanicsPtr pyke(ComboRun& run) { return std::make_unique<Pyke>(run); }

}
