/*
 * Counts each W as a waiting seed, turns the waiting seeds into plant attacks at the next Q or E,
 * and deals those attacks in finish. Seeds placed after the last Q or E only lead to a note there.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Zyra : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool admit(SpellCast& cast) override {
        if (cast.action != "W" || cast.number == 1) return true;
        // Without the value the limit is 1, so a second W already goes to refuse_repeat.
        if (static_cast<double>(cast.number) > value("W", "seedCharges").value_or(1))
            return refuse_repeat("婕拉W种子次数超过假设的两层储备");
        allow_repeat(cast);
        return true;
    }

    bool set_up(SpellCast& cast) override {
        if (cast.action != "W") return true;
        ++seeds_;
        return refuse("婕拉种子储备与位置未观察，按种子在技能范围计算");
    }

    void after_spell(SpellCast& cast) override {
        if (!cast.is({"Q", "E"})) return;
        const auto base = by_level("P", "baseByLevel"), share = value("P", "apRatio");
        for (; seeds_ > 0; --seeds_) {
            // A seed is used up even when the level or ratio data is missing, but then it adds no
            // plant.
            if (base && share) plants_.push_back(*base + *share * stats().ability_power);
            note("婕拉种子位置、植物单次伤害来源差异和额外攻击未核验");
        }
    }

    void finish() override {
        for (const double damage : plants_) deal("婕拉植物一次攻击", magic_damage(damage));
        if (seeds_ > 0) note("婕拉剩余种子未被Q或E触发");
    }

private:
    int seeds_ = 0;
    std::vector<double> plants_;
};

}

MechanicsPtr zyra(ComboRun& run) { return std::make_unique<Zyra>(run); }

}
