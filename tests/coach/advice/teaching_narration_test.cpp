/*
 * Checks how a lesson or a line-up overview is read aloud part by part, and when a part that was
 * handed out stops being valid. The fixture keeps the teaching state, the line-up delivery and the
 * moment of the request; narrate_part() reads them and remembers the record it made, and the holds
 * functions compare a record with them later. The last tests cover the state beneath: adding the
 * overview to a queue, refreshing the signal for the pages, and limiting the requests for a
 * lesson.
 */
#include "coach/advice/teaching_narration.hpp"
#include <gmock/gmock.h>
#include "coach/advice/teaching_paragraphs.hpp"
#include "services/settings/settings.hpp"
#include "support/live_match.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::coach {
namespace {

constexpr std::uint64_t asked_at_ms = 1'000'000;
std::string repeated(std::string_view text, int count) {
    std::string all;
    for (int i = 0; i < count; ++i) all += text;
    return all;
}

// A lesson for level 1 that is being told in match 7001
class TeachingNarration : public testing::Test {
protected:
    // The session key and the signal's time have to agree with the moment below, or every request
    // is refused as changed.
    void teach(Json queue) {
        set_teaching_queue(teaching, std::move(queue), "7001:1:1");
        teaching.last_signal = parsed(R"({"level": 1, "gameTime": 30.0})");
        teaching.signal_refreshed_at_ms = asked_at_ms;
    }
    // The loading signal is set after teach(), which would otherwise overwrite it with level 1.
    void load(std::string_view lineup) {
        teach(add_lineup_overview_paragraph({}, lineup));
        teaching.last_signal = parsed(R"({"loading": true})");
        delivery.pending_lineup = {7001, std::string(lineup)};
    }
    static Json lesson(std::string_view text) {
        return Json::object(
            {{"cardId", "c1"},
             {"revision", "r1"},
             {"paragraphs", Json::array({Json::object(
                                {{"id", "p1"}, {"kind", "level"}, {"levels", Json::array({1})}, {"text", text}})})}});
    }
    // The changes are laid over a request that fits lesson(), so a test names just what differs.
    Result<Json> ask(std::string_view changes = "{}") {
        return narrate_part(teaching, delivery,
                            changed(parsed(R"({"cardId": "c1", "revision": "r1", "paragraphId": "p1"})"), changes),
                            moment);
    }
    // "none" stands for an answer, so that success and refusals fit into one table.
    std::string refusal(std::string_view changes = "{}") {
        const auto answer = ask(changes);
        return answer ? "none" : answer.error().text();
    }
    bool holds(const Json& record) const { return narration_holds(teaching, delivery, record, moment); }

