/*
 * Routes what windows ask of the voice to the function that serves it. The constructor fills a
 * table from operation name to allowed windows and handler, and owners above may add more with
 * `add`. `coach_voice_control` looks up `op`, checks the asking window and runs the handler with a
 * `VoiceCall` that lives only for that call. A name that isn't in the table goes on to the lease
 * of the voice, which needs a token.
 */
#include "coach/voice/voice_control.hpp"
#include <algorithm>
#include "base/core/failures.hpp"
#include "base/core/json_fields.hpp"
#include "coach/context/match_record.hpp"
#include "coach/speech/copy.hpp"
#include "coach/speech/voice_receipts.hpp"
#include "coach/voice/draft_summary_voice.hpp"
#include "coach/voice/flash/flash_operations.hpp"
#include "coach/voice/input_commands.hpp"
#include "coach/voice/microphone_operations.hpp"
#include "coach/voice/panel_reports.hpp"
#include "coach/voice/postgame_voice.hpp"
#include "coach/voice/reminder_operations.hpp"
#include "coach/voice/voice_lease.hpp"
#include "coach/voice/voice_profile.hpp"
#include "coach/voice/voice_reports.hpp"
#include "coach/voice/voice_samples.hpp"
#include "platform/web_view/application.hpp"
#include "services/companion/window_shell.hpp"
#include "services/overlays/scoreboard/scoreboard_clicks.hpp"

namespace tarnivel::coach {

namespace {

using voice_windows::any, voice_windows::both, voice_windows::overlay;

Result<Json> read_postgame_state(const VoiceCall& call) {
    const auto* postgame = call.context.application.managed().find<PostgameVoice>();
    // The line is offered only if a first claim would find it claimable: `false` is what the lease
    // passes for a claim, `true` for a renewal. Without a postgame voice, or with nothing to
    // claim, the answer is null and not a failure.
    Json line = postgame ? postgame->postgame_voice_snapshot() : Json();
    return postgame && postgame->postgame_voice_claimable(line, false) ? line : Json();
}

Result<Json> capture_shown_reminder(const VoiceCall& call) {
    return capture_reminder(call.context, call.window, call.payload, call.scope);
}

Result<Json> use_moments(const VoiceCall& call) { return use_reminder_moments(call.context, call.payload, call.scope); }

Result<Json> open_companion_input(const VoiceCall& call) {
    companion::open_companion_chat(call.context);
    return Json::object({{"ok", true}});
}

}

VoiceControl::VoiceControl(const bridge::ServiceContext& context, VoiceWindows windows)
    : context_(context), windows_(std::move(windows)) {
    // The window list beside each name is the whole permission check made here; a handler that
    // treats windows differently has to look at `call.window` itself.
    add("receipt", any, take_voice_receipt);
    add("reminder_sound_receipt", overlay, take_reminder_sound_receipt);
    add("pause_report", overlay, take_pause_report);
    add("text_fallback_check", overlay, check_text_fallback);
    add("live_question_attempt_report", overlay, take_live_question_attempt);
    add("enemy_skill_panel_event", overlay, skill_panel_presentation);
    add("quest_panel_event", overlay, quest_panel_interaction);
    add("input_owner", overlay, take_input_owner);
    add("input_prewarm", overlay, handle_input_prewarm);
    add("ptt_key", any, run_ptt_key_operation);
    add("ptt_state", overlay, read_ptt_state);
    add("voice_profile", any, run_voice_profile_operation);
    add("flash_state", any, read_flash_state);
    add("report_flash", any, report_flash);
    // Three names share one handler, which can tell them apart only by `op` in the payload.
    for (const char* op : {"click_flash", "clear_flash", "adjust_flash"}) add(op, overlay, edit_flash_timer);
    // These may also come from the companion's own windows, so the list is wider than `both`.
    for (const char* op :
         {"input_command", "command_state", "input_delivery_result", "mainline_reader_result", "reminders_answer",
          "reminders_command", "reminders_confirm", "reminders_recover", "reminders_template", "reminders_parse_begin",
          "reminders_parse_close", "reminders_parse_preview"})
        add(op, voice_windows::where_he_talks, deliver_input_command);
    add("scoreboard_flash_geometry", overlay,
        [](const VoiceCall& call) -> Result<Json> { return overlays::read_scoreboard_flash_geometry(call.context); });
    add("draft_summary", any, handle_draft_summary_request);
    add("voice_sample", both, run_voice_sample_operation);
    add("alert_history", both,
        [](const VoiceCall& call) -> Result<Json> { return coach_voice_alert_history(call.context); });
    add("warmup", any, [](const VoiceCall& call) -> Result<Json> {
        // A missing locale, or one that isn't text, falls back to Chinese.
        return voice_warmup_texts(call.payload["locale"].as_text().value_or("zh-CN"));
    });
    add("postgame_state", voice_windows::main, read_postgame_state);
    add("reminders_get", both, read_edited_reminders);
    add("reminders_save", both, save_edited_reminders);
    add("reminder_library", both, run_reminder_library);
    add("reminder_moments", voice_windows::main, use_moments);
    add("reminder_capture", overlay, capture_shown_reminder);
    add("open_input", both, open_companion_input);
}

// The name is copied into the map, but the window labels stay views, so callers must pass literals
// or strings that outlive this object. `emplace` doesn't replace an entry: a name added twice
// panics instead of quietly changing who answers it.
void VoiceControl::add(std::string_view op, std::vector<std::string_view> windows, Operation operation) {
    if (!operations_.emplace(op, Entry{std::move(windows), std::move(operation)}).second)
        panic(fmt::format("two operations of the voice are named {}", op));
}

Result<Json> VoiceControl::coach_voice_control(std::string_view window, const Json& payload, const Scope& scope) const {
    constexpr std::size_t longest_token = 200;
    const VoiceCall call{context_, windows_, window, payload, scope};
    if (const auto found = operations_.find(text_of(payload["op"])); found != operations_.end()) {
        const auto& [windows, run] = found->second;
        // The refusal comes before the handler runs, so it has no effects. `click_flash` from
        // `main`, for example, fails here because its list holds only `overlay-main`.
        if (!windows.empty() && std::ranges::find(windows, window) == windows.end())
            return fail("voice_surface_unavailable");
        return run(call);
    }
    // Every other name is taken for an action of the lease.
    const std::string_view token = text_of(payload["token"]);
    // Counted in bytes: a token of 200 passes, one of 201 fails. The check covers lease actions
    // only; operations in the table are run without it.
    if (token.empty() || token.size() > longest_token) return fail("invalid_voice_token");
    return run_voice_lease(call);
}

}
