#include "service/reader/reminders/rest_of_moment.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "service/reader/reminders/agreement.hpp"
#include "service/reader/reminders/left_out.hpp"
#include "service/reader/reminders/reminder_words.hpp"
#include "service/reader/reminders/said_moment.hpp"
#include "service/reader/reminders/two_moments.hpp"

namespace tarnivel::reader {

namespace {

using Part = std::span<const Word>;

bool is_but(const Word& word) {
    return one_of(ascii_lower(word.text), {"but", "though", "although", "但", "但是", "可是", "不过", "却", "而"});
}

bool joins(const Word& word) {
    if (word.as("elsewhere")) return false;  // "anywhere | but | mid"
    return means_any(word, {"and", "clause"}) || is_but(word) || one_of(word.text, {"的时候", "时候", "时", "的话"});
}

std::vector<Part> clauses_of(Part condition) {
    std::vector<Part> clauses;
    auto first = condition.begin();
    const auto end_at = [&](auto word) {
        if (first != word) clauses.emplace_back(first, word);
    };
    for (auto word = condition.begin(); word != condition.end(); ++word) {
        if (!joins(*word) && (word == first || !begins_anew(*(word - 1), *word))) continue;
        end_at(word);
        first = joins(*word) ? word + 1 : word;
    }
    end_at(condition.end());
    return clauses;
}

// "I lose | so", "我老是死 | 所以": why he wants it
bool is_so(const Word& word) { return one_of(ascii_lower(word.text), {"so", "所以"}); }

// Each stretch that says when it shall come. In English it begins with a word for that, in Chinese it stands before the
// request.
std::vector<Part> conditions_in(Part when) {
    const auto ends = [](const Word& word) {
        return means_any(word, {"stop", "ask"}) || is_so(word) ||
               one_of(ascii_lower(word.text), {"say", "because", "cause", "cuz", "since", "因为", "就", "了就"});
    };
    std::vector<Part> conditions;
    for (auto first = when.begin(); first != when.end();) {
        auto last = first;
        while (last != when.end() && !ends(*last) && (last == first || !is_set_apart(*(last - 1), *last))) ++last;
        if (last != first && is_ascii(first->text))
            first = std::find_if(first, last, [](const Word& word) { return word.as("clause") || is_but(word); });
        auto next = last;
        while (next != when.end() && next->as("stop")) ++next;
        if (first != last && (next == when.end() || !is_so(*next))) conditions.emplace_back(first, last);
        first = last;
        // What follows "就" is what he does then.
        if (last != when.end() && one_of(last->text, {"就", "了就"}))
            first = std::find_if(last, when.end(), [](const Word& word) { return word.as("stop"); });
        else if (last != when.end() && ends(*last))
            ++first;
    }
    return conditions;
}

std::string_view text_of_part(Part part) { return between(part.front().text.data(), part.back().text.end()); }

// "血少了 | 别站着", "可以吃零食" tell what to do.
bool tells_more(Part clause) {
    return !means_any(clause.front(), {"no", "forbid", "please"}) && std::ranges::any_of(clause, [](const Word& word) {
        return tells_when(word) || is_amount(word) ||
               means_any(word, {"healthy", "ultimate", "own_role", "fed", "lane", "place", "role", "champion"});
    });
}

// "I'm top", "我还在家里": where he is; nothing where he says something else
std::string_view own_place(Part clause) {
    const auto is_light = [](const Word& word) {
        return means_any(word, {"self", "fill", "copula", "at", "particle", "and"}) || word.meanings.empty() ||
               one_of(ascii_lower(word.text), {"still", "playing", "on", "over", "there", "还在", "仍在"});
    };
    std::string_view place;
    bool names_him = false;
    for (const Word& word : clause) {
        const auto is_in = [&](const char* group, const char* value) {
            return word.as(group) && word.as(group)->value == value;
        };
        const bool is_top =
                       is_in("lane", "top") || is_in("place", "upper") || word.as("in_top") || is_in("own_half", "top"),
                   is_bot =
                       is_in("lane", "bot") || is_in("place", "lower") || word.as("in_bot") || is_in("own_half", "bot"),
                   is_home = is_in("place", "base") || one_of(ascii_lower(word.text), {"in base", "在家"});
        names_him |= (word.as("self") && !one_of(ascii_lower(word.text), {"me", "my"})) || word.text.starts_with("我");
        if (!is_top && !is_bot && !is_home && !is_light(word)) return {};
        place = is_top ? "我在上半区" : is_bot ? "我在下半区" : is_home ? "我在我方高地" : place;
    }
    if (!names_him) return {};
    return place;
}

// "He's low": whose health that is; nothing where he says more
std::string_view whose_health(Part clause) {
    const auto is_known = [](const Word& word) {
        return means_any(word, {"person", "low", "hurt", "fill", "copula", "particle"}) && !word.as("time");
    };
    const auto who = std::ranges::find_if(clause, [](const Word& word) { return word.as("person") != nullptr; });
    const bool is_mana = std::ranges::any_of(
        clause, [](const Word& word) { return word.as("hurt") && word.as("hurt")->value == "蓝量"; });
    if (who == clause.end() || is_mana || !says_any(clause, {"low", "hurt"}) || !std::ranges::all_of(clause, is_known))
        return {};
    return who->as("self") ? "my_health" : who->as("friend") ? "mates_health" : who->as("foe") ? "his_health" : "";
}

// "The support is alive", "对面中单死了": whose life that is; nothing where he says more
std::string life_of(Part clause) {
    const auto is_known = [](const Word& word) {
        return (means_any(word, {"person", "alive", "die", "fill", "copula", "particle"}) || word.text == "还在") &&
               !word.as("time");
    };
    const auto is_person = [](const Word& word) { return word.as("person") != nullptr; };
    const auto who = std::ranges::find_if(clause, is_person);
    const bool stays = clause.back().text == "还在" && !says_any(clause, {"self"}),  // "璐璐还在", but "我还在 | 上路"
        lives = stays || says_any(clause, {"alive"}), is_dead = says_any(clause, {"die"});
    if (std::ranges::count_if(clause, is_person) != 1 || lives == is_dead || !std::ranges::all_of(clause, is_known) ||
        !means_any(*who, {"self", "champion", "role", "him", "opponent"}) || who->as("person")->value.contains("下路"))
        return {};
    return fmt::format("{}{}", who->as("person")->value, lives ? "存活" : "阵亡");
}

// What goes on beside another moment and can be watched with it; what happens at once can't.
bool can_last(std::string_view kind) {
    return one_of(kind, {"my_health", "my_mana", "his_health", "mates_health", "gold", "alone", "level", "unseen",
                         "spawned", "no_flash", "team_ahead", "team_behind", "in_their_half", "more_alive",
                         "jungler_seen", "fewer_alive", "ally_place", "several_unseen", "all_alive"});
}

void add(Conditions& conditions, std::string_view phrase) {
    const auto all = std::as_const(conditions.phrases).items();
    const auto is_same = [&](const Json& each) { return text_of(each) == phrase || text_of(each) == in_doubt(phrase); };
    if (std::ranges::none_of(all, is_same)) conditions.phrases.push(phrase);
}

// "If their mid has no Flash and | he | is low": whoever was spoken of before
std::vector<Word> with_names(Part clause, Part when) {
    const auto is_other = [](const Word& word) {
        return word.as("person") && !word.as("self") && means_any(word, {"champion", "role"});
    };
    const Word* named = nullptr;
    for (auto word = when.begin(); word != when.end() && word->text.data() != clause.front().text.data(); ++word)
        if (is_other(*word)) named = &*word;
    std::vector<Word> words(clause.begin(), clause.end());
    for (Word& word : words)
        if (named && word.as("him") && !ascii_lower(word.text).starts_with("it")) word.meanings = named->meanings;
    return words;
}

// Takes it as one more moment where it is plain.
bool take(Conditions& conditions, Part clause) {
    constexpr double surely = 0.8;
    if (conditions.why == "flash_back") return false;  // it comes minutes later
    if (const auto place = own_place(clause); !place.empty()) {
        add(conditions, place);
        return true;
    }
    if (const std::string life = life_of(clause); !life.empty()) {
        add(conditions, life);
        return true;
    }
    MomentsOfParts known;
    LikelyMoment moment = known.likeliest(clause);
    double sureness = moment.sureness * known.sureness_of_known(clause);
    if (const std::string_view low = whose_health(clause); !low.empty()) {
        moment.kind = low;
        sureness = 1;
    }
    // "对面 | 多人 | 消失" counts nobody alive, and "at level three" he may lose.
    const bool is_loose = (one_of(moment.kind, {"level", "in_their_half"}) && !says_any(clause, {"self"})) ||
                          (moment.kind.ends_with("_alive") && !says_any(clause, {"die", "alive"}));
    if (!can_last(moment.kind) || is_loose || sureness < surely) return false;
    const auto more = moment_by_itself(moment.kind, clause);
    if (!more || (!more->why.empty() && !conditions.why.empty())) return false;
    if (!more->why.empty()) conditions.why = more->why;
    for (const Json& phrase : std::as_const(more->phrases).items()) add(conditions, text_of(phrase));
    return true;
}

// What he is told of as left out, clause by clause
bool take_left_out(Conditions& conditions, const std::vector<Word>& sentence) {
    if (sentence.empty()) return false;  // he hears all of it
    const LeftOut& left = conditions.left_out;
    const std::string_view first = text_of(std::as_const(conditions.phrases)[0]);
    // "When I'm low and | alone"
    const bool is_alone = ascii_equal(left.words, "alone") && (first.starts_with("我的") || first.starts_with("我在"));
    const std::string said = is_alone ? "i'm alone" : left.words;
    // In its place the sentence tells whose it is.
    std::vector<Word> words = words_of_reminder(said);
    const std::string_view all(sentence.front().text.data(), sentence.back().text.end());
    if (const std::size_t at = is_alone ? all.npos : all.find(said); at != all.npos) {
        words.clear();
        std::ranges::copy_if(sentence, std::back_inserter(words),
                             [&](const Word& word) { return begins_in(all.substr(at, said.size()), word); });
    }
    std::vector<Part> clauses = clauses_of(words);
    // "(小龙)刷了 | 但是我在上路", "(dragon) is up | but I'm top": the end of what is held
    const auto is_end = [](const Word& word) { return means_any(word, {"spawn", "lives", "copula", "particle"}); };
    if (clauses.size() > 1 && (!tells_more(clauses.front()) || std::ranges::all_of(clauses.front(), is_end)))
        clauses.erase(clauses.begin());
    if (said.contains("…")) return false;
    if (std::ranges::all_of(clauses, [&](Part clause) { return take(conditions, clause); })) return true;
    // "Lee lives but | Zed is | dead": a part of his words that is held elsewhere
    for (const Part condition : conditions_in(sentence))
        for (const Part clause : clauses_of(condition)) {
            const bool is_there = !clauses.empty() && begins_in(text_of_part(clause), clauses.front().front());
            const std::string life = is_there ? life_of(clause) : "";
            if (life.empty()) continue;
            add(conditions, life);
            return true;
        }
    return false;
}

// "If we win a fight | after 20 mins", "when I die | before 10:00", "到15分钟 | 还落后三千": from when on, or until
// when
void take_time(Conditions& conditions, const std::vector<Word>& when) {
    constexpr double earliest = 180;  // what is shorter lasts so long, or passes before it
    const auto names_time = [](const Json& phrase) {
        return std::ranges::any_of(Words{"开局", "对局", "从现在起", "每隔", "刷新前"},
                                   [&](std::string_view time) { return text_of(phrase).contains(time); });
    };
    LeftOut& left = conditions.left_out;
    if (conditions.delay || std::ranges::any_of(std::as_const(conditions.phrases).items(), names_time)) return;
    for (std::size_t at = 0; at < when.size(); ++at) {
        if (!when[at].as("moment") || value_in(when[at], "moment") < earliest || left.holds(when[at].text)) continue;
        const std::string before = at > 0 ? ascii_lower(when[at - 1].text) : "",
                          after = at + 1 < when.size() ? ascii_lower(when[at + 1].text) : "";
        const bool is_until =
            one_of(before, {"before", "b4", "until", "till", "within", "不到", "没到", "还没到", "还不到"}) ||
            one_of(after, {"之前", "前", "以前", "以内", "内"});
        const bool is_since = one_of(before, {"after", "past", "at", "@", "from", "到", "到了", "过了"}) ||
                              one_of(after, {"以后", "之后", "后", "过后", "的时候", "时"});
        if (!is_until && !is_since) continue;
        add(conditions, fmt::format("{}{:.0f}秒", is_until ? "对局时间不到" : "开局", value_in(when[at], "moment")));
        left.held.push_back(when[at].text);
        if (left.words.contains(when[at].text)) left.words.clear();
        return;
    }
}

}

void take_rest(Conditions& conditions, std::string_view heard, const std::vector<Word>& sentence) {
    LeftOut& left = conditions.left_out;
    const bool is_from_now = text_of(std::as_const(conditions.phrases)[0]).contains("从现在起");
    // "Unless I'm low" doesn't hold together with it.
    if (conditions.joined != "and" || left.twists > 0 || is_from_now) return;
    std::vector<Word> when = without_text(heard, sentence);
    take_time(conditions, when);
    if (!left.words.empty() && take_left_out(conditions, when)) left.words.clear();
    if (!left.words.empty()) return;
    const auto ask = std::ranges::find_if(when, [](const Word& word) { return word.as("ask"); });
    if (ask != when.begin() && names_something({when.begin(), ask})) when.erase(ask, when.end());
    // "对面五级了 | 我还三级": the difference holds both.
    const auto has_phrase = [&](std::string_view part) {
        return std::ranges::any_of(std::as_const(conditions.phrases).items(),
                                   [&](const Json& phrase) { return text_of(phrase).contains(part); });
    };
    const bool compares_levels = has_phrase("比对位等级"), compares_lives = has_phrase("活着的人比对方"),
               compares_health = has_phrase("单挑");
    const auto is_held = [&](Part part) {
        return std::ranges::any_of(part, [&](const Word& word) {
            return (left.holds(word.text) && !means_any(word, {"self", "him"})) ||
                   (compares_levels && means_any(word, {"level", "small", "not", "negation"})) ||
                   (compares_lives && means_any(word, {"foes", "friends", "people"})) ||
                   (compares_health && means_any(word, {"bar", "less", "more"}));
        });
    };
    carry_on(when);
    const bool has_place = text_of(std::as_const(conditions.phrases)[0]).contains("露过头");
    for (const Part condition : conditions_in(when))
        for (const Part clause : clauses_of(condition)) {
            // "Their jungler is top | and I'm bot", "3 of them bot | and I'm bot": a place may be held that isn't his.
            const bool is_known = is_held(clause) && (own_place(clause).empty() || !has_place);
            if (!is_held(condition) || is_known || !tells_more(clause)) continue;
            if (take(conditions, with_names(clause, when))) continue;
            left.words = text_of_part(clause);
            left.is_condition = true;
            return;
        }
}

}
