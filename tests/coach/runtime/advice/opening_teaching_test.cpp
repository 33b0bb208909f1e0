/*
 * Follows an opening lesson from the request to the player. see_match feeds one look at the match
 * and ticks; the lesson then arrives in the background, lands in the live state and the archive,
 * and goes to the reminders if they can tell all of it. A supplement is asked for later, once both
 * laners' runes and spells are known, and is merged into the delivered lesson. Since the work runs
 * in the background, the tests wait for a result or a log entry before they check what must not
 * have happened.
 */
#include "coach/runtime/advice/opening_teaching.hpp"
#include <gmock/gmock.h>
#include "coach/runtime/ticking_coach.hpp"
#include "coach/speech/teaching_archive.hpp"
#include "services/settings/account_identity.hpp"
#include "support/net/match_story.hpp"
#include "support/patience.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

const Json lesson = parsed(R"({"cardId": "c1", "revision": "r1", "role": "MID", "champion": "Ahri",
    "opponent": "Syndra", "title": "Ahri against Syndra", "adminSupplement": true, "paragraphs": [
        {"id": "p1", "stage": "1级", "kind": "overview", "text": "Hold back."},
        {"id": "p3", "stage": "3级", "kind": "overview", "text": "Poke her."},
        {"id": "p6", "stage": "6级", "kind": "overview", "text": "Look for a kill."}]})");

// From the first look at the match to what the player is told
struct OpeningLesson : CoachTickTest {
    // Points APPDATA to the test's own folder, so files placed under it stay out of the real
    // profile.
    test::Variable roaming{"APPDATA", folder.path().string()};
    const std::string lessons = question("/api/coach/mainline/teaching");
    const std::string supplements = question("/api/coach/mainline/supplement");

    OpeningLesson() {
        sign_in();
        // Scope and account are process-wide settings, and archived() builds its key from them.
        // The destructor has to clear them for the tests that follow.
        settings::set_current_user_scope("lena");
        settings::set_current_account_puuid("me");
        bridge.inner.lock()->current_summoner = parsed(R"({"puuid": "me"})");
        http.answer(lessons,
                    Json::object({{"source", "reviewed_lane"}, {"available", true}, {"teachingQueue", lesson}}));
    }
    ~OpeningLesson() override {
        // Tasks stop first; one still running could otherwise go on under the emptied account.
        tasks.stop_all();
        settings::set_current_account_puuid("");
        settings::set_current_user_scope("");
    }

    // With what the backend must know of both laners for the supplement
    void see_match(double game_time, bool has_runes) {
        Json match = test::story_at(game_time);
        // Indexes 2 and 7 are the third players of the two teams of five, the mid laners. Without
        // runes both stay as the story has them, and no supplement can be asked for.
        for (std::size_t player : {2u, 7u}) {
            if (!has_runes) break;
            Json& laner = match.member("allPlayers").item(player);
            laner.set("runes", parsed(R"({"keystone": {"id": 8112}})"));
            laner.set("summonerSpells", parsed(R"({"summonerSpellOne": {"rawDisplayName": "X_SummonerFlash_Y"},
                                                   "summonerSpellTwo": {"rawDisplayName": "X_SummonerDot_Y"}})"));
        }
        http.answer(match_data, match);
        tick();
    }
    bool is_told() {
        return test::eventually([&] { return delivered().has_value(); });
    }
    std::optional<Json> delivered() { return coach.live.lock()->tick.mainline.teaching.delivered_teaching_queue; }
    std::vector<std::string> delivered_paragraphs() {
        std::vector<std::string> ids;
        // Kept in a local because the loop walks over its paragraphs; a temporary from value_or
        // would be gone before the first step.
        const Json queue = delivered().value_or(Json());
        for (const Json& paragraph : queue["paragraphs"].items()) ids.emplace_back(text_of(paragraph["id"]));
        return ids;
    }
    Json archived() const { return read_teaching_archive({7001, settings::current_scope_account_key()}); }
};

