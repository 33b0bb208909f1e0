/*
 * Finds a player from one document in the roster of another, where the two may know him by
 * different names. It tries the kinds of identity from the strongest to the weakest and compares
 * them in one normal form. A single hit counts only after the stronger identities have been
 * checked against it, because a wrong player is worse than none.
 */
#include "base/game/participant_match.hpp"
#include <algorithm>
#include <string>
#include <vector>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"

namespace tarnivel {

namespace {

std::string identity_of(const Json& player, std::string_view key) { return identity_text(player[key]); }

std::vector<std::string> identities_of(const Json& player, Keys keys) {
    std::vector<std::string> names;
    for (const std::string_view key : keys)
        if (std::string name = identity_of(player, key); !name.empty()) names.push_back(std::move(name));
    return names;
}

// A name that fits says nothing when the puuid or the Riot id is another's.
bool contradicts(std::span<const Json> roster, const Json& player, std::size_t found) {
    // Two ways to contradict: the entry found has another identity of this kind, or a different
    // entry has the player's own. An identity missing on either side proves nothing.
    for (const char* key : {"puuid", "riotId"}) {
        const std::string own = identity_of(player, key);
        if (own.empty()) continue;
        for (std::size_t i = 0; i < roster.size(); ++i) {
            const std::string name = identity_of(roster[i], key);
            if (i == found ? !name.empty() && name != own : name == own) return true;
        }
    }
    return false;
}

}

std::string identity_text(const Json& value) {
    std::string name = to_lower(trim(text_of(value)));
    std::erase(name, ' ');
    return name;
}

std::optional<std::size_t> match_participant(std::span<const Json> roster, const Json& player) {
    for (const Keys keys : {Keys{"puuid"}, Keys{"riotId"}, Keys{"summonerName", "riotIdGameName", "gameName"}}) {
        const auto wanted = identities_of(player, keys);
        if (wanted.empty()) continue;
        std::optional<std::size_t> found;
        bool are_named = false;
        for (std::size_t i = 0; i < roster.size(); ++i) {
            const auto names = identities_of(roster[i], keys);
            are_named |= !names.empty();
            if (std::ranges::find_first_of(names, wanted) == names.end()) continue;
            // The exchange hands back the earlier hit, if any. It is an optional, so a first hit
            // at place 0 counts too.
            if (std::exchange(found, i)) return {};
        }
        if (found) return contradicts(roster, player, *found) ? std::nullopt : found;
        // The roster tells this kind of identity and nobody's fits, so he isn't in it; going on to
        // the weaker names could hit a namesake.
        if (are_named && keys.size() == 1) return {};
    }
    return {};
}

}
