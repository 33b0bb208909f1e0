#include "service/reader/reminders/asked_facts.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/words.hpp"
#include "service/reader/language/people.hpp"
#include "service/reader/language/slots.hpp"
#include "service/reader/reminders/learned_reminder.hpp"
#include "service/reader/reminders/moments.hpp"

namespace tarnivel::reader {

namespace {

using Sentence = std::span<const Word>;

std::string_view from_to(const Word& first, const Word& last) { return {first.text.data(), last.text.end()}; }

// A row of the table: at which moments it can be told, what he asks about, what else his sentence says, and what he may
// not name, as somebody whose figures these aren't
struct Fact {
    std::vector<std::string_view> at;
    std::vector<Slot> about, says, unless;
    const Json& told;
};
const std::vector<Fact>& facts() {
    static const auto all = [] {
        std::vector<Fact> read;
        for (const Json& row : reminder_table()["facts"].items())
            read.push_back({split_white_space(text_of(row["at"])), read_slots(row["about"]), read_slots(row["says"]),
                            read_slots(row["unless"]), row});
        return read;
    }();
    return all;
}

std::vector<Word> words_of_fact(std::string_view text) {
    static const Vocabulary vocabulary(reminder_table()["fact_words"]);
    return join_people(vocabulary.read(text));
}

// "Say who's the boss" may well be said as it stands.
bool says(const Word& word) { return one_of(ascii_lower(word.text), {"say", "shout"}); }

bool tells(const Word& word) {
    const std::string text = ascii_lower(word.text);
    const auto is_in = [&](std::string_view tell) { return text.contains(tell); };
    return std::ranges::any_of(Words{"tell", "let me know", "give me", "gimme", "告诉", "跟我说", "和我说", "给我说",
                                     "说一", "说下", "说声", "报", "讲一"},
                               is_in) ||
           one_of(text, {"read", "read me", "announce", "update me on"});
}

// "Ask me whether mid is pushed": the question itself is to be heard.
bool is_told(Sentence sentence) { return std::ranges::any_of(sentence, tells); }

bool reminds(const Word& word) {
    return word.as("ask") && (ascii_lower(word.text).starts_with("remind") || word.text.starts_with("提醒"));
}

bool asks_open_question(const Word& word) {
    const std::string said = ascii_lower(word.text);
    return one_of(said.substr(0, said.find(' ')), {"who", "who's", "which", "where", "how", "what"});
}

// "Remind me | who killed me", but "提醒我 | 要不要回家"
bool is_reminded_of(Sentence sentence, Sentence asked) {
    const auto asks = [](const Word& word) {
        return std::ranges::any_of(Words{"谁", "多少", "多久", "几", "什么", "啥", "哪"},
                                   [&](std::string_view question) { return word.text.contains(question); });
    };
    const bool is_to_do = asked.size() > 1 && ascii_equal(asked[1].text, "to");  // "where to go next"
    // "提醒我想想 | 买什么" is something to do.
    const auto first = std::ranges::find_if(
        sentence, [&](const Word& word) { return !asked.empty() && word.text.data() == asked[0].text.data(); });
    const bool follows =
        first != sentence.end() && first != sentence.begin() && means_any(*(first - 1), {"ask", "told", "joint"});
    return follows && !is_to_do && std::ranges::any_of(sentence, reminds) &&
           (asks_open_question(asked.front()) || std::ranges::any_of(asked, asks));
}

// "If we should | surrender"
bool asks_whether(Sentence asked) {
    return asked.size() > 2 && one_of(ascii_lower(asked[0].text), {"if", "whether"}) &&
           (ascii_lower(asked[1].text).ends_with("should") || ascii_equal(asked[2].text, "should"));
}

// "看看对面出了什么" is something to do, "现在多少刀" and "该出什么" are questions.
bool is_question(Sentence text) {
    constexpr std::string_view begins[] = {"what",  "what's", "whats", "how",     "which", "who",
                                           "who's", "whose",  "where", "whether", "when"},
                               within[] = {"谁",   "多少", "多久", "几",     "什么",   "啥",     "哪",
                                           "如何", "还是", "怎么", "该不该", "要不要", "能不能", "会不会"};
    const auto first = std::ranges::find_if_not(text, [](const Word& word) {
        return means_any(word, {"fill", "stop", "joint", "particle"});
    });
    if (first == text.end()) return false;
    const bool is_thought =
                   std::ranges::any_of(Words{"想", "看", "算", "查", "注意"},
                                       [&](std::string_view begin) { return text.front().text.starts_with(begin); }),
               is_and_so_on = text.size() > 1 && (text.end() - 2)->text == "什么" && text.back().text == "的";
    if (is_thought || is_and_so_on) return false;
    if (asks_whether({first, text.end()}) || one_of(text.back().text, {"没有", "没", "吗"})) return true;
    const std::string word = ascii_lower(first->text.substr(0, first->text.find(' ')));
    if (std::ranges::find(begins, word) != std::end(begins)) return true;
    bool is_advice = false;  // "该 | 拿什么"
    for (const Word& each : text) {
        if (std::ranges::any_of(within, [&](std::string_view asks) { return each.text.contains(asks); })) return true;
        if (means_any(each, {"do", "no"}) && !means_any(each, {"buy", "cs_word"}) && !is_advice) return false;
        is_advice = each.text.ends_with("该");
    }
    return false;
}

// "Tell me | my CS", "读一下 | 比分": nothing but what the match can tell. "告诉我 | 补刀" is something to do.
bool is_figure(Sentence fact, Sentence sentence) {
    const bool is_read_out = std::ranges::any_of(sentence, [](const Word& word) {
        const std::string text = ascii_lower(word.text);
        return text.contains("报") || text.starts_with("read") || text.starts_with("give");
    });
    // "Farm", "gold" and "level" may be something to do.
    const bool is_clear = std::ranges::any_of(fact, [](const Word& word) {
        const Meaning* figure = word.as("figure");
        return figure && !one_of(figure->value, {"cs", "gold", "level"});
    });
    const bool are_several = std::ranges::count_if(fact, [](const Word& word) { return word.as("figure"); }) > 1;
    const bool is_named = is_read_out || is_clear || are_several ||
                          says_any(fact, {"mine", "self", "both", "article", "foe", "him", "opponent"}) ||
                          (!fact.empty() && ascii_lower(fact.front().text).starts_with("the "));
    return says_any(fact, {"figure"}) && is_named &&
           std::ranges::none_of(fact, [](const Word& word) { return word.meanings.empty() || word.as("time"); });
}

// "Tell me | to kill him": that is something to do.
bool is_to(const Word& word) { return ascii_equal(word.text, "to"); }

// "When a tower falls say | which one"
bool is_mere_question(std::string_view asked) {
    return one_of(ascii_lower(asked),
                  {"which one", "which", "which one it was", "who", "who it was", "who did it", "where"});
}

// "At 15 minutes tell me | who is fed | so I can play around them"
std::string_view asked_after_tell(Sentence sentence) {
    const auto begins_clause = [](const Word& word) { return word.as("clause") != nullptr; };
    for (auto word = sentence.begin(); word != sentence.end(); ++word) {
        if (!tells(*word) && !says(*word) && !word->as("ask")) continue;
        auto first = std::find_if_not(word + 1, sentence.end(), [](const Word& next) {
            return means_any(next, {"told", "joint", "particle"}) && !next.as("question") && !is_to(next);
        });
        if (first != sentence.end() && is_to(*first)) continue;
        // "Tell me after each recall | how long until baron"
        if (first != sentence.end() && tells(*word) && means_any(*first, {"after", "every", "at"})) {
            const auto question = std::find_if(first, sentence.end(), [](const Word& next) {
                return next.as("stop") || is_to(next) || asks_open_question(next);
            });
            // "Tell me at 8 | to | check which side is better" is something to do.
            if (question != sentence.end() && asks_open_question(*question)) first = question;
        }
        // "When dragon dies tell me | when the next one spawns"
        const bool asks_when = first != sentence.end() && ascii_equal(first->text, "when") &&
                               std::any_of(sentence.begin(), word, begins_clause);
        const bool begins_so = asks_when || asks_whether({first, sentence.end()});
        const auto last = std::find_if(begins_so ? first + 1 : first, sentence.end(), [&](const Word& next) {
            const bool is_english = is_ascii(next.text);
            // "My kda, | cs and gold"
            const bool goes_on = next.as("stop") && &next + 1 < sentence.data() + sentence.size() &&
                                 says_any(words_of_fact((&next + 1)->text), {"figure"});
            return (means_any(next, {"stop", "ask"}) && !goes_on) ||
                   one_of(ascii_lower(next.text),
                          {"想", "我想", "so", "so i", "so i can", "so we can", "because", "since"}) ||
                   (is_english && means_any(next, {"clause", "every", "whenever"}));
        });
        if (first == last) continue;
        // "Remind me | which gun is best" is a question for him, "how much gold I have" one for the match.
        const std::string_view asked = from_to(*first, *(last - 1));
        const std::vector<Word> fact = words_of_fact(asked);
        const bool is_own_figure =
            says(*word) && says_any(fact, {"mine", "foe", "opponent"}) && is_figure(fact, sentence);  // "say my cs"
        // "说一声，顺便 | 报下经济差"
        const bool is_nothing = std::ranges::none_of(fact, [](const Word& each) { return !each.meanings.empty(); });
        if (!is_ascii(asked) && is_nothing && std::any_of(last, sentence.end(), tells)) continue;
        const bool is_question_to_match =
            reminds(*word) && asks_open_question(*first) && !(first + 1 != sentence.end() && is_to(*(first + 1)));
        if (tells(*word) || is_question_to_match || says_any(fact, {"amount"}) || is_own_figure ||
            is_mere_question(asked))
            return asked;
    }
    return {};
}

std::vector<Word> words_in(std::string_view text, const std::vector<Word>& sentence) {
    std::vector<Word> inside;
    std::ranges::copy_if(sentence, std::back_inserter(inside), [&](const Word& word) { return begins_in(text, word); });
    return inside;
}

// "Their jungler has {enemy_*_cs} CS": whose figure it is says his role.
std::string with_player(std::string text, Sentence asked) {
    const auto player = std::ranges::find_if(asked, [](const Word& word) { return means_any(word, {"foe"}); });
    if (player == asked.end()) return text;
    const Meaning* role = player->as("role");
    text = replace_all(std::move(text), "*", role ? ascii_lower(role->value) : "");
    return replace_all(std::move(text), "{person}", plain_name(*player));
}

// What the first row that fits tells of this
struct Asking {
    std::string_view kind, language;
    std::vector<Word> sentence;

