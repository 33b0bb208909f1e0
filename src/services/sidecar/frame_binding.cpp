/*
 * Checks two separate things about a sidecar frame: which match it may count for, and which hero
 * in it is surely the local player. The first goes by the match state held here, with practice
 * games on a branch of their own, and gives either a binding or an error code. The second uses no
 * state: it compares parts of the frame with each other and with the champion's name, and one
 * mismatch is enough for no answer. Neither changes the state or the frame, so their order doesn't
 * matter.
 */
#include "services/sidecar/frame_binding.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/player_champion.hpp"
#include "services/sidecar/observation_cursor.hpp"
#include "services/sidecar/observation_values.hpp"

namespace tarnivel::sidecar {

namespace {

constexpr std::uint64_t practice_stands_still_ms = 5000;
constexpr std::uint64_t identity_holds_ms = 5000;

Result<MatchContextBinding> bind_practice_frame(const SidecarMatchContextState& state, const Json& frame,
                                                std::uint64_t now_ms) {
    const PracticeSession& practice = state.match.practice;
    const Json& told = frame["matchContext"];
    // The first comparison has to come first: the times are unsigned, so a progress time later
    // than now would wrap to a huge distance. Progress 5000 ms ago still counts, 5001 ms ago
    // doesn't.
    const bool goes_on =
        now_ms >= practice.last_progress_ms && now_ms - practice.last_progress_ms <= practice_stands_still_ms;
    // A sidecar without the capability passes whatever it says. One that has it must say
    // "unavailable" and give neither id, so a frame still tied to a match isn't taken for
    // practice.
    const bool has_no_match =
        !state.capabilities.match_context ||
        (told["status"].as_text() == "unavailable" && told["contextId"].is_null() && told["gameId"].is_null());
    if (!goes_on || !captured_since(frame, practice.started_ms) || !has_no_match)
        return fail("match_context_practice_frame_unavailable");
    return MatchContextBinding{.practice = true};
}

bool is_filled(const Json& value) { return !text_of(value).empty(); }

// Method and style must agree. Yellow needs its style told, while green is also accepted when the
// style is null.
bool knows_own_plate(const Json& identity) {
    const std::string_view method = text_of(identity["method"]);
    const Json& style = identity["selfPlateStyle"];
    if (method == "distinct_yellow_self_plate_v1") return style.as_text() == "colorblind_yellow_self";
    return method == "distinct_green_self_plate_v1" && (style.is_null() || style.as_text() == "normal_green_self");
}

bool belongs_to_match(const Json& frame, const Json& identity, const Json& match) {
    const std::string_view game_id = text_of(match["gameId"]);
    // Looked up with find because a missing id is fine, while one that is there must equal the
    // match's context id.
    const Json* frame_context_id = frame.find("matchContextId");
    // The test for empty is needed since all_of is true for an empty text.
    return !game_id.empty() && std::ranges::all_of(game_id, is_ascii_digit) && is_filled(match["contextId"]) &&
           is_filled(match["selfChampionKey"]) && match["schemaVersion"].as_text() == "hp_match_context_v1" &&
           match["status"].as_text() == "active" && identity["contextId"] == match["contextId"] &&
           identity["gameId"] == match["gameId"] && identity["selfChampionKey"] == match["selfChampionKey"] &&
           (!frame_context_id || *frame_context_id == match["contextId"]);
}

bool belongs_to_frame(const Json& frame, const Json& identity, std::uint64_t now_ms) {
    const auto captured = frame["capturedAtMs"].as_u64();
    const auto frame_id = frame_id_text(frame);
    const Json& source = identity["sourceFrameId"];
    // The source frame may be named by text or by number; both become text before they are
    // compared with the frame's id.
    const std::string source_id = source.is_text()     ? std::string(text_of(source))
                                  : source.is_number() ? source.to_text()
                                                       : "";
    // Without the first test, two missing capture times would compare equal and pass. The
    // identity's own observation time is held to the 5000 ms window separately.
    return captured && identity["capturedAtMs"].as_u64() == captured && observation_time_is_fresh(frame, now_ms) &&
           is_recent(identity["observedAtMs"], now_ms, identity_holds_ms) && frame_id && source_id == *frame_id &&
           (source.is_text() || source.is_number());
}

// The level may have been told from the match's roster since.
bool same_hero_ignoring_level_identity(Json a, Json b) {
    a.erase("level_identity");
    b.erase("level_identity");
    // Two values that are both null would be equal too, hence the test for an object.
    return a.is_object() && a == b;
}

bool is_among_heroes(const Json& self, const Json& heroes) {
    const Json* found = nullptr;
    for (const Json& hero : heroes.items()) {
        if (hero["id"] != self["id"]) continue;
        // Two heroes with the same id make the answer ambiguous, so even a perfect match is given
        // up.
        if (found) return false;
        found = &hero;
    }
    return found && (*found)["team"].as_text() == "ally" && same_hero_ignoring_level_identity(*found, self);
}

}

Result<MatchContextBinding> bind_frame_match_context(const SidecarMatchContextState& state, const Json& frame,
                                                     std::uint64_t now_ms, std::int64_t game_id) {
    // The ids are compared so that a practice session still marked active can't claim the frames
    // of another game.
    if (state.match.practice.active && state.match.practice.game_id == game_id)
        return bind_practice_frame(state, frame, now_ms);

    Json context = sidecar_match_context_active(state, now_ms);
    const bool is_complete = has_full_champion_roster(context);
    // Such a sidecar can't say which match it saw, so nothing in the frame is compared. The
    // binding then has no roster for nameplates and leaves summoners_rift false, even when the
    // context is complete.
    if (!state.capabilities.match_context) return MatchContextBinding{.context = is_complete ? context : Json()};
    if (context.is_null()) return fail("match_context_official_unavailable");
    if (!is_complete && !state.capabilities.partial_roster) return fail("match_context_partial_roster_unsupported");

    const Json& told = frame["matchContext"];
    if (told["status"].as_text() != "active") return fail("match_context_sidecar_unbound");
    // The frame has to agree with the held context, and that context with the game id from the
    // caller, which may have been read before the match changed.
    if (told["contextId"] != context["contextId"] || told["gameId"] != context["gameId"] ||
        parse_i64(text_of(context["gameId"])) != game_id)
        return fail("match_context_changed");
    return MatchContextBinding{
        .nameplate_roster = state.level_roster, .context = std::move(context), .summoners_rift = state.match.on_rift};
}

std::optional<std::string> check_self_identity_binding(const Json& frame, std::string_view self_champion,
                                                       std::uint64_t now_ms) {
    const Json &identity = frame["self_identity_binding"], &match = frame["matchContext"], &self = frame["self_hero"];
    // The champion's name is normalized on our side only, so the frame must already hold the
    // normalized key. The hero's id must be filled because two null ids would be equal.
    const bool is_bound = identity["schemaVersion"].as_text() == "self_identity_binding_v1" &&
                          identity["status"].as_text() == "bound" && knows_own_plate(identity) &&
                          belongs_to_match(frame, identity, match) && belongs_to_frame(frame, identity, now_ms) &&
                          text_of(match["selfChampionKey"]) == normalize_champion_key(self_champion) &&
                          is_filled(self["id"]) && identity["heroId"] == self["id"] &&
                          self["team"].as_text() == "ally" && is_among_heroes(self, frame["heroes"]);
    if (!is_bound) return {};
    return std::string(text_of(self["id"]));
}

}
