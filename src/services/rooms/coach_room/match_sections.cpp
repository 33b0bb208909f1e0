/*
 * Reduces quest states, plans and overlay cards to small JSON sections with fixed keys. A fact may
 * stand under several spellings, which are tried in the order given, and texts and lists are cut
 * to set sizes on the way. The functions keep no state, and even the time comes from the caller.
 * Only mainline_from_quest depends on another: it reads the section that build_quest_section has
 * made, not the raw quest state.
 */
#include "services/rooms/coach_room/match_sections.hpp"
#include <algorithm>
#include <limits>
#include "base/core/numbers.hpp"
#include "services/rooms/room_values.hpp"

namespace tarnivel::rooms {

namespace {

// One text to copy: the key it gets, its greatest length, and the source keys in order of
// preference. It owns none of these, so it is made for use inside the very call that lists the
// fields and shouldn't be stored.
struct TextField {
    std::string_view key;
    std::size_t characters;
    std::initializer_list<std::string_view> sources;
};

void copy_texts(Json& target, const Json& source, std::initializer_list<TextField> fields) {
    for (const TextField& field : fields)
        set_present(target, field.key, clip_text(first_text(source, field.sources), field.characters));
}

// An unknown time becomes null, to keep it apart from second 0 of the game.
Json game_second(std::optional<double> seconds) { return seconds ? Json(rounded_u64(*seconds)) : Json(); }

Json progress_record_entry(const Json& event) {
    const std::string label = first_text(event, {"label", "text"});
    const auto score = first_number(event, {"scorePoints", "score_points", "points"});
    // Either one is enough: a score without words is kept, and so are words without a score.
    if (label.empty() && !score) return {};
    return Json::object({{"label", clip_text(label, 160)},
                         {"scorePoints", score},
                         {"gameTimeSec", game_second(first_number(event, {"gameTimeSec", "gameTime", "game_time"}))}});
}

Json recent_records(const Json& events, std::size_t limit) {
    const auto all = events.items();
    Json records;
    // The limit is applied before unusable events are dropped. Of 10 events with a limit of 8, the
    // last 8 are looked at; if two of them give nothing, 6 records remain and no older ones move
    // up. The order stays that of the document.
    for (const Json& event : all.last(std::min(limit, all.size())))
        if (Json record = progress_record_entry(event); !record.is_null()) records.push(std::move(record));
    return records;
}

Json progress_of(const Json& progress) {
    return Json::object({{"current", read_number(progress["current"])},
                         {"target", read_number(progress["target"])},
                         {"completed", progress["completed"].as_bool()}});
}

Json task_entry(std::string_view id, const Json& task) {
    Json entry = Json::object();
    // The name goes in first and alone, because the check below takes an empty entry to mean a
    // task without a name. A field written before that check would let nameless tasks through.
    copy_texts(entry, task, {{"name", 80, {"name", "title"}}});
    if (trim(id).empty() || entry.empty()) return {};
    entry.set("taskId", clip_text(id, 96));
    copy_texts(entry, task,
               {{"taskType", 64, {"taskType", "task_type"}},
                {"representativeMetric", 160, {"representativeMetric", "representative_metric"}},
                {"grade", 8, {"grade"}},
                {"importanceLabel", 24, {"importanceLabel", "importance_label"}},
                {"status", 24, {"status"}}});
    if (task["progress"].is_object()) entry.set("progress", progress_of(task["progress"]));
    set_present(entry, "reasons",
                text_list(first_value(task, {"generatedReason", "generated_reason", "reasons"}),
                          {.items = 6, .characters = 280}));
    set_present(entry, "methods",
                text_list(first_value(task["detail"], {"methodText", "method_text"}), {.items = 8, .characters = 280}));
    set_present(entry, "recentRecords",
                recent_records(first_value(task, {"scoreBreakdown", "score_breakdown", "progressEvents"}), 8));
    return entry;
}

// In the order in which the program shows them; those without a place come last.
Json task_entries(const Json& tasks) {
    constexpr std::size_t most_tasks = 12;
    struct Placed {
        std::int64_t place;
        const Json::Member* task;
    };
    // Points into the given tasks instead of copying them, so these must stay unchanged until the
    // entries are built.
    std::vector<Placed> order;
    for (const Json::Member& task : tasks.members())
        order.push_back({first_value(task.value, {"displayOrder", "display_order"})
                             .as_i64()
                             .value_or(std::numeric_limits<std::int64_t>::max()),
                         &task});
    // Stable, so that tasks with equal places, and those without any, keep the document's order.
    // Places 2, none, 1 come out as 1, 2, none.
    std::ranges::stable_sort(order, {}, &Placed::place);
    // The cut comes before the entries are built: a nameless task among the first 12 uses up its
    // place, and the result is shorter by one.
    if (order.size() > most_tasks) order.resize(most_tasks);
    Json entries;
    for (const Placed& placed : order)
        if (Json entry = task_entry(placed.task->key, placed.task->value); !entry.is_null())
            entries.push(std::move(entry));
    return entries;
}

// Empty when the document has no plan of its own.
Json mainline_of(const Json& plan) {
    const std::string title = first_text(plan, {"title", "headline", "mainline", "mainlineTitle", "phaseTitle"});
    const std::string summary = first_text(plan, {"summary", "description", "primaryTip", "mainlineSummary", "text"});
    Json::Items steps =
        text_list(first_value(plan, {"steps", "actions", "execution"}), {.items = 8, .characters = 220});
    // A phase or boundary alone doesn't make a plan. The empty object lets build_mainline_section
    // go on to its next candidate.
    if (title.empty() && summary.empty() && steps.empty()) return Json::object();
    return Json::object({{"phase", clip_text(first_text(plan, {"phase", "phaseLabel", "mainlinePhase"}), 32)},
                         {"title", clip_text(title, 100)},
                         {"summary", clip_text(summary, 320)},
                         {"boundary", clip_text(first_text(plan, {"boundary", "risk", "riskTip"}), 280)},
                         {"steps", std::move(steps)}});
}

// Expects lower case. The result is one of the literals here and never a view of the argument, so
// a caller may pass a temporary string, as status_light_tone does.
std::string_view known_tone(std::string_view tone) {
    if (one_of(tone, {"go", "good", "green"})) return "go";
    if (one_of(tone, {"wait", "amber", "yellow", "prepare"})) return "wait";
    if (one_of(tone, {"red", "rose", "danger"})) return "danger";
    if (one_of(tone, {"blue", "cyan", "stable"})) return "stable";
    return tone == "info" ? "info" : "neutral";
}

}

Json build_quest_section(const Json& state) {
    Json section = Json::object();
    if (!state.is_object() || state.empty()) return section;
    copy_texts(section, state,
               {{"state", 24, {"state"}},
                {"currentPhaseId", 64, {"currentPhaseId", "current_phase_id"}},
                {"selectedTaskId", 96, {"selectedTaskId", "selected_task_id"}}});
    copy_texts(section, state["unavailable"],
               {{"unavailableReason", 64, {"reason"}}, {"unavailableMessage", 240, {"message"}}});
    set_present(section, "tasks", task_entries(first_value(state, {"tasksById", "tasks_by_id"})));
    set_present(section, "recentRecords",
                recent_records(first_value(state, {"recentProgressEvents", "recent_progress_events"}), 10));
    set_present(section, "statusLight", status_light_tone(first_value(state, {"statusLight", "status_light"})));
    return section;
}

Json build_mainline_section(const Json& plan) {
    // The document itself is tried before the places nested in it. The first with a title, summary
    // or steps is taken whole; fields of different candidates are not mixed.
    for (const Json* candidate :
         {&plan, &plan["openingBrief"], &plan["opening_brief"], &plan["userVisible"], &plan["user_visible"],
          &plan["coachPlanPackage"]["userVisible"], &plan["coach_plan_package"]["user_visible"]})
        if (Json mainline = mainline_of(*candidate); !mainline.empty()) return mainline;
    return Json::object();
}

Json mainline_from_quest(const Json& quest) {
    const auto tasks = quest["tasks"].items();
    if (tasks.empty()) return Json::object();
    const std::string selected = first_text(quest, {"selectedTaskId"});
    const auto found =
        std::ranges::find_if(tasks, [&](const Json& task) { return first_text(task, {"taskId"}) == selected; });
    // The selected task may be missing from the list, for instance when it fell to the limit of
    // 12, and then the first one stands in. Both ids were cut to the same 96 characters, so a long
    // one can still be matched.
    const Json& task = found == tasks.end() ? tasks.front() : *found;
    // The last reason serves as the boundary. The check for an empty list has to come before
    // size() - 1, which has no valid index to give then.
    const Json& reasons = task["reasons"];
    return Json::object({{"phase", first_text(quest, {"currentPhaseId"})},
                         {"title", first_text(task, {"name"})},
                         {"summary", first_text(task, {"representativeMetric"})},
                         {"steps", task["methods"].is_null() ? Json::array() : task["methods"]},
                         {"boundary", reasons.empty() ? "" : text_of(reasons[reasons.size() - 1])}});
}

Json status_light_tone(const Json& light) {
    if (!light.is_object()) return {};
    const std::string_view tone = known_tone(to_lower(first_text(light, {"tone", "status"})));
    const std::string label = first_text(light, {"label", "text", "title"});
    // An unknown tone is worth showing only with a label, while a known tone counts without one.
    if (tone == "neutral" && label.empty()) return {};
    return Json::object({{"tone", tone}, {"label", clip_text(label, 64)}});
}

Json live_guidance(const Json& card, std::uint64_t now_ms) {
    constexpr double shortest_ms = 1000, usual_ms = 10'000, longest_ms = 180'000;
    // Only an explicit false hides the card; where the flag is missing, the card is shown.
    if (card["show"].as_bool() == false) return {};
    if (first_value(card, {"shouldDisplay", "should_display"}).as_bool() == false) return {};
    const std::string title = first_text(card, {"title"});
    const std::string primary = first_text(card, {"primaryTip", "primary_tip", "text"});
    if (title.empty() && primary.empty()) return {};

    const auto created = first_number(card, {"updatedAt", "createdAt"});
    const std::uint64_t created_at = created ? rounded_u64(*created) : now_ms;
    // A card that asks for 500 ms gets 1000, one that asks for 600,000 gets 180,000, and one that
    // names no duration gets 10,000.
    const std::uint64_t shown = rounded_u64(std::clamp(
        first_number(card, {"displayDurationMs", "display_duration_ms"}).value_or(usual_ms), shortest_ms, longest_ms));
    // The room left above created_at. Adding no more than this makes expiresAt stop at the largest
    // value, where a plain sum could wrap round to a time before createdAt.
    const std::uint64_t rest = std::numeric_limits<std::uint64_t>::max() - created_at;
    const auto text = [&](std::size_t characters, Keys keys) { return clip_text(first_text(card, keys), characters); };
    return Json::object({{"title", clip_text(title, 80)},
                         {"primary", clip_text(primary, 280)},
                         {"reason", text(280, {"riskTip", "risk_tip", "reason", "why"})},
                         {"boundary", text(280, {"secondaryTip", "secondary_tip", "boundary"})},
                         {"triggerLabel", text(64, {"triggerLabel", "trigger_label"})},
                         {"urgency", text(24, {"urgency"})},
                         {"createdAt", created_at},
                         {"expiresAt", created_at + std::min(shown, rest)}});
}

}