    std::optional<AskedFact> about(Sentence fact) const {
        const auto is_asked = [&](const Slot& slot) { return slot.is_in(fact); };
        const auto is_said = [&](const Slot& slot) { return slot.is_in(sentence); };
        for (const Fact& row : facts()) {
            if (!row.at.empty() && std::ranges::find(row.at, kind) == row.at.end()) continue;
            if (std::ranges::all_of(row.about, is_asked) && std::ranges::all_of(row.says, is_said) &&
                std::ranges::none_of(row.unless, is_asked))
                return AskedFact{with_player(std::string(text_of(row.told[language])), fact), text_of(row.told["why"]),
                                 row.told["is_usual"].as_bool() == true};
        }
        return {};
    }
};

// "My kda, | cs and | gold": each by itself, and about the same player
std::optional<AskedFact> each_asked(const Asking& asking, Sentence fact) {
    const auto parts_them = [](const Word& word) {
        return word.as("stop") || one_of(ascii_lower(word.text), {"and", "和", "跟", "还有", "以及"});
    };
    const auto is_player = [](const Word& word) { return means_any(word, {"foe", "him", "opponent"}); };
    const auto player = std::ranges::find_if(fact, is_player);
    AskedFact all;
    int count = 0;
    for (auto begin = fact.begin(); begin != fact.end();) {
        const auto end = std::find_if(begin, fact.end(), parts_them);
        std::vector<Word> part(begin, end);
        begin = end == fact.end() ? end : end + 1;
        if (part.empty()) continue;
        if (player != fact.end() && !says_any(part, {"mine", "self"}) && std::ranges::none_of(part, is_player))
            part.push_back(*player);
        const auto told = asking.about(part);
        if (!told || told->text.empty()) return {};
        if (all.text.contains(told->text.substr(1))) continue;  // "kills and deaths"
        // "You're 3/1/2, you have 70 CS"
        const std::string_view joint = asking.language == "en" ? ", " : "，";
        const bool is_you = all.text.size() > 0 && told->text.starts_with("You");
        all.text += (all.text.empty() ? "" : std::string(joint)) + (is_you ? "y" + told->text.substr(1) : told->text);
        if (all.why.empty()) all.why = told->why;
        ++count;
    }
    return count > 1 ? std::optional(std::move(all)) : std::nullopt;
}

}

std::optional<AskedFact> fact_asked(std::string_view kind, std::string_view text, const std::vector<Word>& sentence,
                                    std::string_view language) {
    // "CS check, every five minutes"
    const auto ends = [&](std::string_view word) { return ascii_lower(text).ends_with(word); };
    const bool is_check = ends(" check") || ends(" update") || ends(" timer");
    std::string_view asked = asked_after_tell(sentence);
    const bool is_own_figure = is_figure(words_of_fact(asked), sentence);
    bool is_to_be_told = is_told(sentence) || is_check || is_own_figure || is_mere_question(asked);
    if (!is_question(words_in(asked, sentence)) && !is_own_figure) {
        asked = text;
        // "What | my CS is"
        const auto first = std::ranges::find_if(sentence, [&](const Word& word) { return begins_in(text, word); });
        if (first != sentence.begin() && first != sentence.end()) {
            const Word& before = *(first - 1);
            if (is_to(before) || ascii_lower(before.text).ends_with(" to")) return {};
            if (before.as("question")) asked = {before.text.data(), text.end()};
        }
    }
    const std::vector<Word> question = words_in(asked, sentence);
    const bool asks = is_question(question);
    // "对面打野露头就说 | 他在哪": where the match can tell it
    const auto first = std::ranges::find_if(sentence, [&](const Word& word) { return begins_in(asked, word); });
    const bool is_said = asks && !is_to_be_told && first != sentence.begin() && first != sentence.end() &&
                         one_of((first - 1)->text, {"说", "say"});
    is_to_be_told |= is_said || (asks && is_reminded_of(sentence, question));
    if (!asks && !is_to_be_told) return {};
    const std::vector<Word> fact = words_of_fact(asked);
    const bool is_number = says_any(fact, {"amount"});
    if (!(asks && (is_to_be_told || is_number)) && !(is_to_be_told && is_figure(fact, sentence))) return {};
    // "Remind me who has to stay and clear the wave": the match tells nothing of the kind.
    const bool says_more =
        !is_told(sentence) && std::ranges::count_if(fact, [](const Word& word) { return word.meanings.empty(); }) > 1;
    if (says_more && is_reminded_of(sentence, question)) return AskedFact();
    const Asking asking{kind, language, words_of_fact(from_to(sentence.front(), sentence.back()))};
    const auto whole = asking.about(fact), each = each_asked(asking, fact);
    const auto figures = [](const std::optional<AskedFact>& told) {
        return told ? std::ranges::count(told->text, '{') : 0;
    };
    if (figures(each) > figures(whole)) return each;
    if (whole && !(is_said && whole->text.empty() && !whole->is_usual)) return whole;
    if (is_said) return {};
    // "告诉我什么时候小龙刷" asks for a reminder.
    const bool asks_when = asked.contains("什么时候") || ascii_lower(asked).starts_with("when");
    return is_to_be_told && asks && !asks_when && !asks_whether(question) ? std::optional(AskedFact()) : std::nullopt;
}

}
