#include "service/reader/reminders/said_amounts.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/resources.hpp"
#include "base/core/text.hpp"
#include "service/reader/reminders/learned_reminder.hpp"
#include "service/reader/reminders/said_times.hpp"

namespace tarnivel::reader {

namespace {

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

// "还差50块就够卢登了", "I only need 300 more gold": what he lacks isn't what he must have.
void forget_lacking(std::vector<Word>& when) {
    for (std::size_t at = 0; at < when.size(); ++at) {
        const bool is_missing = at + 1 < when.size() && ascii_equal(when[at + 1].text, "more") &&
                                says_any(Part(when).first(at), {"lacking"});
        const bool is_before =
            at > 0 && reads(when[at - 1], {"差", "还差", "还缺", "就差", "只差", "再有", "再来", "再攒"});
        const bool is_after = at + 1 < when.size() && says_any(when, {"item", "thing", "category"}) &&
                              reads(when[at + 1], {"short", "short of", "off"});
        if (when[at].as("gold") && (is_before || is_after || is_missing)) when[at].meanings = {{"fill", ""}};
    }
}

// "When he isn't | 6 | yet and I am": nobody is six levels ahead, so it is who has that level first.
void tell_race(std::vector<Word>& when) {
    constexpr double most_ahead = 5;
    for (Word& word : when)
        for (const char* group : {"level", "small"})
            if (word.as(group) && value_in(word, group) > most_ahead && !says_any(when, {"first"}))
                word.meanings.push_back({"first", ""});
    if (!says_any(when, {"first"})) return;
    for (Word& word : when)
        if (means_any(word, {"not", "negation"})) word.meanings = {{"fill", ""}};
}

// "He's | 5 | and I'm only | 3": how far they are apart
void tell_level_gap(std::vector<Word>& when) {
    constexpr double least = 2;
    std::vector<Word*> levels;
    for (Word& word : when)
        if (word.as("level")) levels.push_back(&word);
    if (levels.size() != 2 || says_any(when, {"than", "ahead", "behind"})) return;
    const double gap = std::abs(value_in(*levels[0], "level") - value_in(*levels[1], "level"));
    if (gap < least) return;
    levels[0]->meanings = {{"level", fmt::format("{:.0f}", gap)}};
    levels[1]->meanings = {{"fill", ""}};
}

// Who is behind while his opponent is 6 has level 5.
void tell_level_before(std::vector<Word>& when) {
    constexpr double least = 3;
    for (Word& word : when)
        for (const char* group : {"level", "small"})
            if (word.as(group) && value_in(word, group) >= least && !word.as("level_before"))
                word.meanings.push_back({"level_before", fmt::format("{:.0f}", value_in(word, group) - 1)});
}

// "When we're both under | 30%": the same for the other
void share_limit(std::vector<Word>& when) {
    const auto share = first_of(when, {"percent"});
    if (share == when.end()) return;
    const std::string_view last = when.back().text;
    when.push_back({last.substr(last.size()), {{"other_share", std::string(share->as("percent")->value)}}});
}

}

// "Kayle can't fight before 6, so tell me at 5", "20分钟大龙，19分钟先叫我": the one by the request
void heed_called_amount(std::vector<Word>& when) {
    constexpr std::string_view counted[] = {"level", "small", "cs", "kills", "deaths", "assists", "gold", "moment"};
    const auto is_amount = [&](const Word& word) {
        return std::ranges::any_of(counted, [&](std::string_view group) { return word.as(group); });
    };
    const auto ask = first_of(when, {"ask"});
    if (ask == when.end() || says_any(when, {"and", "or"})) return;
    const bool is_after = when.end() - ask > 2 && reads(ask[1], {"at", "when"}) && is_amount(ask[2]);
    auto clause = ask;
    while (clause != when.begin() && !is_clause_mark(*(clause - 1))) --clause;
    const auto called = is_after ? ask + 2 : std::find_if(clause, ask, is_amount);
    if (called == ask) return;
    const auto end = is_after ? ask : clause;
    for (auto word = when.begin(); word != end; ++word)
        if (is_amount(*word) && std::ranges::any_of(counted, [&](std::string_view group) {
                return word->as(group) && (called->as(group) || called->as("number"));
            }))
            word->meanings = {{"fill", ""}};
}

void tell_amounts(std::string_view kind, std::vector<Word>& when) {
    if (one_of(kind, {"level_behind", "level_ahead"})) {
        tell_level_gap(when);
        tell_race(when);
    }
    if (kind == "level_behind") tell_level_before(when);
    if (one_of(kind, {"cs", "cs_below"})) tell_rate(when);
    if (kind == "cs_below" || (kind == "cs" && says_any(when, {"rate"}))) tell_farm_from_time(when);
    if (kind == "gold") forget_lacking(when);
    if (one_of(kind, {"gold", several})) tell_prices(when);
    if (one_of(kind, {"my_health", "mates_health"}) && says_any(when, {"both_low", "me_and"})) share_limit(when);
}

}
