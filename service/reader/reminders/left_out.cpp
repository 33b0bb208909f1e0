#include "service/reader/reminders/left_out.hpp"
#include <algorithm>
#include <map>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "service/reader/language/documents.hpp"
#include "service/reader/reminders/moments.hpp"

namespace tarnivel::reader {

namespace {

using Part = std::span<const Word>;
using Groups = std::set<std::string, std::less<>>;

Groups groups_in(const Json& text) {
    const auto all = split_white_space(text_of(text));
    return {all.begin(), all.end()};
}

// "Their third dragon", "one item more", "two big items": one of many
bool is_counted(Part when, std::size_t at) {
    const Word& word = when[at];
    if (word.as("things")) return true;
    const bool is_number = (word.as("number") && value_in(word, "number") > 1) ||
                           (word.as("people") && value_in(word, "people") > 1 && word.text.ends_with("个"));
    const bool is_second = word.as("nth") && !word.as("category");  // "出了 | 第二件 | 魔抗"
    if ((is_number || is_second) && at + 1 < when.size() && means_any(when[at + 1], {"item", "category"})) return true;
    if (!means_any(word, {"nth", "number"})) return false;
    for (std::size_t next = at + 1; next < when.size(); ++next) {
        if (when[next].as("objective")) return true;
        if (!when[next].as("fill")) break;
    }
    return false;
}

// "30 seconds", "70%", but not "the second"
bool is_amount(const Word& word) {
    return std::ranges::any_of(word.meanings, [](const Meaning& meaning) {
        return one_of(meaning.group, {"time", "percent", "rate"}) && parse_f64(meaning.value).value_or(0) > 1;
    });
}

// "And I still | don't go home"; who has 3000 gold hasn't.
bool is_left_undone(std::string_view kind, Part when, std::size_t at) {
    return kind != "gold" && when[at].as("negation") && at + 1 < when.size() &&
           means_any(when[at + 1], {"back", "leave"});
}

// "At 3:15, when his clear ends, so at 3:15"
bool is_repeated(Part when, std::size_t at, const Filling& filling) {
    for (std::size_t i = 0; i < when.size(); ++i)
        for (const Meaning& meaning : when[at].meanings)
            if (filling.is_taken(i) && when[i].as(meaning.group) && when[i].as(meaning.group)->value == meaning.value)
                return true;
    return false;
}

// "Infinity Edge | or Shieldbow", whatever that is
bool is_alternative(Part when, std::size_t at, const Filling& filling) {
    return when[at].as("or") && at + 1 < when.size() && !filling.is_taken(at + 1) &&
           !is_repeated(when, at + 1, filling) && !means_any(when[at + 1], {"ask", "then", "stop", "fill", "or"});
}

// "After we won": how it ended, nobody tells.
bool tells_result(const Word& word) {
    return one_of(ascii_lower(word.text), {"win", "won", "lose", "lost", "赢", "赢了", "输", "输了"});
}

// Somebody else, but "my Tryndamere is low"
bool is_somebody_else(std::string_view kind, Part when, std::size_t at) {
    // Whoever is spoken of beside these does nothing to them.
    const bool is_company = one_of(kind, {"every", "at_time", "assists", "kills", "cs", "gold", "ends", "starts",
                                          "can_gank", "leaves_base", "recall"});
    const bool is_himself = when[at].text.starts_with("我") && one_of(kind, {"my_health", "my_mana", "level"});
    return !is_company && !is_himself && !says_any(when, {"opponent"});
}

// What he wants to hear, or the request, may stand between them.
bool is_apart(const Word& word, const Word& next) {
    return word.text.end() > next.text.data() || !trim(between(word.text.end(), next.text.data())).empty();
}

bool ends_part(const Word& word) {
    return means_any(word, {"stop", "then", "when", "clause", "and", "or"}) || ascii_equal(word.text, "say");
}

// "When | bobby | dies": somebody, but not he himself. "Their | tank | dies": one of them, but not just anyone
bool is_unknown_doer(std::string_view kind, Part when, std::size_t at) {
    const bool is_one_of_side = one_of(kind, {"dies", "respawns"}) && at > 0 && when[at - 1].as("side");
    return (is_one_of_side || one_of(kind, {"i_die", "i_respawn"})) && when[at].meanings.empty() &&
           at + 1 < when.size() && means_any(when[at + 1], {"die", "respawn"});
}

// "Every minute | during lane", "their nexus turrets | both", "我一个人活着的时候": it holds only then.
bool restricts(std::string_view kind, const Word& word) {
    const std::string said = ascii_lower(word.text);
    if (one_of(kind, {"more_alive", "fewer_alive", "dies"}))
        return one_of(said, {"only", "the only", "alone", "最后", "只剩"});
    if (one_of(kind, {"level", "others_level"}) && word.as("first") && said != "先" && word.meanings.size() == 1)
        return true;  // "before theirs"
    return (said == "during" && !one_of(kind, {"starts", "until_time"})) || said == "alone" ||
           (said == "both" && kind != "cant") || (kind == "others_kills" && one_of(said, {"in a row", "连续"}));
}

// "If I die twice | to the same guy", "when he dies | under our tower": how and by whom, no such moment tells.
bool describes_event(std::string_view kind, Part when, std::size_t at, const Filling& filling) {
    // "Every 3 minutes | until I have my second item", but "until the game ends"
    if (kind == "every" && when[at].as("until")) return !says_any(when.subspan(at), {"end", "match_minute", "moment"});
    const bool is_event = one_of(kind, {"i_die", "dies", "i_kill", "deaths", "others_deaths", "kills", "others_kills"});
    if (!is_event || at == 0 || is_apart(when[at - 1], when[at])) return false;
    const bool leads = one_of(ascii_lower(when[at].text), {"to", "by", "with", "without", "under", "near"});
    if (!leads || !(filling.is_taken(at - 1) || means_any(when[at - 1], {"die", "kill", "times", "again"})))
        return false;
    bool says_something = false;
    for (std::size_t next = at + 1; next < when.size() && !ends_part(when[next]); ++next) {
        if (when[next].as("times")) break;  // "died | to the same person | three times"
        if (filling.is_taken(next)) return false;
        says_something |= !when[next].as("fill");
    }
    return says_something;
}

// "兵线到我塔下了而我 | 还在野区", but "小龙还在的话"
bool is_still_somewhere(Part when, std::size_t at) {
    return when[at].text == "还在" && at + 1 < when.size() &&
           !means_any(when[at + 1], {"clause", "particle", "then", "when", "ask", "stop"});
}

// What no moment holds by the way: somebody or something else, or a second amount
bool says_more(std::string_view kind, Part when, std::size_t at, const Filling& filling) {
    const Word& word = when[at];
    if (kind == "ends" && tells_result(word)) return std::ranges::count_if(when, tells_result) == 1;  // "win or lose"
    if (one_of(kind, {"i_kill", "i_die"}) && means_any(word, {"champion", "opponent", "role"})) return true;
    // Which lane is his depends on the match.
    if (one_of(kind, {"tower", "our_tower", "their_tower"}) && word.as("lane") && word.as("lane")->value == "self")
        return true;
    if (restricts(kind, word) || describes_event(kind, when, at, filling) || is_still_somewhere(when, at) ||
        is_alternative(when, at, filling) || is_unknown_doer(kind, when, at))
        return true;
    if (kind == "recall" && word.as("nth")) return true;  // "on my second back"
    // "A | fed | enemy comes near me", "he was seen bot | twice"
    if (one_of(kind, {"near_me", "jungler_seen", "unseen", "enemies_at", "comes"}) && means_any(word, {"fed", "times"}))
        return true;
    // "没蓝 | 没大", "梦魇没露头，他又 | 有大"
    const bool is_ready = word.as("ultimate") && at > 0 && one_of(when[at - 1].text, {"没", "没有", "有", "has", "no"});
    if (is_ready && one_of(kind, {"my_mana", "my_health", "unseen", "his_health", "dies", "gold"})) return true;
    // "对面 | 三个人 | 出了魔抗"
    if (kind == "buys" && word.as("people") && value_in(word, "people") > 1) return true;
    // "血量一半以下 | 蓝 | 也快没了"
    const auto is_bar = [&](std::string_view bar) {
        return (word.as("bar") && word.as("bar")->value == bar) || (word.as("hurt") && word.as("hurt")->value == bar);
    };
    if ((kind == "my_health" && is_bar("蓝量")) || (kind == "my_mana" && is_bar("血量"))) return true;
    // "When I play top", "the wave is at our turret and nobody's there"
    if (word.as("own_role") || (kind.starts_with("wave_") && word.as("nobody"))) return true;
    // "小龙快刷了我又 | 在上路"
    if (one_of(kind, {"spawns_soon", "spawned"}) && word.as("lane") && at > 1 && when[at - 1].text == "在" &&
        one_of(when[at - 2].text, {"又", "还", "也"}))
        return true;
    // "A minute before Baron if I'm not at full health"
    if (word.as("healthy") && one_of(kind, {"spawns_soon", "spawned", "at_time", "level", "gold", "dies", "taken"}))
        return true;
    if (word.as("champion")) return is_somebody_else(kind, when, at);
    if (one_of(kind, {"at_time", "every"}) && means_any(word, {"match_minute", "time", "moment"}))
        return !is_repeated(when, at, filling);
    return (filling.fellow_of(at) && !word.as("lane")) || is_counted(when, at) || is_left_undone(kind, when, at) ||
           (is_amount(word) && !is_repeated(when, at, filling));
}

}

bool tells_when(const Word& word) {
    static const Groups telling = groups_in(reminder_table()["telling"]);
    return std::ranges::any_of(word.meanings, [&](const Meaning& meaning) { return telling.contains(meaning.group); });
}

namespace {

// Groups of words by the kind of moment beside which they stand
class Company {
public:
    explicit Company(std::string_view list) {
        const Json table = json_document("reminder_company.learned");
        for (const auto& [kind, groups] : table[list].members()) groups_[kind] = groups_in(groups);
    }

