/*
 * Checks how the main page's match list is filled, kept and extended, by invoking the program's
 * commands from inside the page. The program starts before the client exists, and the page begins
 * to collect update events in between, so none can be missed. A test then asks for pages of
 * matches, waits for the first update where it needs the whole list, and changes what the client
 * answers or takes it away.
 */
#include <gtest/gtest.h>
#include "services/lcu/client_http.hpp"
#include "support/client_matches.hpp"
#include "support/league_client/scripted_league_client.hpp"
#include "support/net/match_story.hpp"
#include "support/patience.hpp"
#include "support/program/started_program.hpp"

// The player's matches, as the main page gets them beside a League client that has thirty.
namespace tarnivel::test {
namespace {

namespace resource = lcu::resource;

struct Matches : testing::Test {
    static constexpr std::int64_t count = 30;

    Profile profile;
    Display display;
    std::optional<ScriptedLeagueClient> client;
    // Destroyed before the client, the display and the profile that it uses, as it is declared
    // after them.
    std::optional<StartedProgram> program;

    void SetUp() override {
        program.emplace(profile, display, StartedProgram::Options{.environment = {{"TARNIVEL_PERF_SAFE_MODE", "1"}}});
        program->wait_for("main_ready");
        open_place("settings");  // Home would ask for the matches first
        // The closing true gives evaluate a plain value in place of whatever listen returns.
        program->evaluate("main",
                          "window.updates = []; tarnivel.listen('tarn:local-matches-updated', ([update]) => "
                          "updates.push(update)); true");

        client.emplace();
        Json::Items matches;
        // From 30 down to 1, so the newest comes first. Each match is answered both on its own
        // address and in the history.
        for (std::int64_t id = count; id >= 1; --id) {
            matches.push_back(client_match(id));
            client->answer(resource::game_detail(id), matches.back());
        }
        client->answer("/lol-match-history/v1/products/lol/current-summoner/matches", client_history(matches));
        // Each poll asks again and looks at the answer that an earlier poll brought, as the
        // promise is settled only later.
        program->wait_until("main",
                            "tarnivel.invoke('runtime_get_lcu_diagnostic').then((v) => window.seen = v), "
                            "window.seen?.status === 'ready'");
    }

    void open_place(std::string_view place) {
        const std::string link = fmt::format("document.querySelector('.bar a[href=\"#/{}\"]')", place);
        // It clicks until the link is marked as the current page; the question marks let it wait
        // while the bar isn't drawn yet.
        program->wait_until("main", fmt::format("{0}?.click(), {0}?.ariaCurrent === 'page'", link));
    }

