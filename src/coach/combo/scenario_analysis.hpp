#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "coach/combo/combo_fight.hpp"
#include "coach/combo/coverage.hpp"
#include "coach/combo/scenario.hpp"

namespace tarnivel::coach {

// What a combo would deal if something held that the match doesn't tell
struct VariantGain {
    std::string_view condition;  // as apply_scenario_condition takes it
    double damage = 0;
    double gain = 0;  // over the plain combo; may be below zero
};
// What it still deals when an ability misses
struct SlotLoss {
    std::string slot;
    double damage_without = 0;
    double loss = 0;
    bool is_missable = false;  // looked through by hand; else the figure isn't told
};

struct ScenarioAnalysis {
    ComboCombat base;  // against a target with all of its health
    double total = 0;
    std::optional<double> ignite;  // in all, where the attacker has it
    std::vector<VariantGain> variants;
    std::vector<SlotLoss> losses;
    ComboCoverage coverage;
    KillLine kill_line, kill_line_with_ignite;
    DamageParts upper;  // with all that may hold for anybody's combo
};

// Nothing for champions whose model says too much, and without damage
std::optional<ScenarioAnalysis> analyze_combo(const ComboFight& fight, bool is_from_examples);

bool surely_hits(std::string_view champion, std::string_view slot);  // once cast; false where nobody has looked

}
