/*
 * Builds the document that a shared room shows, out of one analysis and the inspector's data on
 * the players. `ShareDashboards` binds references to the places where a fact may stand, and its
 * public methods each make one section from them. `pick` searches the recommendation before the
 * root, `told` the dashboard before both, so one key can give different values in the draft and
 * the summary. What is found passes through record builders or lists of names, so a new member of
 * the analysis isn't shown until it is named.
 */
#include "services/rooms/share_room/dashboards.hpp"
#include "services/draft/public_draft_view.hpp"
#include "services/rooms/share_room/pick_records.hpp"
#include "services/rooms/share_room/players_summary.hpp"
#include "services/rooms/share_room/public_values.hpp"
#include "services/rooms/share_room/reference_records.hpp"
#include "services/rooms/share_room/strategy_records.hpp"

namespace tarnivel::rooms {

namespace {

const Keys comparisons = {"composition_comparison", "compositionComparison"};

// The same facts stand in several places, which come in another order for each kind.
class ShareDashboards {
public:
    // Keeps references into `analysis` and a view of `focus_role` instead of copies, so both must
    // outlive the object.
    ShareDashboards(const Json& analysis, std::string_view focus_role, std::uint64_t now_ms)
        : root_(analysis),
          dashboard_(analysis["dashboard"]),
          recommendation_(recommendation_of(analysis)),
          plan_(first_present({root_, dashboard_, recommendation_}, {"master_plan", "master_plan_seed"})),
          focus_role_(focus_role),
          now_ms_(now_ms) {}

    Json draft() const {
        Json draft = Json::object({{"role", role()},
                                   {"top_picks", top_pick_list(pick({"top_picks"}), 3)},
                                   {"better_options", top_pick_list(pick({"better_options", "alternatives"}), 3)},
                                   {"trap_list", top_pick_list(pick({"trap_list"}), 2)},
                                   {"kpis", kpi_record(pick({"kpis"}))},
                                   {"meta", meta()},
                                   {"updated_at", now_ms_}});
        // Unlike the lists above, which have their keys in each draft, these two are left out when
        // nothing is found.
        for (const char* key : {"selected_pick", "focus_pick"})
            if (const Json& told = pick({key}); !told.is_null()) draft.set(key, top_pick_record(told));
        // `pick` passes over the dashboard when there is a separate recommendation, so the
        // dashboard is asked here as second choice.
        const Json& decision = first_value({pick({"draft_decision"}), dashboard_["draft_decision"]});
        if (decision.is_object())
            draft.set("draft_decision",
                      Json::object({{"recommended_bans", ranked_entries(decision["recommended_bans"])},
                                    {"likely_enemy_picks", ranked_entries(decision["likely_enemy_picks"])}}));
        return draft;
    }

    Json summary() const {
        const Json& overview = told({"overview"});
        Json summary = Json::object({{"overview", overview_record(overview)},
                                     {"match_forecast", forecast_record(told({"match_forecast"}))},
                                     {"master_plan", public_members(plan_, {"tags",
                                                                            "plan_a",
                                                                            "plan_b",
                                                                            "global_win_condition",
                                                                            "global_lose_condition",
                                                                            "win_condition",
                                                                            "lose_condition",
                                                                            "pacing_script",
                                                                            "summary",
                                                                            "threats",
                                                                            "risk_notes",
                                                                            "validation_cues",
                                                                            "strong_side_candidates",
                                                                            "resource_plan",
                                                                            "key_actions",
                                                                            "pivot_events",
                                                                            "baseline_loop",
                                                                            "objective_plan",
                                                                            "teamfight_plan",
                                                                            "core_chain",
                                                                            "priorities",
                                                                            "map_calibration",
                                                                            "power_curve",
                                                                            "my_system",
                                                                            "enemy_system"})},
                                     {"kpis", kpi_record(told({"kpis"}))},
                                     {"my_roles", roles_record(told({"my_roles"}))},
                                     {"enemy_roles", roles_record(told({"enemy_roles"}))},
                                     {"updated_at", now_ms_}});
        // A curve that stands by itself comes before the one inside the overview. Without content
        // in either, the summary has no such key.
        set_present(summary, "power_curve",
                    power_curve_record(first_value({told({"power_curve"}), overview["power_curve"]})));
        for (const char* key : {"headline", "pacing_script", "core_chain"})
            set_present(summary, key, public_value(told({key})));
        // Each spelling is looked up by itself and stored under the same spelling, so the
        // comparison keeps the name that the analysis gave it. If both are there, both are
        // written.
        for (const std::string_view key : comparisons)
            set_present(summary, key, composition_comparison_record(told({key})));
        return summary;
    }

