/*
 * Turns one observation of the sidecar into a track frame for the match being recorded, or into
 * nothing if it is stale, replayed or of another match. Identity and time are checked first, then
 * the map box decides whose places may be taken. Current places come from the seen icons, matched
 * against the champions of the match. Corrections to earlier frames are read apart from that, so a
 * frame can carry them even when it places nobody itself.
 */
#include "services/sidecar/minimap_track.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "services/evidence/minimap_evidence.hpp"
#include "services/sidecar/observation_values.hpp"

namespace tarnivel::sidecar {

namespace {

using Frame = MinimapTrackFrame;
using Scope = Frame::Scope;

constexpr std::uint64_t fresh_for_ms = 1500, clocks_apart_ms = 3000;
constexpr std::size_t longest_source = 128;
constexpr std::size_t most_settlements = 16, most_settled_positions = 32;

// The records of a list with this text, of which there should be one
struct Found {
    const Json* first = nullptr;
    int count = 0;
};
// Counts every match instead of stopping at the first, so that callers can refuse a champion who
// appears twice.
Found find_all(const Json& list, std::string_view key, std::string_view text) {
    Found found;
    for (const Json& record : list.items()) {
        if (record[key].as_text() != text) continue;
        if (!found.first) found.first = &record;
        ++found.count;
    }
    return found;
}

// Both sides must call the match active and agree on game and context. The context id must have
// text, so two sides that both lack one don't pass as equal.
bool is_of_match(const Json& told, const WatchedMatch& match) {
    const std::string game_id = std::to_string(match.game_id);
    return match.game_id >= 1 && match.context["active"].as_bool() == true &&
           match.context["gameId"].as_text() == game_id && told["status"].as_text() == "active" &&
           told["gameId"].as_text() == game_id && !text_of(told["contextId"]).empty() &&
           told["contextId"] == match.context["contextId"];
}

// Carries the game clock from the moment the context was observed to the moment of the frame. With
// game time 600.5 observed at 1,000,000 and a frame captured at 999,000, the result is 599,500 ms.
std::optional<std::uint64_t> frame_game_time_ms(const Json& context, std::uint64_t captured_at_ms) {
    const auto observed = context["observedAtMs"].as_u64();
    const auto game_time = context["gameTime"].as_f64();
    if (!observed || ms_apart(*observed, captured_at_ms) > clocks_apart_ms || !game_time || *game_time < 0 ||
        *game_time > double(last_game_ms / 1000))
        return {};
    // The capture time is added before the observed time is taken off, because the frame may be
    // the older of the two and unsigned numbers would wrap. A frame from before the game's start
    // fails the check below.
    const auto time_ms = static_cast<std::uint64_t>(rounded_i64(*game_time * 1000)) + captured_at_ms;
    const bool counts = time_ms >= *observed && time_ms - *observed <= last_game_ms;
    return counts ? std::optional(time_ms - *observed) : std::nullopt;
}

// Whose places can be taken from this frame
Scope scope_of(const Json& observation, bool has_panel) {
    // A panel's map shows allies only, and it counts even if the observation is degraded. The
    // minimap itself needs degraded to be plainly false; a missing flag gives none.
    const Json& minimap = observation["minimap"];
    if (minimap["enabled"].as_bool() != true || !minimap["error"].is_null()) return Scope::none;
    if (has_panel) return Scope::allies;
    return observation["degraded"].as_bool() == false ? Scope::both_teams : Scope::none;
}

// last_unit must fit in 16 bits, since the coordinates are narrowed to that once they have passed
// it.
std::optional<Frame::Position> position_in(const Json& entry, std::string_view champion, std::uint64_t last_unit) {
    const Json& at = entry["game_coord"];
    const auto x = at["x"].as_u64(), y = at["y"].as_u64();
    const auto confidence = entry["confidence"].as_f64();
    if (!x || !y || *x > last_unit || *y > last_unit || !confidence) return {};
    return Frame::Position{std::string(champion), static_cast<std::uint16_t>(*x), static_cast<std::uint16_t>(*y),
                           *confidence};
}

// Puts the match's champions where the minimap shows them.
class Placing {
public:
    // Holds references into the observation, the context and the seen list, so it must not outlive
    // them. Deaths are believed only if the context was observed close enough to the capture.
    Placing(Frame& frame, const Json& observation, const Json& context, const Json& seen)
        : frame_(frame),
          context_(context),
          champions_(context["champions"]),
          seen_(seen),
          context_id_(observation["matchContext"]["contextId"]),
          knows_dead_(is_recent(context["observedAtMs"], frame.captured_at_ms, fresh_for_ms)) {}

