/*
 * Tells from one frame of evidence where the champions stand, and carries what is known of the
 * allies from frame to frame. evaluate_status_presence has read_scene accept the frame,
 * continue_history decide whether the memory still fits it, and measure match icons to players and
 * renew the allies' tracks. The projection then works on those tracks, with this frame's positions
 * and the previous ones. The memory takes in the new positions, time and frame id after that,
 * since the projection needs the old ones. A frame that fails a check empties the memory.
 */
#include "coach/facts/status_presence.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "base/core/numbers.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_champion.hpp"
#include "services/evidence/visual_evidence.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach::status_presence"};
constexpr std::string_view schema = "ally_overlap_presence_v1";
// Too many players or icons make the whole frame unusable; heroes beyond most_heroes are merely
// left uncounted.
constexpr std::size_t most_players = 2 * team_size, most_icons = 40, most_heroes = 32;
// The limit itself still continues: a gap of 3000 ms keeps the tracks, 3001 ms drops them.
constexpr std::uint64_t longest_gap_ms = 3000;

// What a frame is judged by, once it has turned out to be of use.
struct Scene {
    // Refers to the caller's match, so a Scene must not outlive it.
    const LiveMatch& match;
    evidence::PixelBox minimap;
    evidence::EvidenceFrame frame;
    std::string scope_key;
};

// Gives nothing unless the frame is fresh and the player is known to live: a `dead` that isn't
// told fails the check just as true does.
std::optional<Scene> read_scene(const LiveMatch& match, const Json& evidence, std::string_view game_key,
                                std::uint64_t now_ms) {
    const auto frame = evidence::fresh_evidence_frame(evidence, now_ms);
    const LivePlayer* self = match.me();
    if (game_key.empty() || !frame || match.players.size() > most_players || !self || self->dead != false) return {};
    if (self->team == Team::unknown || std::ranges::distance(match.allies()) > std::ptrdiff_t{team_size}) return {};

    const auto minimap = evidence::parse_minimap_box(evidence["minimap"]["box"]);
    const std::string& identity = self->id.empty() ? self->champion : self->id;
    if (!minimap || identity.empty()) return {};
    // The box is part of the key, so a minimap that moves or changes its size begins a new history
    // rather than being compared with positions from the old place.
    return Scene{.match = match,
                 .minimap = *minimap,
                 .frame = *frame,
                 .scope_key = fmt::format("{}:{}:{}", game_key, identity, evidence["minimap"]["box"].to_text())};
}

// Whether the frame can come after those before. A long pause, a step back or another scope begins anew.
bool continue_history(OverlapPresenceMemory& memory, const Scene& scene) {
    // A new or emptied memory has an empty key, which can't equal a formatted one, so its first
    // frame goes through the reset below. The reset clears the key too, hence it is set again
    // afterwards.
    const bool key_changed = memory.scope_key != scene.scope_key;
    const std::uint64_t elapsed = ms_since(memory.last_observed_at_ms, scene.frame.observed_at_ms);
    if (key_changed || scene.frame.observed_at_ms < memory.last_observed_at_ms || elapsed > longest_gap_ms) {
        log::debug(target, "overlap presence history boundary",
                   {{"key_changed", key_changed}, {"elapsed_ms", elapsed}, {"continuity_limit_ms", longest_gap_ms}});
        reset_overlap_presence_memory(memory);
        memory.scope_key = scene.scope_key;
        // A new beginning is still a usable frame. False is kept for contradictory frames, for
        // which the caller drops the memory.
        return true;
    }
    // Either the same frame once more or another one: not one name with two times.
    const bool same_time = scene.frame.observed_at_ms == memory.last_observed_at_ms;
    // After frame "a" at 1000, "a" at 1000 and "b" at 1200 pass; "a" at 1200 and "b" at 1000
    // don't.
    return memory.last_frame_id.empty() || same_time == (scene.frame.id == memory.last_frame_id);
}

// Refers to an entry of the evidence, which has to stay alive and unchanged while the icons are in
// use.
struct Icon {
    const Json& entry;
    std::string champion;
};

