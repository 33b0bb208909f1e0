/*
 * Gathers what is known about a laner's situation into one TopStatusEvidence, either from a scene
 * seen on the screen and the minimap together with the live match data, or from the match data
 * alone. VisualEvidence sorts the players near the laner once, then fills the evidence in steps
 * that build on each other: lane and depth first, then the opponent, teammates, enemies and
 * objective, and from these the judgement on staying alone on a side. What can't be established is
 * left empty or unknown rather than guessed. Both builders give nothing for a player whose health
 * is zero.
 */
#include "coach/lanes/status_evidence.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/player_champion.hpp"
#include "coach/context/runtime_mechanics.hpp"
#include "coach/facts/recall_opportunity.hpp"
#include "coach/lanes/camera_duel.hpp"
#include "coach/lanes/jungler_threat.hpp"
#include "coach/lanes/lane_players.hpp"
#include "coach/lanes/lane_sight.hpp"
#include "coach/lanes/map_threats.hpp"
#include "coach/lanes/teammates.hpp"
#include "services/evidence/minimap_evidence.hpp"
#include "services/evidence/surely_seen.hpp"

namespace tarnivel::coach {

namespace {

constexpr double duel_depth = 1000;  // map units from the middle of the map
// Evidence without a frame has no freshness of its own to take over, so it gets this one.
constexpr std::uint64_t official_fresh_ms = 1200;

// A champion's health by the bars on the screen
std::optional<double> visual_health_ratio(const StatusScene& scene, const LivePlayer& player, std::string_view side) {
    // An estimate counts only when both the champion and the side fit.
    const Json* estimates = first_member(scene.visual, {"hero_health_estimates", "heroHealthEstimates"});
    const Json* found = nullptr;
    for (const Json& estimate : estimates ? estimates->items() : std::span<const Json>()) {
        const LivePlayer* owner = scene.match().player(icon_champion_key(estimate));
        if (owner != &player || json_first_string(estimate, {"team"}) != side) continue;
        // The exchange returns the estimate found before, so a second one for the same player ends
        // in no answer instead of a choice between the two.
        if (std::exchange(found, &estimate)) return {};
    }
    if (!found || !scene.is_fresh(*found) || (*found)["confidence"].as_f64().value_or(0) < evidence::surely_seen)
        return {};
    // A missing or negative number lets the next name have its turn, but one above 1 ends the
    // search without an answer: 0.55 is taken, 55 is not.
    for (const char* key : {"hp_ratio", "hpRatio", "health_pct"})
        if (const auto ratio = (*found)[key].as_f64(); ratio && *ratio >= 0) return *ratio <= 1 ? ratio : std::nullopt;
    return {};
}

// Built for a single call of build(). It keeps references to the view and the scene and pointers
// into the scene's positions, so both have to outlive it unchanged.
class VisualEvidence {
public:
    VisualEvidence(const RoleView& view, const StatusScene& scene, double game_time)
        : view_(view), scene_(scene), enemies_(see_enemies(scene)) {
        known_.game_time = game_time;
        // The player himself is left out of both lists, which is why tell_safety adds one for him
        // when it compares the sides.
        for (const StatusPosition& each : scene.positions)
            if (each.player != scene.self && position_distance_bound(each, scene.own) <= near_distance)
                (each.is_ally ? near_allies_ : near_enemies_).push_back(&each);
    }

    // None for a player whose health bar is empty.
    std::optional<TopStatusEvidence> build() {
        // The order matters: tell_minions needs the lane from tell_self, tell_enemies the duel
        // from tell_opponent, tell_objective the ready allies from tell_teammates, and tell_safety
        // the depth, allies and threats from all of these. The sources come last because they
        // report what the others found.
        tell_frame();
        tell_self();
        // An unknown health isn't equal to 0.0 and lets the evidence go on.
        if (known_.self_hp_ratio == 0.0) return {};
        tell_minions();
        tell_opponent();
        tell_teammates();
        tell_enemies();
        tell_objective();
        tell_safety();
        tell_sources();
        // Moves the evidence out, so a second call would start from a spent object.
        return std::move(known_);
    }

private:
    void tell_frame() {
        known_.role = view_.tick.role;
        known_.game_key = view_.tick.game_key;
        known_.source_frame_id = scene_.frame.id;
        known_.observed_at_ms = scene_.frame.observed_at_ms;
        known_.fresh_for_ms = scene_.frame.fresh_for_ms;
        known_.visual_source = true;
    }

