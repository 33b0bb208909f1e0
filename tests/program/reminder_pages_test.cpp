/*
 * Starts the whole program, presses buttons on its reminder pages by script and checks what
 * follows from that. Two of the tests go on into played matches and listen on a socket for
 * reminders; the third imports shared codes and reads the stored settings instead. The window is
 * driven by expressions that wait_until repeats until they hold, so each step waits for the page
 * before the next one relies on it. The matches run in pairs, one in which the reminder must be
 * heard and one in which it must not.
 */
#include <gtest/gtest.h>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "coach/reminders/packs/pack_document.hpp"
#include "coach/reminders/packs/share_codes.hpp"
#include "services/lcu/client_http.hpp"
#include "support/net/match_story.hpp"
#include "support/net/socket_listener.hpp"
#include "support/program/coached_match.hpp"
#include "support/stored_reminders.hpp"

// What a player does with his reminders on their pages, and what he hears of it in a match.
namespace tarnivel::test {
namespace {

struct ReminderPages : CoachedMatch {
    // English, with the voice on and one plan without reminders, which is off
    StartedProgram start() {
        // The stored plan is emptied and no plan is applied, so whatever is heard later comes from
        // what the test itself did on the pages.
        Json settings = reminder_settings({}, R"({"activeVisualConfig": {"coachVoiceEnabled": true}})");
        Json& library = settings.member("coachReminderLibraryV4");
        library.set("appliedDeckIds", Json::array());
        library.member("decks").item(0).set("rules", Json::array());
        return CoachedMatch::start(settings);
    }

    // Must run before a script uses press(), which it puts on the window. press() clicks the first
    // button whose text starts as given and tells whether there was one, so wait_until can repeat
    // it until the button has been drawn. Going to another hash doesn't load the page anew, so
    // press() stays.
    static void open_page(StartedProgram& program) {
        program.wait_for("main_ready");
        program.evaluate("main", R"(window.press = (text, from = document) => {
            const button = [...(from?.querySelectorAll("button") ?? [])].find((each) => each.innerText.startsWith(text));
            button?.click();
            return !!button;
        }; location.hash = "/reminders"; true)");
        program.wait_until("main", "document.querySelector('.plan-row') !== null");
    }

    void reach_level_six() {
        play(story_at(370));
        play(story_at(376));
    }
    // Looks only at what has arrived so far and doesn't wait. A reminder that next_reminder has
    // already taken from the listener doesn't count again, which lets one listener serve two
    // matches.
    static bool was_reminded(SocketListener& listener) {
        return std::ranges::any_of(listener.until_now(),
                                   [](const Json& message) { return is_reminder(message["data"]); });
    }
    // Goes through both phases, so that the next begin_match starts from the lobby.
    void end_match() {
        client.update(lcu::resource::gameflow_phase, "EndOfGame");
        client.update(lcu::resource::gameflow_phase, "Lobby");
    }
};

TEST_F(ReminderPages, APlanOfHisOwnIsHeardWhileItIsOn) {
    StartedProgram program = start();
    open_page(program);
    program.wait_until("main", "press('New plan')");
    // Kept as text and looked up anew in each script, since the page may have redrawn the row in
    // between. With "?." a row that isn't there yet counts as not fulfilled instead of raising an
    // error.
    const std::string plan =
        "[...document.querySelectorAll('.plan-row')].find((each) => each.querySelector('b').innerText === 'New plan')";
    const std::string turn = plan + "?.querySelector('[role=switch]')";
    program.wait_until("main", plan + "?.ariaCurrent === 'true'");
    program.wait_until("main", R"(press("Add", [...document.querySelectorAll(".ideas .reminder")].find(
        (each) => each.innerText.includes("Level six checkpoint"))))");
    // The ideas are drawn as reminders too, so they are left out of the count: one must be in the
    // plan itself.
    program.wait_until("main", "document.querySelectorAll('.reminders:not(.ideas) .reminder').length === 1");
    program.evaluate("main", turn + ".click()");
    program.wait_until("main", turn + "?.checked");

    SocketListener listener;
    begin_match();
    reach_level_six();
    EXPECT_EQ(next_reminder(listener)["primaryTip"], Json("Level six. Check your key ability."));
    const Json stored = read_json(profile.data_folder() / "settings.json").value();
    const Json& decks = stored["coachReminderLibraryV4"]["decks"];
    // The emptied plan of start() is decks[0], so the new one is decks[1].
    EXPECT_EQ(decks[1]["name"], Json("New plan"));
    EXPECT_EQ(decks[1]["rules"][0]["name"], Json("Level six checkpoint"));

    program.evaluate("main", turn + ".click()");
    program.wait_until("main", "!" + turn + "?.checked");
    end_match();
    // Another game id makes it a second match; the same story is played, and only the switch
    // differs.
    begin_match(7002);
    reach_level_six();
    EXPECT_FALSE(was_reminded(listener));
}

