/*
 * Works out from Enter and Escape whether the game's chat is open, and keeps that with the process
 * it holds for.
 */
#include "services/voice/game_chat.hpp"
#include "services/bridge/game_window.hpp"
#include "services/settings/shortcut_combo.hpp"

namespace tarnivel::voice {

bool GameChat::press(std::uint32_t key, std::uint8_t modifiers, std::uint32_t game_process) {
    constexpr std::uint32_t enter = 13, escape = 27;
    // Enter counts bare or with Shift; with another modifier it leaves the state alone.
    const bool sends = key == enter && (modifiers & ~settings::ShortcutCombo::shift) == 0;
    if (game_process == 0 || (key != escape && !sends)) return false;
    // A chat left open in another process doesn't count, so the first Enter in a new game opens.
    const bool was_open = open && process == game_process;
    process = game_process;
    open = sends && !was_open;
    return open;
}

bool track_game_chat_key(bridge::BridgeState& state, std::uint32_t key, std::uint8_t modifiers) {
    const std::uint32_t game = bridge::game_process_in_front(state);
    return state.area<GameChat>().lock()->press(key, modifiers, game);
}

bool is_game_chat_open(const bridge::BridgeState& state) {
    const GameChat chat = state.area<GameChat>().copy();
    return chat.open && chat.process == bridge::game_process_in_front(state);
}

}
