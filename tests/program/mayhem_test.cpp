/*
 * Runs the program beside a scripted backend, a scripted client and a game window that shows drawn
 * augment cards, and reads the overlays' text. In a match the cards go from the window's picture
 * through the program to the backend's choice question, and the grades come back onto the overlay;
 * in champion select the client's bench leads to a question about heroes instead. The backend's
 * answers are set before the program starts, and the window is there before the client tells of
 * the match or the selection.
 */
#include <gmock/gmock.h>
#include "base/core/json_fields.hpp"
#include "platform/system/windows.hpp"
#include "services/lcu/client_http.hpp"
#include "support/backend/scripted_backend.hpp"
#include "support/drawn_text/drawn_offer.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/net/socket_listener.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/program/coached_match.hpp"

namespace tarnivel::test {
namespace {

// Used both to set the answer and to count the questions, so both speak of the same address.
constexpr const char* choice = "POST /api/aram/overlay/choice";
const std::vector<std::string> first_offer{"珠光护手", "歌利亚巨人", "面包和果酱"};

// The ids follow the places: the first name gets 1001, the last 1010. The version has to be the
// one that the manifest in MayhemMatch names.
Json catalogue() {
    Json items = Json::array();
    for (const char* name : {"珠光护手", "歌利亚巨人", "面包和果酱", "无休回复", "虚幻武器", "尤里卡", "坦克引擎",
                             "升级收集者", "物理转魔法", "魔法转物理"})
        items.push(Json::object({{"id", 1001 + items.size()}, {"key", name}, {"name", name}}));
    return Json::object({{"version_key", "16.15"}, {"items", items}});
}

// The middle one of the cards is the best.
Json grades(const Json& question) {
    Json entries = Json::array();
    for (const Json& id : question["offered_augment_ids"].items()) {
        // Places count from 1, and place 2 gets the S. Three cards are thus graded B, S, B and
        // four B, S, B, B, whatever their ids are.
        const std::size_t place = entries.size() + 1;
        entries.push(changed(parsed(R"({"score":1,"reason":"","status":"ok","pick_rate":0.1,"synergy_ids":[]})"),
                             fmt::format(R"({{"id":{},"offered_index":{},"grade":"{}"}})", id.to_text(), place,
                                         place == 2 ? "S" : "B")));
    }
    return Json::object({{"schema_version", "mayhem_overlay_choice_v3"}, {"recommendations", entries}});
}

struct MayhemMatch : CoachedMatch {
    MayhemMatch() {
        backend.answer("GET /api/aram/cache/manifest", parsed(R"({"version_key":"16.15"})"));
        backend.answer("GET /api/aram/augments/catalog", catalogue());
        // Functions that run in the test's own process and take no display name, such as
        // list_windows, find the display through this variable.
        setenv("DISPLAY", display.name().c_str(), 1);
    }
    void begin() {
        // The phase is told before the session here; the story starts only when the client has
        // both.
        client.update(lcu::resource::gameflow_phase, "InProgress");
        Json session = story_session();
        Json& game_data = session.member("gameData");
        game_data.set("gameId", 7001);
        game_data.set("gameMode", "KIWI");
        game_data.set("queue", parsed(R"({"id":2400,"gameMode":"KIWI"})"));
        game_data.set("teamOne", parsed(R"([{"puuid":"p-1","championId":103}])"));
        session.set("map", parsed(R"({"id":12})"));
        client.update(lcu::resource::gameflow_session, std::move(session));
        play_on(100);
    }
    void offer(ScriptedGameWindow& window, const std::vector<std::string>& names) {
        // Drawn at the size of the window that the tests open, so a place in the picture is the
        // same place in the window. Without names there are no cards.
        const BgrFrame picture = draw_offer(1280, 720, names);
        window.show(picture.width, picture.height, picture.pixels);
    }
    // What stands on the cards, from left to right
    static void expect_grades(StartedProgram& program, std::string_view expected) {
        const Scope scope = Scope().within(patience);
        Json shown;
        // The overlay's page may not exist yet, so it is asked only if it is there. White space is
        // dropped, which makes one word of grades on separate cards: "B", "S", "B" are read as
        // "BSB". The loop ends on the expected text or when patience runs out, and the check below
        // then shows the last text.
        while (shown != Json(expected) && scope.sleep(50ms))
            shown = program.evaluate_if_there("overlay-mayhem", "document.body.innerText.replace(/\\s/g, '')");
        EXPECT_EQ(shown, Json(expected));
    }

