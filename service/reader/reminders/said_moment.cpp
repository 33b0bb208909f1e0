#include "service/reader/reminders/said_moment.hpp"
#include <algorithm>
#include <map>
#include <utility>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "service/reader/language/people.hpp"
#include "service/reader/reminders/denials.hpp"
#include "service/reader/reminders/filling.hpp"
#include "service/reader/reminders/left_out.hpp"
#include "service/reader/reminders/words_of_moment.hpp"

namespace tarnivel::reader {

namespace {

constexpr std::string_view from_now = "从现在起";

// A phrase of the table; some are for what the sentence "says" alone, as "objective:scuttle".
struct Phrase {
    const Json& told;
    std::vector<Slot> says = read_slots(told["says"]), unless = read_slots(told["unless"]);

    std::string_view text() const { return text_of(told.is_text() ? told : told["phrase"]); }
    bool is_for(Part when) const { return says_all(says, when) && !says_one(unless, when); }
};

std::vector<Phrase> read_phrases(const Json& rows) {
    std::vector<Phrase> read;
    for (const Json& row : rows.items()) read.push_back(Phrase{row});
    return read;
}

// Each is read once, as many moments are tried for one sentence.
std::span<const Phrase> phrases_of(std::string_view kind) {
    static const auto all = [] {
        std::map<std::string, std::vector<Phrase>, std::less<>> read;
        for (const auto& [name, moment] : reminder_table()["kinds"].members())
            read.emplace(name, read_phrases(moment["phrases"]));
        return read;
    }();
    const auto found = all.find(kind);
    return found == all.end() ? std::span<const Phrase>() : std::span<const Phrase>(found->second);
}

// The first phrase of that kind that these words fill
std::optional<std::string> first_filled(std::string_view kind, Part when) {
    for (const Phrase& phrase : phrases_of(kind)) {
        if (phrase.told.contains("refuse") || phrase.told.contains("open") || !phrase.is_for(when)) continue;
        if (auto filled = Filling(when).fill(phrase.text())) return filled;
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
        if (!filled || filled->contains(either) || *filled == "开局0秒" || *filled == first_filled(kind, when))
            continue;
        // "Between levels 3 and 6" begins at 3.
        if (first == 0 || !ascii_equal(when[first - 1].text, "between")) others.push_back(*filled);
        filling.take_as(at, *fellow);
        rest[at].meanings.clear();
    }
    return others;
}

void add_left_out(LeftOut& all, LeftOut more) {
    if (all.words.empty()) all.words = std::move(more.words);
    all.more += more.more;
    if (all.excluded.empty()) all.excluded = more.excluded;
    all.is_until |= more.is_until;
    all.usual += more.usual;
    all.amounts += more.amounts;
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
        return (word.as("people") && word.as("people")->value == "2") || reads(word, {"dead", "都死了"});
    };
    const bool is_lane = one_of(kind, {"unseen", "recalls"}) || (kind == "dies" && std::ranges::any_of(when, are_two));
    return (is_lane || says_any(ends_so ? when.first(when.size() - 1) : when,
                                {"both", "bot_duo", "all_of_them", "whole_team", "nobody"})) &&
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
        // "When I've been in base for 10 seconds"
        if (const auto seconds = filling.fill(*said)) conditions.delay = parse_f64(*seconds);
    }
}

