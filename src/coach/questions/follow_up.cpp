#include "coach/questions/follow_up.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/words.hpp"
#include "base/game/question_planner.hpp"

namespace tarnivel::coach {

namespace {

// With a name, these ask a question of the family.
struct Question {
    std::string_view family, english, chinese;
};
constexpr Question questions[] = {
    {"objective_timer", "when is", "什么时候刷新"}, {"objective_fight", "can we take", "能打吗"},
    {"push_wave", "should i push", "推线吗"},       {"participation_brief", "should i join", "要去支援吗"},
    {"fight_assessment", "can i beat", "打得过吗"}, {"combat_budget", "how much damage to", "一套多少伤害"},
    {"flash_state", "has flash", "有闪吗"},         {"whereabouts", "where is", "在哪"},
    {"scoreboard", "what level is", "几级了"}};

}

Json plan_going_on(const Json& previous, std::string_view words, const Json& match_facts) {
    const auto* question = std::ranges::find(questions, text_of(previous["family"]), &Question::family);
    if (question == std::end(questions) || !is_mere_name(words, match_facts)) return {};
    const std::string whole = is_ascii(words) ? fmt::format("{} {}", question->english, words)
                                              : fmt::format("{}{}", words, question->chinese);
    Json plan = plan_question(whole, match_facts);
    if (std::as_const(plan)["family"] != previous["family"]) return {};
    // After a dive "and Zed?" is about one, too.
    if (plan.contains("targetRef") || plan.contains("allyRef"))
        for (const char* key : {"about", "side", "item", "category", "spell", "slot"})
            if (const Json* value = previous.find(key)) plan.set(key, *value);
    return plan;
}

Json QuestionFollowUp::previous(std::string_view game_key, std::uint64_t read_at_ms) const {
    constexpr std::uint64_t holds_ms = 60'000;
    const bool holds = !context_.is_null() && game_key_ == game_key && read_at_ms >= read_at_ms_ &&
                       read_at_ms - read_at_ms_ < holds_ms;
    return holds ? context_ : Json();
}

void QuestionFollowUp::remember(std::string_view game_key, std::uint64_t read_at_ms, const Json& plan) {
    game_key_ = game_key;
    read_at_ms_ = read_at_ms;
    context_ = Json::object();
    for (const char* key : {"family", "about", "targetRef", "skills", "objective", "lane", "destination", "duelMode",
                            "side", "item", "category", "spell", "slot", "_assassinIntent"})
        if (const Json* value = plan.find(key)) context_.set(key, *value);
}

}
