/*
 * Replaces the damage of the two attacks that follow an E, and adds true damage for vitals struck
 * by attacks and tracked Qs. set_up arms these effects and then refuses E and R as spells of their
 * own, so their results show up only in the later hooks.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Fiora : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool set_up(SpellCast& cast) override {
        if (!cast.is({"E", "R"})) return true;
        if (cast.action == "E") {
            strikes_ = 2;
            rank_ = cast.rank;
        }
        has_challenged_ |= cast.action == "R";
        return refuse("菲奥娜破绽位置、E暴击交互与R治疗时序未核验");
    }

    void change_attack(BasicAttack& attack) override {
        if (strikes_ == 0) return;
        constexpr double randuins_share = 0.7;
        double factor = 1;
        // The test reads the count before it drops: the first attack sees 2 and keeps a factor of
        // 1, the second sees 1 and takes its factor from the data. If that is missing, the strike
        // is still spent but the attack keeps its former damage.
        if (strikes_-- == 1) {
            const auto second = value("E", "secondAttackFactor", rank_);
            if (!second) return;
            // A factor of 2 becomes 1.4 against this item.
            factor = *second * (combat.profile.target.has_randuins_omen && !combat.has_parity() ? randuins_share : 1);
        }
        attack.expected = attack.upper = physical_damage(factor * stats().attack_damage);
        attack.label = factor > 1 ? "菲奥娜E二下暴击" : "菲奥娜E首下";
        attack.steelcaps = BasicAttack::Steelcaps::only_note;
    }

    void on_attack(BasicAttack&) override { strike_vital(); }

    void after_spell(SpellCast& cast) override {
        if (cast.action != "Q" || !is_tracked()) return;
        strike_vital();
        note("菲奥娜Q命中特效与破绽位置未核验");
    }

private:
    void strike_vital() {
        if (!is(Condition::fiora_vitals)) return;
        // Without an R a single vital counts in the whole run. An R raises the cap, and vitals
        // struck before it still count towards that cap.
        const double most = has_challenged_ ? need("R", "maximumVitals") : 1;
        if (vitals_ >= most) return;
        ++vitals_;
        const double share =
            need("R", "vitalMaxHealthBase") + need("R", "vitalBonusADRatio") * stats().bonus_attack_damage;
        deal("菲奥娜破绽", true_damage(share * target_maximum_health()));
    }

    int strikes_ = 0;  // of her E, still to come
    std::uint64_t rank_ = 0;
    bool has_challenged_ = false;
    int vitals_ = 0;
};

}

MechanicsPtr fiora(ComboRun& run) { return std::make_unique<Fiora>(run); }

}
