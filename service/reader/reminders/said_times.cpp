#include "service/reader/reminders/said_times.hpp"
#include <algorithm>
#include <cmath>
#include <optional>
#include "base/core/text.hpp"
#include "base/core/words.hpp"

namespace tarnivel::reader {

namespace {

// "Twice a minute", "每分钟提醒我两次": the time from one to the next
void part_time(std::vector<Word>& when) {
    const auto times = first_of(when, {"times"});
    const auto time = first_of(when, {"time"});
    double count = times == when.end() ? 1 : parse_f64(times->as("times")->value).value_or(1);
    if (says_any(when, {"every_other"})) count = 1.0 / 2;
    if (count == 1 || time == when.end()) return;
    const double seconds = parse_f64(time->as("time")->value).value_or(0);
    time->meanings = {{"time", fmt::format("{:.0f}", seconds / count)}};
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
    const auto plates = first_of(when, {"plates"});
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

double seconds_in(const Word& word) {
    for (const char* group : {"moment", "match_minute", "time"})
        if (word.as(group)) return value_in(word, group);
    return 0;
}

// "Three minutes | before | 20", "20分钟 | 前 | 三分钟": where these three stand
std::optional<std::size_t> place_before_time(Part when) {
    for (std::size_t at = 0; at + 2 < when.size(); ++at) {
        const double first = seconds_in(when[at]), last = seconds_in(when[at + 2]);
        const bool is_earlier = is_ascii(when[at].text) ? first < last : first > last;
        if (when[at + 1].as("before") && first > 0 && last > 0 && is_earlier) return at;
    }
    return {};
}

// "A minute | before", "提前 | 一分钟"
bool is_lead(const Word& word, const Word& next) {
    return (word.as("notice") && next.as("before")) || (word.as("before") && next.as("notice"));
}

// "Plates fall at 14 minutes, tell me a minute before", "提前一分钟", "出兵还有十秒": the time itself, less that
void tell_lead(std::vector<Word>& when) {
    if (const auto place = place_before_time(when)) {
        const auto first = when.begin() + static_cast<std::ptrdiff_t>(*place);
        first[2].meanings = {{"moment", fmt::format("{:.0f}", std::abs(seconds_in(first[2]) - seconds_in(*first)))}};
        when.erase(first, first + 2);
        return;
    }
    const auto is_left = [](const Word& word) { return reads(word, {"还有", "还剩"}); };
    const auto is_still = [&](const Word& word, const Word& next) { return is_left(word) && next.as("notice"); };
    auto found = std::ranges::adjacent_find(when, is_still);
    const auto is_other = [&](const Word& word) { return word.as("moment") && !word.as("notice"); };
    if (found == when.end() || std::ranges::none_of(when, is_other)) {
        std::erase_if(when, is_left);
        found = std::ranges::adjacent_find(when, is_lead);
    }
    if (found == when.end()) return;
    const auto lead = found->as("notice") ? found : found + 1;
    const auto time = std::ranges::find_if(when, [&](const Word& word) {
        return &word != &*lead && means_any(word, {"moment", "match_minute"});
    });
    if (time == when.end()) return;
    time->meanings = {{"moment", fmt::format("{:.0f}", seconds_in(*time) - value_in(*lead, "notice"))}};
    when.erase(found, found + 2);
}

// "Before 14 minutes": in time to do something about it
void warn_ahead(std::vector<Word>& when) {
    constexpr double early = 60, nearly = 30;  // "快到14分钟"
    if (says_any(when, {"notice", "no", "not", "negation", "until", "every"})) return;
    // "Almost | 14 minutes", "十四分钟 | 快到了"
    const auto is_nearly = [](const Word& word) { return reads(word, {"快到", "快到了", "快", "almost", "nearly"}); };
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

// "中路miss超过五秒": sooner than that nobody counts as missing.
void wait_long_enough(std::string_view kind, std::vector<Word>& when) {
    const bool is_long =
        kind == "several_unseen" || says_any(when, {"jungler", "people", "foes", "number", "everybody"});
    const double least = is_long ? 15 : 10;
    constexpr double longest = 300;  // "after 25 minutes" is a time of the match
    for (Word& word : when) {
        if (!word.as("time")) continue;
        const double seconds = value_in(word, "time");
        if (seconds < least) word.meanings = {{"time", fmt::format("{:.0f}", least)}, {"too_short", ""}};
        if (seconds > longest) word.meanings = {{"looked_at", fmt::format("{:.0f}", seconds)}};
    }
}

// "前四分钟 | 没看到对面打野", "in the first | 4 minutes": until when it holds, and not how long he has to be gone
void tell_first_minutes(std::vector<Word>& when) {
    for (std::size_t at = 0; at + 1 < when.size(); ++at) {
        const bool begins = reads(when[at], {"前", "头"}) && (at == 0 || when[at - 1].as("stop"));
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

// "If bot tower is still up | at 12", "if I still don't have boots | at 10": minutes go without saying.
void tell_bare_minute(std::vector<Word>& when) {
    if (says_any(when, {"time", "moment"})) return;
    for (std::size_t at = 1; at < when.size(); ++at)
        if (const Meaning* minute = when[at].as("match_minute");
            minute && reads(when[at - 1], {"at", "by"}) &&
            says_any(Part(when).first(at), {"not", "no", "negation", "untold", "still_up"})) {
            when[at].meanings = {{"moment", std::string(minute->value)}};
            return;
        }
}

// "In 5 minutes", "五分钟后": from now on
void mark_time_from_now(std::vector<Word>& when) {
    // "If I haven't backed in 5 minutes"
    if (says_any(when, {"not", "negation", "nobody", "no_death_yet", "no_kill_yet"})) return;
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
    const auto whole = first_of(when, {"from_now"});
    if (whole == when.end()) return;
    const auto lead = std::ranges::adjacent_find(when, [&](const Word& word, const Word& next) {
        return &word != &*whole && means_any(word, {"time", "match_minute"}) && means_any(next, {"left", "before"});
    });
    if (lead == when.end()) return;
    const double rest = value_in(*whole, "from_now") - value_in(*lead, lead->as("time") ? "time" : "match_minute");
    if (rest <= 0) return;
    whole->meanings = {{"from_now", fmt::format("{:.0f}", rest)}};
    lead->meanings = {{"fill", ""}};
}

}

bool is_clause_mark(const Word& word) { return word.as("stop") && word.text != "、"; }

void tell_times(std::string_view kind, std::vector<Word>& when) {
    if (kind == "every") part_time(when);
    if (kind == "spawns_soon") tell_seconds(when);
    if (kind == "at_time") {
        tell_plates(when);
        tell_lead(when);
        warn_ahead(when);
    }
    if (one_of(kind, {"unseen", "several_unseen"})) {
        tell_first_minutes(when);
        wait_long_enough(kind, when);
    }
    if (kind == "cant") {
        tell_bare_minute(when);
        tell_span(when);
        mark_time_from_now(when);
    }
}

}
