/*
 * Picks the last five usual matches before the current one out of the player's match list, and
 * says whether the list is enough to be sure of them. HistoryReader goes through the pages as it
 * is constructed and sorts their rows into matches and unknown, the ones that can't be judged.
 * earlier_formal_games() chooses among the matches, and load_postgame_match_history() then weighs
 * the unknown rows against the oldest one chosen.
 */
#include "coach/reminder_review/earlier_matches.hpp"
#include <algorithm>
#include <functional>
#include <map>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/match_queues.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::size_t wanted_games = 5;

// When a match began, and its number where two began at once
using Place = std::pair<std::int64_t, std::int64_t>;
// Without both numbers there is no place. Pairs compare by time first and then by number, so
// {1000, 7} lies before {1000, 9}.
std::optional<Place> place_of(const Json& match, const Json& id) {
    const auto created = positive(match["gameCreation"].as_i64()), number = positive(id.as_i64());
    return created && number ? std::optional(Place{*created, *number}) : std::nullopt;
}

// A missing map is let through, a different one isn't. A match that was broken off shows either in
// its result, in whatever case that is written, or in the flag of any one participant.
bool is_formal_row(const Json& row) {
    const auto map = row["mapId"].as_u64();
    const std::string result = ascii_lower(text_of(row["endOfGameResult"]));
    return text_of(row["gameMode"]) == "CLASSIC" && text_of(row["gameType"]) == "MATCHED_GAME" &&
           is_formal_queue(row["queueId"]) && (!map || *map == summoners_rift) && !result.contains("abort") &&
           !result.contains("remake") && std::ranges::none_of(row["participants"].items(), [](const Json& participant) {
               return participant["stats"]["gameEndedInEarlySurrender"] == Json(true);
           });
}

class HistoryReader {
public:
    // The reader keeps pointers into known_matches and a view of the puuid, so both must outlive
    // it. The known matches have to be indexed before the first page is read, because completed()
    // looks them up.
    HistoryReader(const HistoryPages& history, Place current, std::string_view puuid)
        : current_(current), puuid_(puuid) {
        for (const Json& match : history.known_matches["matches"].items())
            if (const auto id = match["gameId"].as_i64()) known_.insert_or_assign(*id, &match);
        for (std::size_t page = 0; page < history.pages.size(); ++page) read_page(history.pages[page], page);
    }

    std::vector<Json> matches, unknown;
    std::set<std::int64_t> seen;

private:
    void read_page(const Json& page, std::size_t index) {
        // A doubt about a page carries no gameCreation, so load_postgame_match_history() can't
        // rule it out and coverage fails.
        const auto doubt = [&](const char* reason) {
            unknown.push_back(Json::object({{"page", index}, {"reason", reason}}));
        };
        const std::string_view owner = text_of(page["puuid"]);
        // A page that names no owner is accepted; only another player's is refused.
        if (!owner.empty() && owner != puuid_) return doubt("history_owner_conflict");
        const Json* games = nullptr;
        for (const Json* place : {&page["games"]["games"], &page["games"], &page["data"]["games"]["games"]})
            if (!games && place->is_array()) games = place;
        if (!games) return doubt("history_page_shape");
        for (const Json& game : games->items()) {
            const auto id = positive(game["gameId"].as_i64());
            if (!id)
                doubt("history_game_id_unknown");
            else if (*id != current_.second && seen.insert(*id).second)
                read_game(completed(game, *id), *id);
        }
    }

    // Fills only what is null or an empty text in the page's row; what the page says itself wins.
    // Known matches never add a row of their own. The identities aren't filled in, so is_own()
    // judges by the page alone.
    Json completed(Json game, std::int64_t id) const {
        const auto known = known_.find(id);
        if (known == known_.end()) return game;
        for (const char* key : {"gameCreation", "gameMode", "gameType", "queueId", "mapId", "gameDuration",
                                "endOfGameResult", "participants"}) {
            const Json& own = std::as_const(game)[key];
            const Json* other = known->second->find(key);
            if (other && (own.is_null() || own.as_text() == "")) game.set(key, *other);
        }
        return game;
    }

