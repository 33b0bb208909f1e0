/*
 * Gives the figures of a backend row their fixed names, whichever of several spellings they came
 * under. A `Figure` lists the spellings by place, `find` takes the first one with content, and
 * `fill` and `fill_copy` write a name that is still absent. For a matchup the raw metrics are
 * completed first, partly from the row, and then serve as the source for the row itself, so the
 * order of these steps matters. A role's row is completed from its own fields alone.
 */
#include "services/draft/metric_rows.hpp"
#include <span>
#include "base/core/json_fields.hpp"

namespace tarnivel::draft {

namespace {

using Names = std::span<const std::string_view>;

// Where a figure may stand in a matchup's row: among the raw metrics, in the row itself, in its `matchup_ref`
struct Figure {
    // `name` is where the figure is written to; the lists are in order of preference.
    std::string_view name;
    std::vector<std::string_view> in_raw, in_row, in_reference;
};

std::vector<std::string_view> with(std::vector<std::string_view> names, std::initializer_list<std::string_view> more) {
    names.insert(names.end(), more);
    return names;
}

Figure same_names(std::string_view name, std::vector<std::string_view> names,
                  std::vector<std::string_view> in_reference = {}) {
    return {name, names, names, std::move(in_reference)};
}

const Figure lane_kills = same_names("lkr", {"lkr", "lane_kill_rate", "laneKillRate"});
// Has to stand above `win_rate`, which copies it at start-up: objects of one file are initialized
// in the order they are written in.
const std::vector<std::string_view> raw_win_rates{"wr", "mu_wr", "matchup_wr", "matchup_win_rate", "matchupWinRate"};
// `win_rate` and `winRate` are accepted in the row but not among the raw metrics.
const Figure win_rate{"wr", raw_win_rates, with(raw_win_rates, {"win_rate", "winRate"}), {}};
const Figure jungle_score =
    same_names("jungle_matchup_score", {"jungle_matchup_score", "jungleTempoScore", "jungle_tempo_score"});
const Figure jungle_kills = same_names("jungle_kp_diff", {"jungle_kp_diff", "jungleKpDiff", "kp_diff", "kpDiff"});
const Figure samples =
    same_names("matchup_sample_count", {"matchup_sample_count", "matchupSampleCount", "sample_count"},
               {"count", "sample_count", "sampleCount"});
const Figure enemy =
    same_names("matchup_enemy",
               {"matchup_enemy_key", "matchup_enemy", "matchupEnemyKey", "matchupEnemy", "enemy_laner", "enemyLaner"},
               {"enemy", "enemy_key", "enemyKey"});
const Figure enemy_name = same_names("matchup_enemy_cn", {"matchup_enemy_cn", "matchupEnemyCn", "matchup_enemy_name"});
const Figure row_role = same_names("matchup_role", {"matchup_role", "matchupRole", "role"});

// Zero and false are content; a null is passed over in favour of the next spelling.
bool has_content(const Json& value) { return value.is_text() ? json_is_present(value) : !value.is_null(); }

const Json* first_value(const Json& object, Names names) {
    for (const std::string_view name : names)
        if (const Json* value = object.find(name); value && has_content(*value)) return value;
    return nullptr;
}

// Raw metrics win over the row, and the row over its reference: `mu_wr` 0.52 in `raw` beats `wr`
// 0.5 in the row. The value is returned as a copy, since callers go on to change the object it was
// found in.
std::optional<Json> find(const Figure& figure, const Json& raw, const Json& row) {
    const Json* value = first_value(raw, figure.in_raw);
    if (!value) value = first_value(row, figure.in_row);
    if (!value) value = first_value(row["matchup_ref"], figure.in_reference);
    return value ? std::optional(*value) : std::nullopt;
}

void fill(Json& object, std::string_view name, const std::optional<Json>& value) {
    if (value && !object.contains(name)) object.set(name, *value);
}

void fill_copy(Json& object, std::string_view name, const Json& from, std::string_view source) {
    // `from` and `object` may be the same, so the value is copied before `set` can move what the
    // pointer refers to.
    if (const Json* value = from.find(source); value && !object.contains(name)) object.set(name, Json(*value));
}

// `wr`, `lkr` and `jungle_matchup_score` must be filled before the lines that copy them to further
// names. From `matchupWinRate` 0.52 alone come `wr`, then `matchup_wr` and `matchup_win_rate`, all
// 0.52.
void fill_raw_metrics(Json& raw, const Json& row) {
    fill(raw, lane_kills.name, find(lane_kills, raw, row));
    fill(raw, win_rate.name, find(win_rate, raw, row));
    fill_copy(raw, "matchup_wr", raw, "wr");
    fill_copy(raw, "matchup_win_rate", raw, "wr");
    fill_copy(raw, "lane_kill_rate", raw, "lkr");
    fill(raw, jungle_score.name, find(jungle_score, raw, row));
    fill_copy(raw, "jungle_tempo_score", raw, "jungle_matchup_score");
    fill(raw, jungle_kills.name, find(jungle_kills, raw, row));
    fill(raw, samples.name, find(samples, raw, row));
}

}

Json normalize_matchup_row(Json row) {
    if (!row.is_object()) return row;
    // `given` refers into the row, so the work is done on a copy that goes back at the end.
    // Anything but an object is replaced by an empty one.
    const Json& given = std::as_const(row)["raw_metrics"];
    Json raw = given.is_object() ? given : Json::object();
    fill_raw_metrics(raw, row);

    if (const auto champion = find(enemy, raw, row))
        for (Json* object : {&row, &raw})
            for (const char* name : {"matchup_enemy", "matchup_enemy_key"}) fill(*object, name, champion);
    // The raw metrics get this name only when the row lacked it; a name that the row already has
    // is not carried over to them.
    if (!row.contains(enemy_name.name)) {
        const auto name = find(enemy_name, raw, row);
        fill(row, enemy_name.name, name);
        fill(raw, enemy_name.name, name);
    }
    fill(row, row_role.name, find(row_role, raw, row));
    // By now `raw` also holds what was found in the row under other spellings, so this brings
    // those figures back to the row under their fixed names. It must come before `raw` is moved
    // away.
    for (const char* name :
         {"lkr", "wr", "jungle_matchup_score", "jungle_tempo_score", "jungle_kp_diff", "matchup_sample_count"})
        fill_copy(row, name, raw, name);
    row.set("raw_metrics", std::move(raw));
    return row;
}

// The caller's role is a fallback: a role that the row has already stays.
Json normalize_role_metric_row(Json row, std::optional<std::string_view> role) {
    if (!row.is_object()) return row;
    if (role && !row.contains("role")) row.set("role", *role);
    static const Figure figures[] = {same_names("lkr", {"lkr", "lane_kill_rate", "laneKillRate"}),
                                     same_names("matchup_wr", {"matchup_wr", "matchup_win_rate", "matchupWinRate", "wr",
                                                               "win_rate", "winRate", "mu_wr"}),
                                     same_names("jungle_matchup_score", {"jungle_matchup_score", "jungle_tempo_score",
                                                                         "jungleMatchupScore", "jungleTempoScore"})};
    // The preference differs from that of a matchup: `matchup_wr` comes first here and `mu_wr`
    // last. With `win_rate` 0.51 and `mu_wr` 0.53, `matchup_wr` becomes 0.51.
    for (const Figure& figure : figures)
        if (const Json* value = first_value(row, figure.in_row)) fill(row, figure.name, Json(*value));
    return row;
}

}
