#include "service/reader/reminders/words_to_hear.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "service/reader/reminders/asked_facts.hpp"
#include "service/reader/reminders/exceptions.hpp"
#include "service/reader/reminders/flashes.hpp"
#include "service/reader/reminders/left_lines.hpp"
#include "service/reader/reminders/left_out.hpp"
#include "service/reader/reminders/likely_texts.hpp"
#include "service/reader/reminders/negations.hpp"
#include "service/reader/reminders/reminder_answer.hpp"
#include "service/reader/reminders/reminder_reader.hpp"
#include "service/reader/reminders/reminder_words.hpp"
#include "service/reader/reminders/text_edges.hpp"

namespace tarnivel::reader {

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

// "When their jungler shows, tell me | where he is": his own question is no answer to him.
bool is_mere_question(std::string_view text, const std::vector<Word>& words) {
    const auto is_said = [&](Words groups, bool is_among) {
        return std::ranges::any_of(
            words, [&](const Word& word) { return begins_in(text, word) && means_any(word, groups) == is_among; });
    };
    return is_said({"question"}, true) &&
           !is_said({"question", "him", "role", "champion", "copula", "fill", "particle"}, false);
}

// "先锋刷了告诉我，我好 | 往上看一眼": what he needs it for. Of somebody who comes he had better hear that.
std::string_view without_purpose(std::string_view text, std::string_view kind, const std::vector<Word>& words) {
    constexpr std::string_view so = "好";
    const auto first = std::ranges::find_if(words, [&](const Word& word) { return begins_in(text, word); });
    const auto is_said = [&](std::ptrdiff_t before, auto is_such) {
        return first - words.begin() >= before && is_such(*(first - before));
    };
    const auto is_me = [](const Word& word) { return word.text == "我"; };  // "提醒我 | 好好补" is none
    // "复活前五秒叫我，我要 | 看手机", "我想 | 笑": that is what he does meanwhile, or why.
    const bool is_private =
        std::ranges::any_of(Words{"手机", "厕所", "烟", "杯水", "倒水", "外卖", "快递", "电话", "视频"},
                            [&](std::string_view thing) { return text.contains(thing); });
    const auto says_why = [&](const Word& word) {
        return word.text.ends_with("想") || (is_private && one_of(word.text, {"要", "去", "先", "在", "我要", "我先"}));
    };
    const bool is_meanwhile = (is_said(1, says_why) && ((first - 1)->text.starts_with("我") || is_said(2, is_me))) ||
                              (is_private && is_said(1, is_me));
    if (is_meanwhile) return {};
    std::string_view deed = text;
    if (first != words.end() && is_me(*first) && deed.substr(first->text.size()).starts_with(so))
        deed.remove_prefix(first->text.size() + so.size());
    else if (is_said(1, is_me) && deed.starts_with(so))
        deed.remove_prefix(so.size());
    else if (!is_said(1, [&](const Word& word) { return word.text == so; }) || !is_said(2, is_me))
        return text;
    return one_of(kind, {"ally_place", "jungler_seen", "comes", "cant"}) ? std::string_view() : deed;
}

// "助攻十个了就说 | 辛苦了": that he wants to hear as it stands.
bool follows_say(std::string_view text, const std::vector<Word>& words) {
    const auto first = std::ranges::find_if(words, [&](const Word& word) { return begins_in(text, word); });
    return first != words.begin() && first != words.end() && one_of(ascii_lower((first - 1)->text), {"说", "say"});
}

// "Right away", "叮一下": how and how soon, and nothing to say
bool is_idle(std::string_view text) {
    const auto idle = split(text_of(reminder_table()["idle"]), ',');
    const std::string said = ascii_lower(text);
    return std::ranges::any_of(idle, [&](std::string_view each) { return trim(each) == said; });
}

// "Then", "about it": he said what he wants to hear elsewhere.
bool says_nothing(std::string_view text, std::string_view kind, const std::vector<Word>& words) {
    // "Where's jungler, every 30 seconds": that he wants to ask himself.
    const bool is_mere_time =
        is_ascii(text) && std::ranges::all_of(words, [&](const Word& word) {  // "… tell me | in 5"
            return !begins_in(text, word) || means_any(word, {"time", "number", "in", "stop", "please"});
        });
    // "Tell me | whenever I level up"
    const std::string said = replace_all(ascii_lower(text), "'", "");
    const auto parts = split_white_space(said);
    if (one_of(said, {"its ok", "its okay", "its alright", "thats ok", "thats okay"})) return false;  // a comfort
    const bool is_state =
        parts.size() > 1 && parts[0] == "when" &&
        one_of(parts[1], {"it", "its", "he", "hes", "she", "shes", "they", "theyre", "i", "im", "ive", "ill"});
    const bool is_when = (kind != "every" && is_state) || ascii_lower(text).starts_with("whenever ") ||
                         ascii_lower(text).starts_with("every time ") || ascii_lower(text).starts_with("because ") ||
                         ascii_lower(text).starts_with("since ");
    const bool is_price = kind == "gold" && ascii_lower(text).starts_with("for ");  // "2900 | for Deathcap"
    // "炮车来了喊我 | 老是漏", but "I keep forgetting wards, remind me"
    const auto begin = std::ranges::find_if(words, [&](const Word& word) { return begins_in(text, word); });
    // "Call me when minions spawn, | i tab out to youtube"
    const bool is_aside =
        begin != words.begin() && begin != words.end() && ascii_equal(begin->text, "i") && (begin - 1)->as("stop");
    const bool is_complaint = (is_aside || is_excuse(text)) && std::ranges::any_of(words, [&](const Word& word) {
                                  return word.as("ask") && word.text.data() < text.data();
                              });
    // "70 cs by 10 minutes, | check": he wants to know how it stands.
    const bool is_check = one_of(kind, {"cs_below", "at_time", several}) &&
                          one_of(said, {"check", "check me", "check on me", "check it", "check that", "看看", "看一下",
                                        "检查", "检查一下"});
    return is_mere_time || is_when || is_check || is_price || is_complaint ||
           (kind != "every" && is_mere_question(text, words)) || is_idle(text) ||
           std::ranges::none_of(words, [&](const Word& word) {
               return begins_in(text, word) &&
                      ((follows_say(text, words) && word.as("polite")) || word.meanings.empty() ||
                       !means_any(word, {"then", "him", "told", "joint", "stop", "polite", "clause", "self", "ask",
                                         "particle"}));
           });
}

// "Tell me when we should | stop splitting, | so 40 seconds before Baron": the moment follows.
std::string_view deed_that_is_due(const std::vector<Word>& words, const LeftOut& left) {
    const auto ask = std::ranges::find_if(words, [](const Word& word) { return word.as("ask") != nullptr; });
    if (words.end() - ask < 5 || !ascii_equal(ask[1].text, "when")) return {};
    const bool is_i = one_of(ascii_lower(ask[2].text), {"i should", "i need to", "i have to"}),
               is_we = ascii_equal(ask[2].text, "we") && ascii_equal(ask[3].text, "should");
    const auto begin = ask + (is_we ? 4 : 3);
    const auto end = std::find_if(begin, words.end(), [](const Word& word) { return word.as("stop") != nullptr; });
    const auto is_held = [&](const Word& word) { return left.holds(word.text); };
    // "Ward for dragon, | a minute before"
    const bool is_told_after = std::any_of(end, words.end(), is_held) && begin != words.end() && !is_held(*begin);
    const bool is_moment = !is_told_after && std::any_of(begin, end, is_held);
    if ((!is_i && !is_we) || begin == end || end == words.end() || is_moment) return {};
    return {begin->text.data(), (end - 1)->text.end()};
}

// "When Shen is 6 warn me about | his ult"
std::string danger_named(const std::vector<Word>& words, const LeftOut& left) {
    const auto warns = [](const Word& word) {
        return word.as("ask") && one_of(ascii_lower(word.text), {"warn me", "warn us", "alert me", "warn"});
    };
    const auto ask = std::ranges::find_if(words, warns);
    if (words.end() - ask < 3 || !ascii_equal(ask[1].text, "about")) return "";
    const auto begin = ask + 2, end = std::find_if(begin, words.end(), [](const Word&word) {
                                    return means_any(word, {"stop", "clause", "ask", "before", "after", "time"});
                                });
    const auto says_more = [&](const Word& word) {
        return !left.holds(word.text) && !means_any(word, {"fill", "him"});
    };
    const bool names_owner = begin != end && one_of(ascii_lower(begin->text), {"his", "her", "their"});
    if (std::none_of(begin + (names_owner ? 1 : 0), end, says_more) || begin->as("no") || begin->text.ends_with("ing"))
        return "";
    const auto champion = std::find_if(words.begin(), ask, [](const Word& word) { return word.as("champion"); });
    const bool is_his = champion != ask && names_owner;
    const char* named = is_his ? begin[1].text.data() : begin->text.data();
    return fmt::format("Watch out for {}{}", is_his ? capitalized(plain_name(*champion)) + "'s " : "",
                       between(named, end[-1].text.end()));
}

// "Don't fight | before dragon": that is when he wants to hear it.
bool is_monster_near(const Word& before, const std::vector<Word>& when) {
    return std::ranges::any_of(
        when, [&](const Word& word) { return word.as("objective") && word.text.data() > before.text.data(); });
}

// "No recall till I have 1300 gold, tell me then", "stay home unless I have 1300": what holds until then is no longer
// so when it comes.
bool holds_until(const Reading& reading, std::string_view text, const std::vector<Word>& words) {
    // These are watched as long as they last.
    if (text.empty() || one_of(reading.kind, {"before_level", "until_time", "every", several})) return false;
    if (reading.conditions.refusal.empty() && is_excepted(reading.conditions.left_out, words)) return true;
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
               one_of(word.text, {"超过", "超过了", "已经", "连续", "持续", "你", "你就", "就", "且"}) ||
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

// "If | nobody wards drake | tell me a minute before it"
std::string ask_whether_nobody(std::string_view kind, const std::vector<Word>& words) {
    if (!one_of(kind, {"at_time", "spawns_soon", "every", "recall"})) return "";
    const auto no =
        std::ranges::find_if(words, [](const Word& word) { return word.as("nobody") || word.text == "没人"; });
    const auto end = std::find_if(no, words.end(), [](const Word& word) {
        return means_any(word, {"ask", "then", "stop", "time", "clause"}) ||
               one_of(ascii_lower(word.text), {"by", "at"});
    });
    const bool has_deed = std::any_of(no, end, [](const Word& word) { return means_any(word, {"do", "buy", "ward"}); });
    if (end - no < 2 || !has_deed) return "";
    return fmt::format("{}{}", between(no->text.data(), (end - 1)->text.end()), is_ascii(no->text) ? "?" : "？");
}

// "对面辅助不在线上了提醒我，他可能 | 去游走了": who, and that it's a guess
std::string with_its_subject(std::string_view text, const std::vector<Word>& words) {
    std::string_view before(words.front().text.data(), text.data());
    constexpr std::string_view guesses[] = {"可能", "应该", "估计", "肯定", "说不定", "大概", "没准"};
    const auto guess = std::ranges::find_if(guesses, [&](std::string_view each) { return before.ends_with(each); });
    if (guess == std::end(guesses)) return std::string(text);
    before.remove_suffix(guess->size());
    const bool is_he = before.ends_with("他") || before.ends_with("她");
    const auto who = std::find_if(words.rbegin(), words.rend(), [&](const Word& word) {
        return word.text.end() <= before.end() && means_any(word, {"champion", "role"});
    });
    return fmt::format("{}{}{}", is_he && who != words.rend() ? who->text : "", *guess, text);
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

// "Tell me when my opponent leaves the lane to | recall": what he does, and nothing to do
bool is_others_purpose(std::string_view text, const std::vector<Word>& words) {
    const auto first = std::ranges::find_if(words, [&](const Word& word) { return begins_in(text, word); });
    if (first == words.end() || first - words.begin() < 4 || !ascii_equal((first - 1)->text, "to") ||
        !one_of(ascii_lower(text),
                {"recall", "back", "base", "gank", "gank me", "roam", "help", "shop", "buy", "heal"}))
        return false;
    auto clause = first - 1;
    while (clause != words.begin() && !means_any(*clause, {"stop", "clause", "ask"})) --clause;
    const bool is_asked = clause != words.begin() && clause->as("clause") && (clause - 1)->as("ask");
    return is_asked && std::any_of(clause + 1, first, [](const Word& word) {
               return means_any(word, {"leave", "go"}) && ascii_lower(word.text).ends_with("s");
           });
}

bool is_thing(const Word& word) {
    return means_any(word, {"item", "category", "potion", "ward", "objective", "cannon", "wave"}) && !word.as("buy") &&
           !ascii_lower(word.text).starts_with("trinket");  // a ward is placed, and not what holds it
}

std::string_view last_word_of(std::string_view text) { return text.substr(text.rfind(' ') + 1); }

// "Take | it | easy", "call it": what these mean is nothing that he names elsewhere.
bool stands_for_thing(std::string_view deed, const Word& pronoun, std::string_view rest) {
    const std::string said = ascii_lower(pronoun.text), next = ascii_lower(trim(rest).substr(0, trim(rest).find(' ')));
    if (!one_of(said, {"some", "it", "one", "them"})) return false;
    // "Drink some | water", "take one | wave" say themselves what is meant.
    if (one_of(said, {"some", "one"}) && !next.empty() &&
        !one_of(next, {"if", "when", "then", "and", "now", "too", "at", "in", "from", "before", "after"}))
        return false;
    // "Go with them": people
    if (said == "them" && one_of(deed, {"kill", "fight", "for", "with", "around", "near", "to", "catch"})) return false;
    return one_of(deed, {"buy",    "get",     "sell",  "use",    "finish", "build", "grab",    "place",   "put",
                         "for",    "take",    "kill",  "start",  "ward",   "ping",  "smite",   "fight",   "steal",
                         "secure", "miss",    "drop",  "freeze", "crash",  "catch", "collect", "with",    "around",
                         "near",   "contest", "clear", "to",     "do",     "pop",   "drink",   "stretch", "feed"}) &&
           !one_of(next, {"easy", "slow", "slowly", "safe", "together", "seriously", "all", "again"});
}

// "A bush by the wave: ward it" doesn't mean the wave.
bool can_be_done_to(std::string_view deed, const Word& thing) {
    if (one_of(deed, {"ward", "smite", "contest", "steal", "secure", "start", "ping"})) return thing.as("objective");
    return !one_of(deed, {"freeze", "crash", "catch", "collect"}) || means_any(thing, {"wave", "cannon"});
}

// "My wrist hurts, so tell me to | stretch it": something that has nothing to do with the match
std::string_view own_thing_before(std::string_view text, const std::vector<Word>& words) {
    for (std::size_t at = 1; at < words.size() && words[at].text.data() < text.data(); ++at) {
        const std::string_view article = last_word_of(words[at - 1].text);
        if (words[at].meanings.empty() && one_of(ascii_lower(article), {"my", "the"}))
            return {article.data(), words[at].text.end()};
    }
    return {};
}

// "The wave", "a ward" for one of "two wards"
std::string name_of(const Word& thing, std::string_view pronoun) {
    const std::string name(means_any(thing, {"item", "category"}) ? thing.text : plain_name(thing));
    if (means_any(thing, {"ward", "potion"}) && ascii_equal(pronoun, "one"))
        return fmt::format("a {}", name.ends_with('s') ? name.substr(0, name.size() - 1) : name);
    const bool has_article = one_of(ascii_lower(name.substr(0, name.find(' '))), {"the", "my", "a", "their"});
    return means_any(thing, {"wave", "cannon"}) && !has_article ? fmt::format("the {}", name) : name;
}

std::string_view lane_of(const Word& word) {
    if (const Meaning* lane = word.as("lane"); lane && lane->value != "self") return lane->value;
    const Meaning* role = word.as("role");
    if (!role || role->value == "JUNGLE") return {};
    return role->value == "TOP" ? "top" : role->value == "MID" ? "mid" : "bot";
}

// "I always forget boots, so … remind me to | buy some if I don't have any", "够买无尽了喊我 | 买", "if top is 0/4 tell
// me to | stop ganking there": what he has named elsewhere, and wouldn't think of in the middle of a fight
std::string with_its_name(std::string_view text, const std::vector<Word>& words) {
    const auto first = std::ranges::find_if(words, [&](const Word& word) { return begins_in(text, word); });
    const auto end = std::find_if(first, words.end(), [&](const Word& word) { return !begins_in(text, word); });
    const auto before = std::make_reverse_iterator(first);
    if (one_of(text, {"买", "出", "做", "合", "用"})) {
        const auto known = std::find_if(before, words.rend(), is_thing);
        return known == words.rend() ? std::string(text) : fmt::format("{}{}", text, known->text);
    }
    for (auto word = first; is_ascii(text) && word != end; ++word) {
        if (word == first) continue;
        const std::string deed = ascii_lower(last_word_of((word - 1)->text));
        const std::string_view rest = between(word->text.end(), text.end());
        std::string name;
        if (one_of(ascii_lower(word->text), {"there", "here"}) && trim(rest).empty() && deed.ends_with("ing")) {
            const auto lane =
                std::find_if(before, words.rend(), [](const Word& each) { return !lane_of(each).empty(); });
            if (lane != words.rend()) name = lane_of(*lane);
        } else if (stands_for_thing(deed, *word, rest) && std::none_of(first, word - 1, is_thing)) {
            const auto is_meant = [&](const Word& each) { return is_thing(each) && can_be_done_to(deed, each); };
            const auto known = std::find_if(before, words.rend(), is_meant);  // the last that he has named
            const auto later = std::find_if(end, words.end(), is_meant);
            const bool is_chore = one_of(deed, {"stretch", "feed", "get", "grab", "drink", "do"});
            name = known != words.rend()  ? name_of(*known, word->text)
                   : later != words.end() ? name_of(*later, word->text)
                   : is_chore             ? std::string(own_thing_before(text, words))
                                          : "";
        }
        if (name.empty()) continue;
        // "Buy some | if I don't have any"
        const auto condition = std::find_if(word, end, [](const Word& each) { return ascii_equal(each.text, "if"); });
        const char* last = condition != end ? condition->text.data() : text.end();
        return fmt::format("{}{}{}", between(text.data(), word->text.data()), name,
                           trim_end(between(word->text.end(), last)));
    }
    return std::string(text);
}

// "问问我要 | 不要去下路": cut there, the question would forbid what it asks about.
std::string_view with_whole_choice(std::string_view text, std::string_view said) {
    constexpr std::string_view no = "不";
    if (!text.starts_with(no) || text.data() < said.data() + no.size()) return text;
    const std::string_view before(text.data() - no.size(), text.data());
    return text.substr(no.size()).starts_with(before) ? std::string_view(before.data(), text.end()) : text;
}

// "插", "回": one character is too short for the ear. "小龙刷了叫我 | 去", "先锋快过期了提醒我 | 放"
std::string spoken_whole(std::string text, const std::vector<Word>& words) {
    const auto last_named = [&](std::string_view group) -> std::string_view {
        const auto found = std::find_if(words.rbegin(), words.rend(), [&](const Word& word) { return word.as(group); });
        return found == words.rend() ? std::string_view() : found->text;
    };
    const std::string_view monster = last_named("objective"), wave = last_named("wave"), cannon = last_named("cannon");
    if (!monster.empty() && one_of(text, {"去", "过去"})) return fmt::format("去{}那边", monster);
    if (!monster.empty() && one_of(text, {"放", "打", "拿", "抢", "控", "偷", "开"}))
        return fmt::format("{}{}", text, monster);
    if (!cannon.empty() && text == "吃") return fmt::format("{}{}", text, cannon);
    if (!last_named("potion").empty() && one_of(text, {"吃", "喝", "用", "嗑"}))
        return fmt::format("{}{}", text, last_named("potion"));
    if (!wave.empty() && one_of(text, {"推", "清", "收", "吃"})) return fmt::format("{}{}", text, wave);
    const Json& whole = reminder_table()["whole"][text];
    return whole.is_text() ? std::string(text_of(whole)) : text;
}

// "提醒我 | 小鱼人能躲我大": a habit is all that he says after the request.
std::string_view whole_habit(std::string_view text, const std::vector<Word>& words) {
    const auto asks = [](const Word& word) { return word.as("ask") != nullptr; };
    const auto begin = std::ranges::find_if_not(words, [](const Word& word) {
        return means_any(word, {"ask", "told", "please", "polite"});
    });
    const bool is_plain = !words.empty() && asks(words.front()) && std::ranges::count_if(words, asks) == 1 &&
                          !says_any(words, {"stop", "then", "forbid"});
    return is_plain && begin != words.end() && begin->text.data() < text.data() && !is_ascii(text)
               ? between(begin->text.data(), text.end())
               : text;
}

// "对面有人超神了提醒我离 | 他 | 远点": the match tells who it is.
std::string with_player(std::string text, const Json& phrases) {
    if (phrases.size() != 1 || !text_of(phrases[0]).contains("敌方任意英雄")) return text;
    for (const std::string_view him : {"他", "她"}) {
        const std::size_t at = text.find(him);
        if (at == text.npos || text.substr(at + him.size()).starts_with("们") || text.substr(0, at).ends_with("其"))
            continue;
        return text.replace(at, him.size(), "{champion}");
    }
    return text;
}

// "没 | 推线别游走": a habit begins with what has to be there first.
std::string_view with_what_lacks(std::string_view text, const std::vector<Word>& words) {
    if (text.empty() || is_ascii(text)) return text;
    const auto before = std::ranges::find_if(words, [&](const Word& word) { return word.text.end() == text.data(); });
    return before != words.end() && one_of(before->text, {"没", "没有", "无"})
               ? between(before->text.data(), text.end())
               : text;
}

// "If they roam, | warn | mid", "提醒 | 中路": that he has to do himself.
std::string_view with_its_order(std::string_view text, const std::vector<Word>& words) {
    const auto named = std::ranges::find_if(words, [&](const Word& word) { return begins_in(text, word); });
    if (named == words.begin() || named == words.end() || named->text.end() != text.end() ||
        !means_any(*named, {"role", "lane"}))
        return text;
    const Word& order = *(named - 1);
    return one_of(ascii_lower(order.text), {"warn", "ping", "tell", "alert", "提醒", "告诉", "通知"})
               ? between(order.text.data(), text.end())
               : text;
}

// "Say nexus or baron, | pick for me", "all in, | count the minions for me": that is asked of the program.
std::string_view without_favour(std::string_view text) {
    const std::size_t comma = text.rfind(',');
    return comma != text.npos && comma > 0 && ascii_lower(text).ends_with(" for me") ? text.substr(0, comma) : text;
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
    if (!reading.text.empty() && reading.text == quoted_in(words))
        return {std::string(reading.text), reading.text, true};
    std::string_view heard = with_whole_choice(reading.text, said);
    if (constexpr std::string_view about = "about "; ascii_lower(heard).starts_with(about))
        heard.remove_prefix(about.size());  // "remind me | about the dragon"
    if (!heard.empty() && !is_ascii(heard)) heard = without_purpose(heard, reading.kind, words);
    if (reading.kind == "every") heard = with_what_lacks(heard, words);
    heard = with_its_order(heard, words);
    if (says_nothing(heard, reading.kind, words) || is_threat(heard, words) || holds_until(reading, heard, words) ||
        is_excepted(heard, words) || is_others_purpose(heard, whole) ||
        (reading.conditions.refusal == "unseen" && belongs_to_moment(heard, whole)))
        heard = {};
    if (heard.empty() && reading.conditions.refusal.empty())
        heard = deed_that_is_due(words, reading.conditions.left_out);
    const auto fact = fact_asked(reading.kind, heard, whole, language);
    if (fact && !fact->is_usual)
        return {fact->text, heard, !fact->text.empty(), fact->why, fact->text.empty() ? "fixed_words" : ""};
    const bool is_back_by_then = one_of(why, {"from_now", "flash_back"}) && is_spent_flash(heard, whole);
    if (fact || is_back_by_then) heard = {};
    const auto line = line_left_to_program(said, reading.kind);
    const bool is_left = line && is_left_to_program(heard, *line, whole);
    if (std::string danger = danger_named(whole, reading.conditions.left_out); !danger.empty())
        return {std::move(danger), heard, true};
    if (std::string deed = forbidden_deed(whole); !deed.empty()) return {std::move(deed), heard, true};
    if (std::string deed = broken_habit(said); !deed.empty()) return {std::move(deed), heard, true};
    if (!heard.empty() && !is_left) {
        const bool is_habit = reading.kind == "every" && !reading.conditions.missing.empty();
        const std::string_view clean = without_favour(with_clean_edges(heard, whole, reading.conditions.left_out)),
                               his = is_habit ? whole_habit(clean, whole) : clean;
        if (follows_say(his, whole)) return {with_its_name(his, whole), heard, true};
        if (const std::string_view deed = left_undone(his, whole); !deed.empty())
            return {with_its_name(deed, whole), heard, true};
        std::string text = with_its_no(whole, his);
        if (text == his) text = with_its_subject(his, whole);
        text = text == his ? with_its_name(his, whole) : without_undone(std::move(text), said);
        if (text == his) text = without_undone(std::move(text), said);
        if (!text.empty())
            return {with_player(spoken_whole(std::move(text), whole), reading.conditions.phrases), heard, true};
    }
    const bool asks_whether =
        (reading.kind == "gold" && language == "zh" && says_any(words, {"negation"})) ||
        one_of(why, {"not_done", "since_last"}) || (line && line->is_scolding && reading.kind != "cs_below") ||
        (one_of(reading.kind, {"at_time", "every"}) && !reading.conditions.left_out.words.empty());
    if (asks_whether)
        if (std::string asked = ask_whether_done(words, language); !asked.empty())
            return {std::move(asked), heard, true};
    if (std::string asked = ask_whether_nobody(reading.kind, whole);
        !asked.empty() && reading.conditions.refusal.empty())
        return {std::move(asked), heard, true};
    if (is_left && !line->text.empty() && reading.conditions.refusal.empty()) return {line->text, heard, true};
    const std::string_view untold = fact ? fact->why : "";  // "tell me who killed him"
    const bool is_flash_back = is_back_by_then && why == "from_now";
    std::string near = near_text(is_flash_back ? "flash_again" : why, words, language);
    if (is_flash_back && near.empty()) near = near_text("own_flash", words, language);
    const bool is_near = !near.empty();
    return {std::move(near), heard, is_near, untold};
}

}
