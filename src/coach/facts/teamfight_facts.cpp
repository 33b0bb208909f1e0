/*
 * Turns the remembered state of a match into JSON facts about items, buffs and skills, and into a
 * smaller reference about the lane opponent. Each build makes a short-lived TeamfightFacts, whose
 * constructor settles how far the state can be believed: same game, fresh, complete. The private
 * methods read those flags and put null or "unknown" where they don't hold. Player facts come
 * first, then the team and lane comparisons, which read the gold back out of that JSON. The
 * reference is built from the finished facts and is the one that writes to the state: when it was
 * last built, and what the starter part remembers.
 */
#include "coach/facts/teamfight_facts.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_conversions.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "coach/context/game_key.hpp"
#include "coach/context/lane_authority.hpp"
#include "coach/facts/item_prices.hpp"
#include "coach/facts/own_skill_upgrade.hpp"
#include "coach/facts/skills.hpp"

namespace tarnivel::coach {

namespace {

// Decides both "fresh" and "expiresAtMs", so the two agree: a state taken in at 10000 ms is fresh
// up to and including 13000.
constexpr std::uint64_t fresh_for_ms = 3000;
const Json nobody;

// Null when nobody has the role, or two do
const Json& only_player_with_role(const Json& players, std::string_view role) {
    // Static because a reference is returned. A reference to a player that was found points into
    // the given JSON and is good only as long as that lives.
    static const Json none;
    const Json* found = nullptr;
    for (const Json& player : players.items()) {
        if (player["role"].as_text() != role) continue;
        if (found) return none;
        found = &player;
    }
    return found ? *found : none;
}

// Keeps a reference to the state, so it must not outlive it or be kept across an update.
class TeamfightFacts {
public:
    TeamfightFacts(const TeamfightFactsState& state, std::string_view game_id, std::uint64_t now_ms)
        : state_(state), is_same_game_(game_id == state.game_id), time_(state.last_game_time.value_or(0)) {
        // A state from a later moment than now isn't fresh either, nor is one that was never
        // updated, whose time is 0.
        is_fresh_ = is_same_game_ && !game_id.empty() && state.updated_at_ms > 0 && state.updated_at_ms <= now_ms &&
                    now_ms - state.updated_at_ms <= fresh_for_ms;
        // Completeness includes freshness. Gold, buff states and haste all hang on this one flag,
        // so they drop out together once the state is older than three seconds.
        is_complete_ = is_fresh_ && state.match.own_team != Team::unknown && has_complete_roster(state.match);
        prices_ = item_prices_of(state.match);
        // Haste is taken as known only with the prices of the embedded catalog, and only when
        // these have the same version as the skill catalog. With other prices the gold is still
        // counted, but the cooldown estimates are told that haste isn't known.
        knows_haste_ = is_complete_ && prices_ && prices_ == embedded_item_price_catalog() &&
                       prices_->version == skill_catalog_version();
    }

    bool is_fresh() const { return is_fresh_; }

    Json equipment() const {
        Json teams = Json::object({{"ally", side(true)}, {"enemy", side(false)}});
        // Lanes and totals are read out of teams, so both must be worked out before teams is moved
        // into the result below.
        const Json lanes = lane_rows(teams["ally"]["players"], teams["enemy"]["players"]);
        Json compared = comparison(teams["ally"]["totalGold"], teams["enemy"]["totalGold"], GoldOf::team);
        compared.set("teams", std::move(teams));
        compared.set("lane", lanes);
        compared.set("priceVersion", prices_ ? Json(prices_->version) : Json());
        compared.set("pricesVerified", prices_ != nullptr);
        compared.set("metric", "current_inventory_total_gold");
        return compared;
    }

private:
    // Players are listed as soon as the game is the same, even if the state is stale; only the
    // gold needs the complete roster. A state of another game gives an empty list rather than the
    // wrong players.
    Json side(bool is_ally) const {
        constexpr std::size_t most_players = 5;
        const Team own_team = state_.match.own_team, team = is_ally ? own_team : other_team(own_team);
        Json players = Json::array();
        for (const LivePlayer& player : state_.match.of(team))
            if (is_same_game_ && players.size() < most_players) players.push(player_facts(player));
        return Json::object({{"totalGold", is_complete_ ? Json(team_items_worth(prices_, state_.match, team)) : Json()},
                             {"players", std::move(players)},
                             {"completeRoster", is_complete_}});
    }

