#include "coach/reminders/authoring/said_answer.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"
#include "base/game/sentences/learned_reminder.hpp"
#include "coach/reminders/phrases/phrase_words.hpp"

namespace tarnivel::coach {

namespace {

using Sentence = std::vector<sentences::Word>;

const Words amounts{"time", "percent", "gold", "cs", "level", "number"};

// "Enemy mid no Flash" is news, not an answer to "whose?".
bool says_more(const Sentence& sentence, Words groups) {
    return !std::ranges::all_of(sentence, [&](const sentences::Word& word) {
        return means_any(word, groups) || means_any(word, {"fill", "particle", "stop", "polite"});
    });
}

std::string_view value_of(const Sentence& sentence, std::string_view group) {
    for (const sentences::Word& word : sentence)
        if (const auto* meaning = word.as(group)) return meaning->value;
    return {};
}

bool mean_the_same(const Sentence& said, const Sentence& label) {
    return std::ranges::any_of(Words{"role", "side", "time", "level"}, [&](std::string_view group) {
        const std::string_view value = value_of(said, group);
        return !value.empty() && value == value_of(label, group);
    });
}

const ClarifyChoice* choice_in_other_words(const std::vector<ClarifyChoice>& choices, std::string_view text) {
    const Sentence said = sentences::words_of_reminder(text);
    if (says_more(said, {"role", "side", "time", "level"})) return nullptr;
    const ClarifyChoice* meant = nullptr;
    for (const ClarifyChoice& choice : choices) {
        if (!mean_the_same(said, sentences::words_of_reminder(choice.label))) continue;
        if (meant) return nullptr;
        meant = &choice;
    }
    return meant;
}

}

const ClarifyChoice* said_choice(const PendingDialogue& dialogue, std::string_view text) {
    const auto& choices = dialogue.choices;
    if (choices.size() == 1 && says_yes(text)) return &choices[0];
    auto found = std::ranges::find(choices, text, &ClarifyChoice::label);
    if (found == choices.end() && dialogue.question && dialogue.question->kind == MissingSlot::Kind::condition) {
        std::string player = replace_all(std::string(text), "对面", "敌方");
        for (const char* name : {"ADC", "adc", "射手"}) player = replace_all(std::move(player), name, "AD");
        if (player == "ad") player = "AD";
        const bool is_role = one_of(player, {"AD", "辅助"});
        found = std::ranges::find_if(choices, [&](const ClarifyChoice& choice) {
            return choice.label == player || (is_role && choice.label.contains(player));
        });
    }
    return found == choices.end() ? choice_in_other_words(choices, text) : &*found;
}

Json said_number(const PendingDialogue& dialogue, std::string_view text) {
    const Sentence said = sentences::words_of_reminder(text);
    if (!dialogue.numbers || dialogue.numbers->slots.size() != 1 || says_more(said, amounts)) return {};
    const Json& slot = std::as_const(dialogue.numbers->slots)[0];
    for (const std::string_view group : amounts)
        if (const auto amount = parse_f64(value_of(said, group)))
            return Json::object(
                {{fmt::format("{}.{}", slot["conditionIndex"].as_u64().value_or(0), text_of(slot["field"])), *amount}});
    return {};
}

bool says_yes(std::string_view text) {
    return one_of(ascii_lower(text),
                  {"yes", "yeah", "yep", "ok", "okay", "sure", "是", "是的", "对", "对的", "好", "好的", "嗯"});
}
bool says_no(std::string_view text) {
    return one_of(ascii_lower(text),
                  {"no", "nope", "never mind", "nevermind", "不", "不是", "不用", "不用了", "不要", "算了"});
}

}
