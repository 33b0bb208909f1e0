#include "coach/facts/teaching_signal.hpp"
#include <algorithm>
#include <cmath>
#include <ranges>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_lookup.hpp"

namespace tarnivel::coach {

namespace {

struct Spell {
    std::string_view name;
    std::int64_t id;
};
constexpr Spell spells[] = {{"SummonerBoost", 1},     {"SummonerExhaust", 3}, {"SummonerFlash", 4},
                            {"SummonerHaste", 6},     {"SummonerHeal", 7},    {"SummonerSmite", 11},
                            {"SummonerTeleport", 12}, {"SummonerDot", 14},    {"SummonerBarrier", 21},
                            {"SummonerSnowball", 32}};

std::optional<std::int64_t> spell_id(const Json& spell) {
    const Json* given = first_member(spell, {"id", "spellId"});
    const auto id = given ? given->as_i64() : std::nullopt;
    if (id && std::ranges::find(spells, *id, &Spell::id) != std::end(spells)) return id;
    const Json* name = first_member(spell, {"rawDisplayName", "id"});
    for (const auto part : std::views::split(name ? text_of(*name) : std::string_view(), '_')) {
        const auto known = std::ranges::find(spells, std::string_view(part), &Spell::name);
        if (known != std::end(spells)) return known->id;
    }
    return {};
}

// Both of them, or neither
Json summoner_spell_ids(const Json& player) {
    const Json& given = player["summonerSpells"];
    if (!given.is_object() || given.size() != 2) return {};
    std::set<std::int64_t> ids;
    for (const Json::Member& spell : given.members())
        if (const auto id = spell_id(spell.value)) ids.insert(*id);
    return ids.size() == 2 ? Json(Json::Items(ids.begin(), ids.end())) : Json();
}

double respawn_seconds(const Json& player) {
    return player["isDead"].as_bool() == true ? std::max(player["respawnTimer"].as_f64().value_or(0), 0.0) : 0;
}

Json own_keystone(const Json& snapshot, const Json& player) {
    for (const Json* id :
         {&player["runes"]["keystone"]["id"], &snapshot["activePlayer"]["fullRunes"]["keystone"]["id"]})
        if (id->as_i64().value_or(0) > 0) return *id;
    return {};
}

Json integer(const Json& value) { return value.is_integer() ? value : Json(); }

const Json* only_lane_opponent(const Json& snapshot, const Json& self) {
    const std::string_view team = text_of(self["team"]), position = trim(text_of(self["position"]));
    if (!self["team"].is_text() || position.empty() || ascii_equal(position, "NONE")) return nullptr;
    const Json* found = nullptr;
    for (const Json& player : snapshot_all_players(snapshot)) {
        if (!player["team"].is_text() || ascii_equal(text_of(player["team"]), team) ||
            !ascii_equal(trim(text_of(player["position"])), position))
            continue;
        if (found) return nullptr;
        found = &player;
    }
    return found;
}

}

Json build_mainline_teaching_signal(const Json& snapshot, double game_time, const Json& player, const Json* opponent) {
    constexpr std::int64_t highest = 18;
    const auto level = json_first_integer({player["level"], snapshot["activePlayer"]["level"]});
    if (!level || *level < 1 || *level > highest) return {};
    Json signal = Json::object({{"gameTime", game_time},
                                {"level", *level},
                                {"dead", player["isDead"].as_bool() == true},
                                {"respawnSeconds", respawn_seconds(player)},
                                {"selfKeystone", own_keystone(snapshot, player)},
                                {"selfSummonerSpells", summoner_spell_ids(player)}});
    const Json none;
    const Json& other = opponent ? *opponent : none;
    signal.set("opponentDead", opponent ? Json(other["isDead"].as_bool() == true) : Json());
    signal.set("opponentRespawnSeconds", opponent ? Json(respawn_seconds(other)) : Json());
    signal.set("opponentLevel", integer(other["level"]));
    signal.set("opponentKeystone", integer(other["runes"]["keystone"]["id"]));
    signal.set("opponentSummonerSpells", summoner_spell_ids(other));
    return signal;
}

Json teaching_signal_for_snapshot(const Json& snapshot, double game_time) {
    const Json* self = active_player_roster_entry_by(snapshot, {});
    if (!self) return {};
    return build_mainline_teaching_signal(snapshot, game_time, *self, only_lane_opponent(snapshot, *self));
}

}
