/*
 * Answers what windows ask about the Flash timers. Reports and edits check the settings first and
 * then go through change_flash_timers, which runs the change and takes a snapshot under one lock
 * and tells all windows after letting go of it. A request that is turned away by those checks gets
 * handled and recorded both false, and nobody is told.
 */
#include "coach/voice/flash/flash_operations.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "coach/voice/flash/flash_timers.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/build_plan.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::coach_voice::flash"};

Json not_taken() { return Json::object({{"handled", false}, {"recorded", false}}); }

Json edit(const FlashReporter& reporter, const Json& request) {
    constexpr std::uint64_t longest_ago = 240;
    constexpr std::int64_t most = 60;
    const std::string_view op = text_of(request["op"]), role = text_of(request["role"]),
                           champion = text_of(request["champion"]);
    // Whatever isn't one of the two ops named here is taken as an adjustment. Without
    // elapsedSeconds the click counts as made just now, and 300 is cut to 240.
    if (op == "click_flash")
        return reporter.record_flash_click(role, champion,
                                           std::min(request["elapsedSeconds"].as_u64().value_or(0), longest_ago));
    if (op == "clear_flash") return reporter.state.clear_flash_timer(role, champion, reporter.now_ms);
    // One request moves a timer by a minute at most: 90 becomes 60, -90 becomes -60, and a missing
    // value 0.
    const std::int64_t seconds = std::clamp(request["deltaSeconds"].as_i64().value_or(0), -most, most);
    return reporter.state.adjust_flash_timer(role, champion, seconds, reporter.now_ms);
}

}

bool flash_reminder_enabled(const settings::Settings& settings) {
    return settings::system_reminder_enabled(settings, "flash");
}

Json change_flash_timers(const bridge::ServiceContext& context, const VoiceWindows& windows,
                         const std::function<Json(const FlashReporter& reporter)>& change) {
    // Read once, so that the change and the snapshot rest on the same moment.
    const std::uint64_t now_ms = context.bridge.clock().unix_ms_u64();
    const bool in_english = lcu::is_english_client_locale(context.settings);
    Json answer, timers;
    {
        const auto state = flash_timer_state().lock();
        // The reporter refers to the locked state, so `change` mustn't keep it beyond the call.
        answer = change({*state, now_ms, in_english});
        // A refusal with a message is handled too, so the windows get a snapshot even though no
        // timer was started.
        if (answer["handled"].as_bool() != true) return answer;
        timers = state->flash_timer_snapshot(now_ms);
    }
    windows.tell_all("coach-flash-timers-update", timers);
    return answer;
}

Result<Json> read_flash_state(const VoiceCall& call) {
    // The lock lasts until the snapshot has been made. Reading works with the reminder switched
    // off as well.
    return flash_timer_state().lock()->flash_timer_snapshot(call.now_ms());
}

Result<Json> report_flash(const VoiceCall& call) {
    if (!flash_reminder_enabled(call.context.settings)) return not_taken();
    Json answer = change_flash_timers(call.context, call.windows, [&](const FlashReporter& reporter) {
        // For a written line no homophones are tried, and if the role stays unclear the player is
        // asked for it.
        return reporter.report_flash_from_text(text_of(call.payload["text"]), FlashReporter::Heard::as_written);
    });
    if (answer["handled"].as_bool() == true)
        log::info(target, "user reported flash timer", {{"recorded", answer["recorded"]}});
    return answer;
}

Result<Json> edit_flash_timer(const VoiceCall& call) {
    // The switch for the reminder bars new timers only; running ones can still be cleared or
    // adjusted. Being signed in and in a match is needed for all ops.
    const bool is_new = text_of(call.payload["op"]) == "click_flash";
    if (!settings::is_runtime_authenticated(call.context.settings) ||
        !is_playing(bridge::current_gameflow_phase(call.context.bridge)) ||
        (is_new && !flash_reminder_enabled(call.context.settings)))
        return not_taken();
    Json answer = change_flash_timers(call.context, call.windows,
                                      [&](const FlashReporter& reporter) { return edit(reporter, call.payload); });
    if (answer["handled"].as_bool() == true) log::info(target, "user updated flash timer from overlay");
    return answer;
}

}
