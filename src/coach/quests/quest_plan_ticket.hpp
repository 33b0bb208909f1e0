#pragma once
#include <cstdint>
#include <optional>
#include <stop_token>

namespace tarnivel::coach {

// Tells a running request for a plan whether its answer is still wanted.
struct QuestPlanTicket {
    std::uint64_t epoch = 0, applied_count = 0, serial = 0;
    std::stop_source handle;  // stopped as soon as the answer isn't wanted any more
};

struct QuestPlanTicketSlot {
    std::optional<QuestPlanTicket> current;
    std::uint64_t epoch = 0;          // matches that were left
    std::uint64_t applied_count = 0;  // plans that were taken over in this match
    std::uint64_t serial = 0;         // tickets issued since the program started

    bool matches(const QuestPlanTicket& ticket) const;
};

QuestPlanTicket issue_quest_plan_ticket(QuestPlanTicketSlot& slot);  // ends the request before
void reset_quest_plan_ticket(QuestPlanTicketSlot& slot);

}
