#include "service/reader/reminders/denials.hpp"
#include <algorithm>
#include <optional>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "service/reader/reminders/learned_reminder.hpp"
#include "service/reader/reminders/moments.hpp"

namespace tarnivel::reader {

namespace {

bool tells_less(std::string_view phrase) { return has_any(phrase, {"低于", "小于", "不到", "至多"}); }

bool tells_lack(std::string_view phrase) {
    return tells_less(phrase) || has_any(phrase, {"没露头", "游走或消失", "没有闪现", "打不过", "落后", "等级低",
                                                  "阵亡", "团灭", "被击杀", "被摧毁"});
}

bool is_lack(const Word& word) {
    return means_any(word, {"missing", "roam", "low", "hurt", "die", "fall", "used", "behind", "fewer", "lose"}) &&
           !means_any(word, {"spawn", "level", "lives", "spell"});
}

// "Over | half my health"
bool is_above(const Word& word) { return word.as("above") && !word.as("low"); }

// "Not | one of them is missing", "fewer than | two are dead", but "can't see | three of them"
bool denies_heads(const Word& no, const Word& denied) {
    return means_any(denied, {"people", "foes", "friends"}) && !denied.as("die") &&
           !means_any(no, {"before", "missing"});
}

// "Isn't | missing" says the opposite of "没露头", and "isn't | visible" the same.
bool is_opposite(std::string_view phrase, const Word& no, const Word& denied) {
    if (denies_heads(no, denied)) return !tells_less(phrase);
    // "Less than | 10 seconds" until somebody is back
    if (means_any(no, {"short_of", "until"})) return !tells_less(phrase) && !has_any(phrase, {"刷新前", "秒内复活"});
    if (is_above(no)) return phrase.contains("低于");
    if (no.as("before"))
        return has_any(phrase, {"拿下", "被击杀", "被摧毁", "金币至少", "我到", "等级达到", "我购买", "阵亡", "一血"});
    // "没 | 抢到 | 二级", "baron isn't | taken"
    if (means_any(denied, {"take", "taken", "destroy"})) return !phrase.contains("还没被拿");
    return phrase.contains("拿下") || tells_lack(phrase) == is_lack(denied);
}

// "Isn't | dead": that he lives says it as well.
bool tells_life(std::string_view phrase, const Word& denied) {
    return denied.as("die") && (phrase.ends_with("存活") || phrase.ends_with("复活"));
}

// "Until | I | hit | 6", "没有 | 队友 | 死", "don't have | enough gold for | boots"
bool is_between(const Word& word) {
    return (word.meanings.empty() && !word.plain.empty()) ||
           (means_any(word, {"fill", "copula", "particle", "enough", "self", "person", "clause", "gold_word", "cs_word",
                             "level_word", "afford"}) &&
            !means_any(word, {"objective", "lane"}));
}

// "Not | 6 yet", "fewer than | 3 kills", "打完大龙 | 之前"; the end where he says no to nothing
Place denied_by(Part when, Place no) {
    const bool is_above_it = is_above(*no), is_less = is_above_it || no->as("short_of"),
               is_before = no->text.ends_with("前") && no->as("before");
    const bool is_until = no->as("until") || (no->as("before") && ascii_equal(no->text, "before"));
    if (!is_less && !is_before && !is_until && !means_any(*no, {"not", "negation"})) return when.end();
    // "带 | 没带 | 点燃" asks whether.
    if (no != when.begin() && (no->text.ends_with((no - 1)->text) || (is_less && (no - 1)->as("short_of"))))
        return when.end();
    Place denied = is_before ? when.end() : no + 1;
    // "人少 | 于 | 两个"
    while (denied != when.end() && (is_between(*denied) || (no->as("short_of") && denied->as("short_of"))) &&
           !is_set_apart(*(denied - 1), *denied))
        ++denied;
    const auto is_amount = [&](const Word& word) {
        return is_above_it ? word.as("percent") != nullptr
                           : is_count(word) || means_any(word, {"kills", "deaths", "assists"});
    };
    if (denied != when.end() && (!is_less || is_amount(*denied))) return denied;
    const bool is_said_before = no != when.begin() && (is_before || (is_less && is_amount(*(no - 1))));
    return is_said_before ? no - 1 : when.end();
}

// Who isn't missing is seen: the jungler anywhere, and others on their way back to lane.
std::optional<std::string> seen_again(std::string_view phrase) {
    constexpr std::string_view jungler = "对面打野", roams = "游走或消失";
    const bool is_unseen = phrase.ends_with("没露头");
    const std::string_view who = phrase.substr(0, phrase.find(is_unseen ? "已经" : roams));
    if (is_unseen && who == jungler) return "对面打野30秒内在任意区域露过头";
    return who == phrase || who == jungler ? std::nullopt : std::optional(fmt::format("{}预计返线不超过5秒", who));
}

}

Denials denials_in(Part when, std::string_view phrase, const std::vector<bool>& held, bool is_near_it) {
    const auto place_of = [&](Place word) { return static_cast<std::size_t>(word - when.begin()); };
    const auto is_held = [&](Place word) { return word != when.end() && held[place_of(word)]; };
    // "不在 | 泉水": where nothing else says when
    const bool holds_nothing = phrase.starts_with("我在") && std::ranges::none_of(held, std::identity());
    Denials all{{}, false, std::vector<bool>(when.size())};
    for (Place no = when.begin(); no != when.end(); ++no) {
        const Place denied = denied_by(when, no);
        if (denied == when.end()) continue;
        const bool is_time = phrase.starts_with("开局") && means_any(*denied, {"moment", "match_minute", "time"});
        const bool is_buff = denied->as("baron_buff") || (denied + 1 != when.end() && denied[1].as("baron_buff"));
        if (is_near_it && !is_time && !is_buff && !means_any(*denied, {"objective", "near"})) continue;
        // "The weak side | doesn't die. Every time I | die": the moment is told elsewhere.
        const auto is_told_again = [&](const Word& word) {
            return &word != &*denied && held[static_cast<std::size_t>(&word - when.data())] &&
                   (word.text.starts_with(denied->text) || denied->text.starts_with(word.text));
        };
        // "没 | 交 | 闪": what is done belongs to what it is done to.
        const bool is_deed = means_any(*denied, {"take", "destroy", "used", "kill_verb"}),
                   is_about_it =
                       is_held(denied) || (is_deed && is_held(denied + 1)) || (holds_nothing && denied->as("place"));
        if (std::ranges::any_of(when, is_told_again)) continue;
        if (tells_life(phrase, *denied) || (is_about_it && !is_opposite(phrase, *no, *denied))) {
            all.expressed[place_of(no)] = all.expressed[place_of(denied)] = true;
        } else if (is_about_it && (!is_held(no) || is_time || is_lack(*denied) || denies_heads(*no, *denied))) {
            // A phrase may be there for what he hasn't done, "15分钟 | 还没 | 插眼", but not for a time that hasn't
            // come.
            all.excluded = between(std::min(no, denied)->text.data(), std::max(no, denied)->text.end());
            all.is_until = no->as("until") != nullptr;
            all.expressed[place_of(no)] = true;
        }
    }
    return all;
}

bool turn_round(Json& phrases, std::size_t first) {
    std::vector<std::string> told, turned;
    for (const Json& phrase : std::as_const(phrases).items())
        if (turned.size() < first || !text_of(phrase).starts_with("每隔"))
            (turned.size() < first ? turned : told).emplace_back(text_of(phrase));
    // Not everybody is dead where one of them lives.
    if (told.size() != 1 || told.front().contains("任意英雄")) return false;
    if (auto seen = seen_again(told.front())) {
        turned.push_back(*std::move(seen));
    } else {
        const auto opposites = reminder_table()["opposites"].items();  // what goes on is said every so often
        const auto found =
            std::ranges::find_if(opposites, [&](const Json& each) { return told.front().contains(text_of(each[0])); });
        if (found == opposites.end()) return false;
        turned.push_back(replace_all(std::move(told.front()), text_of((*found)[0]), text_of((*found)[1])));
        if (found->size() > 2) turned.emplace_back(text_of((*found)[2]));
    }
    phrases = Json::array();
    for (const std::string& phrase : turned) phrases.push(phrase);
    return true;
}

}
