/*
 * Turns the measures in a PushQuestion into one piece of advice by trying rules in a fixed order
 * and taking the first that applies. His own safety comes first, then the state of the wave, then
 * chances and risks elsewhere on the map, and the enemy jungler last. The chosen rule supplies the
 * stance, the headline and the keys of the other texts, while the measures go along as evidence.
 * If no rule applies, which takes an unknown wave, the answer says that it can't be judged.
 */
#include "coach/questions/pushes/push_answer.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/text.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view kind = "push_wave";
using At = LaneWaveReading::At;
using Sighting = JunglerSighting::Kind;
using Relation = JunglerSighting::Relation;

// What a rule says: all but the headline are keys of texts.
struct Advice {
    // Recorded as "matchedRule" in the evidence. The number identifies a rule and doesn't give its
    // turn: 15 is tried between 9 and 10. Several outcomes may share one, and situation() relies
    // on 7 meaning a coming spawn.
    int rule = 0;
    std::string headline;
    std::string_view first, second, label, action;
};

class PushAnswer {
public:
    // A reading counts as known when it is available and its push has a value other than
    // "unknown"; either alone isn't enough.
    explicit PushAnswer(const PushQuestion& question)
        : q_(question), is_wave_known_(question.wave.is_available && question.wave.push != "unknown") {}

    LiveAnswer answer() {
        const auto advice = decide();
        if (!advice) {
            // The evidence is added here as well, so an answer without a verdict still shows what
            // was measured, and the codes of the wave reading tell why it was unseen.
            LiveAnswer unknown = cannot_judge(kind, "live_question.push.unknown", say("push.unseen"), {}, q_.locale);
            for (const std::string_view code : q_.wave.codes) unknown.unknowns.emplace_back(code);
            unknown.evidence = facts();
            return unknown;
        }
        Json evidence = facts();
        evidence.set("matchedRule", advice->rule);
        // The action becomes the stance. The headline is used twice, as the detail of the first
        // option and as the last argument, so it is copied and not moved. The second option has
        // the general cost of pushing as its detail, whatever the rule.
        return answer_with_detail(
            {.kind = kind,
             .copy_id = "live_question.push.v2",
             .stance = advice->action,
             .locale = q_.locale,
             .conclusion = say(advice->label),
             .situation = situation(advice->rule),
             .spoken = {},
             .options = {{say(advice->first), advice->headline}, {say(advice->second), say("push.cost")}},
             .evidence = std::move(evidence)},
            advice->headline);
    }

private:
    std::string say(std::string_view key) const { return std::string(native_text(q_.locale, key)); }
    std::string time(double seconds) const { return timing_phrase(seconds, q_.locale); }

    // False for an unknown wave whatever its position says, so rules built on this need no check
    // of their own.
    bool is_at(At at) const { return is_wave_known_ && q_.wave.at == at; }
    // A sighting without an age counts as 0 seconds old and passes; exactly 20 seconds passes too.
    bool was_jungler_just_seen(Relation where) const {
        constexpr double just_now = 20;
        return q_.jungler.kind == Sighting::seen && q_.jungler.relation == where &&
               q_.jungler.seconds.value_or(0) <= just_now;
    }
    // Unseen without an age counts as long ago. Between this and the test above lies a gap: a
    // jungler unseen for 25 seconds is neither just seen nor long unseen, and for_the_jungler()
    // treats him as on the move.
    bool is_jungler_long_unseen() const {
        constexpr double long_ago = 30;
        return q_.jungler.kind == Sighting::unknown ||
               (q_.jungler.kind == Sighting::unseen && q_.jungler.seconds.value_or(long_ago) >= long_ago);
    }
    // The spawn must still lie ahead: at 0 or below it doesn't count, and neither does a missing
    // one.
    static bool is_within(const std::optional<PushQuestion::Spawn>& spawn, double seconds) {
        return spawn && spawn->second > 0 && spawn->second <= seconds;
    }

    // The first that applies; none where the wave would have to be seen for it.
    std::optional<Advice> decide() const {
        // The order is the priority. With low health he is told to hold even if his opponent is
        // dead, because the later groups are never asked once one has answered.
        if (auto danger = for_own_safety()) return danger;
        if (auto wave = for_the_wave()) return wave;
        if (auto chance = for_a_chance()) return chance;
        return for_the_jungler();
    }

    std::optional<Advice> for_own_safety() const {
        constexpr double low = 0.3;
        // Unknown health counts as a full bar, so this rule needs a real reading. Exactly 0.3
        // isn't low.
        if (q_.health.value_or(1) < low)
            return Advice{2, say("push.low_health"), "push.low_health.a", "push.low_health.b", "push.label.no", "hold"};
        if (!was_jungler_just_seen(Relation::this_side)) return {};
        // With the wave already at the enemy turret he stands far forward and should go. Anywhere
        // else, or with the wave unknown, he may stay and hold.
        if (is_at(At::enemy_turret))
            return Advice{3,
                          say("push.jungler_here"),
                          "push.jungler_here.crash",
                          "push.jungler_here.back",
                          "push.label.leave",
                          "retreat"};
        return Advice{
            3, say("push.jungler_here"), "push.jungler_here.farm", "push.jungler_here.wait", "push.label.no", "hold"};
    }

