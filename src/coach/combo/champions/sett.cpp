/*
 * Alternates the fists, strengthens two attacks after a Q, and scales W and R with health. begin
 * picks the first fist, and on_attack flips it and uses up one of the Q's attacks. For W,
 * change_base adds the grit to the damage, and change_parts settles whether it is true damage.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Sett : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    void begin() override { is_right_ = is(Condition::sett_right_first); }

    bool set_up(SpellCast& cast) override {
        if (cast.action != "Q") return true;
        // Set and not added to, so a Q never leaves more than two attacks.
        attacks_left_ = 2;
        rank_ = cast.rank;
        return false;
    }

    bool change_base(SpellCast& cast) override {
        if (cast.action == "R" && is_tracked()) {
            cast.damage += need("R", "targetBonusHealthRatio", cast.rank) * combat.profile.target.bonus_health;
            note("瑟提R仅计已知装备额外生命，其他额外生命与落点未确认");
        }
        if (cast.action != "W" || !is_tracked()) return true;
        if (is(Condition::sett_w_full_grit)) {
            // The grit is a part of his own maximum health, so without that value the W is refused
            // instead of being counted too low.
            const auto health = run.own().max_health;
            if (!health || *health <= 0) return refuse("瑟提W缺少自身最大生命");
            // The share is damage per point of grit. With 2000 health, a grit ratio of 0.5 and a
            // share of 0.25, the W gains 250.
            const double share =
                need("W", "gritDamageBase") + need("W", "gritBonusADRatio") * stats().bonus_attack_damage;
            cast.damage += *health * need("W", "gritSelfMaxHealthRatio") * share;
            assume("W假设豪意达到自身最大生命一半");
        }
        note("瑟提现有豪意、W位置、护盾和时序未确认");
        return true;
    }

    void change_parts(SpellCast& cast) override {
        if (cast.action != "W" || !is_tracked()) return;
        if (!is(Condition::sett_w_center)) return assume("W按非中心命中和零豪意计算");
        // Keeps the total and changes only its type, in both bounds.
        cast.expected = true_damage(cast.expected.total());
        cast.most = true_damage(cast.most.total());
        assume("W中心命中，按真实伤害计算");
    }

    bool can_attack() override { return is_tracked() || refuse("特殊普攻"); }
    void change_attack(BasicAttack& attack) override { attack.steelcaps = BasicAttack::Steelcaps::reduce_and_note; }

    void on_attack(BasicAttack&) override {
        if (is_right_)
            deal("瑟提右拳附伤", physical_damage(need_by_level("P", "rightBaseByLevel") +
                                                 need("P", "rightBonusADRatio") * stats().bonus_attack_damage));
        // Flips on each attack, with or without a Q. From a left start, the second and fourth
        // attacks get the right fist's bonus.
        is_right_ = !is_right_;
        if (attacks_left_ > 0) {
            --attacks_left_;
            // A share of the target's maximum health that grows with attack damage: 0.01 + 0.0001
            // * 200 is 0.03, or 90 of 3000 health, on top of the flat bonus.
            const double share =
                need("Q", "targetMaxHealthBase") + need("Q", "targetMaxHealthADRatio", rank_) * stats().attack_damage;
            deal("瑟提Q附伤", physical_damage(need("Q", "bonusBase", rank_) + share * target_maximum_health()));
        }
        note("瑟提出拳顺序、Q持续与暴击交互未确认");
    }

private:
    bool is_right_ = false;
    int attacks_left_ = 0;
    // Belongs to the Q behind attacks_left_ and is read only while that is above 0.
    std::uint64_t rank_ = 0;
};

}

MechanicsPtr sett(ComboRun& run) { return std::make_unique<Sett>(run); }

}
