/*
 * Follows one held key from press to release and tells the page of each change, with a generation
 * that grows by one each time. A press is accepted at once, or after a short wait in a task if the
 * key also writes; the same task then watches the hold until it ends. Keyboard calls and tasks
 * meet in state_, which accept and finish change under its lock. A hold may be ended by release or
 * by the watcher, and whichever comes second finds nothing left to end.
 */
#include "services/voice/push_to_talk.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/game_window.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/voice/game_chat.hpp"

namespace tarnivel::voice {

namespace {

constexpr std::string_view page = "overlay-main";
constexpr Duration between_looks = 100ms, longest_hold = 30s, typed_within = 200ms;
constexpr std::uint64_t tap_within_ms = 300;

// A combination with a modifier doesn't count as typing, so it is accepted without the wait. The
// ranges include both of their ends.
bool is_plain_typing_key(const settings::ShortcutCombo& combo) {
    const auto is_in = [key = combo.key](std::uint32_t first, std::uint32_t last) {
        return key >= first && key <= last;
    };
    return combo.modifiers == 0 &&
           (combo.key == ' ' || is_in('0', '9') || is_in('A', 'Z') || is_in(186, 192) || is_in(219, 223));
}

}

bool game_voice_ptt_eligible(const bridge::ServiceContext& context) {
    return settings::is_runtime_authenticated(context.settings) &&
           is_loading_or_playing(bridge::current_gameflow_phase(context.bridge)) &&
           bridge::game_process_in_front(context.bridge) != 0;
}

PushToTalk::Parts PushToTalk::parts_of(const bridge::ServiceContext& context,
                                       std::function<bool(std::uint32_t key)> is_key_down) {
    // may_talk holds a copy of the context, while the next functions refer to the bridge state and
    // the application, which must outlive these parts.
    return {.tasks = context.tasks,
            .is_key_down = std::move(is_key_down),
            .may_talk = [context] { return game_voice_ptt_eligible(context); },
            .writes_in_chat = [&state = context.bridge] { return is_game_chat_open(state); },
            .has_page = [&application = context.application] { return application.window(page).has_value(); },
            .tell_page = std::bind_front(bridge::emit_if_open, std::ref(context.application), page, "voice-ptt-hold")};
}

Json PushToTalk::State::to_json() const {
    return Json::object({{"down", down},
                         {"endedAtMs", ended_at_ms},
                         {"generation", generation},
                         {"reason", reason},
                         {"startedAtMs", started_at_ms}});
}

void PushToTalk::press(const settings::ShortcutCombo& combo) {
    if (!parts_.may_talk()) return;
    const bool writes = is_plain_typing_key(combo);
    if (writes && parts_.writes_in_chat()) return;
    std::optional<std::uint64_t> generation;
    if (!writes) {
        generation = accept(false);
        if (!generation) return;
    }
    // The task uses this object, which therefore has to outlive it. An empty generation means that
    // the key still has to be confirmed.
    parts_.tasks.start("push-to-talk", [this, key = combo.key, generation](const Scope& scope) {
        if (const auto accepted = generation ? generation : confirm(scope, key)) watch_hold(scope, key, *accepted);
    });
}

void PushToTalk::release(std::string_view reason) {
    const std::uint64_t now = parts_.tasks.clock().unix_ms_u64();  // before the desktop is asked, which takes a while
    // A key let go after the game was left reports "game_left", which finish can't turn into a
    // tap.
    finish(reason == "released" && !parts_.may_talk() ? "game_left" : reason, now);
}

std::optional<std::uint64_t> PushToTalk::confirm(const Scope& scope, std::uint32_t key) {
    // The wait comes first, and the rest is asked afterwards: a key that is up again by then was
    // typed, and the chat may have been opened meanwhile.
    if (!scope.sleep(typed_within) || !parts_.is_key_down(key) || !parts_.may_talk() || parts_.writes_in_chat())
        return {};
    return accept(true);
}

// A release that nobody has heard of ends the hold as well.
void PushToTalk::watch_hold(const Scope& scope, std::uint32_t key, std::uint64_t generation) {
    const TimePoint ends_at = scope.clock().now() + longest_hold;
    // Another generation means that this hold was ended elsewhere, so the watcher leaves without a
    // word.
    while (scope.sleep(between_looks) && state_.lock()->generation == generation) {
        const std::string_view why = !parts_.may_talk() || !parts_.has_page() ? "game_left"
                                     : !parts_.is_key_down(key)               ? "released"
                                     : scope.clock().now() >= ends_at         ? "hold_timeout"
                                                                              : "";
        if (!why.empty()) return finish(why, scope.clock().unix_ms_u64(), generation);
    }
}

std::optional<std::uint64_t> PushToTalk::accept(bool may_be_tap) {
    const std::uint64_t now = parts_.tasks.clock().unix_ms_u64();
    // The lock is held until the page has been told, so that changes are told in the order of
    // their generations.
    const auto state = state_.lock();
    // Pressing again during a hold changes nothing, and the first start time stays.
    if (state->down) return {};
    *state = {.generation = state->generation + 1,
              .down = true,
              .started_at_ms = now,
              .tap_until_ms = may_be_tap ? now + tap_within_ms : 0,
              .reason = "pressed"};
    parts_.tell_page(state->to_json());
    return state->generation;
}

void PushToTalk::finish(std::string_view reason, std::uint64_t now, std::optional<std::uint64_t> generation) {
    const auto state = state_.lock();
    // The watcher names its generation so that it can't end a later hold: if 1 was released as 2
    // and pressed again as 3, the watcher of 1 does nothing.
    if (!state->down || (generation && generation != state->generation)) return;
    ++state->generation;
    state->down = false;
    state->ended_at_ms = now;
    // The time for a tap runs from acceptance, not from the key going down. Accepted at 1000, a
    // release at 1299 is a "tap", and one at 1300 is "released".
    state->reason = reason == "released" && now < state->tap_until_ms ? "tap" : reason;
    parts_.tell_page(state->to_json());
}

}
