/*
 * Puts champion names into a text in place of placeholders such as {enemy_mid}. Where the name is
 * known, it replaces each occurrence alike. Where it isn't, the occurrences are taken one by one,
 * because the words before each decide between a long and a short way to call the player by role.
 * The result is a plain string, so an unknown champion doesn't cost the whole text.
 */
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "coach/reminders/texts/placeholders.hpp"

namespace tarnivel::coach {

namespace {

// A champion whose name isn't known is called by the lane. Where the text has already said whose, the short form does.
struct ChampionPlaceholder {
    // The name is what the text holds between braces and also the end of the key for the role
    // words, as in "player.enemy_mid". The metric is where the champion's key is looked up.
    std::string_view name, metric;
    bool is_ally = false;
};
constexpr ChampionPlaceholder champions[] = {{"opponent", "opponent_key", false},
                                             {"enemy_top", "enemy_top_key", false},
                                             {"enemy_jungler", "enemy_jungler_key", false},
                                             {"enemy_mid", "enemy_mid_key", false},
                                             {"enemy_adc", "enemy_adc_key", false},
                                             {"enemy_support", "enemy_support_key", false},
                                             {"ally_top", "ally_top_key", true},
                                             {"ally_jungler", "ally_jungler_key", true},
                                             {"ally_mid", "ally_mid_key", true},
                                             {"ally_adc", "ally_adc_key", true},
                                             {"ally_support", "ally_support_key", true}};

// English markers must stand here in lower case, since the text is lowered before it is compared
// with them.
constexpr std::string_view ally_markers[] = {"我方", "己方", "队友",   "自家", "咱们",
                                             "our",  "ally", "allied", "my",   "friendly"};
constexpr std::string_view enemy_markers[] = {"对面",  "敌方",      "对方",     "对手",    "their",
                                              "enemy", "the enemy", "opponent", "opposing"};

// Looks at how the text before a placeholder ends. With "Watch their {opponent}" the trailing
// space is trimmed, the rest ends with "their", and so the enemy is already named as such.
bool says_whose(std::string_view before, bool is_ally, bool is_english) {
    const std::string_view end = trim_end(before);
    const std::string lower = is_english ? to_lower(end) : std::string(end);
    const auto ends_so = [&](std::string_view marker) { return lower.ends_with(marker); };
    return is_ally ? std::ranges::any_of(ally_markers, ends_so) : std::ranges::any_of(enemy_markers, ends_so);
}

std::optional<std::string> name_of(const ChampionPlaceholder& champion, const TextFacts& facts) {
    auto name = champion_display_name(text_of(facts.metric(champion.metric)), facts.is_english);
    const std::string_view given = text_of(facts.metric("opponent_name"));
    // The name given by the match data stands in for the opponent alone; the other placeholders
    // have no such second source.
    return !name && champion.name == "opponent" && !given.empty() ? std::string(given) : name;
}

std::string fill_with_role(std::string_view text, std::string_view written, const ChampionPlaceholder& champion,
                           const TextFacts& facts) {
    std::string filled;
    // The text is eaten from the front while the result grows, so the check sees what was already
    // filled in, and words just inserted aren't searched again.
    for (auto at = text.find(written); at != text.npos; at = text.find(written)) {
        filled += text.substr(0, at);
        const bool is_said = says_whose(filled, champion.is_ally, facts.is_english);
        filled += facts.say(fmt::format("{}.{}", is_said ? "laner" : "player", champion.name));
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
        // One missing name changes the wording here, not whether there is a text.
        text = name ? replace_all(std::move(text), written, *name) : fill_with_role(text, written, champion, facts);
    }
    return text;
}

}
