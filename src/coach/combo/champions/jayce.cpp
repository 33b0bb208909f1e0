/*
 * Tracks which of two forms is active, starting with the cannon, and picks slots, damage and
 * attack bonuses by it. R flips the form in set_up and arms one bonus for the next attack. A
 * cannon W stores three strengthened attacks for change_attack to spend, and a hammer W is
 * recorded tick by tick.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Jayce : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    std::string slot_of(std::string_view action) const override {
        // R has no suffix; Q becomes QHammer or QCannon. change_base and record test for names of
        // this shape, so the suffixes must stay in step with them.
        return std::string(action) + (action == "R" ? "" : has_hammer_ ? "Hammer" : "Cannon");
    }

    bool admit(SpellCast& cast) override {
        if (cast.action != "R") return true;
        cast.repeats_freely = true;
        return learned("R") > 0 || refuse("杰斯变形等级未知");
    }

    bool set_up(SpellCast& cast) override {
        if (cast.action == "R") {
            has_hammer_ = !has_hammer_;
            has_just_changed_ = true;
            combat.assume_once("假设炮形起手，变形技能可用");
            combat.require_once("假设炮形起手");
            return false;
        }
        // Hammer spells and the cannon's Q go on to be computed. The cannon's W is refused below,
        // but only after storing its charges, so its attacks still count.
        if (has_hammer_ || cast.action == "Q") return true;
        if (cast.action == "W") {
            charges_ = 3;
            charge_rank_ = cast.rank;
        }
        return refuse("杰斯炮形加速门、强化普攻时长与暴击未核验");
    }

    bool change_base(SpellCast& cast) override {
        if (cast.slot == "QCannon" && is(Condition::jayce_q_gate)) {
            cast.damage *= need("QCannon", "gateMultiplier");
            assume("炮Q假设穿过加速门");
        } else if (cast.slot == "EHammer") {
            cast.damage += need("EHammer", "targetMaxHealthRatio", cast.rank) * target_maximum_health();
            note("杰斯锤E击退和施放时序未核验");
        }
        return true;
    }

    void record(SpellCast& cast) override {
        if (cast.slot != "WHammer") return ChampionMechanics::record(cast);
        const bool is_full = is(Condition::jayce_full_aura);
        const int ticks = is_full ? 4 : 2;
        need_exactly("WHammer", is_full ? "fullTicks" : "baseTicks", ticks);
        // The quarter shares below rest on an aura of four seconds. Four ticks make up the whole
        // damage and two make up half.
        need_exactly("WHammer", "auraSeconds", 4);
        deal_hits("杰斯锤W持续伤害", cast, ticks, 1.0 / 4, 1.0 / 4);
        note("杰斯锤W范围持续与技能时序未确认");
    }

    bool can_attack() override {
        combat.assume_once("假设炮形起手，变形状态不可读取");
        combat.require_once("假设炮形起手");
        return true;
    }

    void change_attack(BasicAttack& attack) override {
        // The hammer leaves charges untouched, so changing back to the cannon finds those that
        // remain.
        if (has_hammer_ || charges_ == 0) return;
        --charges_;
        attack.expected = attack.upper =
            physical_damage(need("WCannon", "attackFactors", charge_rank_) * stats().attack_damage);
        attack.label = "杰斯炮W强化普攻";
        attack.steelcaps = BasicAttack::Steelcaps::only_note;
    }

    void on_attack(BasicAttack&) override {
        // The first attack after a change uses the flag up in either form. Two changes in a row
        // still give one bonus, that of the form held when the attack lands.
        if (!std::exchange(has_just_changed_, false)) return;
        if (has_hammer_) {
            deal("杰斯锤形变身附伤", magic_damage(need_by_level("R", "hammerOnHitLevelPart") +
                                                  need("R", "hammerOnHitBonusADRatio") * stats().bonus_attack_damage));
        } else {
            const double left = 1 - need_by_level("R", "cannonShredLevelPart");
            // A level part of 0.2 leaves 0.8 of each resist. Both magic resist figures are lowered
            // so that the expected and the upper damage reflect the same loss.
            combat.weakening.armor *= left;
            combat.weakening.magic_resist *= left;
            combat.weakening.upper_magic_resist *= left;
            assume("炮形变身后的首次普攻假设触发减抗");
        }
    }

private:
    bool has_hammer_ = false;
    bool has_just_changed_ = false;
    int charges_ = 0;  // strengthened attacks of the cannon
    std::uint64_t charge_rank_ = 0;
};

}

MechanicsPtr jayce(ComboRun& run) { return std::make_unique<Jayce>(run); }

}
