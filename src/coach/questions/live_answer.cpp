#include "coach/questions/live_answer.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/text.hpp"
#include "coach/questions/answer_phrases.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view fight = "objective_fight";

std::string options_text(const LiveAnswer& answer) {
    std::string list;
    for (std::size_t i = 0; i < answer.options.size(); ++i) {
        if (i > 0) list += native_text(answer.locale, "answer.between_options");
        const auto& [action, reason] = answer.options[i];
        list += native_text(answer.locale, "answer.option", fmt::arg("number", i + 1), fmt::arg("action", action),
                            fmt::arg("reason", reason));
    }
    return native_text(answer.locale, "answer.options", fmt::arg("list", list));
}

}

std::size_t LiveAnswer::longest_line() const { return locale == "en-US" ? 110 : kind == fight ? 36 : 25; }

std::string LiveAnswer::voice_line() const {
    return count_characters(spoken) <= longest_line()
               ? spoken
               : native_text(locale, "answer.short", fmt::arg("conclusion", conclusion));
}

std::string LiveAnswer::caption() const {
    if (situation.empty()) return native_text(locale, "answer.short", fmt::arg("conclusion", conclusion));
    std::string caption = kind == fight ? native_text(locale, "answer.caption_of_fight", fmt::arg("line", voice_line()),
                                                      fmt::arg("situation", situation))
                                        : native_text(locale, "answer.caption", fmt::arg("conclusion", conclusion),
                                                      fmt::arg("situation", situation));
    if (!options.empty()) caption += (kind == fight ? "\n" : " / ") + options_text(*this);
    return caption;
}

Json LiveAnswer::options_json() const {
    Json listed = Json::array();
    for (const auto& [action, reason] : options) listed.push(Json::object({{"action", action}, {"reason", reason}}));
    return listed;
}

Json LiveAnswer::to_json() const {
    return Json::object({{"kind", kind},
                         {"copyId", copy_id},
                         {"stance", stance},
                         {"conclusion", conclusion},
                         {"situation", situation},
                         {"voiceLine", voice_line()},
                         {"caption", caption()},
                         {"options", options_json()},
                         {"unknowns", unknowns},
                         {"evidence", evidence}});
}

LiveAnswer plain_answer(std::string_view kind, std::string_view stance, std::string conclusion,
                        std::string_view locale) {
    conclusion = begin_sentence(conclusion, locale);
    std::string spoken = native_text(locale, "answer.short", fmt::arg("conclusion", conclusion));
    return {.kind = kind,
            .copy_id = "live_question.known",
            .stance = std::string(stance),
            .locale = locale,
            .conclusion = std::move(conclusion),
            .situation = {},
            .spoken = std::move(spoken)};
}

LiveAnswer answer_with_detail(LiveAnswer answer, std::string_view detail) {
    answer.spoken = native_text(answer.locale, "answer.whole", fmt::arg("conclusion", answer.conclusion),
                                fmt::arg("detail", begin_sentence(detail, answer.locale)));
    return answer;
}

LiveAnswer answer_with_second(LiveAnswer answer, std::string second) {
    const std::string sentence =
        native_text(answer.locale, "answer.short", fmt::arg("conclusion", begin_sentence(second, answer.locale)));
    if (answer.spoken == sentence) return answer;  // he has heard it
    const std::string_view gap = answer.locale == "en-US" ? " " : "";
    if (std::string both = fmt::format("{}{}{}", answer.spoken, gap, sentence);
        count_characters(both) <= answer.longest_line())
        answer.spoken = std::move(both);
    else
        answer.situation =
            answer.situation.empty() ? std::move(second) : fmt::format("{}{}{}", sentence, gap, answer.situation);
    return answer;
}

LiveAnswer cannot_judge(std::string_view kind, std::string_view copy_id, std::string situation,
                        std::vector<std::string> unknowns, std::string_view locale) {
    LiveAnswer answer{.kind = kind,
                      .copy_id = copy_id,
                      .stance = "unknown",
                      .locale = locale,
                      .conclusion = std::string(native_text(locale, "answer.cannot_judge")),
                      .situation = std::move(situation),
                      .spoken = {},
                      .unknowns = std::move(unknowns)};
    const std::string detail = answer.situation;
    return answer_with_detail(std::move(answer), detail);
}

LiveAnswer unsupported_question_answer(std::string_view locale) {
    LiveAnswer answer = cannot_judge("unsupported", "live_question.unsupported",
                                     std::string(native_text(locale, "answer.unsupported.situation")),
                                     {"question_not_supported"}, locale);
    answer.spoken = native_text(locale, "answer.unsupported");
    return answer;
}

LiveAnswer not_due_answer(std::string_view objective, std::string_view locale) {
    LiveAnswer answer = unsupported_question_answer(locale);
    if (objective != "elder") return answer;
    answer.situation.clear();
    answer.conclusion = answer.spoken = native_text(locale, "answer.no_elder");
    return answer;
}

}
