/*
 * Picks the description of the model lane out of a service document, merges it into the kept
 * state, and writes that state out as a trace. The document may use several spellings and
 * nestings, so the lane is located first and its members are then looked up in it and in its host
 * and capability parts. Derived values are set before an explicit member gets the chance to
 * replace them.
 */
#include "services/companion/model_lane.hpp"
#include "services/companion/patch_fields.hpp"

namespace tarnivel::companion {

bool ModelLane::apply(const Json& document, std::uint64_t now_ms) {
    const Keys names = {"modelLane", "model_lane"};
    const Json& context = read_patch_object(document, {"sessionContext", "session_context"});
    const Json& route = read_patch_object(document, {"route"});
    // A lane is looked for in the document, the session context and the route. Failing that, the
    // route itself is read as the lane; without a route either, the state stays untouched.
    const Json& named = read_patch_object({{document, names}, {context, names}, {route, names}});
    const Json& lane = named.is_null() ? route : named;
    if (lane.is_null()) return false;

    take(selected_model_id, {{lane, {"selectedModelId", "selected_model_id", "modelId", "model_id"}}});
    take(provider, {{lane, {"provider", "modelProvider", "model_provider"}}});
    take(service_env, {{lane, {"serviceEnv", "service_env"}}});

    const Json& host = read_patch_object(lane, {"hostRoute", "host_route"});
    // The two addresses are looked up separately, so an httpBase in the host part and a wsBase
    // directly in the lane together count as resolved.
    const auto base = [&](Keys keys) { return first_of({{host, keys}, {lane, keys}}, json_trimmed_text).has_value(); };
    host_route_resolved = base({"httpBase", "http_base"}) && base({"wsBase", "ws_base"});
    take(host_route_resolved, {{host, {"resolved"}}, {lane, {"hostResolved", "host_resolved"}}});
    take(host_source, {{host, {"hostSource", "host_source"}}, {lane, {"hostSource", "host_source"}}});

    const Json& can = read_patch_object(lane, {"capabilitySnapshot", "capability_snapshot"});
    take(supports_session_ws, {{can, {"supportsSessionWs", "supports_session_ws"}}});
    take(supports_main_screen, {{can, {"supportsMainScreen", "supports_main_screen"}}});
    take(supports_second_window, {{can, {"supportsSecondWindow", "supports_second_window"}}});
    take(supports_voice, {{can, {"supportsVoice", "supports_voice"}}});
    // Without a readable number the earlier limit stays.
    if (const auto tokens = first_of({{can, {"maxContextTokens", "max_context_tokens"}}}, read_patch_u32))
        max_context_tokens = tokens;

    const Json& models = first_present_key(lane, {"availabilityByModel", "availability_by_model"});
    // A value that isn't an array leaves the earlier count as it was.
    if (models.is_array()) availability_model_count = static_cast<std::uint32_t>(models.size());
    // Has to follow the taking of the model id, from which the default is derived.
    selected = !selected_model_id.empty();
    take(selected, {{lane, {"selected"}}});
    // Marks that a lane was applied, even if no member changed its value.
    last_change = {"model_lane_trace_applied", now_ms};
    return true;
}

Json ModelLane::to_json() const {
    return Json::object({{"schemaVersion", "tarnivel_companion_model_lane_trace_v1"},
                         {"selectedModelId", selected_model_id},
                         {"provider", provider},
                         {"serviceEnv", service_env},
                         {"hostRouteResolved", host_route_resolved},
                         {"hostSource", host_source},
                         {"supportsSessionWs", supports_session_ws},
                         {"supportsMainScreen", supports_main_screen},
                         {"supportsSecondWindow", supports_second_window},
                         {"supportsVoice", supports_voice},
                         {"maxContextTokens", max_context_tokens},
                         {"availabilityModelCount", availability_model_count},
                         {"selected", selected},
                         {"lastTransitionReason", last_change.reason},
                         {"updatedAtMs", last_change.at_ms}});
}

}