    // Takes part in the comparisons too: lane_rows finds players again by the "role" and
    // "inventoryGold" written here, so these names must stay the same in both places.
    Json player_facts(const LivePlayer& player) const {
        const LiveMatch& match = state_.match;
        return Json::object(
            {{"champion", player.champion_name},
             {"role", player.role == MatchRole::unknown ? Json() : Json(match_role_label(player.role))},
             {"alive", player.dead ? Json(!*player.dead) : Json()},
             {"inventoryGold", is_complete_ ? Json(items_worth(prices_, player)) : Json()},
             {"buffs", Json::array({buff(player, "baron"), buff(player, "elder")})},
             {"recentEquipmentChange", inventory_change_json(state_.inventory_changes, player, time_, is_complete_)},
             {"skillEstimates", estimate_skill_cooldowns(player, match, knows_haste_)}});
    }

    Json buff(const LivePlayer& player, std::string_view objective) const {
        const auto taken = state_.objective_buffs.find({objective, player.team});
        const ObjectiveBuffEntry* entry = taken == state_.objective_buffs.end() ? nullptr : &taken->second;
        const std::string_view status = buff_status(player, entry);
        Json left, until;
        if (status == "held") {
            // Rounded up, so a buff that is still held never shows 0: one that expires at 1380 has
            // 179.6 seconds left at 1200.4 and shows 180.
            left = rounded_i64(std::ceil(entry->expires_at - time_));
            until = entry->expires_at;
        }
        return Json::object({{"kind", objective},
                             {"status", status},
                             {"remainingSeconds", std::move(left)},
                             {"expiresAtGameTime", std::move(until)},
                             {"eventTime", entry ? Json(entry->event_time) : Json()}});
    }

    // The order of the checks matters. Without events a missing entry proves nothing, so that is
    // "unknown" before it can be "unconfirmed". Expiry comes before the holder's own status, so
    // after that moment even "lost_on_death" reads "expired".
    std::string_view buff_status(const LivePlayer& player, const ObjectiveBuffEntry* entry) const {
        if (!is_complete_ || !state_.match.tells_events || !player.dead) return "unknown";
        if (!entry) return "unconfirmed";
        if (time_ >= entry->expires_at) return "expired";
        const auto holder = entry->holders.find(player.place);
        return holder == entry->holders.end() ? "unknown" : holder->second;
    }

    // The difference is ally minus enemy, so above zero the own team leads. One unknown sum makes
    // both fields null instead of counting as 0.
    static Json comparison(const Json& ally_gold, const Json& enemy_gold, GoldOf level) {
        const auto ally = ally_gold.as_i64(), enemy = enemy_gold.as_i64();
        if (!ally || !enemy) return Json::object({{"difference", nullptr}, {"comparison", nullptr}});
        return Json::object(
            {{"difference", *ally - *enemy}, {"comparison", gold_comparison_label(*ally - *enemy, level)}});
    }

    // Gives a row for each canonical role, also where a player is missing or two share the role;
    // such a row has null for its difference and comparison.
    static Json lane_rows(const Json& allies, const Json& enemies) {
        Json rows = Json::array();
        for (std::string_view role : CANONICAL_ROLES) {
            Json& row = rows.push(comparison(only_player_with_role(allies, role)["inventoryGold"],
                                             only_player_with_role(enemies, role)["inventoryGold"], GoldOf::lane));
            row.set("role", role);
        }
        return rows;
    }

