/*
 * Makes reminders from single sentences and follows them to the settings file, the companion's
 * chat or the match. Sentences are typed on the reminders page, typed in the companion's text box,
 * or spoken through the same voice commands as the overlay's page uses. The scripted service plays
 * the reader: a test first sets its answer, then says the sentence, then checks the draft and what
 * is stored after it was saved. Since one rule is stored from the start, a newly saved one is
 * found at index 1.
 */
#include <gtest/gtest.h>
#include <algorithm>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "services/lcu/client_http.hpp"
#include "support/backend/scripted_backend.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/net/socket_listener.hpp"
#include "support/program/coached_match.hpp"
#include "support/stored_reminders.hpp"

// Reminders that a player makes by one sentence: on their page, and in a match.
namespace tarnivel::test {
namespace {

constexpr const char* reading = "POST /api/coach/reminder-parse";

struct SaidReminders : CoachedMatch {
    // The last argument replaces a DISPLAY that is already set. It happens before open_page starts
    // the program, so that its windows open on the fixture's display.
    SaidReminders() { setenv("DISPLAY", display.name().c_str(), 1); }

    // Has to come before the other helpers: it starts the program and puts press and write into
    // the main window's page, where say and press call them.
    void open_page(std::string_view locale = "en-US", bool answers_questions = false) {
        Json settings = reminder_settings(stored_rule(), R"({"activeVisualConfig": {"coachVoiceEnabled": true}})");
        settings.member("activeVisualConfig").set("liveQuestionAnswersEnabled", answers_questions);
        settings.set("clientLocale", locale);
        // A new expression builds the object right from what start returns, without a move;
        // std::make_unique would need one.
        program.reset(new StartedProgram(start(settings)));
        program->wait_for("main_ready");
        program->evaluate("main", R"(
            window.press = (text) => {
                const button = [...document.querySelectorAll("button")].find((each) => each.innerText.startsWith(text));
                if (button && !button.disabled) button.click();
                return !!button && !button.disabled;
            };
            window.write = (selector, text) => {
                const field = document.querySelector(selector);
                field.value = text;
                field.dispatchEvent(new InputEvent("input", { bubbles: true }));
            };
            location.hash = "/reminders"; true)");
        program->wait_until("main", "document.querySelector('.say-reminder textarea') !== null");
    }
    void say(std::string_view sentence) {
        // The {:?} format quotes and escapes the sentence, which makes it a JavaScript string.
        program->evaluate("main", fmt::format("write('.say-reminder textarea', {:?}); true", sentence));
        // The button is enabled only after the page has taken in the words, and a click on a
        // disabled button does nothing.
        program->wait_until("main", "!document.querySelector('.say-reminder > menu .button').disabled");
        program->evaluate("main", "document.querySelector('.say-reminder > menu .button').click(); true");
    }
    // The page's press gives false while the button is missing or disabled, so this waits for it
    // and clicks once. It takes the first button whose text starts with the given words.
    void press(std::string_view button) { program->wait_until("main", fmt::format("press({:?})", button)); }
    void wait_for_text(std::string_view text) {
        program->wait_until("main", fmt::format("document.body.innerText.includes({:?})", text));
    }

    // As the overlay's page does when the player speaks
    Json control(std::string_view window, std::string_view op, std::string_view keys) {
        // The keys are laid over the operation, so a caller passes only what the operation needs
        // besides its name.
        Json payload = changed(Json::object({{"op", op}}), keys);
        return program->invoke(std::string(window), "coach_voice_control", Json::object({{"payload", payload}}));
    }
    // A line that the program handles itself, such as a confirmation, ends here with its answer.
    // Otherwise the sentence takes three steps: begin gives a ticket, ask gets the reading for
    // that ticket, and preview hands both back. The ask goes out without a spec, since the spec is
    // set only from its answer.
    Json speak(std::string_view sentence) {
        const std::string words = Json::object({{"text", sentence}, {"source", "voice"}}).to_text();
        const Json line = control("overlay-main", "input_command", words);
        if (line["handled"].as_bool() == true) return line;
        const Json ticket = control("overlay-main", "reminders_parse_begin", words);
        Json result = Json::object({{"ticket", ticket["ticket"]}, {"source", "voice"}});
        result.set("spec", control("overlay-main", "reminders_parse_ask", result.to_text()));
        return control("overlay-main", "reminders_parse_preview", result.to_text());
    }
    // Sets what the service answers from now on. By default the reminder is complete ("composed");
    // changes can replace the kind or add keys, and "null" as the reminder stands for an answer
    // without a spec.
    void understand(std::string_view reminder, std::string_view changes = "{}") {
        backend.answer(reading, changed(Json::object({{"schemaVersion", "coach_reminder_parse_v2"},
                                                      {"kind", "composed"},
                                                      {"spec", parsed(reminder)}}),
                                        changes));
    }

