/*
 * Starts, stops and pauses the sidecar process and publishes its state. A start looks for a port,
 * then either attaches to a sidecar that already serves there or launches a new one. Starting,
 * stopping, killing and pausing the capture run under the lifecycle permit, so they don't overlap.
 * The state lock is held only briefly and not during requests or process starts, which is why
 * conditions are read again after slow steps. A capture pause that can't be confirmed ends in a
 * stop.
 */
#include "services/sidecar/lifecycle.hpp"
#include "base/core/log.hpp"
#include "platform/net/held_port.hpp"
#include "platform/system/process_load.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/sidecar/capture_target.hpp"
#include "services/sidecar/configuration.hpp"
#include "services/sidecar/launch.hpp"

namespace tarnivel::sidecar {

namespace {

constexpr log::Target target{"tarnivel_app_lib::ostrel"};
constexpr Duration probe_limit = 500ms, shutdown_limit = 1s, exit_limit = 1800ms;

// The last value makes start_sidecar publish the health, while "no" only returns it.
enum class Begin { yes, no, runs_or_may_not };
// A "yes" has already marked the state as starting and cleared the last error, so the caller must
// go on to a result. A sidecar that is held already is left alone, and after a failure the retry
// record decides when the next attempt may come.
Begin begin_start(SidecarCore& core) {
    const auto state = core.state.lock();
    if (!state->enabled) state->status = "disabled";
    if (!state->enabled || state->is_held()) return Begin::runs_or_may_not;
    if (state->ended || !state->wanted || !startup_attempt_allowed(state->startup_retry, core.clock().now()))
        return Begin::no;
    state->status = "starting";
    state->last_error.clear();
    return Begin::yes;
}

// Besides the service name, the two paths that stopping and pausing rely on must be the expected
// ones; otherwise another program holds the port.
bool matches_sidecar_protocol(const Json& protocol) {
    const Json& endpoints = protocol["endpoints"];
    return protocol["service"].as_text() == "der-izurud" && endpoints["shutdown"].as_text() == "/shutdown" &&
           endpoints["capture_target"].as_text() == "/capture-target";
}

struct Place {
    std::uint16_t port = 0;
    bool serves = false;  // a sidecar of this program is there already
};
// Tries the ports in order. One that answers with the right protocol is used as it is, one that is
// silent and can be taken is free, and the others are skipped: those with a foreign answer and
// those that are silent but occupied.
Result<Place> find_place(const Scope& scope, const SidecarCore& core) {
    const auto [first, last] = [&] {
        const auto state = core.state.lock();
        return std::pair<int, int>(state->preferred_port, state->max_port);
    }();
    // The counter is an int because a 16-bit one would wrap to 0 after 65535 and the loop wouldn't
    // end.
    for (int number = first; number <= last; ++number) {
        const auto port = static_cast<std::uint16_t>(number);
        const auto answer = core.ask(scope, port, "/protocol", probe_limit);
        // A probe can take up to half a second, so a shutdown in the meantime is noticed here,
        // before a port is chosen.
        if (scope.stopping() || core.state.lock()->ended) return fail(std::string(cancelled));
        if (!answer && HeldPort::take(port)) return Place{port, false};
        if (answer && matches_sidecar_protocol(parse_json(answer->body).value_or(Json()))) return Place{port, true};
    }
    // Others hold them all, by chance or to keep it from starting.
    constexpr std::uint16_t any_free = 0;
    // Port 0 lets the system choose, and number() tells which one it was. It may lie outside the
    // range, where a later search wouldn't find the sidecar.
    if (const auto port = HeldPort::take(any_free)) return Place{port->number(), false};
    return fail(fmt::format("no_available_ostrel_port:{}-{}", first, last));
}

// Port and start time go too, so the state doesn't point to a process that isn't there. The time
// and kind of the failure go into the retry record that begin_start asks.
void record_failure(SidecarRuntimeState& state, TimePoint now, std::string_view status, std::string error,
                    StartFailure failure) {
    state.status = status;
    state.last_error = std::move(error);
    state.port.reset();
    state.started_at_ms.reset();
    record_startup_failure(state.startup_retry, now, failure);
}

// With an empty key no target counts as told, so the next sidecar gets its target anew.
void forget_capture_target(SidecarRuntimeState& state) {
    state.capture_target_key.clear();
    state.capture_target_status = "pending";
    state.capture_target_reason.clear();
}

// There is no process handle for a sidecar found running, so it is marked external and has no
// known priority. It has just answered, so it counts as running at once, whereas a launched one
// begins as "starting".
void attach(SidecarRuntimeState& state, std::uint16_t port) {
    forget_capture_target(state);
    state.freshness.bump_source_generation();
    state.port = port;
    state.external = true;
    state.child_cpu_priority.clear();
    state.status = "running";
    state.last_error.clear();
    state.startup_retry = {};
}

std::filesystem::path prepare_ready_file(std::uint16_t port) {
    std::filesystem::path file = ready_file_of(port);
    std::error_code failed;
    std::filesystem::create_directories(file.parent_path(), failed);
    if (failed)
        log::warn(target, "ostrel state dir create failed",
                  {{"err", failed.message()}, {"path", file.parent_path().string()}});
    // A file left by an earlier run on this port could pass for a sign that the new process is
    // ready. Failing to create the folder or to remove the file doesn't prevent the launch.
    std::filesystem::remove(file, failed);
    return file;
}

// Empty when there is no priority to read; any other than below normal is just "other".
std::string priority_name(const ProcessHandle& process) {
    const auto priority = cpu_priority(process);
    if (!priority) return {};
    return *priority == CpuPriority::below_normal ? "below_normal" : "other";
}

// After a roll back the installation differs from the one that was asked for, so the state must
// take its paths from here.
struct Launch {
    Installation installation;
    std::filesystem::path ready_file;
    Result<ProcessHandle> process;
    std::string cpu_priority;  // as it was read back
};

// A new version of the component that can't be started makes way for the one before it.
Launch spawn(SidecarCore& core, Installation installation, std::uint16_t port) {
    std::filesystem::path ready_file = prepare_ready_file(port);
    const Json window = select_capture_target(core).target;
    const double fps = core.state.lock()->fps;
    // Captures by reference, so the second call uses the installation found after the roll back
    // and builds the arguments with its config.
    auto start = [&] {
        return spawn_sidecar_process(installation, launch_arguments(installation, port, fps, window, ready_file),
                                     core.ports.reports_minimap());
    };
    auto process = start();
    if (!process && core.ports.roll_back &&
        core.ports.roll_back(installation.executable, SidecarPorts::RollBack::always)) {
        log::warn(target, "ostrel component launch failed; rolling back before retry",
                  {{"failed_exe", installation.executable.string()}});
        // The roll back changes what is installed, so the search is repeated. If it finds nothing,
        // the error of the first start stays in place.
        installation = find_sidecar(core.ports);
        if (!installation.executable.empty()) process = start();
    }
    std::string priority = process ? priority_name(*process) : "";
    return {std::move(installation), std::move(ready_file), std::move(process), std::move(priority)};
}

// The process must have started, since its handle is taken unchecked. Observations of the one
// before are dropped, and the retry record is cleared as soon as the process exists, not when it
// is ready.
void record_launch(SidecarRuntimeState& state, Launch launch, std::uint16_t port, std::uint64_t now_ms) {
    forget_capture_target(state);
    forget_observations(state);
    state.visual_source_unavailable = true;
    state.port = port;
    state.ready_file = std::move(launch.ready_file);
    state.child = *launch.process;
    state.child_cpu_priority = std::move(launch.cpu_priority);
    state.external = false;
    state.status = "starting";
    state.started_at_ms = now_ms;
    state.last_error.clear();
    state.startup_retry = {};
}

Json launch_sidecar(SidecarCore& core, std::uint16_t port, std::string_view reason) {
    // Taken before the spawn, so a failure is dated from the beginning of the attempt, however
    // long it took.
    const TimePoint now = core.clock().now();
    Installation installation = find_sidecar(core.ports);
    if (installation.executable.empty())
        return core.publish_health([&](SidecarRuntimeState& state) {
            record_failure(state, now, "missing_exe", "ostrel.exe not found", StartFailure::missing_executable);
            state.exe_path.clear();
            state.config_path = installation.config;
        });

    Launch launch = spawn(core, std::move(installation), port);
    const std::string executable = launch.installation.executable.string();
    if (launch.process) {
        log::info(target, "ostrel spawned", {{"port", port}, {"exe", executable}, {"reason", reason}});
        log::info(target, "ostrel child CPU priority observed", {{"cpu_priority", launch.cpu_priority}});
    } else
        log::warn(target, "ostrel spawn failed",
                  {{"error", launch.process.error().text()}, {"exe", executable}, {"port", port}});
    return core.publish_health([&](SidecarRuntimeState& state) {
        // The paths are copied first, because record_launch takes the whole launch with it.
        state.exe_path = launch.installation.executable;
        state.config_path = launch.installation.config;
        if (launch.process)
            record_launch(state, std::move(launch), port, core.now_ms());
        else
            record_failure(state, now, "error", launch.process.error().text(), StartFailure::failed);
    });
}

// Only a sidecar that was in use is asked: whoever listens on its port later is a stranger.
void take_process_away(const Scope& scope, SidecarCore& core, Demand demand) {
    std::optional<ProcessHandle> child;
    std::optional<std::uint16_t> asked;
    {
        const auto state = core.state.lock();
        // Read before the fields below are cleared, in the same lock, so the port belongs to the
        // sidecar being taken away.
        if (state->is_held()) asked = state->port;
        state->scheduled_stop_at.reset();
        state->external = false;
        // With Demand::keep the wish stays, so a later start is allowed.
        if (demand == Demand::drop) state->wanted = false;
        // The handle leaves the state under the lock, so nobody else can end the same process, and
        // the slow steps below run without the lock.
        child = std::exchange(state->child, std::nullopt);
    }
    // For an external sidecar this request is all that can be done. For an own one the answer
    // doesn't matter, because the process is ended next.
    if (asked) static_cast<void>(core.ask(scope, *asked, "/shutdown", shutdown_limit));
    if (!child) return;
    if (auto ended = child->end(); !ended) log::warn(target, "ostrel kill failed", {{"err", ended.error().text()}});
    // A fresh scope, because the caller's may already be stopping; the wait still ends after 1800
    // ms.
    static_cast<void>(child->wait(Scope(core.clock()).within(exit_limit)));
}

// An "ok" alone isn't enough: the sidecar must also name this program as authority and report that
// it has no target left.
bool capture_pause_confirmed(const Json& answer) {
    const Json& capture = answer["capture"];
    return answer["ok"].as_bool() == true && capture["authority"].as_text() == capture_authority &&
           capture["target"].is_null();
}

// Sends a null target and checks the answer. A failed request, a refusal and unreadable JSON each
// return their error at once, so success means a confirmed pause.
Result<> request_capture_pause(const Scope& scope, const SidecarCore& core, std::optional<std::uint16_t> port) {
    if (!port || sidecar_env_flag("TARNIVEL_CAPTURE_FULL_SCREEN", false)) return fail("capture_pause_unavailable");
    const Json answer = TRY(json_of(TRY(accepted(
        core.tell(scope, *port, "/capture-target", Json::object({{"source", tracker_source}, {"target", nullptr}}))))));
    if (!capture_pause_confirmed(answer)) return fail("capture_pause_not_confirmed");
    return {};
}

}

Json start_sidecar(const Scope& scope, SidecarCore& core, std::string_view reason) {
    // This comes before the permit is taken, since kill_sidecar_process acquires the same one.
    if (!settings::is_runtime_authenticated(core.context.settings)) return kill_sidecar_process(scope, core);
    // Doesn't wait: when another start or stop is under way, the caller gets the health as it
    // stands.
    const auto permit = core.lifecycle.try_acquire();
    if (!permit) return core.health();
    const Begin begin = begin_start(core);
    if (begin == Begin::no) return core.health();
    if (begin == Begin::runs_or_may_not) return core.publish_health();

    const auto place = find_place(scope, core);
    if (place && place->serves)
        return core.publish_health([&](SidecarRuntimeState& state) { attach(state, place->port); });
    if (place) return launch_sidecar(core, place->port, reason);
    // A cancelled search says nothing about the ports, so it isn't recorded as a failure and
    // doesn't delay the next attempt.
    if (place.error().cause() == cancelled) return core.health();
    log::warn(target, "ostrel port selection failed", {{"error", place.error().text()}});
    return core.publish_health([&](SidecarRuntimeState& state) {
        record_failure(state, core.clock().now(), "error", place.error().text(), StartFailure::failed);
    });
}

// Demand::keep is for a sidecar that is still wanted: the pictures are marked unavailable, while
// status, retry record and capture target stay. Demand::drop resets these as well. Without the
// permit nothing is stopped.
Json stop_sidecar(const Scope& scope, SidecarCore& core, Demand demand) {
    const auto permit = core.lifecycle.acquire(scope);
    if (!permit) return core.health();
    take_process_away(scope, core, demand);
    return core.publish([&](SidecarRuntimeState& state) {
        state.visual_source_unavailable = demand == Demand::keep;
        state.started_at_ms.reset();
        if (demand == Demand::keep) {
            remember_invalidated_frame(state);
            state.health_document = {};
            return;
        }
        state.startup_retry = {};
        state.status = state.enabled ? "idle" : "disabled";
        forget_capture_target(state);
        forget_observations(state);
    });
}

// Differs from a stop with Demand::drop in what it leaves behind: the status asks for
// authentication, whether or not the sidecar is enabled, and the errors are cleared.
Json kill_sidecar_process(const Scope& scope, SidecarCore& core) {
    const auto permit = core.lifecycle.acquire(scope);
    if (!permit) return core.health();
    take_process_away(scope, core, Demand::drop);
    return core.publish([](SidecarRuntimeState& state) {
        state.status = "auth_required";
        state.consecutive_errors = 0;
        state.visual_source_unavailable = false;
        state.last_error.clear();
        state.started_at_ms.reset();
        state.startup_retry = {};
        forget_capture_target(state);
        forget_observations(state);
    });
}

void shutdown_sidecar(const Scope& scope, SidecarCore& core, std::string_view reason) {
    {
        // The flags are set before waiting for the permit, so a start that is still probing ports
        // sees them and gives it up. They also refuse later starts. The lock has to end with this
        // block, because stop_sidecar takes it again.
        const auto state = core.state.lock();
        state->ended = true;
        state->enabled = false;
        state->wanted = false;
        state->status = "stopping";
        state->last_error = fmt::format("shutdown:{}", reason);
    }
    stop_sidecar(scope, core, Demand::drop);
}

void enter_smooth_pause(SidecarCore& core) {
    // A repeated call must not bump the generation or release the demand a second time.
    if (core.state.lock()->status == "smooth_paused") return;
    // Only the state changes here; the process runs on until pause_sidecar_capture deals with it.
    core.publish([&](SidecarRuntimeState& state) {
        state.freshness.bump_source_generation();
        remember_invalidated_frame(state);
        state.visual_source_unavailable = true;
        state.health_document = {};
        release_sidecar_demand(state, core.now_ms());
        state.status = "smooth_paused";
        state.capture_target_status = "smooth_paused";
        state.capture_target_reason.clear();
    });
}

void pause_sidecar_capture(const Scope& scope, SidecarCore& core) {
    // Kept in an optional so that it can be given back before the stop at the end.
    std::optional permit = core.lifecycle.acquire(scope);
    if (!*permit || !core.smooth_mode()) return;
    std::optional<std::uint16_t> port;
    bool due = false;
    {
        const auto state = core.state.lock();
        // Once the scheduled time is reached, a pause is no longer tried and the sidecar is
        // stopped: a stop set for 60000 is due at exactly 60000.
        due = state->scheduled_stop_at && core.now_ms() >= *state->scheduled_stop_at;
        if (!due && (state->capture_paused || !state->is_held())) return;
        // For an external sidecar the port stays empty, so the pause request fails and it is
        // stopped instead.
        if (!state->external) port = state->port;
    }
    if (!due) {
        Result<> paused;
        {
            // Held for the request only, so that no other holder of this permit sends a target in
            // between.
            const auto capture = core.capture_target.acquire(scope);
            if (!capture || !core.smooth_mode()) return;
            paused = request_capture_pause(scope, core, port);
        }
        // The request takes time, and smooth mode may have ended meanwhile. Then even a failed
        // pause doesn't lead to a stop; the key is cleared so that the target is sent again, and
        // the capture isn't marked as paused.
        const bool still_smooth = core.smooth_mode();
        if (paused || !still_smooth) {
            const auto state = core.state.lock();
            state->capture_target_key.clear();  // it is told again when work goes on
            if (still_smooth) state->capture_paused = true;
            return;
        }
        log::warn(target, "ostrel pause could not be verified; stopping sidecar", {{"error", paused.error().text()}});
    }
    // stop_sidecar acquires the permit itself and would otherwise wait for this one.
    permit.reset();
    // Asked once more, since work may have resumed by now and would lose its sidecar.
    if (core.smooth_mode()) stop_sidecar(scope, core, Demand::drop);
}

}
