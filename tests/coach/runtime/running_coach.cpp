/*
 * Sets up a coach in the middle of a signed-in classic match, with game 7 in progress on map 11,
 * and collects what it tells the windows. Work runs as tasks and as queued jobs; news() waits for
 * both and hands over the messages gathered since the last call.
 */
#include "coach/runtime/running_coach.hpp"
#include <stdexcept>
#include "coach/reminders/library/reminder_runtime.hpp"
#include "coach/runtime/reminder_rules_change.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/ws_messages.hpp"
#include "support/patience.hpp"

namespace tarnivel::coach {

static Json with_sign_in(Json document) {
    document.set("authSession", Json::object({{"token", "t"}}));
    return document;
}

RunningCoach::RunningCoach(std::string_view settings_document)
    : settings(folder.path() / "settings.json", settings::SettingsDocument(with_sign_in(parsed(settings_document)))),
      snapshot(parsed(R"({"gameData": {"mapNumber": 11, "gameMode": "CLASSIC", "gameTime": 600}})")) {
    // Lets code that is given only `services` reach this coach's live state when rules change.
    application.managed().manage(
        std::make_shared<ReminderRuntime>([this](const Json& rules) { change_reminder_rules(services, live, rules); }));
    application.managed().manage(std::make_shared<bridge::AllWindowEventTap>(
        bridge::AllWindowEventTap{[this](std::string_view channel, const Json& first) {
            told_.lock()->push_back(fmt::format("{} {}", channel, first.to_text()));
        }}));
    const auto inner = bridge.inner.lock();
    inner->raw_gameflow_phase = "InProgress";
    inner->gameflow_session = parsed(R"({"gameData": {"gameId": 7}})");
    inner->map_id = 11;
    inner->game_mode = "CLASSIC";
}

std::vector<std::string> RunningCoach::news() {
    finish_tasks();
    // This job queues up behind those already there, so when it runs they have had their turn and
    // their messages are in told_.
    Signal reached;
    jobs_.add([&](const Scope&) { reached.raise(); });
    if (!reached.wait(Scope().within(test::patience))) throw std::runtime_error("the coach's jobs don't end");
    return std::exchange(*told_.lock(), {});
}

void RunningCoach::finish_tasks() {
    // The limit is set once, so all the tasks share one span of patience.
    for (const Scope limit = Scope().within(test::patience); !tasks_.running().empty(); std::this_thread::yield())
        if (!limit.check()) throw std::runtime_error("a task doesn't end");
}

void RunningCoach::finish() {
    job_tasks_.stop_all();  // the jobs end before their queue
    tasks_.stop_all();
}

}