    // The overlay has to be loaded before open_input is sent through it, and the text box appears
    // only after that.
    void open_text_box_in_match() {
        program->invoke("main", "companion_open_native_window");
        begin_match();
        play(story_at(300));
        program->wait_until("overlay-main", "Boolean(window.tarnivel)");
        control("overlay-main", "open_input", "{}");
        program->wait_until("companion-input", "document.querySelector('textarea') !== null");
    }

    // As he does it in the companion's text box
    void press_enter() {
        program->evaluate("companion-input", R"(document.querySelector("textarea").dispatchEvent(
            new KeyboardEvent("keydown", { key: "Enter", bubbles: true })); true)");
    }
    // Enter counts only once the page has noticed the text, which the enabled send button shows.
    // The doubled braces are fmt's way to write single ones.
    void write(std::string_view line) {
        program->evaluate("companion-input", fmt::format(R"((() => {{
            const field = document.querySelector("textarea");
            field.value = {:?};
            field.dispatchEvent(new InputEvent("input", {{ bubbles: true }}));
            return true;
        }})())",
                                                         line));
        program->wait_until("companion-input", "!document.querySelector('.send').disabled");
        press_enter();
    }

    // Later requests overwrite earlier ones; if the service was never asked, the result is an
    // empty Json.
    Json last_question() const {  // that the service was asked
        Json last;
        for (const ServerRequest& request : backend.seen())
            if (request.path() == "/api/coach/reminder-parse") last = parsed(request.body);
        return last;
    }

    // Reads the file on disk instead of asking the program, so a rule counts as saved only when it
    // was written.
    Json stored_rules() const {
        return read_json(profile.data_folder() / "settings.json")
            .value()["coachReminderLibraryV4"]["decks"][0]["rules"];
    }

    // Declared before the program, so it is destroyed after it: the service outlives the program
    // that talks to it.
    ScriptedBackend backend;
    std::unique_ptr<StartedProgram> program;
};

TEST_F(SaidReminders, AreReadWithoutTheServiceToo) {
    // With the service failing, whatever is understood below was read by the program itself.
    backend.answer(reading, Json::object(), 503);
    open_page("zh-CN");
    say("创建提醒 我到六级提醒我看小地图；冷却两分钟");
    wait_for_text("看小地图");
    // A second sentence can change the waiting draft: only its words become new, while the level
    // and the cooldown stay.
    say("内容改为检查位置");
    program->wait_until("main", "document.querySelector('.understood b')?.innerText === '检查位置'");
    press("保存");
    wait_for_text("提醒已保存。");
    const Json rule = stored_rules()[1];
    // Two minutes are stored as 120 seconds, and "level six" becomes a level of at least 6 for the
    // player himself.
    EXPECT_EQ(rule["cooldownSec"], Json(120));
    EXPECT_EQ(rule["conditions"], parsed(R"([{"kind": "stat", "metric": "level", "compare": "gte", "value": 6,
                                              "team": "my", "position": "self"}])"));
    say("今天天气不错");
    wait_for_text("在线服务也没能帮上忙");
    press("自己写");
    // A sentence that nobody could read isn't lost: it becomes the text of the reminder that the
    // player writes by hand.
    program->wait_until("main", "document.querySelector('.reminder-words textarea')?.value === '今天天气不错'");
}

