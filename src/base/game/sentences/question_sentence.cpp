#include "base/game/sentences/question_sentence.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/core/words.hpp"
#include "base/game/sentences/clauses.hpp"
#include "base/game/sentences/people.hpp"
#include "base/game/sentences/slots.hpp"

namespace tarnivel::sentences {

namespace {

using Sentence = std::vector<Word>;

// With the names that reminders have for items, too
const Vocabulary& vocabulary() {
    static const Vocabulary read = [] {
        Json words = question_table()["words"];
        const Json reminders = json_resource("service/reminders.json");
        for (const char* group : {"item", "category"}) words.set(group, reminders["words"][group]);
        Vocabulary made(words);
        made.add_items();
        return made;
    }();
    return read;
}

// "刚他" is to fight him, "刚走" is what he has just done.
bool may_be_fought(const Word& word) {
    static const Slot enemy_or_end("foe|him|side|opponent|asks|stop|tail");
    return enemy_or_end.in(word) != nullptr;
}

// "Go baron" is to fight it, "go to baron" to be there; "it" may be anything; and "eqr" are abilities.
void settle_small_words(Sentence& sentence) {
    for (std::size_t at = 0; at < sentence.size(); ++at) {
        Word& word = sentence[at];
        if (ascii_equal(word.text, "go") && at + 1 < sentence.size() && sentence[at + 1].as("objective"))
            word.meanings = {{"take", ""}};
        if (ascii_equal(word.text, "it")) word.meanings = {{"small_word", ""}};
        if (word.meanings.empty() && ascii_lower(word.text).find_first_not_of("qwer") == std::string::npos)
            word.meanings = {{"abilities", ""}};
        if (word.text == "刚" && at + 1 < sentence.size() && !may_be_fought(sentence[at + 1]))
            word.meanings = {{"small_word", ""}};
    }
}

// Some words ask something only where a sentence begins or ends: "is dragon up", "刷了没". What "yo coach" says before
// it doesn't count.
bool asks_something(Sentence& sentence, bool has_question_mark) {
    constexpr std::ptrdiff_t few = 5;  // "baron when", "lee is where"
    const auto stands_around = [](const Word& word) {
        return word.as("stop") || word.as("particle") || (word.as("polite") && !word.as("tail"));
    };
    const auto first = std::ranges::find_if_not(sentence, stands_around);
    if (first == sentence.end()) return false;
    const auto last = std::ranges::find_if_not(sentence.rbegin(), sentence.rend(), stands_around);
    const bool is_short = last.base() - first <= few;
    if (first->as("leading")) first->meanings.push_back({"when", ""});
    if (last->as("leading") && is_short) last->meanings.push_back({"when", ""});
    if (has_question_mark) return true;
    if (first->as("order")) return false;
    // "Buy what?" asks, "he knows what to do" doesn't.
    const bool has_subject = first->as("self") || first->as("him") || first->as("side") || first->as("foe");
    if (is_short && !has_subject &&
        std::ranges::any_of(sentence, [](const Word& word) { return word.as("wh") != nullptr; }))
        return true;
    return first->as("auxiliary") || (last->as("tail") && (is_short || !is_ascii(last->text))) ||
           std::ranges::any_of(sentence, [](const Word& word) {
               return word.as("asks") || word.as("when") || word.as("build_what") || has_question_word(word);
           });
}

// What is asked comes first: "enemy took herald do we take drake" is about the dragon.
void begin_with_question(Sentence& sentence) {
    const auto asks = [](const Word& word) {
        return is_ascii(word.text) && (word.as("asks") || word.as("wh")) && !ascii_equal(word.text, "or");
    };
    const auto found = std::find_if(sentence.rbegin(), sentence.rend(), asks);
    if (found != sentence.rend() && found != sentence.rbegin() && !found->as("stop"))
        std::rotate(sentence.begin(), found.base() - 1, sentence.end());
}

bool is_about_match(const Sentence& sentence) {
    static const Slot things(
        "objective|any_objective|champion|role|lane|spell|wave|gank|combo|mana|item|category|opponent|gear|build_what");
    return std::ranges::any_of(sentence, [](const Word& word) { return things.in(word) != nullptr; });
}

}

const Json& question_table() {
    static const Json read = json_resource("service/questions.json");
    return read;
}

bool has_question_word(const Word& word) {
    static const auto all = split_white_space(text_of(question_table()["asking"]));
    const std::string text = ascii_lower(word.text);
    const auto parts = split_white_space(text);
    return std::ranges::any_of(all, [&](std::string_view asking) {
        return is_ascii(asking) ? parts.size() > 1 && std::ranges::find(parts, asking) != parts.end()
                                : text.contains(asking);
    });
}

std::string without_choices(std::string_view text) {
    std::u32string plain;
    bool asks = false;
    for (const char32_t c : characters(text)) {
        const auto before = [&](std::size_t count) {
            return plain.size() < count ? U' ' : plain[plain.size() - count];
        };
        const bool is_choice = before(1) == U'不' || before(1) == U'没';
        const bool repeats =
            is_choice && (before(2) == c || (before(2) == U'了' && before(3) == c && before(4) != U'没'));
        if (repeats)
            plain.pop_back();
        else
            plain += c;
        asks |= repeats;
        // "合适不合适"
        if (plain.size() >= 5 && before(5) == before(2) && before(4) == before(1) && before(3) == U'不') {
            plain.resize(plain.size() - 3);
            asks = true;
        }
    }
    return from_characters(plain) + (asks ? "？" : "");
}

double count_unknown(const Sentence& sentence) {
    double unknown = 0;
    for (const Word& word : sentence) {
        if (word.as("other")) return static_cast<double>(sentence.size());
        if (word.meanings.empty()) unknown += is_ascii(word.text) ? 1 : 0.5;  // two Chinese characters make a word
    }
    return unknown;
}

Sentence read_question(std::string_view text) {
    Sentence sentence = join_people(vocabulary().read(text));
    settle_small_words(sentence);
    tell_called_friends(sentence);
    if (!asks_something(sentence, text.contains('?') || text.contains("？"))) return {};
    tell_enemies_doing(sentence);
    tell_own_ganks(sentence);
    leave_names_of_news(sentence);
    begin_with_question(sentence);
    return is_about_match(sentence) || count_unknown(sentence) <= 1 ? sentence : Sentence();
}

}
