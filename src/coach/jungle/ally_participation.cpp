#include "coach/jungle/ally_participation.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

Json track_ally_participation(AllyParticipationTracker&, const TopStatusEvidence&, std::uint64_t) {
    return missing<"jungle: what allies nearby are doing", Json>();
}

}
