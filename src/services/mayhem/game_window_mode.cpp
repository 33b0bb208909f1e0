/*
 * Reads and changes the WindowMode setting in the game's own configuration file, which is found
 * through the current connection to the League client. Reader and setter share one parser, for
 * which a value it doesn't know is the same as no mode. The setter refuses during a game, and
 * writes the file only when the mode differs from the wanted one.
 */
#include "services/mayhem/game_window_mode.hpp"
#include "base/core/text.hpp"
#include "services/bridge/game_window.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/game_config.hpp"
#include "services/mayhem/fullscreen_notice.hpp"

namespace tarnivel::mayhem {

namespace {

constexpr std::string_view setting = "WindowMode";

std::optional<GameWindowMode> parse_game_window_mode(std::string_view text) {
    const auto value = lcu::general_setting(text, setting).and_then(parse_u64);
    // The number is cast to the enum, and name_of later uses it as an index without a check, so
    // nothing above 2 may pass: 2 is borderless, 3 gives nothing.
    return value && *value < 3 ? std::optional(static_cast<GameWindowMode>(*value)) : std::nullopt;
}

}

std::string_view name_of(GameWindowMode mode) {
    constexpr std::string_view names[] = {"fullscreen", "windowed", "borderless"};
    return names[static_cast<std::size_t>(mode)];
}

std::optional<GameWindowMode> read_game_window_mode(const bridge::BridgeState& bridge) {
    const auto connection = bridge::current_lcu_connection(bridge);
    const auto file = connection ? lcu::game_config_file(*connection) : std::nullopt;
    const auto config = file ? lcu::read_game_cfg_text(*file) : fail("replay_api_config_unavailable");
    return config ? parse_game_window_mode(config->text) : std::nullopt;
}

Result<Json> set_game_window_mode(const bridge::ServiceContext& context, std::string_view mode) {
    const std::string wanted_name = ascii_lower(trim(mode));
    if (!one_of(wanted_name, {"fullscreen", "borderless"})) return fail("invalid_window_mode");
    const auto wanted = wanted_name == "fullscreen" ? GameWindowMode::fullscreen : GameWindowMode::borderless;
    if (is_playing(bridge::current_gameflow_phase(context.bridge)) || bridge::followed_game(context.bridge))
        return fail("game_in_progress");
    const auto connection = bridge::current_lcu_connection(context.bridge);
    if (!connection) return fail("lcu_unavailable");
    const auto file = lcu::game_config_file(*connection);
    if (!file) return fail("game_cfg_unavailable");
    auto config = lcu::read_game_cfg_text(*file);
    if (!config) return fail("game_cfg_unreadable");

    const auto previous = parse_game_window_mode(config->text);
    // A missing or unknown previous mode differs from the wanted one, too: it is written over and
    // reported as changed, with a null previousWindowMode.
    if (previous != wanted) {
        config->text = lcu::with_general_setting(config->text, setting, std::to_string(static_cast<int>(wanted)));
        if (!lcu::write_game_cfg(*file, *config, "window-mode", context.bridge.clock()))
            return fail("game_cfg_write_failed");
    }
    // Reached even when the file already said borderless. Without a game id the block is cleared
    // for any match.
    if (wanted == GameWindowMode::borderless) clear_fullscreen_block(context.settings);
    return Json::object({{"success", true},
                         {"changed", previous != wanted},
                         {"windowMode", name_of(wanted)},
                         {"previousWindowMode", previous ? Json(name_of(*previous)) : Json()}});
}

}
