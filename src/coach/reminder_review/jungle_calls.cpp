/*
 * Gathers the calls that the jungler got in a recorded match. If the recording has call events,
 * they are only filtered and reshaped by add_call(). Otherwise CallsOfStatuses runs the recorded
 * decisions through evaluate_jungle_call() once more, in their order and with one state for the
 * whole match, and the events built from that go through add_call() as well. jungle_call_at()
 * later places one such call on the clock of whoever plays the match back.
 */
#include "coach/reminder_review/jungle_calls.hpp"
#include <algorithm>
#include <map>
#include "base/core/json_fields.hpp"
#include "coach/jungle/jungle_call_events.hpp"

namespace tarnivel::coach {

namespace {

// Replayed moments need a wall clock that runs in step with the game: 65,000 ms into the match is
// 1,065,000 here.
constexpr std::uint64_t first_ms = 1'000'000;  // the clock on the wall as the match begins
constexpr std::uint64_t call_holds_ms = 3000;

void add_call(std::vector<Json>& calls, const Json& event) {
    // A call without a time, a text or an id is dropped, as is one whose delivery wasn't observed.
    if (!event["gameTimeMs"].as_u64() || !event["call"].is_text() || text_of(event["callEventId"]).empty() ||
        text_of(event["deliveryStatus"]) != "observed")
        return;
    Json& call = calls.emplace_back(Json::object(
        {{"gameTimeMs", event["gameTimeMs"]}, {"eventId", event["callEventId"]}, {"call", event["call"]}}));
    for (const char* key : {"lane", "objective", "instance", "reason", "reasonDetail"}) call.set(key, event[key]);
}

// Makes the calls of statuses that older versions recorded: what these left out is put back.
class CallsOfStatuses {
public:
    explicit CallsOfStatuses(std::string_view game_id) : game_id_(parse_i64(game_id)) {}

    void add(const Json& decision) {
        const auto game_ms = decision["gameTimeMs"].as_u64();
        if (!game_ms) return;
        const Json &publication = decision["statusPublication"], &status = decision["status"];
        // What was published goes before what the status says; the status counts only if the
        // publication has no text there.
        const std::string copy(text_of(publication["copyId"].is_text() ? publication["copyId"] : status["copyId"]));
        // Any value but null counts as held back, even false.
        const bool was_held_back = !decision["displaySuppressed"].is_null();
        if (was_held_back || copy.empty()) {
            made_.lacks_copies |= !was_held_back;
            // The moment is judged all the same, with no status, so that the state passes through
            // it too. Only a copy that is missing without having been held back is a loss to
            // report.
            judge(*game_ms, {});
            return;
        }

        const std::string lane = ascii_lower(text_of(publication["actionDecision"]["targetLane"]));
        Json evidence = status["evidence"].is_object() ? status["evidence"] : Json::object();
        name_objective(evidence, copy, text_of(publication["actionDecision"]["targetObjective"]));
        name_window(evidence, copy + ":" + lane, lane, *game_ms);
        mark_narrow_chances(evidence, copy);
        // At 60,000 ms of game time this gives 1,060,000 and 1,063,000, on the same clock that
        // judge() passes as now_ms.
        evidence.set("actionDecision", Json::object({{"observedAtMs", *game_ms + first_ms},
                                                     {"expiresAtMs", *game_ms + first_ms + call_holds_ms}}));
        judge(*game_ms, Json::object({{"statusBubble", Json::object({{"copyId", copy},
                                                                     {"stateKey", state_with_lane(status, lane)},
                                                                     {"evidence", std::move(evidence)}})}}));
    }

    RecordedJungleCalls take() { return std::move(made_); }

private:
    void judge(std::uint64_t game_ms, const Json& status) {
        const auto change = evaluate_jungle_call(state_,
                                                 {.game_id = game_id_,
                                                  .role = MatchRole::jungle,
                                                  .game_time = static_cast<double>(game_ms) / 1000,
                                                  .now_ms = game_ms + first_ms},
                                                 status);
        // This comes after the evaluation on purpose: moments without a status go into the state
        // but never make a call.
        if (status.is_null() || !change || change->skip_reason) return;
        Json event = build_jungle_call_event(*change);
        // add_call() drops events without this time.
        event.set("gameTimeMs", game_ms);
        add_call(made_.calls, event);
    }

