/*
 * Opens the main page in a window, acts on it from scripts as a player would, and checks both what
 * the page shows and what it asks of the program. The lambdas in commands play the program: they
 * note requests in the test's local variables, send events or hold replies back. Each test sets
 * them up before look, whose script hands its result to finish; the checks come after that. Since
 * many lambdas hold references to locals, those locals have to outlive the page's requests.
 */
#include "main_page.hpp"
#include <set>
#include "base/core/json_fields.hpp"
#include "support/parsed.hpp"
#include "support/stored_reminders.hpp"

namespace tarnivel::test {
namespace {

TEST_F(MainPage, ReportsReadyOnceItStandsAndThenFollowsTheConnection) {
    answer("rooms_offered", Json::object({{"success", true}, {"offered", false}}));
    // Takes the place of the fixture's prepared reply. The page is read from inside its own ready
    // call, so Home must already be drawn by then. The change from waiting to ready follows as an
    // event, which the page must pick up without asking again.
    commands["runtime_mark_main_ready"] = [this](Invocation invocation) {
        const Json player = Json::object({{"gameName", "Ana"}, {"tagLine", "EUW"}});
        const Json diagnostic = Json::object({{"status", "ready"}, {"currentSummoner", player}});
        invocation.window()
            .evaluate("document.querySelector('nav a').textContent",
                      [=, this](const Result<Json>& place) {
                          EXPECT_EQ(text_of(place.value()), "Home");
                          EXPECT_TRUE(application->emit("tarn:lcu-diagnostic", Json::array({diagnostic})));
                      })
            .value();
        invocation.resolve({});
    };
    // Some places are there only once it is known that they hold something.
    const Json found = look(R"(
        const places = () => [...document.querySelectorAll("nav a")].map((link) => link.textContent.trim()).join(", ");
        await until(() => places() === "Home, Matches, Reminders, Champions, Growth, Settings");
        await until(() => text("h1") === "Ana #EUW");
        finish(text("header .client"));)");
    // The name joins gameName and tagLine from the event: Ana and EUW give Ana #EUW, in the title
    // as in the header.
    EXPECT_EQ(found, Json("Ana #EUW")) << found.to_text();
}

TEST_F(MainPage, TellsSupportHowItFitsItsWindowAndWhatFails) {
    std::set<std::string> told;
    commands["runtime_report_renderer_diagnostic"] = [&](Invocation invocation) {
        const Json report = invocation.take_arguments()["payload"];
        // Ten characters tell the error's kind and leave out wording that belongs to the engine: a
        // TypeError with its sentence becomes "TypeError:", while a bare RangeError fits whole. An
        // empty message still has the space before it, hence the trailing blank in "main_viewport
        // / ".
        told.insert(fmt::format("{} {} {}", text_of(report["kind"]), text_of(report["route"]),
                                text_of(report["message"]).substr(0, 10)));
        invocation.resolve({});
    };
    const char* expected[] = {"main_viewport / ", "unhandled_rejection /settings RangeError",
                              "window_error /settings TypeError:"};
    // The page can't see told, so its script polls this command until the three expected lines are
    // in, in whatever order they come.
    commands["has_told"] = [&](Invocation invocation) {
        invocation.resolve(std::ranges::all_of(expected, [&](const char* line) { return told.contains(line); }));
    };
    // The TypeError has to come from a timer: thrown straight in this script, it would end the
    // script instead of reaching the window's error event. The rejected promise has no handler,
    // which is what raises unhandledrejection. Both come after the Settings title, as the expected
    // lines name /settings as their route.
    look(R"(
        await go("/settings");
        await until(() => text("h1") === "Settings");
        setTimeout(() => null.length);
        Promise.reject(new RangeError);
        while (!(await tarnivel.invoke("has_told"))) await new Promise((soon) => setTimeout(soon, 20));
        finish();)");
    EXPECT_TRUE(told.contains("main_startup / "));
    for (const char* line : expected)
        EXPECT_TRUE(told.contains(line)) << line << " in " << fmt::format("{}", fmt::join(told, "; "));
}

TEST_F(MainPage, ChangesItsLanguageWhenTheProgramHas) {
    int changes = 0;
    commands["settings_set_client_locale"] = [&](Invocation invocation) {
        ++changes;
        EXPECT_TRUE(application->emit("tarn:client-locale-changed", Json::array({invocation.arguments()})));
        invocation.resolve(invocation.arguments());
    };
    // The radio is found by aria-checked=false, so it is whichever language isn't in use. Once the
    // title is Chinese the page's texts have changed, and only then are lang and the checked radio
    // read.
    const Json found = look(R"(
        await go("/settings");
        await until(() => find("[role=radio]"));
        find(".row span").click();  // the label alone chooses nothing
        find("[role=radio][aria-checked=false]").click();
        await until(() => text("h1") === "设置");
        finish([document.documentElement.lang, text("[role=radio][aria-checked=true]")]);)");
    EXPECT_EQ(found, Json::array({"zh-CN", "中文"})) << found.to_text();
    EXPECT_EQ(changes, 1);
}

TEST_F(MainPage, ShowsTheSettingsThatThereAreAndPutsBackWhatWasNotSaved) {
    answer("settings_get_launch_on_startup", Json());  // not known
    answer("settings_get_visuals", Json::object({{"coachVoiceEnabled", true}, {"volume", 50}}));
    // The payload holds the changed field alone: volume 50 stays out of it. The rejection is what
    // must turn the switch on again.
    commands["settings_update_visuals"] = [](Invocation invocation) {
        EXPECT_EQ(invocation.arguments().to_text(), R"({"payload":{"coachVoiceEnabled":false}})");
        invocation.reject("disk full");
    };
    // A label is the first line of its row, so explanations below it don't count. The switch is
    // read after .failed shows, when it must be checked again although the click had turned it
    // off.
    const Json found = look(R"(
        await go("/settings");
        await until(() => find(".row"));
        await go("/settings/coach");
        await until(() => find(".switch"));
        const labels = [...document.querySelectorAll(".row")].map((row) => row.innerText.split("\n")[0]);
        const voice = find(".switch");
        voice.click();
        await until(() => shown(".failed"));
        finish([labels, voice.checked]);)");
    const Json labels = Json::array({"Spoken reminders", "Volume", "Answers to your questions in a match",
                                     "How often it speaks", "Smooth mode", "The companion's voice"});
    EXPECT_EQ(found, Json::array({labels, true})) << found.to_text();
}

TEST_F(MainPage, ARowOfTheRecordingSetUpTakesBackNothingThatWasChosenMeanwhile) {
    Json setup =
        parsed(R"({"recommendation": {}, "audioCapabilities": {"processLoopbackSupported": false}, "settings": {
        "quality": "720p30", "directory": "/old/Tarnivel", "maxStorageGiB": 20, "autoCleanup": true,
        "recordingEnabled": true, "completed": true}})");
    answer("recording_get_setup", setup);
    answer("settings_get_auto_config", parsed(R"({"recordingEnabled": true})"));
    answer("settings_update_auto_config", parsed(R"({"recordingEnabled": false})"));
    // The program is slow: he has done everything before it answers.
    std::vector<Invocation> picking, saving;
    // Held unanswered until the save handler resolves it. That handler takes picking.at(0), so the
    // script must click Folder before Clean up.
    commands["recording_pick_directory"] = [&](Invocation asked) { picking.push_back(std::move(asked)); };
    Json sent = Json::array();
    commands["recording_save_setup"] = [&](Invocation asked) {
        sent.push(asked.arguments()["payload"]);
        saving.push_back(std::move(asked));
        // The first save is the one for Clean up. Answering the picker now makes the page save the
        // folder while that first save is still open.
        if (sent.size() == 1)
            picking.at(0).resolve(parsed(R"({"success": true, "canceled": false, "directory": "/new/Tarnivel"})"));
        // No save is answered before the second is in, so the page has to build the second from
        // its own choices and not from a reply.
        if (sent.size() < 2) return;
        setup.set("settings", changed(setup["settings"], sent[1]["preferences"].to_text()));
        answer("recording_get_setup", setup);
        for (Invocation& each : saving) each.resolve(setup);
    };
    // The three clicks run without a wait between them, so none can rest on a reply to another.
    // The new folder's name shows that the picker's late answer has arrived, and both switches
    // must then still be off.
    const Json found = look(R"(
        location.hash = "#/settings/recording";
        const row = (label) => [...document.querySelectorAll(".row")].find((row) => row.innerText.startsWith(label));
        await until(() => row("Record videos") && row("Clean up"));
        row("Folder").querySelector("button").click();
        row("Clean up").querySelector("input").click();
        row("Record videos").querySelector("input").click();
        await until(() => row("Folder").innerText.includes("/new/Tarnivel"));
        finish([row("Clean up"), row("Record videos")].map((row) => row.querySelector("input").checked));)");
    EXPECT_EQ(found, Json::array({false, false})) << found.to_text();
    // Record videos goes through settings_update_auto_config, so neither save names
    // recordingEnabled. The first save still has the old folder; the second must carry autoCleanup
    // false along with the new one.
    const Json cleaned = parsed(R"({"quality": "720p30", "directory": "/old/Tarnivel", "maxStorageGiB": 20,
                                    "autoCleanup": false})");
    EXPECT_EQ(sent,
              Json::array({Json::object({{"preferences", cleaned}}),
                           Json::object({{"preferences", changed(cleaned, R"({"directory": "/new/Tarnivel"})")}})}))
        << sent.to_text();
}

