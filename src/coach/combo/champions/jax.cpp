/*
 * Holds a W until an attack or a Q releases it through strike_empowered, and adds magic damage to
 * every third attack, or every second one after an R. A tracked E also gains a share of the
 * target's maximum health.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Jax : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool set_up(SpellCast& cast) override {
        if (cast.action == "W") empower_rank_ = cast.rank;
        return cast.action != "W";
    }

    bool change_base(SpellCast& cast) override {
        if (cast.action != "E" || !is_tracked()) return true;
        cast.damage += need("E", "targetMaxHealthRatio", cast.rank) * target_maximum_health();
        // This comes after the health part so that dodges raise both. Five dodges at 0.2 each
        // double the sum.
        if (is(Condition::e_five_dodges))
            cast.damage *= 1 + need("E", "maxDodges") * need("E", "dodgeMultiplierPerAttack");
        return true;
    }

    void after_spell(SpellCast& cast) override {
        if (cast.action == "Q") strike_empowered();
        if (cast.action != "R") return;
        has_risen_ = true;
        // The count restarts with the shorter period, so the second attack after an R is the next
        // to gain the bonus.
        attacks_ = 0;
    }

    void on_attack(BasicAttack& attack) override {
        strike_empowered();
        const std::uint64_t rank = learned("R");
        // An unlearned R leaves before the increment, so those attacks aren't counted.
        if (!rank || ++attacks_ % (has_risen_ ? 2 : 3) != 0) return;
        const DamageParts damage = magic_damage(need_formula("R", "passiveDamage", rank));
        attack.extra = {"贾克斯R被动", damage, damage};
        note("贾克斯R普攻计数、增益持续与双抗未核验");
    }

    void finish() override {
        if (empower_rank_) note("贾克斯W未接普攻或Q，附伤未计");
    }

private:
    void strike_empowered() {
        if (!empower_rank_) return;
        // Clearing the rank here also silences the note in finish.
        deal("贾克斯W强化", magic_damage(need_formula("W", "damage", std::exchange(empower_rank_, 0))));
        note("贾克斯W强化时序与命中特效未核验");
    }

    std::uint64_t empower_rank_ = 0;  // of a W that waits for an attack or his leap
    bool has_risen_ = false;
    int attacks_ = 0;
};

}

MechanicsPtr jax(ComboRun& run) { return std::make_unique<Jax>(run); }

}
