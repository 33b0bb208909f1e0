#include "service/reader/reminders/reminder_reader.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "service/reader/reminders/denials.hpp"
#include "service/reader/reminders/exceptions.hpp"
#include "service/reader/reminders/left_out.hpp"
#include "service/reader/reminders/negations.hpp"
#include "service/reader/reminders/reminder_answer.hpp"
#include "service/reader/reminders/reminder_words.hpp"

namespace tarnivel::reader {

namespace {

constexpr double likely_wish = 0.5;  // he rather wants a reminder than none

// Where reminders are written, who tells himself what to do wants to hear it, and who asks nothing mostly does.
double least_wanted(Part words, WrittenIn place) {
    constexpr double of_note = 0.35, of_order = 0.05;
    if (place == WrittenIn::talk) return likely_wish;
    // "Tell me how many kills I have", "提醒我 | 他射程比我远"
    const auto first = std::ranges::find_if_not(words, [](const Word& word) {
        return means_any(word, {"please", "polite", "stop"});
    });
    const bool is_asked = first != words.end() && first->as("ask") && !reads(words.back(), {"?", "？"}) &&
                          (first->text.ends_with("我") || ascii_lower(first->text).ends_with(" me") ||
                           (first + 1 != words.end() && reads(first[1], {"me", "我"})));
    // "Baron comes up? Everybody mid", "death: check the map"
    const auto mark = first_reading(words, {":", "：", "?", "？", "→"});
    const bool is_telegram = mark != words.end() && mark + 1 != words.end() && !says_any(words, {"about_program"}) &&
                             std::any_of(words.begin(), mark, tells_when);
    return is_asked || is_telegram || is_order_to_himself(words) ? of_order
           : says_any(words, {"question"})                       ? likely_wish
                                                                 : of_note;
}

bool may_be_reminder(std::string_view said, Part words) {
    constexpr std::size_t most_words = 50;  // nobody says more for one reminder, and all ways to part them are tried
    // "Every death: what did you do wrong?" is what he wants to hear.
    const auto colon = first_reading(words, {":", "："});
    const bool is_heard = colon != words.end() && names_something({words.begin(), colon});
    // "At 900 gold say boots, | ok?"
    auto last = std::find_if_not(words.rbegin(), words.rend(), [](const Word& word) { return word.as("stop"); });
    const auto clause = std::find_if(last, words.rend(), [](const Word& word) { return word.as("stop"); });
    const bool is_courtesy =
        clause != words.rend() && std::all_of(last, clause, [](const Word& word) {
            return means_any(word, {"polite", "please", "particle"}) ||
                   reads(word, {"ok", "okay", "right", "yeah", "got it", "alright", "好", "行", "吗", "懂"});
        });
    // "谁拿了小龙"
    const bool asks_who = !words.empty() && reads(words.front(), {"谁", "who", "whos"});
    const bool asks =
        !is_heard && !is_courtesy && (asks_who || trim(said).ends_with('?') || trim(said).ends_with("？"));
    const auto says_something = [](const Word& word) {
        return !means_any(word, {"ask", "told", "joint", "stop", "polite", "please", "then", "self", "particle", "no"});
    };
    // "If I haven't warded in 2 minutes say wards?"
    const bool is_said = says_any(words, {"clause"}) && first_reading(words, {"say", "就说"}) != words.end();
    return trim(said).size() > 1 && words.size() <= most_words && (!asks || is_said || says_any(words, {"ask"})) &&
           std::ranges::any_of(words, says_something);
}

// "Their tower falls" and "a tower falls", whether or not he'd be asked
bool are_alike(std::string_view one, std::string_view other) {
    take_start(one, perhaps);
    take_start(other, perhaps);
    constexpr std::string_view whose = "哪方";
    const auto anybodys = [&](std::string_view phrase) {
        std::string text(phrase);
        for (const char* side : {"敌方", "对面", "我方"}) text = replace_all(std::move(text), side, whose);
        return text;
    };
    return one == other || ((one.contains(whose) || other.contains(whose)) && anybodys(one) == anybodys(other));
}

// The same moment, whatever he wants to hear then
bool are_alike(const Conditions& one, const Conditions& other) {
    return one.refusal.empty() == other.refusal.empty() && one.joined == other.joined && one.delay == other.delay &&
           std::ranges::equal(one.phrases.items(), other.phrases.items(), [](const Json& phrase, const Json& like) {
               return are_alike(text_of(phrase), text_of(like));
           });
}

void doubt(Conditions& conditions) {
    Json asked = Json::array();
    for (const Json& phrase : std::as_const(conditions.phrases).items()) asked.push(in_doubt(text_of(phrase)));
    conditions.phrases = std::move(asked);
}

// Whether that moment is only a part of what the other one holds of his words. "We" are he, too.
bool holds_less(const Conditions& one, const Conditions& other) {
    const LeftOut &less = one.left_out, &more = other.left_out;
    const auto is_more = [&](std::string_view word) {
        return !less.holds(word) && !ascii_equal(word.substr(0, word.find_first_of(" '’")), "we");
    };
    return std::ranges::all_of(less.held, [&](std::string_view word) { return more.holds(word); }) &&
           std::ranges::any_of(more.held, is_more);
}

// A moment of which he may choose one
struct Moment {
    std::string phrase;
    double sureness = 0;
    const Conditions* conditions = nullptr;
};

bool can_be_chosen(const Conditions& moment) {
    return moment.refusal.empty() && moment.missing.items().empty() && moment.phrases.size() == 1 && !moment.delay &&
           moment.left_out.excluded.empty();
}

std::vector<Moment> moments_beside(const Conditions& chosen, std::span<const Wish> wishes) {
    std::vector<Moment> moments;
    for (const Wish& wish : wishes) {
        // What is only near to his words is no choice beside what may be meant itself.
        const bool is_only_near = !wish.conditions.why.empty() && wish.conditions.phrases != chosen.phrases;
        if (!can_be_chosen(wish.conditions) || is_only_near) continue;
        std::string phrase = replace_all(std::string(text_of(wish.conditions.phrases[0])), perhaps, "");
        const auto known =
            std::ranges::find_if(moments, [&](const Moment& moment) { return are_alike(moment.phrase, phrase); });
        if (known == moments.end())
            moments.push_back({std::move(phrase), wish.sureness, &wish.conditions});
        else
            known->sureness += wish.sureness;
    }
    return moments;
}

// Who says "a teammate dies for the third time" doesn't mean his own death: that is only a part of his words. Whether a
// time comes once or again and again isn't said by them.
void drop_parts(std::vector<Moment>& moments, const Conditions& whole) {
    const auto is_time = [](std::string_view phrase) {
        if (phrase.starts_with(perhaps)) phrase.remove_prefix(std::string_view(perhaps).size());
        return phrase.starts_with("开局") || phrase.starts_with("每隔");
    };
    std::erase_if(moments, [&](const Moment& moment) {
        return !(is_time(moment.phrase) && is_time(text_of(whole.phrases[0]))) && holds_less(*moment.conditions, whole);
    });
}

// Where several moments are likely, he chooses.
void offer_others(Conditions& conditions, std::span<const Wish> wishes, double sureness) {
    constexpr double likely = 0.08;  // of the best one
    constexpr std::size_t most = 3;
    if (!can_be_chosen(conditions)) return doubt(conditions);
    std::vector<Moment> moments = moments_beside(conditions, wishes);
    std::erase_if(moments, [&](const Moment& moment) { return moment.sureness < likely * sureness; });
    if (moments.size() > most) moments.resize(most);
    drop_parts(moments, conditions);
    // The likeliest stays, and comes first, whatever else is likely.
    std::string chosen = replace_all(std::string(text_of(std::as_const(conditions.phrases)[0])), perhaps, "");
    if (chosen.contains(either)) return doubt(conditions);  // it is a choice by itself
    const auto is_chosen = [&](const Moment& moment) { return are_alike(moment.phrase, chosen); };
    if (const auto known = std::ranges::find_if(moments, is_chosen); known != moments.end()) {
        chosen = known->phrase;
        moments.erase(known);
    }
    if (moments.size() >= most) moments.resize(most - 1);
    std::string choices = in_doubt(chosen);
    for (const Moment& moment : moments) choices += fmt::format("{}{}", either, moment.phrase);
    conditions.phrases = Json::array({Json(choices)});
}

// How surely he means that moment: all that lead to it speak for it.
double sureness_of(const Wish& wish, std::span<const Wish> wishes) {
    double sureness = 0;
    for (const Wish& other : wishes)
        if (are_alike(wish.conditions, other.conditions)) sureness += other.sureness;
    return sureness;
}

// Of all that he may mean the likeliest moment, and for it the likeliest words; the wishes come in that order. "Every
// minute | until 5 min" and "every minute | while he's missing" needn't be as likely as one of both alone.
const Wish& likeliest_of(std::span<const Wish> wishes) {
    constexpr double nearly = 0.2;
    const auto sum = [&](const Wish& wish) {
        double sureness = 0;
        for (const Wish& other : wishes)
            if (other.conditions.phrases == wish.conditions.phrases &&
                other.conditions.refusal == wish.conditions.refusal && other.conditions.delay == wish.conditions.delay)
                sureness += other.sureness;
        return sureness;
    };
    const Wish& likeliest = *std::ranges::max_element(wishes, {}, sum);
    const Conditions& less = likeliest.conditions;
    const auto holds_both = [&](const Wish& wish) {
        const Conditions& both = wish.conditions;
        return wish.text == likeliest.text && sum(wish) > nearly * sum(likeliest) && both.phrases.size() > 1 &&
               both.phrases.to_text().contains("每隔") && both.left_out.words.empty() && holds_less(less, both);
    };
    const auto both = less.left_out.words.empty() ? wishes.end() : std::ranges::find_if(wishes, holds_both);
    return both == wishes.end() ? likeliest : *both;
}

// "Every objective | except grubs", "every 3 minutes | unless I'm dead": what can't be watched for as well is left out.
void except(Conditions& conditions, const std::string& excepted) {
    const std::vector<Word> words = words_of_reminder(excepted);
    const auto is_excepted = [&](const Json& phrase) {
        return std::ranges::any_of(words, [&](const Word& word) {
            const Meaning* objective = word.as("objective");
            return objective &&
                   text_of(phrase).contains(text_of(reminder_table()["written"]["objective"][objective->value]));
        });
    };
    Json wanted = Json::array();
    for (const Json& phrase : std::as_const(conditions.phrases).items())
        if (!is_excepted(phrase)) wanted.push(phrase);
    const bool is_done = !wanted.empty() && wanted.size() < conditions.phrases.size();
    if (is_done) return void(conditions.phrases = std::move(wanted));
    conditions.left_out.words = excepted;
    if (wanted.empty())
        conditions.refusal = "turned";
    else
        doubt(conditions);
}

// The likeliest moment's opposite
bool mean_opposite(Conditions& conditions) {
    Json likeliest = Json::array();
    bool is_doubtful = false;
    for (const Json& phrase : std::as_const(conditions.phrases).items()) {
        std::string_view text = text_of(phrase);
        is_doubtful |= take_start(text, perhaps);
        likeliest.push(text.substr(0, text.find(either)));
    }
    if (!turn_round(likeliest)) return false;
    conditions.phrases = std::move(likeliest);
    if (is_doubtful) doubt(conditions);
    return true;
}

std::optional<Wish> understand(std::string_view said, WrittenIn place);

// "Every 3 minutes | unless I'm dead": while he lives; false where the program can't watch for that as well. What has
// come once, as level 6, would come again with each of his lives.
bool hold_excepted(Conditions& conditions, const Exception& exception) {
    if (conditions.phrases.size() != 1 || !text_of(std::as_const(conditions.phrases)[0]).starts_with("每隔"))
        return false;
    const auto wish = understand(exception.alone, WrittenIn::editor);
    Json other = wish ? wish->conditions.phrases : Json::array();
    if (other.size() != 1 || text_of(std::as_const(other)[0]).starts_with(perhaps)) return false;
    if (!exception.is_wanted && !turn_round(other)) return false;
    conditions.phrases.push(std::as_const(other)[0]);
    return true;
}

// "Fight at 6 | unless I'm low" names a moment beside it. Where he names none, "play safe | unless I'm 6", he means its
// opposite.
std::optional<Wish> understand_with(const Exception& exception, WrittenIn place) {
    auto wish = understand(exception.rest, place);
    const auto is_moment = [&] { return wish->conditions.refusal.empty() && wish->conditions.missing.items().empty(); };
    const bool names_moment = wish && is_moment() && !wish->conditions.left_out.held.empty();
    auto other = names_moment || exception.moment.empty() ? std::nullopt : understand(exception.moment, place);
    const bool is_known = other && other->conditions.refusal.empty();
    if (is_known && (exception.is_wanted || mean_opposite(other->conditions))) return other;
    if (!wish) return {};
    if (is_moment() && !is_known) {
        if (!hold_excepted(wish->conditions, exception)) except(wish->conditions, exception.words);
    } else if (wish->conditions.refusal.empty()) {
        wish->conditions.refusal = "turned";
        wish->conditions.left_out.words = exception.words;
    }
    return wish;
}

std::optional<Wish> understand(std::string_view said, WrittenIn place) {
    constexpr double surely = 0.85, asks_surely = 0.8;
    const std::vector<Word> words = words_of_reminder(said);
    if (!may_be_reminder(said, words)) return {};
    if (const auto later = wanted_later(said, words)) {
        auto wish = understand(*later, place);
        if (!wish || !wish->has_own_text) return {};  // he has said it with his no
        wish->conditions.left_out.held.clear();
        return wish;
    }
    if (wants_silence(words)) return {};
    const double wanted = sureness_of_wish(words, place);
    if (wanted < least_wanted(words, place)) return {};
    if (const Part next = next_request(words); !next.empty()) {
        auto first = understand(between(said.data(), (&next.front() - 1)->text.data()), place);
        if (first && first->has_own_text && first->conditions.refusal.empty() &&
            !first->conditions.phrases.to_text().contains(perhaps)) {
            first->conditions.left_out.words = between(next.front().text.data(), next.back().text.end());
            doubt(first->conditions);
            return first;
        }
    }
    if (const auto exception = exception_in(said, words))
        if (auto wish = understand_with(*exception, place)) {
            wish->conditions.left_out.held.clear();  // these are the exception's own words
            return wish;
        }
    const std::vector<Wish> wishes = likely_wishes(said);
    if (wishes.empty()) return {};
    Wish meant = likeliest_of(wishes);
    Conditions& conditions = meant.conditions;
    if (conditions.refusal.empty() && !conditions.left_out.excluded.empty()) {
        conditions.refusal = "turned";
        conditions.left_out.words = conditions.left_out.excluded;
    }
    const bool is_editor = place == WrittenIn::editor, asks = says_any(words, {"ask"});
    // "1300 gold" is talk, but "their jungler's dead, take dragon" is worth hearing.
    if (is_editor && wanted < likely_wish && !meant.has_own_text && !asks) return {};
    if (!conditions.refusal.empty()) {
        // Who writes where reminders are made hears why there is none; elsewhere it may be talk.
        const bool may_be_talk = !is_editor && (!asks || wanted < asks_surely);
        return may_be_talk ? std::nullopt : std::optional(std::move(meant));
    }
    // While he plays nobody asks him for a number: the usual one is taken, so he must have meant that moment.
    const bool is_asked = is_editor && !conditions.missing.items().empty();
    const double sureness = sureness_of(meant, wishes);
    if (!is_asked && sureness < surely)
        offer_others(conditions, wishes, sureness);
    else if (!is_asked && (!conditions.left_out.words.empty() || conditions.is_unsure))
        doubt(conditions);
    return meant;
}

}

std::optional<Json> read_reminder(const Json& question) {
    const std::string_view said = text_of(question["text"]);
    const bool is_playing = text_of(question["mode"]) == "in_game";
    const auto wish = understand(said, is_playing ? WrittenIn::talk : WrittenIn::editor);
    if (!wish && !is_playing && wants_silence(words_of_reminder(said))) return refusal("silence", said);
    if (!wish) return {};
    return answer_with(*wish, said);
}

std::string_view language_of(std::string_view said) {
    constexpr char32_t first_chinese = 0x2E80;
    const auto all = characters(said);
    return std::ranges::any_of(all, [](char32_t c) { return c >= first_chinese; }) ? "zh" : "en";
}

bool asks_for_reminder(std::string_view text) {
    const std::vector<Word> words = words_of_reminder(text);
    return may_be_reminder(text, words) && sureness_of_wish(words, WrittenIn::talk) >= likely_wish;
}

}
