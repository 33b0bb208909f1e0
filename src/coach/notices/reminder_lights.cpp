/*
 * Turns a jungler's notices and a laner's recall timing into coloured lights, and works out what
 * the pages must hear when the display changes. The two writers put lights into state.lights under
 * a source key, so a newer light from one source takes the older one's place. They leave
 * state.current alone: evaluate_reminder_light drops what no longer holds, ranks the rest and
 * compares the winner with it. A written or erased light therefore reaches the pages at the next
 * evaluation.
 */
#include "coach/notices/reminder_lights.hpp"
#include <algorithm>
#include <tuple>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/game/laning.hpp"
#include "coach/reminders/conditions/minion_waves.hpp"
#include "coach/reminders/rules/condition_fields.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view lane_recall = "lane-recall-wave";

struct Look {
    std::string_view color, text;
    std::string_view label(bool is_english) const { return native_text(locale_for(is_english), text); }
};

const Look* look_of_call(std::string_view call) {
    static constexpr Look counter{"green", "light.counter"}, gank{"green", "light.gank"},
        rescue{"green", "light.rescue"}, check{"yellow", "light.check"}, skip{"red", "light.skip"};
    static const std::map<std::string_view, const Look*> looks{
        {"gank", &gank},        {"countergank", &counter}, {"rescue", &rescue},   {"gank_almost", &check},
        {"wave_short", &check}, {"gank_skip", &skip},      {"self_state", &skip}, {"ally_changed", &skip}};
    const auto look = looks.find(call);
    return look == looks.end() ? nullptr : look->second;
}

// Breaks ties between lights of the same priority: red before green, green before yellow, and
// another colour last.
int colour_rank(const Json& light) {
    const std::string_view color = text_of(light["color"]);
    return color == "red" ? 3 : color == "green" ? 2 : color == "yellow" ? 1 : 0;
}

std::uint64_t moment_of(const Json& value, std::string_view key) { return value[key].as_u64().value_or(0); }

// The same situation as when the light was switched on
bool jungle_call_context_matches(const Json& context, const Json& call) {
    constexpr std::string_view keys[] = {"call", "lane", "objective", "instance"};
    return call.is_object() &&
           std::ranges::all_of(keys, [&](std::string_view key) { return call[key] == context[key]; });
}

// The colour depends on the seconds since the latest wave spawned: under 7 is green, 7 up to 14
// yellow, 14 up to 30 red. A wave that spawned at 300 gives yellow at 309 and red at 314. Null
// means that there is nothing to show.
const Look* lane_recall_look(const LaneRecallView& view) {
    static constexpr Look cannon{"green", "light.cannon"}, clean{"green", "light.clean"},
        hurry{"yellow", "light.hurry"}, shove{"red", "light.shove"};
    constexpr double lane_phase_begins = 60;
    const auto shift = minion_wave_anchor_shift(view.match);
    if (!shift) return nullptr;
    const double played = view.game_time - *shift;
    if (played < lane_phase_begins || played >= laning_ends) return nullptr;
    const auto wave = latest_minion_wave(view.match, view.game_time);
    if (!wave || wave->index < 2) return nullptr;
    const double since = view.game_time - wave->spawns_at;
    if (since < 0 || since >= 30) return nullptr;
    if (since < 7) return wave->has_cannon ? &cannon : &clean;
    return since < 14 ? &hurry : &shove;
}

}

void reminder_light_from_rule(ReminderLightState& state, std::string_view role, const Json& notice, bool is_english,
                              std::uint64_t now_ms) {
    constexpr std::uint64_t shown_ms = 10'000;
    const Json &call = notice["jungleCall"], &wish = notice["light"];
    const Look* look = look_of_call(text_of(call["call"]));
    if (role != "JUNGLE" || !wish.is_object() || !look) return;
    for (const std::string_view key : {"ruleId", "gameId", "role"})
        if (text_of(notice[key]).empty()) return;

    // The ten seconds run from when the call was seen, not from when its notice is handled: seen
    // at 50,000 and handled at 57,000, it has three seconds left. The call's own time goes before
    // the notice's, and the current time is the last resort.
    const std::uint64_t from = call["observedAtMs"].as_u64().value_or(notice["observedAtMs"].as_u64().value_or(now_ms));
    std::uint64_t until = from + shown_ms;
    // With resource evidence the light mustn't outlive the notice. A notice without an expiry then
    // gives 0, and the next check turns it away.
    if (notice["resourceEvidence"].is_array()) until = std::min(until, moment_of(notice, "expiresAtMs"));
    if (from > now_ms || now_ms >= until) return;

    const std::int64_t wished = wish["priority"].as_i64().value_or(0);
    // The range is checked before the cast, since 256 would otherwise wrap to 0. A missing or
    // unfit priority becomes 2, one above the recall light's 1.
    const auto priority = static_cast<std::uint8_t>(wished >= 1 && wished <= 255 ? wished : 2);
    const std::string source = fmt::format("reminder:{}", text_of(notice["ruleId"]));
    state.lights[source] = {.light = Json::object({{"schemaVersion", "reminder_light_v1"},
                                                   {"gameId", notice["gameId"]},
                                                   {"role", notice["role"]},
                                                   {"color", look->color},
                                                   {"ruleId", notice["ruleId"]},
                                                   {"eventId", call["eventId"]},
                                                   {"observedAtMs", from},
                                                   {"expiresAtMs", until},
                                                   {"sourceKey", source},
                                                   {"priority", priority},
                                                   {"label", look->label(is_english)}}),
                            .priority = priority,
                            .call = call};
}

