/*
 * Cuts one decoded record of a match down to what a review needs. The game's data is read first,
 * to refuse a record of another mode, without a game time or without players. Then come the role
 * and the time of the sight, and last the large parts are moved out of the row. That order
 * matters, since the role and the time are read from parts that are later taken away.
 */
#include "coach/reminder_review/review_frame.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/live_match.hpp"
#include "base/game/roles.hpp"

namespace tarnivel::coach {

namespace {

// When what the screen showed was read, if that was when the game was asked too
std::optional<std::uint64_t> time_of_fresh_sight(const Json& row) {
    constexpr std::uint64_t most_apart_ms = 1500;
    const Json& seen = row["visualEvidence"];
    const auto observed = seen["observedAtMs"].as_u64(), age = seen["ageMs"].as_u64();
    auto made = seen["generatedAtMs"].as_u64();
    // An observation at 5000 with an age of 200 was made at 5200.
    if (!made && observed && age) made = *observed + *age;
    auto captured = row["timeV2"]["captureRequestFinishedAtUnixMs"].as_u64();
    if (!captured) captured = row["capturedAtUnixMs"].as_u64();
    // The times must agree with one another: made at 5200 from an observation at 5000 needs an age
    // of 200, or none given. Testing their order first keeps the unsigned subtraction from
    // wrapping.
    const bool is_fresh = observed && made && captured && *made >= *observed &&
                          age.value_or(*made - *observed) == *made - *observed &&
                          ms_apart(*captured, *made) <= most_apart_ms;
    return is_fresh ? made : std::nullopt;
}

// The first place with a known role label wins; the live match decides when none has one.
MatchRole role_of(const Json& row, const LiveMatch& match) {
    for (const std::string_view place :
         {"/questRuntimeState/role", "/runtimeEvidence/questRuntimeState/role", "/replayContext/settings/userRole"})
        if (const std::string_view role = text_of(row.at_pointer(place)); is_match_role_label(role))
            return match_role_from_text(role);
    return match.me() ? match.me()->role : MatchRole::unknown;
}

// Of abilities and runes, reminders ask for the keystones alone, and all others are the larger part of a moment.
void drop_abilities_and_minor_runes(Json& snapshot) {
    if (snapshot.contains("activePlayer"))
        for (const char* key : {"abilities", "fullRunes"}) snapshot.member("activePlayer").erase(key);
    for (Json& player : snapshot.member("allPlayers").items()) {
        // Copied before the runes are erased; a player whose keystone isn't an object ends up with
        // no runes.
        const Json keystone = std::as_const(player)["runes"]["keystone"];
        player.erase("runes");
        if (keystone.is_object())
            player.set("runes", Json::object({{"keystone", Json::object({{"id", keystone["id"]},
                                                                         {"displayName", keystone["displayName"]}})}}));
    }
}

}

std::optional<ReviewFrame> review_frame_from_row(Json row) {
    const Json& read = row;
    ReviewFrame frame;
    {
        const LiveMatch match = read_live_match(read["allGameData"]);
        if (!match.game_time || match.mode != GameMode::classic || match.players.empty()) return {};
        frame.game_time = *match.game_time;
        frame.role = role_of(read, match);
    }
    const auto sight = time_of_fresh_sight(read);
    frame.observed_at_ms = sight ? *sight : read["capturedAtUnixMs"].as_u64().value_or(0);
    // A sight that isn't fresh stays behind in the row, and `seen` keeps its null.
    if (sight) frame.seen = std::move(row.member("visualEvidence"));
    if (read["replayContext"]["lcu"].is_object())
        frame.client_context = std::move(row.member("replayContext").member("lcu"));
    drop_abilities_and_minor_runes(row.member("allGameData"));
    frame.snapshot = std::move(row.member("allGameData"));
    return frame;
}

}