// Finds the entries that count as a sighting of this player. All matches are returned, not just
// the first, because measure must notice when there are two. An entry is shut out by an
// "estimated" of true, not by a missing one.
std::vector<const Json*> icons_of(const LivePlayer& player, const std::vector<Icon>& icons, const Scene& scene,
                                  std::uint64_t now_ms) {
    const std::string_view side = scene.match.is_ally(player) ? "ally" : "enemy";
    std::vector<const Json*> found;
    for (const auto& [entry, champion] : icons)
        if (player.is_champion(champion) && evidence::is_bound_to_roster(entry) && entry["team"].as_text() == side &&
            entry["estimated"].as_bool() != true && evidence::evidence_entry_is_fresh(entry, scene.frame, now_ms) &&
            presence_icon_plausible(entry, scene.minimap))
            found.push_back(&entry);
    return found;
}

// Compares addresses: a lookup by either name must lead back to this very player in the match, so
// a copy of him would fail.
bool is_only_one_so_called(const LivePlayer& player, const LiveMatch& match) {
    return match.player(player.champion) == &player &&
           (player.shown_champion.empty() || match.player(player.shown_champion) == &player);
}

// Starts or renews the track of an ally. A known track gives way only to a later measurement: with
// one from 1000, an icon measured at 1000 changes nothing, one at 1200 replaces it. So a frame
// judged twice doesn't restart the track.
void measure_ally(OverlapTracks& tracks, const std::string& champion, const Json& icon, const Scene& scene) {
    const Json* time = first_member(icon, {"observedAtMs", "observed_at_ms"});
    // The icon's own time comes first; the frame's stands in when it is missing or no unsigned
    // number.
    const std::uint64_t measured =
        time ? time->as_u64().value_or(scene.frame.observed_at_ms) : scene.frame.observed_at_ms;
    const auto known = tracks.find(champion);
    if (known == tracks.end() || known->second.last_measured_at_ms < measured)
        tracks.insert_or_assign(champion, OverlapTrack{icon, measured, {}});
}

// Who is seen in this frame. Who could be two players, is dead or seen twice isn't followed any further.
PositionsByChampion measure(OverlapTracks& tracks, const std::vector<Icon>& icons, const Scene& scene,
                            std::uint64_t now_ms) {
    PositionsByChampion positions;
    for (const LivePlayer& player : scene.match.players) {
        const std::string& champion = player.champion;
        const bool can_be_told = is_only_one_so_called(player, scene.match) && player.dead == false;
        const auto found = can_be_told ? icons_of(player, icons, scene, now_ms) : std::vector<const Json*>();
        // Being seen in no icon isn't handled here: the track stays, and that is what lets the
        // projection carry on an ally who is covered.
        if (!can_be_told || found.size() > 1) {
            tracks.erase(champion);
        } else if (!found.empty()) {
            // Both teams get a position, but only allies other than the player himself get a
            // track.
            positions.insert_or_assign(champion, *found.front());
            if (scene.match.is_ally(player) && &player != scene.match.me())
                measure_ally(tracks, champion, *found.front(), scene);
        }
    }
    return positions;
}

// Those who were seen, but for those whom the projection knows better
Json all_positions(const std::vector<Icon>& icons, std::vector<Json> projected) {
    // Only a projected name takes an icon out of the list. Other entries stay, even those that
    // measure passed over.
    std::vector<std::string> hidden;
    for (const Json& position : projected) hidden.push_back(icon_champion_key(position));
    Json positions = Json::array();
    for (const auto& [entry, champion] : icons)
        if (std::ranges::find(hidden, champion) == hidden.end()) positions.push(entry);
    std::ranges::stable_sort(projected, {}, player_champion_name);
    for (Json& position : projected) positions.push(std::move(position));
    return positions;
}

// Has no frame id, positions or hero counts, unlike the full answer. As the key is emptied as
// well, the next usable frame begins a new history.
Json nobody_told(OverlapPresenceMemory& memory) {
    reset_overlap_presence_memory(memory);
    return Json::object({{"schemaVersion", schema}, {"allies", Json::array()}, {"taskProgressEligible", false}});
}

}

void reset_overlap_presence_memory(OverlapPresenceMemory& memory) {
    // Logged only when tracks are lost, so a run of unusable frames doesn't repeat the message.
    if (!memory.tracks.empty()) log::debug(target, "overlap presence memory reset", {{"tracks", memory.tracks.size()}});
    memory = {};
}

