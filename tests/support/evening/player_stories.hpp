#pragma once
#include <string_view>
#include "support/league_client/scripted_league_client.hpp"

// Who the players of the match are: their names, ranks and earlier matches, as the League client tells them.
namespace tarnivel::test {

inline constexpr std::int64_t story_id = 7001;  // of the match; the next one has the next number

std::string_view story_name(int place);  // the ten players', the own team first
void tell_of_players(ScriptedLeagueClient& client);
void tell_of_finished_matches(ScriptedLeagueClient& client, std::int64_t last);  // those that were played meanwhile
void tell_of_finished_match(ScriptedLeagueClient& client, const Json& detail);   // after the earlier ones

}
