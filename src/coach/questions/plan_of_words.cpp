#include "coach/questions/plan_of_words.hpp"
#include "base/core/json_fields.hpp"
#include "base/game/question_planner.hpp"
#include "base/game/sentences/question_sentence.hpp"
#include "coach/questions/abyss_questions.hpp"
#include "coach/questions/named_together.hpp"
#include "coach/questions/numbers_asked.hpp"
#include "coach/questions/options_asked.hpp"
#include "coach/questions/question_topics.hpp"
#include "coach/questions/yes_or_no.hpp"

namespace tarnivel::coach {

namespace {
constexpr std::string_view not_question = "not_question";
}

Json plan_with_words(std::string_view words, const Json& plan, const Json& facts, const LiveMatch& match) {
    const std::string topic = sentences::without_champions(words, facts);
    Json full = plan_with_all_named(words, plan_with_number(words, plan_with_topic(topic, plan), facts), facts);
    full = match.map == GameMap::abyss
               ? plan_on_abyss(words, std::move(full), match, facts)
               : plan_with_advice(words, plan_with_options(words, std::move(full), facts), facts);
    // Whoever may have asked something else isn't told what to do.
    const bool is_order = one_of(std::as_const(full)["family"],
                                 {"push_wave", "participation_brief", "objective_fight", "gank_risk", "team_plan"});
    if (is_order && std::as_const(full)["isDoubtful"] == Json(true)) return Json::object({{"family", not_question}});
    return plan_with_yes_or_no(topic, std::move(full));
}

Json plan_of_words(std::string_view words, const Json& facts, const LiveMatch& match) {
    Json plan = plan_with_words(words, plan_question(words, facts), facts, match);
    if (std::as_const(plan)["family"] != Json(not_question)) return plan;
    return plan_with_words(words, plan_question(fmt::format("{}?", words), facts), facts, match);
}

}
