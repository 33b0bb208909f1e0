/*
 * Lets Cho'Gath's E strengthen the three basic attacks after it. The spell stores its rank and a
 * counter, each attack takes one off and puts the spikes into its extra, and what is left at the
 * end becomes a note.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class ChoGath : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool set_up(SpellCast& cast) override {
        if (cast.action != "E") return true;
        need_exactly("E", "onNextAttacks", 3);
        // Set, not added: "E AA E" leaves three strengthened attacks, not five.
        attacks_left_ = 3;
        rank_ = cast.rank;
        return refuse("科加斯盛宴层数不可读取，E额外层数增伤未计");
    }

    void on_attack(BasicAttack& attack) override {
        if (attacks_left_ == 0) return;
        --attacks_left_;
        // A formula value of 20 and 0.03 of 2000 maximum health make 80.
        const DamageParts spikes = magic_damage(need_formula("E", "onAttackDamage", rank_) +
                                                need("E", "targetMaxHealthRatio", rank_) * target_maximum_health());
        attack.extra = {"科加斯E尖刺", spikes, spikes};
        note("科加斯E按未知盛宴层数为零，普攻时序未核验");
    }

    void finish() override {
        if (attacks_left_) note("科加斯E剩余强化普攻未施放");
    }

private:
    int attacks_left_ = 0;
    std::uint64_t rank_ = 0;
};

}

MechanicsPtr chogath(ComboRun& run) { return std::make_unique<ChoGath>(run); }

}
