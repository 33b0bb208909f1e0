/*
 * Finds out whether words said or typed answer the question that is open. said_choice goes from
 * strict to loose: a plain yes to a single choice, the words on a button, words for role, side and
 * the like, and last the moment that the sentence describes, for which it uses said_moment.
 * said_number does the same for one open number. Where nothing fits, or more than one choice does,
 * the result is empty and the question stays unanswered.
 */
#include "coach/reminders/authoring/said_answer.hpp"
#include <algorithm>
#include <array>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"
#include "base/game/sentences/learned_reminder.hpp"
#include "base/game/sentences/reminder_reader.hpp"
#include "base/game/sentences/reminder_words.hpp"
#include "coach/reminders/authoring/open_phrases.hpp"
#include "coach/reminders/phrases/condition_phrases.hpp"
#include "coach/reminders/phrases/phrase_words.hpp"
#include "coach/reminders/phrases/reply_texts.hpp"

namespace tarnivel::coach {

namespace {

using Sentence = std::vector<sentences::Word>;

// said_number tries the amounts in this order, and the first one with a number counts.
const Words amounts{"time", "percent", "gold", "cs", "level", "number"},
    choosing{"role", "side", "time", "level", "ahead", "behind"};

// "Enemy mid no Flash" is news, not an answer to "whose?".
bool says_more(const Sentence& sentence, Words groups) {
    // One word outside the groups and the fillers is enough. A sentence without words says nothing
    // more.
    return !std::ranges::all_of(sentence, [&](const sentences::Word& word) {
        return means_any(word, groups) || means_any(word, {"fill", "particle", "stop", "polite"});
    });
}

// The first word with a meaning in this group decides; empty when there is none.
std::string_view value_of(const Sentence& sentence, std::string_view group) {
    for (const sentences::Word& word : sentence)
        if (const auto* meaning = word.as(group)) return meaning->value;
    return {};
}

// "Enemy support" is neither "enemy ADC" nor "our support".
bool mean_the_same(const Sentence& said, const Sentence& label) {
    // Groups that only one side names are passed over, so "mid" fits "enemy mid". One
    // contradiction ends it, and at least one group must be shared, or a sentence without such
    // words would fit every label.
    bool is_same = false;
    for (const std::string_view group : choosing) {
        const std::string_view value = value_of(said, group), other = value_of(label, group);
        if (value.empty() || other.empty()) continue;
        if (value != other) return false;
        is_same = true;
    }
    return is_same;
}

// Buttons are in the player's language.
bool stands_on_button(const ClarifyChoice& choice, std::string_view text) {
    // Only the button's words are normalised here; the text is compared as it comes in. Where
    // authoring_message has nothing for them, the words are compared as they stand.
    return std::ranges::any_of(std::array{choice.label, choice.reply}, [&](const std::string& shown) {
        return ascii_equal(text, normalize_phrase(shown)) ||
               ascii_equal(text, normalize_phrase(authoring_message(shown).value_or(shown)));
    });
}

const ClarifyChoice* choice_in_other_words(const std::vector<ClarifyChoice>& choices, std::string_view text) {
    const Sentence said = sentences::words_of_reminder(text);
    if (says_more(said, choosing)) return nullptr;
    const ClarifyChoice* meant = nullptr;
    for (const ClarifyChoice& choice : choices) {
        if (!mean_the_same(said, sentences::words_of_reminder(choice.label))) continue;
        // Two fitting choices are as good as none: "mid" can't decide between "enemy mid" and "our
        // mid".
        if (meant) return nullptr;
        meant = &choice;
    }
    return meant;
}

}

// The pointer leads into the choices of the dialogue and lasts only as long as they do. Null means
// that the text chose nothing.
const ClarifyChoice* said_choice(const PendingDialogue& dialogue, std::string_view text) {
    const auto& choices = dialogue.choices;
    if (choices.size() == 1 && says_yes(text)) return &choices[0];
    const auto find = [&](auto is_meant) {
        const auto found = std::ranges::find_if(choices, is_meant);
        return found == choices.end() ? nullptr : &*found;
    };
    if (const auto* shown = find([&](const ClarifyChoice& choice) { return stands_on_button(choice, text); }))
        return shown;
    // Looser readings are for questions about a condition; elsewhere only a button's own words
    // count, or a yes to a single choice.
    if (!dialogue.question || dialogue.question->kind != MissingSlot::Kind::condition) return nullptr;
    if (const auto* meant = choice_in_other_words(choices, text)) return meant;
    const auto names_moment = [](const ClarifyChoice& choice) { return choice.label == choice.reply; };
    // Reading the whole sentence is worth it only if some choice is itself a moment. Where a label
    // names a player and the reply a phrase, the label differs from it.
    if (!find(names_moment)) return nullptr;
    const auto read = read_reminder(Json::object({{"text", text}, {"mode", "settings"}}));
    const auto moment = parse_condition_phrase(said_moment(text, read.value_or(Json())));
    // Parsed conditions are compared, so he may word the moment differently from the button.
    // Without the check for a moment, an unreadable text would equal an unreadable reply, as both
    // are empty.
    return moment ? find([&](const ClarifyChoice& choice) { return parse_condition_phrase(choice.reply) == moment; })
                  : nullptr;
}

std::string said_moment(std::string_view text, const Json& reading) {
    const Json& reminder = reading["spec"];
    const auto phrases = texts_of(reminder["conditions"]);
    // If the words of the reminder stand in what he said, he has given more than a moment. An
    // empty text is contained in any string and ends here too.
    const bool has_own_text = ascii_lower(text).contains(ascii_lower(text_of(reminder["text"])));
    const bool begins_anew = std::ranges::any_of(sentences::words_of_reminder(text),
                                                 [](const sentences::Word& word) { return word.as("ask") != nullptr; });
    if (phrases.size() != 1 || has_own_text || begins_anew) return "";
    // A phrase can hold several moments; then none of them is taken for the answer.
    const auto moments = moments_in(phrases.front());
    return moments.size() == 1 ? moments.front() : "";
}

Json said_number(const PendingDialogue& dialogue, std::string_view text) {
    const Sentence said = sentences::words_of_reminder(text);
    if (!dialogue.numbers || dialogue.numbers->slots.size() != 1 || says_more(said, amounts)) return {};
    // With index 2, field "value" and an amount of 30 the result is {"2.value": 30}.
    const Json& slot = std::as_const(dialogue.numbers->slots)[0];
    for (const std::string_view group : amounts)
        if (const auto amount = parse_f64(value_of(said, group)))
            return Json::object(
                {{fmt::format("{}.{}", slot["conditionIndex"].as_u64().value_or(0), text_of(slot["field"])), *amount}});
    return {};
}

// The whole text has to be one of these: "yes please" is no yes here.
bool says_yes(std::string_view text) {
    return one_of(ascii_lower(text),
                  {"yes", "yeah", "yep", "ok", "okay", "sure", "是", "是的", "对", "对的", "好", "好的", "嗯"});
}
// No is not the opposite of says_yes: for most sentences both are false, so a caller has to ask
// for each.
bool says_no(std::string_view text) {
    return one_of(ascii_lower(text),
                  {"no", "nope", "never mind", "nevermind", "不", "不是", "不用", "不用了", "不要", "算了"});
}

}