    void tell_self() {
        const LivePlayer& self = *scene_.self;
        const SelfReadiness readiness = own_readiness(view_.tick.match);
        known_.self_champion_key = self.champion;
        // The player's own data comes first, and the bar on the screen only fills in when that has
        // no health.
        known_.self_hp_ratio = readiness.hp_ratio ? readiness.hp_ratio : visual_health_ratio(scene_, self, "ally");
        known_.self_mana_ok = readiness.resource;
        known_.self_level = known_level(self);
        known_.self_item_mechanics = player_item_mechanics(self);
        known_.self_completed_items = std::as_const(known_.self_item_mechanics)["completedCount"].as_u64();
        known_.self_has_teleport = self.has_spell(SummonerSpell::teleport) == true;
        known_.recall_local_ok = recall_local_state(view_.tick.role, view_.tick.match);
        known_.self_position = scene_.own.at;
        // An empty region means that no lane was recognised. The lane wave isn't asked for then,
        // and only then can the player count as off the lanes.
        known_.self_lane_region = evidence::evidence_lane_region(*scene_.own.icon).value_or("");
        known_.off_lane_zone = known_.self_lane_region.empty() && is_off_lane(*scene_.own.icon);
        known_.overextended = answer_of(depth() > duel_depth);
    }

    void tell_minions() {
        const std::string& lane = known_.self_lane_region;
        if (const auto minions = lane_minion_counts(scene_, lane)) {
            // Positive when the own minions are more: 4 against 6 gives -2. A balance of 0 can
            // mean 3 against 3 or an empty lane, and lane_minions_seen tells these apart.
            known_.wave_balance = minions->allies - minions->enemies;
            known_.lane_minions_seen = minions->allies + minions->enemies > 0;
        }
        if (!lane.empty())
            known_.wave_hp_mass_ok = lane_wave_evidence(scene_.visual, lane, scene_.frame.id, view_.tick.now_ms);
        known_.forward_dark_zone = forward_dark_zone(scene_);
    }

    // The only enemy nearby; at the bottom also the one of the player's own role, among several.
    const LivePlayer* opponent() const {
        // A lone enemy is the opponent whatever his role. With several, a carry or support gets
        // the one of his own role, and nobody if two of them have it.
        if (near_enemies_.size() == 1) return near_enemies_.front()->player;
        const LivePlayer* found = nullptr;
        for (const StatusPosition* enemy : near_enemies_) {
            if (!one_of(view_.tick.role, {MatchRole::adc, MatchRole::support}) ||
                enemy->player->role != view_.tick.role)
                continue;
            if (std::exchange(found, enemy->player)) return nullptr;
        }
        return found;
    }

    void tell_opponent() {
        known_.opponent_health_source = "unavailable";
        // The items and level may come from one enemy among several, while everything after the
        // check for exactly one enemy needs him to be alone.
        if (const LivePlayer* known = opponent()) {
            known_.opponent_item_mechanics = player_item_mechanics(*known);
            known_.opponent_item_mechanics.set("champion", known->champion);
            known_.opponent_item_mechanics.set("level", known_level(*known));
        }
        // With two enemies nearby it would be open whose health and reach are meant, so the
        // summary, the camera duel and the reach stay unset.
        if (near_enemies_.size() != 1) return;

        const LivePlayer& enemy = *near_enemies_.front()->player;
        camera_duel_ = camera_duel(scene_, *near_enemies_.front(), view_.tick.match.own.health_share());
        auto health = visual_health_ratio(scene_, enemy, "enemy");
        // A bar tied to the champion by his icon goes before the camera duel, which only fills the
        // gap. The source names which one was used, and stays "unavailable" when neither gave a
        // health.
        if (health) {
            known_.opponent_health_source = "explicit_identity";
        } else if (camera_duel_) {
            health = camera_duel_->opponent_hp_ratio;
            known_.opponent_health_source = "camera_duel_health_v1";
        }
        const Json& items = known_.opponent_item_mechanics;
        known_.opponent = OpponentSummary{.level = known_level(enemy),
                                          .hp_ratio = health,
                                          .completed_items = items["completedCount"].as_u64(),
                                          .champion_key = enemy.champion};
        if (const auto reach = attack_reach(view_.tick.match))
            known_.opponent_in_reach = answer_of(position_distance_bound(*near_enemies_.front(), scene_.own) <= *reach);
    }

