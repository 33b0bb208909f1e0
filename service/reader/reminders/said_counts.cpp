#include "service/reader/reminders/said_counts.hpp"
#include <algorithm>
#include <cmath>
#include <optional>
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "service/reader/reminders/learned_reminder.hpp"

namespace tarnivel::reader {

namespace {

// How many people it speaks of
std::optional<double> heads_in(const Word& word) {
    for (const char* group : {"number", "people", "foes", "friends"})
        if (word.as(group)) return value_in(word, group);
    return {};
}

// "We're five and they're four", "5v4": by how many there are more; false where he compares nothing
bool tell_difference(std::vector<Word>& when) {
    std::vector<Word*> counts;
    for (Word& word : when)
        if (heads_in(word)) counts.push_back(&word);
    if (counts.size() != 2) return false;
    // "3 of them are | dead | and we have 4 alive": he waits for the deaths.
    if (const auto die = first_of(when, {"die"}); die != when.end()) {
        const bool is_first = std::abs(counts[0] - &*die) <= std::abs(counts[1] - &*die);
        counts[is_first ? 1 : 0]->meanings = {{"fill", ""}};
        return true;
    }
    const double difference = std::abs(*heads_in(*counts[0]) - *heads_in(*counts[1]));
    if (difference < 1) return false;
    counts[0]->meanings = {{"people", fmt::format("{:.0f}", difference)}};
    counts[1]->meanings = {{"fill", "fill"}};
    return true;
}

// "I'm dead | and we have | 4 | alive": he counts those who live.
void set_the_dead_apart(std::vector<Word>& when) {
    const auto die = first_of(when, {"die"}), alive = first_of(when, {"alive"}),
               count = std::ranges::find_if(when, [](const Word&word) { return heads_in(word).has_value(); });
    if (std::max({die, alive, count}) != when.end() && std::abs(alive - count) <= std::abs(die - count))
        die->meanings = {{"in_other_state", ""}};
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
    const auto only = first_reading(when, {"只有", "就剩", "only", "just"});
    const bool says_living = says_any(when, {"alive", "left"}) || only != when.end();
    const Word* before = nullptr;
    for (Word& word : when) {
        const bool is_told = says_living || (before && before->as("side")), is_less = before && before->as("short_of");
        if (word.as("side") || !means_any(word, {"fill", "copula", "enough"})) before = &word;
        if (const auto heads = heads_in(word); is_told && heads && *heads < all) {
            word.meanings = {{"people", fmt::format("{:.0f}", all - *heads + is_less)}, {"die", ""}};
            if (only != when.end()) only->meanings = {{"fill", ""}};
            return;
        }
    }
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

// "They have 4 top, | 1 | missing": so many, and not those who are seen
void count_the_missing(std::vector<Word>& when) {
    // "Nobody | of | them | is | missing"
    const auto nobody = first_of(when, {"nobody"});
    const auto state = std::find_if_not(nobody == when.end() ? nobody : nobody + 1, when.end(), [](const Word& word) {
        return word.as("copula") || reads(word, {"of", "them"});
    });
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
        // "More kills | than | 3"
        const bool is_than = before.ends_with("more than") || (before == "than" && says_any(when, {"more"}));
        if (!is_than && !before.ends_with("over") && !is_chinese) continue;
        for (Meaning& meaning : when[at].meanings)
            if (const auto count = parse_u64(meaning.value);
                count && one_of(meaning.group, {"kills", "deaths", "assists", "people", "number", "times", "foes"}))
                meaning.value = std::to_string(*count + 1);
    }
}

// "They have | two towers | left", "只剩 | 门牙塔"
std::optional<double> buildings_left(Part when) {
    constexpr double of_nexus = 2, most = 10;
    const auto is_left = [](const Word& word) {
        return reads(word, {"left", "remaining", "剩", "剩下", "只剩", "只剩下", "就剩", "还剩", "仅剩"});
    };
    if (std::ranges::none_of(when, is_left) || says_any(when, {"bar", "hurt", "percent", "time"})) return {};
    for (const Word& word : when)
        for (const char* group : {"towers", "people", "number"})
            if (word.as(group) && value_in(word, group) <= most) return value_in(word, group);
    const auto is_nexus = [](const Word& word) {
        return std::ranges::any_of(word.meanings, [](const Meaning& each) { return each.value == "门牙塔"; });
    };
    return std::ranges::any_of(when, is_nexus) ? std::optional(of_nexus) : std::nullopt;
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
        const bool is_all = reads(word, {"all", "全", "全都", "全部"}) || word.as("all_lanes");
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

}

// "They have | 3 | alive and Baron is up": two are dead.
std::vector<Word> counted(std::string_view kind, Part part) {
    std::vector<Word> words(part.begin(), part.end());
    if (!one_of(kind, {"more_alive", "fewer_alive"})) return words;
    if (tell_difference(words)) return words;
    set_the_dead_apart(words);
    count_the_living(words);
    return words;
}

void tell_counts(std::string_view kind, std::vector<Word>& when) {
    if (!kind.ends_with("_alive") || says_any(when, {"die"})) count_more_than(when);
    if (one_of(kind, {"our_tower", "their_tower", "tower"})) count_the_fallen(when);
    if (one_of(kind, {"spawns_soon", "spawned"})) count_soul_dragon(when);
    when = counted(kind, when);
    if (kind == "several_unseen") count_the_unseen(when);
    if (one_of(kind, {"unseen", "several_unseen"})) count_the_missing(when);
}

}
