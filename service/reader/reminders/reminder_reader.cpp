#include "service/reader/reminders/reminder_reader.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "service/reader/reminders/advice.hpp"
#include "service/reader/reminders/core_sentence.hpp"
#include "service/reader/reminders/left_out.hpp"
#include "service/reader/reminders/negations.hpp"
#include "service/reader/reminders/reminder_answer.hpp"
#include "service/reader/reminders/reminder_words.hpp"
#include "service/reader/reminders/rest_of_moment.hpp"
#include "service/reader/reminders/said_moment.hpp"
#include "service/reader/reminders/two_moments.hpp"

namespace tarnivel::reader {

namespace {

constexpr double likely_wish = 0.5;  // he rather wants a reminder than none

// Where reminders are written, who tells himself what to do wants to hear it, and who asks nothing mostly does.
double least_wanted(std::span<const Word> words, WrittenIn place) {
    constexpr double of_note = 0.35, of_order = 0.05;
    if (place == WrittenIn::talk) return likely_wish;
    // "Tell me how many kills I have", "提醒我 | 他射程比我远"
    const auto first = std::ranges::find_if_not(words, [](const Word& word) {
        return means_any(word, {"please", "polite", "stop"});
    });
    const bool is_asked = first != words.end() && first->as("ask") && !one_of(words.back().text, {"?", "？"}) &&
                          (first->text.ends_with("我") || ascii_lower(first->text).ends_with(" me") ||
                           (first + 1 != words.end() && one_of(ascii_lower(first[1].text), {"me", "我"})));
    // "Baron comes up? Everybody mid", "death: check the map"
    const auto mark = std::ranges::find_if(words, [](const Word& word) {
        return one_of(word.text, {":", "：", "?", "？", "→"});
    });
    const bool is_telegram = mark != words.end() && mark + 1 != words.end() && !says_any(words, {"about_program"}) &&
                             std::any_of(words.begin(), mark, tells_when);
    return is_asked || is_telegram || is_order_to_himself(words) ? of_order
           : says_any(words, {"question"})                       ? likely_wish
                                                                 : of_note;
}

bool may_be_reminder(std::string_view said, std::span<const Word> words) {
    constexpr std::size_t most_words = 50;  // nobody says more for one reminder, and all ways to part them are tried
    // "Every death: what did you do wrong?" is what he wants to hear.
    const auto colon = std::ranges::find_if(words, [](const Word& word) { return one_of(word.text, {":", "："}); });
    const bool is_heard = colon != words.end() && names_something({words.begin(), colon});
    // "At 900 gold say boots, | ok?"
    auto last = std::find_if_not(words.rbegin(), words.rend(), [](const Word& word) { return word.as("stop"); });
    const auto clause = std::find_if(last, words.rend(), [](const Word& word) { return word.as("stop"); });
    const bool is_courtesy = clause != words.rend() && std::all_of(last, clause, [](const Word& word) {
                                 return means_any(word, {"polite", "please", "particle"}) ||
                                        one_of(ascii_lower(word.text), {"ok", "okay", "right", "yeah", "got it",
                                                                        "alright", "好", "行", "吗", "懂"});
                             });
    // "谁拿了小龙"
    const bool asks_who = !words.empty() && one_of(ascii_lower(words.front().text), {"谁", "who", "whos"});
    const bool asks =
        !is_heard && !is_courtesy && (asks_who || trim(said).ends_with('?') || trim(said).ends_with("？"));
    const auto says_something = [](const Word& word) {
        return !means_any(word, {"ask", "told", "joint", "stop", "polite", "please", "then", "self", "particle", "no"});
    };
    // "If I haven't warded in 2 minutes say wards?"
    const bool is_said = says_any(words, {"clause"}) && std::ranges::any_of(words, [](const Word& word) {
                             return one_of(ascii_lower(word.text), {"say", "就说"});
                         });
    return trim(said).size() > 1 && words.size() <= most_words && (!asks || is_said || says_any(words, {"ask"})) &&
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
    return moment.refusal.empty() && moment.missing.items().empty() && moment.phrases.size() == 1 && !moment.delay;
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
    constexpr double likely = 0.12;  // of the best one
    constexpr std::size_t most = 3;
    if (!can_be_chosen(conditions)) return doubt(conditions);
    std::vector<Moment> moments = moments_beside(conditions, wishes);
    std::erase_if(moments, [&](const Moment& moment) { return moment.sureness < likely * sureness; });
    if (moments.size() > most) moments.resize(most);
    // "When enemies are near Baron": somebody near him leaves out Baron, where another moment leaves out nothing.
    const bool is_end =
        text_of(std::as_const(conditions.phrases)[0]) == "对局结束";  // "when we win" leaves out who has
    const auto fuller = std::ranges::find_if(moments, [&](const Moment& moment) {
        return !is_end && !conditions.left_out.words.empty() && moment.conditions->left_out.words.empty() &&
               holds_less(conditions, *moment.conditions);
    });
    if (fuller != moments.end()) {
        conditions = *fuller->conditions;
        std::erase_if(moments, [](const Moment& moment) { return !moment.conditions->left_out.words.empty(); });
    }
    drop_parts(moments, conditions);
    // The likeliest stays, and comes first, whatever else is likely.
    std::string chosen = replace_all(std::string(text_of(std::as_const(conditions.phrases)[0])), perhaps, "");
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

// How much of what he wanted he still hears: his own words are better than the usual ones, and more better than fewer.
double has_of(std::string_view heard, std::string_view wanted) {
    constexpr double own_instead = 0.3, too_few = 0.6;
    if (wanted.empty()) return heard.empty() ? 1 : own_instead;
    if (heard.empty()) return 0;
    const auto common = std::min(heard.end(), wanted.end()) - std::max(heard.begin(), wanted.begin());
    return static_cast<double>(std::max<std::ptrdiff_t>(0, common)) /
           (too_few * static_cast<double>(wanted.size()) + (1 - too_few) * static_cast<double>(heard.size()));
}

// "Recall | if I have 1500 gold"
bool ends_in_condition(std::string_view longer, std::string_view shorter) {
    const auto asks = [](const Word& word) {
        return word.as("question") ||
               one_of(ascii_lower(word.text), {"check", "see", "ask", "look", "know", "find out", "watch"});
    };
    if (shorter.empty() || !longer.starts_with(shorter) || std::ranges::any_of(words_of_reminder(shorter), asks))
        return false;
    const std::vector<Word> rest = words_of_reminder(longer.substr(shorter.size()));
    return !rest.empty() && means_any(rest.front(), {"clause"});
}

// One of all ways to understand him, and how surely he means that moment
struct Choice {
    const Wish* wish = nullptr;
    double sureness = 0;
};

class Choices {
public:
    Choices(std::span<const Wish> wishes, std::span<const Word> words)
        : wishes_(wishes), has_condition_(std::ranges::any_of(words, [](const Word& word) {
              return one_of(ascii_lower(word.text), {"if", "如果", "要是", "只要", "的话"});
          })) {}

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

    // "At level 6, when I respawn": of two moments that he may mean together none is dropped. "40 seconds before drake
    // if I've 1000 gold": where one leaves something out and both together nothing, both are meant.
    Choice with_all_moments(const Choice& one) const {
        constexpr double may_be_both = 0.5, at_all = 0.01;
        const Conditions& alone = one.wish->conditions;
        const auto named = std::as_const(alone.phrases).items();
        const bool leaves_out = !alone.refusal.empty() || alone.left_out.more > 0 || !alone.left_out.words.empty();
        for (const Wish& wish : wishes_) {
            const auto phrases = std::as_const(wish.conditions.phrases).items();
            const bool is_plain =
                wish.conditions.are_all && (((leaves_out || (has_condition_ && holds_less(alone, wish.conditions))) &&
                                             wish.heard == one.wish->heard) ||
                                            ends_in_condition(one.wish->heard, wish.heard));
            const bool has_more = !named.empty() && phrases.size() > named.size() &&
                                  std::ranges::find(phrases, named.front()) != phrases.end();
            if (!is_plain && !has_more) continue;
            const Choice both = of(wish);
            if (both.sureness > (is_plain ? at_all : may_be_both) * one.sureness) return both;
        }
        return one;
    }

    // What can't be known may be something else that can: he is asked. "If I haven't been in base by 8 minutes": the
    // time that he names is nearer than nothing, and so is to hear it again and again.
    Choice nearest_known(const Choice& unknown) const {
        constexpr double worth_asking = 0.4, as_likely = 0.8, time_worth_asking = 0.1, denied_by_then = 0.005,
                         habit_worth_asking = 0.15, whole_worth_asking = 0.3, answer_worth_asking = 0.15,
                         both_worth_asking = 0.12;
        Choice nearest;
        for (const Wish& wish : wishes_) {
            const Conditions& each = wish.conditions;
            const bool is_time =
                wish.kind == "at_time" && each.guessed == 0 && unknown.wish->conditions.refusal == "unseen";
            const bool is_habit = wish.kind == "every" && !each.missing.empty() && wish.has_own_text;
            if (!each.refusal.empty() || (each.left_out.twists > 0 && !is_time)) continue;
            const Choice known = of(wish);
            // A moment that leaves nothing out of what he said is nearer than none.
            const LeftOut& left = each.left_out;
            const bool is_whole = unknown.wish->conditions.refusal == "unseen" && left.words.empty() &&
                                  left.more == 0 && !left.is_denied && left.twists == 0 && each.guessed == 0 &&
                                  each.missing.empty() && each.why.empty() && wish.kind != "every" &&
                                  wish.kind != "starts" && wish.kind != "ends";
            // "When an enemy dies tell me who killed him": what can be told there can't be told at an ace.
            const bool is_answer = unknown.wish->conditions.refusal == "fixed_words" && wish.text.contains('{');
            const double least = is_answer  ? answer_worth_asking
                                 : is_time  ? (each.left_out.twists > 0 ? denied_by_then : time_worth_asking)
                                 : is_habit ? habit_worth_asking
                                 : is_whole && each.are_all ? both_worth_asking
                                 : is_whole                 ? whole_worth_asking
                                                            : std::min(worth_asking, as_likely * unknown.sureness);
            if (known.sureness > std::max(nearest.sureness, least)) nearest = known;
        }
        return nearest.wish ? nearest : unknown;
    }

    // "Mid's free farm, stay there": nobody can see when that is, but he may want to hear it again and again.
    bool may_be_repeated(const Conditions& unknown, bool is_order) const {
        constexpr double at_all = 0.09;
        double habit = is_order ? 1 : 0;
        for (const Wish& wish : wishes_)
            if (wish.kind == "every") habit += wish.sureness;
        return habit > at_all && one_of(unknown.refusal, {"unseen", "own_cooldowns", "other_spells", "own_wards",
                                                          "used_up", "item_count", "until_item", "unknown_lineup"});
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
    bool has_condition_ = false;
};

// "I'm level 6, he has no Flash": what goes on holds together with the other; of two events he may mean either.
bool lasts(const Json& phrase) {
    return std::ranges::none_of(
        Words{"阵亡", "击杀", "拿下", "复活", "摧毁", "购买", "团灭", "一血", "开局", "每隔", "对局", "刷新前"},
        [&](std::string_view event) { return text_of(phrase).contains(event); });
}

// Other refusals tell him what he can do instead.
bool may_be_half(const Conditions& conditions) {
    return one_of(conditions.refusal, {"unseen", "own_cooldowns", "other_spells", "own_wards", "used_up"});
}

std::optional<Wish> understand_whole(std::string_view said, WrittenIn place) {
    // Of 500 sentences, three in a hundred were taken for something else more surely than that.
    constexpr double surely = 0.85, asks_surely = 0.8;
    const std::vector<Word> words = words_of_reminder(said);
    if (!may_be_reminder(said, words) || wants_silence(words)) return {};
    const double wanted = sureness_of_wish(words, place);
    if (wanted < least_wanted(words, place)) return {};
    const std::vector<Wish> wishes = likely_wishes(said);
    if (wishes.empty()) return {};
    const Choices choices(wishes, words);
    Choice choice = choices.likeliest();
    const bool is_editor = place == WrittenIn::editor;
    if (choice.wish->conditions.refusal.empty() || is_editor) choice = choices.with_all_moments(choice);
    // He hears what is left out of it: "when I have TP | and dragon is up".
    const auto half =
        is_editor && may_be_half(choice.wish->conditions) ? known_half_of(choice.wish->heard, words) : std::nullopt;
    if (!half && !choice.wish->conditions.refusal.empty() && is_editor) choice = choices.nearest_known(choice);
    Wish meant = choices.with_best_words(*choice.wish);
    Conditions& conditions = meant.conditions;
    if (half) conditions = *half;
    // "1300 now" is talk, but "their jungler's dead, take dragon" is worth hearing.
    if (is_editor && wanted < likely_wish && !meant.has_own_text && !says_any(words, {"ask"})) return {};
    if (is_editor && choices.may_be_repeated(conditions, is_order_to_himself(words)))
        if (auto advice = repeated_advice(said)) return advice;
    if (!conditions.refusal.empty()) {
        // Who writes where reminders are made hears why there is none; elsewhere it may be talk.
        const bool may_be_talk = place == WrittenIn::talk && (!says_any(words, {"ask"}) || wanted < asks_surely);
        return may_be_talk ? std::nullopt : std::optional(std::move(meant));
    }
    if (is_editor && conditions.joined.empty() && std::ranges::any_of(std::as_const(conditions.phrases).items(), lasts))
        conditions.joined = "and";
    // While he plays nobody asks him for a number: the usual one is taken, so he must have meant that moment.
    const bool is_asked =
        conditions.joined.empty() || (place == WrittenIn::editor && !conditions.missing.items().empty());
    const auto leaves_out_any = [&] { return !conditions.left_out.words.empty() || conditions.left_out.is_denied; };
    const bool left_out_any = leaves_out_any();
    if (is_editor) take_rest(conditions, meant.heard, words);
    const bool leaves_out = left_out_any || leaves_out_any();
    if (!is_asked && choice.sureness < surely)
        offer_others(conditions, wishes, choice.sureness);
    else if (!is_asked && (leaves_out || conditions.is_unsure_whose))
        doubt(conditions);
    return meant;
}

bool is_beyond_doubt(const std::optional<Wish>& wish) {
    if (!wish || !wish->conditions.refusal.empty() || !wish->conditions.missing.items().empty()) return false;
    const auto phrases = std::as_const(wish->conditions.phrases).items();
    return wish->conditions.left_out.words.empty() &&
           std::ranges::none_of(phrases, [](const Json& phrase) { return text_of(phrase).starts_with(perhaps); });
}

bool asks_to_say(const Word& word) {
    return means_any(word, {"ask", "forbid"}) || one_of(ascii_lower(word.text), {"say", "说"});
}

// "When I die say breathe, | and when I respawn say buy", "at 5 ward, | at 10 group": two reminders. He gets the first,
// and hears that.
std::optional<Wish> first_of_two(std::string_view said, std::span<const Word> words) {
    const auto is_time = [](const Word& word) { return means_any(word, {"moment", "match_minute"}); };
    const bool is_note = std::ranges::none_of(words, asks_to_say);
    if (is_note ? std::ranges::count_if(words, is_time) < 2 : std::ranges::count_if(words, asks_to_say) < 2) return {};
    // "六分钟之前 | 别 | 说, 小龙刷了提醒我去": a silence is no first reminder.
    const auto hushes = [](const Word& word, const Word& next) {
        return one_of(word.text, {"别", "先别", "不要", "不用"}) && asks_to_say(next);
    };
    if (std::ranges::adjacent_find(words, hushes) != words.end()) return {};
    const auto is_plain = [](const std::optional<Wish>& wish) {
        return is_beyond_doubt(wish) && wish->has_own_text && wish->kind != "every" &&
               !wish->conditions.left_out.held.empty();
    };
    const auto is_needed = [&](const Word& word) { return is_note ? is_time(word) : asks_to_say(word); };
    const auto parts = [](const Word& word) { return means_any(word, {"stop", "and"}); };
    for (auto mark = words.begin(); mark != words.end(); ++mark) {
        const auto next = std::find_if_not(mark, words.end(), parts);
        if (next == mark || next == words.end() || std::none_of(words.begin(), mark, is_needed) ||
            std::none_of(next, words.end(), is_needed))
            continue;
        const auto end = is_note ? std::find_if(next, words.end(), parts) : words.end();
        auto first = understand_whole({said.data(), mark->text.data()}, WrittenIn::editor);
        if (!is_plain(first)) return {};
        const auto second = understand_whole({next->text.data(), (end - 1)->text.end()}, WrittenIn::editor);
        if (!is_plain(second) || are_alike(first->conditions, second->conditions)) return {};
        // "Say ward at 3, and say ward at 6"
        const bool is_same = first->text == second->text && first->conditions.phrases.size() == 1 &&
                             second->conditions.phrases.size() == 1 && !first->conditions.delay &&
                             !second->conditions.delay;
        if (is_same) {
            first->conditions.phrases.push(std::as_const(second->conditions.phrases)[0]);
            first->conditions.joined = "or";
        } else {
            first->conditions.why = "one_at_a_time";
        }
        return first;
    }
    return {};
}

std::optional<Wish> understand(std::string_view said, WrittenIn place) {
    if (place == WrittenIn::editor)
        if (auto first = first_of_two(said, words_of_reminder(said))) return first;
    auto whole = understand_whole(said, place);
    if (place == WrittenIn::talk || is_beyond_doubt(whole)) return whole;
    const std::string_view core = core_of(words_of_reminder(said));
    if (core.empty()) return whole;
    auto wish = understand_whole(core, place);
    // "Six items, what now? Tell me to | buy an elixir": there he says nothing of when. At a mere time he must hear
    // why.
    const bool is_told =
        is_beyond_doubt(wish) && !wish->conditions.left_out.held.empty() &&
        (wish->has_own_text || ((!whole || !whole->has_own_text) && !one_of(wish->kind, {"at_time", "every", "cant"})));
    return is_told ? wish : whole;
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

bool asks_for_reminder(std::string_view text) {
    const std::vector<Word> words = words_of_reminder(text);
    return may_be_reminder(text, words) && sureness_of_wish(words, WrittenIn::talk) >= likely_wish;
}

}
