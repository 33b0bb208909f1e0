/*
 * Holds requests to open windows or to start and stop looking, from the moment one window asks
 * until another has carried them out. A request's text is parsed, the asking window's right to it
 * checked and its details normalised by free functions; ScreenRequests itself repeats none of
 * these checks. add stores a request, claim hands it out once, and complete removes it and names
 * the window that asked. The table is shared under a lock, and each of the three first drops what
 * has expired.
 */
#include "services/companion/screen_requests.hpp"
#include <cmath>
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"

namespace tarnivel::companion {

namespace {

constexpr std::size_t most_requests = 32;
// Claiming starts the time anew. A request made at 0 and claimed at 50'000 can still be completed
// at 100'000, for only 50'000 have passed since the claim.
constexpr std::uint64_t lifetime_ms = 60'000;  // until it is claimed, and again until it is done
constexpr double least_side = 0.08;            // of what is read of a window

constexpr std::string_view actions[] = {"open_picker",          "open_control_center", "start_screen_observation",
                                        "start_window_reading", "stop_window_reading", "stop_visual_reading"};

// Anything that isn't text becomes empty, so the callers treat a wrong type like a missing value.
std::string bounded(const Json& text, std::size_t most) {
    return std::string(first_characters(trim(text.as_text().value_or("")), most));
}

// Kept within the window, and large enough to show something
Result<Json> normalize_region(const Json& region) {
    double x = 0, y = 0, width = 1, height = 1;
    // No region means the whole window. Once one is given, all four sides must be finite numbers;
    // a missing one isn't filled in.
    if (!region.is_null()) {
        const std::pair<double&, std::string_view> sides[] = {{x, "x"}, {y, "y"}, {width, "width"}, {height, "height"}};
        for (const auto& [side, key] : sides) {
            const auto value = region[key].as_f64();
            if (!value || !std::isfinite(*value)) return fail("roi_invalid");
            side = *value;
        }
    }
    // The size is settled first, because it limits the position. With x 0.95 and width 0.02, the
    // width becomes 0.08 and x moves back to 0.92, so the right edge is at 1.
    width = std::clamp(width, least_side, 1.0);
    height = std::clamp(height, least_side, 1.0);
    return Json::object({{"x", std::clamp(x, 0.0, 1 - width)},
                         {"y", std::clamp(y, 0.0, 1 - height)},
                         {"width", width},
                         {"height", height}});
}

Result<Json> normalize_window_reading(const Json& details) {
    const std::string window = bounded(details["windowId"], 128);
    if (window.empty()) return fail("window_id_required");
    std::string persona = bounded(details["personaSlot"], 16);
    if (persona.empty()) persona = "viviro";
    if (!one_of(persona, {"didi", "viviro", "general_default"})) return fail("persona_slot_invalid");
    // An interval that can't be read as an unsigned number counts as 10, but a readable one such
    // as 15 is refused rather than rounded.
    const std::uint64_t interval = details["intervalSeconds"].as_u64().value_or(10);
    if (interval != 10 && interval != 20 && interval != 30) return fail("interval_seconds_invalid");
    Json region = TRY(normalize_region(details["roi"]));
    return Json::object({{"windowId", window},
                         {"nativeHandle", bounded(details["nativeHandle"], 128)},
                         {"targetTitle", bounded(details["targetTitle"], 160)},
                         {"prompt", bounded(details["prompt"], 100)},
                         {"roi", std::move(region)},
                         {"intervalSeconds", interval},
                         {"personaSlot", persona}});
}

Result<Json> normalize_screen_observation(const Json& details) {
    constexpr std::string_view primary = "screen:0:0";
    // Here the persona has no default: leaving it out fails, unlike in a window reading, where it
    // becomes "viviro".
    if (bounded(details["personaSlot"], 16) != "general_default")
        return fail("screen_observation_persona_not_supported");
    std::string source = bounded(details["sourceId"], 96), title = bounded(details["sourceTitle"], 64);
    if (source.empty()) source = primary;
    // Case is ignored only for the comparison. The source goes on in the spelling it came with.
    if (!ascii_equal(source, primary) && !ascii_lower(source).starts_with("native-display:"))
        return fail("display_source_id_invalid");
    return Json::object(
        {{"personaSlot", "general_default"}, {"sourceId", source}, {"sourceTitle", title.empty() ? "主屏幕" : title}});
}

// The normalised details share no key with the request's own fields, so neither replaces the
// other. New keys on either side must keep it that way.
Json with_details(Json record, const Json& details) {
    for (const auto& [key, value] : details.members()) record.set(key, value);
    return record;
}

}

// The result points into the fixed list of actions and not into the text passed in, so it may
// outlive that text.
std::optional<std::string_view> parse_screen_action(std::string_view text) {
    const std::string wanted = ascii_lower(trim(text));
    const auto* const found = std::ranges::find(actions, wanted);
    return found == std::end(actions) ? std::nullopt : std::optional(*found);
}

// Window and action are compared exactly, so the action should have gone through
// parse_screen_action. "main" may ask for whatever it likes, and an unlisted window for nothing.
bool may_ask_for(std::string_view window, std::string_view action) {
    if (window == "main") return true;
    if (window == "companion-menu")
        return one_of(action, {"open_picker", "start_screen_observation", "stop_visual_reading"});
    return window == "companion-screen-picker" && one_of(action, {"open_control_center", "start_screen_observation",
                                                                  "start_window_reading", "stop_window_reading"});
}

Result<Json> normalize_screen_details(std::string_view action, const Json& details) {
    if (action == "start_window_reading") return normalize_window_reading(details);
    if (action == "start_screen_observation") return normalize_screen_observation(details);
    // The other actions take no details, and what was sent with them is dropped.
    return Json::object();
}

void ScreenRequests::Table::drop_expired(std::uint64_t now_ms) {
    std::erase_if(pending, [&](const Request& request) {
        return has_passed(request.claimed_at_ms.value_or(request.requested_at_ms), now_ms, lifetime_ms + 1);
    });
}

// The result points into pending, so it holds only while the table is locked and pending is
// unchanged.
std::vector<ScreenRequests::Request>::iterator ScreenRequests::Table::find(std::string_view id) {
    return std::ranges::find(pending, first_characters(trim(id), 128), &Request::id);
}

Json ScreenRequests::Request::to_json() const {
    return Json::object({{"schemaVersion", screen_request_schema},
                         {"action", action},
                         {"requestId", id},
                         {"requestedAtMs", requested_at_ms},
                         {"sourceWindow", source_window}});
}

Result<Json> ScreenRequests::add(std::string_view action, std::string_view source_window, Json details) {
    const std::uint64_t now_ms = clock_.unix_ms_u64();
    const auto table = table_.lock();
    table->drop_expired(now_ms);
    if (table->pending.size() >= most_requests) {
        // New requests go to the back, so the first unclaimed one is the oldest. When 32 are
        // pending it makes room, and a later claim of it fails with "request_not_pending". Claimed
        // ones are not pushed out; if all 32 are claimed, the new request is refused.
        const auto oldest = std::ranges::find_if(
            table->pending, [](const Request& request) { return !request.claimed_at_ms.has_value(); });
        if (oldest == table->pending.end()) return fail("screen_control_pending_capacity");
        table->pending.erase(oldest);
    }
    // The sequence keeps ids apart when two requests come in the same millisecond.
    table->pending.push_back({.id = fmt::format("screen-control-{}-{}", now_ms, ++table->sequence),
                              .action = std::string(action),
                              .source_window = std::string(source_window),
                              .details = std::move(details),
                              .requested_at_ms = now_ms});
    return with_details(table->pending.back().to_json(), table->pending.back().details);
}

Result<Json> ScreenRequests::claim(std::string_view id) {
    const std::uint64_t now_ms = clock_.unix_ms_u64();
    const auto table = table_.lock();
    table->drop_expired(now_ms);
    const auto request = table->find(id);
    if (request == table->pending.end()) return fail("request_not_pending");
    // A claimed request stays in the table for complete to find, so a second claim gets a
    // different error from that for an unknown id.
    if (request->claimed_at_ms) return fail("request_already_claimed");
    request->claimed_at_ms = now_ms;
    Json claimed = request->to_json();
    claimed.set("success", true);
    claimed.set("claimed", true);
    claimed.set("claimedAtMs", now_ms);
    return with_details(std::move(claimed), request->details);
}

Result<ScreenRequests::Outcome> ScreenRequests::complete(std::string_view id, bool success, std::string_view reason) {
    const std::uint64_t now_ms = clock_.unix_ms_u64();
    const auto table = table_.lock();
    table->drop_expired(now_ms);
    const auto request = table->find(id);
    if (request == table->pending.end()) return fail("request_not_pending");
    if (!request->claimed_at_ms) return fail("request_not_claimed");
    // Built before the erase, as it reads from the request. The entry goes whether or not the
    // action succeeded, so a second completion finds nothing and a failed action must be asked for
    // anew.
    Outcome outcome{request->source_window, Json::object({{"schemaVersion", screen_request_schema},
                                                          {"action", request->action},
                                                          {"requestId", request->id},
                                                          {"success", success},
                                                          {"completed", true},
                                                          {"reason", first_characters(trim(reason), 160)},
                                                          {"completedAtMs", now_ms}})};
    table->pending.erase(request);
    return outcome;
}

}