Json evaluate_status_presence(OverlapPresenceMemory& memory, const LiveMatch& match, const Json& visual_evidence,
                              std::string_view game_key, std::uint64_t now_ms) {
    const auto scene = read_scene(match, visual_evidence, game_key, now_ms);
    const Json& entries = visual_evidence["minimap_positions"];
    // The order matters: continue_history reads the scene, so the check for one must come first.
    if (!scene || !continue_history(memory, *scene) || !entries.is_array() || entries.size() > most_icons)
        return nobody_told(memory);

    std::vector<Icon> icons;
    for (const Json& entry : entries.items()) icons.push_back({entry, icon_champion_key(entry)});
    PositionsByChampion positions = measure(memory.tracks, icons, *scene, now_ms);
    // Has to be taken before last_observed_at_ms is overwritten below. It is 0 for the same frame
    // once more; after a reset it counts from 0, but then there are no previous positions either.
    const std::uint64_t elapsed_ms = ms_since(memory.last_observed_at_ms, scene->frame.observed_at_ms);
    OverlapProjection projection =
        project_overlap_tracks(memory.tracks, {.players = match.players,
                                               .own_team = match.own_team,
                                               .positions = positions,
                                               .previous_positions = memory.previous_positions,
                                               .elapsed_sec = static_cast<double>(elapsed_ms) / 1000,
                                               .minimap = scene->minimap,
                                               .icons = entries,
                                               .source = scene->frame});
    // Moved only now, since the projection has been given both the old and the new positions.
    memory.previous_positions = std::move(positions);
    memory.last_observed_at_ms = scene->frame.observed_at_ms;
    memory.last_frame_id = scene->frame.id;

    // Sorted by name, so that the order doesn't hang on how the tracks are stored.
    std::ranges::stable_sort(projection.allies, {}, [](const Json& ally) { return text_of(ally["champion"]); });
    return Json::object({{"schemaVersion", schema},
                         {"sourceFrameId", scene->frame.id},
                         {"observedAtMs", scene->frame.observed_at_ms},
                         {"allies", std::move(projection.allies)},
                         {"positions", all_positions(icons, std::move(projection.positions))},
                         {"screenHeroes", summarize_screen_heroes(visual_evidence, scene->frame, now_ms)},
                         {"taskProgressEligible", false}});
}

// Counts by position alone. Null means that there was no list; an empty list gives two zeros.
Json summarize_screen_heroes(const Json& evidence, const evidence::EvidenceFrame& frame, std::uint64_t now_ms) {
    constexpr double least_confidence = 0.8, same_hero_within = 12;  // pixels
    const Json& heroes = evidence["hero_health_estimates"];
    if (!heroes.is_array()) return {};
    struct Pixel {
        double x, y;
    };
    std::vector<Pixel> anchors;
    int allies = 0, enemies = 0;
    for (const Json& hero : heroes.items().first(std::min(heroes.size(), most_heroes))) {
        const Json& anchor = hero["screen_anchor"];
        // A missing or unreadable coordinate becomes -1 and so fails the check for x and y below.
        const Pixel at{anchor[0].as_f64().value_or(-1), anchor[1].as_f64().value_or(-1)};
        const bool is_usable = evidence::evidence_entry_is_fresh(hero, frame, now_ms) &&
                               hero["confidence"].as_f64().value_or(0) >= least_confidence && anchor.size() == 2 &&
                               at.x >= 0 && at.y >= 0 && one_of(hero["team"], {"ally", "enemy"});
        // Anchors at (100, 100) and (106, 108) are 10 pixels apart and count once, whatever their
        // teams; at exactly 12 both would count. The earlier entry wins.
        if (!is_usable || std::ranges::any_of(anchors, [&](Pixel other) {
                return std::hypot(at.x - other.x, at.y - other.y) < same_hero_within;
            }))
            continue;
        // Only counted heroes are compared with: of x = 0, 10 and 20 in a row, the second is
        // dropped and the third, 20 from the first, counts.
        anchors.push_back(at);
        ++(hero["team"].as_text() == "ally" ? allies : enemies);
    }
    return Json::object({{"allyDetected", allies},
                         {"enemyDetected", enemies},
                         {"identityKnown", false},
                         {"scope", "captured_gameplay_roi"},
                         {"permissionEligible", false}});
}

}
