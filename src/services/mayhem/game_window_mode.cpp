#include "services/mayhem/game_window_mode.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::mayhem {

std::string_view name_of(GameWindowMode mode) {
    constexpr std::string_view names[] = {"fullscreen", "windowed", "borderless"};
    return names[static_cast<std::size_t>(mode)];
}

std::optional<GameWindowMode> read_game_window_mode(const bridge::BridgeState&) {
    return missing<"mayhem: the game's configuration file">();
}

Result<Json> set_game_window_mode(const bridge::ServiceContext&, std::string_view) {
    return missing<"mayhem: the game's configuration file">();
}

}
