#include "services/lcu/game_config.hpp"
#include <gtest/gtest.h>
#include "base/core/atomic_file.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::lcu {
namespace {

TEST(GameConfig, ChangesOneLineAlone) {
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"", "none", "[General]\nWindowMode=2"},
        {"[general]\r\n windowmode = 0\r\n[HUD]\r\nWindowMode=1\r\n", "0",
         "[general]\r\nWindowMode=2\r\n[HUD]\r\nWindowMode=1\r\n"},
        {"WindowMode=1\n[HUD]\nx=1", "none", "WindowMode=1\n[HUD]\nx=1\n\n[General]\nWindowMode=2"},
        {"[General]\n;WindowMode=1\na=1\n\n[HUD]\n", "none", "[General]\n;WindowMode=1\na=1\n\nWindowMode=2\n[HUD]\n"},
    };
    for (const auto& [text, value, changed] : cases) {
        EXPECT_EQ(general_setting(text, "WindowMode").value_or("none"), value) << text;
        EXPECT_EQ(with_general_setting(text, "WindowMode", "2"), changed) << text;
    }
}

TEST(GameConfig, KeepsTheOldFile) {
    const test::TemporaryFolder folder;
    const auto file = folder.path() / "game.cfg";
    replace_file(file, "\xEF\xBB\xBF[General]\n").value();
    auto config = read_game_cfg_text(file).value();
    EXPECT_EQ(config.text, "[General]\n");
    config.text += "a=1\n";
    const auto backup = write_game_cfg(file, config, "window-mode", system_clock()).value();
    EXPECT_EQ(read_file(file).value(), "\xEF\xBB\xBF[General]\na=1\n");
    EXPECT_EQ(read_file(backup).value(), "\xEF\xBB\xBF[General]\n");
    EXPECT_TRUE(backup.filename().string().starts_with("game.cfg.tarnivel-window-mode-"));

    const ManualClock standing;
    const auto first = write_game_cfg(file, config, "window-mode", standing).value();
    EXPECT_NE(write_game_cfg(file, config, "window-mode", standing).value(), first) << "within one millisecond";
    EXPECT_TRUE(std::filesystem::exists(first));
    const auto read_only = std::filesystem::perms(0444);
    std::filesystem::permissions(file, read_only);
    write_game_cfg(file, config, "window-mode", system_clock()).value();
    EXPECT_EQ(std::filesystem::status(file).permissions(), read_only) << "so that the game changes nothing";
    EXPECT_EQ(read_game_cfg_text(folder.path() / "other").error().text(), "replay_api_config_unreadable");
}

}
}
