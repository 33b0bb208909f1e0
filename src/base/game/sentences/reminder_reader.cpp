#include "base/game/sentences/reminder_reader.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "base/game/sentences/negations.hpp"
#include "base/game/sentences/reminder_answer.hpp"

namespace tarnivel {

namespace {

using namespace sentences;

constexpr double likely_wish = 0.5;  // he rather wants a reminder than none

bool may_be_reminder(std::string_view said, std::span<const Word> words) {
    constexpr std::size_t most_words = 50;  // nobody says more for one reminder, and all ways to part them are tried
    const bool asks = trim(said).ends_with('?') || trim(said).ends_with("？");
    const auto says_something = [](const Word& word) {
        return !means_any(word, {"ask", "told", "joint", "stop", "polite", "please", "then", "self", "particle", "no"});
    };
    return trim(said).size() > 1 && words.size() <= most_words && (!asks || says_any(words, {"ask"})) &&
           std::ranges::any_of(words, says_something);
}

// "Their tower falls" and "a tower falls"
bool are_alike(std::string_view one, std::string_view other) {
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

// Where several moments are likely, he chooses.
void offer_others(Conditions& conditions, std::span<const Wish> wishes, double sureness) {
    constexpr double likely = 0.12;  // of the best one
    constexpr std::size_t most = 3;
    const auto can_be_chosen = [](const Conditions& each) {
        return each.refusal.empty() && each.missing.items().empty() && each.phrases.size() == 1 && !each.delay;
    };
    if (!can_be_chosen(conditions)) return doubt(conditions);
    std::vector<std::pair<std::string, double>> moments;
    for (const Wish& wish : wishes) {
        // What is only near to his words is no choice beside what may be meant itself.
        const bool is_only_near = !wish.conditions.why.empty() && wish.conditions.phrases != conditions.phrases;
        if (!can_be_chosen(wish.conditions) || is_only_near) continue;
        std::string phrase = replace_all(std::string(text_of(wish.conditions.phrases[0])), perhaps, "");
        const auto known =
            std::ranges::find_if(moments, [&](const auto& moment) { return are_alike(moment.first, phrase); });
        if (known == moments.end())
            moments.emplace_back(std::move(phrase), wish.sureness);
        else
            known->second += wish.sureness;
    }
    std::string choices;
    std::size_t count = 0;
    for (const auto& [phrase, sure] : moments)
        if (sure >= likely * sureness && count++ < most)
            choices += fmt::format("{}{}", choices.empty() ? perhaps : either, phrase);
    conditions.phrases = Json::array({Json(choices)});
}

// How much of what he wanted he still hears: his own words are better than the usual ones, and more better than fewer.
double has_of(std::string_view heard, std::string_view wanted) {
    constexpr double own_instead = 0.3, too_few = 0.6;
    if (wanted.empty()) return heard.empty() ? 1 : own_instead;
    if (heard.empty()) return 0;
    const auto common = std::min(heard.end(), wanted.end()) - std::max(heard.begin(), wanted.begin());
    return static_cast<double>(std::max<std::ptrdiff_t>(0, common)) /
           (too_few * static_cast<double>(wanted.size()) + (1 - too_few) * static_cast<double>(heard.size()));
}

// One of all ways to understand him, and how surely he means that moment
struct Choice {
    const Wish* wish = nullptr;
    double sureness = 0;
};

class Choices {
public:
    explicit Choices(std::span<const Wish> wishes) : wishes_(wishes) {}

    // All that lead to the same moment speak for it.
    Choice of(const Wish& wish) const {
        Choice choice{&wish};
        for (const Wish& other : wishes_)
            if (are_alike(wish.conditions, other.conditions)) choice.sureness += other.sureness;
        return choice;
    }

    Choice likeliest() const {
        constexpr double hardly = 0.1;  // so many like these there never are
        Choice best = of(wishes_.front());
        for (const Wish& wish : wishes_) {
            if (wish.sureness <= hardly * best.sureness) break;
            if (const Choice other = of(wish); other.sureness > best.sureness) best = other;
        }
        return best;
    }

    // "At level 6, when I respawn": of two moments that he may mean together none is dropped.
    Choice with_all_moments(const Choice& one) const {
        constexpr double may_be_both = 0.5;
        const auto named = std::as_const(one.wish->conditions.phrases).items();
        for (const Wish& wish : wishes_) {
            const auto phrases = std::as_const(wish.conditions.phrases).items();
            const bool has_more = !named.empty() && phrases.size() > named.size() &&
                                  std::ranges::find(phrases, named.front()) != phrases.end();
            if (!has_more) continue;
            if (const Choice both = of(wish); both.sureness > may_be_both * one.sureness) return both;
        }
        return one;
    }

    // What can't be known may be something else that can: he is asked. "If I haven't been in base by 8 minutes": the
    // time that he names is nearer than nothing, and so is to hear it again and again.
    Choice nearest_known(const Choice& unknown) const {
        constexpr double worth_asking = 0.4, as_likely = 0.85, time_worth_asking = 0.1, denied_by_then = 0.005,
                         habit_worth_asking = 0.15;
        Choice nearest;
        for (const Wish& wish : wishes_) {
            const Conditions& each = wish.conditions;
            const bool is_time =
                wish.kind == "at_time" && each.guessed == 0 && unknown.wish->conditions.refusal == "unseen";
            const bool is_habit = wish.kind == "every" && !each.missing.empty() && wish.has_own_text;
            if (!each.refusal.empty() || (each.left_out.twists > 0 && !is_time)) continue;
            const Choice known = of(wish);
            const double least = is_time    ? (each.left_out.twists > 0 ? denied_by_then : time_worth_asking)
                                 : is_habit ? habit_worth_asking
                                            : std::min(worth_asking, as_likely * unknown.sureness);
            if (known.sureness > std::max(nearest.sureness, least)) nearest = known;
        }
        return nearest.wish ? nearest : unknown;
    }

    // The same moment with the words that have most in common with all that he may want to hear then
    Wish with_best_words(const Wish& chosen) const {
        const Wish* best = &chosen;
        double most = 0;
        for (const Wish& wish : wishes_) {
            const Conditions& each = wish.conditions;
            if (each.phrases != chosen.conditions.phrases || each.refusal != chosen.conditions.refusal ||
                each.delay != chosen.conditions.delay)
                continue;
            double sum = 0;
            for (const Wish& other : wishes_)
                if (are_alike(chosen.conditions, other.conditions))
                    sum += other.sureness * has_of(wish.heard, other.heard);
            if (sum > most) {
                most = sum;
                best = &wish;
            }
        }
        return *best;
    }

private:
    std::span<const Wish> wishes_;
};

std::optional<Wish> understand(std::string_view said, WrittenIn place) {
    // Of 500 sentences, three in a hundred were taken for something else more surely than that.
    constexpr double surely = 0.85, asks_surely = 0.8;
    const std::vector<Word> words = words_of_reminder(said);
    if (!may_be_reminder(said, words) || wants_silence(words)) return {};
    const double wanted = sureness_of_wish(words, place);
    if (wanted < likely_wish) return {};
    const std::vector<Wish> wishes = likely_wishes(said);
    if (wishes.empty()) return {};
    const Choices choices(wishes);
    Choice choice = choices.likeliest();
    const bool is_known = choice.wish->conditions.refusal.empty();
    if (is_known)
        choice = choices.with_all_moments(choice);
    else if (place == WrittenIn::editor)
        choice = choices.nearest_known(choice);
    Wish meant = choices.with_best_words(*choice.wish);
    Conditions& conditions = meant.conditions;
    if (!conditions.refusal.empty()) {
        // Who writes where reminders are made hears why there is none; elsewhere it may be talk.
        const bool may_be_talk = place == WrittenIn::talk && (!says_any(words, {"ask"}) || wanted < asks_surely);
        return may_be_talk ? std::nullopt : std::optional(std::move(meant));
    }
    // While he plays nobody asks him for a number: the usual one is taken, so he must have meant that moment.
    const bool is_asked =
        conditions.joined.empty() || (place == WrittenIn::editor && !conditions.missing.items().empty());
    const bool leaves_out = !conditions.left_out.words.empty() || conditions.left_out.is_denied;
    if (!is_asked && choice.sureness < surely)
        offer_others(conditions, wishes, choice.sureness);
    else if (!is_asked && (leaves_out || conditions.is_unsure_whose))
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

std::string with_his_no(std::string_view sentence, std::string text) {
    const std::size_t at = ascii_lower(sentence).find(ascii_lower(text));
    if (text.empty() || at == std::string::npos) return text;
    const std::string_view found = sentence.substr(at, text.size());
    const std::string heard = with_its_no(words_of_reminder(sentence), found);
    return heard.empty() || heard == found ? text : capitalized(heard);
}

std::string_view language_of(std::string_view said) {
    constexpr char32_t first_chinese = 0x2E80;
    const auto all = characters(said);
    return std::ranges::any_of(all, [](char32_t c) { return c >= first_chinese; }) ? "zh" : "en";
}

bool orders_reminder(std::string_view text) {
    // "Back when I have 1300 gold" is one without being asked for; "enemy mid no Flash" has nothing for him to hear.
    const auto wish = understand(text, WrittenIn::editor);
    if (!wish || text_of(wish->conditions.phrases[0]).starts_with(perhaps)) return false;
    return (wish->has_own_text && wish->conditions.refusal.empty()) || asks_for_reminder(text);
}

bool asks_for_reminder(std::string_view text) {
    const std::vector<Word> words = words_of_reminder(text);
    return may_be_reminder(text, words) && sureness_of_wish(words, WrittenIn::talk) >= likely_wish;
}

}
