#include "coach/runtime/tick_memory.hpp"

namespace tarnivel::coach {

void TickMemory::apply(const MemoryUpdate& update) {
    switch (update.kind) {
        case MemoryUpdate::Kind::reset:
            last_mainline_request_ms = 0;
            mainline_requests = 0;
            return;
        case MemoryUpdate::Kind::realtime_tip_settled:
            return tips.settle(update.key);
        case MemoryUpdate::Kind::strategic_tip_settled:
            return strategies.rollback(update.key);
    }
}

}
