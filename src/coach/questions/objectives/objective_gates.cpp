/*
 * Tests the recorded evidence behind a conclusion before that conclusion may be given. The checks
 * are joined with &&, so one failure keeps a gate shut: the state of the whole resource, the
 * gate's own state, the report it rests on and its record of being right. The result cell comes
 * last and counts for one gate alone.
 */
#include "coach/questions/objectives/objective_gates.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "coach/questions/validation_records.hpp"

namespace tarnivel::coach {

namespace {

bool is_share(const Json& value, double least, double most) {
    const auto number = value.as_f64();
    return number && *number >= least && *number <= most;
}

// The report that all gates rest on
bool is_validated(const Json& report) {
    return report["schema_version"].as_text() == "objective_v2_mixed_validation_v1" &&
           report["method_version"].as_text() == "objective_v2_mixed_method_v1" && is_digest(report["report_sha256"]) &&
           has_digests(report["provenance"],
                       {"official_inputs_sha256", "recognition_records_sha256", "missingness_sha256", "method_sha256"});
}

// Both ends of a share count: 30 records with a lower bound of 0.5 and a loss rate of 0.1 can
// pass, 29 records can't. An absent count is taken as 0.
bool is_cell_good(const Json& cell) {
    constexpr std::uint64_t fewest = 30;
    return cell["n"].as_u64().value_or(0) >= fewest && is_share(cell["good_ci95_lower"], 0.5, 1) &&
           is_share(cell["large_loss_rate"], 0, 0.1) && cell["five_fold_holdout"].as_bool() == true;
}

}

// The gate must name the digest of the report beside it, so exchanging the report shuts the gate
// until its entry is renewed too.
bool is_objective_gate_open(const Json& gates, std::string_view name, std::string_view cell) {
    const Json &gate = gates["conclusion_gates"][name], &report = gates["mixed_validation"];
    return one_of(name, {"take_estimated", "uncertain_take", "lead_gank", "contest_estimated"}) &&
           gates["schema_version"].as_text() == "objective_v2_gates_v1" && gates["enabled"].as_bool() == true &&
           gates["status"].as_text() == "validated" && gate["enabled"].as_bool() == true &&
           gate["status"].as_text() == "validated" &&
           gate["validation_version"].as_text() == "objective_v2_mixed_validation_v1" && is_validated(report) &&
           gate["evidence_sha256"] == report["report_sha256"] &&
           was_right_often_enough(gate["mixed_gate"],
                                  name == "lead_gank" ? "recording_objective_cycle" : "resource_cycle") &&
           (name != "uncertain_take" || is_cell_good(gate["result_cells"][cell]));
}

// Read once, at the first call, and kept until the program ends, so later edits of the resource go
// unnoticed.
const Json& objective_gates() {
    static const Json gates = json_resource("game/objective_gates.json");
    return gates;
}

const Json& objective_lead_action(std::string_view id) {
    static const Json document = json_resource("game/objective_lead_actions.json");
    return record_by_id(document["actions"], Json(id));
}

}
