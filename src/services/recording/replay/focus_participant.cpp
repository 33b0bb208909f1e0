/*
 * Works out which participant number in the official detail belongs to the recorded player, going
 * from strong evidence to weak. The detail's identities are compared with the sample's PUUID, then
 * by "name#tag", then by name alone. If none of these fits anybody, the active player is looked up
 * in the sample's own roster, and that entry's team and champion are sought among the
 * participants. A tie ends the search just as a hit does, so weaker evidence can't overrule it.
 */
#include "services/recording/replay/focus_participant.hpp"
#include <algorithm>
#include <functional>
#include <string>
#include <vector>
#include "base/core/json_fields.hpp"
#include "base/game/champion_identity.hpp"
#include "services/recording/replay/official_truth.hpp"

namespace tarnivel::recording {

namespace {

using Names = std::vector<std::string>;

struct IdentityKeys {
    Names full;  // "name#tag" in lower case
    Names names;
};

void add_distinct(Names& names, std::string name) {
    if (std::ranges::find(names, name) == names.end()) names.push_back(std::move(name));
}

// A field may hold a whole "Foo # EUW", which gives the full key "foo#euw" and the name "foo", or
// just "Foo", which gives a name and no full key.
IdentityKeys player_identity_keys(const Json& player) {
    IdentityKeys keys;
    const auto add_full = [&](std::string_view name, std::string_view tag) {
        if (!name.empty() && !tag.empty()) add_distinct(keys.full, ascii_lower(fmt::format("{}#{}", name, tag)));
    };
    for (const char* key : {"riotId", "summonerName", "gameName", "riotIdGameName"}) {
        const std::string_view text = trim(text_of(player[key]));
        const std::size_t sign = text.find('#');
        const std::string_view name = trim(text.substr(0, sign)),
                               tag = sign == std::string_view::npos ? "" : trim(text.substr(sign + 1));
        add_full(name, tag);
        // With one half missing, as in "Foo#", the text is kept as it stands, sign included.
        const std::string_view alone = name.empty() || tag.empty() ? text : name;
        if (!alone.empty()) add_distinct(keys.names, ascii_lower(alone));
    }
    const Json *name = first_member(player, {"gameName", "riotIdGameName"}),
               *tag = first_member(player, {"tagLine", "riotIdTagLine"});
    if (name && tag) add_full(trim(text_of(*name)), trim(text_of(*tag)));
    return keys;
}

// Empty lists share nothing, so a player without names fits nobody.
bool share_a_name(const Names& a, const Names& b) { return std::ranges::find_first_of(a, b) != a.end(); }

// The only one that passes the test
struct Search {
    // Points into the list that was searched, which must outlive it.
    const Json* found = nullptr;
    bool is_ambiguous = false;
    bool is_decided() const { return found || is_ambiguous; }
};
Search find_only(const Json& list, const std::function<bool(const Json&)>& test) {
    Search search;
    for (const Json& entry : list.items()) {
        if (!test(entry)) continue;
        if (search.found) return {nullptr, true};
        search.found = &entry;
    }
    return search;
}

std::optional<std::uint64_t> participant_of(const Json& entry) {
    return participant_id_in_range(entry["participantId"]);
}

Search find_identity(const Json& identities, const Json& sample) {
    const std::string_view puuid = trim(text_of(sample.at_pointer("/replayContext/lcu/matchContext/focus/puuid")));
    const auto find = [&](const auto& test) {
        // Identities without a usable number are passed over before they count, so they can't
        // cause a tie.
        return find_only(identities,
                         [&](const Json& identity) { return participant_of(identity) && test(identity["player"]); });
    };
    // An empty PUUID would equal that of every identity that lacks one.
    if (!puuid.empty()) {
        const Search search =
            find([&](const Json& player) { return ascii_equal(trim(text_of(player["puuid"])), puuid); });
        if (search.is_decided()) return search;
    }
    const IdentityKeys own = player_identity_keys(sample.at_pointer("/allGameData/activePlayer"));
    // Full names go first: "foo#euw" and "foo#na1" differ there, but would tie as "foo".
    for (const auto keys : {&IdentityKeys::full, &IdentityKeys::names}) {
        const Search search =
            find([&](const Json& player) { return share_a_name(player_identity_keys(player).*keys, own.*keys); });
        if (search.is_decided()) return search;
    }
    return {};
}

const Json* find_in_roster(const Json& game) {
    const IdentityKeys own = player_identity_keys(game["activePlayer"]);
    for (const auto keys : {&IdentityKeys::full, &IdentityKeys::names}) {
        const Search search = find_only(game["allPlayers"], [&](const Json& player) {
            return share_a_name(player_identity_keys(player).*keys, own.*keys);
        });
        // A tie gives null here, the same as no hit.
        if (search.is_decided()) return search.found;
    }
    return nullptr;
}

std::string champion_of(const Json& player) {
    const auto raw = player["rawChampionName"].as_text();
    // What follows the last underscore counts. Without one, rfind gives npos, and adding 1 wraps
    // to 0, which keeps the whole text.
    const std::string_view name = raw ? raw->substr(raw->rfind('_') + 1) : text_of(player["championName"]);
    return ascii_lower(strip_non_alphanumeric(name));
}

// By team and champion
Search find_by_champion(const Json& participants, const Json& player) {
    const std::string_view side = text_of(player["team"]);
    // 0 stands for an unknown side, and ends the search below.
    const std::uint64_t team = side == "ORDER" ? 100 : side == "CHAOS" ? 200 : 0;
    const std::string champion = champion_of(player);
    if (!team || champion.empty()) return {};
    return find_only(participants, [&](const Json& participant) {
        return lenient_u64(participant["teamId"]) == team &&
               ascii_lower(strip_non_alphanumeric(text_of(own_or_in_stats(participant, "championName")))) == champion;
    });
}

}

std::optional<std::uint64_t> resolve_focus_participant_id(const Json& detail, const Json& sample) {
    Search search = find_identity(detail["participantIdentities"], sample);
    if (!search.is_decided())
        if (const Json* player = find_in_roster(sample["allGameData"]))
            search = find_by_champion(detail["participants"], *player);
    return search.found ? participant_of(*search.found) : std::nullopt;
}

}
