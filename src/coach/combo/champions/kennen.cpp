/*
 * Tracks the marks on the target, which W needs on a tracked run, and deals R as six bolts of
 * growing strength. Other spells mark once after the cast, while each bolt marks for itself.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Kennen : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool set_up(SpellCast& cast) override {
        return cast.action != "W" || !is_tracked() || marks_ > 0 || refuse("凯南W主动需要目标已有标记");
    }

    void record(SpellCast& cast) override {
        if (cast.action != "R") return ChampionMechanics::record(cast);
        constexpr int bolts = 6;
        need_exactly("R", "hitCount", bolts);
        for (int bolt = 1; bolt <= bolts; ++bolt) {
            // The first bolt has factor 1; an amplification of 0.1 takes the sixth to 1.5.
            deal(fmt::format("凯南R第{}段", bolt), cast, 1 + need("R", "perHitAmplification") * (bolt - 1));
            mark();
        }
        note("凯南R持续命中、控制、双抗及逐段触发时序未核验");
    }

    void after_spell(SpellCast& cast) override {
        if (cast.action != "R") mark();
    }

    void on_attack(BasicAttack& attack) override {
        const std::uint64_t rank = learned("W");
        // The count goes up before the rank is tested, so attacks made without W still bring the
        // fifth closer.
        if (++attacks_ % 5 != 0 || !rank) return;
        const DamageParts charged = magic_damage(need_formula("W", "passiveAttackDamage", rank));
        attack.extra = {"凯南W被动", charged, charged};
        mark();
        note("凯南W被动先前普攻计数与暴击交互未知");
    }

private:
    // Runs 0, 1, 2, 0, so the six bolts of an R leave the count as they found it.
    void mark() { marks_ = (marks_ + 1) % 3; }  // the third stuns, and leaves none

    int marks_ = 0;
    int attacks_ = 0;
};

}

MechanicsPtr kennen(ComboRun& run) { return std::make_unique<Kennen>(run); }

}
