/*
 * Turns an answer's parts into the texts that are spoken, shown and sent on as JSON, and builds
 * the answers for questions that can't be judged or aren't supported. An answer carries its
 * locale, by which each wording is looked up. The conclusion and situation are set first and the
 * spoken text is made from them; the voice line and caption are then worked out anew at each call.
 */
#include "coach/questions/live_answer.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/text.hpp"
#include "coach/questions/answer_phrases.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view fight = "objective_fight";

// Numbers the options from 1 in their stored order, with the separator between them only.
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

// The limit counts characters, not bytes. Text that is too long isn't cut but replaced by a short
// sentence from the conclusion. Outside en-US, 30 characters are spoken whole for a fight, where
// 36 are allowed, but not for other kinds, where 25 are.
std::string LiveAnswer::voice_line() const {
    const std::size_t most = locale == "en-US" ? 110 : kind == fight ? 36 : 25;
    return count_characters(spoken) <= most ? spoken
                                            : native_text(locale, "answer.short", fmt::arg("conclusion", conclusion));
}

std::string LiveAnswer::caption() const {
    // A fight shows its voice line, so its caption changes too when the spoken text is too long.
    std::string caption = kind == fight ? native_text(locale, "answer.caption_of_fight", fmt::arg("line", voice_line()),
                                                      fmt::arg("situation", situation))
                                        : native_text(locale, "answer.caption", fmt::arg("conclusion", conclusion),
                                                      fmt::arg("situation", situation));
    if (!options.empty()) caption += (kind == fight ? "\n" : " / ") + options_text(*this);
    return caption;
}

// The spoken text itself isn't included, only the voice line made from it.
Json LiveAnswer::to_json() const {
    Json listed = Json::array();
    for (const auto& [action, reason] : options) listed.push(Json::object({{"action", action}, {"reason", reason}}));
    return Json::object({{"kind", kind},
                         {"copyId", copy_id},
                         {"stance", stance},
                         {"conclusion", conclusion},
                         {"situation", situation},
                         {"voiceLine", voice_line()},
                         {"caption", caption()},
                         {"options", std::move(listed)},
                         {"unknowns", unknowns},
                         {"evidence", evidence}});
}

// Needs the conclusion and locale in place, and overwrites what was to be spoken before.
LiveAnswer answer_with_detail(LiveAnswer answer, std::string_view detail) {
    answer.spoken = native_text(answer.locale, "answer.whole", fmt::arg("conclusion", answer.conclusion),
                                fmt::arg("detail", begin_sentence(detail, answer.locale)));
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
    // Copied because the answer is moved away in the next line, and a view into its situation
    // wouldn't outlast that.
    const std::string detail = answer.situation;
    return answer_with_detail(std::move(answer), detail);
}

LiveAnswer unsupported_question_answer(std::string_view locale) {
    LiveAnswer answer = cannot_judge("unsupported", "live_question.unsupported",
                                     std::string(native_text(locale, "answer.unsupported.situation")),
                                     {"question_not_supported"}, locale);
    // Replaces the sentence that cannot_judge composed; its conclusion stays, for when this one is
    // too long to speak.
    answer.spoken = native_text(locale, "answer.unsupported");
    return answer;
}

}
