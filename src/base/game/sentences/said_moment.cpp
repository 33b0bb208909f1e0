#include "base/game/sentences/said_moment.hpp"
#include <algorithm>
#include <cmath>
#include <map>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "base/game/sentences/filling.hpp"
#include "base/game/sentences/slots.hpp"

namespace tarnivel::sentences {

namespace {

using Part = std::span<const Word>;
using Groups = std::set<std::string, std::less<>>;

// Of 700 unseen reminders guessed more surely than that one in 70 was wrong, of those below it two in five.
constexpr double sure_enough = 0.75;
constexpr std::string_view from_now = "从现在起";

Groups groups_in(const Json& text) {
    const auto all = split_white_space(text_of(text));
    return {all.begin(), all.end()};
}

// A phrase of the table; some are for what the sentence "says" alone, as "objective:scuttle".
struct Phrase {
    const Json& told;
    std::vector<Slot> says = read_slots(told["says"]);

    bool is_for(Part when) const {
        return std::ranges::all_of(says, [&](const Slot& slot) { return slot.is_in(when); });
    }
    bool holds(const Word& word) const {
        return std::ranges::any_of(says, [&](const Slot& slot) { return slot.in(word) != nullptr; });
    }
};

// "Their third dragon", "one item more": one of many
bool is_counted(Part when, std::size_t at) {
    const Word& word = when[at];
    if (word.as("things")) return true;
    if (!means_any(word, {"nth", "number"})) return false;
    for (std::size_t next = at + 1; next < when.size(); ++next) {
        if (when[next].as("objective")) return true;
        if (!when[next].as("fill")) break;
    }
    return false;
}

bool is_time(const Word& word) { return means_any(word, {"match_minute", "time", "moment"}); }

// "At 10 minutes | under 70 cs": what else he said of when it shall come, in his own words
std::string left_out(std::string_view kind, Part when, const Phrase& phrase, const Filling& filling) {
    // "Zed and Ahri are dead", "at 5, 10 and 15": one alone isn't all.
    const auto is_taken = [&](std::string_view group) {
        for (std::size_t i = 0; i < when.size(); ++i)
            if (filling.is_taken(i) && when[i].as(group)) return true;
        return false;
    };
    const bool names_one = is_taken("champion"),
               names_time = one_of(kind, {"at_time", "every"}) &&
                            (is_taken("match_minute") || is_taken("time") || is_taken("moment")),
               names_lead = is_taken("seconds") || (is_taken("notice") && kind == "spawns_soon");
    std::string left;
    const char* end = nullptr;
    for (std::size_t i = 0; i < when.size(); ++i) {
        const Word& word = when[i];
        const bool is_another = (word.as("champion") && names_one) || (is_time(word) && names_time) ||
                                (means_any(word, {"seconds", "notice"}) && names_lead) || is_counted(when, i);
        if (filling.is_taken(i) || phrase.holds(word) || (!is_another && (!tells_when(word) || goes_with(kind, word))))
            continue;
        const std::string_view between =
            end && end <= word.text.data() ? std::string_view(end, word.text.data()) : std::string_view("…");
        if (!left.empty()) left += trim(between).empty() ? between : "…";
        // "Not | in base"
        const bool goes_on = word.as("negation") && i + 1 < when.size() && when[i + 1].text.data() >= word.text.end();
        const Word& last = goes_on ? when[++i] : word;
        left.append(word.text.data(), last.text.end());
        end = last.text.end();
    }
    return left;
}

std::string in_doubt(std::string_view phrase) {
    return phrase.starts_with(perhaps) ? std::string(phrase) : fmt::format("{}{}", perhaps, phrase);
}

bool add_condition(Conditions& conditions, std::string_view kind, Part when) {
    for (const Json& phrase : reminder_table()["kinds"][kind]["phrases"].items()) {
        const Phrase read{phrase};
        if (!read.is_for(when)) continue;
        Filling filling(when);
        auto filled = filling.fill(phrase.is_text() ? text_of(phrase) : text_of(phrase["phrase"]));
        const auto also = filling.fill(text_of(phrase["also"]));
        if (!filled || !also) continue;
        if (const auto open = phrase["open"].as_text()) leave_open(conditions, *filled, *open);
        if (const auto refusal = phrase["refuse"].as_text()) conditions.refusal = *refusal;
        if (const auto why = phrase["why"].as_text()) conditions.why = *why;
        if (const auto delay = phrase["delay"].as_u64()) conditions.delay = static_cast<double>(*delay);
        const bool is_something_else = phrase["asks"].as_bool() == true;
        conditions.phrases.push(is_something_else ? in_doubt(*filled) : *filled);
        if (!also->empty()) conditions.phrases.push(*also);
        for (const std::string_view other : split_white_space(text_of(phrase["each"]))) {
            conditions.phrases.push(replace_all(*filled, text_of(phrase["of"]), other));
            conditions.joined = "or";
        }
        const bool is_from_now = filled->starts_with(from_now);
        if (conditions.left_out.empty() && (kind != "cant" || is_from_now))
            conditions.left_out = left_out(is_from_now ? "at_time" : kind, when, read, filling);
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

// "When I'm 6 | and he has no flash": parted where the two halves are the likeliest to be moments by themselves
struct Half {
    Part words;
    std::string_view kind;
    double sureness = 0;
};
struct Halves {
    Half first, second;
    bool is_marked = false, is_joined = false;  // by a comma; by any word
};
Halves halves_of(Part when) {
    Halves best;
    double most = 0;
    for (std::size_t at = 1; at < when.size(); ++at) {
        if (when[at - 1].as("until")) continue;  // it belongs to what follows
        const auto before = without_joints(when.first(at)), after = without_joints(when.subspan(at));
        if (!names_something(before) || !names_something(after)) continue;
        const auto one = moment_in(before, {several, "cant"}), other = moment_in(after, {several, "cant"});
        const auto is_idle = [](const LearnedReminder& moment, Part words) {
            return moment.kind == "every" && !says_any(words, {"time", "often"});
        };
        if (is_idle(one, before) || is_idle(other, after)) continue;
        // Where a word or a mark joins them they are parted, if that makes sense at all.
        const double likely = (means_any(when[at], {"and", "or", "stop"}) ? 2 : 1) * one.sureness * other.sureness;
        if (likely <= most) continue;
        most = likely;
        const auto joins = [](const Word& word) {
            return means_any(word,
                             {"and", "or", "stop", "clause", "when", "then", "whenever", "every", "after", "until"});
        };
        best = {{before, one.kind, one.sureness},
                {after, other.kind, other.sureness},
                when[at].as("stop") != nullptr,
                joins(when[at]) || joins(when[at - 1])};
    }
    return best;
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

std::string_view text_of_part(Part words) { return {words.front().text.data(), words.back().text.end()}; }

std::optional<Conditions> both_in(Part when) {
    // Of pairs whose weaker half was guessed less surely than `likely` half were wrong. "And" and "or" speak for a
    // pair.
    constexpr double hardly = 0.3, likely = 0.6, likely_if_joined = 0.4;
    const auto [first, second, is_marked, is_joined] = halves_of(when);
    Conditions conditions;
    conditions.is_doubtful = !is_joined || std::min(first.sureness, second.sureness) <
                                               (says_any(when, {"and", "or"}) ? likely_if_joined : likely);
    // "After 10 minutes | he's lost": what is hardly a moment isn't made one.
    for (const auto& [half, other] : {std::pair(&first, &second), {&second, &first}}) {
        if (half->kind.empty() || half->sureness >= hardly || other->sureness < hardly) continue;
        if (!add_condition(conditions, other->kind, other->words)) return {};
        conditions.left_out = text_of_part(half->words);
        return conditions;
    }
    if (first.kind.empty() || !add_condition(conditions, first.kind, first.words) ||
        !add_condition(conditions, second.kind, second.words))
        return {};
    if (first.kind == "every") keep_interval(conditions.phrases, 0);
    if (second.kind == "every") keep_interval(conditions.phrases, conditions.phrases.items().size() - 1);
    // "A minute before dragon and before baron": they are never both.
    const bool are_moments =
        first.kind == second.kind && one_of(first.kind, {"spawns_soon", "at_time", "level", "taken"});
    if (says_any(when, {"or"}) || are_moments)
        conditions.joined = "or";
    else if (is_marked && !says_any(when, {"and"}) && !goes_on(first.kind) && !goes_on(second.kind))
        conditions.joined = "";  // "I'm level 6, I'm back": both, or either? He is asked.
    return conditions;
}

// Where one moment doesn't hold all that he said of when, two may.
std::optional<Conditions> moment_of(std::string_view kind, Part when) {
    if (kind == several) return both_in(when);
    Conditions one;
    if (!add_condition(one, kind, when)) return {};
    auto both = one.left_out.empty() || kind == "cant" ? std::nullopt : both_in(when);
    return both && both->left_out.empty() && both->refusal.empty() && !both->is_doubtful ? std::move(both)
                                                                                         : std::move(one);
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

double value_in(const Word& word, std::string_view group) { return parse_f64(word.as(group)->value).value_or(0); }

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
    if (rate)
        rate->meanings = {{"cs", fmt::format("{:.0f}", value_in(*rate, "rate") * minutes)}};
    else if (farm)
        farm->meanings = {{"cs", farm->as("cs") ? farm->as("cs")->value : farm->as("number")->value}};
}

// "When I can afford Infinity Edge"
void tell_prices(std::vector<Word>& when) {
    static const Json prices = json_resource("game/item_prices.json")["prices"];
    for (Word& word : when)
        if (const Meaning* item = word.as("item"))
            if (const auto price = prices[item->value].as_u64())
                word.meanings.push_back({"price", std::to_string(*price)});
}

// "Thirty before herald": seconds go without saying.
void tell_seconds(std::vector<Word>& when) {
    constexpr double least = 10;
    if (says_any(when, {"time"})) return;
    for (Word& word : when)
        if (word.as("number") && value_in(word, "number") >= least)
            word.meanings.push_back({"seconds", word.as("number")->value});
}

// Plates fall at a time that everybody knows.
void tell_plates(std::vector<Word>& when) {
    constexpr std::string_view plates_fall = "840";
    const bool is_told = std::ranges::any_of(when, [](const Word& word) {
        return means_any(word, {"moment", "match_minute"}) && !word.as("notice");
    });
    const auto plates = std::ranges::find_if(when, [](const Word& word) { return word.as("plates") != nullptr; });
    if (!is_told && plates != when.end()) plates->meanings.push_back({"moment", std::string(plates_fall)});
}

// "Plates fall at 14 minutes, tell me a minute before", "提前一分钟": the time itself, less that
void tell_lead(std::vector<Word>& when) {
    const auto is_lead = [](const Word& word, const Word& next) {
        return (word.as("notice") && next.as("before")) || (word.as("before") && next.as("notice"));
    };
    const auto found = std::ranges::adjacent_find(when, is_lead);
    if (found == when.end()) return;
    const auto lead = found->as("notice") ? found : found + 1;
    const auto time =
        std::ranges::find_if(when, [&](const Word& word) { return &word != &*lead && word.as("moment"); });
    if (time == when.end()) return;
    time->meanings = {{"moment", fmt::format("{:.0f}", value_in(*time, "moment") - value_in(*lead, "notice"))}};
    when.erase(lead);
}

// "We're five and they're four", "5v4": by how many there are more
void tell_difference(std::vector<Word>& when) {
    std::vector<Word*> counts;
    for (Word& word : when)
        if (means_any(word, {"number", "people", "foes", "friends"})) counts.push_back(&word);
    if (counts.size() != 2) return;
    const auto count = [](const Word& word) {
        for (const char* group : {"number", "people", "foes", "friends"})
            if (word.as(group)) return value_in(word, group);
        return 0.0;
    };
    const double difference = std::abs(count(*counts[0]) - count(*counts[1]));
    if (difference < 1) return;
    counts[0]->meanings = {{"people", fmt::format("{:.0f}", difference)}};
    counts[1]->meanings = {{"fill", "fill"}};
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
}

// "十五分钟之前每45秒": how often it comes, and until when
void tell_interval(std::vector<Word>& when) {
    const auto is_interval = [](const Word& word, const Word& next) { return word.as("every") && next.as("time"); };
    const auto every = std::ranges::adjacent_find(when, is_interval);
    if (every == when.end()) return;
    for (Word& word : when)
        if (&word != &every[1] && word.as("time")) word.meanings = {{"moment", word.as("time")->value}};
}

// "二十分钟大龙，十九分钟叫我", "6 min grubs, remind me at 5:40": the one at which he wants to be called
void heed_called_time(std::vector<Word>& when, std::string_view text) {
    const auto follows = [&](auto is_such) {
        return std::ranges::any_of(when,
                                   [&](const Word& word) { return is_such(word) && word.text.data() >= text.end(); });
    };
    if (text.empty() || !follows(is_time) || !follows([](const Word& word) { return word.as("ask") != nullptr; }))
        return;
    std::erase_if(when, [&](const Word& word) { return is_time(word) && word.text.data() < text.data(); });
}

bool is_pronoun(const Word& word) { return word.as("him") && !word.as("opponent"); }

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
        return begins_in(text, word) && !is_pronoun(word) && means_any(word, {"objective", "rival", "mate"});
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

}

bool tells_when(const Word& word) {
    static const Groups telling = groups_in(reminder_table()["telling"]);
    return std::ranges::any_of(word.meanings, [&](const Meaning& meaning) { return telling.contains(meaning.group); });
}

bool goes_with(std::string_view kind, const Word& word) {
    static const auto company = [] {
        std::map<std::string, Groups, std::less<>> read;
        const Json table = json_resource("service/reminder_company.learned");
        for (const auto& [moment, groups] : table["kinds"].members()) read[moment] = groups_in(groups);
        return read;
    }();
    const auto known = company.find(kind);
    return known == company.end() || std::ranges::any_of(word.meanings, [&](const Meaning& meaning) {
               return known->second.contains(meaning.group);
           });
}

std::optional<Conditions> conditions_of(const LearnedReminder& reminder, const std::vector<Word>& sentence) {
    std::vector<Word> when = without_text(reminder, sentence);
    if (reminder.kind == "at_time") heed_called_time(when, reminder.text);
    std::erase_if(when, [](const Word& word) { return means_any(word, {"ask", "forbid"}); });
    forget_others(when);
    if (reminder.kind == "every") {
        part_time(when);
        tell_interval(when);
    }
    if (reminder.kind == "cs_below") tell_farm_from_time(when);
    if (reminder.kind == "gold") tell_prices(when);
    if (reminder.kind == "spawns_soon") tell_seconds(when);
    if (reminder.kind == "at_time") {
        tell_plates(when);
        tell_lead(when);
    }
    if (one_of(reminder.kind, {"more_alive", "fewer_alive"})) tell_difference(when);
    if (reminder.kind == "cant") mark_time_from_now(when);

    const Word* const named = names_somebody(when) ? nullptr : named_in(reminder.text, sentence);
    const auto pronoun = std::ranges::find_if(when, is_pronoun);
    const bool is_person = named && !named->as("objective") && pronoun != when.end();
    if (is_person) *pronoun = *named;
    auto conditions = moment_of(reminder.kind, when);
    if (!conditions && named) {
        when.push_back(*named);
        conditions = moment_of(reminder.kind, when);
    }
    if (!conditions) return {};
    // "Heal him at 20% health": whose?
    conditions->is_doubtful |= one_of(reminder.kind, {"my_health", "my_mana"}) && !says_any(when, {"self"}) &&
                               speaks_of_others(reminder.text, sentence);
    // "Twenty seconds before their inhibitor respawns"
    const auto lead = std::ranges::find_if(when, [](const Word& word) { return word.as("notice") != nullptr; });
    if (conditions->delay && lead != when.end() && says_any(when, {"before"}))
        conditions->delay = *conditions->delay - value_in(*lead, "notice");
    const bool is_asked = !conditions->missing.empty() || conditions->joined.empty();  // something else
    const bool is_doubtful =
        reminder.sureness < sure_enough || conditions->is_doubtful || !conditions->left_out.empty();
    Conditions opposite;
    const bool has_opposite = is_doubtful && !is_asked && reminder.may_be_opposite && conditions->phrases.size() == 1 &&
                              add_condition(opposite, opposite_of(reminder.kind), when) && opposite.refusal.empty() &&
                              opposite.missing.empty() && opposite.phrases.size() == 1;
    if (has_opposite) {
        conditions->phrases = Json::array({Json(
            fmt::format("{}{}{}", in_doubt(text_of(conditions->phrases[0])), either, text_of(opposite.phrases[0])))});
    } else if (is_doubtful && !is_asked && conditions->refusal.empty()) {
        Json asked = Json::array();
        for (const Json& phrase : std::as_const(conditions->phrases).items()) asked.push(in_doubt(text_of(phrase)));
        conditions->phrases = std::move(asked);
    }
    return conditions;
}

}
