/*
 * Plays matches against a MayhemRuntime whose client, backend and clock are scripted. Tests write
 * the game's phase, its session and the cards on screen into the bridge, let the runtime make one
 * pass, and read back the overlay data it published there. Questions to the backend run as tasks
 * beside the test, so a test holds an answer to look at the time before it, and waits for what
 * should follow. The match has to be opened with play() before cards are shown with see().
 */
#include "services/mayhem/mayhem_runtime.hpp"
#include <gmock/gmock.h>
#include "services/bridge/champion_catalog.hpp"
#include "services/bridge/draft_session.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/client_data.hpp"
#include "services/settings/release_channel.hpp"
#include "support/client_link/running_link.hpp"
#include "support/parsed.hpp"

namespace tarnivel::mayhem {
namespace {

using testing::ElementsAre;

class MayhemRuntimeTest : public testing::Test {
protected:
    // The members are built before this body runs, so detail already holds its address here. What
    // is set up lasts for the whole test unless it scripts the same address again, as the first
    // one does.
    MayhemRuntimeTest() {
        around.settings.commit_setting_value("authSession", parsed(R"({"token":"t"})")).value();
        lcu::set_current_summoner(around.bridge, parsed(R"({"puuid":"me"})"));
        // The session in play() names the champion by number alone. This entry links 103 to
        // "Ahri", the hero_key in the question and the name in the address of the detail.
        bridge::insert_champion_catalog_entry(around.bridge, 103, {"Ahri", "阿狸"});
        around.http.answer(detail, Json::object({{"hero", "all of Ahri"}}));
    }
    // A pass may leave tasks running when a test ends. They are stopped here, while runtime and
    // around still exist; both are destroyed after this body.
    ~MayhemRuntimeTest() override { around.tasks.stop_all(); }

    // Makes the key by which the scripted backend knows a request. It has to match the real
    // address to the letter, so the base comes from the same setting that is compiled in.
    static std::string address(std::string_view method, std::string_view path) {
        return fmt::format("{} {}{}", method, settings::compiled_api_base_url(), path);
    }

