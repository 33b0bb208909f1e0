/*
 * Turns the player list of one live sample into states that name nobody, and a map from names to
 * references. snapshot_player_states() first finds the recording player, since the others' scopes
 * follow from that player's team. Each listed player then gets a reference, which goes both into
 * the state and, through NamedPlayers, to the names the player is known by. The map can be taken
 * only after all players have been added, because a later one may show that a name is shared.
 */
#include "services/recording/decision_context/player_states.hpp"
#include <algorithm>
#include <set>
#include "base/core/json_conversions.hpp"
#include "base/core/json_fields.hpp"
#include "base/game/champion_identity.hpp"
#include "base/game/participant_match.hpp"
#include "base/game/player_champion.hpp"

namespace tarnivel::recording {

namespace {

std::string_view trimmed(const Json& value) { return trim(text_of(value)); }

// Null for an entry without a positive id, which items_of() then leaves out. A count that is
// missing or below 1 becomes 1.
Json item_entry(const Json& item) {
    const auto id = rounded_integer(first_present_key(item, {"itemID", "itemId"}));
    if (id.value_or(0) <= 0) return {};
    return Json::object({{"item_id", *id},
                         {"count", std::max<std::int64_t>(rounded_integer(item["count"]).value_or(1), 1)},
                         {"slot", rounded_integer(item["slot"])}});
}

// Either an id or a name is enough; only an entry with neither is null.
Json spell_entry(const Json& spell) {
    const std::string_view id = trimmed(first_present_key(spell, {"rawDisplayName", "id"})),
                           name = trimmed(spell["displayName"]);
    if (id.empty() && name.empty()) return {};
    return Json::object(
        {{"id", text_or_null(id)}, {"display_name", text_or_null(name)}, {"cooldown_state", "not_recorded"}});
}

// Null entries don't use up a place, so eight real items are kept even if empty ones stand between
// them.
Json items_of(const Json& player) {
    constexpr std::size_t most = 8;
    Json items = Json::array();
    for (const Json& item : player["items"].items())
        if (Json entry = item_entry(item); !entry.is_null() && std::as_const(items).size() < most)
            items.push(std::move(entry));
    return items;
}

Json spells_of(const Json& player) {
    constexpr std::size_t most = 2;
    Json spells = Json::array();
    for (const auto& [key, spell] : player["summonerSpells"].members())
        if (Json entry = spell_entry(spell); !entry.is_null() && std::as_const(spells).size() < most)
            spells.push(std::move(entry));
    return spells;
}

// As an English game writes him: a Chinese one gives champions by their titles.
std::string_view champion_of(const Json& player) {
    // If the champion can't be resolved, or has no English name, the sample's own championName is
    // used as it stands.
    const auto id = resolve_champion_id(player, {"rawChampionName", "championName"}).id;
    const auto name = id ? champion_localized_name(*id, "en-US") : std::nullopt;
    return name ? *name : trimmed(player["championName"]);
}

Json player_state(const Json& player, std::string_view scope, std::string_view team, std::string_view reference) {
    const Json& scores = player["scores"];
    return Json::object({{"player_ref", reference},
                         {"scope", scope},
                         {"champion", text_or_null(champion_of(player))},
                         {"team", team},
                         {"assigned_position", text_or_null(trimmed(player["position"]))},
                         {"level", rounded_integer(player["level"])},
                         {"is_dead", player["isDead"].as_bool()},
                         {"respawn_timer_s", json_f64_or_text(player["respawnTimer"])},
                         {"scores", Json::object({{"kills", rounded_integer(scores["kills"])},
                                                  {"deaths", rounded_integer(scores["deaths"])},
                                                  {"assists", rounded_integer(scores["assists"])},
                                                  {"creep_score", rounded_integer(scores["creepScore"])},
                                                  {"ward_score", json_f64_or_text(scores["wardScore"])}})},
                         {"items", items_of(player)},
                         {"summoner_spells", spells_of(player)}});
}

// Names that two players share stand for neither.
class NamedPlayers {
public:
    void add(const Json& player, const std::string& reference) {
        // A set, because one player often has the same name under several keys and would otherwise
        // seem to share it with himself.
        std::set<std::string> names;
        for (const char* key : {"summonerName", "riotId", "riotIdGameName", "gameName"})
            if (std::string name = identity_text(player[key]); !name.empty()) names.insert(std::move(name));
        for (const std::string& name : names)
            if (!shared_.contains(name) && !refs_.emplace(name, reference).second) {
                // Erasing alone wouldn't do: a third player of that name would be entered again as
                // if he were the only one. Keeping it in shared_ shuts the name out for good.
                refs_.erase(name);
                shared_.insert(name);
            }
    }
    ActorRefs take() { return std::move(refs_); }

private:
    ActorRefs refs_;
    std::set<std::string, std::less<>> shared_;
};

}

SnapshotPlayers snapshot_player_states(const Json& sample) {
    constexpr std::size_t most_players = 10;
    const Json& game = sample["allGameData"];
    const auto players = game["allPlayers"].items();
    const auto self = match_participant(players, game["activePlayer"]);
    // Empty if the recording player isn't found; then everybody's scope is "unknown", even where
    // teams are given.
    const std::string_view own_team = self ? team_label(text_of(players[*self]["team"])) : "";

    SnapshotPlayers found;
    NamedPlayers named;
    for (std::size_t i = 0; i < std::min(players.size(), most_players); ++i) {
        const std::string_view team = team_label(text_of(players[i]["team"]));
        // The order matters: the player is on his own team too, so "self" has to be asked first.
        // Without a match, self holds nothing and equals no index.
        const std::string_view scope = i == self           ? "self"
                                       : own_team.empty()  ? "unknown"
                                       : team == own_team  ? "team"
                                       : team == "UNKNOWN" ? "unknown"
                                                           : "opponent";
        // Reads like "opponent:ahri:7" for the seventh in the list. The place keeps two players of
        // the same champion apart, and no player name goes in.
        const std::string reference = fmt::format("{}:{}:{}", scope, semantic_token(champion_of(players[i])), i + 1);
        named.add(players[i], reference);
        found.states.push(player_state(players[i], scope, team, reference));
    }
    found.refs = named.take();
    return found;
}

}
