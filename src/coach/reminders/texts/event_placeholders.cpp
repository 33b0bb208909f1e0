/*
 * Turns what a rule's conditions captured about events, places, objectives and players into words
 * for its text. The table at the end ties each placeholder to a function, and fill_placeholders
 * calls that function when the text holds the placeholder. Most functions read a captured
 * parameter, some a metric or a detail of the match, and they return nothing when the fact isn't
 * known. An empty result makes fill_events give up the whole text, so no sentence comes out with a
 * hole in it.
 */
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "coach/reminders/rules/item_catalogue.hpp"
#include "coach/reminders/texts/place_names.hpp"
#include "coach/reminders/texts/placeholders.hpp"

namespace tarnivel::coach {

namespace {

// For "killer" the champion's key is read from "killerKey" and gives a name in the listener's
// language. Failing that, the name captured under "killer" is taken as it is. A victim without
// either can still be called a teammate when the condition says that an ally was ganked.
Filling champion(const TextFacts& facts, std::string_view name) {
    const std::string key = std::string(name) + "Key";
    if (auto known = champion_display_name(text_of(facts.param(key)), facts.is_english)) return known;
    if (const std::string_view given = text_of(facts.param(name)); !given.empty()) return std::string(given);
    if (name == "victim" && facts.param("allyGanked").as_bool() == true) return facts.say("teammate");
    return {};
}

// A side that wasn't captured gives nothing, which is different from a captured side other than
// "my".
Filling side(const TextFacts& facts, std::string_view name) {
    const auto acting = facts.param(name).as_text();
    if (!acting) return {};
    if (*acting == "my") return facts.say("we");
    return *acting == "enemy" ? facts.say("they") : "They";
}

Filling dragon(const TextFacts& facts, std::string_view name) {
    return written(word("dragon", text_of(facts.param(name)), facts.is_english));
}

Filling game_time(const TextFacts& facts, std::string_view) {
    if (!facts.details.game_time) return {};
    // Fractions are cut off and times before zero count as zero. A time of 754.9 becomes 754
    // seconds, so 12 minutes and 34 seconds.
    const auto seconds = static_cast<std::int64_t>(std::max(0.0, *facts.details.game_time));
    return facts.say("game_time", fmt::arg("minutes", seconds / 60), fmt::arg("seconds", seconds % 60));
}

// Reads "area" whatever the placeholder is called, which lets the function for {place} hand over
// to it.
Filling area(const TextFacts& facts, std::string_view) {
    return written(place_phrase("areas", text_of(facts.param("area")), facts.is_english));
}

Filling place(const TextFacts& facts, std::string_view name) {
    const auto known = place_phrase("places", text_of(facts.param("place")), facts.is_english);
    // An exact place is preferred; without a phrase for it, the wider area still makes a usable
    // sentence.
    return known ? written(*known) : area(facts, name);
}

Filling wave(const TextFacts& facts, std::string_view name) {
    const Json& captured = facts.param(name);
    // A wave number captured by the condition goes before the metric of the same name, as it
    // belongs to this very match of the rule.
    const auto number = (captured.is_number() ? captured : facts.metric(name)).as_f64();
    // Waves count from 1, so 0 or less is treated as not known.
    return number && *number >= 1 ? Filling(whole_number(*number)) : std::nullopt;
}

// Zero is a valid answer here and is filled in as "0"; a missing count alone gives nothing.
Filling turrets_lost(const TextFacts& facts, std::string_view name) {
    const auto count = facts.param(name).as_f64();
    return count ? Filling(whole_number(*count)) : std::nullopt;
}

Filling turret_lane(const TextFacts& facts, std::string_view name) {
    const auto lane = word("structure_lane", text_of(facts.param(name)), facts.is_english);
    const std::string_view tier = text_of(facts.param("turret_tier"));
    // Nexus turrets have a phrase of their own that names no lane, so they are dealt with before
    // the general form. The lane must be a known one even so.
    if (lane && tier == "nexus") return facts.say("nexus_turret");
    const auto structure = word("structure", tier, facts.is_english);
    if (!lane || !structure) return {};
    return facts.say("structure_of_lane", fmt::arg("lane", *lane), fmt::arg("structure", *structure));
}

// The catalogue's name for the item id comes first because it follows the listener's language. The
// name in the metric is the fallback when there is no id or the catalogue doesn't know it.
Filling target_item(const TextFacts& facts, std::string_view name) {
    const auto id = facts.metric("target_item_id").as_u64();
    const auto known = id ? item_display_name(*id, facts.is_english) : std::nullopt;
    const std::string_view given = known.value_or(text_of(facts.metric(name)));
    return given.empty() ? std::nullopt : Filling(given);
}

Filling gold_short(const TextFacts& facts, std::string_view name) {
    const double missing = facts.metric(name).as_f64().value_or(0);
    // Rounded up to the next ten, so that the amount said is enough to buy: 341 missing becomes
    // 350. Nothing missing, or no metric, gives no filling, and a text about missing gold is then
    // dropped.
    return missing > 0 ? Filling(whole_number(std::ceil(missing / 10) * 10)) : std::nullopt;
}

Filling next_respawn(const TextFacts& facts, std::string_view name) {
    const double seconds = facts.metric(name).as_f64().value_or(0);
    // Rounded up so that the enemy isn't announced too early: 12.2 seconds becomes 13. Zero or
    // less means that there is no respawn to speak of.
    return seconds > 0 ? Filling(whole_number(std::ceil(seconds))) : std::nullopt;
}

// Serves several placeholders, with the name as the parameter to read. A known zero is filled in
// as "0".
Filling count(const TextFacts& facts, std::string_view name) {
    const auto number = facts.param(name).as_u64();
    return number ? Filling(std::to_string(*number)) : std::nullopt;
}

Filling unknown_enemies(const TextFacts& facts, std::string_view name) {
    // Unlike the other counts, zero gives nothing here, so a text that warns of unknown enemies is
    // dropped when there are none.
    return facts.param(name).as_u64().value_or(0) == 0 ? std::nullopt : count(facts, name);
}

Filling sighted_area(const TextFacts& facts, std::string_view name) {
    return written(word("area", text_of(facts.param(name)), facts.is_english));
}

Filling objective_state(const TextFacts& facts, std::string_view name) {
    const Json& seen = facts.param(name);
    const auto objective = single_objective(text_of(seen["objective"]), facts.is_english);
    // Without a name for the objective neither of the two phrases can be built.
    if (!objective) return {};
    const std::string_view state = text_of(seen["state"]);
    if (state == "up") return facts.say("is_up", fmt::arg("objective", *objective));
    const auto spawns_in = seen["spawnIn"].as_f64();
    // A state other than "up" needs a time until the spawn, and a negative one isn't usable.
    if (state != "spawn_within" || !spawns_in || *spawns_in < 0) return {};
    // From 30 seconds on the time goes in steps of five, so 47 becomes 45 and 48 becomes 50.
    // Shorter times are rounded to the second but not below 1, so 0.3 doesn't become "0 seconds".
    const double seconds = *spawns_in >= 30 ? std::round(*spawns_in / 5) * 5 : std::max(std::round(*spawns_in), 1.0);
    return facts.say("spawns_in", fmt::arg("objective", *objective), fmt::arg("seconds", whole_number(seconds)));
}

Filling gold_rank(const TextFacts& facts, std::string_view name) {
    const auto rank = facts.param(name).as_u64();
    // The rank is looked up as a word by its digits, so a rank without an entry in the word list
    // gives nothing.
    return rank ? written(word("rank", std::to_string(*rank), facts.is_english)) : std::nullopt;
}

// Two names are enough for the ear.
Filling champion_list(const Json& keys, const TextFacts& facts) {
    std::vector<std::string> names;
    std::size_t listed = 0;
    for (const Json& key : keys.items()) {
        // Keys past the second are still counted, though not named, because the count decides
        // below whether "more" is added. Entries that aren't text don't count.
        if (!key.is_text() || ++listed > 2) continue;
        auto name = champion_display_name(*key.as_text(), facts.is_english);
        // An unknown champion among the first two gives up the whole list; skipping it would make
        // the list look complete.
        if (!name) return {};
        names.push_back(std::move(*name));
    }
    if (names.empty()) return {};
    // With four keys the result is the first two names, joined by the comma, and the words for
    // "more". With exactly two, the word for "both" joins them instead.
    if (listed > 2) return join(names, facts.say("comma")) + facts.say("more");
    return join(names, facts.say("both"));
}

Filling fast_arrivals(const TextFacts& facts, std::string_view) {
    return champion_list(facts.param("fast_arrival_keys"), facts);
}

Filling tagged(const TextFacts& facts, std::string_view) { return champion_list(facts.param("lineup_keys"), facts); }

Filling damage_type(const TextFacts& facts, std::string_view name) {
    return written(word("damage", text_of(facts.param(name)), facts.is_english));
}

// Lane and role are optional here. Without a role the victim is "one of us", and without a lane
// the place is left out, so a kill can be told with neither.
std::string kill_phrase(std::optional<std::string_view> lane, std::optional<std::string_view> role,
                        const TextFacts& facts) {
    return facts.say("just_killed",
                     fmt::arg("whom", role ? facts.say("our_role", fmt::arg("role", *role)) : facts.say("one_of_us")),
                     fmt::arg("where", lane ? facts.say("where", fmt::arg("lane", *lane)) : ""));
}

Filling enemy_last_place(const TextFacts& facts, std::string_view name) {
    const Json& seen = facts.param(name);
    const std::string_view source = text_of(seen["source"]);
    const auto lane = word("in_lane", text_of(seen["lane"]), facts.is_english);
    // The source is tried as an objective first, since those phrases need no lane.
    if (const auto objective = single_objective(source, facts.is_english))
        return facts.say("just_took", fmt::arg("objective", *objective));
    if (source == "grubs") return facts.say("just_took_grubs");
    if (source == "kill" || source == "assist")
        return kill_phrase(lane, role_label(text_of(seen["victimRole"]), facts.is_english), facts);
    // Turrets and inhibitors can't be told without their lane, unlike the kills above. A source
    // that none of the branches knows ends here too.
    if (!lane || (source != "inhib" && source != "turret")) return {};
    return facts.say(source == "turret" ? "just_took_tower" : "just_took_inhibitor", fmt::arg("lane", *lane));
}

Filling local_reason(const TextFacts& facts, std::string_view) {
    // Being outnumbered is the simpler reason and wins when both flags are set.
    if (facts.param("local_reason_few").as_bool() == true) return facts.say("outnumbered");
    if (facts.param("local_reason_odds").as_bool() == true) return facts.say("would_lose");
    return {};
}

Filling sweeper_ally(const TextFacts& facts, std::string_view) {
    return champion_display_name(text_of(facts.metric("sweeper_ally_key")), facts.is_english);
}

// The name in the table is what the text holds between braces, and it is also passed to the
// function. Functions that serve several entries, such as the one for counts, depend on it being
// the parameter's name, so renaming an entry changes what is read.
constexpr Placeholder events[] = {{"killer", champion},
                                  {"victim", champion},
                                  {"side", side},
                                  {"dragon", dragon},
                                  {"game_time", game_time},
                                  {"area", area},
                                  {"place", place},
                                  {"wave", wave},
                                  {"turrets_lost", turrets_lost},
                                  {"turret_lane", turret_lane},
                                  {"target_item", target_item},
                                  {"gold_short", gold_short},
                                  {"enemy_next_respawn", next_respawn},
                                  {"sighted_count", count},
                                  {"unseen_count", count},
                                  {"near_enemies", count},
                                  {"near_allies", count},
                                  {"teleport_count", count},
                                  {"unknown_enemies", unknown_enemies},
                                  {"sighted_area", sighted_area},
                                  {"objective_state", objective_state},
                                  {"my_gold_rank", gold_rank},
                                  {"fast_arrival_names", fast_arrivals},
                                  {"tag_names", tagged},
                                  {"damage_type", damage_type},
                                  {"enemy_last_place", enemy_last_place},
                                  {"local_reason", local_reason},
                                  {"sweeper_ally", sweeper_ally}};

}

Filling fill_events(std::string text, const TextFacts& facts) {
    return fill_placeholders(std::move(text), events, facts);
}

}
