#include "services/lcu/discovery.hpp"
#include <gmock/gmock.h>

namespace tarnivel::lcu {
namespace {

using testing::ElementsAre;

std::string told(const std::optional<LcuConnection>& found) {
    if (!found) return "none";
    return fmt::format("{} {} {} {}", found->port, found->password, found->protocol, found->pid.value_or(0));
}

TEST(Discovery, ReadsLockfiles) {
    struct Case {
        const char* text;
        const char* expected;
    };
    const Case cases[] = {
        {"LeagueClient:1234:50123:secret:https\n", "50123 secret https 1234"},
        {"League:Client:1234:50123:secret:", "50123 secret https 1234"},
        {"LeagueClient:x:50123:secret:http", "50123 secret http 0"},
        {"LeagueClient:1:50123:secret", "none"},
        {"LeagueClient:1:0000:secret:https", "none"},
        {"LeagueClient:1:5:secret:https", "none"},
        {"LeagueClient:1:70000:secret:https", "none"},
        {"LeagueClient:1:+443:secret:https", "none"},
        {"LeagueClient:1:50123: :https", "none"},
        {"", "none"},
    };
    for (const Case& c : cases) EXPECT_EQ(told(parse_lockfile(c.text)), c.expected) << c.text;
}

TEST(Discovery, ReadsCommandLines) {
    auto parse = [](std::vector<std::string> arguments) { return parse_client_command_line(arguments, 7); };
    auto found = parse({"LeagueClientUx.exe", "--app-port=1", "\"--remoting-auth-token=s\"", "--region=EUW",
                        "--rso_platform_id=EUW1", "--riotclient-app-port=50124", "--riotclient-auth-token=t",
                        "--app-port=+8443"});
    ASSERT_TRUE(found);
    EXPECT_EQ(told(found), "8443 s https 7");
    EXPECT_EQ(found->region + found->rsoPlatformId + found->riotClientAuthToken, "EUWEUW1t");
    EXPECT_EQ(found->riotClientPort, 50124);
    EXPECT_FALSE(parse({"--app-port=0", "--remoting-auth-token=s"}));
    EXPECT_FALSE(parse({"--app-port=80"}));
    EXPECT_FALSE(parse({"--app-port=80", "--remoting-auth-token=  "}));
    EXPECT_FALSE(parse({"--app-port=70000", "--remoting-auth-token=s"}));
}

TEST(Discovery, TurnsTheUsersPathIntoFolders) {
    struct Case {
        const char* path;
        std::vector<std::string> folders;
    };
    const Case cases[] = {
        {" “D:/Games/Riot Client” ", {"D:\\Games\\LeagueClient", "D:\\Games\\TCLS\\LeagueClient"}},
        {"D:\\LeagueClient\\", {"D:\\LeagueClient"}},
        {"D:\\WeGame\\lol\\client.EXE",
         {"D:\\WeGame\\lol", "D:\\WeGame\\lol\\LeagueClient", "D:\\WeGame\\lol\\TCLS\\LeagueClient"}},
        {"Games\\lol", {}},
        {"/games/lol", {}},
        {"", {}},
    };
    for (const Case& c : cases) EXPECT_EQ(manual_install_folders_from_path(c.path), c.folders) << c.path;
    EXPECT_EQ(known_install_folders().size(), 88u);
    EXPECT_EQ(known_install_folders()[44], known_install_folders()[0] + "\\LeagueClient");
}

}
}