    bool has(std::string_view kind, const Word& word, bool if_unknown) const {
        const auto known = groups_.find(kind);
        if (known == groups_.end()) return if_unknown;
        return std::ranges::any_of(word.meanings,
                                   [&](const Meaning& meaning) { return known->second.contains(meaning.group); });
    }

private:
    std::map<std::string, Groups, std::less<>> groups_;
};

bool is_number(const Word& word) {
    return means_any(word, {"time", "number", "moment", "percent", "level", "gold", "cs", "people", "foes", "friends",
                            "times", "nth", "rate", "towers"});
}

bool is_name(const Word& word) { return means_any(word, {"champion", "role", "objective", "opponent", "item"}); }

// "I | respawn": the word that names this kind of moment. Whose and how many have to be held by it.
bool names_kind(std::string_view kind, const Word& word) {
    static const Company own("own");
    return !is_number(word) && !is_name(word) && own.has(kind, word, false);
}

// "If I haven't | died", "Baron isn't | up", "first blood hasn't happened": these moments are only known when they
// come.
bool is_denied(std::string_view kind, Part when, std::size_t at, const Filling& filling) {
    const bool is_low_or_lost = one_of(kind, {"my_health", "my_mana", "his_health", "mates_health", "our_tower",
                                              "their_tower", "tower"});  // who has "no mana" is low on it
    const bool is_event =
        one_of(kind, {"i_die", "dies", "i_kill", "recall", "i_buy", "buys", "i_respawn", "respawns", "taken", "we_take",
                      "they_take", "first_blood", "spawned", "gold", "kills", "level", "we_ace", "they_ace"});
    const bool is_plain = when[at].as("negation") != nullptr;
    const bool is_no = is_event ? means_any(when[at], {"not", "no", "negation"}) : is_low_or_lost && is_plain;
    if (!is_no) return false;
    const auto is_moment = [&](std::size_t place) {
        return filling.is_taken(place) || tells_when(when[place]) || names_kind(kind, when[place]);
    };
    std::size_t next = at + 1;
    while (next < when.size() && when[next].as("fill") && !is_moment(next)) ++next;
    if (next < when.size() && is_moment(next)) return true;
    return when[at].as("untold") || (is_plain && next == when.size() && at > 0 && is_moment(at - 1));
}

}

bool goes_with(std::string_view kind, const Word& word) {
    static const Company usual("kinds");
    return usual.has(kind, word, true);
}

namespace {

// "Their assassin is missing | and I'm past the river": a whole clause of which the moment holds nothing
void add_clause_beside(LeftOut& left, std::string_view kind, Part when) {
    // "Baron is up | and we're all alive": what is said of people there doesn't speak of the monster.
    const bool is_monster = one_of(kind, {"spawned", "spawns_soon", "taken", "we_take", "they_take"});
    const auto is_held = [&](const Word& word) {
        return left.holds(word.text) && !(is_monster && means_any(word, {"alive", "die"}));
    };
    const auto ends = [](const Word& word) {
        return means_any(word, {"stop", "when", "clause", "then"}) || ascii_equal(word.text, "say");
    };
    const auto and_at = std::ranges::find_if(when, [](const Word& word) {
        return word.as("and") || one_of(word.text, {"而", "而且", "并且"});
    });
    if (and_at == when.end()) return;
    auto begin = and_at;
    while (begin != when.begin() && !ends(*(begin - 1))) --begin;
    const Part before(begin, and_at), after(and_at + 1, std::find_if(and_at + 1, when.end(), ends));
    for (const auto& [part, other] : {std::pair(before, after), std::pair(after, before)}) {
        if (std::ranges::any_of(part, is_held) || std::ranges::none_of(other, is_held)) continue;
        // "My jungler is 6 | and I am 6"
        const auto may_tell = [](const Word& word) { return tells_when(word) || is_number(word); };
        if (std::ranges::none_of(part, may_tell) || part.back().text.end() <= part.front().text.data()) continue;
        left.words.assign(part.front().text.data(), part.back().text.end());
        left.is_condition = true;
        ++left.more;
        return;
    }
}

}

LeftOut left_out(std::string_view kind, Part when, std::span<const Slot> says, const Filling& filling) {
    const auto is_held = [&](std::size_t at) {
        return filling.is_taken(at) ||
               std::ranges::any_of(says, [&](const Slot& slot) { return slot.in(when[at]) != nullptr; });
    };
    // He reads the whole of it: "a killing spree", not "spree".
    const auto belong_together = [&](std::size_t at, std::size_t other) {
        const auto is_part = [&](std::size_t each) {
            return !is_held(each) &&
                   (is_number(when[each]) || !tells_when(when[each]) || !goes_with(kind, when[each])) &&
                   !means_any(when[each], {"stop", "when", "clause", "whenever", "then", "joint", "and"}) &&
                   !ascii_equal(when[each].text, "say");
        };
        const char *end = when[at].text.end(), *next = when[other].text.data();
        return is_part(at) && is_part(other) && end <= next && trim({end, next}).empty();
    };
    LeftOut left;
    const char* end = nullptr;
    for (std::size_t i = 0; i < when.size(); ++i) {
        const Word& word = when[i];
        if (is_held(i)) {
            left.held.push_back(word.text);
            continue;
        }
        // "血低于三成还不 | 回家 | 就骂我": the no to what he wants to hear
        if (word.as("negation") && i + 1 < when.size() && is_apart(word, when[i + 1])) continue;
        const bool names_it = names_kind(kind, word), is_usual = !tells_when(word) || goes_with(kind, word);
        if (names_it) left.held.push_back(word.text);
        left.usual += tells_when(word) && !names_it;
        left.amounts += is_number(word);
        left.names += is_name(word);
        left.twists += !names_it && means_any(word, {"untold", "exception", "negation", "until", "range", "fraction"});
        left.is_denied |= is_denied(kind, when, i, filling);
        if (is_usual && !says_more(kind, when, i, filling)) continue;
        ++left.more;
        const bool restricts_it = restricts(kind, word) || describes_event(kind, when, i, filling);
        left.is_condition |= restricts_it;
        std::size_t first = i, last = i;
        while (first > 0 && belong_together(first - 1, first)) --first;
        while (last + 1 < when.size() && belong_together(last, last + 1)) ++last;
        if (last == i && last + 1 < when.size() && means_any(word, {"negation", "or"})) ++last;  // "or | Shieldbow"
        if (word.as("ultimate") && first == i && i > 0 && when[i - 1].as("negation")) --first;   // "没 | 大"
        if (restricts_it)
            while (last + 1 < when.size() && !is_held(last + 1) && !ends_part(when[last + 1]) &&
                   !is_apart(when[last], when[last + 1]))
                ++last;
        const char* begin = std::max(end, when[first].text.data());
        if (begin >= when[last].text.end()) continue;
        const std::string_view between = end ? std::string_view(end, begin) : std::string_view();
        if (!left.words.empty()) left.words += trim(between).empty() && end <= begin ? between : "…";
        left.words.append(begin, when[last].text.end());
        end = when[last].text.end();
    }
    // Where nobody can know it, he is told that, or offered what is near.
    if (kind == "cant" && !left.is_condition) left.words.clear();
    if (left.words.empty()) add_clause_beside(left, kind, when);
    return left;
}

}