    const TeamfightFactsState& state_;
    bool is_same_game_;
    double time_;
    bool is_fresh_ = false, is_complete_ = false, knows_haste_ = false;
    ItemPrices prices_;
};

}

// Works without a usable state as well: the shape stays the same and "fresh" is false. The three
// flags at the end are fixed and don't depend on the facts.
Json build_teamfight_facts(const TeamfightFactsState& state, std::string_view game_id, std::string_view episode_id,
                           std::uint64_t now_ms) {
    const TeamfightFacts facts(state, game_id, now_ms);
    return Json::object({{"schemaVersion", "teamfight_facts_v1"},
                         {"gameId", game_id},
                         {"episodeId", episode_id},
                         {"gameTime", state.last_game_time},
                         {"observedAtMs", state.updated_at_ms},
                         {"expiresAtMs", state.updated_at_ms + fresh_for_ms},
                         {"fresh", facts.is_fresh()},
                         {"equipment", facts.equipment()},
                         {"grantsActionPermission", false},
                         {"taskProgressEligible", false},
                         {"automaticSpeech", false}});
}

// Works on its own copy. The "expiresAtGameTime" of a buff stays in, since it is fixed when the
// objective falls, while "remainingSeconds" counts down and would make each snapshot look new.
Json teamfight_facts_comparison_json(Json facts) {
    if (!facts.is_object()) return facts;
    for (const char* moving : {"gameTime", "observedAtMs", "expiresAtMs"}) facts.erase(moving);
    for (const char* side : {"ally", "enemy"}) {
        // The shape is tested before member() opens it for changes, so facts without players pass
        // through without those steps.
        if (!facts["equipment"]["teams"][side]["players"].is_array()) continue;
        for (Json& player : facts.member("equipment").member("teams").member(side).member("players").items()) {
            if (player["recentEquipmentChange"].is_object())
                player.member("recentEquipmentChange").erase("secondsSinceChange");
            if (player["buffs"].is_array())
                for (Json& buff : player.member("buffs").items())
                    if (buff.is_object()) buff.erase("remainingSeconds");
        }
    }
    return facts;
}

std::string_view gold_comparison_label(std::int64_t difference, GoldOf level) {
    // Both limits still belong to the smaller label. For a team 1000 is "even", 1001 and 3000 are
    // "slight_ahead" and 3001 is "ahead"; for a lane 499 is "even", 500 and 1500 are slight, and
    // -1501 is "behind".
    const std::int64_t even_to = level == GoldOf::team ? 1000 : 499, slight_to = level == GoldOf::team ? 3000 : 1500;
    const std::int64_t lead = std::abs(difference);
    if (lead <= even_to) return "even";
    if (lead <= slight_to) return difference > 0 ? "slight_ahead" : "slight_behind";
    return difference > 0 ? "ahead" : "behind";
}

Json build_coach_reference(TeamfightFactsState& state, std::string_view game_id, std::string_view role,
                           std::uint64_t now_ms, const Json& opening) {
    constexpr std::uint64_t between_ms = 1000;
    constexpr double shown_from = 35;  // seconds
    if (!state.last_game_time || state.updated_at_ms == 0 ||
        (state.reference_built_at_ms != 0 && !has_passed(state.reference_built_at_ms, now_ms, between_ms)))
        return {};
    // Set only when a reference is really built. If refused calls set it too, a caller asking more
    // than once a second would push the next one back again and again.
    state.reference_built_at_ms = now_ms;

    const Json facts = build_teamfight_facts(state, game_id, "reference", now_ms);
    const Json& enemies = facts["equipment"]["teams"]["enemy"];
    // Refers into facts, which therefore has to live until the reference is finished. Without a
    // complete enemy roster nobody is picked, because the player found for the role might not be
    // the only one.
    const Json& opponent =
        enemies["completeRoster"].as_bool() == true ? only_player_with_role(enemies["players"], role) : nobody;
    // Only decides whether to show it. At 34 seconds the champion and the estimates are already
    // filled in, but "show" is false.
    const bool is_shown = facts["fresh"].as_bool() == true && names_a_game(game_id) &&
                          *state.last_game_time >= shown_from && !opponent.is_null();
    Json reference = Json::object({{"schemaVersion", "coach_reference_v1"},
                                   {"gameId", game_id},
                                   {"role", role},
                                   {"gameTime", state.last_game_time},
                                   {"observedAtMs", state.updated_at_ms},
                                   {"expiresAtMs", facts["expiresAtMs"]},
                                   {"fresh", facts["fresh"]},
                                   {"show", is_shown},
                                   {"champion", opponent["champion"]},
                                   {"skillEstimates", opponent["skillEstimates"]},
                                   {"automaticSpeech", false},
                                   {"grantsActionPermission", false}});
    const Json version = text_or_null(state.match.version);
    // Both calls read the reference as filled so far, so the fields above must be set first; the
    // skill upgrade is also handed the starter.
    reference.set("starter", starter_reference(state.starter, reference, opening, version));
    reference.set("ownSkillUpgrade", own_skill_upgrade(reference, state.match, opening, version));
    return reference;
}

}
