/*
 * Collects what bears on pushing one lane from the match, the sightings, the objective timers and
 * the turrets, and hands it as a PushQuestion to answer_push_question(), which makes the decision.
 * Before that, a player waiting to respawn gets his own answer, and the word "own" is resolved to
 * the lane of his role. PushWave fills the question partly at its creation and partly in four
 * steps, which write different fields and so don't depend on each other. Unknown values mostly
 * stay empty or count as no advantage, so that gaps in the data don't invent one.
 */
#include "coach/questions/pushes/push_verdict.hpp"
#include <algorithm>
#include <cmath>
#include <ranges>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/game/champion_lineup.hpp"
#include "base/game/great_monsters.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/map_bands.hpp"
#include "coach/facts/battlefield.hpp"
#include "coach/facts/fight_odds.hpp"
#include "coach/facts/item_prices.hpp"
#include "coach/facts/local_reach.hpp"
#include "coach/facts/objective_timers.hpp"
#include "coach/questions/own_answers.hpp"
#include "coach/questions/pushes/push_answer.hpp"
#include "coach/questions/question_scene.hpp"

namespace tarnivel::coach {

namespace {

// Zero where one of them isn't known
template <class T>
double lead(const std::optional<T>& own, const std::optional<T>& other) {
    // Both are converted before the subtraction, so an unsigned type can't wrap around when the
    // other one is ahead.
    return own && other ? static_cast<double>(*own) - static_cast<double>(*other) : 0;
}

// Keeps references and views to what it is given, so it is meant to live no longer than the call
// that creates it.
class PushWave {
public:
    PushWave(const CoachLiveContext& context, std::string_view lane, std::string_view locale)
        : context_(context),
          lane_(lane),
          locale_(locale),
          match_(context.match()),
          me_(match_.me()),
          scene_(context),
          timers_(objective_timers(match_, context.game_time)) {}

    LiveAnswer answer() const {
        // The names must follow the order of the fields in PushQuestion, as the language demands.
        // Without a known own player, or with unknown spells, he counts as having no teleport.
        PushQuestion question{.lane = lane_,
                              .locale = locale_,
                              .wave = scene_.wave(lane_),
                              .opponent_respawn = {},
                              .health = match_.own.health_share(),
                              .gold = match_.own.gold,
                              .jungler = jungler(),
                              .game_time = context_.game_time,
                              .next_here = next_monster(true),
                              .next_elsewhere = next_monster(false),
                              .stake = {},
                              .has_teleport = me_ && me_->has_spell(SummonerSpell::teleport) == true};
        count_opponents(question);
        compare_with_opponent(question);
        count_enemies(question);
        look_for_danger(question);
        return answer_push_question(question);
    }

private:
    // Who plays in this lane, as far as that's known
    std::vector<const LivePlayer*> opponents() const {
        std::vector<const LivePlayer*> found;
        for (const std::string_view role : lane_role_codes(lane_))
            if (const auto* player = match_.in_role(other_team(match_.own_team), match_role_named(role)))
                found.push_back(player);
        return found;
    }

    void count_opponents(PushQuestion& question) const {
        constexpr double never = 1e9;
        for (const LivePlayer* player : opponents()) {
            // Adds 1 if it is known whether the player is dead. One whose state is unknown counts
            // neither as known nor as dead.
            question.opponents_known += player->dead.has_value();
            if (player->dead != true) continue;
            ++question.opponents_dead;
            // A dead player without a timer gets a value that can't be below the limit, so he
            // never sets the shortest respawn. If the timers are 12 and 40, 12 is kept; if no one
            // has a timer, it stays empty.
            const double respawn = player->respawns_in.value_or(never);
            if (respawn < question.opponent_respawn.value_or(never)) question.opponent_respawn = respawn;
        }
    }

    // Of two in the bottom lane the one with the higher level, if he lives
    const LivePlayer* living_opponent() const {
        const LivePlayer* strongest = nullptr;
        // An opponent whose state is unknown is taken to live. At equal levels the later role
        // wins, and an unknown level ranks below a known one.
        for (const LivePlayer* player : opponents())
            if (player->dead != true && (!strongest || player->level >= strongest->level)) strongest = player;
        return strongest;
    }

