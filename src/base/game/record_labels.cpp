#include "base/game/record_labels.hpp"
#include <algorithm>
#include <optional>
#include <span>
#include <vector>
#include "base/core/text.hpp"

namespace tarnivel {

namespace {

constexpr std::string_view label_keys[] = {
    "evidenceLabels", "evidence_labels", "laneLabel",     "lane_label",     "objectiveLabel", "objective_label",
    "outcomeLabel",   "outcome_label",   "primaryReason", "primary_reason", "resultLabel",    "result_label",
    "statusLabel",    "status_label",    "streakGoal",    "streak_goal",    "summary",        "title"};

struct Term {
    std::string_view chinese, english;
};
using Table = std::span<const Term>;

constexpr Term sentences[] = {
    {"已打出", "Success"},
    {"未打出", "Missed"},
    {"已稳住", "Held"},
    {"未稳住", "Not held"},
    {"已控到", "Secured"},
    {"未控到", "Missed"},
    {"已抓住", "Success"},
    {"未抓住", "Missed"},
    {"观察中", "Watching"},
    {"资料不足", "Not enough data"},
    {"本局达标", "Goal met this game"},
    {"游走收益", "Roam payoff"},
    {"止损检查", "Loss check"},
    {"反蹲机会", "counter-gank chance"},
    {"抓人机会", "gank chance"},
    {"大师级达标", "Master goal met"},
    {"训练挑战 +1", "Training challenge +1"},
    {"无收益阵亡", "Death without a trade"},
    {"这条路线成本低", "This route costs little"},
    {"相关路线已经确认", "The related lanes are confirmed"},
    {"当前战力允许接资源", "Your team is strong enough to contest the objective"},
    {"目标路有控制或跟进", "The target lane has crowd control or follow-up"},
    {"目标路血量快速下降", "Health is dropping fast in the target lane"},
    {"目标路敌方血量偏低", "The enemy in the target lane is low on health"},
    {"记录时间在 3-14 分钟内", "Recorded between 3 and 14 minutes"},
    {"你参与了这次击杀或助攻", "You got the kill or an assist"},
    {"资源侧线权能支撑进河道", "Lane priority on the objective side supports going into the river"},
    {"敌方打野暂时不在资源侧", "The enemy jungler is not on the objective side right now"},
    {"这段时间没有无收益阵亡。", "No deaths without a trade in this stretch."},
    {"本段没有记录到无收益阵亡", "No deaths without a trade recorded in this stretch"},
    {"这次阵亡发生在本段检查内", "This death happened inside the checked stretch"},
    {"人数领先，可以先占资源区", "You have more players, so take the objective area first"},
    {"人数不亏，可以先占资源区", "You are not down a player, so take the objective area first"},
    {"敌方打野最近不在目标半区", "The enemy jungler has not been on the target side recently"},
    {"已接受，进入游戏后开始记录", "Accepted. Recording starts when the game begins."},
    {"这局不记录，连续进度不受影响", "Not recorded this game. Your streak is not affected."},
    {"系统确认这次属于可控资源时机", "Confirmed as a safe objective timing"},
    {"敌方打野位置未知，风险未排除", "Enemy jungler position unknown, risk not ruled out"},
    {"敌方打野可能在同侧，适合反蹲", "The enemy jungler may be on the same side, good for a counter-gank"},
    {"进入游戏前确认是否接受本局挑战", "Before the game starts, choose whether to take this challenge."},
    {"死亡前后没有记录到明确交换收益", "No clear trade recorded around the death"},
    {"没有打出结果时，连续进度不会增加", "Your streak only grows when you convert"},
    {"系统确认这次属于可抓或可反蹲机会", "Confirmed as a gank or counter-gank chance"},
    {"只统计你参与的上路或下路击杀/助攻", "Only counts your kills or assists in top or bot lane"},
    {"只统计你参与的中路或上路击杀/助攻", "Only counts your kills or assists in mid or top lane"},
    {"只统计你参与的敌方 ADC 或辅助击杀/助攻", "Only counts your kills or assists on the enemy ADC or support"},
    {"同期团队收益不直接证明这次阵亡有价值", "Team gains at the same time do not prove this death was worth it"},
    {"敌方打野位置不明，但线权或人数能覆盖风险",
     "Enemy jungler position unknown, but lane priority or numbers cover the risk"},
    {"这局 14 分钟前没有记录到上路或下路游走击杀/助攻。",
     "No roam kill or assist in top or bot lane before 14 minutes this game."},
    {"这局 14 分钟前没有记录到中路或上路游走击杀/助攻。",
     "No roam kill or assist in mid or top lane before 14 minutes this game."},
    {"资料不足的检查不计成绩，同期收益不直接证明死亡价值",
     "Checks without enough data do not count. Gains at the same time do not prove a death was worth it"},
    {"本段资料不足，不能确认死亡及交换情况，本次不计入训练成绩。",
     "Not enough data to confirm deaths and trades in this stretch, so it does not count."},
};
constexpr Term short_labels[] = {
    {"上路", "Top"},    {"中路", "Mid"},       {"下路", "Bot"},           {"辅助", "Support"},
    {"打野", "Jungle"}, {"边路", "Side lane"}, {"目标路", "Target lane"}, {"当前分路", "Current role"},
};
constexpr Term objectives[] = {
    {"小龙", "Dragon"}, {"巢虫", "Voidgrubs"}, {"先锋", "Rift Herald"}, {"大龙", "Baron"}, {"资源", "Objective"},
};
constexpr Term lane_phrases[] = {
    {"上路", "top lane"},    {"中路", "mid lane"},          {"下路", "bot lane"},
    {"边路", "a side lane"}, {"目标路", "the target lane"},
};
constexpr Term laners[] = {
    {"上路", "top laner"},
    {"中路", "mid laner"},
    {"下路", "bot laner"},
    {"目标路", "laner"},
};
constexpr Term sides[] = {
    {"上半区", "top side"},
    {"下半区", "bottom side"},
    {"附近半区", "nearby side"},
};

// A sentence with a word of a table in its middle
struct Pattern {
    Term before, after;
    Table words;
};
constexpr Pattern patterns[] = {
    {{"这局不是", "You are not playing "},
     {"，挑战不记录", " this game, so the challenge is not recorded."},
     short_labels},
    {{"目标来自敌方", "The target was the enemy "}, {"", ""}, laners},
    {{"目标发生在", "The target was in "}, {"", ""}, lane_phrases},
    {{"只统计你参与的敌方", "Only counts your kills or assists on the enemy "}, {"击杀/助攻", ""}, laners},
    {{"你参与了敌方", "You got a kill or assist on the enemy "}, {"击杀或助攻。", "."}, laners},
    {{"你参与了", "You got a kill or assist in "}, {"击杀或助攻。", "."}, lane_phrases},
    {{"这局 14 分钟前没有记录到你参与的", "No kill or assist of yours in "},
     {"击杀或助攻。", " before 14 minutes this game."},
     lane_phrases},
    {{"", "Your "}, {"队友压过河道，适合反蹲", " pushed past the river, good for a counter-gank"}, laners},
    {{"敌方", "The enemy "}, {"压过河道", " pushed past the river"}, laners},
    {{"你在", "You are on the "}, {"，能顺路到场", ", so you can get there on the way"}, sides},
    {{"敌方打野最近在", "The enemy jungler was last seen on the "}, {"露头", ""}, sides},
};

using Rendering = std::optional<std::string>;

Rendering word_of(Table table, std::string_view text) {
    const auto found = std::ranges::find(table, text, &Term::chinese);
    return found == table.end() ? Rendering() : Rendering(found->english);
}

// What lies between the two; none where the text doesn't begin and end so
std::optional<std::string_view> between(std::string_view text, std::string_view before, std::string_view after) {
    if (text.size() < before.size() + after.size() || !text.starts_with(before) || !text.ends_with(after)) return {};
    return text.substr(before.size(), text.size() - before.size() - after.size());
}

bool is_game_time(std::string_view text) {
    return !text.empty() && text.find_first_not_of("0123456789:-") == std::string_view::npos;
}

Rendering render_streak(std::string_view number) {
    if (number.starts_with('+')) number.remove_prefix(1);
    const auto games = number.starts_with('-') ? std::nullopt : parse_i64(number);
    if (!games || *games > std::numeric_limits<std::uint32_t>::max()) return {};
    return fmt::format("Complete {} game{} in a row", *games, *games == 1 ? "" : "s");
}

Rendering render_sentence(std::string_view text) {
    if (auto sentence = word_of(sentences, text)) return sentence;
    if (auto label = word_of(short_labels, text)) return label;
    if (auto objective = word_of(objectives, text)) return objective;
    if (const auto games = between(text, "连续完成 ", " 局")) return render_streak(*games);
    for (const auto& [before, after, words] : patterns) {
        const auto middle = between(text, before.chinese, after.chinese);
        if (!middle) continue;
        const Rendering word = word_of(words, *middle);
        return word ? Rendering(fmt::format("{}{}{}", before.english, *word, after.english)) : word;
    }
    if (const auto time = between(text, "", " 出现无收益阵亡。"); time && is_game_time(*time))
        return fmt::format("{}: died without a trade.", *time);
    return {};
}

// "上路对拼": a lane or an objective, and what happened there
Rendering render_subject(std::string_view text) {
    const Pattern subjects[] = {{{}, {"对拼", " lane fight"}, short_labels},
                                {{}, {"资源时机", " timing"}, objectives},
                                {{}, {"游走", " roam"}, short_labels},
                                {{}, {"反蹲机会", " counter-gank chance"}, short_labels},
                                {{}, {"抓人机会", " gank chance"}, short_labels}};
    if (auto sentence = word_of(sentences, text)) return sentence;
    for (const auto& [before, ending, words] : subjects)
        if (const auto place = between(text, "", ending.chinese))
            if (const auto word = word_of(words, *place)) return *word + std::string(ending.english);
    return {};
}

// "12:30 上路对拼 · 已打出"
Rendering render_timed_result(std::string_view text) {
    constexpr std::string_view dot = " · ";
    const std::size_t end = text.find(dot), space = text.find(' ');
    if (end == std::string_view::npos || space >= end || !is_game_time(text.substr(0, space))) return {};
    const Rendering subject = render_subject(text.substr(space + 1, end - space - 1)),
                    result = word_of(sentences, text.substr(end + dot.size()));
    if (!subject || !result) return {};
    return fmt::format("{} {} · {}", text.substr(0, space), *subject, *result);
}

Rendering render_clauses(std::string_view text) {
    constexpr std::string_view comma = "，";
    if (auto whole = render_sentence(text)) return whole;
    for (std::size_t at = text.find(comma); at != std::string_view::npos; at = text.find(comma, at + comma.size())) {
        const Rendering first = render_sentence(text.substr(0, at));
        const Rendering rest = first ? render_clauses(text.substr(at + comma.size())) : first;
        if (rest) return fmt::format("{}, {}", *first, *rest);
    }
    return {};
}

// "小龙：…，…。"
Rendering render_reasons(std::string_view text) {
    constexpr std::string_view colon = "：";
    const auto body = between(text, "", "。");
    if (!body) return {};
    const std::size_t lead_end = body->find(colon);
    if (lead_end == std::string_view::npos) {
        const Rendering clauses = render_clauses(*body);
        return clauses ? Rendering(*clauses + ".") : clauses;
    }
    const Rendering lead = word_of(objectives, body->substr(0, lead_end)),
                    clauses = render_clauses(body->substr(lead_end + colon.size()));
    return lead && clauses ? Rendering(fmt::format("{}: {}.", *lead, *clauses)) : Rendering();
}

void localize_record_label(Json& label) {
    if (label.is_array())
        for (Json& each : label.items()) localize_record_label(each);
    const auto text = label.as_text();
    if (!text) return;
    for (const auto render : {render_sentence, render_timed_result, render_reasons})
        if (Rendering english = render(*text)) {
            label = *english;
            return;
        }
}

}

void localize_lane_labels(Json& document) {
    if (document.is_array())
        for (Json& item : document.items()) localize_lane_labels(item);
    if (!document.is_object()) return;
    std::vector<std::string> keys;
    for (const auto& [key, value] : std::as_const(document).members()) keys.push_back(key);
    for (const std::string& key : keys) {
        const bool is_label = std::ranges::find(label_keys, key) != std::end(label_keys);
        (is_label ? localize_record_label : localize_lane_labels)(document.member(key));
    }
}

}
