/*
 * Reckons Aphelios's Q and R here in place of the ordinary path, as far as his weapon is known. W
 * deals nothing but makes the weapon unknown, which rules out each later Q on a followed target. A
 * Q that hits leaves a mark for the next basic attack to set off. If the target isn't followed, Q
 * goes the ordinary way and basic attacks are refused.
 */
#include "base/core/json_fields.hpp"
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Aphelios : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    std::optional<std::uint64_t> rank_of(std::string_view action) const override {
        if (action == "R") return aphelios_r_rank(level());
        return one_of(action, {"Q", "W"}) ? 1 : run.rank(action);  // these come with his level
    }

    bool set_up(SpellCast& cast) override {
        if (cast.action == "W") {
            // Nothing clears this again, so a second W doesn't bring the first weapon back.
            has_swapped_ = true;
            note_weapon();
            return refuse("厄斐琉斯换枪后武器状态未知");
        }
        if (cast.action != "Q" || !is_tracked()) return true;
        // rank_of gives Q rank 1 at any level, so the level has to be checked here.
        if (level() < 2) return refuse("厄斐琉斯Q未解锁");
        return holds_calibrum() || refuse("厄斐琉斯Q依赖当前武器，伤害未计");
    }

    bool replace(SpellCast& cast) override {
        if (cast.action == "R") {
            deal("厄斐琉斯R初段", physical_damage(need_formula("R", "damage", cast.rank)));
            assume("R首段按其他动作后结算，真实弹道时序未知");
            require("R只算初段");
            note("厄斐琉斯R武器追加攻击、命中特效及暴击交互未计");
            note_weapon();
            return true;
        }
        if (cast.action != "Q" || !is_tracked()) return false;
        // A base of 100, half of 80 bonus attack damage and all of 20 ability power make 160.
        const double damage = need_by_level("Q", "baseByLevel") +
                              need_by_level("Q", "bonusADRatioByLevel") * stats().bonus_attack_damage +
                              need("Q", "apRatio") * stats().ability_power;
        deal("Q", physical_damage(damage));
        // A flag, not a count: two Qs before an attack leave one mark.
        has_marked_ = true;
        assume("Q按通碧命中，印记需在4.5秒内普攻引爆");
        require("通碧Q命中");
        note_weapon();
        // Returning true skips the ordinary path, so items and runes must be set off by hand.
        set_off_effects();
        return true;
    }

    bool can_attack() override {
        note_weapon();
        return is_tracked() || refuse("特殊普攻");
    }

    void on_attack(BasicAttack&) override {
        if (!std::exchange(has_marked_, false)) return;
        deal("厄斐琉斯通碧印记",
             physical_damage(need("P", "markBase") + need("P", "markBonusADRatio") * stats().bonus_attack_damage));
    }

private:
    bool holds_calibrum() const {
        // After a swap neither parity nor the spell's id counts any more.
        return !has_swapped_ && (combat.has_parity() || ascii_equal(run.own().q_id, "ApheliosCalibrumQ"));
    }
    void note_weapon() const {
        combat.assume_once("厄斐琉斯普攻只按基础攻击力估算");
        note("厄斐琉斯当前武器、弹药及武器特效未确认");
    }

    bool has_swapped_ = false, has_marked_ = false;
};

}

MechanicsPtr aphelios(ComboRun& run) { return std::make_unique<Aphelios>(run); }

}
