/*
 * Runs the whole program between a scripted backend, League client, game and sidecar, and checks
 * what it uploads and stores about a match. The fixture prepares the backend's capabilities and
 * the signed-in player; a test then starts the program, moves it through a match or hands it a
 * finished one, and reads the outcome from requests the backend has seen or from files in the
 * profile. One test searches the uploaded archive for names, one follows the local calibration
 * records, and one switches the upload off while its request is open. The program works at its own
 * pace, so results are polled for before they are judged.
 */
#include <gmock/gmock.h>
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/zip.hpp"
#include "services/lcu/client_http.hpp"
#include "services/settings/account_identity.hpp"
#include "support/backend/scripted_backend.hpp"
#include "support/patience.hpp"
#include "support/program/coached_match.hpp"
#include "support/recording/finished_match.hpp"
#include "support/sidecar/scripted_sidecar.hpp"
#include "support/stored_reminders.hpp"

// Which of a player's matches leave his machine, what of them, and how they are kept from it.
namespace tarnivel::test {
namespace {

constexpr std::string_view package_sent = "POST /api/game-telemetry";

struct SentMatches : CoachedMatch {
    SentMatches() {
        backend.answer("GET /api/game-telemetry/capabilities", parsed(R"({"available": true, "channel": "beta",
            "schema_version": "game_telemetry_bundle_v3", "policy_version": "game_telemetry_beta_default_v3",
            "upload_epoch": 7, "official_truth_version": 1, "minimap_track_version": 1,
            "minimap_candidates_version": 1, "review_starts_version": 1})"));
        // The signed-in player is the third of the named players, so named_session() finds him in
        // the same place, and the owner of the finished match in the last test is built from the
        // same puuid.
        const NamedPlayer& own = named_players()[2];
        client.answer("/lol-summoner/v1/current-summoner", Json::object({{"puuid", own.puuid},
                                                                         {"gameName", own.name},
                                                                         {"tagLine", own.tag},
                                                                         {"summonerLevel", 30},
                                                                         {"summonerId", 31},
                                                                         {"accountId", 41}}));
    }
    static Json settings() {
        // The managed directory on another disk is bait: TellNobodysName searches the package for
        // "/media".
        return parsed(R"({"gameTelemetry": {"installSeenAtMs": 1},
            "recordingPreferences": {"version": 1, "quality": "720p30", "directory": "", "maxStorageGiB": 20,
                                     "autoCleanup": false, "onboardingCompleted": false,
                                     "managedDirectories": ["/media/lenkas-disk/Tarnivel"]}})");
    }
    Json state(StartedProgram& program) {
        return program.invoke("main", "runtime_game_telemetry", parsed(R"({"request": {"action": "state"}})"));
    }
    // The next cycle may be a minute away.
    bool is_sent(int times) const {
        return eventually([&] { return backend.times_seen(package_sent) >= times; });
    }
    ServerRequest sent(std::string_view path) const {
        // Takes the first POST whose path ends so. "/api/game-telemetry" does not match the
        // revocation, whose path goes on with "/revoke". Wait for the request before asking for
        // it, or this throws.
        for (ServerRequest& request : backend.seen())
            if (request.method == "POST" && request.path().ends_with(path)) return std::move(request);
        throw std::runtime_error("nothing was sent");
    }
    static std::string archive_in(const ServerRequest& request) {
        // The archive runs from the first ZIP entry header to the last multipart boundary, so it
        // has to be the last part of the body. Searching for the boundary from the end keeps
        // chance matches inside the compressed bytes from cutting it short.
        const std::size_t begin = request.body.find("PK\x03\x04"), end = request.body.rfind("\r\n--tarnivel-");
        return request.body.substr(begin, end - begin);
    }

