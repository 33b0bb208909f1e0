/*
 * Words a combo's damage, its kill threshold and its conditions as pieces that a caller can join
 * into a sentence. damage_words strings together the total, the share of a full bar, ignite and
 * explanations, each of which is empty where it doesn't apply. It asks kill_words whether a
 * threshold can be told and mentions the enemy's full health only if not, so the two must keep
 * agreeing on when that is. Separators between the pieces of damage_words belong to the localized
 * texts, as the code adds none.
 */
#include "coach/questions/combos/plain_words.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "coach/questions/answer_phrases.hpp"
#include "coach/questions/combos/combo_words.hpp"

namespace tarnivel::coach {

namespace {

template <class... Parts>
std::string say(const ReckonedCombo& combo, std::string_view key, const Parts&... parts) {
    return std::string(native_text(combo.locale, key, parts...));
}

std::string skills_of(const ReckonedCombo& combo) {
    const std::vector<std::string>& actions = combo.question.actions;
    std::vector<std::string> named;
    // Each skill is named once, in the order of first use: Q, W, Q is told as Q and W. Actions
    // outside these five are left out.
    for (const std::string& action : actions)
        if (one_of(action, {"Q", "W", "E", "R", "AA"}) && std::ranges::find(named, action) == named.end())
            named.push_back(action);
    // The actions Q, Q leave one name, and the wording for twice keeps the repetition from being
    // lost.
    if (named.size() == 1 && actions.size() == 2)
        return say(combo, "plain.twice", fmt::arg("skill", listed_actions(named, combo.locale)));
    return listed_actions(named, combo.locale);
}

// It kills from a health above what it deals to a healthy enemy, which needs an explanation.
bool grows_with_wounds(const ReckonedCombo& combo) {
    const KillLine& line = combo.analysis.kill_line;
    // With a total of 900 and a kill below 1000 health this is true, because the damage rises as
    // the enemy's health falls. A whole line is left out, since it's told as any health and shows
    // no number that could seem to contradict the total.
    return line.kills() && !line.is_whole() && line.health > combo.analysis.total;
}

std::string ignite_words(const ReckonedCombo& combo) {
    const auto& ignite = combo.analysis.ignite;
    // Told as the sum of both: a total of 1100 and an ignite of 480 give 1580.
    return ignite ? say(combo, "plain.ignite", fmt::arg("total", in_tens(combo.analysis.total + *ignite))) : "";
}
std::string missing_ignite_words(const ReckonedCombo& combo) {
    // Silent unless the player asked about ignite and no figure for it exists, so this never
    // appears beside ignite_words.
    if (combo.analysis.ignite || !combo.question.wants("igniteRequested")) return {};
    const bool is_known = combo.question.player.has_spell(SummonerSpell::ignite).has_value();
    return say(combo, is_known ? "plain.no_ignite" : "plain.ignite_unknown");
}

}

std::string enemy_name(const ReckonedCombo& combo) {
    const LivePlayer& enemy = combo.question.enemy;
    const Json known = Json::object({{"champion", enemy.champion_name}, {"token", enemy.champion}});
    // If champion_in finds no name, a pronoun stands in, so the sentences built on this always
    // have a subject.
    return champion_in(known, combo.locale).value_or(say(combo, "plain.they"));
}

// Where nobody can tell from which health it kills, how much of a full bar that is has to do.
static std::string share_words(const ReckonedCombo& combo) {
    // The text is built only to see whether it's empty. That way the rules for a missing threshold
    // stay in kill_words alone.
    const bool is_threshold_told = !kill_words(combo, WithIgnite::unless_needed).empty();
    return is_threshold_told ? std::string()
                             : say(combo, "plain.of_health", fmt::arg("name", enemy_name(combo)),
                                   fmt::arg("health", in_tens(combo.question.target.target.health)));
}

std::string damage_words(const ReckonedCombo& combo) {
    // Only a combo that the player spelled out has its skills listed. Otherwise the text speaks of
    // the full combo and gets an empty list.
    const bool is_named = combo.question.is_explicit;
    const bool is_least = combo.precision_key() == "at_least";
    return say(combo, is_named ? "plain.named" : "plain.full", fmt::arg("skills", is_named ? skills_of(combo) : ""),
               fmt::arg("precision", say(combo, is_least ? "combos.precision.at_least" : "combos.precision.approx")),
               fmt::arg("total", in_tens(combo.analysis.total))) +
           share_words(combo) + ignite_words(combo) + (grows_with_wounds(combo) ? say(combo, "plain.grows") : "") +
           missing_ignite_words(combo);
}

std::string kill_words(const ReckonedCombo& combo, WithIgnite ignite) {
    const KillLine &plain = combo.analysis.kill_line, &ignited = combo.analysis.kill_line_with_ignite;
    // Empty under the same conditions in which the kill line answer gives no threshold. Past this
    // point at least one of the two lines kills.
    if (combo.defenses.has("death_dance") || (!plain.kills() && !ignited.kills())) return {};
    const auto threshold = [&](const KillLine& line) {
        // This comes before the choice of unit, so a kill from full health is told as such even
        // when percent was asked for.
        if (line.is_whole()) return say(combo, "plain.any_health");
        if (!combo.question.wants("killLinePercentRequested"))
            return say(combo, "plain.below", fmt::arg("health", tens_below(line.health)));
        // Rounded down so as not to promise too much: a ratio of 0.437 is told as 43 percent.
        const double percent = std::clamp(std::floor(line.ratio * 100), 0.0, 100.0);
        return say(combo, "plain.below_percent", fmt::arg("percent", rounded_i64(percent)));
    };
    const std::string name = enemy_name(combo);
    // Here ignite is mentioned even with unless_needed, since without it there is no kill to tell.
    if (!plain.kills())
        return say(combo, "plain.dies_ignited", fmt::arg("name", name), fmt::arg("threshold", threshold(ignited)));
    std::string words = say(combo, "plain.dies", fmt::arg("name", name), fmt::arg("threshold", threshold(plain)));
    // A second threshold makes sense only if the first one isn't already any health.
    if (ignite == WithIgnite::too && ignited.kills() && !plain.is_whole())
        words += say(combo, "plain.or_ignited", fmt::arg("threshold", threshold(ignited)));
    return words;
}

std::string hit_condition(const ReckonedCombo& combo) {
    std::string condition = say(combo, "plain.condition");
    // These are full sentences, which English parts by a space and Chinese doesn't.
    const std::string_view gap = is_english(combo.locale) ? " " : "";
    if (combo.precision_key() != "approx") condition += std::string(gap) + say(combo, "plain.not_all_counted");
    if (!combo.defenses.kinds.empty()) condition += std::string(gap) + watch_for(combo.defenses, combo.locale);
    return condition;
}

}
