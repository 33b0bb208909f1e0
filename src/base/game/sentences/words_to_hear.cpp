#include "base/game/sentences/words_to_hear.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "base/game/sentences/asked_facts.hpp"
#include "base/game/sentences/left_lines.hpp"
#include "base/game/sentences/left_out.hpp"
#include "base/game/sentences/negations.hpp"
#include "base/game/sentences/reminder_reader.hpp"

namespace tarnivel::sentences {

namespace {

// "…, otherwise I go and fight her" is what he shouldn't do.
bool is_threat(std::string_view text, const std::vector<Word>& words) {
    bool is_after = false;
    for (const Word& word : words) {
        if (word.as("otherwise")) is_after = true;
        if (means_any(word, {"stop", "ask"})) is_after = false;
        if (begins_in(text, word)) return is_after;
    }
    return false;
}

// "Take plates, got it?", "换去中路吗，辛苦了": without what is said to the program
std::string_view without_courtesies(std::string_view text, const std::vector<Word>& words) {
    for (auto word = words.rbegin(); word != words.rend(); ++word) {
        if (!begins_in(text, *word)) continue;
        if (!means_any(*word, {"polite", "stop", "ask"}) || word->text.data() == text.data()) break;
        text = {text.data(), word->text.data()};
    }
    for (const std::string_view call : {"就喊", "就说"})  // "连杀了就喊 | 666"
        if (const std::size_t at = text.find(call); at != text.npos && at + call.size() < text.size())
            text.remove_prefix(at + call.size());
    for (const std::string_view mark : {"：", ":", "，", ",", "、"}) {
        if (text.starts_with(mark)) text.remove_prefix(mark.size());
        if (text.ends_with(mark)) text.remove_suffix(mark.size());
    }
    return trim(text);
}

// "买出门装 | 我", "ask for blue | at": the beginning of what belongs to something else
std::string_view without_scrap(std::string_view text, const std::vector<Word>& words) {
    auto last = std::ranges::find_if(words, [&](const Word& word) { return word.text.data() >= text.end(); });
    if (last == words.end()) return text;
    while (last > words.begin() + 1 && begins_in(text, *(last - 2))) {
        const Word &end = *(last - 1), &before = *(last - 2);
        const bool is_scrap = is_ascii(text)
                                  ? one_of(ascii_lower(end.text), {"at", "around", "about", "by", "because", "and",
                                                                   "so", "if", "when", "the", "a", "an", "or", "but"})
                                  : is_set_apart(before, end) && means_any(end, {"self", "fill", "particle"});
        if (!is_scrap) break;
        text = {text.data(), before.text.end()};
        --last;
    }
    return text;
}

// "When their jungler shows, tell me | where he is": his own question is no answer to him.
bool is_mere_question(std::string_view text, const std::vector<Word>& words) {
    const auto is_said = [&](Words groups, bool is_among) {
        return std::ranges::any_of(
            words, [&](const Word& word) { return begins_in(text, word) && means_any(word, groups) == is_among; });
    };
    return is_said({"question"}, true) &&
           !is_said({"question", "him", "role", "champion", "copula", "fill", "particle"}, false);
}

// "Then", "about it": he said what he wants to hear elsewhere.
bool says_nothing(std::string_view text, std::string_view kind, const std::vector<Word>& words) {
    // "Where's jungler, every 30 seconds": that he wants to ask himself.
    const bool is_mere_time =
        is_ascii(text) && std::ranges::all_of(words, [&](const Word& word) {  // "… tell me | in 5"
            return !begins_in(text, word) || means_any(word, {"time", "number", "in", "stop", "please"});
        });
    // "Tell me | whenever I level up"
    const bool is_when = ascii_lower(text).starts_with("whenever ") || ascii_lower(text).starts_with("every time ");
    return is_mere_time || is_when || (kind != "every" && is_mere_question(text, words)) ||
           one_of(ascii_lower(text), {"now", "just now", "not to", "in the shop", "in base", "位置", "呗"}) ||
           std::ranges::none_of(words, [&](const Word& word) {
               return begins_in(text, word) &&
                      (word.meanings.empty() || !means_any(word, {"then", "him", "told", "joint", "stop", "polite",
                                                                  "clause", "self", "ask", "particle"}));
           });
}

// "Don't fight | before dragon": that is when he wants to hear it.
bool is_monster_near(const Word& before, const std::vector<Word>& when) {
    return std::ranges::any_of(
        when, [&](const Word& word) { return word.as("objective") && word.text.data() > before.text.data(); });
}

// "No recall till I have 1300 gold, tell me then": what holds until then is no longer so when it comes.
bool holds_until(std::string_view kind, std::string_view text, const std::vector<Word>& words) {
    // These are watched as long as they last.
    if (text.empty() || one_of(kind, {"before_level", "until_time", "every", several})) return false;
    const std::vector<Word> when = without_text(text, words);
    const bool is_forbidden = says_any(words_of_reminder(with_its_no(words, text)), {"no"});
    const auto follows = [&](const Word& word) { return word.text.data() >= text.end(); };
    return std::any_of(std::ranges::find_if(when, follows), when.end(), [&](const Word& word) {
        const bool is_before = one_of(ascii_lower(word.text), {"before", "b4", "前", "之前", "以前"});
        return word.as("until") || (is_forbidden && is_before && !is_monster_near(word, when));
    });
}

// "If I haven't bought boots by 10", "十分钟了我还没买鞋": he is asked, as nobody sees whether he has.
std::string ask_whether_done(std::span<const Word> words, std::string_view language) {
    const auto denies = [](const Word& word) { return word.as("negation") != nullptr; };
    const auto no = std::ranges::find_if(words, denies);
    const auto begin = std::find_if_not(no, words.end(), denies);
    const auto end = std::find_if(begin, words.end(), [](const Word& word) {
        return means_any(word, {"ask", "then", "stop", "time", "moment", "clause", "when", "told"}) ||
               one_of(ascii_lower(word.text), {"by", "at", "for", "in", "before", "yet", "after"});
    });
    if (begin == end) return "";
    std::string_view deed(begin->text.data(), (end - 1)->text.end());
    if (deed.ends_with("了")) deed.remove_suffix(std::string_view("了").size());
    if (language == "zh") return fmt::format("{}了吗？", deed);
    const std::string denied = ascii_lower(no->text);
    const bool has_done = denied.starts_with("ha");
    if (!has_done && !denied.starts_with("do") && !denied.starts_with("did")) return "";  // "without boots"
    return fmt::format("{} you {}?", has_done ? "Have" : "Do", deed);
}

// "两千块还不回家就骂我": what he still hasn't done is what he wants to hear.
std::string without_undone(std::string text, std::string_view said) {
    constexpr std::string_view still = "还";
    const std::string deed = text.starts_with(still) ? text.substr(still.size()) : text;
    for (const std::string_view no : {"不", "没有", "没"})
        if (deed.starts_with(no) && deed.size() > no.size() && said.contains(fmt::format("{}{}", still, deed)))
            return deed.substr(no.size());
    return text;
}

// "Warn me when | mid and jungle are both missing": in English all that follows tells when.
bool belongs_to_moment(std::string_view text, const std::vector<Word>& words) {
    if (!is_ascii(text)) return false;
    bool is_moment = false;
    for (auto word = words.begin(); word != words.end() && word->text.data() < text.data(); ++word) {
        if (word->as("ask")) {
            const auto next = std::find_if_not(word + 1, words.end(), [](const Word& each) { return each.as("told"); });
            is_moment = next != words.end() && next->as("clause");
        } else if (means_any(*word, {"stop", "forbid"}) || one_of(ascii_lower(word->text), {"to", "then", "so"})) {
            is_moment = false;
        }
    }
    return is_moment;
}

bool is_flash(const Word& word) {
    return ascii_equal(word.text, "flashed") || (word.as("spell") && word.as("spell")->value == "flash");
}

// "Their mid just | flashed", tell me in five minutes: he wants to know when it's back. "Tell me to | flash" then is
// something to do.
bool is_spent_flash(std::string_view text, const std::vector<Word>& words) {
    const auto first = std::ranges::find_if(words, [&](const Word& word) { return begins_in(text, word); });
    if (first > words.begin() && first != words.end() && means_any(*(first - 1), {"ask", "joint", "told"}))
        return false;
    return std::ranges::any_of(words, is_flash) && std::all_of(first, words.end(), [&](const Word& word) {
               return !begins_in(text, word) || is_flash(word) ||
                      means_any(word, {"used", "fill", "particle", "copula", "him", "person"});
           });
}

// "I always forget boots, so … remind me to | buy some if I don't have any", "够买无尽了喊我 | 买": what he has named
// elsewhere
std::string with_its_name(std::string_view text, const std::vector<Word>& words) {
    const auto first = std::ranges::find_if(words, [&](const Word& word) { return begins_in(text, word); });
    // The last that he has named before
    const auto begin = std::make_reverse_iterator(first);
    const auto name = std::find_if(begin, words.rend(), [](const Word& word) {
        return means_any(word, {"item", "category", "potion", "ward", "objective"}) && !word.as("buy") &&
               !ascii_lower(word.text).starts_with("trinket");  // a ward is placed, and not what holds it
    });
    if (first == words.end() || name == words.rend()) return std::string(text);
    if (one_of(text, {"买", "出", "做", "合"})) return fmt::format("{}{}", text, name->text);
    const auto next = first + 1;
    const bool is_left_out =
        next != words.end() && begins_in(text, *next) &&
        one_of(ascii_lower(next->text), {"some", "it", "one", "them"}) &&
        one_of(ascii_lower(first->text), {"buy", "get", "sell", "use", "finish", "build", "grab", "place", "put",
                                          "go for", "take", "kill", "contest", "start", "ward"});
    if (!is_left_out) return std::string(text);
    const auto condition =
        std::find_if(next, words.end(), [](const Word& word) { return ascii_equal(word.text, "if"); });
    const char* end = condition != words.end() && begins_in(text, *condition) ? condition->text.data() : text.end();
    return fmt::format("{} {}{}", first->text, name->text, trim_end(std::string_view(next->text.end(), end)));
}

// "问问我要 | 不要去下路": cut there, the question would forbid what it asks about.
std::string_view with_whole_choice(std::string_view text, std::string_view said) {
    constexpr std::string_view no = "不";
    if (!text.starts_with(no) || text.data() < said.data() + no.size()) return text;
    const std::string_view before(text.data() - no.size(), text.data());
    return text.substr(no.size()).starts_with(before) ? std::string_view(before.data(), text.end()) : text;
}

// "插", "回": one character is too short for the ear. "小龙刷了叫我 | 去"
std::string spoken_whole(std::string text, const std::vector<Word>& words) {
    const auto monster = std::ranges::find_if(words, [](const Word& word) { return word.as("objective") != nullptr; });
    if (one_of(text, {"去", "过去"}) && monster != words.end()) return fmt::format("去{}那边", monster->text);
    const Json& whole = reminder_table()["whole"][text];
    return whole.is_text() ? std::string(text_of(whole)) : text;
}

// What he says beside the request: the longer end of the text
std::string_view rest_of(std::string_view text, std::string_view asked) {
    if (text.data() >= asked.data() && text.end() <= asked.end()) return {};
    if (text.data() > asked.data() || text.end() < asked.end()) return text;
    const std::string_view before(text.data(), asked.data()), after(asked.end(), text.end());
    return before.size() > after.size() ? before : after;
}

// Whether he says nothing but that the program shall find words
bool is_left_to_program(std::string_view text, const LeftLine& line, const std::vector<Word>& words) {
    const std::string_view rest = rest_of(text, line.asked);
    if (rest.ends_with("就")) return true;  // "还没出 | 鞋就喷我"
    return std::ranges::all_of(words, [&](const Word& word) {
        return !begins_in(rest, word) ||
               means_any(word, {"stop", "particle", "fill", "polite", "told", "joint", "self"});
    });
}

}

WordsToHear words_to_hear(const Reading& reading, const std::vector<Word>& words, const std::vector<Word>& whole,
                          std::string_view said) {
    const std::string_view language = language_of(said), why = reading.conditions.why;
    std::string_view heard = with_whole_choice(reading.text, said);
    if (says_nothing(heard, reading.kind, words) || is_threat(heard, words) ||
        holds_until(reading.kind, heard, words) ||
        (reading.conditions.refusal == "unseen" && belongs_to_moment(heard, whole)))
        heard = {};
    const auto fact = fact_asked(reading.kind, heard, whole, language);
    if (fact && !fact->is_usual)
        return {fact->text, heard, !fact->text.empty(), fact->why, fact->text.empty() ? "fixed_words" : ""};
    const bool is_back_by_then = one_of(why, {"from_now", "flash_back"}) && is_spent_flash(heard, whole);
    if (fact || is_back_by_then) heard = {};
    const auto line = line_left_to_program(said, reading.kind);
    const bool is_left = line && is_left_to_program(heard, *line, whole);
    if (!heard.empty() && !is_left) {
        const std::string_view his = without_scrap(without_courtesies(heard, whole), whole);
        std::string text = with_its_no(whole, his);
        text = text == his ? with_its_name(his, whole) : without_undone(std::move(text), said);
        if (text == his) text = without_undone(std::move(text), said);
        if (!text.empty()) return {spoken_whole(std::move(text), whole), heard, true};
    }
    const bool asks_whether =
        one_of(why, {"not_done", "since_last"}) || (line && line->is_scolding) ||
        (one_of(reading.kind, {"at_time", "every"}) && !reading.conditions.left_out.words.empty());
    if (asks_whether)
        if (std::string asked = ask_whether_done(words, language); !asked.empty())
            return {std::move(asked), heard, true};
    if (is_left && !line->text.empty() && reading.conditions.refusal.empty()) return {line->text, heard, true};
    std::string near = near_text(is_back_by_then && why == "from_now" ? "flash_again" : why, words, language);
    const bool is_near = !near.empty();
    return {std::move(near), heard, is_near};
}

}
