/*
 * Ties a request to the sign-in it came from: player and time are fixed at construction, while
 * consent, queue and invite are reached through the shared TelemetryWork.
 */
#pragma once
#include "services/telemetry/consent/invites.hpp"
#include "services/telemetry/consent/preference_store.hpp"
#include "services/telemetry/sending/telemetry_work.hpp"

namespace tarnivel::telemetry {

// The player's own wishes, from the main window, for one sign-in
class TelemetryRequests {
public:
    // The time is read once, so everything stored through this object bears the same moment. work
    // and scope are kept by reference and must outlive it.
    TelemetryRequests(TelemetryWork& work, const Scope& scope, TelemetrySession session)
        : work_(work), scope_(scope), session_(std::move(session)), now_ms_(work.now_ms()) {}

    Result<Json> answer(const Json& request);

private:
    Result<> set_enabled(bool enabled, std::string_view source);
    Result<> delete_everything();
    Result<> consider_invite(std::string_view trigger);
    Result<> note_shown_invite(std::string_view trigger);
    Result<> decide_invite(std::string_view decision);
    Result<Json> state();

    // Without an argument it changes nothing and serves to read the stored preference.
    Result<StoredPreference> change(const std::function<Result<>(AccountPreference&)>& change = [](AccountPreference&) {
        return Result<>();
    }) const;
    Result<> refuse(const std::function<Result<>(AccountPreference&)>& change_record) const;
    InviteMoment moment(const StoredPreference& known) const;
    std::optional<PendingInvite> own_invite() const;
    void forget_invite();

    TelemetryWork& work_;
    const Scope& scope_;
    const TelemetrySession session_;
    const std::uint64_t now_ms_;
};

// Whether a page may send this; else what is wrong with it
Result<> check_telemetry_request(const Json& request);

}