    // Outlives the program, which the tests hold as a local variable.
    ScriptedBackend backend;
};

// The client's own words of who plays
Json named_session() {
    Json session = story_session();
    // Counts on across both teams: the first player of teamTwo takes the name after that of the
    // last in teamOne. There must be at least as many named players as players in the session.
    std::size_t place = 0;
    for (const char* team : {"teamOne", "teamTwo"})
        for (Json& player : session.member("gameData").member(team).items()) {
            const NamedPlayer& named = named_players()[place++];
            player.set("puuid", named.puuid);
            player.set("summonerName", named.name);
            // The internal spelling is lower case without spaces, as "Some Name" becomes
            // "somename".
            player.set("summonerInternalName", replace_all(to_lower(named.name), " ", ""));
        }
    return session;
}

// Every name in any spelling, and what else no package may tell
void expect_tells_nobody(const ZipReader& package, std::initializer_list<std::string> secrets) {
    for (const ZipEntry& entry : package.entries()) {
        // Text and secret are both put in lower case, so a name is found however it is
        // capitalised.
        const std::string text = to_lower(package.read(entry.name, 200 << 20).value());
        const auto expect_without = [&](const std::string& secret) {
            const std::size_t at = text.find(to_lower(secret));
            // The message is only built when the check fails, so the position is a real one by
            // then. It shows 200 characters around the find: one at 250 shows 150 to 350, one at
            // 40 starts at 0. The search goes on after a failure and reports further finds.
            EXPECT_EQ(at, text.npos) << entry.name << " tells " << secret << ": "
                                     << text.substr(at < 100 ? 0 : at - 100, at == text.npos ? 0 : 200);
        };
        // The first 40 characters of the puuid also catch one that was shortened to 40 characters
        // or more.
        for (const NamedPlayer& player : named_players())
            for (const std::string& secret :
                 {player.name, replace_all(player.name, " ", ""), player.tag, player.puuid, player.puuid.substr(0, 40)})
                expect_without(secret);
        for (const std::string& secret : secrets) expect_without(secret);
    }
}

TEST_F(SentMatches, TellNobodysName) {
    ScriptedSidecar sidecar;
    // Has to be set before the program starts, because a process gets its environment at its
    // start.
    const Variable executable("TARNIVEL_OSTREL_EXE", sidecar.program().string());
    sidecar.show(parsed(R"({"minimap": {"enabled": true, "box": [980, 420, 1280, 720]},
        "minimap_champions": [{"champion": "ahri", "confidence": 0.9,
                               "game_coord": {"x": 7400, "y": 7300, "xy_valid": true}}]})"));
    client.answer(lcu::resource::game_detail(7001), official_detail(7001));
    StartedProgram program = start(settings());
    program.wait_for("main_ready");
    client.update(lcu::resource::gameflow_phase, "InProgress");
    client.update(lcu::resource::gameflow_session, named_session());
    play_on(240, named_story_at);
    const fs::path recordings = profile.data_folder() / "data/raw";
    // The match may only end once a recording holds four samples, or there would be little to
    // pack. The folder need not exist yet: with an error code the iterator is simply at its end
    // instead of throwing, and the next try looks again.
    ASSERT_TRUE(eventually([&] {
        std::error_code none;
        for (const auto& recording : fs::directory_iterator(recordings, none))
            if (const auto samples = read_file(recording.path() / "live_client_samples.jsonl"))
                return std::ranges::count(*samples, '\n') >= 4;
        return false;
    }));
    client.update(lcu::resource::gameflow_phase, "EndOfGame");

    ASSERT_TRUE(is_sent(1));
    const ZipReader package = ZipReader::from_memory(archive_in(sent("/api/game-telemetry"))).value();
    // An empty package would pass the search for names, and the two lines below need entries 0 and
    // 1.
    ASSERT_GE(package.entries().size(), 5u);
    EXPECT_EQ(package.entries()[0].name, "manifest.json");
    EXPECT_EQ(package.entries()[1].name, "match_summary.json");
    expect_tells_nobody(package, {profile.data_folder().string(), "/media", "\"token\"", "tarnivel:", "riot:", "lena"});
    EXPECT_EQ(state(program)["pendingCount"], Json(1)) << "the backend has refused it";
}

// The player in the jungle, while the top laner and the support of his team are dead: the dragon is a risk.
Json jungler_without_bot_lane(double game_time) {
    Json match = with_player_in("JUNGLE", named_story_at(game_time));
    for (Json& player : match.member("allPlayers").items())
        if (one_of(std::as_const(player)["championName"], {"Garen", "Thresh"})) {
            player.set("isDead", true);
            // Both come back at 350 seconds of game time: at 100 they have 250 seconds left, at
            // 292 they have 58. The lower bound keeps the timer at one second from 349 on, as they
            // are still reported dead.
            player.set("respawnTimer", std::max(350 - game_time, 1.0));
        }
    return match;
}

// The coach's judgement can only be checked against what the game itself said.
TEST_F(SentMatches, AreKeptForCheckingTheCoach) {
    ScriptedSidecar sidecar;
    const Variable executable("TARNIVEL_OSTREL_EXE", sidecar.program().string());
    sidecar.show(parsed(R"({"heroes": []})"));
    // With a rule for the jungler's calls, his lights would be that rule's.
    StartedProgram program = start(reminder_settings(stored_rule(), settings().to_text()));
    program.wait_for("main_ready");
    ASSERT_TRUE(backend.wait_for("GET /api/game-telemetry/capabilities"));
    program.invoke("main", "settings_save_beta_coach_features",
                   parsed(R"({"payload": {"JUNGLE": {"statusLights": true}}})"));
    // Gathers the lines of one stream of one match over all player folders. A folder or file that
    // is not there yet counts as no rows, so this can be polled from the start of the match.
    const auto rows = [&](std::string_view game_id,
                          std::string_view stream = "raw_game_snapshots.ndjson") -> std::vector<Json> {
        std::error_code none;
        std::vector<Json> found;
        for (const auto& player : fs::directory_iterator(profile.data_folder() / "status-calibration", none)) {
            const std::string text = read_file(player.path() / game_id / stream).value_or("");
            for (const std::string_view line : split(text, '\n'))
                if (!line.empty()) found.push_back(parsed(line));
        }
        return found;
    };
    client.update(lcu::resource::gameflow_phase, "InProgress");
    // The session keeps the id 7001 for the second match; the first one is played under 7002, so
    // that the rows of the two cannot be mixed up.
    Json session = with_player_in("JUNGLE", named_session());
    client.update(lcu::resource::gameflow_session, changed_at(session, "/gameData/gameId", 7002));
    // The fifth player is a bot, which is all that keeps this match from being recorded.
    play(changed_at(jungler_without_bot_lane(100), "/allPlayers/4/isBot", true));
    EXPECT_TRUE(rows("7002").empty()) << "not everybody was a person";

    client.update(lcu::resource::gameflow_session, session);
    play_on(292, jungler_without_bot_lane);
    ASSERT_TRUE(eventually([&] { return rows("7001", "runtime_decision_events.jsonl").size() >= 1; }));
    ASSERT_TRUE(eventually([&] { return rows("7001").size() >= 6; }));
    for (const char* stream : {"raw_game_snapshots.ndjson", "runtime_decision_events.jsonl", "raw_hp_frames.ndjson"})
        for (const Json& row : rows("7001", stream))
            for (const NamedPlayer& player : named_players())
                EXPECT_FALSE(row.to_text().contains(player.name)) << player.name << " in " << stream;

    program.evaluate("main", "location.hash = '#/settings/data'");
    // The switches are only clicked once the page shows its one line of output.
    program.wait_until("main", "[...document.querySelectorAll('.settings-rows output small')].length === 1");
    program.evaluate("main", "[...document.querySelectorAll('.settings-rows .switch')].at(-1).click()");
    // The click returns before the choice is stored. A missing file, account or field does not
    // count as switched off: an empty optional is not equal to false, so only a stored false ends
    // the wait.
    ASSERT_TRUE(eventually([&] {
        const Json stored = read_json(profile.data_folder() / "settings.json").value_or(Json());
        const Json& accounts = stored["statusCalibration"]["accounts"];
        return !accounts.empty() && accounts.members().front().value["enabled"].as_bool() == false;
    }));
    const std::size_t until_then = rows("7001").size();
    constexpr std::string_view match_data = "GET /liveclientdata/allgamedata";
    // Five more reads of the game's data show that the program still follows the match, so the
    // rows stay away because of the switch. With 8 rows before, 8 or 9 are accepted now.
    ASSERT_TRUE(game.wait_for(match_data, game.times_seen(match_data) + 5));
    EXPECT_LE(rows("7001").size(), until_then + 1) << "one may have been on its way";
}

// Whether the backend still hears from there
bool is_connected(std::string_view peer) {
    const auto port = parse_u64(peer.substr(peer.rfind(':') + 1)).value();
    const std::string from_there = fmt::format(":01BB 0100007F:{:04X} 01 ", port);
    return read_file("/proc/net/tcp").value().contains(from_there);
}

TEST_F(SentMatches, StopAtOnceWhenThePlayerSwitchesOff) {
    const FinishedMatch::Owner owner{"riot:" + named_players()[2].puuid, settings::user_scope_key_for_identity("lena")};
    // The match ended an hour ago and is written before the program starts, so the upload needs no
    // game to be played.
    FinishedMatch match(profile.data_folder() / "data/raw", 6001, owner, system_clock().unix_ms_u64() - 3'600'000);
    match.add_sample(60);
    match.write();
    // Held before the start, so that the upload is still open when the player clicks.
    backend.hold(package_sent);
    StartedProgram program = start(settings());
    program.wait_for("main_ready");
    program.evaluate("main", "location.hash = '#/settings/data'");
    const std::string is_on = "document.querySelector('.settings-rows .switch')?.checked";
    program.wait_until("main", is_on);
    ASSERT_TRUE(is_sent(1));
    const ServerRequest held = sent("/api/game-telemetry");
    // Without this, a connection that had never been found would pass for one that was closed.
    ASSERT_TRUE(is_connected(held.peer));

    const TimePoint clicked = system_clock().now();
    program.evaluate("main", "document.querySelector('.settings-rows .switch').click()");
    ASSERT_TRUE(eventually([&] { return !is_connected(held.peer); }));
    EXPECT_LT(system_clock().now() - clicked, 10s);  // of the 30 minutes that it may take

    constexpr std::string_view revoked = "POST /api/game-telemetry/revoke";
    ASSERT_TRUE(backend.wait_for(revoked));
    // Skips the 13 characters of the marker itself and takes the 36 of a UUID written with
    // hyphens.
    const std::string request_id = held.body.substr(held.body.find("request_id\":\"") + 13, 36);
    EXPECT_EQ(parsed(sent("/revoke").body), Json::object({{"request_ids", Json::array({request_id})}}));
    // Folders may stay in the queue, but no file.
    for (const auto& file : fs::recursive_directory_iterator(profile.data_folder() / "data/game-telemetry-queue"))
        EXPECT_TRUE(file.is_directory()) << file.path();
}

}
}
