/*
 * Breaks a visual evidence record into a flat list of facts and sums them up by kind.
 * add_visual_facts checks the schema and availability, has FactList collect from the record, cuts
 * the list to its limit and writes count, summary and list back. The collectors run in a fixed
 * order and share add, which builds the ids and puts the same limits of use on each fact. That
 * order also decides what is lost when the list is too long.
 */
#include "services/evidence/visual_facts.hpp"
#include <algorithm>
#include "base/core/json_conversions.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/json_spellings.hpp"
#include "base/core/spellings.hpp"
#include "base/core/text.hpp"
#include "services/evidence/minimap_evidence.hpp"

namespace tarnivel::evidence {

namespace {

// The list is cut at its end, where the minimap positions stand. With 1 camera lane, 3 lanes, 10
// health bars and 5 teammates, 29 positions still fit.
constexpr std::size_t most_facts = 48;

// A value of the wrong type is passed over, so a text under hp_ratio doesn't hide a number under
// hpRatio. Null means that no key had a number, which keeps it apart from a real 0.
Json number_of(const Json& value, Keys keys) {
    for (const std::string_view key : keys)
        if (const Json& number = value[key]; number.is_number()) return number;
    return {};
}

Json flag_of(const Json& value, Keys keys) {
    // Tests whether there is a flag, not whether it is true, so false is found and returned as
    // false.
    for (const std::string_view key : keys)
        if (const Json& flag = value[key]; flag.as_bool()) return flag;
    return {};
}

Json text_of_any(const Json& value, Keys keys) { return text_or_null(first_nonempty_text(value, keys)); }
Json text_or(const Json& value, Keys keys, std::string_view otherwise) {
    const std::string_view text = first_nonempty_text(value, keys);
    return text.empty() ? otherwise : text;
}

// Both spellings of each
Json both(std::initializer_list<std::pair<std::string_view, Json>> members) {
    Json object = Json::object();
    for (const auto& [camel, value] : members) set_both(object, camel, snake_case(camel), value);
    return object;
}

// Holds a reference to the record and a view of its id, so the record must neither change nor go
// away before build is done. build moves the list out, so an object serves for one call.
class FactList {
public:
    explicit FactList(const Json& record) : record_(record) {
        const std::string_view id = first_nonempty_text(record, {"evidenceId", "evidence_id"});
        record_id_ = id.empty() ? "ostrel:unknown:ready" : id;
    }

    Json::Items build() {
        add_camera();
        add_lanes();
        add_health();
        add_teammates();
        add_positions();
        return std::move(facts_);
    }

private:
    // The place tells facts of one kind apart, as in ostrel:f42:ready:lane_pressure:mid. Two facts
    // with the same kind and place would share an id, so collectors that can add several pass a
    // lane, a role or an index.
    void add(std::string_view kind, std::string_view place, Json scope, Json confidence, Json value) {
        Json fact = Json::object({{"kind", kind},
                                  {"source", "ostrel_sidecar"},
                                  {"scope", std::move(scope)},
                                  {"confidence", std::move(confidence)},
                                  {"reliability", "soft"},
                                  {"value", std::move(value)}});
        set_both(fact, "factId", "fact_id", fmt::format("{}:{}:{}", record_id_, kind, place));
        set_both(fact, "decisionUse", "decision_use", "status_or_explanation_only");
        set_both(fact, "taskProgressEligible", "task_progress_eligible", false);
        facts_.push_back(std::move(fact));
    }

    void add_camera() {
        const Json& view = first_present_key(record_, {"camera_view", "cameraView"});
        std::string_view lane = first_nonempty_text(record_, {"camera_lane", "cameraLane"});
        // The view is asked only if the record itself names no lane. A name other than the three
        // isn't made up for from the view; it just gives no fact.
        if (lane.empty())
            lane = first_nonempty_text(view, {"lane", "camera_lane", "cameraLane", "current_lane", "currentLane"});
        if (!one_of(lane, {"top", "mid", "bot"})) return;
        add("camera_lane", "camera", Json::object({{"lane", lane}}), number_of(view, {"confidence"}),
            Json::object({{"lane", lane}, {"source", text_of_any(view, {"source", "method"})}}));
    }

    void add_lanes() {
        const Json& lanes = first_present_key(record_, {"lanePressure", "lane_pressure", "lane_minion_counts"});
        for (const char* lane : {"top", "mid", "bot"}) {
            const Json& seen = lanes[lane];
            // An object is enough for a fact, even if none of its fields can be read; their values
            // are null then.
            if (!seen.is_object()) continue;
            add("lane_pressure", lane, Json::object({{"lane", lane}}),
                number_of(seen, {"confidence", "minion_count_confidence"}),
                both({{"pressureState", text_of_any(seen, {"pressure_state", "pressureState"})},
                      {"pressingTeam", text_of_any(seen, {"pressing_team", "pressingTeam"})},
                      {"linePosition", text_of_any(seen, {"line_position", "linePosition"})},
                      {"minionDelta", number_of(seen, {"minion_delta", "minionDelta"})},
                      {"allyMinions", number_of(seen, {"ally_minions", "allyMinions", "ally"})},
                      {"enemyMinions", number_of(seen, {"enemy_minions", "enemyMinions", "enemy"})}}));
        }
    }

