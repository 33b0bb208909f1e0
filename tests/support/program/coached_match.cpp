/*
 * Moves a made-up match along in a scripted game and a scripted League client while the whole
 * program watches. The settings are stored before the program starts and reads them, begin_match
 * then changes what the client tells, and play or play_on change what the game shows.
 */
#include "support/program/coached_match.hpp"
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "services/lcu/client_http.hpp"
#include "support/certificates.hpp"
#include "support/net/match_story.hpp"

namespace tarnivel::test {

StartedProgram CoachedMatch::start(const Json& settings) {
    Json stored = settings;
    if (!stored.contains("authSession")) stored.set("authSession", Json::object({{"token", "t"}, {"user", "lena"}}));
    profile.store_settings(stored);
    const fs::path authority = folder.path() / "authority.pem";
    // The program gets this file's path in its environment below, so the certificate has to be in
    // place first.
    replace_file(authority, local_certificate().certificate).value();
    return {profile,
            display,
            {.environment = {{"TARNIVEL_PERF_SAFE_MODE", "0"}, {"TARNIVEL_LIVE_CLIENT_CA", authority.string()}}}};
}

void CoachedMatch::begin_match(int game_id, std::string_view position) {
    client.update(lcu::resource::gameflow_phase, "InProgress");
    Json session = with_player_in(position, story_session());
    session.member("gameData").set("gameId", game_id);
    client.update(lcu::resource::gameflow_session, std::move(session));
}

void CoachedMatch::play(Json match) {
    constexpr std::string_view match_data = "GET /liveclientdata/allgamedata";
    game.show(std::move(match));
    // With 4 requests seen so far this waits for the seventh. A failed ASSERT_TRUE leaves play
    // alone, and the calling test runs on.
    ASSERT_TRUE(game.wait_for(match_data, game.times_seen(match_data) + 3));
}

bool CoachedMatch::is_reminder(const Json& card) { return text_of(card["displayMode"]) == "coach_notice"; }

Json CoachedMatch::next_reminder(SocketListener& listener) {
    return listener.next("LIVE_GUIDANCE_UPDATE", is_reminder);
}

void CoachedMatch::play_on(double game_time, std::function<Json(double)> match_at) {
    game.show(match_at(game_time));
    // The task keeps its own time and its own match_at: begun at 100, it shows 100.5, then 101,
    // half a second apart.
    clock_.start("game", [this, game_time, match_at = std::move(match_at)](const Scope& scope) mutable {
        while (scope.sleep(500ms)) game.show(match_at(game_time += 0.5));
    });
}

}
