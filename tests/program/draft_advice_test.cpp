/*
 * Takes the program through champion select with a scripted client and backend, and checks its
 * advice in three places: the results on the local socket, the text of the overlay pages, and the
 * bounds of the desktop windows. Settings and backend answers are prepared first, then begin_draft
 * starts the program and moves the client into the draft. Tests about placement also put up a
 * window for the client, since the overlay takes its place from the room beside that window. Pages
 * and windows are found by the same labels.
 */
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "platform/system/windows.hpp"
#include "services/lcu/client_http.hpp"
#include "support/backend/scripted_backend.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/league_client/scripted_league_client.hpp"
#include "support/net/socket_listener.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/program/started_program.hpp"

// What the player is told while champions are chosen.
namespace tarnivel::test {
namespace {

// The overlay's page. The program's main window has the label "main", which is written out where
// it is meant, as in put_back.
constexpr std::string_view main = "overlay-main";
constexpr std::string_view analysis = "POST /api/algo/realtime";

// The constructor sets DISPLAY for the test process too, because list_windows is given no display
// to look at. It stores the settings before a program exists, with English as the language, since
// the tests look for English words.
struct DraftAdvice : testing::Test {
    DraftAdvice() {
        setenv("DISPLAY", display.name().c_str(), 1);
        profile.store_settings(parsed(R"({"authSession": {"token": "t"}, "clientLocale": "en-US"})"));
    }

    // The player is in cell 0 at the top and a teammate in cell 1 in the middle, with champion 103
    // unless told otherwise; 0 stands for no pick yet. The listener is made after main_ready, when
    // the program is up to be listened to. The session is set before the phase, so that it is
    // already there when the program learns that the draft has begun.
    void begin_draft(int queue = 420, int picked_by_mid = 103) {
        program.emplace(profile, display, StartedProgram::Options{.environment = {{"TARNIVEL_PERF_SAFE_MODE", "0"}}});
        program->wait_for("main_ready");
        listener.emplace();
        client.update(lcu::resource::champ_select_session,
                      parsed(fmt::format(R"({{"gameId": 7001, "queueId": {}, "localPlayerCellId": 0, "theirTeam": [],
                          "actions": [], "myTeam": [{{"cellId": 0, "championId": 0, "assignedPosition": "top"}},
                          {{"cellId": 1, "championId": {}, "assignedPosition": "middle"}}]}})",
                                         queue, picked_by_mid)));
        client.update(lcu::resource::gameflow_phase, "ChampSelect");
    }
    // While there is no draft on the page the expression is undefined and the wait goes on. The
    // words are put between double quotes in the script without escaping, so they may hold an
    // apostrophe but no double quote.
    void wait_for_words(std::string_view words) {
        program->wait_until("overlay-main",
                            fmt::format("document.querySelector('.draft')?.innerText.includes(\"{}\")", words));
    }

    // The client's own window, in front of the program's
    void show_client(const Bounds& place) {
        // Waiting for the main window first makes the client's window the later one, which puts it
        // in front.
        program->wait_for_main_window();
        client_window.emplace(place, display.name(), "LeagueClient.exe");
    }
    // Windows are told apart by their title, which ends in the page's label. A hidden window gives
    // an empty result just as a missing one does, so this also serves to see that a window has
    // gone.
    static std::optional<Bounds> place_of(std::string_view label) {
        const auto windows = list_windows().value();
        for (const DesktopWindow& found : windows)
            if (found.visible && found.title == fmt::format("Tarnivel — {}", label)) return found.bounds;
        return {};
    }

    // By its grip, once it has settled beside the client and is as tall as its text
    void drag(std::string_view label, int x, int y) {
        std::optional<Bounds> before;
        // The place must be the same in two polls running and once more half a second later. The
        // first poll can't succeed, as there is nothing yet to compare with. Without this the
        // window could still be moving by itself when it is taken hold of, and the distances below
        // would be measured from a wrong start.
        const auto has_settled = [&] {
            const auto previous = std::exchange(before, place_of(label));
            return before && before == previous && Scope().sleep(500ms) && place_of(label) == before;
        };
        ASSERT_TRUE(eventually(has_settled));
        // The grip is reached 16 pixels to the right of the window's corner and 18 below it.
        const int start_x = before->x + 16, start_y = before->y + 18;
        display.move_pointer(start_x, start_y);
        display.press();
        // The window follows the pointer from where that is when the page has asked for it.
        constexpr int slack = 8;
        bool is_aside = false;
        // The pointer goes to and fro between the start and 8 pixels beside it until the window is
        // seen to move. A single movement could come before the page has asked for the drag and
        // would then be lost.
        EXPECT_TRUE(eventually([&] {
            display.move_pointer(start_x + (std::exchange(is_aside, !is_aside) ? slack : 0), start_y);
            return place_of(label) != before;
        })) << label;
        display.move_pointer(start_x + x, start_y + y);
        // As the drag may have begun at either end of that movement, x may be off by up to 8
        // pixels, while y was not varied and must be exact. A window at 1212 that is dragged by
        // -200 may stand from 1004 to 1020. Callers therefore ask place_of where it really is.
        EXPECT_TRUE(eventually([&] {
            const auto place = place_of(label);
            return place && std::abs(place->x - before->x - x) <= slack && place->y == before->y + y;
        })) << label;
        display.release();
    }

    // A page that isn't there yet gives null, and one that runs scripts gives 1.
    void wait_for_windows(std::initializer_list<std::string_view> labels) {
        for (const std::string_view label : labels)
            ASSERT_TRUE(eventually([&] { return !program->evaluate_if_there(label, "1").is_null(); })) << label;
    }

    // Members are destroyed from the last to the first: the listener, the client's window and the
    // program go before the backend, the client, the display and the profile that the program
    // works with.
    Profile profile;
    Display display{1920, 1080};
    ScriptedLeagueClient client;
    ScriptedBackend backend;
    std::optional<StartedProgram> program;
    std::optional<ScriptedGameWindow> client_window;
    std::optional<SocketListener> listener;
};