    ScriptedBackend backend;
};

TEST_F(MayhemMatch, GradesEachOfferedAugment) {
    backend.answer_with(choice, grades);
    StartedProgram program = start(parsed(R"({"clientLocale": "en-US"})"));
    program.wait_for_main_window();
    ScriptedGameWindow window({100, 50, 1280, 720}, display.name());
    offer(window, first_offer);
    begin();
    expect_grades(program, "BSB");
    // The same cards stood there during the whole wait, yet the backend was asked once.
    EXPECT_EQ(backend.times_seen(choice), 1);

    // The page may know the grades a moment before its window is put in its place.
    EXPECT_TRUE(eventually([] {
        const auto windows = list_windows().value();
        const auto overlay = std::ranges::find(windows, "Tarnivel — overlay-mayhem", &DesktopWindow::title);
        return overlay != windows.end() && overlay->bounds == Bounds{384, 328, 713, 216};
    }));
    display.click(740, 436);  // through the grade, on the middle card
    // The window starts at 100, 50, so the click at 740, 436 reaches it at 640, 386. That point
    // lies inside the overlay, which spans 384 to 1097 across and 328 to 544 down, so the overlay
    // must let clicks pass.
    EXPECT_TRUE(window.wait_for("click 640 386"));

    offer(window, {});
    // The old grades have to go before the next offer comes; otherwise they could be taken for its
    // answer.
    expect_grades(program, "");
    // The first three cards are those of the first offer, so only a fresh answer for all four
    // gives the last B.
    offer(window, {"珠光护手", "歌利亚巨人", "面包和果酱", "尤里卡"});
    expect_grades(program, "BSBB");
}

// Without the service's help: the overlay knows its grades.
TEST_F(MayhemMatch, TellsWhichAugmentToTake) {
    backend.answer_with(choice, grades);
    backend.answer("GET /api/ai-feature-policy", parsed(R"({"enabled": true, "mayhemCompanionV2": true})"));
    StartedProgram program = start(parsed(R"({"clientLocale": "en-US", "aiFeaturePolicy": {"mayhemCompanionV2": true},
        "activeVisualConfig": {"coachVoiceEnabled": true, "liveQuestionAnswersEnabled": true, "volume": 50}})"));
    program.wait_for_main_window();
    ScriptedGameWindow window({100, 50, 1280, 720}, display.name());
    offer(window, first_offer);
    begin();
    expect_grades(program, "BSB");
    // The void keeps evaluate from having to bring back what listen returns.
    program.evaluate(
        "overlay-main",
        "void window.tarnivel.listen('tarn:live-question-answer', ({ result }) => (window.answer = result))");
    // While the match has only just begun, the coach may say that he isn't ready; then the player asks again.
    Json answer;
    int asked = 0;
    EXPECT_TRUE(eventually([&] {
        Json question = parsed(R"({"op": "live_question", "rawText": "Which augment should I pick?"})");
        // Each attempt has an id of its own, lq-1-1, then lq-1-2 and so on, so a repeated question
        // is a new one.
        question.set("requestId", fmt::format("lq-1-{}", ++asked));
        // Emptied before each question, or the wait would end at once with the answer to the one
        // before.
        program.evaluate("overlay-main", "void (window.answer = null)");
        program.invoke("overlay-main", "coach_voice_control", Json::object({{"payload", std::move(question)}}));
        program.wait_until("overlay-main", "Boolean(window.answer)");
        answer = program.evaluate("overlay-main", "window.answer");
        // The middle card of the first offer, which grades gives the S.
        return answer["answer"]["voiceLine"] == Json("I'd pick 歌利亚巨人.");
    })) << answer.to_text();
    EXPECT_EQ(backend.times_seen("POST /api/coach/live-question"), 0);
}

TEST_F(MayhemMatch, GradesTheChampionsThatCouldBeTaken) {
    // The grade comes as " s "; the overlays must show it trimmed and in upper case.
    backend.answer("POST /api/aram/recommend/heroes",
                   parsed(R"({"recommendations":[{"hero":{"id":266,"display_grade":" s "}}]})"));
    StartedProgram program = start(parsed(R"({"clientLocale": "en-US"})"));
    program.wait_for_main_window();
    SocketListener listener;
    const ScriptedGameWindow window({100, 50, 1024, 576}, display.name(), "LeagueClientUx.exe");
    // Champion 266 is on the bench and 103 is the player's own; only the first is asked about
    // below, by its name.
    client.update(lcu::resource::champ_select_session,
                  parsed(R"({"gameId": 7001, "queueId": 2400, "localPlayerCellId": 0, "theirTeam": [], "actions": [],
                             "benchEnabled": true, "benchChampions": [{"championId": 266}],
                             "myTeam": [{"cellId": 0, "championId": 103}]})"));
    client.update(lcu::resource::gameflow_phase, "ChampSelect");

    // Messages without the grade may come first and are skipped until one has it.
    Json data = listener.next("MAYHEM_OVERLAY_DATA");
    while (data["currentHeroes"][0]["display_grade"] != Json("S")) data = listener.next("MAYHEM_OVERLAY_DATA");
    const auto is_question = [](const ServerRequest& request) { return request.target.contains("recommend/heroes"); };
    const auto seen = backend.seen();
    const auto question = std::ranges::find_if(seen, is_question);
    ASSERT_NE(question, seen.end());
    // The whole body is compared, so an added field or a second champion in the pool makes this
    // fail.
    EXPECT_EQ(parsed(question->body), parsed(R"({"current_team":[],"exclude":[],"limit":1,"pool":["Aatrox"]})"));
    EXPECT_TRUE(eventually([&] {
        return program.evaluate_if_there("overlay-mayhem-draft", "document.body.innerText.trim()") == Json("S");
    }));
    EXPECT_TRUE(eventually([&] {
        const Json list = program.evaluate_if_there("overlay-main", "document.querySelector('.heroes')?.innerText");
        return list.as_text() && list.as_text()->contains("Aatrox") && list.as_text()->contains("S");
    }));
    EXPECT_TRUE(eventually([] {
        const auto windows = list_windows().value();
        const auto overlay = std::ranges::find(windows, "Tarnivel — overlay-main", &DesktopWindow::title);
        // Only the width is checked, not where the window stands.
        return overlay != windows.end() && overlay->bounds.width == 430;
    }));
}

}
}
