#include "services/lcu/detector_status.hpp"
#include <array>
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/ws_messages.hpp"

namespace tarnivel::lcu {

namespace {

std::string_view method_text(LcuCredentialSource source) {
    constexpr std::array<std::string_view, 5> texts{"uxcommandline", "lockfile", "manualpath", "process", "mockreplay"};
    return texts[static_cast<std::size_t>(source)];
}

std::string_view region_kind(const LcuConnection& connection) {
    switch (bridge::classify_client_region(connection)) {
        case bridge::ClientRegionMode::Tencent:
            return "cn";
        case bridge::ClientRegionMode::Riot:
            return "global";
        case bridge::ClientRegionMode::Unknown:
            break;
    }
    return "unknown";
}

std::string_view missing_reason(const DetectorView& view) {
    if (view.ambiguous) return "multiple_lcu_clients_detected";
    return view.observed_process_count > 0 ? "lcu_credentials_unavailable" : "no_lcu_process_detected";
}

Json discovery_record(const DetectorView& view) {
    const std::string_view status = view.ambiguous ? "ambiguous" : view.connection ? "selected" : "none";
    return Json::object({{"status", status},
                         {"candidateCount", view.candidate_count},
                         {"ambiguous", view.ambiguous},
                         {"observedProcessCount", view.observed_process_count}});
}

Json status_without_client(const DetectorView& view) {
    return Json::object({
        {"connected", false},
        {"credentialsFound", false},
        {"transportAvailable", false},
        {"accountReady", false},
        {"ready", false},
        {"status", view.ambiguous ? "ambiguous_client" : "not_detected"},
        {"method", nullptr},
        {"reason", missing_reason(view)},
        {"regionKind", "unknown"},
        {"regionConfidence", "unknown"},
    });
}

Json status_of_client(const DetectorView& view) {
    const LcuConnection& connection = *view.connection;
    const bool ready = view.transport_available && view.account_ready;
    const std::string_view status = ready                      ? "ready"
                                    : view.transport_available ? "account_not_ready"
                                                               : "transport_unavailable";
    return Json::object({
        {"connected", true},
        {"credentialsFound", true},
        {"transportAvailable", view.transport_available},
        {"accountReady", view.account_ready},
        {"ready", ready},
        {"status", status},
        {"method", method_text(connection.source)},
        {"port", connection.port},
        {"pid", connection.pid},
        {"protocol", connection.protocol},
        {"lockfilePath", connection.lockfilePath ? Json(connection.lockfilePath->string()) : Json()},
        {"region", connection.region},
        {"rsoPlatformId", connection.rsoPlatformId},
        {"regionKind", region_kind(connection)},
        {"regionConfidence", bridge::lcu_credential_label(connection)},
    });
}

}

Json build_lcu_detector_status(const DetectorView& view) {
    Json status = view.connection ? status_of_client(view) : status_without_client(view);
    status.set("discovery", discovery_record(view));
    status.set("currentSummoner", view.connection ? view.current_summoner : Json());
    return status;
}

void attach_discovery_sources(Json& status, const DiscoverySources& sources) {
    status.member("discovery").set("sources", sources.to_json());
}

void mark_selection_required(Json& status) {
    if (!status.is_object()) return;
    status.set("status", "selection_required");
    status.set("reason", "lcu_selection_expired");
    if (status["discovery"].is_object()) status.member("discovery").set("status", "selection_required");
}

Json lcu_detector_status(const bridge::BridgeState& state) { return state.inner.lock()->lcu_diagnostic; }

void set_lcu_detector_status(bridge::BridgeState& state, bool connected, Json status) {
    {
        auto inner = state.inner.lock();
        inner->lcu_connected = connected;
        inner->lcu_diagnostic = status;
    }
    bridge::broadcast(state, bridge::status_message(connected));
    bridge::broadcast(state, bridge::lcu_diagnostic_message(std::move(status)));
}

}
