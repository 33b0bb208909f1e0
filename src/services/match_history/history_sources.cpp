/*
 * Fetches match lists from two sources, the SGP service and the local client. For SGP, one page
 * per queue tag is read first and then an untagged walk, and the two are merged only if no tag
 * failed. For the client, pages are walked and the first rows are then replaced by full match
 * details. SGP pages pass through ask_and_report, which keeps the circuit informed, and
 * fetch_sgp_history_page, which renews refused credentials once.
 */
#include "services/match_history/history_sources.hpp"
#include <algorithm>
#include <iterator>
#include <map>
#include "base/core/log.hpp"
#include "base/game/match_queues.hpp"
#include "base/game/match_record.hpp"
#include "services/lcu/client_http.hpp"
#include "services/lcu/concurrent_requests.hpp"
#include "services/lcu/lcu_sgp_circuit.hpp"
#include "services/lcu/sgp_credentials.hpp"
#include "services/match_history/match_detail_cache.hpp"

namespace tarnivel::match_history {

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::lcu"};

constexpr std::uint32_t tagged_page = 80, untagged_page = 200;
constexpr int failures_in_a_row = 2;
constexpr std::size_t details_at_once = 4;

Result<Json> ask_and_report(lcu::ClientLink& link, const Scope& scope, const BoundAccount& account,
                            const lcu::SgpHistoryPage& page, std::string_view kind) {
    auto response = fetch_sgp_history_page(link, scope, account, page);
    if (response)
        lcu::reset_sgp_circuit(link);
    else if (scope.check())  // one that was given up says nothing about the service
        lcu::record_sgp_failure(link, kind, response.error().text());
    return response;
}

WalkedHistory fetch_sgp_untagged_history(lcu::ClientLink& link, const Scope& scope, const BoundAccount& account,
                                         const QueueIds& extra_queues, std::size_t wanted) {
    return walk_history({untagged_page, wanted}, extra_queues, [&](std::uint32_t start) {
        auto response = ask_and_report(link, scope, account, {.start = start, .count = untagged_page, .tag = {}},
                                       "history_untagged");
        if (!response)
            log::warn(target, "get-local-matches: SGP untagged history failed",
                      {{"start", start}, {"err", response.error().text()}});
        return response;
    });
}

struct TaggedHistory {
    Json::Items rows;
    int failures = 0;
};

TaggedHistory fetch_sgp_tagged_history(lcu::ClientLink& link, const Scope& scope, const BoundAccount& account,
                                       const QueueIds& extra_queues) {
    TaggedHistory history;
    int in_a_row = 0;
    for (const std::string& tag : sgp_history_tags(extra_queues)) {
        // One page for each tag, with no walk to older matches; going further back is left to the
        // untagged walk.
        const auto response =
            ask_and_report(link, scope, account, {.count = tagged_page, .tag = tag}, "history_tagged");
        if (response) {
            in_a_row = 0;
            // Filtered by queue although a tag was asked for, so the rows obey the same rule as
            // those of the untagged walk.
            append_rows(history.rows, listed_rows(*response, extra_queues));
            continue;
        }
        log::warn(target, "get-local-matches: SGP tagged history failed",
                  {{"tag", tag}, {"err", response.error().text()}});
        ++history.failures;
        // Only failures in direct succession stop the loop. Failure, success, failure goes on with
        // the next tag, but two in a row leave the remaining tags unasked. The total in failures
        // isn't reset by a success, so the caller learns of a single one too.
        if (++in_a_row < failures_in_a_row) continue;
        log::warn(target, "get-local-matches: SGP tagged history looks unhealthy, trying untagged history",
                  {{"failures", in_a_row}});
        break;
    }
    dedup_by_game_id(history.rows);
    return history;
}

// The client tells one match at a time, so those that are known aren't asked for again.
std::optional<Json> complete_match(lcu::ClientLink& link, const Scope& scope, const BoundAccount& account,
                                   std::int64_t game_id) {
    // The cache is asked by match and player together, and a hit saves the request to the client.
    if (auto known = lookup_match_detail_cache(game_id, account.puuid)) return std::move(known->document);
    auto detail = lcu::lcu_get_json(scope, *link.http, account.connection, lcu::resource::game_detail(game_id));
    if (detail) return *std::move(detail);
    log::debug(target, "get-local-matches: LCU detail hydrate failed",
               {{"game_id", game_id}, {"err", detail.error().text()}});
    return {};
}

}

