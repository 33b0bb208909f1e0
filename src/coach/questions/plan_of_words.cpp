/*
 * Turns a player's words into a question plan by passing the planner's result through a chain of
 * steps, each handing its plan to the next. Text that yields no question at first gets a second
 * reading as a question.
 */
#include "coach/questions/plan_of_words.hpp"
#include "base/core/json_fields.hpp"
#include "base/game/question_planner.hpp"
#include "coach/questions/abyss_questions.hpp"
#include "coach/questions/advice_asked.hpp"
#include "coach/questions/named_together.hpp"
#include "coach/questions/numbers_asked.hpp"
#include "coach/questions/options_asked.hpp"
#include "coach/questions/question_topics.hpp"
#include "coach/questions/said_state.hpp"
#include "coach/questions/yes_or_no.hpp"

namespace tarnivel::coach {

namespace {
constexpr std::string_view not_question = "not_question";
}

Json plan_with_words(const Said& said, const Json& plan, const LiveMatch& match) {
    Json full = plan_with_all_named(said, plan_with_number(said, plan_with_topic(said, plan)));
    full = match.map == GameMap::abyss ? plan_on_abyss(said, std::move(full), match)
                                       : plan_with_advice(said, plan_with_options(said, std::move(full)));
    // Whoever may have asked something else isn't told what to do.
    const bool is_order = one_of(std::as_const(full)["family"],
                                 {"push_wave", "participation_brief", "objective_fight", "gank_risk", "team_plan"});
    // A doubtful order is replaced whole, so its other fields vanish too; plan_of_words takes this
    // family as the cue for its second reading.
    if (is_order && std::as_const(full)["isDoubtful"] == Json(true)) return Json::object({{"family", not_question}});
    add_said_state(full, said);
    return plan_with_yes_or_no(said, std::move(full));
}

Json plan_of_words(const Said& said, const LiveMatch& match) {
    const Json read = plan_question(said.question, said.facts);
    Json plan = plan_with_words(said, read, match);
    // A lesson keeps its first reading even if no question came of it. Otherwise "damage to lee"
    // is planned again as "damage to lee?", and that result is final.
    if (std::as_const(plan)["family"] != Json(not_question) || read["isLesson"] == Json(true)) return plan;
    return plan_with_words(said, plan_question(fmt::format("{}?", said.question), said.facts), match);
}

}
