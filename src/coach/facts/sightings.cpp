/*
 * Keeps a memory of where champions were seen, fed by map evidence, and answers questions from it.
 * remember_moment is the regular way in: it restarts the memory for a new match, notes deaths and
 * returns, updates the jungler's visibility and then sweeps the frame for places.
 * record_minimap_jungler_position adds places between those moments, but needs the visibility to
 * have seen the jungler already. Full evidence may place everyone, while a frame with just a
 * position receipt places fewer. The jungler's last place is a copy of his entry among the enemies
 * and must be refreshed when that changes.
 */
#include "coach/facts/sightings.hpp"
#include <algorithm>
#include <array>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/map_places.hpp"
#include "base/game/player_champion.hpp"
#include "services/evidence/minimap_evidence.hpp"
#include "services/evidence/minimap_receipt.hpp"
#include "services/evidence/visual_evidence.hpp"

namespace tarnivel::coach {

namespace {

// An upper limit; evidence with a shorter span of its own goes stale sooner.
constexpr std::uint64_t receipt_fresh_ms = 1500;

// The age counts from the capture, not from the later observation: with a span of 1000 ms, a frame
// captured 1200 ms ago is stale even if it was observed just now.
bool receipt_is_fresh(const evidence::MinimapPositionReceipt& receipt, const Json& evidence, std::uint64_t now_ms) {
    return now_ms >= receipt.observed_at_ms &&
           now_ms - receipt.captured_at_ms <= std::min(evidence::evidence_span_ms(evidence), receipt_fresh_ms);
}

// Doesn't ask which match the receipt belongs to; minimap_receipt_positions does.
bool minimap_receipt_is_fresh(const Json& evidence, std::uint64_t now_ms) {
    const auto receipt = evidence::parse_minimap_position_receipt(evidence);
    return receipt && receipt_is_fresh(*receipt, evidence, now_ms);
}

// Instance and generation are part of the key, so a frame number that comes round again under
// another of them counts as a new frame.
std::string frame_source_key(const Json& evidence) {
    const Json* frame = first_member(evidence, {"sourceFrameId", "source_frame_id"});
    return fmt::format("{}:{}:{}", evidence["sourceInstanceId"].to_text(), evidence["sourceGeneration"].to_text(),
                       (frame ? *frame : Json()).to_text());
}

// When the match stood as the frame shows it
std::optional<double> frame_game_time(const Json& evidence, double game_time, std::uint64_t now_ms) {
    // At game time 600, something 500 ms old happened at 599.5. A time before the start of the
    // match gives none.
    const auto before = [&](std::uint64_t then_ms) {
        const double time = game_time - static_cast<double>(ms_since(then_ms, now_ms)) / 1000;
        return time >= 0 ? std::optional(time) : std::nullopt;
    };
    // The receipt's capture time comes first, then a game time told by the evidence, then the time
    // of observation. A source that is there but impossible ends the search instead of passing on
    // to the next.
    if (const auto receipt = evidence::parse_minimap_position_receipt(evidence))
        return now_ms >= receipt->captured_at_ms ? before(receipt->captured_at_ms) : std::nullopt;
    const auto told = json_first_number({evidence["sourceGameTimeSec"], evidence["source_game_time_sec"]});
    if (!told) return before(evidence::evidence_observed_at_ms(evidence).value_or(now_ms));
    // A told time later than the match itself can't be right for this frame.
    return *told >= 0 && *told <= game_time ? told : std::nullopt;
}

// Outside the mid lane the diagonal divides the map: (2500, 12300) has y above x and is upper,
// (12300, 2500) is lower. A point exactly on it counts as lower.
std::string_view side_of(MapPoint at, const Json& icon) {
    if (evidence::evidence_lane_region(icon) == "mid") return "mid";
    return at.y > at.x ? "upper" : "lower";
}

// What a frame shows of the match
class Scene {
public:
    // Keeps references to the match and the evidence, so both must outlive the scene. The jungler
    // is the one of the other team, and the icons are null when the evidence has no map.
    Scene(const LiveMatch& match, const Json& evidence)
        : match_(match),
          evidence_(evidence),
          jungler_(match.jungler(other_team(match.own_team))),
          icons_(evidence::minimap_positions_array(evidence)) {}

