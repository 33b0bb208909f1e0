/*
 * Lets a copy of the program find, download and hand over an update from a scripted server,
 * without a real installer. offer() publishes a signed installer and its manifest, start() points
 * the program at that server and key, and the tests read the outcome from exit codes, requests,
 * the staged file and two journals: the program's own record of the update, and the profile's list
 * of what was launched. A program that hands over to the installer ends by itself with code 0; one
 * that puts the update off goes on to its main window.
 */
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "base/core/codecs.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/lcu/client_http.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/league_client/scripted_league_client.hpp"
#include "support/minisign_signer.hpp"
#include "support/net/scripted_server.hpp"
#include "support/ordinary_user.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/program/started_program.hpp"

// How the program comes to its newest version, seen from outside.
namespace tarnivel::test {
namespace {

constexpr std::string_view newer = "2.4.8-beta.20270110.1";

struct Updates : testing::Test {
    Updates() {
        fs::create_directory(executable.parent_path());
        std::error_code other_disk;
        // A hard link saves copying the program for each test, but cannot reach across file
        // systems; then it is copied after all.
        fs::create_hard_link(StartedProgram::executable_for_tests(), executable, other_disk);
        if (other_disk) fs::copy_file(StartedProgram::executable_for_tests(), executable);
        // Keeps the "MZ" at the front and fills up with "x" to 3,145,728 bytes in all.
        installer.resize(3 << 20, 'x');
    }

    // The hand-over ends whatever else runs from the program's folder.
    StartedProgram start() {
        return {profile,
                display,
                {.environment = {{"TARNIVEL_PERF_SAFE_MODE", "1"},
                                 {"TARNIVEL_APP_UPDATE_ENDPOINT", server.url("/{{channel}}/{{target}}/latest.json")},
                                 {"TARNIVEL_APP_UPDATE_PUBKEY", signer.wrapped_key_file()}},
                 .executable = executable}};
    }

    void offer(std::string_view version = newer) {
        // The signature covers the installer as it is now, so a change to its bytes needs a new
        // offer.
        const Json platform =
            Json::object({{"url", server.url("/setup.exe")}, {"signature", to_base64(signer.sign(installer))}});
        server.answer(manifest, Json::object({{"version", version},
                                              {"notes", "Better"},
                                              {"platforms", Json::object({{"windows-x86_64", platform}})}}));
        server.answer("GET /setup.exe", HttpResponse{.status = 200, .body = installer});
    }

    Json journal() const { return read_json(profile.data_folder() / "desktop-update-journal.json").value(); }
    // Counts launches in the profile's journal, not in the update record that journal() reads.
    int installers() const {
        const std::vector<Json> done = profile.journal();
        return int(std::ranges::count_if(done, [](const Json& each) { return each["kind"] == Json("installer"); }));
    }
    fs::path staged() const { return profile.data_folder() / "pending-update/Tarnivel-Update-Setup.exe"; }

