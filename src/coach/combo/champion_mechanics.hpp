#pragma once
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/text.hpp"
#include "coach/combo/combo_run.hpp"

namespace tarnivel::coach {

// A spell on its way through a combo.
struct SpellCast {
    std::string_view action;       // "Q"
    std::string slot;              // where the profile has it: "QSpider"
    const Json* spell = nullptr;   // its record there
    std::uint64_t number = 1;      // of this slot's casts in the combo, missed ones included
    std::uint64_t rank = 0;        // once it is known
    bool repeats_freely = false;   // a repeat that doesn't wait for the cooldown
    double damage = 0, upper = 0;  // before its types are told apart
    DamageParts expected, most;    // afterwards
    std::string_view target_health_ratio = "targetMaxHealthRatio";  // the member that tells it

    const Json& operator[](std::string_view key) const { return (*spell)[key]; }
    bool is(Words actions) const { return one_of(action, actions); }
    bool strengthens_attack() const { return (*this)["requiresNextAuto"] == Json(true); }
};

struct BasicAttack {
    enum class Steelcaps : std::uint8_t { reduce, only_note, reduce_and_note };

    DamageParts expected, upper;
    std::string_view label = "普攻";
    Steelcaps steelcaps = Steelcaps::reduce;
    std::optional<OnHitExtra> extra;
    bool sets_off_effects = true;  // of items and runes
};

// What a champion does beyond the formulas of its profile. An object lives for one combo and keeps the champion's
// marks, stacks and strengthened attacks. The points at which it is asked stand in their order; one that gives a bool
// ends the action with false, having left its note if there is one. A missing value either leaves a note or ends the
// run (ComboRun::need).
class ChampionMechanics {
public:
    explicit ChampionMechanics(ComboRun& of) : run(of), combat(of.combat) {}
    virtual ~ChampionMechanics() = default;

    virtual void begin() {}

    // A spell: where the profile has it, and at which rank
    virtual std::string slot_of(std::string_view action) const { return std::string(action); }
    virtual std::optional<std::uint64_t> rank_of(std::string_view action) const { return run.rank(action); }
    virtual bool admit(SpellCast&) { return true; }     // recasts and their limits
    virtual bool set_up(SpellCast&) { return true; }    // what has no damage of its own only prepares something
    virtual bool replace(SpellCast&) { return false; }  // true when it was reckoned here altogether
    virtual bool change_base(SpellCast&) { return true; }
    virtual std::optional<double> health_factor(double most);  // of conditionalHighMultiplier, by the target's health
    virtual double known_damage() const { return 0; }          // to a target whose health nobody follows
    virtual void change_total(SpellCast&) {}
    virtual void change_parts(SpellCast&) {}
    virtual void stay_uncomputed(const SpellCast&) {}                   // a value was missing, so it adds nothing
    virtual bool is_complete(const SpellCast&) const { return false; }  // though its record has the first stage only
    virtual void record(SpellCast& cast);
    virtual void after_spell(SpellCast&) {}
    virtual void after_effects(SpellCast&) {}  // items and runes have had their turn

    // A basic attack
    virtual bool can_attack() { return true; }
    virtual void change_attack(BasicAttack&) {}
    virtual void on_attack(BasicAttack&) {}     // it has landed: further damage, or its extra
    virtual void after_attack(BasicAttack&) {}  // so have items and runes

    virtual void within_effects(bool /*is_attack*/) {}  // between its extra and the items, for what has hit
    virtual void finish() {}
    virtual void finish_last() {}  // after the notes of items and runes

protected:
    // Short forms of what nearly every rule needs
    const Json& spell(std::string_view slot) const { return run.fight.profile[slot]; }
    std::uint64_t level() const { return run.fight.stats.level; }
    const CasterStats& stats() const { return run.stats; }
    bool is_tracked() const { return combat.is_tracked(); }
    bool is(Condition condition) const { return combat.is(condition); }
    double target_maximum_health() const { return combat.profile.target.health; }
    // Of a slot that is learned; 0 for others
    std::uint64_t learned(std::string_view slot) const { return run.rank(slot).value_or(0); }

    std::optional<double> value(std::string_view slot, std::string_view key, std::uint64_t rank = 1) const {
        return rank_value(spell(slot), key, rank);
    }
    std::optional<double> by_level(std::string_view slot, std::string_view key) const {
        return level_value(spell(slot), key, level());
    }
    std::optional<double> formula(std::string_view slot, std::string_view key, std::uint64_t rank) const {
        return formula_value(spell(slot), key, rank, stats());
    }
    double need(std::string_view slot, std::string_view key, std::uint64_t rank = 1) const {
        return run.need(value(slot, key, rank));
    }
    double need_by_level(std::string_view slot, std::string_view key) const { return run.need(by_level(slot, key)); }
    double need_formula(std::string_view slot, std::string_view key, std::uint64_t rank) const {
        return run.need(formula(slot, key, rank));
    }
    // A number that the rule was written for
    void need_exactly(std::string_view slot, std::string_view key, double expected) const;

    void note(std::string_view text) const { combat.leave_out(text); }
    void assume(std::string_view text) const { combat.assume(text); }
    void require(std::string_view text) const { combat.require(text); }
    bool refuse(std::string_view text) const {  // as the last word about an action
        note(text);
        return false;
    }
    // Recasts by rules of their own are told apart only where the target is followed.
    bool refuse_repeat(std::string_view text) const { return is_tracked() ? refuse(text) : true; }
    void allow_repeat(SpellCast& cast) const { cast.repeats_freely = is_tracked(); }

    void deal(std::string label, const DamageParts& damage) const { combat.record(std::move(label), damage); }
    void deal(std::string label, const SpellCast& cast, double factor = 1) const {
        combat.record(std::move(label), cast.expected * factor, cast.most * factor);
    }
    // Several hits of one spell; {} in the label stands for the number
    void deal_hits(std::string_view label, const SpellCast& cast, int hits, double first, double later) const;

    // Of a spell that doesn't go the ordinary way, or once more
    void set_off_effects() const { run.kit.after_action(combat, {.ability = true, .keystone_hits = 1}); }
    void shred_armor(const SpellCast& cast, std::string_view assumption, std::string_view not_known) const;
    void add_critical_strike(SpellCast& cast) const;  // to the share of attack damage, for spells that can strike so

    ComboRun& run;
    ComboCombat& combat;
};

using MechanicsPtr = std::unique_ptr<ChampionMechanics>;
MechanicsPtr champion_mechanics(ComboRun& run);

}
