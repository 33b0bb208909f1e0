#pragma once
#include <functional>
#include <optional>
#include <string_view>
#include "coach/combo/combo_combat.hpp"
#include "coach/combo/item_effects.hpp"

namespace tarnivel::coach {

// What an attack carries beside its own damage by its champion's doing; at most one for each attack.
struct OnHitExtra {
    std::string_view label;
    DamageParts expected, upper;
};

void read_execute_runes(ComboCombat& combat, const OwnState& attacker);

// The attacker's runes and items in one combo.
class AttackerKit {
public:
    AttackerKit(const OwnState& own, const CarriedItems& items, std::string_view champion, const AttackerStats& stats);

    // Everything that an action sets off beside its own damage. The champion's own part comes before items.
    void after_action(ComboCombat& combat, const ActionKind& action, const std::optional<OnHitExtra>& extra = {},
                      MarkedDamage* marked = nullptr, const std::function<void()>& champions_part = {});
    void arm_sudden_impact() { has_dashed_ = true; }  // by every dash, and from stealth
    void add_notes(ComboCombat& combat) const;        // once, at the combo's end

    ItemEffects items;
    DamageParts keystone_damage;  // before resistances, since the last time that somebody took it

private:
    void stack_black_cleaver(ComboCombat& combat);
    void stack_conqueror(ComboCombat& combat, const ActionKind& action);
    void strike_with_keystones(ComboCombat& combat, const ActionKind& action, MarkedDamage* marked);

    struct Conqueror {
        double per_stack = 0;
        int stacks = 0, most = 0;
        bool gives_ability_power = false;
    };

    AttackerStats stats_;  // when the combo began
    bool stacks_fast_ = false;
    bool has_black_cleaver_ = false, has_electrocute_ = false, has_scorch_ = false, has_sudden_impact_ = false;
    std::optional<Conqueror> conqueror_;
    bool has_dashed_ = false, cleaver_stacked_ = false;
    bool electrocute_struck_ = false, scorch_struck_ = false, sudden_impact_struck_ = false;
    int keystone_hits_ = 0;
    std::string_view champion_;
};

}
