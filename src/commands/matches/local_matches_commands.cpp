#include "commands/matches/local_matches_commands.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/match_record.hpp"
#include "services/lcu/client_link.hpp"
#include "services/match_history/local_matches.hpp"
#include "services/match_history/match_detail.hpp"

namespace tarnivel::commands {

namespace {

constexpr std::uint64_t largest_page = 100;

match_history::HistoryPage paging_of(const Json& payload) {
    match_history::HistoryPage page;
    page.number = std::max<std::uint64_t>(payload["page"].as_u64().value_or(page.number), 1);
    if (const Json* size = first_member(payload, {"pageSize", "page_size"}))
        page.size = std::clamp<std::uint64_t>(size->as_u64().value_or(page.size), 1, largest_page);
    return page;
}

// That a match can't be had is an answer that the page shows; only a request without a match is an error.
Result<Json> load_game(CommandCall& call) {
    const std::int64_t game_id = request_game_id({&call["request"], 1});
    if (game_id == 0) return fail("player-inspector:load-game: missing gameId");
    auto match =
        match_history::fetch_match_detail(call.application.managed().get<lcu::ClientLink>(), call.scope, game_id);
    if (!match) return Json::object({{"success", false}, {"error", match.error().text()}});
    return match_history::attach_match_impact(*std::move(match));
}

}

void add_local_matches_commands(CommandRegistry& registry) {
    registry.add("player_inspector_get_local_matches", [](CommandCall& call) {
        return call.application.managed().get<match_history::LocalMatches>().page(call.scope,
                                                                                  paging_of(call["payload"]));
    });
    registry.add("player_inspector_fetch_match_detail", load_game);
    registry.add("player_inspector_load_game", load_game);
}

}