TEST_F(MainPage, FindsSettingsOfAllGroupsInBothLanguagesAndComesBackToThePageBefore) {
    answer("settings_get_visuals", Json::object({{"coachVoiceEnabled", true}, {"volume", 50}}));
    // Setting value from a script fires no event, hence the input event sent by hand. The first
    // word is Chinese for volume, though the page is in English. The first Escape leaves the
    // search but stays on Settings; the second goes back to the page before, known by .connection.
    const Json found = look(R"(
        await go("/settings");
        await until(() => find("[role=radio]"));
        const search = (word) => {
            find("[type=search]").value = word;
            find("[type=search]").dispatchEvent(new Event("input", { bubbles: true }));
        };
        const press = (key) => find("[type=search]").dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true }));
        const seen = () => [...document.querySelectorAll(`.settings-rows :is(h2, .row, .state)`)]
            .filter((part) => part.checkVisibility()).map((part) => part.innerText.trim())
            .filter((text) => text && text !== "Loading");  // a group may take its time
        search("音量");
        await until(() => find(".slider"));
        const found = seen();
        search("nothing like it");
        await until(() => text(".settings-rows").startsWith("Nothing found"));
        found.push(...seen());
        press("Escape");
        await until(() => find("[role=radio]"));
        found.push(text("h1"));
        press("Escape");
        await until(() => find(".connection"));
        finish(found);)");
    EXPECT_EQ(found, Json::array({"Coach", "Volume", "Nothing found for “nothing like it”.", "Settings"}))
        << found.to_text();
}