    // The only player has the puuid that the constructor made the current summoner, and that ties
    // champion 103 to this user. Another game number makes it another match, as play(7002) does
    // below.
    void play(std::int64_t game = 7001) {
        bridge::set_gameflow_phase(around.bridge, "InProgress", "ws");
        bridge::set_gameflow_session(
            around.bridge, parsed(fmt::format(R"({{"gameData":{{"gameId":{},"queue":{{"id":2400}},"gameMode":"KIWI",
                "teamOne":[{{"puuid":"me","championId":103}}],"teamTwo":[]}}}})",
                                              game)));
        runtime.pass();
    }
    // A card below zero has a name that no augment is known by.
    void see(std::initializer_list<int> ids, std::string_view status = "visible") {
        // The place of a card is the number of cards before it: {1001, -1} gives place 0 with
        // key1001 and id 1001, and place 1 with nothing but the text "card -1".
        Json cards = Json::array();
        for (const int id : ids) {
            Json card = Json::object(
                {{"slotIndex", cards.size()}, {"matchState", "matched"}, {"text", fmt::format("card {}", id)}});
            if (id > 0) {
                card.set("matchedKey", fmt::format("key{}", id));
                card.set("matchedId", id);
            }
            cards.push(std::move(card));
        }
        // The time comes from the scripted clock. A visible panel counts as hidden once it is more
        // than 3000 ms old, so a fixed number here could make fresh cards look gone.
        set_mayhem_ocr_panel(around.bridge, Json::object({{"panelStatus", status},
                                                          {"slots", std::move(cards)},
                                                          {"updatedAt", around.clock.unix_ms_u64()}}));
        runtime.pass();
    }
    // Makes an answer in the v3 form. Places are counted from 1 here, unlike the slotIndex in
    // see(): for {1001, 1002, 1003}, card 1001 has offered_index 1 and 1003 has 3. Each card gets
    // grade A.
    static Json answer_for(std::initializer_list<int> ids) {
        Json entries = Json::array();
        for (const int id : ids)
            entries.push(changed(parsed(R"({"grade":"A","score":1,"reason":"","status":"ok","pick_rate":0.1,
                                            "synergy_ids":[]})"),
                                 fmt::format(R"({{"id":{},"offered_index":{}}})", id, entries.size() + 1)));
        return Json::object({{"schema_version", "mayhem_overlay_choice_v3"}, {"recommendations", std::move(entries)}});
    }
    Json shown() const { return bridge::mayhem_overlay_data(around.bridge); }
    // Puts the overlay's cards in one line, with a space after each, also the last, which expected
    // texts must have too. A card that still loads is "… "; any other must have an id and a grade,
    // as both are read without a check.
    std::string ids_and_grades() const {
        std::string text;
        const Json data = shown();
        for (const Json& entry : data["currentAugments"].items())
            text += entry["loading"].as_bool() == true
                        ? "… "
                        : fmt::format("{}{} ", *entry["id"].as_i64(), *entry["grade"].as_text());
        return text;
    }
    // What support is told of the way from the cards to the overlay
    std::vector<std::string> hand_overs() const {
        // The guard on the diagnostics lives for this statement only; the loop works on the copy,
        // so tasks can go on writing meanwhile.
        const Json timeline = around.bridge.area<diagnostics::MayhemDelivery>().lock()->snapshot();
        std::vector<std::string> told;
        for (const Json& event : timeline["recent"].items()) {
            const std::string_view phase = event["phase"].as_text().value_or("");
            // An event gives one line for each of these fields that holds text: phase "publish"
            // with renderState "loading" becomes "publish loading". Without a phase it counts as
            // "panel". The reset at a new match is left out, as its fields tell nothing of the
            // cards' way.
            for (const char* what : {"toStatus", "renderState", "outcome"})
                if (event["event"] != "mayhem_match_reset" && event[what].is_text())
                    told.push_back(fmt::format("{} {}", phase.empty() ? "panel" : phase, *event[what].as_text()));
            if (event["event"] == "mayhem_offer_eligible") told.emplace_back("offer");
            if (phase == "request") told.emplace_back("request");
        }
        return told;
    }
    bool wait_for_grades(const char* expected) {
        return around.wait_until([&] { return ids_and_grades() == expected; });
    }
    int asked() const { return around.http.times_seen(choice); }
    // Other tasks ask for a champion's detail at the same time.
    Json last_question() const {
        // Takes the body of the latest POST, be it about cards or about heroes, and stays empty if
        // there was none. Requests with GET are passed over, so a detail that arrives later
        // doesn't hide the question.
        Json question;
        for (const HttpRequest& request : around.http.seen())
            if (request.method == "POST") question = parsed(request.body);
        return question;
    }

    const std::string choice = address("POST", "/api/aram/overlay/choice"),
                      detail = address("GET", "/api/aram/champions/Ahri/full"),
                      heroes = address("POST", "/api/aram/recommend/heroes");
    // Must stand before runtime, which is built on its context and service and so has to be
    // destroyed first.
    lcu::ScriptedLink around;
    MayhemRuntime runtime{around.context(), around.service};
};

