/*
 * Carries what the player says of his health, his mana and the dead from the question into the
 * match. add_said_state writes it to the plan under "said"; take_said_state then lays it over the
 * match and its facts, and says_he_is_weak judges by the same entry. They are joined only by the
 * keys in it, so a key has to change in all of them at once.
 */
#include "coach/questions/said_state.hpp"
#include <algorithm>
#include <ranges>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "base/game/sentences/question_sentence.hpp"
#include "coach/questions/match_facts.hpp"
#include "coach/questions/people_asked.hpp"
#include "coach/questions/said_numbers.hpp"

namespace tarnivel::coach {

namespace {

constexpr double nearly_dead = 0.2, half = 0.49;  // of a full bar

bool names_others(const Said& said) { return !players_named(said, NamedBy::role).empty(); }
// "Low hp, push or recall?" leaves out who is low, and "zed low hp, do I go?" doesn't.
bool is_about_others(const Said& said) {
    return said.one_of("him") || said.one_of("they") || said.one_of("friends said") || names_others(said);
}

void add_health(Json& state, const Said& said) {
    // A number beside somebody else's name may be that one's health, so it's dropped then.
    const bool has_others = is_about_others(said);
    const auto percent = has_others ? std::nullopt : health_percent_said(said.words),
               health = has_others ? std::nullopt : health_said(said.words);
    // At most one of the keys is set, a percentage before a number: "30%血" gives a healthShare of
    // 0.3.
    if (percent)
        state.set("healthShare", *percent / 100.0);
    else if (health)
        state.set("health", *health);
    else if (said.one_of("i am low myself") || (said.one_of("i am low") && !has_others))
        state.set("healthShare", said.one_of("half my health") ? half : nearly_dead);
}

// Whom he takes for dead: "Sylas and Nilah are dead, Baron?"
Json players_said_dead(const Said& said) {
    const Words dies{"is dead", "are dead", "s dead", "'s dead", "dead", "dies",
                     "die ",    "died",     "死了",   "死后",    "挂了", "阵亡"},
        joins{"and", "&", "和", "跟"};
    Json dead = Json::array();
    bool is_next_dead = false;
    // Goes backwards so that "dead" reaches names joined in front of it. In "Sylas and Nilah are
    // dead", Nilah is followed by "are dead", and Sylas by "and" with a dead one next, so both are
    // listed, Nilah first.
    for (const auto& word : said.sentence | std::views::reverse) {
        const Json* player = sentences::player_called(word, said.facts);
        if (!player || (*player)["self"] == Json(true)) continue;
        const std::string rest = ascii_lower(trim(said.behind(word)));
        const auto begins = [&](std::string_view phrase) { return rest.starts_with(phrase); };
        is_next_dead = std::ranges::any_of(dies, begins) || (is_next_dead && std::ranges::any_of(joins, begins));
        if (is_next_dead) dead.push((*player)["id"]);
    }
    return dead;
}

}

void add_said_state(Json& plan, const Said& said) {
    Json state = Json::object();
    add_health(state, said);
    if (said.one_of("out of mana") && !names_others(said)) state.set("hasNoMana", true);
    // Of a single enemy he may want to know whether it's so.
    const Json& known = plan;
    const bool is_about_all =
        one_of(known["family"], {"objective_fight", "push_wave"}) || one_of(known["about"], {"group", "end"});
    if (Json dead = is_about_all ? players_said_dead(said) : Json(); dead.size() > 0) {
        state.set("dead", std::move(dead));
        plan.erase("isAboutOtherTime");
    }
    if (state.size() > 0) plan.set("said", std::move(state));
}

void take_said_state(const Json& plan, LiveMatch& match, Json& match_facts) {
    constexpr double usual_death = 30;  // seconds
    const Json& state = plan["said"];
    OwnState& own = match.own;
    const auto health = state["health"].as_f64(), share = state["healthShare"].as_f64();
    if (own.max_health && (health || share)) {
        // A number comes before a share, and neither goes beyond the full bar: 0.2 of 1500 is 300,
        // while 300 said with a bar of 250 becomes 250. Without a known maximum nothing is
        // changed.
        own.health = std::min(health ? *health : *own.max_health * *share, *own.max_health);
        match_facts.member("selfStats").set("health", own.health);
    }
    if (state["hasNoMana"] == Json(true)) own.resource = 0;
    for (const Json& id : state["dead"].items())
        for (LivePlayer& player : match.players)
            if (player.dead != true && Json(player_id(player)) == id) {
                // One whom the game already has as dead is passed over and keeps his own time.
                player.dead = true;
                player.respawns_in = usual_death;
            }
}

bool says_he_is_weak(const Json& plan, const LiveMatch& match) {
    const Json& state = plan["said"];
    // No share counts as a full bar, so a bare "300 hp" doesn't make him weak here.
    return state["healthShare"].as_f64().value_or(1) <= nearly_dead ||
           (state["hasNoMana"] == Json(true) && match.own.resource_type == "MANA");
}

}
