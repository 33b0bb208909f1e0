/*
 * Turns the trackers' returns into decisions that can be spoken and timers that can be shown.
 * run_lane_return_runtime clears the state if nobody can be followed, begins anew when the match
 * key changes, and then runs one ReturnPass, either over the player's own lane or over all three.
 * The pass leaves two things in the shared state: the announced decisions, with which
 * lane_return_event compares, and the timers document, which lane_return_timers filters by the
 * time it is given.
 */
#include "coach/lanes/return_runtime.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/champion_identity.hpp"
#include "base/game/lane_roles.hpp"
#include "coach/lanes/return_tracker.hpp"

namespace tarnivel::coach {

namespace {

// The index is shared with state.all_lanes, so the order here decides which tracker belongs to
// which lane.
constexpr std::string_view lanes[] = {"top", "mid", "bot"};
constexpr std::size_t most_timers = 5;
constexpr std::uint64_t display_lasts_ms = 3000;

using Enemies = std::vector<const LivePlayer*>;  // of one lane

std::string_view role_of(std::string_view champion, const Enemies& enemies) {
    const auto found = std::ranges::find(enemies, champion, &LivePlayer::champion);
    return found == enemies.end() ? "" : match_role_label((*found)->role);
}

Enemies enemies_in(const LiveMatch& match, std::string_view lane) {
    Enemies found;
    for (const LivePlayer& enemy : match.enemies())
        if (role_lane_word(enemy.role) == lane) found.push_back(&enemy);
    return found;
}

// The death count makes each death an event of its own: after a third death the key ends in 3,
// after the next one in 4. Decisions and timers use the same key, so the two can be matched.
std::string return_event_key(std::string_view lane, std::string_view champion, std::uint64_t deaths) {
    return fmt::format("lane-return:{}:{}:{}", lane, champion, deaths);
}

// The work of one tick. show_timers moves the collected timers out, so a pass is good for one of
// the two follow methods, once. It holds references to the state and the tick and must not outlive
// them.
class ReturnPass {
public:
    ReturnPass(LaneOpportunityState& state, const TickView& tick, double game_time)
        : state_(state), tick_(tick), moment_{tick.match, game_time, tick.now_ms} {}

    std::vector<Json> follow_own_lane(std::string_view lane, const Enemies& enemies) {
        forget_announced(enemies);
        std::vector<Json> decisions;
        for (const ReturnEvent& event : update_return_tracker(state_.own_lane, lane, enemies, moment_)) {
            const Json& decision = decisions.emplace_back(decide(event, lane, role_of(event.champion, enemies)));
            state_.announced.insert_or_assign(std::string(text_of(decision["eventKey"])), decision);
        }
        add_timers(state_.own_lane, lane, enemies);
        show_timers(!state_.own_lane.closed);
        return decisions;
    }

    void follow_all_lanes() {
        bool follows_anybody = false;
        for (std::size_t i = 0; i < std::size(lanes); ++i) {
            const Enemies followed = sure_enemies(lanes[i]);
            if (followed.empty()) {
                clear_return_tracker(state_.all_lanes[i]);
                continue;
            }
            follows_anybody = true;
            // The due returns are not used here: a jungler gets timers but no decisions, and
            // whatever was announced is cleared below.
            update_return_tracker(state_.all_lanes[i], lanes[i], followed, moment_);
            add_timers(state_.all_lanes[i], lanes[i], followed);
        }
        show_timers(follows_anybody);
        state_.announced.clear();
    }

private:
    // A jungler is told of other people's lanes, so nothing about them may be a guess.
    Enemies sure_enemies(std::string_view lane) const {
        Enemies followed = enemies_in(tick_.match, lane);
        std::erase_if(followed, [&](const LivePlayer* enemy) {
            // Roles that come from the draft don't count. Comparing addresses with enemy_in leaves
            // out an enemy whose role the match gives to somebody else, and without a death count
            // the tracker would take him for one with no deaths.
            return enemy->role_source == RoleSource::draft || tick_.match.enemy_in(enemy->role) != enemy ||
                   enemy->champion.empty() || !enemy->scores.deaths;
        });
        return followed;
    }

    // What has lapsed, and whoever has died again since
    void forget_announced(const Enemies& enemies) {
        std::erase_if(state_.announced, [&](const auto& known) {
            const Json& decision = known.second;
            // An announcement made at 3 deaths goes once the enemy has 4, or once he is no longer
            // among the enemies of this lane.
            const bool is_same_death = std::ranges::any_of(enemies, [&](const LivePlayer* enemy) {
                return enemy->champion == text_of(decision["targetChampion"]) &&
                       enemy->scores.deaths.value_or(0) == decision["deathCount"].as_u64();
            });
            return !is_same_death || decision["expiresAtMs"].as_u64().value_or(0) <= tick_.now_ms;
        });
    }

    Json decide(const ReturnEvent& event, std::string_view lane, std::string_view role) const {
        // With the arrival at 600 and the game time at 588.5 there are 11.5 seconds left, so the
        // decision expires 11500 ms after the tick.
        const double left = std::clamp(event.arrives_at - event.game_time, 0.0, return_lead_seconds);
        const std::uint64_t expires = tick_.now_ms + static_cast<std::uint64_t>(left * 1000);
        return Json::object({{"schemaVersion", "lane_return_decision_v1"},
                             {"gameId", tick_.game_key},
                             {"role", match_role_label(tick_.role)},
                             {"eventKey", return_event_key(lane, event.champion, event.deaths)},
                             {"targetChampion", event.champion},
                             {"targetRole", role},
                             {"deathCount", event.deaths},
                             {"arrivalAtGameTime", event.arrives_at},
                             {"observedGameTime", event.game_time},
                             {"observedAtMs", event.observed_at_ms},
                             {"expiresAtMs", expires},
                             {"startBeforeMs", expires},
                             {"walkingSeconds", return_walk_seconds(lane)}});
    }

