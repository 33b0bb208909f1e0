#include "coach/runtime/sample_annotator.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/player_lookup.hpp"
#include "coach/backend/mainline_session.hpp"
#include "coach/backend/sidecar_observation.hpp"
#include "coach/context/lcu_cycle.hpp"
#include "coach/facts/live_champion_state.hpp"
#include "coach/facts/match_state_value.hpp"
#include "coach/runtime/coach_runtime.hpp"
#include "coach/runtime/replay_reference.hpp"
#include "platform/web_view/application.hpp"
#include "services/evidence/minimap_binding.hpp"

namespace tarnivel::coach {

namespace {

Json map_evidence(const CoachServices& services, const Json& snapshot) {
    const Json context = run_lcu_cycle(services.bridge, read_live_match(snapshot)).context;
    const Json& player = active_player_json(snapshot, context);
    Json observation = fetch_ostrel_observation(services, self_champion_key(player, snapshot), context);
    evidence::build_map_position_evidence(observation, context, build_live_champion_state(snapshot, context, player),
                                          snapshot);
    return observation;
}

// The estimate looks back over the match that is recorded, at the recording's own pace.
class RecordedChances {
public:
    Json at(const live_client::LiveClientSnapshot& snapshot) {
        if (std::exchange(game_, snapshot.identity.game) != snapshot.identity.game) state_ = {};
        return evaluate_match_state_value(snapshot.document, state_);
    }

private:
    std::string game_;
    MatchStateValueState state_;
};

}

recording::SampleAnnotator sample_annotator(const bridge::ServiceContext& context) {
    auto chances = std::make_shared<Guarded<RecordedChances>>();
    return [&managed = context.application.managed(), chances](recording::SampleEvidence& evidence,
                                                               const live_client::LiveClientSnapshot& snapshot) {
        auto* coach = managed.find<CoachRuntime>();
        if (!coach) return;
        evidence.map_evidence = map_evidence(coach->services, snapshot.document);
        evidence.coach_references = replay_coach_reference(coach->live);
        evidence.game_version = mainline_game_version(coach->services, snapshot.document);
        evidence.match_state_value = chances->lock()->at(snapshot);
    };
}

}