WalkedHistory fetch_sgp_history(lcu::ClientLink& link, const Scope& scope, const BoundAccount& account,
                                const QueueIds& extra_queues, std::size_t wanted) {
    TaggedHistory tagged = fetch_sgp_tagged_history(link, scope, account, extra_queues);
    WalkedHistory untagged = fetch_sgp_untagged_history(link, scope, account, extra_queues, wanted);
    // One failed tag is enough to set the tagged rows aside, since a whole queue may be missing
    // from them. The untagged walk then stands alone, even if it is empty, and its is_whole says
    // whether it got through.
    if (tagged.failures > 0) {
        if (untagged.rows.empty() && !tagged.rows.empty())
            log::warn(target, "get-local-matches: discarding partial SGP tagged history after fallback failed",
                      {{"matches", tagged.rows.size()}, {"failures", tagged.failures}});
        return untagged;
    }
    // Tagged rows go first, so of a match found both ways the tagged copy is the one that stays.
    append_rows(tagged.rows, std::move(untagged.rows));
    dedup_by_game_id(tagged.rows);
    // No tag failed if this point is reached, so whether the result is whole depends on the
    // untagged walk alone.
    return {std::move(tagged.rows), untagged.is_whole};
}

WalkedHistory fetch_client_history(lcu::ClientLink& link, const Scope& scope, const BoundAccount& account,
                                   const QueueIds& extra_queues, ClientHistorySize size) {
    // A target of 100 is asked for in pages of 100, and one of 101 in pages of 200, which takes
    // one request instead of two.
    const std::uint32_t page_size = size.target <= 100 ? 100 : 200;
    WalkedHistory history = walk_history({page_size, size.target}, extra_queues, [&](std::uint32_t start) {
        // The end is the last place of the page, not the one after it: start 200 with pages of 200
        // gives 399.
        const std::uint32_t end = start + page_size - 1;
        auto response =
            lcu::lcu_get_json(scope, *link.http, account.connection, lcu::resource::own_matches(start, end));
        if (!response)
            log::warn(target, "get-local-matches: LCU history failed",
                      {{"start", start}, {"end", end}, {"err", response.error().text()}});
        return response;
    });
    Json::Items& rows = history.rows;
    // There may be fewer rows than were to be completed, and the indices below must stay within
    // them.
    const std::size_t completed = std::min(size.completed, rows.size());
    // Ten rows go in groups of 4, 4 and 2. When the scope ends between groups, the remaining rows
    // stay as the list gave them.
    for (std::size_t begin = 0; begin < completed && scope.check(); begin += details_at_once)
        lcu::run_together(link.tasks, "match details", std::min(details_at_once, completed - begin),
                          [&](std::size_t index) {
                              // Each index has a row of its own, so calls running together write
                              // to different elements. The vector itself must not grow or shrink
                              // meanwhile.
                              Json& row = rows[begin + index];
                              const std::int64_t game_id = match_game_id(row);
                              if (game_id < 1) return;
                              // A detail that can't be had leaves the shorter row in place, so the
                              // match isn't lost from the list.
                              if (auto detail = complete_match(link, scope, account, game_id)) row = *std::move(detail);
                          });
    return history;
}

std::vector<std::string> sgp_history_tags(const QueueIds& extra_queues) {
    QueueIds queues(std::begin(usual_queues), std::end(usual_queues));
    // As no tag asks for Mayhem, its matches are left to the untagged walk, which therefore runs
    // even when no tag has failed.
    std::ranges::remove_copy_if(extra_queues, std::back_inserter(queues), is_mayhem_queue_id);  // they have no tag
    std::vector<std::string> tags;
    // Queue 420 becomes "q_420".
    for (const std::int64_t queue : queues) tags.push_back(fmt::format("q_{}", queue));
    return tags;
}

Result<Json> fetch_sgp_history_page(lcu::ClientLink& link, const Scope& scope, const BoundAccount& account,
                                    const lcu::SgpHistoryPage& page) {
    (void)link.sgp_servers.refresh_sgp_runtime_config(scope, *link.http);  // the known list does too
    // Read only after the runtime configuration has been refreshed above, whose result is ignored.
    const auto access = lcu::current_sgp_access(link.bridge);
    if (!access) return fail("sgp_credentials_unavailable");
    auto response = lcu::fetch_sgp_match_history(link, scope, *access, account.puuid, page);
    // Only a refusal of the credentials is worth a second try with new ones. Other errors go
    // straight to the caller, and so does a second refusal, since there is no loop here.
    if (!response && response.error().kind == lcu::SgpError::Kind::Unauthorized) {
        log::info(target, "get-local-matches: SGP 401, refreshing tokens", {{"tag", page.tag.value_or("all")}});
        // If renewing fails, TRY returns that error and the page isn't asked for again.
        const lcu::RenewedSgpAccess renewed = TRY(lcu::renew_sgp_access(link, scope, account.connection, *access));
        response = lcu::fetch_sgp_match_history(link, scope, renewed.access, account.puuid, page);
    }
    if (!response) return fail(lcu::describe_sgp_error(response.error()));
    return *std::move(response);
}

}