TEST_F(MainPage, TheKeyboardGoesOnWhereThePlayerIs) {
    // The search field marks the settings page: gone on Matches, there again after going back.
    // click() from a script moves no focus, so each link is focused first. The link returned to is
    // compared by its text, since the page may have drawn a new element in its place.
    const Json found = look(R"(
        if (!document.hasFocus()) return finish("no keyboard");
        const followed = [];
        const follow = async (address, reaches) => {
            await until(() => link(address));
            link(address).focus();
            link(address).click();
            await until(() => reaches(document.activeElement));
            followed.push(address);
        };
        await follow("/settings", (active) => active.closest(".page") && !active.closest(".page > header"));
        await until(() => find(`.page a[href^="#/settings/"]`));
        const group = find(`.page a[href^="#/settings/"]`);
        group.focus();
        await follow("/matches", (active) => active.closest(".page") && !find("[type=search]"));
        history.back();
        await until(() => find("[type=search]") && document.activeElement.textContent === group.textContent);
        finish(followed);)");
    if (found == Json("no keyboard"))
        GTEST_SKIP() << "the engine tells a page of its focus only where the window has it";
    EXPECT_EQ(found, Json::array({"/settings", "/matches"})) << found.to_text();
}

TEST_F(MainPage, TheKeyThatChoosesFromAListLeavesItClosed) {
    Json roles = Json::object();
    for (const char* role : {"TOP", "JUNGLE", "MID", "ADC", "SUPPORT"})
        roles.set(role, Json::object({{"heroes", Json::array()}, {"source", "auto"}}));
    const Json pool = Json::object({{"enabled", true}, {"role", "TOP"}, {"roles", roles}});
    answer("bp_pool_snapshot", pool);
    int chosen = 0;
    commands["bp_pool_update"] = [&](Invocation invocation) {
        ++chosen;
        invocation.resolve(pool);
    };
    commands["focus"] = [](Invocation invocation) {
        invocation.window().focus().value();
        invocation.resolve({});
    };
    // Pressed on the display and not sent as a KeyboardEvent, because a browser engine doesn't
    // carry out a key's default action, such as clicking the focused button, for events made by a
    // script. The key goes to the focused window, which is why the script calls focus first.
    commands["press_enter"] = [](Invocation invocation) {
        constexpr unsigned long enter = 0xff0d;
        display().press_key(enter);
        display().release_key(enter);
        invocation.resolve({});
    };
    access = [](std::string_view, const Caller&) { return Result<>(); };
    // Choosing as the key goes down may put the focus back on the button, where the rest of the
    // same key press could open the list anew. So the script waits for keyup before it looks
    // whether the list is gone.
    const Json found = look(R"(
        await go("/champions");
        await tarnivel.invoke("focus");
        await until(() => document.hasFocus() && find("[aria-haspopup=listbox]"));
        find("[aria-haspopup=listbox]").click();
        await until(() => find(".one-of-list input"));
        let released = false;
        addEventListener("keyup", () => (released = true));
        await tarnivel.invoke("press_enter");
        await until(() => released);
        finish(find(".one-of-list") === null);)");
    EXPECT_EQ(found, Json(true)) << found.to_text();
    EXPECT_EQ(chosen, 1);
}

