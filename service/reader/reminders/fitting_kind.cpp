#include "service/reader/reminders/fitting_kind.hpp"
#include <algorithm>
#include <array>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "service/reader/reminders/agreement.hpp"
#include "service/reader/reminders/comparisons.hpp"
#include "service/reader/reminders/distinctions.hpp"
#include "service/reader/reminders/flashes.hpp"
#include "service/reader/reminders/moments.hpp"
#include "service/reader/reminders/time_spans.hpp"

namespace tarnivel::reader {

namespace {

using Part = std::span<const Word>;

// "They hit 6 | before us", "我 | 比他 | 先六", "lvl 2 | first": whether the player's side is the first to have that
// level. Nothing where he speaks of no such thing, or of a teammate
std::optional<bool> player_levels_first(Part when) {
    // "The first | three | waves" count something else.
    const auto ends = [](const Word& word) {
        return means_any(word, {"stop", "ask", "then", "clause", "first", "fill", "particle", "before"});
    };
    const auto is_level = [&](const Word& word) {
        const bool is_last = &word == &when.back() || ends((&word)[1]);
        return word.as("level") || (word.as("small") && word.as("small")->value != "1" && is_last);
    };
    const auto level = std::ranges::find_if(when, is_level);
    const auto is_light = [](const Word& word) { return means_any(word, {"fill", "enough", "copula"}); };
    const auto leads_to = [&](auto from, auto to) { return std::all_of(from, to, is_light); };
    const auto first = std::ranges::find_if(when, [](const Word& word) { return word.as("first") != nullptr; });
    if (level == when.end() || first == when.end()) return {};
    // "Warn me | before they | hit 6"
    if (first < level && ascii_lower(first->text).starts_with("before ")) return {};
    const bool is_than = first + 1 != when.end() && first[1].text == "于";   // "六级 | 先 | 于我们"
    const bool is_order = first->text == "先" && first > level && !is_than;  // "到三级 | 先"
    const bool is_one_word = first == level;                                 // "先六"
    if (is_order || !(is_one_word || (first < level ? leads_to(first + 1, level) : leads_to(level + 1, first))))
        return {};
    const Word* doer = nullptr;
    for (auto word = when.begin(); word != std::min(first, level); ++word) {
        if (means_any(*word, {"stop", "clause"})) doer = nullptr;
        if (means_any(*word, {"self", "we", "side", "champion", "role", "companion", "opponent", "him", "person"}))
            doer = &*word;
    }
    // "If | not | level 2 first", "没 | 抢到二级": then the other one is.
    const auto is_no = [](const Word& word) { return means_any(word, {"not", "negation"}); };
    const bool is_denied = std::any_of(when.begin(), std::min(first, level), is_no);
    if (!doer || means_any(*doer, {"self", "we"})) return !is_denied;
    return doer->as("friend") ? std::nullopt : std::optional(is_denied);
}

// "我比对位 | 强", "对位比我 | 厉害"
std::optional<bool> player_is_stronger(Part when) {
    const auto strong = std::ranges::find_if(when, [](const Word& word) { return one_of(word.text, {"强", "厉害"}); });
    const auto than = std::find_if(when.begin(), strong, [](const Word& word) { return word.text == "比"; });
    if (strong == when.end() || than == strong || !says_any(when, {"opponent", "him"})) return {};
    return std::any_of(when.begin(), than, [](const Word& word) { return word.as("self") != nullptr; });
}

bool is_enemys(Part when) {
    return std::ranges::any_of(when,
                               [](const Word& word) { return word.as("side") && word.as("side")->value == "enemy"; });
}

// "Their buff is gone", "大龙buff还剩一分钟"
bool runs_out(Part when) {
    return says_any(when, {"time", "soon", "end", "fall", "taken", "not", "negation", "until", "before", "after"}) ||
           std::ranges::any_of(when, [](const Word& word) {
               constexpr std::string_view ends[] = {"out",     "off", "over", "gone", "left",
                                                    "expires", "剩",  "期",   "消失", "没了"};
               const std::string text = ascii_lower(word.text);
               return std::ranges::any_of(ends, [&](std::string_view end) { return text.ends_with(end); });
           });
}

// Whose building falls; nothing where both are named
std::optional<bool> is_own_building(Part when) {
    // "Mid lost | his | tower" may be anybody's.
    const auto is_him = [](const Word& word) {
        return means_any(word, {"him", "opponent"}) && !one_of(ascii_lower(word.text), {"his", "her", "its", "it"});
    };
    const bool is_ours = says_any(when, {"self", "we", "my_structure"}),
               is_theirs = says_any(when, {"enemy_structure"}) || is_enemys(when) || std::ranges::any_of(when, is_him);
    // "When the enemy takes | a tower": it's ours.
    const auto take = std::ranges::find_if(when, [](const Word& word) { return means_any(word, {"take", "destroy"}); });
    const Part before(when.begin(), take), after(take, when.end());
    const bool is_taken =
        take != when.end() && is_ours != is_theirs && says_any(before, {"side", "we", "self", "him", "opponent"}) &&
        says_any(after, {"structure", "tier"}) && !says_any(after, {"my_structure", "enemy_structure", "fall"});
    if (is_taken) return is_theirs;
    if (is_ours == is_theirs || !says_any(when, {"lose"})) return {};
    return is_ours;
}

// "If they | lose | Baron", "小龙被 | 我们 | 抢了": then it is ours.
bool is_lost_by_enemy(Part when) {
    const auto by = std::ranges::find_if(when, [](const Word& word) { return word.as("by") != nullptr; });
    if (when.end() - by > 1 && means_any(by[1], {"side", "we"})) return !is_enemys({by + 1, by + 2});
    const auto lose = std::ranges::find_if(when, [](const Word& word) { return word.as("lose") != nullptr; });
    const Part before(when.begin(), lose), after(lose, when.end());
    return lose != when.end() && is_enemys(before) && !says_any(before, {"we", "self"}) && !is_enemys(after) &&
           !says_any(after, {"we", "self"});
}

// "Mundo dies", "尼菈躺着": what is said of others in the words for oneself
struct Doing {
    std::string_view own, others;
    Words by;  // the words that say it
};
bool is_person(const Word& word) {
    return means_any(word, {"champion", "companion", "self"}) ||
           (word.as("him") && !ascii_lower(word.text).starts_with("it")) ||
           (means_any(word, {"role", "opponent"}) && !word.as("lane"));
}

bool is_done_by_other(const Doing& doing, Part when) {
    const auto verb = std::ranges::find_if(when, [&](const Word& word) { return means_any(word, doing.by); });
    const Word* doer = nullptr;
    for (auto word = when.begin(); word != verb; ++word) {
        if (word->as("by")) break;  // "我被亚索杀了"
        if (means_any(*word, {"stop", "clause"})) doer = nullptr;
        if (is_person(*word)) doer = &*word;
    }
    if (verb == when.end() || !doer || doer->as("self")) return false;
    return verb + 1 == when.end() || !(verb + 1)->as("self");  // "Zed kills me"
}

// "Before | I | die", "死 | 之前", "before | Jayce is | 4": whether it shall come before one of these, of which no more
// is said between them
bool is_before(Part when, Words things, Words between) {
    for (std::size_t at = 0; at < when.size(); ++at) {
        if (!means_any(when[at], things)) continue;
        if (at + 1 < when.size() && one_of(when[at + 1].text, {"前", "之前", "以前"})) return true;
        std::size_t first = at;
        while (first > 0 && means_any(when[first - 1], between)) --first;
        if (first > 0 && one_of(ascii_lower(when[first - 1].text), {"before", "b4", "prior to"})) return true;
    }
    return false;
}

std::string_view kind_by_doer(std::string_view kind, Part when) {
    static const Doing doings[] = {{"i_die", "dies", {"die"}},
                                   {"i_respawn", "respawns", {"respawn"}},
                                   {"deaths", "others_deaths", {"die", "deaths"}},
                                   {"kills", "others_kills", {"kill_verb", "kills", "kill"}},
                                   {"level", "others_level", {"level", "small"}}};
    for (const Doing& doing : doings)
        if (kind == doing.own && is_done_by_other(doing, when)) kind = doing.others;
    // "When | bobby | dies"
    const auto death = std::ranges::find_if(when, [](const Word& word) { return word.as("die") != nullptr; });
    const bool is_of_somebody = death != when.end() && death - when.begin() > 1 && is_ascii(death->text) &&
                                (death - 1)->meanings.empty() && (death - 1)->plain.empty() &&
                                !ascii_lower((death - 1)->text).starts_with("you") &&
                                means_any(*(death - 2), {"clause", "when"});
    if (kind == "i_die" && is_of_somebody) kind = "cant";
    const bool is_own_death =
        kind == "i_die" || (kind == "respawns_soon" && !says_any(when, {"respawn"})) ||
        (kind == "cant" && !says_any(when, {"champion", "role", "opponent", "him", "side", "objective", "structure"}));
    if (is_own_death && is_before(when, {"die", "hurt"}, {"self"}))
        kind = "my_health";  // then he is still alive, and low
    return kind;
}

// "Less than 900 gold", "不到一千块": what has to be reached isn't
bool is_less(Part when) {
    // "还没 | 到 | 六级"
    const auto is_unreached = [&](const Word& word, const Word& next) {
        return word.as("negation") && one_of(next.text, {"到", "升到", "满"}) && &next != &when.back() &&
               (&next)[1].as("level");
    };
    if (std::ranges::adjacent_find(when, is_unreached) != when.end()) return true;
    const auto has_less = [](const Word& word, const Word& next) {
        const bool is_still =
            next.as("level") && one_of(ascii_lower(word.text), {"still", "only", "才", "只有", "还是"});
        const bool less = is_still || (word.as("low") && !means_any(word, {"above", "enough"})) || word.as("negation");
        return less && means_any(next, {"gold", "level", "cs", "kills", "assists", "deaths", "number"});
    };
    return std::ranges::adjacent_find(when, has_less) != when.end();
}

// "Unless I'm | 6", but "at 6, unless I'm dead"
bool excepts_level(Part when) {
    const auto exception = std::ranges::find_if(when, [](const Word& word) { return word.as("exception") != nullptr; });
    if (exception == when.end()) return false;
    const auto next = std::find_if(exception + 1, when.end(), [](const Word& word) {
        return !means_any(word, {"self", "fill", "copula"});
    });
    return next != when.end() && means_any(*next, {"level", "small"});
}

// "Caitlyn recalls", "女警回家", but "Caitlyn is back"
bool recalls(const Word& word) {
    return word.as("back") && !one_of(ascii_lower(word.text), {"back", "b", "is back", "am back", "head back", "在家"});
}

// What somebody else does is never watched as if it were something near it.
std::string_view kind_by_deed(std::string_view kind, Part when) {
    if (!one_of(kind, {"comes", "returns", "respawns", "unseen", "jungler_seen", "ally_place", "recall", "cant"}))
        return kind;
    const Word* doer = nullptr;
    for (std::size_t at = 0; at < when.size(); ++at) {
        const Word& word = when[at];
        if (means_any(word, {"stop", "clause", "self"})) doer = nullptr;
        if (means_any(word, {"champion", "role", "enemy_lane"})) doer = &word;  // "their bot lane recalls"
        if (doer && recalls(word)) return "recalls";
        // "Teemo goes in", but "he goes in the river"
        const bool engages = doer && word.as("go") && at + 1 < when.size() && ascii_equal(when[at + 1].text, "in") &&
                             (at + 2 == when.size() || when[at + 2].as("stop"));
        if (engages) kind = "cant";
    }
    return kind;
}

// "Isn't on the map", "没露头"
bool is_missing(Part when) {
    const auto is_unseen = [](const Word& word, const Word& next) {
        return means_any(word, {"negation", "not", "no"}) && next.as("seen");
    };
    return says_any(when, {"missing"}) || std::ranges::adjacent_find(when, is_unseen) != when.end();
}

// Who is visible isn't missing, and who is at the top isn't beside him.
std::string_view kind_by_sight(std::string_view found, Part when) {
    const auto goes_to_lane = [](const Word& word, const Word& next) {
        return one_of(word.text, {"去", "来", "往"}) && next.as("short_lane");
    };
    const bool missing = is_missing(when), seen = !missing && says_any(when, {"seen"});
    std::string_view kind = found;
    if (found == "unseen" && seen && !says_any(when, {"negation", "not", "no", "time"})) kind = "jungler_seen";
    if (found == "jungler_seen" && missing) kind = "unseen";
    const bool is_somewhere =
        says_any(when, {"lane", "place"}) || std::ranges::adjacent_find(when, goes_to_lane) != when.end();
    if (found == "several_unseen" && !missing &&
        (seen || (is_somewhere && !says_any(when, {"negation", "not", "no", "roam", "leave", "untold", "time"}))))
        kind = "cant";
    if (one_of(found, {"unseen", "several_unseen"}) && !missing && !seen && says_any(when, {"die"})) kind = "dies";
    if (found == "near_me" && !says_any(when, {"near"}))
        kind = missing ? "several_unseen" : is_somewhere ? "cant" : found;
    return kind;
}

// "If my tower gets under half", "when Baron is getting low": nobody sees how much is left of it.
std::string_view kind_by_health(std::string_view found, Part when) {
    const bool is_building = says_any(when, {"structure", "my_structure", "enemy_structure", "tier"}),
               is_of_somebody = says_any(when, {"champion", "role", "opponent", "him"});
    const bool tells_health = std::ranges::any_of(when, [](const Word& word) {
        return means_any(word, {"hurt", "bar"}) || one_of(ascii_lower(word.text), {"low", "gets low", "getting low"});
    });
    std::string_view kind = found;
    // "对面血比我少一半": whoever is named before "than" is the one who is low.
    const auto than = std::ranges::find_if(when, [](const Word& word) { return word.as("than"); });
    const Part before_than(when.begin(), than);
    const bool is_lower = found == "cant" && tells_health && says_any(when, {"less", "low"}) && !is_building;
    if ((found == "my_health" || is_lower) && than != when.end() && !says_any(before_than, {"self"}) &&
        says_any(before_than, {"side", "him", "opponent", "champion", "role"}))
        kind = "his_health";
    // "我血 | 比 | 他少": nobody compares them.
    if (found == "my_health" && than != when.end() && !says_any(when, {"percent", "share"})) return "cant";
    // "我这边一塔血不多了", "my first tower | drops below | half health", but "under the tower at half health"
    const auto is_its_health = [&](const Word& word, const Word& next) {
        const bool drops = tells_health && next.as("low") && !word.as("objective");
        return means_any(word, {"structure", "my_structure", "enemy_structure", "tier", "towers", "objective"}) &&
               (drops || means_any(next, {"bar", "hurt"}) ||
                (!word.as("objective") && one_of(next.text, {"掉到", "打到"})));
    };
    if (std::ranges::adjacent_find(when, is_its_health) != when.end()) return "cant";
    if (one_of(found, {"my_health", "his_health", "mates_health"}) && is_building && !is_of_somebody &&
        !says_any(when, {"bar", "hurt"}))
        kind = "cant";
    // "When our turret is | about to | fall"
    const auto is_falling = [](const Word& word, const Word& next) { return word.as("soon") && next.as("fall"); };
    if (one_of(found, {"our_tower", "their_tower", "tower"}) && is_building &&
        !says_any(when, {"respawn", "people", "number", "plates"}) &&
        std::ranges::adjacent_find(when, is_falling) != when.end())
        kind = "cant";
    if (one_of(found, {"our_tower", "their_tower", "tower", "spawns_soon", "spawned"}) && tells_health &&
        !says_any(when, {"self", "time", "notice"}))
        kind = "cant";
    return kind;
}

// "前十分钟 | 每分钟提醒我补刀", but "小龙前一分钟"
bool is_about_first_minutes(Part when) {
    for (std::size_t at = 0; at + 1 < when.size(); ++at)
        if (when[at + 1].as("moment") &&
            ((one_of(when[at].text, {"前", "头"}) && (at == 0 || when[at - 1].as("stop"))) ||
             (ascii_equal(when[at].text, "first") && at > 0 && when[at - 1].as("fill"))))
            return true;
    return false;
}

// "When we start | Baron", "打 | 大龙 | 的时候": while it goes on
bool is_at_monster(Part when) {
    for (std::size_t at = 0; at + 1 < when.size(); ++at) {
        std::size_t monster = at + 1;
        while (monster + 1 < when.size() && ascii_equal(when[monster].text, "the")) ++monster;
        if (!when[monster].as("objective")) continue;
        const std::string verb = ascii_lower(when[at].text);
        const bool lasts = monster + 1 < when.size() && one_of(when[monster + 1].text, {"的时候", "时候", "时"});
        if (one_of(verb, {"start", "starts", "starting", "taking", "doing", "do", "在打", "正在打", "在开"}) ||
            (lasts && one_of(verb, {"打", "开", "偷", "去打", "去开"})))
            return true;
    }
    return false;
}

// "Twelve thirty, herald" is a time of the match, and not so long before it.
bool names_clock(Part when) {
    const auto is_clock = [](const Word& word) { return word.as("time") && word.as("match_minute"); };
    // "At 3:15 scuttle is about to spawn"
    const auto is_at = [&](const Word& word, const Word& next) {
        return one_of(ascii_lower(word.text), {"at", "@"}) && is_clock(next);
    };
    if (std::ranges::adjacent_find(when, is_at) != when.end() && !says_any(when, {"before", "left"})) return true;
    // "5 min drake, | ward": nobody wants to hear so long before it.
    constexpr double long_before = 180;
    const auto is_late = [&](const Word& word) {
        return is_clock(word) || (word.as("moment") && value_in(word, "moment") > long_before);
    };
    return !says_any(when, {"before", "left", "soon", "notice", "every"}) && std::ranges::any_of(when, is_late);
}

// "Their carry | is the | only one left alive", "only | our support | is alive": the one who lives is an enemy.
bool is_last_enemy(Part when, Part::iterator last) {
    const auto is_named = [](const Word& word) { return word.as("person") != nullptr; };
    const bool is_called_after = !is_named(*last) && one_of(ascii_lower(last->text), {"only", "just", "but", "except",
                                                                                      "除了", "只剩", "就剩", "只有"});
    const Word* who = is_named(*last) ? &*last : nullptr;
    for (auto word = last + 1; is_called_after && !who && word != when.end(); ++word)
        if (is_named(*word)) who = &*word;
    for (auto word = last; !who && word != when.begin() && !means_any(*(word - 1), {"stop", "clause"}); --word)
        if (is_named(*(word - 1))) who = &*(word - 1);
    return who && who->as("foe") && !means_any(*who, {"friend", "self"});
}

// "Baron | died": it isn't the player who dies.
bool is_death_of_monster(Part when) {
    const auto death = std::ranges::find_if(when, [](const Word& word) { return word.as("die") != nullptr; });
    auto doer = death;
    while (doer != when.begin() &&
           (means_any(*(doer - 1), {"fill", "copula"}) || one_of((doer - 1)->text, {"刚", "刚刚"})))
        --doer;
    return death != when.end() && doer != when.begin() && (doer - 1)->as("objective") &&
           !says_any(when, {"self", "champion", "role"});
}

// "The drake | after", "after | the second | dragon": it has been taken then.
bool is_after_monster(Part when) {
    if (says_any(when, {"time", "notice", "spawn", "before"})) return false;
    for (std::size_t at = 0; at < when.size(); ++at) {
        if (!when[at].as("objective")) continue;
        if (at + 1 < when.size() && one_of(when[at + 1].text, {"之后", "以后", "后", "过后"})) return true;
        std::size_t before = at;
        while (before > 0 && means_any(when[before - 1], {"fill", "nth"})) --before;
        if (before > 0 && one_of(ascii_lower(when[before - 1].text), {"after", "after every", "after each"}))
            return at + 1 == when.size() || means_any(when[at + 1], {"stop", "joint"});
    }
    return false;
}

// "My adc | finishes his | first item", "我兄弟 | 出了 | 大件"
bool is_bought_by_other(Part when) {
    const auto thing = std::ranges::find_if(when, [](const Word& word) {
        return means_any(word, {"item", "category", "things"});
    });
    auto buy = thing;
    while (buy != when.begin() && !(buy - 1)->as("buy") && means_any(*(buy - 1), {"fill", "him", "a", "nth"})) --buy;
    if (thing == when.end() || buy == when.begin() || !(buy - 1)->as("buy")) return false;
    for (auto word = buy - 1; word != when.begin() && !means_any(*(word - 1), {"stop", "clause", "ask"}); --word)
        if (means_any(*(word - 1), {"person"})) return !(word - 1)->as("self");
    return false;
}

bool wants_to_afford(Part when) {
    return says_any(when, {"item"}) && !says_any(when, {"champion", "him", "role", "side"}) &&
           std::ranges::any_of(when, [](const Word& word) {
               return means_any(word, {"afford", "gold_word"}) ||
                      one_of(ascii_lower(word.text), {"affordable", "有钱"});
           });
}

// What is plain from whose side he speaks of, whatever else was found
std::optional<std::string_view> kind_of_side(std::string_view found, Part when) {
    if (const auto last = std::ranges::find_if(when, [](const Word& word) { return word.as("last_alive") != nullptr; });
        last != when.end())
        return is_last_enemy(when, last) ? "more_alive" : "fewer_alive";
    if (const auto kind = kind_comparing_mates(when)) return kind;
    // "When I've more health than him"
    const bool is_health =
        std::ranges::any_of(when, [](const Word& word) { return word.as("bar") && word.as("bar")->value == "血量"; });
    if (is_health && says_any(when, {"than"}) && says_any(when, {"opponent", "him"}) && says_any(when, {"self"}))
        if (const auto more = player_has_more(when)) return *more ? "can_beat" : "cant_beat";
    if (says_any(when, {"kill_gap"})) {  // who is ahead, he may not say
        const auto more = player_has_more(when);
        return !more ? "gold_gap" : *more ? "team_ahead" : "team_behind";
    }
    if (one_of(found, {"level", "others_level", "level_ahead", "level_behind", "cant", "starts"}))
        if (const auto is_first = player_levels_first(when)) return *is_first ? "level_ahead" : "level_behind";
    if (buildings_left(when)) {
        const auto owner = std::ranges::find_if(when, [](const Word& word) {
            return means_any(word, {"side", "we", "my_structure", "enemy_structure"});
        });
        if (owner == when.end()) return "tower";
        const bool is_theirs = owner->as("enemy_structure") || is_enemys({owner, owner + 1});
        return is_theirs ? "their_tower" : "our_tower";
    }
    if (found == "i_die" && is_death_of_monster(when)) return "taken";
    // "In the | 12th minute": he says nothing else of when.
    const bool is_mere_minute =
        says_any(when, {"moment"}) && std::ranges::all_of(when, [](const Word& word) {
            return means_any(word, {"moment", "fill", "at", "in", "ask", "told", "joint", "stop", "please", "polite"});
        });
    if (found == "cant" && is_mere_minute && !says_any(when, {"time", "notice"})) return "at_time";
    // "比赛 | 开始 | 三十秒"
    const auto is_begun = [](const Word& word, const Word& next) { return word.as("start") && next.as("moment"); };
    if (found == "starts" && !says_any(when, {"every", "often"}) &&
        std::ranges::adjacent_find(when, is_begun) != when.end())
        return "at_time";
    // "我们 | 抢了 | 对面的大龙", "大龙被 | 对面 | 抢了": whoever stands before the deed has it then.
    const auto takes = [](const Word& word, const Word& next) { return word.as("side") && next.as("take"); };
    if (one_of(found, {"we_take", "they_take"}) && !when.empty() && !is_ascii(when.front().text) &&
        !says_any(when, {"structure", "tier", "baron_buff"}))
        if (const auto taker = std::ranges::adjacent_find(when, takes); taker != when.end())
            return taker->as("side")->value == "enemy" ? "they_take" : "we_take";
    // "If | more of us | are dead": what else says that one side has more speaks of the living.
    const auto more = std::ranges::find_if(when, [](const Word& word) {
        return one_of(ascii_lower(word.text), {"more of us", "more of them"});
    });
    if (one_of(found, {"more_alive", "fewer_alive"}) && more != when.end() && says_any(when, {"die"}))
        return more->as("advantage") ? "fewer_alive" : "more_alive";
    // "When they | kill | 3 of us"
    const auto is_killed = [](const Word& word, const Word& next) {
        return word.as("kill_verb") && means_any(next, {"foes", "friends"});
    };
    if (const auto kill = std::ranges::adjacent_find(when, is_killed);
        kill != when.end() && one_of(found, {"others_kills", "team_ahead", "team_behind", "dies", "cant", "kills",
                                             "our_tower", "their_tower", "i_kill", "more_alive", "fewer_alive"}))
        return kill[1].as("foes") ? "more_alive" : "fewer_alive";
    // "If we are | losing | and it's past thirty minutes"
    const auto is_course = [](const Word& word) {
        return one_of(ascii_lower(word.text), {"losing", "winning", "劣势", "优势", "逆风", "顺风"});
    };
    if (const auto course = std::ranges::find_if(when, is_course); found == "ends" && course != when.end())
        return (course->as("ahead") != nullptr) != is_enemys({when.begin(), course}) ? "team_ahead" : "team_behind";
    return {};
}

// "我到六 | 之前", "before | Jayce is | 4"
bool is_before_level(Part when) {
    for (std::size_t at = 0; at < when.size(); ++at) {
        if (!means_any(when[at], {"level", "small"})) continue;
        if (at + 1 < when.size() && one_of(when[at + 1].text, {"之前", "以前"})) return true;
        std::size_t before = at;
        while (before > 0 && (means_any(when[before - 1], {"person", "copula", "fill", "enough"}))) --before;
        if (before > 0 && before < at && one_of(ascii_lower(when[before - 1].text), {"before", "b4"})) return true;
    }
    return false;
}

// "After this game", "打完", but "ignite before the heal, not after"
bool tells_end(const Word& word) {
    const std::string said = ascii_lower(word.text);
    return means_any(word, {"end", "outcome", "surrendered", "outside", "game_ends"}) ||
           (word.as("usual_at") && word.as("usual_at")->value == "end") ||
           std::ranges::any_of(std::array{"win", "won", "los", "defeat", "victor", "over", "done", "finish", "gg",
                                          "nexus", "next", "赢", "输", "完", "下把", "下局", "下一", "结束", "投"},
                               [&](std::string_view part) { return said.contains(part); });
}

// Whether his words don't speak of what was found
bool is_unsaid(std::string_view found, Part when) {
    if (found == "ends") return std::ranges::none_of(when, tells_end);
    const auto says_flash = [](const Word& word) {
        return is_flash(word) || ascii_lower(word.text).contains("flash") || word.text.contains("闪");
    };
    // "Their mid | has no | mana", "辅助没在下路"
    if (found == "no_flash") return std::ranges::none_of(when, says_flash);
    // "If I | spam ping | 5 times"
    const auto says_death = [](const Word& word) {
        return ascii_lower(word.text).contains("death") || word.text.contains("死") ||
               means_any(word, {"die", "deaths", "deaths_word", "kill_verb", "ganked", "solo_killed", "kill",
                                "in_a_row", "no_kills"});
    };
    return found == "deaths" && std::ranges::none_of(when, says_death);
}

// Whether nobody can wait for it as he says it
bool is_unknowable(std::string_view found, Part when) {
    // "对面三个人 | 以上 | 活着": so many live or more
    const auto is_least = [](const Word& word, const Word& next) {
        const auto is_count = [](const Word& each) { return means_any(each, {"number", "people", "foes", "friends"}); };
        const std::string first = ascii_lower(word.text);
        return (is_count(word) && one_of(ascii_lower(next.text), {"以上", "or more"})) ||
               (is_count(next) && one_of(first, {"至少", "at least", "more than", "less than", "fewer than"}));
    };
    const bool are_living = says_any(when, {"alive"}) && !says_any(when, {"advantage", "die"}) &&
                            says_any(when, {"number", "people", "foes", "friends"});
    if (one_of(found, {"more_alive", "fewer_alive"}) && are_living &&
        std::ranges::adjacent_find(when, is_least) != when.end())
        return true;
    // "最后 | 一分钟": nobody knows when it ends.
    const auto is_last_time = [](const Word& word, const Word& next) { return word.text == "后" && next.as("time"); };
    const bool says_last = std::ranges::any_of(when, [](const Word& word) { return word.text == "最"; });
    if (found == "at_time" && says_last && std::ranges::adjacent_find(when, is_last_time) != when.end()) return true;
    // "When I have | 200 | armor": his own figures, and no gold
    const auto is_figure = [](const Word& word, const Word& next) {
        return word.as("number") && one_of(ascii_lower(next.text), {"armor", "armour", "mr", "magic resist", "ap", "ad",
                                                                    "ability power", "护甲", "魔抗"});
    };
    if (found == "gold" && std::ranges::adjacent_find(when, is_figure) != when.end()) return true;
    // "Before | their second item": nothing tells that it's about to come.
    const auto is_before_item = [](const Word& word, const Word& next) {
        const auto is_item = [](const Word& each) { return means_any(each, {"item", "category"}); };
        return (is_item(word) && one_of(next.text, {"之前", "前", "以前"})) ||
               (ascii_equal(word.text, "before") && is_item(next));
    };
    return one_of(found, {"buys", "i_buy"}) && std::ranges::adjacent_find(when, is_before_item) != when.end();
}

// "对面 | 拿了人头": whoever stands before the deed has done it.
bool is_kill_of_enemy(Part when) {
    const auto kill = std::ranges::find_if(when, [](const Word& word) { return word.as("kill"); });
    return kill != when.end() && kill != when.begin() && is_enemys({kill - 1, kill}) && !says_any(when, {"self"});
}

}

std::string_view fitting_kind(std::string_view likely, std::span<const Word> when) {
    const std::string_view found = agreeing_kind(likely, when);
    if (found == "i_kill" && is_kill_of_enemy(when)) return "others_kills";
    if (const auto kind = kind_of_side(found, when)) return *kind;
    if (is_unsaid(found, when)) return {};
    if (is_unknowable(found, when)) return "cant";
    std::string_view fitted = found;
    if (one_of(found, {"spawns_soon", "spawned"}) && is_after_monster(when)) fitted = "taken";
    if (found == "first_blood" && !says_any(when, {"first_blood", "takes_first_blood", "gives_first_blood"}) &&
        says_any(when, {"objective", "baron_buff"}))
        fitted = "taken";  // "4th drag, tell me who gets it"
    if (one_of(found, {"spawns_soon", "until_time", "at_time"}) && is_before(when, {"back"}, {"self", "fill"}) &&
        !says_any(when, {"time"}))
        fitted = "recall";
    const bool says_more = says_any(
        when, {"time", "question", "nobody", "negation", "not", "no", "before", "until", "hurt", "bar", "low"});
    if ((found == "i_buy" || (found == "cant" && !says_more)) && is_bought_by_other(when)) fitted = "buys";
    fitted = kind_by_doer(fitted, when);
    // "对面中单 | 两级 | 了" compares nobody.
    const bool compares_levels =
        says_any(when, {"more", "less", "ahead", "behind", "first", "than", "levels_up", "outlevel", "outleveled",
                        "low", "above", "by", "over", "before", "lacking", "self"});
    if (one_of(fitted, {"level_behind", "level_ahead"}) && !compares_levels && says_any(when, {"foe"}) &&
        says_any(when, {"level", "small"}))
        fitted = "others_level";
    // "When the enemy top is | 2 levels up"
    if (fitted == "others_level" && says_any(when, {"levels_up"}))
        fitted = says_any(when, {"self"}) && player_has_more(when).value_or(false) ? "level_ahead" : "level_behind";
    // "From level 6 on": he speaks of nobody else.
    const auto is_other = [](const Word& word) {
        return !word.as("self") && means_any(word, {"champion", "role", "opponent", "him", "side", "person"});
    };
    if (fitted == "others_level" && std::ranges::none_of(when, is_other)) fitted = "level";
    fitted = kind_by_deed(fitted, when);
    fitted = kind_by_sight(fitted, when);
    fitted = kind_by_health(fitted, when);
    if (fitted == "until_time" && is_never_before(when)) fitted = "at_time";
    // "Nothing until minute 5, then tell me"
    if (fitted == "until_time" && says_any(when, {"until"}) && says_any(when, {"then"})) fitted = "at_time";
    // "我快复活了", "about to respawn"
    const auto is_near = [](const Word& word, const Word& next) { return word.as("soon") && next.as("respawn"); };
    if (fitted == "i_respawn" && std::ranges::adjacent_find(when, is_near) != when.end()) fitted = "respawns_soon";
    if (fitted == "at_time" && is_about_first_minutes(when)) fitted = "until_time";
    const bool names_others = is_enemys(when) || says_any(when, {"champion", "him", "somebody", "anyone", "time"}) ||
                              (says_any(when, {"role"}) && !says_any(when, {"mate"}));
    if (one_of(fitted, {"we_take", "taken", "spawned", "spawns_soon", "cant", "enemies_at", "starts"}) &&
        !names_others && is_at_monster(when))
        fitted = "we_do";
    const std::string_view kind = fitted;
    if (kind == "spawns_soon" && names_clock(when)) fitted = "at_time";
    const auto is_interval = [](const Word& word, const Word& next) { return word.as("every") && next.as("time"); };
    if (one_of(kind, {"spawns_soon", "at_time"}) && std::ranges::adjacent_find(when, is_interval) != when.end())
        fitted = "every";
    // "All of us are alive" is no news.
    if (one_of(kind, {"more_alive", "fewer_alive"}) && !compares_numbers(when))
        fitted = "cant";
    else if (one_of(kind, {"more_alive", "fewer_alive"}) && !says_any(when, {"die", "last_alive"}))
        if (const auto more = we_are_more(when)) fitted = *more ? "more_alive" : "fewer_alive";
    if (one_of(kind, {"kills", "others_kills"}) && says_any(when, {"things"})) fitted = "cant";  // "4 items"
    if (one_of(kind, {"i_buy", "cant"}) && wants_to_afford(when)) fitted = "gold";
    // "Less than 6 a minute", "十分钟补刀没过八十"
    if (kind == "cant" && says_any(when, {"cs", "cs_word", "rate"}) &&
        says_any(when, {"low", "less", "negation", "not"}) && says_any(when, {"cs", "rate", "number", "people"}))
        fitted = "cs_below";
    if (kind == "cant" && says_any(when, {"no_deaths"})) fitted = "kills";  // "when I'm 5/0"
    // "If I'm not | 6 | at 7 minutes"
    const auto is_not_yet = [](const Word& word, const Word& next) {
        return means_any(word, {"not", "negation"}) && next.as("small") && !next.as("cs");
    };
    if (kind == "cs_below" && says_any(when, {"self"}) && !says_any(when, {"cs", "cs_word", "rate"}) &&
        std::ranges::adjacent_find(when, is_not_yet) != when.end())
        fitted = "before_level";
    // "When we have more kills than them", "when I'm two kills up"
    if (one_of(kind, {"cant", "kills", "others_kills"}) || kind.ends_with("_ahead") || kind.ends_with("_behind"))
        if (const auto more = has_more_kills(when)) {
            const bool is_of_one = says_any(when, {"opponent", "role", "champion", "him", "self"});
            fitted = is_of_one ? (*more ? "gold_ahead" : "gold_behind") : (*more ? "team_ahead" : "team_behind");
            return fitted;
        }
    if (const auto is_stronger = player_is_stronger(when)) fitted = *is_stronger ? "can_beat" : "cant_beat";
    // "He flashed, tell me when it's back"
    const bool is_inhibitor = std::ranges::any_of(when, [](const Word& word) {
        return std::ranges::any_of(word.meanings, [](const Meaning& each) { return each.value == "inhibitor"; });
    });
    const bool names_somebody = says_any(when, {"champion", "role", "opponent", "die"});
    if (one_of(kind, {"respawns", "respawns_soon", "i_respawn"}) && is_inhibitor && !names_somebody) fitted = "cant";
    // "Our inhib back up": that one fell is another moment.
    const bool comes_back = std::ranges::any_of(when, [](const Word& word) {
        return word.as("respawn") || one_of(ascii_lower(word.text), {"back", "is back", "back up", "回来", "刷新"});
    });
    if (one_of(kind, {"our_tower", "their_tower", "tower"}) && is_inhibitor && comes_back) fitted = "cant";
    // "When our Baron buff runs out" is minutes after "when we have it".
    if (one_of(kind, {"we_take", "they_take", "taken", "cant"}) && says_any(when, {"baron_buff"}))
        fitted = runs_out(when)                 ? "cant"
                 : is_enemys(when)              ? "they_take"
                 : says_any(when, {"question"}) ? "taken"  // "谁拿的"
                                                : "we_take";
    if (kind == "they_take" && is_lost_by_enemy(when)) fitted = "we_take";
    if (kind == "ends" && says_any(when, {"fight"})) fitted = "cant";
    // "When he's low and | I | have ignite"
    const auto own_spell = std::ranges::find_if(when, [](const Word& word) { return word.as("spell") != nullptr; });
    const auto is_owner = [](const Word& word) { return means_any(word, {"person"}); };
    const auto owner = std::find_if(std::make_reverse_iterator(own_spell), when.rend(), is_owner);
    if (kind == "has_spell" && owner != when.rend() && !owner->as("foe")) fitted = "cant";
    // "No ghost" is never no Flash.
    const auto is_spell = [&](bool is_flash) {
        return std::ranges::any_of(when, [&](const Word& word) {
            return word.as("spell") && (word.as("spell")->value == "flash") == is_flash;
        });
    };
    if (kind == "no_flash" && (says_any(when, {"time", "back", "respawn", "ready", "lives"}) || has_flash_again(when) ||
                               (is_spell(false) && !is_spell(true))))
        fitted = "cant";
    // "We're 10 kills down", "对面人头比我们多五个" don't speak of who is alive.
    if (one_of(kind, {"more_alive", "fewer_alive"}) && says_any(when, {"kills", "kills_word", "score"}))
        fitted = player_has_more(when).value_or(kind == "more_alive") ? "team_ahead" : "team_behind";
    const bool is_lead = kind.ends_with("_ahead"), is_ours = kind == "our_tower";
    const auto said = is_lead || kind.ends_with("_behind")         ? player_has_more(when)
                      : one_of(kind, {"our_tower", "their_tower"}) ? is_own_building(when)
                                                                   : std::nullopt;
    const bool is_full = one_of(kind, {"my_health", "my_mana", "his_health", "mates_health"}) &&
                         says_any(when, {"above"}) && !says_any(when, {"less", "low", "not", "no"});
    if (is_full) fitted = "cant";  // only that little is left can be waited for
    // "When he's dead and baron is up" leaves no time before it.
    const auto is_there = [](const Word& word) {
        return one_of(ascii_lower(word.text), {"up", "is up", "are up", "alive"});
    };
    if (kind == "spawns_soon" && std::ranges::any_of(when, is_there) &&
        !says_any(when, {"time", "notice", "number", "soon", "before"}))
        fitted = "spawned";
    // "Don't fight until I'm 6", "除非我六级了，不然别打"
    const bool is_until = (says_any(when, {"until"}) && !says_any(when, {"then"})) || excepts_level(when);
    const bool is_before = is_before_level(when) && (kind == "others_level" || !is_ascii(when.front().text));
    if (kind == "level" && (is_until || is_before || is_less(when))) fitted = "before_level";
    if (kind == "others_level" && is_before && says_any(when, {"champion", "role", "opponent"}))
        fitted = "before_level";
    if (one_of(kind, {"gold", "cs", "kills", "assists", "deaths"}) && is_less(when))
        fitted = kind == "cs" ? "cs_below" : "cant";
    if (said && *said != (is_lead || is_ours)) fitted = text_of(reminder_table()["kinds"][kind]["opposite"]);
    // "He flashed at 6:20, tell me when he has it again"
    if (fitted == "at_time" && says_any(when, {"used"}) && has_flash_again(when)) fitted = "cant";
    return fitted;
}

}
