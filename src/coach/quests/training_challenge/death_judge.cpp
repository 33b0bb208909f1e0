/*
 * Judges three stretches of the early game by the deaths of the player. Each tick brings the
 * events of the whole match; once a stretch is over, settle looks through them and add files one
 * record as a success, a miss or unassessed. The number of records doubles as the index of the
 * next stretch, so they are settled in order and a settled one isn't opened again. Unassessed
 * stretches have a record but don't count as attempts.
 */
#include <fmt/format.h>
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/spellings.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/live_snapshot.hpp"
#include "coach/facts/domain_events.hpp"
#include "coach/quests/task_evidence.hpp"
#include "coach/quests/training_challenge/judge.hpp"

// The player doesn't die for nothing: each stretch of the early game is judged once, at its end.
namespace tarnivel::coach {

namespace {

// The start is excluded and the end included, so a death at 360 belongs to the first stretch alone
// and none is judged twice. Time 0 would fall out by that rule and is let in for the stretch that
// starts there.
struct Stretch {
    double start, end;
    bool contains(double time) const { return time <= end && (time > start || (start == 0 && time == 0)); }
};
constexpr Stretch stretches[] = {{0, 360}, {360, 600}, {600, 840}};

class DeathJudge : public ChallengeJudge {
public:
    explicit DeathJudge(const TrainingChallenge& challenge) : challenge_(challenge) {}

    // A loop, since a tick can come late: if the first one is at 700, the stretches that end at
    // 360 and 600 are both settled from it. Each settle adds exactly one record, which moves the
    // loop on. The tier plays no part here; outcome_of in the profile compares the successes with
    // its target.
    void judge(const ChallengeTick& tick, const ChallengeTier&) override {
        while (records_.size() < std::size(stretches) && tick.game_time >= stretches[records_.size()].end)
            settle(stretches[records_.size()], tick);
    }

    // A success, a miss and an unassessed stretch give two attempts and one success, yet the count
    // is closed, as all three stretches have a record.
    ChallengeCount count() const override {
        return {.attempts = records_.size() - unassessed_,
                .successes = successes_,
                .is_closed = records_.size() == std::size(stretches)};
    }
    std::uint64_t unassessed() const override { return unassessed_; }

    Json view(std::uint64_t) const override {
        Json view = challenge_match_view(challenge_, count(), records_);
        Json& progress = view.member("progress");
        progress.set("unassessedCheckpoints", unassessed_);
        // Unassessed stretches are used up too, so what remains is counted from the records and
        // not from the attempts.
        set_both(progress, "remainingAttempts", "remaining_attempts", std::size(stretches) - records_.size());
        return view;
    }

private:
    // Three ways out: a low-value death is a miss, no death or none but confirmed valuable ones is
    // a success, and anything between is unassessed. If the events may leave out deaths, neither a
    // miss nor a success is given.
    void settle(const Stretch& stretch, const ChallengeTick& tick) {
        std::optional<double> thrown_away;
        bool is_sure = tick.tells_every_death;
        for (const Json& event : tick.events) {
            const double time = domain_event_time(event);
            if (!is_player_death(event) || !stretch.contains(time)) continue;
            // The earliest low-value death is kept, whatever the order of the events, because the
            // reason names its time.
            if (is_low_value_death(event)) thrown_away = std::min(time, thrown_away.value_or(time));
            // A single death of any other quality takes the certainty away for the whole stretch.
            is_sure &= event["evidence"]["deathQuality"] == "valuable_confirmed";
        }
        if (tick.tells_every_death && thrown_away)
            add(stretch, {.result = "missed",
                          .result_label = "未稳住",
                          .summary = "无收益阵亡 · 未稳住",
                          .reason = format_game_clock(*thrown_away) + " 出现无收益阵亡。",
                          .evidence = {"死亡前后没有记录到明确交换收益", "这次阵亡发生在本段检查内"}});
        else if (is_sure)
            add(stretch,
                {.result = "success",
                 .result_label = "已稳住",
                 .summary = "止损检查 · 已稳住",
                 .reason = "这段时间没有无收益阵亡。",
                 .evidence = {"本段没有记录到无收益阵亡", "资料不足的检查不计成绩，同期收益不直接证明死亡价值"}});
        else
            add(stretch, {.result = "unassessed",
                          .result_label = "资料不足",
                          .summary = "止损检查 · 资料不足",
                          .reason = "本段资料不足，不能确认死亡及交换情况，本次不计入训练成绩。",
                          .evidence = {"同期团队收益不直接证明这次阵亡有价值"}});
    }

    void add(const Stretch& stretch, AttemptRecord record) {
        successes_ += record.result == "success" ? 1 : 0;
        unassessed_ += record.result == "unassessed" ? 1 : 0;
        // The record holds only a view of the lane, so this string has to live until
        // attempt_record_json has run.
        const std::string lane = to_lower(challenge_.role == "ADC" ? "bottom" : challenge_.role);
        record.id = fmt::format("{}_{}", challenge_.id, records_.size() + 1);
        record.lane = lane;
        record.lane_label = challenge_role_label_zh(challenge_.role);
        record.kind = challenge_.kind;
        record.opened = stretch.start;
        record.settled = stretch.end;
        const std::string end = format_game_clock(stretch.end);
        record.summary = end + " " + record.summary;
        Json& json = records_.emplace_back(attempt_record_json(record));
        // Set on the stored record itself, as AttemptRecord has no field for the label of a
        // stretch.
        set_both(json, "segmentLabel", "segment_label", format_game_clock(stretch.start) + "-" + end);
    }

    // Held by reference: the challenge must outlive the judge.
    const TrainingChallenge& challenge_;
    std::vector<Json> records_;  // one for each stretch that is over
    std::uint64_t successes_ = 0, unassessed_ = 0;
};

}

std::unique_ptr<ChallengeJudge> make_death_judge(const TrainingChallenge& challenge) {
    return std::make_unique<DeathJudge>(challenge);
}

}