    Json strategy() const {
        Json strategy = strategy_record(first_present({root_, dashboard_, recommendation_}, {"team_strategy"}));
        // One field is enough to end here: a team strategy that has only a title is returned with
        // just that title, and nothing of the plan is mixed in.
        if (!strategy.empty()) return strategy;
        // The plan's condition is wrapped under the name that a team strategy uses for it, so the
        // fallback has the same shape and passes the same copying of scalars.
        copy_scalars(strategy, Json::object({{"win_condition", plan_["global_win_condition"]}}), {"win_condition"});
        set_present(strategy, "strategies", strategy_phases_record(first_present({root_, dashboard_}, {"strategies"})));
        set_present(strategy, "risks", text_items(plan_["threats"], 8));
        return strategy;
    }

private:
    static const Json& recommendation_of(const Json& root) {
        const Json& dashboard = root["dashboard"];
        // A member in the dashboard takes precedence by being there, whatever its type. If it
        // holds a text, say, the root's recommendation isn't tried and the dashboard itself serves
        // as the recommendation. The same happens when neither place has an object, so picks that
        // stand directly in the dashboard are still found.
        const Json* own = dashboard.find("bp_recommendation");
        const Json& recommendation = own ? *own : root["bp_recommendation"];
        return recommendation.is_object() ? recommendation : dashboard;
    }

    // Used for the draft. With `kpis` in both the recommendation and the dashboard, the draft
    // shows the recommendation's and the summary, which asks `told`, the dashboard's.
    const Json& pick(Keys keys) const { return first_present({recommendation_, root_}, keys); }
    const Json& told(Keys keys) const { return first_present({dashboard_, root_, recommendation_}, keys); }

    std::string_view role() const {
        const Json& requested = first_present_key(pick({"meta"}), {"requested_role", "requestedRole"});
        // The role that the analysis states comes first, then the one that was requested, and the
        // caller's focus role last. A name that `draft_role` can't place gives an empty result and
        // is passed over, so a bad entry doesn't hide a good one after it.
        for (const Json& name : {pick({"role", "_role"}), requested, Json(focus_role_)})
            if (const std::string_view role = draft_role(name); !role.empty()) return role;
        return "";
    }

    // Tells whether two devices see the same analysis, without telling what was asked.
    Json meta() const {
        Json meta = public_members(
            pick({"meta"}), {"requested_role", "requestedRole", "style_preference", "stylePreference", "role", "style",
                             "confidence", "evidence_strength", "version", "personalized", "queue_scope", "draft_mode",
                             "generated_at", "data_context"});
        const Keys names = {"request_key", "requestKey"};
        // The root's key is preferred, and the dashboard's is asked only when the root has none; a
        // root key that isn't a text therefore leaves the revision out. Only the hash is written,
        // and the request key's names must stay out of the list above, or the key itself would be
        // shared.
        const Json* key = first_member(root_, names);
        if (!key) key = first_member(dashboard_["meta"], names);
        if (key && key->is_text())
            if (const auto revision = draft::public_draft_revision_hash(text_of(*key)))
                meta.set("analysis_revision", *revision);
        return meta;
    }

    static Json ranked_entries(const Json& list) {
        Json entries = Json::array();
        // The first three items are taken before unusable ones are dropped. If the second gives
        // null, two entries remain and the fourth doesn't move up.
        for (const Json& each : first_items(list, 3))
            if (Json entry = ranked_pick_ban_entry(each); !entry.is_null()) entries.push(std::move(entry));
        return entries;
    }

