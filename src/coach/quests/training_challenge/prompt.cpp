#include "coach/quests/training_challenge/prompt.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

Json build_training_challenge_bp_prompt(const bridge::ServiceContext&, std::string_view, std::string_view,
                                        std::string_view) {
    return missing<"training challenges: prompt in champion select", Json>();
}

}
