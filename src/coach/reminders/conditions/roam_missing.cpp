/*
 * Judges by points whether an enemy laner who is out of sight is probably walking to the player.
 * An unknown place of the player or a stay in his base is answered first; else a MissingTest is
 * built for this one question. Its constructor takes the distances and head counts, and decide()
 * rules out the clear cases before it reads his last steps, the jungler and the player's own
 * position. The score functions use what those three steps leave in the members, so they must run
 * after them. A score of 5 or more is a threat.
 */
#include "coach/reminders/conditions/roam_missing.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/game/champion_lineup.hpp"
#include "base/game/combat_values.hpp"
#include "base/game/lane_paths.hpp"
#include "base/game/lane_roles.hpp"
#include "coach/reminders/conditions/battlefield_conditions.hpp"
#include "coach/reminders/conditions/positions.hpp"
#include "coach/reminders/rules/condition_fields.hpp"

namespace tarnivel::coach {

namespace {

using Decision = RoamTracker::Decision;
// Neither is a threat, but the tracker answers "unknown" to the first and "no" to the second.
constexpr Decision unknown{}, harmless{true, 0};

std::optional<int> strength_of(const LivePlayer& player, double game_time) {
    const auto phase = game_phase_index(game_time);
    return phase ? champion_phase_strength(player, *phase) : std::nullopt;
}

template <class Number>
int sign_of_difference(std::optional<Number> a, std::optional<Number> b) {
    // A value that is missing on either side counts as a tie, so it moves the score neither way.
    return a && b ? (*a > *b) - (*a < *b) : 0;
}

class MissingTest {
public:
    // Needs scene.self to be set. Keeps references to both arguments, so it must not outlive the
    // call.
    MissingTest(const MissingRoamer& missing, const RoamScene& scene)
        : missing_(missing),
          scene_(scene),
          context_(scene.context),
          position_(missing.roamer.position),
          self_(*scene.self),
          away_(distance(missing.last, self_)),
          off_lane_(lane_distance(position_, missing.last)),
          allies_(scene.allies()),
          enemies_(scene.enemies_but(missing.roamer.person)),
          has_reach_(roam_reach_threat(missing.roamer.player, missing.roamer.person)) {}

    Decision decide() {
        constexpr double late_game = 1140, support_reach = 5500;
        if (allies_ > enemies_) return harmless;
        const Truth is_covered = scene_.near_own_structure();
        if (is_covered == Truth::unknown) return unknown;
        // A building makes up for one enemy more: with 1 ally against 2 others the player is left
        // alone, with 3 the test goes on.
        if (is_covered == Truth::yes && enemies_ <= allies_ + 1) return harmless;
        if (position_ == "SUPPORT" && !missing_.left_companion && away_ > support_reach &&
            context_.player.game_time >= late_game)
            return harmless;
        // The seconds until he could arrive. From 3500 units at speed 350 he needs 10 s; missing
        // for 7, he has 3 left, which also counts as in time below. Below zero he is overdue, and
        // after more than 8 s of that he isn't expected any more.
        const double slack = travel_seconds() - missing_.missing_for;
        if (slack > (has_reach_ ? 6 : 5) || slack < -8) return harmless;

        read_movement();
        find_jungler();
        is_in_danger_zone_ = stands_forward();
        const bool wave_pushes = enemy_wave_pushes(), is_outnumbered = enemies_ > allies_ + 1;
        // Two or more enemies above the number of allies override both excuses.
        if (!is_outnumbered && (jungler_explains_it(wave_pushes) || is_quiet(wave_pushes))) return harmless;
        const auto base = base_score(wave_pushes, is_outnumbered);
        if (!base) return harmless;
        const bool is_in_time = slack >= 0 && slack <= 4;
        // Each flag adds one point. A player who left his companion (3) to an enemy off his lane
        // (1) who is in time (1) reaches 5 without any bonus.
        return {true, *base + is_outnumbered + is_in_time + is_in_danger_zone_ + bonus()};
    }

private:
    double travel_seconds() const {
        constexpr double slowest = 300, fastest = 420, leap = 2400;
        // His reach covers the last 2400 units, so only the rest is walked: from 3400 units at
        // speed 400 that takes 2.5 s.
        const double way = has_reach_ ? std::max(away_ - leap, 0.0) : away_;
        return way / std::clamp(number_of(missing_.roamer.person, "speed"), slowest, fastest);
    }

    void read_movement() {
        constexpr double furthest = 2600, far_off = 1400;
        left_lane_ = off_lane_ >= far_off;
        // Without an earlier place only the distance from his lane counts; he then neither comes
        // closer nor retreats.
        if (!missing_.before) return;
        const MapPoint from = *missing_.before, to = missing_.last;
        // Both distances are taken to where the player is now, so the player's own steps don't
        // look like an approach.
        const double moved = distance(from, to), closer = distance(from, self_) - distance(to, self_);
        const double was_off = lane_distance(position_, from);
        const bool returns = was_off - off_lane_ >= 350 && was_off >= 700 && off_lane_ <= 450;
        const bool leaves = off_lane_ - was_off >= 350 && off_lane_ >= (position_ == "MID" ? 500 : 1000);
        left_lane_ |= leaves;
        // Of 1000 units walked, more than 600 must have brought him nearer. A walk out of the lane
        // is believed from 450 units on, another one from 700, and a way back to the lane isn't an
        // approach.
        comes_closer_ = !returns && moved >= (leaves ? 450 : 700) && moved <= furthest && closer > 0.6 * moved;
        const MapPoint home = team_fountain(team_label(missing_.roamer.player.team));
        retreats_ = moved >= 400 && distance(from, home) - distance(to, home) >= 0.55 * moved && closer <= -250;
    }

