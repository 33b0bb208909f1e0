#pragma once
#include "support/league_client/scripted_league_client.hpp"

// Who the players of the match are: their names, ranks and earlier matches, as the League client tells them.
namespace tarnivel::test {

void tell_of_players(ScriptedLeagueClient& client);
void tell_of_finished_match(ScriptedLeagueClient& client);  // the one that was played meanwhile

}
