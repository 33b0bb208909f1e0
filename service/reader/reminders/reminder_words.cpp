#include "service/reader/reminders/reminder_words.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "service/reader/language/people.hpp"
#include "service/reader/reminders/learned_reminder.hpp"

namespace tarnivel::reader {

namespace {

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
    if (is_mate && reads(deed, {"is", "是"})) return true;
    const bool is_we = means_any(who, {"self", "we"}) || reads(who, {"队里", "我方", "我队", "我们队"}) ||
                       (who.as("side") && who.as("side")->value != "enemy");
    return is_we && reads(deed, {"got", "get", "have", "on", "pick", "picked", "'ve got", "有", "有个", "拿", "拿到",
                                 "选", "选了", "选到", "抢到", "带"});
}

// "I'm the ADC, …" tells who he is, "when I'm top" when it shall come.
void mark_as_own_role(std::vector<Word>& words, std::size_t at) {
    const auto begins =
        std::find_if(words.rend() - static_cast<std::ptrdiff_t>(at), words.rend(), [](const Word& word) {
            return means_any(word, {"stop", "ask", "clause"}) && !ascii_equal(word.text, "as");
        });
    const bool is_condition = (begins != words.rend() && begins->as("clause")) ||
                              (at + 1 < words.size() && reads(words[at + 1], {"的时候", "的话", "时"}));
    words[at].meanings = {{"fill", ""}};
    if (is_condition) words[at].meanings.push_back({"own_role", ""});
}

// "When I'm | Sivir": he plays her, and nobody does anything.
void mark_own_champion(std::vector<Word>& words) {
    for (std::size_t at = 0; at < words.size(); ++at) {
        // "I'm | adc", "when I'm the | support": his role, and nobody else
        const std::size_t article = at > 1 && reads(words[at - 1], {"the", "a"}) ? 1 : 0;
        if (at > article && words[at].as("role") &&
            (reads(words[at - article - 1], {"im", "i'm", "i am", "as", "playing", "i play"}) ||
             (at > article + 1 && ascii_equal(words[at - article - 1].text, "play") &&
              words[at - article - 2].as("self")))) {
            mark_as_own_role(words, at);
            if (!words[at].as("own_role")) words[at - article - 1].meanings = {{"fill", ""}};
        }
        const Meaning* champion = words[at].as("champion");
        const std::string before = at > 0 ? ascii_lower(words[at - 1].text) : "",
                          after = at + 1 < words.size() ? ascii_lower(words[at + 1].text) : "";
        const bool is_own =
            (one_of(before, {"拿", "选"}) && at > 1 && words[at - 2].text == "我") ||
            one_of(before, {"玩", "我玩", "我", "用", "as", "play", "playing", "main", "im", "i'm", "i am"}) ||
            (before == "on" && at > 2 && reads(words[at - 2], {"im", "i'm", "i am"}) && words[at - 3].as("clause")) ||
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
                          means_any(*next, {"stop", "ask", "time", "moment"}) || reads(*next, {"的时候", "的话", "时"});
        const bool is_played = reads(words[at - 1], {"玩", "打", "我玩", "我打", "是"}) &&
                               (words[at - 1].text.starts_with("我") || (at > 1 && words[at - 2].text == "我"));
        if (!words[at].as("role") || is_ascii(words[at - 1].text) || !ends ||
            !(is_played || words[at - 1].text == "我"))
            continue;
        mark_as_own_role(words, at);
        words[at - 1].meanings = {{"fill", ""}};
    }
}

// "队里有人三杀了", "if anyone in my team …": somebody of that side
void name_team(std::vector<Word>& words) {
    for (std::size_t at = 0; at + 1 < words.size(); ++at) {
        const bool is_inside = reads(words[at + 1], {"里", "里面"}), is_team = reads(words[at], {"队", "队伍", "团队"});
        if (is_inside && (is_team || (words[at].as("side") && words[at].text.ends_with("队")))) {
            if (is_team) words[at].meanings = {{"side", "my"}};
            join_words(words, at, at + 1, words[at].meanings);
            if (is_team && at > 0 && words[at - 1].as("side"))  // "对面 | 队里"
                join_words(words, at - 1, at, words[at - 1].meanings);
            continue;
        }
        if (!words[at].as("anyone") || !reads(words[at + 1], {"in", "on", "from"})) continue;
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
        if (strong && is_his && reads(words[at + 1], {"me", "我"}))
            words[at].meanings = {{"strong", strong->value == "打不过" ? "能打过" : "打不过"}};
    }
}

// "残血的 | 时候": it is said of himself, or of whoever stands before it, and not of some enemy.
void tell_low_from_prey(std::vector<Word>& words) {
    for (std::size_t at = 0; at + 1 < words.size(); ++at)
        if (words[at].text == "残血的" && reads(words[at + 1], {"时候", "时侯", "时", "话"}))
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
        const bool is_threat = at > 1 && reads(words[at - 2], {"or", "otherwise", "不然", "否则"});
        if ((before == "会" && (ends || ends_so)) ||
            (ends && is_threat && one_of(before, {"you", "i", "会", "you'll", "i'll"})))
            words[at].meanings = {{"fill", ""}};
    }
}

