#include "coach/reminders/texts/rule_text.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/missing.hpp"
#include "base/core/text.hpp"
#include "base/game/champion_identity.hpp"
#include "base/game/player_champion.hpp"
#include "coach/reminders/texts/roam_lines.hpp"
#include "coach/reminders/texts/rule_players.hpp"

namespace tarnivel::coach {
namespace {

struct Word {
    std::string_view key, english, chinese;
    std::string_view in(bool is_english) const { return is_english ? english : chinese; }
};
constexpr Word player_positions[] = {{"SUPPORT", "Support", "辅助"},
                                     {"JUNGLE", "Jungle", "打野"},
                                     {"ADC", "ADC", "射手"},
                                     {"MID", "Mid", "中路"},
                                     {"TOP", "Top", "上路"}};
constexpr Word named_positions[] = {{"SUPPORT", "Support", "辅助"},
                                    {"JUNGLE", "Jungler", "打野"},
                                    {"ADC", "ADC", "射手"},
                                    {"MID", "Mid", "中路"},
                                    {"TOP", "Top", "上路"}};
constexpr Word objectives[] = {{"elder", "Elder Dragon", "远古龙"},
                               {"baron", "Baron", "大龙"},
                               {"dragon", "Dragon", "小龙"},
                               {"herald", "Rift Herald", "先锋"},
                               {"scuttle", "First Scuttler", "首只河蟹"},
                               {"voidgrubs", "Void Grubs", "巢虫"}};
constexpr Word lanes[] = {{"top", "Top", "上路"}, {"mid", "Mid", "中路"}, {"bot", "Bot", "下路"}};

std::optional<std::string_view> word(std::span<const Word> words, std::string_view key, bool is_english) {
    const auto found = std::ranges::find(words, key, &Word::key);
    if (found == words.end()) return {};
    return found->in(is_english);
}

std::string champion_word(const Json* player, bool is_english) {
    const std::string_view fallback = is_english ? "Champion" : "英雄";
    if (!player) return std::string(fallback);
    if (const auto id = champion_id_by_name(player_champion_key(*player)))
        if (const auto name = champion_localized_name(*id, is_english ? "en-US" : "zh-CN")) return std::string(*name);
    const std::string_view name = (*player)["championName"].as_text().value_or("");
    return std::string(name.empty() ? fallback : name);
}

// Large differences are said in round numbers.
std::string spoken_difference(double difference) {
    const double size = std::abs(difference);
    const double step = size < 100 ? 1 : size < 1000 ? 10 : 100;
    return std::to_string(std::llround(std::round(size / step) * step));
}

std::string fill_values(std::string text, const Json& sources, bool is_english) {
    if (!text.contains("{value")) return text;
    for (int number = 1; number <= 99; ++number) {
        const std::string name = "value" + std::to_string(number);
        const auto difference = sources[name]["diff"].as_f64();
        const bool is_known = difference && std::isfinite(*difference);
        const bool is_ours = sources[name]["leadSide"].as_text() == "my";
        const std::string_view side =
            is_ours ? (is_english ? "My team" : "我方") : (is_english ? "Enemy team" : "敌方");
        text = replace_all(std::move(text), "{" + name + "}", is_known ? spoken_difference(*difference) : "");
        text = replace_all(std::move(text), "{" + name + "_lead}", is_known ? side : "");
    }
    return text;
}

bool has_open_placeholder(std::string_view text) {
    constexpr std::string_view letters = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789_";
    for (auto at = text.find('{'); at != text.npos; at = text.find('{', at + 1)) {
        const auto end = text.find_first_not_of(letters, at + 1);
        if (end != text.npos && end > at + 1 && text[end] == '}') return true;
    }
    return false;
}

}

std::optional<std::string> render_custom_rule_text(const Json& rule, const RuleMatchDetails& details,
                                                   const RuleTextContext& context) {
    const auto written = rule["text"].as_text();
    if (!written) return {};
    const bool is_english = context.is_english;
    const Json& params = details.params;

    const Json* player = details.matched_player ? &*details.matched_player : nullptr;
    auto captured = [&](std::string_view key) {
        const auto param = params[key].as_text();
        return param || !details.jungle_call ? param : (*details.jungle_call)[key].as_text();
    };
    std::string text(trim(*written));

    const auto objective =
        details.objective ? std::optional<std::string_view>(*details.objective) : captured("objective");
    if (text.contains("{objective}") && !objective && params.is_object()) return {};

    std::string item(is_english ? "Item" : "装备");
    if (details.matched_item)
        item = (*details.matched_item)["displayName"].as_text().value_or(item);
    else if (params["itemId"].as_u64() || !params["itemName"].as_text().value_or("").empty())
        item = params["itemName"].as_text().value_or("");
    else if (params["oppNewItems"].as_bool() == true)
        item = is_english ? "new items" : "新装备";

    std::string_view position;
    if (text.contains("{position}")) {
        if (const auto named = params["position"].as_text()) {
            const auto found = word(named_positions, *named, is_english);
            if (!found) return {};
            position = *found;
        } else if (player) {
            const auto lane = resolve_player_lane(*player, context.lane_context, context.own_team);
            position = word(player_positions, lane.value_or(""), is_english).value_or("");
        } else if (params.is_object())
            return {};
    }

    text = replace_all(std::move(text), "{champion}", champion_word(player, is_english));
    text = replace_all(std::move(text), "{item}", item);
    text = replace_all(std::move(text), "{position}", position);
    text =
        replace_all(std::move(text), "{objective}",
                    word(objectives, objective.value_or(""), is_english).value_or(is_english ? "Objective" : "资源"));
    text = replace_all(std::move(text), "{return}", std::to_string(std::llround(details.return_seconds.value_or(0))));
    text = fill_values(std::move(text), context.value_sources, is_english);

    if (text.contains("{lane}")) {
        const auto lane = word(lanes, captured("lane").value_or(""), is_english);
        if (!lane && details.jungle_call) return {};
        text = replace_all(std::move(text), "{lane}", lane.value_or(is_english ? "a lane" : "边路"));
    }
    if (const auto line = roam_line(*written, params, is_english)) text = *line;
    if (text.contains("{pit}")) {
        const auto pit = params[is_english ? "pit_en" : "pit_zh"].as_text();
        if (!pit) return {};
        text = replace_all(std::move(text), "{pit}", *pit);
    }
    if (has_open_placeholder(text)) return missing<"reminders: numbers, names and events in texts">();
    return text;
}

}
