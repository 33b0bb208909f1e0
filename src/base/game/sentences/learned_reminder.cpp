#include "base/game/sentences/learned_reminder.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "base/game/sentences/agreement.hpp"
#include "base/game/sentences/distinctions.hpp"
#include "base/game/sentences/exceptions.hpp"
#include "base/game/sentences/fitting_kind.hpp"
#include "base/game/sentences/learned_meanings.hpp"
#include "base/game/sentences/left_out.hpp"
#include "base/game/sentences/people.hpp"
#include "base/game/sentences/sentence_traits.hpp"
#include "base/game/sentences/slots.hpp"

namespace tarnivel::sentences {

namespace {

using Sentence = std::span<const Word>;

// Nothing can be made of less likely ones.
constexpr double least_likely = 0.01;

struct Chances {
    std::span<const std::string> kinds;
    std::vector<double> each;
};
Chances chances_of(std::span<const std::uint32_t> traits) {
    static const LearnedMeanings learned(resource("service/reminder_moments.learned"));
    return {learned.values("moment"), learned.chances("moment", traits)};
}

// "Remind me to ward", "提醒我别漏炮车": he says no moment, so it goes with what he wants to do.
std::string_view moment_of_deed(std::string_view text, Sentence sentence) {
    const auto says_when = [&](const Word& word) {
        return !begins_in(text, word) && !means_any(word, {"ask", "forbid", "joint", "told", "please", "polite", "stop",
                                                           "particle", "self", "fill", "then"});
    };
    // "Remind me to buy boots, | I always forget"
    const auto may_say_when = [&](const Word& word) {
        const bool is_before = word.text.data() < text.data();
        return says_when(word) &&
               (is_before || tells_when(word) || is_amount(word) ||
                means_any(word, {"when", "clause", "whenever", "every", "after", "before", "until", "often", "a_while",
                                 "champion", "role", "objective", "start", "end", "plates", "back", "fight"}));
    };
    if (text.empty() || !says_any(sentence, {"ask", "forbid"}) || says_any(sentence, {"when_to"}) ||
        std::ranges::any_of(sentence, may_say_when))
        return {};
    const bool has_talk = std::ranges::any_of(sentence, says_when);
    std::vector<Word> deed;
    std::ranges::copy_if(sentence, std::back_inserter(deed), [&](const Word& word) { return begins_in(text, word); });
    for (const Json& usual : reminder_table()["deeds"].items())
        if (!(has_talk && usual["alone"].as_bool() == true) && says_all(read_slots(usual["says"]), deed) &&
            !says_one(read_slots(usual["unless"]), deed))
            return text_of(usual["kind"]);
    return has_talk ? "" : "every";
}

// "Fewer than five deaths. When I hit | four, remind me": the same is counted, and the first was what he hopes for.
void count_the_same(std::vector<Word>& words) {
    constexpr std::string_view counted[] = {"deaths", "kills", "assists"},
                               reached[] = {"hit", "i hit", "reach", "get to", "到", "到了"};
    Word* first = nullptr;
    for (std::size_t at = 1; at < words.size(); ++at) {
        Word& word = words[at];
        const Meaning* small = word.as("small");
        for (const std::string_view group : counted) {
            const Meaning* amount = word.as(group);
            if (amount && parse_f64(amount->value)) first = &word;
            const bool is_again = first && first != &word && small && first->as(group) &&
                                  std::ranges::find(reached, ascii_lower(words[at - 1].text)) != std::end(reached) &&
                                  parse_f64(small->value) <= parse_f64(first->as(group)->value);
            if (!is_again) continue;
            word.meanings = {{std::string(group), std::string(small->value)}};
            first->meanings = {{"fill", ""}};
            return;
        }
    }
}

// "When I've got | Orianna", "if we have a | Malphite", "with a | Blitzcrank | on my team", "队里有 | 机器人": somebody
// of his own side
bool is_on_his_side(const std::vector<Word>& words, std::size_t champion) {
    const auto is_one = [&](std::size_t at, Words texts) {
        return at < words.size() && one_of(ascii_lower(words[at].text), texts);
    };
    if (is_one(champion + 1, {"on my team", "on our team", "in my team", "on my side"})) return true;
    if (is_one(champion + 1, {"on", "in"}) && champion + 2 < words.size()) {
        const Meaning* side = words[champion + 2].as("side");
        const std::string team = ascii_lower(words[champion + 2].text);
        if ((side && side->value != "enemy" && team.ends_with("team")) || one_of(team, {"my side", "my team"}))
            return true;
    }
    std::size_t verb = champion;
    while (verb > 0 && is_one(verb - 1, {"a", "an", "the", "个", "一个", "到", "了"})) --verb;
    if (verb < 2) return false;
    const Word &deed = words[verb - 1], &who = words[verb - 2];
    // "My support | is | Lulu", "我家辅助 | 是 | 璐璐"
    const bool is_mate =
        who.as("role") && verb > 2 &&
        (words[verb - 3].as("self") || (words[verb - 3].as("side") && words[verb - 3].as("side")->value != "enemy"));
    if (is_mate && one_of(ascii_lower(deed.text), {"is", "是"})) return true;
    const bool is_we = means_any(who, {"self", "we"}) || one_of(who.text, {"队里", "我方", "我队", "我们队"}) ||
                       (who.as("side") && who.as("side")->value != "enemy");
    return is_we && one_of(ascii_lower(deed.text), {"got", "get", "have", "on", "pick", "picked", "'ve got", "有",
                                                    "有个", "拿", "拿到", "选", "选了", "选到", "抢到", "带"});
}

// "I'm the ADC, …" tells who he is, "when I'm top" when it shall come.
void mark_as_own_role(std::vector<Word>& words, std::size_t at) {
    const auto begins =
        std::find_if(words.rend() - static_cast<std::ptrdiff_t>(at), words.rend(), [](const Word& word) {
            return means_any(word, {"stop", "ask", "clause"}) && !ascii_equal(word.text, "as");
        });
    const bool is_condition = (begins != words.rend() && begins->as("clause")) ||
                              (at + 1 < words.size() && one_of(words[at + 1].text, {"的时候", "的话", "时"}));
    words[at].meanings = {{"fill", ""}};
    if (is_condition) words[at].meanings.push_back({"own_role", ""});
    // "4 of them are bot and I'm | top": where he is
    const std::string said = ascii_lower(words[at].text);
    const bool names_other_lane = std::ranges::any_of(words, [&](const Word& word) {
        return &word != &words[at] && means_any(word, {"lane", "place"});
    });
    if (names_other_lane && one_of(said, {"top", "bot"})) words[at].plain.push_back({"own_half", said});
}

// "When I'm | Sivir": he plays her, and nobody does anything.
void mark_own_champion(std::vector<Word>& words) {
    for (std::size_t at = 0; at < words.size(); ++at) {
        // "I'm | adc", "when I'm the | support": his role, and nobody else
        const std::size_t article = at > 1 && one_of(ascii_lower(words[at - 1].text), {"the", "a"}) ? 1 : 0;
        if (at > article && words[at].as("role") &&
            (one_of(ascii_lower(words[at - article - 1].text), {"im", "i'm", "i am", "as", "playing", "i play"}) ||
             (at > article + 1 && ascii_equal(words[at - article - 1].text, "play") &&
              words[at - article - 2].as("self"))))
            mark_as_own_role(words, at);
        const Meaning* champion = words[at].as("champion");
        const std::string before = at > 0 ? ascii_lower(words[at - 1].text) : "",
                          after = at + 1 < words.size() ? ascii_lower(words[at + 1].text) : "";
        const bool is_own =
            (one_of(before, {"拿", "选"}) && at > 1 && words[at - 2].text == "我") ||
            one_of(before, {"玩", "我玩", "我", "用", "as", "play", "playing", "main", "im", "i'm", "i am"}) ||
            (before == "on" && at > 2 && one_of(ascii_lower(words[at - 2].text), {"im", "i'm", "i am"}) &&
             words[at - 3].as("clause")) ||
            one_of(after, {"玩家", "game", "main"});
        // "我妹 | 玩琴女"
        const bool is_somebodys =
            at > 1 && words[at - 2].meanings.empty() && !is_set_apart(words[at - 2], words[at - 1]);
        if (champion && is_on_his_side(words, at))
            words[at].meanings = {{"own_champion", champion->value}, {"in_team", ""}};
        else if (champion && is_own && !is_somebodys)
            words[at].meanings = {{"own_champion", champion->value}};
    }
}

// "我打野，| 我打辅助的话": which role he plays, and nobody does anything.
void mark_own_role(std::vector<Word>& words) {
    for (std::size_t at = 1; at < words.size(); ++at) {
        const Word* next = at + 1 < words.size() ? &words[at + 1] : nullptr;
        const bool ends = !next || is_set_apart(words[at], *next) ||
                          means_any(*next, {"stop", "ask", "time", "moment"}) ||
                          one_of(next->text, {"的时候", "的话", "时"});
        const bool is_played = one_of(words[at - 1].text, {"玩", "打", "我玩", "我打", "是"}) &&
                               (words[at - 1].text.starts_with("我") || (at > 1 && words[at - 2].text == "我"));
        if (!words[at].as("role") || is_ascii(words[at - 1].text) || !ends ||
            !(is_played || words[at - 1].text == "我"))
            continue;
        mark_as_own_role(words, at);
        words[at - 1].meanings = {{"fill", ""}};
    }
}

// "When | one of them | dies": of whom he hasn't spoken, that is an enemy.
void name_enemies(std::vector<Word>& words) {
    for (Word& word : words) {
        if (means_any(word, {"champion", "role", "objective", "item", "potion", "ward", "structure"})) return;
        if (one_of(ascii_lower(word.text), {"one of them", "any of them"})) word.meanings = {{"side", "enemy"}};
    }
}

// "队里有人三杀了", "if anyone in my team …": somebody of that side
void name_team(std::vector<Word>& words) {
    for (std::size_t at = 0; at + 1 < words.size(); ++at) {
        const bool is_inside = one_of(words[at + 1].text, {"里", "里面"}),
                   is_team = one_of(words[at].text, {"队", "队伍", "团队"});
        if (is_inside && (is_team || (words[at].as("side") && words[at].text.ends_with("队")))) {
            if (is_team) words[at].meanings = {{"side", "my"}};
            join_words(words, at, at + 1, words[at].meanings);
            if (is_team && at > 0 && words[at - 1].as("side"))  // "对面 | 队里"
                join_words(words, at - 1, at, words[at - 1].meanings);
            continue;
        }
        if (!words[at].as("anyone") || !one_of(ascii_lower(words[at + 1].text), {"in", "on", "from"})) continue;
        const std::size_t team = at + 2 < words.size() && ascii_equal(words[at + 2].text, "the") ? at + 3 : at + 2;
        if (team >= words.size() || !words[team].as("side") || !ascii_lower(words[team].text).ends_with("team"))
            continue;
        join_words(words, at, team, words[team].meanings);
    }
}

// "他 | 打不过 | 我", "he | can't beat | me": then he himself is the stronger one.
void tell_who_is_stronger(std::vector<Word>& words) {
    for (std::size_t at = 1; at + 1 < words.size(); ++at) {
        const Meaning* strong = words[at].as("strong");
        const bool is_his = means_any(words[at - 1], {"him", "opponent", "role", "champion"}) ||
                            (words[at - 1].as("side") && words[at - 1].as("side")->value == "enemy");
        if (strong && is_his && one_of(ascii_lower(words[at + 1].text), {"me", "我"}))
            words[at].meanings = {{"strong", strong->value == "打不过" ? "能打过" : "打不过"}};
    }
}

// "残血的 | 时候": it is said of himself, or of whoever stands before it, and not of some enemy.
void tell_low_from_prey(std::vector<Word>& words) {
    for (std::size_t at = 0; at + 1 < words.size(); ++at)
        if (words[at].text == "残血的" && one_of(words[at + 1].text, {"时候", "时侯", "时", "话"}))
            words[at].meanings = {{"low", "low"}, {"hurt", "血量"}};
}

// "不要一个人去上路，| 会 | 死 | 的", "stay back | or you die": what comes of it, and no moment
void forget_consequences(std::vector<Word>& words) {
    for (std::size_t at = 1; at < words.size(); ++at) {
        if (!words[at].as("die")) continue;
        const std::string before = ascii_lower(words[at - 1].text);
        const bool ends = at + 1 == words.size() || words[at + 1].as("stop"),
                   ends_so =
                       !ends && words[at + 1].text == "的" && (at + 2 == words.size() || words[at + 2].as("stop"));
        const bool is_threat = at > 1 && one_of(ascii_lower(words[at - 2].text), {"or", "otherwise", "不然", "否则"});
        if ((before == "会" && (ends || ends_so)) ||
            (ends && is_threat && one_of(before, {"you", "i", "会", "you'll", "i'll"})))
            words[at].meanings = {{"fill", ""}};
    }
}

// "But | only | if I'm low", "只有 | 大龙在 | 才 | 喊集合": each reminder comes only then.
void forget_only(std::vector<Word>& words) {
    const auto is_only = [](const Word& word) { return one_of(ascii_lower(word.text), {"only", "just"}); };
    for (std::size_t at = 0; at + 1 < words.size(); ++at) {
        if (!is_only(words[at]) || !words[at + 1].as("clause")) continue;
        const bool has_but = at > 0 && one_of(ascii_lower(words[at - 1].text), {"but", "and"});
        const auto place = words.begin() + static_cast<std::ptrdiff_t>(at);
        words.erase(place - (has_but ? 1 : 0), place + 1);
        return;
    }
    const auto then = std::ranges::find_if(words, [](const Word& word) {
        return one_of(word.text, {"才", "的时候", "时候", "时"});
    });
    const auto only = std::find_if(words.begin(), then, [](const Word& word) {
        return one_of(word.text, {"只有", "只", "只在"});
    });
    if (only == then || then == words.end() || (only != words.begin() && !(only - 1)->as("stop"))) return;
    const bool counts = means_any(only[1], {"number", "people", "foes", "friends", "percent", "gold"});  // "只有三个人"
    if (then->text == "才") then->meanings = {{"then", ""}};
    if (!counts) words.erase(only);
}

bool belongs_to_retraction(const Word& word) {
    return word.as("stop") || one_of(ascii_lower(word.text),
                                     {"no", "wait", "no wait", "sorry", "actually", "i", "mean", "i mean", "make it",
                                      "不", "不不", "不对", "不是", "说错了", "错了", "等等", "我说错了"});
}

// "At 10, no, 12 minutes", "十分钟，不对，十二分钟": what he takes back he hasn't said.
void forget_taken_back(std::vector<Word>& words) {
    const auto takes_back = [](std::string_view between) {
        const std::string written = ascii_lower(between);
        std::string said;
        for (const std::string_view word : split_white_space(written)) {
            std::string kept(word);
            for (const char* mark : {",", ".", "-", "，", "。", "…", "—"})
                kept = replace_all(std::move(kept), mark, "");
            if (!kept.empty()) said += (said.empty() ? "" : " ") + kept;
        }
        // "300 gold for a cull… no wait, 450"
        constexpr std::string_view surely[] = {"no wait", "wait no", "i mean", "不对", "说错了"};
        return one_of(said, {"no", "wait", "sorry", "actually", "不是", "不不", "错了"}) ||
               std::ranges::any_of(surely, [&](std::string_view end) { return said.ends_with(end); });
    };
    for (auto word = words.begin(); word != words.end(); ++word) {
        if (!is_amount(*word)) continue;
        const auto next = std::find_if(word + 1, words.end(), is_amount);
        if (next == words.end()) return;
        if (!takes_back({word->text.end(), next->text.data()})) continue;
        // "Level 6, I mean 9"
        for (const char* unit : {"level", "gold", "cs", "percent"})
            if (const Meaning* number = next->as("number"); number && word->as(unit) && !word->as("number"))
                next->meanings = {{unit, std::string(number->value)}};
        // "At 10 minutes to ward, no wait, 12": what he wants to do then stays.
        auto retraction = next;
        while (retraction - 1 != word && belongs_to_retraction(*(retraction - 1))) --retraction;
        word->meanings = std::move(next->meanings);
        words.erase(retraction, next + 1);
    }
}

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

// "就说 | 下路小心", "喊下 | 下条别放": a request takes no word apart.
std::vector<Word> read_words(const Vocabulary& vocabulary, std::string_view text) {
    constexpr std::string_view lower = "下";
    std::vector<Word> words = vocabulary.read(text);
    for (std::size_t at = 0; at + 1 < words.size(); ++at) {
        const std::string_view next = words[at + 1].text;
        // "就说 | 下把换英雄", "就说 | 下一条必须争"
        const bool goes_on = std::ranges::any_of(
            Words{"路", "半区", "塔", "把", "条", "波", "局", "次", "班", "个", "盘", "线", "一条", "一把", "一波",
                  "一局", "一个"},
            [&](std::string_view rest) { return std::string_view(next.data(), text.end()).starts_with(rest); });
        if (!words[at].as("ask") || !words[at].text.ends_with(lower) || !goes_on) continue;
        const char* lane = words[at].text.end() - lower.size();
        words = vocabulary.read({text.data(), lane});
        std::ranges::move(read_words(vocabulary, {lane, text.end()}), std::back_inserter(words));
        break;
    }
    return words;
}

// "First cannon wave": what the table's phrases read, whatever else its words mean
void add_plain_meanings(std::vector<Word>& words, std::string_view text) {
    static const Lexicon plain = [] {
        Lexicon made;
        made.add(reminder_table()["plain_words"]);
        return made;
    }();
    const std::vector<Piece> pieces = split_pieces(text);
    std::size_t known_until = 0;  // "every second wave" isn't about the second wave
    for (std::size_t at = 0; at < pieces.size(); ++at) {
        const auto* known = plain.longest(std::span(pieces).subspan(at));
        if (!known || at + known->keys.size() <= known_until) continue;
        known_until = at + known->keys.size();
        const char *begin = pieces[at].text.data(), *end = pieces[known_until - 1].text.end();
        for (Word& word : words)
            if (word.text.data() < end && word.text.end() > begin)
                std::ranges::copy(known->meanings, std::back_inserter(word.plain));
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

std::vector<Word> words_of_reminder(std::string_view text) {
    static const Vocabulary vocabulary = [] {
        Vocabulary made(reminder_table()["words"]);
        made.add_items();
        return made;
    }();
    std::vector<Word> words = read_words(vocabulary, text);
    for (std::size_t at = 1; at < words.size(); ++at)  // "remind me 2 ward"
        if (words[at].text == "2" && words[at - 1].as("ask")) words[at].meanings = {{"joint", ""}};
    for (std::size_t at = 1; at < words.size(); ++at)  // "remind me not to | shout"
        if (one_of(ascii_lower(words[at].text), {"shout", "yell", "scream"}) &&
            ascii_lower(words[at - 1].text).ends_with("to"))
            words[at].meanings = {{"do", ""}};
    for (Word& word : words)  // "五杀了喊666": that is a cheer
        if (one_of(word.text, {"666", "6666", "66666", "233", "2333"})) word.meanings.clear();
    forget_taken_back(words);
    forget_consequences(words);
    forget_only(words);
    count_the_same(words);
    mark_own_champion(words);
    mark_own_role(words);
    name_enemies(words);
    name_team(words);
    tell_who_is_stronger(words);
    tell_low_from_prey(words);
    mark_distinctions(words);
    words = join_people(std::move(words));
    name_theirs(words);
    tell_unseen_amounts(words);
    mark_not_yet(words);
    mark_few(words);
    add_plain_meanings(words, text);
    mark_contrasts(words);
    carry_side(words);
    mark_healthy(words);
    return words;
}

double sureness_of_wish(const std::vector<Word>& sentence, WrittenIn place) {
    static const LearnedMeanings wishes(resource("service/reminder_wishes.learned"));
    enum Wish { asked, noted, none };  // "a" to "c" in the document
    const auto chances = wishes.chances("wish", traits_of(sentence));
    // Who writes where reminders are made mostly wants one.
    constexpr double usual_there = 4;
    const bool is_there = place == WrittenIn::editor;
    const double wanted = is_there ? usual_there * (chances[asked] + chances[noted]) : chances[asked];
    const double other = is_there ? chances[none] : chances[noted] + chances[none];
    return wanted / (wanted + other);
}

namespace {

// How likely each stretch of the sentence is for him to hear: its first word, those inside, and its last one, with
// nothing of it outside
class TextLikelihood {
public:
    explicit TextLikelihood(const std::vector<Word>& sentence) : tokens(tokens_of(sentence)), likely_(tokens.size()) {
        static const LearnedMeanings learned(resource("service/reminder_texts.learned"));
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
    const auto begin = std::find_if_not(first, end, [](const Word& word) {
        return means_any(word, {"first_waves", "wave"}) || one_of(word.text, {"线", "的时候"});
    });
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
    const bool begins_with_time = begin != first && begin != end && first->as("first_waves");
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

// "Remind me to | think about what I want to buy" is one thing to hear, and "buy" no part of it.
void drop_scraps(std::vector<LikelyText>& texts, Sentence sentence) {
    // "看图直到 | 六级"
    std::erase_if(texts, [&](const LikelyText& each) {
        return std::ranges::any_of(sentence, [&](const Word& word) {
            return !each.text.empty() && word.text.end() == each.text.end() &&
                   one_of(word.text, {"直到", "until", "till"});
        });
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

std::vector<LikelyText> likely_texts(const std::vector<Word>& sentence) {
    constexpr std::size_t most = 5, shortest = 2;
    for (const std::string_view plain : {quoted_in(sentence), said_before_moment(sentence), said_after_moment(sentence),
                                         said_after_mark(sentence), wanted_by_then(sentence)})
        if (!plain.empty()) return {{plain, 0}};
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
        for (std::size_t from = last; from + 1 > 0 && !ends_clause(*likelihood.tokens[from].word); --from) {
            const bool is_better =
                !best || likelihood.of(from, last).likelihood > likelihood.of(*best, last).likelihood;
            if (parts(from) && last - from + 1 >= shortest && is_better) best = from;
            if (from == 0) break;
        }
        if (best) add(*best, last);
    }
    if (is_asked_to_say(sentence)) texts.erase(texts.begin());
    for (LikelyText& each : texts)
        if (!each.text.empty()) each.text = without_time(each.text, sentence);
    drop_scraps(texts, sentence);
    std::ranges::stable_sort(texts, std::greater{}, &LikelyText::likelihood);
    return texts;
}

namespace {

// Some words leave no doubt, whatever they are like: "when I can surrender". With "of" they only correct one kind.
struct Sure {
    std::vector<Slot> says, unless;
    std::string of, kind;
};
std::vector<const Sure*> surely_meant(Sentence when) {
    static const auto all = [] {
        std::vector<Sure> read;
        for (const Json& each : reminder_table()["surely"].items())
            read.push_back({read_slots(each["says"]), read_slots(each["unless"]), std::string(text_of(each["of"])),
                            std::string(text_of(each["kind"]))});
        return read;
    }();
    std::vector<const Sure*> meant;
    for (const Sure& each : all)
        if (says_all(each.says, when) && !says_one(each.unless, when)) meant.push_back(&each);
    return meant;
}

std::vector<LikelyMoment> fitted(const Chances& likely, Sentence when) {
    const std::vector<const Sure*> sure = surely_meant(when);
    const auto kind_for = [&](std::string_view kind) {
        const auto found =
            std::ranges::find_if(sure, [&](const Sure* each) { return each->of.empty() || each->of == kind; });
        return kind == several       ? kind
               : found == sure.end() ? fitting_kind(kind, when)
                                     : std::string_view((*found)->kind);
    };
    std::vector<LikelyMoment> moments;
    const auto moment_called = [&](std::string_view kind) -> LikelyMoment& {
        const auto found = std::ranges::find(moments, kind, &LikelyMoment::kind);
        return found != moments.end() ? *found : moments.emplace_back(LikelyMoment{kind});
    };
    for (std::size_t i = 0; i < likely.kinds.size(); ++i) {
        const std::string& kind = likely.kinds[i];
        if (likely.each[i] < least_likely && !one_of(kind, {several, "cant"})) continue;
        // His words may speak for another, or for none: what they are most like then isn't to be known.
        constexpr double at_all = 0.2;
        const std::string_view meant = kind_for(kind);
        if (!meant.empty() || likely.each[i] > at_all)
            moment_called(meant.empty() ? "cant" : meant).sureness += likely.each[i];
    }
    return moments;
}

bool says_deed(std::string_view text, Words deeds) {
    const std::string wanted = ascii_lower(text);
    return std::ranges::any_of(deeds, [&](std::string_view deed) { return wanted.contains(deed); });
}

// What speaks for one kind speaks for the other.
void take_for(std::vector<LikelyMoment>& moments, std::string_view said, std::string_view meant) {
    const auto find = [&](std::string_view kind) { return std::ranges::find(moments, kind, &LikelyMoment::kind); };
    const auto other = find(said);
    if (other == moments.end()) return;
    if (const auto known = find(meant); known != moments.end()) {
        known->sureness += other->sureness;
        moments.erase(other);
    } else {
        other->kind = meant;
    }
}

// "残血了喊我 | 去收", "下路残血提醒我 | 去救": who is low isn't the player himself.
void tell_whose_health(std::vector<LikelyMoment>& moments, std::string_view text, Sentence when) {
    const bool names_lane = std::ranges::any_of(when, [](const Word& word) {
        return (word.as("person") && word.as("lane") && !word.as("self")) || word.as("bot_duo");
    });
    const bool is_low = says_any(when, {"hurt", "low"});
    // "他残血了你喊我 | 去救他"
    const bool is_somebodys =
        says_any(when, {"him"}) && !says_any(when, {"role", "champion", "opponent", "side", "self"});
    if (is_low && is_somebodys && says_deed(text, {"save", "heal", "help", "shield", "peel", "救", "帮", "奶", "盾"}))
        take_for(moments, "his_health", "mates_health");
    const bool is_his_own = says_any(when, {"self", "wave", "structure", "my_structure", "enemy_structure", "tier",
                                            "time", "objective", "ward", "spell", "ability", "item", "place"});
    if (is_his_own || !is_low || !(names_lane || is_for_prey(text))) return;
    const std::string_view meant = is_for_friend(text) ? "mates_health" : "his_health";
    take_for(moments, "my_health", meant);
    if (names_lane || says_any(when, {"anyone", "somebody"}))
        for (const char* kind : {"cant", "unseen", "jungler_seen"}) take_for(moments, kind, meant);
}

}

std::vector<LikelyMoment> likely_moments(const std::vector<Word>& sentence, std::string_view text) {
    if (sentence.empty()) return {};  // "at most once every 2 minutes" says nothing else
    if (const std::string_view usual = moment_of_deed(text, sentence); !usual.empty()) return {{usual, 1}};
    const std::vector<Word> telling = without_exception(sentence);
    std::vector<Word> when = without_text(text, telling);
    const bool tells_more = std::ranges::any_of(when, [](const Word& word) {
        return word.as("back") || (tells_when(word) && !means_any(word, {"spell", "time", "not", "negation", "him"}));
    });
    if (tells_of_flash(text, sentence) && says_any(when, {"spell", "time"}) && !tells_more) return {{"cant", 1}};
    heed_level_race(when);
    forget_own_flash(when);
    std::vector<LikelyMoment> moments = fitted(chances_of(traits_of_moment(telling, text)), when);
    // "14分钟之前提醒我 | 去吃镀层": once, in time. What is forbidden until then is said again and again.
    const auto is_before = [](const Word& word, const Word& next) { return word.as("moment") && next.as("before"); };
    const bool is_forbidden = says_any(sentence, {"forbid", "no", "every", "often"});
    if (!is_ascii(sentence.front().text) && !is_forbidden && std::ranges::adjacent_find(when, is_before) != when.end())
        for (LikelyMoment& moment : moments)
            if (moment.kind == "until_time") moment.kind = "at_time";
    const bool names_some_jungler = std::ranges::any_of(when, [](const Word& word) {
        return word.as("unsided") && word.as("role") && word.as("role")->value == "JUNGLE";
    });
    // "打野来了说一声，我好 | 配合"
    const std::string_view said(sentence.front().text.data(), sentence.back().text.end());
    const std::string_view purpose = said.substr(std::min(said.size(), said.find("我好")));
    // "打野来下路了提醒我 | 先手": the one with whom he goes in is his own.
    const bool is_friend = is_for_friend(text) || is_for_friend(purpose);
    if (names_some_jungler)
        for (const char* other : {"jungler_seen", "comes"})
            take_for(moments, is_friend ? other : "ally_place", is_friend ? "ally_place" : "jungler_seen");
    tell_whose_health(moments, text, when);
    // "If I've 80 CS at 10 minutes | praise me": so many, and not fewer
    if (says_deed(text, {"praise", "nice", "well done", "good job", "great", "夸", "厉害", "漂亮"}) &&
        !says_any(when, {"low", "less", "not", "negation", "behind", "untold"}))
        take_for(moments, "cs_below", "cs");
    // "对面辅助游走了提醒我 | 压下路": he has left, and doesn't come.
    const bool is_for_room =
        says_deed(text, {"push", "trade", "all in", "all-in", "plates", "压", "推", "换血", "镀层"}) &&
        !says_deed(text, {"not ", "n't", "dont", "stop", "别", "不"});
    if (is_for_room && says_any(when, {"roam", "leave"})) take_for(moments, "comes", "unseen");
    // "高地塔破了提醒我 | 回家守": the one that he defends is his own.
    const bool is_defence = says_deed(text, {"defend", "守", "回防"}) &&
                            !says_any(when, {"side", "enemy_structure", "my_structure", "take"});
    if (is_defence)
        for (const char* kind : {"their_tower", "tower"}) take_for(moments, kind, "our_tower");
    // "门牙塔没了叫我 | 一波": where he ends the match, it is theirs.
    const bool is_end = (says_deed(text, {" end", "finish", "一波", "推水晶", "点水晶", "推基地", "拆基地"}) ||
                         ascii_lower(text).starts_with("end")) &&
                        !is_defence && !says_any(when, {"side", "self", "we", "take"});
    if (is_end)
        for (const char* kind : {"our_tower", "tower"}) take_for(moments, kind, "their_tower");
    // "水晶掉了提醒我 | 推过去" may be either one.
    const bool is_attack = says_deed(text, {"push", "推"}) && !is_defence &&
                           !says_any(when, {"side", "self", "enemy_structure", "my_structure", "take"});
    if (is_attack) take_for(moments, "our_tower", "tower");
    // "If nobody is near me tell me to | back off": nobody of his own team
    if (says_any(when, {"no_enemies"}) &&
        says_deed(text, {"back off", "careful", "leave", "go back", "撤", "退", "回去", "回来", "小心"}))
        take_for(moments, "near_me", "alone");
    return moments;
}

bool is_for_friend(std::string_view text) {
    return says_deed(text, {"follow", "protect", "help", "heal", "shield", "peel", "跟着", "保护", "帮", "配合", "先手",
                            "一起上", "接应", "救"});
}

bool is_for_prey(std::string_view text) {
    return !says_deed(text, {"not ", "n't", "dont", "stop", "别", "不", " me"}) &&
           (says_deed(text, {"finish", "clean up", "execute", "kill", "chase", "dive", "收", "杀", "追", "斩"}) ||
            text == "切");
}

bool tells_of_flash(std::string_view text, Sentence sentence) {
    std::vector<Word> said;
    std::ranges::copy_if(sentence, std::back_inserter(said), [&](const Word& word) { return begins_in(text, word); });
    const bool is_flash = std::ranges::any_of(
        said, [](const Word& word) { return word.as("spell") && word.as("spell")->value == "flash"; });
    const auto is_back = [](const Word& word) {
        return means_any(word, {"ready", "ready_word", "lives"}) ||
               one_of(ascii_lower(word.text), {"有", "有了", "has"});
    };
    const bool is_others = says_any(said, {"foe"}) && !says_any(said, {"self"});
    return is_flash && is_others && std::ranges::any_of(said, is_back) && !says_any(said, {"not", "no", "negation"});
}

bool is_amount(const Word& word) {
    return means_any(word, {"time", "number", "moment", "percent", "level", "gold", "cs"});
}

bool begins_in(std::string_view text, const Word& word) {
    return word.text.data() >= text.data() && word.text.data() < text.end();
}

std::vector<LikelyMoment> moments_in(std::span<const Word> when) {
    const bool is_english = is_ascii(when.front().text);
    std::vector<Word> request{{is_english ? "remind me" : "提醒我", {{"ask", ""}}}, {"", {}}};
    request.insert(is_english ? request.end() : request.begin(), when.begin(), when.end());
    const Word* asked = &request[is_english ? 1 : request.size() - 1];
    std::vector<Word> said(when.begin(), when.end());
    heed_level_race(said);
    return fitted(chances_of(traits_of(request, asked)), said);
}

bool names_something(std::span<const Word> part) {
    return std::ranges::any_of(part, [](const Word& word) {
        const bool is_mere_deed = word.meanings.size() == 1 && word.as("do");
        return !word.meanings.empty() && !is_mere_deed &&
               !means_any(word, {"stop", "told", "please", "polite", "joint", "then", "when", "clause", "fill",
                                 "particle", "self", "copula", "question", "and", "or"});
    });
}

std::vector<std::uint32_t> traits_of_moment(const std::vector<Word>& sentence, std::string_view text) {
    std::vector<Word> rest;
    std::optional<std::size_t> place;
    for (const Word& word : sentence) {
        const bool is_text = begins_in(text, word);
        if (is_text && place) continue;
        if (is_text) place = rest.size();
        rest.push_back(is_text ? Word{text, {}} : word);
    }
    return traits_of(rest, place ? &rest[*place] : nullptr);
}

std::vector<Word> without_text(std::string_view text, const std::vector<Word>& sentence) {
    std::vector<Word> rest = sentence;
    std::erase_if(rest, [&](const Word& word) { return begins_in(text, word); });
    return rest;
}

std::string near_text(std::string_view why, const std::vector<Word>& sentence, std::string_view language) {
    std::string text(text_of(reminder_table()["near"][why][language]));
    for (const char* named : {"person", "objective", "item", "level"}) {
        const auto is_named = [&](const Word& word) {
            return word.as(named) && !word.as("self") && !ascii_lower(word.text).starts_with("it");
        };
        auto found = std::ranges::find_if(sentence, [&](const Word& word) {
            return is_named(word) && means_any(word, {"champion", "role", "opponent", "objective", "item"});
        });
        if (found == sentence.end()) found = std::ranges::find_if(sentence, is_named);
        if (found == sentence.end()) continue;
        text = replace_all(std::move(text), fmt::format("{{{}}}", named), plain_name(*found));
    }
    return text.contains('{') ? "" : text;
}

}
