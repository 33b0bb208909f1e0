/*
 * Works out from the words of a reminder's condition who is said to have more: the player or his
 * opponent, one of his team or one of theirs, or one team or the other. Answers are optional, true
 * for the player's own side, and empty where the words don't decide it. The readings lean on one
 * idea: whoever is named before the comparing word has more or less, unless he stands after "than"
 * or "比". compared_mates finds two of the same or different roles, kind_comparing_mates turns them
 * into a kind of moment, and name_compared then writes both into the words, which has to come
 * last.
 */
#include "service/reader/reminders/comparisons.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "base/core/words.hpp"

namespace tarnivel::reader {

namespace {

using Part = std::span<const Word>;

// Wider than "more" and "less": a word for levels alone can carry the whole comparison.
// comparing_clause starts its search from the first such word.
bool compares(const Word& word) {
    return means_any(word, {"more", "less", "ahead", "behind", "levels_up", "outlevel"});
}

bool is_side(const Word& word, std::string_view value) { return word.as("side") && word.as("side")->value == value; }

// Of those at the bottom the marksman counts.
bool is_bottom(const Word& word) { return !word.as("role") && word.as("lane") && word.as("lane")->value == "bot"; }
bool is_of_mate(const Word& word) { return word.as("friend") && (word.as("role") || is_bottom(word)); }
// A word marked as foe isn't enough. It needs a role or the bottom lane, and it mustn't mean the
// player's own opponent or somebody whose side is open, as those are compared in other ways.
bool is_of_enemy(const Word& word) {
    const bool is_theirs = word.as("person") && !word.as("person")->value.starts_with("哪方");
    return word.as("foe") && (word.as("role") || is_bottom(word)) && is_theirs &&
           !means_any(word, {"unsided", "opponent", "him"});
}

// Bottom comes first because such a word has a lane but no role to look up. A role that isn't in
// the table gives an empty name, for which compared_mates drops the whole comparison.
std::string_view name_of_role(const Word& word) {
    if (is_bottom(word)) return "射手";
    constexpr std::pair<std::string_view, std::string_view> names[] = {
        {"TOP", "上单"}, {"JUNGLE", "打野"}, {"MID", "中单"}, {"ADC", "射手"}, {"SUPPORT", "辅助"}};
    const auto found = std::ranges::find(names, std::string_view(word.as("role")->value),
                                         &std::pair<std::string_view, std::string_view>::first);
    return found == std::end(names) ? std::string_view() : found->second;
}

// The clause in which he compares
Part comparing_clause(Part when) {
    // An "and" ends the clause too, so somebody named in a neighbouring clause isn't taken for one
    // of the two.
    const auto ends = [](const Word& word) { return means_any(word, {"stop", "clause", "ask", "and"}); };
    const auto at = std::ranges::find_if(when, compares);
    if (at == when.end()) return {};
    // Goes back from the comparing word to just after the nearest ending word, then forward to the
    // next one. The ending words themselves stay outside.
    auto first = at;
    while (first != when.begin() && !ends(*(first - 1))) --first;
    return {first, std::find_if(at, when.end(), ends)};
}

// Of which one may be named alone: then he has the same role as the other.
struct Compared {
    // Both point into the words that were searched, so they hold only until that vector grows or
    // moves. Either may be null; the roles are filled in even then.
    const Word *ours = nullptr, *theirs = nullptr;
    std::string_view our_role, their_role;
};
std::optional<Compared> compared_mates(Part when) {
    const Part clause = comparing_clause(when);
    // "2 levels | down" is no death.
    const auto dies = [](const Word& word) { return word.as("die") && !compares(word) && !word.as("kills_word"); };
    // With the player himself, his opponent, a champion or an objective in the clause it is no
    // comparison of two mates, and neither is it where somebody dies.
    if (clause.empty() || says_any(clause, {"self", "opponent", "him", "champion", "companion", "objective"}) ||
        std::ranges::any_of(clause, dies))
        return {};
    const auto find = [&](auto is_such) -> const Word* {
        const auto found = std::ranges::find_if(clause, is_such);
        return found == clause.end() ? nullptr : &*found;
    };
    Compared two{find(is_of_mate), find(is_of_enemy)};
    const bool is_lead = says_any(clause, {"ahead", "behind", "levels_up"});
    // "Their jungler is 2 levels up": whoever asks for a lead of somebody else means the other of his role.
    const bool is_jungler = two.theirs && two.theirs->as("jungler");
    // Only where neither side is found may a word of open side stand for our own, and only for a
    // lead.
    if (!two.ours && !two.theirs && is_lead) two.ours = find([](const Word& word) { return word.as("unsided"); });
    // One name is enough if the other can be inferred: ours with a lead or with the enemy's side
    // in the same clause, theirs only for a jungler with a lead.
    const bool names_other = (two.ours && two.theirs) ||
                             (two.ours && (is_lead || find([](const Word& word) { return is_side(word, "enemy"); }))) ||
                             (is_jungler && is_lead);
    if (!names_other) return {};
    // Whoever is missing takes the other's role: "their jungler is 2 levels up" leaves ours null,
    // and both roles become "打野".
    const Word &first = two.ours ? *two.ours : *two.theirs, &second = two.theirs ? *two.theirs : *two.ours;
    two.our_role = name_of_role(first);
    two.their_role = name_of_role(second);
    return two.our_role.empty() || two.their_role.empty() ? std::nullopt : std::optional(two);
}

// What may stand between a number and the word that compares it
bool is_light(const Word& word) {
    return means_any(word, {"fill", "than", "person", "copula", "particle"}) || ascii_equal(word.text, "by");
}

// "人头比 | 对面 | 多": its last character compares.
bool leads_to_other(const Word& word) { return word.as("than") || word.text.ends_with("比"); }

bool is_count(const Word& word) { return means_any(word, {"number", "people", "foes", "friends"}); }

// "我们 | 四个 | 对面 | 五个", "we're | 4 | and they're | 5", "it's | 5 | v | 4 | for us", "numbers in | their |
// favor": whose number is the greater one
std::optional<bool> more_are_ours(Part when) {
    const auto is_favor = [](const Word& word, const Word& next) {
        return word.as("side") && one_of(ascii_lower(next.text), {"favor", "favour", "advantage"});
    };
    // Whose favor it is settles the matter before any number is counted.
    if (const auto owner = std::ranges::adjacent_find(when, is_favor); owner != when.end())
        return owner->as("side")->value != "enemy";
    // A number with the side last named before it, empty if none was named yet.
    struct Count {
        double number = 0;
        std::optional<bool> is_ours;
    };
    std::vector<Count> counts;
    std::optional<bool> is_ours;
    for (const Word& word : when) {
        for (const char* group : {"number", "people", "foes", "friends"})
            if (word.as(group)) {
                // Pushed before this word's own side is taken over, and once per word even if it
                // counts in several groups.
                counts.push_back({value_in(word, group), is_ours});
                break;
            }
        if (word.as("side")) is_ours = word.as("side")->value != "enemy";
    }
    // One number, three numbers or a tie don't tell who is more.
    if (counts.size() != 2 || counts[0].number == counts[1].number) return {};
    const bool is_first = counts[0].number > counts[1].number;
    // "我们 | 四个 | 对面 | 五个": the first is ours but not the greater, so false.
    if (counts[0].is_ours && counts[1].is_ours && counts[0].is_ours != counts[1].is_ours)
        return is_first == *counts[0].is_ours;
    const bool is_versus = std::ranges::any_of(when, [](const Word& word) {
        return one_of(ascii_lower(word.text), {"v", "vs", "versus", "against", "打", "对"});
    });
    // "5 | v | 4 | for us": no side stands before the 5, so the side named last owns it, and 5 > 4
    // gives true. "4 | v | 5" with no side at all counts the 4 as ours and gives false.
    return is_versus && !counts[0].is_ours ? std::optional(is_first == is_ours.value_or(true)) : std::nullopt;
}

bool is_of_kills(const Word& word) { return means_any(word, {"kills", "kills_word"}); }

}

std::optional<bool> player_has_more(Part when) {
    // "Ahead by 15 cs | but | behind in kills": the first is told.
    const auto but = std::ranges::find_if(when, [](const Word& word) {
        return one_of(ascii_lower(word.text), {"but", "但", "但是", "可是", "不过"});
    });
    // The part after "but" is cut off only if something was compared before it; otherwise the
    // comparison is still to come.
    if (Part before(when.begin(), but); but != when.end() && says_any(before, {"more", "ahead", "less", "behind"}))
        when = before;
    // Both directions at once, or neither, decide nothing. Negation, "until" and a Chinese passive
    // are left undecided too, rather than turned round.
    const bool more = says_any(when, {"more", "ahead", "first", "outlevel", "levels_up"}),
               less = says_any(when, {"less", "behind"});
    // "被他拉开" turns it round.
    const auto is_passive = [](const Word& word) { return word.as("by") && !is_ascii(word.text); };
    if (more == less || says_any(when, {"not", "until"}) || std::ranges::any_of(when, is_passive)) return {};
    const Word* last = nullptr;
    for (const Word& word : when) {
        // Stops at the comparing word, since only who is named before it can be the one who has
        // more. A word that also means "than" is passed over, so that it can mark the next one as
        // compared with.
        if (means_any(word, {"more", "ahead", "less", "behind", "outlevel"}) && !word.as("than")) break;
        const bool is_compared_with = last && leads_to_other(*last);
        last = &word;
        // "对位 | 经济 | 落后": his own, against the opponent's
        const bool is_topic = word.text == "对位" && &word != &when.back() &&
                              means_any((&word)[1], {"gold_word", "cs_word", "level_word"});
        if (is_topic) continue;
        // For the player or his mate the direction stands as said; for a foe below it is turned
        // round, so a foe with "more" gives false. In "人头比 | 对面 | 多" the foe follows "比" and is
        // skipped, which leaves the player with more.
        if (!is_compared_with && (word.as("self") || is_of_mate(word))) return more;
        if (!is_compared_with && word.as("foe") && !word.as("unsided")) return less;
    }
    // Nobody was named before the comparison, so it is about the player himself.
    return more;
}

std::optional<std::string_view> kind_comparing_mates(Part when) {
    const auto two = compared_mates(when);
    // The direction is read from the comparing clause alone, while what is compared may be named
    // anywhere in the condition.
    const auto more = two ? player_has_more(comparing_clause(when)) : std::nullopt;
    if (!more) return {};
    // Levels go before CS, and CS before gold. Kills have no kind of their own here and count as
    // gold, for which tell_worth_of_kills gives an amount.
    if (says_any(when, {"level", "level_word", "levels_up", "outlevel"})) return *more ? "level_ahead" : "level_behind";
    if (says_any(when, {"cs", "cs_word"})) return *more ? "cs_ahead" : "cs_behind";
    if (says_any(when, {"gold", "gold_word", "kills", "kills_word"})) return *more ? "gold_ahead" : "gold_behind";
    return {};
}

// Replaces the meanings of both words with "our_one" and "their_one". The role and side by which
// compared_mates knew them are then gone, so kind_comparing_mates has to be asked first.
void name_compared(std::vector<Word>& when) {
    const auto two = compared_mates(when);
    if (!two) return;
    const std::string ours = fmt::format("我方{}", two->our_role), theirs = fmt::format("对面{}", two->their_role);
    // An empty view at the end of the last word: a name that nobody said gets a place in the
    // sentence but no letters.
    const std::string_view last = when.back().text, end = last.substr(last.size());
    const auto name = [&](const Word* word, const char* group, const std::string& value) {
        const auto found = std::ranges::find_if(when, [&](const Word& each) { return &each == word; });
        if (found != when.end()) found->meanings = {{group, value}};
        // A null pointer matches no word, so this also tells which of the two has to be added.
        return found != when.end();
    };
    // Both are looked up before anything is added, because push_back may move the words and leave
    // the pointers in two dangling.
    const bool names_ours = name(two->ours, "our_one", ours), names_theirs = name(two->theirs, "their_one", theirs);
    if (!names_ours) when.push_back({end, {{"our_one", ours}}});
    if (!names_theirs) when.push_back({end, {{"their_one", theirs}}});
}

// Empty unless a comparing word belongs to kills, so that a lead in something else isn't taken for
// one.
std::optional<bool> has_more_kills(Part when) {
    if (says_any(when, {"deaths", "deaths_word"})) return {};  // "more kills than deaths"
    for (auto word = when.begin(); word != when.end(); ++word) {
        const auto next = std::find_if_not(word + 1, when.end(), is_light);
        const bool leads_to_kills = next != when.end() && is_of_kills(*next);
        // "要是 | 输 | 十个人头"
        if (word->as("outcome") && leads_to_kills) return word->as("outcome")->value == "won";
        const std::string said = ascii_lower(word->text);
        // "More than | 10 kills" sets a number to reach and compares nobody, so it is passed over,
        // but "more | kills" is not.
        const bool is_least =
            leads_to_kills && next == word + 1 &&
            (said.ends_with("than") || one_of(said, {"over", "above", "under", "below", "超过", "大于"}));
        if (!means_any(*word, {"more", "less", "ahead", "behind"}) || is_least) continue;
        // Looks back over light words for "kills" said before the comparison. A kills word that is
        // light as well must stop the search, or it would be skipped.
        auto before = word;
        while (before != when.begin() && is_light(*(before - 1)) && !is_of_kills(*(before - 1))) --before;
        if (leads_to_kills || (before != when.begin() && is_of_kills(*(before - 1)))) return player_has_more(when);
    }
    return {};
}

// "Alive" alone may just ask who lives; it needs a number or a comparing word beside it to be
// about numbers.
bool compares_numbers(Part when) {
    return !says_any(when, {"alive"}) ||
           says_any(when, {"less", "fewer", "more", "advantage", "behind", "ahead", "low", "above", "than", "number",
                           "people", "friends", "foes", "die", "negation", "not", "no"});
}

std::optional<bool> we_are_more(Part when) {
    // "4 of us are alive | and 2 of them"
    const auto count_of = [&](const char* group) {
        const auto found = std::ranges::find_if(when, [&](const Word& word) { return word.as(group) != nullptr; });
        return found == when.end() ? 0 : value_in(*found, group);
    };
    // A group that isn't named counts as 0, and then, as in a tie, the other readings below have
    // their turn.
    if (const double ours = count_of("friends"), theirs = count_of("foes"); ours > 0 && theirs > 0 && ours != theirs)
        return ours > theirs;
    if (const auto ours = more_are_ours(when)) return ours;
    std::optional<bool> is_theirs;  // whoever is named first has more, or less; but not who stands after "than"
    bool is_compared = false;
    for (const Word& word : when) {
        const bool is_up = word.as("side") && ascii_lower(word.text).ends_with(" up");  // "we're up | two people"
        if (is_up) return word.as("side")->value != "enemy";
        const bool is_more = means_any(word, {"more", "advantage", "ahead"}),
                   is_less = means_any(word, {"less", "fewer", "lacking"});
        // "Numbers advantage" is our own.
        const bool is_whole = means_any(word, {"advantage", "fewer"});
        // "They have | fewer": theirs and not more, so true. With no side named, only "advantage"
        // and "fewer" are understood, as our own.
        if (is_more != is_less)
            return is_theirs ? std::optional(is_more != *is_theirs) : is_whole ? std::optional(is_more) : std::nullopt;
        // The first side found is kept. is_compared holds for one word only: exchange reads what
        // the previous word left and stores what this one says for the next.
        if (is_theirs || std::exchange(is_compared, leads_to_other(word))) continue;
        if (word.as("side")) is_theirs = word.as("side")->value == "enemy";
        if (means_any(word, {"we", "friends"})) is_theirs = false;
    }
    // "When they have | 3 | alive": the others of that side are dead.
    if (std::ranges::count_if(when, is_count) != 1) return {};
    const auto count = std::ranges::find_if(when, is_count);
    const auto is_side = [](const Word& word) { return word.as("side") != nullptr; };
    const auto before = std::find_if(std::make_reverse_iterator(count), when.rend(), is_side);
    // The nearest side before the number goes first, then one after it. If the enemy are the ones
    // counted, we are more.
    if (before != when.rend()) return before->as("side")->value == "enemy";
    const auto after = std::find_if(count, when.end(), is_side);
    return after == when.end() ? std::nullopt : std::optional(after->as("side")->value == "enemy");
}

void tell_worth_of_kills(std::vector<Word>& when) {
    // Each kill is worth 300, but no less than 500 in all, or 1000 for a team: 1 kill gives 500
    // and 1000, 3 give 900 and 1000, 5 give 1500 both times.
    constexpr double each = 300, least = 500, least_of_team = 1000;
    if (!says_any(when, {"kills", "kills_word"})) return;
    // "A kill difference of 5"
    Word* counted = nullptr;
    double most = 0;
    // The greatest number wins. One that can't be read counts as 0 and is never chosen.
    for (Word& word : when)
        for (const char* group : {"kills", "people", "number"})
            if (const Meaning* meaning = word.as(group); meaning && parse_f64(meaning->value).value_or(0) > most) {
                most = *parse_f64(meaning->value);
                counted = &word;
            }
    if (!counted) return;
    // Added to the word's meanings, so the count itself can still be read.
    counted->meanings.push_back({"kills_worth", fmt::format("{:.0f}", std::max(least, most * each))});
    counted->meanings.push_back({"team_worth", fmt::format("{:.0f}", std::max(least_of_team, most * each))});
}

// Tells whether the gap before the word at this place lies within a comparison. It needs a word on
// either side, so the place is at least 1 and below the size.
bool is_inside_comparison(Part when, std::size_t at) {
    const Word &word = when[at - 1], &next = when[at];
    if (const auto two = compared_mates(when); two && two->ours && two->theirs) {
        // Whichever is named first, each gap between the two is inside: with them at 2 and 5,
        // places 3, 4 and 5.
        const auto [first, last] = std::minmax(two->ours, two->theirs);
        if (&next > first && &next <= last) return true;
    }
    const auto is_difference = [](const Word& each) { return means_any(each, {"more", "less", "ahead", "behind"}); };
    // "他血比 | 我 | 低"
    if (is_difference(next) && word.as("person") && at > 1 && leads_to_other(when[at - 2])) return true;
    const bool is_counted = means_any(word, {"kills", "kills_word", "level", "cs", "gold", "cs_word", "level_word"});
    // English only: "ahead" goes on to whom, while in Chinese the comparing word ends the
    // comparison.
    const bool leads_on = is_difference(word) && is_ascii(word.text) && means_any(next, {"person", "than"});
    const bool is_told_after = is_difference(word) && means_any(next, {"kills", "level", "cs", "gold"});
    return (is_counted && is_difference(next)) || is_told_after || leads_on ||
           (leads_to_other(word) && next.as("person"));
}

}