    const LiveMatch& match() const { return match_; }
    const LivePlayer* jungler() const { return jungler_; }
    bool has_map() const { return icons_ != nullptr; }

    // Where the one icon stands that is surely his
    std::optional<EnemySighting> find(const LivePlayer& player, double time) const {
        const std::string_view side = match_.is_ally(player) ? "ally" : "enemy";
        const Json* found = nullptr;
        for (const Json& icon : icons()) {
            if (icon["team"].as_text() != side || !player.is_champion(icon_champion_key(icon))) continue;
            // A second icon of the same champion on the same side makes both doubtful, so neither
            // is taken.
            if (std::exchange(found, &icon)) return {};
        }
        // An estimated icon isn't a sighting. The others must also be bound to the roster by the
        // evidence, and that binding supplies the place.
        const auto at = found && (*found)["estimated"].as_bool() != true
                            ? evidence::official_roster_binding(*found, evidence_)
                            : std::nullopt;
        return at ? std::optional(EnemySighting{time, *at, side_of(*at, *found)}) : std::nullopt;
    }

    JunglerVisibility::Sight sight_of_jungler() const {
        using enum JunglerVisibility::Sight;
        // Without a living jungler or a map, his absence from the icons would prove nothing.
        const LivePlayer* jungler = living_jungler();
        if (!jungler || !has_map()) return unknown;
        // The time given is of no account, as just the presence of a result is used.
        if (find(*jungler, 0)) return seen;
        // An icon of his that find refused, because it is doubled, estimated or not bound, still
        // hints that he may be visible. That is neither seen nor not seen.
        const bool has_doubtful_icon = std::ranges::any_of(icons(), [&](const Json& icon) {
            return icon["team"].as_text() == "enemy" && jungler->is_champion(icon_champion_key(icon));
        });
        return has_doubtful_icon ? unknown : not_seen;
    }

    // A jungler whose state is unknown passes as living; fresh_minimap_sightings asks more
    // strictly.
    const LivePlayer* living_jungler() const {
        return jungler_ && jungler_->dead != true && !jungler_->champion.empty() ? jungler_ : nullptr;
    }

private:
    std::span<const Json> icons() const { return icons_ ? icons_->items() : std::span<const Json>(); }

