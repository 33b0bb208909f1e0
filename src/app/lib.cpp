/*
 * Takes the program from its first line to its exit code. run() hands over to the recorder if
 * started as its worker, otherwise makes sure that no other copy runs and that the data folder can
 * be used; run_unguarded() then brings up log, crash records and settings, and run_application()
 * builds the application and runs it. The order matters throughout, because later steps use what
 * earlier ones set up and background tasks use local objects. At the end the tasks are stopped
 * before those objects go, and a restart releases the instance guard first.
 */
#include "app/lib.hpp"
#include <cstdio>
#include "app/command_authority.hpp"
#include "app/file_notices.hpp"
#include "app/front_end_pages.hpp"
#include "app/setup.hpp"
#include "base/core/data_folder.hpp"
#include "base/core/failures.hpp"
#include "base/core/log.hpp"
#include "base/core/resources.hpp"
#include "base/core/runtime_log.hpp"
#include "base/core/runtime_panic.hpp"
#include "platform/recorder/recorder_program.hpp"
#include "platform/system/app_instance.hpp"
#include "platform/system/child_process.hpp"
#include "platform/system/folders.hpp"
#include "platform/system/runtime_env.hpp"
#include "platform/system/runtime_privilege.hpp"
#include "platform/system/shell.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/diagnostics/crash_dumps.hpp"
#include "services/diagnostics/health_session.hpp"
#include "services/diagnostics/session_identity.hpp"
#include "services/diagnostics/startup.hpp"
#include "services/overlays/assets/asset_protocol.hpp"
#include "services/recording/setup/recording_preferences.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/earlier_installs.hpp"
#include "services/settings/release_channel.hpp"
#include "services/settings/settings_load.hpp"