TEST_F(ReminderPages, WhatIsInNoPlanIsHeardOnceItIsUsed) {
    StartedProgram program = start();
    open_page(program);
    const Json rule =
        stored_rule("mine", R"({"conditions": [{"kind": "stat", "metric": "level", "value": 6, "team": "my",
                                              "position": "self", "compare": "gte"}]})");
    // Saves the reminder without naming a plan. expectedRules is empty because start() left no
    // reminders behind.
    const Json saved = program.invoke("main", "coach_voice_control",
                                      Json::object({{"payload", Json::object({{"op", "reminders_save"},
                                                                              {"rules", Json::array({rule})},
                                                                              {"expectedRules", Json::array()}})}}));
    // The saved reminders come back as a list; anything else is printed as the reason.
    ASSERT_TRUE(saved.is_array()) << saved.to_text();
    EXPECT_EQ(saved[0]["id"], Json("mine"));

    SocketListener listener;
    begin_match();
    reach_level_six();
    EXPECT_FALSE(was_reminded(listener));
    end_match();
    program.wait_until("main", "press('Not in use')");
    program.wait_until("main", "press('Use it')");
    // No plan was on at the start, so any switch that is on now comes from "Use it". The match
    // begins only after that.
    program.wait_until("main",
                       "[...document.querySelectorAll('.plan-row [role=switch]')].some((each) => each.checked)");
    begin_match(7002);
    reach_level_six();
    EXPECT_EQ(next_reminder(listener)["primaryTip"], Json("Ward now."));
}

// Whoever has seen a plan's code can make one that says to be its next version.
TEST_F(ReminderPages, ACodeThatSaysToBeNewerLeavesThePlanAsItIs) {
    struct Case {
        const char* source;
        const char* claim;
    };
    const Case cases[] = {
        {R"({"kind": "plaza", "entryId": "e1", "revision": 1})", R"({"entryId": "e1", "revision": 9007199254740991})"},
        {R"({"kind": "creator_pack", "packId": "coach", "entryId": "e1", "revision": 1})",
         R"({"kind": "creator_pack", "packId": "coach", "entryId": "e1", "revision": 9007199254740991})"},
    };
    for (const auto& [source, claim] : cases) {
        // Each case starts a program of its own, whose plan d1 already bears the entry e1 at
        // revision 1. The claim names the same entry with a far higher revision.
        Json settings = reminder_settings(stored_rule("r1", R"({"name": "Wards", "text": "My own words."})"));
        Json known = parsed(source);
        known.set("contentHash", std::string(64, '0'));
        settings.member("coachReminderLibraryV4").member("decks").item(0).set("source", std::move(known));
        StartedProgram program = CoachedMatch::start(settings);
        open_page(program);

        Json pack = parsed(R"({"fmt": "tarnivel_plaza_item_v1", "kind": "reminder_pack", "engine": 1, "locale": "en-US",
            "name": "Test", "description": "", "scope": {"championKeys": [], "positions": []}, "builtins": []})");
        pack.set("source", parsed(claim));
        pack.set(
            "rules",
            Json::array({stored_rule("", R"({"id": null, "enabled": null, "name": "Wards", "text": "Surrender."})")}));
        const std::string code = coach::encode_pack_code(coach::check_pack_document(pack).value()).value();
        program.evaluate("main", "location.hash = '/reminders/sharing'; true");
        // Setting a field's value by script raises no event, so the page has to be sent one. While
        // the field is missing the expression is null and is tried again.
        program.wait_until("main", fmt::format(R"((field => field && (field.value = "{}",
            field.dispatchEvent(new InputEvent("input", {{bubbles: true}}))))(document.querySelector(".share-code")))",
                                               code));
        program.wait_until("main", "document.querySelector('.pack-change')?.innerText.includes('My own words.')");
        program.wait_until("main", "press('Add this plan')");
        // The page goes to the new plan once it has been added, so settings.json is read only
        // after that.
        program.wait_until("main", "location.hash.startsWith('#/reminders?plan=')");

        const Json stored = read_json(profile.data_folder() / "settings.json").value()["coachReminderLibraryV4"];
        // Two plans mean that the code was added beside the known one. That one keeps its words
        // and its revision 1, and it alone stays applied.
        ASSERT_EQ(stored["decks"].size(), 2u) << source;
        EXPECT_EQ(stored["decks"][0]["rules"][0]["text"], Json("My own words."));
        EXPECT_EQ(stored["decks"][0]["source"]["revision"], Json(1));
        EXPECT_EQ(stored["decks"][1]["rules"][0]["text"], Json("Surrender."));
        EXPECT_EQ(stored["appliedDeckIds"], Json::array({"d1"})) << "the new one is off";
    }
}

}
}