    const LiveMatch& match_;
    const Json& evidence_;
    const LivePlayer* const jungler_;
    const Json* const icons_;
};

// His state may be dead, alive or unknown, and a return is a step from dead straight to alive.
// Death and return both clear what was seen of him, since he starts again from his base. The
// running sequence number is kept, so later appearances still get higher numbers than earlier
// ones.
void note_jungler_life(SightingsMemory& memory, const LivePlayer* jungler, double game_time) {
    const auto dead = jungler ? jungler->dead : std::nullopt;
    const bool is_back = dead == false && memory.jungler.dead == true;
    if (is_back) memory.jungler.revived_at = game_time;
    if (is_back || dead == true) {
        memory.jungler.visibility = {};
        memory.jungler.counted_seen_at_ms.reset();
        memory.jungler.last_by_side.clear();
        memory.jungler.sequence_by_side.clear();
    }
    memory.jungler.dead = dead;
}

// Run after each change to the enemies' places; an entry that was erased there empties the
// jungler's last place too.
void remember_jungler_place(SightingsMemory& memory, const LivePlayer* jungler) {
    const auto seen = jungler ? memory.enemies.find(jungler->champion) : memory.enemies.end();
    memory.jungler.last = seen == memory.enemies.end() ? std::nullopt : std::optional(seen->second);
}

void note_enemy_life(SightingsMemory& memory, const LivePlayer& enemy, double game_time) {
    if (enemy.dead == true) {
        // Died at 600 with 25 seconds to wait: expected back at 625. The entry is written anew
        // while he is dead, so it follows the latest timer.
        memory.dead_enemies[enemy.champion] =
            enemy.respawns_in ? std::optional(game_time + *enemy.respawns_in) : std::nullopt;
        memory.revived_enemies.erase(enemy.champion);
        memory.enemies.erase(enemy.champion);
    }
    const auto died = memory.dead_enemies.find(enemy.champion);
    // An unknown state is no return; the expected time stays until he is known to be alive.
    if (enemy.dead != false || died == memory.dead_enemies.end()) return;
    const double expected = died->second.value_or(game_time);
    // The earlier of the expected and the present time. Expected at 625 but first noticed at 627
    // gives 625; noticed already at 624 gives 624. Without a timer it is the moment of noticing.
    memory.revived_enemies[enemy.champion] = expected <= game_time ? expected : game_time;
    memory.dead_enemies.erase(died);
}

void note_lives(SightingsMemory& memory, const Scene& scene, double game_time) {
    note_jungler_life(memory, scene.jungler(), game_time);
    for (const LivePlayer& enemy : scene.match().enemies())
        if (!enemy.champion.empty()) note_enemy_life(memory, enemy, game_time);
    // The way an ally walked before his death says nothing about where he will be after it.
    for (const LivePlayer& ally : scene.match().allies())
        if (ally.dead == true) memory.allies.erase(ally.champion);
    // Comes last because the loop over the enemies may just have erased the jungler's place.
    remember_jungler_place(memory, scene.jungler());
}

// Whom a frame may place in the memory, depending on how much its evidence can vouch for.
enum class Placed { allies, allies_and_jungler, all };

void note_jungler_place(SightingsMemory& memory, const EnemySighting& sighting, const Json& evidence) {
    const auto seen_at = memory.jungler.visibility.seen_at_ms(), observed = evidence::evidence_observed_at_ms(evidence);
    // The visibility has to know him as seen first, and a frame from before that sighting doesn't
    // belong to it.
    if (!seen_at || !observed || *observed < *seen_at) return;
    // Frames under the same seen time share one number. If he crosses from upper to lower
    // meanwhile, both sides get that number, and a later appearance gets the next.
    if (memory.jungler.counted_seen_at_ms != seen_at) {
        ++memory.jungler.sequence;
        memory.jungler.counted_seen_at_ms = seen_at;
    }
    memory.jungler.sequence_by_side[sighting.side] = memory.jungler.sequence;
    memory.jungler.last_by_side[sighting.side] = sighting;
}

// Memory is keyed by champion, so entries whose champion is no longer on that side of the roster
// would linger without this.
void forget_strangers(SightingsMemory& memory, const LiveMatch& match) {
    const auto erase_others = [](auto& known, auto players) {
        std::erase_if(known, [&](const auto& seen) {
            return std::ranges::find(players, seen.first, &LivePlayer::champion) == players.end();
        });
    };
    erase_others(memory.enemies, match.enemies());
    erase_others(memory.allies, match.allies());
}

void note_ally_place(AllyTracks& allies, const std::string& champion, const EnemySighting& sighting) {
    const MapSample sample{sighting.game_time, sighting.at};
    const auto [track, is_new] = allies.try_emplace(champion, ObservedTrack{.last = sample});
    // A track keeps two samples: with 100 as the last, one at 101 moves 100 back and takes its
    // place. A sample of the same or an earlier time is dropped, so the two stay in order.
    if (!is_new && track->second.last.time < sample.time) track->second = {track->second.last, sample};
}

void sweep(SightingsMemory& memory, const Scene& scene, const Json& evidence, double frame_time, Placed placed) {
    const LiveMatch& match = scene.match();
    // Without the own team nobody can be told ally from enemy, and an empty roster would make
    // forget_strangers wipe everything.
    if (match.own_team == Team::unknown || match.players.empty()) return;
    forget_strangers(memory, match);
    for (const LivePlayer& player : match.players) {
        const std::string& champion = player.champion;
        // Compared by address, which works because the scene found its jungler in this same match.
        const bool is_jungler = &player == scene.jungler(), is_ally = match.is_ally(player);
        const bool is_wanted =
            is_ally || (match.is_enemy(player) && (placed == Placed::all || (is_jungler && placed != Placed::allies)));
        if (champion.empty() || !is_wanted || player.dead == true) continue;
        const auto sighting = scene.find(player, frame_time);
        // Not being in the frame doesn't erase what was known; the old place stays with its old
        // time.
        if (!sighting) continue;
        if (is_ally) {
            note_ally_place(memory.allies, champion, *sighting);
            continue;
        }
        const auto known = memory.enemies.find(champion);
        // Frames may arrive out of order, so an older one doesn't replace a newer sighting.
        if (known != memory.enemies.end() && known->second.game_time > frame_time) continue;
        memory.enemies.insert_or_assign(champion, *sighting);
        if (is_jungler) note_jungler_place(memory, *sighting, evidence);
    }
    remember_jungler_place(memory, scene.jungler());
}

}

// One slot for each player, in the order of their places; those who aren't found stay empty. Reads
// the memory without changing it.
std::vector<std::optional<SeenPlace>> places_on_minimap(const SightingsMemory& memory, const LiveMatch& match,
                                                        double game_time, const Json& evidence, std::uint64_t now_ms) {
    std::vector<std::optional<SeenPlace>> places(match.players.size());
    const bool shows_enemies = evidence::evidence_hp_ratio_fresh(evidence, now_ms);
    auto time = frame_game_time(evidence, game_time, now_ms);
    // Either full evidence or a fresh position receipt is needed; without both the slots all stay
    // empty.
    if (evidence.is_null() || !time || (!shows_enemies && !minimap_receipt_is_fresh(evidence, now_ms))) return places;

    // The tick that took the frame in knew its time better.
    if (const std::string key = frame_source_key(evidence); key == memory.panel_frame_key)
        time = memory.panel_frame_time;
    else if (key == memory.frame_key)
        time = memory.frame_time;
    // The remembered time may be missing, or later than the moment asked about, which would give a
    // negative age.
    if (!time || !(*time >= 0 && *time <= game_time)) return places;
    if (match.own_team == Team::unknown) return places;
    const Scene scene(match, evidence);
    for (const LivePlayer& player : match.players) {
        // With just a receipt, enemies and dead allies are left out even if the frame has icons
        // for them.
        const bool may_be_seen = shows_enemies || (match.is_ally(player) && player.dead != true);
        const auto sighting = may_be_seen ? scene.find(player, *time) : std::nullopt;
        if (sighting) places[player.place] = SeenPlace{sighting->at, game_time - *time};
    }
    return places;
}

Json sighting_json(const EnemySighting& sighting) {
    Json distances = Json::object();
    // An objective without a known pit is left out rather than given a false distance.
    for (std::string_view objective : {"dragon", "baron", "grubs", "herald", "elder"})
        if (const auto pit = objective_pit_position(objective)) distances.set(objective, distance(sighting.at, *pit));
    return Json::object({{"gameTime", sighting.game_time},
                         {"x", sighting.at.x},
                         {"y", sighting.at.y},
                         {"side", sighting.side},
                         {"objectiveDistances", std::move(distances)}});
}

// Counts the full frames, as a frame with just a receipt sets another time. A frame later than the
// moment asked about doesn't count.
bool SightingsMemory::sees_the_map_at(double game_time) const {
    constexpr double just_before = 3;
    return frame_time && game_time >= *frame_time && game_time - *frame_time <= just_before;
}

void remember_moment(SightingsMemory& memory, std::string_view game_key, const LiveMatch& match,
                     const Json& visual_evidence, std::uint64_t now_ms) {
    if (game_key.empty() || !match.game_time) return;
    const double game_time = *match.game_time;
    // Who thinks about a match beside its ticks may know a later moment than the running one.
    constexpr double longest_stumble = 10;
    // With 600 as the last time, a moment at 595 is ignored as a late one, while 585 is 15 seconds
    // back and starts the memory afresh, as another match key does.
    const double back = memory.last_game_time - game_time;
    if (memory.game_key != game_key || back > longest_stumble)
        memory = SightingsMemory{.game_key = std::string(game_key)};
    else if (back > 0)
        return;
    memory.last_game_time = game_time;
    update_enemy_anchors(memory.anchors, match, memory.allies);
    update_fight_clock(memory, match);  // before the dead lose their places
    const Scene scene(match, visual_evidence);
    // Done before the frame is judged, because the roster tells of deaths and returns even when
    // the map is stale.
    note_lives(memory, scene, game_time);

    const bool shows_enemies = evidence::evidence_hp_ratio_fresh(visual_evidence, now_ms);
    // Stale evidence can still be used if it carries a fresh receipt for this match, but then just
    // for allies.
    if (!shows_enemies && !minimap_receipt_positions(visual_evidence, game_key, now_ms)) return;
    std::string key = frame_source_key(visual_evidence);
    const auto time = frame_game_time(visual_evidence, game_time, now_ms);
    // The same frame may come with several ticks; taking it in again would give old places a
    // second look.
    if (key == memory.frame_key || key == memory.panel_frame_key || !time) return;
    // Full frames must not go back in time. Those with just a receipt pass, since sweep and the
    // ally tracks sort out older samples themselves.
    if (shows_enemies && memory.frame_time && *memory.frame_time > *time) return;
    // Must come before the sweep: note_jungler_place counts an appearance by the time that the
    // visibility sets here.
    look_for_enemy_jungler(memory, game_key, match, visual_evidence, now_ms);
    (shows_enemies ? memory.frame_key : memory.panel_frame_key) = std::move(key);
    (shows_enemies ? memory.frame_time : memory.panel_frame_time) = time;
    sweep(memory, scene, visual_evidence, *time, shows_enemies ? Placed::all : Placed::allies);
}

bool look_for_enemy_jungler(SightingsMemory& memory, std::string_view game_key, const LiveMatch& match,
                            const Json& visual_evidence, std::uint64_t now_ms) {
    const auto observed = evidence::evidence_observed_at_ms(visual_evidence);
    // The memory must already belong to this match, and evidence from the future is refused.
    if (game_key.empty() || memory.game_key != game_key || !observed || *observed > now_ms) return false;
    JunglerVisibility& visibility = memory.jungler.visibility;
    // A frame with a fresh receipt can't say whether the jungler is visible. If it is newer than
    // the last observation, the track is dropped instead of being carried on unseen.
    if (minimap_receipt_positions(visual_evidence, game_key, now_ms)) {
        if (visibility.last_observation_ms().value_or(0) < *observed) visibility.lose_track();
        return false;
    }
    // Other evidence that can't tell is still reported to the visibility, as unknown. It must not
    // pass for "not seen", which would claim that he left the view.
    const bool can_tell = evidence::evidence_hp_ratio_fresh(visual_evidence, now_ms) &&
                          !evidence::parse_minimap_position_receipt(visual_evidence) && memory.jungler.dead != true;
    const auto sight = can_tell ? Scene(match, visual_evidence).sight_of_jungler() : JunglerVisibility::Sight::unknown;
    return visibility.observe(*observed, evidence::evidence_span_ms(visual_evidence), sight);
}

// Takes the caller's word for the sighting: neither the match nor the roster is checked here.
bool note_jungler_seen(SightingsMemory& memory, std::uint64_t observed_at_ms, std::uint64_t fresh_for) {
    return memory.jungler.visibility.observe(observed_at_ms, fresh_for, JunglerVisibility::Sight::seen);
}

// Answers yes or no despite its name: whether the receipt is for this match and still fresh.
bool minimap_receipt_positions(const Json& evidence, std::string_view game_key, std::uint64_t now_ms) {
    const auto receipt = evidence::parse_minimap_position_receipt(evidence);
    return receipt && receipt->game_id == game_key && receipt_is_fresh(*receipt, evidence, now_ms);
}

// Gives the time of observation if the frame surely shows the living enemy jungler, and changes
// nothing in the memory.
std::optional<std::uint64_t> fresh_minimap_sightings(SightingsMemory& memory, std::string_view game_key,
                                                     const LiveMatch& match, const Json& map_position_evidence,
                                                     std::uint64_t now_ms) {
    const Json& seen = map_position_evidence;
    const auto observed = seen["observedAtMs"].as_u64();
    // The age is tested last, after a later observation than now has been ruled out, so the
    // unsigned subtraction can't wrap around.
    if (game_key.empty() || memory.game_key != game_key || seen["gameId"].as_text() != game_key ||
        memory.jungler.dead == true || !observed || *observed > now_ms ||
        now_ms - *observed > std::min(evidence::evidence_span_ms(seen), receipt_fresh_ms))
        return {};
    const Scene scene(match, seen);
    const LivePlayer* jungler = scene.living_jungler();
    // He must be known to be alive here; an unknown state isn't enough.
    return jungler && jungler->dead == false && scene.find(*jungler, 0) ? observed : std::nullopt;
}

bool record_minimap_jungler_position(SightingsMemory& memory, std::string_view game_key, const LiveMatch& match,
                                     const Json& map_position_evidence, std::uint64_t now_ms) {
    const double game_time = match.game_time.value_or(0);
    const auto seen = fresh_minimap_sightings(memory, game_key, match, map_position_evidence, now_ms);
    const auto time = seen ? frame_game_time(map_position_evidence, game_time, now_ms) : std::nullopt;
    const auto seen_since = memory.jungler.visibility.seen_at_ms();
    // A reference, not a copy: after the sweep it shows the new place, which the last line depends
    // on.
    const auto& last = memory.jungler.last;
    // Refused when the memory is already at a later moment, when the visibility hasn't seen him by
    // the time of this frame, or when his known place is as new as the frame.
    if (!time || memory.last_game_time > game_time || !seen_since || *seen < *seen_since ||
        (last && last->game_time >= *time))
        return false;
    sweep(memory, Scene(match, map_position_evidence), map_position_evidence, *time, Placed::allies_and_jungler);
    // The sweep may still leave him out, so success is read from the time that it stored.
    return last && last->game_time == *time;
}

Json fresh_battlefield_facts(const SightingsMemory& memory, std::string_view game_key, double game_time) {
    constexpr double longest_age = 30;
    const auto& last = memory.jungler.last;
    // The negated comparison also refuses a time that isn't a number. A sighting exactly 30
    // seconds old still counts.
    if (memory.game_key != game_key || !last || !(game_time >= last->game_time) ||
        game_time - last->game_time > longest_age)
        return {};
    return Json::object({{"gameTime", last->game_time}, {"side", last->side}});
}

SightingSituation count_enemy_sightings(const LiveMatch& match, const Json& visual_evidence, std::uint64_t now_ms) {
    using enum SightingSituation;
    // The order decides which reason is given: stale evidence is reported as stale even if the
    // player is dead.
    if (!evidence::evidence_hp_ratio_fresh(visual_evidence, now_ms)) return stale;
    if (!match.me()) return no_roster_match;
    if (match.me()->dead == true) return dead;

    const Json* positions = evidence::minimap_positions_array(visual_evidence);
    if (!positions) return no_map;
    bool any_marker = false;
    for (const Json& marker : positions->items()) {
        if (marker["team"].as_text() != "enemy") continue;
        // One usable enemy marker settles it. Otherwise the result tells markers that were there
        // but unusable from none at all.
        if (evidence::usable_minimap_position(marker)) return measured;
        any_marker = true;
    }
    return any_marker ? rejected_marker : no_enemy_marker;
}

}
