#include "coach/questions/pushes/push_verdict.hpp"
#include <algorithm>
#include <cmath>
#include <ranges>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/game/champion_lineup.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/map_bands.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/roster_details.hpp"
#include "base/game/summoner_spells.hpp"
#include "coach/facts/battlefield.hpp"
#include "coach/facts/fight_odds.hpp"
#include "coach/facts/item_prices.hpp"
#include "coach/facts/local_reach.hpp"
#include "coach/facts/objective_timers.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/questions/own_answers.hpp"
#include "coach/questions/pushes/push_answer.hpp"
#include "coach/questions/question_scene.hpp"

namespace tarnivel::coach {

namespace {

template <class T>
std::optional<T> lead(const std::optional<T>& own, const std::optional<T>& other) {
    return own && other ? std::optional(*own - *other) : std::nullopt;
}

class PushWave {
public:
    PushWave(const CoachLiveContext& context, std::string_view lane, std::string_view locale)
        : context_(context),
          lane_(lane),
          locale_(locale),
          snapshot_(context.snapshot),
          me_(context.active_player),
          scene_(context),
          timers_(objective_timers(snapshot_, me_, context.game_time)) {}

    LiveAnswer answer() const {
        PushQuestion question{.lane = lane_,
                              .locale = locale_,
                              .wave = scene_.wave(lane_),
                              .opponent_respawn = {},
                              .health = health(),
                              .gold = number_or_none(snapshot_["activePlayer"]["currentGold"]),
                              .jungler = jungler(),
                              .game_time = context_.game_time,
                              .next_here = next_monster(true),
                              .next_elsewhere = next_monster(false),
                              .stake = {},
                              .has_teleport = player_has_spell(me_, "teleport") == true};
        count_opponents(question);
        compare_with_opponent(question);
        count_enemies(question);
        look_for_danger(question);
        return answer_push_question(question);
    }

private:
    static std::optional<double> number_or_none(const Json& value) {
        const auto number = value.as_f64();
        return number && *number >= 0 ? number : std::nullopt;
    }

    const Json* opponent(std::string_view role) const {
        return find_team_player_by_role(snapshot_, me_, OfTeam::other, role);
    }

    void count_opponents(PushQuestion& question) const {
        for (const std::string_view role : lane_role_codes(lane_)) {
            const Json* player = opponent(role);
            const auto dead = player ? (*player)["isDead"].as_bool() : std::nullopt;
            question.opponents_known += dead.has_value();
            if (dead != true) continue;
            ++question.opponents_dead;
            const auto respawn = player_respawn_seconds(*player);
            if (respawn && respawn < question.opponent_respawn.value_or(1e9)) question.opponent_respawn = respawn;
        }
    }

    // Of two in the bottom lane the one with the higher level, if he lives
    const Json* living_opponent() const {
        const Json* strongest = nullptr;
        const auto level = [](const Json& player) { return player["level"].as_i64().value_or(0); };
        for (const std::string_view role : lane_role_codes(lane_)) {
            const Json* player = opponent(role);
            if (!player || (*player)["isDead"].as_bool() == true) continue;
            if (!strongest || level(*player) >= level(*strongest)) strongest = player;
        }
        return strongest;
    }

    void compare_with_opponent(PushQuestion& question) const {
        constexpr std::int64_t clear_creep_lead = 15;
        constexpr double clear_item_lead = 1000;
        const Json* other = living_opponent();
        if (!other) return;
        const auto levels = lead(me_["level"].as_i64(), (*other)["level"].as_i64());
        const auto creeps = lead(player_creep_score(me_), player_creep_score(*other));
        const auto items = lead(tagged_items_value(me_), tagged_items_value(*other));
        question.can_freeze = levels.value_or(0) > 0 || creeps.value_or(0) >= clear_creep_lead;
        question.opponent_is_stronger =
            levels.value_or(0) < 0 || items.value_or(0) <= -clear_item_lead || has_better_phase(*other);
    }

    bool has_better_phase(const Json& other) const {
        const auto phase = game_phase_index(context_.game_time);
        const auto own = phase ? champion_phase_strength(me_, *phase) : std::nullopt;
        const auto theirs = phase ? champion_phase_strength(other, *phase) : std::nullopt;
        return own && theirs && *theirs > 0 && *own <= 0;
    }

    // Who was seen a little longer ago counts neither as unseen nor as away.
    void count_enemies(PushQuestion& question) const {
        constexpr double just_now = 20, long_ago = 30;
        for (const Json& player : snapshot_all_players(snapshot_)) {
            if (player["team"] == me_["team"] || player["isDead"].as_bool() == true) continue;
            const auto seen = context_.sightings.enemies.find(player_champion_key(player));
            const double age =
                seen == context_.sightings.enemies.end() ? -1 : context_.game_time - seen->second.game_time;
            if (!(age >= 0 && age < long_ago))
                ++question.unseen_enemies;
            else if (age <= just_now && lane_side_relation(lane_, seen->second.side) == "opposite_side")
                ++question.enemies_elsewhere;
        }
    }

    // Whether a monster lies on the lane's half of the map, or on the other one; some are on neither.
    bool lies(std::string_view objective, bool here) const {
        const bool is_lower = one_of(objective, {"dragon", "elder"});
        if (lane_ == "mid") return here;
        if (lane_ == "top") return is_lower != here;
        return here ? is_lower : objective == "baron";
    }

