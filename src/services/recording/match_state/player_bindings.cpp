/*
 * Ties the players of a snapshot to participant ids in two passes. The first goes by name against
 * the roster; the second, by side and champion, runs only for players still without an id, and
 * only once the local player is known by name to be the focus and his side is known. The ids stay
 * parallel to match.players, with an empty optional for a player who couldn't be tied.
 * teammate_hud uses the same ids to get from a position on the screen to a roster entry and its
 * champion.
 */
#include "services/recording/match_state/player_bindings.hpp"
#include <algorithm>
#include <ranges>
#include "base/core/json_fields.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/participant_match.hpp"
#include "services/recording/match_state/sample_readers.hpp"

namespace tarnivel::recording {

namespace {

std::size_t roster_entries_of(std::span<const Json> roster, std::int64_t id) {
    return static_cast<std::size_t>(
        std::ranges::count_if(roster, [&](const Json& entry) { return sample_participant_id(entry) == id; }));
}

std::optional<std::int64_t> id_by_name(std::span<const Json> roster, const Json& player) {
    const auto place = match_participant(roster, player);
    const auto id = place ? sample_participant_id(roster[*place]) : std::nullopt;
    // An id that stands twice in the roster identifies nobody, so even a match by name is dropped.
    return id && roster_entries_of(roster, *id) == 1 ? id : std::nullopt;
}

// "game_character_displayname_Ahri" or "character_Ahri_name"; empty for a text of another form
std::string champion_played(const Json& player) {
    constexpr std::string_view shown = "game_character_displayname_", plain = "character_", end = "_name";
    const std::string name = ascii_lower(text_of(player["rawChampionName"]));
    if (name.starts_with(shown)) return name.substr(shown.size());
    // The length check is for texts where both ends share the underscore: "character_name" has 14
    // characters, the two parts together 15. Without it the length below would wrap around and
    // "name" would pass for a champion.
    if (!name.starts_with(plain) || !name.ends_with(end) || name.size() < plain.size() + end.size()) return {};
    return name.substr(plain.size(), name.size() - plain.size() - end.size());
}

// Ties a player without a name to the one participant who plays his champion on his side.
class SideBinding {
public:
    SideBinding(const RecordedPlayers& match, const ParticipantIds& by_name) : match_(match), by_name_(by_name) {}

    std::optional<std::int64_t> of(const Json& player) const {
        const std::string_view team = text_of(player["team"]);
        const std::string champion = champion_played(player), riot_id = identity_text(player["riotId"]);
        // Players with a puuid are left to the binding by name.
        if (!is_side(team) || champion.empty() || !text_of(player["puuid"]).empty()) return {};
        // A Riot ID that stands in the roster means there was a name to go by and it didn't settle
        // the matter; side and champion mustn't overrule that.
        if (!riot_id.empty() && std::ranges::any_of(match_.roster, [&](const Json& entry) {
                return identity_text(entry["riotId"]) == riot_id;
            }))
            return {};

        // The snapshot names sides absolutely, the roster relative to the focus. This translation
        // holds because bind_players comes here only when the active player is the focus.
        const std::string_view side = team == match_.active_team() ? "ALLY" : "ENEMY";
        auto fitting = match_.roster | std::views::filter([&](const Json& entry) {
                           return text_of(entry["team"]) == side && ascii_equal(text_of(entry["champion"]), champion);
                       });
        if (std::ranges::distance(fitting) != 1) return {};
        const auto id = sample_participant_id(fitting.front());
        // The player counts himself, so 1 means that nobody else on his team plays the champion.
        const auto same_champion = std::ranges::count_if(match_.players, [&](const Json& other) {
            return text_of(other["team"]) == team && champion_played(other) == champion;
        });
        // The id must not be the focus's, nor already given by name, nor stand twice in the
        // roster.
        const bool is_free = id && id != match_.focus && std::ranges::find(by_name_, id) == by_name_.end() &&
                             roster_entries_of(match_.roster, *id) == 1;
        return is_free && same_champion == 1 ? id : std::nullopt;
    }

private:
    const RecordedPlayers& match_;
    const ParticipantIds& by_name_;
};

// The roster's entry of the one other player in this position; none when that can't be told
const Json* teammate_in(std::string_view position, const RecordedPlayers& match, const ParticipantIds& ids) {
    if (position.empty() || match.active_team().empty()) return nullptr;
    std::optional<std::size_t> found;
    for (std::size_t i = 0; i < match.players.size(); ++i) {
        const Json& player = match.players[i];
        if (text_of(player["team"]) != match.active_team() ||
            canonical_team_position(text_of(player["position"])) != position)
            continue;
        // The optional tests whether there was an earlier find, not its value, so place 0 counts
        // too. A second player in the position makes it ambiguous.
        if (std::exchange(found, i)) return nullptr;
    }
    // The local player is no teammate of his own, and an id that is missing or shared leads to no
    // certain roster entry.
    if (!found || found == match.active || !ids[*found] || std::ranges::count(ids, ids[*found]) != 1) return nullptr;
    const auto entry = std::ranges::find_if(
        match.roster, [&](const Json& each) { return sample_participant_id(each) == ids[*found]; });
    return entry == match.roster.end() ? nullptr : &*entry;
}

}

std::string_view RecordedPlayers::active_team() const {
    const std::string_view team = active ? text_of(players[*active]["team"]) : "";
    return is_side(team) ? team : "";
}

ParticipantIds bind_players(const RecordedPlayers& match) {
    ParticipantIds ids;
    for (const Json& player : match.players) ids.push_back(id_by_name(match.roster, player));
    // Without a confirmed focus, ALLY and ENEMY can't be mapped to the snapshot's teams, so the
    // ids by name are all there is.
    if (!match.focus_is_active(ids) || match.active_team().empty()) return ids;

    // A copy, because the loop writes to ids while SideBinding looks up which ids names have
    // taken; thus the result doesn't depend on the order of the players.
    const ParticipantIds by_name = ids;
    const SideBinding by_side(match, by_name);
    for (std::size_t i = 0; i < ids.size(); ++i)
        if (!ids[i]) ids[i] = by_side.of(match.players[i]);
    return ids;
}

Json teammate_hud(const Json& ally_states, const RecordedPlayers& match, const ParticipantIds& ids) {
    constexpr std::size_t most_allies = 4;
    Json entries = Json::array();
    for (const auto& [position, state] : ally_states.members()) {
        if (std::as_const(entries).size() == most_allies) break;
        const Json* teammate = teammate_in(canonical_team_position(position), match, ids);
        auto champion = sample_token(state["champion"]);
        // What the screen showed goes first; the roster only fills in a champion that wasn't read.
        if (!champion && teammate) champion = sample_token((*teammate)["champion"]);
        Json entry =
            Json::object({{"champion", champion},
                          {"confidence", sample_unit_ratio(state["confidence"])},
                          {"health_ratio", sample_unit_ratio(first_present_key(state, {"health_pct", "healthPct"}))},
                          {"ultimate_ready", first_present_key(state, {"ultimate_ready", "ultimateReady"}).as_bool()}});
        if (const auto resource = sample_unit_ratio(first_present_key(state, {"resource_pct", "resourcePct"})))
            entry.set("resource_ratio", *resource);
        entries.push(std::move(entry));
    }
    return entries;
}

}