    // False means that one of the lists is missing, for which the caller drops the whole frame. An
    // empty list is fine and places nobody.
    bool place_all() {
        if (!champions_.is_array() || !seen_.is_array()) return false;
        for (const Json& champion : champions_.items()) place(champion);
        return true;
    }

private:
    void place(const Json& champion) {
        const std::string_view key = text_of(champion["championKey"]), team = text_of(champion["team"]);
        const bool is_ally = team == "ally";
        // Enemies are skipped without being blocked when only allies can be taken from this frame.
        if (!is_compact_identifier(key) || !(is_ally || (team == "enemy" && frame_.scope == Scope::both_teams))) return;
        // A dead ally is blocked before the icons are searched, so an icon that still bears the
        // name can't place them.
        if (is_ally && knows_dead_ && is_dead(key)) {
            frame_.blocked.emplace_back(key);
            return;
        }

        const Found entry = find_all(seen_, "champion", key);
        if (!entry.first) return;
        // Doubt about who or where blocks the champion: two icons with one name, a name listed
        // twice in the match, an unusable position or an icon of another context. A champion with
        // no icon at all is neither placed nor blocked.
        if (entry.count > 1 || find_all(champions_, "championKey", key).count > 1 ||
            !evidence::usable_minimap_position(*entry.first) || (*entry.first)["matchContextId"] != context_id_) {
            // A name listed twice in the match comes through here twice, hence the search before
            // it is added.
            if (std::ranges::find(frame_.blocked, key) == frame_.blocked.end()) frame_.blocked.emplace_back(key);
        } else if ((*entry.first)["game_coord"]["xy_valid"].as_bool() == true) {
            if (auto position = position_in(*entry.first, key, last_map_unit))
                frame_.positions.push_back(std::move(*position));
        }
    }

    bool is_dead(std::string_view key) const {
        return std::ranges::any_of(context_["deadAllyChampionKeys"].items(),
                                   [&](const Json& dead) { return dead.as_text() == key; });
    }

    Frame& frame_;
    const Json &context_, &champions_, &seen_, &context_id_;
    const bool knows_dead_;
};

// What the sidecar has found out since about earlier frames
class Settling {
public:
    Settling(const Json& observation, const Json& champions)
        : champions_(champions),
          context_id_(observation["matchContext"]["contextId"]),
          captured_at_ms_(observation["capturedAtMs"].as_u64().value_or(0)) {}

    // Accepts a correction only for a frame captured before this one, with a lag of 1 to 16
    // frames. One bad entry is left out on its own, but if none remains the settlement is dropped.
    std::optional<Frame::Settlement> settlement(const Json& told) const {
        const auto frame_id = told["sourceFrameId"].as_u64(), captured = told["capturedAtMs"].as_u64(),
                   lag = told["lagFrames"].as_u64();
        const Json& positions = told["positions"];
        if (told["schemaVersion"].as_text() != "minimap_settled_positions_v1" || !frame_id || !captured || !lag ||
            *lag < 1 || *lag > most_settlements || *captured == 0 || *captured >= captured_at_ms_ ||
            positions.size() > most_settled_positions)
            return {};
        Frame::Settlement settlement{*frame_id, *captured, *lag, {}};
        for (const Json& entry : positions.items())
            if (auto settled = position(entry, positions)) settlement.positions.push_back(std::move(*settled));
        return settlement.positions.empty() ? std::nullopt : std::optional(std::move(settlement));
    }

private:
    std::optional<Frame::SettledPosition> position(const Json& entry, const Json& all) const {
        const std::string_view recovery = text_of(entry["positionRecovery"]), kind = text_of(entry["confidenceKind"]);
        const auto estimated = position_recovery_estimated(recovery, kind);
        const std::string_view champion = text_of(entry["champion"]);
        // The entry's own flag must agree with what its way of recovery implies, and a missing
        // flag counts as not estimated. If a champion appears twice in the list, both entries fall
        // out, as each finds a count of 2.
        if (!estimated || (entry["estimated"].as_bool() == true) != *estimated ||
            entry["matchContextId"] != context_id_ || !is_compact_identifier(champion) ||
            find_all(all, "champion", champion).count != 1 || !evidence::entry_minimap_point(entry))
            return {};
        const Found player = find_all(champions_, "championKey", champion);
        // The count is tested first because first is null when the champion isn't in the match.
        // Enemies are never settled.
        if (player.count != 1 || (*player.first)["team"].as_text() != "ally") return {};
        auto at = position_in(entry, champion, std::numeric_limits<std::uint16_t>::max());
        if (!at) return {};
        return Frame::SettledPosition{std::move(*at), std::string(recovery), std::string(kind), *estimated};
    }