    Json invoke(std::string_view command, std::string_view arguments) {
        // A refusal is turned into an object, so that it ends the wait and shows up in the checks.
        // The outcome is emptied first, or the previous command's value would be taken for this
        // one's.
        program->evaluate("main", fmt::format("window.outcome = null; tarnivel.invoke('{}', {}).then("
                                              "value => (window.outcome = value),"
                                              "error => (window.outcome = {{refused: String(error?.message ?? "
                                              "error)}})); true",
                                              command, arguments));
        return program->wait_until("main", "window.outcome");
    }
    Json page(int number) {
        // With 20 to a page, page 1 holds the matches 30 to 11 and page 2 holds 10 to 1, which
        // makes the entry 9 of page 2 the match 1.
        return invoke("player_inspector_get_local_matches",
                      fmt::format("{{payload: {{page: {}, pageSize: 20}}}}", number));
    }
};

TEST_F(Matches, AreThereAtOnceThenWholeAndStayWithoutAClient) {
    // Asked before any update has come, so this is the quick answer, not yet the whole one.
    const Json first = page(2);
    EXPECT_EQ(first["matches"].size(), 10);
    EXPECT_EQ(first["total"], 30);
    EXPECT_EQ(first["source"], "lcu-light");
    EXPECT_EQ(first["syncStatus"], "light-page-background-refreshing");

    const Json update = program->wait_until("main", "updates[0]");
    EXPECT_EQ(update["puuid"], "p-1");
    EXPECT_EQ(update["source"], "lcu");
    EXPECT_EQ(update["candidateCount"], 30);
    const Json newest = page(1)["matches"][0], oldest = page(2)["matches"][9];
    EXPECT_EQ(newest["gameId"], 30);
    EXPECT_EQ(newest["killParticipation"], 0.75);
    EXPECT_EQ(oldest["gameId"], 1);
    EXPECT_EQ(oldest["kills"], 5);
    EXPECT_TRUE(oldest["killParticipation"].is_null()) << "nobody knows the team's kills";

    client.reset();
    // Kept outside the lambda so that the message and the total below speak of the last answer
    // polled.
    Json offline;
    EXPECT_TRUE(eventually([&] { return (offline = page(1))["syncStatus"] == "offline-cache"; })) << offline.to_text();
    EXPECT_EQ(offline["total"], 30);

    open_place("matches");
    program->wait_until("main", "document.querySelectorAll('.line .match-row').length >= 20");
}

// The client lists a match some seconds after its end.
TEST_F(Matches, TheOneJustPlayedIsAwaitedAndNoOtherTakenForIt) {
    constexpr std::int64_t just_played = count + 1;
    const std::string history = "/lol-match-history/v1/products/lol/current-summoner/matches";
    // A text may stand on the page only briefly, so an observer notes each one that ever appears.
    // The set keeps it once, however often the page changes.
    program->evaluate("main", R"(
        window.told = new Set();
        const look = () => ["上一局你赢了", "上一局你输了"].filter((text) => document.body.innerText.includes(text)).forEach((text) => told.add(text));
        new MutationObserver(look).observe(document.body, { childList: true, subtree: true });
        location.hash = "/"; true)");
    // The session names match 31, which the history doesn't have yet.
    Json session = story_session();
    session.member("gameData").set("gameId", just_played);
    client->update(resource::gameflow_session, std::move(session));
    client->update(resource::gameflow_phase, "InProgress");
    program->wait_until("main", "document.body.innerText.includes('对方')");
    client->update(resource::gameflow_phase, "WaitingForStats");
    // The older matches are listed again while 31 is still missing: now the won match 30 could be
    // mistaken for it.
    program->wait_until("main", "document.querySelectorAll('.match-row').length > 4");

    Json lost = client_match(just_played);
    // Created 1,800,000 ms ago, which is half an hour.
    lost.set("gameCreation", system_clock().unix_ms() - 1'800'000);
    for (Json& player : lost.member("participants").items()) {
        Json& stats = player.member("stats");
        // Each player's result is turned round, so the player loses 31 after winning 30, and the
        // two texts tell the matches apart.
        stats.set("win", stats["win"] != Json(true));
    }
    // The detail is there before the history names the match, so whoever finds it in the list can
    // load it.
    client->answer(resource::game_detail(just_played), lost);
    client->answer(history, client_history({lost, client_match(count)}));
    program->wait_until("main", "told.has('上一局你输了')");
    // One text in the set means that the winning one never appeared, not even for a moment.
    EXPECT_EQ(program->evaluate("main", "told.size"), 1) << "he won the match before";
}

TEST_F(Matches, OfOtherPlayersAndModesAreShownAndNotListed) {
    constexpr std::int64_t aram = 450;
    client->answer(resource::game_detail(777), client_match(777, "p-9"));
    client->answer(resource::game_detail(778), client_match(778, "p-1", aram));
    // Asking for a page sets off the refresh; once its update is in, only the two loads below
    // could still change the total.
    page(1);
    program->wait_until("main", "updates[0]");
    const Json others = invoke("player_inspector_load_game", "{request: {gameId: 777}}");
    EXPECT_EQ(others["success"], true);
    EXPECT_EQ(others["game"]["participants"].size(), 10);
    EXPECT_EQ(invoke("player_inspector_load_game", "{request: {gameId: 778}}")["success"], true);
    // Neither 777, a match of another player, nor 778, the player's own in another mode, has been
    // added to the thirty.
    EXPECT_EQ(page(1)["total"], 30);
}

}
}
