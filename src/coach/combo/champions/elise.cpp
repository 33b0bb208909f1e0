/*
 * Tracks which of two forms is active, and lets it choose the spell slot, the spells that are
 * computed and whether attacks gain a bite. R flips the form in set_up and goes no further, so
 * later calls of slot_of, set_up and on_attack follow the new form.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Elise : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    std::string slot_of(std::string_view action) const override {
        // In spider form Q becomes QSpider, while R keeps its plain name in both forms.
        return std::string(action) + (is_spider_ && action != "R" ? "Spider" : "");
    }

    bool admit(SpellCast& cast) override {
        if (cast.action != "R") return true;
        cast.repeats_freely = true;  // she can always change back
        return learned("R") > 0 || refuse("伊莉丝变形等级");
    }

    bool set_up(SpellCast& cast) override {
        if (cast.action == "R") {
            is_spider_ = !is_spider_;
            combat.assume_once("假设人形起手，变形技能可用");
            combat.require_once("假设人形起手");
            return false;
        }
        // As a spider only Q is computed; in the other form E alone is refused.
        if (is_spider_) return cast.action == "Q" || refuse(fmt::format("蜘蛛{}效果", cast.action));
        return cast.action != "E" || refuse("伊莉丝人形E控制和揭示未计");
    }

    bool can_attack() override {
        combat.assume_once("假设人形起手，变形状态不可读取");
        combat.require_once("假设人形起手");
        return true;
    }

    void on_attack(BasicAttack& attack) override {
        if (!is_spider_) return;
        const auto bite = formula("PSpider", "damageR", learned("R"));
        // Without the formula the attack stays as it was and gets a note in place of the extra.
        if (!bite) return note("伊莉丝蜘蛛普攻被动公式");
        attack.extra = {"伊莉丝蜘蛛普攻被动", magic_damage(*bite), magic_damage(*bite)};
        note("伊莉丝蜘蛛治疗、蜘蛛群与附伤时序未核验");
    }

private:
    bool is_spider_ = false;
};

}

MechanicsPtr elise(ComboRun& run) { return std::make_unique<Elise>(run); }

}