TEST_F(MainPage, AReminderThatWasSwitchedOffWhileItWasWrittenStaysOff) {
    Json library = parsed(R"({"library": {"revision": 1, "appliedDeckIds": ["d1"], "looseRules": [],
        "favoriteRuleIds": [], "favoriteTemplateIds": [], "conflictChoices": {}, "builtinOverrides": [],
        "decks": [{"id": "d1", "name": "Test", "rules": []}]},
        "session": {"sessionId": "s", "gameId": "7", "inGame": false, "postGame": false, "deckAtStart": null,
                    "counts": [], "entries": [], "failedDrafts": []},
        "temporaryRules": [], "packConflicts": [], "templates": [], "officialPacks": {"packs": []}})");
    // Refers into library itself, so what save_rules stores is what the next snapshot answers
    // with. Nothing may replace the library or its decks while this reference is in use.
    Json& rules = library.member("library").member("decks").item(0).member("rules");
    rules.push(stored_rule("r1", R"({"name": "Wards"})"));
    commands["coach_voice_control"] = [&](Invocation invocation) {
        const Json payload = invocation.take_arguments()["payload"];
        const std::string_view action = text_of(payload["action"]);
        if (action == "save_rules") rules = payload["rules"];
        invocation.resolve(one_of(action, {"snapshot", "save_rules"}) ? library : Json::object());
    };
    // The new name is typed but not saved when the editor is left. The list's switch then turns
    // the reminder off, and the editor is opened again on a draft begun while it was still on.
    // Saving that draft must bring the new name without turning the reminder on again.
    const Json found = look(R"(
        const turn = () => find(".reminders .reminder [role=switch]");
        location.hash = "#/reminders?plan=d1&edit=r1";
        await until(() => find(".reminder-editor .field"));
        find(".reminder-editor .field").value = "Vision";
        find(".reminder-editor .field").dispatchEvent(new InputEvent("input", { bubbles: true }));
        location.hash = "#/reminders?plan=d1";
        await until(turn);
        turn().click();
        await until(() => !turn().checked);
        location.hash = "#/reminders?plan=d1&edit=r1";
        await until(() => find(".reminder-editor menu button"));
        find(".reminder-editor menu button").click();
        await until(() => text(".reminders")
        ?.includes("Vision"));
    finish(turn().checked);)");
    EXPECT_EQ(found, Json(false)) << found.to_text();
    EXPECT_EQ(rules[0]["name"], Json("Vision"));
    EXPECT_EQ(rules[0]["enabled"], Json(false));
}

