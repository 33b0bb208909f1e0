#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "platform/system/process_snapshot.hpp"
#include "services/companion/presence_state.hpp"

namespace tarnivel::companion {

struct ProcessExitEvent {
    std::uint64_t observed_at_ms = 0;
    std::string process_name;
    std::string_view kind;  // "native_process_handle_signaled" or "process_handle_unavailable"
    std::uint32_t process_id = 0;
    bool failed = false;  // nobody saw the process end
};
using ProcessExitEvents = Queue<ProcessExitEvent>;

// Tells once when a process ends, or at once that it can't be watched. Tells nothing more when it has gone itself.
class ProcessExitWatcher {
public:
    // The events and the clock outlive it.
    ProcessExitWatcher(std::uint32_t process_id, std::string process_name, ProcessExitEvents& events, Clock& clock);

private:
    std::optional<ProcessHandle::ExitNotice> notice_;
};

// The same for a changing set of processes. One thread alone uses it.
class ProcessExits {
public:
    explicit ProcessExits(Clock& clock) : clock_(clock) {}

    void watch(std::span<const GameProcessRecord> processes);  // those of them that run, and no others
    std::size_t size() const { return watched_.size(); }

    // Waits for the next process that ends; it is no longer watched then. Fails when the scope has ended.
    Result<ProcessExitEvent> next(const Scope& scope);

private:
    struct Watched {
        std::string name;
        ProcessExitWatcher watcher;
    };

    Clock& clock_;
    ProcessExitEvents events_;
    std::map<std::uint32_t, Watched> watched_;
};

}
