#include "base/game/sentences/said_moment.hpp"
#include <algorithm>
#include <cmath>
#include <functional>
#include <utility>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "base/game/sentences/agreement.hpp"
#include "base/game/sentences/comparisons.hpp"
#include "base/game/sentences/distinctions.hpp"
#include "base/game/sentences/exceptions.hpp"
#include "base/game/sentences/filling.hpp"
#include "base/game/sentences/flashes.hpp"
#include "base/game/sentences/left_out.hpp"
#include "base/game/sentences/time_spans.hpp"

namespace tarnivel::sentences {

namespace {

using Part = std::span<const Word>;

constexpr std::string_view from_now = "从现在起";

// A phrase of the table; some are for what the sentence "says" alone, as "objective:scuttle".
struct Phrase {
    const Json& told;
    std::vector<Slot> says = read_slots(told["says"]);

    bool is_for(Part when) const { return says_all(says, when) && !says_one(read_slots(told["unless"]), when); }
};

bool is_pronoun(const Word& word) { return word.as("him") && !word.as("opponent"); }

bool is_time(const Word& word) { return means_any(word, {"match_minute", "time", "moment"}); }

// The first phrase of that kind that these words fill
std::optional<std::string> first_filled(std::string_view kind, Part when) {
    for (const Json& phrase : reminder_table()["kinds"][kind]["phrases"].items()) {
        if (phrase.contains("refuse") || phrase.contains("open") || !Phrase{phrase}.is_for(when)) continue;
        if (auto filled = Filling(when).fill(phrase.is_text() ? text_of(phrase) : text_of(phrase["phrase"])))
            return filled;
    }
    return {};
}

// "Elder or Baron", "大龙小龙", "at 5 10 and 15", "at 1100 gold and again at 1900": the same for each that he names
std::vector<std::string> same_for_others(std::string_view kind, Part when, Filling& filling) {
    const auto joins = [](const Word& word) {
        return means_any(word, {"and", "or", "stop", "fill", "at", "particle"});
    };
    // Of a list only the last one may be joined by a word.
    const auto is_listed = [&](std::size_t place) {
        return joins(when[place]) || filling.is_taken(place) || filling.fellow_of(place);
    };
    std::vector<std::string> others;
    std::vector<Word> rest(when.begin(), when.end());  // without those that are known already
    for (std::size_t at = 0; at < when.size(); ++at) {
        const auto alike = filling.fellow_of(at), fellow = alike ? alike : filling.somebody_beside(at);
        if (!fellow) continue;
        const auto [first, last] = std::minmax(at, *fellow);
        // "6级11级16级都提醒我"
        const bool are_levels = std::ranges::all_of(when.subspan(first, last - first + 1), [](const Word& word) {
            return means_any(word, {"level", "small"}) || (word.as("moment") && !is_ascii(word.text));
        });
        bool are_listed = !is_ascii(when[at].text) && (are_levels || (last == first + 1 && !is_amount(when[at])));
        std::size_t end = last;
        for (std::size_t next = last + 1; alike && next < when.size() && is_listed(next); ++next)
            if (filling.fellow_of(next)) end = next;
        if (says_any(when.subspan(first + 1, end - first - 1), {"and", "or", "stop"})) {
            are_listed = true;
            for (std::size_t place = first + 1; place < last; ++place) are_listed &= is_listed(place);
        }
        if (!are_listed) continue;
        std::vector<Word> other = rest;
        other[*fellow].meanings = std::exchange(other[at].meanings, {});
        const auto filled = first_filled(kind, other);
        if (!filled || *filled == "开局0秒" || *filled == first_filled(kind, when)) continue;
        // "Between 10 and 14 minutes" begins at 10.
        if (first == 0 || !ascii_equal(when[first - 1].text, "between")) others.push_back(*filled);
        filling.take_as(at, *fellow);
        rest[at].meanings.clear();
    }
    return others;
}

void add_left_out(LeftOut& all, LeftOut more) {
    if (all.words.empty()) all.words = std::move(more.words);
    all.more += more.more;
    all.usual += more.usual;
    all.amounts += more.amounts;
    all.names += more.names;
    all.twists += more.twists;
    all.is_denied |= more.is_denied;
    all.is_condition |= more.is_condition;
    all.held.insert(all.held.end(), more.held.begin(), more.held.end());
}

// "Both dragon and baron", "下路两个都死了": all at once
bool are_meant_together(Part when, std::string_view kind) {
    // Of these one comes after the other.
    const bool are_single =
        one_of(kind, {"spawns_soon", "at_time", "level", "taken", "we_take", "they_take", "each_level"});
    // "大龙小龙刷了都 | 提醒我": each of them
    const bool ends_so = !when.empty() && when.back().text == "都";
    if (kind == "all_alive") return true;
    // "下路 | 死了两个", "their bot lane is missing"
    const auto are_two = [](const Word& word) {
        return (word.as("people") && word.as("people")->value == "2") || one_of(word.text, {"dead", "都死了"});
    };
    const bool is_lane = one_of(kind, {"unseen", "recalls"}) || (kind == "dies" && std::ranges::any_of(when, are_two));
    return (is_lane ||
            says_any(ends_so ? when.first(when.size() - 1) : when, {"both", "bot_duo", "all_of_them", "whole_team"})) &&
           !says_any(when, {"or"}) && !are_single;
}

void add_delay(Conditions& conditions, const Json& phrase, Part when, Filling& filling) {
    if (const auto delay = phrase["delay"].as_f64()) {
        // "Twenty seconds before their inhibitor respawns", "when it's about to"
        constexpr std::uint64_t soon = 30;
        const std::uint64_t usual = says_any(when, {"soon"}) ? soon : phrase["lead"].as_u64().value_or(0);
        const auto lead = filling.fill(fmt::format("{{notice={}}}", usual));
        conditions.delay = *delay - parse_f64(*lead).value_or(0);
    } else if (const auto said = phrase["delay"].as_text()) {
        conditions.delay = parse_f64(*filling.fill(*said));  // "when I've been in base for 10 seconds"
    }
}

// "Only when I play Zed", "during laning": what may have to hold beside any moment
void add_company(Conditions& conditions, Part when, Filling& filling, std::vector<Slot>& says) {
    // A habit that names no moment is one with that champion.
    if (conditions.joined != "and" || !conditions.missing.items().empty()) return;
    for (const Json& company : reminder_table()["beside"].items()) {
        const Phrase read{company};
        const auto filled = read.is_for(when) ? filling.fill(text_of(company["phrase"])) : std::nullopt;
        const auto known = std::as_const(conditions.phrases).items();
        if (!filled || std::ranges::find(known, Json(*filled)) != known.end()) continue;
        conditions.phrases.push(*filled);
        says.insert(says.end(), read.says.begin(), read.says.end());
    }
}

// How many seconds before its spawn; "20 minutes before Baron" is a time of the match.
constexpr double longest_lead = 300;
double lead_in(std::string_view phrase) {
    constexpr std::string_view before = "刷新前";
    const std::size_t at = phrase.find(before);
    if (at == std::string_view::npos) return 0;
    const std::string_view seconds = phrase.substr(at + before.size());
    return parse_f64(seconds.substr(0, seconds.find("秒"))).value_or(0);
}

bool add_condition(Conditions& conditions, std::string_view kind, Part when) {
    for (const Json& phrase : reminder_table()["kinds"][kind]["phrases"].items()) {
        Phrase read{phrase};
        if (!read.is_for(when)) continue;
        Filling filling(when);
        auto filled = filling.fill(phrase.is_text() ? text_of(phrase) : text_of(phrase["phrase"]));
        if (kind == "spawns_soon" && filled && lead_in(*filled) > longest_lead) return false;
        // Who or what is named in both is the same: "EZ is 0/3", "we're at Baron", which is up.
        const std::string_view second = text_of(phrase["also"]);
        const bool is_same = second.starts_with("{person}") || second.starts_with("{objective}");
        const auto also = is_same ? Filling(when).fill(second) : filling.fill(second);
        if (!filled || !also) continue;
        conditions.guessed += filling.guessed();
        if (const auto open = phrase["open"].as_text()) {
            leave_open(conditions, *filled, *open);
            ++conditions.guessed;
        }
        if (const auto refusal = phrase["refuse"].as_text()) conditions.refusal = *refusal;
        if (const auto why = phrase["why"].as_text()) conditions.why = *why;
        conditions.is_for_once |= phrase["once"].as_bool() == true;
        add_delay(conditions, phrase, when, filling);
        const auto add = [&, is_something_else = phrase["asks"].as_bool() == true](const std::string& each) {
            conditions.phrases.push(is_something_else ? in_doubt(each) : each);
        };
        add(*filled);
        if (!also->empty()) conditions.phrases.push(*also);
        const bool are_together = are_meant_together(when, kind);
        for (const std::string_view other : split_white_space(text_of(phrase["each"]))) {
            add(replace_all(*filled, text_of(phrase["of"]), other));
            conditions.joined = are_together ? "and" : "or";
        }
        if (also->empty() && conditions.missing.empty())
            for (const std::string& other : same_for_others(kind, when, filling)) {
                add(other);
                const bool are_people = says_any(when, {"champion", "role"}) &&
                                        !one_of(kind, {"at_time", "level", "gold", "cs", "spawns_soon"});
                if (!are_together && (!are_people || says_any(when, {"or"}))) conditions.joined = "or";
            }
        if (are_together && conditions.phrases.size() > 1) read.says.emplace_back("both");
        if (kind == "dies" && conditions.phrases.size() > 1) read.says.emplace_back("aced");  // "都死了"
        // Which lane is his depends on the match.
        const auto is_his_own = [](const Word& word) {
            return word.as("my_structure") && ascii_lower(word.text).starts_with("my ");
        };
        if (*filled == "我方防御塔被摧毁" && std::ranges::any_of(when, is_his_own)) conditions.why = "own_tower";
        if (conditions.why.empty() && says_any(when, {"too_short"})) conditions.why = "too_short";
        if (filled->contains("对位") && says_any(when, {"champion", "anyone", "of_all"}) &&
            !says_any(when, {"opponent"}) && conditions.why.empty())
            conditions.why = "opponent";
        if (conditions.refusal.empty()) add_company(conditions, when, filling, read.says);
        const bool is_from_now = filled->starts_with(from_now);
        add_left_out(conditions.left_out, left_out(is_from_now ? "at_time" : kind, when, read.says, filling));
        return true;
    }
    return false;
}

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

// "We're five and they're four", "5v4": by how many there are more; false where he compares nothing
bool tell_difference(std::vector<Word>& when) {
    std::vector<Word*> counts;
    for (Word& word : when)
        if (means_any(word, {"number", "people", "foes", "friends"})) counts.push_back(&word);
    if (counts.size() != 2) return false;
    // "3 of them are | dead | and we have 4 alive": he waits for the deaths.
    if (const auto die = std::ranges::find_if(when, [](const Word& word) { return word.as("die") != nullptr; });
        die != when.end()) {
        const bool is_first = std::abs(counts[0] - &*die) <= std::abs(counts[1] - &*die);
        counts[is_first ? 1 : 0]->meanings = {{"fill", ""}};
        return true;
    }
    const auto count = [](const Word& word) {
        for (const char* group : {"number", "people", "foes", "friends"})
            if (word.as(group)) return value_in(word, group);
        return 0.0;
    };
    const double difference = std::abs(count(*counts[0]) - count(*counts[1]));
    if (difference < 1) return false;
    counts[0]->meanings = {{"people", fmt::format("{:.0f}", difference)}};
    counts[1]->meanings = {{"fill", "fill"}};
    return true;
}

// "对面只剩 | 三个人", "if they're | only | 3": the others are dead, or not to be seen.
void count_the_dead(std::vector<Word>& when) {
    constexpr double all = 5;
    for (std::size_t at = 0; at + 1 < when.size(); ++at) {
        if (!one_of(ascii_lower(when[at].text), {"只剩", "只剩下", "就剩", "还剩", "仅剩", "只有", "only", "just"}))
            continue;
        for (const char* group : {"people", "foes", "friends", "number"}) {
            if (!when[at + 1].as(group) || value_in(when[at + 1], group) >= all) continue;
            when[at + 1].meanings = {{"people", fmt::format("{:.0f}", all - value_in(when[at + 1], group))}};
            when[at].meanings = {{"die", ""}};
            return;
        }
    }
}

// "When they're | 4", "one | enemy left": so many live, and the others are dead.
void count_the_living(std::vector<Word>& when) {
    constexpr double all = 5;
    const auto is_difference = [](const Word& word) {
        const std::string said = ascii_lower(word.text);
        return one_of(said, {"少了", "hit"}) || (word.as("side") && said.ends_with(" up")) ||
               means_any(word, {"die", "more", "less", "fewer", "advantage", "ahead", "behind", "lacking", "missing",
                                "than", "lose", "lane", "place", "objective", "structure", "towers", "fight"});
    };
    if (std::ranges::any_of(when, is_difference)) return;
    const bool says_living = says_any(when, {"alive", "left"});
    const Word* before = nullptr;
    for (Word& word : when) {
        const bool is_told = says_living || (before && before->as("side"));
        if (word.as("side") || !means_any(word, {"fill", "copula", "enough"})) before = &word;
        for (const char* group : {"people", "foes", "friends", "number"})
            if (is_told && word.as(group) && value_in(word, group) < all) {
                word.meanings = {{"people", fmt::format("{:.0f}", all - value_in(word, group))}, {"die", ""}};
                return;
            }
    }
}

// "They have | 3 | alive and Baron is up": two are dead.
std::vector<Word> counted(std::string_view kind, Part part) {
    std::vector<Word> words(part.begin(), part.end());
    if (!one_of(kind, {"more_alive", "fewer_alive"})) return words;
    count_the_dead(words);
    if (!tell_difference(words)) count_the_living(words);
    return words;
}

std::optional<Conditions> both_in(const Halves& halves, Part when) {
    const auto& [first, second, one, other, likelihood, is_joined, is_marked] = halves;
    if (one.kind == "starts" && says_any(first, {"level"})) return {};  // "一级 | 死了"
    // "十五分钟 | 不到一百刀": the farm belongs to its minute.
    const auto lacks_minute = [](std::string_view kind, Part half) {
        return kind == "cs_below" && !says_any(half, {"moment", "match_minute", "time", "rate"});
    };
    if (lacks_minute(one.kind, first) || lacks_minute(other.kind, second)) return {};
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

// "Twice a minute", "每分钟提醒我两次": the time from one to the next
void part_time(std::vector<Word>& when) {
    const auto times = std::ranges::find_if(when, [](const Word& word) { return word.as("times") != nullptr; });
    const auto time = std::ranges::find_if(when, [](const Word& word) { return word.as("time") != nullptr; });
    double count = times == when.end() ? 1 : parse_f64(times->as("times")->value).value_or(1);
    if (says_any(when, {"every_other"})) count = 1.0 / 2;
    if (count == 1 || time == when.end()) return;
    const double seconds = parse_f64(time->as("time")->value).value_or(0);
    time->meanings = {{"time", fmt::format("{:.0f}", seconds / count)}};
}

// "每分钟不到 | 六个", "CS per minute drops under | 8", "6 cs a minute"
void tell_rate(std::vector<Word>& when) {
    const auto is_each = [](const Word& word, const Word& next) {
        const bool is_counted = means_any(word, {"cs", "number"}) && ascii_lower(next.text).starts_with("a ");
        return (word.as("every") || is_counted) && next.as("time") && next.as("time")->value == "60";
    };
    const auto each = std::ranges::adjacent_find(when, is_each);
    if (each == when.end() || says_any(when, {"rate"})) return;
    each[1].meanings = {{"fill", ""}};
    for (Word& word : when)
        for (const char* group : {"cs", "number", "people"})
            if (word.as(group)) {
                word.meanings = {{"rate", word.as(group)->value}};
                return;
            }
}

// "Under 70 at 10", "less than 6 per minute at 15": which number is the farm, and which the time
void tell_farm_from_time(std::vector<Word>& when) {
    constexpr double minute = 60;
    const auto largest_of = [&](std::string_view group) -> Word* {
        Word* largest = nullptr;
        for (Word& word : when)
            if (word.as(group) && (!largest || value_in(word, group) > value_in(*largest, group))) largest = &word;
        return largest;
    };
    Word* const rate = largest_of("rate");
    Word* const farm = rate ? rate : largest_of("cs") ? largest_of("cs") : largest_of("number");
    double minutes = 0;
    for (Word& word : when) {
        if (&word == farm || !means_any(word, {"moment", "number"})) continue;
        minutes = word.as("moment") ? value_in(word, "moment") / minute : value_in(word, "number");
        word.meanings = {{"moment", fmt::format("{:.0f}", minutes * minute)}};
        break;
    }
    if (rate && minutes == 0) {
        constexpr double usual = 10;
        const double each = value_in(*rate, "rate");
        rate->meanings.push_back({"cs", fmt::format("{:.0f}", each * usual)});
        when.push_back({rate->text.substr(rate->text.size()), {{"moment", fmt::format("{:.0f}", usual * minute)}}});
    } else if (rate)
        rate->meanings = {{"cs", fmt::format("{:.0f}", value_in(*rate, "rate") * minutes)}};
    else if (farm)
        farm->meanings = {{"cs", farm->as("cs") ? farm->as("cs")->value : farm->as("number")->value}};
}

// "When I can afford Infinity Edge"; "50 short of Luden's" tells what he still lacks.
void tell_prices(std::vector<Word>& when) {
    static const Json prices = json_resource("game/item_prices.json")["prices"];
    constexpr double least_waited_for = 300;
    double highest = 0;
    for (Word& word : when)
        if (const Meaning* item = word.as("item"))
            if (const auto price = prices[item->value].as_u64()) {
                word.meanings.push_back({"price", std::to_string(*price)});
                highest = std::max(highest, static_cast<double>(*price));
            }
    for (Word& word : when)
        if (word.as("gold") && value_in(word, "gold") < std::min(highest, least_waited_for)) word.meanings.clear();
}

// "三分十五河蟹刷，提前十秒叫我": how long before counts, and not when.
void heed_notice(std::vector<Word>& when) {
    const auto is_notice = [](const Word& word, const Word& next) {
        return one_of(word.text, {"提前", "提早"}) && next.as("notice");
    };
    const auto found = std::ranges::adjacent_find(when, is_notice);
    if (found == when.end()) return;
    const char* lead = found[1].text.data();
    std::erase_if(when, [&](const Word& word) { return word.as("time") && word.text.data() != lead; });
}

// "Thirty before herald": seconds go without saying.
void tell_seconds(std::vector<Word>& when) {
    constexpr double least = 10;
    if (says_any(when, {"time"})) return;
    for (Word& word : when)
        if (word.as("number") && value_in(word, "number") >= least)
            word.meanings.push_back({"seconds", word.as("number")->value});
}

// Plates fall at a time that everybody knows, and so do the first minions come.
void tell_plates(std::vector<Word>& when) {
    constexpr double early = 60;
    // "Wave | 5" is no minute.
    for (Word& word : when)
        if (word.as("plates"))
            std::erase_if(word.meanings, [](const Meaning& each) { return each.group == "match_minute"; });
    const bool is_told = std::ranges::any_of(when, [](const Word& word) {
        return means_any(word, {"moment", "match_minute"}) && !word.as("notice");
    });
    const auto plates = std::ranges::find_if(when, [](const Word& word) { return word.as("plates") != nullptr; });
    if (is_told || plates == when.end()) return;
    // "Before plates | fall", "镀层 | 快没 | 的时候": in time to do something about it
    const auto is_end = [](const Word& word) {
        return means_any(word, {"fall", "fill", "copula", "particle", "plates"});
    };
    const auto next = std::find_if_not(plates + 1, when.end(), is_end);
    const bool is_soon = next != when.end() && (next->as("soon") || next->text.starts_with("快")),
               is_before = next != when.end() && next->as("before");
    const double at = parse_f64(plates->as("plates")->value).value_or(0);
    const bool is_early = (is_soon || is_before) && at > early && !says_any(when, {"notice", "no", "not", "until"});
    plates->meanings.push_back({"moment", fmt::format("{:.0f}", is_early ? at - early : at)});
    if (is_early) next->meanings = {{"fill", ""}};
}

// "A minute | before", "提前 | 一分钟"
bool is_lead(const Word& word, const Word& next) {
    return (word.as("notice") && next.as("before")) || (word.as("before") && next.as("notice"));
}

// "Plates fall at 14 minutes, tell me a minute before", "提前一分钟", "出兵还有十秒": the time itself, less that
void tell_lead(std::vector<Word>& when) {
    const auto is_left = [](const Word& word) { return one_of(word.text, {"还有", "还剩"}); };
    const auto is_still = [&](const Word& word, const Word& next) { return is_left(word) && next.as("notice"); };
    auto found = std::ranges::adjacent_find(when, is_still);
    const auto is_other = [&](const Word& word) { return word.as("moment") && !word.as("notice"); };
    if (found == when.end() || std::ranges::none_of(when, is_other)) {
        std::erase_if(when, is_left);
        found = std::ranges::adjacent_find(when, is_lead);
    }
    if (found == when.end()) return;
    const auto lead = found->as("notice") ? found : found + 1;
    const auto time =
        std::ranges::find_if(when, [&](const Word& word) { return &word != &*lead && word.as("moment"); });
    if (time == when.end()) return;
    time->meanings = {{"moment", fmt::format("{:.0f}", value_in(*time, "moment") - value_in(*lead, "notice"))}};
    when.erase(found, found + 2);
}

// "Before 14 minutes": in time to do something about it
void warn_ahead(std::vector<Word>& when) {
    constexpr double early = 60, nearly = 30;  // "快到14分钟"
    if (says_any(when, {"notice", "no", "not", "negation", "until", "every"})) return;
    // "Almost | 14 minutes", "十四分钟 | 快到了"
    const auto is_nearly = [](const Word& word) {
        return one_of(ascii_lower(word.text), {"快到", "快到了", "快", "almost", "nearly"});
    };
    const auto is_before = [&](const Word& word, const Word& next) {
        return ((word.as("before") || is_nearly(word)) && next.as("moment")) ||
               (word.as("moment") && (next.as("before") || is_nearly(next)));
    };
    const auto found = std::ranges::adjacent_find(when, is_before);
    if (found == when.end()) return;
    Word& time = found->as("moment") ? *found : found[1];
    const double ahead = is_nearly(found->as("moment") ? found[1] : *found) ? nearly : early;
    if (value_in(time, "moment") > ahead)
        time.meanings = {{"moment", fmt::format("{:.0f}", value_in(time, "moment") - ahead)}};
}

// "对面打野不在 | 上半区": then he is on the other one.
void turn_denied_half(std::vector<Word>& when) {
    constexpr std::pair<std::string_view, std::string_view> halves[] = {
        {"upper", "lower"}, {"lower", "upper"}, {"top", "bot"}, {"bot", "top"}};
    for (std::size_t at = 0; at + 1 < when.size(); ++at) {
        if (!one_of(when[at].text, {"不在", "没在"})) continue;
        for (Meaning& meaning : when[at + 1].meanings)
            for (const auto& [said, other] : halves)
                if (one_of(meaning.group, {"place", "lane"}) && meaning.value == said) {
                    meaning.value = other;
                    when[at].meanings = {{"fill", ""}};
                    break;
                }
    }
}

// "血量剩两格": so little can't be meant in percent.
void forget_tiny_shares(std::vector<Word>& when) {
    constexpr double least = 5;
    for (Word& word : when)
        if (word.as("share") && value_in(word, "share") < least) word.meanings = {{"fill", ""}};
}

// "中路miss超过五秒": sooner than that nobody counts as missing.
void wait_long_enough(std::string_view kind, std::vector<Word>& when) {
    const bool is_long =
        kind == "several_unseen" || says_any(when, {"jungler", "people", "foes", "number", "everybody"});
    const double least = is_long ? 15 : 10;
    for (Word& word : when)
        if (word.as("time") && value_in(word, "time") < least)
            word.meanings = {{"time", fmt::format("{:.0f}", least)}, {"too_short", ""}};
}

// "下路 | 打起来了，我还在 | 上路": where they fight, and not where he is
void heed_place_of_fight(std::vector<Word>& when) {
    const auto fight = std::ranges::find_if(when, [](const Word& word) {
        return means_any(word, {"fight", "fight_elsewhere"});
    });
    const auto is_place = [](const Word& word) { return means_any(word, {"lane", "place", "objective"}); };
    if (fight == when.end()) return;
    const bool is_before = fight != when.begin() && !is_place(*fight) && is_place(*(fight - 1));
    const auto place = is_before ? fight - 1 : std::find_if(fight, when.end(), is_place);
    for (auto word = when.begin(); word != when.end(); ++word)
        if (word != place && place != when.end() && is_place(*word)) word->meanings = {{"fill", ""}};
}

// "I can see | all five", "三个敌人 | 露头": how many may be out of sight then
void count_the_unseen(std::vector<Word>& when) {
    constexpr double all = 5;
    if (!says_any(when, {"seen"}) || says_any(when, {"missing", "die", "negation", "not", "no", "less"})) return;
    const bool is_only = says_any(when, {"low"});  // "只看得到 | 两个敌人": the others are missing
    for (Word& word : when) {
        const bool is_everybody = means_any(word, {"everybody", "all_of_them"});
        double seen = is_everybody ? all : 0;
        for (const char* group : {"people", "foes", "number"})
            if (!is_everybody && word.as(group)) seen = value_in(word, group);
        if (seen < 1) continue;
        word.meanings = {{is_only ? "people" : "most_unseen", fmt::format("{:.0f}", std::max(1.0, all - seen))}};
        return;
    }
}

// "我旁边有 | 三个队友": the player himself is counted, too.
void count_himself(std::vector<Word>& when) {
    constexpr double all = 5;
    for (Word& word : when)
        if (word.as("friends") && says_any(when, {"near"}))
            word.meanings.push_back(
                {"with_mates", fmt::format("{:.0f}", std::min(all, value_in(word, "friends") + 1))});
}

// "Don't let me split while their jungler is | alive": it goes on, and isn't the second in which he respawns.
void tell_alive_from_respawn(std::vector<Word>& when) {
    if (says_any(when, {"respawn", "back", "soon", "time"})) return;
    for (Word& word : when)
        if (word.as("alive")) word.meanings.push_back({"still_alive", ""});
}

// "They have 4 top, | 1 | missing": so many, and not those who are seen
void count_the_missing(std::vector<Word>& when) {
    // "Nobody | is | missing"
    const auto nobody = std::ranges::find_if(when, [](const Word& word) { return word.as("nobody") != nullptr; });
    const auto state = std::find_if_not(nobody == when.end() ? nobody : nobody + 1, when.end(),
                                        [](const Word& word) { return word.as("copula") != nullptr; });
    if (state != when.end() && state->as("missing")) {
        nobody->meanings = {{"most_unseen", "1"}};
        return;
    }
    const auto is_count = [](const Word& word) { return means_any(word, {"number", "people", "foes"}); };
    const auto is_missing = [&](const Word& word, const Word& next) { return is_count(word) && next.as("missing"); };
    const auto meant = std::ranges::adjacent_find(when, is_missing);
    if (meant == when.end()) return;
    for (Word& word : when)
        if (&word != &*meant && is_count(word)) word.meanings = {{"fill", ""}};
}

// "对位出了 | 魔抗鞋": those boots, and not just any such item
void name_boots(std::vector<Word>& when) {
    for (Word& word : when) {
        const std::string said = ascii_lower(word.text);
        const auto is_one_of = [&](Words names) {
            return std::ranges::any_of(names, [&](std::string_view name) { return said.contains(name); });
        };
        if (!word.as("category")) continue;
        if (is_one_of({"魔抗鞋", "magic resist boots", "mr boots"})) word.meanings = {{"item", "3111"}};
        if (is_one_of({"护甲鞋", "布甲鞋", "armor boots", "armour boots"})) word.meanings = {{"item", "3047"}};
    }
}

// "If he has more cs than me | at 10": minutes
void tell_minute_from_farm(std::vector<Word>& when) {
    if (!says_any(when, {"than"})) return;
    for (std::size_t at = 1; at < when.size(); ++at)
        if (ascii_equal(when[at - 1].text, "at") && when[at].as("match_minute") && !when[at].as("cs"))
            when[at].meanings = {{"moment", std::string(when[at].as("match_minute")->value)}};
}

// "前四分钟 | 没看到对面打野", "in the first | 4 minutes": until when it holds, and not how long he has to be gone
void tell_first_minutes(std::vector<Word>& when) {
    for (std::size_t at = 0; at + 1 < when.size(); ++at) {
        const bool begins = one_of(when[at].text, {"前", "头"}) && (at == 0 || when[at - 1].as("stop"));
        const Meaning* end = when[at + 1].as("moment");
        if (!end || (!begins && !ascii_equal(when[at].text, "first"))) continue;
        // "After | the | first | 5 minutes"
        const bool is_over = (at > 1 && ascii_equal(when[at - 2].text, "after")) ||
                             (at + 2 < when.size() && !is_ascii(when[at + 2].text) && when[at + 2].as("after"));
        when[at + 1].meanings = {{is_over ? "looked_at" : "first_minutes", end->value}};
        when[at].meanings = {{"fill", ""}};
    }
}

// "If I haven't backed for 5 minutes", "五分钟没参团": how long, and no time of the match
void tell_span(std::vector<Word>& when) {
    for (std::size_t at = 0; at < when.size(); ++at) {
        const std::string before = at > 0 ? ascii_lower(when[at - 1].text) : "";
        const bool is_span =
            one_of(before, {"for", "in", "over", "more than", "longer than", "within", "超过", "连续"}) ||
            (at + 1 < when.size() && !says_any(when, {"item", "category", "thing"}) &&
             !when[at + 1].text.starts_with("还") &&  // "十二分钟 | 还没": by then
             means_any(when[at + 1], {"negation", "not", "no", "untold"}));
        if (when[at].as("time") && is_span)
            std::erase_if(when[at].meanings, [](const Meaning& each) {
                return one_of(each.group, {"moment", "match_minute"});
            });
    }
}

// "Not on the map | at | 2:30": when he looks, and not how long somebody has been gone
void tell_clock(std::vector<Word>& when) {
    for (std::size_t at = 1; at < when.size(); ++at)
        if (const Meaning* time = when[at].as("moment"); time && one_of(ascii_lower(when[at - 1].text), {"at", "@"}))
            when[at].meanings = {{"looked_at", time->value}};
}

// "If bot tower is still up | at 12", "if I still don't have boots | at 10": minutes go without saying.
void tell_bare_minute(std::vector<Word>& when) {
    if (says_any(when, {"time", "moment"})) return;
    for (std::size_t at = 1; at < when.size(); ++at)
        if (const Meaning* minute = when[at].as("match_minute");
            minute && one_of(ascii_lower(when[at - 1].text), {"at", "by"}) &&
            says_any(Part(when).first(at), {"not", "no", "negation", "untold", "still_up"})) {
            when[at].meanings = {{"moment", std::string(minute->value)}};
            return;
        }
}

// "Use my trinket | when it's ready": what is ready stands in the text.
void name_what_is_ready(std::vector<Word>& when, std::string_view text, Part sentence) {
    const bool is_ready = says_any(when, {"ready", "ready_word"}), expires = says_any(when, {"expires"});
    if (!says_any(when, {"him"}) || (!is_ready && !expires) ||
        says_any(when, {"spell", "ability", "item", "ward", "objective"}))
        return;
    const char* const named = expires ? "objective" : "ward";  // "use herald | before it expires"
    std::ranges::copy_if(sentence, std::back_inserter(when),
                         [&](const Word& word) { return begins_in(text, word) && word.as(named); });
}

// "In 5 minutes", "五分钟后": from now on
void mark_time_from_now(std::vector<Word>& when) {
    if (says_any(when, {"not", "negation"})) return;  // "if I haven't backed in 5 minutes"
    for (std::size_t at = 0; at < when.size(); ++at) {
        const Meaning* time = when[at].as("time");
        if (!time) continue;
        const bool is_about = at > 1 && when[at - 1].as("fill");  // "in like twenty minutes"
        const std::string before = at > 0 ? ascii_lower(when[at - (is_about ? 2 : 1)].text) : "",
                          after = at + 1 < when.size() ? ascii_lower(when[at + 1].text) : "";
        if (one_of(before, {"in", "过", "再过", "等"}) ||
            one_of(after, {"from", "from now", "later", "后", "之后", "以后"}))
            when[at].meanings.push_back({"from_now", time->value});
    }
    // "My bus is in 45 minutes, warn me when there's | 15 left"
    const auto whole = std::ranges::find_if(when, [](const Word& word) { return word.as("from_now") != nullptr; });
    const auto lead = std::ranges::adjacent_find(when, [&](const Word& word, const Word& next) {
        return &word != &*whole && means_any(word, {"time", "match_minute"}) && means_any(next, {"left", "before"});
    });
    if (whole == when.end() || lead == when.end()) return;
    const double rest = value_in(*whole, "from_now") - value_in(*lead, lead->as("time") ? "time" : "match_minute");
    if (rest <= 0) return;
    whole->meanings = {{"from_now", fmt::format("{:.0f}", rest)}};
    lead->meanings = {{"fill", ""}};
}

// "两级、三级都提醒我" is one clause.
bool ends_clause(const Word& word) { return word.as("stop") && word.text != "、"; }

// "二十分钟大龙，十九分钟叫我", "6 min grubs, remind me at 5:40": the one at which he wants to be called
void heed_called_time(std::vector<Word>& when, std::string_view text) {
    if (std::ranges::adjacent_find(when, is_lead) != when.end()) return;  // it needs the other one
    const auto ask = std::ranges::find_if(when, [](const Word& word) { return word.as("ask") != nullptr; });
    // "二十分钟大龙刷 十九分半提醒我", "七分五十虫子没了 提醒我 | 七分二十过去"
    const bool is_told_after = ask != when.end() && ask + 1 != when.end() && is_time(ask[1]);
    auto clause = ask;
    while (!is_told_after && clause != when.begin() && !ends_clause(*(clause - 1)) &&
           (clause == ask || !is_set_apart(*(clause - 1), *clause)))
        --clause;
    // "对面打野三分钟来抓我，两分五十提醒我"
    const bool is_fact =
        std::any_of(when.begin(), clause, is_time) && std::any_of(when.begin(), clause, [](const Word& word) {
            return means_any(word, {"role", "champion", "side", "opponent", "him", "plates"});
        });
    const bool is_told_before =
        is_fact || std::any_of(when.begin(), clause, [](const Word& word) { return word.as("objective"); });
    if (is_told_before && (is_told_after || std::any_of(clause, ask, is_time))) {
        when.erase(when.begin(), clause);
        if (is_told_after) return;
    }
    // "Baron is up at 20, so tell me | at 19 | to ward"
    const auto called = std::ranges::find_if(when, [](const Word& word) { return word.as("ask") != nullptr; });
    if (when.end() - called > 2 && one_of(ascii_lower(called[1].text), {"at", "@"}) && is_time(called[2]))
        when.erase(std::remove_if(when.begin(), called, is_time), called);
    const auto follows = [&](auto is_such) {
        return std::ranges::any_of(when,
                                   [&](const Word& word) { return is_such(word) && word.text.data() >= text.end(); });
    };
    if (text.empty() || !follows(is_time) || !follows([](const Word& word) { return word.as("ask") != nullptr; }))
        return;
    std::erase_if(when, [&](const Word& word) { return is_time(word) && word.text.data() < text.data(); });
}

// "Kayle can't fight before 6, so tell me at 5", "at 10 cs behind I tilt, at 20 tell me": the one by the request
void heed_called_amount(std::vector<Word>& when) {
    constexpr std::string_view counted[] = {"level", "small", "cs", "kills", "deaths", "assists", "gold"};
    const auto is_amount = [&](const Word& word) {
        return std::ranges::any_of(counted, [&](std::string_view group) { return word.as(group); });
    };
    const auto ask = std::ranges::find_if(when, [](const Word& word) { return word.as("ask") != nullptr; });
    if (ask == when.end() || says_any(when, {"and", "or"})) return;
    const bool is_after = when.end() - ask > 2 && one_of(ascii_lower(ask[1].text), {"at", "when"}) && is_amount(ask[2]);
    auto clause = ask;
    while (clause != when.begin() && !ends_clause(*(clause - 1))) --clause;
    const auto called = is_after ? ask + 2 : std::find_if(clause, ask, is_amount);
    if (called == ask) return;
    const auto end = is_after ? ask : clause;
    for (auto word = when.begin(); word != end; ++word)
        if (is_amount(*word) && std::ranges::any_of(counted, [&](std::string_view group) {
                return word->as(group) && (called->as(group) || called->as("number"));
            }))
            word->meanings = {{"fill", ""}};
}

// "还差50块就够卢登了", "I only need 300 more gold": what he lacks isn't what he must have.
void forget_lacking(std::vector<Word>& when) {
    for (std::size_t at = 0; at < when.size(); ++at) {
        const bool is_missing = at + 1 < when.size() && ascii_equal(when[at + 1].text, "more") &&
                                says_any(Part(when).first(at), {"lacking"});
        const bool is_before =
            at > 0 && one_of(when[at - 1].text, {"差", "还差", "还缺", "就差", "只差", "再有", "再来", "再攒"});
        const bool is_after = at + 1 < when.size() && says_any(when, {"item", "thing", "category"}) &&
                              one_of(ascii_lower(when[at + 1].text), {"short", "short of", "off"});
        if (when[at].as("gold") && (is_before || is_after || is_missing)) when[at].meanings = {{"fill", ""}};
    }
}

// "Pizza in the oven, 12 minutes": what goes on beside the match is counted from now.
void mark_time_of_chore(std::vector<Word>& when, Part sentence) {
    if (!says_any(sentence, {"chore"})) return;
    for (Word& word : when) {
        const auto place =
            std::ranges::find(sentence, word.text.data(), [](const Word& each) { return each.text.data(); });
        if (!word.as("time") || place == sentence.end()) continue;
        // "外卖 | 半小时左右到", "洗衣机 | 还要 | 15分钟 | 洗完"
        const auto is_light = [](const Word& each) {
            return means_any(each, {"fill", "particle", "left", "go", "in", "take", "copula", "soon"}) ||
                   one_of(each.text, {"好", "好了", "就好"});
        };
        auto before = place;
        while (before != sentence.begin() && is_light(*(before - 1))) --before;
        const auto after = std::find_if_not(place + 1, sentence.end(), is_light);
        const bool begins = before == sentence.begin() || means_any(*(before - 1), {"stop", "chore"}),
                   ends = after == sentence.end() || means_any(*after, {"stop", "ask", "please", "chore"});
        if (begins && ends) word.meanings.push_back({"from_now", word.as("time")->value});
    }
}

// "The second I use it": a thing, not somebody. "When Kayle is 16 we've got to end": it isn't about us.
void forget_others(std::vector<Word>& when) {
    const bool names_one = says_any(when, {"champion"});
    for (Word& word : when) {
        if (one_of(ascii_lower(word.text), {"it", "its", "it's"})) word.meanings = {{"him", ""}};
        if (names_one && means_any(word, {"side", "self"}) && !means_any(word, {"champion", "role"}))
            std::erase_if(word.meanings, [](const Meaning& meaning) {
                return one_of(meaning.group, {"person", "friend", "foe", "rival"});
            });
    }
}

// "Gank Syndra when her Flash is down", "be at drake before it spawns": whom or what it is about stands in the text.
const Word* named_in(std::string_view text, Part sentence) {
    const auto found = std::ranges::find_if(sentence, [&](const Word& word) {
        return begins_in(text, word) && !is_pronoun(word) && means_any(word, {"objective", "rival", "mate", "level"});
    });
    return found == sentence.end() ? nullptr : &*found;
}

// "Kayle" may be a friend or an enemy; "when he's 6 before me" compares the two.
void mark_unsided(std::vector<Word>& when) {
    for (std::size_t at = 0; at < when.size(); ++at) {
        const Meaning* person = when[at].as("person");
        if (person && person->value.starts_with("哪方「")) when[at].meanings.push_back({"either", person->value});
        if (when[at].as("before") && at + 1 < when.size() && when[at + 1].as("self"))
            when[at].meanings.push_back({"first", ""});
    }
}

// "Set a reminder" and "容易" name no champions.
void forget_namesakes(std::vector<Word>& when) {
    for (std::size_t at = 0; at < when.size(); ++at)
        if (one_of(ascii_lower(when[at].text), {"set", "sets", "grave"}) ||
            (at > 0 && when[at].text == "易" && when[at - 1].text.ends_with("容")))
            when[at].meanings.clear();
}

// "If my laner dies", "I'd like to know when their ADC dies": it isn't about the player.
void forget_himself(std::vector<Word>& when) {
    const auto is_other = [](const Word& word) { return means_any(word, {"champion", "role", "opponent"}); };
    if (std::ranges::none_of(when, is_other)) return;
    for (Word& word : when)
        if (!is_other(word) && word.as("self"))
            std::erase_if(word.meanings, [](const Meaning& meaning) { return meaning.group == "person"; });
}

// "水晶被打的时候叫我回家，别刷野": what he does then doesn't say that it comes back.
void end_at_then(std::vector<Word>& when) {
    const auto then = std::ranges::find_if(when, [](const Word& word) {
        return one_of(word.text, {"的时候", "时候", "时", "的话"});
    });
    const bool has_moment = names_something({when.begin(), then});
    if (has_moment)
        when.erase(std::remove_if(then, when.end(), [](const Word& word) { return !word.as("notice"); }), when.end());
}

// "I keep dying to Vayne, so | when Zed is 6", "I'm bot, so | when he shows top": who and where stand before it aren't
// meant.
void begin_at_when(std::vector<Word>& when) {
    const auto is_champion = [](const Word& word) { return word.as("champion") != nullptr; };
    const auto is_place = [](const Word& word) { return means_any(word, {"lane", "place"}); };
    for (const auto& names_it : {std::function<bool(const Word&)>(is_champion), {is_place}}) {
        const auto begin = std::ranges::find_if(when, [](const Word& word) {
            return one_of(ascii_lower(word.text), {"when", "whenever", "if", "once", "as soon as"});
        });
        if (std::any_of(begin, when.end(), names_it)) when.erase(std::remove_if(when.begin(), begin, names_it), begin);
    }
}

// "More than 5 kills" are 6, and "死超过三次" is the fourth.
void count_more_than(std::vector<Word>& when) {
    for (std::size_t at = 1; at < when.size(); ++at) {
        const std::string before = ascii_lower(when[at - 1].text);
        // "死不 | 超过 | 五次，死到第四次跟我说": what he hopes for
        if (at > 1 && when[at - 2].text == "不" && says_any(when, {"nth"})) {
            when[at].meanings = {{"fill", ""}};
            continue;
        }
        const bool is_chinese = one_of(before, {"超过", "超过了", "多于"}) && (at < 2 || when[at - 2].text != "不");
        if (!before.ends_with("more than") && !before.ends_with("over") && !is_chinese) continue;
        for (Meaning& meaning : when[at].meanings)
            if (const auto count = parse_u64(meaning.value);
                count && one_of(meaning.group, {"kills", "deaths", "assists", "people", "number", "times", "foes"}))
                meaning.value = std::to_string(*count + 1);
    }
}

// "布隆复活了告诉我，| 我跟他一块儿走": what follows the request is why he wants it, unless it says more about when.
void end_at_request(std::vector<Word>& when) {
    const auto asks = std::ranges::find_if(when, [](const Word& word) { return word.as("ask") && !word.as("often"); });
    const auto tells_more = [](const Word& word) {
        return means_any(word, {"time",      "number", "moment", "percent", "level",    "gold",      "before",
                                "after",     "until",  "when",   "clause",  "whenever", "every",     "negation",
                                "exception", "untold", "times",  "no",      "not",      "which_side"});
    };
    // "When I die tell me | how long I'm dead and when dragon is"
    const auto asked = std::find_if_not(asks, when.end(), [](const Word& word) {
        return means_any(word, {"ask", "told"});
    });
    const bool is_question = asked != when.end() && asked->as("question");
    if (asks == when.end() || !names_something({when.begin(), asks}) ||
        (!is_question && std::any_of(asks, when.end(), tells_more)))
        return;
    when.erase(asks, when.end());
}

// "When three of them are dead | so we can take baron": why he wants it
void end_at_purpose(std::vector<Word>& when) {
    const auto purpose = std::ranges::find_if(
        when, [](const Word& word) { return word.as("joint") && ascii_lower(word.text).starts_with("so "); });
    if (!names_something({when.begin(), purpose})) return;
    when.erase(purpose, std::find_if(purpose, when.end(), [](const Word& word) {
                   return means_any(word, {"ask", "stop", "clause"});
               }));
}

// Who has "baron buff" has taken Baron.
void name_buffs(std::vector<Word>& when) {
    for (Word& word : when)
        if (const Meaning* buff = word.as("baron_buff"))
            word.meanings = {{"objective", buff->value == "elder" ? "elder" : "baron"}};
}

// Whose champion it is, he hasn't said.
void ask_whose(Json& phrases, Part when) {
    Json asked = Json::array();
    for (const Json& phrase : std::as_const(phrases).items()) {
        std::string text(text_of(phrase));
        for (const Word& word : when)
            if (const Meaning* either = word.as("either"))
                for (const char* enemy : {"敌方", "对面"})
                    text = replace_all(std::move(text), replace_all(either->value, "哪方", enemy), either->value);
        asked.push(text);
    }
    phrases = std::move(asked);
}

bool speaks_of_others(std::string_view text, Part sentence) {
    return std::ranges::any_of(sentence, [&](const Word& word) {
        return begins_in(text, word) && (is_pronoun(word) || means_any(word, {"champion", "mate"}));
    });
}

bool names_somebody(Part when) {
    return says_any(when, {"objective"}) || std::ranges::any_of(when, [](const Word& word) {
               return word.as("person") && !is_pronoun(word) && !word.as("self");
           });
}

// "A minute before | every | Baron": it comes each time anyway.
void forget_each(std::vector<Word>& when) {
    for (std::size_t at = 1; at + 1 < when.size(); ++at)
        if (when[at].as("every") && when[at - 1].as("before") && when[at + 1].as("objective"))
            when.erase(when.begin() + static_cast<std::ptrdiff_t>(at));
}

// "十五分钟 | 不管怎样 | 提醒我投降" denies nothing.
void forget_whatever(std::vector<Word>& when) {
    for (std::size_t at = 0; at + 1 < when.size(); ++at)
        if (one_of(when[at].text, {"不", "无"}) && one_of(when[at + 1].text.substr(0, 3), {"管", "论"}))
            when[at].meanings = {{"fill", ""}};
}

// "My adc buys | his | first item" names nobody else.
void forget_owner(std::vector<Word>& when) {
    if (says_any(when, {"role", "champion", "companion", "mate_word"}))
        for (Word& word : when)
            if (is_pronoun(word)) word.meanings = {{"fill", ""}};
}

// Who is behind while his opponent is 6 has level 5.
void tell_level_before(std::vector<Word>& when) {
    constexpr double least = 3;
    for (Word& word : when)
        for (const char* group : {"level", "small"})
            if (word.as(group) && value_in(word, group) >= least && !word.as("level_before"))
                word.meanings.push_back({"level_before", fmt::format("{:.0f}", value_in(word, group) - 1)});
}

// "我们都活着 | 对面少人", but "对面 | 全员活着" and "对面 | 人齐了": who else is spoken of doesn't live.
void forget_others_alive(std::vector<Word>& when) {
    const auto all = std::ranges::find_if(when, [](const Word& word) {
        return std::ranges::any_of(word.meanings, [](const Meaning& each) {
            return one_of(each.group, {"all_alive", "all_ours"});
        });
    });
    if (all == when.end() || (all != when.begin() && (all - 1)->as("side") && (all - 1)->as("side")->value == "enemy"))
        return;
    for (Word& word : when)
        std::erase_if(word.meanings, [](const Meaning& each) { return each.group == "side" && each.value == "enemy"; });
}

// "Fight at level 6 unless I'm low": so it would come just when it shall not.
bool is_opposite(const LeftOut& left, const std::vector<Word>& sentence) {
    return is_excepted(left, sentence) && without_exception(sentence).size() < sentence.size();
}

// "最 | 后 | 一座 | 高地塔", "they have | two towers | left": how many have fallen when the last one does, or so many
// are left
void count_the_fallen(std::vector<Word>& when) {
    constexpr double all = 11, of_tier = 3, of_nexus = 2;
    const auto is_building = [](const Word& word) {
        return means_any(word, {"structure", "tier", "towers", "people", "number"});
    };
    // "Outer": the ones of one kind
    const auto tier_of = [](const Word& word) -> std::string_view {
        for (const char* group : {"tier", "my_structure", "enemy_structure"})
            if (const Meaning* tier = word.as(group); tier && !is_ascii(tier->value) && !word.as("first"))
                return tier->value;
        return {};
    };
    const auto is_tier = [&](const Word& word) { return !tier_of(word).empty(); };
    const auto is_last = [&](const Word& word, const Word& next) {
        const bool is_end =
            ascii_equal(word.text, "last") || (word.text == "后" && &word != &when.front() && (&word)[-1].text == "最");
        // "外塔 | 全 | 掉了", "all their outer towers"
        const bool is_all = one_of(ascii_lower(word.text), {"all", "全", "全都", "全部"}) || word.as("all_lanes");
        return (is_end && is_building(next)) || (is_all && std::ranges::any_of(when, is_tier));
    };
    const bool names_lane = says_any(when, {"lane"}), falls = std::ranges::adjacent_find(when, is_last) != when.end();
    const auto left = falls ? std::nullopt : buildings_left(when);
    if (!left && (!falls || names_lane)) return;
    const auto named = std::ranges::find_if(when, is_tier);
    std::string tier(named == when.end() ? "" : tier_of(*named));
    // "Only the nexus towers are left": all the others have fallen.
    const bool is_open = left == of_nexus && tier == "门牙塔";
    if (is_open) {
        named->meanings = {{"structure", "turret"}};
        for (Word& word : when) std::erase_if(word.plain, [](const Meaning& each) { return each.group == "tier"; });
        tier.clear();
    }
    const bool is_inhibitor = std::ranges::any_of(
        when, [](const Word& word) { return word.as("structure") && word.as("structure")->value == "inhibitor"; });
    const double count = tier == "门牙塔" ? of_nexus : !tier.empty() || is_inhibitor || names_lane ? of_tier : all;
    if (left && (count == of_nexus || *left >= count)) return;  // the first one that falls
    const std::string_view last = when.back().text, end = last.substr(last.size());
    std::erase_if(when, [](const Word& word) {
        return means_any(word, {"towers", "left"}) ||
               (means_any(word, {"people", "number"}) && !means_any(word, {"structure", "tier", "lane"}));
    });
    when.push_back({end, {{"fallen", fmt::format("{:.0f}", count - left.value_or(0))}}});
    if (!tier.empty()) when.push_back({end, {{"tier", tier}}});
}

// "龙魂团", "soul drake", "听牌局": the fourth one, for which a team fights
void count_soul_dragon(std::vector<Word>& when) {
    const auto is_soul = [](const Word& word) {
        return word.text.contains("龙魂") || word.text.contains("听牌") || ascii_equal(word.text, "soul");
    };
    const auto soul = std::ranges::find_if(when, is_soul);
    if (soul == when.end() || says_any(when, {"nth"})) return;
    const bool names_dragon = std::ranges::any_of(
        when, [](const Word& word) { return word.as("objective") && word.as("objective")->value == "dragon"; });
    soul->meanings = {{"nth", "4"}};
    if (!names_dragon || soul->text.contains("团") || soul->text.contains("局"))
        soul->meanings.push_back({"objective", "dragon"});
}

// "Tell me | her flash is up | 5 min after she used it": whose it is stands in the text.
void name_flash(std::vector<Word>& when, std::string_view text, Part sentence) {
    // "对面中单刚交闪，| 好了叫我"
    const bool is_spent =
        says_it_is_back(when) && !says_any(when, {"spell", "ability"}) &&
        std::ranges::any_of(sentence, [&](const Word& word) { return begins_in(text, word) && is_flash(word); });
    if (!is_spent && !tells_of_flash(text, sentence)) return;
    std::ranges::copy_if(sentence, std::back_inserter(when), [&](const Word& word) {
        return begins_in(text, word) && means_any(word, {"spell", "person"});
    });
}

// "When we're both under | 30%": the same for the other
void share_limit(std::vector<Word>& when) {
    const auto share = std::ranges::find_if(when, [](const Word& word) { return word.as("percent") != nullptr; });
    if (share == when.end()) return;
    const std::string_view last = when.back().text;
    when.push_back({last.substr(last.size()), {{"other_share", std::string(share->as("percent")->value)}}});
}

// "He's under 40% and | I'm above | half": that is his own.
void tell_own_share(std::vector<Word>& when) {
    constexpr double full = 90;
    const auto is_above = [&](std::size_t at) { return at < when.size() && when[at].text == "以上"; };
    for (std::size_t at = 0; at < when.size(); ++at) {
        const bool is_told_before = at > 0 && when[at - 1].as("above") && !when[at - 1].as("low");
        const bool is_told_after =
            is_above(at + 1) || (at + 1 < when.size() && when[at + 1].as("bar") && is_above(at + 2));
        const bool is_high =
            when[at].as("percent") && (value_in(when[at], "percent") > full || is_told_before || is_told_after);
        if (is_high || one_of(when[at].text, {"过半", "一半以上"})) when[at].meanings = {{"own_share", ""}};
    }
}

// What he says of when, as the phrases of that kind take it
std::vector<Word> words_for(std::string_view kind, std::string_view text, const std::vector<Word>& sentence) {
    std::vector<Word> when = without_text(text, sentence);
    heed_level_race(when);
    if (one_of(kind, {"at_time", several})) tell_time_again(when);
    if (one_of(kind, {"at_time", "until_time", "every", several})) {
        tell_earliest(when);
        tell_range(when);
    }
    forget_own_flash(when);
    if (kind == "at_time") heed_called_time(when, text);
    if (one_of(kind, {"at_time", "cant"})) mark_time_of_chore(when, sentence);
    if (one_of(kind, {"level", "others_level", "cs", "cs_behind", "cs_ahead", "kills", "deaths", "gold"}))
        heed_called_amount(when);
    end_at_request(when);
    end_at_purpose(when);
    // "Keep telling me" says how often, where nothing else does.
    const bool says_how_often = says_any(when, {"every"});
    std::erase_if(when, [&](const Word& word) {
        return means_any(word, {"ask", "forbid"}) && !word.as("when_to") && (says_how_often || !word.as("often"));
    });
    forget_others(when);
    forget_each(when);
    forget_whatever(when);
    forget_namesakes(when);
    begin_at_when(when);
    if (one_of(kind, {"dies", "respawns", "respawns_soon", "others_deaths"})) forget_himself(when);
    mark_unsided(when);
    if (one_of(kind, {"kills", "deaths", "assists", "others_kills", "others_deaths", "near_me", several}))
        count_more_than(when);
    name_whom_it_meets(kind, when);
    if (kind == several) carry_on(when);
    const bool is_of_mate = kind == "cant" && says_any(when, {"mate"}) && says_any(when, {"spell"});
    if (one_of(kind, {"buys", "comes"}) || is_of_mate) forget_owner(when);  // "when | she | leaves mid"
    if (one_of(kind, {"respawns", several}) && !text.empty()) tell_alive_from_respawn(when);
    if (one_of(kind, {"buys", "i_buy"})) name_boots(when);
    if (one_of(kind, {"cs_behind", "cs_ahead"})) tell_minute_from_farm(when);
    if (kind == "all_alive") forget_others_alive(when);
    if (kind == "level_behind") tell_level_before(when);
    if (one_of(kind, {"we_take", "they_take", "taken"})) name_buffs(when);
    if (kind.ends_with("_ahead") || kind.ends_with("_behind")) name_compared(when);
    if (kind.starts_with("gold_") || kind.starts_with("team_") || one_of(kind, {"cant", several}))
        tell_worth_of_kills(when);
    if (kind == "every") part_time(when);
    if (one_of(kind, {"cs", "cs_below"})) tell_rate(when);
    if (kind == "cs_below" || (kind == "cs" && says_any(when, {"rate"}))) tell_farm_from_time(when);
    if (kind == "gold") forget_lacking(when);
    if (one_of(kind, {"gold", several})) tell_prices(when);
    if (one_of(kind, {"our_tower", "their_tower", "tower"})) count_the_fallen(when);
    if (one_of(kind, {"spawns_soon", "spawned"})) count_soul_dragon(when);
    if (kind == "spawns_soon") {
        heed_notice(when);
        tell_seconds(when);
    }
    if (kind == "at_time") {
        tell_plates(when);
        tell_lead(when);
        warn_ahead(when);
    }
    when = counted(kind, when);
    if (kind == "several_unseen" && says_any(when, {"seen"})) {
        count_the_dead(when);  // "对面只有三个人露头"
        count_the_unseen(when);
    }
    if (one_of(kind, {"unseen", "several_unseen"})) {
        tell_first_minutes(when);
        tell_clock(when);
        count_the_missing(when);
        wait_long_enough(kind, when);
    }
    if (kind == "fights") heed_place_of_fight(when);
    if (kind == "alone") count_himself(when);
    if (kind == "jungler_seen") turn_denied_half(when);
    if (one_of(kind, {"my_health", "my_mana", "his_health", "mates_health"})) forget_tiny_shares(when);
    if (one_of(kind, {"my_health", "his_health"})) tell_own_share(when);
    if (one_of(kind, {"my_health", "mates_health"}) && says_any(when, {"both_low", "me_and"})) share_limit(when);
    if (kind == "cant") {
        name_flash(when, text, sentence);
        tell_flash_time(when);
        name_what_is_ready(when, text, sentence);
        tell_bare_minute(when);
        end_at_then(when);
        tell_span(when);
        mark_time_from_now(when);
    }
    return when;
}

// "Gank her when her Flash is down": whom he means stands in the text.
template <class Fill>
auto with_named(std::vector<Word>& when, std::string_view text, const std::vector<Word>& sentence, const Fill& fill) {
    const Word* const named = names_somebody(when) ? nullptr : named_in(text, sentence);
    const auto pronoun = std::ranges::find_if(when, is_pronoun);
    const bool is_person = named && means_any(*named, {"rival", "mate"}) && pronoun != when.end();
    if (is_person) *pronoun = *named;
    auto found = fill();
    if (found || !named) return found;
    when.push_back(*named);
    return fill();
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

std::optional<Conditions> moment_of(std::string_view kind, std::string_view text, const std::vector<Word>& sentence) {
    std::vector<Word> when = words_for(kind, text, sentence);
    auto conditions = with_named(when, text, sentence, [&]() -> std::optional<Conditions> {
        Conditions one;
        return add_condition(one, kind, when) ? std::optional(std::move(one)) : std::nullopt;
    });
    if (!conditions || is_opposite(conditions->left_out, sentence)) return {};
    forget_exception(conditions->left_out, sentence);
    if (is_for_friend(text)) ask_whose(conditions->phrases, when);
    // "Bear shows bot": somebody, and perhaps not their jungler
    conditions->is_unsure_whose |=
        kind == "jungler_seen" && !says_any(when, {"jungler", "role", "champion", "him", "gank"});
    // "Heal him at 20% health": whose?
    conditions->is_unsure_whose |=
        one_of(kind, {"my_health", "my_mana"}) && !says_any(when, {"self"}) && speaks_of_others(text, sentence);
    return conditions;
}

std::vector<TwoMoments> two_moments_of(std::string_view text, const std::vector<Word>& sentence,
                                       MomentsOfParts& known) {
    const std::vector<Word> when = words_for(several, text, sentence);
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

std::optional<Conditions> moment_by_itself(std::string_view kind, std::span<const Word> part) {
    Conditions conditions;
    const bool is_one = add_condition(conditions, kind, counted(kind, part));
    const LeftOut& left = conditions.left_out;
    const bool is_plain = is_one && conditions.refusal.empty() && conditions.missing.empty() &&
                          conditions.joined == "and" && left.more == 0 && !left.is_denied && left.words.empty();
    return is_plain ? std::optional(std::move(conditions)) : std::nullopt;
}

std::optional<Conditions> known_half_of(std::string_view text, const std::vector<Word>& sentence) {
    constexpr double surely = 0.75, hardly = 0.4;
    const std::vector<Word> when = words_for(several, text, sentence);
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