TEST_F(DraftAdvice, SaysWhomToPick) {
    backend.answer(analysis, parsed(R"({"data": {"dashboard": {
        "top_picks": [{"hero": {"key": "Garen"}, "matchupWinRate": 0.53}],
        "match_forecast": {"matchups": {"TOP": {"wr": 0.48}}}}}})"));
    begin_draft();
    // Results without picks may come first, so they are read until one has some. The backend's
    // matchupWinRate of 0.53 then appears as wr and on the page as "wins 53%". The role is TOP
    // because that is the position of the player's cell.
    Json result = listener->next("ALGO_RESULT");
    while (result["top_picks"].items().empty()) result = listener->next("ALGO_RESULT");
    EXPECT_EQ(result["top_picks"][0]["wr"], 0.53);
    EXPECT_EQ(result["match_forecast"]["lanes"]["TOP"]["matchup_wr"], 0.48);
    EXPECT_EQ(result["_role"], "TOP");
    wait_for_words("Garen");
    wait_for_words("wins 53%");
}

TEST_F(DraftAdvice, SaysThatItCantBeReached) {
    // Four routes are scripted to fail with 503, and the result must list four attempts with that
    // status.
    for (const char* request : {"POST /api/algo/realtime", "POST /algo/realtime", "POST /api/analyze", "POST /analyze"})
        backend.answer(request, Json::object(), 503);
    begin_draft();
    Json result = listener->next("ALGO_RESULT");
    while (result["error"] != Json(true)) result = listener->next("ALGO_RESULT");
    EXPECT_EQ(result["attempts"].size(), 4u);
    for (const Json& attempt : std::as_const(result)["attempts"].items())
        EXPECT_EQ(attempt["status"], 503) << attempt.to_text();
    wait_for_words("Advice can't be reached right now.");
    // The count is taken once the failure is on the page, so one request more means that the
    // program has asked again without being told to.
    const int asked = backend.times_seen(analysis);
    EXPECT_TRUE(backend.wait_for(analysis, asked + 1)) << "it is tried again";
}

