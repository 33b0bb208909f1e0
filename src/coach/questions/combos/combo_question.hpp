#pragma once
#include <optional>
#include <string>
#include <vector>
#include "coach/combo/combo_fight.hpp"
#include "coach/combo/combo_variants.hpp"

namespace tarnivel::coach {

// What a question about a combo comes down to: who hits whom with what. The match and the plan stay with the caller.
struct ComboQuestion {
    const LiveMatch& match;
    const LivePlayer& player;
    const LivePlayer& enemy;
    const Json& intent;  // what the player said of the combo: see plan_with_combo_intent
    std::string champion;
    std::vector<std::string> actions;       // empty where no combo is of the kind that he wants
    std::optional<ComboVariants> variants;  // where he named no actions
    AttackerStats stats;
    MitigationProfile target;
    bool is_explicit = false;     // he named them
    bool is_data_current = true;  // it is of the version that is played

    ComboFight fight() const;
    bool has(std::string_view action) const;
    bool wants(const char* key) const { return intent[key] == Json(true); }
};

// Nothing where the match doesn't tell all that's needed.
std::optional<ComboQuestion> combo_question(const LiveMatch& match, const Json& plan);

std::string combo_data_version();  // "16.2"

}
