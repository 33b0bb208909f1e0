/*
 * Passes what the pages say about the microphone on to the voice services, which live among the
 * application's managed objects. Each call checks its payload first and changes nothing when that
 * is wrong; no state is kept here.
 */
#include "coach/voice/microphone_operations.hpp"
#include "base/core/text.hpp"
#include "platform/web_view/application.hpp"
#include "services/voice/push_to_talk.hpp"
#include "services/voice/voice_input.hpp"

namespace tarnivel::coach {

Result<Json> take_input_owner(const VoiceCall& call) {
    const auto is_mounted = call.payload["mounted"].as_bool();
    // A missing `mounted` is refused, not read as false.
    if (!is_mounted) return fail("invalid_input_owner");
    call.context.application.managed().get<voice::VoiceInput>().game.resync_game_voice(*is_mounted);
    return Json::object({{"ok", true}});
}

Result<Json> handle_input_prewarm(const VoiceCall& call) {
    const auto is_on = call.payload["enabled"].as_bool();
    if (!is_on) return fail("invalid_input_prewarm");
    // Without a language as text it is "auto"; given as text it must be "zh" or "en".
    const std::string language(call.payload["language"].as_text().value_or("auto"));
    if (call.payload["language"].is_text() && !one_of(language, {"zh", "en"}))
        return fail("invalid_input_prewarm_language");
    voice::AsrPrewarm& prewarm = call.context.application.managed().get<voice::VoiceInput>().prewarm;
    // Switching off clears the language. The schedule is called in both cases, after the language
    // is set, so that it works from the new one.
    prewarm.set_language(*is_on ? std::optional(language) : std::nullopt);
    prewarm.schedule_asr_prewarm();
    return Json::object({{"accepted", true}});
}

Result<Json> run_ptt_key_operation(const VoiceCall& call) {
    return voice::push_to_talk_key_request(call.context, call.window, call.payload);
}

Result<Json> read_ptt_state(const VoiceCall& call) {
    const auto* const key = call.context.application.managed().find<voice::PushToTalk>();
    if (!key) return fail("input_unavailable");
    return key->snapshot();
}

}
