#include "platform/recorder/recorder_host.hpp"
#include <atomic>
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "platform/recorder/lines.hpp"
#include "platform/recorder/recorder_program.hpp"
#include "platform/system/folders.hpp"

namespace tarnivel::recorder {

namespace {

constexpr log::Target worker_log{"tarnivel_recorder_worker"};
constexpr Duration most_for_writing = 1s, most_for_exit = 2s;

// Codes stand before what the system says, without a blank.
template <class T>
Result<T> coded(std::string_view code, Result<T> result) {
    if (!result) return fail(std::string(code) + ":" + result.error().text());
    return result;
}

class WorkerProcess : public RecorderHost {
public:
    explicit WorkerProcess(ChildProcess worker) : worker_(std::move(worker)) {
        output_ = tasks_.start("tarnivel-recorder-host-stdout", [this](const Scope& scope) { read_events(scope); });
        errors_ = tasks_.start("tarnivel-recorder-host-stderr", [this](const Scope& scope) { log_errors(scope); });
    }
    ~WorkerProcess() override {
        terminate_recorder_worker();
        // What it said last is still to be read.
        output_.join();
        errors_.join();
    }

    Result<> send_recorder_command(const HostCommand& command) override {
        const auto input_open = input_open_.lock();
        if (!*input_open) return fail("recorder_worker_stdin_closed");
        const std::string line = TRY(coded("recorder_command_serialize_failed", write_command(command)))
        +"\n";
        const auto written =
            coded("recorder_command_write_failed", worker_.write(Scope().within(most_for_writing), line));
        if (std::holds_alternative<Stop>(command)) close_input(*input_open);
        return written;
    }
    std::uint64_t next_recorder_request_id() override { return next_request_id_++; }

    std::optional<WorkerEvent> recv_recorder_event_timeout(const Scope& scope) override {
        auto event = next_event(scope);
        return event ? std::optional(std::move(*event)) : std::nullopt;
    }
    Result<WorkerEvent> next_event(const Scope& scope) { return events_.pop(scope); }
    std::vector<WorkerEvent> drain_recorder_events() override {
        std::vector<WorkerEvent> events;
        while (auto event = events_.take()) events.push_back(std::move(*event));
        return events;
    }

    bool recorder_worker_is_running() const override { return !exited_ && worker_.process().running(); }
    void terminate_recorder_worker() override {
        static_cast<void>(worker_.process().end());  // first, so that no command waits for it any more
        close_input(*input_open_.lock());
        static_cast<void>(worker_.wait(Scope()));
        exited_ = true;
    }
    void wait_recorder_worker_exit() override {
        if (worker_.wait(Scope().within(most_for_exit)))
            exited_ = true;
        else
            terminate_recorder_worker();
    }

private:
    void close_input(bool& input_open) {
        if (std::exchange(input_open, false)) worker_.close_input();
    }

    void read_events(const Scope& scope) {
        each_line([&] { return worker_.read_output(scope).value_or(""); },
                  [this](std::string_view line) {
                      auto event = read_event(trim(line));
                      return !event || events_.offer(std::move(*event));
                  });
        exited_ = true;
        events_.close();
    }

    void log_errors(const Scope& scope) {
        each_line([&] { return worker_.read_errors(scope).value_or(""); },
                  [](std::string_view line) {
                      if (!trim(line).empty()) log::debug(worker_log, line);
                      return true;
                  });
    }

    ChildProcess worker_;
    Guarded<bool> input_open_{true};  // whoever holds it writes
    std::atomic<bool> exited_ = false;
    std::atomic<std::uint64_t> next_request_id_ = 1;
    Queue<WorkerEvent> events_;
    TaskPool tasks_;
    Task output_, errors_;
};

}

Result<Program> recorder_worker_command_line() {
    return Program {
        .path = TRY(coded("recorder_current_exe_failed", executable_path()))
        , .arguments = { std::string(worker_switch) }
    };
}

Result<StartedRecorder> start_recorder_worker(const Scope& scope, const Program& worker, const StartRequest& request) {
    auto host =
        std::make_unique<WorkerProcess>(TRY(coded("recorder_worker_spawn_failed", ChildProcess::start(worker))));
    TRY(host->send_recorder_command(request));
    while (true) {
        const auto event = host->next_event(scope);
        if (!event && event.error().cause() == timed_out) return fail("recorder_worker_start_timeout");
        if (!event && event.error().cause() == cancelled) return std::unexpected(event.error());
        if (!event) return fail("recorder_worker_exited_during_start");
        if (const auto* fatal = std::get_if<Fatal>(&*event)) return fail(fatal->code + ":" + fatal->detail);
        if (const auto* started = std::get_if<Started>(&*event)) return StartedRecorder{std::move(host), *started};
    }
}

Result<StoppedRecorder> stop_recorder_worker(const Scope& scope, std::unique_ptr<RecorderHost> host) {
    static_cast<void>(host->send_recorder_command(Stop{}));
    StoppedRecorder stopped;
    while (!stopped.last) {
        auto event = host->recv_recorder_event_timeout(scope);
        if (!event && host->recorder_worker_is_running()) return fail("recorder_worker_stop_timeout");
        if (!event) break;
        if (auto* end = std::get_if<Stopped>(&*event))
            stopped.last = std::move(*end);
        else if (auto* fatal = std::get_if<Fatal>(&*event))
            stopped.last = std::move(*fatal);
        else
            stopped.events.push_back(std::move(*event));
    }
    host->wait_recorder_worker_exit();
    return stopped;
}

}
