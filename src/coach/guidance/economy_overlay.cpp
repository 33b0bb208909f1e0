#include "coach/guidance/economy_overlay.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

Json build_economy_overlay(const CoachServices&, const TickView&) {
    return missing<"guidance: economy overlay", Json>();
}

}
