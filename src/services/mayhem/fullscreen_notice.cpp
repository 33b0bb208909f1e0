#include "services/mayhem/fullscreen_notice.hpp"
#include "base/core/log.hpp"
#include "services/bridge/gameflow.hpp"

namespace tarnivel::mayhem {

namespace {

constexpr std::string_view setting = "mayhemExclusiveFullscreenNotice";
std::mutex one_change_at_a_time;

}

void release_fullscreen_notice(const bridge::ServiceContext& context, const lcu::PhaseReport& report) {
    if (!report.changed || !bridge::is_game_running_phase(report.phase)) return;
    const std::lock_guard lock(one_change_at_a_time);
    const auto stored = context.settings.read_setting_value(setting);
    if (!(*stored)["blockedAtMs"].as_u64() ||
        !lcu::ends_fullscreen_notice({report.old_phase, report.phase}, (*stored)["gameId"].as_i64(),
                                     bridge::current_game_id(context.bridge)))
        return;
    Json record = *stored;
    record.erase("blockedAtMs");
    record.erase("gameId");
    if (auto saved = context.settings.store_setting_value(setting, std::move(record)); !saved)
        log::warn({"tarnivel_app_lib::mayhem"}, "fullscreen notice was not saved", {{"err", saved.error().text()}});
}

}
