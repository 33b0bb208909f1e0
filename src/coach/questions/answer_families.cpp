/*
 * Answers a question by finding its plan's family in a fixed table and calling the function beside
 * it with the unchanged inputs.
 */
#include "coach/questions/answer_families.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "coach/questions/families/families.hpp"
#include "coach/questions/families/service_words.hpp"

namespace tarnivel::coach {

namespace {

struct Family {
    std::string_view name;
    Result<Json> (*answer)(const QuestionInputs&);
};
// Both budget families share one function, which gets the whole inputs and so can still read from
// the plan which of them was asked.
constexpr Family all_families[] = {
    {"objective_timer", families::answer_timer},
    {"objective_fight", families::answer_fight_for_objective},
    {"push_wave", families::answer_push},
    {"combat_budget", families::answer_ability_budget},
    {"mana_budget", families::answer_ability_budget},
    {"gank_risk", families::answer_gank},
    {"fight_assessment", families::answer_fight},
    {"participation_brief", families::answer_participation},
    {"team_plan", families::answer_in_its_words},
};

}

// A family without a row in the table fails with families::invalid(), so a new one needs its row
// before it can be answered.
Result<Json> answer_question(const QuestionInputs& inputs) {
    const auto* family = std::ranges::find(all_families, text_of(inputs.plan["family"]), &Family::name);
    return family == std::end(all_families) ? std::unexpected(families::invalid()) : family->answer(inputs);
}

}
