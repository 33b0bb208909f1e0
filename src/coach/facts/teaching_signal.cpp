/*
 * Gathers what is known of the player and an opponent into one flat object. The shorter overload
 * looks up the lane opponent and hands him to the longer one, which also takes null and then
 * leaves the opponent's fields null.
 */
#include "coach/facts/teaching_signal.hpp"
#include <algorithm>

namespace tarnivel::coach {

namespace {

// An id of 0 is treated like a missing one.
Json number_of(std::optional<std::uint64_t> id) { return id.value_or(0) > 0 ? Json(*id) : Json(); }

// Both of them by their ids, or neither
Json summoner_spell_ids(const LivePlayer& player) {
    std::array<std::uint64_t, 2> ids{};
    std::ranges::transform(player.spells, ids.begin(), [](SummonerSpell spell) {
        return spell == SummonerSpell::other ? 0 : static_cast<std::uint64_t>(spell);
    });
    // Sorting makes the slots irrelevant: 14 and 4 give [4, 14] just as 4 and 14 do. It also
    // brings a 0 to the front, so one look at ids[0] finds any unknown spell.
    std::ranges::sort(ids);
    return ids[0] == 0 || ids[0] == ids[1] ? Json() : Json::array({ids[0], ids[1]});
}

// Also 0 when he is dead but the time isn't told.
double respawn_seconds(const LivePlayer& player) { return player.dead == true ? player.respawns_in.value_or(0) : 0; }

}

Json build_mainline_teaching_signal(const LiveMatch& match, double game_time, const LivePlayer* opponent) {
    constexpr std::uint64_t highest = 18;
    const LivePlayer* me = match.me();
    // A level outside 1 to 18 counts as unknown.
    if (!me || !me->level || *me->level < 1 || *me->level > highest) return {};
    return Json::object({{"gameTime", game_time},
                         {"level", *me->level},
                         {"dead", me->dead == true},
                         {"respawnSeconds", respawn_seconds(*me)},
                         {"selfKeystone", number_of(me->runes.keystone)},
                         {"selfSummonerSpells", summoner_spell_ids(*me)},
                         {"opponentDead", opponent ? Json(opponent->dead == true) : Json()},
                         {"opponentRespawnSeconds", opponent ? Json(respawn_seconds(*opponent)) : Json()},
                         {"opponentLevel", opponent ? Json(opponent->level) : Json()},
                         {"opponentKeystone", opponent ? number_of(opponent->runes.keystone) : Json()},
                         {"opponentSummonerSpells", opponent ? summoner_spell_ids(*opponent) : Json()}});
}

Json build_mainline_teaching_signal(const LiveMatch& match, double game_time) {
    return build_mainline_teaching_signal(match, game_time, match.lane_opponent());
}

}
