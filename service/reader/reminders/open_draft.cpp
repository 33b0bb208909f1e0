#include "service/reader/reminders/open_draft.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "service/reader/reminders/moments.hpp"
#include "service/reader/reminders/reminder_answer.hpp"
#include "service/reader/reminders/reminder_reader.hpp"
#include "service/reader/reminders/reminder_words.hpp"

namespace tarnivel::reader {

namespace {

const Words amounts{"time", "percent", "gold", "cs", "level", "number"};

// "Half a minute", and no more
std::string amount_in(const std::vector<Word>& words) {
    const bool says_more = !std::ranges::all_of(words, [](const Word& word) {
        return means_any(word, amounts) || means_any(word, {"fill", "particle", "stop", "polite"});
    });
    if (says_more) return "";
    for (const std::string_view kind : amounts)
        for (const Word& word : words)
            if (const Meaning* amount = word.as(kind)) return amount->value;
    return "";
}

// Of several open numbers he says the first.
bool fill_number(Json& draft, const std::vector<Word>& words) {
    const std::string amount = amount_in(words);
    Json phrases = Json::array();
    bool is_filled = false;
    for (const Json& phrase : std::as_const(draft)["conditions"].items()) {
        std::string text(text_of(phrase));
        const std::size_t open = text.find("{missing_");
        if (!is_filled && !amount.empty() && open != std::string::npos) {
            text.replace(open, text.find('}', open) - open + 1, amount);
            is_filled = true;
        }
        phrases.push(text);
    }
    draft.set("conditions", std::move(phrases));
    return is_filled;
}

// "When I'm back", without anything that he wants to hear then
Json moment_in(std::string_view said) {
    const Json reading = read_reminder(Json::object({{"text", said}, {"mode", "settings"}})).value_or(Json());
    const bool has_usual_text = !reading["defaultFields"].items().empty();
    return has_usual_text ? reading["spec"]["conditions"] : Json();
}

bool fill(Json& draft, std::string_view field, std::string_view said, const std::vector<Word>& words) {
    if (fill_number(draft, words)) return true;
    if (field == "speech") return draft.set("text", capitalized(said)), true;
    const std::string answer = ascii_lower(said);
    if (field == "operator")
        for (const auto& [joined, answers] : reminder_table()["joined"].members())
            if (std::ranges::count(answers.items(), Json(answer)) > 0) return draft.set("operator", joined), true;
    Json moment = field == "conditions" ? moment_in(said) : Json();
    if (moment.items().empty()) return false;
    draft.set("conditions", std::move(moment));
    return true;
}

}

std::optional<Json> completed_draft(const Json& request, std::string_view said) {
    const Json& question = request["pendingQuestion"];
    Json draft = request["context"];
    const auto words = words_of_reminder(said);
    // "Tell me to ward at 6" begins anew.
    if (!question.is_object() || !draft.is_object() || says_any(words, {"ask"})) return {};
    if (!fill(draft, text_of(question["field"]), trim(said), words)) return {};
    return Json::object(
        {{"schemaVersion", "coach_reminder_parse_v2"}, {"kind", "composed"}, {"spec", std::move(draft)}});
}

}