    void tell_teammates() {
        for (const LivePlayer& player : scene_.match().allies()) {
            if (&player == scene_.self) continue;
            auto state = build_teammate_state(player, scene_);
            if (!state) continue;
            const StatusPosition* position = scene_.position_of(&player);
            // Ready allies are collected wherever they stand on the map, because tell_objective
            // asks for those near the pit and not near the player.
            if (teammate_ready(*state) && position) ready_allies_.push_back(position);
            known_.teammates.push_back(std::move(*state));
        }
        known_.near_ally_count = near_allies_.size();
        known_.estimated_near_ally_count =
            static_cast<std::size_t>(std::ranges::count_if(near_allies_, &StatusPosition::is_estimated));
        known_.near_enemy_count = near_enemies_.size();
        // Counts the allies that are in both lists: with two nearby and three ready on the map, of
        // whom one is nearby, the result is 1. The comparison is by address, so position_of has to
        // give elements of the same positions.
        near_ready_ = static_cast<std::size_t>(std::ranges::count_if(near_allies_, [&](const StatusPosition* ally) {
            return std::ranges::find(ready_allies_, ally) != ready_allies_.end();
        }));
        known_.any_ready_near_ally = near_ready_ > 0;
        // Without the first condition, having no ally nearby would count as all of them being
        // ready, since 0 equals 0.
        known_.all_near_allies_ready = near_ready_ > 0 && near_ready_ == near_allies_.size();
        known_.outnumbered_near_allies = !near_allies_.empty() && near_enemies_.size() >= 2;
        known_.support_needed = remote_fight_needs_support(scene_);
    }

    void tell_enemies() {
        const MatchRole role = view_.tick.role;
        const auto is_jungler = [](const StatusPosition* enemy) { return enemy->player->role == MatchRole::jungle; };
        jungler_seen_ = fresh_enemy_jungler_sighting_near(view_.enemy_jungle_tracking, scene_, known_.game_time);
        // One enemy is enough when he is the jungler, and a fresh sighting of the jungler nearby
        // counts even if he isn't among the near positions.
        known_.local_threat =
            near_enemies_.size() >= 2 || std::ranges::any_of(near_enemies_, is_jungler) || jungler_seen_;
        // Having no enemy unlocated isn't enough: the roster must also be distinct.
        known_.enemies_all_located = enemies_.unlocated == 0 && enemies_.is_distinct;
        known_.enemy_jungler = enemy_jungler_state(scene_);
        known_.enemy_jungler_projection =
            read_enemy_jungler_projection(view_.enemy_jungle_tracking, known_.game_time, view_.tick.now_ms);
        known_.enemy_laner_levels = enemy_laner_levels(role, scene_.match());
        known_.enemy_laner_respawning_soon = enemy_laner_respawning_soon(role, scene_.match());
        known_.bottom_lane_contact = bottom_lane_contact(scene_);
        add_carry_mechanics(known_, scene_.match());
        // Every doubt closes the window: it needs the enemy in reach, a camera duel, no threat or
        // unidentified marker nearby, and the player at least 1000 deep on his own half. A depth
        // of -1200 passes, -800 doesn't.
        known_.duel_window = known_.opponent_in_reach == Answer::yes && !known_.local_threat && enemies_.is_distinct &&
                             camera_duel_ && depth() <= -duel_depth && !unidentified_marker_near(scene_) &&
                             !enemy_jungler_near_self(view_.enemy_jungle_tracking, scene_, known_.game_time);
    }

