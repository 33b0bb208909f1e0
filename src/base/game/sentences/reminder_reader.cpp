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

bool may_be_reminder(std::string_view said, std::span<const Word> words) {
    constexpr std::size_t most_words = 50;  // nobody says more for one reminder, and all ways to part them are tried
    const bool asks = trim(said).ends_with('?') || trim(said).ends_with("？");
    const auto says_something = [](const Word& word) {
        return !means_any(word, {"ask", "told", "joint", "stop", "polite", "please", "then", "self", "particle", "no"});
    };
    return words.size() <= most_words && (!asks || says_any(words, {"ask"})) &&
           std::ranges::any_of(words, says_something);
}

// The same moment, whatever he wants to hear then
bool are_alike(const Conditions& one, const Conditions& other) {
    return one.refusal.empty() == other.refusal.empty() && one.phrases == other.phrases && one.joined == other.joined;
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
        if (!can_be_chosen(wish.conditions)) continue;
        std::string phrase = replace_all(std::string(text_of(wish.conditions.phrases[0])), perhaps, "");
        const auto known = std::ranges::find(moments, phrase, &std::pair<std::string, double>::first);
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

std::optional<Wish> understand(std::string_view said, WrittenIn place) {
    // Of 500 sentences, three in a hundred of those taken more surely than that were taken for something else.
    constexpr double surely = 0.9, worth_asking = 0.4, time_worth_asking = 0.1, may_be_both = 0.5, hardly = 0.1,
                     asks_surely = 0.8;
    const std::vector<Word> words = words_of_reminder(said);
    if (!may_be_reminder(said, words) || wants_silence(words)) return {};
    const double wanted = sureness_of_wish(words, place);
    if (wanted < 0.5) return {};
    std::vector<Wish> wishes = likely_wishes(said);
    if (wishes.empty()) return {};
    // All that lead to the same moment speak for it.
    const auto sureness_of = [&](const Wish& wish) {
        double all = 0;
        for (const Wish& other : wishes)
            if (are_alike(wish.conditions, other.conditions)) all += other.sureness;
        return all;
    };
    auto best = wishes.begin();
    double sureness = sureness_of(*best);
    for (auto wish = wishes.begin() + 1; wish != wishes.end() && wish->sureness > hardly * sureness; ++wish)
        if (const double all = sureness_of(*wish); all > sureness) {
            best = wish;
            sureness = all;
        }
    // "At level 6, when I respawn": of two moments that he may mean together none is dropped.
    const auto is_also_in = [&](const Wish& wish) {
        const auto phrases = std::as_const(wish.conditions.phrases).items();
        return phrases.size() > best->conditions.phrases.size() &&
               std::ranges::find(phrases, std::as_const(best->conditions.phrases)[0]) != phrases.end();
    };
    if (best->conditions.refusal.empty())
        for (auto wish = wishes.begin(); wish != wishes.end(); ++wish)
            if (is_also_in(*wish) && sureness_of(*wish) > may_be_both * sureness) {
                best = wish;
                sureness = sureness_of(*wish);
                break;
            }
    // What can't be known may be something else that can: he is asked. "If I haven't been in base by 8 minutes": the
    // time that he names is nearer than nothing.
    if (!best->conditions.refusal.empty() && place == WrittenIn::editor) {
        double most = 0;
        for (auto wish = wishes.begin(); wish != wishes.end(); ++wish) {
            const Conditions& each = wish->conditions;
            const bool is_time = wish->kind == "at_time" && each.guessed == 0 && best->conditions.refusal == "unseen";
            if (!each.refusal.empty() || (each.left_out.twists > 0 && !is_time)) continue;
            const double all = sureness_of(*wish);
            if (all <= std::max(most, is_time ? time_worth_asking : worth_asking)) continue;
            best = wish;
            most = sureness = all;
        }
    }
    Wish meant = *best;
    if (!meant.conditions.refusal.empty()) {
        // Who writes where reminders are made hears why there is none; elsewhere it may be talk.
        if (place == WrittenIn::talk && (!says_any(words, {"ask"}) || wanted < asks_surely)) return {};
        return meant;
    }
    const bool is_asked = !meant.conditions.missing.items().empty() || meant.conditions.joined.empty();
    if (!is_asked && sureness < surely)
        offer_others(meant.conditions, wishes, sureness);
    else if (!is_asked && (!meant.conditions.left_out.words.empty() || meant.conditions.left_out.is_denied ||
                           meant.conditions.is_unsure_whose))
        doubt(meant.conditions);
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
    return may_be_reminder(text, words) && sureness_of_wish(words, WrittenIn::talk) >= 0.5;
}

}
