/*
 * Serves one request and then ends. A thread reads commands from the input into a queue, and the
 * first of them decides the work: a probe is answered with one event, while a start request runs a
 * session that takes its further commands from the same queue. A failure is sent as `Fatal` and
 * gives exit code 1.
 */
#include "platform/recorder/recorder_worker.hpp"
#include <thread>
#include "base/core/text.hpp"
#include "platform/recorder/encoder_preflight.hpp"
#include "platform/recorder/lines.hpp"
#include "platform/recorder/linux/worker_process.hpp"
#include "platform/recorder/recording_session.hpp"
#include "platform/system/crash_dumps.hpp"

namespace tarnivel::recorder {

namespace {

constexpr Duration patience = 10s;

void send(const WorkerEvent& event) {
    if (auto line = write_event(event)) write_output_line(std::move(*line));
}

int fail_with(std::string code, std::string detail) {
    send(Fatal{std::move(code), std::move(detail)});
    return 1;
}

void read_commands(Queue<HostCommand>& commands) {
    each_line(read_input, [&](std::string_view line) {
        auto command = read_command(trim(line));
        // A line that can't be read as a command is skipped. Reading ends after `Stop`, or when
        // the queue takes no more.
        if (!command) return true;
        const bool is_last = std::holds_alternative<Stop>(*command);
        return commands.offer(std::move(*command)) && !is_last;
    });
    // A session that waits for a command learns from the closed queue that none will come, and
    // ends with "host_disconnected".
    commands.close();
}

}

int run_recorder_worker() {
    become_worker_process();
    if (const auto folder = crash_dump_dir()) static_cast<void>(write_crash_dumps(*folder));
    // The thread outlives this function where the input doesn't end.
    const auto commands = std::make_shared<Queue<HostCommand>>();
    std::thread([commands] { read_commands(*commands); }).detach();

    const auto first = commands->pop(Scope().within(patience));
    if (!first) return fail_with("worker_command_timeout", "no initial command received on stdin");
    if (std::holds_alternative<Stop>(*first)) return 0;
    if (const auto* probe = std::get_if<ProbeRequest>(&*first)) {
        send(run_probe_command(*probe));
        return 0;
    }
    const auto* start = std::get_if<StartRequest>(&*first);
    if (!start) return fail_with("worker_unexpected_command", "expected Start or Probe as first command");
    const auto recorded = run_recording_session(*start, *commands, [](const WorkerEvent& event) {
        // `Started` comes once the encoder, the route and the sound are set up, so this is called
        // after that work and before the host hears of it.
        if (std::holds_alternative<Started>(event)) let_the_game_come_first();
        send(event);
    });
    if (!recorded) return fail_with(recorded.error().message(), recorded.error().cause());
    return 0;
}

}
