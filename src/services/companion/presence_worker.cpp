#include "services/companion/presence_worker.hpp"
#include "base/core/numbers.hpp"
#include "services/companion/process_exit_watcher.hpp"

namespace tarnivel::companion {

namespace {

using Milliseconds = std::chrono::milliseconds;

std::uint64_t interval(std::uint64_t wanted, std::uint64_t usual, std::uint64_t least, std::uint64_t most) {
    return wanted == 0 ? usual : std::clamp(wanted, least, most);
}

std::string process_status(std::string_view what, std::string_view name, std::uint32_t id) {
    return fmt::format("{}:{}:{}", what, name, id);
}

}

// From one start to its stop. What it finds counts only as long as no other start or stop has come.
class PresenceWorker::Run {
public:
    Run(PresenceWorker& worker, std::uint64_t generation, const Scope& scope)
        : worker_(worker),
          steps_(worker.steps_),
          generation_(generation),
          scope_(scope),
          signals_(steps_.listen()),
          exits_(scope.clock()),
          next_presence_(now()),
          next_catalog_(now()) {
        const PresenceWorkerState state = worker.state();
        progress_ = state.progress;
        next_watchdog_ = now() + Milliseconds(state.settings.watchdog_interval_ms);
        progress_.start_monitor_status = "ready";
        progress_.start_status = "wmi_process_start_trace_ready";
        progress_.last_start_at_ms = now_ms();
    }

    void run() {
        while (!scope_.stopping() && tick()) wait();
        change([&](PresenceWorkerState& state) { state.stop("native_presence_worker_stopped", now_ms()); });
    }

private:
    // Published before anybody else can change it, so that the record never ends with an older state.
    template <class F>
    bool change(F apply) {
        const auto control = worker_.control_.lock();
        if (control->generation != generation_) return false;
        apply(control->state);
        steps_.publish(control->state);
        return true;
    }

    bool tick() {
        settings_ = worker_.state().settings;
        gate_ = steps_.gate();
        has_looked_ = false;
        follow_starts();
        follow_exits();
        if (now() >= next_presence_) refresh_presence();
        if (now() >= next_watchdog_) scan_processes();
        refresh_window_catalog();
        if (has_looked_) steps_.apply_layers("native_presence_worker_tick");
        note_tick();
        return change([&](PresenceWorkerState& state) {
            state.progress = progress_;
            state.last_reason =
                gate_.tick ? "native_presence_worker_tick" : "native_presence_worker_gated:" + gate_.reason;
        });
    }

    void follow_starts() {
        for (const ProcessEntry& process : started_) {
            progress_.start_events += 1;
            progress_.last_start_at_ms = now_ms();
            progress_.start_status = gate_.presence ? process_status("start", process.name, process.pid) : gated();
        }
        if (!started_.empty() && gate_.presence) take(steps_.refresh("native_process_start_event"));
        started_.clear();
    }

    // That a game has ended is seen to even when nothing else is.
    void follow_exits() {
        bool has_ended = false;
        for (const ProcessExitEvent& exit : ended_) {
            has_ended |= !exit.failed;
            progress_.exit_events += exit.failed ? 0 : 1;
            progress_.last_exit_at_ms = exit.observed_at_ms;
            progress_.exit_status =
                process_status(exit.failed ? "watch_unavailable" : "exit", exit.process_name, exit.process_id);
        }
        if (has_ended) take(steps_.refresh("native_process_exit_event"));
        ended_.clear();
    }

    void refresh_presence() {
        if (!gate_.presence) {
            progress_.presence_status = gated();
            next_presence_ = now() + Milliseconds(settings_.presence_interval_ms);
            return;
        }
        const bool is_stop_pending = take(steps_.refresh("native_presence_worker_presence_tick"));
        progress_.presence_refreshes += 1;
        progress_.presence_status = is_stop_pending ? "refreshed:stop_recheck_scheduled" : "refreshed";
        gate_ = steps_.gate();
    }

    void scan_processes() {
        next_watchdog_ = now() + Milliseconds(settings_.watchdog_interval_ms);
        if (!gate_.presence) {
            progress_.watchdog_status = gated();
            return;
        }
        const TimePoint next = next_presence_;
        take(steps_.scan_processes("native_presence_worker_process_watchdog_tick"));
        next_presence_ = std::min(next, next_presence_);
        progress_.watchdog_refreshes += 1;
        progress_.watchdog_status = "refreshed";
    }

