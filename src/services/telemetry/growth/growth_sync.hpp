#pragma once
#include <atomic>
#include <deque>
#include "base/game/game_phase.hpp"
#include "services/telemetry/growth/growth_upload.hpp"

// Follows each ranked match from champion select to its official record, so that the player can tell whether he gets
// better. One managed object.
namespace tarnivel::telemetry {

struct GrowthObservation {
    const Json& snapshot;
    std::string_view champion_key;
    const Json& sidecar_frame;  // null in smooth mode, and without a sidecar
};

class GrowthSync {
public:
    GrowthSync(const bridge::ServiceContext& context, backend::Service& service)
        : context_(context), upload_(context, service) {}

    // Of the League client: a phase that is about to change, and every report of one
    void follow_phase_change(GamePhase old_phase, GamePhase phase);
    void follow_phase(GamePhase phase);

    // In each tick of the coach. Only when the snapshot was taken as a sample does anybody want what stands on the map.
    void observe(const Json& snapshot);
    bool wants_chances(const Json& snapshot) const;
    void advance(const GrowthObservation& observation);

    void note_coach_call(std::int64_t game_id, const Json& call, double game_time);
    void note_heard_reminder(std::int64_t game_id, const Json& decision, double game_time);

    // For a review: what was measured of a finished match. Null where nothing is known.
    Json observations_of(std::int64_t game_id, const Json& detail, const Json& timeline) const;

private:
    using FinishedRecord = std::shared_ptr<const LiveRecord>;
    struct State {
        std::optional<DraftBinding> binding;  // from champion select to the first look at the match
        std::optional<LiveRecord> record;
        std::deque<FinishedRecord> finished;  // the latest first
        std::set<std::int64_t> uploading;
    };

    std::optional<DraftBinding> binding_of_draft() const;
    bool is_due(std::int64_t game_id, std::int64_t now_ms) const;
    void begin(const Json& snapshot, std::int64_t game_id, const settings::AccountScope& player);
    void ask_whether_wanted(const settings::AccountScope& player, std::int64_t game_id);
    void end_match();
    void resume_pending();
    FinishedRecord finished_record(std::int64_t game_id, const settings::AccountScope& player) const;
    // The record of a match that goes on, for its own player. The function is called with the lock held.
    template <class F>
    void with_record(std::int64_t game_id, const F& change);

    const bridge::ServiceContext context_;
    GrowthUpload upload_;
    Guarded<State> state_;
    Guarded<std::optional<TimePoint>> resumed_at_, cleaned_at_;
};

// Does nothing where nobody follows matches.
void update_growth_observations(const bridge::ServiceContext& context, const Json& snapshot);
bool growth_wants_snapshot(const bridge::ServiceContext& context, const Json& snapshot);
void sync_growth_events(const bridge::ServiceContext& context, const GrowthObservation& observation);

}
