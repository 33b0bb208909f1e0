#include "service/reader/reminders/two_moments.hpp"
#include <algorithm>
#include <functional>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "service/reader/language/people.hpp"
#include "service/reader/reminders/comparisons.hpp"
#include "service/reader/reminders/exceptions.hpp"
#include "service/reader/reminders/flashes.hpp"
#include "service/reader/reminders/said_counts.hpp"
#include "service/reader/reminders/said_moment.hpp"
#include "service/reader/reminders/words_of_moment.hpp"

namespace tarnivel::reader {

namespace {

using Part = std::span<const Word>;

Part without_joints(Part part) {
    const auto joins = [](const Word& word) { return means_any(word, {"and", "or", "stop"}); };
    while (!part.empty() && joins(part.front())) part = part.subspan(1);
    while (!part.empty() && joins(part.back())) part = part.first(part.size() - 1);
    return part;
}

// "Ashe | or Lulu dies": he names one more, and no moment.
bool is_mere_name(Part part) {
    return says_any(part, {"champion", "own_champion"}) && std::ranges::all_of(part, [](const Word& word) {
               return means_any(word, {"champion", "own_champion"}) || !names_something({&word, 1});
           });
}

// "When I'm 6 | and he has no flash": parted where the two halves are the likeliest to be moments by themselves
struct Halves {
    Part first, second;
    LikelyMoment one, other;
    double likelihood = 0;
    bool is_joined = false, is_marked = false;  // by a word; by a comma
};
std::vector<Halves> halves_of(Part when, MomentsOfParts& known) {
    std::vector<Halves> all;
    // "He flashed | when does he have it again": one thing
    if (has_flash_again(when) && !says_any(when, {"objective", "percent", "level"})) return all;
    for (std::size_t at = 1; at < when.size(); ++at) {
        // "Until | 6", "die | twice", "十四分钟 | 之前"
        const bool belongs_together =
            when[at - 1].as("until") || when[at].as("times") ||
            one_of(ascii_lower(when[at - 1].text),
                   {"i", "he", "she", "they", "we", "my", "his", "her", "their", "our"}) ||
            (means_any(when[at - 1], {"has", "not"}) && when[at].as("spell")) || when[at - 1].as("than") ||
            (when[at].as("than") && !when[at].as("clause")) ||
            (when[at - 1].as("person") && means_any(when[at], {"level", "small"})) ||
            (means_any(when[at - 1], {"moment", "level"}) && when[at].as("before") && !is_ascii(when[at].text)) ||
            (when[at - 1].as("moment") && one_of(when[at].text, {"内", "以内", "之内"})) ||
            (when[at].as("moment") &&
             one_of(ascii_lower(when[at - 1].text), {"within", "by", "before", "不到", "没到"})) ||
            (when[at - 1].as("objective") && one_of(when[at].text, {"不到", "还有", "还剩", "只剩"})) ||
            when[at].as("to_minute") || when[at - 1].as("from_minute");
        // "对面两个人 | 复活了": who does it isn't parted from what he does.
        // "我方中塔 | 血量不到一半"
        const bool is_its_health = means_any(when[at], {"bar", "hurt"}) &&
                                   means_any(when[at - 1], {"my_structure", "enemy_structure", "structure", "tier"});
        const bool is_doing = means_any(when[at], {"die", "respawn"}) && !is_ascii(when[at].text) &&
                              means_any(when[at - 1], {"people", "person", "foes", "friends"});
        if (belongs_together || is_doing || is_its_health || is_inside_comparison(when, at)) continue;
        // "我们拿了大龙 | 对面又死了两个": who does it stands before the joint.
        const auto is_joined_late = [&](std::size_t place) {
            return place > 0 && place < when.size() && when[place].text == "又" &&
                   means_any(when[place - 1], {"person", "objective"});
        };
        if (is_joined_late(at) || is_joined_late(at - 1)) continue;
        const auto before = without_joints(when.first(at)), after = without_joints(when.subspan(at));
        if (!names_something(before) || !names_something(after)) continue;
        if (is_mere_name(before) || is_mere_name(after)) continue;
        const LikelyMoment one = known.likeliest(before), other = known.likeliest(after);
        const auto is_idle = [](const LikelyMoment& moment, Part words) {
            return (moment.kind == "every" && !says_any(words, {"time", "often"})) ||
                   (moment.kind == "ends" && !says_any(words, {"end", "game", "outcome", "surrendered"}));
        };
        constexpr double hardly = 0.1;
        const bool is_unknown = known.sureness_of_known(before) < hardly || known.sureness_of_known(after) < hardly;
        if (is_idle(one, before) || is_idle(other, after) || is_unknown) continue;
        const auto joins = [](const Word& word) {
            return means_any(word,
                             {"and", "or", "stop", "clause", "when", "then", "whenever", "every", "after", "until"});
        };
        // "钱不到 | 一千", "2 of them | are missing"
        const bool is_measured = means_any(when[at - 1], {"low", "less", "above", "more"}) && is_amount(when[at]),
                   are_many = means_any(when[at - 1], {"people", "foes", "friends", "copula"}) &&
                              means_any(when[at], {"copula", "missing", "seen"});
        if (is_measured || are_many) continue;
        // Where a word or a mark joins them they are parted, if that makes sense at all.
        const bool is_and = means_any(when[at], {"and", "or", "stop"}) || is_joined_late(at + 1);
        const double likely = (is_and ? 4 : 1) * one.sureness * other.sureness;
        all.push_back({before, after, one, other, likely,
                       is_and || joins(when[at]) || joins(when[at - 1]) || begins_anew(when[at - 1], when[at]),
                       when[at].as("stop") || when[at - 1].as("stop")});
    }
    constexpr std::size_t most = 2;
    // "Baron | is up and two of them are dead" is parted by the "and" alone.
    const auto is_parted = [](const Halves& halves) { return halves.is_joined || halves.is_marked; };
    if (std::ranges::any_of(all, is_parted)) std::erase_if(all, std::not_fn(is_parted));
    std::ranges::stable_sort(all, std::greater{}, &Halves::likelihood);
    if (all.size() > most) all.resize(most);
    return all;
}

// "Every 2 minutes until 10": how often, he has said himself.
void keep_interval(Json& phrases, std::size_t said) {
    Json kept = Json::array();
    for (std::size_t i = 0; i < phrases.items().size(); ++i)
        if (i == said || !text_of(phrases[i]).starts_with("每隔")) kept.push(phrases[i]);
    phrases = std::move(kept);
}

// "From minute 20 on, when I die": a time that goes on for long is never one of two moments.
bool goes_on(std::string_view kind) {
    return one_of(kind, {"at_time", "until_time", "before_level", "team_ahead", "team_behind", "against"});
}

// What is counted all through the match, or happens
bool is_reached(std::string_view kind) {
    return one_of(kind, {"deaths", "kills",   "assists",     "others_deaths", "others_kills", "i_die",
                         "dies",   "i_kill",  "our_tower",   "their_tower",   "tower",        "i_buy",
                         "buys",   "we_take", "they_take",   "taken",         "level",        "others_level",
                         "gold",   "cs",      "first_blood", "multikill"});
}

// "十四分钟之前 | 对位死了", "I die | before 10 minutes", "三次 | by 8 min": beside something else that goes on until
// then. Who hasn't done it | by 8 min is told of that at that time.
std::string_view kind_beside(const LikelyMoment& moment, Part half, const LikelyMoment& other, Part rest) {
    if (!one_of(moment.kind, {"at_time", "until_time"})) return moment.kind;
    if (says_any(half, {"from_then"})) return "at_time";
    const bool is_still_open = is_reached(other.kind) && !says_any(rest, {"not", "no", "negation", "untold", "low"});
    const auto is_before = [&](const Word& word, const Word& next) {
        const std::string said = ascii_lower(word.text), after = ascii_lower(next.text);
        return (word.as("moment") && (next.as("before") || one_of(after, {"内", "以内", "之内", "里"}))) ||
               (next.as("moment") &&
                (one_of(said, {"before", "b4", "不到", "没到", "还没到", "还不到", "under", "within"}) ||
                 (is_still_open && one_of(said, {"by", "by the", "inside"}))));
    };
    if (std::ranges::adjacent_find(half, is_before) == half.end()) return moment.kind;
    // "20分钟以前不用管 | 大龙刷了再说": from then on
    const bool is_free = says_any(half, {"not", "no"}) || std::ranges::any_of(half, [](const Word& word) {
                             return one_of(word.text, {"不用", "不用管", "别管", "不管"});
                         });
    return is_free ? "at_time" : "until_time";
}

// "Their jungler is alive | and I'm low": that goes on, where by itself only his respawn is news.
void tell_who_lives(Conditions& conditions, std::size_t from, Part half) {
    constexpr std::string_view respawns = "复活", lives = "存活";
    if (!says_any(half, {"alive"})) return;
    Json phrases = Json::array();
    for (const Json& phrase : std::as_const(conditions.phrases).items()) {
        std::string text(text_of(phrase));
        const bool is_of_half = phrases.size() >= from && text.ends_with(respawns) && !text.contains("秒内");
        phrases.push(is_of_half ? replace_all(std::move(text), respawns, lives) : text);
    }
    conditions.phrases = std::move(phrases);
}

std::optional<Conditions> both_in(const Halves& halves, Part when) {
    const auto& [first, second, one, other, likelihood, is_joined, is_marked] = halves;
    if (one.kind == "starts" && says_any(first, {"level"})) return {};  // "一级 | 死了"
    // "十五分钟 | 不到一百刀": the farm belongs to its minute.
    const auto lacks_minute = [](std::string_view kind, Part half) {
        return kind == "cs_below" && !says_any(half, {"moment", "match_minute", "time", "rate"});
    };
    // "My team starts Baron and | I'm top" counts nobody.
    const auto counts_nobody = [](std::string_view kind, Part half) {
        return one_of(kind, {"more_alive", "fewer_alive"}) &&
               !says_any(half, {"die",     "alive",  "lives",      "respawn", "more",      "less",     "fewer",
                                "ahead",   "behind", "low",        "lacking", "advantage", "people",   "foes",
                                "friends", "number", "last_alive", "aced",    "all_alive", "all_ours", "last_enemy"});
    };
    // "对面打野三分钟了 | 才三级": that isn't the player's own level.
    const bool is_others_level = one_of(other.kind, {"level", "before_level"}) && says_any(first, {"foe"}) &&
                                 !says_any(first, {"self"}) && !says_any(second, {"person", "self", "we", "and"});
    if (is_others_level || lacks_minute(one.kind, first) || lacks_minute(other.kind, second) ||
        counts_nobody(one.kind, first) || counts_nobody(other.kind, second))
        return {};
    Conditions conditions;
    if (!add_condition(conditions, kind_beside(one, first, other, second), counted(one.kind, first))) return {};
    tell_who_lives(conditions, 0, first);
    const std::size_t of_first = conditions.phrases.size();
    const bool is_choice = conditions.joined == "or";
    // "When Rengar is 6 and I can't see | him", "when their adc is low and | has no Flash": the same one
    std::vector<Word> rest = counted(other.kind, second);
    const auto doer = std::ranges::find_if(first, [](const Word& word) {
        return word.as("person") && !word.as("self") && means_any(word, {"champion", "role"});
    });
    for (Word& word : rest)
        if (doer != first.end() && is_pronoun(word) && !ascii_lower(word.text).starts_with("it"))
            word.meanings = doer->meanings;
    // "对面中单没闪 | 而且残血": nobody else is spoken of since.
    const bool is_same = doer != first.end() && doer->as("foe") && other.kind == "my_health" &&
                         one_of(one.kind, {"no_flash", "his_health", "others_level", "near_me"}) &&
                         !says_any(second, {"person", "self", "we"});
    if (is_same) rest.insert(rest.begin(), *doer);
    if (!add_condition(conditions, is_same ? "his_health" : kind_beside(other, second, one, first), rest)) {
        if (doer == first.end() || !one_of(other.kind, {"no_flash", "his_health", "unseen"})) return {};
        rest.insert(rest.begin(), *doer);
        if (!add_condition(conditions, other.kind, rest)) return {};
    }
    tell_who_lives(conditions, of_first, second);
    const auto phrases = std::as_const(conditions.phrases).items();
    // "Their support is dead | and the ADC is alive" are two players.
    const auto who = [](const Json& phrase) {
        constexpr std::size_t state = std::string_view("阵亡").size();
        return text_of(phrase).substr(0, std::max(state, text_of(phrase).size()) - state);
    };
    const bool are_others =
        one_of(one.kind, {"dies", "respawns"}) && phrases.size() > 1 && who(phrases.front()) != who(phrases.back());
    const bool are_opposites = text_of(reminder_table()["kinds"][one.kind]["opposite"]) == other.kind && !are_others;
    if (phrases.size() > 1 && (phrases.front() == phrases.back() || (are_opposites && !says_any(when, {"or"}))))
        return {};
    // "They have Aatrox or Vladimir, and I've my first item": no reminder holds both kinds of joints.
    const Part between(first.data() + first.size(), second.data());
    if ((is_choice || conditions.joined == "or") && !says_any(between, {"or"})) return {};
    if (one.kind == "every") keep_interval(conditions.phrases, 0);
    if (other.kind == "every") keep_interval(conditions.phrases, conditions.phrases.items().size() - 1);
    // "Before minute 10, if I die": it comes when he dies, and not again and again.
    if (one.kind != "every" && other.kind != "every") keep_interval(conditions.phrases, conditions.phrases.size());
    // "A minute before dragon and before baron": they are never both.
    const bool are_moments = one.kind == other.kind && one_of(one.kind, {"spawns_soon", "at_time", "level", "taken"});
    if (says_any(when, {"or"}) || are_moments)
        conditions.joined = "or";
    else if (is_marked && !says_any(when, {"and"}) && !goes_on(one.kind) && !goes_on(other.kind))
        conditions.joined = "";  // "I'm level 6, I'm back": both, or either? He is asked.
    return conditions;
}

// "40 seconds before dragon | if I've 1000 gold": each half is a moment by itself, and nothing is left of what he said.
bool are_plain(const Halves& halves, const Conditions& conditions, MomentsOfParts& known) {
    constexpr double plain = 0.52;
    const LeftOut& left = conditions.left_out;
    const bool leaves_out = left.more > 0 || left.is_denied || !left.words.empty() || conditions.guessed > 0 ||
                            !conditions.missing.empty(),
               is_edge = one_of(halves.one.kind, {"starts", "ends"}) || one_of(halves.other.kind, {"starts", "ends"}),
               are_times =
                   one_of(halves.one.kind, {"every", "at_time"}) && one_of(halves.other.kind, {"every", "at_time"});
    const auto is_plain = [&](Part half, const LikelyMoment& moment) {
        return moment.sureness > plain && known.sureness_of_known(half) > plain;
    };
    return halves.is_joined && conditions.joined == "and" && !leaves_out && !are_times && !is_edge &&
           is_plain(halves.first, halves.one) && is_plain(halves.second, halves.other);
}

}

const std::vector<LikelyMoment>& MomentsOfParts::of(std::span<const Word> part) {
    std::vector<Word> words(part.begin(), part.end());
    const auto found = known_.find(words);
    return found != known_.end() ? found->second : known_.emplace(std::move(words), moments_in(part)).first->second;
}

LikelyMoment MomentsOfParts::likeliest(std::span<const Word> part) {
    LikelyMoment best;
    double all = 0;
    for (const LikelyMoment& moment : of(part)) {
        if (one_of(moment.kind, {several, "cant"})) continue;
        all += moment.sureness;
        if (moment.sureness > best.sureness) best = moment;
    }
    best.sureness /= std::max(all, 1e-9);
    return best;
}

double MomentsOfParts::sureness_of_known(std::span<const Word> part) {
    double known = 0;
    for (const LikelyMoment& moment : of(part))
        if (!one_of(moment.kind, {several, "cant"})) known += moment.sureness;
    return known;
}

std::vector<TwoMoments> two_moments_of(std::string_view text, const std::vector<Word>& sentence,
                                       MomentsOfParts& known) {
    const std::vector<Word> when = words_of_moment(several, text, sentence);
    // "I want my first item by minute 11": one goal
    if (says_any(when, {"goal"}) && says_any(when, {"moment"}) &&
        !says_any(when, {"clause", "and", "or", "whenever", "every"}))
        return {};
    std::vector<TwoMoments> all;
    for (const Halves& halves : halves_of(when, known)) {
        auto conditions = both_in(halves, when);
        if (!conditions || is_opposite(conditions->left_out, sentence)) continue;
        if (is_for_friend(text)) ask_whose(conditions->phrases, when);
        conditions->are_all = are_plain(halves, *conditions, known);
        TwoMoments two{halves.one.kind, halves.other.kind, *std::move(conditions),
                       std::min(halves.one.sureness, halves.other.sureness), halves.is_joined || halves.is_marked};
        // "Under 30% health or mana under | 20": parted elsewhere they say less.
        const auto same = std::ranges::find_if(
            all, [&](const TwoMoments& other) { return other.first == two.first && other.second == two.second; });
        if (same == all.end()) {
            all.push_back(std::move(two));
            continue;
        }
        const bool is_same = two.conditions.phrases == same->conditions.phrases &&
                             two.conditions.joined == same->conditions.joined,
                   is_said = is_same && two.conditions.are_all;
        if (two.conditions.left_out.more < same->conditions.left_out.more) *same = std::move(two);
        same->conditions.are_all |= is_said;
    }
    return all;
}

std::optional<Conditions> known_half_of(std::string_view text, const std::vector<Word>& sentence) {
    constexpr double surely = 0.75, hardly = 0.4;
    const std::vector<Word> when = words_of_moment(several, text, sentence);
    MomentsOfParts known;
    std::optional<Conditions> best;
    double sureness = surely;
    const auto try_half = [&](Part half, Part other) {
        const LikelyMoment moment = known.likeliest(half);
        const double sure = moment.sureness * known.sureness_of_known(half);
        if (sure <= sureness || known.sureness_of_known(other) > hardly) return;
        Conditions conditions;
        // Of these he would name the other half's time.
        const bool is_at = std::ranges::any_of(half, [](const Word& word) {
            return one_of(ascii_lower(word.text), {"at", "by", "到"});
        });
        if (one_of(moment.kind, {"every", "against", "starts", "ends"}) || (moment.kind == "at_time" && !is_at) ||
            !add_condition(conditions, moment.kind, half))
            return;
        const LeftOut& left = conditions.left_out;
        if (!conditions.refusal.empty() || text_of(conditions.phrases[0]).empty() || conditions.guessed > 0 ||
            left.more > 0 || left.is_denied || is_opposite(left, sentence))
            return;
        conditions.left_out.words = between(other.front().text.data(), other.back().text.end());
        conditions.left_out.is_condition = true;
        sureness = sure;
        best = std::move(conditions);
    };
    const auto joins = [](const Word& word) {
        return means_any(word, {"and", "stop", "clause", "when", "then"}) || one_of(word.text, {"而", "而且", "并且"});
    };
    const auto is_mark = [](const Word& word) { return word.as("stop") != nullptr; };
    for (std::size_t at = 1; at < when.size(); ++at) {
        // Beyond a comma may stand anything.
        const bool is_joined =
            (joins(when[at]) && !is_mark(when[at])) || (joins(when[at - 1]) && !is_mark(when[at - 1]));
        if (!is_joined) continue;
        const auto without_edges = [&](Part part) {
            while (!part.empty() && joins(part.front())) part = part.subspan(1);
            const auto ends = [&](const Word& word) { return joins(word) || ascii_equal(word.text, "say"); };
            while (!part.empty() && ends(part.back())) part = part.first(part.size() - 1);
            return part;
        };
        const Part before = without_edges(Part(when).first(at)), after = without_edges(Part(when).subspan(at));
        if (!names_something(before) || !names_something(after)) continue;
        try_half(before, after);
        try_half(after, before);
    }
    return best;
}

}
