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
    {"flash_state", "has flash", "有闪吗"},         {"whereabouts", "where is", "在哪"}};

// A name and little else: "and baron?", "那盲僧呢"
bool is_a_name(std::string_view words) {
    constexpr std::size_t most_words = 2, most_characters = 4;
    if (is_ascii(words)) {
        const std::string plain = to_lower(words);
        const auto said = split_white_space(plain);
        return std::ranges::count_if(said, [](std::string_view word) {
                   return !one_of(word, {"and", "what", "how", "about", "or", "then", "the", "for", "in", "on", "at"});
               }) <= static_cast<std::ptrdiff_t>(most_words);
    }
    std::string rest(words);
    for (const std::string_view around : {"那", "呢", "吗", "？", "?"}) rest = replace_all(std::move(rest), around, "");
    return count_characters(trim(rest)) <= most_characters;
}

bool names_something(const Json& plan) {
    return plan["assassinTargetExplicit"].as_bool() == true ||
           std::ranges::any_of(Words{"objective", "lane", "destination"},
                               [&](std::string_view key) { return plan[key].is_text(); });
}

}

Json plan_going_on(const Json& previous, std::string_view words, const Json& match_facts) {
    const auto* question = std::ranges::find(questions, text_of(previous["family"]), &Question::family);
    if (question == std::end(questions) || !is_a_name(words)) return {};
    const std::string whole = is_ascii(words) ? fmt::format("{} {}", question->english, words)
                                              : fmt::format("{}{}", words, question->chinese);
    Json plan = plan_question(whole, match_facts);
    return std::as_const(plan)["family"] == previous["family"] && names_something(plan) ? plan : Json();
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
    for (const char* key :
         {"family", "targetRef", "skills", "objective", "lane", "destination", "duelMode", "_assassinIntent"})
        if (const Json* value = plan.find(key)) context_.set(key, *value);
}

}
