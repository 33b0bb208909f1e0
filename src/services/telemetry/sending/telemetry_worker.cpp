/*
 * Runs one telemetry cycle a minute for whoever is signed in: settle what is pending, read the
 * consent, ask what the service accepts, pack new matches, then report an oversized game and send
 * one due package. A cycle stops early when a condition fails, and the next one starts afresh from
 * what is stored. Both transfers of a round run under supervise(), without work_.preparing, while
 * their results are stored under that mutex through hold_off_refusals(). Both compare
 * work_.refusals with the count read before the step began, and so notice that the player has said
 * no since.
 */
#include "services/telemetry/sending/telemetry_worker.hpp"
#include <algorithm>
#include "services/telemetry/consent/preference_store.hpp"

namespace tarnivel::telemetry {

namespace {

// After these, the service is done with a package, though it hasn't taken it.
bool settles_request(std::optional<int> status) {
    // Any status not listed, such as 503, or no status at all leaves open whether the package
    // arrived, so its request stays uncertain.
    constexpr int settling[] = {400, 401, 403, 409, 413, 422, 429};
    return status && std::ranges::find(settling, *status) != std::end(settling);
}

}

void TelemetryWorker::run(const Scope& scope) {
    do run_cycle(scope);
    while (scope.sleep(1min));
}

void TelemetryWorker::run_cycle(const Scope& scope) {
    const auto session = current_telemetry_session(work_.settings());
    if (!session) return;
    static_cast<void>(work_.settle_pending_operation(scope, *session));  // else the next cycle tries again
    const auto consent = read_consent(work_.settings(), session->user);
    // By now another player may be signed in, whose matches this consent doesn't cover.
    if (!consent || !work_.is_still(*session)) return;
    if (!consent->allows_telemetry(work_.channel)) {
        // Clearing here too catches packages that TelemetryRequests::refuse() couldn't remove
        // after the no was stored.
        if (const auto queue = work_.queue(session->user)) static_cast<void>(queue->clear());
        return;
    }

    const TelemetryExchange exchange(work_.service, *session);
    const auto service = ask_capabilities(scope, *session, exchange);
    const auto player = telemetry_identity_scope(work_.settings());
    // The player is read anew after the service has answered. Packing stands last, so that it only
    // runs when every check before it has passed.
    if (!service || !player || player->session != *session || !telemetry_upload_allowed(work_.context, *player) ||
        !packer_.pack_new_matches(scope, *player, *service))
        return;
    const Round round{scope, *player, *service, exchange};
    // Having nothing to report counts as success, so one cycle can send both the report and a
    // package. Only a failure, such as a no given meanwhile, puts the package off.
    if (report_oversized_game(round)) static_cast<void>(send_next_package(round));
}

std::optional<Capabilities> TelemetryWorker::ask_capabilities(const Scope& scope, const TelemetrySession& session,
                                                              const TelemetryExchange& exchange) const {
    const auto answer = exchange.ask(scope, backend::endpoint::telemetry_capabilities);
    // No answer leaves an earlier grant as it is; only an answer that can't be read as
    // capabilities withdraws it.
    if (!answer.json) return {};
    auto service = Capabilities::read(*answer.json, work_.channel);
    if (!service)
        withdraw_capability_grant(work_.context.bridge, session);
    else if (work_.is_still(session))
        record_capability_grant(work_.context.bridge, session, work_.now_ms());
    return service;
}

Result<> TelemetryWorker::report_oversized_game(const Round& round) const {
    if (work_.channel != "beta" || !round.service.oversized_observation) return {};
    // Taken before anything is read, so that a no given during the reading counts as well.
    const std::uint64_t refusals = work_.refusals;
    const auto known = TRY(update_account_preference(work_.settings(), round.player.session.user, work_.now_ms()));
    const OversizedGame* game = known.record.first_unreported_oversized_game();
    if (!game) return {};
    const Json told = Json::object({{"event_id", game->event_id}, {"upload_epoch", round.service.upload_epoch}});
    const auto answer = supervise(round, refusals, [&](const Scope& scope) {
        return round.exchange.ask(scope, backend::endpoint::telemetry_oversized, told);
    });
    if (!answer) return fail(std::string(unavailable));
    // The game stays unmarked, so a later cycle can report it, and the package may still go out in
    // this one.
    if (!answer->is_success()) return {};
    // Kept in a variable so that the lock lasts until change() has stored the mark.
    const auto held = TRY(hold_off_refusals(round, refusals));
    return change(round, [&](AccountPreference& record) -> Result<> {
        record.mark_oversized_reported(*game->event_id);
        return {};
    });
}

Result<> TelemetryWorker::send_next_package(const Round& round) const {
    const std::uint64_t refusals = work_.refusals;
    const TelemetryQueue queue = TRY(work_.queue(round.player.session.user));
    auto due = TRY(queue.next_due(work_.now_ms()));
    if (!due) return {};
    std::vector<std::string> in_queue;
    for (const QueuedPackage& package : TRY(queue.list())) in_queue.push_back(package.request_id);
    {
        // Until its outcome is known, a refusal has to name it.
        const auto held = TRY(hold_off_refusals(round, refusals));
        // The request is stored before anything is sent, so it stays on record even if the program
        // ends during the transfer. The lock ends with this block, since refuse() waits for it and
        // would otherwise be held up until the transfer is over.
        TRY(change(round, [&](AccountPreference& record) {
            return record.add_uncertain_request(due->package.request_id, in_queue);
        }));
    }
    const auto answer = supervise(round, refusals, [&](const Scope& scope) {
        return round.exchange.send_package(scope, due->package.request_id, std::move(due->content),
                                           round.service.upload_epoch);
    });
    return answer ? note_outcome(round, queue, due->package, *answer, refusals) : Result<>();
}

Result<> TelemetryWorker::note_outcome(const Round& round, const TelemetryQueue& queue, const QueuedPackage& package,
                                       const TelemetryExchange::Answer& answer, std::uint64_t refusals) const {
    const auto receipt = answer.json ? read_receipt(*answer.json) : std::nullopt;
    // A receipt for other content, with a different hash or size, counts as none.
    const bool is_taken = receipt && receipt->sha256 == package.sha256 && receipt->size_bytes == package.size_bytes;
    const auto held = hold_off_refusals(round, refusals);
    // Sending has been disallowed meanwhile: the receipt isn't stored, and the request stays on
    // record as uncertain.
    if (is_taken && !held) return {};
    // With 409 the request is struck off and then noted as a failure; with 503 it is only noted as
    // a failure and stays uncertain.
    if (held && (is_taken || settles_request(answer.refusal)))
        TRY(change(round, [&](AccountPreference& record) -> Result<> {
            record.remove_uncertain_request(package.request_id);
            return {};
        }));
    return is_taken ? queue.record_receipt(package.request_id, *receipt)
                    : queue.record_failure(package.request_id, answer.refusal, work_.now_ms());
}

std::optional<TelemetryExchange::Answer> TelemetryWorker::supervise(const Round& round, std::uint64_t refusals,
                                                                    const Transfer& transfer) const {
    Cancellable running(round.scope);
    const Task watch = work_.context.tasks.start("telemetry: may it be sent?", [&](const Scope& scope) {
        // A no is noticed within about 250 ms, however long the transfer would run.
        while (scope.sleep(250ms))
            if (!is_allowed(round, refusals)) return running.cancel();
    });
    auto answer = transfer(running.scope());
    // The watch uses running by reference, so it has to end before running does. Joining it first
    // also makes the check below final, as it can't cancel any more after that.
    watch.request_stop();
    watch.join();
    // Even an answer that did arrive is dropped after a cancel, which leaves a package's request
    // uncertain.
    if (running.scope().stopping()) return {};
    return answer;
}

bool TelemetryWorker::is_allowed(const Round& round, std::uint64_t refusals) const {
    // The count catches what the present consent can't show: a no followed by a yes between two
    // looks, when it has gone from 3 to 4 though uploading is allowed again.
    return work_.refusals == refusals && telemetry_upload_allowed(work_.context, round.player);
}

Result<std::unique_lock<std::mutex>> TelemetryWorker::hold_off_refusals(const Round& round,
                                                                        std::uint64_t refusals) const {
    // Locking comes before the check, since refuse() raises the count under the same mutex; the
    // other way round, a no could slip in between.
    std::unique_lock held(work_.preparing);
    if (!is_allowed(round, refusals)) return fail(std::string(unavailable));
    return held;
}

Result<> TelemetryWorker::change(const Round& round, const std::function<Result<>(AccountPreference&)>& change) const {
    TRY(update_account_preference(work_.settings(), round.player.session.user, work_.now_ms(), change));
    return {};
}

}
