/*
 * Returns what missing<> gives for its label and reads neither the objective nor the inputs.
 */
#include "coach/questions/participation.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

std::optional<std::string> objective_participation_choice(std::string_view, const ParticipationInputs&) {
    return missing<"questions: taking part in fights">();
}

}
