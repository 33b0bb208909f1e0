#pragma once
#include <memory>
#include <optional>
#include <variant>
#include <vector>
#include "base/core/async.hpp"
#include "platform/recorder/messages.hpp"
#include "platform/system/child_process.hpp"

namespace tarnivel::recorder {

// This program as its own recorder. Fails with "recorder_current_exe_failed:" and why.
Result<Program> recorder_worker_command_line();

// The program's end of one recorder worker. The worker is killed with this object unless it was stopped. One whose
// program dies finishes its file instead, and ends. Each call may be made from any thread.
class RecorderHost {
public:
    virtual ~RecorderHost() = default;

    virtual Result<> send_recorder_command(const HostCommand& command) = 0;  // `Stop` is the last one that can be sent
    virtual std::uint64_t next_recorder_request_id() = 0;  // 1, 2, 3 and so on, for `ack_id` and `request_id`

    // Events come in the worker's order, and each one once. Nothing when the scope ends before one comes, or at once
    // when the worker has ended and all it said was taken.
    virtual std::optional<WorkerEvent> recv_recorder_event_timeout(const Scope& scope) = 0;
    virtual std::vector<WorkerEvent> drain_recorder_events() = 0;  // what is there already

    virtual bool recorder_worker_is_running() const = 0;
    virtual void terminate_recorder_worker() = 0;  // at once: its file stays incomplete
    virtual void wait_recorder_worker_exit() = 0;  // two seconds at most, then it is killed
};

struct StartedRecorder {
    std::unique_ptr<RecorderHost> host;
    Started started;
};
// Waits until the worker records, for as long as the scope allows. No worker is left behind by a failure:
// "recorder_worker_start_timeout", "recorder_worker_exited_during_start", or the worker's own "code:detail".
Result<StartedRecorder> start_recorder_worker(const Scope& scope, const Program& worker, const StartRequest& request);

struct StoppedRecorder {
    std::vector<WorkerEvent> events;                   // that came before the end
    std::optional<std::variant<Stopped, Fatal>> last;  // nothing when the worker ended without a word
};
// Lets the worker finish its file. One that doesn't in time is killed: "recorder_worker_stop_timeout".
Result<StoppedRecorder> stop_recorder_worker(const Scope& scope, std::unique_ptr<RecorderHost> host);

}
