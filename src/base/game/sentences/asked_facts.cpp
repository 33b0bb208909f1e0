/*
 * Recognizes a reminder that asks for a figure and finds the text that answers it. fact_asked()
 * gathers the words that belong to the reminder, checks that the whole sentence wants to be told
 * something and that those words form a question, and then takes the first row of the table that
 * fits. Rows are read once and kept, so their order in the table decides between several that fit.
 */
#include "base/game/sentences/asked_facts.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/words.hpp"
#include "base/game/sentences/learned_reminder.hpp"
#include "base/game/sentences/moments.hpp"
#include "base/game/sentences/slots.hpp"

namespace tarnivel::sentences {

namespace {

using Sentence = std::span<const Word>;

// A row of the table: what the question is about, what the sentence says, and what the question may not name, as
// somebody whose figures these aren't
struct Fact {
    std::vector<Slot> about, says, unless;
    bool is_of_taken_monster = false;
    // Refers into reminder_table(), which has to stay in place as long as the rows do.
    const Json& told;
};
const std::vector<Fact>& facts() {
    static const auto all = [] {
        std::vector<Fact> read;
        for (const Json& row : reminder_table()["facts"].items())
            read.push_back({read_slots(row["about"]), read_slots(row["says"]), read_slots(row["unless"]),
                            row.contains("at"), row});
        return read;
    }();
    return all;
}

// "Ask me whether mid is pushed", "remind me which key it's on": the question itself is to be heard.
bool wants_to_know(Sentence sentence) {
    return std::ranges::any_of(sentence, [](const Word& word) {
        const std::string text = ascii_lower(word.text);
        return std::ranges::any_of(
            Words{"tell", "let me know", "告诉", "跟我说", "和我说", "给我说", "说一", "报", "讲一"},
            [&](std::string_view tell) { return text.contains(tell); });
    });
}

// "看看对面出了什么" is something to do, "现在多少刀" a question.
bool is_question(Sentence text) {
    constexpr std::string_view begins[] = {"what", "what's", "whats", "how",   "which",
                                           "who",  "who's",  "whose", "where", "whether"},
                               within[] = {"谁", "多少", "多久", "几", "什么", "啥", "哪", "如何"};
    const auto first = std::ranges::find_if_not(text, [](const Word& word) {
        return means_any(word, {"fill", "stop", "joint", "particle"});
    });
    if (first == text.end()) return false;
    // Just the part before the first blank is compared, so "how far" counts as "how".
    const std::string word = ascii_lower(first->text.substr(0, first->text.find(' ')));
    if (std::ranges::find(begins, word) != std::end(begins)) return true;
    for (const Word& each : text) {
        // The first hit decides: a question word after something to do comes too late, while one
        // in the same word or earlier makes it a question.
        if (std::ranges::any_of(within, [&](std::string_view asks) { return each.text.contains(asks); })) return true;
        if (means_any(each, {"do", "no"})) return false;
    }
    return false;
}

}

std::optional<AskedFact> fact_asked(std::string_view kind, std::string_view text, const std::vector<Word>& sentence,
                                    std::string_view language) {
    std::vector<Word> inside;
    std::ranges::copy_if(sentence, std::back_inserter(inside), [&](const Word& word) { return begins_in(text, word); });
    // "What | my CS is"
    const auto first = std::ranges::find_if(sentence, [&](const Word& word) { return begins_in(text, word); });
    // The question word may stand just outside text, and without it "my CS is" wouldn't count as a
    // question.
    if (first != sentence.begin() && first != sentence.end() && (first - 1)->as("question"))
        inside.insert(inside.begin(), *(first - 1));
    if (!wants_to_know(sentence) || !is_question(inside)) return {};
    const auto is_inside = [&](const Slot& slot) { return slot.is_in(inside); };
    const auto is_said = [&](const Slot& slot) { return slot.is_in(sentence); };
    for (const Fact& fact : facts()) {
        // A row with "at" fits only when the kind is a taking; the others fit every kind.
        const bool is_of_kind = !fact.is_of_taken_monster || one_of(kind, {"taken", "we_take", "they_take"});
        if (is_of_kind && std::ranges::all_of(fact.about, is_inside) && std::ranges::all_of(fact.says, is_said) &&
            std::ranges::none_of(fact.unless, is_inside))
            return AskedFact{std::string(text_of(fact.told[language])), text_of(fact.told["why"])};
    }
    // Asked, but no row fits: an empty fact, unlike the nothing above for words that don't ask.
    return AskedFact{};
}

}