    // The order of these members matters: the settings need the folder, the moment needs the
    // settings, and the folder has to be destroyed after both.
    test::TemporaryFolder folder;
    settings::Settings settings{folder.path() / "settings.json", settings::SettingsDocument(Json::object())};
    TeachingState teaching;
    LineupDelivery delivery;
    NarrationMoment moment{settings, "7001:1:1", "7001", 4, asked_at_ms, "MID"};
};

TEST_F(TeachingNarration, ALongParagraphIsToldInParts) {
    // The limit of 160 counts characters, not bytes; this one takes three bytes in UTF-8. 200 of
    // them make parts of 160 and 40.
    teach(lesson(repeated("线", 200)));
    const Json first = ask().value();
    EXPECT_EQ(first["text"].as_text(), repeated("线", 160));
    EXPECT_EQ(first["nextPartText"].as_text(), repeated("线", 40));
    EXPECT_EQ(first["partCount"], 2);
    // The speech may start until 130 seconds after the request: 1'000'000 + 130'000.
    EXPECT_EQ(first["speech"], parsed(R"({"priority": 35, "generatedAtMs": 1000000, "expiresAtMs": 1130000,
                                          "locale": "zh-CN"})"));
    EXPECT_EQ(first["voiceContext"], parsed(R"({"gameId": "7001", "role": "MID"})"));
    EXPECT_TRUE(holds(first));

    // Asking for another part makes a new record, and the first one ends with that, although
    // nothing else has changed.
    const Json second = ask(R"({"partIndex": 1})").value();
    EXPECT_EQ(second["text"].as_text(), repeated("线", 40));
    EXPECT_TRUE(second["nextPartText"].is_null());
    EXPECT_NE(second["nativeId"], first["nativeId"]);
    EXPECT_FALSE(holds(first)) << "only the newest";
    EXPECT_TRUE(holds(second));
    EXPECT_EQ(refusal(R"({"partIndex": 2})"), "narration_expired");
}

TEST_F(TeachingNarration, EachRefusalHasItsReason) {
    struct Case {
        std::function<void()> change;
        const char *request, *reason;
    };
    const auto nothing = [] {};
    const auto told_by_reminders = [&] { teaching.signal_queue.set("reminderDelivery", true); };
    const Case cases[] = {
        {nothing, "{}", "none"},
        {[&] { moment.now_ms = asked_at_ms + 3000; }, "{}", "none"},
        {[&] { moment.now_ms = asked_at_ms + 3001; }, "{}", "narration_source_changed"},
        {[&] { moment.session_key = "7001:2:1"; }, "{}", "narration_source_changed"},
        {[&] { teaching.last_signal = {}; }, "{}", "narration_unavailable"},
        {nothing, R"({"revision": "r2"})", "narration_source_changed"},
        {nothing, R"({"paragraphId": "p2"})", "narration_source_changed"},
        {told_by_reminders, "{}", "narration_uses_reminder_engine"},
        {[&] { teaching.last_signal.set("level", 2); }, "{}", "narration_expired"},
        {[&] { moment.game_id = "0"; }, "{}", "narration_unavailable"},
        {[&] { moment.role = "TOP"; }, "{}", "narration_disabled"},
        {[&] { teach(lesson(" ")); }, "{}", "narration_unavailable"},
    };
    // Stays in force for all rows, but touches TOP alone; the others ask as MID.
    ASSERT_TRUE(settings.commit_setting_value("betaCoachFeatures",
                                              parsed(R"({"roles": {"TOP": {"openingMainline": false}}})")));
    for (const Case& c : cases) {
        // Undoes the row before: a new queue drops the reminder flag, and the signal is back at
        // level 1.
        teach(lesson("Farm."));
        moment.session_key = "7001:1:1";
        moment.game_id = "7001";
        moment.now_ms = asked_at_ms;
        moment.role = "MID";
        c.change();
        // The distance from the first row is its index, which tells the failing row.
        EXPECT_EQ(refusal(c.request), c.reason) << &c - cases;
    }
}

TEST_F(TeachingNarration, ARecordEndsWithWhatItWasMadeFor) {
    teach(lesson("Farm."));
    const Json record = ask().value();
    // Copied after the request, so that putting it back also restores the memory of this record. A
    // copy made earlier would leave nothing to hold.
    const TeachingState before = teaching;
    const std::function<void()> changes[] = {
        [&] { moment.generation = 5; },
        [&] { moment.now_ms += 3001; },
        [&] { teaching.last_signal = parsed(R"({"loading": true})"); },
        [&] { teaching.signal_queue.set("revision", "r2"); },
        [&] { teaching.signal_queue.set("reminderDelivery", true); },
        [&] { teaching.last_signal.set("level", 2); },
        [&] { moment.session_key = "7002:1:1"; },
    };
    for (const auto& change : changes) {
        // Proves that the last round was fully undone; otherwise a leftover could be what makes
        // the next check pass.
        ASSERT_TRUE(holds(record));
        change();
        EXPECT_FALSE(holds(record)) << &change - changes;
        teaching = before;
        moment.generation = 4;
        moment.now_ms = asked_at_ms;
        moment.session_key = "7001:1:1";
    }
}

TEST_F(TeachingNarration, TheLineUpIsToldOnceFromPartToPart) {
    // Each sentence becomes a part of its own, with the space after it.
    load("One! Two! Three!");
    // The revision is already quoted by to_text(), so the format adds no quotes around it.
    const std::string card = fmt::format(R"("cardId": "lineup-voice", "revision": {}, "paragraphId": "lineup-voice")",
                                         teaching.signal_queue["revision"].to_text());
    const auto part = [&](int index, std::string_view resume = "") {
        // Going on takes the native id of the part before, which shows that the same listener is
        // asking.
        return ask(fmt::format(R"({{{}, "partIndex": {}, "resumeNativeId": "{}"}})", card, index, resume));
    };
    EXPECT_FALSE(part(1)) << "it begins at its beginning";
    const Json first = part(0).value();
    EXPECT_TRUE(first["loading"].as_bool().value());
    EXPECT_TRUE(holds(first));
    const std::string id(*first["nativeId"].as_text());
    // The overview has begun, so part 0 is spent. A wrong id and a skipped part are refused below,
    // and neither refusal disturbs the listener who goes on properly.
    EXPECT_FALSE(part(0)) << "somebody else begins again";
    EXPECT_FALSE(part(1, "another"));
    EXPECT_FALSE(part(2, id));
    const Json second = part(1, id).value();
    EXPECT_EQ(second["text"].as_text(), "Two! ");

    // The match has started and the loading signal is gone. The general check gives the record up,
    // while the one for loading lets the newest part finish as long as the pending line-up is for
    // the same game.
    teaching.last_signal = parsed(R"({"level": 1, "gameTime": 0.5})");
    EXPECT_FALSE(holds(second));
    EXPECT_TRUE(loading_narration_holds(teaching, delivery, second, moment)) << "it is told to its end";
    EXPECT_FALSE(loading_narration_holds(teaching, delivery, first, moment));
    delivery.pending_lineup->game_id = 7002;
    EXPECT_FALSE(loading_narration_holds(teaching, delivery, second, moment));
}

TEST(LineupOverview, StandsBeforeTheLesson) {
    const Json old = parsed(R"({"cardId": "c1", "paragraphs": [{"id": "lineup-voice", "text": "old"}, {"id": "p1"},
                                                               {"id": "lineup-voice"}]})");
    // Both old overviews go, wherever they stand, and the new one comes first. Its text keeps the
    // spaces around it.
    const Json queue = add_lineup_overview_paragraph(old, " Fight early. ");
    EXPECT_EQ(queue["paragraphs"], parsed(R"([{"id": "lineup-voice", "kind": "overview", "stage": "阵容打法",
        "stageDisplay": {"zh": "阵容打法", "en": "Team strategy"}, "text": " Fight early. ",
        "voiceText": " Fight early. ", "voiceOnly": true}, {"id": "p1"}])"));
    // A blank line-up changes nothing, so even the old overviews stay.
    EXPECT_EQ(add_lineup_overview_paragraph(old, "  "), old);
    EXPECT_TRUE(add_lineup_overview_paragraph({}, "  ").is_null());
    // An object without paragraphs is returned as it is, while null, on the next line, gets a
    // queue of its own whose revision follows from the text.
    EXPECT_EQ(add_lineup_overview_paragraph(parsed("{}"), "x"), parsed("{}"));
    EXPECT_EQ(add_lineup_overview_paragraph({}, "abc")["revision"].as_text(), "ba7816bf8f01");
}

