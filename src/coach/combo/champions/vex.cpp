/*
 * Allows a second R once the first has been recorded, and keeps a mark from E that the next Q, W
 * or attack sets off. Both ways go through strike_doomed, which clears the mark, so it can't be
 * dealt twice.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Vex : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool admit(SpellCast& cast) override {
        if (cast.action != "R" || cast.number == 1) return true;
        if (cast.number > 2) return refuse_repeat("薇古丝R额外刷新未计算");
        allow_repeat(cast);
        // has_reached_ is set in record, so the second R depends on the first having got that far.
        return has_reached_ || refuse_repeat("薇古丝R二段需要首段命中");
    }

    bool change_base(SpellCast& cast) override {
        if (cast.action == "R" && cast.number == 2) cast.damage = need_formula("R", "recastDamage", cast.rank);
        return true;
    }

    void record(SpellCast& cast) override {
        if (cast.action != "R") return ChampionMechanics::record(cast);
        deal(cast.number == 2 ? "薇古丝R二段" : "R", cast);
        // A combo with one R gets the recast's damage here as well. With two, the second cast
        // brings it, and adding it here would count it twice.
        if (run.fight.count("R") == 1) deal("薇古丝R二段", magic_damage(need_formula("R", "recastDamage", cast.rank)));
        has_reached_ = true;
        note("薇古丝R二段范围、时序与额外触发未核验");
    }

    void after_spell(SpellCast& cast) override {
        if (cast.action == "E") has_doomed_ = true;
        if (!cast.is({"Q", "W"})) return;
        // A spell has no attack to carry the extra, so the damage is dealt as its own hit.
        if (const auto doom = strike_doomed()) deal(std::string(doom->label), doom->expected);
    }

    void on_attack(BasicAttack& attack) override { attack.extra = strike_doomed(); }

private:
    std::optional<OnHitExtra> strike_doomed() {
        // Without a mark the result is empty, and the attack gets no extra. E, Q, attack gives the
        // damage to the Q alone.
        if (!std::exchange(has_doomed_, false)) return {};
        const DamageParts doom =
            magic_damage(need_by_level("P", "baseByLevel") + need("P", "apRatio") * stats().ability_power);
        note("薇古丝被动标记持续时间、恐惧和额外标记未核验");
        return OnHitExtra{"薇古丝被动", doom, doom};
    }

    bool has_doomed_ = false;
    bool has_reached_ = false;  // the target, by her R
};

}

MechanicsPtr vex(ComboRun& run) { return std::make_unique<Vex>(run); }

}
