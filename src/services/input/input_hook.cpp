#include "services/input/input_hook.hpp"
#include "base/core/log.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/game_window.hpp"
#include "services/voice/game_chat.hpp"
#include "services/voice/push_to_talk.hpp"

namespace tarnivel::input {

namespace {

constexpr log::Target target{"tarnivel_app_lib::input_hook"};
constexpr std::int32_t no_keyboard = -2147467259;  // "unspecified error", as support knows it from other systems
constexpr std::uint32_t middle_button = 4, enter = 13, escape = 27;

}

InputHook::InputHook(const bridge::ServiceContext& context, InputFollowers followers)
    : context_(context),
      followers_(std::move(followers)),
      figures_(context.bridge.clock()),
      learning_(context.tasks,
                [this](std::string_view reason) {
                    if (hook_) events_.offer(Reset{reason});
                }),
      keys_({.triggered = [this](const auto& binding) { trigger(binding); },
             .held = [this](const auto& binding, bool down) { hold(binding, down); }}) {}

void InputHook::start() {
    auto hook = KeyHook::open();
    if (!hook) {
        figures_.record_keyboard_hook_install_failed(no_keyboard);
        return log::error(target, "the keyboard can't be followed", {{"error", hook.error().text()}});
    }
    hook_ = *std::move(hook);
    figures_.record_keyboard_hook_installed();
    talk_ = std::make_shared<voice::PushToTalk>(
        voice::PushToTalk::parts_of(context_, [hook = hook_](std::uint32_t key) { return hook->is_down(key); }));
    context_.application.managed().manage(talk_);
    room_talk_ = std::make_shared<voice::PushToTalk>(voice::PushToTalk::Parts{
        .tasks = context_.tasks,
        .is_key_down = [hook = hook_](std::uint32_t key) { return hook->is_down(key); },
        .may_talk =
            [this] {
                return followers_.has_voice_room() && bridge::game_process_in_front(context_.bridge) != 0 &&
                       !voice::is_game_chat_open(context_.bridge);
            },
        .writes_in_chat = [this] { return voice::is_game_chat_open(context_.bridge); },
        .has_page = [] { return true; },
        .tell_page = followers_.voice_room_hold});
    reload_shortcut_bindings();
    context_.tasks.start("input-hook-dispatch", [this](const Scope& scope) {
        while (auto event = events_.pop(scope)) std::visit([this](auto& what) { handle(what); }, *event);
    });
    context_.tasks.start("input-hook", [this](const Scope& scope) {
        if (auto served = hook_->serve(scope, [this](const KeyAction& action) { events_.offer(action); }); !served)
            log::warn(target, "the keyboard isn't followed any more", {{"error", served.error().text()}});
        figures_.record_keyboard_hook_thread_stopped();
    });
}

void InputHook::reload_shortcut_bindings() {
    if (!hook_) return;
    auto bindings = settings::load_effective_shortcut_bindings(context_.settings);
    log::info(target, "input_hook: shortcut bindings reloaded", {{"count", bindings.size()}});
    events_.offer(std::move(bindings));
}

void InputHook::handle(Bindings& bindings) {
    keys_.install_shortcut_bindings(std::move(bindings));
    handle(Reset{"shortcut_bindings_replaced"});
}

void InputHook::handle(const Reset& reset) {
    talk_->release("reset");
    room_talk_->release("reset");
    followers_.reset();
    keys_.forget_pending();
    hold_scoreboard(false);
    log::debug(target, "input_hook: shortcut state reset", {{"reason", reset.reason}});
}

void InputHook::handle(const KeyAction& action) {
    const TimePoint begun = context_.bridge.clock().now();
    route(action);
    figures_.record_routing_latency(context_.bridge.clock().now() - begun);
}

void InputHook::route(const KeyAction& action) {
    if (action.wheel != 0) return followers_.wheel(action.wheel);
    if (const auto session = learning_.session()) {
        keys_.only_watch(action);
        return tell_learning_page(*session, action);
    }
    if (action.is_press) press(action.key);
    keys_.follow(action);
    if (action.key == middle_button) action.is_press ? followers_.middle_press() : followers_.middle_release();
}

void InputHook::press(std::uint32_t key) {
    const std::uint8_t modifiers = keys_.modifiers();
    if ((key == enter || key == escape) && voice::track_game_chat_key(context_.bridge, key, modifiers))
        room_talk_->release("writes");  // who writes has stopped speaking
    if ((key == escape || key == 'B' || key == 'P') && modifiers == 0) followers_.plain_key(key);
}

void InputHook::trigger(const settings::ShortcutBinding& binding) {
    if (const auto action = followers_.actions.find(binding.action); action != followers_.actions.end())
        return action->second();
    if (const std::string_view name = front_end_name(binding.action); !name.empty())
        bridge::emit_to_all(context_.application, "shortcut-triggered", name);
}

void InputHook::hold(const settings::ShortcutBinding& binding, bool down) {
    if (binding.action == "companionVoicePushToTalk")
        down ? talk_->press(binding.parsed) : talk_->release("released");
    else if (binding.action == "voiceRoomPushToTalk")
        down ? room_talk_->press(binding.parsed) : room_talk_->release("released");
    else
        hold_scoreboard(down);
}

void InputHook::hold_scoreboard(bool held) {
    followers_.scoreboard_key(held);
    bridge::emit_to_all(context_.application, "shortcut-hold-changed",
                        Json::object({{"id", "tabHold"}, {"down", held}}));
}

void InputHook::tell_learning_page(std::string_view session, const KeyAction& action) {
    const auto told = bridge::send_event(context_.application, "main", "shortcut-learning-key-event",
                                         Json::object({{"schemaVersion", "tarnivel_shortcut_learning_key_event_v1"},
                                                       {"sessionId", session},
                                                       {"eventType", action.is_press ? "keydown" : "keyup"},
                                                       {"keyCode", action.key}}));
    if (!told) log::debug(target, "input_hook: shortcut learning key relay failed", {{"error", told.error().text()}});
}

}
