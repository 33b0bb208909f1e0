#include "services/sidecar/match_context.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::sidecar {

bool has_full_champion_roster(const Json&) { return missing<"sidecar: match context", bool>(); }

Json sidecar_match_context_active(const SidecarMatchContextState&, std::uint64_t) {
    return missing<"sidecar: match context", Json>();
}
void deactivate_sidecar_match_context(SidecarMatchContextState&, std::uint64_t) { missing<"sidecar: match context">(); }

bool should_refresh_sidecar_protocol(SidecarMatchContextState&, std::uint64_t, std::uint64_t) {
    return missing<"sidecar: match context", bool>();
}
void record_sidecar_capabilities(SidecarMatchContextState&, std::uint64_t, const Json&) {
    missing<"sidecar: match context">();
}

Json next_match_context_document(SidecarMatchContextState&, bool, std::uint64_t) {
    return missing<"sidecar: match context", Json>();
}
void acknowledge_match_context(SidecarMatchContextState&, const Json&) { missing<"sidecar: match context">(); }

Result<MatchContextBinding> bind_frame_match_context(const SidecarMatchContextState&, const Json&, std::uint64_t,
                                                     std::int64_t) {
    return missing<"sidecar: frames of a match">();
}

}
