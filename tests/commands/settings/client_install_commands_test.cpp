#include "commands/settings/client_install_commands.hpp"
#include <gmock/gmock.h>
#include "services/bridge/gameflow.hpp"
#include "services/lcu/client_link.hpp"
#include "support/commands/command_test.hpp"

namespace tarnivel::commands {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

struct ClientInstallCommands : test::CommandTest {
    test::TemporaryFolder drives;
    test::Variable variable{"TARNIVEL_DRIVES", drives.path().string()};

    ClientInstallCommands() { add_client_install_commands(registry, context); }

    Json save(std::string_view payload) {
        return parse_json(call("settings_save_lcu_region_mode", fmt::format(R"({{"payload":{}}})", payload))).value();
    }
};

TEST_F(ClientInstallCommands, AChangeKeepsWhatItDoesntName) {
    drives.write("c:/Games/LeagueClient.exe", "");
    Json saved = save(R"({"mode":"Riot"})");
    EXPECT_EQ(saved["config"].to_text(), call("settings_get_lcu_region_mode"));
    EXPECT_EQ(saved["mode"], "global");
    EXPECT_EQ(saved["changed"], Json(true));
    EXPECT_EQ(saved["reconnectTriggered"], Json(false));

    saved = save(R"({"pathOverride":" 'c:/games' "})");
    EXPECT_EQ(saved["mode"], "global");
    EXPECT_EQ(saved["pathOverride"], "c:\\games");
    EXPECT_EQ(saved["pathValidation"]["code"], "ok");
    EXPECT_THAT(take_events(), ElementsAre(HasSubstr(R"("mode":"global","pathOverride":"")"),
                                           "lcu-region-mode-updated " + saved["config"].to_text()));
    EXPECT_EQ(save("{}")["changed"], Json(false));

    EXPECT_EQ(save(R"({"pathOverride":null,"lcuInstallPathOverride":"D:\\Other"})")["pathOverride"], "");
    EXPECT_EQ(call("settings_save_lcu_region_mode", R"({"payload":[1]})"), "expected object payload, got array");
}

TEST_F(ClientInstallCommands, AnotherFolderForgetsTheChosenClientAndLooksAnew) {
    application.managed().lend(state);
    application.managed().manage(std::make_shared<lcu::ClientLink>(context));
    auto& link = application.managed().get<lcu::ClientLink>();
    link.selection.lock()->selected_id = "one";
    bridge::set_current_lcu_connection(state, lcu::LcuConnection{.password = "s", .port = 5});

    save(R"({"mode":"auto"})");
    EXPECT_EQ(link.selection.lock()->selected_id, "one") << "nothing has changed";
    EXPECT_EQ(save(R"({"pathOverride":"C:\\Games","reconnect":true})")["reconnectTriggered"], Json(true));
    EXPECT_EQ(link.selection.lock()->selected_id, std::nullopt);
    EXPECT_EQ(bridge::current_lcu_connection(state), std::nullopt);
    EXPECT_TRUE(link.redetect.wait(Scope().within(0s)));
}

TEST_F(ClientInstallCommands, AFailedSaveChangesNothing) {
    std::filesystem::create_directory(folder.path() / "settings.json");  // can't be replaced by a file
    EXPECT_THAT(call("settings_save_lcu_region_mode", R"({"payload":{"mode":"cn"}})"), testing::Not(HasSubstr("{")));
    EXPECT_THAT(take_events(), IsEmpty());
    EXPECT_THAT(call("settings_get_lcu_region_mode"), HasSubstr(R"("mode":"auto")"));
}

TEST_F(ClientInstallCommands, TheListSaysWhichFolderStandsFirst) {
    drives.write("c:/Riot Games/League of Legends/LeagueClient.exe", "");
    drives.write("d:/Games/League of Legends/lockfile", "");
    const Json list = parse_json(call("settings_list_lcu_install_candidates")).value();
    ASSERT_EQ(list["candidates"].items().size(), 2u);
    EXPECT_EQ(list["candidates"][0]["path"], "D:\\Games\\League of Legends");
    EXPECT_EQ(list["candidates"][0]["recommended"], Json(true));
    EXPECT_EQ(list["candidates"][0]["recommendationReason"], "lockfile_present");
    EXPECT_EQ(list["candidates"][1]["recommended"], Json(false));
    EXPECT_EQ(list["candidates"][1]["recommendationReason"], "");
}

}
}
