/*
 * Fills the Mayhem context from the running game when champion select hasn't left a complete one.
 * refresh_mayhem_ingame_context returns at the first test that fails, without having changed
 * anything, so it can be called again when the state has moved on. One lock is held throughout, so
 * the context, its game id and its session key change together.
 */
#include "services/lcu/mayhem_ingame.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/game_phase.hpp"
#include "base/game/match_context.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/lcu/mayhem_select.hpp"

namespace tarnivel::lcu {

namespace {

bool is_mayhem_game(const Json& game, std::optional<std::int64_t> queue) {
    for (const char* pointer : {"/gameMode", "/queue/gameMode"})
        if (bridge::is_mayhem_queue(0, 0, game.at_pointer(pointer).as_text().value_or(""))) return true;
    // The queue number is the last resort, for a session whose mode names don't settle it.
    return bridge::is_mayhem_queue(queue.value_or(0), 0, "");
}

bool is_known(const Json& context, std::string_view session_key) {
    // A context that lacks its champion counts as unknown even under the same key, so one that
    // champion select left unfinished is built anew.
    return context["sessionKey"].as_text() == session_key &&
           context["localPlayerChampionId"].as_i64().value_or(0) > 0 &&
           !trim(context["championRef"].as_text().value_or("")).empty();
}

}

void refresh_mayhem_ingame_context(bridge::BridgeState& state) {
    const auto inner = state.inner.lock();
    const std::int64_t game_id = inner->gameflow_game_id.value_or(0);
    const Json& game = inner->gameflow_session["gameData"];
    // The session must tell of the same game as the id; one left over from another game would lend
    // its champions to this one.
    if (game_id <= 0 || inner->finished_game_id == game_id ||
        !is_loading_or_playing(game_phase_named(inner->raw_gameflow_phase)) ||
        json_i64_or_text(game["gameId"]) != game_id)
        return;
    const auto queue = game["queue"]["id"].as_i64();
    if (!is_mayhem_game(game, queue)) return;
    // Game 42 gives "mayhem-42", the form that build_mayhem_champ_select_context uses too, so a
    // context from there is recognised.
    std::string session_key = fmt::format("mayhem-{}", game_id);
    if (is_known(inner->mayhem_draft_context, session_key)) return;

    const auto puuid = inner->current_summoner["puuid"].as_text();
    if (!puuid) return;
    const Json match = build_live_match_context(inner->gameflow_session, *puuid);
    const std::int64_t champion = match["focus"]["championId"].as_i64().value_or(0);
    const Json hero = hero_for_id(*inner, champion);
    // The catalog may not know the champion yet. Leaving without a change lets a later call try
    // again.
    if (champion <= 0 || trim(*hero["key"].as_text()).empty()) return;

    const Json none = Json::array();
    inner->mayhem_draft_context = Json::object({{"isMayhem", true},
                                                {"queueId", queue},
                                                {"championRef", hero["key"]},
                                                {"localPlayerChampionId", champion},
                                                {"selectedChampionId", champion},
                                                {"lockedChampionId", champion},
                                                {"teamHeroes", ingame_ally_heroes(*inner, match["teams"]["ally"])},
                                                {"benchChampionIds", none},
                                                {"teambuilderSubsetChampionIds", none},
                                                {"availableChampionPoolIds", none},
                                                {"benchHeroes", none},
                                                {"poolHeroes", none},
                                                {"draftSlotHeroes", none},
                                                {"poolSource", "gameflow-local-player"},
                                                {"sessionKey", session_key}});
    inner->mayhem_context_game_id = game_id;
    inner->mayhem_session_key = std::move(session_key);
}

}
