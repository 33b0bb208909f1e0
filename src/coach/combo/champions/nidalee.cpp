/*
 * Switches between human and cougar form with R, starting as human. The form decides which slot
 * and rank a spell uses: as a cougar, slot_of() adds a suffix and rank_of() reads the rank of R
 * for whatever is cast. set_up() flips the form, so the change holds for the spells after that R.
 */
#include "coach/combo/champions/champions.hpp"

namespace tarnivel::coach {

namespace {

class Nidalee : public ChampionMechanics {
public:
    using ChampionMechanics::ChampionMechanics;

    std::string slot_of(std::string_view action) const override {
        // Q becomes QCougar, but R keeps its name in both forms.
        return std::string(action) + (is_cougar_ && action != "R" ? "Cougar" : "");
    }
    std::optional<std::uint64_t> rank_of(std::string_view action) const override {
        return run.rank(is_cougar_ ? "R" : action);
    }

    bool admit(SpellCast& cast) override {
        if (cast.action != "R") return true;
        cast.repeats_freely = true;  // she can always change back
        return learned("R") > 0 || refuse("奈德丽变形等级未知");
    }

    bool set_up(SpellCast& cast) override {
        if (cast.action == "R") {
            is_cougar_ = !is_cougar_;
            combat.assume_once("假设人形起手，变形技能可用");
            combat.require_once("假设人形起手");
            return false;
        }
        // Tests the slot, not the action, so that only the human E is refused and ECougar passes.
        return cast.slot != "E" || refuse("奈德丽人形E治疗和攻速未计");
    }

    bool change_base(SpellCast& cast) override {
        if (cast.slot == "QCougar") note("奈德丽豹Q只计基础，已损生命与狩猎增伤未计");
        if (cast.slot != "Q") return true;
        if (is(Condition::max_distance)) cast.damage *= need("Q", "maxMultiplier");
        note("奈德丽标枪距离与狩猎状态未确认");
        return true;
    }

    bool can_attack() override {
        combat.assume_once("假设人形起手，人形技能可用");
        combat.require_once("假设人形起手");
        return true;
    }

private:
    bool is_cougar_ = false;
};

}

MechanicsPtr nidalee(ComboRun& run) { return std::make_unique<Nidalee>(run); }

}