TEST_F(SaidReminders, AreWhatTheServiceHasRead) {
    // The service gives its conditions as Chinese sentences, whatever the language of the page,
    // and the program turns them into fields. This one says that the own mid laner is at least
    // level six, hence "my", "MID" and 6 below.
    understand(R"({"conditions": ["我方中单等级至少六级"], "operator": "and", "text": "Fight", "sessionOnly": false})");
    open_page();
    say("remind me not to fight at six");
    program->wait_until("main", "document.querySelector('.understood b')?.innerText === 'Fight'");
    press("Save");
    wait_for_text("Reminder saved.");
    const Json rule = stored_rules()[1];
    EXPECT_EQ(rule["text"], Json("Fight"));
    EXPECT_EQ(rule["conditions"], parsed(R"([{"kind": "stat", "metric": "level", "compare": "gte", "value": 6,
                                              "team": "my", "position": "MID"}])"));
    EXPECT_EQ(last_question()["text"], Json("remind me not to fight at six"));
    // Outside a match there is none to describe; compare the question that is asked during one,
    // further down.
    EXPECT_EQ(last_question()["match"], Json());

    understand("null", R"({"kind": "clarify", "reason": "self_check_failed", "message": "Nobody can see that."})");
    say("remind me when he is angry");
    wait_for_text("Nobody can see that.");
    understand("null", R"({"kind": "not_reminder"})");
    say("how are you");
    program->wait_until("main", "!document.body.innerText.includes('Nobody can see that.')");
    // The stored rule and "Fight": neither the unclear sentence nor the one that was no reminder
    // has added anything.
    EXPECT_EQ(stored_rules().size(), 2u);
}

TEST_F(SaidReminders, AskForWhatIsMissingAndForWhatHasChanged) {
    // The placeholder in the sentence belongs to the entry in "missing" with condition index 0.
    // The 1300 typed below takes its place and ends up as that condition's value.
    understand(
        R"({"conditions": ["我金币至少{missing_a}"], "operator": "and", "text": "Recall", "sessionOnly": false})",
        R"({"kind": "clarify", "missing": [{"conditionIndex": 0, "field": "value", "unit": "", "min": 0,
                   "max": 10000, "suggestions": []}]})");
    open_page();
    say("remind me to recall when I have enough gold");
    program->wait_until("main", "document.querySelector('.missing-number input') !== null");
    program->evaluate("main", "write('.missing-number input', '1300'); true");
    // Leaves the field as a player would after typing, before the form goes on.
    program->evaluate("main",
                      "document.querySelector('.missing-number input').dispatchEvent(new FocusEvent('blur')); true");
    press("Go on");
    press("Save");
    wait_for_text("Reminder saved.");
    EXPECT_EQ(stored_rules()[1]["conditions"][0]["value"].as_f64(), 1300);
    EXPECT_EQ(last_question()["mode"], Json("settings"));

    understand(R"({"conditions": ["我到六级"], "operator": "and", "text": "Go in", "sessionOnly": false})");
    say("remind me to go in at six");
    wait_for_text("Go in");
    Json rules = stored_rules();
    // A copy from before the addition. It goes along as expectedRules, so this save succeeds,
    // while the page's draft still rests on the old list and must be refused.
    const Json seen = rules;
    rules.push(stored_rule("other", R"({"text": "Somebody else's"})"));
    control("main", "reminders_save", Json::object({{"rules", rules}, {"expectedRules", seen}}).to_text());
    press("Save");
    wait_for_text("Reminders changed in another window.");
    EXPECT_EQ(stored_rules(), rules);
    // After the refusal the sentence is still in its field, so the player can send it again.
    EXPECT_EQ(program->evaluate("main", "document.querySelector('.say-reminder textarea').value"),
              Json("remind me to go in at six"));
}

TEST_F(SaidReminders, WaitInTheCompanionUntilHeSavesThem) {
    // Set before open_page, because the program has to find the variable when it starts.
    const Variable companion{"TARNIVEL_COMPANION_NATIVE_WINDOW_ENABLED", "1"};
    understand(R"({"conditions": ["我到六级"], "operator": "and", "text": "Go in", "sessionOnly": false})");
    open_page("en-US", true);
    open_text_box_in_match();
    // Each answer repeats the ids of its own request, which a fixed answer couldn't do.
    backend.answer_with("POST /api/coach/live-question", [](const Json& request) {
        return Json::object({{"schemaVersion", "live_question_plan_v2"},
                             {"requestId", request["requestId"]},
                             {"snapshotId", request["snapshotId"]},
                             {"plan", parsed(R"({"family": "not_question"})")}});
    });
    // All three must hold at once: a draft waits for a decision, the player's line is the expected
    // one, and the reply follows it. So each use also checks that the draft has outlived the last
    // line.
    const auto wait_for_chat = [&](std::string_view own, std::string_view text) {
        program->wait_until("companion-input", fmt::format(R"(document.querySelector(".decision") !== null &&
            document.querySelector(".own")?.textContent === {:?} &&
            document.querySelector(".own + p").textContent.startsWith({:?}))",
                                                           own, text));
    };
    write("remind me to go in at six");
    wait_for_chat("remind me to go in at six", "Go in");
    understand(R"({"conditions": ["我到七级"], "operator": "and", "text": "Back off", "sessionOnly": false})",
               R"({"draftDisposition": "replace_unsaved"})");
    write("back off at seven");
    wait_for_chat("back off at seven", "The old draft wasn't saved.");
    write("enemy mid no flash");
    wait_for_chat("enemy mid no flash", "Logged the enemy mid laner's Flash.");
    understand("null", R"({"kind": "not_reminder"})");
    // Counted before writing, so that the wait below is for one request more and not content with
    // an earlier one.
    const int read = backend.times_seen(reading);
    write("who is winning");
    ASSERT_TRUE(backend.wait_for(reading, read + 1));
    // A line that is neither a reminder nor a question leaves the chat, which shows the draft's
    // own line again.
    wait_for_chat("back off at seven", "The old draft wasn't saved.");
    understand("null", R"({"kind": "clarify", "reason": "self_check_failed", "message": "Nobody can see that."})");
    write("remind me when he is angry");
    wait_for_chat("remind me when he is angry", "Nobody can see that.");
    // Nothing new was written, so Enter saves the waiting draft. That is still "Back off": it
    // replaced "Go in", and the unclear sentence after it changed nothing.
    press_enter();
    program->wait_until("companion-input", "document.body.innerText.includes('Reminder saved.')");
    EXPECT_EQ(stored_rules()[1]["text"], Json("Back off"));
    understand(
        R"({"conditions": ["我金币至少{missing_a}"], "operator": "and", "text": "Recall", "sessionOnly": false})",
        R"({"kind": "clarify", "missing": [{"conditionIndex": 0, "field": "value", "unit": "", "min": 0,
                   "max": 10000, "suggestions": []}]})");
    write("remind me to recall when I have enough gold");
    program->wait_until("companion-input", "document.body.innerText.includes('Write me the number.')");
    EXPECT_EQ(program->evaluate("companion-input", "document.querySelector('.decision') === null"), Json(true))
        << "nobody waits for 0 gold";
}

