#pragma once
#include <memory>
#include <span>
#include "coach/context/status_bubble.hpp"
#include "coach/quests/training_challenge/views.hpp"

// Whether what happens in a match is what the player has set himself to train
namespace tarnivel::coach {

struct ChallengeTick {
    std::span<const Json> events;  // of the whole match: domain events
    double game_time = 0;
    std::uint64_t now_ms = 0;
    bool tells_every_death = false;                    // whether the events do
    const StatusLightEntry* resource_light = nullptr;  // what the coach has just advised; null when that is old
    const StatusLightEntry* gank_light = nullptr;
};

// Judges one match for one challenge.
class ChallengeJudge {
public:
    virtual ~ChallengeJudge() = default;
    virtual void judge(const ChallengeTick& tick, const ChallengeTier& tier) = 0;
    virtual ChallengeCount count() const = 0;
    virtual std::uint64_t unassessed() const { return 0; }  // what might have been one or the other
    virtual Json view(std::uint64_t now_ms) const = 0;      // "training_challenge_v1"
};

std::unique_ptr<ChallengeJudge> make_challenge_judge(const TrainingChallenge& challenge);

// One for each kind of challenge
std::unique_ptr<ChallengeJudge> make_impact_judge(const TrainingChallenge& challenge);
std::unique_ptr<ChallengeJudge> make_death_judge(const TrainingChallenge& challenge);
std::unique_ptr<ChallengeJudge> make_chance_judge(const TrainingChallenge& challenge);

// What is shown of one attempt. The times are the game's, in seconds; none while it isn't settled.
struct AttemptRecord {
    std::string id;
    std::string_view lane, lane_label, kind, result, result_label;
    double opened = 0;
    std::optional<double> settled;
    std::string summary, reason;
    std::vector<std::string> evidence;
};
Json attempt_record_json(const AttemptRecord& record);

}
