/*
 * Writes a strategic tip request to disk, and later a record of how it ended. Both are tied
 * together by the StrategicTipReference that the first step returns and the second one needs. The
 * developer switch is read only in the first step; without a reference the second does nothing. A
 * failed write is logged and doesn't reach the caller.
 */
#include "coach/advice/strategic_tip_capture.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "base/core/spellings.hpp"
#include "coach/context/realtime_coach_trace.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/settings/beta_coach_features.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach"};

// The first non-empty id wins, from the payload itself down to the runtime evidence. Without one,
// role and game time stand in: JUNGLE at 600 gives "strategic_jungle_600", and neither gives
// "strategic_unknown_role_0".
std::string game_id_of(const Json& payload) {
    const Json& context = payload["context"];
    for (const Json* record : {&payload, &context["matchContext"], &context["localState"], &context["objectiveState"],
                               &context["runtimeEvidence"]})
        if (const std::string_view id = first_nonempty_text(*record, {"gameId", "game_id"}); !id.empty())
            return std::string(id);
    const std::string role = ascii_lower(trim(text_of(payload["role"])));
    return fmt::format("strategic_{}_{}", role.empty() ? "unknown_role" : role,
                       json_first_integer(payload, {"game_time", "gameTime"}).value_or(0));
}

// Goes by whole characters and not bytes, so a letter outside ASCII becomes a single underscore.
// "top wave" becomes "top_wave".
std::string as_file_name(std::string_view text) {
    std::string name;
    for (const char32_t letter : characters(text))
        name += is_ascii_letter(letter) || is_ascii_digit(letter) || letter == '-' ? static_cast<char>(letter) : '_';
    return name;
}

}

std::optional<StrategicTipReference> capture_strategic_tip_payload(const CoachServices& services, const Json& payload,
                                                                   std::string_view trigger) {
    if (!settings::quest_debug_flags(services.settings)) return {};
    const std::uint64_t now = services.bridge.clock().unix_ms_u64();
    StrategicTipReference capture{.game_id = game_id_of(payload),
                                  .capture_id = fmt::format("{}_{}", now, as_file_name(trigger)),
                                  .trigger = std::string(trigger)};
    // Written before returning. After a failure the reference is still handed back, so the
    // response can be recorded all the same.
    if (auto written =
            write_strategic_tip_capture(capture.game_id, {now, payload, capture.trigger, capture.capture_id});
        !written)
        log::warn(target, "failed to write strategic tip raw payload", {{"err", written.error().text()}});
    return capture;
}

void record_strategic_tip_response(const CoachServices& services, const std::optional<StrategicTipReference>& capture,
                                   std::string_view outcome, const StrategicTipResponse& response) {
    constexpr std::size_t longest_error = 512;
    if (!capture) return;
    Json record = Json::object({{"trigger", capture->trigger}, {"outcome", outcome}});
    set_both(record, "schemaVersion", "schema_version", "strategic_tip_raw_response_v1");
    set_both(record, "captureId", "capture_id", capture->capture_id);
    set_both(record, "gameId", "game_id", capture->game_id);
    set_both(record, "respondedAtMs", "responded_at_ms", services.bridge.clock().unix_ms_u64());
    // Status, error and response are left out when there is none, rather than written as null.
    if (response.http_status) set_both(record, "httpStatus", "http_status", *response.http_status);
    if (!trim(response.error).empty()) record.set("error", first_characters(response.error, longest_error));
    if (response.response) record.set("response", *response.response);
    // The task may run after the caller's capture and response are gone, so it owns its game id
    // and the finished record and refers to neither.
    services.tasks.start(
        "strategic tip record", [game_id = capture->game_id, record = std::move(record)](const Scope&) {
            if (auto written = write_strategic_tip_response(game_id, record); !written)
                log::warn(target, "failed to write strategic tip response record", {{"error", written.error().text()}});
        });
}

}
