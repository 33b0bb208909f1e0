/*
 * Condenses a minimap frame and the player's own state into a small fact about a support's
 * situation, and decides when that fact may be sent and whether the answer still fits. An
 * observation is made first and has to be in the shared pilot state before a window can open.
 * Taking a block spends the window and copies the fact into it; when the answer arrives, that copy
 * is compared with the newest observation. Positions and lane values that weren't seen stay null
 * on this whole path, and the comparison relies on telling them from a false or a zero.
 */
#include "coach/advice/support_pilot.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/champion_identity.hpp"
#include "coach/guidance/decision_records.hpp"
#include "services/evidence/minimap_evidence.hpp"

namespace tarnivel::coach {

namespace {

// Health is a share from 0 to 1, while near and cell_size are map units, so near spans two cells.
constexpr double sure = 0.8, healthy = 0.6, near = 1500, cell_size = 750, clear_majority = 3;  // minions
constexpr std::uint64_t fresh_frame_ms = 1'500, fresh_observation_ms = 2'000;

// An entry without a confidence counts as 0 and is never sure.
bool is_sure(const Json& entry) { return entry["confidence"].as_f64().value_or(0) >= sure; }

// The first that says yes or no
std::optional<bool> answer_of(const Json& object, Keys keys) {
    // A false is an answer too and ends the search; only a value that isn't a boolean lets the
    // next spelling speak.
    for (std::string_view key : keys)
        if (const auto answer = object[key].as_bool()) return answer;
    return {};
}

const Json& usable_frame(const Json& observation, std::uint64_t now_ms) {
    static const Json none;
    const auto seen_at = observation["observedAtMs"].as_u64();
    // A frame from the future is refused before the subtraction, which would otherwise wrap around
    // to a huge unsigned age. An age of exactly 1500 ms still passes.
    const bool is_usable = observation["availability"]["usable"].as_bool() == true && seen_at && *seen_at <= now_ms &&
                           now_ms - *seen_at <= fresh_frame_ms;
    return is_usable ? observation : none;
}

// Has three answers. For ORDER, (2000, 2000) is in the base, (3000, 500) is outside, and (2500,
// 2500) gives nothing. Being inside takes both coordinates, being outside only one. Another team
// name gives nothing either.
std::optional<bool> is_in_base(const std::optional<MapPoint>& at, std::string_view team) {
    constexpr double end_of_map = 15'000;
    const auto lies_on_map = [](double value) { return value >= 0 && value <= end_of_map; };
    if (!at || !lies_on_map(at->x) || !lies_on_map(at->y)) return {};
    // Between the two borders he may be on his way.
    if (team == "ORDER") {
        if (at->x <= 2'200 && at->y <= 2'200) return true;
        if (at->x >= 3'000 || at->y >= 3'000) return false;
    } else if (team == "CHAOS") {
        if (at->x >= 12'600 && at->y >= 12'600) return true;
        if (at->x <= 11'800 || at->y <= 11'800) return false;
    }
    return {};
}

// Rounds down before the conversion: a health of 0.47 in tenths gives 4, not 5.
std::int64_t in_steps(double value, double steps) { return rounded_i64(std::floor(value * steps)); }

// The point (7400, 1600) falls into cell [9, 2]. An unknown position stays null, so that it can't
// be mistaken for the corner cell [0, 0].
Json cell_of(const std::optional<MapPoint>& at) {
    if (!at) return {};
    return Json::array({in_steps(at->x, 1 / cell_size), in_steps(at->y, 1 / cell_size)});
}

// The bottom carry, as far as he is seen
struct Carry {
    std::optional<double> health;
    std::optional<bool> is_dead;
    std::optional<MapPoint> at;
};

// The texts are views into the lane's document, so the frame has to outlive this object.
struct BotLane {
    double confidence = 0;
    std::optional<std::string_view> wave, pressure;
    std::optional<bool> return_is_ready, target_is_ready, carry_is_safe;
    std::optional<std::int64_t> ally_minions, enemy_minions;
    std::optional<double> progress;