    static constexpr std::string_view manifest = "GET /beta/windows/latest.json";
    Profile profile;
    Display display;
    TemporaryFolder folder;
    // Built from the folder, which must therefore be declared before it.
    const fs::path executable = folder.path() / "Tarnivel" / "tarnivel";
    ScriptedServer server;
    MinisignSigner signer;
    std::string installer = "MZ";
};

TEST_F(Updates, AreInstalledAtTheStartAndNotForEver) {
    // Whatever another user runs is no match of the player's.
    const TemporaryFolder others;
    fs::permissions(others.path(), fs::perms::all);
    fs::copy_file("/bin/sleep", others.path() / "League of Legends.exe");
    const Program game{.path = others.path() / "League of Legends.exe", .arguments = {"600"}};
    const auto strangers = ::getuid() == 0 ? ChildProcess::start(as_another_user(game)) : fail("only for root");

    offer();
    {
        StartedProgram first = start();
        EXPECT_EQ(first.wait_for_end(), 0);
    }
    ASSERT_EQ(installers(), 1);
    EXPECT_EQ(profile.journal().back()["path"], Json(staged().string()));
    EXPECT_EQ(read_file(staged()).value(), installer);
    // Gives the failures so far and whether a result is still awaited. The installer here never
    // changes the version, so the pairs run (0, true) after the first hand-over, (1, false) when
    // the second start finds the old version still there, and (2, false) after the third start has
    // tried again and the fourth has seen that fail too.
    const auto attempt = [&] {
        const Json record = journal()["attempt"];
        EXPECT_EQ(record["from"], Json(program_version));
        EXPECT_EQ(record["target"], Json(newer));
        return std::pair(int(record["failures"].as_i64().value()), record["awaiting_result"].as_bool().value());
    };
    EXPECT_EQ(attempt(), std::pair(0, true));

    {
        StartedProgram second = start();
        // A number from 1 to 10 standing alone, as a countdown shows it; 0 or 12 does not match.
        const std::string counts = "document.body.innerText.match(/\\b(10|[1-9])\\b/)";
        second.wait_for("launcher_shown");
        second.wait_until("launcher", counts + " !== null");
        EXPECT_EQ(attempt(), std::pair(1, false));
        second.wait_for("main_ready");
    }
    EXPECT_EQ(installers(), 1);
    EXPECT_FALSE(fs::exists(staged())) << "the next start looks for the newest one";

    {
        StartedProgram third = start();
        EXPECT_EQ(third.wait_for_end(), 0);
    }
    EXPECT_EQ(installers(), 2);
    StartedProgram fourth = start();
    fourth.wait_for("main_ready");
    EXPECT_EQ(attempt(), std::pair(2, false));
    EXPECT_EQ(installers(), 2);
}

TEST_F(Updates, WaitWhileAMatchIsPlayed) {
    offer();
    setenv("DISPLAY", display.name().c_str(), 1);
    // The game's window is open before the program starts, so the start itself already has to hold
    // the update back.
    const ScriptedGameWindow game({100, 50, 1280, 720}, display.name());
    StartedProgram program = start();
    program.wait_for("main_ready");
    EXPECT_EQ(program.invoke("main", "runtime_install_update")["deferred"], Json(true));
    EXPECT_EQ(server.times_seen("GET /setup.exe"), 0);
    EXPECT_EQ(server.times_seen(manifest), 1) << "only because it was asked for";
}

TEST_F(Updates, GiveWayToChampionSelect) {
    // With nothing on offer the program gets past its start; the update appears only afterwards.
    server.answer(manifest, HttpResponse{.status = 204});
    ScriptedLeagueClient client;
    StartedProgram program = start();
    program.wait_for("main_ready");
    offer();
    // The download is left hanging, so that champion select is sure to begin in the middle of it.
    server.hold("GET /setup.exe");
    program.evaluate("main",
                     "tarnivel.invoke('runtime_install_update').then((answer) => window.answer = answer), true");
    ASSERT_TRUE(server.wait_for("GET /setup.exe"));
    client.update(lcu::resource::gameflow_phase, "ChampSelect");
    const Json answer = program.wait_until("main", "window.answer");
    EXPECT_EQ(answer["error"], Json("updater_download_failed")) << answer.to_text();
    EXPECT_EQ(answer["status"]["message"], Json("update_deferred_during_match"));
    EXPECT_FALSE(fs::exists(staged()));
}

TEST_F(Updates, AreInstalledInSpiteOfADamagedJournal) {
    offer();
    const fs::path file = profile.data_folder() / "desktop-update-journal.json";
    // A record cut off in the middle, put there before the start. The program has to set it aside
    // unchanged under another name and begin a new one, which then holds the attempt.
    replace_file(file, "{\"events\":[").value();
    StartedProgram program = start();
    EXPECT_EQ(program.wait_for_end(), 0);
    EXPECT_EQ(installers(), 1);
    EXPECT_EQ(read_file(file.parent_path() / "desktop-update-journal.damaged.json").value(), "{\"events\":[");
    EXPECT_EQ(journal()["attempt"]["awaiting_result"], Json(true));
}

}
}