// "Only when I play Zed", "during laning": what may have to hold beside any moment
void add_company(Conditions& conditions, Part when, Filling& filling, std::vector<Slot>& says) {
    // A habit that names no moment is one with that champion.
    if (conditions.joined != "and" || !conditions.missing.items().empty()) return;
    static const std::vector<Phrase> all = read_phrases(reminder_table()["beside"]);
    for (const Phrase& company : all) {
        const auto filled = company.is_for(when) ? filling.fill(company.text()) : std::nullopt;
        const auto known = std::as_const(conditions.phrases).items();
        if (!filled || std::ranges::find(known, Json(*filled)) != known.end()) continue;
        conditions.phrases.push(*filled);
        says.insert(says.end(), company.says.begin(), company.says.end());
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

// "Gank Syndra when her Flash is down", "be at drake before it spawns": whom or what it is about stands in the text.
const Word* named_in(std::string_view text, Part sentence) {
    const auto found = std::ranges::find_if(sentence, [&](const Word& word) {
        return begins_in(text, word) && !is_pronoun(word) && means_any(word, {"objective", "rival", "mate", "level"});
    });
    return found == sentence.end() ? nullptr : &*found;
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

}

bool add_condition(Conditions& conditions, std::string_view kind, Part when) {
    for (const Phrase& read : phrases_of(kind)) {
        if (!read.is_for(when)) continue;
        const Json& phrase = read.told;
        std::vector<Slot> says = read.says;
        Filling filling(when);
        auto filled = filling.fill(read.text());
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
        const std::size_t first = conditions.phrases.size();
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
        if (are_together && conditions.phrases.size() > 1) says.emplace_back("both");
        if (kind == "dies" && conditions.phrases.size() > 1) says.emplace_back("aced");  // "都死了"
        // Which lane is his depends on the match.
        const auto is_his_own = [](const Word& word) {
            return word.as("my_structure") && ascii_lower(word.text).starts_with("my ");
        };
        if (*filled == "我方防御塔被摧毁" && std::ranges::any_of(when, is_his_own)) conditions.why = "own_tower";
        if (conditions.why.empty() && says_any(when, {"too_short"})) conditions.why = "too_short";
        if (filled->contains("对位") && says_any(when, {"champion", "anyone", "of_all"}) &&
            !says_any(when, {"opponent"}) && conditions.why.empty())
            conditions.why = "opponent";
        if (conditions.refusal.empty()) add_company(conditions, when, filling, says);
        LeftOut left = left_out(filled->starts_with(from_now) ? "at_time" : kind,
                                also->ends_with("存活") ? *also : *filled, when, says, filling);
        // "He isn't 6 and | I am" compares the two.
        const bool is_compared = says_any(when, {"self"}) && says_any(when, {"foe"});
        if (!left.excluded.empty() && !is_compared && conditions.why != "time_alone" &&
            turn_round(conditions.phrases, first)) {
            left.excluded = {};
            if (conditions.why == "not_done") conditions.why = {};
        }
        left.more += !left.excluded.empty();
        add_left_out(conditions.left_out, std::move(left));
        return true;
    }
    return false;
}

// Whose champion it is, he hasn't said.
void ask_whose(Json& phrases, Part when) {
    Json asked = Json::array();
    for (const Json& phrase : std::as_const(phrases).items()) {
        std::string text(text_of(phrase));
        for (const Word& word : when)
            if (const Meaning* player = word.as("either"))
                for (const char* enemy : {"敌方", "对面"})
                    text = replace_all(std::move(text), replace_all(player->value, "哪方", enemy), player->value);
        asked.push(text);
    }
    phrases = std::move(asked);
}

std::optional<Conditions> moment_of(std::string_view kind, std::string_view text, const std::vector<Word>& sentence) {
    // "Heal him at 20% health": not the player's
    if (one_of(kind, {"my_health", "my_mana"}) && is_for_friend(text) && speaks_of_others(text, sentence) &&
        !says_any(without_text(text, sentence), {"self"}))
        kind = "mates_health";
    std::vector<Word> when = words_of_moment(kind, text, sentence);
    auto conditions = with_named(when, text, sentence, [&]() -> std::optional<Conditions> {
        Conditions one;
        return add_condition(one, kind, when) ? std::optional(std::move(one)) : std::nullopt;
    });
    if (!conditions) return {};
    if (is_for_friend(text)) ask_whose(conditions->phrases, when);
    // "Bear shows bot": somebody, and perhaps not their jungler
    conditions->is_unsure |= kind == "jungler_seen" && !says_any(when, {"jungler", "role", "champion", "him", "gank"});
    // "Our ADC has more gold than theirs": only his own lane is compared.
    conditions->is_unsure |=
        says_any(when, {"mate"}) && text_of(std::as_const(conditions->phrases)[0]).starts_with("对位");
    // "Heal him at 20% health": whose?
    conditions->is_unsure |=
        one_of(kind, {"my_health", "my_mana"}) && !says_any(when, {"self"}) && speaks_of_others(text, sentence);
    return conditions;
}

}
