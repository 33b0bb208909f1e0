/*
 * Takes typed and spoken lines through the whole input path: flash reports, reminders, narration
 * commands, and lines handed back to their window. Requests go in as JSON through VoiceRoom, and
 * the tests look at the answer, the stored command state and the news to the windows. Several
 * exchanges need a number or id from an earlier answer, such as a ticket, a previewId or an
 * inputRequestId, so the order of calls matters. Time is moved by hand on the room's clock. The
 * last two tests check the narration parser and the hot words by themselves.
 */
#include "coach/voice/input_commands.hpp"
#include <gmock/gmock.h>
#include "coach/voice/flash/flash_room.hpp"
#include "coach/voice/flash/flash_timers.hpp"
#include "coach/voice/hot_words.hpp"
#include "coach/voice/input_command_state.hpp"
#include "coach/voice/narration_commands.hpp"
#include "coach/voice/voice_room.hpp"
#include "support/patience.hpp"

namespace tarnivel::coach {
namespace {

using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

struct InputCommands : testing::Test {
    InputCommands() : room(R"({"clientLocale": "en-US", "authSession": {"token": "t"}})") {
        *input_command_state().lock() = {};
        const FlashRoom match;
        const Json client = Json::object({{"enemyLaneAssignments", match.roster}});
        publish_coach_voice_tick(
            room.windows, {live_match(match.game), client, MatchRole::mid, 600, room.now(), room.game_id}, true, {});
        room.news.clear();
    }
    Json ask(std::string_view payload, std::string_view window = "overlay-main") {
        const std::string answer = room.ask(parsed(payload), window);
        // Refusals come as bare words such as voice_surface_unavailable, which aren't JSON. They
        // are wrapped as a text value, so that tests can compare both kinds of answer alike.
        return parse_json(answer).value_or(Json(answer));
    }
    Json state() { return ask(R"({"op": "command_state"})")["result"]; }
    Json write(std::string_view line, std::string_view window = "companion-input") {
        return ask(Json::object({{"op", "input_command"}, {"text", line}}).to_text(), window);
    }
    // As the program reads it without the service
    Json read(std::string_view sentence, std::string_view window = "companion-input") {
        // Two steps: the first call hands out a ticket, and the second redeems it from the same
        // window with parseFailed set, which leaves the reading to the program's own rules.
        const Json ticket = ask(Json::object({{"op", "reminders_parse_begin"}, {"text", sentence}}).to_text(), window);
        return ask(
            Json::object({{"op", "reminders_parse_preview"}, {"parseFailed", true}, {"ticket", ticket["ticket"]}})
                .to_text(),
            window);
    }
    VoiceRoom room;
};

TEST_F(InputCommands, ASpokenLineTellsOfAnEnemysFlash) {
    constexpr const char* misheard = R"({"op": "input_command", "text": "enemy mid blue flash", "source": "voice"})";
    // The same request, marked as voice, counts as spoken from overlay-main but not from the main
    // window.
    EXPECT_EQ(ask(misheard, "main")["handled"], Json(false)) << "what is typed isn't misheard";
    const Json answer = ask(misheard);
    EXPECT_EQ(answer["category"], Json("flash"));
    EXPECT_EQ(answer["success"], Json(true));
    EXPECT_EQ(state(), answer);
    std::vector<std::string> told;
    // Cuts off the payload, which holds changing times, and keeps the window and the event name.
    for (const std::string& line : room.take_news()) told.push_back(line.substr(0, line.find(" {")));
    // The timer news goes out once to all windows, followed by the command result to each of four
    // windows by name.
    EXPECT_THAT(told, testing::ElementsAre("all tarn:coach-flash-timers-update", "main tarn:companion-command-result",
                                           "overlay-main tarn:companion-command-result",
                                           "companion-pet tarn:companion-command-result",
                                           "companion-input tarn:companion-command-result"));
}

TEST_F(InputCommands, ALineAboutFlashLeavesTheReminderThatWaits) {
    constexpr const char* sentence = "我到六级提醒我检查位置";
    const Json shown = read(sentence);
    ASSERT_EQ(shown["kind"], Json("preview")) << shown.to_text();
    EXPECT_EQ(shown["heardText"], Json(sentence));
    // An unclear flash line would normally get a question back. While a reminder waits it is
    // passed on for reminder parsing instead.
    EXPECT_EQ(write("enemy mid top no flash")["kind"], Json("parse_needed")) << "nobody knows whom he means";
    const Json report = write("enemy mid no flash");
    EXPECT_EQ(report["recorded"], Json(true)) << report.to_text();
    EXPECT_EQ(report["heardText"], Json("enemy mid no flash"));
    // The preview must have outlived the flash report, since "save" in the next line confirms
    // whichever one is waiting.
    EXPECT_EQ(ask(R"({"op": "command_state"})")["pendingPreview"]["previewId"], shown["previewId"]);
    EXPECT_EQ(write("save")["kind"], Json("saved"));

    // Two conditions in one sentence, level six and revival, lead to a question instead of a
    // preview. While that question is open even a clear flash line isn't logged.
    EXPECT_TRUE(read("我到六级，我复活提醒我检查位置")["clarificationId"].is_text());
    EXPECT_EQ(write("enemy mid no flash")["kind"], Json("parse_needed")) << "it may be his answer";
}

TEST_F(InputCommands, ALineThatNobodyTakesGoesBackToItsWindow) {
    // The blanks around the text are dropped: the delivery reports below give "how are you" and
    // match.
    const Json answer = ask(R"({"op": "input_command", "text": " how are you ", "source": "voice"})");
    EXPECT_EQ(answer,
              parsed(R"({"handled": false, "recorded": false, "inputRequestId": 1, "reminderClarification": true})"));
    EXPECT_THAT(room.take_news(), IsEmpty());
    struct Case {
        const char *payload, *window, *expected;
    };
    // The cases run in this order against one open request. Those with a wrong window, a missing
    // field or a wrong text or number leave it open; the sixth closes it, so the seventh, which
    // was fine in itself, comes too late.
    const Case cases[] = {
        {R"({"inputRequestId": 1, "text": "how are you", "success": false})", "main", R"("voice_surface_unavailable")"},
        {R"({"inputRequestId": 1, "text": "how are you"})", "overlay-main", R"("voice_surface_unavailable")"},
        {R"({"inputRequestId": 1, "text": " ", "success": false})", "overlay-main", R"("invalid_voice_delivery")"},
        {R"({"inputRequestId": 1, "text": "who are you", "success": false})", "overlay-main", R"({"ok":false})"},
        {R"({"inputRequestId": 2, "text": "how are you", "success": false})", "overlay-main", R"({"ok":false})"},
        {R"({"inputRequestId": 1, "text": "how are you", "success": false, "failureKind": "companion_disabled"})",
         "overlay-main", R"({"ok":true})"},
        {R"({"inputRequestId": 1, "text": "how are you", "success": false})", "overlay-main", R"({"ok":false})"},
    };
    for (const Case& c : cases) {
        Json payload = parsed(c.payload);
        payload.set("op", "input_delivery_result");
        EXPECT_EQ(ask(payload.to_text(), c.window).to_text(), c.expected) << c.payload;
    }
    EXPECT_EQ(state()["message"], Json(R"(That isn't an in-game command. Try "enemy mid no Flash".)"));
    // The message is shown for six seconds: it is still there at 5999 ms and gone at 6000.
    room.clock.advance(5999ms);
    EXPECT_FALSE(state().is_null());
    room.clock.advance(1ms);
    EXPECT_TRUE(state().is_null());

    ask(R"({"op": "input_command", "text": "hello"})");
    // Number and text are right, but after 60 seconds the request is no longer open.
    room.clock.advance(60s);
    EXPECT_EQ(ask(R"({"op": "input_delivery_result", "inputRequestId": 2, "text": "hello", "success": true})"),
              parsed(R"({"ok": false})"));
}

TEST_F(InputCommands, TheLessonDoesAsItIsToldOrHasFailed) {
    const Json skip = ask(R"({"op": "input_command", "text": "跳过本段"})");
    EXPECT_EQ(skip["kind"], Json("dispatched"));
    EXPECT_THAT(room.take_news().back(), HasSubstr(R"(overlay-main tarn:mainline-reader-command {"action":"skip",)"));
    // Only the number of the command that is waiting is accepted; a wrong one leaves it waiting,
    // so the right one still works afterwards.
    EXPECT_EQ(ask(R"({"op": "mainline_reader_result", "requestId": 2, "success": true})"), parsed(R"({"ok": false})"));
    EXPECT_EQ(ask(R"({"op": "mainline_reader_result", "requestId": 1, "success": true})"), parsed(R"({"ok": true})"));
    EXPECT_EQ(state()["message"], Json("Skipped this section."));

    ask(R"({"op": "input_command", "text": "next section"})");
    // Both sleepers must be waiting before the clock moves. One that began later would count its
    // time from the new hour and miss this step.
    EXPECT_TRUE(room.clock.wait_for_sleepers(2));
    room.clock.advance(3s);
    const auto has_failed = [&] { return state()["kind"].as_text() == "failed"; };
    // The failure may be written a moment after the clock has moved, so the state is asked for
    // repeatedly.
    EXPECT_TRUE(test::eventually(has_failed));
    EXPECT_EQ(state()["message"], Json("Can't do that right now."));
}

TEST_F(InputCommands, ARequestHasBoundsAndItsWindows) {
    const std::string filler(10'000, 'x');
    const auto request = [&](std::string_view op) { return Json::object({{"op", op}, {"text", filler}}).to_text(); };
    // One text that is too long gets a different answer from each operation, and a window that
    // isn't entitled is refused as such.
    EXPECT_EQ(ask(request("reminders_command"), "companion-input"), Json("invalid_reminder_command"));
    EXPECT_EQ(ask(request("reminders_confirm"), "main")["kind"], Json("clarify")) << "its text is too long";
    EXPECT_EQ(ask(request("input_command"), "draft"), Json("voice_surface_unavailable"));
    EXPECT_EQ(ask(R"({"op": "reminders_confirm", "editedRule": {}})")["kind"], Json("unsupported"));
    EXPECT_EQ(ask(R"({"op": "input_command", "text": "亮灯提醒我补刀"})")["kind"], Json("unsupported"));

    room.settings.store_setting_value("reminderMultiEnabled", false).value();
    // The doubled braces become single ones in fmt::format, and the lone pair takes the version.
    constexpr const char* preview =
        R"({{"op": "reminders_parse_preview", "spec": {{"schemaVersion": "coach_reminder_parse_v{}"}}}})";
    // With several reminders switched off, version 4 is stopped at once. Version 2 gets past that
    // check and fails later, as expired, because no ticket was begun.
    EXPECT_EQ(ask(fmt::format(preview, 4)), Json("multi_reminder_paused"));
    EXPECT_EQ(ask(fmt::format(preview, 2))["kind"], Json("expired"));
}

TEST_F(InputCommands, ATemplateIsTriedForThisMatchAlone) {
    constexpr const char* request =
        R"({"op": "reminders_template", "templateId": "level-six", "templateVersion": 1, "locale": "en-US"})";
    const Json offer = ask(request, "main");
    ASSERT_EQ(offer["kind"], Json("preview")) << offer.to_text();
    EXPECT_TRUE(offer["message"].as_text()->starts_with("Confirm within 30 seconds"));
    Json confirmation = Json::object({{"op", "reminders_confirm"}, {"accept", true}});
    // The confirmation has to name the preview that was offered.
    confirmation.set("previewId", offer["previewId"]);
    EXPECT_EQ(ask(confirmation.to_text(), "main")["message"], Json("Reminder added for this match only."));
    // The template is already in place for this match, so asking again offers no second copy.
    EXPECT_EQ(ask(request, "main")["kind"], Json("unchanged"));

    // Outside a match there is nothing to add the template to, and the same request gets a hint
    // instead.
    room.bridge.inner.lock()->raw_gameflow_phase = "Lobby";
    EXPECT_EQ(ask(request, "main")["message"], Json("Enter a match before trying this match's template."));
}

TEST_F(InputCommands, AReminderGoesWhereThePlayerWantsIt) {
    room.bridge.inner.lock()->raw_gameflow_phase = "Lobby";
    const Json shown = read("我到六级提醒我检查位置", "main");
    ASSERT_EQ(shown["kind"], Json("preview")) << shown.to_text();
    EXPECT_TRUE(shown["preview"]["destination"].is_text());
    // Lays the extra fields over a plain confirmation, so that each attempt below differs in just
    // those fields.
    const auto confirm = [&](const Json& of, std::string_view more) {
        const Json request =
            Json::object({{"op", "reminders_confirm"}, {"accept", true}, {"previewId", of["previewId"]}});
        return ask(changed(request, more).to_text(), "main");
    };
    const Json library = ask(R"({"op": "reminder_library", "action": "snapshot"})", "main")["library"];
    // The library's revision guards against saving into a library that has changed since it was
    // read.
    const std::uint64_t revision = library["revision"].as_u64().value();
    const std::string now = fmt::format(R"({{"destinationDeckId": "none", "expectedLibraryRevision": {}}})", revision);
    // Both the revision and the deck are wrong here, and the answer shows that the revision is
    // checked first.
    EXPECT_EQ(confirm(shown, R"({"destinationDeckId": "none", "expectedLibraryRevision": 99})"),
              Json("reminders_changed"));
    EXPECT_EQ(confirm(shown, now), Json("reminder_deck_missing"));
    // A number where the deck's id should be text is refused like an unknown deck and doesn't fall
    // back to the default.
    const std::string loose = fmt::format(R"({{"destinationDeckId": 1, "expectedLibraryRevision": {}}})", revision);
    EXPECT_EQ(confirm(shown, loose), Json("reminder_deck_missing"));
    EXPECT_EQ(confirm(shown, "{}")["kind"], Json("saved")) << "what was refused can still be confirmed";
}

TEST(NarrationCommands, AreWholeShortSentences) {
    struct Case {
        const char *line, *action;
    };
    // Blanks and punctuation are dropped before the whole sentence is compared. One leading "请" is
    // allowed but not two, and a bare "pause" isn't taken, as it doesn't say what is to pause.
    const Case cases[] = {{"请 跳过 本段！", "skip"},
                          {"Next Section.", "next"},
                          {"continue narration", "resume"},
                          {"pause", "-"},
                          {"暂停", "-"},
                          {"请请上一段", "-"},
                          {"上一段?!", "previous"}};
    for (const Case& c : cases) EXPECT_EQ(parse_mainline_command(c.line).value_or("-"), c.action) << c.line;
}

TEST(HotWords, NameTheChampionsOfThisMatch) {
    FlashRoom room;
    const std::string words = build_asr_hotwords(room.state, room.now);
    // The fixed words come first and the champions after them; Ahri is listed in both languages,
    // though the roster gives just the Chinese name.
    EXPECT_THAT(words, testing::StartsWith("Flash,闪现,top,"));
    EXPECT_THAT(words, HasSubstr(",复活,Garen,"));
    EXPECT_THAT(words, HasSubstr(",Ahri,阿狸,"));
    // 3001 ms after the last tick the match is stale, and there are no words at all, not even the
    // fixed ones.
    EXPECT_EQ(build_asr_hotwords(room.state, room.now + 3001), "");
    // With everyone on the player's own side no enemies remain. The tick is needed to pass the
    // edited game on to the state.
    for (Json& player : room.game.member("allPlayers").items()) player.set("team", "ORDER");
    room.tick(601);
    EXPECT_EQ(build_asr_hotwords(room.state, room.now), "") << "nobody to play against";
}

}
}