// The service takes its time, and he plays on.
TEST_F(SaidReminders, AreReadWhileHeSaysOtherThings) {
    const Variable companion{"TARNIVEL_COMPANION_NATIVE_WINDOW_ENABLED", "1"};
    open_page("en-US", true);
    open_text_box_in_match();
    int asked = 0;
    // Returns while the question is still open. The counter makes the second call wait for the
    // second request, as the first one would already satisfy a wait for one.
    const auto ask_slowly = [&](std::string_view sentence) {
        backend.hold(reading);
        write(sentence);
        ASSERT_TRUE(backend.wait_for(reading, ++asked));
    };
    const auto say_aloud = [&](std::string_view words) {
        return control("overlay-main", "input_command", Json::object({{"text", words}, {"source", "voice"}}).to_text());
    };
    ask_slowly("remind me to go in at six");
    // The reading is still held, yet other lines get their answers at once: a question is left
    // unhandled for others to answer, and a missing Flash is recorded.
    EXPECT_EQ(say_aloud("who is winning")["handled"], Json(false));
    EXPECT_EQ(say_aloud("对面中单没闪")["recorded"], Json(true));
    understand(R"({"conditions": ["我到六级"], "operator": "and", "text": "Go in", "sessionOnly": false})");
    program->wait_until("companion-input", "document.querySelector('.decision') !== null");
    press_enter();
    program->wait_until("companion-input", "document.body.innerText.includes('Reminder saved.')");
    EXPECT_EQ(stored_rules()[1]["text"], Json("Go in"));

    ask_slowly("remind me to back off at seven");
    // Cancelled while the service is still reading. The answer released next comes too late and
    // must not bring the draft back, neither in the chat nor in the pending preview.
    EXPECT_EQ(say_aloud("算了")["message"], Json("Reminder setup cancelled."));
    understand(R"({"conditions": ["我到七级"], "operator": "and", "text": "Back off", "sessionOnly": false})");
    write("enemy top no flash");  // which he can once the answer is there
    EXPECT_EQ(program->evaluate("companion-input", "document.querySelector('.decision') === null"), Json(true));
    EXPECT_TRUE(control("companion-input", "command_state", "{}")["pendingPreview"].is_null());
}

