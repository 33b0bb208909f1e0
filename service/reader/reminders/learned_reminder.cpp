#include "service/reader/reminders/learned_reminder.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "service/reader/language/documents.hpp"
#include "service/reader/language/learned_meanings.hpp"
#include "service/reader/language/people.hpp"
#include "service/reader/language/sentence_traits.hpp"
#include "service/reader/language/slots.hpp"
#include "service/reader/reminders/agreement.hpp"
#include "service/reader/reminders/distinctions.hpp"
#include "service/reader/reminders/exceptions.hpp"
#include "service/reader/reminders/fitting_kind.hpp"
#include "service/reader/reminders/left_out.hpp"
#include "service/reader/reminders/said_times.hpp"

namespace tarnivel::reader {

namespace {

using Sentence = std::span<const Word>;

// Nothing can be made of less likely ones.
constexpr double least_likely = 0.01;

struct Chances {
    std::span<const std::string> kinds;
    std::vector<double> each;
};
Chances chances_of(std::span<const std::uint32_t> traits) {
    static const LearnedMeanings learned(document("reminder_moments.learned"));
    return {learned.values("moment"), learned.chances("moment", traits)};
}

// "Remind me to ward", "提醒我别漏炮车": he says no moment, so it goes with what he wants to do.
std::string_view moment_of_deed(std::string_view text, Sentence sentence) {
    const auto says_when = [&](const Word& word) {
        return !begins_in(text, word) && !means_any(word, {"ask", "forbid", "joint", "told", "please", "polite", "stop",
                                                           "particle", "self", "fill", "then"});
    };
    // "Remind me to buy boots, | I always forget"
    const auto may_say_when = [&](const Word& word) {
        const bool is_before = word.text.data() < text.data();
        return says_when(word) &&
               (is_before || tells_when(word) || is_amount(word) ||
                means_any(word, {"when", "clause", "whenever", "every", "after", "before", "until", "often", "a_while",
                                 "champion", "role", "objective", "start", "end", "plates", "back", "fight"}));
    };
    if (text.empty() || !says_any(sentence, {"ask", "forbid"}) || says_any(sentence, {"when_to"}) ||
        std::ranges::any_of(sentence, may_say_when))
        return {};
    const bool has_talk = std::ranges::any_of(sentence, says_when);
    std::vector<Word> deed;
    std::ranges::copy_if(sentence, std::back_inserter(deed), [&](const Word& word) { return begins_in(text, word); });
    for (const Json& usual : reminder_table()["deeds"].items())
        if (!(has_talk && usual["alone"].as_bool() == true) && says_all(read_slots(usual["says"]), deed) &&
            !says_one(read_slots(usual["unless"]), deed))
            return text_of(usual["kind"]);
    return has_talk ? "" : "every";
}

}

double sureness_of_wish(const std::vector<Word>& sentence, WrittenIn place) {
    static const LearnedMeanings wishes(document("reminder_wishes.learned"));
    enum Wish { asked, noted, none };  // "a" to "c" in the document
    const auto chances = wishes.chances("wish", traits_of(sentence));
    // Who writes where reminders are made mostly wants one.
    constexpr double usual_there = 4;
    const bool is_there = place == WrittenIn::editor;
    const double wanted = is_there ? usual_there * (chances[asked] + chances[noted]) : chances[asked];
    const double other = is_there ? chances[none] : chances[noted] + chances[none];
    return wanted / (wanted + other);
}

namespace {

// Some words leave no doubt, whatever they are like: "when I can surrender". With "of" they only correct one kind.
struct Sure {
    std::vector<Slot> says, unless;
    std::string of, kind;
};
std::vector<const Sure*> surely_meant(Sentence when) {
    static const auto all = [] {
        std::vector<Sure> read;
        for (const Json& each : reminder_table()["surely"].items())
            read.push_back({read_slots(each["says"]), read_slots(each["unless"]), std::string(text_of(each["of"])),
                            std::string(text_of(each["kind"]))});
        return read;
    }();
    std::vector<const Sure*> meant;
    for (const Sure& each : all)
        if (says_all(each.says, when) && !says_one(each.unless, when)) meant.push_back(&each);
    return meant;
}

std::vector<LikelyMoment> fitted(const Chances& likely, Sentence when) {
    const std::vector<const Sure*> sure = surely_meant(when);
    const auto kind_for = [&](std::string_view kind) {
        const auto found =
            std::ranges::find_if(sure, [&](const Sure* each) { return each->of.empty() || each->of == kind; });
        return kind == several       ? kind
               : found == sure.end() ? fitting_kind(kind, when)
                                     : std::string_view((*found)->kind);
    };
    std::vector<LikelyMoment> moments;
    const auto moment_called = [&](std::string_view kind) -> LikelyMoment& {
        const auto found = std::ranges::find(moments, kind, &LikelyMoment::kind);
        return found != moments.end() ? *found : moments.emplace_back(LikelyMoment{kind});
    };
    for (std::size_t i = 0; i < likely.kinds.size(); ++i) {
        const std::string& kind = likely.kinds[i];
        if (likely.each[i] < least_likely && !one_of(kind, {several, "cant"})) continue;
        // His words may speak for another, or for none: what they are most like then isn't to be known.
        constexpr double at_all = 0.2;
        const std::string_view meant = kind_for(kind);
        if (!meant.empty() || likely.each[i] > at_all)
            moment_called(meant.empty() ? "cant" : meant).sureness += likely.each[i];
    }
    return moments;
}

bool says_deed(std::string_view text, Words deeds) {
    const std::string wanted = ascii_lower(text);
    return std::ranges::any_of(deeds, [&](std::string_view deed) { return wanted.contains(deed); });
}

// What speaks for one kind speaks for the other.
void take_for(std::vector<LikelyMoment>& moments, std::string_view said, std::string_view meant) {
    const auto find = [&](std::string_view kind) { return std::ranges::find(moments, kind, &LikelyMoment::kind); };
    const auto other = find(said);
    if (other == moments.end()) return;
    if (const auto known = find(meant); known != moments.end()) {
        known->sureness += other->sureness;
        moments.erase(other);
    } else {
        other->kind = meant;
    }
}

// "Finish them off", "去收": whoever is low then is an enemy.
bool is_for_prey(std::string_view text) {
    return !says_deed(text, {"not ", "n't", "dont", "stop", "别", "不", " me"}) &&
           (says_deed(text, {"finish", "clean up", "execute", "kill", "chase", "dive", "收", "杀", "追", "斩"}) ||
            text == "切");
}

// "残血了喊我 | 去收", "下路残血提醒我 | 去救": who is low isn't the player himself.
void tell_whose_health(std::vector<LikelyMoment>& moments, std::string_view text, Sentence when) {
    const bool names_lane = std::ranges::any_of(when, [](const Word& word) {
        return (word.as("person") && word.as("lane") && !word.as("self")) || word.as("bot_duo");
    });
    const bool is_low = says_any(when, {"hurt", "low"});
    // "他残血了你喊我 | 去救他"
    const bool is_somebodys =
        says_any(when, {"him"}) && !says_any(when, {"role", "champion", "opponent", "side", "self"});
    if (is_low && is_somebodys && says_deed(text, {"save", "heal", "help", "shield", "peel", "救", "帮", "奶", "盾"}))
        take_for(moments, "his_health", "mates_health");
    const bool is_his_own = says_any(when, {"self", "wave", "structure", "my_structure", "enemy_structure", "tier",
                                            "time", "objective", "ward", "spell", "ability", "item", "place"});
    if (is_his_own || !is_low || !(names_lane || is_for_prey(text))) return;
    const std::string_view meant = is_for_friend(text) ? "mates_health" : "his_health";
    take_for(moments, "my_health", meant);
    if (names_lane || says_any(when, {"anyone", "somebody"}))
        for (const char* kind : {"cant", "unseen", "jungler_seen"}) take_for(moments, kind, meant);
}

// While an enemy is beside him, nobody wants to hear that.
bool is_encouraging(std::string_view text) {
    return says_deed(text, {"凶", "可以上", "可以打", "能打", "能上", "大胆", "aggro", "aggress", "go in", "all in",
                            "can fight", "can trade", "engage"}) &&
           !says_deed(text, {"not ", "n't", "dont", "stop", "careful", "别", "不", "小心"});
}

}

std::vector<LikelyMoment> likely_moments(const std::vector<Word>& sentence, std::string_view text) {
    if (sentence.empty()) return {};  // "at most once every 2 minutes" says nothing else
    if (const std::string_view usual = moment_of_deed(text, sentence); !usual.empty()) return {{usual, 1}};
    const std::vector<Word> telling = without_exception(sentence);
    std::vector<Word> when = without_text(text, telling);
    const bool tells_more = std::ranges::any_of(when, [](const Word& word) {
        return word.as("back") || (tells_when(word) && !means_any(word, {"spell", "time", "not", "negation", "him"}));
    });
    if (tells_of_flash(text, sentence) && says_any(when, {"spell", "time"}) && !tells_more) return {{"cant", 1}};
    heed_level_race(when);
    forget_own_flash(when);
    std::vector<LikelyMoment> moments = fitted(chances_of(traits_of_moment(telling, text)), when);
    // "14分钟之前提醒我 | 去吃镀层": once, in time. What is forbidden until then is said again and again.
    const auto is_before = [](const Word& word, const Word& next) { return word.as("moment") && next.as("before"); };
    const bool is_forbidden = says_any(sentence, {"forbid", "no", "every", "often"});
    const bool is_in_time = is_before_time(when) || (!is_ascii(sentence.front().text) &&
                                                     std::ranges::adjacent_find(when, is_before) != when.end());
    if (is_in_time && !is_forbidden)
        for (LikelyMoment& moment : moments)
            if (moment.kind == "until_time") moment.kind = "at_time";
    const bool names_some_jungler = std::ranges::any_of(when, [](const Word& word) {
        return word.as("unsided") && word.as("role") && word.as("role")->value == "JUNGLE";
    });
    // "打野来了说一声，我好 | 配合"
    const std::string_view said(sentence.front().text.data(), sentence.back().text.end());
    const std::string_view purpose = said.substr(std::min(said.size(), said.find("我好")));
    // "打野来下路了提醒我 | 先手", "打野在我这边 | 可以打凶一点": the one with whom he goes in is his own.
    const bool is_friend = is_for_friend(text) || is_for_friend(purpose) ||
                           (says_any(when, {"near", "to_me", "toward"}) && is_encouraging(text));
    if (names_some_jungler)
        for (const char* other : {"jungler_seen", "comes"})
            take_for(moments, is_friend ? other : "ally_place", is_friend ? "ally_place" : "jungler_seen");
    tell_whose_health(moments, text, when);
    // "If I've 80 CS at 10 minutes | praise me": so many, and not fewer
    if (says_deed(text, {"praise", "nice", "well done", "good job", "great", "夸", "厉害", "漂亮"}) &&
        !says_any(when, {"low", "less", "not", "negation", "behind", "untold"}))
        take_for(moments, "cs_below", "cs");
    // "对面辅助游走了提醒我 | 压下路": he has left, and doesn't come.
    const bool is_for_room =
        says_deed(text, {"push", "trade", "all in", "all-in", "plates", "压", "推", "换血", "镀层"}) &&
        !says_deed(text, {"not ", "n't", "dont", "stop", "别", "不"});
    if (is_for_room && says_any(when, {"roam", "leave"})) take_for(moments, "comes", "unseen");
    // "高地塔破了提醒我 | 回家守": the one that he defends is his own.
    const bool is_defence = says_deed(text, {"defend", "守", "回防"}) &&
                            !says_any(when, {"side", "enemy_structure", "my_structure", "take"});
    if (is_defence)
        for (const char* kind : {"their_tower", "tower"}) take_for(moments, kind, "our_tower");
    // "门牙塔没了叫我 | 一波": where he ends the match, it is theirs.
    const bool is_end = (says_deed(text, {" end", "finish", "一波", "推水晶", "点水晶", "推基地", "拆基地"}) ||
                         ascii_lower(text).starts_with("end")) &&
                        !is_defence && !says_any(when, {"side", "self", "we", "take"});
    if (is_end)
        for (const char* kind : {"our_tower", "tower"}) take_for(moments, kind, "their_tower");
    // "水晶掉了提醒我 | 推过去" may be either one.
    const bool is_attack = says_deed(text, {"push", "推"}) && !is_defence &&
                           !says_any(when, {"side", "self", "enemy_structure", "my_structure", "take"});
    if (is_attack) take_for(moments, "our_tower", "tower");
    // "If nobody is near me tell me to | back off": nobody of his own team
    if (says_any(when, {"no_enemies"}) &&
        says_deed(text, {"back off", "careful", "leave", "go back", "撤", "退", "回去", "回来", "小心"}))
        take_for(moments, "near_me", "alone");
    return moments;
}

bool is_for_friend(std::string_view text) {
    return says_deed(text, {"follow", "protect", "help", "heal", "shield", "peel", "跟着", "保护", "帮", "配合", "先手",
                            "一起上", "接应", "救"});
}

bool tells_of_flash(std::string_view text, Sentence sentence) {
    std::vector<Word> said;
    std::ranges::copy_if(sentence, std::back_inserter(said), [&](const Word& word) { return begins_in(text, word); });
    const bool is_flash = std::ranges::any_of(
        said, [](const Word& word) { return word.as("spell") && word.as("spell")->value == "flash"; });
    const auto is_back = [](const Word& word) {
        return means_any(word, {"ready", "ready_word", "lives"}) ||
               one_of(ascii_lower(word.text), {"有", "有了", "has"});
    };
    const bool is_others = says_any(said, {"foe"}) && !says_any(said, {"self"});
    return is_flash && is_others && std::ranges::any_of(said, is_back) && !says_any(said, {"not", "no", "negation"});
}

bool is_amount(const Word& word) {
    return means_any(word, {"time", "number", "moment", "percent", "level", "gold", "cs"});
}

bool begins_in(std::string_view text, const Word& word) {
    return word.text.data() >= text.data() && word.text.data() < text.end();
}

std::vector<LikelyMoment> moments_in(std::span<const Word> when) {
    const bool is_english = is_ascii(when.front().text);
    std::vector<Word> request{{is_english ? "remind me" : "提醒我", {{"ask", ""}}}, {"", {}}};
    request.insert(is_english ? request.end() : request.begin(), when.begin(), when.end());
    const Word* asked = &request[is_english ? 1 : request.size() - 1];
    std::vector<Word> said(when.begin(), when.end());
    heed_level_race(said);
    return fitted(chances_of(traits_of(request, asked)), said);
}

bool names_something(std::span<const Word> part) {
    return std::ranges::any_of(part, [](const Word& word) {
        const bool is_mere_deed = word.meanings.size() == 1 && word.as("do");
        return !word.meanings.empty() && !is_mere_deed &&
               !means_any(word, {"stop", "told", "please", "polite", "joint", "then", "when", "clause", "fill",
                                 "particle", "self", "copula", "question", "and", "or"});
    });
}

std::vector<std::uint32_t> traits_of_moment(const std::vector<Word>& sentence, std::string_view text) {
    std::vector<Word> rest;
    std::optional<std::size_t> place;
    for (const Word& word : sentence) {
        const bool is_text = begins_in(text, word);
        if (is_text && place) continue;
        if (is_text) place = rest.size();
        rest.push_back(is_text ? Word{text, {}} : word);
    }
    return traits_of(rest, place ? &rest[*place] : nullptr);
}

std::vector<Word> without_text(std::string_view text, const std::vector<Word>& sentence) {
    std::vector<Word> rest = sentence;
    std::erase_if(rest, [&](const Word& word) { return begins_in(text, word); });
    return rest;
}

std::string near_text(std::string_view why, const std::vector<Word>& sentence, std::string_view language) {
    std::string text(text_of(reminder_table()["near"][why][language]));
    for (const char* named : {"person", "objective", "item", "level"}) {
        const auto is_named = [&](const Word& word) {
            return word.as(named) && !word.as("self") && !ascii_lower(word.text).starts_with("it");
        };
        auto found = std::ranges::find_if(sentence, [&](const Word& word) {
            return is_named(word) && means_any(word, {"champion", "role", "opponent", "objective", "item"});
        });
        if (found == sentence.end()) found = std::ranges::find_if(sentence, is_named);
        if (found == sentence.end()) continue;
        text = replace_all(std::move(text), fmt::format("{{{}}}", named), plain_name(*found));
    }
    return text.contains('{') ? "" : text;
}

}
