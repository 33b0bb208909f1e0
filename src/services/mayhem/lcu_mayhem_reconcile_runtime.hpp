#pragma once
#include "services/lcu/client_link.hpp"
#include "services/match_history/seen_matches.hpp"
#include "services/mayhem/ledger/choice_ledger.hpp"

namespace tarnivel::mayhem {

// Confirms the player's choices with what his finished matches tell, in a task of its own. It ends, and writes nothing
// more, as soon as somebody else plays or a match begins.
void schedule_mayhem_reconcile(lcu::ClientLink& link, const match_history::SeenMatches& seen,
                               const Result<ChoiceLedger>& ledger = ChoiceLedger::of_this_user());

}