    // The order of the checks decides what becomes a doubt. Matches that aren't before the current
    // one leave early, so that gaps in them can't spoil the result. A queue that is missing or 0
    // is a doubt, while a known queue of another kind is simply passed over.
    void read_game(Json game, std::int64_t id) {
        const Json& read = game;
        const auto created = positive(read["gameCreation"].as_i64());
        const auto doubt = [&](const char* reason) {
            Json& row = unknown.emplace_back(Json::object({{"gameId", id}, {"reason", reason}}));
            // With its time, a doubt can later be ignored if it is older than the matches chosen.
            if (created) row.set("gameCreation", *created);
        };
        if (!created) return doubt("history_creation_unknown");
        if (Place{*created, id} >= current_) return;
        if (read["queueId"].as_u64().value_or(0) == 0) return doubt("history_queue_unknown");
        if (!is_formal_queue(read["queueId"])) return;
        if (text_of(read["gameMode"]).empty() || text_of(read["gameType"]).empty()) return doubt("formal_type_unknown");
        if (!is_own(read)) return doubt("history_row_owner_conflict");
        matches.push_back(std::move(game));
    }

    bool is_own(const Json& game) const {
        std::size_t named = 0, own = 0;
        for (const Json& identity : game["participantIdentities"].items()) {
            const std::string_view puuid = text_of(identity["player"]["puuid"]);
            named += !puuid.empty();
            own += puuid == puuid_;
        }
        // A row that names nobody is accepted. Once any puuid is given, exactly one must be the
        // player's: ten names with his among them pass, a single name of someone else doesn't.
        return named == 0 || own == 1;
    }

    const Place current_;
    const std::string_view puuid_;
    std::map<std::int64_t, const Json*> known_;
};

}

bool is_formal_queue(const Json& queue) { return is_usual_queue(queue.as_i64().value_or(0)); }

std::vector<std::int64_t> earlier_formal_games(const std::vector<Json>& matches, const Json& current,
                                               std::int64_t current_id) {
    const auto now = place_of(current, Json(current_id));
    // Sorted from the latest to the earliest, so the loop below can stop adding after five.
    std::set<Place, std::greater<>> places;
    for (const Json& match : matches)
        if (const auto place = place_of(match, match["gameId"]);
            now && place && place->second != current_id && *place < *now && is_formal_row(match))
            places.insert(*place);
    std::vector<std::int64_t> ids;
    // The set removes only equal pairs. An id that occurs with two times is caught here and keeps
    // the place of its later one.
    for (const auto& [created, id] : places)
        if (ids.size() < wanted_games && std::ranges::find(ids, id) == ids.end()) ids.push_back(id);
    return ids;
}

Json load_postgame_match_history(const HistoryPages& history, const Json& current, std::int64_t current_id,
                                 std::string_view puuid) {
    const auto now = place_of(current, Json(current_id));
    if (!now)
        return Json::object(
            {{"coverageComplete", false}, {"reason", "current_creation_unknown"}, {"gameIds", Json::array()}});
    const HistoryReader read(history, *now, puuid);
    const std::vector<std::int64_t> games = earlier_formal_games(read.matches, current, current_id);

    // What nobody can judge matters only if it may belong among them.
    std::optional<std::int64_t> oldest;
    for (const Json& match : read.matches)
        if (!games.empty() && match["gameId"].as_i64() == games.back()) oldest = match["gameCreation"].as_i64();
    // With five matches found and the oldest of them at 1000, an unknown row at 900 can't belong
    // among them, but one at 1000 or 1200 might. With fewer than five, any unknown row might.
    const bool is_doubtful = std::ranges::any_of(read.unknown, [&](const Json& row) {
        const auto created = row["gameCreation"].as_i64();
        return games.size() < wanted_games || !created || !oldest || *created >= *oldest;
    });
    // Five matches are enough even if the list goes on. Fewer are enough only if the client has no
    // more, for then there are no others. A reading that stopped for lack of progress never counts
    // as covered.
    const bool is_covered = history.stop_reason != "history_no_progress" && !is_doubtful &&
                            (games.size() == wanted_games || history.is_whole);
    return Json::object({{"matches", Json(read.matches)},
                         {"coverageComplete", is_covered},
                         {"reason", is_covered    ? "fresh_history_covered"
                                    : is_doubtful ? "history_eligibility_unknown"
                                                  : "history_coverage_insufficient"},
                         {"gameIds", Json(games)},
                         {"freshUniqueGames", read.seen.size()},
                         {"pages", history.pages.size()},
                         {"maxPages", 20},
                         {"pageSize", 50},
                         {"freshPageEnd", history.is_whole},
                         {"stop", history.stop_reason},
                         {"unknownRows", Json(read.unknown)},
                         {"cacheOnlyOlderGamesUsed", false}});
}

}
