#pragma once
#include <string>
#include "services/backend/service.hpp"

namespace tarnivel::commands {

// Tells the service how the card after a match fares: that a match ended, a review came, somebody opened it. Goes its
// own way; nobody waits for it, and nobody is told what becomes of it.
struct StageReport {
    std::string event, trigger;
    Json details;  // without what any report says of the program
};
void report_stage(TaskPool& tasks, backend::Service& service, StageReport report);

}