TEST_F(OpeningLesson, GoesToTheRemindersWhereTheyCanTellIt) {
    see_match(30, false);
    ASSERT_TRUE(is_told());
    EXPECT_EQ((*delivered())["reminderDelivery"], Json(true));
    EXPECT_EQ(archived()["queue"]["cardId"], Json("c1")) << "the page may report on it at once";
    const auto kept = application.managed().get<ReminderRuntime>().lessons.lock();
    EXPECT_EQ(kept->game_id, "7001");
    // ASSERT guards the access to books[0]. The one book has three branches for the lesson's three
    // paragraphs.
    ASSERT_THAT(kept->books, SizeIs(1));
    EXPECT_EQ(kept->books[0]["branches"].size(), 3u);
}

TEST_F(OpeningLesson, IsNarratedWhereItIsNoReminder) {
    Json without_text = lesson;
    // One blank paragraph is enough: the lesson is still delivered, but without reminderDelivery
    // and without a book for the reminders.
    without_text.member("paragraphs").item(1).set("text", " ");
    http.answer(lessons,
                Json::object({{"source", "reviewed_lane"}, {"available", true}, {"teachingQueue", without_text}}));
    see_match(30, false);
    ASSERT_TRUE(is_told());
    EXPECT_FALSE(delivered()->contains("reminderDelivery"));
    EXPECT_THAT(application.managed().get<ReminderRuntime>().lessons.lock()->books, IsEmpty());
}

// The lesson's request in a match of which the game tells nothing yet
struct OpeningLessonWhileTheMatchLoads : OpeningLesson {
    OpeningLessonWhileTheMatchLoads() {
        http.fail(match_data, http_failure::connect);
        Json session = parsed(R"({"gameData": {"gameId": 7001, "queue": {"id": 420}}})");
        // Champions are numbered 1 to 10 through both teams, so number 3 is MIDDLE of teamOne, the
        // player "me". That places the player while the match data can't be had.
        int champion = 0;
        for (const char* team : {"teamOne", "teamTwo"})
            for (const char* position : {"TOP", "JUNGLE", "MIDDLE", "BOTTOM", "UTILITY"})
                session.member("gameData")
                    .member(team)
                    .push(Json::object({{"championId", ++champion},
                                        {"puuid", champion == 3 ? "me" : fmt::format("p{}", champion)},
                                        {"selectedPosition", position}}));
        bridge.inner.lock()->gameflow_session = session;
    }
    Json asked_patch() {
        tick();
        // Gives a text that matches no patch, so a missing request fails the comparison; it also
        // guarantees that the search below finds an entry.
        if (!http.wait_for(lessons)) return "not asked";
        const auto seen = http.seen();
        const auto name = [](const HttpRequest& each) { return each.method + " " + each.url; };
        return parsed(std::ranges::find(seen, lessons, name)->body)["context"]["patch"];
    }
};

// Items and skills change with the patch.
TEST_F(OpeningLessonWhileTheMatchLoads, IsAskedForWithThePatchThatTheClientTells) {
    // The client's four-part version is cut to its first two parts, 16.15.
    bridge.inner.lock()->lcu_runtime_catalog = parsed(R"({"gameVersion": "16.15.700.1234"})");
    EXPECT_EQ(asked_patch(), Json("16.15"));
}
TEST_F(OpeningLessonWhileTheMatchLoads, IsAskedForWithThePatchOfTheGamesProgram) {
    // Held in a local so that the process object lasts while the patch is asked for. No client
    // catalog is set here, so 16.14 has to come from the game.
    const ChildProcess game = run_game(16, 14);
    EXPECT_EQ(asked_patch(), Json("16.14"));
}

