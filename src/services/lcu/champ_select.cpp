/*
 * Brings the client's champion-select JSON into forms that can be read alike. A team builder
 * message is unwrapped and rebuilt with the members of a normal session, so the draft functions
 * can read either kind. Those functions build on one another: actions are flattened with their
 * turns, cells are sorted into sides, and the summary joins the two to list the completed picks of
 * each side. Only when a session has no pick action at all does the summary read the team lists
 * instead. Nothing is kept between calls.
 */
#include "services/lcu/champ_select.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/sorted_lists.hpp"
#include "base/core/text.hpp"
#include "services/bridge/champ_select.hpp"

namespace tarnivel::lcu {

namespace {

// Bounds the unwrapping, in which parsing a text and opening a payload each use one pass. A text
// that holds an object whose payload is again a text takes three.
constexpr int most_wrappers = 4;
constexpr std::size_t most_picks = 5;
constexpr std::size_t reference_characters = 64;

// Messages carry their content as a member, and often as a text of JSON.
Json unwrap(const Json& payload) {
    Json current = payload;
    for (int i = 0; i < most_wrappers; ++i) {
        if (const auto text = current.as_text()) {
            const std::string_view content = trim(*text);
            // A bare number or quoted word would parse as JSON too, but it is no message, so only
            // objects and arrays are tried.
            if (!content.starts_with('{') && !content.starts_with('[')) break;
            auto parsed = parse_json(content);
            if (!parsed) break;
            current = *std::move(parsed);
        } else if (current.contains("payload")) {
            // Copied out first, because the member lives inside the value that the assignment
            // replaces.
            current = Json(current["payload"]);
        } else {
            break;
        }
    }
    return current;
}

// One source is used whole; the two lists are never merged.
std::vector<std::int64_t> first_filled(const Json& first, const Json& second) {
    auto ids = champion_id_list(first);
    return ids.empty() ? champion_id_list(second) : ids;
}

Json list_or_empty(const Json& value) { return value.is_array() ? value : Json::array(); }

// Zero and negative numbers count as absent, so a root with queueId 0 still lets the state's
// queueId through.
Json first_positive(const Json& root, const Json& state, std::string_view key) {
    if (const auto value = positive(root[key].as_i64())) return *value;
    return positive(state[key].as_i64());
}

std::string_view phase_of(const Json& root, const Json& state) {
    // Presence decides, not content: a phaseName that isn't text leads to the default, without a
    // look at the other fields.
    const Json* phase = root.find("phaseName");
    if (!phase) phase = root.find("phase");
    if (!phase) phase = state.find("subphase");
    return (phase ? phase->as_text() : std::nullopt).value_or("CHAMPION_SELECT");
}

Json champion_id_objects(const std::vector<std::int64_t>& ids) {
    Json objects = Json::array();
    for (const std::int64_t id : ids) objects.push(Json::object({{"championId", id}}));
    return objects;
}

bool names_a_champion(const Json& team) {
    return std::ranges::any_of(team.items(),
                               [](const Json& member) { return positive(member["championId"].as_i64()).has_value(); });
}

// --- Picks ---

struct Side {
    // These references lead into the summary that is being built, so filling a side fills the
    // result directly. A side must not outlive that summary.
    std::vector<std::string>& picks;
    std::map<std::int64_t, std::string>& by_cell;
    // Picks whose action names no cell can only be told apart by champion, so the same reference
    // counts once here.
    std::set<std::string> without_cell;

    void add(std::string reference, std::optional<std::int64_t> cell) {
        if (picks.size() == most_picks) return;
        // The first completed pick of a cell wins. A second one for cell 3 leaves both the map and
        // the list as they were.
        const bool is_new = cell ? by_cell.emplace(*cell, reference).second : without_cell.insert(reference).second;
        if (is_new) picks.push_back(std::move(reference));
    }

