/*
 * Reports to pages whether there is a microphone, and on the voice activity model that listening
 * needs. A check from the companion's side goes into its record, and the answer is built from that
 * record; a check from the overlay only looks at the devices. Commands that check the calling
 * window do so before anything else. A recheck also sends its outcome to the pet's window.
 */
#include "base/core/json_fields.hpp"
#include "commands/companion/companion_voice.hpp"
#include "platform/net/http.hpp"
#include "services/bridge/bridge.hpp"
#include "services/lcu/build_plan.hpp"

namespace tarnivel::commands {

namespace {

constexpr std::string_view preflight_schema = "tarnivel_companion_audio_preflight_v1";

// For a match: the companion's record stays as it is.
Json check_microphone(const CommandCall& call, const CompanionRecord& record) {
    const auto devices = voice::read_voice_input_devices(voice_input(call).source);
    const bool is_there = !devices.devices.empty();
    // Built from the device list alone: with one device or more the code is 0 and an attempt is
    // allowed, with none it is 3. Nothing was opened, so "captureReady" is false either way.
    return Json::object({{"schemaVersion", preflight_schema},
                         {"status", is_there ? "device_available" : "no_input_device"},
                         {"compatibilityCode", is_there ? 0 : 3},
                         {"canAttemptCapture", is_there},
                         {"captureReady", false},
                         {"message", devices.error.empty() ? Json() : Json(devices.error)},
                         {"checkedAtMs", record.clock().unix_ms_u64()}});
}

Json record_microphone_check(const CommandCall& call, const CompanionRecord& record) {
    // Devices are listed before the record is changed, which keeps the slow look at the hardware
    // out of the store's change.
    const auto devices = voice::read_voice_input_devices(voice_input(call).source);
    const bool is_there = !devices.devices.empty();
    record.change("voice_input_preflight",
                  [&](AudioIngress& audio, auto why) { audio.observe_microphones(is_there, devices.error, why); });
    // Read back after the change, since status, code, reason and time are what the record made of
    // the observation. "canAttemptCapture" alone still comes straight from the device list.
    const AudioIngress audio = record.read();
    return Json::object({{"schemaVersion", preflight_schema},
                         {"status", audio.preflight_name()},
                         {"compatibilityCode", audio.compatibility_code()},
                         {"canAttemptCapture", is_there},
                         {"captureReady", audio.preflight == AudioIngress::Preflight::ready},
                         {"message", audio.preflight_reason},
                         {"checkedAtMs", audio.preflight_checked_at_ms},
                         {"snapshot", record.snapshot()}});
}

Result<Json> recheck_microphone(const CommandCall& call, const CompanionRecord& record) {
    const Json check = record_microphone_check(call, record);
    Json notice = Json::object({{"schemaVersion", "tarnivel_companion_voice_input_recheck_v1"}});
    // The pet's window gets these three fields, without the message and the snapshot; the caller
    // gets the whole check.
    for (const char* key : {"status", "canAttemptCapture", "checkedAtMs"}) notice.set(key, check[key]);
    // By now the record has changed, and it stays changed when the notice can't be delivered and
    // the caller gets an error.
    if (!bridge::send_event(call.application, "companion-pet", "companion-voice-input-recheck", notice))
        return fail(voice::voice_text("recheck_not_delivered"));
    return Json::object({{"success", true}, {"preflight", check}});
}

}

void add_microphone_commands(CommandRegistry& registry, const bridge::ServiceContext& context) {
    const CompanionRecord record(context.bridge);
    // The record is captured by value, but it holds references to the store and the clock, and the
    // settings are captured by reference: all of them must outlive the registry.
    registry.add(
        "companion_voice_input_preflight", [record, &settings = context.settings](CommandCall& call) -> Result<Json> {
            TRY(voice_input(call).game.check_voice_surface(call.window.label()));
            Json check = is_overlay(call) ? check_microphone(call, record) : record_microphone_check(call, record);
            // The message is replaced in place and only when it is text; a null one, as with no
            // error, stays null.
            if (Json& message = check.member("message"); message.is_text())
                message = voice_preflight_message(text_of(message), lcu::is_english_client_locale(settings));
            return check;
        });
    registry.add("companion_voice_input_recheck",
                 [record](CommandCall& call) { return recheck_microphone(call, record); });
    registry.add("companion_voice_input_device_catalog", [](CommandCall& call) -> Result<Json> {
        TRY(voice_input(call).game.check_voice_surface(call.window.label()));
        return voice::read_voice_input_devices(voice_input(call).source).to_json();
    });
    registry.add("companion_voice_activity_get_status", [](CommandCall& call) -> Result<Json> {
        TRY(voice_input(call).game.check_voice_surface(call.window.label()));
        return voice_input(call).listening.voice_activity_status();
    });
    registry.add("companion_voice_activity_install", [](CommandCall& call) -> Result<Json> {
        voice::VoiceInput& input = voice_input(call);
        TRY(input.game.check_voice_surface(call.window.label()));
        // Waits for the installation, so the status in the answer already counts the new model.
        // When it fails, the page gets the error and no status.
        TRY(input.model.install(call.scope, call.application.managed().get<HttpClient>()));
        return input.listening.voice_activity_status();
    });
}

}
