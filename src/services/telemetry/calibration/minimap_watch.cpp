/*
 * Picks the frames that call for a picture of the minimap and keeps the state that says whether
 * such a request still holds. `observe` runs with each frame, renews session, source and frame
 * time, and may open a request; `finish` closes it and `count_stored` raises the match's tally.
 * `live_session` and `still_sees` read the same state. The class has no lock of its own, so
 * callers have to guard it.
 */
#include "services/telemetry/calibration/minimap_watch.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/champion_identity.hpp"

namespace tarnivel::telemetry {

namespace {

constexpr double map_size = 14'820;

std::string bare(const Json& champion) { return ascii_lower(strip_non_alphanumeric(text_of(champion))); }

bool names_champion(const Json& entry, const std::string& champion) {
    return std::ranges::any_of(Keys{"championKey", "champion_key", "champion", "championName", "name"},
                               [&](auto key) { return entry[key].is_text() && bare(entry[key]) == champion; });
}

bool is_on_map(const Json& coordinate) {
    const auto x = coordinate["x"].as_f64(), y = coordinate["y"].as_f64();
    return x && y && *x >= 0 && *x <= map_size && *y >= 0 && *y <= map_size;
}

// Flags are judged by what they say outright: a missing doubt flag or a missing `xy_valid` does no
// harm, but the coordinates must be there.
bool is_certain(const Json& entry) {
    const auto says = [&](auto key) { return entry[key].as_bool() == true; };
    const Json& place = first_present_key(entry, {"game_coord", "gameCoord"});
    return std::ranges::none_of(Keys{"identityAmbiguous", "appearanceOnly", "identity_ambiguous", "appearance_only"},
                                says) &&
           entry["xy_valid"].as_bool() != false && place["xy_valid"].as_bool() != false && is_on_map(place);
}

std::optional<SidecarSource> source_of(const Json& seen) {
    const auto instance = seen["sourceInstanceId"].as_text();
    const auto generation = seen["sourceGeneration"].as_u64();
    if (!instance || !generation) return {};
    return SidecarSource{std::string(*instance), *generation};
}

}

bool knows_own_position(const Json& seen) {
    const std::string own = bare(seen["matchContext"]["selfChampionKey"]);
    if (own.empty()) return false;
    const Json* found = nullptr;
    for (const Json& entry : first_present_key(seen, {"minimap_positions", "minimap_champions"}).items()) {
        if (!names_champion(entry, own)) continue;
        // Two entries with the player's champion leave open which one is his, so neither counts.
        if (found) return false;
        found = &entry;
    }
    return found && is_certain(*found);
}

std::optional<AwaitedPicture> MinimapWatch::observe(const CalibrationSession& session, const Json& seen,
                                                    std::uint64_t now_ms) {
    constexpr std::uint64_t least_pause_ms = 45'000;
    constexpr std::size_t longest_id = 160;
    // `is_taking_` isn't reset with the rest: a picture still under way for the former match holds
    // back the new one until `finish()`.
    if (session_ != session) {
        session_ = session;
        last_picture_ms_ = 0;
        stored_ = 0;
    }
    last_frame_ms_ = now_ms;
    source_ = source_of(seen);
    // A `last_picture_ms_` of zero means none was asked for yet, so the first needn't wait. The
    // limit counts stored pictures, not requests.
    if (!source_ || source_->instance_id.empty() || source_->instance_id.size() > longest_id || is_taking_ ||
        stored_ >= most_minimap_pictures ||
        (last_picture_ms_ != 0 && ms_since(last_picture_ms_, now_ms) < least_pause_ms))
        return {};
    const bool is_known = knows_own_position(seen);
    // Once one picture is stored, only an unknown position is worth another.
    if (is_known && stored_ > 0) return {};
    is_taking_ = true;
    // Set when asking, so a request that fails also has to wait out the pause.
    last_picture_ms_ = now_ms;
    return AwaitedPicture{session.place.game_id, *source_, is_known ? "baseline" : "self_position_unresolved",
                          session.began_ms};
}

void MinimapWatch::pause(const CalibrationSession& session) {
    if (session_ != session) return;
    // Zero makes the last frame look too old to `live_session()`. Session and tally stay, so a
    // match that resumes goes on with the same count.
    last_frame_ms_ = 0;
    source_.reset();
}

void MinimapWatch::count_stored(const CalibrationSession& session) {
    // A picture stored after the match has changed must not count for the new one.
    if (session_ == session) ++stored_;
}

std::optional<CalibrationSession> MinimapWatch::live_session(std::uint64_t now_ms) const {
    constexpr std::uint64_t longest_pause_ms = 3000;
    return ms_since(last_frame_ms_, now_ms) <= longest_pause_ms ? session_ : std::nullopt;
}

bool MinimapWatch::still_sees(const CalibrationSession& session, const SidecarSource& source,
                              std::uint64_t now_ms) const {
    return live_session(now_ms) == session && source_ == source;
}

}
