#pragma once
#include <memory>
#include "services/backend/service.hpp"
#include "services/bridge/service_context.hpp"
#include "services/telemetry/growth/live_record.hpp"

// Tells the service of finished matches, for players who allow that
namespace tarnivel::telemetry {

class GrowthUpload {
public:
    GrowthUpload(const bridge::ServiceContext& context, backend::Service& service)
        : context_(context), service_(service) {}

    bool is_wanted(const Scope& scope, const settings::AccountScope& player) const;

    // Until the official record of the match is complete; what is left after some minutes waits for resume().
    void follow(const Scope& scope, const LiveRecord& record);
    // A match that wasn't told completely. The record is there as long as the program runs.
    bool may_resume(const settings::AccountScope& player, const Json& entry) const;
    void resume(const Scope& scope, const settings::AccountScope& player, const Json& entry,
                const LiveRecord* record) const;

private:
    bool may_send(const settings::AccountScope& player) const;  // it is still he, and he allows it
    // The same for one match. What began before his last choice isn't told any more, and doesn't wait for it either.
    bool may_tell(const settings::AccountScope& player, std::int64_t game_id, std::int64_t began_ms) const;
    bool send(const Scope& scope, const settings::AccountScope& player, const Json& package) const;
    Json detail_of(const Scope& scope, std::int64_t game_id) const;  // null while there is none
    Json timeline_of(const Scope& scope, std::int64_t game_id) const;
    void store_pending(const settings::AccountScope& player, std::int64_t game_id, Json entry) const;

    const bridge::ServiceContext context_;
    backend::Service& service_;
};

// What changed in a match's chances, for who looks into it; for a month
void write_growth_trace(const LiveRecord& record);
void clean_growth_traces();

}
