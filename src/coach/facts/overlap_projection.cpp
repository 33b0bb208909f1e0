/*
 * Keeps allies on the map while another ally's minimap icon hides them. Each call of
 * project_overlap_tracks runs every track through follow, which ends it, leaves it alone while the
 * ally is visible, or looks for the icon he is under. A fit is written back into the track as well
 * as into the result, so the next frame goes on from the projected place and the same carrier. The
 * caller owns the tracks and has to keep them from frame to frame.
 */
#include "coach/facts/overlap_projection.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "base/game/player_champion.hpp"

namespace tarnivel::coach {

namespace {

using evidence::PixelBox;

constexpr log::Target target{"tarnivel_app_lib::realtime_coach::status_presence"};
// With half a second between the frames an icon may have moved 0.5 * 900 + 120 = 570 units;
// anything farther is not taken for one champion walking.
constexpr double fastest = 900, leap = 120;  // of a champion who walks: map units a second, and beyond that

constexpr std::string_view far_travellers[] = {"twistedfate", "pantheon", "shen",      "galio",  "ryze",
                                               "taliyah",     "nocturne", "tahmkench", "reksai", "vex",
                                               "briar",       "kaisa",    "sylas",     "viego"};

std::optional<PixelBox> box_of(const Json& entry) { return evidence::parse_minimap_box(entry["bbox_minimap"]); }

// One after the other; not both in the same frame, which may come twice.
bool is_later(const Json& now, const Json& before, double elapsed_sec) {
    // Either spelling of the field will do. A time that is missing or no whole number can't prove
    // the frames equal, so is_later then lets them pass.
    const auto time = [](const Json& entry) -> std::optional<std::uint64_t> {
        const Json* value = first_member(entry, {"observedAtMs", "observed_at_ms"});
        return value ? value->as_u64() : std::nullopt;
    };
    const auto later = time(now), earlier = time(before);
    return elapsed_sec <= 0 || !later || !earlier || *later > *earlier;
}

// The hidden icon, moved as the one above it has moved; nothing when that can't have been one champion's way.
std::optional<Json> carried_along(Json hidden, const Json& before, const Json& now, double elapsed_sec) {
    // The hidden icon comes by value, so the track keeps its old place if any check from here on
    // fails.
    const auto from = evidence::entry_minimap_point(before), to = evidence::entry_minimap_point(now);
    const auto box_from = box_of(before), box_to = box_of(now), box = box_of(hidden);
    if (!from || !to || distance(*from, *to) > elapsed_sec * fastest + leap || !is_later(now, before, elapsed_sec) ||
        !box_from || !box_to || !box)
        return {};

    // The shift of the box's centre: from 10..30 to 14..36 it is (50 - 40) / 2 = 5. Both edges of
    // the hidden box then move by it, which keeps its size even if the carrier's box has grown.
    const double dx = (box_to->x1 + box_to->x2 - box_from->x1 - box_from->x2) / 2;
    const double dy = (box_to->y1 + box_to->y2 - box_from->y1 - box_from->y2) / 2;
    hidden.set("bbox_minimap", Json::array({box->x1 + dx, box->y1 + dy, box->x2 + dx, box->y2 + dy}));
    const auto point = evidence::entry_minimap_point(hidden);
    if (!point) return {};
    // The box has moved in minimap pixels; the game coordinates take the carrier's shift in map
    // units.
    Json& place = hidden.member("game_coord");
    place.set("x", point->x + to->x - from->x);
    place.set("y", point->y + to->y - from->y);
    return hidden;
}

// The icon points into the frame's positions, so a carrier must not outlive the frame.
struct Carrier {
    std::string key;
    const Json* icon = nullptr;
    Json hidden;  // the ally under it, where he is now
};

std::optional<Carrier> choose_overlap_carrier(std::string_view champion, const OverlapTrack& track,
                                              const OverlapFrame& frame) {
    for (const auto& [key, icon] : frame.positions) {
        // Without a carrier any other ally will do; once there is one, only he may go on hiding
        // the champion, so the track can't hop from icon to icon.
        const bool may_carry =
            key != champion && icon["team"].as_text() == "ally" && track.carrier.value_or(key) == key;
        if (!may_carry) continue;
        const auto before = frame.previous_positions.find(key);
        std::optional<Json> hidden;
        // He was already under this icon a frame ago, so he moves with it. If that fails, his old
        // place is not tried instead.
        if (before != frame.previous_positions.end() && entry_covers(track.position, before->second))
            hidden = carried_along(track.position, before->second, icon, frame.elapsed_sec);
        else if (!track.carrier)
            hidden = track.position;  // the other has just come to where he stood
        // Wherever he is put, he must still lie under the icon as it is now; the first ally for
        // whom this holds is taken, in the order of the keys.
        if (hidden && presence_icon_plausible(*hidden, frame.minimap) && entry_covers(*hidden, icon))
            return Carrier{key, &icon, std::move(*hidden)};
    }
    log::debug(target, "overlap presence carrier rejected",
               {{"dt", frame.elapsed_sec},
                {"had_carrier", track.carrier.has_value()},
                {"current_count", frame.positions.size()}});
    return {};
}

// The one living ally with this champion
const LivePlayer* living_ally(std::string_view champion, const OverlapFrame& frame) {
    const LivePlayer* found = nullptr;
    for (const LivePlayer& player : frame.players) {
        if (player.champion != champion) continue;
        // Two players with the same champion, even on different teams, can't be told apart by
        // icon, so neither counts.
        if (found) return nullptr;
        found = &player;
    }
    // An unknown state of life is not enough: he must be known to be alive.
    return found && found->team == frame.own_team && found->dead == false ? found : nullptr;
}

// Half an icon's diagonal, in map units
double icon_radius(const PixelBox& icon, const PixelBox& minimap) {
    // Each side is taken as a share of the minimap first. An icon of 20 by 20 on a minimap of 200
    // by 200 gives hypot(0.1, 0.1) / 2, about 0.07 of the map's extent.
    return std::hypot(icon.width() / minimap.width(), icon.height() / minimap.height()) * map_extent / 2;
}

// False when the ally can't be under that icon after all.
bool add_projection(std::string_view champion, const LivePlayer& ally, OverlapTrack& track, Carrier carrier,
                    const OverlapFrame& frame, OverlapProjection& projection) {
    Json& hidden = carrier.hidden;
    // Looks through all icons, the unsure ones too: even a doubtful sighting of him away from the
    // projected place speaks against it.
    const bool is_seen_elsewhere = std::ranges::any_of(frame.icons.items(), [&](const Json& icon) {
        return ally.is_champion(icon_champion_key(icon)) && !entry_covers(hidden, icon);
    });
    const auto point = evidence::entry_minimap_point(hidden);
    const auto box = box_of(hidden);
    if (is_seen_elsewhere || !point || !box) return false;

    const double radius = icon_radius(*box, frame.minimap);
    // He is taken to be where the carrier is, so what is said of the lane comes from the carrier's
    // icon. The screen places of the old sighting no longer hold and are cleared.
    for (const char* key : {"semantic", "lane_region", "progress", "laneProgress", "lane_progress"})
        hidden.set(key, (*carrier.icon)[key]);
    for (const char* key : {"screen_anchor", "bbox_screen"}) hidden.set(key, nullptr);
    hidden.set("minimap_point", Json::array({(box->x1 + box->x2) / 2, (box->y1 + box->y2) / 2}));
    hidden.set("positionSource", "ally_overlap_projection");
    hidden.set("positionRadius", radius);
    hidden.set("freshForMs", frame.source.fresh_for_ms);
    hidden.set("frame_age_ms", 0);

    Json record = Json::object({{"champion", champion},
                                {"basis", "moving_ally_portrait_overlap"},
                                {"radius", radius},
                                {"carriers", Json::array({carrier.key})}});
    // Both forms carry the same marks of an estimate. The time of observation is this frame's,
    // while lastMeasuredAtMs stays at the last real sighting, however long he is carried along.
    for (Json* each : {&hidden, &record}) {
        each->set("x", point->x);
        each->set("y", point->y);
        each->set("estimated", true);
        each->set("lastMeasuredAtMs", track.last_measured_at_ms);
        each->set("observedAtMs", frame.source.observed_at_ms);
        each->set("sourceFrameId", frame.source.id);
        each->set("taskProgressEligible", false);
    }
    // Copied here before the move into the result below; the next frame starts from this place.
    track.position = hidden;
    track.carrier = std::move(carrier.key);
    projection.positions.push_back(std::move(hidden));
    projection.allies.push_back(std::move(record));
    return true;
}

// False when nothing is known of the ally any more.
bool follow(std::string_view champion, OverlapTrack& track, const OverlapFrame& frame, OverlapProjection& projection) {
    const LivePlayer* ally = living_ally(champion, frame);
    if (!ally) return false;
    // Comes before the test for relocation: a visible ally keeps his track even if he could
    // teleport, and gets no projection.
    if (frame.positions.contains(champion)) return true;
    if (ally_may_relocate(*ally)) return false;
    auto carrier = choose_overlap_carrier(champion, track, frame);
    return carrier && add_projection(champion, *ally, track, std::move(*carrier), frame, projection);
}

}

bool ally_may_relocate(const LivePlayer& player) {
    // Only a Teleport that is known counts; with unknown spells the champion alone decides.
    return player.has_spell(SummonerSpell::teleport) == true ||
           std::ranges::find(far_travellers, player.champion) != std::end(far_travellers);
}

OverlapProjection project_overlap_tracks(OverlapTracks& tracks, const OverlapFrame& frame) {
    OverlapProjection projection;
    // Erasing gives the next track, so the loop must not step on by itself.
    for (auto track = tracks.begin(); track != tracks.end();)
        track = follow(track->first, track->second, frame, projection) ? std::next(track) : tracks.erase(track);
    return projection;
}

}