    explicit BotLane(const Json& lane)
        : wave((lane.contains("wave_state") ? lane["wave_state"] : lane["waveState"]).as_text()),
          pressure(lane["pressure_state"].as_text()),
          return_is_ready(answer_of(lane, {"returnTimerReady", "return_timer_ready", "canReturnToLane"})),
          target_is_ready(answer_of(lane, {"roamTargetReady", "roam_target_ready", "targetValueReady"})),
          carry_is_safe(answer_of(lane, {"adcSafe", "adc_safe"})),
          ally_minions(lane["ally_minions"].as_i64()),
          enemy_minions(lane["enemy_minions"].as_i64()),
          progress(lane["avg_progress"].as_f64()) {
        // Without a stated confidence it stays 0. The lane is then unreliable, and neither
        // may_leave nor comparison_revision gives a result.
        const Json* told = first_member(lane, {"minion_count_confidence", "confidence"});
        if (told) confidence = told->as_f64().value_or(0);
    }
    bool is_reliable() const { return confidence >= sure; }
};

// Keeps a reference into the frame and copies nothing, so it mustn't outlive the frame it was made
// from.
class MapReader {
public:
    explicit MapReader(const Json& frame)
        : positions_(frame.contains("minimap_positions") ? frame["minimap_positions"]
                                                         : frame["map_position_evidence"]["positions"]) {}

    std::optional<MapPoint> own_position(std::string_view champion) const {
        const std::string key = normalize_champion_name_key(champion);
        // An empty key would equal that of an entry whose name normalizes to nothing, and a
        // stranger's position would be taken for the player's.
        if (key.empty()) return {};
        for (const Json& entry : positions_.items()) {
            if (entry["team"].as_text() != "ally") continue;
            const auto name = first_nonempty_text(entry, {"champion", "champion_name", "championName", "champion_key",
                                                          "championKey", "class_name", "className"});
            if (normalize_champion_name_key(name) != key) continue;
            return is_sure(entry) ? evidence::entry_game_coord(entry)
                                  : std::nullopt;  // another of that name is no better
        }
        return {};
    }

    // Health and death come from the champion state, the position from the map, so he may be known
    // to live without being seen anywhere. Unlike own_position, this skips an unsure entry and
    // goes on to the next one of his name.
    Carry carry(const Json& told) const {
        if (!is_sure(told)) return {};
        Carry carry{.health = told["healthPct"].as_f64(), .is_dead = told["dead"].as_bool(), .at = {}};
        const std::string key =
            normalize_champion_name_key(json_first_string(told, {"champion", "championKey", "championName"}));
        const auto names_him = [&](const Json& entry) {
            return std::ranges::any_of(
                Keys{"champion", "champion_key", "championKey", "championName", "class_name"},
                [&](std::string_view name) { return normalize_champion_name_key(text_of(entry[name])) == key; });
        };
        if (key.empty()) return carry;
        for (const Json& entry : positions_.items())
            if (entry["team"].as_text() == "ally" && is_sure(entry) && names_him(entry)) {
                carry.at = evidence::entry_game_coord(entry);
                break;
            }
        return carry;
    }

