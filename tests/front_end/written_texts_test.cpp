/*
 * Checks that words typed on a page outlast a change of page until they are saved or thrown away,
 * that they stay with the account that wrote them, and that notices tell truly what was kept. The
 * fixture plays a program whose library never changes: it notes each save in saved but goes on
 * answering with the same reminders. Whatever differs on the page therefore comes from the page's
 * own drafts, and what was saved is read from the requests. Scripts begin with the helpers in
 * writing, which wait for an element before they use it.
 */
#include "base/core/json_fields.hpp"
#include "main_page.hpp"
#include "support/parsed.hpp"

// What a player writes on a page, and what he is told of it once it is saved
namespace tarnivel::test {
namespace {

struct WrittenTexts : MainPage {
    WrittenTexts() {
        access = [](std::string_view, const Caller&) { return Result<>(); };
        sign_in("Ana");
        // Lets a script change accounts midway. The stored answer is renewed before the event goes
        // out, so a page that reads the session on hearing it gets the new name.
        commands["sign_in"] = [this](Invocation invocation) {
            sign_in(text_of(invocation.arguments()["name"]));
            application->emit("tarn:auth-session-updated", Json::array({session})).value();
            invocation.resolve({});
        };
        answer("postgame_get_payload_by_game_id", parsed(R"({"success": false})"));
        // Scenes are shown by their minute of play: game_time 254 is 4:14 and 512 is 8:32, the
        // buttons the scripts press.
        answer("postgame_get_local_playback", parsed(R"({"accountKey": "riot:ana", "postgameSceneManifest": {
            "recommended_scene_ids": [], "scenes": [
                {"scene_id": "s1", "tag_code": "kill", "game_time": 254, "start": 242, "end": 266},
                {"scene_id": "s2", "tag_code": "death", "game_time": 512, "start": 500, "end": 524}]}})"));
        commands["coach_voice_control"] = [this](Invocation invocation) {
            const Json asked = invocation.take_arguments()["payload"];
            const std::string_view action = text_of(asked["action"]);
            if (text_of(asked["op"]) != "reminder_library")
                return invocation.resolve(Json::object({{"cards", Json::array()}}));
            // A request that names the revision it builds on is a change to the library; plain
            // reads don't, and so stay out of saved.
            if (asked.contains("expectedRevision")) saved.push_back(asked);
            Json told = library();
            // Stops partway: of the five reminders sent, two have a status and t3 to t5 have none.
            if (action == "batch_save")
                told = parsed(R"({"stopped": true, "items": [{"id": "t1", "status": "saved"},
                                                             {"id": "t2", "status": "already_saved"}]})");
            if (action == "batch_save") told.set("snapshot", library());
            invocation.resolve(told);
        };
    }

    void sign_in(std::string_view name) {
        session = Json::object({{"user", name}});
        answer("auth_read_session", session);
    }

    // Built anew for each reply, at revision 1 throughout. The last match has five unsaved
    // reminders, t1 to t5, and the one deck holds a single lesson, whose two branches are the
    // lines that the scripts edit.
    static Json library() {
        Json entries = Json::array();
        for (const char* id : {"t1", "t2", "t3", "t4", "t5"})
            entries.push(Json::object({{"rule", rule(id)}, {"saved", false}, {"removed", false}}));
        Json lesson = rule("lesson");
        lesson.set("championBook", Json::object({{"ownChampion", "ahri"}}));
        lesson.set("teachingOrigin", "imported");
        lesson.set("branches", Json::array({rule("line 1"), rule("line 2")}));
        Json known = parsed(R"({
            "library": {"revision": 1, "appliedDeckIds": ["d1"], "looseRules": [], "favoriteRuleIds": [],
                        "favoriteTemplateIds": [], "conflictChoices": {}, "builtinOverrides": [],
                        "decks": [{"id": "d1", "name": "My reminders", "rules": []}]},
            "session": {"sessionId": "s", "postGame": true, "counts": [], "failedDrafts": []},
            "temporaryRules": [], "packConflicts": [], "templates": [], "officialPacks": {"packs": []}})");
        known.member("session").set("entries", std::move(entries));
        known.member("library").member("decks").item(0).member("rules").push(std::move(lesson));
        return known;
    }
    static Json rule(const char* id) {
        Json made = parsed(R"({"enabled": true, "op": "and", "conditions": [], "cooldownSec": 30, "delaySec": 0})");
        made.set("id", id);
        made.set("text", fmt::format("Text of {}", id));
        return made;
    }

    // press takes the first button whose text starts with the words, and looks it up again before
    // clicking, as the page may have redrawn it. turnTo waits for a selector on the new page; one
    // that the old page also matches would end the wait too soon.
    static constexpr const char* writing = R"(
        const press = async (words) => {
            const button = () => [...document.querySelectorAll("button")].find((each) => each.innerText.startsWith(words));
            await until(button);
            button().click();
        };
        const write = async (selector, words) => {
            await until(() => find(selector));
            find(selector).value = words;
            find(selector).dispatchEvent(new InputEvent("input", { bubbles: true }));
        };
        const turnTo = async (address, there) => {
            location.hash = `#${address}`;
            await until(() => find(there));
        };)";
    Json session;
    std::vector<Json> saved;
};

