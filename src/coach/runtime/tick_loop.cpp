#include "coach/runtime/tick_loop.hpp"
#include <cmath>
#include "base/core/failures.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach"};
constexpr auto tick_period = 1s;
constexpr auto tick_limit = 25s;
constexpr auto sighting_limit = 3s;
constexpr auto watch_period = 5s;
constexpr std::uint64_t log_every_ms = 60'000;
constexpr std::size_t longest_key = 512;

log::Field age(std::string_view key, std::uint64_t ms) { return {key, ms}; }

}

void TickScope::mark_stage(std::string_view stage, const LiveMatch& match) const {
    if (!is_current() || !scope_.check()) throw TickAborted();
    tracker_->mark_stage(stage, scope_.clock().unix_ms_u64(),
                         {.game_time = match.game_time.value_or(0),
                          .raw_event_count = match.events.size(),
                          .player_count = match.players.size()});
}

void TickLoop::start() {
    tasks_.start("coach watchdog", [this](Scope& scope) { watch(scope); });
    spawn();
}

void TickLoop::spawn() {
    auto current = std::make_shared<std::atomic<bool>>(true);
    Task task = tasks_.start("coach tick loop", [this, current](Scope& scope) { run(scope, current); });
    *running_.lock() = {std::move(task), std::move(current)};
}

void TickLoop::run(const Scope& scope, const Current& current) {
    // Missed beats are caught up one after the other, with a look at the sightings in between.
    Interval beat(clock_, tick_period, Interval::Late::catch_up);
    while (*current && !scope.stopping()) {
        if (sighting_.wait(scope.until(beat.next()))) take_sightings(scope);
        if (clock_.now() >= beat.next() && beat.wait(scope)) run_tick(scope, current);
    }
}

// The watchdog looks after ticks alone, so a defect in here mustn't end the loop.
void TickLoop::take_sightings(const Scope& scope) const {
    try {
        work_.sighting_pass(scope.within(sighting_limit));
    } catch (...) {
        report_current_failure("sighting pass");
    }
}

void TickLoop::run_tick(const Scope& scope, const Current& current) {
    const std::uint64_t started = clock_.unix_ms_u64();
    tracker_.dispatch(started);
    const TickScope tick(scope.within(tick_limit), tracker_, current);

    std::string_view outcome = "tick_complete";
    std::string text;
    try {
        if (auto done = work_.tick(tick); !done) {
            outcome = "tick_error";
            text = done.error().text();
        }
    } catch (const TickAborted&) {
        outcome = "tick_timeout";
    } catch (...) {
        outcome = "tick_panic";
        text = report_current_failure("coach tick");
    }
    // A loop that was given up has nothing to say about the one that took its place.
    if (!*current || scope.stopping()) return;
    tracker_.complete(outcome, clock_.unix_ms_u64());

    text = first_characters(trim(text), longest_key);
    if (outcome == "tick_complete") {
        log::debug(target, "realtime coach tick loop iteration completed",
                   {age("elapsed_ms", clock_.unix_ms_u64() - started)});
    } else if (outcome == "tick_timeout") {
        if (auto suppressed = time_outs_.pass(clock_.now()))
            log::warn(target, "realtime coach tick timed out; continuing loop",
                      {{"timeout_ms", 25000}, {"suppressed", *suppressed}});
    } else if (outcome == "tick_panic") {
        if (auto suppressed = admit(panics_, text))
            log::error(target, "realtime coach tick panicked; continuing loop",
                       {{"panic", text}, {"suppressed", *suppressed}});
    } else if (text != "no_trigger") {
        if (auto suppressed = admit(failures_, text))
            log::warn(target, "realtime coach tick failed", {{"error", text}, {"suppressed", *suppressed}});
    }
}

std::optional<std::uint64_t> TickLoop::admit(Guarded<LogMemory>& memory, const std::string& key) const {
    const std::uint64_t now = clock_.unix_ms_u64();
    auto last = memory.lock();
    const bool same = last->last_ms != 0 && last->key == key;
    if (same && now - last->last_ms < log_every_ms) {
        ++last->suppressed;
        return {};
    }
    const std::uint64_t suppressed = same ? last->suppressed : 0;
    *last = {key, now, 0};
    return suppressed;
}

void TickLoop::watch(const Scope& scope) {
    Interval every(clock_, watch_period);
    while (every.wait(scope)) check();
}

void TickLoop::check() {
    const GamePhase phase = work_.phase();
    const bool in_game = is_playing(phase);
    const std::uint64_t now = clock_.unix_ms_u64();
    auto report = [&](log::Level level, std::string_view message, const CoachTickStageTracker::Snapshot& stage,
                      log::Field last) {
        log::write(level, target, message,
                   {{"phase", game_phase_label(phase)},
                    {"stage", stage.stage},
                    age("stage_age_ms", stage.stage_age_ms),
                    age("tick_age_ms", stage.tick_age_ms),
                    {"game_time", stage.game_time},
                    {"raw_event_count", stage.raw_event_count},
                    {"player_count", stage.player_count},
                    std::move(last)});
    };
    if (auto stalled = tracker_.check_stall(now, in_game))
        report(log::Level::warn, "realtime coach tick watchdog detected stalled stage", *stalled,
               {"suppressed", stalled->suppressed});
    if (!tracker_.should_restart(now, in_game)) return;

    const auto stage = tracker_.snapshot(now);
    const std::uint64_t restarts = tracker_.mark_restarted(now);
    report(log::Level::error, "realtime coach tick wedged beyond restart threshold; aborting and respawning tick loop",
           stage, {"restarts", restarts});
    {
        // It ends at its next wait or stage mark, if it ever gets there.
        auto running = running_.lock();
        *running->current = false;
        running->task.request_stop();
    }
    spawn();
}

}
