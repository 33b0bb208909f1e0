/*
 * Passes what the coach wants kept on to the recording runtime, if the application has one. Every
 * function looks it up anew through recording_of() and holds no state of its own. Without a
 * runtime the keep functions do nothing, and the two that return a Result differ: one gives null,
 * the other an error.
 */
#include "coach/context/match_record.hpp"
#include "platform/web_view/application.hpp"
#include "services/recording/moments/moments_command.hpp"
#include "services/recording/moments/reminder_capture.hpp"
#include "services/recording/recording.hpp"

namespace tarnivel::coach {

namespace {
// Null when the application manages no such runtime, so each caller checks before it uses the
// pointer.
recording::RecordingRuntime* recording_of(const bridge::ServiceContext& context) {
    return context.application.managed().find<recording::RecordingRuntime>();
}
}

void keep_decision_event(const bridge::ServiceContext& context, Json event) {
    if (auto* recording = recording_of(context)) recording->append_runtime_decision_event(std::move(event));
}

void keep_coach_note(const bridge::ServiceContext& context, Json note) {
    if (auto* recording = recording_of(context)) recording->record_coach_note(std::move(note));
}

void keep_review_reminder_start(const bridge::ServiceContext& context, std::int64_t game_id, Json record) {
    if (auto* recording = recording_of(context)) recording->record_review_reminder_start(game_id, std::move(record));
}

bool keep_reminder_delivery(const bridge::ServiceContext& context, std::string_view game_key, const Json& reminder) {
    auto* recording = recording_of(context);
    // Without a runtime the right side isn't evaluated and the answer is false, the same as when
    // the runtime itself declines.
    return recording && recording->record_live_reminder_delivery(game_key, reminder);
}

void keep_reminder_rule(const bridge::ServiceContext& context, std::int64_t game_id, const Json& notice,
                        const Json& rule) {
    if (auto* recording = recording_of(context)) recording->record_live_reminder_moment(game_id, notice, rule);
}

Result<Json> capture_reminder(const bridge::ServiceContext& context, std::string_view window, const Json& payload,
                              const Scope& scope) {
    auto* recording = recording_of(context);
    // No recording is a success with a null document here, so a page has no error to handle.
    return recording ? recording::handle_reminder_capture(recording->recorder(), window, payload, scope) : Json();
}

Result<Json> use_reminder_moments(const bridge::ServiceContext& context, const Json& payload, const Scope& scope) {
    auto* recording = recording_of(context);
    // Unlike capture_reminder(), this reports the missing recording as an error that the caller
    // can tell from an empty answer.
    if (!recording) return fail("moments_unavailable");
    return recording::moments_command(recording->recorder(), payload, scope);
}

}
