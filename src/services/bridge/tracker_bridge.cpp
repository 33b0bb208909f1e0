/*
 * Runs the window tracker for the whole process and passes its events on. init_tracker_bridge
 * starts one tracker with the profile of the current phase; each event then goes through
 * handle_tracker_event, which keeps the latest window in the bridge state and tells the pages, and
 * after that to the watch of the game's process. A guarded pointer lets retarget_tracker and
 * request_tracker_refresh reach the tracker without a context.
 */
#include "services/bridge/tracker_bridge.hpp"
#include "base/core/log.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/game_window.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/tracker_bridge/diagnostics.hpp"

namespace tarnivel::bridge {

namespace {

constexpr log::Target target{"tarnivel_app_lib::tracker_bridge"};

// The one tracker of this process, for those who only know the phase.
Guarded<Tracker*>& running_tracker() {
    // Doesn't own the tracker. Callers keep the lock during their call, so that the tracker can't
    // be destroyed under them.
    static Guarded<Tracker*> tracker;
    return tracker;
}

// One managed object.
class TrackerBridge {
public:
    explicit TrackerBridge(const ServiceContext& context) : context_(context), process_(context.bridge) {}
    ~TrackerBridge() {
        // Runs before the members are destroyed, and waits for a call that still holds the lock. A
        // bridge whose start failed has no tracker and leaves the pointer alone.
        if (tracker_) *running_tracker().lock() = nullptr;
    }

    Result<> start() {
        // The event is handled first, so the latest window is stored by the time the process watch
        // hears of a change.
        const auto hear = [this](const NativeEvent& event) {
            handle_tracker_event(context_, event);
            process_.window_changed();
        };
        tracker_ =
            TRY(in("Tracker::start",
                   Tracker::start(context_.tasks, hear, tracker_profile(current_raw_gameflow_phase(context_.bridge)))));
        *running_tracker().lock() = tracker_.get();
        // Reached only with a running tracker; when its start fails, neither the pointer is set
        // nor this task started.
        context_.tasks.start("game-process-diagnostic", [this](Scope& scope) { process_.run(scope); });
        return {};
    }

private:
    ServiceContext context_;
    GameProcessWatch process_;
    std::unique_ptr<Tracker> tracker_;
};

bool tells_of_the_target(std::string_view kind) {
    return kind == "target-found" || kind == "target-focus-changed" || kind == "target-bounds-changed";
}

}

Result<> init_tracker_bridge(const ServiceContext& context) {
    auto& managed = context.application.managed();
    // The bridge is managed only after a successful start, so after a failure a later call tries
    // again.
    if (managed.find<TrackerBridge>()) return {};
    auto bridge = std::make_shared<TrackerBridge>(context);
    TRY(bridge->start());
    managed.manage(std::move(bridge));
    log::info(target, "overlay-tracker started");
    return {};
}

// Process names are given with and without ".exe". Every phase that isn't playing gets the
// client's profile.
TargetProfile tracker_profile(GamePhase phase) {
    if (is_playing(phase))
        return {.kinds = {"game"},
                .process_names = {"League of Legends.exe", "League of Legends"},
                .require_process_match = true};
    return {.kinds = {"client", "title_match"},
            .process_names = {"LeagueClientUx.exe", "LeagueClientUx", "LeagueClientUxRender.exe",
                              "LeagueClientUxRender", "LeagueClient.exe", "LeagueClient", "RiotClientUx.exe",
                              "RiotClientUx", "Riot Client.exe", "Riot Client"},
            .require_process_match = true};
}

Result<> retarget_tracker(GamePhase phase) {
    const auto tracker = running_tracker().lock();
    // No tracker is no error here, because a later start reads the current phase by itself. A
    // refresh has nothing to fall back on and fails.
    if (!*tracker) return {};
    return (*tracker)->update_tracker_profile(tracker_profile(phase));
}

Result<> request_tracker_refresh(std::string reason) {
    const auto tracker = running_tracker().lock();
    if (!*tracker) return fail("no_tracker");
    return (*tracker)->request_tracker_refresh(std::move(reason));
}

void handle_tracker_event(const ServiceContext& context, const NativeEvent& event) {
    BridgeState& state = context.bridge;
    const auto previous = GameWindowSummary::of(event.previous_target), current = GameWindowSummary::of(event.target);
    // Windows of other processes have an empty summary, so a change from one client window to
    // another isn't recorded, while one from the client to the game is.
    if (previous != current)
        record_game_window_process_event(Json::object({{"kind", event.kind},
                                                       {"phase", game_phase_label(current_gameflow_phase(state))},
                                                       {"previous", summary_json(previous)},
                                                       {"current", summary_json(current)}}),
                                         state.clock());

    if (event.kind == "target-lost") {
        log::info(target, "tracker_bridge: target lost");
        state.area<TrackedWindow>().lock()->latest.reset();
    } else if (tells_of_the_target(event.kind) && event.target) {
        log::debug(target, "tracker_bridge: target update",
                   {{"event", event.kind}, {"window", event.target->to_json()}});
        // An event of these kinds without a window leaves the latest one in place; only
        // "target-lost" clears it.
        state.area<TrackedWindow>().lock()->latest = event.target;
    } else if (event.kind == "native-fatal") {
        log::warn(target, "tracker_bridge: native fatal", {{"code", event.fatal_code}, {"detail", event.fatal_detail}});
    }
    // Pages get every event, including the kinds that change nothing above.
    emit_to_all(context.application, "overlay-target-changed", event.to_json());
}

}
