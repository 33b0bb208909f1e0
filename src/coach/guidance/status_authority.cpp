#include "coach/guidance/status_authority.hpp"
#include <limits>
#include "base/core/missing.hpp"

namespace tarnivel::coach {

Json decide_status_authority(StatusAuthorityMemory&, const Json&, const StatusAuthorityInput&) {
    return missing<"guidance: which status is shown", Json>();
}

std::uint64_t note_native_clear(StatusAuthorityMemory& memory, std::uint64_t now_ms) {
    if (memory.epoch.empty()) {
        memory.epoch = "native-clear:" + std::to_string(now_ms);
        memory.issued_at_ms = now_ms;
    }
    if (!memory.last_payload.is_null() || !memory.surface_key.empty()) {
        if (memory.revision < std::numeric_limits<std::uint64_t>::max()) ++memory.revision;
        memory.issued_at_ms = now_ms;
    }
    memory.last_payload = {};
    memory.last_copy_unconfirmed = false;
    memory.surface_key.clear();
    memory.signature.clear();
    memory.last_observation_key.clear();
    memory.distinct_observations = 0;
    return memory.revision;
}

Json status_authority_epoch_json(const StatusAuthorityMemory& memory) {
    return Json::object({{"epoch", memory.epoch}, {"revision", memory.revision}, {"issuedAtMs", memory.issued_at_ms}});
}

bool status_authority_revision(const StatusAuthorityMemory& memory, const Json& status, std::uint64_t now_ms) {
    const Json& asked = status_action_decision(status);
    const Json& shown = status_action_decision(memory.last_payload);
    if (memory.last_copy_unconfirmed || asked.is_null() || shown.is_null()) return false;
    const bool is_same =
        asked["epoch"] == shown["epoch"] && asked["revision"] == shown["revision"] && asked["role"] == shown["role"];
    return is_same && now_ms < action_decision_expires_at_ms(status) &&
           now_ms < action_decision_expires_at_ms(memory.last_payload);
}

const Json& status_action_decision(const Json& status) {
    const Json& decision = status["statusBubble"]["evidence"]["actionDecision"];
    return decision.is_null() ? status["status_bubble"]["evidence"]["actionDecision"] : decision;
}

std::uint64_t action_decision_expires_at_ms(const Json& status) {
    return status_action_decision(status)["expiresAtMs"].as_u64().value_or(0);
}

}