TEST_F(DraftAdvice, LetsThePlayerSayWhoPlaysWhere) {
    backend.answer(analysis, Json::object());
    begin_draft();
    show_client({320, 180, 1280, 720});  // it has the keyboard: the panel of lanes stays away while Home has it
    // The same draft as before, but with the teammate's pick of 103 listed as a completed action,
    // which begin_draft leaves out.
    client.update(lcu::resource::champ_select_session,
                  parsed(R"({"gameId": 7001, "queueId": 420, "localPlayerCellId": 0, "theirTeam": [],
                             "actions": [[{"type": "pick", "completed": true, "actorCellId": 1, "championId": 103}]],
                             "myTeam": [{"cellId": 0, "championId": 0, "assignedPosition": "top"},
                                        {"cellId": 1, "championId": 103, "assignedPosition": "middle"}]})"));
    constexpr std::string_view lanes = "overlay-lane";
    wait_for_windows({lanes});
    program->wait_until(lanes, "document.querySelector('.lanes li:nth-child(3)')?.innerText.includes('Ahri')");
    program->wait_until(lanes, "document.querySelector('.lanes li:nth-child(3) button').click(), true");
    program->wait_until(lanes, "document.querySelector('.lanes li:nth-child(2) button:enabled')?.click(), true");
    program->wait_until(lanes, "document.querySelector('.lanes li:nth-child(2)').innerText.includes('Ahri')");
    // Ahri is champion 103 and moves from the third lane to the second, so the new request must
    // give JUNGLE to "103". The body is searched as text, so the spelling must match without
    // spaces.
    EXPECT_TRUE(eventually([&] {
        return std::ranges::any_of(backend.seen(), [](const ServerRequest& request) {
            return request.path() == "/api/algo/realtime" &&
                   request.body.contains(R"("myLaneAssignments":{"JUNGLE":"103"})");
        });
    })) << "advice is asked for anew";
}

TEST_F(DraftAdvice, StandsInWindowsOfItsOwn) {
    // The stored settings are read and added to, so that the token and the language from the
    // constructor stay in them.
    Json settings = read_json(profile.data_folder() / "settings.json").value();
    settings.set("overlayToggles", parsed(R"({"draftSummaryStandalone": true, "draftTeamStandalone": true})"));
    profile.store_settings(settings);
    backend.answer(analysis, parsed(R"({"data": {"dashboard": {
        "top_picks": [{"hero": {"key": "Garen"}}], "match_forecast": {"matchups": {"TOP": {"wr": 0.48}}}}}})"));
    begin_draft();
    wait_for_words("Garen");
    wait_for_windows({"overlay-draft-summary", "overlay-draft-team"});
    program->wait_until("overlay-draft-summary", "document.querySelector('.meetings')?.innerText.includes('48%')");
    program->wait_until("overlay-draft-team", "document.querySelector('.team')?.innerText.includes('Mid')");
    // With a window of its own the summary must be gone from the overlay. The second button in its
    // header brings it back there, with the same 48% from the scripted wr of 0.48.
    EXPECT_EQ(program->evaluate("overlay-main", "!!document.querySelector('.meetings')"), Json(false));

    program->wait_until("overlay-draft-summary", "document.querySelectorAll('header button')[1].click(), true");
    program->wait_until("overlay-main", "document.querySelector('.meetings')?.innerText.includes('48%')");
}

