/*
 * Builds the parts of voice input and answers requests about the key that is held to speak. The
 * constructor hands the parts callbacks into one another: listening checks and loads the model
 * through them, and prewarming asks the game for leave before it prepares speech. What the game
 * must know of phase, windows and sign-in is looked up at each call. A key request reads the
 * stored shortcut, checks the change against it, saves, and then tells the windows.
 */
#include "services/voice/voice_input.hpp"
#include "base/core/json_fields.hpp"
#include "platform/system/runtime_env.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/settings/setting_readers.hpp"
#include "services/settings/shortcut_settings.hpp"
#include "services/voice/push_to_talk.hpp"

namespace tarnivel::voice {

namespace {

// Runs while input is still being built. That works because turns, listening, source and ports are
// declared before game and so exist already. The callbacks keep references, so input and the
// application must outlive the game.
GameVoice::Parts game_parts(const bridge::ServiceContext& context, VoiceInput& input) {
    Application& application = context.application;
    return {
        .turns = input.turns,
        .listening = input.listening,
        .source = input.source,
        .ports = input.ports,
        .phase = [&state = context.bridge] { return bridge::current_gameflow_phase(state); },
        .has_overlay = [&application] { return application.window("overlay-main").has_value(); },
        .is_signed_in = [&settings = context.settings] { return settings::is_runtime_authenticated(settings); },
        .check_local_speech = [&input](std::string_view language) { return input.speech.check_local_speech(language); },
        .release_key =
            [&managed = application.managed()](std::string_view reason) {
                // Looked up at each release; where no PushToTalk is managed, nothing happens.
                if (auto* const key = managed.find<PushToTalk>()) key->release(reason);
            },
        .tell_companion = std::bind_front(bridge::emit_if_open, std::ref(application), "companion-pet",
                                          "companion-voice-input-recheck")};
}

}

// Members are made in the order of their declaration, not of this list: source and ports come
// first because later parts use them. Several callbacks capture this, so the object has to stay
// where it was built.
VoiceInput::VoiceInput(const bridge::ServiceContext& context, const VoicePorts& voice_ports)
    : ports(voice_ports),
      model(app_data_dir().value_or(""), PublishedFile(speech_models()["voice_activity"])),
      speech(app_data_dir().value_or(""), asr_file_manifest(speech_models()), context.bridge.clock()),
      turns(source, context.tasks),
      listening({.source = source,
                 .clock = context.bridge.clock(),
                 .check_model = [this] { return model.verify(); },
                 .make_detector = [this] { return make_speech_detector(model.path()); }}),
      game(game_parts(context, *this)),
      prewarm({.is_allowed = [this] { return game.asr_prewarm_allowed(); },
               .words_to_expect = ports.words_to_expect,
               .load = [this](const std::string& hot_words,
                              const std::string& language) { return speech.prepare(hot_words, language); },
               .clock = context.bridge.clock()}) {}

Result<Json> push_to_talk_key_request(const bridge::ServiceContext& context, std::string_view window,
                                      const Json& payload) {
    constexpr std::string_view action = "companionVoicePushToTalk";
    if (!one_of(window, {"overlay-main", "main"})) return fail("voice_surface_unavailable");
    const Json shortcuts = settings::read_shortcut_settings(context.settings);
    const std::string current(shortcuts[action].as_text().value_or("V"));
    const Json* const combo = payload.find("combo");
    if (!combo) return Json::object({{"combo", current}});
    if (!one_of(*combo, {"", "V", "Ctrl+Alt+V", "F8"})) return fail("invalid_voice_key");
    // Guards against two pages changing the key at once. If both show V and one saves F8, the
    // other's request still expects V and fails here. A payload without a text in this field fails
    // likewise.
    if (payload["expectedCombo"].as_text() != current) return fail("voice_key_changed");
    auto& settings = context.application.managed().get<settings::ShortcutSettings>();
    // TRY leaves before the event goes out when saving fails, so windows hear of saved shortcuts
    // only.
    bridge::emit_to_all(context.application, "shortcuts-updated",
                        TRY(settings.save_shortcut_settings(Json::object({{action, *combo}}))));
    return Json::object({{"combo", *combo}});
}

}
