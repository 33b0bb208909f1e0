#include "service/reader/reminders/distinctions.hpp"
#include <algorithm>
#include <utility>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"

namespace tarnivel::reader {

namespace {

bool touches(const Word& word, const Word& next) { return word.text.end() == next.text.data(); }

bool is_called(const Word& word, Words names) { return one_of(ascii_lower(word.text), names); }

bool is_level(const Word& word) { return means_any(word, {"level", "small"}); }

bool is_person(const Word& word) { return word.as("person") != nullptr; }

// One comes every half minute.
std::string time_of_wave(const Meaning& number) {
    constexpr std::uint64_t between = 30;
    return std::to_string(between * parse_u64(number.value).value_or(1));
}

// "我这 | 半 | 边" is no half of his health.
void join_halves(std::vector<Word>& words) {
    for (std::size_t at = 0; at + 1 < words.size(); ++at)
        if (words[at].text == "半" && words[at + 1].text.starts_with("边") && touches(words[at], words[at + 1]))
            words[at].meanings = {{"fill", ""}};
}

// "The 4 | th dragon", "三 | 路兵线", "两 | 边": a number that belongs to its word and counts nothing else
void join_numbers(std::vector<Word>& words) {
    // "2 | of | my teammates"
    for (std::size_t at = 0; at + 2 < words.size(); ++at)
        if (words[at].as("small") && is_called(words[at + 1], {"of"}) &&
            is_called(words[at + 2], {"my teammates", "our teammates", "my team", "our team", "my allies"}))
            join_words(words, at, at + 2, {{"friends", std::string(words[at].as("small")->value)}});
    for (std::size_t at = 0; at + 1 < words.size(); ++at) {
        const Meaning* number = words[at].as("number");
        if (!number || !touches(words[at], words[at + 1])) continue;
        if (is_called(words[at + 1], {"th", "rd", "nd"})) {
            // "In the 12th | minute"
            constexpr std::uint64_t minute = 60;
            const bool is_minute = at + 2 < words.size() && is_called(words[at + 2], {"minute"});
            const std::string count(number->value);
            if (is_minute)
                join_words(words, at, at + 2, {{"moment", std::to_string(minute * parse_u64(count).value_or(0))}});
            else
                join_words(words, at, at + 1, {{"nth", count}});
        } else if (number->value == "3" && words[at + 1].text == "路")
            join_words(words, at, at + 1, {{"all_lanes", ""}});
        else if (number->value == "2" && words[at + 1].text == "边")
            join_words(words, at, at + 1, {{"fill", ""}});
        else if (at > 0 && words[at - 1].text == "第" && words[at + 1].text == "波")
            join_words(words, at - 1, at + 1, {{"moment", time_of_wave(*number)}});
    }
}

// "At 4 | n | 8 min"
void join_list(std::vector<Word>& words) {
    for (std::size_t at = 1; at + 1 < words.size(); ++at)
        if (is_called(words[at], {"n"}) && means_any(words[at - 1], {"number", "time"}) &&
            means_any(words[at + 1], {"number", "time"}))
            words[at].meanings = {{"and", ""}};
}

// "先六", "抢二", "抢到二级": the first of two players to have that level
void mark_level_race(std::vector<Word>& words) {
    constexpr std::pair<std::string_view, const char*> races[] = {{"先六", "6"}, {"先二", "2"}, {"先三", "3"}};
    for (std::size_t at = 0; at < words.size(); ++at) {
        for (const auto& [said, level] : races)
            if (words[at].text == said) words[at].meanings = {{"first", ""}, {"level", level}};
        const bool is_race = at + 1 < words.size() && one_of(words[at].text, {"抢", "抢到"}) &&
                             is_level(words[at + 1]) &&
                             (at + 2 == words.size() || !means_any(words[at + 2], {"objective", "structure", "camp"}));
        if (is_race) words[at].meanings = {{"first", ""}};
    }
}

// "Warn me | before they | hit 6" races nobody, but "I'm 6 before they are" does.
void mark_time_before_others(std::vector<Word>& words) {
    for (std::size_t at = 0; at + 1 < words.size(); ++at) {
        if (!is_called(words[at], {"before they", "before he", "before she"})) continue;
        auto begin = words.begin() + static_cast<std::ptrdiff_t>(at), end = begin;
        while (begin != words.begin() && !means_any(*(begin - 1), {"stop", "ask", "clause"})) --begin;
        while (end != words.end() && !means_any(*end, {"stop", "ask", "clause"})) ++end;
        const auto here = words.begin() + static_cast<std::ptrdiff_t>(at);
        if (std::any_of(begin, here, is_level) || std::none_of(here, end, is_level)) continue;
        constexpr std::size_t before = std::string_view("before").size();
        const std::string_view who = trim(words[at].text.substr(before));
        const bool are_all = ascii_equal(who, "they");
        words[at] = {words[at].text.substr(0, before), {{"before", ""}}};
        words.insert(here + 1, {who, {are_all ? Meaning{"side", "enemy"} : Meaning{"him", "him"}}});
    }
}

bool is_somebody(const Word& word) { return means_any(word, {"champion", "role", "self", "opponent", "him"}); }

// The player who is named from here on: "their | support", "the jungler"
std::size_t somebody_from(const std::vector<Word>& words, std::size_t at) {
    while (at < words.size() && !is_somebody(words[at]) && means_any(words[at], {"side", "fill"})) ++at;
    return at < words.size() && is_somebody(words[at]) ? at : words.size();
}

// The word that sets him apart says that he alone lives; "对面 | 就剩 | AD" names him with his side.
void mark_survivor(std::vector<Word>& words, std::size_t at, std::size_t who) {
    const Meaning survivor{"last_alive", "4"};
    if (at > 0 && words[at - 1].as("side") && !words[who].as("self") && !is_ascii(words[at].text)) {
        std::vector<Meaning> meanings = words[who].meanings;
        meanings.push_back(survivor);
        join_words(words, at, who, std::move(meanings));
    } else {
        words[at].meanings = {survivor};
    }
}

// "Only | their support | is alive", "对面就剩 | AD | 一个人"
void mark_last_alive(std::vector<Word>& words) {
    for (std::size_t at = 0; at + 1 < words.size(); ++at) {
        const bool leaves = is_called(words[at], {"只剩", "只剩下", "就剩", "就剩下", "仅剩", "剩下"});
        if (!leaves && !is_called(words[at], {"only", "just", "只有"})) continue;
        const std::size_t who = somebody_from(words, at + 1);
        std::size_t next = who + 1;
        bool is_one = leaves;
        while (next < words.size() && !words[next].as("alive") &&
               means_any(words[next], {"fill", "copula", "people", "particle"}))
            is_one |= words[next++].as("people") != nullptr;
        const bool is_alive = next < words.size() && (words[next].as("alive") || is_called(words[next], {"left"}));
        const bool ends = next >= words.size() || means_any(words[next], {"stop", "ask", "then"});
        if (who == at + 1 && at > 0 && words[at - 1].as("side") && !is_ascii(words[at].text) && !is_alive && !is_one)
            join_words(words, at, who, words[who].meanings);  // "对面 | 只有 | 辅助 | 在下路"
        if (who == words.size() || !(is_alive || (is_one && ends))) continue;
        for (std::size_t each = who + 1; each < next + (is_alive ? 1 : 0); ++each)
            words[each].meanings = {{"fill", ""}};
        mark_survivor(words, at, who);
    }
}

// "Everyone | but | their mid is dead", "对面除了 | 打野 | 都死了"
void mark_spared(std::vector<Word>& words) {
    const auto tells_death = [](const Word& word) { return means_any(word, {"die", "ace", "aced"}); };
    const auto says_all = [](const Word& word) {
        return means_any(word, {"everybody", "ace", "aced", "all_of_them"}) || is_called(word, {"all", "都"});
    };
    if (std::ranges::none_of(words, tells_death) || std::ranges::none_of(words, says_all)) return;
    for (std::size_t at = 0; at + 1 < words.size(); ++at) {
        if (words[at].text == "除" && words[at + 1].text == "了") join_words(words, at, at + 1, {});
        if (!is_called(words[at], {"but", "except", "except for", "除了"})) continue;
        const std::size_t who = somebody_from(words, at + 1);
        // "All are alive but | Zed is dead" spares nobody.
        if (who == words.size() || says_any(std::span(words).first(at), {"alive", "lives"})) continue;
        for (Word& word : words)
            if (tells_death(word) || says_all(word)) word.meanings = {{"fill", ""}};
        return mark_survivor(words, at, who);
    }
}

// "我们 | 四个 | 对面 | 五个": whose each number is stands before it.
void part_counts(std::vector<Word>& words) {
    constexpr std::string_view enemies = "对面";
    for (std::size_t at = 1; at + 1 < words.size(); ++at) {
        const Word count = words[at];
        if (!count.as("foes") || !count.text.ends_with(enemies) || !words[at - 1].as("side") ||
            !means_any(words[at + 1], {"people", "number"}))
            continue;
        const std::size_t end = count.text.size() - enemies.size();
        words[at] = {count.text.substr(0, end), {{"people", std::string(count.as("foes")->value)}}};
        words.insert(words.begin() + static_cast<std::ptrdiff_t>(at) + 1,
                     {count.text.substr(end), {{"side", "enemy"}}});
    }
}

// "看到 | 下路残血": when he sees it, and not where somebody shows up
void mark_sight(std::vector<Word>& words) {
    for (std::size_t at = 0; at + 1 < words.size(); ++at) {
        const auto end =
            std::find_if(words.begin() + static_cast<std::ptrdiff_t>(at), words.end(), [](const Word& word) {
                return means_any(word, {"stop", "ask"});
            });
        const bool is_state = std::any_of(words.begin() + static_cast<std::ptrdiff_t>(at), end, [](const Word& word) {
            return means_any(word, {"hurt", "prey"});
        });
        const bool is_himself = means_any(words[at + 1], {"self", "alone"}) && !words[at + 1].as("role");
        if ((is_state || is_himself) && is_called(words[at], {"看到", "看见", "发现"}))
            words[at].meanings = {{"clause", ""}};
    }
}

// "On my side | of the map"
void name_own_half(std::vector<Word>& words) {
    for (std::size_t at = 0; at + 3 < words.size(); ++at)
        if (is_called(words[at], {"on my side", "on our side"}) && is_called(words[at + 3], {"map"}))
            join_words(words, at, at + 3, {{"place", "our_half"}});
}

// "自己 | 家 | 打野"
void name_own_team(std::vector<Word>& words) {
    for (std::size_t at = 0; at + 2 < words.size(); ++at) {
        const std::size_t who = at + (words[at + 2].text == "的" ? 3 : 2);
        if (words[at].text == "自己" && words[at + 1].text == "家" && who < words.size() && words[who].as("role"))
            join_words(words, at, who - 1, {{"side", "my"}});
    }
}

// "All three | lanes", "all | lanes"
void name_all_lanes(std::vector<Word>& words) {
    for (std::size_t at = 1; at < words.size(); ++at) {
        if (!is_called(words[at], {"lanes"})) continue;
        const std::size_t first = at > 1 && is_called(words[at - 1], {"three", "3"}) ? at - 2 : at - 1;
        if (is_called(words[first], {"all"})) join_words(words, first, at, {{"all_lanes", ""}});
    }
}

// "我兄弟 | 玩 | 打野", "my friend | plays | Ashe", "辅助是 | 我女朋友": the role or the champion says whom he means.
bool is_named_by_play(std::vector<Word>& words, std::size_t companion) {
    if (companion > 2 && is_called(words[companion - 2], {"是", "is"}) && is_somebody(words[companion - 3]))
        return true;
    if (companion + 2 >= words.size() || !is_called(words[companion + 1], {"玩", "打", "plays", "is playing", "in"}))
        return false;
    Word& played = words[companion + 2];
    if (played.as("role")) words[companion].meanings = std::exchange(played.meanings, {{"fill", ""}});
    return words[companion].as("role") || played.as("champion");
}

// "My | duo", "我 | 搭 | 档": a teammate, and not the player himself
void mark_companions(std::vector<Word>& words) {
    constexpr std::string_view companions[] = {"duo",     "duo partner", "partner",    "buddy",     "friend", "bro",
                                               "brother", "sister",      "girlfriend", "boyfriend", "gf",     "bf",
                                               "wife",    "husband",     "roommate",   "premade",   "搭档",   "兄弟",
                                               "朋友",    "女朋友",      "男朋友",     "老婆",      "老公",   "室友",
                                               "舍友",    "基友",        "双排的",     "双排队友",  "对象",   "闺蜜"};
    constexpr std::string_view unmistakable[] = {"朋友", "女朋友", "男朋友", "老婆", "老公", "搭档", "室友", "舍友"};
    for (std::size_t at = 0; at < words.size(); ++at) {
        const bool is_owned = at > 0 && is_called(words[at - 1], {"my", "our", "我", "我的", "我们"});
        const bool begins = at == 0 || means_any(words[at - 1], {"stop", "clause"});
        if (!is_owned && !begins) continue;
        for (std::size_t end = std::min(at + 3, words.size()); end-- > at;) {
            const std::string said = ascii_lower({words[at].text.data(), words[end].text.end()});
            if (std::ranges::find(companions, said) == std::end(companions)) continue;
            if (!is_owned && std::ranges::find(unmistakable, said) == std::end(unmistakable)) continue;
            const bool asks = end + 1 < words.size() && means_any(words[end + 1], {"ask", "joint"});
            if (!is_owned && asks) continue;  // "女朋友 | 让我十一点下线"
            join_words(words, at, end, {});
            if (!is_named_by_play(words, at)) words[at].meanings = {{"companion", ""}};
            break;
        }
    }
}

// "对面 | 中 | 野 | 都死了", "野 | 辅": two players, by the first characters of their roles
void part_short_roles(std::vector<Word>& words) {
    constexpr std::pair<std::string_view, const char*> roles[] = {
        {"上", "TOP"}, {"中", "MID"}, {"野", "JUNGLE"}, {"辅", "SUPPORT"}};
    const auto role_of = [&](const Word& word) {
        const auto found = std::ranges::find(roles, word.text, &std::pair<std::string_view, const char*>::first);
        return found == std::end(roles) ? nullptr : found->second;
    };
    const bool tells_of_people = std::ranges::any_of(words, [](const Word& word) {
        return means_any(word, {"die", "missing", "alive", "aced"});
    });
    for (std::size_t at = 0; tells_of_people && at + 1 < words.size(); ++at) {
        const char *first = role_of(words[at]), *second = role_of(words[at + 1]);
        if (!first || !second || !touches(words[at], words[at + 1])) continue;
        words[at].meanings = {{"role", first}};
        words[at + 1].meanings = {{"role", second}};
    }
}

// "我六级了 | 他还没有六级", "I'm 6 and | he isn't": the first of the two to have it
void heed_denied_level(std::vector<Word>& when) {
    // "三 | 条 | 龙", "two | dragons" count something else.
    const auto counts_other = [&](const Word& word) {
        const Word* next = &word == &when.back() ? nullptr : &word + 1;
        return !word.as("level") && next &&
               (next->as("objective") || one_of(next->text, {"条", "个", "座", "只", "波", "次", "件"}));
    };
    const auto level_of = [&](const Word& word) {
        const Meaning* level = word.as("level") ? word.as("level") : word.as("small");
        return level && !counts_other(word) ? parse_f64(level->value).value_or(0) : 0;
    };
    const auto is_light = [](const Word& word) { return means_any(word, {"fill", "copula"}) && !word.as("not"); };
    const auto level = std::ranges::find_if(when, [&](const Word& word) { return level_of(word) > 1; });
    if (level == when.begin() || level == when.end()) return;
    const auto other = std::find_if(level + 1, when.end(), is_person);
    if (other == when.end() || says_any({level + 1, other}, {"ask", "die", "time"})) return;
    const auto next = std::find_if_not(other + 1, when.end(), is_light);
    if (next == when.end()) return;
    const bool is_denied = means_any(*next, {"negation", "not"}) &&
                           (next + 1 == when.end() || level_of(next[1]) > 0 ||
                            means_any(next[1], {"stop", "ask", "then"}) || is_called(next[1], {"say"}));
    // "They're five and we're four" counts people.
    const bool is_player = level->as("level") || means_any(*other, {"self", "him", "opponent", "role", "champion"});
    const bool is_lower = is_player && level_of(*next) > 0 && level_of(*next) < level_of(*level);
    if (!is_denied && !is_lower) return;
    // "对面打野五级了 | 我还三级": so many levels between them
    const double difference = level_of(*level) - level_of(*next);
    if (is_lower && difference > 1) {
        level->meanings = {{"level", fmt::format("{:.0f}", difference)}};
        next->meanings = {{"fill", ""}};
        return;
    }
    const auto end = is_denied && next + 1 != when.end() && level_of(next[1]) > 0 ? next + 2 : next + 1;
    for (auto word = level + 1; word != end; ++word) word->meanings = {{word == level + 1 ? "first" : "fill", ""}};
}

// "他 | 比我 | 晚到 | 六", "I hit 6 | after him": then the other one is first. "我 | 晚 | 他一级": the other one
// is ahead.
void turn_late_level(std::vector<Word>& when) {
    if (when.size() < 3) return;
    for (auto late = when.begin() + 1; late + 1 != when.end(); ++late) {
        const auto next = late + 1;
        if (late->text == "晚" && is_person(*next) && next + 1 != when.end() && is_level(next[1])) {
            if (is_person(*(late - 1))) std::swap((late - 1)->meanings, next->meanings);
            late->meanings = {{"levels_up", ""}};
            continue;
        }
        const Meaning* order = late->as("late");
        const bool is_after =
            is_called(*late, {"after"}) && is_person(*next) && std::any_of(when.begin(), late, is_level) &&
            (next + 1 == when.end() || means_any(next[1], {"stop", "ask", "then", "clause", "copula"}));
        if (!is_after && !(order && std::any_of(next, when.end(), is_level))) continue;
        const auto doer = std::find_if(when.begin(), late, is_person);
        const auto other = is_after ? next : std::find_if(doer == late ? late : doer + 1, late, is_person);
        if (doer == late || (!is_after && other == late)) continue;
        if (is_after || order->value == "late") std::swap(doer->meanings, other->meanings);
        late->meanings = {{"first", ""}};
        if (is_after) other->meanings = {{"fill", ""}};
        return;
    }
}

// "He | isn't | 6 yet and | I | am", "他 | 还没 | 六级 | 我六级了": the one who has it is first.
void turn_missing_level(std::vector<Word>& when) {
    const auto is_light = [](const Word& word) { return means_any(word, {"fill", "and", "stop", "copula"}); };
    for (std::size_t at = 1; at + 2 < when.size(); ++at) {
        if (!means_any(when[at], {"not", "negation"}) || !is_person(when[at - 1]) || !is_level(when[at + 1])) continue;
        const auto level = when.begin() + static_cast<std::ptrdiff_t>(at) + 1;
        const auto other = std::find_if_not(level + 1, when.end(), is_light);
        if (other == when.end() || !is_person(*other)) return;
        const auto next = other + 1;
        const bool has_it =
            next != when.end() && (is_level(*next) || is_called(*next, {"am", "is", "are", "does", "do"}));
        const bool is_short =
            !has_it && (next == when.end() || means_any(*next, {"ask", "stop"})) && is_ascii(other->text);
        if (!has_it && !is_short) return;
        when[at - 1].meanings = other->meanings;
        when[at].meanings = {{"first", ""}};
        other->meanings = {{"fill", ""}};
        if (has_it) next->meanings = {{"fill", ""}};
        return;
    }
}

// "The | other | jungler"
void name_other_side(std::vector<Word>& words) {
    for (std::size_t at = 1; at + 1 < words.size(); ++at)
        if (is_called(words[at], {"other"}) && is_called(words[at - 1], {"the"}) &&
            means_any(words[at + 1], {"role", "lane"}))
            words[at].meanings = {{"side", "enemy"}};
}

// "比对位 | 有 | 钱", "richer | than him": more gold
void mark_richer(std::vector<Word>& words) {
    const std::vector<Meaning> more{{"more", "more"}, {"gold_word", "gold"}};
    for (std::size_t at = 0; at < words.size(); ++at) {
        const bool is_richer = says_any(std::span(words).first(at), {"than"}) && words[at].text == "有" &&
                               at + 1 < words.size() && words[at + 1].text == "钱";
        if (is_richer) join_words(words, at, at + 1, more);
        if (is_called(words[at], {"richer"})) words[at].meanings = more;
    }
}

}

void heed_level_race(std::vector<Word>& when) {
    turn_missing_level(when);
    turn_late_level(when);
    heed_denied_level(when);
    const auto is_light = [](const Word& word) { return means_any(word, {"fill", "copula"}); };
    for (auto than = when.begin(); than != when.end(); ++than) {
        const bool is_before = is_called(*than, {"before"});
        if (!is_before && than->text != "比") continue;
        const auto other = std::find_if_not(than + 1, when.end(), [](const Word& word) { return word.as("fill"); });
        if (other == when.end() || !means_any(*other, {"person", "self"})) continue;
        const auto next = std::find_if_not(other + 1, when.end(), is_light);
        const bool ends = next == when.end() || means_any(*next, {"stop", "ask", "then", "clause"});
        const bool is_race = is_before
                                 ? ends && std::any_of(when.begin(), than, is_level)
                                 : next != when.end() && next->as("first") && std::any_of(next, when.end(), is_level);
        if (!is_race) continue;
        than->meanings = {{is_before ? "first" : "fill", ""}};
        other->meanings = {{"fill", ""}};
    }
}

void name_theirs(std::vector<Word>& words) {
    for (std::size_t at = 1; at < words.size(); ++at) {
        const bool is_theirs = is_called(words[at], {"theirs"}),
                   is_mine = is_called(words[at], {"mine"}) && words[at - 1].as("outlevel");
        if (!is_theirs && !is_mine && !is_called(words[at], {"ours"})) continue;
        const auto before = std::find_if(words.rend() - static_cast<std::ptrdiff_t>(at), words.rend(),
                                         [](const Word& word) { return word.as("role") && word.as("person"); });
        if (before == words.rend()) continue;
        const std::string_view whose = is_theirs ? "我方" : "敌方";
        if (!before->as("person")->value.starts_with(whose)) continue;
        const std::string role = before->as("person")->value.substr(whose.size());
        words[at].meanings = {{"role", std::string(before->as("role")->value)},
                              {"person", fmt::format("{}{}", is_theirs ? "敌方" : "我方", role)},
                              {is_theirs ? "foe" : "friend", fmt::format("{}{}", is_theirs ? "敌方" : "我方", role)}};
    }
}

void mark_distinctions(std::vector<Word>& words) {
    join_numbers(words);
    join_list(words);
    join_halves(words);
    part_counts(words);
    mark_sight(words);
    mark_level_race(words);
    mark_richer(words);
    name_other_side(words);
    mark_time_before_others(words);
    mark_last_alive(words);
    mark_spared(words);
    name_all_lanes(words);
    name_own_half(words);
    name_own_team(words);
    mark_companions(words);
    part_short_roles(words);
}

void tell_unseen_amounts(std::vector<Word>& words) {
    const auto is_smite = [](const Word& word) { return word.as("spell") && word.as("spell")->value == "smite"; };
    const bool names_monster_health =
        says_any(words, {"objective"}) &&
        std::ranges::any_of(words, [&](const Word& word) { return word.as("bar") || is_smite(word); });
    for (std::size_t at = 0; at < words.size(); ++at) {
        const Word* next = at + 1 < words.size() ? &words[at + 1] : nullptr;
        const bool is_stack = next && is_called(*next, {"stacks", "stack", "souls", "marks", "层", "ap", "法强",
                                                        "ability power", "attack damage", "攻击力"});
        const bool is_of_monster =
            names_monster_health || (at > 1 && is_smite(words[at - 2]) && is_called(words[at - 1], {"at", "@"}));
        if (!words[at].as("number") || !(is_stack || (is_of_monster && words[at].as("gold")))) continue;
        if (is_stack && value_in(words[at], "number") < 10) continue;  // "3 ap" champions
        std::erase_if(words[at].meanings, [](const Meaning& each) { return each.group != "number"; });
        words[at].plain.push_back({is_stack ? "stacks" : "its_health", ""});
    }
}

void mark_not_yet(std::vector<Word>& words) {
    for (std::size_t at = 1; at < words.size(); ++at) {
        if (!words[at].as("moment")) continue;
        std::size_t before = at - 1;
        while (before > 0 && is_called(words[before], {"到", "even", "yet", "满"})) --before;
        const bool is_yet = at + 1 < words.size() && is_called(words[at + 1], {"yet"});  // "not | 10 min | yet"
        // "一个助攻都 | 没有 | 到十分钟"
        const bool is_none = before > 0 && is_called(words[before - 1], {"都", "也"});
        const bool is_denied = (before < at - 1 || is_yet) && !is_none && means_any(words[before], {"negation", "not"});
        if (!is_denied && !is_called(words[at - 1], {"还没到", "没到", "还不到"})) continue;
        const std::string until(words[at].as("moment")->value);
        std::erase_if(words[at].meanings, [](const Meaning& each) {
            return one_of(each.group, {"time", "moment", "match_minute", "notice"});
        });
        words[at].plain.push_back({"until_minute", until});
        for (std::size_t word = before; word < at; ++word) words[word].meanings = {{"fill", ""}};
        return;
    }
}

void mark_few(std::vector<Word>& words) {
    constexpr std::string_view counted[] = {"kills", "deaths", "assists", "gold"};
    const auto is_other_amount = [](const Word& word) {
        return means_any(word, {"moment", "until_minute", "kills", "deaths", "assists", "level"});
    };
    for (std::size_t at = 0; at < words.size(); ++at) {
        const bool is_less = at > 0 && means_any(words[at - 1], {"low", "less"}) &&
                             !means_any(words[at - 1], {"above", "behind", "lose"});
        // "死 | 不到 | 三次"
        const bool is_death = is_less && at > 1 && words[at].as("times") && words[at - 2].as("die");
        std::string_view group = is_death ? "deaths" : "";
        for (const std::string_view each : counted)
            if (const Meaning* amount = words[at].as(each); amount && !words[at].as("number"))
                if (is_less || (each == "assists" && amount->value == "0")) group = each;
        if (group.empty()) continue;
        Word few = words[at];
        const double count = value_in(few, is_death ? "times" : group);
        words[at].meanings.clear();
        if (std::ranges::none_of(words, is_other_amount)) {
            words[at] = std::move(few);
            continue;
        }
        words[at].plain.push_back({fmt::format("few_{}", group), fmt::format("{:.0f}", std::max(1.0, count))});
        for (std::size_t before = at - (is_death ? 2 : is_less ? 1 : 0); before < at; ++before)
            words[before].meanings = {{"fill", ""}};
    }
}

std::optional<double> buildings_left(std::span<const Word> when) {
    constexpr double of_nexus = 2, most = 10;
    const auto is_left = [](const Word& word) {
        return is_called(word, {"left", "remaining", "剩", "剩下", "只剩", "只剩下", "就剩", "还剩", "仅剩"});
    };
    const auto is_nexus = [](const Word& word) {
        return std::ranges::any_of(word.meanings, [](const Meaning& each) { return each.value == "门牙塔"; });
    };
    const bool names_it = says_any(when, {"structure", "tier", "towers", "my_structure", "enemy_structure"});
    if (!names_it || std::ranges::none_of(when, is_left) || says_any(when, {"bar", "hurt", "percent", "time"}))
        return {};
    for (const Word& word : when)
        for (const char* group : {"towers", "people", "number"})
            if (word.as(group) && value_in(word, group) <= most) return value_in(word, group);
    return std::ranges::any_of(when, is_nexus) ? std::optional(of_nexus) : std::nullopt;
}

}