TEST_F(DraftAdvice, HasItsWindowsInAClashBeforeAnybodyHasPicked) {
    Json settings = read_json(profile.data_folder() / "settings.json").value();
    settings.set("overlayToggles", parsed(R"({"draftTeamStandalone": true})"));
    profile.store_settings(settings);
    // The queue is also given in the gameflow session, ahead of the draft and with the same id
    // that begin_draft then puts in the champion select session.
    client.update(lcu::resource::gameflow_session,
                  parsed(R"({"phase": "ChampSelect", "map": {"id": 11}, "gameData": {"queue": {"id": 700}}})"));
    begin_draft(700, 0);
    show_client({320, 180, 1280, 720});
    wait_for_windows({"overlay-lane", "overlay-draft-team"});
    program->wait_until("overlay-lane", "document.querySelector('.lanes li')?.innerText.includes('You')");
    program->wait_until("overlay-draft-team", "document.body.innerText.includes('stays hidden until the match')");
}

TEST_F(DraftAdvice, HidesNothingOfTheClient) {
    backend.answer(analysis, parsed(R"({"data": {"dashboard": {"top_picks": [{"hero": {"key": "Garen"}}]}}})"));
    begin_draft();
    show_client({320, 180, 1280, 720});
    wait_for_words("Garen");
    // The client reaches from 320 to 1600 on a display 1920 wide. That leaves just 320 pixels on
    // its right, the full width of the overlay, which therefore starts at 1600.
    const auto is_beside = [&] {
        const auto place = place_of(main);
        return place && place->x == 1600 && place->width == 320 && place->height < 200;
    };
    EXPECT_TRUE(eventually(is_beside)) << "as tall as its text";

    // Now the client ends at 1760 and leaves 160 pixels on either side, too few for 320, so the
    // overlay folds to a width of 92.
    client_window->move({160, 90, 1600, 900});
    const auto has_width = [&](int width) {
        return eventually([&] {
            const auto place = place_of(main);
            return place && place->width == width;
        });
    };
    ASSERT_TRUE(has_width(92)) << "there is no room beside it";
    const Bounds folded = *place_of(main);
    // Half of the folded width of 92 is 46, so the click lands in the middle of it. Opening must
    // work although there is still no room.
    display.click(folded.x + 46, folded.y + 21);
    EXPECT_TRUE(has_width(320)) << "the player wants to read it";
}

