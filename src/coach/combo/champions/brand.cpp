/*
 * Counts how often Brand's spells set the target ablaze. The third time adds an explosion, and the
 * end of the combo adds one burn, however often it was refreshed. A spell counts after its own
 * damage, so W needs fire from an earlier spell to gain its multiplier.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Brand : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    bool change_base(SpellCast& cast) override {
        if (cast.action == "W" && is_burning() && is_tracked()) cast.damage *= need("W", "ablazeMultiplier");
        return true;
    }

    void record(SpellCast& cast) override {
        if (cast.action != "R") return ChampionMechanics::record(cast);
        const int hits = is(Condition::r_rebounds) ? 3 : 1;
        for (int hit = 1; hit <= hits; ++hit) {
            deal(fmt::format("布兰德R第{}次", hit), cast);
            set_ablaze();
        }
        note("布兰德R弹跳单位、各次命中和被动时序未核验");
    }

    void after_spell(SpellCast& cast) override {
        // R has already counted each of its hits in record; once more here would bring the
        // explosion too early.
        if (cast.action != "R") set_ablaze();
    }

    void finish() override {
        if (is_burning())
            deal("布兰德被动灼烧", magic_damage(need("P", "burnMaxHealthRatio") * target_maximum_health()));
    }

private:
    bool is_burning() const { return times_ > 0; }
    void set_ablaze() {
        // The count runs on past 3, so there is one explosion in a combo. A share of 0.12 of 2000
        // health makes 240.
        if (++times_ == 3) {
            const double share =
                need_by_level("P", "explosionBaseByLevel") + need("P", "explosionApRatio") * stats().ability_power;
            deal("布兰德被动爆炸", magic_damage(share * target_maximum_health()));
        }
        note("布兰德灼烧刷新、爆炸与控制时序未核验");
    }

    int times_ = 0;
};

}

MechanicsPtr brand(ComboRun& run) { return std::make_unique<Brand>(run); }

}
