#include "commands/overlay/mayhem_reports.hpp"
#include <algorithm>
#include "base/core/missing.hpp"
#include "base/core/record_reader.hpp"
#include "base/core/text.hpp"
#include "coach/runtime/coach_runtime.hpp"
#include "coach/runtime/questions/mayhem_question.hpp"
#include "coach/runtime/voice_permission_runtime.hpp"

namespace tarnivel::commands {

namespace {

struct MayhemRenderReceipt {
    std::string schema_version;
    std::uint64_t mayhem_runtime_generation = 0, refresh_generation = 0, publish_seq = 0;
    std::string render_state;
    bool visible = false;
    std::uint64_t rendered_slots = 0, actionable_slots = 0, slots_without_data = 0;
    double render_duration_ms = 0;
};

Result<MayhemRenderReceipt> read_receipt(const Json& record) {
    RecordReader read(record);
    read.refuse_others({"schemaVersion", "mayhemRuntimeGeneration", "refreshGeneration", "publishSeq", "renderState",
                        "visible", "renderedSlotCount", "actionableSlotCount", "noDataCount", "renderDurationMs"});
    MayhemRenderReceipt receipt{.schema_version = read.text("schemaVersion"),
                                .mayhem_runtime_generation = read.u64("mayhemRuntimeGeneration"),
                                .refresh_generation = read.u64("refreshGeneration"),
                                .publish_seq = read.u64("publishSeq"),
                                .render_state = read.text("renderState"),
                                .visible = read.boolean("visible"),
                                .rendered_slots = read.u64("renderedSlotCount"),
                                .actionable_slots = read.u64("actionableSlotCount"),
                                .slots_without_data = read.u64("noDataCount")};
    const auto duration = read.value("renderDurationMs").as_f64();
    if (!duration) read.refuse("renderDurationMs");
    receipt.render_duration_ms = duration.value_or(0);
    TRY(read.result());
    return receipt;
}

Result<> check_receipt(const MayhemRenderReceipt& receipt) {
    constexpr std::uint64_t most_slots = 16;
    constexpr double longest_ms = 60'000;
    if (receipt.schema_version != "mayhem_overlay_render_receipt_v1")
        return fail("unsupported Mayhem render receipt schema");
    if (receipt.publish_seq == 0) return fail("Mayhem render receipt publishSeq must be positive");
    const auto& [rendered, actionable, empty] =
        std::tie(receipt.rendered_slots, receipt.actionable_slots, receipt.slots_without_data);
    if (std::max({rendered, actionable, empty}) > most_slots || rendered < actionable + empty)
        return fail("Mayhem render receipt slot counts are invalid");
    if (!(receipt.render_duration_ms >= 0 && receipt.render_duration_ms <= longest_ms))
        return fail("Mayhem render receipt duration is invalid");
    if (!one_of(ascii_lower(trim(receipt.render_state)), {"ready", "hidden", "no_data", "loading", "refreshing"}))
        return fail("Mayhem render receipt state is invalid");
    return {};
}

}

void add_mayhem_report_commands(CommandRegistry& registry, const bridge::ServiceContext& context) {
    registry.add("overlay_mayhem_render_ready", [](CommandCall& call) -> Result<Json> {
        TRY(check_receipt(TRY(read_receipt(call["receipt"]))));
        missing<"diagnostics: how long Mayhem augments take to be seen">();
        return Json();
    });
    registry.add("overlay_mayhem_choice_question_reply", [context](CommandCall& call) -> Result<Json> {
        auto* coach = context.application.managed().find<coach::CoachRuntime>();
        return call.window.label() == "overlay-mayhem" && coach &&
               coach::voice_allowed_for_current_game(coach->services, coach->live) &&
               coach::take_mayhem_choice(coach->live, call["payload"]);
    });
}

}