    void refresh_window_catalog() {
        if (!settings_.refresh_window_catalog) {
            progress_.catalog_status = "disabled";
            next_catalog_ = now();  // at once when it is wanted again
            return;
        }
        if (now() < next_catalog_) return;
        next_catalog_ = now() + Milliseconds(settings_.catalog_interval_ms);
        if (!gate_.window_catalog) {
            progress_.catalog_status = gated();
            return;
        }
        steps_.refresh_window_catalog("native_presence_worker_window_catalog_tick");
        progress_.catalog_refreshes += 1;
        progress_.catalog_status = "refreshed";
    }

    // Watches the games that run now, and looks again in time to tell whether a missing one has ended.
    bool take(const PresenceState& presence) {
        has_looked_ = true;
        catalog_ = presence.catalog;
        exits_.watch(presence.processes);
        next_presence_ = now() + Milliseconds(settings_.presence_interval_ms);
        const auto recheck_at_ms = presence.next_stop_recheck_at_ms();
        if (recheck_at_ms) {
            // The wall clock may have been set back. Its milliseconds are cut off, hence the one more.
            const std::uint64_t left = std::min(ms_since(now_ms(), *recheck_at_ms), PresenceState::stop_debounce_ms);
            next_presence_ = std::min(next_presence_, now() + Milliseconds(left + 1));
        }
        return recheck_at_ms.has_value();
    }

    void note_tick() {
        progress_.ticks += 1;
        progress_.monitored_processes = exits_.size();
        progress_.last_tick_at_ms = now_ms();
        progress_.next_presence_at_ms = wall_time(next_presence_);
        progress_.next_watchdog_at_ms = wall_time(next_watchdog_);
        progress_.next_catalog_at_ms.reset();
        if (settings_.refresh_window_catalog) progress_.next_catalog_at_ms = wall_time(next_catalog_);
    }

    void wait() {
        TimePoint next = std::min(next_presence_, next_watchdog_);
        if (settings_.refresh_window_catalog) next = std::min(next, next_catalog_);
        const Scope pause = scope_.within(std::clamp<Duration>(next - now(), 250ms, 1s));
        while (pause.check()) {
            for (Scope moment = pause.within(250ms); auto exit = exits_.next(moment); moment = pause.within(0ms))
                ended_.push_back(*std::move(exit));
            if (catalog_) started_ = signals_->started(*catalog_);
            const bool have_windows_changed = signals_->have_windows_changed();
            if (have_windows_changed) next_presence_ = now();
            if (have_windows_changed || !ended_.empty() || !started_.empty()) return;
        }
    }

    std::string gated() const { return "gated:" + gate_.reason; }
    TimePoint now() const { return scope_.clock().now(); }
    std::uint64_t now_ms() const { return scope_.clock().unix_ms_u64(); }
    std::uint64_t wall_time(TimePoint at) const {
        return now_ms() + static_cast<std::uint64_t>(
                              std::max<Milliseconds::rep>(0, std::chrono::ceil<Milliseconds>(at - now()).count()));
    }

    PresenceWorker& worker_;
    const PresenceSteps& steps_;
    std::uint64_t generation_;
    const Scope& scope_;

    std::unique_ptr<PresenceSignals> signals_;
    ProcessExits exits_;
    std::vector<ProcessEntry> started_;  // since the last tick
    std::vector<ProcessExitEvent> ended_;
    SharedGameCatalog catalog_;

    PresenceWorkerState::Settings settings_;
    PresenceWorkerState::Progress progress_;
    PresenceGate gate_;
    bool has_looked_ = false;  // in this tick
    TimePoint next_presence_, next_watchdog_, next_catalog_;
};

PresenceWorker::Started PresenceWorker::start(PresenceWorkerState::Settings settings, std::string_view reason) {
    settings.presence_interval_ms = interval(settings.presence_interval_ms, 2000, 1000, 60000);
    settings.watchdog_interval_ms = interval(settings.watchdog_interval_ms, 10000, 2000, 120000);
    settings.catalog_interval_ms = interval(settings.catalog_interval_ms, 10000, 2000, 120000);

    const auto control = control_.lock();
    const bool was_running = control->state.running;
    if (was_running) {
        control->state.settings = settings;
        control->state.last_reason = "presence_native_worker_already_running";
    } else {
        control->state.start(settings, reason, tasks_.clock().unix_ms_u64());
        control->task = tasks_.start("companion presence", [this, generation = ++control->generation](Scope& scope) {
            Run(*this, generation, scope).run();
        });
    }
    steps_.publish(control->state);
    return {was_running, control->state};
}

PresenceWorkerState PresenceWorker::stop(std::string_view reason) {
    const auto control = control_.lock();
    control->generation += 1;
    control->task.request_stop();
    control->state.stop(reason, tasks_.clock().unix_ms_u64());
    steps_.publish(control->state);
    return control->state;
}

}
