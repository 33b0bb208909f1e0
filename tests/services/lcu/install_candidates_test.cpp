#include "services/lcu/install_candidates.hpp"
#include <gmock/gmock.h>
#include "platform/system/registry.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::lcu {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct InstallCandidates : testing::Test {
    test::TemporaryFolder drives;
    test::TemporaryFolder elsewhere;
    test::Variable drives_variable{"TARNIVEL_DRIVES", drives.path().string()};
    test::Variable registry{"TARNIVEL_REGISTRY", (elsewhere.path() / "registry.json").string()};

    // "path (sources)", the best first
    static std::vector<std::string> found(const LcuRegionConfig& config, const KnownClients& known = {}) {
        std::vector<std::string> lines;
        for (const InstallCandidate& candidate : scan_lcu_install_candidates(config, known)) {
            std::string sources;
            const Json entry = candidate.to_json(false);
            for (const Json& source : entry["sources"].items())
                sources += (sources.empty() ? "" : " ") + std::string(*source.as_text());
            lines.push_back(fmt::format("{} ({})", *entry["path"].as_text(), sources));
        }
        return lines;
    }
};

TEST_F(InstallCandidates, AFolderStandsOnceHoweverItWasFound) {
    EXPECT_THAT(found({}), IsEmpty());
    const auto client = drives.write("c:/Riot Games/League of Legends/LeagueClientUx.exe", "").parent_path();
    drives.write("c:/Riot Games/League of Legends/lockfile", "");
    drives.write("d:/League of Legends/LeagueClient.exe", "");

    const auto candidates = scan_lcu_install_candidates({.path_override = "C:\\RIOT GAMES\\LEAGUE OF LEGENDS\\"},
                                                        {.connected = client, .running = {client, client}});
    ASSERT_EQ(candidates.size(), 2u);
    const Json first = candidates[0].to_json(true);
    EXPECT_EQ(first["selected"], Json(true));
    EXPECT_EQ(first["isRunning"], Json(true));
    EXPECT_EQ(first["recommendationReason"], "running_client");
    EXPECT_EQ(first["sources"].to_text(), R"(["manual","running_process","current_lockfile","common_mode"])");
    EXPECT_EQ(first["score"], Json(3000 + 1500 + 280 + 220 + 1000 + 700 + 680 + 120 + 40));
    EXPECT_EQ(candidates[1].folder.path, "D:\\League of Legends");
    EXPECT_EQ(candidates[1].reason(), "best_available");
}

TEST_F(InstallCandidates, AreLookedForWhereTheRegionInstallsThem) {
    drives.write("c:/Riot Games/League of Legends/LeagueClient.exe", "");
    drives.write("e:/WeGameApps/英雄联盟/LeagueClient/LeagueClient.exe", "");
    drives.write("m:/Tencent/TCLS/client.exe", "");
    drives.write("m:/Tencent/LeagueClient/LeagueClient.exe", "");
    drives.write("n:/GameDownload/League of Legends/LeagueClient.exe", "");
    const auto value = [](std::string_view key, const char* text, RegistryText type) {
        write_registry_text({RegistryRoot::current_user, key}, key.starts_with('S') ? "InstallPath" : "", text, type)
            .value();
    };
    value(R"(Software\Tencent\LOL)", R"(M:\Tencent\TCLS\client.exe)", RegistryText::expandable);
    value(R"(wegame\DefaultIcon)", R"("N:\WeGame, new\wegame.exe",0)", RegistryText::plain);

    const char* riot = "C:\\Riot Games\\League of Legends (common_mode)";
    EXPECT_THAT(found({.mode = "global"}), ElementsAre(riot));
    const std::vector<std::string> tencent = found({.mode = "cn"});
    EXPECT_THAT(tencent,
                ElementsAre("M:\\Tencent\\LeagueClient (registry)", "N:\\GameDownload\\League of Legends (wegame_scan)",
                            "E:\\WeGameApps\\英雄联盟\\LeagueClient (common_mode)"));
    EXPECT_EQ(found({}).size(), tencent.size() + 1);

    value(R"(wegame\DefaultIcon)", R"("N:\WeGame\wegame.exe,0)", RegistryText::plain);
    EXPECT_EQ(found({.mode = "cn"}).size(), tencent.size() - 1) << "a quote that never ends";
}

TEST_F(InstallCandidates, ThePlayersOwnFolderIsListedWhateverItIs) {
    drives.write("c:/Music/song.mp3", "");
    EXPECT_THAT(found({.path_override = "C:\\Music"}), ElementsAre("C:\\Music (manual)"));
    EXPECT_THAT(found({.path_override = "C:\\Nothing"}), ElementsAre("C:\\Nothing (manual)"));
    EXPECT_EQ(scan_lcu_install_candidates({.path_override = "C:\\Music"}, {})[0].reason(), "manual_override");
}

}
}