namespace tarnivel::app {

namespace {

constexpr log::Target target{"tarnivel_app_lib"};
// Used where no regular exit code exists: when the application fails to run, or when an exception
// reaches run().
constexpr int fatal_exit_code = 101;

void log_start_banner() {
    log::info(target, "Tarnivel starting",
              {{"version", program_version},
               {"environment", "production"},
               {"app_dir_name", app_identifier},
               {"diagnostic_session_id", diagnostics::diagnostic_session_id()},
               {"diagnostic_session_started_at_unix_ms", diagnostics::diagnostic_session_started_at_ms()}});
}

// Region and user scope are taken from the loaded settings, so loading comes first. Recording
// preferences that can't be read are only logged, and the start goes on without them.
std::unique_ptr<settings::Settings> load_user_settings() {
    auto settings = settings::load_settings();
    settings::init_server_region(*settings);
    settings::restore_user_scope_from_settings(*settings);
    if (auto loaded = recording::init_recording_preferences(*settings); !loaded)
        log::warn(target, "recording preferences unavailable", {{"error", loaded.error().text()}});
    log::info(target, "settings ready", {{"path", settings->path().string()}});
    diagnostics::mark_startup_milestone("settings_ready");
    return settings;
}

// Links that lead out of the program open in the user's browser.
void open_outside(const CommandAuthority& authority, const std::string& url) {
    // A link that the authority refuses is dropped without a message.
    if (!authority.may_open_url(url)) return;
    if (auto opened = open_url(url); !opened)
        log::warn(target, "link could not be opened", {{"error", opened.error().text()}});
}

// Waits for all tasks, because they use what lives in this function's caller. One that hangs in code that can't be
// stopped mustn't keep the program alive: files are whole at any moment. Nor may it keep a program from starting again.
void end_tasks(TaskPool& tasks, int exit_code, const std::function<void()>& start_again = {}) {
    constexpr auto patience = 15s;
    std::mutex mutex;
    std::condition_variable ended;
    bool done = false;
    // A watchdog beside the waiting thread. If the tasks end after 3 s, it is woken and returns;
    // if they are still running after 15 s, it ends the process itself.
    std::thread limit([&] {
        std::unique_lock lock(mutex);
        // The flag is tested under the lock before waiting, so a notice given before this thread
        // got here isn't missed.
        if (ended.wait_for(lock, patience, [&] { return done; })) return;
        log::error(target, "tasks did not end; leaving without them", {{"tasks", tasks.running()}});
        // Has to happen before the next line, which never returns.
        if (start_again) start_again();
        // Leaves without running destructors, because the hanging tasks may still be using the
        // objects that these would destroy.
        std::_Exit(exit_code);
    });
    tasks.stop_all();
    {
        std::lock_guard lock(mutex);
        done = true;
    }
    ended.notify_all();
    // The watchdog uses this function's mutex, flag and condition, so it must have ended before
    // they go out of scope.
    limit.join();
}

// Returns whether the program is to start again; where it can't return, it does so itself.
std::pair<int, bool> run_application(settings::Settings& settings, diagnostics::HealthSession& health, AssetTable pages,
                                     const std::function<void(Application&)>& set_up,
                                     const std::function<void()>& start_again) {
    // Locals are destroyed in reverse order, so the pool goes last. Its tasks refer to the objects
    // below, which is why each way out of this function has to pass through end_tasks before those
    // are destroyed.
    TaskPool tasks;
    bridge::BridgeState bridge;
    bridge::begin_with_settings(bridge, settings);
    const CommandAuthority authority;
    commands::CommandRegistry commands(tasks);

    // The callbacks below need the application while it is still being constructed. They capture
    // this pointer by reference and read it when called, so it has to be set before the first
    // command arrives.
    Application* running = nullptr;
    const auto data = app_data_dir();
    Application application({
        .name = "Tarnivel Beta",
        .identifier = std::string(app_identifier),
        .icon = std::string(resource("icons/tarnivel.png")),
        .data_folder = data ? *data / "web" : fs::path(),
        .cache_folder = data ? *data / "web-cache" : fs::path(),
        .pages = serve_front_end(pages),
        .access = [&](std::string_view command, const Caller& caller) { return authority.check(command, caller); },
        .commands = [&](Invocation& invocation) { return commands.handle(*running, invocation); },
        // The desktop may take a while to answer.
        .leave =
            [&](const WebWindow&, const std::string& url) {
                // The address is copied into the task, as the reference is good only for the call.
                // The authority can be held by reference because the tasks are ended before it is
                // destroyed.
                tasks.start("open link", [&authority, url](Scope&) { open_outside(authority, url); });
            },
        .asked_to_end = [&] { running->managed().get<commands::ProgramExit>().request_app_exit("session_end"); },
    });
    running = &application;
    // Lent and not given: run_unguarded owns the health session and uses it beyond the
    // application's life.
    application.managed().lend(health);
    application.serve_scheme("tarn-overlay",
                             overlays::serve_overlay_assets(
                                 {.tasks = tasks,
                                  .built_in = [pages](std::string_view path) { return front_end_file(pages, path); },
                                  .data_folder = app_data_dir,
                                  .data_folders = settings::app_data_dir_candidates,
                                  .client = [&] { return bridge::current_lcu_connection(bridge); },
                                  .http = [&] { return application.managed().find<HttpClient>(); }}));

    Program program(application, settings, bridge, tasks, commands);
    // Covers an exception thrown out of run(). As it is declared last, it acts first during
    // unwinding, so the tasks end while everything they use still exists.
    AtExit unwinding([&] { end_tasks(tasks, fatal_exit_code); });
    // The program sets itself up before the commands are checked, and the caller's own step comes
    // last, when it can use everything else. That step may be empty.
    const auto code = application.run([&]() -> Result<> {
        program.set_up();
        commands.expect_all_bodies();
        if (set_up) set_up(application);
        return {};
    });
    // From here the tasks are ended by the explicit call below, which knows the real exit code and
    // whether to start again.
    unwinding.disarm();
    // Marked before the tasks are ended, since the watchdog may leave the process there and
    // nothing after it would run. An application that failed to run isn't marked.
    if (code) health.mark_clean_exit();
    end_tasks(tasks, code.value_or(fatal_exit_code), program.restarts() ? start_again : nullptr);
    if (!code) panic("error while running the application: " + code.error().text());
    return {*code, program.restarts()};
}

// Others on this machine mustn't read what lies there, and the runs before may have been killed.
void prepare_data_folder(const InstanceGuard& guard) {
    const auto data = app_data_dir();
    if (!data) return;
    // Only the holder of the guard may clear these files; without it, another copy could be in the
    // middle of writing one.
    if (guard.held) remove_left_temporaries(*data);
    // A failure goes to stderr and doesn't stop the start. The log isn't installed yet at this
    // point.
    for (const fs::path& folder : {*data, *data / "logs"})
        if (auto closed = make_private(folder); !closed)
            std::fprintf(stderr, "Tarnivel data folder stays readable for others: %s\n", closed.error().text().c_str());
}

// Gives the guard away first, or the new copy would give way to this one.
void start_again(InstanceGuard& guard, std::span<char*> arguments) {
    guard.held.reset();
    // Leaves out the first argument, the program's own name, because the path is passed
    // separately.
    std::vector<std::string> same(arguments.begin() + 1, arguments.end());
    if (auto program = executable_path())
        if (auto started = start_detached({.path = *program, .arguments = std::move(same)}); !started)
            log::error(target, "restart failed", {{"error", started.error().text()}});
}

// The folder is prepared before the log is put into it, and the panic hook is in place before
// settings are loaded, so that trouble while loading is already recorded.
int run_unguarded(InstanceGuard& guard, AssetTable pages, std::span<char*> arguments,
                  const std::function<void(Application&)>& set_up) {
    prepare_data_folder(guard);
    install_runtime_log(app_data_dir());
    diagnostics::mark_startup_milestone("logging_ready");
    const auto health = std::make_shared<diagnostics::HealthSession>(diagnostics::HealthSession::place_of_program());
    // The hook holds a share of the session, so it can still record a failure after this function
    // has been left.
    install_panic_hook([health](const Failure& failure) { health->record_panic(failure); });
    log_start_banner();

    const auto settings = load_user_settings();
    diagnostics::register_crash_dumps();
    health->begin(program_version, diagnostics::crash_dumps_configured());

    const auto [code, restarts] =
        run_application(*settings, *health, pages, set_up, [&] { start_again(guard, arguments); });
    // The regular way to a restart, once the application and its tasks have ended. If the watchdog
    // started the new copy, the process ended there and this line isn't reached, so it happens
    // once.
    if (restarts) start_again(guard, arguments);
    return code;
}

}

int run(AssetTable pages, int count, char** arguments, const std::function<void(Application&)>& set_up) {
    // Comes before the guard: the worker runs beside the main program and would otherwise be
    // turned away as a second copy.
    if (count == 2 && arguments[1] == recorder::worker_switch) return recorder::become_recorder(arguments);
    leave_folders_of_others();
    detach_console_for_relaunch();

    InstanceGuard guard = acquire_single_instance_guard(app_identifier);
    if (guard.outcome == InstanceGuard::Outcome::already_running) {
        show_already_running_notice();
        return 0;
    }
    // Without a known data folder both the check and the hold on it are skipped, and the first
    // guard alone counts.
    if (const auto data = app_data_dir()) {
        if (!can_use_data_folder(*data)) return 1;
        guard = hold_data_folder(std::move(guard), *data);
    }
    // Asked a second time because holding the folder can change the outcome: a copy on another
    // machine may be using the same folder, which the first guard didn't show.
    if (guard.outcome == InstanceGuard::Outcome::already_running) {
        show_running_elsewhere_notice(guard.machine);
        return 0;
    }
    // Being unable to guard isn't a reason to refuse the start; the program goes on with a note on
    // stderr.
    if (guard.outcome == InstanceGuard::Outcome::unavailable)
        std::fprintf(stderr, "Tarnivel single-instance guard unavailable: %s\n", guard.error.c_str());

    // The guard is declared outside, so it is still there while the failure is reported, unless a
    // restart has given it away.
    try {
        return run_unguarded(guard, pages, {arguments, static_cast<std::size_t>(count)}, set_up);
    } catch (...) {
        report_current_failure("main");
        return fatal_exit_code;
    }
}

}
