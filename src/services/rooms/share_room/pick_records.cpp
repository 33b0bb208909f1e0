/*
 * Reduces the analysis's picks, key figures and ban entries to records with chosen members only.
 * top_pick_record does most of the work: it copies scalars under their own names, fills gaps from
 * other spellings and raw_metrics, then adds the matchup and the synergies. What can't be read is
 * mostly left out rather than guessed. The helpers write into a record that their caller owns.
 */
#include "services/rooms/share_room/pick_records.hpp"
#include <algorithm>
#include <cmath>
#include <set>
#include "base/core/numbers.hpp"
#include "services/rooms/share_room/public_values.hpp"
#include "services/rooms/share_room/strategy_records.hpp"

namespace tarnivel::rooms {

namespace {

// The parts of a score that may be shown, both for a pick and for its matchup.
const Keys partial_scores = {"lane_dominance", "game_impact", "synergy", "comp_fit"};

// Holds a number between 0 and 100, rounded to thousandths, so 103.2 becomes 100. What isn't a
// number stays empty instead of becoming 0.
std::optional<double> percent_of(const Json& value) {
    auto number = read_number(value);
    if (number) number = to_thousandths(std::clamp(*number, 0.0, 100.0));
    return number;
}

// 57 rather than 57.0
Json short_percent(const Json& value) {
    // 57.25 keeps its fraction; an unreadable value becomes null.
    const auto number = percent_of(value);
    return number && std::trunc(*number) == *number ? Json(rounded_i64(*number)) : Json(number);
}

Json short_name(const Json& value) { return Json(first_characters(trim(text_of(value)), 64)); }

Json hero_ref_record(const Json& hero) {
    // A hero given as a bare name or id is wrapped, so that readers find an object either way.
    if (is_scalar(hero)) return Json::object({{"key", hero}});
    return public_members(hero, {"id", "key", "name", "name_cn", "name_en", "championKey", "hero_key", "champion_key",
                                 "championId", "champion_id"});
}

// Fills a gap and never replaces what the record has. Only the first value found is considered: if
// that is an object or a list, the search doesn't go on to the next source.
void fill_scalar(Json& record, std::string_view key, JsonValues sources, Keys names) {
    if (record.contains(key)) return;
    if (const Json& found = first_present(sources, names); is_scalar(found)) record.set(key, found);
}

Json synergy_ref_record(const Json& synergy) {
    Json record = Json::object();
    set_present(record, "ally", short_name(synergy["ally"]));
    set_present(record, "ally_key", short_name(synergy["ally_key"]));
    // Without an ally the other figures say nothing, so the record stays empty and add_synergies
    // drops it.
    if (record.empty()) return record;
    set_present(record, "ally_role", draft_role(synergy["ally_role"]));
    set_present(record, "win_rate", short_percent(first_present_key(synergy, {"win_rate", "winRate"})));
    set_present(record, "sample_count", sample_count(first_present_key(synergy, {"sample_count", "play_count"})));
    set_present(record, "confidence", short_percent(synergy["confidence"]));
    set_present(record, "rating", short_percent(synergy["rating"]));
    return record;
}

void add_synergies(Json& record, const Json& pick) {
    // Two limits, as entries without an ally and repeated allies are looked at but not shown.
    constexpr std::size_t most_looked_at = 20, most_shown = 4;
    Json shown = Json::array();
    std::set<std::string> allies;
    for (const Json& synergy : first_items(pick["synergy_refs"], most_looked_at)) {
        if (shown.size() == most_shown) break;
        Json ref = synergy_ref_record(synergy);
        // The key comes before the name as the mark of an ally, and case doesn't count: "Lulu" and
        // "lulu" are shown once, with the figures of the first.
        const std::string ally = to_lower(text_of(first_value(ref, {"ally_key", "ally"})));
        if (!ally.empty() && allies.insert(ally).second) shown.push(std::move(ref));
    }
    // The single reference is used only if the list has given nothing.
    if (shown.empty())
        if (Json only = synergy_ref_record(pick["synergy_ref"]); !only.empty()) shown.push(std::move(only));
    if (shown.empty()) return;
    // The first synergy is told twice, alone and in the list. It has to be copied before the list
    // is moved away in the next step.
    record.set("synergy_ref", shown[0]);
    record.set("synergy_refs", std::move(shown));
}

// Takes the matchup's own count if it has one, and otherwise looks for the sample count elsewhere
// in the pick.
void add_matchup(Json& record, const Json& pick) {
    const Json& told = pick["matchup_ref"];
    Json matchup = public_members(told, {"enemy", "count", "sample_count", "win_rate", "matchup_wr", "kp_diff"});
    set_present(matchup, "score_breakdown", public_members(told["score_breakdown"], partial_scores));
    // A count in raw_metrics goes before the one in the pick itself, even when it turns out not to
    // be a scalar; then no count is set.
    const Json* count = pick["raw_metrics"].find("matchup_sample_count");
    if (!matchup.contains("count"))
        if (const Json& known = count ? *count : pick["matchup_sample_count"]; is_scalar(known))
            matchup.set("count", known);
    set_present(record, "matchup_ref", std::move(matchup));
}

// A pick that wasn't scored says so, and has its scores as nulls.
void add_scores(Json& record, const Json& pick) {
    // Without a scoring status, missing parts are simply left out, and the breakdown may have
    // either of two names.
    if (!pick.contains("scoring_status"))
        return set_present(record, "score_breakdown",
                           public_members(first_value(pick, {"score_breakdown", "breakdown"}), partial_scores));
    Json scores = Json::object();
    // Sets each part even where the pick has none, so a reader can tell "not scored" from "not
    // told".
    for (const std::string_view key : partial_scores) scores.set(key, pick["score_breakdown"][key]);
    record.set("total_score", pick["total_score"]);
    record.set("score_breakdown", std::move(scores));
}

Json need_items(const Json& needs) {
    Json items = Json::array();
    for (const Json& need : first_items(needs, 12)) {
        // A need may be a plain text or number, or a record of which the listed members are kept.
        // A record with none of them is dropped below.
        Json item = is_scalar(need) ? need
                                    : public_members(need, {"need", "need_cn", "label", "text", "value", "score",
                                                            "priority", "description"});
        if (is_scalar(item) || !item.empty()) items.push(std::move(item));
    }
    return items;
}

}

Json top_pick_record(const Json& pick) {
    Json record = Json::object();
    if (const Json* context = pick.find("selected_context"))
        record.set("selected_context", public_members(*context, {"champion_key", "role", "enemy_laner", "my_team",
                                                                 "enemy_team", "my_roles", "enemy_roles"}));
    add_scores(record, pick);
    // A pick without a hero member may carry the hero's key or name itself, so the pick is then
    // read as the hero.
    const Json* hero = first_member(pick, {"hero", "focus_pick"});
    set_present(record, "hero", hero_ref_record(hero ? *hero : pick));
    // A null total_score set by add_scores survives this step, since null isn't a scalar and is
    // not copied.
    copy_scalars(record, pick,
                 {"rank",
                  "tag",
                  "total_score",
                  "scoring_status",
                  "scoring_reason",
                  "score",
                  "reason_short",
                  "summary",
                  "reason",
                  "risk_short",
                  "lock_hint",
                  "matchup_evidence",
                  "matchup_role",
                  "matchup_enemy",
                  "matchup_enemy_key",
                  "matchup_enemy_cn",
                  "matchup_status",
                  "matchup_confidence",
                  "synergy_confidence",
                  "evidence_strength",
                  "win_rate",
                  "confidence",
                  "lkr",
                  "lane_kill_rate",
                  "wr",
                  "matchup_wr",
                  "matchup_win_rate",
                  "jungle_matchup_score",
                  "jungle_tempo_score",
                  "jungle_kp_diff"});
    // The pick's own values go before the raw metrics. This comes after the copying above, so the
    // fills touch only names that are still missing: a pick with just lane_kill_rate 55 gets lkr
    // 55 as well.
    const JsonValues sources = {pick, pick["raw_metrics"]};
    fill_scalar(record, "matchup_enemy", sources, {"matchup_enemy", "matchup_enemy_key"});
    fill_scalar(record, "matchup_enemy_cn", sources, {"matchup_enemy_cn"});
    fill_scalar(record, "matchup_status", sources, {"matchup_status"});
    fill_scalar(record, "lkr", sources, {"lkr", "lane_kill_rate"});
    fill_scalar(record, "wr", sources, {"wr", "mu_wr", "matchup_wr", "matchup_win_rate"});
    fill_scalar(record, "jungle_matchup_score", sources, {"jungle_matchup_score", "jungle_tempo_score"});
    fill_scalar(record, "jungle_kp_diff", sources, {"jungle_kp_diff"});
    add_matchup(record, pick);
    add_synergies(record, pick);
    set_present(record, "cleaned_needs", text_items(pick["cleaned_needs"], 4));
    return record;
}

Json top_pick_list(const Json& picks, std::size_t limit) {
    Json records = Json::array();
    // The limit is on the picks read, so picks with empty records make the list shorter and aren't
    // replaced by later ones.
    for (const Json& pick : first_items(picks, limit))
        if (Json record = top_pick_record(pick); !record.empty()) records.push(std::move(record));
    return records;
}

Json kpi_record(const Json& indicators) {
    Json record = Json::object();
    // Confidence may be a bare value or a record with a label.
    const Json& confidence = indicators["confidence"];
    set_present(record, "confidence",
                is_scalar(confidence) ? confidence : public_members(confidence, {"value", "label", "level"}));
    for (const char* key : {"team_needs", "needs", "strengths", "team_strengths"})
        set_present(record, key, need_items(indicators[key]));
    copy_scalars(record, indicators, {"score", "total_score"});
    // Either spelling is passed on under the name it came with.
    for (const char* key : {"composition_comparison", "compositionComparison"})
        set_present(record, key, composition_comparison_record(indicators[key]));
    return record;
}

Json ranked_pick_ban_entry(const Json& entry) {
    const std::string basis = lenient_text(entry["basis"]);
    Json hero = hero_ref_record(entry["hero"]);
    // Entries on this basis are held back, and so are those that name no hero; both give null.
    if (basis == "pool_threat" || hero.empty()) return {};
    Json record = Json::object({{"hero", std::move(hero)}});
    set_present(record, "role", draft_role(entry["role"]));
    // Another basis doesn't hide the entry, but it is shown without that word.
    if (one_of(basis, {"ranked_role_ban_rate", "ranked_role_pick_rate", "ranked_matchup_threat"}))
        record.set("basis", basis);
    set_present(record, "reason", first_characters(trim(text_of(entry["reason"])), 240));
    // Rates keep up to three decimals here, unlike the shortened ones of synergies.
    for (const char* key : {"ban_rate", "pick_rate", "win_rate", "matchup_win_rate"})
        set_present(record, key, percent_of(entry[key]));
    for (const char* key : {"sample_count", "matchup_sample_count"}) set_present(record, key, sample_count(entry[key]));
    return record;
}

}
