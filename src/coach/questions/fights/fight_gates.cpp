/*
 * Decides whether a conclusion about arriving at a fight, or about a trip to an objective, has
 * been proven well enough to be told, and looks up what such a trip is worth. The arrival gates
 * read one resource of weights; the trip gates read a second one that is tied by digest to the
 * table of trip values. A gate opens when all its versions, switches, digests and measured counts
 * agree, and its decision carries a record of the details, open or not. The value lookup goes from
 * the exact situation to rougher ones until a cell matches.
 */
#include "coach/questions/fights/fight_gates.hpp"
#include <algorithm>
#include <array>
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "coach/questions/validation_records.hpp"

namespace tarnivel::coach {

namespace {

// "any" is the text that a table cell carries in a part that was left out, so the rough levels
// match cells by plain comparison.
constexpr std::string_view too_late = "arrival_too_late", any = "any", value_schema = "participation_v4_value_table_v2";

// A field that is missing or not text equals no text, so an absent version or status keeps a gate
// closed.
bool is_text(const Json& value, std::string_view text) { return value.as_text() == text; }
// The switch alone isn't enough; the status must say "validated" too. The gates ask this of the
// whole file and of the single conclusion.
bool is_switched_on(const Json& record) {
    return record["enabled"].as_bool() == true && is_text(record["status"], "validated");
}

// Fights with and without a fresh place of the player were counted apart.
bool has_both_origins(const Json& measured) {
    std::uint64_t count = 0, correct = 0;
    for (const char* name : {"current", "memory"}) {
        const Json& part = measured["origin_strata"][name];
        const auto n = part["n"].as_u64(), right = part["correct"].as_u64();
        // !n and !right ask whether the numbers are there, not whether they are zero. The upper
        // bound keeps the sums below far from overflowing.
        if (!n || !right || *right > *n || part["harmful_errors"].as_u64() != 0u || *n > 1'000'000'000) return false;
        count += *n;
        correct += *right;
    }
    // The two parts must add up to the totals: 40 and 25 fights with 39 and 25 right need an n of
    // 65 and a correct of 64.
    return measured["n"].as_u64() == count && measured["correct"].as_u64() == correct;
}

// One failed condition closes the gate. Among the conclusions "arrival_too_late" alone can pass,
// and just for fights already going on. The digests tie the gate to one report and one set of
// models, so replacing either without the other closes it.
bool is_arrival_gate_open(const Json& weights, std::string_view conclusion) {
    const Json &gate = weights["conclusion_gates"][conclusion], &report = weights["mixed_validation"],
               &source = report["provenance"], &measured = gate["mixed_gate"];
    return conclusion == too_late &&
           has_digests(source, {"official_inputs_sha256", "recognition_summary_sha256", "recognition_records_sha256",
                                "method_sha256", "models_sha256"}) &&
           is_text(weights["schema_version"], "participation_v2_weights_v1") && is_switched_on(weights) &&
           is_switched_on(gate) && is_text(gate["scope"], "already_fighting_only") &&
           is_text(gate["validation_version"], "participation_v3_mixed_validation_v1") &&
           is_text(report["schema_version"], "participation_v3_mixed_validation_v1") &&
           is_text(report["method_version"], "participation_v3_mixed_method_v2") &&
           is_digest(report["report_sha256"]) && gate["evidence_sha256"] == report["report_sha256"] &&
           gate["models_sha256"] == source["models_sha256"] && measured["harmful_applicable"].as_bool() == true &&
           was_right_often_enough(measured, "fight") && has_both_origins(measured);
}

// Like the arrival gate, but for listed groups and calls, and bound to the value table: both the
// report and the gate must name the digest of the table that is loaded.
bool is_trip_gate_open(const TripTables& tables, std::string_view group, std::string_view call) {
    const Json &gate = tables.gates["conclusion_gates"][group][call], &report = tables.gates["mixed_validation"],
               &source = report["provenance"], &measured = gate["mixed_gate"];
    // "even" advises neither way, so it must be marked as having no harmful errors to count, and
    // it has to be measured rather than right often enough.
    const bool is_even = call == "even";
    return has_digests(source, {"official_inputs_sha256", "recognition_records_sha256", "value_table_sha256",
                                "method_sha256"}) &&
           one_of(group, {"first_two_dragons", "later_elemental_dragon", "soul_point_dragon", "elder", "grubs",
                          "herald", "first_baron", "later_baron"}) &&
           one_of(call, {"go", "not_needed", "dont_go", "too_late", "even"}) &&
           is_text(tables.gates["schema_version"], "participation_v4_gates_v1") && is_switched_on(tables.gates) &&
           is_switched_on(gate) && is_text(gate["validation_version"], "participation_v4_mixed_validation_v1") &&
           is_text(report["schema_version"], "participation_v4_mixed_validation_v1") &&
           is_text(report["method_version"], "participation_v4_mixed_method_v2") &&
           is_digest(report["report_sha256"]) && gate["evidence_sha256"] == report["report_sha256"] &&
           is_text(source["value_table_sha256"], tables.digest) && is_text(gate["value_table_sha256"], tables.digest) &&
           measured["harmful_applicable"].as_bool() == !is_even &&
           (is_even ? was_measured(measured, "resource_cycle") : was_right_often_enough(measured, "resource_cycle"));
}

// What the table knows of a situation, from exact to rough: gold, position and tower are left out one after the other.
struct Level {
    // In the order gold, position, tower; is_cell_of reads them by index.
    std::array<std::optional<std::string_view>, 3> parts;  // none where the level can't be looked up
};
// An unknown part spoils each level that still uses it. Without a position the first two are
// skipped and the search starts at the one with just the tower; without a tower only the last
// remains.
std::array<Level, 4> levels_of(const TripSituation& at) {
    const std::optional<std::string_view> rough = any;
    return {Level{{at.gold, at.position, at.tower}}, Level{{rough, at.position, at.tower}},
            Level{{rough, rough, at.tower}}, Level{{rough, rough, rough}}};
}

// Group, both head counts and timing must match at each level; they are never loosened. The parts
// are read unchecked, so find_cell has to skip incomplete levels first.
bool is_cell_of(const Json& cell, const TripSituation& at, const Level& level) {
    return is_text(cell["group"], at.group) && is_text(cell["unitsAheadVsMaxEnemy"], at.against_most) &&
           is_text(cell["unitsAheadVsDefiniteEnemy"], at.against_sure) && is_text(cell["arrivalVsSpawn"], at.timing) &&
           is_text(cell["teamGold"], *level.parts[0]) && is_text(cell["position"], *level.parts[1]) &&
           is_text(cell["enemyLaneOuterTower"], *level.parts[2]);
}

const Json* find_cell(const Json& values, const TripSituation& at) {
    if (!is_text(values["schemaVersion"], value_schema)) return nullptr;
    // Levels form the outer loop, so an exact cell wins even if a rougher one stands earlier in
    // the table. The result points into values and lasts no longer than they do.
    for (const Level& level : levels_of(at)) {
        if (std::ranges::any_of(level.parts, [](const auto& part) { return !part; })) continue;
        for (const Json& cell : values["cells"].items())
            if (is_cell_of(cell, at, level)) return &cell;
    }
    return nullptr;
}

}

const Json& fight_arrival_weights() {
    static const Json weights = json_resource("game/fight_arrival_weights.json");
    return weights;
}

// "enabled" in the details is the outcome of all checks, not the switch in the file. The details
// are filled for a closed gate too, so the evidence can show its status and reason.
GateDecision arrival_gate(const Json& weights, std::string_view conclusion) {
    const Json& gate = weights["conclusion_gates"][conclusion];
    const bool is_open = is_arrival_gate_open(weights, conclusion);
    return {is_open, Json::object({{"conclusion", conclusion},
                                   {"enabled", is_open},
                                   {"timeline", gate["timeline_gate"]},
                                   {"video", gate["video_gate"]},
                                   {"mixed", gate["mixed_gate"]},
                                   {"validationVersion", gate["validation_version"]},
                                   {"evidenceSha256", gate["evidence_sha256"]},
                                   {"status", gate["status"]},
                                   {"reason", gate["reason"]},
                                   {"thresholds", gate["candidate_thresholds"]}})};
}

// Adds to arrival_gate that the proof must fit the state of the fight. Conclusions other than the
// two about arrival pass through unchanged.
GateDecision arrival_gate_for(const Json& weights, std::string_view conclusion, std::optional<bool> has_begun) {
    GateDecision decision = arrival_gate(weights, conclusion);
    if (!one_of(conclusion, {too_late, "arrival_in_time"})) return decision;
    // has_begun has three states, and not knowing is a scope of its own. As an open gate has the
    // scope "already_fighting_only", it stays open here just when the fight is known to have
    // begun.
    const std::string_view required = !has_begun   ? "unknown"
                                      : *has_begun ? "already_fighting_only"
                                                   : "unstarted_only",
                           actual = text_of(weights["conclusion_gates"][conclusion]["scope"]);
    if (required == actual) return decision;
    // The flag and the details are changed together, or the evidence would show an enabled gate
    // that was not used.
    decision.is_open = false;
    decision.details.set("enabled", false);
    decision.details.set("scopeMismatch", Json::object({{"required", required}, {"actual", actual}}));
    return decision;
}

Json TripValue::to_json() const {
    return Json::object({{"conclusion", conclusion},
                         {"situations", situations},
                         {"deltaWinProb", gain},
                         {"interval95", Json::array({low, high})},
                         {"level", level}});
}

const TripTables& trip_tables() {
    // The digest is taken from the file's text, not the parsed values, so even a changed space
    // closes the trip gates. "\r\n" is replaced before a lone "\r"; the other way round, each such
    // line end would become two.
    static const Json values = json_resource("game/objective_trip_values.json"),
                      gates = json_resource("game/objective_trip_gates.json");
    // The same on every machine, whatever ends its lines
    static const TripTables tables{
        values, gates,
        sha256_hex(replace_all(replace_all(std::string(resource("game/objective_trip_values.json")), "\r\n", "\n"),
                               "\r", "\n"))};
    return tables;
}

// trip_value checks the schema but not the switch, so whether the table is enabled has to be asked
// here.
bool are_trip_values_usable(const Json& values) {
    return is_text(values["schemaVersion"], value_schema) && values["enabled"].as_bool() == true;
}

// The first matching cell decides. If one of its fields is missing the result is none, without
// trying a rougher level.
std::optional<TripValue> trip_value(const Json& values, const TripSituation& situation) {
    const Json* cell = find_cell(values, situation);
    if (!cell) return {};
    const Json& interval = (*cell)["interval95"];
    const auto level = (*cell)["level"].as_text(), conclusion = (*cell)["conclusion"].as_text();
    const auto situations = (*cell)["situations"].as_u64();
    const auto gain = (*cell)["deltaWinProb"].as_f64(), low = interval[0].as_f64(), high = interval[1].as_f64();
    if (!level || !conclusion || !situations || !gain || !low || !high) return {};
    // A conclusion other than "go" or "stay" is taken as "even", so callers meet just these three.
    return TripValue{std::string(*level),
                     one_of(*conclusion, {"go", "stay"}) ? std::string(*conclusion) : "even",
                     *situations,
                     *gain,
                     *low,
                     *high};
}

// Returns a record even when closed, like arrival_gate; the call is stored there under "class".
GateDecision trip_gate(const TripTables& tables, std::string_view group, std::string_view call) {
    const Json& gate = tables.gates["conclusion_gates"][group][call];
    const bool is_open = is_trip_gate_open(tables, group, call);
    return {is_open, Json::object({{"group", group},
                                   {"class", call},
                                   {"enabled", is_open},
                                   {"mixed", gate["mixed_gate"]},
                                   {"validationVersion", gate["validation_version"]},
                                   {"evidenceSha256", gate["evidence_sha256"]},
                                   {"status", gate["status"]},
                                   {"reason", gate["reason"]}})};
}

}