TEST_F(OpeningLesson, OfAnotherMatchReachesNobody) {
    // The answer is held back until the match has changed, which makes the lesson late for
    // certain.
    http.hold(lessons);
    see_match(30, false);
    ASSERT_TRUE(http.wait_for(lessons));
    {
        const auto inner = bridge.inner.lock();
        inner->gameflow_session = parsed(R"({"gameData": {"gameId": 7002, "queue": {"id": 420}}})");
        inner->gameflow_game_id = 7002;
    }
    http.answer(lessons, Json::object({{"source", "reviewed_lane"}, {"available", true}, {"teachingQueue", lesson}}));
    ASSERT_TRUE(test::eventually([&] { return log.count("admission_rejected") > 0; }));
    EXPECT_FALSE(delivered());
    EXPECT_THAT(application.managed().get<ReminderRuntime>().lessons.lock()->books, IsEmpty());
}

TEST_F(OpeningLesson, GetsItsSupplementOnceBothLanersAreKnown) {
    http.answer(supplements, parsed(R"({"status": "accepted", "cardId": "c1", "revision": "r1", "gameId": 7001,
        "paragraph": {"id": "s", "source": "admin_match_supplement", "minimumLevel": 3, "stage": "3级",
                      "text": "She has Ignite."}})"));
    see_match(30, false);
    ASSERT_TRUE(is_told());
    // A second look still without runes: the lesson is there, yet the supplement has to wait.
    see_match(32, false);
    EXPECT_EQ(http.times_seen(supplements), 0);
    see_match(34, true);
    ASSERT_TRUE(test::eventually([&] { return delivered_paragraphs().size() == 4; }));
    // The supplement carries stage 3级, so it goes after p3 and before p6 and not to the end.
    EXPECT_THAT(delivered_paragraphs(), ElementsAre("p1", "p3", "s", "p6"));
    EXPECT_EQ(coach.live.lock()->tick.mainline.teaching.signal_queue["paragraphs"].size(), 4u);

    const auto seen = http.seen();
    const auto request =
        std::ranges::find_if(seen, [](const HttpRequest& each) { return each.url.ends_with("/mainline/supplement"); });
    const Json asked = parsed(request->body)["context"];
    EXPECT_EQ(asked["mainlineGameId"], Json(7001));
    // The spell names from the match data are sent as ids: Flash as 4 and Ignite, named
    // SummonerDot, as 14.
    EXPECT_EQ(asked["mainlineTeachingFacts"]["selfSummonerSpells"], parsed("[4, 14]"));
    EXPECT_EQ(archived()["queue"]["paragraphs"].size(), 4u) << archived().to_text();
    // Another look with the same facts must not repeat the request.
    see_match(36, true);
    EXPECT_EQ(http.times_seen(supplements), 1);
}

TEST_F(OpeningLesson, AsksForNoSupplementThatCannotBeKept) {
    // Without an account the supplement couldn't be archived for anyone, so it isn't requested;
    // the lesson itself is still told.
    settings::set_current_account_puuid("");
    see_match(30, true);
    ASSERT_TRUE(is_told());
    see_match(32, true);
    EXPECT_TRUE(test::eventually([&] { return log.count("admin match supplement not asked for") > 0; }));
    EXPECT_EQ(http.times_seen(supplements), 0);
}

TEST_F(OpeningLesson, StandsWithoutASupplementThatFails) {
    http.fail(supplements, http_failure::connect);
    see_match(30, true);
    ASSERT_TRUE(is_told());
    see_match(32, true);
    ASSERT_TRUE(test::eventually([&] { return log.count("admin match supplement unavailable") > 0; }));
    EXPECT_THAT(delivered_paragraphs(), ElementsAre("p1", "p3", "p6"));
    // The failure is written to the archive as well, while the three paragraphs stay as delivered.
    // The next look doesn't try again.
    EXPECT_THAT(archived().to_text(), testing::HasSubstr("request_failed"));
    see_match(34, true);
    EXPECT_EQ(http.times_seen(supplements), 1);
}

}
}
