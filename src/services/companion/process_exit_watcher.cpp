#include "services/companion/process_exit_watcher.hpp"
#include "base/core/text.hpp"

namespace tarnivel::companion {

ProcessExitWatcher::ProcessExitWatcher(std::uint32_t process_id, std::string process_name, ProcessExitEvents& events,
                                       Clock& clock) {
    auto tell = [process_id, name = std::move(process_name), &events, &clock](std::string_view kind, bool failed) {
        events.offer({clock.unix_ms_u64(), name, kind, process_id, failed});
    };
    if (const auto process = ProcessHandle::open(process_id))
        notice_ = process->notify([tell] { tell("native_process_handle_signaled", false); });
    else
        tell("process_handle_unavailable", true);
}

void ProcessExits::watch(std::span<const GameProcessRecord> processes) {
    std::map<std::uint32_t, std::string_view> running;
    for (const GameProcessRecord& record : processes)
        if (record.status == GameProcessRecord::Status::running)
            running.emplace(record.process.process_id, record.process.process_name);

    std::erase_if(watched_, [&](const auto& watched) {
        const auto process = running.find(watched.first);
        return process == running.end() || !ascii_equal(process->second, watched.second.name);
    });
    for (const auto& [id, name] : running)
        if (!watched_.contains(id))
            watched_.emplace(id, Watched{std::string(name), {id, std::string(name), events_, clock_}});
}

Result<ProcessExitEvent> ProcessExits::next(const Scope& scope) {
    while (true) {
        ProcessExitEvent event = TRY(events_.pop(scope));
        // It may have been told just before its process was no longer asked for.
        const auto watched = watched_.find(event.process_id);
        if (watched == watched_.end() || watched->second.name != event.process_name) continue;
        watched_.erase(watched);
        return event;
    }
}

}
