#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "services/bridge/service_context.hpp"
#include "services/settings/shortcut_combo.hpp"

namespace tarnivel::voice {

// Someone is signed in, and plays: a match runs, and its window has the keyboard.
bool game_voice_ptt_eligible(const bridge::ServiceContext& context);

// The key that the player holds while he speaks during a match. The main overlay's page hears "tarn:voice-ptt-hold" of
// every change, and records by it. A managed object while the keyboard is followed.
class PushToTalk {
public:
    struct Parts {
        TaskPool& tasks;
        std::function<bool(std::uint32_t key)> is_key_down;
        std::function<bool()> may_talk;
        std::function<bool()> writes_in_chat;
        std::function<bool()> has_page;
        std::function<void(const Json& hold)> tell_page;
    };
    explicit PushToTalk(Parts parts) : parts_(std::move(parts)) {}
    static Parts parts_of(const bridge::ServiceContext& context, std::function<bool(std::uint32_t key)> is_key_down);

    // From the keyboard. A key that also writes counts only once it has been held for a moment.
    void press(const settings::ShortcutCombo& combo);

    // "released", or why the hold ends before that: "reset", "game_left", "auth_required". Nothing while it isn't held.
    void release(std::string_view reason);

    // {down, endedAtMs, generation, reason, startedAtMs}
    Json snapshot() const { return state_.lock()->to_json(); }

private:
    struct State {
        std::uint64_t generation = 0;  // each press and each release is one
        bool down = false;
        std::uint64_t started_at_ms = 0, ended_at_ms = 0;
        std::uint64_t tap_until_ms = 0;  // 0: no release is a tap
        std::string reason;

        Json to_json() const;
    };

    std::optional<std::uint64_t> confirm(const Scope& scope, std::uint32_t key);
    void watch_hold(const Scope& scope, std::uint32_t key, std::uint64_t generation);
    std::optional<std::uint64_t> accept(bool may_be_tap);  // the new generation; nothing when it is held already
    void finish(std::string_view reason, std::uint64_t now, std::optional<std::uint64_t> generation = {});

    const Parts parts_;
    Guarded<State> state_;
};

}
