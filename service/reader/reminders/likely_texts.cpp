#include "service/reader/reminders/likely_texts.hpp"
#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "service/reader/language/documents.hpp"
#include "service/reader/language/learned_meanings.hpp"
#include "service/reader/language/sentence_traits.hpp"
#include "service/reader/reminders/flashes.hpp"
#include "service/reader/reminders/learned_reminder.hpp"
#include "service/reader/reminders/left_out.hpp"
#include "service/reader/reminders/negations.hpp"

namespace tarnivel::reader {

namespace {

using Sentence = std::span<const Word>;

// "Say | full clear done, look for a gank | when I'm 4": a comma doesn't end it.
std::string_view said_before_moment(Sentence sentence) {
    if (sentence.empty() || !ascii_equal(sentence.front().text, "say")) return {};
    const auto moment = std::ranges::find_if(sentence, [](const Word& word) {
        return one_of(ascii_lower(word.text), {"when", "whenever", "once", "if", "as soon as", "every time"});
    });
    const auto comma = std::find_if(sentence.begin(), moment, [](const Word& word) { return word.text == ","; });
    if (moment == sentence.end() || comma == moment || comma + 1 == moment || comma - sentence.begin() < 2 ||
        std::any_of(sentence.begin(), moment, is_amount))
        return {};
    return {sentence[1].text.data(), (moment - 1)->text.end()};
}

// "…, since I always die", "…，因为我走得慢"
bool gives_reason(const Word& word) {
    return one_of(ascii_lower(word.text),
                  {"since", "because", "cause", "cuz", "as i", "so i", "so i can", "因为", "不然", "免得", "省得"});
}

// "到30分钟了就说 | 辛苦了", "when I'm 6 and they aren't, say | GO": all that follows is to be heard.
std::string_view said_after_moment(Sentence sentence) {
    const auto says = [&](const Word& word) {
        if (&word == sentence.data()) return false;
        const Word& before = *(&word - 1);
        return word.text == "说" ? means_any(before, {"then", "particle"}) || is_amount(before)
                                 : ascii_equal(word.text, "say") && sentence.front().as("clause") &&
                                       !means_any(before, {"joint", "self", "side", "him", "role", "champion", "and"});
    };
    const auto say = std::ranges::find_if(sentence, says);
    if (say == sentence.end()) return {};
    // "Say | that I should | look for an all in", "说 | 一次 | 坐直了"
    const auto first = std::find_if_not(say + 1, sentence.end(), [](const Word& word) {
        return (word.as("joint") && is_ascii(word.text)) || one_of(word.text, {"一次", "一遍", "两次", "两遍", "一下"});
    });
    auto end = std::find_if(first, sentence.end(), gives_reason);
    while (end != first && (end - 1)->as("stop")) --end;
    // "Say so", "说我一句", "说就行"
    if (first == end || means_any(*first, {"told", "particle", "stop"}) || first->text.starts_with("就") ||
        one_of(ascii_lower(first->text), {"so", "it", "this", "我"}))
        return {};
    const Sentence when(sentence.begin(), say), text(first, end);
    const bool tells_time = is_ascii(text.front().text) && says_any(text, {"time"});  // "say gank at 3:15"
    const bool is_plain = names_something(when) && !says_any(when, {"ask", "forbid"}) && !tells_time &&
                          !says_any(text, {"ask", "clause", "exception", "until"});
    return is_plain ? std::string_view(text.front().text.data(), text.back().text.end()) : std::string_view();
}

// "I want | my first item | by minute 11"
std::string_view wanted_by_then(Sentence sentence) {
    if (says_any(sentence, {"clause", "every", "often", "negation", "not"})) return {};
    const auto goal = std::ranges::find_if(sentence, [](const Word& word) { return word.as("goal") != nullptr; });
    const auto begin = std::find_if(goal, sentence.end(), [](const Word& word) { return !word.as("goal"); });
    const auto time =
        std::find_if(begin, sentence.end(), [](const Word& word) { return word.as("moment") != nullptr; });
    const auto end = std::find_if(begin, time, [](const Word& word) {
        return one_of(ascii_lower(word.text), {"by", "at", "before", "in"});
    });
    if (time == sentence.end() || begin == end || !is_ascii(begin->text) || says_any({begin, end}, {"stop", "ask"}) ||
        !says_any({begin, end}, {"item", "category", "things", "ward"}))
        return {};
    return {begin->text.data(), (end - 1)->text.end()};
}

// "Killed 3 times by the same guy: | buy armor", "boots -> | roam": the one tells when, the other what.
std::string_view said_after_mark(Sentence sentence) {
    const auto is_mark = [](const Word& word) { return one_of(word.text, {":", "：", "→", "=", ">"}); };
    const auto mark = std::ranges::find_if(sentence, is_mark);
    if (mark == sentence.begin() || sentence.end() - mark < 2 || std::any_of(mark + 1, sentence.end(), is_mark) ||
        says_any(sentence, {"ask", "forbid"}))
        return {};
    const Sentence when(sentence.begin(), mark), text(mark + 1, sentence.end());
    const auto tells = [](const Word& word) {
        return tells_when(word) || is_amount(word) || means_any(word, {"objective", "back"});
    };
    // "First 10 min: farm. Then: dragon", "six, eleven: …"
    const bool tells_more = says_any(text, {"clause", "time", "moment", "every", "until", "exception", "question"}) ||
                            std::ranges::any_of(text, [](const Word& word) {
                                return one_of(ascii_lower(word.text), {".", "。", "say", "说"});
                            });
    if (std::ranges::none_of(when, tells) || tells_more || !names_something(text)) return {};
    auto end = text.end();
    while (end != text.begin() && (end - 1)->as("stop")) --end;
    return {text.front().text.data(), (end - 1)->text.end()};
}

// How likely each stretch of the sentence is for him to hear: its first word, those inside, and its last one, with
// nothing of it outside
class TextLikelihood {
public:
    explicit TextLikelihood(const std::vector<Word>& sentence) : tokens(tokens_of(sentence)), likely_(tokens.size()) {
        static const LearnedMeanings learned(document("reminder_texts.learned"));
        for (std::size_t i = 0; i < tokens.size(); ++i) {
            likely_[i] = learned.chances("part", traits_at(tokens, i));
            for (double& chance : likely_[i]) chance = std::log(std::max(1e-4, chance));
            for (const Part part : {alone, first, inside, last}) likely_[i][part] -= likely_[i][outside];
        }
    }

