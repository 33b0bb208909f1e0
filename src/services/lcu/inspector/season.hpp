#pragma once
#include "services/bridge/player_inspector.hpp"
#include "services/lcu/client_link.hpp"
#include "services/lcu/inspector/player_loads.hpp"
#include "services/lcu/inspector/roster.hpp"

namespace tarnivel::lcu {

// Starts to find out how each player of the document has done this season with the champion that they are on. What is
// found goes into the document, as long as that is still shown.
void schedule_season_champion_fetches(ClientLink& link, const InspectorRoster& roster,
                                      const bridge::InspectorSession& session, const InspectorSources& sources,
                                      const Json& document);

}