    void take_from_teams(const Json& session, std::initializer_list<std::string_view> teams) {
        // The names are alternatives for the same team: the first list that yields a pick ends the
        // search, so players listed under both names aren't taken twice.
        for (const std::string_view team : teams) {
            for (const Json& member : session[team].items()) {
                if (picks.size() == most_picks) return;
                auto reference = pick_champion_reference(member, {"championId", "champion_id", "id"});
                if (!reference) continue;
                if (const auto cell = member["cellId"].as_i64()) by_cell[*cell] = *reference;
                picks.push_back(*std::move(reference));
            }
            if (!picks.empty()) return;
        }
    }
};

}

std::vector<std::int64_t> champion_id_list(const Json& value) {
    std::vector<std::int64_t> ids;
    auto take = [&](const Json& list) {
        for (const Json& entry : list.items())
            if (const auto id = positive((entry.is_object() ? entry["championId"] : entry).as_i64()))
                ids.push_back(*id);
    };
    take(value);
    for (const auto& member : value.members()) take(member.value);
    sort_and_unite(ids);
    return ids;
}

std::optional<Json> team_builder_champ_select_session(const Json& payload) {
    const Json root = unwrap(payload);
    if (!root.is_object()) return {};
    // Where the state isn't nested, it is the root itself, and the lookups below work for both
    // shapes.
    const Json& state = root["championSelectState"].is_object() ? root["championSelectState"] : root;
    const Json& draft =
        state["inventoryDraft"].is_object() ? state["inventoryDraft"] : root["afkCheckState"]["inventoryDraft"];

    const auto subset = first_filled(draft["subsetChampionIds"], root["subsetChampionIds"]);
    const auto disabled = first_filled(draft["disabledChampionIds"], root["disabledChampionIds"]);
    const auto bench = first_filled(state["championBenchState"]["championIds"], root["benchChampionIds"]);
    Json allies = list_or_empty(state["cells"]["alliedTeam"]);
    // Cells alone don't make a champion select. There must be an id in one of the three lists, or
    // an ally with a positive championId.
    if (subset.empty() && disabled.empty() && bench.empty() && !names_a_champion(allies)) return {};

    const Json queue = first_positive(root, state, "queueId");
    const Json& local_cell =
        state.contains("localPlayerCellId") ? state["localPlayerCellId"] : root["localPlayerCellId"];
    // The same ids go out under four names. apply_teambuilder_champ_select_session reads them back
    // as teambuilderSubsetChampionIds.
    const Json subset_ids(subset);
    return Json::object({
        {"myTeam", std::move(allies)},
        {"theirTeam", list_or_empty(state["cells"]["enemyTeam"])},
        {"actions", state["actionSetList"].is_array() ? state["actionSetList"] : list_or_empty(root["actions"])},
        {"localPlayerCellId", local_cell.as_i64()},
        {"queueId", queue},
        {"gameId", first_positive(root, state, "gameId")},
        {"timer", Json::object({{"phase", phase_of(root, state)}})},
        {"allowSubsetChampionPicks", !subset.empty() || bridge::is_mayhem_queue(queue.as_i64().value_or(0), 0, "")},
        {"benchChampions", champion_id_objects(bench)},
        {"championPool", subset_ids},
        {"offeredChampions", subset_ids},
        {"availableChampionPoolIds", subset_ids},
        {"teambuilderSubsetChampionIds", subset_ids},
        {"disabledChampionIds", Json(disabled)},
        {"source", "lobby-team-builder-session"},
    });
}

// The text keys are tried before any id, so an entry that has both a usable key and a championId
// is named by its key. Fields are tried in the order given, and one that holds no positive id is
// passed over.
std::optional<std::string> pick_champion_reference(const Json& entry, Keys ids) {
    for (const char* key : {"championKey", "key"}) {
        const std::string_view text = trim(entry[key].as_text().value_or(""));
        if (is_truthy_text(text)) return std::string(first_characters(text, reference_characters));
    }
    for (const std::string_view key : ids) {
        const Json& value = entry[key];
        if (const auto id = positive(value.as_i64())) return std::to_string(*id);
        // An id may also come as text. It has to parse as a positive number, so "0" is passed
        // over, but it is returned as written.
        if (const auto text = value.as_text(); text && positive(parse_i64(*text))) return std::string(*text);
    }
    return {};
}

// The results refer into the session instead of copying from it, so the session must outlive them.
std::vector<DraftAction> draft_actions(const Json& session) {
    std::vector<DraftAction> actions;
    std::size_t turn = 0;
    for (const Json& entry : session["actions"].items()) {
        if (entry.is_object()) actions.push_back({entry, turn});
        for (const Json& action : entry.items()) actions.push_back({action, turn});
        // Counts entries of the outer list, not actions: in [[a, b], c] both a and b have turn 0,
        // and c has turn 1.
        ++turn;
    }
    return actions;
}

DraftCells draft_cells(const Json& session) {
    const auto add = [&](std::set<std::int64_t>& cells, std::string_view team) {
        for (const Json& member : session[team].items())
            if (const auto cell = member["cellId"].as_i64()) cells.insert(*cell);
    };
    DraftCells cells;
    add(cells.allies, "myTeam");
    add(cells.enemies, "theirTeam");
    // Both names of the other side fill one set, so a cell listed under both is held once.
    add(cells.enemies, "enemyTeam");
    return cells;
}

std::string_view draft_action_type(const Json& action) {
    const std::string_view type = trim(text_of(action["type"]));
    if (ascii_equal(type, "ban")) return "BAN";
    return ascii_equal(type, "pick") ? "PICK" : "";
}

std::string_view draft_action_side(const Json& action, const DraftCells& cells) {
    // The action's own flag outranks the cells, which decide only when it is missing or no
    // boolean.
    if (const auto is_ally = action["isAllyAction"].as_bool()) return *is_ally ? "ALLY" : "ENEMY";
    const auto cell = action["actorCellId"].as_i64();
    if (cell && cells.allies.contains(*cell)) return "ALLY";
    return cell && cells.enemies.contains(*cell) ? "ENEMY" : "UNKNOWN";
}

DraftPicksSummary champ_select_draft_summary(const Json& session) {
    DraftPicksSummary summary;
    Side allies{summary.ally_picks, summary.ally_picks_by_cell, {}};
    Side enemies{summary.enemy_picks, summary.enemy_picks_by_cell, {}};
    const DraftCells cells = draft_cells(session);

    for (const auto& [action, turn] : draft_actions(session)) {
        if (draft_action_type(action) != "PICK") continue;
        // Set before the pick is checked for completion. A draft whose picks are all still open
        // then gives empty lists and doesn't fall back on the teams.
        summary.pick_actions_seen = true;
        auto reference = pick_champion_reference(action, action_champion_ids);
        if (action["completed"].as_bool() != true || !reference) continue;
        const std::string_view side = draft_action_side(action, cells);
        // A pick that belongs to no known side is left out, as it could otherwise fill one of the
        // five places of the wrong team.
        if (side == "UNKNOWN") continue;
        (side == "ALLY" ? allies : enemies).add(*std::move(reference), action["actorCellId"].as_i64());
    }
    if (!summary.pick_actions_seen) {
        allies.take_from_teams(session, {"myTeam"});
        enemies.take_from_teams(session, {"theirTeam", "enemyTeam"});
    }
    return summary;
}

}