TEST_F(SaidReminders, ATrialIsOfferedInTheGame) {
    open_page("zh-CN");
    const ScriptedGameWindow window({0, 40, 1280, 720}, display.name());
    begin_match();
    play(story_at(300));
    program->wait_until("overlay-main", "Boolean(window.tarnivel)");
    const auto wait_for_overlay = [&](std::string_view text) {
        program->wait_until("overlay-main", fmt::format("document.body.innerText.includes({:?})", text));
    };
    // No reading is scripted here, so the program has to understand the trial by itself.
    speak("本局试用定时看地图。");
    wait_for_overlay("请在30秒内确认本局试用");
    EXPECT_EQ(speak("对面中单没闪")["recorded"], Json(true)) << "he plays on";
    // The line about the Flash came in between, and the confirmation must still apply to the
    // trial.
    speak("确认");
    wait_for_overlay("本局提醒已添加");
}

TEST_F(SaidReminders, HoldForTheMatchInWhichTheyAreSaid) {
    understand(
        R"({"conditions": ["我到六级"], "operator": "and", "text": "Ward", "cooldown": 45, "sessionOnly": false})");
    open_page();
    SocketListener listener;
    begin_match();
    play(story_at(300));
    program->wait_until("overlay-main", "Boolean(window.tarnivel)");
    // Kept for comparison: a reminder for one match must never get into the stored rules.
    const Json library = stored_rules();
    EXPECT_EQ(speak("Remind me to ward at level six")["message"],
              Json("Reminder added for this match: Ward (45s cooldown)"));
    const Json match = last_question()["match"];
    EXPECT_EQ(match["gameMode"], Json("CLASSIC"));
    EXPECT_EQ(match["gameTimeSec"].as_f64(), 300);
    const auto players = match["players"].items();
    EXPECT_EQ(players.size(), 10u);
    // The service has to know which of the ten players is speaking, so exactly one is marked.
    EXPECT_EQ(std::ranges::count(players, Json(true), [](const Json& each) { return each["isSelf"]; }), 1);
    play(story_at(370));
    play(story_at(376));
    EXPECT_EQ(next_reminder(listener)["primaryTip"], Json("Ward"));
    press("New plan");
    program->wait_until("main", "document.querySelectorAll('.plan-row [role=switch]').length === 2");
    program->evaluate("main", "document.querySelectorAll('.plan-row [role=switch]')[1].click(); true");
    program->wait_until("main", "document.querySelectorAll('.plan-row [role=switch]')[1].checked");
    EXPECT_EQ(speak("Cancel the last reminder")["message"],
              Json("The reminder you just added for this match is cancelled."));

    // Two conditions without an operator: it isn't known whether both or either must hold, so the
    // reminder is refused instead of guessed.
    understand(R"({"conditions": ["我到六级", "我复活"], "text": "Ward", "sessionOnly": false})");
    const Json failed = speak("Remind me to ward");
    EXPECT_TRUE(text_of(failed["message"]).starts_with("Not set: didn't say whether all or any condition counts."));
    EXPECT_EQ(stored_rules(), library);

    // The refused sentence outlives the match and can be completed on the page about it. Choosing
    // "Any of them" supplies the missing operator, which is stored as "or".
    client.update(lcu::resource::gameflow_phase, "EndOfGame");
    program->evaluate("main", "location.hash = '/reminders/last-match'; true");
    press("Finish it");
    press("Any of them");
    press("Save");
    program->wait_until("main", "!document.body.innerText.includes('Finish it')");
    EXPECT_EQ(stored_rules()[1]["op"], Json("or"));
}

}
}
