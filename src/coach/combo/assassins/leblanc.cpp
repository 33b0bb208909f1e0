/*
 * Values LeBlanc's spells, whose damage partly comes later than the cast. Q, or R copying it,
 * leaves a mark that the next cast sets off, and in a tracked combat the second part of a chain
 * waits in delayed_ until finish. R copies last_spell_, which R itself never changes. What no
 * later damage has set off is only noted by finish_last, so that has to follow finish.
 */
#include <vector>
#include "coach/combo/assassins/assassins.hpp"

namespace tarnivel::coach {

namespace {

class LeBlanc : public AssassinRules {
public:
    using AssassinRules::AssassinRules;

    bool dashes(std::string_view action) const override {
        return action == "W" || (action == "R" && last_spell_ == "W");
    }
    bool can_miss(std::string_view action) const override {
        return one_of(action, {"E", "W"}) || (action == "R" && one_of(last_spell_, {"E", "W"}));
    }

    // A W after an earlier W is the step back: it is recorded without damage and uses up the flag,
    // so a third W is a new cast. Other actions don't touch the flag.
    bool continues(std::string_view action, bool) override {
        if (action != "W" || !std::exchange(may_step_back_, false)) return false;
        combat.record("W返回", {});
        return true;
    }

    std::optional<AssassinSpell> cast(std::string_view action, std::uint64_t rank) override {
        // Old marks go off before this cast leaves its own; otherwise a Q would burst the mark
        // that it has just placed.
        burst_marks("Q印记", "RQ印记");
        if (action == "R") return mimic(rank);
        last_spell_ = action;
        const DamageParts damage = magic_damage(formula(action, "damage", rank));
        if (action == "Q") mark_ = magic_damage(formula("Q", "markDamage", rank));
        may_step_back_ |= action == "W";
        if (action != "E") return dealt(std::string(action), damage);
        combat.assume("E锁链完整命中");
        return chain("E", damage, formula("E", "delayedDamage", rank), "乐芙兰E二段", "E二段假设在其他动作后结算");
    }

    void finish() override {
        for (const auto& [label, damage] : delayed_) {
            burst_marks("乐芙兰锁链触发Q印记", "乐芙兰锁链触发RQ印记");
            combat.record(std::string(label), damage);
        }
    }

    void finish_last() override {
        if (mark_) combat.leave_out("Q印记未触发");
        if (mimic_mark_) combat.leave_out("RQ印记未触发");
    }

private:
    std::optional<AssassinSpell> mimic(std::uint64_t rank) {
        if (last_spell_.empty()) {
            combat.leave_out("R复制技能未知");
            return {};
        }
        if (last_spell_ == "Q") {
            mimic_mark_ = magic_damage(formula("R", "qMarkDamage", rank));
            return dealt("R", magic_damage(formula("R", "qDamage", rank)));
        }
        if (last_spell_ == "W") return dealt("R", magic_damage(formula("R", "wDamage", rank)));
        combat.assume("RE锁链完整命中");
        return chain("R", magic_damage(formula("R", "eDamage", rank)), formula("R", "eDelayedDamage", rank),
                     "乐芙兰RE二段", "RE二段假设在其他动作后结算");
    }

    // Its second part comes only when the chain has held.
    AssassinSpell chain(std::string label, const DamageParts& first, double second, std::string_view second_label,
                        std::string_view assumption) {
        // Without tracking there is no later moment to wait for, so both parts are added up at
        // once: 50 and 80 give 130.
        if (!is_tracked()) return dealt(std::move(label), first + magic_damage(second));
        // Only a view of the label is kept until finish, so callers must pass text that lives that
        // long, such as a literal.
        delayed_.emplace_back(second_label, magic_damage(second));
        combat.assume(assumption);
        return dealt(std::move(label), first);
    }

    void burst_marks(const char* label, const char* mimic_label) {
        // Taking a mark also empties it, so it can't be counted twice.
        if (mark_) combat.record(label, *std::exchange(mark_, {}));
        if (mimic_mark_) combat.record(mimic_label, *std::exchange(mimic_mark_, {}));
    }

    std::string_view last_spell_;  // that her R would copy
    std::optional<DamageParts> mark_, mimic_mark_;
    bool may_step_back_ = false;
    std::vector<std::pair<std::string_view, DamageParts>> delayed_;
};

}

AssassinPtr leblanc(ComboRun& run) { return std::make_unique<LeBlanc>(run); }

}
