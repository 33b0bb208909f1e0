#include "services/companion/provider_policy.hpp"
#include <algorithm>
#include "services/companion/patch_fields.hpp"

namespace tarnivel::companion {

namespace {

// What was dropped, by how the reasons for it begin
constexpr std::pair<std::string_view, std::string_view> rails_by_reason[] = {
    {"main_screen_", "main_screen"},
    {"second_window_", "second_window"},
    {"window_thumbnail_", "window_roster"},
    {"window_roster_", "window_roster"},
    {"presence_", "presence"},
    {"recording_material_", "recording_material"},
};

std::vector<std::string> rails_of(const std::vector<std::string>& reasons) {
    std::vector<std::string> rails;
    for (const std::string& reason : reasons)
        for (const auto& [beginning, rail] : rails_by_reason)
            if (reason.starts_with(beginning) && std::ranges::find(rails, rail) == rails.end())
                rails.emplace_back(rail);
    return rails;
}

}

bool ProviderPolicy::apply(const Json& document, std::uint64_t now_ms) {
    const Json& context = read_patch_object(document, {"sessionContext", "session_context"});
    const auto part = [&](Keys names) -> const Json& {
        return read_patch_object({{document, names}, {context, names}});
    };
    const Json& audit = part({"providerPolicyAudit", "provider_policy_audit"});
    const Json& gates = part({"runtimeGates", "runtime_gates"});
    if (audit.is_null() && gates.is_null()) return false;

    take(version, {{audit, {"modelLanePolicyVersion", "model_lane_policy_version"}}});
    const auto take_list = [&](std::vector<std::string>& list, Keys names) {
        take(list, {{audit, names}, {gates, names}});
    };
    take_list(selected_rails, {"selectedRails", "selected_rails"});
    take_list(drop_reasons, {"dropReasons", "drop_reasons"});
    dropped_rails = rails_of(drop_reasons);
    take_list(dropped_rails, {"droppedRails", "dropped_rails"});

    const Json& policy = read_patch_object(audit, {"replyPolicy", "reply_policy"});
    take(replies.mode, {{policy, {"mode"}}});
    take(replies.owner, {{policy, {"owner"}}});
    take(replies.delivery, {{policy, {"delivery"}}});
    take(replies.requires_playback_drain,
         {{policy, {"requiresPlaybackDrain", "requires_playback_drain", "playbackRequired", "playback_required"}}});
    take(replies.audio_enabled, {{policy, {"audioEnabled", "audio_enabled"}}});

    uncertainty = uncertainty_under(read_patch_object(
        {{document, {"authoritySnapshot", "authority_snapshot", "authority"}}, {context, {"authority"}}}));
    take(uncertainty, {{audit, {"uncertaintyMode", "uncertainty_mode"}}});
    correction = dropped_rails.empty() && drop_reasons.empty() ? "none" : "rail_uncertainty_guarded";
    take(correction, {{audit, {"correctionMode", "correction_mode"}}});
    last_change = {"provider_policy_audit_applied", now_ms};
    return true;
}

std::string_view ProviderPolicy::uncertainty_under(const Json& authority) const {
    const auto says = [&](Keys names) { return first_of({{authority, names}}, read_patch_bool).value_or(false); };
    if (says({"maintenanceActive", "maintenance_active"}) || says({"terminal"})) return "blocked";
    if (says({"queueWaiting", "queue_waiting"})) return "waiting";
    if (!dropped_rails.empty() || !drop_reasons.empty()) return "degraded";
    return selected_rails.empty() ? "limited" : "normal";
}

Json ProviderPolicy::to_json() const {
    return Json::object({{"schemaVersion", "tarnivel_companion_session_provider_policy_audit_state_v1"},
                         {"modelLanePolicyVersion", version},
                         {"selectedRails", selected_rails},
                         {"droppedRails", dropped_rails},
                         {"dropReasons", drop_reasons},
                         {"replyPolicy", Json::object({{"mode", replies.mode},
                                                       {"owner", replies.owner},
                                                       {"delivery", replies.delivery},
                                                       {"requiresPlaybackDrain", replies.requires_playback_drain},
                                                       {"audioEnabled", replies.audio_enabled}})},
                         {"uncertaintyMode", uncertainty},
                         {"correctionMode", correction},
                         {"lastTransitionReason", last_change.reason},
                         {"updatedAtMs", last_change.at_ms}});
}

}
