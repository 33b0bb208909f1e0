#include "coach/context/identity.hpp"
#include <algorithm>
#include "base/core/text.hpp"

namespace tarnivel::coach {

namespace {

Json missing_fields(const ParticipantIdentity& identity, std::string_view raw_name,
                    std::span<const std::string_view> required_fields) {
    // Of the required fields only "role" is looked for here; raw name, participant key and team
    // are demanded of an identity in any case.
    const bool needs_role = std::ranges::find(required_fields, "role") != required_fields.end();
    Json missing = Json::array();
    if (trim(raw_name).empty()) missing.push("raw_name");
    if (identity.participant_key.empty() || identity.participant_key == "participant:unknown")
        missing.push("participantKey");
    if (identity.team_id.empty()) missing.push("teamId");
    if (needs_role && identity.role.empty()) missing.push("role");
    return missing;
}

}

Json resolve_participant_identity(const std::optional<ParticipantIdentity>& identity, std::string_view raw_name,
                                  std::span<const std::string_view> required_fields) {
    const ParticipantIdentity known =
        identity.value_or(ParticipantIdentity{.display_name = std::string(raw_name), .matched_by = "fallback"});
    Json missing = identity ? missing_fields(known, raw_name, required_fields)
                            : Json(Json::Items(required_fields.begin(), required_fields.end()));
    // Without an identity this stays unresolved even if the required fields are empty and nothing
    // is missing.
    return Json::object({{"resolved", identity && missing.empty()},
                         {"matchedBy", known.matched_by},
                         {"confidence", known.confidence},
                         {"participantKey", known.participant_key},
                         {"teamId", known.team_id},
                         {"role", known.role},
                         {"championKey", known.champion_key},
                         {"displayName", known.display_name},
                         {"missingFields", std::move(missing)}});
}

}