TEST_F(WrittenTexts, AReminderWaitsBesideItsSceneUntilItIsSavedOrThrownAway) {
    // Passing through /reminders each time takes the scenes page down, so a text that is still
    // there was kept outside it. Ben finds nothing beside 4:14, and Ana finds her words again once
    // she is back. Cancel drops the draft of 4:14 alone: the one of 8:32 stays until it is saved.
    const Json found = look(std::string(writing) + R"(
        const seen = [];
        const field = ".reminder-words textarea";
        // What stands beside a scene, once the page before has gone
        const beside = async (time) => {
            await turnTo("/reminders", ".plan-row");
            await turnTo("/matches/7001/scenes", ".scene-words");
            await press(time);
            await until(() => find(field) || find(".scene-reminder"));
            seen.push(find(field)?.value ?? "nothing");
        };
        await beside("4:14");
        await press("Remind me next time");
        await write(field, "Ward first.");
        await press("8:32");
        await until(() => find(".scene-reminder"));
        await press("Remind me next time");
        await write(field, "Back off.");
        await beside("4:14");
        await beside("8:32");
        await tarnivel.invoke("sign_in", { name: "Ben" });
        await beside("4:14");
        await tarnivel.invoke("sign_in", { name: "Ana" });
        await beside("4:14");
        await press("Cancel");
        await beside("4:14");
        await beside("8:32");
        await press("Save");
        await until(() => text(".notice")?.includes("My reminders"));
        await beside("8:32");
        finish(seen);)");
    EXPECT_EQ(found, parsed(R"(["nothing", "Ward first.", "Back off.", "nothing", "Ward first.", "nothing", "Back off.",
                                "nothing"])"))
        << found.to_text();
    ASSERT_FALSE(saved.empty());
    // The lesson is the deck's first rule, so the new reminder is at index 1.
    EXPECT_EQ(saved.back()["rules"][1]["text"], Json("Back off."));
}

TEST_F(WrittenTexts, TheLinesOfALessonWaitAndAreCalledNotSaved) {
    // Each comeBack adds two values: the unsaved notice, or "saved" without one, and the first
    // line's text. The draft shows in the second pair and is gone in the third, after Cancel. The
    // last pair has the old text although "Better." was saved, because the fixture's library
    // doesn't change; it shows that no draft is left to cover the program's answer.
    const Json found = look(std::string(writing) + R"(
        const seen = [];
        const lines = () => [...document.querySelectorAll(".lesson-lines input.field")].map((field) => field.value);
        const comeBack = async () => {
            await turnTo("/reminders", ".plan-row");
            await turnTo("/reminders/lessons", ".lesson");
            seen.push(text(".lesson .unsaved") ?? "saved");
            await press("Edit lines");
            await until(() => lines().length);
            seen.push(lines()[0]);
        };
        await comeBack();
        await write(".lesson-lines input.field", "Mine.");
        await comeBack();
        await press("Cancel");
        await comeBack();
        await write(".lesson-lines input.field", "Better.");
        await press("Save");
        await until(() => !lines().length);
        await comeBack();
        finish(seen);)");
    EXPECT_EQ(found, parsed(R"(["saved", "Text of line 1", "Your changes aren't saved yet.", "Mine.",
                                "saved", "Text of line 1", "saved", "Text of line 1"])"))
        << found.to_text();
    ASSERT_FALSE(saved.empty());
    EXPECT_EQ(saved.back()["lines"][0]["subtitle"], Json("Better."));
    // The save carries the lesson's lines together, the untouched second one with its old text.
    EXPECT_EQ(saved.back()["lines"][1]["subtitle"], Json("Text of line 2"));
}

