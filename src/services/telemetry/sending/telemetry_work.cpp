/*
 * Opens a user's queue and settles a revocation or deletion that the service hasn't confirmed yet.
 * The operation is read from the stored preference, sent, and acknowledged there only after the
 * service has agreed and the local queue is empty, so a failure on the way leaves it to be tried
 * again.
 */
#include "services/telemetry/sending/telemetry_work.hpp"
#include "services/telemetry/consent/preference_store.hpp"

namespace tarnivel::telemetry {

Result<TelemetryQueue> TelemetryWork::queue(std::string_view user) const {
    const auto folder = collected_data_folder();
    auto queue = folder ? TelemetryQueue::open(*folder, user, channel) : std::unexpected(folder.error());
    if (!queue) return fail(std::string(storage_failed));
    return queue;
}

Result<> TelemetryWork::settle_pending_operation(const Scope& scope, const TelemetrySession& session) {
    using enum AccountPreference::Operation;
    const auto not_done = fail(std::string(unavailable));
    const auto permit = settling_.acquire(scope);
    // The wait for the permit may be long, so the session is compared after it, and once more
    // after the request.
    if (!permit || !is_still(session)) return not_done;
    const AccountPreference asked = TRY(update_account_preference(settings(), session.user, now_ms()))
    .record;
    if (asked.consent.is_settled()) return {};

    // Deletion goes first if it is pending. It counts as done only when the answer also reports 0
    // pending; a revocation needs just the success.
    const auto operation = asked.consent.deletion_pending ? deletion : revocation;
    const TelemetryExchange exchange(service, session);
    const auto answer = operation == deletion
                            ? exchange.ask(scope, backend::endpoint::telemetry_deletion)
                            : exchange.ask(scope, backend::endpoint::telemetry_revocation,
                                           Json::object({{"request_ids", asked.uncertain_request_ids}}));
    const bool is_done = answer.is_success() && (operation != deletion || (*answer.json)["pending"].as_u64() == 0);
    if (!is_done || !is_still(session)) return not_done;
    // What waited when he said so may still be there, if the program was killed just then or the disk failed.
    if (!TRY(queue(session.user)).clear()) return fail(std::string(storage_failed));
    TRY(update_account_preference(settings(), session.user, now_ms(), [&](AccountPreference& record) -> Result<> {
        // Passes the generation read before the request, as the record may have changed while the
        // answer was awaited.
        record.acknowledge(operation, asked.operation_generation);
        return {};
    }));
    return {};
}

}
