/*
 * Sets off a mark on the target for magic damage with a basic attack or an R. Q, E and R each
 * leave a mark. The state starts as unknown, since a mark may stem from before the combo, and a
 * flash from such a mark counts only toward the upper figure. Without usable data light_ stays
 * empty and nothing flashes.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Lux : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    void begin() override {
        const auto base = by_level("P", "damageByLevel"), ratio = value("P", "abilityPowerRatio");
        if (base && ratio && *base >= 0 && *ratio >= 0)
            light_ = *base + *ratio * stats().ability_power;
        else
            note("拉克丝被动伤害");
        if (is(Condition::prior_stacks)) mark_ = Mark::present;
    }

    void after_spell(SpellCast& cast) override {
        if (cast.action == "R")
            if (const auto flash = set_off_mark())
                combat.record(std::string(flash->label), flash->expected, flash->upper);
        // Comes after the old mark is set off; the other way round, R would use up the mark it has
        // just made.
        if (cast.is({"Q", "E", "R"})) mark_ = Mark::present;
    }

    void on_attack(BasicAttack& attack) override { attack.extra = set_off_mark(); }

    void finish() override {
        if (!has_flashed_) return;
        assume("拉克丝印记按命中后6秒内引爆，R引爆已有印记并重新施加");
        require("印记6秒内引爆");
        note("拉克丝被动的额外装备和符文联动");
        if (!was_unknown_) return;
        assume("连招开始前印记未知，首次引爆只计上限");
        note("拉克丝连招前被动标记");
    }

private:
    enum class Mark : std::uint8_t { absent, present, unknown };

    std::optional<OnHitExtra> set_off_mark() {
        const Mark mark = std::exchange(mark_, Mark::absent);
        if (mark == Mark::absent || !light_) return {};
        has_flashed_ = true;
        was_unknown_ |= mark == Mark::unknown;
        // With light_ at 100, a present mark gives 100 expected and 100 at most, an unknown one 0
        // and 100.
        return OnHitExtra{"拉克丝被动", magic_damage(mark == Mark::present ? *light_ : 0), magic_damage(*light_)};
    }

    std::optional<double> light_;
    Mark mark_ = Mark::unknown;  // it may stem from before the combo
    bool has_flashed_ = false, was_unknown_ = false;
};

}

MechanicsPtr lux(ComboRun& run) { return std::make_unique<Lux>(run); }

}
