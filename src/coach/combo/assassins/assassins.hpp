#pragma once
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/text.hpp"
#include "coach/combo/combo_run.hpp"

// Six champions whose spells follow one upon the other, so that each has a simulation of its own.
namespace tarnivel::coach {

struct AssassinSpell {
    std::string label;
    DamageParts expected, upper;
    int keystone_hits = 1;
};

class AssassinRules {
public:
    explicit AssassinRules(ComboRun& of) : run(of), combat(of.combat) {}
    virtual ~AssassinRules() = default;

    // True when the action has ended here: what has been cast before goes on, or is refused.
    virtual bool continues(std::string_view /*action*/, bool /*was_used*/) { return false; }
    virtual bool repeats_without_cooldown(std::string_view /*action*/) const { return false; }
    virtual bool dashes(std::string_view action) const = 0;
    virtual bool can_miss(std::string_view action) const = 0;
    virtual void miss(std::string_view /*action*/) {}
    virtual std::optional<AssassinSpell> cast(std::string_view action, std::uint64_t rank) = 0;  // nothing: not known
    virtual void add_passive(DamageParts& /*expected*/, DamageParts& /*upper*/) {}               // to a basic attack
    virtual void after_hit(std::string_view /*action*/) {}
    virtual MarkedDamage* gathers(std::string_view /*action*/) { return nullptr; }
    virtual void finish() {}
    virtual void finish_last() {}  // after the notes of items and runes

protected:
    const Json& spell(std::string_view slot) const { return run.fight.profile[slot]; }
    std::uint64_t level() const { return run.fight.stats.level; }
    bool is_tracked() const { return combat.is_tracked(); }
    double formula(std::string_view slot, std::string_view key, std::uint64_t rank) const {
        return run.need(formula_value(spell(slot), key, rank, run.stats));
    }
    double value(std::string_view slot, std::string_view key, std::uint64_t rank = 1) const {
        return run.need(rank_value(spell(slot), key, rank));
    }
    double by_level(std::string_view slot, std::string_view key) const {
        return run.need(level_value(spell(slot), key, level()));
    }
    // The passive's value at this level, with its shares of what the attacker has
    double passive() const { return by_level("P", "baseByLevel") + formula("P", "ratios", 1); }
    static AssassinSpell dealt(std::string label, const DamageParts& damage, int keystone_hits = 1) {
        return {std::move(label), damage, damage, keystone_hits};
    }

    ComboRun& run;
    ComboCombat& combat;
};

using AssassinPtr = std::unique_ptr<AssassinRules>;
AssassinPtr akali(ComboRun& run);
AssassinPtr khazix(ComboRun& run);
AssassinPtr leblanc(ComboRun& run);
AssassinPtr talon(ComboRun& run);
AssassinPtr zed(ComboRun& run);

bool is_assassin(std::string_view champion);  // one of the six
// Plays a combo, by the rules of its champion. False when it has no result.
bool play_combo(ComboRun& run);
bool play_assassin(ComboRun& run, AssassinRules& rules);
bool play_garen(ComboRun& run);

}