    // A false means only that no enemy was surely seen within 1500 units. It says nothing about
    // those hidden from the map.
    bool has_enemy_near(MapPoint own) const {
        return std::ranges::any_of(positions_.items(), [&](const Json& entry) {
            const auto at = evidence::entry_game_coord(entry);
            return entry["team"].as_text() == "enemy" && is_sure(entry) && at && distance(*at, own) < near;
        });
    }

private:
    const Json& positions_;
};

// Nothing while something that it depends on isn't known
std::optional<bool> may_leave(const BotLane& lane, const Carry& carry, const std::optional<MapPoint>& own,
                              const std::optional<bool>& in_base) {
    if (!own || !carry.at || !carry.health || !carry.is_dead || !lane.wave || !lane.return_is_ready ||
        !lane.target_is_ready || !lane.carry_is_safe || !lane.is_reliable())
        return {};
    // An unknown in_base isn't caught above. It compares unequal to false, so between the borders
    // of the base the answer is no rather than nothing. A health of exactly 0.6 is still enough.
    return *carry.health >= healthy && !*carry.is_dead && *lane.carry_is_safe && *lane.return_is_ready &&
           *lane.target_is_ready && one_of(*lane.wave, {"bouncing_back", "crashed"}) && in_base == false;
}

// Beyond three minions the lead no longer counts: 8 against 2 gives 3, the same as 5 against 2.
double majority(double allies, double enemies) { return std::clamp(allies - enemies, -clear_majority, clear_majority); }

// In coarse steps, so that it stays the same while nothing of weight changes
std::optional<std::string> comparison_revision(const BotLane& lane, const Carry& carry,
                                               const std::optional<MapPoint>& own) {
    if (!own || !carry.at || !carry.health || !carry.is_dead || !lane.ally_minions || !lane.enemy_minions ||
        !lane.progress || !lane.pressure || !lane.is_reliable())
        return {};
    const auto cell = [](MapPoint at) {
        return Json::array({std::floor(at.x / cell_size), std::floor(at.y / cell_size)});
    };
    // Health and progress go in by quarters: 0.70 and 0.62 both become 2, while 0.76 becomes 3 and
    // changes the revision. A small step across such a border, or from one cell into the next,
    // changes it as well.
    return support_pilot_revision(
        Json::array(
            {cell(*own), cell(*carry.at), std::floor(*carry.health * 4), *carry.is_dead,
             rounded_i64(majority(static_cast<double>(*lane.ally_minions), static_cast<double>(*lane.enemy_minions))),
             std::floor(*lane.progress * 4), *lane.pressure})
            .to_text());
}

// Whether the backend would still answer the same. Every second minions die and everybody walks, so that facts are
// never alike when an answer comes: what counts is who lives and is there, and where the lane stands, roughly. What
// isn't seen for a moment hasn't changed, but nobody is advised who may have an enemy beside him.
bool is_same_situation(const Json& then, const Json& now) {
    // These have to be equal, unless one of the two sides is null.
    constexpr const char* exact[] = {"/binding",          "/team",
                                     "/self/dead",        "/self/level",
                                     "/self/inBase",      "/adc/dead",
                                     "/adc/safeToLeave",  "/lane/returnReady",
                                     "/lane/targetReady", "/lane/leaveWindow"};
    // The number is the largest step that still passes. A health bar may go from 9 to 7 but not to
    // 6, and six cells are 4500 map units along one axis.
    constexpr std::pair<const char*, double> rough[] = {
        {"/self/healthBar", 2},                                    // tenths
        {"/adc/healthBar", 2},       {"/self/positionCell/0", 6},  // further than anybody walks in ten seconds
        {"/self/positionCell/1", 6}, {"/adc/positionCell/0", 6},  {"/adc/positionCell/1", 6}, {"/lane/progress", 0.3},
    };
    const auto is_alike = [&](const char* place) {
        const Json &before = then.at_pointer(place), &after = now.at_pointer(place);
        return before.is_null() || after.is_null() || before == after;
    };
    const auto is_near = [&](const auto& step) {
        const auto before = then.at_pointer(step.first).as_f64(), after = now.at_pointer(step.first).as_f64();
        return !before || !after || std::abs(*before - *after) <= step.second;
    };
    const auto majority_of = [](const Json& fact) -> std::optional<double> {
        const auto allies = fact["lane"]["allyMinions"].as_f64(), enemies = fact["lane"]["enemyMinions"].as_f64();
        return allies && enemies ? std::optional(majority(*allies, *enemies)) : std::nullopt;
    };
    const auto before = majority_of(then), after = majority_of(now);
    // Only the newer fact is asked about enemies, and a null there fails, so losing sight of the
    // player's own position is enough to refuse. A minion lead going from +1 to -1 passes, from +2
    // to -1 it doesn't. From +8 to +3 nothing changes, since both are clamped to 3.
    return now["combat"]["nearbyEnemy"] == false && std::ranges::all_of(exact, is_alike) &&
           std::ranges::all_of(rough, is_near) && (!before || !after || std::abs(*before - *after) < clear_majority);
}

}

SupportPilotObservation observe_support_pilot(const SupportPilotInputs& inputs) {
    // Map, lane and carry are all read from this one frame, so they describe the same moment. If
    // it is too old, they are all unknown together.
    const Json& frame = usable_frame(inputs.observation, inputs.now_ms);
    const MapReader map(frame);
    const BotLane lane(frame["lanePressure"]["bot"]);
    const Carry carry = map.carry(frame["champion_state"]["ally"]["ADC"]);
    const auto own = map.own_position(inputs.champion);

    SupportPilotObservation seen{.window_key = inputs.window_key, .game_time = inputs.game_time, .fact = {}};
    // Missing values are taken at their worst here: no health, and dead unless the input clearly
    // says otherwise.
    seen.own_health = inputs.self["healthPct"].as_f64().value_or(0);
    seen.is_dead = inputs.self["dead"].as_bool() != false;
    seen.enemy_is_near = own && map.has_enemy_near(*own);
    seen.in_base = is_in_base(own, inputs.team);
    // Needs in_base from the line before, so the two can't change places.
    seen.may_leave_lane = may_leave(lane, carry, own, seen.in_base);
    seen.comparison_revision = comparison_revision(lane, carry, own);
    // is_same_situation finds these members by their paths. If one is renamed here alone, its path
    // leads to null, which passes as unchanged, and that check is silently lost. Enemies are null
    // rather than false while the own position is unknown.
    seen.fact =
        Json::object({{"self", Json::object({{"healthBar", in_steps(seen.own_health, 10)},
                                             {"dead", seen.is_dead},
                                             {"level", inputs.self["level"]},
                                             {"positionCell", cell_of(own)},
                                             {"inBase", seen.in_base}})},
                      {"adc", Json::object({{"healthBar", carry.health ? Json(in_steps(*carry.health, 10)) : Json()},
                                            {"dead", carry.is_dead},
                                            {"safeToLeave", lane.carry_is_safe},
                                            {"positionCell", cell_of(carry.at)}})},
                      {"lane", Json::object({{"wave", lane.wave},
                                             {"reliable", lane.is_reliable()},
                                             {"returnReady", lane.return_is_ready},
                                             {"targetReady", lane.target_is_ready},
                                             {"leaveWindow", seen.may_leave_lane},
                                             {"comparisonWindowObserved", seen.comparison_revision.has_value()},
                                             {"allyMinions", lane.ally_minions},
                                             {"enemyMinions", lane.enemy_minions},
                                             {"progress", lane.progress},
                                             {"pressureState", lane.pressure}})},
                      {"combat", Json::object({{"nearbyEnemy", own ? Json(seen.enemy_is_near) : Json()}})}});
    return seen;
}

std::string support_pilot_revision(std::string document) {
    // The extra byte is part of what is hashed, so leaving it out would change the revisions.
    // Leading zeros are kept, which makes the result 16 digits long.
    return fmt::format("{:016x}", siphash_1_3(document += '\xff'));
}

Json support_departure_record(const std::optional<double>& entered_at, double departed_at) {
    // Without a known time of entry there is no departure to tell of, and the null makes
    // take_support_pilot_block refuse that strategy.
    if (!entered_at) return {};
    return Json::object({{"source", "ostrel_position"},
                         {"enteredAtGameTime", *entered_at},
                         {"departedAtGameTime", departed_at},
                         {"stableDurationMs", 3000},
                         {"enteredInBase", true},
                         {"departedInBase", false}});
}

Json compact_task_records(const Json& tasks_by_id) {
    Json records = Json::array();
    for (const auto& [id, task] : tasks_by_id.members()) {
        // The reference points into the array and is used up before the next push, which may move
        // the records.
        Json& record = records.push(Json::object({{"id", id}}));
        for (const char* key : {"status", "goalText", "compactLine", "resourceMode"}) record.set(key, task[key]);
    }
    return records;
}

// Isn't a pure question: it also forgets the times that no longer count, which is why it needs a
// state it may change.
bool support_pilot_window_open(SupportPilotState& pilot, std::uint64_t now_ms) {
    constexpr std::uint64_t counted_ms = 300'000, pause_ms = 90'000;
    constexpr std::size_t most_shown = 2;
    std::vector<std::uint64_t>& shown = pilot.shown_at_ms;
    // Erases up to the first time that still counts, so the times have to be in ascending order.
    shown.erase(shown.begin(),
                std::ranges::find_if(shown, [&](std::uint64_t at) { return !has_passed(at, now_ms, counted_ms); }));

    if (now_ms >= pilot.enabled_until_ms || pause_lasts(pilot.hold_until_ms, now_ms, quiet_after_fight_ms) ||
        !pilot.observation)
        return false;
    // An unknown answer closes the window just as an enemy does.
    if (pilot.observation->fact["combat"]["nearbyEnemy"].as_bool() != false) return false;
    if (ms_since(pilot.observed_at_ms, now_ms) > fresh_observation_ms) return false;
    // At most two within five minutes, 90 seconds apart. With tips shown at 10 s and 110 s the
    // window is closed at 200 s, and open again at 311 s, when the first is forgotten.
    return shown.empty() || (shown.size() < most_shown && has_passed(shown.back(), now_ms, pause_ms));
}

std::optional<Json> take_support_pilot_block(SupportPilotState& pilot, std::string_view strategy,
                                             std::string_view window_id, std::uint64_t now_ms) {
    // Has to come before the id is spent, so that a closed window leaves it for a later try.
    if (!support_pilot_window_open(pilot, now_ms)) return {};
    // Checks and marks in one step, so an id that is still remembered gives no second block.
    if (!pilot.spent_windows.emplace(window_id).second) return {};
    std::erase_if(pilot.pending_events, [&](const SupportPilotEvent& event) { return event.kind == strategy; });

    // The open window has already shown that there is an observation, so the block holds a value.
    auto block = build_support_pilot_block(pilot, window_id);
    if (strategy == "leave_lane_strategy" && !pilot.revision_change.is_null())
        block->set("comparisonTransition", pilot.revision_change);
    if (strategy == "base_departure_strategy") {
        if (pilot.departure.is_null()) return {};
        block->set("baseTransition", pilot.departure);
    }
    return block;
}

// Checks no window and changes no state. The version moves on with the game time while the
// fingerprint may stay: seen at 612.3, the block expires at 622.3.
std::optional<Json> build_support_pilot_block(const SupportPilotState& pilot, std::string_view window_id) {
    constexpr double holds_sec = 10;
    if (!pilot.observation) return {};
    const SupportPilotObservation& seen = *pilot.observation;
    return Json::object({{"schemaVersion", "support_live_decision_v1"},
                         {"capability", "support_decision_pilot_v1"},
                         {"gameId", seen.window_key},
                         {"windowId", window_id},
                         {"evidenceVersion", fmt::format("{}:{:.1f}", pilot.dependency_fingerprint, seen.game_time)},
                         {"dependencyFingerprint", pilot.dependency_fingerprint},
                         {"observedAtGameTime", seen.game_time},
                         {"expiresAtGameTime", seen.game_time + holds_sec},
                         {"fact", seen.fact}});
}

// An event lasts ten seconds. One about leaving the lane goes sooner, unless leaving is still
// possible or the revision holds; either one is enough to keep it.
void prune_support_pilot_events(std::vector<SupportPilotEvent>& events, std::uint64_t now_ms, bool may_leave_lane,
                                bool revision_holds) {
    constexpr std::uint64_t remembered_ms = 10'000;
    std::erase_if(events, [&](const SupportPilotEvent& event) {
        return ms_since(event.at_ms, now_ms) > remembered_ms ||
               (event.kind == "leave_lane_strategy" && !may_leave_lane && !revision_holds);
    });
}

// The pilot must still be enabled, not on hold and freshly observed at the time of the answer, not
// just at the request. A fight or a lost frame in between therefore discards it.
bool accept_support_pilot_response(const SupportPilotState& pilot, const Json& block, const Json& decision,
                                   std::uint64_t requested_at_ms, std::uint64_t now_ms) {
    constexpr std::uint64_t answered_within_ms = 9'999;
    if (!pilot.observation || ms_since(requested_at_ms, now_ms) > answered_within_ms ||
        now_ms >= pilot.enabled_until_ms || ms_since(pilot.observed_at_ms, now_ms) > fresh_observation_ms ||
        pause_lasts(pilot.hold_until_ms, now_ms, quiet_after_fight_ms))
        return false;
    if (block["gameId"].as_text() != pilot.observation->window_key ||
        !is_same_situation(block["fact"], pilot.observation->fact) ||
        !agree_on(block, decision, {"accountKey", "gameId", "windowId", "dependencyFingerprint"}))
        return false;
    // The answer has to outlast the newest observation but not the block. With a block until 622.3
    // and the game seen at 618, an expiry of 620 passes, while 617 and 625 don't.
    const auto expires = decision["expiresAtGameTime"].as_f64();
    return expires && *expires > pilot.observation->game_time &&
           *expires <= block["expiresAtGameTime"].as_f64().value_or(0);
}

// A key that both lack counts as agreement, a key that only one has doesn't. A block without an
// "accountKey" thus refuses a decision that names one.
bool agree_on(const Json& a, const Json& b, Keys keys) {
    return std::ranges::all_of(keys, [&](std::string_view key) {
        const Json *one = a.find(key), *other = b.find(key);
        return one && other ? json_values_equivalent(*one, *other) : !one && !other;
    });
}

// Gives the time of the last observation, which may lie a little behind the running game.
std::optional<std::uint64_t> support_pilot_delivery_game_time_ms(const SupportPilotState& pilot) {
    if (!pilot.observation) return {};
    return game_time_ms(pilot.observation->game_time);
}

// Only the type is checked, so an empty text counts as well.
bool has_pilot_record_id(const Json& decision) { return decision["recordId"].is_text(); }

}
