#pragma once
#include "services/telemetry/sending/telemetry_worker.hpp"

namespace tarnivel::telemetry {

// What of a player's matches is sent to the service, and his own word on that. One managed object.
class GameTelemetry {
public:
    GameTelemetry(const bridge::ServiceContext& context, backend::Service& service)
        : work_(context, service), worker_(work_), tasks_(context.tasks.clock()) {}

    void start();  // to the end of the program

    // What the main window asks or wants, an object with `action`. Waits for the service, so that the answer is true:
    // "game_telemetry_state_v1", or `unavailable` or `storage_failed`.
    Result<Json> answer(const Scope& scope, const Json& request);

    TelemetryWork& work() { return work_; }
    TelemetryWorker& worker() { return worker_; }

private:
    TelemetryWork work_;
    TelemetryWorker worker_;
    TaskPool tasks_;
};

}
