/*
 * Turns numbers into what is said: times, health, levels, gold, scores and how the player compares
 * with the opponent. Values come from three sources: parameters captured by the rule, metrics
 * shared by the rules of a tick, and details such as the matched player. Two tables tie
 * placeholders to functions, one for plain values and one mainly for comparisons with the
 * opponent. Both go through fill_placeholders, so one unknown value drops the text. How a number
 * is rounded depends on what it is used for, which is why there are several functions that look
 * alike.
 */
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/summoner_spells.hpp"
#include "coach/reminders/texts/placeholders.hpp"

namespace tarnivel::coach {

namespace {

// The placeholder's name is both the parameter to read and the sign of whether it is a time.
// Negative values count as not known.
Filling captured_number(const TextFacts& facts, std::string_view name) {
    const auto value = facts.param(name).as_f64();
    if (!value || *value < 0) return {};
    // Nobody can use longer times to the second.
    const bool is_time = name.ends_with("_sec") || name == "seen_ago" || name == "flash_in";
    // From 30 seconds on times go in steps of five: 47 for "travel_sec" becomes 45, while 47 for
    // "ally_hp" stays 47. A new placeholder for a time gets this treatment if its name ends with
    // "_sec".
    return whole_number(is_time && *value >= 30 ? std::round(*value / 5) * 5 : *value);
}

Filling respawn_in(const TextFacts& facts, std::string_view) {
    const LivePlayer* player = facts.details.matched_player;
    // No matched player and a player who isn't dead both come out as 0, and so give nothing.
    const double seconds = player ? player->respawns_in.value_or(0) : 0;
    // Rounded up, so 7.1 seconds is said as 8 and the player isn't back before the time that was
    // said.
    return seconds > 0 ? Filling(whole_number(std::ceil(seconds))) : std::nullopt;
}

Filling level(const TextFacts& facts, std::string_view) {
    const LivePlayer* player = facts.details.matched_player;
    // Needs both a matched player and a known level, since not every rule matches a player.
    return player && player->level ? Filling(std::to_string(*player->level)) : std::nullopt;
}

Filling gold(const TextFacts& facts, std::string_view) {
    const auto owned = facts.details.current_gold;
    // Rounded down, so that no more gold is said than there is: 1299.8 becomes 1299, where
    // rounding to the nearest would promise 1300.
    return owned ? Filling(whole_number(std::floor(*owned))) : std::nullopt;
}

// Zero and negative values are passed on here, unlike in captured_number; a missing metric alone
// gives nothing. The placeholder's name must be that of the metric.
Filling metric_number(const TextFacts& facts, std::string_view name) {
    const auto value = facts.metric(name).as_f64();
    return value ? Filling(whole_number(*value)) : std::nullopt;
}

// For times until a spawn, rounded up to the full second: 20.3 becomes 21. A metric of 0 is still
// said.
Filling metric_seconds(const TextFacts& facts, std::string_view name) {
    const auto value = facts.metric(name).as_f64();
    return value ? Filling(whole_number(std::ceil(*value))) : std::nullopt;
}

Filling metric_text(const TextFacts& facts, std::string_view name) { return written(facts.metric(name).as_text()); }

// The score is stored as ready wording, once for each language, so the language picks the metric
// and the placeholder's own name isn't used.
Filling dragon_score(const TextFacts& facts, std::string_view) {
    return metric_text(facts, facts.is_english ? "dragon_score_en" : "dragon_score");
}

// Serves {item_gold_gap} and {gold_gap}, each with the metric of its own name. The sign says who
// is ahead, and the wording comes from spoken_gold_gap.
Filling gold_gap(const TextFacts& facts, std::string_view name) {
    const auto gap = facts.metric(name).as_f64();
    return gap ? Filling(spoken_gold_gap(*gap, facts.is_english)) : std::nullopt;
}

Filling opponent_spells(const TextFacts& facts, std::string_view) {
    std::vector<std::string> names;
    for (const Json& spell : facts.metric("opponent_spells").items()) {
        // The label in the listener's language goes first, found by the spell's key. The name that
        // came with the spell is used when there is no label.
        const std::string_view name =
            summoner_spell_label(text_of(spell["key"]), facts.is_english).value_or(text_of(spell["name"]));
        // One spell without any name gives up the list, since naming the other alone would sound
        // as if the opponent had just one.
        if (name.empty()) return {};
        names.emplace_back(name);
    }
    return names.empty() ? std::nullopt : Filling(join(names, facts.say("plus")));
}

Filling opponent_keystone(const TextFacts& facts, std::string_view name) {
    const std::string_view keystone = text_of(facts.metric(name));
    // An empty text is treated like a missing one, so the sentence isn't spoken with a gap.
    return keystone.empty() ? std::nullopt : Filling(keystone);
}

Filling level_gap(const TextFacts& facts, std::string_view name) {
    const auto gap = facts.metric(name).as_f64();
    if (!gap) return {};
    // The size is rounded before it is judged, and the sign is read later from the unrounded gap.
    // A gap of 0.4 thus counts as even.
    const std::int64_t size = std::llround(std::abs(*gap));
    if (size < 1) return facts.say("even");
    // Number and direction make up the key: 1 gives "level_ahead", and -2 gives "levels_behind"
    // with a count of 2.
    return facts.say(fmt::format("level{}_{}", size > 1 ? "s" : "", *gap > 0 ? "ahead" : "behind"),
                     fmt::arg("count", size));
}

Filling cs_gap(const TextFacts& facts, std::string_view name) {
    // Smaller differences in creep score aren't worth a number. After rounding, 4 is "about even",
    // while -12 is said as 12 behind.
    constexpr std::int64_t smallest = 5;
    const auto gap = facts.metric(name).as_f64();
    if (!gap) return {};
    const std::int64_t size = std::llround(std::abs(*gap));
    if (size < smallest) return facts.say("about_even");
    return facts.say(*gap > 0 ? "cs_ahead" : "cs_behind", fmt::arg("count", size));
}

// The name found by the champion's key follows the language. The metric under the placeholder's
// name is the fallback, and without that either there is no filling.
Filling enemy_low_name(const TextFacts& facts, std::string_view name) {
    if (auto known = champion_display_name(text_of(facts.metric("enemy_low_key")), facts.is_english)) return known;
    return metric_text(facts, name);
}

Filling ally_ult_ready(const TextFacts& facts, std::string_view) {
    const Json& roles = facts.metric("ally_ult_ready_roles");
    // No list means that it isn't known whose ultimate is ready, and the text is dropped. An empty
    // list is an answer, and is said as "nobody".
    if (!roles.is_array()) return {};
    const std::vector<std::string> labels = role_labels(roles, facts.is_english);
    return labels.empty() ? Filling(facts.say("nobody")) : Filling(join(labels, facts.say("comma")));
}

// The function chosen here also decides where a value is looked up: captured_number reads the
// rule's parameters, the ones for metrics read what the tick's rules share. An entry with the
// wrong one finds nothing, and texts that use it are dropped. Names may begin alike, as {gold} and
// {gold_gap} do, because the braces are part of what is searched.
constexpr Placeholder numbers[] = {{"seen_ago", captured_number},
                                   {"unseen_sec", captured_number},
                                   {"reach_sec", captured_number},
                                   {"hold_sec", captured_number},
                                   {"ally_hp", captured_number},
                                   {"reach_count", captured_number},
                                   {"travel_sec", captured_number},
                                   {"spawn_in", captured_number},
                                   {"spare_sec", captured_number},
                                   {"hp_pct", captured_number},
                                   {"mp_pct", captured_number},
                                   {"eta", captured_number},
                                   {"allies", captured_number},
                                   {"enemies", captured_number},
                                   {"flash_in", captured_number},
                                   {"respawn_in", respawn_in},
                                   {"level", level},
                                   {"gold", gold},
                                   {"my_level", metric_number},
                                   {"my_cs", metric_number},
                                   {"ally_alive", metric_number},
                                   {"enemy_alive", metric_number},
                                   {"my_hp", metric_number},
                                   {"my_mana", metric_number},
                                   {"ally_top_hp", metric_number},
                                   {"ally_jungle_hp", metric_number},
                                   {"ally_mid_hp", metric_number},
                                   {"ally_adc_hp", metric_number},
                                   {"ally_support_hp", metric_number},
                                   {"ally_top_mana", metric_number},
                                   {"ally_jungle_mana", metric_number},
                                   {"ally_mid_mana", metric_number},
                                   {"ally_adc_mana", metric_number},
                                   {"ally_support_mana", metric_number},
                                   {"enemy_low_hp", metric_number},
                                   {"enemy_top_hp", metric_number},
                                   {"enemy_jungle_hp", metric_number},
                                   {"enemy_mid_hp", metric_number},
                                   {"enemy_adc_hp", metric_number},
                                   {"enemy_support_hp", metric_number},
                                   {"dragon_in", metric_seconds},
                                   {"baron_in", metric_seconds},
                                   {"dragon_score", dragon_score},
                                   {"item_gold_gap", gold_gap},
                                   {"enemy_top_level", metric_number},
                                   {"enemy_top_cs", metric_number},
                                   {"enemy_top_item_gold", metric_number},
                                   {"enemy_jungle_level", metric_number},
                                   {"enemy_jungle_cs", metric_number},
                                   {"enemy_jungle_item_gold", metric_number},
                                   {"enemy_mid_level", metric_number},
                                   {"enemy_mid_cs", metric_number},
                                   {"enemy_mid_item_gold", metric_number},
                                   {"enemy_adc_level", metric_number},
                                   {"enemy_adc_cs", metric_number},
                                   {"enemy_adc_item_gold", metric_number},
                                   {"enemy_support_level", metric_number},
                                   {"enemy_support_cs", metric_number},
                                   {"enemy_support_item_gold", metric_number},
                                   {"ally_kills", metric_number},
                                   {"enemy_kills", metric_number},
                                   {"my_ward_score", metric_number},
                                   {"enemy_top_kda", metric_text},
                                   {"enemy_jungle_kda", metric_text},
                                   {"enemy_mid_kda", metric_text},
                                   {"enemy_adc_kda", metric_text},
                                   {"enemy_support_kda", metric_text}};

// Kept apart from the numbers above, so a caller has to run both fills for a text that may hold
// either kind. {gold_gap} and {item_gold_gap} share a function but stand in different tables.
constexpr Placeholder comparisons[] = {{"opponent_level", metric_number},
                                       {"opponent_cs", metric_number},
                                       {"opponent_item_gold", metric_number},
                                       {"opponent_kda", metric_text},
                                       {"opponent_spells", opponent_spells},
                                       {"opponent_keystone", opponent_keystone},
                                       {"level_gap", level_gap},
                                       {"cs_gap", cs_gap},
                                       {"gold_gap", gold_gap},
                                       {"enemy_low_name", enemy_low_name},
                                       {"ally_ult_ready", ally_ult_ready},
                                       {"my_kda", metric_text}};

}

// Placeholders that this table doesn't know are left in the text, for another fill to replace.
Filling fill_numbers(std::string text, const TextFacts& facts) {
    return fill_placeholders(std::move(text), numbers, facts);
}

// An empty result means that a comparison isn't known, not that the text held none; a text without
// placeholders comes back unchanged.
Filling fill_comparisons(std::string text, const TextFacts& facts) {
    return fill_placeholders(std::move(text), comparisons, facts);
}

}