    void add_timers(const ReturnTracker& tracker, std::string_view lane, const Enemies& enemies) {
        for (const ReturnTimer& timer : active_return_timers(tracker, tick_.now_ms))
            timers_.push_back(Json::object({{"id", return_event_key(lane, timer.champion, timer.deaths)},
                                            {"role", role_of(timer.champion, enemies)},
                                            {"champion", timer.champion},
                                            {"championNames", champion_names(timer.champion)},
                                            {"expiresAtMs", timer.expires_at_ms},
                                            {"observedAtMs", tick_.now_ms},
                                            {"estimated", true},
                                            {"provesEnemyPosition", false}}));
    }

    void show_timers(bool available) {
        // The cut after the sort keeps the five that end soonest; the id settles ties, so timers
        // with equal times don't change places between ticks. The document can be available with
        // an empty list: opponents are followed, but no timer is running.
        std::ranges::stable_sort(timers_, {}, [](const Json& timer) {
            return std::pair(timer["expiresAtMs"].as_u64(), timer["id"].as_text());
        });
        if (timers_.size() > most_timers) timers_.resize(most_timers);
        state_.timers_display = Json::object({{"schemaVersion", "coach_lane_return_timers_v1"},
                                              {"gameId", tick_.game_key},
                                              {"available", available},
                                              {"observedAtMs", tick_.now_ms},
                                              {"timers", std::move(timers_)}});
    }

    LaneOpportunityState& state_;
    const TickView& tick_;
    const LaneMoment moment_;
    std::vector<Json> timers_;
};

// An unknown mode means no lanes, while an unknown map passes for the rift.
bool has_lanes(const LiveMatch& match) {
    return match.mode && match.mode != GameMode::aram && match.map.value_or(GameMap::rift) == GameMap::rift;
}

// The latest timers but those that have run out since; null when they are too old to tell anything.
Json lane_return_display(const LaneOpportunityState& state, std::uint64_t now_ms) {
    const auto observed = state.timers_display["observedAtMs"].as_u64();
    // The check for a later observation comes before the subtraction, which would wrap around in
    // unsigned numbers. A document is still used at an age of exactly 3000 ms.
    if (!observed || *observed > now_ms || now_ms - *observed > display_lasts_ms) return {};
    Json display = state.timers_display;
    Json::Items timers = display.member("timers").take_items();
    std::erase_if(timers, [&](const Json& timer) { return timer["expiresAtMs"].as_u64().value_or(0) <= now_ms; });
    display.set("timers", std::move(timers));
    return display;
}

}

std::vector<Json> run_lane_return_runtime(LaneOpportunityState& state, const TickView& tick,
                                          std::string_view match_key) {
    const auto lane = role_lane_word(tick.role);
    const LiveMatch& match = tick.match;
    const bool is_followed = match.game_time && match.me() && has_lanes(match);
    const Enemies opponents = is_followed && lane ? enemies_in(match, *lane) : Enemies();
    // A jungler goes on even with an empty list. Any other role without a lane has no opponents
    // and ends here, so a missing lane further down means a jungler.
    if (!is_followed || (tick.role != MatchRole::jungle && opponents.empty())) {
        clear_lane_return_state(state);
        return {};
    }

    if (state.match_key != match_key) begin_lane_match(state, std::string(match_key));
    ReturnPass pass(state, tick, *match.game_time);
    if (lane) return pass.follow_own_lane(*lane, opponents);
    pass.follow_all_lanes();
    return {};
}

// The match key and the champions in the trackers stay. When the same lane goes on with the same
// opponents, a death that was announced before the clearing isn't announced again, though
// lane_return_event now refuses the old decision.
void clear_lane_return_state(LaneOpportunityState& state) {
    clear_return_tracker(state.own_lane);
    for (ReturnTracker& tracker : state.all_lanes) clear_return_tracker(tracker);
    state.announced.clear();
    state.timers_display = {};
}

bool lane_return_event(const LaneOpportunityState& state, const Json& decision, std::uint64_t now_ms) {
    const auto observed = decision["observedAtMs"].as_u64(), expires = decision["expiresAtMs"].as_u64();
    const auto known = state.announced.find(text_of(decision["eventKey"]));
    // A decision that expires at this very moment is too late, and one that isn't equivalent to
    // the copy kept by follow_own_lane is refused.
    return observed && *observed <= now_ms && expires && *expires > now_ms && known != state.announced.end() &&
           json_values_equivalent(known->second, decision);
}

Json lane_return_timers(const LaneOpportunityState& state, std::string_view game_key, std::uint64_t now_ms,
                        bool has_timers) {
    // Timers recorded under another game id are passed over, and the caller gets a document of the
    // same shape with an empty list.
    if (has_timers)
        if (Json timers = lane_return_display(state, now_ms); text_of(std::as_const(timers)["gameId"]) == game_key)
            return timers;
    return Json::object({{"schemaVersion", "coach_lane_return_timers_v1"},
                         {"gameId", game_key},
                         {"available", false},
                         {"observedAtMs", now_ms},
                         {"timers", Json::array()}});
}

}
