#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"
#include "base/core/result.hpp"
#include "services/bridge/service_context.hpp"

// How the game fills the screen, as its own settings file says.
namespace tarnivel::mayhem {

enum class GameWindowMode : std::uint8_t { fullscreen, windowed, borderless };  // as the file numbers them
std::string_view name_of(GameWindowMode mode);

// Nothing without a client, its file or a mode in it.
std::optional<GameWindowMode> read_game_window_mode(const bridge::BridgeState& bridge);

// "fullscreen" or "borderless", from the next start of the game on.
Result<Json> set_game_window_mode(const bridge::ServiceContext& context, std::string_view mode);

}
