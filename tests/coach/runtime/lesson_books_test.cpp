/*
 * Asks the lesson reader for pages as the main window does, against a scripted backend, and checks
 * what comes back. The coach starts with one stored reminder plan, so the player has a card of his
 * own before the backend says anything. A test first sets the backend's answer for the address,
 * then sends a payload through ask; error_of keeps just the error's text.
 */
#include "coach/voice/lesson_books.hpp"
#include <gtest/gtest.h>
#include "coach/runtime/running_coach.hpp"
#include "services/settings/release_channel.hpp"
#include "support/stored_reminders.hpp"

namespace tarnivel::coach {
namespace {

// The main window's page of lessons, and the backend that publishes them
struct LessonsPage : testing::Test {
    RunningCoach coach{reminder_settings(stored_rule()).to_text()};
    // Built from the coach's settings, so it has to be declared after the coach: members are
    // initialised in the order of their declaration.
    const std::string address =
        "GET " + settings::candidate_api_bases(Json(), coach.settings).front() + "/api/coach/mainline/teaching/books";
    const Json book =
        parsed(R"({"teachingQueue": {"cardId": "a", "champion": "Ahri", "opponent": "Zed", "title": "Ahri",
        "paragraphs": [{"id": "p", "kind": "overview", "text": "Hold back."}]}})");

    Result<Json> ask(std::string_view payload) {
        const Json asked = parsed(payload);
        return read_lesson_books({coach.services, {}, "main", asked, Scope(coach.clock)}, coach.services.backend);
    }
    std::string error_of(std::string_view payload) {
        const auto answer = ask(payload);
        // An empty text stands for success.
        return answer ? "" : answer.error().text();
    }
};

TEST_F(LessonsPage, ShowsThePlayersAndTheProgramsOwn) {
    coach.http.answer(address, Json::object({{"openings", Json::array({book})}}));
    const Json catalog = ask(R"({"action": "catalog"})").value();
    ASSERT_EQ(catalog["cards"].size(), 2u);
    EXPECT_EQ(catalog["cards"][0]["deckId"], Json("d1"));
    EXPECT_EQ(catalog["cards"][1]["name"], Json("Ahri"));
    EXPECT_EQ(catalog["catalogUnavailable"], Json(false));
    EXPECT_EQ(coach.http.seen().front().headers.front(),
              std::pair(std::string("Authorization"), std::string("Bearer t")));

    // A failing backend doesn't fail the page: the catalog drops from two cards to one and says
    // that the rest is unavailable.
    coach.http.answer(address, Json::object(), 500);
    const Json without = ask(R"({"action": "catalog"})").value();
    EXPECT_EQ(without["cards"].size(), 1u) << "the player's own are still there";
    EXPECT_EQ(without["catalogUnavailable"], Json(true));
}

TEST_F(LessonsPage, TriesAMatchUp) {
    coach.http.answer(address, book);
    const Json told = ask(R"({"action": "preview", "bookId": "Ahri", "opponent": "Zed", "role": "MID"})").value();
    EXPECT_EQ(told["selected"].size(), 1u);
    // The names go out in lower case, whatever the page wrote.
    EXPECT_TRUE(coach.http.seen().front().url.ends_with("&champion=ahri&opponent=zed"))
        << coach.http.seen().front().url;

    EXPECT_EQ(ask(R"({"action": "preview", "bookId": "Ahri", "opponent": "Zed", "role": "TOP"})")->to_text(),
              R"({"overridden":[],"selected":[]})");
    // The one request is that of the MID preview; the TOP preview was answered without another.
    EXPECT_EQ(coach.http.times_seen(address), 1) << "there are none for the top lane";
    // Refused in turn: an opponent who is the champion himself in other letter case, the word
    // "general" as an opponent, an unknown role and an unknown action.
    for (const char* wrong :
         {R"({"action": "preview", "bookId": "Ahri", "opponent": "ahri"})",
          R"({"action": "preview", "bookId": "Ahri", "opponent": "general"})",
          R"({"action": "preview", "bookId": "Ahri", "opponent": "Zed", "role": "BENCH"})", R"({"action": "burn"})"})
        EXPECT_EQ(error_of(wrong), "invalid_teaching_book") << wrong;
}

}
}
