/*
 * Reads one question about a match into a Said and tells which of the documents' phrases, monsters
 * and items it holds. The constructor builds each form of the question from the one before, ending
 * with spaced_, in which phrases are looked for. The documents' phrases go through the same
 * letters_apart when they are loaded, so a plain search for a substring is enough to compare them.
 * The lists are loaded once for the whole program, at first use, and their names are checked then;
 * one_of keeps its answers in the Said itself.
 */
#include "coach/questions/said.hpp"
#include <algorithm>
#include <array>
#include <map>
#include <stdexcept>
#include <vector>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "base/game/sentences/question_sentence.hpp"
#include "coach/questions/combos/combo_phrases.hpp"

namespace tarnivel::coach {

// Each document is read at its first use and kept until the program ends, so references into it
// stay valid.
const Json& plain_questions() {
    static const Json document = json_resource("game/plain_questions.json");
    return document;
}
const Json& advice_questions() {
    static const Json document = json_resource("game/advice_questions.json");
    return document;
}
const Json& enemy_questions() {
    static const Json document = json_resource("game/enemy_questions.json");
    return document;
}
const Json& map_questions() {
    static const Json document = json_resource("game/map_questions.json");
    return document;
}
const Json& decision_questions() {
    static const Json document = json_resource("game/decision_questions.json");
    return document;
}
const Json& worry_questions() {
    static const Json document = json_resource("game/worry_questions.json");
    return document;
}

namespace {

// "咱们 AD 太多" for "我们AD太多": letters and digits with blanks around them are told from those of a longer word, and
// "we" doesn't begin with the sign for "I". What means the same is the same word.
std::string letters_apart(std::string_view said) {
    const std::string text = replace_all(replace_all(std::string(trim(said)), "我们", "咱们"), "啥时候", "什么时候");
    std::string spaced = " ";
    for (std::size_t i = 0; i < text.size(); ++i) {
        const auto is_letter = [&](std::size_t at) {
            const auto character = static_cast<unsigned char>(text[at]);
            return is_ascii_letter(character) || is_ascii_digit(character);
        };
        // A blank goes in only where letters or digits meet something else. The bytes of a Chinese
        // sign all count as something else, so no sign is torn apart: "咱们AD太多" becomes " 咱们 AD 太多
        // ".
        if (i > 0 && is_letter(i) != is_letter(i - 1) && text[i] != ' ' && text[i - 1] != ' ') spaced += ' ';
        spaced += text[i];
    }
    spaced += ' ';
    // This has to come after the blanks are in, as an ultimate's name is replaced only with a
    // blank on both sides.
    for (const std::string_view ultimate : phrases::ultimate)
        spaced = replace_all(std::move(spaced), fmt::format(" {} ", ultimate), " R ");
    return spaced;
}
// "收集者好不好" has become "收集者好？", and the phrases say "好吗".
std::string asked_plainly(std::string_view without_choices) {
    constexpr std::string_view mark = "？";
    if (without_choices.ends_with(mark)) without_choices.remove_suffix(mark.size());
    return fmt::format("{}吗", without_choices);
}

// What can be said of something, and what has such a phrase in it by chance: "疼不疼" isn't "不疼".
struct PhraseList {
    // Both hold the form that letters_apart gives, as they are compared with spaced_.
    std::vector<std::string> said, exceptions;
};
using PhraseLists = std::map<std::string, PhraseList, std::less<>>;

// English words count as whole ones. What begins with a minus is an exception.
PhraseLists read_phrases(const Json& lists) {
    PhraseLists read;
    for (const auto& [name, phrases] : lists.members())
        for (const Json& phrase : phrases.items()) {
            std::string_view text = text_of(phrase);
            const bool is_exception = text.starts_with('-');
            if (is_exception) text.remove_prefix(1);
            std::string apart = letters_apart(QuestionWords(text).all);
            // An English phrase keeps its outer blanks, so " LOW " isn't found in " SLOW ". One
            // with Chinese in it loses them, since other signs may stand right beside it.
            if (!is_ascii(apart)) apart = std::string(trim(apart));
            (is_exception ? read[name].exceptions : read[name].said).push_back(std::move(apart));
        }
    return read;
}

// What remains of a text to look for such phrases in
std::string without_exceptions(std::string text, const PhraseList& phrases) {
    // A blank takes the exception's place, so that what stood on both sides of it can't join into
    // a new phrase.
    for (const std::string& exception : phrases.exceptions) text = replace_all(std::move(text), exception, " ");
    return text;
}

// Of all documents, whose questions use each other's lists. One name for two lists, or for none, is a slip in them that
// would change what other questions mean.
const PhraseLists& phrase_lists() {
    static const PhraseLists all = [] {
        const std::array documents{&plain_questions(), &advice_questions(),   &enemy_questions(),
                                   &map_questions(),   &decision_questions(), &worry_questions()};
        PhraseLists lists;
        for (const Json* document : documents)
            for (auto& [name, phrases] : read_phrases((*document)["words"]))
                if (!lists.emplace(name, std::move(phrases)).second)
                    throw std::logic_error("two lists of phrases named " + name);
        // The names are checked only when the lists of all documents are in, because a question
        // may use a list of a later document. A list without phrases was never entered by
        // read_phrases, so naming it throws as well.
        for (const Json* document : documents)
            for (const char* group : {"questions", "otherwise"})
                for (const Json& question : (*document)[group].items())
                    for (const char* key : {"says", "not"})
                        for (const Json& list : question[key].items())
                            if (!lists.contains(text_of(list)))
                                throw std::logic_error("no list of phrases named " + std::string(text_of(list)));
        return lists;
    }();
    return all;
}

// What can be named of a kind, as a "measure"
const std::map<std::string, PhraseLists, std::less<>>& named_phrases() {
    static const auto kinds = [] {
        std::map<std::string, PhraseLists, std::less<>> read;
        for (const auto& [name, lists] : plain_questions()["named"].members()) read[name] = read_phrases(lists);
        return read;
    }();
    return kinds;
}

}

// Members are built in the order in which the class declares them, and each reads earlier ones:
// text needs question, sentence needs text, words needs sentence and spaced_ needs words. Changing
// the order of the fields would read what isn't built yet.
Said::Said(std::string_view asked, const Json& match_facts)
    : facts(match_facts),
      question(asked),
      text(sentences::without_choices(question)),
      sentence(sentences::read_question(text, facts)),
      words(sentences::without_champions(question, sentence)),
      spaced_(letters_apart(text == question ? words.all : asked_plainly(words.all))) {}

bool Said::one_of(std::string_view list) const {
    if (const auto known = lists_said_.find(list); known != lists_said_.end()) return known->second;
    const auto found = phrase_lists().find(list);
    if (found == phrase_lists().end()) throw std::logic_error("no list of phrases named " + std::string(list));
    const std::string text_left = without_exceptions(spaced_, found->second);
    const bool is_said =
        std::ranges::any_of(found->second.said, [&](const std::string& phrase) { return text_left.contains(phrase); });
    lists_said_.emplace(found->first, is_said);  // by the document's own name, which lasts
    return is_said;
}

std::string_view Said::named(std::string_view kind) const {
    // Length is in bytes, and of two equally long phrases the first found stays, in the
    // alphabetical order of the names. The result points into the static map, so it outlasts this
    // Said. An unknown kind makes at() throw.
    std::string_view longest, found;
    for (const auto& [name, phrases] : named_phrases().at(std::string(kind))) {
        const std::string text_left = without_exceptions(spaced_, phrases);
        for (const std::string& phrase : phrases.said)
            if (phrase.size() > longest.size() && text_left.contains(phrase)) {
                longest = phrase;
                found = name;
            }
    }
    return found;
}

std::size_t Said::count_strange_words(const Json& listed_question) const {
    // Collects the phrases that the question really has, from the listed question's "says" and
    // from all named kinds. A word is strange if it has no meaning in the match and isn't part of
    // one of these.
    std::string known;
    const auto add = [&](const PhraseList& phrases) {
        for (const std::string& phrase : phrases.said)
            if (spaced_.contains(phrase)) known += phrase;
    };
    // The result of find is used untested: phrase_lists has already thrown if a question of the
    // documents names an unknown list, so listed_question has to be one of those.
    for (const Json& list : listed_question["says"].items()) add(phrase_lists().find(text_of(list))->second);
    for (const auto& [kind, named] : named_phrases())
        for (const auto& [name, phrases] : named) add(phrases);
    return static_cast<std::size_t>(std::ranges::count_if(sentence, [&](const sentences::Word& word) {
        const std::string spaced = letters_apart(QuestionWords(word.text).all);
        return word.meanings.empty() && !known.contains(is_ascii(spaced) ? spaced : std::string(trim(spaced)));
    }));
}

std::vector<std::string> Said::monsters() const {
    std::vector<std::string> named;
    for (const auto& word : sentence) {
        const auto* objective = word.as("objective");
        if (!objective || objective->value == "scuttle") continue;
        std::string name(objective->value == "voidgrubs" ? "grubs" : std::string_view(objective->value));
        // A monster named twice is listed once, at its first place; items() keeps such repeats.
        if (std::ranges::find(named, name) == named.end()) named.push_back(std::move(name));
    }
    return named;
}

std::vector<std::string> Said::items() const {
    std::vector<std::string> named;
    for (const auto& word : sentence)
        if (std::string item = sentences::item_called(word); !item.empty()) named.push_back(std::move(item));
    return named;
}

// The word has to come from this Said's own sentence, as the view runs from the beginning of text
// to the word's own place in it. Neither view may outlive the Said.
std::string_view Said::before(const sentences::Word& word) const { return {text.data(), word.text.begin()}; }
std::string_view Said::behind(const sentences::Word& word) const {
    return {word.text.end(), text.data() + text.size()};
}

}
