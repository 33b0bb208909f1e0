/*
 * Settles where the text of a reminder begins and ends within the sentence that it was taken from.
 * Excuses, courtesies and scraps of a neighbouring clause are cut first; then the text is widened
 * again by words before or after it that belong to it, such as whom to tell. Chinese and English
 * text are widened by different steps. The text and the words have to be views of the same buffer,
 * since the code compares their addresses and builds new views from one to the other; lowercase
 * copies serve for comparing only.
 */
#include "service/reader/reminders/text_edges.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "service/reader/reminders/learned_reminder.hpp"
#include "service/reader/reminders/left_out.hpp"

namespace tarnivel::reader {

namespace {

using At = std::vector<Word>::const_iterator;

// Gives the end of the words where none begins in the text, so callers test for that before they
// read the word itself. They call it again after each change of the text, as the first word may
// then be another.
At first_word(std::string_view text, const std::vector<Word>& words) {
    return std::ranges::find_if(words, [&](const Word& word) { return begins_in(text, word); });
}

// "提醒我放 | 我老忘", "ward, | i always forget"
std::string_view without_excuse(std::string_view text) {
    // Only what follows the last of each mark is tried. In "ward, i always forget" the space
    // leaves "forget", which is no excuse, but the comma leaves "i always forget", so "ward"
    // remains.
    for (const std::string_view mark : {" ", "，", ","}) {
        const std::size_t end = text.rfind(mark);
        // A mark at the very beginning doesn't count, or nothing would be left to say.
        if (end != text.npos && end > 0 && is_excuse(trim(text.substr(end + mark.size())))) return text.substr(0, end);
    }
    return text;
}

// "Take plates, got it?", "换去中路吗，辛苦了": without what is said to the program
std::string_view without_courtesies(std::string_view text, const std::vector<Word>& words) {
    text = without_excuse(text);
    constexpr std::string_view when = "的时候";  // "每波兵出来 | 的时候叮一下"
    if (text.starts_with(when)) text.remove_prefix(when.size());
    constexpr std::string_view sentence = "句";  // "打完都说 | 句辛苦了"
    if (text.starts_with(sentence) && text.size() > sentence.size()) text.remove_prefix(sentence.size());
    // Goes from the end of the sentence backwards and drops one word after another: "?", then "got
    // it", then the comma. The first word of another kind ends it, and so does the word that the
    // text begins with, so a text that is nothing but "thanks" stays.
    for (auto word = words.rbegin(); word != words.rend(); ++word) {
        if (!begins_in(text, *word)) continue;
        if (!means_any(*word, {"polite", "stop", "ask"}) || word->text.data() == text.data()) break;
        // "Say its | ok"
        const bool is_said = word + 1 != words.rend() && !word->as("stop") &&
                             one_of(ascii_lower((word + 1)->text), {"its", "it's", "it is", "thats", "that's", "is",
                                                                    "im", "i'm", "youre", "you're", "are", "be"});
        // In a reversed walk word + 1 is the word before. After "its" or "you're" the polite word
        // is part of what is to be said.
        if (is_said) break;
        text = {text.data(), word->text.data()};
    }
    // "Shout baron | at me"
    constexpr std::string_view at_me = " at me";
    const At first = first_word(text, words);
    const bool is_shouted =
        first != words.begin() && one_of(ascii_lower((first - 1)->text), {"shout", "yell", "scream"});
    if (is_shouted && text.size() > at_me.size() && text.ends_with(at_me)) text.remove_suffix(at_me.size());
    // "Say gg | no matter what"
    for (const std::string_view end :
         {"no matter what", "whatever happens", "either way", "regardless", "不管怎样", "无论如何"})
        if (ascii_lower(text).ends_with(end) && text.size() > end.size())
            text = trim(text.substr(0, text.size() - end.size()));
    // "大龙在的话就 | 喊看大龙"
    constexpr std::string_view shout = "喊";
    const At begin = first_word(text, words);
    // More than twice the length of "喊" means that more than one further character has to follow.
    // "喊看大龙" loses its "喊", while "喊" with a single character after it stays whole.
    if (text.starts_with(shout) && begin != words.begin() && (begin - 1)->text == "就" &&
        text.size() > 2 * shout.size())
        text.remove_prefix(shout.size());
    // Everything up to and including the call goes, so the moment before it isn't said as well; a
    // call with nothing after it is left alone.
    for (const std::string_view call : {"就喊", "就说"})  // "连杀了就喊 | 666"
        if (const std::size_t at = text.find(call); at != text.npos && at + call.size() < text.size())
            text.remove_prefix(at + call.size());
    if (ascii_lower(text).starts_with("to ")) text.remove_prefix(std::string_view("to ").size());
    for (const std::string_view mark : {"：", ":", "，", ",", "、"}) {
        if (text.starts_with(mark)) text.remove_prefix(mark.size());
        if (text.ends_with(mark)) text.remove_suffix(mark.size());
    }
    return trim(text);
}

// "买出门装 | 我", "ask for blue | at": the beginning of what belongs to something else
std::string_view without_scrap(std::string_view text, const std::vector<Word>& words) {
    // From here on last is the first word behind the text. Without one the text runs to the end of
    // the sentence, and nothing follows that its last word could belong to.
    auto last = std::ranges::find_if(words, [&](const Word& word) { return word.text.data() >= text.end(); });
    if (last == words.end()) return text;
    // "Turn off wifi on my | tablet", "看看经济有没有 | 落后"
    const std::string_view end_word = last == words.begin() ? "" : (last - 1)->text;
    const std::string said = ascii_lower(end_word);
    // Only the last part of the word counts: "on my" gives "my". Without a space rfind gives npos,
    // and npos + 1 is 0, so the word is compared whole.
    const bool is_cut = one_of(said.substr(said.rfind(' ') + 1), {"my", "your", "his", "her", "their"}) ||
                        one_of(end_word, {"有没有", "是不是", "够不够"});
    // Here the text grows by one word instead of shrinking: "my" takes "tablet" with it. If last
    // is the first word of all, end_word is empty and is_cut false, so last - 1 isn't read.
    if (is_cut && !means_any(*last, {"stop", "ask", "clause"}) && !is_set_apart(*(last - 1), *last))
        return {text.data(), last->text.end()};
    // The word before the one to be dropped has to begin in the text too, so at least one word
    // always remains.
    while (last > words.begin() + 1 && begins_in(text, *(last - 2))) {
        const Word &end = *(last - 1), &before = *(last - 2);
        // "Go base | when i | just pushed the wave in"
        const bool leads_on =
            one_of(ascii_lower(end.text), {"i", "im", "i'm", "its", "it's", "it", "we", "they", "he", "she"}) &&
            one_of(ascii_lower(before.text), {"when", "whenever", "if", "once"});
        // "Go base when i" loses "i" and then "when", which leaves "Go base". Words such as "we"
        // or "it" may well end a text, so they go only after "when", "if" and the like. In Chinese
        // the word must also be set apart from the one before it.
        const bool is_scrap =
            is_ascii(text)
                ? leads_on || one_of(ascii_lower(end.text), {"i", "at", "around", "about", "by", "because", "and",
                                                             "just", "so", "if", "when", "the", "a", "an", "or", "but"})
                : is_set_apart(before, end) && means_any(end, {"self", "fill", "particle"});
        if (!is_scrap) break;
        text = {text.data(), before.text.end()};
        --last;
    }
    return text;
}

// "提醒我 | 别一直跟大家 | 打团": what stands between the request and his words belongs to them, unless it tells when.
std::string_view from_request(std::string_view text, const std::vector<Word>& words, const LeftOut& left) {
    const At first = first_word(text, words);
    if (first == words.end()) return text;
    // Looks at word + 1 as well, which exists because only words before the first one of the text
    // are asked about.
    const auto belongs = [&](At word) {
        const bool is_addressed = word->as("told") && word != words.begin() && (word - 1)->as("ask");
        const bool is_setting = word->text.starts_with("第") || word->text.starts_with("每");  // "第一次"
        return !is_addressed && !is_setting && !left.holds(word->text) && !is_amount(*word) &&
               !is_set_apart(*word, *(word + 1)) &&
               !means_any(*word, {"ask", "forbid", "stop", "then", "joint", "please", "polite", "clause", "when",
                                  "every", "after", "before", "until", "exception", "once", "times", "start"}) &&
               !tells_when(*word);
    };
    At begin = first;
    while (begin != words.begin() && belongs(begin - 1)) --begin;
    const bool is_said =
        begin != words.begin() && (begin - 1)->text == "说" && begin->text.starts_with("下");  // "下次"
    const bool is_asked = is_said || (begin != words.begin() && (begin - 1)->as("ask"));
    // The words walked over are taken only if the walk ended right behind a request. If it ended
    // at anything else, or at the beginning of the sentence, the text stays as it was.
    return is_asked ? between(begin->text.data(), text.end()) : text;
}

// "When we have | no vision | around baron tell me"
std::string_view with_its_noun(std::string_view text, const std::vector<Word>& words) {
    const At first = first_word(text, words);
    if (first == words.end() || !one_of(ascii_lower(first->text), {"around", "at", "near", "on", "in", "with", "of"}))
        return text;
    At begin = first;
    // In "when we have no vision around baron" the walk from "around" passes "no vision" and stops
    // at "have", so the text becomes "no vision around baron".
    while (begin != words.begin() &&
           !means_any(*(begin - 1), {"stop", "clause", "ask", "has", "copula", "self", "joint", "said", "told"}) &&
           !is_amount(*(begin - 1)))
        --begin;
    return between(begin->text.data(), text.end());
}

// Not the whole team: he is one of them.
bool is_person(const Word& word) {
    return means_any(word, {"role", "lane", "champion", "friend"}) && !word.as("mate_word");
}

// "跟下路说一声 | 小心": he himself is to tell somebody.
std::string_view with_addressee(std::string_view text, const std::vector<Word>& words) {
    const auto leads = [](const Word& word) { return one_of(word.text, {"跟", "和", "对", "给"}); };
    // "跟下路 | 说一声"
    const auto end = std::ranges::find_if(words, [&](const Word& word) { return word.text.data() >= text.end(); });
    // The text holds only the addressee here, so it is widened at its end by the word for telling.
    if (text.starts_with("跟") && end != words.end() && end->as("ask") && end->text.starts_with("说"))
        return between(text.data(), end->text.end());
    At at = first_word(text, words);
    if (at == words.end() || at == words.begin()) return text;
    if (is_person(*at) && leads(*(at - 1)) && text.contains("说")) return between((at - 1)->text.data(), text.end());
    const At said = at;
    while (at != words.begin() && one_of((at - 1)->text, {"说", "说一声", "说一下", "说声", "说下", "说一句", "讲",
                                                          "讲一声", "喊一声", "一下", "一声"}))
        --at;
    // At least one word for telling has to be passed, and two words must stand before it: in "跟 |
    // 下路 | 说一声 | 小心" these are "跟" and "下路", and the text then begins at "跟".
    const bool is_to_him = at != said && at - words.begin() > 1 && is_person(*(at - 1)) && leads(*(at - 2));
    return is_to_him ? between((at - 2)->text.data(), text.end()) : text;
}

// "Tell mid | to be careful", but "tell | mid is in danger" and "tell everyone to | group"
std::string_view with_english_addressee(std::string_view text, const std::vector<Word>& words) {
    constexpr std::string_view tell = "tell";
    const At first = first_word(text, words);
    if (first == words.end()) return text;
    // The nearest "tell" or other request decides; one further back isn't tried. Walking stops at
    // a clause border, so a request of another clause has no say.
    for (At at = first; at != words.begin() && !means_any(*(at - 1), {"stop", "clause", "forbid"});) {
        --at;
        const std::string said = ascii_lower(at->text);
        if (said != tell && !at->as("ask")) continue;
        const auto parts = split_white_space(said);
        // "Tell mid" may be one word of the sentence or two; is_named is the first case and
        // is_mate the second, which leaves out "their mid" and "enemy mid".
        const bool is_named =
            parts.size() > 1 && parts[0] == tell && std::ranges::any_of(parts, [](std::string_view part) {
                return one_of(part, {"mid", "bot", "top", "jungle", "jungler"});
            });
        const At next = at + 1;
        const bool is_mate = said == tell && is_person(*next) && !ascii_lower(next->text).starts_with("their") &&
                             !ascii_lower(next->text).starts_with("enemy");
        if (!is_named && !is_mate) return text;
        const char* name = is_named ? at->text.data() + tell.size() + 1 : next->text.data();
        const At after = is_named ? next : next + 1;
        // "Tell mid to be careful" keeps "tell", as it is his to pass on. With "is" after the name
        // the sentence is about mid, so the text begins at the name.
        const bool is_of_him = after != words.end() && after->as("copula");
        return between(is_of_him ? name : at->text.data(), text.end());
    }
    return text;
}

// "Ask me | if | I'm warded"
std::string_view with_its_if(std::string_view text, const std::vector<Word>& words) {
    const At first = first_word(text, words);
    if (first == words.begin() || first == words.end() || !one_of(ascii_lower((first - 1)->text), {"if", "whether"}))
        return text;
    const bool is_asked =
        std::any_of(words.begin(), first, [](const Word& word) { return ascii_lower(word.text).starts_with("ask"); });
    // "If" is taken back only where some word before the text starts with "ask"; otherwise it may
    // begin a condition.
    return is_asked ? between((first - 1)->text.data(), text.end()) : text;
}

// "Tell me that | one death can lose the game"
std::string_view with_its_number(std::string_view text, const std::vector<Word>& words) {
    constexpr std::string_view that_one = "that one";
    const At first = first_word(text, words);
    if (first == words.begin() || first == words.end() || !ascii_equal((first - 1)->text, that_one)) return text;
    // "That one" is a single word here, so the text has to begin in the middle of it, five
    // characters on, at "one".
    return between((first - 1)->text.data() + std::string_view("that ").size(), text.end());
}

}

bool is_excuse(std::string_view text) {
    const std::string said = ascii_lower(trim(text));
    const auto begins = [&](Words words) {
        return std::ranges::any_of(words, [&](std::string_view word) { return said.starts_with(word); });
    };
    const auto has = [&](Words words) {
        return std::ranges::any_of(words, [&](std::string_view word) { return said.contains(word); });
    };
    if (is_ascii(said))
        return begins({"i always ", "i keep ", "i never ", "i often ", "i usually ", "i tend to ", "cause i ",
                       "because i "}) &&
               has({"forget", "miss", "never", "late"});
    // With "别" or "不要" it is advice to be said, not an excuse: "每次别忘插眼" stays.
    return begins({"我", "老", "总", "经常", "每次", "上次", "上把", "又"}) &&
           has({"忘", "漏", "错过", "记不", "不记得", "来不及", "手机", "厕所"}) && !has({"别", "不要"});
}

// Cutting comes before widening, because the widening steps look at the words next to the edges.
// An English text that gains an addressee is done; otherwise noun, number and "if" are tried in
// turn, each on the result of the one before. May return an empty text.
std::string_view with_clean_edges(std::string_view text, const std::vector<Word>& words, const LeftOut& left) {
    text = without_scrap(without_courtesies(text, words), words);
    if (text.empty()) return text;
    if (!is_ascii(text)) return with_addressee(from_request(text, words, left), words);
    const std::string_view told = with_english_addressee(text, words);
    return told != text ? told : with_its_if(with_its_number(with_its_noun(text, words), words), words);
}

}