    void compare_with_opponent(PushQuestion& question) const {
        constexpr double clear_creep_lead = 15, clear_item_lead = 1000;
        const LivePlayer* other = living_opponent();
        // Both flags keep their default of false when there is nobody to compare, for instance
        // when all opponents are dead.
        if (!other || !me_) return;
        const ItemPrices prices = item_prices_of(match_);
        const double levels = lead(me_->level, other->level), creeps = lead(me_->scores.creeps, other->scores.creeps),
                     items = lead(items_worth(prices, *me_), items_worth(prices, *other));
        // The two flags don't exclude each other: at equal levels, 20 creeps ahead and items worth
        // 1200 less, he can freeze and the opponent is still the stronger. A single level behind
        // is enough for the latter.
        question.can_freeze = levels > 0 || creeps >= clear_creep_lead;
        question.opponent_is_stronger = levels < 0 || items <= -clear_item_lead || has_better_phase(*other);
    }

    // Reads me_ unchecked, which compare_with_opponent() has tested before. It takes a positive
    // strength against one of zero or less: with 2 against 1 the opponent has no better phase.
    bool has_better_phase(const LivePlayer& other) const {
        const auto phase = game_phase_index(context_.game_time);
        const auto own = phase ? champion_phase_strength(*me_, *phase) : std::nullopt;
        const auto theirs = phase ? champion_phase_strength(other, *phase) : std::nullopt;
        return own && theirs && *theirs > 0 && *own <= 0;
    }

    // Who was seen a little longer ago counts neither as unseen nor as away.
    void count_enemies(PushQuestion& question) const {
        constexpr double just_now = 20, long_ago = 30;
        for (const LivePlayer& player : match_.enemies()) {
            if (player.dead == true) continue;
            const auto seen = context_.sightings.enemies.find(player.champion);
            // Never seen gives -1, which the test below counts as unseen.
            const double age =
                seen == context_.sightings.enemies.end() ? -1 : context_.game_time - seen->second.game_time;
            // Written as a negation so that a negative age or one that isn't a number also counts
            // as unseen. Seen 10 seconds ago on the opposite side is elsewhere, 25 seconds is
            // neither, and 30 is unseen.
            if (!(age >= 0 && age < long_ago))
                ++question.unseen_enemies;
            else if (age <= just_now && lane_side_relation(lane_, seen->second.side) == "opposite_side")
                ++question.enemies_elsewhere;
        }
    }

    // Whether a monster lies on the lane's half of the map, or on the other one; some are on neither.
    bool lies(std::string_view objective, bool here) const {
        const bool is_lower = one_of(objective, {"dragon", "elder"});
        // From mid each monster counts as here and none as elsewhere, so next_elsewhere stays
        // empty for that lane.
        if (lane_ == "mid") return here;
        // From top, what isn't a dragon or elder is here, and those two are elsewhere. From bot it
        // is the reverse, except that of the others just the baron counts as elsewhere.
        if (lane_ == "top") return is_lower != here;
        return here ? is_lower : objective == "baron";
    }

