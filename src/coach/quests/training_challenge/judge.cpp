/*
 * Picks the judge that fits the kind of a challenge and turns the attempts that judges file into
 * JSON.
 */
#include "coach/quests/training_challenge/judge.hpp"
#include "base/core/json_conversions.hpp"
#include "base/core/spellings.hpp"

namespace tarnivel::coach {

// Any kind not named here goes to the impact judge, which needs a row for the challenge in its
// table.
std::unique_ptr<ChallengeJudge> make_challenge_judge(const TrainingChallenge& challenge) {
    if (challenge.kind == "risk") return make_death_judge(challenge);
    return one_of(challenge.kind, {"gank", "resource"}) ? make_chance_judge(challenge) : make_impact_judge(challenge);
}

// The success flag is derived from the result, so "missed" and "unassessed" both give false;
// whoever must tell them apart has to read the result.
Json attempt_record_json(const AttemptRecord& record) {
    Json json = Json::object({{"id", record.id},
                              {"lane", record.lane},
                              {"kind", record.kind},
                              {"success", record.result == "success"},
                              {"result", record.result},
                              {"summary", record.summary}});
    set_both(json, "laneLabel", "lane_label", record.lane_label);
    set_both(json, "openedGameTimeSec", "opened_game_time_sec", record.opened);
    set_both(json, "settledGameTimeSec", "settled_game_time_sec", record.settled);
    set_both(json, "resultLabel", "result_label", record.result_label);
    set_both(json, "primaryReason", "primary_reason", record.reason);
    set_both(json, "evidenceLabels", "evidence_labels", record.evidence);
    return json;
}

}
