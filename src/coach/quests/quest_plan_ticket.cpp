/*
 * Keeps one current ticket per slot; issuing or resetting stops the ticket before, and a changed
 * epoch, count or serial makes its copies fail the match.
 */
#include "coach/quests/quest_plan_ticket.hpp"

namespace tarnivel::coach {

namespace {

void withdraw(QuestPlanTicketSlot& slot) {
    // Copies of a stop source share one state, so the requester's copy sees this stop.
    if (slot.current) slot.current->handle.request_stop();
    slot.current.reset();
}

}

bool QuestPlanTicketSlot::matches(const QuestPlanTicket& ticket) const {
    return current && current->epoch == ticket.epoch && current->applied_count == ticket.applied_count &&
           current->serial == ticket.serial;
}

QuestPlanTicket issue_quest_plan_ticket(QuestPlanTicketSlot& slot) {
    withdraw(slot);
    slot.serial += 1;
    slot.current = {.epoch = slot.epoch, .applied_count = slot.applied_count, .serial = slot.serial, .handle = {}};
    return *slot.current;
}

void reset_quest_plan_ticket(QuestPlanTicketSlot& slot) {
    withdraw(slot);
    slot.epoch += 1;
    slot.applied_count = 0;
}

}
