/*
 * Turns match lists of differing shapes into plain rows and walks through paged sources. A
 * response goes through history_rows_from_response, which finds the list and unwraps its entries;
 * queue filtering and removal of repeated ids follow as separate steps. The function walk_history
 * does all of this page by page, with the request itself left to the caller.
 */
#include "services/match_history/history_rows.hpp"
#include <algorithm>
#include <iterator>
#include <set>
#include "base/game/lcu_sgp_summary.hpp"
#include "base/game/match_fields.hpp"
#include "base/game/match_queues.hpp"
#include "base/game/match_record.hpp"
#include "services/bridge/bridge_inner.hpp"

namespace tarnivel::match_history {

namespace {

std::optional<Json> match_in(const Json& entry) {
    if (!entry.is_object()) return {};
    // Three shapes are understood: the match under "json", the match under "game", or the entry
    // itself. For the first, the whole entry goes to the normalizer, and the bare inner object
    // serves if that yields nothing.
    const Json* wrapped = entry["json"].is_object() ? &entry["json"] : nullptr;
    const Json& plain = wrapped ? *wrapped : entry["game"].is_object() ? entry["game"] : entry;
    Json match = normalize_sgp_game_summary(wrapped ? entry : plain).value_or(plain);
    // A wrapped match may carry its id only in the metadata beside it. Without this it would count
    // as a row without an id and escape the removal of duplicates.
    if (const Json* id = entry["metadata"].find("gameId"); wrapped && id && match_game_id(match) < 1)
        match.set("gameId", *id);
    return match;
}

}

QueueIds extra_history_queue_ids(const bridge::BridgeState& state) {
    QueueIds queues(std::begin(mayhem_queues), std::end(mayhem_queues));
    const std::int64_t current = state.inner.lock()->queue_id;
    // The queue being played is added only if it is one of those listed while played; another
    // leaves the Mayhem queues alone in the list.
    if (has_queue(queues_listed_while_played, current)) queues.push_back(current);
    return queues;
}

bool has_extra_queue_game(std::span<const Json> rows, const QueueIds& extra_queues) {
    return std::ranges::any_of(rows, [&](const Json& row) {
        const auto queue = positive(lenient_i64(first_present_key(row, {"queueId", "queue_id"})));
        return queue && std::ranges::count(extra_queues, *queue) > 0;
    });
}

Json::Items history_rows_from_response(const Json& response) {
    Json::Items rows;
    for (const Json* list : {&response.at_pointer("/games/games"), &response["games"], &response["matches"]}) {
        // The first of the three places that holds an array is used, even an empty one; the others
        // aren't read then.
        if (!list->is_array()) continue;
        for (const Json& entry : list->items())
            if (auto match = match_in(entry)) rows.push_back(*std::move(match));
        break;
    }
    return rows;
}

Json::Items listed_rows(const Json& response, const QueueIds& extra_queues) {
    Json::Items rows = history_rows_from_response(response);
    std::erase_if(rows, [&](const Json& row) { return !is_standard_or_listed_queue(row, extra_queues); });
    return rows;
}

void append_rows(Json::Items& rows, Json::Items more) { std::ranges::move(more, std::back_inserter(rows)); }

void dedup_by_game_id(Json::Items& rows) {
    std::set<std::int64_t> seen;
    std::erase_if(rows, [&](const Json& row) {
        const std::int64_t game_id = match_game_id(row);
        // Ids 5, 7, 5, 0, 0 become 5, 7, 0, 0: insert reports the second 5 as known, and ids below
        // 1 are never compared.
        return game_id >= 1 && !seen.insert(game_id).second;
    });
}

WalkedHistory walk_history(HistoryWalk walk, const QueueIds& extra_queues,
                           const std::function<Result<Json>(std::uint32_t start)>& ask) {
    WalkedHistory history;
    Json::Items& rows = history.rows;
    std::set<std::int64_t> seen;
    // With pages of 200 and a target of 500 it asks for 0, 200 and 400 at most. Pages are added
    // whole, so there can be more rows than the target. The page size must be above zero, or start
    // wouldn't move on.
    for (std::uint32_t start = 0; start < walk.target && rows.size() < walk.target; start += walk.page_size) {
        const auto response = ask(start);
        // A failure ends the walk but keeps the rows of earlier pages; is_whole tells the caller
        // that some may be missing.
        history.is_whole = response.has_value();
        if (!response) break;
        Json::Items page = history_rows_from_response(*response);
        bool brings_something = false;
        // Looked at before the queue filter: a page full of matches from other queues still brings
        // something new, and the walk goes on to older ones.
        for (const Json& row : page)
            if (const std::int64_t game_id = match_game_id(row); game_id >= 1)
                brings_something |= seen.insert(game_id).second;
        std::erase_if(page, [&](const Json& row) { return !is_standard_or_listed_queue(row, extra_queues); });
        append_rows(rows, std::move(page));
        if (!brings_something) break;
    }
    dedup_by_game_id(rows);
    return history;
}

}
