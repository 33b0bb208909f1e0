#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "coach/reminders/texts/placeholders.hpp"

namespace tarnivel::coach {

namespace {

// A champion whose name isn't known is called by the lane. Where the text has already said whose, the short form does.
struct ChampionPlaceholder {
    std::string_view name, metric;
    bool is_ally = false;
    std::string_view short_chinese, long_chinese, short_english, long_english;
};
constexpr ChampionPlaceholder champions[] = {
    {"opponent", "opponent_key", false, "英雄", "对位", "lane opponent", "your lane opponent"},
    {"enemy_top", "enemy_top_key", false, "上单", "敌方上单", "top laner", "their top laner"},
    {"enemy_jungler", "enemy_jungler_key", false, "打野", "敌方打野", "jungler", "their jungler"},
    {"enemy_mid", "enemy_mid_key", false, "中单", "敌方中单", "mid laner", "their mid laner"},
    {"enemy_adc", "enemy_adc_key", false, "射手", "敌方射手", "ADC", "their ADC"},
    {"enemy_support", "enemy_support_key", false, "辅助", "敌方辅助", "support", "their support"},
    {"ally_top", "ally_top_key", true, "上单", "我方上单", "top laner", "our top laner"},
    {"ally_jungler", "ally_jungler_key", true, "打野", "我方打野", "jungler", "our jungler"},
    {"ally_mid", "ally_mid_key", true, "中单", "我方中单", "mid laner", "our mid laner"},
    {"ally_adc", "ally_adc_key", true, "射手", "我方射手", "ADC", "our ADC"},
    {"ally_support", "ally_support_key", true, "辅助", "我方辅助", "support", "our support"}};

constexpr std::string_view ally_markers[] = {"我方", "己方", "队友",   "自家", "咱们",
                                             "our",  "ally", "allied", "my",   "friendly"};
constexpr std::string_view enemy_markers[] = {"对面",  "敌方",      "对方",     "对手",    "their",
                                              "enemy", "the enemy", "opponent", "opposing"};

bool says_whose(std::string_view before, bool is_ally, bool is_english) {
    const std::string_view end = trim_end(before);
    const std::string lower = is_english ? to_lower(end) : std::string(end);
    const auto ends_so = [&](std::string_view marker) { return lower.ends_with(marker); };
    return is_ally ? std::ranges::any_of(ally_markers, ends_so) : std::ranges::any_of(enemy_markers, ends_so);
}

std::optional<std::string> name_of(const ChampionPlaceholder& champion, const TextFacts& facts) {
    auto name = champion_display_name(text_of(facts.metric(champion.metric)), facts.is_english);
    const std::string_view given = text_of(facts.metric("opponent_name"));
    return !name && champion.name == "opponent" && !given.empty() ? std::string(given) : name;
}

std::string fill_with_role(std::string_view text, std::string_view written, const ChampionPlaceholder& champion,
                           bool is_english) {
    std::string filled;
    for (auto at = text.find(written); at != text.npos; at = text.find(written)) {
        filled += text.substr(0, at);
        const bool is_short = says_whose(filled, champion.is_ally, is_english);
        if (is_english)
            filled += is_short ? champion.short_english : champion.long_english;
        else
            filled += is_short ? champion.short_chinese : champion.long_chinese;
        text.remove_prefix(at + written.size());
    }
    return filled.append(text);
}

}

std::string fill_champions(std::string text, const TextFacts& facts) {
    for (const ChampionPlaceholder& champion : champions) {
        const std::string written = fmt::format("{{{}}}", champion.name);
        if (!text.contains(written)) continue;
        const auto name = name_of(champion, facts);
        text = name ? replace_all(std::move(text), written, *name)
                    : fill_with_role(text, written, champion, facts.is_english);
    }
    return text;
}

}
