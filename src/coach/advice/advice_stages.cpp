#include "coach/advice/advice_stages.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

void run_teamfight_profile_stage(const CoachServices&, const TickView&) { missing<"advice: role in fights">(); }

}
