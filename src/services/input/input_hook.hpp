#pragma once
#include <map>
#include <variant>
#include "services/bridge/service_context.hpp"
#include "services/diagnostics/keyboard_hook.hpp"
#include "services/input/shortcut_keys.hpp"
#include "services/input/shortcut_learning.hpp"

namespace tarnivel::voice {
class PushToTalk;
}

namespace tarnivel::input {

// What keys and buttons are for, to those who lie above. All are called from one thread, in the order of what the user
// does; none while he presses the keys of a new shortcut.
struct InputFollowers {
    // By the shortcut's action. One without an entry is told to the pages, if they know it.
    std::map<std::string, std::function<void()>, std::less<>> actions;
    std::function<void(bool held)> scoreboard_key = [](bool) {};
    std::function<bool()> has_voice_room = [] { return false; };
    std::function<void(const Json& hold)> voice_room_hold = [](const Json&) {};  // as voice::PushToTalk tells it
    std::function<void(std::uint32_t key)> plain_key = [](std::uint32_t) {};     // Escape, B or P, without modifiers
    std::function<void()> middle_press = [] {};
    std::function<void()> middle_release = [] {};
    std::function<void(int wheel)> wheel = [](int) {};
    std::function<void()> reset = [] {};  // nothing counts as held any more
};

// Listens to the keyboard and the mouse's buttons, whichever window has them. One managed object, also where nothing
// can be heard of them.
class InputHook {
public:
    InputHook(const bridge::ServiceContext& context, InputFollowers followers);

    void start();
    void reload_shortcut_bindings();  // the settings hold others now
    ShortcutLearning& learning() { return learning_; }
    Json keyboard_hook_snapshot() const { return figures_.snapshot(); }

private:
    struct Reset {
        std::string_view reason;
    };
    using Bindings = std::vector<settings::ShortcutBinding>;
    using Event = std::variant<KeyAction, Reset, Bindings>;

    void handle(const KeyAction& action);
    void handle(const Reset& reset);
    void handle(Bindings& bindings);

    void route(const KeyAction& action);
    void trigger(const settings::ShortcutBinding& binding);
    void hold(const settings::ShortcutBinding& binding, bool down);
    void hold_scoreboard(bool held);
    void press(std::uint32_t key);
    void tell_learning_page(std::string_view session, const KeyAction& action);

    const bridge::ServiceContext context_;
    const InputFollowers followers_;
    diagnostics::KeyboardHook figures_;
    Queue<Event> events_;
    ShortcutLearning learning_;
    std::shared_ptr<KeyHook> hook_;
    std::shared_ptr<voice::PushToTalk> talk_, room_talk_;  // to the coach, and to those who read the voice room
    ShortcutKeys keys_;                                    // of the thread that handles the events
};

}
