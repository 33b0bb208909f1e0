/*
 * Keeps a W's magic resist reduction until something sets it off, and a Q's three marks until
 * later spells and attacks take them. set_up stores the share, set_off_allure or stay_uncomputed
 * spends it through shred, and the after hooks carry the lowered resist over to the hits that
 * follow. take_mark serves both spells and attacks, one mark at a time.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Evelynn : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool admit(SpellCast& cast) override {
        if (cast.action != "Q" || cast.number == 1) return true;
        // A missing limit counts as 1 and so refuses every repeat. With a limit of 4, casts 2 to 4
        // pass and cast 5 is refused.
        if (cast.number > cast["recastLimit"].as_u64().value_or(1))
            return refuse_repeat("伊芙琳Q追加次数超出本次施放上限");
        allow_repeat(cast);
        return true;
    }

    bool set_up(SpellCast& cast) override {
        if (cast.action != "W") return true;
        allure_ = rank_value(*cast.spell, "magicResistReduction", cast.rank);
        // shred multiplies by 1 minus this share, so a share of 1 would wipe the resist out and a
        // larger one would turn it negative. Anything outside that range is treated as missing.
        if (allure_ && (*allure_ < 0 || *allure_ >= 1)) allure_.reset();
        return refuse(allure_ ? "W魅惑控制效果" : "W减魔抗");
    }

    bool change_base(SpellCast& cast) override {
        if (cast.action != "E" || !is(Condition::e_empowered)) return true;
        cast.damage = need_formula("E", "empoweredDamage", cast.rank);
        cast.target_health_ratio = "empoweredTargetMaxHealthRatio";
        return true;
    }

    std::optional<double> health_factor(double most) override {
        constexpr double weak_below = 0.3;
        // The comparison is strict: of 1000 maximum health, 299 left gives the full factor and 300
        // gives 1.
        return combat.target_health() < weak_below * target_maximum_health() ? most : 1;
    }

    // What sets the allure off meets the whole magic resist for sure, and less at best.
    void change_parts(SpellCast& cast) override {
        if (cast.upper > 0) set_off_allure();
    }
    void change_attack(BasicAttack&) override { set_off_allure(); }
    // The upper resist was lowered before this hit and the expected one is lowered only now. The
    // hit that set the allure off thus keeps the old value in its expected figure, and the next
    // hit meets the new one in both.
    void after_effects(SpellCast&) override { combat.weakening.magic_resist = combat.weakening.upper_magic_resist; }
    void after_attack(BasicAttack&) override { combat.weakening.magic_resist = combat.weakening.upper_magic_resist; }

    void stay_uncomputed(const SpellCast&) override {
        if (!allure_) return;
        shred();
        assume("W蓄力2.5秒，可能由未算技能引爆；减魔抗只计上限");
        note("W引爆及减抗持续时间");
    }

    void after_spell(SpellCast& cast) override {
        // The first Q only places marks. Being in the other branch, take_mark can't spend one on
        // the same cast, though repeats of Q do take them.
        if (cast.action == "Q" && cast.number == 1) {
            need_exactly("Q", "markHits", 3);
            marks_ = 3;
            rank_ = cast.rank;
        } else if (const auto mark = take_mark()) {
            deal(std::string(mark->label), mark->expected);
        }
    }

    void on_attack(BasicAttack& attack) override { attack.extra = take_mark(); }

    void finish_last() override {
        if (allure_) note("W需要后续普攻或技能引爆");
    }

private:
    std::optional<OnHitExtra> take_mark() {
        // With no marks or no formula the result is empty and the count stays as it is.
        const auto damage = marks_ > 0 ? formula("Q", "markDamage", rank_) : std::nullopt;
        if (!damage) return {};
        --marks_;
        note("伊芙琳Q标记持续、额外命中特效及触发时序未核验");
        return OnHitExtra{"伊芙琳Q标记", magic_damage(*damage), magic_damage(*damage)};
    }

    void set_off_allure() {
        if (!allure_) return;
        // With parity the share is thrown away and no resist changes.
        if (combat.has_parity()) return allure_.reset();
        shred();
        assume("W蓄力2.5秒后引爆，后续命中在4秒减抗内");
    }

    void shred() {
        // Emptying the share in the same step keeps one W from counting twice; a share of 0.3
        // leaves 0.7 of the resist. Callers must have checked that it is set, since it is
        // dereferenced here.
        combat.weakening.upper_magic_resist *= 1 - *std::exchange(allure_, {});
        const TargetDefenses& target = combat.profile.target;
        combat.adjust("W减抗后目标魔抗",
                      combat.weakening.upper_magic_resist * (target.magic_resist + target.bonus_magic_resist));
        combat.require_first(run.fight.count("R") > 0 && learned("R") > 0 ? "W蓄满，R随血量变化" : "W蓄满后引爆");
    }

    std::optional<double> allure_;  // the share of magic resist that it will take
    int marks_ = 0;
    std::uint64_t rank_ = 0;
};

}

MechanicsPtr evelynn(ComboRun& run) { return std::make_unique<Evelynn>(run); }

}
