#pragma once

namespace tarnivel {

// Learns how much each piece of evidence weighs between the ways to understand a reminder, from sentences that nothing
// else was learned from (resources/sources/reminders/meant.txt)
void learn_evidence();

}
