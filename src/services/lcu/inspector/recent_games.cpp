/*
 * Reduces match histories to one flat row per game for a single player, and sums such rows into
 * totals, averages, a streak and records per champion and position. Each history entry is
 * unwrapped, the player is found in it, and a row is built from their part; the aggregate then
 * reads nothing but those rows, so the field names must agree on both sides. A win stays true,
 * false or null throughout, because a game of unknown outcome belongs to the sample but is neither
 * won nor lost. No state is kept between calls.
 */
#include "services/lcu/inspector/recent_games.hpp"
#include <algorithm>
#include <cmath>
#include <map>
#include <span>
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"
#include "base/game/match_fields.hpp"
#include "base/game/match_impact.hpp"
#include "services/lcu/inspector/roster.hpp"

namespace tarnivel::lcu {

namespace {

constexpr std::string_view unknown_position = "UNKNOWN";

// The first of the three places that holds an array wins, even an empty one. The span borrows from
// history.
std::span<const Json> games_of(const Json& history) {
    for (const Json* games : {&history.at_pointer("/games/games"), &history["games"], &history["matches"]})
        if (games->is_array()) return games->items();
    return {};
}

// The timeline is consulted only when the participant itself names no position. Upper case makes
// "jungle" and "JUNGLE" one group in the aggregate, which leaves out UNKNOWN.
std::string position_of(const Json& participant) {
    std::string_view position =
        first_nonempty_text(participant, {"teamPosition", "individualPosition", "position", "lane", "role"});
    if (position.empty()) position = first_nonempty_text(participant["timeline"], {"lane", "role"});
    return position.empty() ? std::string(unknown_position) : ascii_upper(position);
}

Json win_of(const Json& participant) {
    const Outcome outcome = participant_outcome(participant);
    return outcome == Outcome::unknown ? Json() : Json(outcome == Outcome::win);
}

Json recent_game(const Json& game, const Json& participant) {
    auto number = [&](std::string_view key) { return lenient_i64(participant_stat(participant, key)); };
    // Keeps the optional, so that a count that can't be read stays distinct from a real 0.
    auto known_number = [&](std::string_view key) {
        return Json(json_i64_or_text(participant_stat(participant, key)));
    };
    const std::int64_t champion_id = number("championId");
    // Copied without conversion, so createdAt has whatever type the history used.
    const Json* created = first_member(game, {"gameCreation", "gameCreationDate"});
    return Json::object({
        {"gameId", lenient_i64(game["gameId"])},
        {"queueId", lenient_i64(game["queueId"])},
        {"gameMode", trim(game["gameMode"].as_text().value_or(""))},
        {"createdAt", created ? *created : Json()},
        {"durationSeconds", lenient_i64(game["gameDuration"])},
        {"championId", champion_id},
        {"position", position_of(participant)},
        {"win", win_of(participant)},
        {"kills", known_number("kills")},
        {"deaths", known_number("deaths")},
        {"assists", known_number("assists")},
        {"matchImpact", derive_match_impact_badges(score_match_impact(game), number("participantId"), champion_id,
                                                   number("teamId"), match_impact_badges_enabled())},
    });
}

// --- Aggregate ---

struct Record {
    // Games of unknown outcome are counted as well, so games minus wins is not the number of
    // losses: a win, a loss and an unknown give 3 games and 1 win.
    std::int64_t games = 0, wins = 0;
    void add(bool won) {
        ++games;
        wins += won;
    }
};

// The rows come in the order of the map's keys, champions by rising id and positions by name, not
// by how often they were played.
template <class Key>
Json rows(std::string_view name, const std::map<Key, Record>& records) {
    Json list = Json::array();
    for (const auto& [key, record] : records)
        list.push(Json::object({{name, key}, {"games", record.games}, {"wins", record.wins}}));
    return list;
}

double two_decimals(double value) { return std::round(value * 100) / 100; }

// Counts from the front and so needs the newest game first. If that game's outcome is unknown, or
// there is no game, the type is "none".
Json streak_of(const Json& games) {
    const auto won = games[0]["win"].as_bool();
    if (!won) return Json::object({{"type", "none"}, {"count", 0}});
    const auto list = games.items();
    // Compares optionals, so an unknown outcome ends the streak too: win, win, null, win is a
    // streak of 2.
    const auto end = std::ranges::find_if(list, [&](const Json& game) { return game["win"].as_bool() != won; });
    return Json::object({{"type", *won ? "win" : "loss"}, {"count", end - list.begin()}});
}

}

// The count limits the rows, not the entries read: games in which the player isn't found are
// passed over. The order of the history is kept without sorting, and the streak depends on it.
Json summarize_recent_games(const Json& history, std::string_view puuid, std::size_t count) {
    Json recent = Json::array();
    for (const Json& entry : games_of(history)) {
        if (recent.size() >= count) break;
        // Must stay alive while participant is used, which may point into JSON that this view
        // owns.
        const MatchGameView game = match_game_view(entry);
        if (const Json* participant = find_participant(*game, puuid)) recent.push(recent_game(*game, *participant));
    }
    return recent;
}

Json aggregate_recent_games(const Json& games) {
    std::int64_t wins = 0, losses = 0, kills = 0, deaths = 0, assists = 0;
    std::map<std::int64_t, Record> champions;
    std::map<std::string, Record> positions;
    for (const Json& game : games.items()) {
        // An unknown outcome equals neither true nor false, so wins and losses together may be
        // fewer than the sample.
        const bool won = game["win"].as_bool() == true;
        wins += won;
        losses += game["win"].as_bool() == false;
        // Saturates because the numbers come from outside, and overflow of a signed sum would be
        // undefined.
        kills = saturating_add(kills, lenient_i64(game["kills"]));
        deaths = saturating_add(deaths, lenient_i64(game["deaths"]));
        assists = saturating_add(assists, lenient_i64(game["assists"]));
        if (const std::int64_t id = lenient_i64(game["championId"]); id > 0) champions[id].add(won);
        const std::string_view position = trim(game["position"].as_text().value_or(""));
        if (!position.empty() && position != unknown_position) positions[std::string(position)].add(won);
    }

    const auto sample = static_cast<double>(games.size());
    auto average = [&](std::int64_t sum) { return sample > 0 ? two_decimals(static_cast<double>(sum) / sample) : 0.0; };
    // Averages divide by the whole sample, the win rate by decided games only. With a win, a loss
    // and an unknown, 10 kills average 3.33 while the win rate is 50. Rounding after multiplying
    // by 10000 leaves a percentage with two decimals: 2 of 3 gives 6667 and then 66.67.
    const auto decided = static_cast<double>(wins + losses);
    // In kda deaths count as at least 1, which avoids a division by zero: 7 kills and 5 assists
    // without a death give 12.
    return Json::object({
        {"sampleSize", games.size()},
        {"wins", wins},
        {"losses", losses},
        {"winRate", decided > 0 ? std::round(static_cast<double>(wins) / decided * 10'000) / 100 : 0.0},
        {"kills", kills},
        {"deaths", deaths},
        {"assists", assists},
        {"averageKills", average(kills)},
        {"averageDeaths", average(deaths)},
        {"averageAssists", average(assists)},
        {"kda", two_decimals(static_cast<double>(saturating_add(kills, assists)) /
                             static_cast<double>(std::max<std::int64_t>(deaths, 1)))},
        {"streak", streak_of(games)},
        {"champions", rows("championId", champions)},
        {"positions", rows("position", positions)},
    });
}

// Borrows from the entry unless the game had to be parsed, so the entry must outlive the view.
MatchGameView match_game_view(const Json& entry) {
    const Json& json = entry["json"];
    if (json.is_object()) return {.in_entry = &json};
    // Leaves in_entry null instead of pointing it at parsed, since such a pointer would dangle
    // once the view is moved. Text that doesn't parse falls through to the entry itself.
    if (const auto text = json.as_text())
        if (auto parsed = parse_json(*text)) return {.parsed = *std::move(parsed)};
    return {.in_entry = entry["game"].is_object() ? &entry["game"] : &entry};
}

// Looks for the puuid on the participants first. Histories that keep it apart are resolved through
// the identities: if the matching identity has participantId 4, the participant with id 4 is
// returned. The pointer leads into game.
const Json* find_participant(const Json& game, std::string_view puuid) {
    const auto participants = game["participants"].items();
    auto find = [&](auto test) -> const Json* {
        const auto found = std::ranges::find_if(participants, test);
        return found == participants.end() ? nullptr : &*found;
    };
    if (const Json* found = find([&](const Json& one) { return same_puuid(one["puuid"], puuid); })) return found;
    for (const Json& identity : game["participantIdentities"].items()) {
        const auto id = json_i64_or_text(identity["participantId"]);
        // Without the test of id, an identity lacking one would match any participant that lacks
        // one too, as two empty optionals are equal.
        if (id && same_puuid(identity["player"]["puuid"], puuid))
            return find([&](const Json& one) { return json_i64_or_text(one["participantId"]) == id; });
    }
    return nullptr;
}

// Takes a boolean, a number or a word, in that order. Words are compared trimmed and in lower
// case, so " Fail" is a loss, and an unlisted word is unknown rather than lost.
Outcome participant_outcome(const Json& participant) {
    const Json& win = participant_stat(participant, "win");
    if (const auto won = win.as_bool()) return *won ? Outcome::win : Outcome::loss;
    if (const auto number = win.as_i64()) return *number != 0 ? Outcome::win : Outcome::loss;
    const std::string text = ascii_lower(trim(win.as_text().value_or("")));
    if (one_of(text, {"win", "true", "victory"})) return Outcome::win;
    if (one_of(text, {"loss", "fail", "false", "defeat"})) return Outcome::loss;
    return Outcome::unknown;
}

}
