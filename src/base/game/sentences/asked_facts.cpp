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
    const std::string word = ascii_lower(first->text.substr(0, first->text.find(' ')));
    if (std::ranges::find(begins, word) != std::end(begins)) return true;
    for (const Word& each : text) {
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
    if (first != sentence.begin() && first != sentence.end() && (first - 1)->as("question"))
        inside.insert(inside.begin(), *(first - 1));
    if (!wants_to_know(sentence) || !is_question(inside)) return {};
    for (const Json& fact : reminder_table()["facts"].items()) {
        const std::vector<Slot> about = read_slots(fact["about"]), says = read_slots(fact["says"]);
        const auto is_in = [](Sentence words) { return [words](const Slot& slot) { return slot.is_in(words); }; };
        const std::string_view told = text_of(fact["en"]);
        const bool is_of_kind = !fact.contains("at") ||
                                (one_of(kind, {"taken", "we_take", "they_take"}) && !says_any(inside, {"how_many"}));
        // "How much CS he has", "how many of us are alive": those figures are others'.
        const bool is_others =
            (told.contains("You have") && says_any(inside, {"him", "foe", "champion", "role", "opponent"})) ||
            (told.contains("{enemy_alive}") && says_any(inside, {"we", "self", "friend", "mate"}));
        if (is_others) continue;
        if (is_of_kind && std::ranges::all_of(about, is_in(inside)) && std::ranges::all_of(says, is_in(sentence)))
            return AskedFact{std::string(text_of(fact[language])), text_of(fact["why"])};
    }
    return AskedFact{};
}

}
