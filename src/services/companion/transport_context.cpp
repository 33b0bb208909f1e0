#include "services/companion/transport_context.hpp"
#include <limits>
#include "services/companion/patch_fields.hpp"

namespace tarnivel::companion {

namespace {

// The members by what they hold. Counts and Unix times are numbers alike.
constexpr std::string_view texts[] = {"clientInstanceId",
                                      "remoteSessionId",
                                      "gatewayCode",
                                      "gatewayMessage",
                                      "surface",
                                      "channel",
                                      "companionRuntimeShellStatus",
                                      "companionRuntimeShellReason",
                                      "companionRuntimeShellLastPresenceStatus",
                                      "companionRuntimeShellLastWindowCatalogStatus",
                                      "companionRuntimeShellLastError",
                                      "presenceNativeWorkerStatus",
                                      "presenceNativeWorkerReason",
                                      "presenceNativeWorkerLastPresenceStatus",
                                      "presenceNativeWorkerLastProcessWatchdogStatus",
                                      "presenceNativeWorkerProcessStartMonitorStatus",
                                      "presenceNativeWorkerLastWindowCatalogStatus",
                                      "presenceNativeWorkerLastError",
                                      "secondWindowLastBatchId",
                                      "secondWindowLastUplinkStatus",
                                      "secondWindowLastUplinkError",
                                      "secondWindowUplinkWorkerStatus",
                                      "secondWindowUplinkWorkerReason",
                                      "secondWindowNativeWorkerStatus",
                                      "secondWindowNativeWorkerReason",
                                      "secondWindowNativeWorkerCaptureStatus",
                                      "secondWindowNativeWorkerLastError",
                                      "sessionContentWorkerStatus",
                                      "sessionContentWorkerReason",
                                      "sessionContentLastDispatchStatus",
                                      "sessionContentLastDispatchError",
                                      "sessionContentLastDownlinkStatus",
                                      "sessionContentLastDownlinkError",
                                      "sessionWsWorkerStatus",
                                      "sessionWsWorkerReason",
                                      "sessionWsLastDispatchStatus",
                                      "sessionWsLastInboundKind",
                                      "sessionWsLastError",
                                      "mainScreenRtcWorkerStatus",
                                      "mainScreenRtcWorkerReason",
                                      "mainScreenRtcCaptureStatus",
                                      "mainScreenRtcPeerStatus",
                                      "mainScreenRtcSourceType",
                                      "mainScreenRtcSignalingState",
                                      "mainScreenRtcIceConnectionState",
                                      "mainScreenRtcLastError",
                                      "mainScreenVisualSampleLastSemanticSampleId",
                                      "mainScreenVisualSampleLastSemanticStatus",
                                      "mainScreenVisualSampleLastSemanticError",
                                      "mainScreenSignalWorkerStatus",
                                      "mainScreenSignalWorkerReason",
                                      "mainScreenSignalDispatchTransport",
                                      "mainScreenSignalLastRetryStatus",
                                      "mainScreenSignalLastRetryReason",
                                      "mainScreenSignalLastDispatchStatus",
                                      "mainScreenSignalLastDispatchError",
                                      "companionRuntimeActivationStatus",
                                      "companionRuntimeActivationReason",
                                      "companionRuntimeActivationPlanStatus",
                                      "companionRuntimeActivationError"};
constexpr std::string_view small_numbers[] = {"queuePosition",
                                              "waitMinutes",
                                              "secondWindowLastImageCount",
                                              "sessionContentLastDownlinkAppliedCount",
                                              "mainScreenRtcTargetHeight",
                                              "mainScreenRtcTargetFps",
                                              "mainScreenRtcMaxBitrateBps",
                                              "mainScreenRtcStoppedTrackCount",
                                              "mainScreenSignalLastWsSentCount",
                                              "mainScreenSignalLastWsFailedCount",
                                              "mainScreenSignalLastWsSkippedCount"};
constexpr std::string_view numbers[] = {"companionRuntimeShellPresenceRefreshCount",
                                        "companionRuntimeShellWindowCatalogRefreshCount",
                                        "companionRuntimeShellNextPresenceAtMs",
                                        "companionRuntimeShellNextWindowCatalogAtMs",
                                        "companionRuntimeShellLastPresenceAtMs",
                                        "companionRuntimeShellLastWindowCatalogAtMs",
                                        "presenceNativeWorkerTickCount",
                                        "presenceNativeWorkerPresenceRefreshCount",
                                        "presenceNativeWorkerProcessWatchdogRefreshCount",
                                        "presenceNativeWorkerProcessStartEventCount",
                                        "presenceNativeWorkerProcessExitEventCount",
                                        "presenceNativeWorkerMonitoredProcessCount",
                                        "presenceNativeWorkerWindowCatalogRefreshCount",
                                        "presenceNativeWorkerLastTickAtMs",
                                        "presenceNativeWorkerNextPresenceAtMs",
                                        "presenceNativeWorkerNextProcessWatchdogAtMs",
                                        "presenceNativeWorkerNextWindowCatalogAtMs",
                                        "presenceNativeWorkerLastProcessStartAtMs",
                                        "presenceNativeWorkerLastProcessExitAtMs",
                                        "presenceNativeWorkerPresenceIntervalMs",
                                        "presenceNativeWorkerProcessWatchdogIntervalMs",
                                        "presenceNativeWorkerWindowCatalogIntervalMs",
                                        "secondWindowLastUplinkAtMs",
                                        "secondWindowNextCaptureAtMs",
                                        "secondWindowNextFlushAtMs",
                                        "secondWindowNativeWorkerTickCount",
                                        "secondWindowNativeWorkerLastTickAtMs",
                                        "secondWindowNativeWorkerNextCaptureAtMs",
                                        "sessionContentDispatchCount",
                                        "sessionContentDownlinkApplyCount",
                                        "sessionContentNextDispatchAtMs",
                                        "sessionContentNextDownlinkAtMs",
                                        "sessionContentLastDispatchAtMs",
                                        "sessionContentLastDownlinkAtMs",
                                        "sessionWsDispatchCount",
                                        "sessionWsOutboundSentCount",
                                        "sessionWsOutboundFailedCount",
                                        "sessionWsInboundMessageCount",
                                        "sessionWsSignalDownCount",
                                        "sessionWsReplyDownlinkCount",
                                        "sessionWsNextDispatchAtMs",
                                        "sessionWsLastDispatchAtMs",
                                        "sessionWsLastConnectedAtMs",
                                        "sessionWsLastDisconnectedAtMs",
                                        "mainScreenRtcOfferCount",
                                        "mainScreenRtcLocalCandidateCount",
                                        "mainScreenRtcRemoteAnswerCount",
                                        "mainScreenRtcRemoteCandidateCount",
                                        "mainScreenRtcLastOfferAtMs",
                                        "mainScreenRtcLastLocalCandidateAtMs",
                                        "mainScreenRtcLastRemoteSignalAtMs",
                                        "mainScreenVisualSampleSemanticAnalysisCount",
                                        "mainScreenVisualSampleLastSemanticAtMs",
                                        "mainScreenSignalRetryEvaluateCount",
                                        "mainScreenSignalDispatchCount",
                                        "mainScreenSignalNextRetryAtMs",
                                        "mainScreenSignalNextDispatchAtMs",
                                        "mainScreenSignalLastRetryAtMs",
                                        "mainScreenSignalLastDispatchAtMs",
                                        "companionRuntimeActivationAtMs"};
constexpr std::string_view flags[] = {"presenceNativeWorkerRefreshWindowCatalog", "sessionWsConnected",
                                      "mainScreenSignalLastWsAttempted", "companionRuntimeActivationDispatchAllowed",
                                      "companionRuntimeActivationRuntimeAllowed"};
constexpr std::string_view lists[] = {"companionRuntimeActivationRequestedActions",
                                      "companionRuntimeActivationAppliedActions",
                                      "companionRuntimeActivationBlockReasons", "companionRuntimeActivationReasons"};

struct Member {
    std::string_view name;
    Json (*read)(const Json& value);  // null for what can't be read
    Json at_first;
};

const std::vector<Member>& members() {
    static const std::vector<Member> all = [] {
        std::vector<Member> table;
        const auto add = [&](std::span<const std::string_view> names, Json (*read)(const Json&), const Json& at_first) {
            for (const std::string_view name : names) table.push_back({name, read, at_first});
        };
        add(
            texts, [](const Json& value) { return Json(json_trimmed_text(value)); }, "");
        add(small_numbers, [](const Json& value) { return Json(read_patch_u32(value)); }, {});
        add(numbers, [](const Json& value) { return Json(read_patch_u64(value)); }, {});
        add(flags, [](const Json& value) { return Json(read_patch_bool(value)); }, {});
        add(
            lists, [](const Json& value) { return Json(read_patch_texts(value)); }, Json::array());
        return table;
    }();
    return all;
}

}

TransportContext::TransportContext(std::uint64_t now_ms) {
    Json::Members at_first;
    for (const Member& member : members()) at_first.push_back({std::string(member.name), member.at_first});
    members_ = Json::object_from(std::move(at_first));
    members_.set("schemaVersion", "tarnivel_companion_session_transport_context_v1");
    members_.set("surface", "desktop_pet");
    members_.set("channel", "text_turn");
    members_.set("updatedAtMs", now_ms);
}

void TransportContext::apply(const Json& patch, std::uint64_t now_ms) {
    if (!patch.is_object()) return;
    for (const Member& member : companion::members()) {
        const Json* const given = patch.find(member.name);
        if (Json value = given ? member.read(*given) : Json(); !value.is_null())
            members_.set(member.name, std::move(value));
    }
    members_.set("updatedAtMs", now_ms);
}

}