    std::optional<Advice> for_the_wave() const {
        constexpr double shortest = 15, longest = 120;
        // Must come before the plain case below, which would otherwise catch every wave at his own
        // turret.
        if (is_at(At::ally_turret) && q_.can_freeze)
            return Advice{4, say("push.freeze"), "push.freeze.a", "push.freeze.b", "push.label.no", "freeze"};
        if (is_at(At::ally_turret))
            return Advice{4,
                          say("push.clear_first"),
                          "push.clear_first.a",
                          "push.clear_first.b",
                          "push.label.cannot",
                          "clear_first"};
        // A missing timer becomes 0 and fails the lower limit. The timer is that of the first to
        // return: with two opponents back in 12 and 40 seconds the rule doesn't apply, since 12 is
        // under 15.
        const double respawn = q_.opponent_respawn.value_or(0);
        if (q_.opponents_known >= 1 && q_.opponents_dead == q_.opponents_known && respawn >= shortest &&
            respawn <= longest)
            return Advice{5,
                          native_text(q_.locale, "push.opponent_dead", fmt::arg("time", time(respawn))),
                          "push.opponent_dead.a",
                          "push.opponent_dead.b",
                          "push.label.yes",
                          "push"};
        // An unknown wave is treated like one in the middle here, so this warning can be given
        // without seeing the lane.
        const bool is_open = !is_wave_known_ || q_.wave.at == At::none;
        if (is_open && q_.opponent_is_stronger && is_jungler_long_unseen())
            return Advice{6,
                          say("push.opponent_stronger"),
                          "push.opponent_stronger.a",
                          "push.opponent_stronger.b",
                          "push.label.shallow",
                          "hold"};
        return {};
    }

    // Reads next_here without a check, so it may be called only once is_within() has confirmed a
    // spawn there.
    Advice before_spawn() const {
        constexpr double time_to_shop = 60;
        const auto& [monster, seconds] = *q_.next_here;
        // Shopping first needs both the wave at the enemy turret and more than 60 seconds. At 75
        // seconds he shops; at exactly 60 he goes straight to the monster.
        if (is_at(At::enemy_turret) && seconds > time_to_shop)
            return {7,
                    say("push.shop_before_spawn"),
                    "push.shop_before_spawn.a",
                    "push.shop_before_spawn.b",
                    "push.label.yes",
                    "push_resource"};
        return {7,
                native_text(q_.locale, "push.then_rotate", fmt::arg("monster", monster_phrase(monster, q_.locale)),
                            fmt::arg("time", time(seconds))),
                "push.then_rotate.a",
                "push.then_rotate.b",
                "push.label.yes",
                "push_resource"};
    }

    // To be called with a danger set, as whatever isn't outmatched reads as outnumbered. The stake
    // is part of a key, such as "push.stake.baron", so a new stake needs its own text.
    std::string danger_line() const {
        return native_text(q_.locale,
                           q_.danger == PushQuestion::Danger::outmatched ? "push.stake.lose" : "push.stake.outnumbered",
                           fmt::arg("stake", say(fmt::format("push.stake.{}", q_.stake))));
    }

    std::optional<Advice> for_a_chance() const {
        constexpr double soon = 90, very_soon = 60, worth_shopping = 1300, late_game = 1200;
        constexpr std::uint64_t many = 2;
        // The order matters here too: a spawn within 90 seconds goes before 1300 gold to spend, so
        // he isn't sent home just before a monster.
        if (is_within(q_.next_here, soon)) return before_spawn();
        if (q_.gold.value_or(0) >= worth_shopping)
            return Advice{8, say("push.shop"), "push.shop.a", "push.shop.b", "push.label.yes", "recall"};
        if (q_.unseen_enemies >= many)
            return Advice{9,
                          native_text(q_.locale, "push.unseen_enemies", fmt::arg("count", q_.unseen_enemies)),
                          "push.stop_at_middle",
                          "push.unseen_enemies.b",
                          "push.label.shallow",
                          "hold"};
        if (q_.danger != PushQuestion::Danger::none)
            return Advice{15, danger_line(), "push.stop_at_middle", "push.fall_back", "push.label.shallow", "hold"};
        // Late means 1200 seconds, twenty minutes, and more than 2 means that at least three
        // enemies were seen on the other side. Two or more unseen enemies have already been
        // answered above, so at most one is unaccounted for here.
        if (q_.game_time >= late_game && q_.lane != "mid" && q_.enemies_elsewhere > many)
            return Advice{
                10, say("push.enemies_away"), "push.enemies_away.a", "push.enemies_away.b", "push.label.yes", "push"};
        if (!q_.has_teleport && is_within(q_.next_elsewhere, very_soon))
            return Advice{
                11, say("push.no_teleport"), "push.no_teleport.a", "push.no_teleport.b", "push.label.shallow", "group"};
        return {};
    }

