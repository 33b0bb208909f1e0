/*
 * Counts the kills and assists of the player in the lanes that the challenge asks for, from minute
 * 3 to minute 14. Each tick hands over all events of the match again, so seen_ remembers which
 * were counted. When the time is up, missed attempts fill the records up to the target of the
 * tier, and the judge closes for good. Records are written through add, which numbers them.
 */
#include <fmt/format.h>
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/live_snapshot.hpp"
#include "coach/facts/domain_events.hpp"
#include "coach/facts/event_evidence.hpp"
#include "coach/quests/training_challenge/judge.hpp"

// The player has a part in a kill where he is meant to: in his own lane, or where he roams to.
namespace tarnivel::coach {

namespace {

// Seconds of game time, both inclusive. The texts below speak of minutes 3 and 14 and have to
// change with them.
constexpr double earliest = 180, latest = 840;

// The array has two places, so a challenge with one lane names it twice.
struct ImpactRule {
    std::string_view challenge_id;
    std::string_view lanes[2];                      // of the victims that count
    std::string_view missed_lane, missed_label;     // where an attempt that never came is listed
    std::string_view what_was_missed, what_counts;  // why it is one
    std::string_view missed_summary;
};
constexpr ImpactRule impact_rules[] = {
    {"mid_lane_impact", {"mid", "mid"}, "mid", "中路", "你参与的中路击杀或助攻", "敌方中路击杀/助攻", "中路对拼"},
    {"top_lane_impact", {"top", "top"}, "top", "上路", "你参与的上路击杀或助攻", "敌方上路击杀/助攻", "上路对拼"},
    {"adc_bot_lane_impact",
     {"bot", "bot"},
     "bot",
     "下路",
     "你参与的下路击杀或助攻",
     "敌方 ADC 或辅助击杀/助攻",
     "下路对拼"},
    {"mid_roam_impact", {"top", "bot"}, "mid", "中路", "上路或下路游走击杀/助攻", "上路或下路击杀/助攻", "边路游走"},
    {"support_roam_impact",
     {"mid", "top"},
     "support",
     "辅助",
     "中路或上路游走击杀/助攻",
     "中路或上路击杀/助攻",
     "游走收益"},
};

class ImpactJudge : public ChallengeJudge {
public:
    // The row that is found is used at once, so a challenge that comes here must have one in
    // impact_rules.
    explicit ImpactJudge(const TrainingChallenge& challenge)
        : challenge_(challenge),
          rule_(*std::ranges::find(impact_rules, challenge.id, &ImpactRule::challenge_id)),
          is_roam_(challenge.kind == "roam") {}

    // Events are counted before the clock is looked at, so a kill at 838 still counts when the
    // next tick comes at 841. After that the misses are filled in: with a target of 2 and one
    // success, one miss is added, if the attempt limit leaves room.
    void judge(const ChallengeTick& tick, const ChallengeTier& tier) override {
        if (is_closed_) return;
        for (const Json& event : tick.events)
            if (is_open() && counts(event)) add_success(text_of(event["lane"]), domain_event_time(event));
        if (tick.game_time < latest) return;
        while (is_open() && records_.size() < tier.success_target) add_missed();
        // Full records alone don't close the count; that waits for the end of the time.
        is_closed_ = true;
    }

    ChallengeCount count() const override {
        return {.attempts = records_.size(), .successes = successes_, .is_closed = is_closed_};
    }
    Json view(std::uint64_t) const override { return challenge_match_view(challenge_, count(), records_); }

private:
    bool is_open() const { return records_.size() < challenge_.attempt_limit; }

    // Has a side effect: the key is noted as seen, and a second event with that key no longer
    // counts. The insertion comes last, so events that fail another test leave no key behind. The
    // caller asks is_open first for the same reason.
    bool counts(const Json& event) {
        const double time = domain_event_time(event);
        return is_kill_with_player(event) && time >= earliest && time <= latest &&
               std::ranges::find(rule_.lanes, text_of(event["lane"])) != std::end(rule_.lanes) &&
               seen_.insert(std::string(text_of(event["domainDedupeKey"]))).second;
    }

    // A kill has no duration, so the attempt opens and settles at the same moment.
    void add_success(std::string_view lane, double time) {
        const std::string_view label = lane_label_zh(lane);
        const std::string_view whose = is_roam_ ? "" : "敌方";
        add({.lane = lane,
             .lane_label = label,
             .result = "success",
             .result_label = "已打出",
             .opened = time,
             .settled = time,
             .summary = fmt::format("{} {}{} · 已打出", format_game_clock(time), label, is_roam_ ? "游走" : "对拼"),
             .reason = fmt::format("你参与了{}{}击杀或助攻。", whose, label),
             .evidence = {"你参与了这次击杀或助攻",
                          fmt::format("{}{}", is_roam_ ? "目标发生在" : "目标来自敌方", label),
                          "记录时间在 3-14 分钟内"}});
        ++successes_;
    }

    // Stands for an attempt that didn't come, so it has no moment of its own and spans the whole
    // time from 180 to 840.
    void add_missed() {
        add({.lane = rule_.missed_lane,
             .lane_label = rule_.missed_label,
             .result = "missed",
             .result_label = "未打出",
             .opened = earliest,
             .settled = latest,
             .summary = fmt::format("{} {} · 未打出", format_game_clock(latest), rule_.missed_summary),
             .reason = fmt::format("这局 14 分钟前没有记录到{}。", rule_.what_was_missed),
             .evidence = {fmt::format("只统计你参与的{}", rule_.what_counts), "没有打出结果时，连续进度不会增加"}});
    }

    void add(AttemptRecord record) {
        // Numbered from 1 across successes and misses, so the size has to be read before the
        // record is pushed.
        record.id = fmt::format("{}_{}", challenge_.id, records_.size() + 1);
        record.kind = challenge_.kind;
        records_.push_back(attempt_record_json(record));
    }

    const TrainingChallenge& challenge_;
    const ImpactRule& rule_;
    const bool is_roam_;
    std::vector<Json> records_;
    std::uint64_t successes_ = 0;
    // Keys of the events already counted, kept from tick to tick.
    std::set<std::string> seen_;
    bool is_closed_ = false;
};

}

std::unique_ptr<ChallengeJudge> make_impact_judge(const TrainingChallenge& challenge) {
    return std::make_unique<ImpactJudge>(challenge);
}

}