    void add_health() {
        const auto bars = first_present_key(record_, {"hero_health_estimates", "heroHealthEstimates"}).items();
        // The index counts the bars of the source, not the facts. If bar 1 has no health, the ids
        // end in hero:0 and hero:2, so each still leads back to its bar.
        for (std::size_t i = 0; i < bars.size(); ++i) {
            const Json& bar = bars[i];
            Json health = number_of(bar, {"hp_ratio", "hpRatio", "health_pct"});
            if (health.is_null()) continue;
            Json scope = Json::object({{"team", text_or(bar, {"team"}, "unknown")}, {"index", i}});
            set_both(scope, "championKey", "champion_key",
                     text_of_any(bar, {"champion", "championKey", "champion_key"}));
            add("visible_hero_health", fmt::format("hero:{}", i), std::move(scope), number_of(bar, {"confidence"}),
                both({{"hpRatio", std::move(health)},
                      {"resourceRatio", number_of(bar, {"resource_ratio", "resourceRatio"})},
                      {"distanceToSelfPx", number_of(bar, {"distance_to_self_px", "distanceToSelfPx"})}}));
        }
    }

    void add_teammates() {
        const Json& allies = first_present_key(record_, {"championState", "champion_state"})["ally"];
        for (const std::string_view role : {"TOP", "JUNGLE", "MID", "ADC", "SUPPORT"}) {
            // The role may be the key in capitals or in small letters, but the fact names it in
            // capitals.
            const Json& seen = first_present_key(allies, {role, ascii_lower(role)});
            Json health = number_of(seen, {"hp_ratio", "hpRatio", "health_pct", "healthPct"}),
                 resource = number_of(seen, {"resource_ratio", "resourceRatio"}),
                 ultimate = text_of_any(seen, {"ultimate_state", "ultimateState", "ult_state", "ultState"}),
                 dead = flag_of(seen, {"dead", "is_dead", "isDead"});
            // One known value is enough, and a dead flag of false counts as known. Only a teammate
            // of whom none of the four can be read is left out.
            if (health.is_null() && resource.is_null() && ultimate.is_null() && dead.is_null()) continue;
            Json value = both({{"hpRatio", std::move(health)},
                               {"resourceRatio", std::move(resource)},
                               {"ultimateState", std::move(ultimate)}});
            // Set once because the word is the same in both spellings, as x and y are below.
            value.set("dead", std::move(dead));
            add("teammate_hud_state", fmt::format("ally:{}", role), Json::object({{"team", "ally"}, {"role", role}}),
                number_of(seen, {"confidence"}), std::move(value));
        }
    }

    void add_positions() {
        const auto icons = first_present_key(record_, {"minimap_positions", "minimapPositions"}).items();
        for (std::size_t i = 0; i < icons.size(); ++i) {
            const Json& icon = icons[i];
            Json x = number_of(icon, {"x"}), y = number_of(icon, {"y"});
            // Both coordinates have to be numbers, and 0 is one. Only an explicit false in the
            // flag rejects the icon: without a flag it passes and is written with xyValid true.
            if (x.is_null() || y.is_null() || flag_of(icon, {"xy_valid", "xyValid"}) == Json(false)) continue;
            // Doubt about who it is costs only the name. The position is kept with a null
            // championKey, and the same goes for a champion marked with a conflict.
            const NamedChampion champion =
                visual_identity_ambiguous(icon) ? NamedChampion() : champion_field_text(icon);
            Json scope = Json::object({{"team", text_or(icon, {"team"}, "unknown")},
                                       {"role", text_or(icon, {"role"}, "UNKNOWN")},
                                       {"lane", text_or(icon, {"lane_region", "laneRegion"}, "unknown")},
                                       {"index", i}});
            set_both(scope, "championKey", "champion_key", text_or_null(champion.conflict ? "" : champion.key));
            Json value = both({{"xyValid", true}, {"coordinateSpace", "lol_map_0_14820"}});
            value.set("x", std::move(x));
            value.set("y", std::move(y));
            add("minimap_position", fmt::format("minimap:{}", i), std::move(scope), number_of(icon, {"confidence"}),
                std::move(value));
        }
    }

    const Json& record_;
    std::string_view record_id_;
    Json::Items facts_;
};

Json summary_of(const Json::Items& facts, bool is_truncated) {
    Json kinds = Json::object();
    for (const Json& fact : facts) {
        // The slot of a new kind holds no number yet and counts from 0, so three lane facts end at
        // 3.
        Json& count = kinds.member(text_of(fact["kind"]));
        count = count.as_i64().value_or(0) + 1;
    }
    Json summary = Json::object({{"total", facts.size()}, {"truncated", is_truncated}});
    set_both(summary, "maxFacts", "max_facts", most_facts);
    set_both(summary, "byKind", "by_kind", std::move(kinds));
    return summary;
}

}

// A record of another schema is left untouched. One that can't be used still gets the fields, with
// a count of 0 and an empty list that replaces any facts it had.
void add_visual_facts(Json& record) {
    const Json& read = record;
    if (text_of(first_present_key(read, {"schemaVersion", "schema_version"})) != "tarnivel_visual_evidence_v1") return;
    Json::Items facts;
    // The list is complete before the record is changed, as FactList looks into that same record.
    if (read["availability"]["usable"].as_bool() == true) facts = FactList(read).build();
    const bool is_truncated = facts.size() > most_facts;
    // Cut before counting, so that factCount, total and byKind describe the facts that are kept.
    // Of 60 found they tell of 48, and only truncated shows that there were more.
    if (is_truncated) facts.resize(most_facts);
    set_both(record, "factCount", "fact_count", facts.size());
    set_both(record, "factSummary", "fact_summary", summary_of(facts, is_truncated));
    // Moved last, since the count and the summary still read the list.
    record.set("facts", std::move(facts));
}

}