    std::optional<Advice> for_the_jungler() const {
        // The one rule of this group that works without the wave, which is why it stands before
        // the check below.
        if (was_jungler_just_seen(Relation::other_side))
            return Advice{
                12, say("push.jungler_away"), "push.jungler_away.a", "push.jungler_away.b", "push.label.yes", "push"};
        if (!is_wave_known_) return {};
        if (q_.jungler.kind == Sighting::dead)
            return Advice{
                14, say("push.jungler_dead"), "push.jungler_dead.a", "push.jungler_dead.b", "push.label.yes", "push"};
        // Catches what lies between the clear cases, such as a jungler unseen for 25 seconds or
        // one just seen on a side that can't be told.
        if (!is_jungler_long_unseen())
            return Advice{
                14,    say("push.jungler_moved"), "push.stop_at_middle", "push.jungler_moved.b", "push.label.shallow",
                "hold"};
        if (q_.wave.at == At::none)
            return Advice{
                14,    say("push.jungler_unseen"), "push.stop_at_middle", "push.jungler_unseen.b", "push.label.shallow",
                "hold"};
        // Reached with the wave at the enemy turret and the jungler long unseen, since a wave at
        // his own turret was settled in for_the_wave(). The time is named if there is one.
        const bool is_since = q_.jungler.kind == Sighting::unseen && q_.jungler.seconds;
        return Advice{
            13,
            is_since ? native_text(q_.locale, "push.skip_plates_since", fmt::arg("time", time(*q_.jungler.seconds)))
                     : say("push.skip_plates"),
            "push.skip_plates.a",
            "push.skip_plates.b",
            "push.label.leave",
            "push_out"};
    }

    std::string situation(int rule) const {
        const std::string_view wave = !is_wave_known_                  ? "push.wave.unseen"
                                      : q_.wave.at == At::enemy_turret ? "push.wave.at_theirs"
                                      : q_.wave.at == At::ally_turret  ? "push.wave.at_ours"
                                                                       : "push.wave.middle";
        std::string line = native_text(
            q_.locale, "push.situation",
            fmt::arg("wave", native_text(q_.locale, wave, fmt::arg("lane", lane_phrase(q_.lane, q_.locale)))),
            fmt::arg("jungler", jungler_sighting_phrase(q_.jungler, q_.locale)));
        // Rule 7 comes from before_spawn() alone, so next_here has a value whenever the lines
        // below read it.
        constexpr int spawn_rule = 7;
        if (rule != spawn_rule) return line;
        return native_text(q_.locale, "push.situation.spawn", fmt::arg("situation", line),
                           fmt::arg("monster", monster_phrase(q_.next_here->first, q_.locale)),
                           fmt::arg("s", is_many(q_.next_here->first) ? "" : "s"),
                           fmt::arg("time", time(q_.next_here->second)));
    }

    // "waveAt" is null for a wave in the middle, so "waveKnown" has to be read with it. "hold" is
    // null without a danger, and otherwise carries both its kind and what is at stake.
    Json facts() const {
        const bool is_outmatched = q_.danger == PushQuestion::Danger::outmatched;
        return Json::object({{"lane", q_.lane},
                             {"push", q_.wave.push},
                             {"waveKnown", is_wave_known_},
                             {"waveAt", q_.wave.at == At::enemy_turret  ? Json("enemy_turret")
                                        : q_.wave.at == At::ally_turret ? Json("ally_turret")
                                                                        : Json()},
                             {"turret", q_.wave.turret.empty() ? Json() : Json(q_.wave.turret)},
                             {"meet", q_.wave.meet},
                             {"waveAgeMs", q_.wave.frame_age_ms},
                             {"source", q_.wave.source},
                             {"opponentsDead", q_.opponents_dead},
                             {"opponentsKnown", q_.opponents_known},
                             {"selfHealth", q_.health},
                             {"gold", q_.gold},
                             {"opponentStronger", q_.opponent_is_stronger},
                             {"missingEnemies", q_.unseen_enemies},
                             {"enemiesOpposite", q_.enemies_elsewhere},
                             {"hasTeleport", q_.has_teleport},
                             {"hold", q_.danger == PushQuestion::Danger::none
                                          ? Json()
                                          : Json::object({{"danger", is_outmatched ? "outmatched" : "few_nearby"},
                                                          {"stakes", q_.stake}})}});
    }

    // Held by reference, so the question must outlive this object; answer_push_question() uses it
    // within a single expression.
    const PushQuestion& q_;
    const bool is_wave_known_;
};

}

LiveAnswer answer_push_question(const PushQuestion& question) { return PushAnswer(question).answer(); }

}