    void tell_objective() {
        const auto pit = objective_pit(view_.objective_key);
        // Without a pit for the key, none of the objective's fields is set, not even the key.
        if (!pit) return;
        known_.objective_key = view_.objective_key;
        known_.near_objective_pit = distance(scene_.own.at, *pit) <= near_distance;
        known_.ready_ally_near_objective = std::ranges::any_of(ready_allies_, [&](const StatusPosition* ally) {
            // Adding the radius asks that the whole area where the ally may stand lies near the
            // pit, so an ally placed only roughly has to be closer to count.
            return distance(ally->at, *pit) + ally->radius <= near_distance;
        });
    }

    // Whether the player can stay on a side of the map where nobody else is
    void tell_safety() {
        const std::size_t enemies = near_enemies_.size();
        const bool is_deep = known_.overextended == Answer::yes, all_located = known_.enemies_all_located;
        // Tolerates one enemy who isn't located, but needs a ready ally nearby for each near
        // enemy.
        const bool is_covered = enemies_.is_distinct && enemies_.unlocated < 2 && near_ready_ >= enemies;
        // Here the player counts as well: two ready allies against three near enemies suffice, as
        // 2 + 1 >= 3, while is_covered would fail with 2 >= 3. In return every enemy must be
        // located and every near ally ready.
        const bool is_wholly_covered =
            all_located && known_.all_near_allies_ready && near_allies_.size() + 1 >= enemies;
        // Without a ready ally a threat settles it as no, and yes needs both a player who isn't
        // deep and all enemies located.
        if (!known_.any_ready_near_ally)
            known_.safe_sidewave = known_.local_threat       ? Answer::no
                                   : !is_deep && all_located ? Answer::yes
                                                             : Answer::unknown;
        else if (!is_deep && (is_wholly_covered || (!known_.local_threat && (is_covered || all_located))))
            known_.safe_sidewave = Answer::yes;

        // What nothing here can prove stays unknown, and a condition that isn't seen to hold is
        // told as unknown too, not as no. The last value tells whether teleporting comes into
        // question at all: the player has the spell and a fight needs him.
        known_.teleport_conditions = {{{"support_needed", known_.support_needed ? Answer::yes : Answer::unknown},
                                       {"teleport_ready", Answer::unknown},
                                       {"legal_landing", Answer::unknown},
                                       {"safe_landing", Answer::unknown},
                                       {"wave_can_leave", known_.off_lane_zone ? Answer::yes : Answer::unknown}},
                                      known_.self_has_teleport && known_.support_needed};
    }

    void tell_sources() {
        std::vector<std::string>& sources = known_.sources;
        // Replaces the whole list, so the additions have to come after it. Entries beginning with
        // "missing:" name evidence that was lacking.
        sources = {fmt::format("hp_visual:{}@{}", scene_.frame.id, scene_.frame.observed_at_ms),
                   "liveclientdata.allgamedata.activePlayer", "liveclientdata.allgamedata.allPlayers",
                   "minimap:official_roster_unique_token:lol_map_0_14820", "missing:verified_wave_crash"};
        const auto add_if = [&](bool holds, std::string source) {
            if (holds) sources.push_back(std::move(source));
        };
        add_if(known_.opponent && !known_.opponent->hp_ratio, "missing:identity_bound_opponent_health");
        // The check can't move into add_if: its arguments are evaluated before the call, so
        // evidence_id would be read from an empty duel.
        if (camera_duel_)
            add_if(known_.opponent_health_source == "camera_duel_health_v1" || known_.duel_window,
                   camera_duel_->evidence_id);
        add_if(std::ranges::any_of(scene_.positions, &StatusPosition::is_estimated),
               "ally_overlap_presence_v1:conditional_status_positions");
        add_if(known_.wave_balance.has_value(), "hp_visual:lane_minion_counts:camera_matches_self_lane");
        add_if(jungler_seen_, "enemy_jungle_tracking_state_v1:fresh_sighting");
        add_if(known_.wave_hp_mass_ok != Answer::unknown, "lane_wave_observation_v1:current_hp_mass");
        add_if(known_.forward_dark_zone != Answer::unknown, "vision_zones_observation_v1:near_forward_zone");
    }

