#include "coach/runtime/realtime_coach.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

void start_realtime_coach(const bridge::ServiceContext&) { missing<"coach: live coach">(); }
void reset_live_state(const bridge::ServiceContext&, std::string_view) { missing<"coach: reset">(); }

}
