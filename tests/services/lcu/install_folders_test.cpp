#include "services/lcu/install_folders.hpp"
#include <gtest/gtest.h>
#include "platform/system/process_snapshot.hpp"
#include "services/settings/settings_document.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::lcu {
namespace {

struct InstallFolders : testing::Test {
    test::TemporaryFolder drives;
    test::Variable variable{"TARNIVEL_DRIVES", drives.path().string()};
};

TEST_F(InstallFolders, AreFoundFromWhatThePlayerNames) {
    drives.write("c:/WeGameApps/英雄联盟/LeagueClient/LeagueClient.exe", "");
    drives.write("c:/WeGameApps/英雄联盟/TCLS/client.exe", "");
    drives.write("d:/Old/TCLS/LeagueClient/lockfile", "");
    drives.write("d:/Old/Riot Client/RiotClientServices.exe", "");
    drives.write("e:/Games/Live/LeagueClientUx.exe", "");
    drives.write("e:/Games/system.yaml", "");
    drives.write("e:/Games/LeagueClient/readme.txt", "");
    drives.write("e:/Music/song.mp3", "");

    struct Case {
        const char* named;
        const char* client;
        const char* root;
        const char* code;
    };
    const Case cases[] = {
        {"C:\\WeGameApps\\英雄联盟", "C:\\WeGameApps\\英雄联盟\\LeagueClient", "C:\\WeGameApps\\英雄联盟", "ok"},
        {"C:\\WeGameApps\\英雄联盟\\LeagueClient\\LeagueClient.EXE", "C:\\WeGameApps\\英雄联盟\\LeagueClient",
         "C:\\WeGameApps\\英雄联盟", "ok"},
        {"C:/WeGameApps/英雄联盟/TCLS", "C:\\WeGameApps\\英雄联盟\\TCLS", "C:\\WeGameApps\\英雄联盟", "ok"},
        {"D:\\Old\\Riot Client", "D:\\Old\\TCLS\\LeagueClient", "D:\\Old\\TCLS", "ok"},
        {" \u201ce:/games/live/\u201d ", "e:\\games\\live\\", "e:\\games\\live\\", "ok"},
        {"E:\\Games", "E:\\Games\\LeagueClient", "E:\\Games", "ok"},
        {"E:\\Music", "E:\\Music", "E:\\Music", "not-leagueclient-dir"},
        {"F:\\League of Legends", "F:\\League of Legends", "F:\\League of Legends", "path-not-found"},
    };
    for (const Case& c : cases) {
        const auto folder = inspect_install_dir(c.named);
        ASSERT_TRUE(folder) << c.named;
        EXPECT_EQ(folder->path, c.client) << c.named;
        EXPECT_EQ(folder->game_root, c.root) << c.named;
        EXPECT_EQ(validate_install_path(c.named)["code"], c.code) << c.named;
        EXPECT_EQ(validate_install_path(c.named)["valid"], Json(c.code == std::string_view("ok"))) << c.named;
    }
    for (const char* no_path : {"", "C:", "\\\\server\\games", "Games\\League", "\"\"", "/usr/games"}) {
        EXPECT_FALSE(inspect_install_dir(no_path)) << no_path;
        EXPECT_EQ(validate_install_path(no_path)["code"], "empty") << no_path;
        EXPECT_EQ(validate_install_path(no_path)["valid"], Json(true)) << no_path;
    }
}

TEST_F(InstallFolders, AreTheSameHoweverTheyAreWritten) {
    drives.write("c:/Riot Games/League of Legends/lockfile", "");
    const std::string key = install_folder_key("C:\\Riot Games\\League of Legends");
    EXPECT_EQ(install_folder_key("c:\\RIOT GAMES\\league of legends\\"), key);
    EXPECT_NE(install_folder_key("C:\\Riot Games"), key);
    EXPECT_EQ(install_folder_key("D:\\Gone\\"), install_folder_key("d:\\gone"));
}

TEST(RegionConfig, ReadsWhatEveryVersionHasStored) {
    struct Case {
        const char* settings;
        std::string_view mode;
        std::string path;
    };
    const Case cases[] = {
        {"{}", "auto", ""},
        {R"({"lcuRegionMode":" WeGame ","lcuInstallPathOverride":"\"C:/Games\""})", "cn", "C:\\Games"},
        {R"({"lcuRegionMode":{"mode":"riot","pathOverride":"D:\\New"},"lcuInstallPathOverride":"C:\\Old"})", "global",
         "D:\\New"},
        {R"({"lcuRegionMode":{"pathOverride":""},"lcuInstallPathOverride":"C:\\Old"})", "auto", "C:\\Old"},
        {R"({"lcuRegionMode":7,"lcuInstallPathOverride":["C:\\Old"]})", "auto", ""},
    };
    for (const Case& c : cases) {
        const auto config = read_lcu_region_config(settings::SettingsDocument(parse_json(c.settings).value()));
        EXPECT_EQ(config, (LcuRegionConfig{c.mode, c.path})) << c.settings;
    }
}

TEST(LeagueInstallDir, IsTheFolderOfTheLockfileElseOfTheProgram) {
    bridge::LcuConnection connection;
    EXPECT_EQ(league_install_dir(connection), std::nullopt);
    connection.pid = own_process_id();
    EXPECT_EQ(league_install_dir(connection), std::filesystem::read_symlink("/proc/self/exe").parent_path());
    connection.lockfilePath = "/games/league/lockfile";
    EXPECT_EQ(league_install_dir(connection), "/games/league");
}

}
}