    static Json overview_record(const Json& overview) {
        Json record = public_members(overview, {"summary", "match_identity", "identity", "my_system", "enemy_system",
                                                "tempo", "pacing_script", "power_window", "key_scores", "current_needs",
                                                "core_chain", "title", "headline", "strengths", "weaknesses"});
        // The curve and the comparisons are missing from the names above because each has a record
        // builder of its own; adding them there would let them in without it.
        set_present(record, "power_curve", power_curve_record(overview["power_curve"]));
        for (const std::string_view key : comparisons)
            set_present(record, key, composition_comparison_record(overview[key]));
        return record;
    }

    static Json forecast_record(const Json& forecast) {
        // The lanes need a name here because `first_items` returns a span into them, which must
        // not outlive the list during the loop.
        const Json all = forecast_lanes(forecast);
        Json lanes = Json::array();
        for (const Json& lane : first_items(all, 5))
            if (Json entry = lane_forecast_entry(lane); !entry.empty()) lanes.push(std::move(entry));
        // The list of lanes is written even when it is empty, whereas `data_context` appears only
        // if the forecast has an object for it.
        Json record = Json::object({{"lanes", std::move(lanes)}});
        if (const Json& context = forecast["data_context"]; context.is_object())
            record.set("data_context", data_context_record(context));
        return record;
    }

    static Json strategy_record(const Json& team) {
        Json record = Json::object();
        copy_scalars(record, team, {"title", "win_condition", "winCondition", "rulebook_version", "stream_active"});
        set_present(record, "bullets", text_items(team["bullets"], 12));
        set_present(record, "risks", text_items(team["risks"], 8));
        set_present(record, "role_assignments",
                    roles_record(first_value(team, {"role_assignments", "responsibilities", "roles"})));
        set_present(record, "headline_execution", headline_execution(team["headline_execution"]));
        set_present(record, "phase_windows", public_members(team["phase_windows"], {"early", "mid", "late"}));
        // The phases may stand under `strategies` or directly in the team's record. Only when that
        // member is missing is the record itself read as the phases.
        const Json* strategies = team.find("strategies");
        set_present(record, "strategies", strategy_phases_record(strategies ? *strategies : team));
        return record;
    }

    static Json headline_execution(const Json& told) {
        Json record = Json::object();
        // A missing member becomes an empty text here, which then fails the check below.
        for (const char* key : {"phase", "source_system", "mode", "text"}) record.set(key, lenient_text(told[key]));
        record.set("steps", text_items(told["steps"], 2));
        const Json& known = record;
        // It is all or nothing: "late", "dive", "combo_sequence", a text and one step are kept,
        // but the same with "lategame" as its phase gives null, and `strategy_record` then leaves
        // the whole entry out. A new word from the analysis must be added to these lists before it
        // can be shown.
        const bool is_known = one_of(known["phase"], {"early", "mid", "late"}) &&
                              one_of(known["source_system"], {"aoe", "poke", "pick", "dive", "split", "mixed", "engage",
                                                              "protect", "counter", "unknown", "balanced"}) &&
                              one_of(known["mode"], {"key_ability", "layered_entry", "combo_sequence",
                                                     "response_layers", "pressure_rotation"}) &&
                              known["text"] != Json("") && !known["steps"].empty();
        return is_known ? record : Json();
    }

    // The order of these declarations matters: members are initialized in it, and `plan_` is found
    // by searching the three before it.
    const Json &root_, &dashboard_, &recommendation_, &plan_;
    const std::string_view focus_role_;
    const std::uint64_t now_ms_;
};

}

Json build_share_dashboards(const Json& analysis, std::string_view focus_role, const Json& inspector,
                            std::uint64_t now_ms) {
    // It lives only for this call, so its references into the arguments hold. The one `now_ms`
    // stamps the whole document as well as the draft and the summary, which therefore agree; the
    // team strategy has no time of its own.
    const ShareDashboards dashboards(analysis, focus_role, now_ms);
    return Json::object({{"bp", dashboards.draft()},
                         {"summary", dashboards.summary()},
                         {"team_strategy", dashboards.strategy()},
                         {"scout", build_share_players_summary(inspector)},
                         {"updated_at", now_ms}});
}

}
