/*
 * Values Talon's spells and counts the wounds that lead to his bleeding. Hits of Q, W and R add
 * wounds in cast, and add_passive turns them into a single bleed. The blades of R deal their
 * damage a second time when they return, after his next Q or attack that hits, or at finish if
 * neither came.
 */
#include "coach/combo/assassins/assassins.hpp"

namespace tarnivel::coach {

namespace {

class Talon : public AssassinRules {
public:
    using AssassinRules::AssassinRules;

    bool dashes(std::string_view action) const override { return action == "Q"; }
    bool can_miss(std::string_view action) const override { return one_of(action, {"R", "W"}); }

    std::optional<AssassinSpell> cast(std::string_view action, std::uint64_t rank) override {
        if (action == "E") return dealt("E", {});
        const DamageParts damage = physical_damage(formula(action, "damage", rank));
        // W counts twice for its way out and back, so W and Q make 3 wounds, while R and Q make
        // only 2.
        wounds_ += action == "W" ? 2 : 1;
        if (action == "Q") {
            combat.assume("近身Q命中");
            combat.leave_out("额外暴击伤害");
            return dealt("Q", damage * value("Q", "closeMultiplier"));
        }
        if (action == "R") blades_ = damage;
        combat.assume(action == "R" ? "R往返命中" : "W往返命中");
        return dealt(std::string(action), damage);
    }

    void add_passive(DamageParts& expected, DamageParts& upper) override {
        constexpr int wounds_to_bleed = 3;
        // The order of the two tests matters: has_bled_ may be set only once there are enough
        // wounds, or an early attack would use up the bleed.
        if (wounds_ < wounds_to_bleed || std::exchange(has_bled_, true)) return;
        const DamageParts bleeding = physical_damage(passive());
        combat.assume("被动流血完整结算");
        if (is_tracked()) {
            combat.record("泰隆被动流血", bleeding);
        } else {
            expected += bleeding;
            upper += bleeding;
        }
    }

    void after_hit(std::string_view action) override {
        if (one_of(action, {"Q", "AA"})) return_blades();
    }
    void finish() override { return_blades(); }

private:
    void return_blades() {
        if (blades_) combat.record("R返回", *std::exchange(blades_, {}));
    }

    int wounds_ = 0;
    bool has_bled_ = false;
    std::optional<DamageParts> blades_;  // of his R, still to come back
};

}

AssassinPtr talon(ComboRun& run) { return std::make_unique<Talon>(run); }

}
