/*
 * Puts a callback and a queue in the place of a recorder's worker process. A command goes to
 * `answer`, and the events it returns are queued before the send comes back; the test can add
 * others with say(). Hosts keep only a reference, so the test can still look at the worker when a
 * video has dropped its host.
 */
#pragma once
#include <functional>
#include "platform/recorder/recorder_host.hpp"

namespace tarnivel::test {

// A recorder's worker whose answers are what the test says. It outlives the host that is given to a video.
class ScriptedWorker {
public:
    using Answers = std::vector<recorder::WorkerEvent>;
    // Unless the test sets its own, commands succeed and no event follows.
    std::function<Answers(const recorder::HostCommand&)> answer = [](const recorder::HostCommand&) {
        return Answers();
    };
    Queue<recorder::WorkerEvent> events;
    std::atomic<bool> running = true;
    std::atomic<int> terminated = 0;

    void say(recorder::WorkerEvent event) { events.offer(std::move(event)); }
    // From here on each send fails before `answer` is asked.
    void end() {
        running = false;
        events.close();
    }
    std::unique_ptr<recorder::RecorderHost> host();

private:
    class Host;
};

class ScriptedWorker::Host : public recorder::RecorderHost {
public:
    explicit Host(ScriptedWorker& worker) : worker_(worker) {}

    Result<> send_recorder_command(const recorder::HostCommand& command) override {
        if (!worker_.running) return fail("recorder_command_write_failed:Broken pipe");
        for (recorder::WorkerEvent& event : worker_.answer(command)) worker_.say(std::move(event));
        return {};
    }
    // The first id is 1, and each host counts for itself.
    std::uint64_t next_recorder_request_id() override { return ++last_id_; }
    std::optional<recorder::WorkerEvent> recv_recorder_event_timeout(const Scope& scope) override {
        auto event = worker_.events.pop(scope);
        return event ? std::optional(std::move(*event)) : std::nullopt;
    }
    std::vector<recorder::WorkerEvent> drain_recorder_events() override {
        std::vector<recorder::WorkerEvent> all;
        while (auto event = worker_.events.take()) all.push_back(std::move(*event));
        return all;
    }
    bool recorder_worker_is_running() const override { return worker_.running; }
    // `terminated` counts these calls alone; waiting for the exit also ends the worker, but isn't
    // counted.
    void terminate_recorder_worker() override {
        ++worker_.terminated;
        worker_.end();
    }
    void wait_recorder_worker_exit() override { worker_.end(); }

private:
    ScriptedWorker& worker_;
    std::uint64_t last_id_ = 0;
};

inline std::unique_ptr<recorder::RecorderHost> ScriptedWorker::host() { return std::make_unique<Host>(*this); }

}