    const Json &champions_, &context_id_;
    const std::uint64_t captured_at_ms_;
};

}

// Spaces, apostrophes and bytes outside ASCII all fail, so "Kai'Sa" is refused and "Kaisa" passes.
bool is_compact_identifier(std::string_view text) {
    constexpr std::size_t longest = 32;
    return !text.empty() && text.size() <= longest && std::ranges::all_of(text, [](char c) {
        const auto byte = static_cast<unsigned char>(c);
        return is_ascii_letter(byte) || is_ascii_digit(byte);
    });
}

// The two words count only as a pair: "window_box" with "window_interpolation" gives nothing,
// though each is known by itself.
std::optional<bool> position_recovery_estimated(std::string_view recovery, std::string_view confidence_kind) {
    const std::pair way(recovery, confidence_kind);
    if (way == std::pair<std::string_view, std::string_view>("window_box", "window_track")) return false;
    constexpr std::pair<std::string_view, std::string_view> estimates[] = {
        {"window_interpolated", "window_interpolation"},
        {"stacked_under_portrait", "stacked_inference"},
        {"fountain_inferred", "fountain_inference"}};
    return std::ranges::find(estimates, way) == std::end(estimates) ? std::nullopt : std::optional(true);
}

std::optional<MinimapTrackFrame> minimap_track_frame(const Json& observation, const WatchedMatch& match,
                                                     const Json& panel_allies) {
    const auto captured = observation["capturedAtMs"].as_u64();
    // Replays are turned away by either of two marks, since their frames could otherwise pass for
    // live ones.
    if (!captured || !is_of_match(observation["matchContext"], match) ||
        observation["captureIsReplay"].as_bool() == true || observation["sourceMode"].as_text() == "replay" ||
        !is_recent(observation["capturedAtMs"], match.now_ms, fresh_for_ms))
        return {};
    const auto game_time = frame_game_time_ms(match.context, *captured);
    const std::string_view source = text_of(observation["sourceInstanceId"]);
    const auto generation = observation["sourceGeneration"].as_u64(), sequence = observation["observationSeq"].as_u64();
    if (!game_time || source.empty() || source.size() > longest_source || !generation || !sequence) return {};

    Frame frame{.game_id = match.game_id,
                .captured_at_ms = *captured,
                .game_time_ms = *game_time,
                .source = std::string(source),
                .generation = *generation,
                .sequence = *sequence};
    frame.bounds = read_minimap_box(observation["minimap"]["box"]);
    if (frame.bounds && !minimap_box_valid(*frame.bounds)) frame.bounds.reset();
    // Without a valid box the scope stays none and no places are taken, but the frame is still
    // returned. Readers can thus tell a map that wasn't read from one that showed nobody.
    if (frame.bounds) frame.scope = scope_of(observation, !panel_allies.is_null());

    const Json &champions = match.context["champions"], &settled = observation["minimap_positions_settled"];
    if (settled.is_array()) {
        frame.source_frame_id = observation["frame_id"].as_u64();
        // Needs the champions of the match to tell who is an ally, so no settlement is read
        // without that list. Those past the first 16 are ignored.
        const Settling settling(observation, champions);
        if (champions.is_array())
            for (const Json& told : settled.items().first(std::min(settled.size(), most_settlements)))
                if (auto settlement = settling.settlement(told)) frame.settled.push_back(std::move(*settlement));
    }
    // A panel's list replaces the minimap's icons entirely; the two are never merged.
    const Json& seen = panel_allies.is_null() ? observation["minimap_champions"] : panel_allies;
    if (frame.scope != Scope::none && !Placing(frame, observation, match.context, seen).place_all()) return {};
    return frame;
}

}
