#include <gtest/gtest.h>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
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
        Json settings = reminder_settings({}, R"({"activeVisualConfig": {"coachVoiceEnabled": true}})");
        Json& library = settings.member("coachReminderLibraryV4");
        library.set("appliedDeckIds", Json::array());
        library.member("decks").item(0).set("rules", Json::array());
        return CoachedMatch::start(settings);
    }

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
    static std::string next_reminder(SocketListener& listener) {
        for (;;)
            if (const Json card = listener.next("LIVE_GUIDANCE_UPDATE"); text_of(card["displayMode"]) == "coach_notice")
                return std::string(text_of(card["primaryTip"]));
    }
    static bool was_reminded(SocketListener& listener) {
        listener.send("REQ_LCU_PROFILE", {});  // its answer comes behind what was told until now
        for (;;) {
            const Json message = listener.next();
            if (text_of(message["type"]) == "LCU_PROFILE_UPDATE") return false;
            if (text_of(message["data"]["displayMode"]) == "coach_notice") return true;
        }
    }
    void end_match() {
        client.update(lcu::resource::gameflow_phase, "EndOfGame");
        client.update(lcu::resource::gameflow_phase, "Lobby");
    }
};

TEST_F(ReminderPages, APlanOfHisOwnIsHeardWhileItIsOn) {
    StartedProgram program = start();
    open_page(program);
    program.wait_until("main", "press('New plan')");
    const std::string plan =
        "[...document.querySelectorAll('.plan-row')].find((each) => each.querySelector('b').innerText === 'New plan')";
    const std::string turn = plan + "?.querySelector('[role=switch]')";
    program.wait_until("main", plan + "?.ariaCurrent === 'true'");
    program.wait_until("main", R"(press("Add", [...document.querySelectorAll(".ideas .reminder")].find(
        (each) => each.innerText.includes("Level six checkpoint"))))");
    program.wait_until("main", "document.querySelectorAll('.reminders:not(.ideas) .reminder').length === 1");
    program.evaluate("main", turn + ".click()");
    program.wait_until("main", turn + "?.checked");

    SocketListener listener;
    begin_match();
    reach_level_six();
    EXPECT_EQ(next_reminder(listener), "Level six. Check your key ability.");
    const Json stored = read_json(profile.data_folder() / "settings.json").value();
    const Json& decks = stored["coachReminderLibraryV4"]["decks"];
    EXPECT_EQ(decks[1]["name"], Json("New plan"));
    EXPECT_EQ(decks[1]["rules"][0]["name"], Json("Level six checkpoint"));

    program.evaluate("main", turn + ".click()");
    program.wait_until("main", "!" + turn + "?.checked");
    end_match();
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
    const Json saved = program.invoke("main", "coach_voice_control",
                                      Json::object({{"payload", Json::object({{"op", "reminders_save"},
                                                                              {"rules", Json::array({rule})},
                                                                              {"expectedRules", Json::array()}})}}));
    ASSERT_TRUE(saved.is_array()) << saved.to_text();
    EXPECT_EQ(saved[0]["id"], Json("mine"));

    SocketListener listener;
    begin_match();
    reach_level_six();
    EXPECT_FALSE(was_reminded(listener));
    end_match();
    program.wait_until("main", "press('Not in use')");
    program.wait_until("main", "press('Use it')");
    program.wait_until("main",
                       "[...document.querySelectorAll('.plan-row [role=switch]')].some((each) => each.checked)");
    begin_match(7002);
    reach_level_six();
    EXPECT_EQ(next_reminder(listener), "Ward now.");
}

}
}