// "But | only | if I'm low", "只有 | 大龙在 | 才 | 喊集合": each reminder comes only then.
void forget_only(std::vector<Word>& words) {
    const auto is_only = [](const Word& word) { return reads(word, {"only", "just"}); };
    for (std::size_t at = 0; at + 1 < words.size(); ++at) {
        if (!is_only(words[at]) || !words[at + 1].as("clause")) continue;
        const bool has_but = at > 0 && reads(words[at - 1], {"but", "and"});
        const auto place = words.begin() + static_cast<std::ptrdiff_t>(at);
        words.erase(place - (has_but ? 1 : 0), place + 1);
        return;
    }
    const auto then = first_reading(words, {"才", "的时候", "时候", "时"});
    const auto only = std::find_if(words.begin(), then, [](const Word& word) {
        return reads(word, {"只有", "只", "只在"});
    });
    if (only == then || then == words.end() || (only != words.begin() && !(only - 1)->as("stop"))) return;
    const bool counts = means_any(only[1], {"number", "people", "foes", "friends", "percent", "gold"});  // "只有三个人"
    if (then->text == "才") then->meanings = {{"then", ""}};
    if (!counts) words.erase(only);
}

bool belongs_to_retraction(const Word& word) {
    return word.as("stop") ||
           reads(word, {"no", "wait", "no wait", "sorry", "actually", "i", "mean", "i mean", "make it", "不", "不不",
                        "不对", "不是", "说错了", "错了", "等等", "我说错了"});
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

// "就说 | 下路小心", "喊下 | 下条别放": a request takes no word apart.
std::vector<Word> read_words(const Vocabulary& vocabulary, std::string_view text) {
    constexpr std::string_view lower = "下";
    std::vector<Word> words = vocabulary.read(text);
    for (std::size_t at = 0; at + 1 < words.size(); ++at) {
        const std::string_view next = words[at + 1].text;
        // "就说 | 下把换英雄", "就说 | 下一条必须争"
        const bool goes_on = starts_with_any(std::string_view(next.data(), text.end()),
                                             {"路", "半区", "塔", "把", "条", "波", "局", "次", "班", "个", "盘", "线",
                                              "一条", "一把", "一波", "一局", "一个"});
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

std::vector<Word> words_of_reminder(std::string_view text) {
    static const Vocabulary vocabulary = [] {
        Vocabulary made(reminder_table()["words"]);
        made.add_items();
        return made;
    }();
    std::vector<Word> words = read_words(vocabulary, text);
    forget_taken_back(words);
    forget_consequences(words);
    forget_only(words);
    mark_own_champion(words);
    mark_own_role(words);
    name_team(words);
    tell_who_is_stronger(words);
    tell_low_from_prey(words);
    words = join_people(std::move(words));
    add_plain_meanings(words, text);
    // "Not | before | level 6": from then on
    for (Word& word : words)
        if (word.as("not_before")) word.meanings = {{word.as("before") ? "after" : "fill", ""}};
    return words;
}

}
