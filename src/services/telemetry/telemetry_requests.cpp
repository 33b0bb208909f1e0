/*
 * Checks what a page asks about telemetry and carries it out for one sign-in.
 * check_telemetry_request() looks at the form only; answer() then does the one action and, if it
 * succeeded, replies with a fresh state(). Lasting choices go into the stored account record
 * through change(), while a pending invite lives in work_.invite, which has a lock of its own. A
 * no goes through refuse(), which reaches the telemetry worker by way of work_.preparing and
 * work_.refusals.
 */
#include "services/telemetry/telemetry_requests.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/record_reader.hpp"
#include "services/bridge/gameflow.hpp"

namespace tarnivel::telemetry {

namespace {

std::unexpected<Error> refused() { return fail(std::string(unavailable)); }
std::unexpected<Error> failed_to_store() { return fail(std::string(storage_failed)); }

}

Result<> check_telemetry_request(const Json& request) {
    // The values are read for the reader's verdict alone, which result() gives at the end.
    RecordReader read(request);
    const std::string action = read.text("action");
    if (action == "setEnabled") {
        static_cast<void>(read.boolean("enabled"));
        static_cast<void>(read.text("source"));
        read.refuse_others({"action", "enabled", "source"});
    } else if (one_of(action, {"inviteEvent", "inviteShown", "inviteDecision"})) {
        // An inviteDecision has to carry a decision and is refused with a trigger; for the other
        // two it is the other way round.
        const std::string_view field = action == "inviteDecision" ? "decision" : "trigger";
        static_cast<void>(read.text(field));
        read.refuse_others({"action", field});
    } else if (!one_of(action, {"state", "deleteMine"})) {
        read.refuse("action");
    }
    return read.result();
}

Result<Json> TelemetryRequests::answer(const Json& request) {
    const std::string_view action = text_of(request["action"]);
    // A missing enabled counts as false, thus as a no.
    if (action == "setEnabled")
        TRY(set_enabled(request["enabled"].as_bool() == true, text_of(request["source"])));
    else if (action == "deleteMine")
        TRY(delete_everything());
    else if (action == "inviteEvent")
        TRY(consider_invite(text_of(request["trigger"])));
    else if (action == "inviteShown")
        TRY(note_shown_invite(text_of(request["trigger"])));
    else if (action == "inviteDecision")
        TRY(decide_invite(text_of(request["decision"])));
    return state();
}

Result<StoredPreference> TelemetryRequests::change(const std::function<Result<>(AccountPreference&)>& change) const {
    return update_account_preference(work_.settings(), session_.user, now_ms_, change);
}

// The player's no is stored, and nothing of his waits or is on its way any more.
Result<> TelemetryRequests::refuse(const std::function<Result<>(AccountPreference&)>& change_record) const {
    // The worker takes the same mutex before it stores a request or a receipt, so neither can come
    // between the no and the clearing of the queue.
    const std::lock_guard preparing(work_.preparing);
    if (!work_.is_still(session_)) return refused();
    TRY(change(change_record));
    // Raised once the no is stored and before the queue is cleared: even if clearing fails, the
    // worker cancels a running transfer at its next look.
    ++work_.refusals;
    const TelemetryQueue queue = TRY(work_.queue(session_.user));
    return queue.clear() ? Result<>() : failed_to_store();
}

Result<> TelemetryRequests::set_enabled(bool enabled, std::string_view source) {
    const auto switch_it = [&](AccountPreference& record) { return record.set_enabled(enabled, source, now_ms_); };
    // Only a no has to stop the worker and empty the queue; a yes just changes the record.
    if (enabled)
        TRY(change(switch_it));
    else
        TRY(refuse(switch_it));
    forget_invite();
    // What the service doesn't confirm now, it is asked for every minute.
    if (!enabled) static_cast<void>(work_.settle_pending_operation(scope_, session_));
    return {};
}

Result<> TelemetryRequests::delete_everything() {
    // The wish is stored first, so if settling fails it is still there for the worker's next
    // cycles, though the player gets an error now.
    TRY(refuse([&](AccountPreference& record) -> Result<> {
        record.request_deletion(now_ms_);
        return {};
    }));
    TRY(work_.settle_pending_operation(scope_, session_));
    const auto consent = TRY(read_consent(work_.settings(), session_.user));
    // Settling without an error isn't enough: a deletion that is still pending is reported as a
    // failure.
    return consent.deletion_pending ? refused() : Result<>();
}

Result<> TelemetryRequests::consider_invite(std::string_view trigger) {
    if (!is_invite_trigger(trigger)) return refused();
    const StoredPreference known = TRY(change());
    // Not being allowed to invite is no error; there is just no new invite.
    if (!may_invite(known.record, trigger, moment(known))) return {};
    const auto invite = work_.invite.lock();
    // An invite this player already has keeps its first trigger and its shown mark; one of another
    // player is replaced.
    if (!*invite || (*invite)->user != session_.user) *invite = PendingInvite{session_.user, std::string(trigger)};
    return {};
}

Result<> TelemetryRequests::note_shown_invite(std::string_view trigger) {
    const auto invite = own_invite();
    if (!invite || invite->trigger != trigger) return refused();
    // A page may report the same invite twice, but shown_count rises only once.
    if (invite->shown) return {};
    const InviteMoment now = moment(TRY(change()));
    TRY(change([&](AccountPreference& record) -> Result<> {
        // Asked again on the very record that is about to change, since it may differ from the one
        // the invite was based on.
        if (!may_invite(record, trigger, now)) return refused();
        record.invite.shown_count += 1;
        record.invite.last_shown_at_ms = now_ms_;
        record.invite.last_trigger = trigger;
        return {};
    }));
    // Marked only after the record is stored, so that after a failed store the page can report it
    // again. The invite may be gone by now, hence the check.
    if (const auto shown = work_.invite.lock(); *shown) (*shown)->shown = true;
    return {};
}

Result<> TelemetryRequests::decide_invite(std::string_view decision) {
    if (!one_of(decision, {"decline", "dismiss"})) return refused();
    TRY(change([&](AccountPreference& record) -> Result<> {
        // A decline lasts: a later dismiss leaves it true.
        record.invite.declined |= decision == "decline";
        return {};
    }));
    forget_invite();
    return {};
}

InviteMoment TelemetryRequests::moment(const StoredPreference& known) const {
    return {work_.channel, bridge::current_gameflow_phase(work_.context.bridge), known.install_seen_at_ms, now_ms_};
}

std::optional<PendingInvite> TelemetryRequests::own_invite() const {
    auto invite = work_.invite.copy();
    return invite && invite->user == session_.user ? std::move(invite) : std::nullopt;
}

void TelemetryRequests::forget_invite() {
    const auto invite = work_.invite.lock();
    // An invite that meanwhile belongs to another player stays.
    if (*invite && (*invite)->user == session_.user) invite->reset();
}

Result<Json> TelemetryRequests::state() {
    if (!work_.is_still(session_)) return refused();
    const Consent consent = TRY(change())
    .record.consent;
    const TelemetryQueue queue = TRY(work_.queue(session_.user));
    const auto packages = queue.list();
    if (!packages) return failed_to_store();
    const auto sent = TelemetryExchange(work_.service, session_).ask(scope_, backend::endpoint::telemetry_mine);
    // Another player may have signed in while the service was being asked, and he mustn't get
    // these numbers.
    if (!work_.is_still(session_)) return refused();

    const auto known_here = std::ranges::count_if(*packages, [](const auto& one) { return one.report_id.has_value(); });
    // If the service lists 12 items, uploadedCount is 12, even with only 5 reports known here;
    // without a list it is those 5.
    const Json* listed = sent.json ? sent.json->find("items") : nullptr;
    const auto invite = consent.is_on(work_.channel) ? std::nullopt : own_invite();
    return Json::object(
        {{"schemaVersion", "game_telemetry_state_v1"},
         {"available", true},
         {"enabled", consent.is_on(work_.channel)},
         {"channel", work_.channel},
         {"inviteEligible", invite.has_value()},
         {"inviteTrigger", invite ? Json(invite->trigger) : Json()},
         {"uploadedCount", listed && listed->is_array() ? listed->size() : static_cast<std::size_t>(known_here)},
         {"pendingCount", std::ranges::count_if(*packages, &QueuedPackage::may_still_be_sent)}});
}

}
