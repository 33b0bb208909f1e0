#include <gtest/gtest.h>
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/game_hud_regions.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::lcu {
namespace {

struct GameHud : testing::Test {
    GameHud() { install_at("LEAGUECLIENTUX.EXE"); }
    void install_at(const char* client_file) {
        bridge::LcuConnection connection;
        connection.lockfilePath = game.path() / client_file;
        state.inner.lock()->lcu_connection = connection;
    }
    void write(const std::optional<std::string>& config, const std::optional<std::string>& persisted = {}) {
        std::filesystem::remove_all(game.path() / "Config");
        if (config) game.write("Config/game.cfg", *config);
        if (persisted) game.write("Config/PersistedSettings.json", *persisted);
        clock.advance(5s);
    }

    test::TemporaryFolder game;
    ManualClock clock;
    bridge::BridgeState state{clock};
};

std::string persisted(std::string_view section, std::string_view settings) {
    return R"({"files":[{"name":"Input.ini"},{"name":"Game.cfg","sections":[{"name":")" + std::string(section) +
           R"(","settings":[)" + std::string(settings) + "]}]}]}";
}

TEST_F(GameHud, TheScaleIsTheFirstOneThatIsWritten) {
    const std::string other = persisted("HUD", R"({"name":"GlobalScale","value":"0.8"})");
    struct Case {
        const char* config;
        std::optional<std::string> persisted;
        HudScaleReading expected;
    };
    const Case cases[] = {
        {"\uFEFF[General]\r\nGlobalScale=0.1\r\n[ hud ]\r\n globalscale = 0.5 ; mine\r\nGlobalScale=0.7\r\n",
         other,
         {"game_cfg", 0.5}},
        {"[HUD]\nGlobalScale=-0", other, {"game_cfg", 0}},
        {"[HUD]\nGlobalScale=1.5\nGlobalScale=0.7", other, {"persisted_settings", 0.8}},
        {"[HudSettings]\nGlobalScale=0.5", other, {"persisted_settings", 0.8}},
        {"", persisted("hud", R"({"name":"GlobalScale","value":0.8})"), {"fallback_settings_missing_or_invalid", 1}},
        {"", "{", {"fallback_settings_missing_or_invalid", 1}},
        {"[HUD]\nGlobalScale=0.5\n\xFF", {}, {"fallback_settings_missing_or_invalid", 1}},
    };
    for (const Case& c : cases) {
        write(c.config, c.persisted);
        EXPECT_EQ(read_build_hud_scale(state), c.expected) << c.config;
        const bool is_read = !c.expected.source.starts_with("fallback");
        EXPECT_EQ(trusted_hud_scale(state), is_read ? std::optional(c.expected.globalScale) : std::nullopt) << c.config;
    }
}

TEST_F(GameHud, OfTheOtherSettingsTheLastLineCounts) {
    const std::string both = persisted("HudSettings", R"({"name":"GlobalScale","value":7},
        {"name":"globalscale","value":0.25},{"name":"ChatScale","value":7},{"name":"ChatScale","value":0.5},
        {"name":"MirrorScoreboardLayout","value":-1},{"name":"MirrorScoreboardLayout","value":2})");
    write("[HUD]\nGlobalScale=0.5\nChatScale=0.5\n[hudsettings]\nChatScale=0.6\nGlobalScale=0.7", both);
    EXPECT_EQ(read_game_hud_settings(state), (GameHudSettings{"game_cfg", 0.7, 0.6, true}));
    write("[HUD]\nGlobalScale=0.5\nGlobalScale=x\nMirrorScoreboardLayout= FALSE", both);
    EXPECT_EQ(read_game_hud_settings(state), (GameHudSettings{"game_cfg", 0.25, 1, false}));
    write({}, both);
    EXPECT_EQ(read_game_hud_settings(state), (GameHudSettings{"persisted_settings", 0.25, 1, true}));
    write({});
    EXPECT_EQ(read_game_hud_settings(state), (GameHudSettings{"fallback_settings_missing_or_invalid"}));
}

TEST_F(GameHud, IsReadAgainAfterFiveSecondsOrInAnotherFolder) {
    write("[HUD]\nGlobalScale=0.5");
    EXPECT_EQ(read_build_hud_scale(state).globalScale, 0.5);
    game.write("Config/game.cfg", "[HUD]\nGlobalScale=0.25");
    clock.advance(4999ms);
    EXPECT_EQ(read_build_hud_scale(state).globalScale, 0.5);
    clock.advance(1ms);
    EXPECT_EQ(read_build_hud_scale(state).globalScale, 0.25);

    install_at("League of Legends.exe");
    EXPECT_EQ(read_build_hud_scale(state), (HudScaleReading{"fallback_install_directory_unknown", 1}));
    install_at("lockfile");
    bridge::set_gameflow_phase(state, "InProgress", "ws");
    bridge::set_gameflow_session(state, Json::object({{"gameData", Json::object({{"gameId", 7001}})}}));
    bridge::set_current_lcu_connection(state, {});
    EXPECT_EQ(read_build_hud_scale(state).source, "game_cfg") << "the match goes on without the client";
    bridge::set_gameflow_phase(state, "EndOfGame", "ws");
    EXPECT_EQ(read_build_hud_scale(state).source, "fallback_install_directory_unknown");
}

TEST(GameHudRegions, FollowTheWindow) {
    EXPECT_EQ(chat_capture_region({100, 50, 1920, 1080}, {}), (Bounds{0, 454, 691, 454}));
    EXPECT_EQ(chat_capture_region({0, 0, 1920, 1080}, {.chatScale = 0}), (Bounds{0, 454, 518, 454}));
    EXPECT_EQ(chat_capture_region({0, 0, 640, 360}, {}), (Bounds{0, 151, 294, 151}));
    EXPECT_EQ(scoreboard_flash_geometry({100, 50, 1920, 1080}), (Bounds{1060, 266, 580, 583}));
    EXPECT_EQ(scoreboard_flash_geometry({0, 0, 800, 1080}), (Bounds{400, 216, 400, 583}));
    EXPECT_FALSE(chat_capture_region({0, 0, 639, 360}, {}));
    EXPECT_FALSE(scoreboard_flash_geometry({0, 0, 640, 359}));
}

}
}
