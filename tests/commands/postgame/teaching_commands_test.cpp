#include "commands/postgame/teaching_commands.hpp"
#include <gmock/gmock.h>
#include <sys/stat.h>
#include <fstream>
#include "base/core/atomic_file.hpp"
#include "coach/speech/teaching_archive.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/lcu/client_link.hpp"
#include "services/settings/account_identity.hpp"
#include "support/commands/command_test.hpp"
#include "support/match_data.hpp"
#include "support/net/scripted_http.hpp"
#include "support/parsed.hpp"

namespace tarnivel::commands {
namespace {

struct TeachingCommands : test::CommandTest {
    test::MatchDataFolder data;

    TeachingCommands() {
        settings::set_current_account_puuid("p-1");
        settings::set_current_user_scope("player");
        sign_in("t");
        play(7001);
        application.managed().manage(
            std::make_shared<lcu::ClientLink>(context, std::make_unique<test::ScriptedHttp>()));
        add_teaching_commands(registry, context);
    }
    ~TeachingCommands() override {
        settings::set_current_account_puuid("");
        settings::set_current_user_scope("");
    }
    void sign_in(std::string_view token) {
        settings.commit_setting_value("authSession", Json::object({{"token", token}})).value();
    }
    void play(int game_id) {
        state.inner.lock()->gameflow_session = parsed(fmt::format(R"({{"gameData": {{"gameId": {}}}}})", game_id));
    }
    Answer begin_report(std::string_view event, std::string_view changes = "{}") {
        const Json whole = changed(parsed(event), changes);
        return begin_call("mainline_teaching_record_event", Json::object({{"event", whole}}).to_text(), "overlay-main");
    }
    std::string report(std::string_view event, std::string_view changes = "{}") {
        return begin_report(event, changes)();
    }
    std::string history() { return call("mainline_teaching_get_history", R"({"gameId": 7001})"); }

    static constexpr const char* heard = R"({"gameId": 7001, "event": "voice", "kind": "playing", "source": "reminder",
        "eventId": "e1", "atMs": 1000, "receiptId": "r1", "playbackId": "b1"})";
};

TEST_F(TeachingCommands, WhatPagesReportCanBeReadAfterwards) {
    EXPECT_EQ(parsed(history())["voiceEvents"], Json());
    EXPECT_EQ(report(heard), "null");
    EXPECT_EQ(report(heard, R"({"kind": "sung"})"), "voice_event_invalid");
    const Json stored = parsed(history());
    EXPECT_EQ(stored["gameId"], 7001);
    EXPECT_EQ(stored["events"], Json::array());
    EXPECT_EQ(stored["voiceEvents"][0]["kind"], "playing");

    EXPECT_EQ(report(heard, R"({"gameId": "7001"})"), "teaching_game_invalid");
    sign_in("");
    for (const std::string& answer : {report(heard), history()}) EXPECT_EQ(answer, "auth_required");
}

// The disk of a player who installs another game may take seconds for each file.
TEST_F(TeachingCommands, NoWindowWaitsForTheDisk) {
    ASSERT_EQ(report(heard), "null");
    const fs::path archive = coach::teaching_archive_path({7001, settings::current_scope_account_key()}).value();
    const std::string content = read_file(archive).value();
    fs::remove(archive);
    ASSERT_EQ(::mkfifo(archive.c_str(), 0600), 0);  // who reads it waits until somebody writes
    Signal disk_is_free;
    tasks.start("disk", [&](const Scope&) {
        static_cast<void>(disk_is_free.wait(Scope().within(2s)));
        std::ofstream(archive) << content;
    });

    std::vector<Answer> answers;
    for (const char* line : {R"({"eventId": "e2"})", R"({"eventId": "e3", "kind": "sung"})", R"({"eventId": "e4"})"}) {
        answers.push_back(begin_report(heard, line));
        EXPECT_LT(windows_waited, 500ms);
    }
    play(7002);
    answers.push_back(begin_report(heard, R"({"eventId": "e5"})"));
    disk_is_free.raise();

    std::vector<std::string> told, kept;
    for (const Answer& answer : answers) told.push_back(answer());
    EXPECT_THAT(told, testing::ElementsAre("null", "voice_event_invalid", "null", "teaching_game_changed"));
    const Json stored = parsed(history());
    for (const Json& event : stored["voiceEvents"].items()) kept.emplace_back(*event["eventId"].as_text());
    EXPECT_THAT(kept, testing::ElementsAre("e1", "e2", "e4"));
}

TEST_F(TeachingCommands, AMatchThatWasLeftOnlyEndsItsPauses) {
    const char* start = R"({"gameId": 7001, "event": "pause_start", "reason": "manual", "pauseId": "p", "eventId": "s",
                            "atMs": 1000, "startAtMs": 1000, "gameTime": 60, "cardId": "c1"})";
    const char* end = R"({"event": "pause_end", "eventId": "e", "atMs": 2000})";
    ASSERT_TRUE(
        coach::archive_teaching_queue({7001, settings::current_scope_account_key()}, parsed(R"({"cardId": "c1"})")));
    EXPECT_EQ(report(start), "null");
    play(7002);
    EXPECT_EQ(report(heard), "teaching_game_changed");
    EXPECT_EQ(report(start, end), "null");
    EXPECT_EQ(report(start, R"({"event": "pause_end", "eventId": "e2", "atMs": 3000})"), "teaching_game_changed");
    EXPECT_EQ(parsed(history())["pauses"][0]["durationMs"], 1000);
}

TEST_F(TeachingCommands, TheWholeMatchCanBeExported) {
    const auto export_match = [&] { return call("mainline_teaching_export_match", R"({"gameId": 7001})"); };
    EXPECT_EQ(export_match(), "teaching_history_unavailable");
    ASSERT_EQ(report(heard), "null");
    Json answer = parsed(export_match());
    const fs::path exported(*answer["directory"].as_text());
    answer.erase("directory");
    EXPECT_EQ(answer, parsed(R"({"success": true, "gameId": 7001, "timelineAvailable": false, "timelineSource": null,
                                 "matchAvailable": false})"));
    EXPECT_EQ(read_json(exported / "teaching-input-output.json").value()["voiceEvents"].size(), 1u);
    EXPECT_EQ(read_json(exported / "match-payload.json").value(), Json());
    EXPECT_EQ(read_json(exported / "match-timeline.json").value()["error"], "timeline_unavailable");
    EXPECT_THAT(read_file(exported / "teaching-timeline.md").value(), testing::HasSubstr("对局：7001"));
}

}
}
