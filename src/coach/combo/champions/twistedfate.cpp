/*
 * Turns W into a card that replaces the damage of the next attack, and adds magic damage from E to
 * every fourth attack. set_up keeps the card and its rank, change_attack spends the card, and
 * finish notes one left over.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class TwistedFate : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool set_up(SpellCast& cast) override {
        if (cast.action != "W") return true;
        // Blue wins if both conditions hold. The view points to a literal, so it stays valid
        // between the calls.
        card_ = is(Condition::blue_card) ? "blue" : is(Condition::red_card) ? "red" : "gold";
        rank_ = cast.rank;
        return false;
    }

    void change_attack(BasicAttack& attack) override {
        if (card_.empty()) return;
        // The card is cleared before its damage is known: without a formula it is spent all the
        // same, and the attack stays as it was.
        const auto damage = formula_value(spell("W")["cards"], std::exchange(card_, {}), rank_, stats());
        if (!damage) return;
        attack.expected = attack.upper = magic_damage(*damage);
        attack.label = "卡牌W选牌普攻";
        attack.steelcaps = BasicAttack::Steelcaps::only_note;
        note("卡牌选牌、暴击词条和命中特效时序未核验");
    }

    void on_attack(BasicAttack& attack) override {
        const std::uint64_t rank = learned("E");
        // The rank test comes first, so attacks without E don't count. The 4 must match the data;
        // with another or no attackCount, no bonus is given.
        if (!rank || ++attacks_ % 4 != 0 || value("E", "attackCount") != 4) return;
        const DamageParts more = magic_damage(need_formula("E", "passiveDamage", rank));
        attack.extra = {"卡牌E被动", more, more};
        note("卡牌E此前普攻计数和命中特效未核验");
    }

    void finish() override {
        if (!card_.empty()) note("卡牌W未接普攻，选牌伤害未计");
    }

private:
    std::string_view card_;  // that waits for its attack
    std::uint64_t rank_ = 0;
    int attacks_ = 0;
};

}

MechanicsPtr twistedfate(ComboRun& run) { return std::make_unique<TwistedFate>(run); }

}