TEST(TeachingState, ThePagesHearOfEachChange) {
    TeachingState state;
    const Json snapshot = parsed(R"({"activePlayer": {"riotId": "Me#1"}, "allPlayers": [
        {"riotId": "Me#1", "team": "ORDER", "position": "MIDDLE ", "level": 2},
        {"riotId": "A#1", "team": "CHAOS", "position": "TOP", "level": 3},
        {"riotId": "B#1", "team": "CHAOS", "position": "middle", "level": 4}]})");
    EXPECT_TRUE(refresh_teaching_signal(state, live_match(snapshot), 12, 5).is_null()) << "there is no lesson";
    set_teaching_queue(state, parsed(R"({"paragraphs": [{}]})"), "key");
    // The opponent is the enemy on the same position, and "MIDDLE " has to match "middle" in spite
    // of the case and the space.
    EXPECT_EQ(refresh_teaching_signal(state, live_match(snapshot), 12, 5)["opponentLevel"], 4);
    // After 2.9 seconds of game time with nothing new the pages are not told, yet the signal
    // counts as refreshed, which keeps narration going. At 15 the three seconds are full.
    EXPECT_TRUE(refresh_teaching_signal(state, live_match(snapshot), 14.9, 6).is_null());
    EXPECT_EQ(state.signal_refreshed_at_ms, 6u);
    EXPECT_FALSE(refresh_teaching_signal(state, live_match(snapshot), 15, 7).is_null());

    const Json two = changed_at(snapshot, "/allPlayers/1/position", "MIDDLE");
    EXPECT_TRUE(refresh_teaching_signal(state, live_match(two), 16, 8)["opponentDead"].is_null())
        << "either may be the opponent";
}

TEST(TeachingState, ALessonIsAskedForThreeTimes) {
    TeachingState state;
    const auto asks_at = [&](std::uint64_t now_ms) {
        // An open gate marks the request as pending; the assignment clears that, as if the request
        // had ended, and its negation is true. When the gate is closed it isn't reached.
        return opening_request_gate(state, now_ms) && !(state.request_pending = false);
    };
    EXPECT_TRUE(asks_at(10'000));
    // Attempts are at least 10 seconds apart. After the one at 30'000 the three are used up, so a
    // minute's wait doesn't help.
    EXPECT_FALSE(asks_at(19'999));
    EXPECT_TRUE(asks_at(20'000));
    EXPECT_TRUE(asks_at(30'000));
    EXPECT_FALSE(asks_at(90'000));
    // A delivered null is a result and differs from no delivery at all. The fresh state also
    // resets the attempts, so they can't be the cause here.
    state = {.delivered_teaching_queue = Json()};
    EXPECT_FALSE(asks_at(90'000)) << "there is nothing to teach, and that is known";
}

}
}
