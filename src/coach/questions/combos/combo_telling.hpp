#pragma once
#include <string>
#include <vector>
#include "coach/combo/scenario_analysis.hpp"
#include "coach/questions/combos/combo_question.hpp"
#include "coach/questions/combos/enemy_defenses.hpp"

namespace tarnivel::coach {

// An answer on its way: what is spoken, and the sentences that may be read beside it.
struct ComboTelling {
    std::string line;
    std::string opening;            // the caption's first sentence, with the damage
    std::string details;            // all others
    std::vector<std::string> kept;  // those of them that a short caption has, too
    Json evidence;

    std::string caption() const { return opening + details; }
};

// One question with what was reckoned for it
struct ReckonedCombo {
    const ComboQuestion& question;
    const ScenarioAnalysis& analysis;
    const EnemyDefenses defenses;
    std::string_view locale;

    std::string precision_key() const;                        // "approx", "at_least" or "partial"
    std::string unit() const;                                 // behind a figure that isn't called damage already
    std::string scenario_note() const;                        // the one thing that the figure rests on, or leaves out
    std::string written_note() const;                         // in a sentence, where there is room
    bool has_charged_heartsteel() const;                      // Vi charges her Q, and the item with it
    std::string condition_label(std::string_view key) const;  // "on crit"
};

ComboTelling tell_combo(const ReckonedCombo& combo);
// The same for whoever wants to know from which health it kills
void tell_kill_line(ComboTelling& telling, const ReckonedCombo& combo);

}
