/*
 * Keeps the record of what the phone shows and turns it into the JSON that is sent. A phase change
 * empties, ends or updates the record; other documents are reduced to a few match facts and merged
 * into the old ones. The functions that change a field tell by their result whether anything
 * changed, but leave the revision alone, so the caller has to bump it afterwards. Nothing here
 * locks: a content shared between threads needs a guard around it.
 */
#include "services/rooms/coach_room/content.hpp"
#include <limits>
#include "services/rooms/room_values.hpp"

namespace tarnivel::rooms {

namespace {

// The hero that the document names for the player himself, or his place in a team
Json own_hero(const Json& payload) {
    for (const Json* named :
         {&payload["myHero"], &payload["localPlayer"], &payload.at_pointer("/matchContext/focus/hero")})
        if (Json hero = hero_summary(*named); !hero.is_null()) return hero;
    for (const char* team : {"myTeam", "allyTeam"})
        for (const Json& player : payload[team].items())
            if (first_value(player, {"isLocalPlayer", "is_local_player"}).as_bool() == true) {
                // The first marked player decides for his team. If his entry names no hero, the
                // rest of the team is skipped and the next team is tried.
                if (Json hero = hero_summary(player); !hero.is_null()) return hero;
                break;
            }
    return {};
}

}

void empty_coach_room(CoachRoomContent& content, GamePhase phase) {
    CoachRoomContent fresh{.last_phase = phase, .match = Json::object({{"phase", game_phase_label(phase)}})};
    // The revision carries on instead of starting again at 0, so it can still be compared with one
    // noted before the match changed.
    fresh.revision = content.revision;
    fresh.urgent_revision = content.urgent_revision;
    fresh.updated_at = content.updated_at;
    fresh.matches = content.matches + 1;
    content = std::move(fresh);
}

bool apply_coach_room_phase(CoachRoomContent& content, GamePhase phase) {
    if (phase == GamePhase::unknown || phase == content.last_phase) return false;
    if (phase == GamePhase::champ_select && is_before_draft(content.last_phase)) {
        empty_coach_room(content, phase);
        return true;
    }
    content.last_phase = phase;
    // Only a match that was loading or playing can end; leaving a draft for the lobby keeps the
    // status active.
    if (one_of(phase, {GamePhase::none, GamePhase::lobby}) && content.in_game) {
        content.status = "ended";
        content.guidance = {};
        content.guidance_light = {};
    }
    if (is_loading_or_playing(phase)) content.in_game = true;
    content.match.set("phase", game_phase_label(phase));
    return true;
}

Json build_match_context(const Json& payload) {
    Json context = Json::object();
    set_present(context, "phase", first_text(payload, {"gamePhase", "phase", "effectivePhase", "rawGamePhase"}));
    set_present(context, "role",
                room_role(first_text(payload, {"detectedUserRole", "bpFocusedRole", "viewingRole", "role"})));
    set_present(context, "hero", own_hero(payload));
    return context;
}

Json merge_match_context(const Json& match, const Json& news) {
    Json merged = match.is_object() ? match : Json::object();
    // Null and empty text leave the old value standing, so news of the phase alone doesn't wipe
    // role or hero.
    for (const auto& [key, value] : news.members())
        if (!value.is_null() && value.as_text() != "") merged.set(key, value);
    return merged;
}

bool replace_if_changed(Json& stored, Json value) {
    if (stored == value) return false;
    stored = std::move(value);
    return true;
}

std::uint64_t bump_coach_room_revision(CoachRoomContent& content, Urgency urgency, std::uint64_t now_ms) {
    // Stays at the largest value, since wrapping to 0 would look older than everything before it.
    if (content.revision < std::numeric_limits<std::uint64_t>::max()) ++content.revision;
    content.updated_at = now_ms;
    if (urgency == Urgency::urgent) content.urgent_revision = content.revision;
    return content.revision;
}

Json coach_room_public_record(const CoachRoomContent& content) {
    // A content that was never bumped has revision 0 and goes out as 1. Once guidance_light is
    // null, the quest's light takes its place.
    return Json::object(
        {{"schemaVersion", "coach_room_public_v1"},
         {"revision", std::max<std::uint64_t>(content.revision, 1)},
         {"status", content.status},
         {"updatedAt", content.updated_at},
         {"match", content.match},
         {"strategy", content.strategy},
         {"quest", content.quest},
         {"mainline", content.mainline},
         {"guidance", content.guidance},
         {"statusLight", content.guidance_light.is_object() ? content.guidance_light : content.quest_light}});
}

}
