/*
 * Calls the commands behind the settings page that reach files, other processes and the desktop,
 * and checks what they leave there. Every test works in a profile of its own, with the desktop's
 * configuration beside its data. Where a test starts the program more than once, the later run
 * sees only what the earlier one has stored.
 */
#include <gtest/gtest.h>
#include "base/core/atomic_file.hpp"
#include "base/core/text.hpp"
#include "services/match_store/match_data_hub.hpp"
#include "support/league_client/scripted_league_client.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/program/started_program.hpp"

// What the settings page can do for the player outside the settings themselves.
namespace tarnivel::test {
namespace {

struct SettingCommands : testing::Test {
    Profile profile;
    Display display;
    TemporaryFolder drives;

    StartedProgram start(fs::path executable = {}) {
        return {profile,
                display,
                {.environment = {{"TARNIVEL_PERF_SAFE_MODE", "1"},
                                 {"TARNIVEL_DRIVES", drives.path()},
                                 {"XDG_CONFIG_HOME", config()}},
                 .executable = std::move(executable)}};
    }
    // Given to the program as XDG_CONFIG_HOME, so that the autostart entry lands here and not with
    // whoever runs the tests.
    fs::path config() const { return profile.data_folder().parent_path() / "config"; }
};

TEST_F(SettingCommands, TheClientsFolderStandsOnceHoweverItWasTyped) {
    ScriptedLeagueClient client;
    // Makes c:/ followed by the folder's name lead to the client that is running.
    fs::create_directory_symlink(client.folder().parent_path(), drives.path() / "c:");
    StartedProgram program = start();
    program.wait_for("main_ready");

    // Quotes, capitals and a slash at the end: a folder named "abc" is typed as "C:/ABC/" with the
    // quotes around it.
    const std::string typed = ascii_upper(fmt::format("\"c:/{}/\"", client.folder().filename().string()));
    const Json saved =
        program.invoke("main", "settings_save_lcu_region_mode",
                       Json::object({{"payload", Json::object({{"pathOverride", typed}, {"reconnect", true}})}}));
    EXPECT_EQ(saved["pathValidation"]["code"], "ok") << saved.to_text();
    EXPECT_EQ(saved["reconnectTriggered"], Json(true));

    const Json found = program.invoke("main", "settings_list_lcu_install_candidates")["candidates"];
    // The typed folder and the running client's are the same one. Compared as mere text they would
    // be listed twice.
    ASSERT_EQ(found.items().size(), 1u) << found.to_text();
    for (const char* mark : {"selected", "isRunning", "recommended"}) EXPECT_EQ(found[0][mark], Json(true)) << mark;
    EXPECT_EQ(found[0]["recommendationReason"], "running_client");
}

TEST_F(SettingCommands, TheDesktopStartsTheProgramThatWasSwitchedOn) {
    const TemporaryFolder folder;
    // In a desktop entry a percent sign begins a field code and a space ends an argument, so both
    // have to be escaped for this path to start.
    const fs::path executable = folder.path() / "100 % mine" / "tarnivel";
    fs::create_directory(executable.parent_path());
    // Hard links can't cross file systems, hence the copy. A symbolic link wouldn't do, since the
    // process would then show its target's path and not the one that is looked for below.
    std::error_code other_disk;
    fs::create_hard_link(StartedProgram::executable_for_tests(), executable, other_disk);
    if (other_disk) fs::copy_file(StartedProgram::executable_for_tests(), executable);
    const fs::path entry = config() / "autostart/com.tarnivel.desktop.beta.desktop";
    {
        // This program has to be gone before the entry is launched, because the search below goes
        // by the path that both share. The block sees to that.
        StartedProgram program = start(executable);
        program.wait_for("main_ready");
        EXPECT_EQ(program.invoke("main", "settings_get_launch_on_startup"), Json(false));
        const Json on = Json::object({{"enabled", true}});
        EXPECT_EQ(program.invoke("main", "settings_set_launch_on_startup", on), Json(true));
        // With the entry gone, the answer has to turn to false: it is read from the desktop and
        // not remembered. Switching on again must write the file anew.
        ASSERT_TRUE(fs::remove(entry)) << "by hand";
        EXPECT_EQ(program.invoke("main", "settings_get_launch_on_startup"), Json(false));
        EXPECT_EQ(program.invoke("main", "settings_set_launch_on_startup", on), Json(true));
    }

    const Scope scope = Scope().within(patience);
    // The launched program inherits this environment, so its data goes to the temporary folder.
    const auto launched = run_program(
        scope, {.path = "gio",
                .arguments = {"launch", entry},
                .environment = {{"HOME", folder.path()}, {"APPDATA", folder.path()}, {"DISPLAY", display.name()}}});
    EXPECT_EQ(launched.value().errors, "");
    std::optional<ProcessEntry> started;
    // The sleep fails once the scope's time is up, which ends the search with nothing found.
    while (!started && scope.sleep(5ms))
        for (const ProcessEntry& process : list_processes())
            if (process_image_path(process.pid) == executable) started = process;
    ASSERT_TRUE(started) << "the entry starts nothing";
    // No StartedProgram owns this process, so the test ends it and waits until it is gone.
    const ProcessHandle process = ProcessHandle::open(started->pid).value();
    process.end().value();
    process.wait(scope).value();
}

TEST_F(SettingCommands, TipsThatWereSeenStaySeen) {
    // Each call is a whole run of the program, so what "read" finds must have outlived the run
    // that marked it.
    const auto tips = [&](const char* request) {
        StartedProgram program = start();
        program.wait_for("main_ready");
        return program.invoke("main", "onboarding_tips_state", Json::object({{"payload", parsed(request)}}));
    };
    tips(R"({"op": "mark", "key": "draft.panel.v2", "generation": 0})");
    EXPECT_EQ(tips(R"({"op": "read"})")["keys"], parsed(R"(["draft.panel.v2"])"));
}

TEST_F(SettingCommands, ClearingCachesKeepsMatchesThatNothingHasTakenOver) {
    const fs::path data = profile.data_folder();
    const TemporaryFolder elsewhere;
    const fs::path precious = elsewhere.write("precious.txt", "precious");
    // These five bytes are all that may be counted as removed. The link beside them must neither
    // add the size of its target nor lead to the file there being deleted.
    replace_file(data / "data/mayhem_cache/augments.json", "12345").value();
    fs::create_directory_symlink(elsewhere.path(), data / "data/mayhem_cache/link");
    replace_file(data / "match_history.json", R"({"matches":[{"gameId":7}],"puuid":"p"})").value();
    {
        // For the test's own process, so that it opens the same database as the program will.
        const Variable appdata("APPDATA", data.parent_path().string());
        Database busy = match_store::open_match_data_hub().value();
        // Holds SQLite's write lock as long as this block lasts. The program can't take the old
        // matches over into the database, and so clearing has to spare their file.
        busy.run_script("BEGIN IMMEDIATE").value();
        StartedProgram program = start();
        program.wait_for("main_ready");
        const Json cleared = program.invoke("main", "settings_clear_local_app_cache");
        EXPECT_EQ(cleared["mayhemCache"]["removedBytes"], Json(5)) << cleared.to_text();
        EXPECT_EQ(cleared["localMatchHistory"]["removed"], Json(false));
        EXPECT_TRUE(fs::exists(precious));
        EXPECT_TRUE(fs::exists(data / "match_history.json"));
    }
    StartedProgram program = start();
    program.wait_for("main_ready");
    // The takeover goes on while the program runs, so clearing is repeated until it finds the file
    // no longer needed.
    EXPECT_TRUE(eventually([&] {
        program.invoke("main", "settings_clear_local_app_cache");
        return !fs::exists(data / "match_history.json");
    })) << "it is taken over, and stays";
}

}
}