    static std::string state_with_lane(const Json& status, std::string_view lane) {
        std::string state(text_of(status["stateKey"]));
        const auto parts = split(state, '_');
        // Compares whole parts, so "gank_bot" stays as it is for "bot", while "gank_bottom"
        // becomes "gank_bottom_bot". A lane other than these three adds nothing.
        const bool is_named = std::ranges::find(parts, lane) != parts.end();
        if (one_of(lane, {"top", "mid", "bot"}) && !is_named) state += fmt::format("_{}", lane);
        return state;
    }

    static void name_objective(Json& evidence, std::string_view copy, std::string_view target) {
        // A target counts only with a colon in it. Failing that, the first fitting part of the
        // copy does: "verify.dragon:2.bot" gives "dragon:2". If neither names one, the evidence
        // keeps what it had.
        std::string_view objective = target.contains(':') ? target : "";
        for (const std::string_view part : split(copy, '.'))
            if (objective.empty() && (part.starts_with("dragon:") || part.starts_with("voidgrubs:") ||
                                      part.starts_with("herald:") || part.starts_with("baron:")))
                objective = part;
        if (!objective.empty()) evidence.set("objectiveWindow", Json::object({{"key", objective}}));
    }

    // A chance that is seen again after a pause is another one.
    void name_window(Json& evidence, const std::string& key, std::string_view lane, std::uint64_t game_ms) {
        constexpr std::uint64_t longest_pause_ms = 4499;
        // A window that was recorded with its own id keeps it.
        if (std::as_const(evidence)["jungleGankWindow"]["windowId"].is_text()) return;
        Window& window = windows_.try_emplace(key, Window{game_ms}).first->second;
        // After a sighting at 14,000, one at 18,499 still belongs to the same window and one at
        // 18,500 opens the next. Each sighting moves last_ms, so a window may last far longer than
        // the pause. The first one finds its own time there and keeps number 0.
        if (game_ms > window.last_ms + longest_pause_ms) ++window.number;
        window.last_ms = game_ms;
        evidence.set("jungleGankWindow",
                     Json::object({{"windowId", fmt::format("legacy:{}:{}", key, window.number)}, {"lane", lane}}));
    }

    void mark_narrow_chances(Json& evidence, std::string_view copy) {
        // Looking things up through a const reference can't add members to the evidence.
        const Json& read = evidence;
        if (copy.starts_with("gank_window_pending.") && !copy.ends_with(".weak_wave") &&
            !read.contains("pendingOnlyVetoesLeft")) {
            // The recording doesn't say whether this was so. It is assumed, which can let more
            // calls through than there were, and the flag below passes that on. A mark that is
            // there already is left alone, whatever its value.
            evidence.set("pendingOnlyVetoesLeft", true);
            made_.may_be_too_many = true;
        }
        constexpr const char *decision = "resourceDecision", *package = "jungleResourceDecisionTreePackage",
                             *mark = "objectiveOnlyLaneLeft";
        if (copy.starts_with("objective_resource_verify.") && !read[decision][package].contains(mark)) {
            evidence.member(decision).member(package).set(mark, true);
            made_.may_be_too_many = true;
        }
    }

    struct Window {
        std::uint64_t last_ms = 0, number = 0;
    };
    const std::optional<std::int64_t> game_id_;
    JungleCallState state_;
    std::map<std::string, Window> windows_;  // by copy and lane
    RecordedJungleCalls made_;
};

}

RecordedJungleCalls recorded_jungle_calls(const std::vector<Json>& events, std::string_view game_id) {
    const auto is_call = [](const Json& event) { return text_of(event["schemaVersion"]) == "jungle_call_event_v1"; };
    // A single call event is enough to rule out the replay. Both flags of the result then stay
    // false.
    if (std::ranges::any_of(events, is_call)) {
        RecordedJungleCalls kept;
        for (const Json& event : events)
            if (is_call(event)) add_call(kept.calls, event);
        return kept;
    }
    CallsOfStatuses made(game_id);
    for (const Json& event : events) made.add(event);
    return made.take();
}

Json jungle_call_at(const Json& call, std::uint64_t game_ms, std::uint64_t now_ms) {
    const auto made = call["gameTimeMs"].as_u64();
    // A call from later in the match hasn't been heard yet.
    if (!made || *made > game_ms) return {};
    const std::uint64_t age = game_ms - *made;
    // A call at 60,000 that is asked for at 62,000 with the clock at 5,000,000 is 2,000 old:
    // observed at 4,998,000, expiring at 5,001,000. From 63,000 on it is over. A clock smaller
    // than the age would wrap in the subtraction below.
    if (age >= call_holds_ms || now_ms < age) return {};
    Json heard = call;
    heard.set("observedAtMs", now_ms - age);
    heard.set("expiresAtMs", now_ms - age + call_holds_ms);
    return heard;
}

}
