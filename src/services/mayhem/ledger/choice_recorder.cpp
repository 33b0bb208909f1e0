#include "services/mayhem/ledger/choice_recorder.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::mayhem {

std::optional<MayhemOfferObservation> MayhemChoiceRecorder::observe_offer(bool, std::uint64_t, const OfferSlots&) {
    static_cast<void>(context_);
    return missing<"mayhem: ledger of choices">();
}

void MayhemChoiceRecorder::record_sighting(const std::optional<MayhemOfferObservation>&) {}

void MayhemChoiceRecorder::record_choice(const std::optional<MayhemOfferObservation>&, const Json&, const Json&) {}

}
