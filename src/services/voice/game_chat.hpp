#pragma once
#include <cstdint>
#include "services/bridge/bridge_state.hpp"

// Whether the player writes in the game's chat: its letters are then no shortcuts. Nothing tells of the chat but the
// keys that open and close it.
namespace tarnivel::voice {

// An area of the bridge's state
struct GameChat {
    std::uint32_t process = 0;  // the game that last got such a key
    bool open = false;

    // True when the key has opened the chat. The modifiers are those of settings::ShortcutCombo.
    bool press(std::uint32_t key, std::uint8_t modifiers, std::uint32_t game_process);
};

// From the keyboard, while the game has it
bool track_game_chat_key(bridge::BridgeState& state, std::uint32_t key, std::uint8_t modifiers);

bool is_game_chat_open(const bridge::BridgeState& state);

}
