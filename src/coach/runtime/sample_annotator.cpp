/*
 * Builds the function that the recorder calls with each live client snapshot to fill in the
 * coach's evidence. It runs a context cycle on the snapshot's own document, derives map positions
 * from it, and reads quests and replay references from the running coach. The estimate of the
 * chances is the one part with a memory of its own, kept between samples and begun anew for each
 * game.
 */
#include "coach/runtime/sample_annotator.hpp"
#include "base/core/json_conversions.hpp"
#include "coach/backend/sidecar_observation.hpp"
#include "coach/context/lcu_cycle.hpp"
#include "coach/facts/live_champion_state.hpp"
#include "coach/facts/match_state_value.hpp"
#include "coach/runtime/coach_runtime.hpp"
#include "coach/runtime/replay_reference.hpp"
#include "platform/web_view/application.hpp"
#include "services/evidence/minimap_binding.hpp"
#include "services/recording/session/session_identity.hpp"

namespace tarnivel::coach {

namespace {

Json map_evidence(const CoachServices& services, const LcuCycleResult& cycle,
                  const live_client::LiveClientSnapshot& snapshot) {
    // Without a game id the observation is fetched without a sample to match it with; the zero in
    // the reading is then never passed on.
    const auto game_id = recording::identity_of_snapshot(snapshot.identity).game_id;
    const sidecar::MatchReading sample{snapshot.document, snapshot.received_at_ms, game_id.value_or(0)};
    Json observation =
        fetch_ostrel_observation(services, cycle.match.own_champion(), cycle.context, game_id ? &sample : nullptr);
    evidence::build_map_position_evidence(observation, cycle.context, build_live_champion_state(cycle.match),
                                          cycle.match);
    return observation;
}

// The estimate looks back over the match that is recorded, at the recording's own pace.
class RecordedChances {
public:
    Json at(const std::string& game, const LiveMatch& match) {
        // The exchange stores the new game and returns the old one in one step. Going from game A
        // to B clears the state once; further samples of B build on it.
        if (std::exchange(game_, game) != game) state_ = {};
        return evaluate_match_state_value(match, state_);
    }

private:
    std::string game_;
    MatchStateValueState state_;
};

}

recording::SampleAnnotator sample_annotator(const bridge::ServiceContext& context) {
    // The recorder's function may be copied, and copies share this one state through the pointer.
    // The guard lets one sample at a time advance it.
    auto chances = std::make_shared<Guarded<RecordedChances>>();
    return [&managed = context.application.managed(), chances](recording::SampleEvidence& evidence,
                                                               const live_client::LiveClientSnapshot& snapshot) {
        // Looked up for each sample, because the coach may start or stop while the annotator
        // exists. Without him the evidence stays as it was.
        auto* coach = managed.find<CoachRuntime>();
        if (!coach) return;
        const LcuCycleResult cycle = run_lcu_cycle(coach->services, read_live_match(snapshot.document));
        evidence.map_evidence = map_evidence(coach->services, cycle, snapshot);
        // The quest state is read while the temporary lock lives, and the lock is gone again
        // before the next line passes on the guarded state.
        evidence.quests = *coach->live.lock()->quests.last_quest_state;
        evidence.coach_references = replay_coach_reference(coach->live);
        evidence.game_version = text_or_null(cycle.match.version);
        evidence.match_state_value = chances->lock()->at(snapshot.identity.game, cycle.match);
    };
}

}