// Goes through the ways in which folding and place depend on each other. Beside a client that
// leaves room the overlay is open and has no button to fold it; once dragged away it can be folded
// and opened at its own corner. "Put back" returns it to the place that follows from the client,
// open or folded according to the room there.
TEST_F(DraftAdvice, FoldsWhereThePlayerHasPutIt) {
    backend.answer(analysis, parsed(R"({"data": {"dashboard": {"top_picks": [{"hero": {"key": "Garen"}}]}}})"));
    begin_draft();
    // Clicks the middle of an element with the real pointer. The page gives coordinates within
    // itself, so the window's corner is added. It answers once its inner width equals that of the
    // window; before that, just after folding or opening, the element could still be where the old
    // layout had it.
    const auto click = [&](std::string_view selector) {
        const Bounds window = *place_of(main);
        const Json at = program->wait_until(main, fmt::format("(found => found && innerWidth === {} && [found.x + "
                                                              "found.width / 2, found.y + found.height / 2])"
                                                              "(document.querySelector('{}')?.getBoundingClientRect())",
                                                              window.width, selector));
        display.click(window.x + static_cast<int>(*at[0].as_f64()), window.y + static_cast<int>(*at[1].as_f64()));
    };
    const auto is_at = [&](const Bounds& corner, int width) {
        return eventually([&] {
            const auto place = place_of(main);
            return place && place->x == corner.x && place->y == corner.y && place->width == width;
        });
    };
    const auto width_is = [&](int width) {
        return eventually([&] {
            const auto place = place_of(main);
            return place && place->width == width;
        });
    };
    // The button is on the settings page of the main window and is looked for by its text until it
    // has been drawn.
    const auto put_back = [&] {
        program->evaluate("main", "location.hash = '/settings/program'");
        program->wait_until("main",
                            "(found => found && (found.click(), true))([...document.querySelectorAll('.button')]"
                            ".find(({ innerText }) => innerText === 'Put back'))");
    };
    show_client({100, 60, 1100, 700});
    // The client ends at 100 + 1100 = 1200 and begins at 60, and the overlay keeps 12 pixels from
    // both, which gives 1212 and 72. At a width of 320 it ends at 1532, well within the display.
    const Bounds in_the_room = {1212, 72};
    ASSERT_TRUE(is_at(in_the_room, 320));
    EXPECT_EQ(program->evaluate(main, "document.querySelector('header [aria-label=Fold]')"), Json());
    drag(main, -200, 100);
    // The corner is read after the drag, as drag allows some pixels of difference in x. Moved by
    // about -200 the overlay lies over the client, which ends at 1200.
    const Bounds on_client = *place_of(main);
    click("header [aria-label=Fold]");
    EXPECT_TRUE(is_at(on_client, 92)) << "there it was only open because it had room";
    put_back();
    EXPECT_TRUE(is_at(in_the_room, 320));

    client_window->move({160, 90, 1600, 900});
    ASSERT_TRUE(width_is(92));
    // Folded for want of room, this is the place that the last put_back must lead to again.
    const Bounds beside_client = *place_of(main);
    click(".folded");
    ASSERT_TRUE(width_is(320));
    // The second drag starts where the first one ended, so folding and opening are tried at two
    // corners and the place of the first must not come back in the second round.
    for (const int left : {-300, -200}) {
        drag(main, left, 150);
        const Bounds own = *place_of(main);
        click("header [aria-label=Fold]");
        EXPECT_TRUE(is_at(own, 92));
        click(".folded");
        EXPECT_TRUE(is_at(own, 320));
    }
    // The player had opened it, but putting it back also gives up that choice: the client still
    // leaves too little room, so it is folded.
    put_back();
    EXPECT_TRUE(is_at(beside_client, 92));
}

// What a page keeps itself is lost on a full disk.
TEST_F(DraftAdvice, StaysWhereThePlayerHasPutItThoughThePageForgetsThat) {
    backend.answer(analysis, parsed(R"({"data": {"dashboard": {"top_picks": [{"hero": {"key": "Garen"}}]}}})"));
    begin_draft();
    show_client({100, 60, 1100, 700});
    ASSERT_TRUE(eventually([] { return place_of(main) && place_of(main)->x == 1212; }));
    drag(main, -200, 100);
    const Bounds own = *place_of(main);
    // Leaving the draft hides the overlay. Its storage is cleared while it is hidden, so that when
    // it is shown again the place has to come from somewhere other than the page's localStorage.
    client.update(lcu::resource::gameflow_phase, "Lobby");
    ASSERT_TRUE(eventually([] { return !place_of(main); }));
    program->evaluate(main, "localStorage.clear()");
    client.update(lcu::resource::gameflow_phase, "ChampSelect");
    // The button to fold is missing while the overlay stands in the room beside the client, so its
    // presence shows that the place is taken as the player's own.
    program->wait_until(main, "!!document.querySelector('header [aria-label=Fold]')");
    EXPECT_TRUE(eventually([&] { return place_of(main) && place_of(main)->x == own.x && place_of(main)->y == own.y; }));
}

TEST_F(DraftAdvice, ItsWindowsGoWhereThePlayerPutsThemAndAway) {
    begin_draft();
    show_client({320, 180, 1280, 720});
    constexpr std::string_view lanes = "overlay-lane";
    wait_for_windows({lanes, main});
    // The header holds the grip, so the lanes must have been drawn before they can be dragged.
    program->wait_until(lanes, "document.querySelector('.lanes header') !== null");
    drag(lanes, 200, 400);

    for (const std::string_view label : {lanes, main}) {
        program->wait_until(label, "document.querySelector('.close')?.click(), true");
        EXPECT_TRUE(eventually([&] { return !place_of(label); })) << label;
    }
}

}
}
