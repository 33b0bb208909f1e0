/*
 * Each order reads two numbers from a record and compares them as a pair, larger first: the second
 * number decides where the first ones are equal, and records alike in both keep their places in a
 * stable sort.
 */
#include "base/game/match_order.hpp"
#include <utility>
#include "base/game/match_fields.hpp"
#include "base/game/match_record.hpp"

namespace tarnivel {

static bool larger_first(const Json& a, const Json& b, auto keys) { return keys(a) > keys(b); }

bool newest_match_first(const Json& a, const Json& b) {
    return larger_first(
        a, b, [](const Json& match) { return std::pair(lenient_i64(match["gameCreation"]), match_game_id(match)); });
}

bool newest_match_first_by_id_keys(const Json& a, const Json& b) {
    return larger_first(
        a, b, [](const Json& match) { return std::pair(lenient_i64(match["gameCreation"]), listed_game_id(match)); });
}

// What as_i64 can't read counts as 0, so such a record falls behind those with a positive creation
// time.
bool newest_match_first_strict(const Json& a, const Json& b) {
    return larger_first(a, b, [](const Json& match) {
        return std::pair(match["gameCreation"].as_i64().value_or(0), match["gameId"].as_i64().value_or(0));
    });
}

bool most_games_first(const Json& a, const Json& b) {
    return larger_first(
        a, b, [](const Json& player) { return std::pair(lenient_i64(player["games"]), lenient_i64(player["wins"])); });
}

}
