#include <gmock/gmock.h>
#include <thread>
#include "base/core/atomic_file.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/program/coached_match.hpp"
#include "support/stored_reminders.hpp"

// The one file that tells support what went wrong.
namespace tarnivel::test {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

struct SupportFile : CoachedMatch {};

TEST_F(SupportFile, TellsWhatHappenedButNotWhoThePlayerIs) {
    replace_file(profile.data_folder() / "logs/connection.log.1",
                 "lcu INFO signed in gameName=\"Hide on bush\" puuid=None phase=None\nlcu INFO told hide on bush\n")
        .value();
    const Json own_words = stored_rule("r1", R"({"name": "Marek's rule", "text": "Marek, call Ewa."})");
    StartedProgram program =
        start(reminder_settings(own_words, R"({"authSession": {"token": "t0ps3cret", "user": "Lena"},
                       "activeVisualConfig": {"coachVoiceEnabled": true}})"));
    program.wait_for("main_ready");
    begin_match();
    play(story_at(300));
    play(story_at(306));  // it is said

    const Json file = program.invoke("main", "runtime_export_client_logs", Json::object({{"destination", "support"}}));
    ASSERT_EQ(file["success"], Json(true)) << file.to_text();
    const std::string content(file["content"].as_text().value());
    EXPECT_EQ(file["sha256"], Json(sha256_hex(content)));
    EXPECT_EQ(file["sizeBytes"], Json(content.size()));
    EXPECT_THAT(content, AllOf(Not(HasSubstr("bush")), Not(HasSubstr("t0ps3cret")), Not(HasSubstr("Lena")),
                               Not(HasSubstr("Tester")), Not(HasSubstr("Marek")), Not(HasSubstr("Ewa")),
                               Not(HasSubstr(profile.data_folder().string()))));
    EXPECT_THAT(content,
                AllOf(HasSubstr("\"reminders\": 1"), HasSubstr("\"at_time\": 1"), HasSubstr("phase=None"),
                      HasSubstr("Tarnivel starting"), HasSubstr("\"schemaVersion\": \"overlay_runtime_snapshot_v1\""),
                      HasSubstr("=== logs/main.log (legacy) ===")));

    EXPECT_THAT(
        program.invoke("main", "runtime_export_client_logs", Json::object({{"destination", "Support"}})).to_text(),
        HasSubstr("client_log_destination_invalid"));
}

TEST_F(SupportFile, DescribesTheMachine) {
    StartedProgram program = start(parsed(R"({"clientLocale": "en-US"})"));
    program.wait_for("main_ready");
    std::string content;
    const std::string cores = fmt::format("\"logicalCores\": {}", std::thread::hardware_concurrency());
    EXPECT_TRUE(eventually([&] {  // once the program has looked for the first time
        const Json file =
            program.invoke("main", "runtime_export_client_logs", Json::object({{"destination", "support"}}));
        content = file["content"].as_text().value_or("");
        return content.contains(cores) && content.contains("\"kind\": \"renderer\"") &&
               content.contains("\"relation\": \"current_process_checkpoint\"");
    })) << content.substr(0, 100'000);
    for (const char* told : {"process_performance_diagnostic_v1", "proxy_context_v1", "gameflow_observations_v1",
                             "game_display_observations_v1", "overlay_visibility_minutes_v1"})
        EXPECT_THAT(content, HasSubstr(told));
}

TEST_F(SupportFile, IsSavedWhereThePlayerWantsIt) {
    StartedProgram program = start(parsed(R"({"clientLocale": "en-US"})"));
    program.wait_for_main_window();
    program.evaluate("main", "location.hash = '#/settings/program'");
    const std::string row = "document.querySelector('.settings-rows .row:last-child')";
    program.wait_until("main", row + "?.innerText.includes('Save logs')");
    program.evaluate("main", row + ".querySelector('button').click()");
    std::string told;
    EXPECT_TRUE(eventually([&] {
        constexpr unsigned long enter = 0xFF0D;
        display.press_key(enter);
        display.release_key(enter);
        told = text_of(program.evaluate("main", row + ".querySelector('small').innerText"));
        return told.starts_with("Saved as ");
    })) << "the player agrees to the place";
    const fs::path file = told.substr(told.find('/'));
    EXPECT_THAT(read_file(file).value(), testing::StartsWith("=== Tarnivel Client Log Bundle ===\n{"));
    fs::remove(file);
}

TEST_F(SupportFile, APageBeginsWithOneAnswer) {
    StartedProgram program = start(parsed(
        R"({"authSession": {"access_token": "t0ps3cret", "username": " Lena ", "savedAt": 0, "apiBase": " "},
            "activeVisualConfig": [1], "runtimeUpdate": {"enabled": false}})"));
    program.wait_for("main_ready");
    begin_match();
    play(story_at(300));

    const Json known = program.invoke("main", "runtime_get_bootstrap");
    EXPECT_EQ(known["authStatus"], parsed(R"({"hasSession": true, "user": "Lena", "savedAt": null})"));
    EXPECT_EQ(known["currentSummoner"]["gameName"], Json("Tester"));
    EXPECT_EQ(known["runtimeDiagnostics"]["lcu_status"], Json("connected"));
    EXPECT_EQ(known["updateStatus"]["type"], Json("unsupported"));
    EXPECT_EQ(known["regionLocale"]["mayhemServer"], Json("riot"));
    EXPECT_THAT(known.to_text(), Not(HasSubstr("t0ps3cret")));
}

}
}
