/*
 * Picks the window of a team power context that holds at a given moment and copies its values to
 * the top of the context. A context is first checked for its meaning, then its windows are
 * searched by time, and the one found must be usable itself. Each refusal gives an unavailable
 * context with a reason, so callers can read the same members either way. Window bounds are
 * compared in seconds, though slots are written in minutes.
 */
#include "coach/facts/power_windows.hpp"
#include <algorithm>
#include <cmath>
#include <optional>
#include "base/core/json_fields.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view semantics = "game_time_strength_v1", plan_source = "coach_plan.teamPowerContext";

// One sign is enough. A flag that is missing is no sign: a record without "available" isn't
// refused for that.
bool is_for_reference_only(const Json& record) {
    constexpr std::string_view statistics = "duration_bucket_role_win_rate";
    return record["available"].as_bool() == false || record["referenceOnly"].as_bool() == true ||
           record["source"].as_text() == statistics || record["dataSource"].as_text() == statistics ||
           record["raw_wr"].is_object();
}

struct Span {
    double start = 0;
    std::optional<double> end;  // none when it has no end
};

// In minutes: "0-14" or "25+"
std::optional<Span> parse_window_slot(const Json& window) {
    // Underscores are read as dashes, so "0_14" means the same as "0-14".
    const std::string text = replace_all(std::string(trim(text_of(window["slot"]))), "_", "-");
    auto seconds = [](std::string_view part) {
        const auto minutes = parse_f64(trim(part));
        return minutes ? std::optional(*minutes * 60) : std::nullopt;
    };
    const std::string_view slot = text;
    // An open slot: "25+" starts at 25 * 60 = 1500 seconds and has no end.
    if (slot.ends_with('+')) {
        const auto start = seconds(slot.substr(0, slot.size() - 1));
        return start ? std::optional(Span{*start, {}}) : std::nullopt;
    }
    const std::size_t dash = slot.find('-');
    if (dash == slot.npos) return {};
    // "0-14" becomes 0 to 840 seconds. If either side isn't a number, the whole slot is dropped.
    const auto start = seconds(slot.substr(0, dash)), end = seconds(slot.substr(dash + 1));
    return start && end ? std::optional(Span{*start, end}) : std::nullopt;
}

// A window may tell its bounds twice; then both must say the same.
std::optional<Span> window_span(const Json& window) {
    const Json* start = first_member(window, {"startSec", "start_sec"});
    const Json* end = first_member(window, {"endSec", "end_sec"});
    const auto slot = parse_window_slot(window);
    // An end without a start can't be placed, so it voids the window even if the slot is readable.
    // With neither, the slot alone counts.
    if (!start) return end ? std::nullopt : slot;

    const auto from = start->as_f64();
    // The comparison is exact: for the slot "0-14", startSec must be 0 and endSec 840; an endSec
    // of 900 leaves the window without a span.
    if (!from || (slot && slot->start != *from)) return {};
    // A start alone doesn't make a window open-ended; the end must then come from the slot.
    if (!end) return slot;
    // An end that is present but null does mean "no end", unless the slot gives one.
    if (end->is_null()) return slot ? slot : Span{*from, {}};
    const auto to = end->as_f64();
    // A slot such as "25+" has no end, so a number given here contradicts it.
    if (!to || (slot && slot->end != to)) return {};
    return Span{*from, to};
}

bool is_point_in_time(double seconds) { return std::isfinite(seconds) && seconds >= 0; }

}

const Json* find_team_power_context(const Json& document) {
    if (const Json* context = first_member(document, {"teamPowerContext", "team_power_context"})) return context;
    // One of these members is enough to take the document for a context. The type of what is
    // returned isn't checked; current_team_power_window answers a value that isn't an object with
    // a reason.
    const bool is_one =
        first_member(document, {"semantics", "windows", "currentWindow", "state", "delta", "allowsContest"}) != nullptr;
    return is_one ? &document : nullptr;
}

bool is_game_time_strength_context(const Json& context) {
    return context["semantics"].as_text() == semantics && !is_for_reference_only(context);
}

bool is_usable_power_window(const Json& window) {
    // A window may leave its semantics out, while the context has to state them; if the window
    // does state them, they must agree.
    const Json* meaning = window.find("semantics");
    return (!meaning || meaning->as_text() == semantics) && !is_for_reference_only(window) &&
           one_of(window["state"], {"even", "ally_slight", "ally_strong", "enemy_slight", "enemy_strong"});
}

bool window_contains_time(const Json& window, double game_time) {
    if (!is_point_in_time(game_time)) return false;
    const auto span = window_span(window);
    // With windows "0-14" and "14-25", second 840 belongs to the second one alone, so neighbours
    // don't overlap. A span whose end lies before its start holds no time.
    if (!span || !is_point_in_time(span->start) || game_time < span->start) return false;
    return !span->end || (std::isfinite(*span->end) && game_time < *span->end);
}

Json build_team_power_context(std::string_view reason) {
    return Json::object({{"schema_version", "team_power_context_v1"},
                         {"available", false},
                         {"strongNow", false},
                         {"allowsContest", false},
                         {"source", plan_source},
                         {"reason", reason},
                         {"windows", Json::array()}});
}

Json current_team_power_window(const Json& context, double game_time) {
    if (!context.is_object()) return build_team_power_context("team_power_context_missing");
    // A reason that the context itself gives is passed on rather than replaced.
    if (!is_game_time_strength_context(context))
        return build_team_power_context(context["reason"].as_text().value_or("team_power_context_unavailable"));
    const auto windows = context["windows"].items();
    if (!context["windows"].is_array()) return build_team_power_context("team_power_windows_missing");
    if (windows.empty()) return build_team_power_context("team_power_windows_empty");

    auto is_now = [&](const Json& window) { return window_contains_time(window, game_time); };
    const auto window = std::ranges::find_if(windows, is_now);
    if (window == windows.end()) return build_team_power_context("team_power_current_window_missing");
    // Two windows for one moment are refused instead of taking the first. Usability is checked
    // later, so an unusable window that overlaps also makes the moment ambiguous.
    if (std::any_of(std::next(window), windows.end(), is_now))
        return build_team_power_context("team_power_current_window_ambiguous");
    if (!is_usable_power_window(*window)) return build_team_power_context("team_power_current_window_unavailable");

    Json current = context;
    // Both flags come from the window's own permission, not from its state: "ally_strong" without
    // allowsContest set to true still gives strongNow false.
    const bool allows_contest = (*window)["allowsContest"].as_bool() == true;
    current.set("available", true);
    current.set("strongNow", allows_contest);
    current.set("allowsContest", allows_contest);
    current.set("currentWindow", *window);
    for (const char* key : {"slot", "slotIndex", "allyScore", "enemyScore", "delta", "state"}) {
        // Erased first, so that a value from the context doesn't pass for this window's when the
        // window lacks that member.
        current.erase(key);
        if (const Json* value = window->find(key)) current.set(key, *value);
    }
    if (!current.contains("source")) current.set("source", plan_source);
    return current;
}

}
