/*
 * Takes two kinds of report from Mayhem pages. A render receipt is first read for its shape, then
 * checked for its ranges, and only then recorded together with the current time, match count and
 * data revision. A reply to a choice question is handed to the coach if its conditions hold, and
 * the page gets a plain true or false.
 */
#include "commands/overlay/mayhem_reports.hpp"
#include <algorithm>
#include "base/core/record_reader.hpp"
#include "base/core/text.hpp"
#include "coach/runtime/coach_runtime.hpp"
#include "coach/runtime/questions/mayhem_question.hpp"
#include "coach/runtime/voice_permission_runtime.hpp"
#include "services/diagnostics/mayhem_delivery.hpp"
#include "services/mayhem/session_generation.hpp"

namespace tarnivel::commands {

namespace {

using Receipt = diagnostics::MayhemDelivery::RenderReceipt;

// The reads do not return at the first fault: the reader gathers faults and read.result() gives
// them out. The schema name is compared after that, so a malformed record is reported as such
// first.
Result<Receipt> read_receipt(const Json& record) {
    RecordReader read(record);
    read.refuse_others({"schemaVersion", "mayhemRuntimeGeneration", "refreshGeneration", "publishSeq", "renderState",
                        "visible", "renderedSlotCount", "actionableSlotCount", "noDataCount", "renderDurationMs"});
    const std::string schema = read.text("schemaVersion");
    Receipt receipt{.runtime_generation = read.u64("mayhemRuntimeGeneration"),
                    .refresh_generation = read.u64("refreshGeneration"),
                    .publish_seq = read.u64("publishSeq"),
                    .render_state = ascii_lower(trim(read.text("renderState"))),
                    .visible = read.boolean("visible"),
                    .slots = {.rendered = read.u64("renderedSlotCount"),
                              .actionable = read.u64("actionableSlotCount"),
                              .without_data = read.u64("noDataCount")}};
    const auto duration = read.value("renderDurationMs").as_f64();
    if (!duration) read.refuse("renderDurationMs");
    // The 0 only fills the field after a refusal, and the TRY below then ends the function.
    receipt.duration_ms = duration.value_or(0);
    TRY(read.result());
    if (schema != "mayhem_overlay_render_receipt_v1") return fail("unsupported Mayhem render receipt schema");
    return receipt;
}

Result<> check_receipt(const Receipt& receipt) {
    constexpr std::uint64_t most_slots = 16;
    constexpr double longest_ms = 60'000;
    if (receipt.publish_seq == 0) return fail("Mayhem render receipt publishSeq must be positive");
    const auto& [rendered, actionable, empty] = receipt.slots;
    // The cap of 16 is tested first, so the sum cannot overflow. Slots may be neither actionable
    // nor without data: 4 rendered, 2 actionable and 1 empty pass, but 2 rendered with the same
    // others do not.
    if (std::max({rendered, actionable, empty}) > most_slots || rendered < actionable + empty)
        return fail("Mayhem render receipt slot counts are invalid");
    // Phrased as a negated range so that NaN, for which both comparisons are false, is refused
    // too.
    if (!(receipt.duration_ms >= 0 && receipt.duration_ms <= longest_ms))
        return fail("Mayhem render receipt duration is invalid");
    // read_receipt has already trimmed the state and put it in lower case, so " Ready " passes as
    // "ready".
    if (!one_of(receipt.render_state, {"ready", "hidden", "no_data", "loading", "refreshing"}))
        return fail("Mayhem render receipt state is invalid");
    return {};
}

}

void add_mayhem_report_commands(CommandRegistry& registry, const bridge::ServiceContext& context) {
    registry.add("overlay_mayhem_render_ready", [context](CommandCall& call) -> Result<Json> {
        const Receipt receipt = TRY(read_receipt(call["receipt"]));
        TRY(check_receipt(receipt));
        // Gathered before the delivery record is locked, so that lock covers just the recording.
        const std::uint64_t now = context.bridge.clock().unix_ms_u64(),
                            match = mayhem::mayhem_generation_snapshot(context.bridge).count,
                            revision = mayhem::mayhem_platform_snapshot(context.bridge).data_revision;
        context.bridge.area<diagnostics::MayhemDelivery>().lock()->record_mayhem_render_ready(now, receipt, match,
                                                                                              revision);
        return Json();
    });
    registry.add("overlay_mayhem_choice_question_reply", [context](CommandCall& call) -> Result<Json> {
        auto* coach = context.application.managed().find<coach::CoachRuntime>();
        // The order matters: the runtime may be absent, so it is tested before it is used, and the
        // choice is taken last, once window and voice permission have passed. Otherwise the answer
        // is false and the choice is left untouched.
        return call.window.label() == "overlay-mayhem" && coach &&
               coach::voice_allowed_for_current_game(coach->services, coach->live) &&
               coach::take_mayhem_choice(coach->live, call["payload"]);
    });
}

}
