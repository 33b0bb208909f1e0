#include "services/diagnostics/checkpoints.hpp"
#include <cerrno>
#include <system_error>
#include "base/core/text.hpp"
#include "platform/system/runtime_env.hpp"
#include "platform/system/source_commit.hpp"
#include "services/diagnostics/archive_projection.hpp"
#include "services/diagnostics/session_identity.hpp"

namespace tarnivel::diagnostics {

namespace {

constexpr Duration pass_interval = 5s, request_interval = 15s, answer_limit = 1500ms;

Json unavailable(std::string_view code) { return Json::object({{"status", "unavailable"}, {"errorCode", code}}); }

std::string_view io_error_kind(const Error& error) {
    constexpr std::pair<int, std::string_view> kinds[] = {
        {ENOENT, "NotFound"},          {EEXIST, "AlreadyExists"},  {EACCES, "PermissionDenied"},
        {EPERM, "PermissionDenied"},   {ENOSPC, "StorageFull"},    {EDQUOT, "QuotaExceeded"},
        {EROFS, "ReadOnlyFilesystem"}, {ENOTDIR, "NotADirectory"}, {EISDIR, "IsADirectory"}};
    if (error.cause() == "not_found") return "NotFound";
    if (error.cause() == "already_exists") return "AlreadyExists";
    for (const auto& [code, kind] : kinds)
        if (error.cause() == std::generic_category().message(code)) return kind;
    return "Other";
}

}

std::optional<CheckpointWriter::Place> CheckpointWriter::place_of_program() {
    const auto folder = diagnostic_sessions_dir();
    if (!folder) return {};
    return Place{.folder = *folder,
                 .run = {.session_id = diagnostic_session_id(),
                         .started_at_ms = diagnostic_session_started_at_ms(),
                         .version = program_version,
                         .source_commit = program_source_commit}};
}

void CheckpointWriter::start(TaskPool& tasks) {
    if (has_started_.exchange(true)) return;
    try {
        tasks.start("diagnostic-checkpoints", [this](Scope& scope) {
            const AtExit end([this] {
                requests_.close();
                while (const auto left = requests_.take()) left->answer->close();
            });
            if (place_)
                run(scope);
            else
                *status_.lock() = unavailable("app_data_unavailable");
        });
    } catch (const std::system_error&) {  // the machine has no thread left
        requests_.close();
        *status_.lock() = unavailable("writer_start_failed");
    }
}

void CheckpointWriter::run(const Scope& scope) {
    std::optional<TimePoint> sampled;
    std::optional<Waiting> request;
    started_ = look_().now;
    for (;;) {
        const SamplingMoment moment = look_();
        if (!sampled || moment.now - *sampled >= pass_interval) {
            snapshots_.sample(moment);
            sampled = moment.now;
        }
        const std::string_view decision = write_if_due(moment, request ? &*request : nullptr);
        {
            const auto status = status_.lock();
            if (!status->is_object()) *status = Json::object({{"status", "pending"}});
            status->set("lastDecision", decision);
            status->set("writeBudget", budget_.snapshot(elapsed_ms(look_().now)));
        }
        if (request) {
            const Waiting served = *std::exchange(request, {});
            if (served.kind == Request::next) admission_.lock()->is_pending = false;
            served.answer->offer(decision);
            if (served.kind == Request::last) return;
        }

        auto next = requests_.pop(scope.within(pass_interval));
        if (next)
            request = *std::move(next);
        else if (next.error().cause() != timed_out)
            return;
    }
}

std::string_view CheckpointWriter::write_if_due(const SamplingMoment& moment, const Waiting* request) {
    const CheckpointBudget::Moment now{.now_ms = elapsed_ms(moment.now),
                                       .is_wanted = request != nullptr || is_playing(moment.phase)};
    if (const auto refusal = budget_.precheck(now)) return *refusal;
    const Json checkpoint = ask_all();
    Json fingerprint = checkpoint_idle_fingerprint(checkpoint);
    if (const auto refusal = budget_.decide(now, fingerprint)) return *refusal;
    return write(moment, checkpoint, request != nullptr && request->kind == Request::last, std::move(fingerprint));
}

std::string_view CheckpointWriter::write(const SamplingMoment& moment, const Json& checkpoint, bool is_final,
                                         Json fingerprint) {
    const TimePoint begun = look_().now;
    const Result<> written = write_to_archive(checkpoint, {.unix_ms = moment.unix_ms, .is_final = is_final});
    const TimePoint ended = look_().now;
    const auto took_ms = static_cast<std::uint64_t>((ended - begun) / 1ms);
    if (written)
        budget_.record_success(elapsed_ms(ended), took_ms, std::move(fingerprint));
    else
        budget_.record_failure(elapsed_ms(ended));

    const auto status = status_.lock();
    const Json last_success =
        written ? Json(moment.unix_ms) : std::as_const(*status)["lastSuccessfulCheckpointAtUnixMs"];
    *status = Json::object({{"status", written ? "ready" : "write_failed"},
                            {"errorCode", written ? Json() : Json("checkpoint_io_failed")},
                            {"lastAttemptAtUnixMs", moment.unix_ms},
                            {"lastSuccessfulCheckpointAtUnixMs", last_success},
                            {"lastWriteDurationMs", took_ms},
                            {"ioErrorKind", written ? Json() : Json(io_error_kind(written.error()))}});
    return written ? "saved" : "write_failed";
}

Result<> CheckpointWriter::write_to_archive(const Json& checkpoint, const SessionArchive::Moment& moment) {
    if (!archive_) archive_ = TRY(SessionArchive::open(place_->folder, place_->run));
    return archive_->write(checkpoint, moment);
}

Json CheckpointWriter::ask_all() const {
    Json checkpoint = Json::object();
    for (const std::string_view section : checkpoint_sections) checkpoint.set(section, snapshots_.take(section));
    return checkpoint;
}

std::uint64_t CheckpointWriter::elapsed_ms(TimePoint now) const {
    return static_cast<std::uint64_t>((now - started_) / 1ms);
}

std::string_view CheckpointWriter::request(const Scope& scope, Request kind) {
    if (!has_started_) return "not_started";
    if (kind == Request::next) {
        const TimePoint now = scope.clock().now();
        const auto admission = admission_.lock();
        if (admission->last && now - *admission->last < request_interval) return "request_rate_limited";
        if (std::exchange(admission->is_pending, true)) return "coalesced";
        admission->last = now;
    }
    const auto answer = std::make_shared<Queue<std::string_view>>(1);
    if (!requests_.offer({.kind = kind, .answer = answer})) {
        if (kind == Request::next) admission_.lock()->is_pending = false;
        return "busy_or_stopped";
    }
    return answer->pop(scope.within(answer_limit)).value_or("pending_or_stopped");
}

Json CheckpointWriter::history(const Scope& scope) {
    const std::string_view refresh = request(scope, Request::next);
    Json history = build_session_history(place_ ? place_->folder : std::filesystem::path(),
                                         place_ ? place_->run.session_id : "", scope.clock().unix_ms_u64());
    if (!place_) history.set("readStatus", "unavailable");
    history.set("currentCheckpointRefresh", refresh);
    history.set("writerStatus", status_.copy());
    return history;
}

}