TEST_F(MainPage, WhoHasReadAReviewMayBeAskedForHisMatches) {
    // Set before look, as the globals must be there when the page's scripts start. Names under
    // .invalid are reserved and resolve nowhere, so a request to this one reaches no server.
    told_first = R"(window.__TARN_APP_BOOTSTRAP__ = {runtime: {buildChannel: "stable"}};
                    window.__TARN_API_BASE_URL = "https://api.tarnivel.invalid";)";
    answer("postgame_get_payload_by_game_id", parsed(R"({"success": true, "payload": {
        "core": {"match": {"game_id": 7001, "duration_s": 1800, "roster": {"players": []}}, "timeline": [],
                 "quality": {"warnings": []}},
        "postgame_authority": {"players": []}}})"));
    answer("postgame_get_cached_review", parsed(R"({"success": true, "cached": true, "data": {"tier": "basic",
        "cachedAt": 1, "data": {"success": true, "data": {"debrief": {"headline": "The river decided it"}}}}})"));
    std::string trigger;
    // inviteEligible is false and inviteTrigger empty until the page reports an inviteEvent; from
    // then on the replies say yes. So Home's question can't come from a first reply, but needs the
    // event that reading the review sends.
    commands["runtime_game_telemetry"] = [&](Invocation invocation) {
        const Json request = invocation.take_arguments()["request"];
        if (request["action"].as_text() == "inviteEvent") trigger = text_of(request["trigger"]);
        invocation.resolve(Json::object({{"enabled", false},
                                         {"channel", "stable"},
                                         {"inviteEligible", !trigger.empty()},
                                         {"inviteTrigger", trigger}}));
    };
    const Json found = look(R"(
        location.hash = "#/matches/7001/review";
        await until(() => text(".review-text")?.includes("The river decided it"));
        await go("/");
        await until(() => text(".home")?.includes("Would you send us your matches"));
        finish("asked");)");
    EXPECT_EQ(found, Json("asked")) << found.to_text();
    EXPECT_EQ(trigger, "review_read");
}

TEST_F(MainPage, AMatchIsComparedOnceItsOfficialRecordIsThere) {
    answer("postgame_get_cached_review", parsed(R"({"success": true, "cached": false, "data": null})"));
    bool is_official = false;
    commands["postgame_get_payload_by_game_id"] = [&](Invocation invocation) {
        Json facts = parsed(R"({"success": true, "payload": {
            "core": {"match": {"game_id": 7001, "duration_s": 1800, "roster": {"players": []}}, "timeline": [],
                     "quality": {"warnings": []}},
            "postgame_authority": {"players": []}}})");
        facts.set("settlementOnly", !is_official);
        invocation.resolve(facts);
    };
    // The first request gets null, since the flag is read before it is set, so a page that asked
    // just once would have nothing to compare. Later ones get the match with ten earlier ones like
    // it, and by then the payload's settlementOnly is false too.
    commands["postgame_get_performance_inputs"] = [&](Invocation invocation) {
        const Json match = parsed(R"({"gameDuration": 1800, "role": "MID", "deaths": 3})");
        Json earlier = Json::array();
        for (int i = 0; i < 10; ++i) earlier.push(match);
        invocation.resolve(is_official ? Json::object({{"current", match}, {"history", std::move(earlier)}}) : Json());
        is_official = true;
    };
    const Json found = look(R"(
        location.hash = "#/matches/7001/review";
        await until(() => {
            document.dispatchEvent(new Event("visibilitychange")); // who comes back to the page needn't wait
            return find(".compared");
        });
        finish("compared");)");
    EXPECT_EQ(found, Json("compared")) << found.to_text();
}

TEST_F(MainPage, AsksWhatClosingShouldMean) {
    answer("window_close_prompt_ack", Json::object({{"accepted", true}}));
    std::string choice;
    commands["window_close_prompt_resolve"] = [&](Invocation invocation) {
        choice = invocation.arguments().to_text();
        invocation.resolve(Json::object({{"success", true}}));
    };
    // The request is sent once and isn't repeated, so it follows the page's ready report, when its
    // listener must be in place.
    commands["runtime_mark_main_ready"] = [this](Invocation invocation) {
        invocation.resolve({});
        const Json request = Json::object({{"requestId", 7}, {"trayAvailable", true}});
        EXPECT_TRUE(application->emit_to("main", "tarn:main-close-requested", request));
    };
    const Json found = look(R"(
        await until(() => find("dialog[open]"));
        [...document.querySelectorAll("dialog button")].find((button) => button.innerText === "Quit").click();
        await until(() => !find("dialog"));
        finish("answered");)");
    EXPECT_EQ(found, Json("answered")) << found.to_text();
    // The button reads Quit but the program hears exit, with the requestId 7 from its own
    // question.
    EXPECT_EQ(choice, R"({"choice":"exit","requestId":7})");
}

}
}
