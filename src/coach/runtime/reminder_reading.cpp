#include "coach/runtime/reminder_reading.hpp"
#include "base/core/json_fields.hpp"
#include "coach/reminders/authoring/reminder_voice.hpp"
#include "services/backend/service.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::coach {

Result<Json> read_reminder_sentence(const CoachServices& services, const VoiceCall& call) {
    auto question = reminder_parse_question(call.context, text_of(call.payload["ticket"]));
    if (!question) return fail("reminder_parse_expired");
    question->set("multiResultEnabled", call.is_from_main() && settings::reminder_multi_enabled(call.context.settings));
    return services.backend.ask(call.scope, {.endpoint = backend::endpoint::reminder_parse,
                                             .body = *std::move(question),
                                             .limit = 15s,
                                             .tells_language = true,
                                             .insists = true});
}

}
