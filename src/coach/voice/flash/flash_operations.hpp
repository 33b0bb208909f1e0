#pragma once
#include <functional>
#include "coach/voice/flash/flash_reports.hpp"
#include "coach/voice/voice_call.hpp"

// What windows ask and tell of the enemies' Flash
namespace tarnivel::coach {

Result<Json> read_flash_state(const VoiceCall& call);
Result<Json> report_flash(const VoiceCall& call);      // by a line
Result<Json> edit_flash_timer(const VoiceCall& call);  // "click_flash", "clear_flash" and "adjust_flash"

bool flash_reminder_enabled(const settings::Settings& settings);  // else nothing new is counted

// The answer of a report or change; when it is handled, all windows hear of the timers.
Json change_flash_timers(const bridge::ServiceContext& context, const VoiceWindows& windows,
                         const std::function<Json(const FlashReporter& reporter)>& change);

}
