/*
 * Follows a burn and a sleeping R. Spells other than R renew the burn with her ability power at
 * that moment, and finish() deals it once. An R on a burning target is stored, and the next other
 * spell or basic attack wakes the target and deals it.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Lillia : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool change_base(SpellCast& cast) override {
        if (cast.action == "W" && is_tracked()) cast.damage *= need("W", "centerMultiplier", cast.rank);
        return true;
    }

    // Her lullaby hurts only whoever is woken afterwards.
    void record(SpellCast& cast) override {
        if (cast.action != "R") {
            // Comes before the base record, so the stored R lands ahead of the spell that wakes
            // the target.
            wake();
            return ChampionMechanics::record(cast);
        }
        if (burning_power_) {
            asleep_ = cast;
            assume("R按已有被动标记、入睡后再受伤计算");
        } else {
            note("莉莉娅R需要目标先有被动标记");
        }
        note("莉莉娅R入睡与唤醒时序未核验");
    }

    void after_spell(SpellCast& cast) override {
        if (cast.action != "R") burning_power_ = stats().ability_power;
    }

    void on_attack(BasicAttack&) override { wake(); }

    void finish() override {
        constexpr int ticks = 6;
        if (burning_power_) {
            need_exactly("P", "hitCount", ticks);
            // The share covers the whole burn: 0.06 of 2000 health is 120, dealt as six hits of
            // 20.
            const double share = need("P", "baseMaxHealthRatio") + need("P", "apMaxHealthRatio") * *burning_power_;
            for (int i = 0; i < ticks; ++i)
                deal("莉莉娅被动灼烧", magic_damage(share * target_maximum_health() / ticks));
            note("莉莉娅被动刷新时序与治疗未完整计算");
        }
        if (asleep_) note("莉莉娅R入睡后尚无伤害唤醒");
    }

private:
    void wake() {
        // The exchange empties the store, so one R can't be dealt twice.
        if (asleep_) deal("莉莉娅R唤醒", *std::exchange(asleep_, {}));
    }

    std::optional<double> burning_power_;  // her ability power when she last set the target on fire
    std::optional<SpellCast> asleep_;
};

}

MechanicsPtr lillia(ComboRun& run) { return std::make_unique<Lillia>(run); }

}