    std::optional<PushQuestion::Spawn> next_monster(bool here) const {
        std::optional<PushQuestion::Spawn> next;
        for (const ObjectiveTimer& timer : timers_.timers) {
            const double eta = timer.spawns_at - context_.game_time;
            const bool is_doubtful = timers_.is_dragon_uncertain && one_of(timer.objective, {"dragon", "elder"});
            if (!timer.is_gone && !is_doubtful && eta > 0 && lies(timer.objective, here) &&
                (!next || eta < next->second))
                next = PushQuestion::Spawn{timer.objective, eta};
        }
        return next;
    }

    JunglerSighting jungler() const {
        using enum JunglerSighting::Kind;
        using Relation = JunglerSighting::Relation;
        constexpr double just_now = 20;
        const Json* player = scene_.enemy_jungler();
        if (scene_.is_enemy_jungler_dead()) return {dead, {}, {}, player_respawn_seconds(*player)};
        const auto& last = context_.sightings.jungler.last;
        const double age = last ? context_.game_time - last->game_time : -1;
        if (!(age >= 0)) return {.kind = unseen, .half = {}, .seconds = {}};
        if (age > just_now) return {.kind = unseen, .half = {}, .seconds = age};
        const std::string_view where = lane_side_relation(lane_, last->side);
        return {seen, last->side,
                where == "opposite_side"                       ? Relation::other_side
                : one_of(where, {"same_side", "mid_adjacent"}) ? Relation::this_side
                                                               : Relation::unknown,
                age};
    }

    std::optional<double> health() const {
        const Json &game = snapshot_["activePlayer"]["championStats"], &own = me_["championStats"];
        const auto current = json_first_number({game["currentHealth"], own["currentHealth"], me_["currentHealth"]});
        const auto most = json_first_number({game["maxHealth"], own["maxHealth"], me_["maxHealth"]});
        if (!current || !most || !(*current >= 0) || !(*most > 0)) return {};
        return std::min(1.0, *current / *most);
    }

    // What the enemies could take while the player is busy in his lane
    std::string_view stake() const {
        constexpr double soon = 60;
        constexpr int before_soul = 3;
        const auto comes = [&](std::string_view objective) {
            return std::ranges::any_of(timers_.timers, [&](const ObjectiveTimer& timer) {
                return timer.objective == objective && !timer.is_gone && timer.spawns_at - context_.game_time <= soon;
            });
        };
        const bool is_sure = !timers_.is_dragon_uncertain;
        const bool are_all_known = timers_.own_dragons + timers_.enemy_dragons == timers_.dragons;
        if (comes("baron")) return "baron";
        if (is_sure && comes("elder")) return "elder";
        if (is_sure && are_all_known && comes("dragon") &&
            std::max(timers_.own_dragons, timers_.enemy_dragons) >= before_soul)
            return "soul_point";
        return is_base_open() ? "highground" : "";
    }

    bool is_base_open() const {
        const auto& standing = scene_.turrets();
        return standing && std::ranges::any_of(Words{"TOP", "MID", "BOT"}, [&](std::string_view lane) {
                   return !standing->contains({scene_.team(), lane, "base"});
               });
    }

    void look_for_danger(PushQuestion& question) const {
        constexpr double soon = 20;
        const Json view = battlefield_view(context_.sightings, snapshot_, me_, context_.game_time);
        const auto x = view["me"][0].as_f64(), y = view["me"][1].as_f64();
        const std::string_view at_stake = stake();
        if (!x || !y || at_stake.empty()) return;
        const Reach enemies = enemies_in_reach(view, {*x, *y}, soon), allies = allies_in_reach(view, {*x, *y}, soon);
        if (enemies.surely() > allies.surely() + 1 + allies.unknown)
            question.danger = PushQuestion::Danger::few_nearby;
        else if (would_lose(view, enemies, allies))
            question.danger = PushQuestion::Danger::outmatched;
        if (question.danger != PushQuestion::Danger::none) question.stake = at_stake;
    }

    bool would_lose(const Json& view, const Reach& enemies, const Reach& allies) const {
        const auto own = view["meIndex"].as_u64();
        if (!own || enemies.near.empty() || allies.unknown > 0) return false;
        std::vector<std::size_t> with_me = allies.places(), against = enemies.places();
        with_me.push_back(*own);
        return assess_fight_odds({.snapshot = snapshot_,
                                  .player = me_,
                                  .game_time = context_.game_time,
                                  .power_window = context_.lane_meta["teamPowerContext"]},
                                 {with_me, against})
                   .verdict() == FightVerdict::unfavorable;
    }

    const CoachLiveContext& context_;
    const std::string_view lane_, locale_;
    const Json &snapshot_, &me_;
    const QuestionScene scene_;
    const ObjectiveTimerSet timers_;
};

}

LiveAnswer answer_push_wave(const CoachLiveContext& context, std::string_view lane, std::string_view locale) {
    constexpr std::string_view kind = "push_wave";
    if (auto waiting = self_respawn_answer(context.active_player, kind, locale)) return *std::move(waiting);
    if (lane == "own") {
        const auto own = role_lane_word(context.lcu_cycle.role);
        if (!own) {
            LiveAnswer answer =
                cannot_judge(kind, "live_question.push.lane_missing", std::string(native_text(locale, "push.no_lane")),
                             {"lane_not_named"}, locale);
            answer.evidence.set("role", match_role_label(context.lcu_cycle.role));
            return answer;
        }
        lane = *own;
    }
    return PushWave(context, one_of(lane, {"top", "mid"}) ? lane : "bot", locale).answer();
}

}