void update_lane_recall_light(ReminderLightState& state, const LightMoment& moment, const LaneRecallView& view) {
    constexpr std::uint64_t shown_ms = 4500, renewed_within_ms = 2000;
    constexpr double boots = 300;  // gold
    // Unknown gold counts as 300, so gold holds the light back only when it is known to be too
    // low.
    const bool can_shop = !view.is_dead && !view.is_home && view.match.own.gold.value_or(boots) >= boots;
    const bool is_wanted = !moment.game_id.empty() && moment.enabled && can_shop && is_laner(moment.role);
    const Look* look = is_wanted ? lane_recall_look(view) : nullptr;
    const auto stored = state.lights.find(lane_recall);
    if (!look) {
        if (stored != state.lights.end()) state.lights.erase(stored);
        return;
    }
    Json light = Json::object({{"schemaVersion", "reminder_light_v1"},
                               {"gameId", moment.game_id},
                               {"role", moment.role},
                               {"color", look->color},
                               {"label", look->label(view.is_english)},
                               {"ruleId", lane_recall},
                               {"eventId", nullptr},
                               {"observedAtMs", moment.now_ms},
                               {"expiresAtMs", moment.now_ms + shown_ms},
                               {"sourceKey", lane_recall},
                               {"priority", 1}});
    // The same light goes on quietly until it is about to end.
    if (stored != state.lights.end()) {
        // A light made at 10,000 ends at 14,500 and is left alone until 12,500; from then on one
        // with later times replaces it. Evaluation compares whole lights, times included, so
        // replacing it at each call would send an update each time.
        const Json& shown = stored->second.light;
        constexpr std::string_view keys[] = {"gameId", "role", "color", "label"};
        const bool is_same =
            std::ranges::all_of(keys, [&](std::string_view key) { return shown[key] == std::as_const(light)[key]; });
        if (is_same && moment_of(shown, "expiresAtMs") > moment.now_ms + renewed_within_ms) return;
    }
    state.lights[std::string(lane_recall)] = {.light = std::move(light), .priority = 1, .call = {}};
}

std::vector<Json> evaluate_reminder_light(ReminderLightState& state, const LightMoment& moment,
                                          const Json& jungle_call) {
    std::erase_if(state.lights, [&](const auto& entry) {
        const ReminderLightState::Light& stored = entry.second;
        const bool holds = moment.enabled && text_of(stored.light["gameId"]) == moment.game_id &&
                           text_of(stored.light["role"]) == moment.role &&
                           moment_of(stored.light, "expiresAtMs") > moment.now_ms &&
                           (stored.call.is_null() || jungle_call_context_matches(stored.call, jungle_call));
        return !holds;
    });
    // Of equals the last counts: sources are in ascending order.
    const ReminderLightState::Light* best = nullptr;
    auto rank = [](const ReminderLightState::Light& light) {
        return std::tuple(light.priority, colour_rank(light.light), moment_of(light.light, "observedAtMs"));
    };
    for (const auto& [source, light] : state.lights)
        if (!best || rank(light) >= rank(*best)) best = &light;
    // When nothing is left, best is null and control goes on, so that the light still on display
    // is taken away.
    if (best && best->light == state.current) return {};

    std::vector<Json> updates;
    Json gone = std::exchange(state.current, {});
    // A newer light from the same source is sent without a clear. For another source the clear
    // goes first and then the new light. The clear is the old light itself, with its end set to
    // now.
    if (!gone.is_null() && (!best || gone["sourceKey"] != best->light["sourceKey"])) {
        gone.set("clear", true);
        gone.set("expiresAtMs", moment.now_ms);
        updates.push_back(std::move(gone));
    }
    if (best) updates.push_back(state.current = best->light);
    return updates;
}

// The moment made here isn't enabled and the map is empty, so the evaluation returns at most the
// clear of the light on display. A second call returns nothing.
std::vector<Json> clear_reminder_lights(ReminderLightState& state, std::uint64_t now_ms) {
    state.lights.clear();
    return evaluate_reminder_light(state, {.now_ms = now_ms}, {});
}

}