    std::optional<PushQuestion::Spawn> next_monster(bool here) const {
        std::optional<PushQuestion::Spawn> next;
        for (const ObjectiveTimer& timer : timers_.timers) {
            const double eta = timer.spawns_at - context_.game_time;
            // When the dragon's state is uncertain, neither its timer nor the elder's may support
            // advice, so both are passed over. One that is already up, with an eta of 0 or less,
            // isn't a coming spawn either.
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
        // For a dead jungler the seconds hold his time to respawn, while below they hold the age
        // of the sighting. Readers have to look at the kind first.
        if (scene_.is_enemy_jungler_dead()) return {dead, {}, {}, scene_.enemy_jungler()->respawns_in};
        const auto& last = context_.sightings.jungler.last;
        const double age = last ? context_.game_time - last->game_time : -1;
        // No sighting, or an age that makes no sense, gives unseen without a time, which
        // PushAnswer takes as long ago.
        if (!(age >= 0)) return {.kind = unseen, .half = {}, .seconds = {}};
        // The same 20 seconds as in PushAnswer. If this limit were raised alone, a sighting of 22
        // seconds would be called seen there without counting as just seen.
        if (age > just_now) return {.kind = unseen, .half = {}, .seconds = age};
        const std::string_view where = lane_side_relation(lane_, last->side);
        return {seen, last->side,
                where == "opposite_side"                       ? Relation::other_side
                : one_of(where, {"same_side", "mid_adjacent"}) ? Relation::this_side
                                                               : Relation::unknown,
                age};
    }

    // What the enemies could take while the player is busy in his lane
    std::string_view stake() const {
        constexpr double soon = 60;
        // Has no lower limit, so a monster that is already up counts as well, unlike in
        // next_monster().
        const auto comes = [&](std::string_view objective) {
            return std::ranges::any_of(timers_.timers, [&](const ObjectiveTimer& timer) {
                return timer.objective == objective && !timer.is_gone && timer.spawns_at - context_.game_time <= soon;
            });
        };
        const bool is_sure = !timers_.is_dragon_uncertain;
        // The dragons of both teams must add up to the total. With 4 taken but 1 and 2 credited,
        // one has no owner, and whether a team is at soul point can't be told.
        const bool are_all_known = timers_.own_dragons + timers_.enemy_dragons == timers_.dragons;
        if (comes("baron")) return "baron";
        if (is_sure && comes("elder")) return "elder";
        if (is_sure && are_all_known && comes("dragon") &&
            std::max(timers_.own_dragons, timers_.enemy_dragons) >= great_monsters::soul_point)
            return "soul_point";
        return is_base_open() ? "highground" : "";
    }

    bool is_base_open() const {
        // Unknown turrets count as a closed base. One missing base turret in any lane is enough to
        // open it.
        const auto& standing = scene_.turrets();
        return standing && std::ranges::any_of(Words{"TOP", "MID", "BOT"}, [&](std::string_view lane) {
                   return !standing->contains({scene_.team(), lane, "base"});
               });
    }

    void look_for_danger(PushQuestion& question) const {
        constexpr double soon = 20;
        const Json view = battlefield_view(context_.sightings, match_, context_.game_time);
        const auto x = view["me"][0].as_f64(), y = view["me"][1].as_f64();
        const std::string_view at_stake = stake();
        // Without his position nobody's distance can be judged, and with nothing at stake the
        // danger wouldn't matter, so the costlier work below is skipped.
        if (!x || !y || at_stake.empty()) return;
        const Reach enemies = enemies_in_reach(view, {*x, *y}, soon), allies = allies_in_reach(view, {*x, *y}, soon);
        // The 1 is the player himself, and allies of unknown whereabouts are counted in his
        // favour. Three enemies against one ally is 3 > 2 and a danger; with one more ally unknown
        // it is 3 > 3 and none.
        if (enemies.surely() > allies.surely() + 1 + allies.unknown)
            question.danger = PushQuestion::Danger::few_nearby;
        else if (would_lose(view, enemies, allies))
            question.danger = PushQuestion::Danger::outmatched;
        if (question.danger != PushQuestion::Danger::none) question.stake = at_stake;
    }

    bool would_lose(const Json& view, const Reach& enemies, const Reach& allies) const {
        const auto own = view["meIndex"].as_u64();
        // The odds are judged just when it is known who would fight: an unknown ally could turn
        // the result, and without an enemy near there is no fight.
        if (!own || enemies.near.empty() || allies.unknown > 0) return false;
        std::vector<std::size_t> with_me = allies.places(), against = enemies.places();
        // The places of the allies don't include his own, so it is added before the two sides are
        // compared.
        with_me.push_back(*own);
        return assess_fight_odds({.match = match_,
                                  .game_time = context_.game_time,
                                  .power_window = context_.lane_meta["teamPowerContext"]},
                                 {with_me, against})
                   .verdict() == FightVerdict::unfavorable;
    }

    const CoachLiveContext& context_;
    const std::string_view lane_, locale_;
    // The order of these fields matters, as members are initialised in it: me_ and timers_ are
    // both built from match_.
    const LiveMatch& match_;
    const LivePlayer* const me_;
    const QuestionScene scene_;
    const ObjectiveTimerSet timers_;
};

}

LiveAnswer answer_push_wave(const CoachLiveContext& context, std::string_view lane, std::string_view locale) {
    constexpr std::string_view kind = "push_wave";
    // Comes first, since a dead player can't push any lane, whichever he asks about.
    if (auto waiting = self_respawn_answer(context.match(), kind, locale)) return *std::move(waiting);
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
    // Whatever isn't "top" or "mid" is taken as "bot", so PushWave can rely on one of these three
    // words.
    return PushWave(context, one_of(lane, {"top", "mid"}) ? lane : "bot", locale).answer();
}

}