TEST_F(WrittenTexts, KeepTheWindowFromTurningToHomeWhileHeSeesThem) {
    commands["begin"] = [this](Invocation invocation) {
        application->emit("tarn:gameflow-phase", Json::array({invocation.arguments()["phase"]})).value();
        invocation.resolve({});
    };
    // With an edited line on the page, champion select may bring news in the bar but not move the
    // window; the address is read after that news appears, when the event has surely been handled.
    // On /reminders nothing is being written, so the next phase does lead to Home.
    const Json found = look(std::string(writing) + R"(
        await turnTo("/reminders/lessons", ".lesson");
        await press("Edit lines");
        await write(".lesson-lines input.field", "Mine.");
        await tarnivel.invoke("begin", { phase: "ChampSelect" });
        await until(() => find(".bar .news"));
        const stayed = location.hash;
        await turnTo("/reminders", ".plan-row");
        await tarnivel.invoke("begin", { phase: "InProgress" });
        await until(() => location.hash === "#/");
        finish(stayed);)");
    EXPECT_EQ(found, Json("#/reminders/lessons")) << found.to_text();
}

TEST_F(WrittenTexts, APlansNewNameIsSavedAlsoWhenHeLeavesThePageByAKey) {
    // write sends an input event but no change or blur, and the address is set directly, with no
    // click elsewhere. The name must be saved all the same as the page is left.
    look(std::string(writing) + R"(
        await turnTo("/reminders", ".plan-name");
        await write(".plan-name", "Mid");
        await turnTo("/reminders/lessons", ".lesson");
        finish(null);)");
    ASSERT_FALSE(saved.empty());
    EXPECT_EQ(saved.back()["name"], Json("Mid"));
}

TEST_F(WrittenTexts, RemindersThatCouldNotBeKeptAreCounted) {
    const Json found = look(std::string(writing) + R"(
        await turnTo("/reminders/last-match", ".reminder");
        await press("Keep 5");
        await until(() => find(".notice"));
        finish(text(".notice"));)");
    // already_saved counts as kept along with saved, which makes 2; the other 3 of the 5 got no
    // status before the program stopped.
    EXPECT_TRUE(text_of(found).starts_with("2 kept, 3 couldn't be.")) << found.to_text();
}

TEST_F(WrittenTexts, WhatIsMissingInASavedFolderIsNamed) {
    answer("postgame_get_payload_by_game_id", parsed(R"({"success": true, "payload": {
        "core": {"match": {"game_id": 7001, "duration_s": 1800, "roster": {"players": []}}, "timeline": [],
                 "quality": {"warnings": []}},
        "postgame_authority": {"players": []}}})"));
    // One delivered line gives the review its .taught section, where the button and the notice are
    // looked for.
    answer("mainline_teaching_get_history", parsed(R"({"events": [
        {"event": "delivered", "paragraphId": "a", "gameTime": 41, "text": "Stay behind your minions."}]})"));
    const struct {
        bool match, timeline;
        const char* told;
    } cases[] = {
        {true, true, "All of it is in /exports/1"},
        {false, true, "The match's details couldn't be had. The rest is in /exports/2"},
        {true, false, "The match's timeline couldn't be had. The rest is in /exports/3"},
        {false, false, "The match's details and timeline couldn't be had. The rest is in /exports/4"},
    };
    std::size_t asked = 0;
    commands["mainline_teaching_export_match"] = [&](Invocation invocation) {
        // asked is raised here, before the reply is built, so cases[0] goes with /exports/1 and
        // the last case with /exports/4.
        const auto& now = cases[asked++];
        invocation.resolve(Json::object({{"success", true},
                                         {"directory", fmt::format("/exports/{}", asked)},
                                         {"matchAvailable", now.match},
                                         {"timelineAvailable", now.timeline}}));
    };
    // Each export has its own folder number, so waiting for a notice that ends in it keeps the one
    // from the export before from being read twice.
    const Json found = look(std::string(writing) + R"(
        await turnTo("/matches/7001/review", ".taught");
        const told = [];
        const said = () => text(".section:has(.taught) [role=status]");
        for (const folder of [1, 2, 3, 4]) {
            await press("Save as a folder");
            await until(() => said()?.endsWith(`/${folder}`));
            told.push(said());
        }
        finish(told);)");
    for (std::size_t i = 0; i < std::size(cases); ++i) EXPECT_EQ(found[i], Json(cases[i].told));
}

}
}