TEST_F(MayhemRuntimeTest, AsksOnceForEachOffer) {
    // With the answer held, the cards stay in their loading state, and the second see() falls into
    // the time when the question is still open.
    around.http.hold(choice);
    around.http.hold(detail);  // it would be published once more if it came before the cards
    play();
    see({1001, 1002, 1003});
    EXPECT_EQ(ids_and_grades(), "… … … ");
    // The same cards once more must not lead to a second question; asked() is checked for that
    // when the answer is in.
    see({1001, 1002, 1003});
    ASSERT_TRUE(around.http.wait_for(choice));
    EXPECT_EQ(last_question(),
              parsed(R"({"hero_key":"Ahri","offered_augment_ids":[1001,1002,1003],"response_version":"v3"})"));

    around.http.answer(choice, answer_for({1001, 1002, 1003}));
    ASSERT_TRUE(wait_for_grades("1001A 1002A 1003A "));
    EXPECT_EQ(asked(), 1);
    // "publish ready" comes before "response success" in the order below, so the grades can be on
    // show a moment before the outcome is noted. Without this wait the list could be one entry
    // short.
    EXPECT_TRUE(around.wait_until([&] { return hand_overs().back() == "response success"; }));
    // The three are the hidden overlay that play() published, the loading cards and the graded
    // ones.
    EXPECT_EQ(shown()["runtime"]["deliveryDiagnostic"]["publishSeq"].as_u64(), 3u);

    // The cards go, and return: what was said of them is known.
    see({}, "hidden");
    EXPECT_EQ(shown()["runtime"]["panelVisible"], false);
    see({1001, 1002, 1003});
    // Checked without waiting: the grades must be there after the very pass that saw the cards
    // return.
    EXPECT_EQ(ids_and_grades(), "1001A 1002A 1003A ");
    EXPECT_EQ(asked(), 1);

    // The second "request" is noted although asked() is still 1, so this word doesn't stand for a
    // call to the backend. After the return "publish ready" follows the offer at once, with no
    // "publish loading" between them.
    EXPECT_THAT(hand_overs(),
                ElementsAre("publish hidden", "panel visible", "offer", "publish loading", "request", "publish ready",
                            "response success", "panel hidden", "publish hidden", "panel visible", "offer",
                            "publish ready", "request", "publish ready", "response success"));
}

TEST_F(MayhemRuntimeTest, AnAnswerToCardsThatHaveGoneIsKeptForTheirReturn) {
    around.http.hold(choice);
    play();
    see({1001, 1002, 1003});
    ASSERT_TRUE(around.http.wait_for(choice));
    see({1004, 1005, 1006});
    ASSERT_TRUE(around.http.wait_for(choice, 2));
    // Whichever question it reaches, this answer names the first three cards only. None of its ids
    // fits 1004 to 1006, so those end with no_data rather than with grades that belong to others.
    around.http.answer(choice, answer_for({1001, 1002, 1003}));
    // Once no task runs, the cards below have left their loading state and the answer has been
    // stored.
    around.wait_until([&] { return around.tasks.running().empty(); });
    for (const std::size_t place : {0, 1, 2})
        EXPECT_EQ(shown()["currentAugments"][place]["no_data"], true) << "nothing is known of the cards that are there";

    // Counted here instead of taken as 2, since only what the return of the cards adds to it
    // matters.
    const int before = asked();
    see({1001, 1002, 1003});
    EXPECT_EQ(ids_and_grades(), "1001A 1002A 1003A ");
    EXPECT_EQ(asked(), before);
}

TEST_F(MayhemRuntimeTest, CardsThatGoBeforeTheyAreAskedAboutLeaveNothingBehind) {
    around.http.hold(choice);
    play();
    // A matched card beside one that has only a text. The next pair differs from it in both
    // places, so it is an offer of its own.
    see({1001, -1});
    see({}, "hidden");
    see({1002, -2});  // too soon for another question with a text that may still change
    EXPECT_EQ(shown()["runtime"]["panelVisible"], true);
    see({}, "hidden");
    EXPECT_EQ(shown()["runtime"]["panelVisible"], false);
}

TEST_F(MayhemRuntimeTest, SaysSoWhenNobodyAnswers) {
    // A refusal with no body leaves no reason to pass on, so the overlay says "request_failed". It
    // isn't tried again for the same cards: asked() stays 1.
    around.http.answer(choice, Json(), 404);
    play();
    see({1001, 1002, 1003});
    ASSERT_TRUE(around.wait_until([&] { return shown()["runtime"]["choiceUnavailable"] == true; }));
    EXPECT_EQ(shown()["currentAugments"][2]["no_data"], true);
    EXPECT_EQ(shown()["runtime"]["unavailableReason"], "request_failed");
    EXPECT_EQ(asked(), 1);

    // This time the body gives an error text, and that is shown as the reason in place of the
    // general one.
    around.http.answer(choice, parsed(R"({"error": "not_offered"})"), 404);
    see({1004, 1005, 1006});
    EXPECT_TRUE(around.wait_until([&] { return shown()["runtime"]["unavailableReason"] == "not_offered"; }));
    // Neither other cards nor one that can't be read yet wait for what nobody will say.
    for (const auto& cards : {std::initializer_list<int>{1007, 1008, 1009}, {1010}}) {
        see(cards);
        // No wait here: the reason has to be in the overlay after the pass that saw the new cards,
        // carried over from the offer before.
        EXPECT_EQ(shown()["runtime"]["unavailableReason"], "not_offered");
        EXPECT_EQ(shown()["runtime"]["panelVisible"], true);
    }
}

