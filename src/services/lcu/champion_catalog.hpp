#pragma once
#include "services/lcu/client_link.hpp"

// The champions as the connected client names them.
namespace tarnivel::lcu {

// All of them, once for each client.
void load_champion_summary(ClientLink& link, const Scope& scope, const LcuConnection& connection);

// Asks the client for the champions of a session that the catalogue lacks, and tells everybody.
void start_champion_catalogue_backfill(ClientLink& link, Json session);

}
