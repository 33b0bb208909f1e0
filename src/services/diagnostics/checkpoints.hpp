#pragma once
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "services/diagnostics/checkpoint_budget.hpp"
#include "services/diagnostics/session_archive.hpp"
#include "services/diagnostics/snapshots.hpp"

namespace tarnivel::diagnostics {

// Looks at the program every few seconds, and writes now and then what its areas tell, so that support sees how it was
// before it crashed, hung or was closed. One managed object.
class CheckpointWriter {
public:
    struct Place {
        std::filesystem::path folder;
        SessionArchive::Run run;
    };
    using Look = std::function<SamplingMoment()>;

    CheckpointWriter(const Snapshots& snapshots, Look look, std::optional<Place> place = place_of_program())
        : snapshots_(snapshots), look_(std::move(look)), place_(std::move(place)) {}

    static std::optional<Place> place_of_program();

    void start(TaskPool& tasks);  // once

    // Waits a moment for the answer: "saved", or why nothing was written. After the last one the writer ends.
    enum class Request { next, last };
    std::string_view request(const Scope& scope, Request kind);

    Json history(const Scope& scope);  // of this run and those before it, for support; with a checkpoint of this moment

private:
    // Answered once
    struct Waiting {
        Request kind;
        std::shared_ptr<Queue<std::string_view>> answer;
    };
    struct Admission {
        bool is_pending = false;
        std::optional<TimePoint> last;
    };

    void run(const Scope& scope);
    std::string_view write_if_due(const SamplingMoment& moment, const Waiting* request);
    std::string_view write(const SamplingMoment& moment, const Json& checkpoint, bool is_final, Json fingerprint);
    Result<> write_to_archive(const Json& checkpoint, const SessionArchive::Moment& moment);
    Json ask_all() const;
    std::uint64_t elapsed_ms(TimePoint now) const;

    const Snapshots& snapshots_;
    const Look look_;
    const std::optional<Place> place_;

    Queue<Waiting> requests_{1};
    Guarded<Admission> admission_;
    Guarded<Json> status_;
    std::atomic<bool> has_started_ = false;

    // Of its task alone
    TimePoint started_;
    CheckpointBudget budget_;
    std::optional<SessionArchive> archive_;
};

}