TEST_F(MayhemRuntimeTest, AsksAnOlderBackendInItsOwnWay) {
    // No schema_version and no ids, just one block for each card, so a grade can only find its
    // card by its place. The last question then holds the cards' texts under offered_augments
    // where the first test has ids.
    around.http.answer(choice, parsed(R"({"card_footer_blocks":[{"grade":"B"},{"grade":"B"},{"grade":"B"}]})"));
    play();
    see({1001, 1002, 1003});
    ASSERT_TRUE(wait_for_grades("1001B 1002B 1003B "));
    EXPECT_EQ(last_question()["offered_augments"], parsed(R"(["card 1001","card 1002","card 1003"])"));
}

TEST_F(MayhemRuntimeTest, NothingReachesTheNextMatch) {
    around.http.answer(choice, answer_for({1001, 1002, 1003}));
    play();
    see({1001, 1002, 1003});
    ASSERT_TRUE(wait_for_grades("1001A 1002A 1003A "));
    // Within one match known cards would be answered from what was kept. With game number 7002 the
    // same three must go to the backend again, hence the wait for a second request.
    play(7002);
    EXPECT_FALSE(shown()["currentAugments"].items().size() == 3);
    see({1001, 1002, 1003});
    ASSERT_TRUE(around.http.wait_for(choice, 2));
}

TEST_F(MayhemRuntimeTest, AsksAnewWhenThePlayerWantsNewData) {
    around.http.answer(choice, answer_for({1001, 1002, 1003}));
    play();
    see({1001, 1002, 1003});
    ASSERT_TRUE(wait_for_grades("1001A 1002A 1003A "));
    // Only leaves a wish on the bridge; the pass inside the next see() acts on it. Without it the
    // unchanged cards would not be asked about twice, as the first test shows.
    bridge::request_mayhem_refresh(around.bridge);
    see({1001, 1002, 1003});
    ASSERT_TRUE(around.http.wait_for(choice, 2));
}

TEST_F(MayhemRuntimeTest, GradesTheChampionsOfADraft) {
    // Held so that the grade from the draft itself can be seen before the backend's grade replaces
    // it.
    around.http.hold(heroes);
    bridge::set_gameflow_phase(around.bridge, "ChampSelect", "ws");
    const Json session = parsed(R"({"queueId":2400,"gameId":7001,"myTeam":[{"championId":103}]})");
    lcu::store_champ_select_session(around.bridge, session);
    ASSERT_TRUE(bridge::set_mayhem_draft_context(around.bridge, session,
                                                 parsed(R"({"isMayhem":true,"championRef":"Ahri","sessionKey":"s",
        "benchHeroes":[{"id":266,"key":"Aatrox","name":"剑魔","display_grade":" b "}]})")));
    runtime.pass();
    // Grades are trimmed and put in capitals on their way to the overlay: " b " becomes "B" here,
    // and " s " from the backend becomes "S" below.
    EXPECT_EQ(shown()["currentHeroes"][0]["display_grade"], "B");
    ASSERT_TRUE(around.http.wait_for(heroes));
    EXPECT_EQ(last_question(), parsed(R"({"current_team":[],"exclude":[],"limit":1,"pool":["Aatrox"]})"));

    around.http.answer(heroes, parsed(R"({"recommendations":[{"hero":{"id":266,"display_grade":" s "}}]})"));
    ASSERT_TRUE(around.wait_until([&] { return shown()["currentHeroes"][0]["display_grade"] == "S"; }));

    // The match begins with no cards on screen, and the overlay must already have changed from
    // heroes to augments.
    play();
    EXPECT_EQ(shown()["presentation"], "overlay_mayhem_augments");
}

}
}
