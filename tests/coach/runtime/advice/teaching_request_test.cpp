/*
 * Checks both halves of lane teaching: fetching a lesson or a supplement from the backend, and
 * merging the supplement into the lesson. The fetch tests script the HTTP answer and look at the
 * reply or at the body sent. The merge tests need no coach; they start from the shared lesson and
 * supplement and alter one thing at a time. A merge yields a new lesson or an error.
 */
#include "coach/advice/teaching_request.hpp"
#include <gmock/gmock.h>
#include "coach/runtime/running_coach.hpp"

namespace tarnivel::coach {
namespace {

const Json lesson = parsed(R"({"cardId": "c1", "revision": 3, "adminSupplement": true, "paragraphs": [
    {"id": "p1", "stage": "1级"}, {"id": "p3", "stage": "3级"}, {"id": "p6", "stage": "6级"}]})");
// Card c1 and revision 3 repeat the lesson's, and game 7 is the one the merge tests pass by
// default, so this is accepted as it stands.
const Json supplement = parsed(R"({"status": "accepted", "cardId": "c1", "revision": 3, "gameId": 7, "paragraph": {
    "id": "s", "source": "admin_match_supplement", "minimumLevel": 3, "stage": "3级", "text": "He has Ignite."}})");

struct TeachingRequest : testing::Test {
    RunningCoach coach;
    std::string address(std::string_view path) const { return coach.question(path); }
};

TEST_F(TeachingRequest, TellsOnlyWhatALessonDependsOn) {
    const std::string lessons = address("/api/coach/mainline/teaching");
    coach.http.answer(lessons,
                      Json::object({{"source", "reviewed_lane"}, {"available", true}, {"teachingQueue", lesson}}));
    // The name and the economy state are there to be left out of the body that is sent.
    const Json payload = parsed(R"({"userRole": "MID", "myHero": "Ahri", "summonerName": "Lena",
                                    "context": {"patch": "16.1", "economyState": {"gold": 500}}})");
    const auto reply = request_teaching(coach.services, Scope(coach.clock), payload);
    ASSERT_TRUE(reply) << reply.error().text();
    EXPECT_EQ(reply->queue, lesson);
    const Json asked = parsed(coach.http.seen().back().body);
    EXPECT_EQ(asked["myHero"], Json("Ahri"));
    EXPECT_EQ(asked["context"]["patch"], Json("16.1"));
    EXPECT_FALSE(asked.contains("summonerName"));
    EXPECT_FALSE(asked["context"].contains("economyState"));
}

TEST_F(TeachingRequest, AnswersThatTeachNothing) {
    struct Case {
        const char* answer;
        int status;
        const char* error;  // none: there is no lesson for this lane
    };
    // A lane without a lesson is a success with a null queue, so its error is empty. Once
    // available is true, an empty list of paragraphs is an error. The third answer has no queue
    // either, yet its source is what gets reported.
    const Case cases[] = {
        {R"({"source": "reviewed_lane", "available": false})", 200, ""},
        {R"({"source": "reviewed_lane", "available": true, "teachingQueue": {"paragraphs": []}})", 200,
         "invalid_teaching_queue"},
        {R"({"source": "guessed", "available": true})", 200, "invalid_teaching_response"},
        {"{}", 503, "teaching_backend_unavailable"},
    };
    for (const Case& c : cases) {
        coach.http.answer(address("/api/coach/mainline/teaching"), parsed(c.answer), c.status);
        const auto reply = request_teaching(coach.services, Scope(coach.clock), Json::object());
        EXPECT_EQ(reply ? "" : reply.error().text(), c.error) << c.answer;
        EXPECT_TRUE(!reply || reply->queue.is_null()) << c.answer;
    }
}

TEST_F(TeachingRequest, ASupplementThatNobodySendsIsAnError) {
    const std::string supplements = address("/api/coach/mainline/supplement");
    coach.http.answer(supplements, supplement);
    EXPECT_EQ(request_supplement(coach.services, Scope(coach.clock), Json::object()).value(), supplement);
    coach.http.fail(supplements, http_failure::connect);
    EXPECT_FALSE(request_supplement(coach.services, Scope(coach.clock), Json::object()));
}

TEST(TeachingSupplement, FollowsTheParagraphsForItsLevelOnce) {
    const Json merged = merge_supplement(lesson, supplement, 7).value();
    std::vector<Json> ids;
    for (const Json& paragraph : merged["paragraphs"].items()) ids.push_back(paragraph["id"]);
    // Minimum level 3 puts "s" behind p3, the paragraph for that stage, and ahead of p6.
    EXPECT_THAT(ids, testing::ElementsAre(Json("p1"), Json("p3"), Json("s"), Json("p6")));
    // Merging again changes nothing, so a repeated answer doesn't double the paragraph.
    EXPECT_EQ(merge_supplement(merged, supplement, 7).value(), merged);
}

TEST(TeachingSupplement, MustBelongToTheLesson) {
    const auto error_of = [](const Json& response, std::int64_t game_id = 7) {
        const auto merged = merge_supplement(lesson, response, game_id);
        return merged ? "" : merged.error().text();
    };
    // A wrong game, 8 against 7, and a wrong revision, 4 against 3, give the same error.
    EXPECT_EQ(error_of(supplement, 8), "supplement_card_mismatch");
    EXPECT_EQ(error_of(changed(supplement, R"({"revision": 4})")), "supplement_card_mismatch");
    Json too_long = supplement;
    // A text of 81 characters is already too long.
    too_long.member("paragraph").set("text", std::string(81, 'x'));
    EXPECT_EQ(error_of(too_long), "supplement_paragraph_invalid");
    Json foreign = supplement;
    foreign.member("paragraph").set("source", "elsewhere");
    EXPECT_EQ(error_of(foreign), "supplement_paragraph_invalid");
}

TEST(TeachingSupplement, IsWantedOnlyByALessonThatSaysSo) {
    EXPECT_FALSE(admin_supplement_unwanted(lesson));
    // Having no lesson at all counts as not wanting a supplement.
    EXPECT_TRUE(admin_supplement_unwanted(std::nullopt));
    EXPECT_TRUE(admin_supplement_unwanted(changed(lesson, R"({"adminSupplement": false})")));
}

}
}