    void find_jungler() {
        const LivePlayer* player = context_.pass.match.enemy_in(MatchRole::jungle);
        const Json& person = enemy_on_battlefield(scene_.battlefield, player);
        if (!player || player->dead != false || !scene_.is_near(person)) return;
        jungler_ = player;
        // Being near allows a sighting 4 s old, this one only 3, so a jungler can be near without
        // being beside the player.
        const auto at = recently_seen_at(person, 3);
        jungler_is_beside_ = at && distance(*at, self_) <= 1100;
    }

    // In the enemy's half, or in the river
    bool stands_forward() const {
        constexpr double river = 1500, mid_lane = 900;
        if (is_in_area(self_, "enemy_half", context_.player.team) == Truth::yes) return true;
        const bool is_in_own_lane = context_.pass.role == MatchRole::mid && lane_distance("MID", self_) <= mid_lane;
        // The river is the strip along the diagonal where x + y is about map_extent. The middle
        // lane crosses it, so a mid laner in his own lane isn't forward merely for that.
        return !is_in_own_lane && std::abs(self_.x + self_.y - map_extent) < river;
    }

    // Then nothing keeps him in his lane.
    bool enemy_wave_pushes() const {
        constexpr std::uint64_t usable_ms = 2500;
        const Json& wave = context_.reading("laneWaves")[role_lane_word(position_).value_or("")];
        const auto age = wave["ageMs"].as_u64();
        // A wave that is stale, half seen or not read from the dots counts as not pushing.
        return text_of(wave["source"]) == "dots" && wave["bothFronts"].as_bool() == true && age && *age <= usable_ms &&
               text_of(wave["push"]) == "enemy";
    }

    bool is_far_off() const { return off_lane_ >= 1500; }

    // The jungler is the danger, and the player sees him.
    bool jungler_explains_it(bool wave_pushes) const {
        return !(is_far_off() && (missing_.left_companion || comes_closer_)) && !wave_pushes && jungler_is_beside_;
    }
    bool is_quiet(bool wave_pushes) const {
        constexpr double close = 4200;
        // One sign of danger is enough to break the quiet. A missing mid laner is never quiet,
        // however far away he is.
        return !missing_.left_companion && !wave_pushes && !jungler_ && !is_far_off() && away_ > close && !has_reach_ &&
               position_ != "MID";
    }

    // None when nothing speaks for it.
    std::optional<int> base_score(bool wave_pushes, bool is_outnumbered) const {
        constexpr double long_gone = 13, too_far = 6000;
        const bool is_late = is_outnumbered && !retreats_ && is_in_danger_zone_ && missing_.missing_for >= long_gone;
        const bool strong_jungler = jungler_ && strength_of(*jungler_, context_.player.game_time) == 1;
        int score = 0;
        if (missing_.left_companion || comes_closer_) {
            const bool counts_lane = left_lane_ && !(position_ == "SUPPORT" && away_ > too_far);
            score = 3 + counts_lane + wave_pushes + (jungler_ ? 2 + strong_jungler : 0);
        } else if (jungler_) {
            score = 2 + wave_pushes + strong_jungler;
        } else if (!wave_pushes) {
            // Without an approach, a jungler or a pushing wave, only a long absence while the
            // player stands forward and outnumbered still counts.
            if (!is_late) return {};
            score = 2;
        } else {
            if (!is_in_danger_zone_) return {};
            score = 1 + (is_late ? 2 : 0);
        }
        // Of the cases above, a retreat can only meet the pushing wave here, and turns its 1 into
        // -1. Even with all flags and the full bonus that ends at 4, below a threat.
        return !jungler_ && retreats_ && !missing_.left_companion ? score - 2 : score;
    }

    // How dangerous he is to this player
    int bonus() const {
        const LivePlayer &roamer = missing_.roamer.player, &self = context_.player.me;
        const double now = context_.player.game_time;
        const int level = sign_of_difference(roamer.level, self.level);
        const int strength = sign_of_difference(strength_of(roamer, now), strength_of(self, now));
        const bool has_kit = has_reach_ || std::ranges::any_of(std::array{"mobile", "catch", "engage"}, [&](auto tag) {
                                 return champion_has_tag(roamer, tag) == true;
                             });
        const Json& classes = combat_values()["champions"][roamer.champion]["tags"];
        const bool hunts = comes_closer_ && !retreats_ && allies_ == 0 && text_of(classes[0]) == "Assassin";
        // The limits keep his qualities from deciding alone: a higher level, more strength and a
        // fitting kit make 3, but count as 2.
        return std::clamp(level + strength + has_kit + hunts, -1, 2);
    }

    const MissingRoamer& missing_;
    const RoamScene& scene_;
    const ConditionContext& context_;
    // The members are set up in this order: the distances below need position_ and self_ first.
    const std::string_view position_;
    const MapPoint self_;
    const double away_, off_lane_;
    const int allies_, enemies_;  // near the player
    const bool has_reach_;
    bool left_lane_ = false, comes_closer_ = false, retreats_ = false;
    const LivePlayer* jungler_ = nullptr;  // when he is near the player
    bool jungler_is_beside_ = false, is_in_danger_zone_ = false;
};

}

Decision roam_missing_decision(const MissingRoamer& missing, const RoamScene& scene) {
    if (!scene.self) return unknown;
    return scene.is_at_home ? harmless : MissingTest(missing, scene).decide();
}

}
