/*
 * Transcribes recorded speech on this computer, and reports on and installs what that needs. Calls
 * from the overlay belong to a turn in the game, all others to a turn of the companion. Both paths
 * check the turn before the slow transcription; the game path and the main window check again
 * after it, so that words which come too late are refused.
 */
#include "commands/companion/companion_voice.hpp"
#include "platform/net/http.hpp"
#include "services/voice/transcription.hpp"

namespace tarnivel::commands {

namespace {

voice::SpeechToRead speech_of(CommandCall& call, std::string language) {
    // A missing or unusable duration is passed on as 0.
    return {.speech = {.audio_base64 = std::string(call.text("audioBase64")),
                       .duration_ms = call["durationMs"].as_u64().value_or(0)},
            .language = std::move(language)};
}

Result<Json> transcribe_companion_turn(CommandCall& call, const CompanionRecord& record) {
    const std::string language = TRY(voice::speech_language(call["language"]));
    voice::VoiceInput& input = voice_input(call);
    const bool is_main = call.window.label() == "main";
    // Only the main window is bound to being outside a game; other pages of the companion skip
    // this check and the ones after the transcription.
    if (is_main) TRY(input.game.check_outside_game());
    const std::string turn = voice::voice_id(call.text("turnId"));
    if (turn.empty()) return fail(voice::voice_text("turn_without_id"));
    const AudioIngress before = record.read();
    // The turn must be the record's own and already past recording. With turn "a" on record, a
    // call for "b" ends here before any speech is read.
    if (before.voice_turn_id != turn || before.capture_phase != AudioIngress::Phase::transcribing)
        return fail(voice::voice_text("turn_over"));
    Json result = TRY(input.speech.transcribe_local_speech(call.scope, speech_of(call, language)));
    if (is_main) {
        // A game may have begun, or the turn ended, while the speech was being read. The record is
        // read anew, because the copy from before can't show that.
        TRY(input.game.check_outside_game());
        if (!record.read().awaits_transcription(turn)) return fail(voice::voice_text("turn_over"));
    }
    return result;
}

// What was said is of use only to the turn that it was said in.
Result<Json> transcribe_game_turn(CommandCall& call) {
    const std::string language = TRY(voice::speech_language(call["language"]));
    voice::VoiceInput& input = voice_input(call);
    const std::string_view turn = call.text("turnId");
    // Game voice input has to be acquired before the recorded turn is looked at; a failure of
    // either ends the call before the speech is decoded.
    TRY(input.game.acquire_game_voice_input());
    TRY(input.game.check_recorded_turn(turn));
    voice::SpeechToRead speech = speech_of(call, language);
    // Only game turns give the recognizer words to expect.
    speech.words_to_expect = input.ports.words_to_expect();
    Json result = TRY(input.speech.transcribe_local_speech(call.scope, speech));
    // The same check as before: a turn replaced during the transcription gets an error instead of
    // its text.
    TRY(input.game.check_recorded_turn(turn));
    return result;
}

}

void add_local_speech_commands(CommandRegistry& registry, const bridge::ServiceContext& context) {
    registry.add("companion_local_asr_get_status", [](CommandCall& call) -> Result<Json> {
        voice::VoiceInput& input = voice_input(call);
        TRY(input.game.check_voice_surface(call.window.label()));
        return input.speech.local_asr_status(TRY(voice::speech_language(call["language"])));
    });
    registry.add("companion_local_asr_install", [](CommandCall& call) -> Result<Json> {
        voice::VoiceInput& input = voice_input(call);
        // The window is checked first, so a page without the right to voice learns nothing and
        // starts no download.
        TRY(input.game.check_voice_surface(call.window.label()));
        const std::string language = TRY(voice::speech_language(call["language"]));
        return input.speech.install(call.scope, call.application.managed().get<HttpClient>(), language);
    });
    registry.add("companion_local_asr_transcribe",
                 [record = CompanionRecord(context.bridge)](CommandCall& call) -> Result<Json> {
                     return is_overlay(call) ? transcribe_game_turn(call) : transcribe_companion_turn(call, record);
                 });
}

}