    LikelyText of(std::size_t begin, std::size_t end) const {
        double sum = begin == end ? likely_[begin][alone] : likely_[begin][first] + likely_[end][last];
        for (std::size_t i = begin + 1; i < end; ++i) sum += likely_[i][inside];
        return {{tokens[begin].text.data(), tokens[end].text.end()}, sum};
    }

    const std::vector<Token> tokens;

private:
    enum Part { alone, first, inside, last, outside };  // "a" to "e" in the document
    std::vector<std::vector<double>> likely_;
};

bool ends_clause(const Word& word) { return means_any(word, {"stop", "ask"}); }

// "Remind me to | ward in five minutes": there is something for him to hear.
bool is_asked_to_say(Sentence sentence) {
    for (std::size_t at = 0; at + 1 < sentence.size(); ++at) {
        if (!sentence[at].as("ask")) continue;
        const bool has_to = ascii_lower(sentence[at].text).ends_with(" to");
        if (has_to || (ascii_equal(sentence[at + 1].text, "to") && at + 2 < sentence.size())) return true;
        // "够买中娅了提醒我 | 回家": in Chinese the moment comes first.
        const bool goes_on = !means_any(sentence[at + 1], {"stop", "told", "particle", "polite", "ask"});
        if (!is_ascii(sentence[at].text) && goes_on && names_something(sentence.first(at))) return true;
    }
    return false;
}

// "Ff | at 15 | if we're 10 kills down", "回家 | 到2600 | 再提醒一次", "前三波 | 别打架", "buy wards | but not | before
// 5": when, and nothing to hear
std::string_view without_time(std::string_view text, Sentence sentence) {
    const auto is_inside = [&](const Word& word) { return begins_in(text, word); };
    const auto first = std::ranges::find_if(sentence, is_inside);
    const auto end = std::find_if_not(first, sentence.end(), is_inside);
    if (end - first < 2) return text;
    const auto next = end == sentence.end() ? std::string() : ascii_lower(end->text);
    auto begin = std::find_if_not(first, end, [](const Word& word) {
        return means_any(word, {"first_waves", "wave"}) || one_of(word.text, {"线", "的时候"});
    });
    // "Remind me | in 5 minutes that | he has it again", "5 min later to | ward"
    const auto joint = std::find_if_not(first, end, [](const Word& word) {
        return means_any(word, {"in", "time"}) || ascii_equal(word.text, "later");
    });
    const bool is_later = end - joint > 1 && one_of(ascii_lower(joint->text), {"that", "to"}) &&
                          std::any_of(first, joint, [](const Word& word) { return !ascii_equal(word.text, "in"); });
    if (is_later) begin = joint + 1;
    const auto is_cut = [&](std::size_t words) { return static_cast<std::size_t>(end - begin) > words; };
    auto last = end;
    const bool is_minute = is_cut(2) && means_any(*(end - 1), {"moment", "match_minute"}) &&
                           one_of(ascii_lower((end - 2)->text), {"at", "by", "@"});
    if (is_minute && end != sentence.end() && end->as("clause")) last -= 2;
    for (auto word = begin + 1; word + 1 < end; ++word)
        if (is_set_apart(*(word - 1), *word) && ((is_amount(word[1]) && one_of(word->text, {"到", "等到", "过"})) ||
                                                 (is_amount(*word) && one_of(word[1].text, {"后", "以后", "之后"}))))
            last = std::min(last, word);
    while (last - begin > 1 && means_any(*(last - 1), {"first_levels", "first_waves"})) --last;
    while (last - begin > 1 && one_of(next, {"before", "after", "until", "from"}) &&
           one_of(ascii_lower((last - 1)->text), {"but", "not", "only"}))
        --last;
    // "Look at bot | between | 5 and 10 minutes"
    if (last == end && end != sentence.end() && is_amount(*end) && is_cut(1) &&
        one_of(ascii_lower((end - 1)->text), {"between", "from"}))
        --last;
    const bool begins_with_time = is_later || (begin != first && begin != end && first->as("first_waves"));
    return {begins_with_time ? begin->text.data() : text.data(), last == end ? text.end() : (last - 1)->text.end()};
}

// "Remind me that | they will | want to trade it": what others may do is nothing to tell him to.
std::size_t others_deed(Sentence sentence, std::size_t ask) {
    std::size_t at = ask + 1;
    while (at < sentence.size() && one_of(ascii_lower(sentence[at].text), {"that", "us", "me"})) ++at;
    if (at + 1 >= sentence.size() || !is_ascii(sentence[at].text)) return sentence.size();
    const std::string who = ascii_lower(sentence[at].text);
    const bool is_short = who.ends_with("'ll") || who.ends_with("’ll");
    const bool is_other =
        (means_any(sentence[at], {"side", "him", "role", "champion"}) && !sentence[at].as("friend")) ||
        (is_short && !who.starts_with("i'") && !who.starts_with("we"));
    const bool may =
        is_short || one_of(ascii_lower(sentence[at + 1].text),
                           {"will", "want", "wants", "would", "may", "might", "could", "can", "like", "likes", "love",
                            "loves", "usually", "always", "often", "tend", "going to", "gonna"});
    return is_other && may ? at : sentence.size();
}

// "…提醒我, | 比如老鼠": an example
bool is_example(std::string_view text, Sentence sentence) {
    auto first = std::ranges::find_if(sentence, [&](const Word& word) { return begins_in(text, word); });
    if (first == sentence.end()) return false;
    while (first != sentence.begin() && !ends_clause(*(first - 1))) --first;
    const std::string clause = ascii_lower({first->text.data(), text.end()});
    return std::ranges::any_of(Words{"比如", "例如", "譬如", "such as ", "for example "},
                               [&](std::string_view example) { return clause.starts_with(example); });
}

// "Q max reminder | on lvl up"
bool is_at_level_up(std::string_view text, Sentence sentence) {
    const auto is_on = [](const Word& word) { return ascii_equal(word.text, "on"); };
    const auto first = std::ranges::find_if(sentence, [&](const Word& word) { return begins_in(text, word); });
    if (first == sentence.end() || !(is_on(*first) || (first != sentence.begin() && is_on(*(first - 1))))) return false;
    return std::all_of(first + (is_on(*first) ? 1 : 0), sentence.end(),
                       [&](const Word& word) { return !begins_in(text, word) || word.as("level_up"); });
}

// "Tell me when they | start baron", "对面 | 在打 | 大龙": what others do, and no order
bool is_done_by_others(std::string_view text, Sentence sentence) {
    const auto first = std::ranges::find_if(sentence, [&](const Word& word) { return begins_in(text, word); });
    if (first == sentence.end()) return false;
    const auto next = std::find_if_not(first, sentence.end(), [&](const Word& word) { return begins_in(text, word); });
    if (!is_ascii(text))
        return next - first == 1 && first->as("doing") && first->text.contains("在") && next != sentence.end() &&
               next->as("objective");
    if (first - sentence.begin() < 3 || !first->as("start") || !(first - 1)->as("foe")) return false;
    auto clause = first - 2;
    while (clause != sentence.begin() && clause->as("fill")) --clause;
    return clause != sentence.begin() && clause->as("clause") && (clause - 1)->as("ask");
}

// "Remind me to | think about what I want to buy" is one thing to hear, and "buy" no part of it.
void drop_scraps(std::vector<LikelyText>& texts, Sentence sentence) {
    // "看图直到 | 六级"
    std::erase_if(texts, [&](const LikelyText& each) {
        return std::ranges::any_of(sentence, [&](const Word& word) {
            return !each.text.empty() && word.text.end() == each.text.end() &&
                   one_of(word.text, {"直到", "until", "till"});
        });
    });
    std::erase_if(texts, [&](const LikelyText& each) {
        return is_example(each.text, sentence) || is_at_level_up(each.text, sentence) ||
               is_done_by_others(each.text, sentence);
    });
    // "Their jungler just | flashed, | remind me when | it's back"
    const auto is_when_back = [&](const LikelyText& each) {
        const auto first =
            std::ranges::find(sentence, each.text.data(), [](const Word& word) { return word.text.data(); });
        return first != sentence.end() && first != sentence.begin() && means_any(*(first - 1), {"clause", "when"}) &&
               one_of(ascii_lower(each.text),
                      {"its back", "it's back", "its up", "it's up", "its ready", "it's ready"});
    };
    std::erase_if(texts, [&](const LikelyText& each) {
        return is_when_back(each) || one_of(ascii_lower(each.text),
                                            {"flashed", "just flashed", "used flash", "交了闪", "交闪了", "刚交了闪"});
    });
    // "If I still | don't have boots | at 8 remind me": what he lacks then is no order.
    const auto clause_at = std::ranges::find_if(sentence, [](const Word& word) { return word.as("clause"); });
    const auto last_ask = std::find_if(clause_at, sentence.end(), [](const Word& word) { return word.as("ask"); });
    std::erase_if(texts, [&](const LikelyText& each) {
        if (last_ask == sentence.end() || each.text.empty() || each.text.data() < clause_at->text.data() ||
            each.text.data() >= last_ask->text.data())
            return false;
        const std::string said = ascii_lower(each.text);
        return std::ranges::any_of(Words{"dont have", "don't have", "do not have", "have no ", "havent got"},
                                   [&](std::string_view lack) { return said.starts_with(lack); });
    });
    for (std::size_t ask = 0; ask < sentence.size(); ++ask) {
        const std::size_t who = sentence[ask].as("ask") ? others_deed(sentence, ask) : sentence.size();
        if (who == sentence.size()) continue;
        const auto clause =
            std::find_if(sentence.begin() + static_cast<std::ptrdiff_t>(who), sentence.end(), ends_clause);
        const char *begin = sentence[who].text.data(), *end = (clause - 1)->text.end();
        std::erase_if(texts,
                      [&](const LikelyText& each) { return each.text.data() != begin && each.text.data() < end; });
    }
    for (auto word = sentence.begin(); word != sentence.end(); ++word) {
        const bool has_to = word->as("ask") && ascii_lower(word->text).ends_with(" to");
        const bool is_to = ascii_equal(word->text, "to") && word != sentence.begin() && (word - 1)->as("ask");
        if ((!has_to && !is_to) || word + 1 == sentence.end()) continue;
        const auto clause = std::find_if(word + 1, sentence.end(), ends_clause);
        const auto first = std::find_if_not(word + 1, clause, [](const Word& next) {
            return one_of(ascii_lower(next.text), {"uh", "um", "erm", "like", "please", "just", "maybe", "actually"});
        });
        if (first == clause) continue;
        const char *begin = first->text.data(), *end = (clause - 1)->text.end();
        // "When my team | starts dragon | remind me to zone"
        const auto condition = std::find_if(sentence.begin(), word, [](const Word& each) {
            return means_any(each, {"clause", "when", "whenever"});
        });
        const bool is_told = !means_any(*first, {"clause", "when", "him"});
        std::erase_if(texts, [&](const LikelyText& each) {
            const bool is_inside = each.text.data() > begin && each.text.data() < end,
                       is_condition = is_told && condition != word && each.text.data() > condition->text.data() &&
                                      each.text.end() <= word->text.data();
            return !each.text.empty() && (is_inside || is_condition);
        });
    }
}

}

std::string_view quoted_in(std::span<const Word> sentence) {
    const auto is_quote = [](const Word& word) { return one_of(word.text, {"\"", "“", "”", "「", "」"}); };
    const auto open = std::ranges::find_if(sentence, is_quote);
    if (open == sentence.end()) return {};
    const auto close = std::find_if(open + 1, sentence.end(), is_quote);
    if (close == sentence.end() || close - open < 2 ||
        std::find_if(close + 1, sentence.end(), is_quote) != sentence.end())
        return {};
    std::vector<Word> rest(sentence.begin(), open);
    rest.insert(rest.end(), close + 1, sentence.end());
    return names_something(rest) ? std::string_view(open[1].text.data(), (close - 1)->text.end()) : std::string_view();
}

std::vector<LikelyText> likely_texts(const std::vector<Word>& sentence) {
    constexpr std::size_t most = 5, shortest = 2;
    for (const std::string_view plain : {quoted_in(sentence), said_before_moment(sentence), said_after_moment(sentence),
                                         said_after_mark(sentence), wanted_by_then(sentence)})
        if (!plain.empty()) return {{plain, 0}};
    if (!forbidden_deed(sentence).empty()) return {{}};  // "stop me if I chase": the deed itself tells when
    const TextLikelihood likelihood(sentence);
    const std::size_t count = likelihood.tokens.size();
    std::vector<LikelyText> texts{{}};
    const auto add = [&](std::size_t begin, std::size_t end) {
        const LikelyText text = likelihood.of(begin, end);
        if (std::ranges::find(texts, text.text, &LikelyText::text) == texts.end()) texts.push_back(text);
    };
    std::vector<std::pair<double, std::pair<std::size_t, std::size_t>>> all;
    // "说下 | 去偷龙": it begins and ends with whole words.
    const auto parts = [&](std::size_t at) {
        return at == 0 || at >= count || likelihood.tokens[at].word != likelihood.tokens[at - 1].word;
    };
    for (std::size_t begin = 0; begin < count; ++begin)
        for (std::size_t end = begin; end < count; ++end)
            if (parts(begin) && parts(end + 1)) all.push_back({likelihood.of(begin, end).likelihood, {begin, end}});
    std::ranges::stable_sort(all, std::greater{}, [](const auto& each) { return each.first; });
    if (all.size() > most) all.resize(most);
    for (const auto& [likely, place] : all) add(place.first, place.second);
    if (all.empty()) return texts;
    // The same to the end of its clause, and to the end of the sentence
    const auto [begin, end] = all.front().second;
    std::size_t clause = begin, rest = begin;
    while (clause + 1 < count && !ends_clause(*likelihood.tokens[clause + 1].word)) ++clause;
    while (rest + 1 < count && !likelihood.tokens[rest + 1].word->as("ask")) ++rest;
    add(begin, clause);
    add(begin, rest);
    // "Remind me | I gave him no signal either"
    for (std::size_t at = 0; at + 1 < count; ++at) {
        if (!likelihood.tokens[at].word->as("ask") || likelihood.tokens[at + 1].word->as("ask")) continue;
        std::size_t from = at + 1;
        while (from + 1 < count && means_any(*likelihood.tokens[from].word, {"joint", "told"})) ++from;
        std::size_t last = from;
        while (last + 1 < count && !ends_clause(*likelihood.tokens[last + 1].word)) ++last;
        if (!ends_clause(*likelihood.tokens[from].word)) add(from, last);
    }
    // "Each time I'm home | chat with the viewers": the likeliest words at the end of each clause
    for (std::size_t last = 0; last < count; ++last) {
        if (ends_clause(*likelihood.tokens[last].word) || !parts(last + 1)) continue;
        if (last + 1 < count && !ends_clause(*likelihood.tokens[last + 1].word)) continue;
        std::optional<std::size_t> best;
        for (std::size_t from = last; !ends_clause(*likelihood.tokens[from].word); --from) {
            const bool is_better =
                !best || likelihood.of(from, last).likelihood > likelihood.of(*best, last).likelihood;
            if (parts(from) && last - from + 1 >= shortest && is_better) best = from;
            if (from == 0) break;
        }
        if (best) add(*best, last);
    }
    // "He flashed, remind me in 5 minutes that | he has it again" may be said in other words.
    if (is_asked_to_say(sentence) && !has_flash_again(sentence)) texts.erase(texts.begin());
    for (LikelyText& each : texts)
        if (!each.text.empty()) each.text = without_time(each.text, sentence);
    drop_scraps(texts, sentence);
    std::ranges::stable_sort(texts, std::greater{}, &LikelyText::likelihood);
    return texts;
}

}
