#include "service/reader/reminders/as_told.hpp"
#include <algorithm>
#include <optional>
#include <span>
#include <vector>
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "service/reader/language/words.hpp"
#include "service/reader/reminders/reminder_answer.hpp"

namespace tarnivel::reader {

namespace {

struct Pair {
    std::string_view word, other;
};

std::optional<std::string_view> other_of(std::span<const Pair> pairs, std::string_view word) {
    const auto found = std::ranges::find(pairs, word, &Pair::word);
    return found == pairs.end() ? std::nullopt : std::optional(found->other);
}

// `say "I'm the best"`, "type my bad", "tell the team to | protect me": nobody speaks of him here.
bool is_quoted(std::string_view text, std::string_view sentence) {
    const std::string said = ascii_lower(sentence), wanted = ascii_lower(text);
    const std::string_view before =
        trim_end(std::string_view(said).substr(0, std::min(said.size(), said.find(wanted))));
    constexpr std::string_view quoting[] = {"say", "yell", "shout", "scream", "type",    "\"",        "“",
                                            "「",  "‘",    ":",     "：",     "team to", "others to", "everyone to"};
    return has_any(sentence, {"替我", "跟他说", "跟她说", "跟队友说"}) ||
           (said.contains(wanted) &&
            (wanted.starts_with("type ") || wanted.starts_with("say ") ||
             std::ranges::any_of(quoting, [&](std::string_view word) { return before.ends_with(word); })));
}

bool is_of_word(char c) { return is_ascii_letter(c) || c == '\''; }

std::string in_english(std::string_view text) {
    constexpr Pair others[] = {{"i", "you"},      {"i'm", "you're"},  {"im", "you're"},      {"i've", "you've"},
                               {"ive", "you've"}, {"i'll", "you'll"}, {"i'd", "you'd"},      {"me", "you"},
                               {"my", "your"},    {"mine", "yours"},  {"myself", "yourself"}};
    constexpr Pair verbs[] = {{"am", "are"}, {"was", "were"}};
    std::vector<std::string> parts;
    for (const char c : text) {
        const bool goes_on = !parts.empty() && is_of_word(parts.back().back()) == is_of_word(c);
        if (goes_on)
            parts.back() += c;
        else
            parts.emplace_back(1, c);
    }
    const std::vector<std::string> said = parts;
    for (std::size_t at = 0; at < said.size(); ++at) {
        const std::string word = ascii_lower(said[at]);
        const bool begins = at == 0 || said[at - 1].find_first_of(".!?") != std::string::npos;
        if (const auto other = other_of(others, word)) parts[at] = begins ? capitalized(*other) : std::string(*other);
        // "I was", "am I": the words stand with a space between them.
        if (word != "i") continue;
        for (const std::size_t beside : {at - 2, at + 2})
            if (beside < said.size())
                if (const auto verb = other_of(verbs, ascii_lower(said[beside]))) parts[beside] = *verb;
    }
    return join(parts, "");
}

// "Warded", but "need" and "feed"
bool ends_in_ed(std::string_view word) { return word.ends_with("ed") && !word.ends_with("eed"); }

bool is_participle(std::string_view word) {
    return ends_in_ed(word) || one_of(word, {"bought", "been", "done", "seen", "got", "gotten", "eaten", "drunk", "had",
                                             "gone", "taken", "put", "set", "made", "lost", "won", "left"});
}

// "My support is with me" and "where the jungler is" ask with the verb before whom they are about.
std::string asked_of(std::string_view first, std::string_view subject, std::string_view verb, std::string_view rest) {
    return first.empty() ? fmt::format("{} {}{}?", capitalized(verb), subject, rest)
                         : fmt::format("{} {} {}{}?", first, verb, subject, rest);
}

// "Ask me whether I'm warded", "… if I should back", "… if I drank water", "… where the jungler is"
std::string as_question(std::string text, bool is_asked) {
    constexpr Pair questions[] = {{"you're ", "Are you "}, {"you've ", "Have you "}, {"you ", "Do you "}};
    std::string_view rest = text, first;
    const auto leads = split_white_space(rest);
    if (!take_start(rest, "Whether ") && !take_start(rest, "If ")) {
        if (!is_asked || leads.size() < 3 || !one_of(leads[0], {"What", "Where", "Why", "How", "Who", "When"}))
            return text;
        first = leads[0];
        rest = trim(rest.substr(first.size()));
    }
    if (rest.contains(',') || rest.contains('?')) return text;
    rest = trim_end(rest);
    const auto words = split_white_space(rest);
    const auto verb = std::ranges::find_if(words, [](std::string_view word) {
        return one_of(word, {"should", "can", "could", "will", "would", "are", "is", "have", "has"});
    });
    const auto after = [&](auto word) { return std::string_view(word->end(), rest.end()); };
    const bool is_pronoun = !words.empty() && one_of(words[0], {"you", "we", "they", "he", "she", "it"});
    // "You have wards" is no "have you warded".
    const bool is_possession =
        verb != words.end() && one_of(*verb, {"have", "has"}) && (verb + 1 == words.end() || !is_participle(verb[1]));
    const std::size_t place = static_cast<std::size_t>(verb - words.begin());
    constexpr std::size_t longest_name = 4;
    if (verb != words.end() && !is_possession && place > 0 && place <= longest_name && (place == 1 || !is_pronoun) &&
        (!first.empty() || verb + 1 != words.end()))
        return asked_of(first, trim(std::string_view(rest.begin(), verb->begin())), *verb, after(verb));
    if (!first.empty()) return text;
    const bool is_past = words.size() > 1 && (ends_in_ed(words[1]) ||
                                              one_of(words[1], {"drank", "ate", "bought", "did", "got", "took", "went",
                                                                "had", "made", "saw", "won", "put", "set", "forgot"}));
    if (is_past) return fmt::format("{}?", capitalized(rest));
    for (const auto& [said, asked] : questions)
        if (take_start(rest, said)) return fmt::format("{}{}?", asked, rest);
    return text;
}

// "我该回家了" needs no "you", "我有金身" and "打野来帮我了" do; "我们" is both of them.
std::string in_chinese(std::string text) {
    constexpr std::string_view me = "我";
    const auto is_team = [](std::string_view rest) { return starts_with_any(rest, {"们", "方", "家", "队", "军"}); };
    for (std::size_t at = text.find(me, 1); at != text.npos; at = text.find(me, at + 1)) {
        if (!is_team(std::string_view(text).substr(at + me.size()))) text.replace(at, me.size(), "你");
    }
    std::string_view rest = text;
    if (!take_start(rest, me) || is_team(rest)) return text;
    return starts_with_any(rest, {"该", "要", "去", "得", "先", "可以"}) ? std::string(rest)
                                                                         : fmt::format("你{}", rest);
}

}

std::string as_told(std::string text, std::string_view sentence) {
    if (text.empty() || text.contains('{') || is_quoted(text, sentence))
        return text;  // what the match fills in is said to him already
    text = replace_all(std::move(text), "’", "'");
    if (!is_ascii(text)) return in_chinese(text);
    std::string_view deed = text;
    const std::string told =
        in_english(take_start(deed, "Not to ") || (sentence.contains("to not ") && take_start(deed, "Not "))
                       ? fmt::format("Don't {}", deed)
                       : text);
    return as_question(capitalized(told), ascii_lower(sentence).contains("ask "));
}

}