    // How far the player stands beyond the middle of the map, on the enemy's half
    double depth() const {
        // Measured in the sum of both coordinates, not along a straight line: 500 further in x and
        // 500 further in y make 1000 more. The sign turns with the team, so that positive means
        // the enemy's half for both.
        const double beyond = scene_.own.at.x + scene_.own.at.y - map_extent;
        return scene_.self->team == Team::order ? beyond : -beyond;
    }

public:
    // The two carries at the bottom, whom both who play there are judged by
    static void add_carry_mechanics(TopStatusEvidence& known, const LiveMatch& match) {
        // Reads the role from the evidence, so that has to be set before. It needs no scene and is
        // static, which lets the evidence without a frame use it too.
        if (!one_of(known.role, {MatchRole::adc, MatchRole::support})) return;
        if (const LivePlayer* carry = match.ally_in(MatchRole::adc))
            known.ally_adc_item_mechanics = player_item_mechanics(*carry);
        if (const LivePlayer* carry = match.enemy_in(MatchRole::adc))
            known.enemy_adc_item_mechanics = player_item_mechanics(*carry);
    }

private:
    const RoleView& view_;
    const StatusScene& scene_;
    const EnemyRoster enemies_;
    std::vector<const StatusPosition*> near_allies_, near_enemies_, ready_allies_;
    std::size_t near_ready_ = 0;
    // Set only when exactly one enemy is nearby and a duel was recognised. Both duel_window and
    // the sources depend on it.
    std::optional<CameraDuel> camera_duel_;
    bool jungler_seen_ = false;
    TopStatusEvidence known_;
};

}

// Gives nothing without a game key, a game time or a scene, nor while the player is at the
// fountain or his champion is unknown.
std::optional<TopStatusEvidence> build_top_status_evidence(const RoleView& view) {
    const auto game_time = view.tick.match.game_time;
    if (view.tick.game_key.empty() || !game_time) return {};
    const auto scene = see_status_scene(view);
    if (!scene || is_at_fountain(scene->own.at, team_label(scene->self->team)) || scene->self->champion.empty())
        return {};
    return VisualEvidence(view, *scene, *game_time).build();
}

// The evidence for the four lane roles when only the match data is used. It knows nothing of
// positions, minions or the opponent, and leaves those fields at their defaults.
std::optional<TopStatusEvidence> build_official_status_evidence(const TickView& tick) {
    const LiveMatch& match = tick.match;
    const LivePlayer* self = match.me();
    const auto game_time = match.game_time;
    if (tick.game_key.empty() ||
        !one_of(tick.role, {MatchRole::top, MatchRole::mid, MatchRole::adc, MatchRole::support}) || !self ||
        !game_time || self->dead != false || self->role != tick.role || !recall_local_state(tick.role, match))
        return {};
    const SelfReadiness readiness = own_readiness(match);
    if (readiness.hp_ratio == 0.0) return {};

    // The initializers have to keep the order in which the fields are declared. The game time
    // serves as the frame's name, so two looks at the same game time share it.
    TopStatusEvidence known{.role = tick.role,
                            .game_key = std::string(tick.game_key),
                            .source_frame_id = fmt::format("official:{}", *game_time),
                            .observed_at_ms = tick.now_ms,
                            .fresh_for_ms = official_fresh_ms,
                            .game_time = *game_time,
                            .sources = {"liveclientdata.allgamedata:official_supply_value_only"},
                            .self_champion_key = self->champion,
                            .self_hp_ratio = readiness.hp_ratio,
                            .self_level = known_level(*self),
                            .self_mana_ok = readiness.resource,
                            .self_item_mechanics = player_item_mechanics(*self),
                            .recall_local_ok = true,
                            .enemy_laner_levels = enemy_laner_levels(tick.role, match),
                            .enemy_laner_respawning_soon = enemy_laner_respawning_soon(tick.role, match)};
    VisualEvidence::add_carry_mechanics(known, match);
    return known;
}

// Evidence that was already built has the last word, and the scene is only looked at when there is
// none. That way a position can be had even where no evidence is built, such as at the fountain.
std::optional<MapPoint> self_status_position(const RoleView& view) {
    if (view.evidence) return view.evidence->self_position;
    const auto scene = see_status_scene(view);
    return scene ? std::optional(scene->own.at) : std::nullopt;
}

}
