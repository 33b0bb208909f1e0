/*
 * Turns the key of a table row into finished wording and writes it into a bubble or a whole
 * status. A row is found by its key with the braces still in it; only then are the placeholders
 * filled from the context. Two of them, {state_key} and {level}, are left for fill_status_copy(),
 * which reads their values from the bubble. A key without a row gives an empty result and changes
 * nothing. is_unconfirmed_copy() goes the other way and matches a filled-in key against the
 * templates.
 */
#include "coach/context/status_copy.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "base/game/lane_roles.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view between_options = " · ";

// In resource_label() the key is the start of a name; in render_status_copy_text() it is a
// placeholder with its braces.
struct Wording {
    std::string_view key, text;
};

// Only the start has to fit, so "dragon_soul" is named like "dragon". Anything else, an empty
// objective too, gets the general word for a resource.
std::string_view resource_label(std::string_view objective) {
    constexpr Wording names[] = {{"dragon", "小龙"}, {"voidgrubs", "巢虫"}, {"herald", "先锋"}, {"baron", "大龙"}};
    const auto* name = std::ranges::find_if(names, [&](const Wording& n) { return objective.starts_with(n.key); });
    return name == std::end(names) ? "资源" : name->text;
}

// The last label also serves for an empty or unknown action.
std::string_view action_label(std::string_view action) {
    return action == "dive" ? "越塔" : action == "teleport" ? "传送" : action == "chase" ? "追击" : "换血";
}

// The level at which a pair on the bottom lane grows stronger
std::uint64_t key_level(const Json& bubble) {
    const Json* level = bubble["evidence"]["roleDecision"]["botLevels"].find("keyLevel");
    return (level ? *level : bubble["botLevels"]["keyLevel"]).as_u64().value_or(0);
}

// A segment in braces stands for any text between two dots.
bool segment_matches(std::string_view pattern, std::string_view segment) {
    return pattern == segment || (pattern.starts_with('{') && pattern.ends_with('}') && !segment.empty());
}

}

// The key is compared as a whole, so one whose {lane} is already filled in finds nothing. The span
// is local but owns no rows, which is why a pointer to a row may be returned.
const StatusCopyRow* find_status_copy_entry(std::string_view key) {
    const auto table = status_copy_table();
    const auto row = std::ranges::find(table, key, &StatusCopyRow::key);
    return row == table.end() ? nullptr : &*row;
}

std::pair<std::string_view, std::string> status_copy_texts(std::string_view key) {
    const StatusCopyRow* row = find_status_copy_entry(key);
    if (!row) return {};
    return {row->situation, fmt::format("{}{}{}", row->options[0], between_options, row->options[1])};
}

// Returns the row's own key and not the text put together for the search, which is gone when the
// function ends. A base key "a.{lane}" with variant 1 looks for "a.{lane}.v1".
std::string_view lookup_status_label(std::string_view base_key, int variant) {
    const StatusCopyRow* row = find_status_copy_entry(fmt::format("{}.v{}", base_key, variant));
    return row ? row->key : std::string_view();
}

// An empty lane becomes "unknown" and an empty objective "other", but an empty role or action
// leaves nothing behind. In a key that makes an empty segment, which no placeholder matches in
// is_unconfirmed_copy().
std::string render_status_copy_text(std::string_view text, const StatusCopyContext& context) {
    // Must be a variable of its own, because the list below only holds a view of it.
    const std::string role = ascii_lower(context.role);
    const Wording values[] = {{"{lane_label}", lane_label_zh(context.lane)},
                              {"{resource}", resource_label(context.objective)},
                              {"{action_label}", action_label(context.action)},
                              {"{role}", role},
                              {"{lane}", context.lane.empty() ? "unknown" : context.lane},
                              {"{objective}", context.objective.empty() ? "other" : context.objective},
                              {"{action}", context.action}};
    std::string rendered(text);
    // The closing brace is part of each search text, so "{lane}" doesn't touch "{lane_label}".
    for (const Wording& value : values) rendered = replace_all(std::move(rendered), value.key, value.text);
    return rendered;
}

std::optional<StatusCopy> lookup_status_copy(std::string_view key, const StatusCopyContext& context) {
    const StatusCopyRow* row = find_status_copy_entry(key);
    if (!row) return {};
    return StatusCopy{.copy_id = render_status_copy_text(row->key, context),
                      .label = render_status_copy_text(row->situation, context),
                      .options = {render_status_copy_text(row->options[0], context),
                                  render_status_copy_text(row->options[1], context)}};
}

std::pair<std::string, std::string> status_copy_title_items(std::string_view key, const StatusCopyContext& context) {
    auto copy = lookup_status_copy(key, context);
    if (!copy) return {};
    return {std::move(copy->label), join(copy->options, between_options)};
}

// Completes the id with what the bubble holds: "{state_key}.verifying.v0" and the state
// "support_roam" give "support_roam.verifying.v0". Without a state the id says "unknown", without
// a level 0. The options are stored twice, as a list and joined to one text.
void fill_status_copy(const StatusCopy& copy, Json& bubble) {
    const Json& read = bubble;
    std::string id = replace_all(copy.copy_id, "{state_key}", read["stateKey"].as_text().value_or("unknown"));
    id = replace_all(std::move(id), "{level}", std::to_string(key_level(read)));
    const std::string options = join(copy.options, between_options);
    bubble.set("copyId", std::move(id));
    bubble.set("situation", copy.label);
    bubble.set("options", copy.options);
    bubble.set("label", copy.label);
    bubble.set("short", options);
    bubble.set("detail", options);
}

void apply_status_copy(Json& bubble, std::string_view key, const StatusCopyContext& context) {
    if (auto copy = lookup_status_copy(key, context)) fill_status_copy(*copy, bubble);
}

// Works on its own copy of the status, and looks the row up before it changes anything.
Json compose_status_bubble_copy(Json status, std::string_view key, const StatusCopyContext& context) {
    const auto copy = lookup_status_copy(key, context);
    if (!copy) return {};
    Json& bubble = status.member("statusBubble");
    fill_status_copy(*copy, bubble);
    // The second spelling is brought up to date only if the status already has it; it is never
    // added. The same goes for the note's "message" below.
    if (status.contains("status_bubble")) status.set("status_bubble", bubble);
    const std::string text = copy->label + " / " + join(copy->options, between_options);
    for (const char* name : {"coachNote", "coach_note"}) {
        if (!std::as_const(status)[name].is_object()) continue;
        Json& note = status.member(name);
        note.set("summary", text);
        if (note.contains("message")) note.set("message", text);
    }
    return status;
}

// A key fits a row only with the same number of segments. A filled-in value that contains a dot
// would add one, and its row would no longer fit.
bool is_unconfirmed_copy(std::string_view copy_id) {
    const auto segments = split(copy_id, '.');
    return std::ranges::any_of(status_copy_table(), [&](const StatusCopyRow& row) {
        return row.is_unconfirmed && std::ranges::equal(split(row.key, '.'), segments, segment_matches);
    });
}

}
