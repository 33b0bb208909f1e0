/*
 * Turns a click on the scoreboard into a change of the shared Flash timers, as long as the
 * reminder is switched on, and gives the scoreboard the match that those timers know.
 */
#include "coach/voice/flash/scoreboard_flash.hpp"
#include "base/core/log.hpp"
#include "coach/voice/flash/flash_operations.hpp"
#include "coach/voice/flash/flash_timers.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::coach_voice"};

}

ScoreboardFlash::Match ScoreboardFlash::match() const {
    // One lock covers both reads, so told and roster belong to the same moment.
    const auto state = flash_timer_state().lock();
    return {state->told, state->roster};
}

void ScoreboardFlash::handle_scoreboard_click_flash(const overlays::FlashReport& report) {
    if (!flash_reminder_enabled(context_.settings)) return;
    const Json answer = change_flash_timers(context_, windows_, [&](const FlashReporter& reporter) {
        return reporter.record_flash_report(report.role, report.champion, report.click);
    });
    if (answer["handled"].as_bool() == true)
        log::info(target, "scoreboard click flash update", {{"recorded", answer["recorded"]}});
    else
        log::debug(target, "scoreboard click flash ignored");
}

}
