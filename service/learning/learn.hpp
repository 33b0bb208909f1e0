#pragma once

// Learns from the known sentences under service/known what others mean, and writes that to service/resources.
namespace tarnivel::reader {

void learn_questions();
void learn_reminders();
void learn_evidence();  // how much each piece of what was learned weighs: after learn_reminders, in a new build

}
