/*
 * Finds the entry of a match's player list that a description belongs to. find_player_entry scores
 * the names first, and when no entry scores at all it compares champion, team, runes and level. In
 * both stages a tie yields no entry rather than a guess. The two functions for the active player
 * run this search over the snapshot and differ in what they give back when it fails. What they
 * return points into the data passed in and must not outlive it.
 */
#include "base/game/player_lookup.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/champion_identity.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_champion.hpp"

namespace tarnivel {

namespace {

// Brings two vocabularies to one: "blue" and "order" both give "ORDER". Other texts give an empty
// side, which callers take as unknown and not as a mismatch.
std::string_view side_of(const Json& value) {
    const std::string_view text = trim(value.as_text().value_or(""));
    if (ascii_equal(text, "order") || ascii_equal(text, "blue")) return "ORDER";
    if (ascii_equal(text, "chaos") || ascii_equal(text, "red")) return "CHAOS";
    return {};
}

// Each ability is looked up by its id and by its display name. Keys that the index lacks, or holds
// without a champion, say nothing; two different champions end the search as a conflict without an
// id.
ResolvedChampion champion_from_abilities(const Json& abilities, Keys slots) {
    ResolvedChampion champion;
    for (std::string_view slot : slots) {
        const std::string_view id = abilities[slot]["id"].as_text().value_or("");
        const std::string_view name = abilities[slot]["displayName"].as_text().value_or("");
        for (const std::string& key :
             {"id:" + ascii_lower(strip_non_alphanumeric(id)), "name:" + normalize_champion_name_key(name)}) {
            const auto found = champion_ability_index().find(key);
            if (found == champion_ability_index().end() || !found->second) continue;
            if (champion.id && champion.id != found->second) return {.conflict = true};
            champion.id = found->second;
        }
    }
    return champion;
}

std::string_view champion_of_description(const Json& player, const Json& context) {
    if (std::string_view name = champion_name_of_player(player); is_truthy_text(name)) return name;

    ResolvedChampion champion = champion_from_abilities(player["abilities"], {"Passive", "P", "Q", "W", "E"});
    // R is asked last and alone, so it can't contradict a champion that the other abilities agree
    // on, nor settle a conflict among them.
    if (!champion.id && !champion.conflict) champion = champion_from_abilities(player["abilities"], {"R"});
    if (champion.id)
        if (auto key = champion_key_by_id(*champion.id)) return *key;

    // The description itself told nothing usable, so the context speaks for it, its own hero
    // before the focus.
    for (const Json* known : {&context["myHero"], &context["matchContext"]["focus"]}) {
        const auto text = known->as_text();
        const std::string_view name =
            text ? canonical_champion_key(*text).value_or(trim(*text)) : champion_name_of_player(*known);
        if (is_truthy_text(name)) return name;
    }
    return {};
}

// The best score goes back to the caller along with the entry, so that a tie (null, but a score
// above 0) can be told from no match at all (null and 0). Scores 2, 2 give null; scores 2, 2, 3
// give the third entry, since a higher score lifts the tie.
const Json* entry_with_same_names(const Json& player, std::span<const Json> entries, int& best) {
    const Json* found = nullptr;
    for (const Json& entry : entries) {
        const int score = player_identity_score(player, entry);
        if (score == 0 || score < best) continue;
        found = score > best ? &entry : nullptr;
        best = score;
    }
    return found;
}

// A value missing on either side is no difference.
bool differ(const std::optional<std::uint64_t>& a, const std::optional<std::uint64_t>& b) { return a && b && *a != *b; }

const Json& runes_of(const Json& player) {
    const Json* runes = first_member(player, {"fullRunes", "runes"});
    return runes ? *runes : player["runes"];
}

// Whether a candidate plays this champion, in this team if one is given, and nothing else about it speaks against being
// the reference player.
bool player_matches_target(const Json& reference, std::string_view champion, std::string_view team,
                           const Json& candidate) {
    // Different full names score 0 in the search by names, which leads here; without this test two
    // different people on the same champion could be matched.
    const auto reference_name = riot_id_parts(reference), candidate_name = riot_id_parts(candidate);
    if (reference_name && candidate_name && !text_eq_ignore_case(*reference_name, *candidate_name)) return false;

    std::string_view played = champion_name_of_player(candidate);
    if (played.empty()) played = first_nonempty_text(candidate, {"championName", "championKey"});
    if (!text_eq_ignore_case(played, champion)) return false;
    if (!team.empty() && !ascii_equal(candidate["team"].as_text().value_or(""), team)) return false;

    const PlayerRuneIds a = player_rune_summary(runes_of(reference)), b = player_rune_summary(runes_of(candidate));
    if (differ(a.keystone, b.keystone) || differ(a.primary_tree, b.primary_tree) ||
        differ(a.secondary_tree, b.secondary_tree))
        return false;
    const std::int64_t reference_level = reference["level"].as_i64().value_or(0);
    const std::int64_t level = candidate["level"].as_i64().value_or(0);
    // A level that is missing or 0 is unknown and rules nobody out.
    return reference_level <= 0 || level <= 0 || reference_level == level;
}

const Json* entry_with_same_champion(const Json& player, std::span<const Json> entries, const Json& context) {
    const std::string_view own = side_of(player["team"]), known = side_of(context["mapSide"]);
    // When the description and the context name opposite sides, the context can't be trusted to
    // speak of this player, so no entry is returned.
    if (!own.empty() && !known.empty() && own != known) return nullptr;
    const std::string_view champion = champion_of_description(player, context);
    if (champion.empty()) return nullptr;

    const Json* found = nullptr;
    for (const Json& entry : entries) {
        // The description's own side goes before the context's. With neither known, both teams are
        // searched, and a champion played on both sides ends as a tie.
        if (!player_matches_target(player, champion, own.empty() ? known : own, entry)) continue;
        if (found) return nullptr;
        found = &entry;
    }
    return found;
}

}

// Two empty texts don't count as equal, or players who both lack a name would match each other.
bool text_eq_ignore_case(std::string_view a, std::string_view b) {
    a = trim(a);
    return !a.empty() && ascii_equal(a, trim(b));
}

std::optional<std::string> riot_id_parts(const Json& player) {
    const std::string_view whole = first_nonempty_text(player, {"riotId"});
    const std::size_t mark = whole.find('#');
    // The whole id counts when there is text on both sides of the first '#'. Something like
    // "Nova#" falls through to the separate name and tag, which must both be there.
    if (mark != std::string_view::npos && !trim(whole.substr(0, mark)).empty() && !trim(whole.substr(mark + 1)).empty())
        return std::string(whole);
    const std::string_view name = first_nonempty_text(player, {"riotIdGameName"});
    const std::string_view tag = first_nonempty_text(player, {"riotIdTagLine"});
    if (name.empty() || tag.empty()) return {};
    return std::string(name) + "#" + std::string(tag);
}

std::string riot_id_game_name(std::string_view riot_id) { return to_lower(trim(riot_id.substr(0, riot_id.find('#')))); }

int player_identity_score(const Json& a, const Json& b) {
    const auto full_a = riot_id_parts(a), full_b = riot_id_parts(b);
    // Two full names settle it either way: with different tags they are different players, even if
    // the summoner names agree.
    if (full_a && full_b) return text_eq_ignore_case(*full_a, *full_b) ? 3 : 0;
    auto same = [&](Keys keys) {
        return text_eq_ignore_case(first_nonempty_text(a, keys), first_nonempty_text(b, keys));
    };
    if (same({"summonerName"})) return 2;
    // The first name present on each side is compared, so a summoner name can meet the other's
    // game name: "Nova" under summonerName against "nova" under riotIdGameName scores 1.
    return same({"summonerName", "riotIdGameName"}) ? 1 : 0;
}

PlayerRuneIds player_rune_summary(const Json& runes) {
    auto id = [&](std::string_view slot) -> std::optional<std::uint64_t> {
        const Json& rune = runes[slot];
        // A rune may be an object with an id or the bare number. 0 stands for no rune, so differ
        // passes over it.
        const auto value = (rune.contains("id") ? rune["id"] : rune).as_u64();
        return value.value_or(0) > 0 ? value : std::nullopt;
    };
    return {id("keystone"), id("primaryRuneTree"), id("secondaryRuneTree")};
}

const Json* find_player_entry(const Json& player, std::span<const Json> entries, const Json& context) {
    int best = 0;
    const Json* found = entry_with_same_names(player, entries, best);
    // A tie between names returns null here and isn't broken by champion: the names did match,
    // just not one entry alone.
    return best > 0 ? found : entry_with_same_champion(player, entries, context);
}

const Json& active_player_json(const Json& snapshot, const Json& context) {
    const Json& active = snapshot["activePlayer"];
    if (active.is_null()) return active;
    const Json* entry = find_player_entry(active, snapshot_all_players(snapshot), context);
    return entry ? *entry : active;
}

const Json* active_player_roster_entry_by(const Json& snapshot, const Json& context) {
    const Json* active = snapshot.find("activePlayer");
    if (!active || !snapshot["allPlayers"].is_array()) return nullptr;
    if (const Json* entry = find_player_entry(*active, snapshot_all_players(snapshot), context)) return entry;
    // The active player stands in for a missing entry if he carries a team himself, since callers
    // rely on it.
    return (*active)["team"].is_text() ? active : nullptr;
}

}
