#include "coach/lanes/return_runtime.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/champion_identity.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_lookup.hpp"
#include "coach/lanes/return_tracker.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view lanes[] = {"top", "mid", "bot"};
constexpr std::size_t most_timers = 5;
constexpr std::uint64_t display_lasts_ms = 3000;

// The opponents that are followed in one lane, with the role of each
struct Followed {
    std::vector<LaneRespawnFacts> facts;
    std::vector<MatchRole> roles;

    void add(const LanePlayer& enemy, LaneRespawnFacts known) {
        facts.push_back(std::move(known));
        roles.push_back(enemy.role);
    }
    std::string_view role_of(std::string_view champion) const {
        const auto found = std::ranges::find(facts, champion, &LaneRespawnFacts::champion);
        return found == facts.end() ? "" : match_role_label(roles[static_cast<std::size_t>(found - facts.begin())]);
    }
};

std::string return_event_key(std::string_view lane, std::string_view champion, std::uint64_t deaths) {
    return fmt::format("lane-return:{}:{}:{}", lane, champion, deaths);
}

class ReturnPass {
public:
    ReturnPass(LaneOpportunityState& state, const TickView& tick, double game_time)
        : state_(state), tick_(tick), moment_{tick.snapshot, game_time, tick.now_ms} {}

    std::vector<Json> follow_own_lane(std::string_view lane, const Followed& enemies) {
        forget_announced(enemies);
        std::vector<Json> decisions;
        for (const ReturnEvent& event : update_return_tracker(state_.own_lane, lane, enemies.facts, moment_)) {
            const Json& decision = decisions.emplace_back(decide(event, lane, enemies.role_of(event.champion)));
            state_.announced.insert_or_assign(std::string(text_of(decision["eventKey"])), decision);
        }
        add_timers(state_.own_lane, lane, enemies);
        show_timers(!state_.own_lane.closed);
        return decisions;
    }

    void follow_all_lanes(const std::vector<LanePlayer>& enemies) {
        bool follows_anybody = false;
        for (std::size_t i = 0; i < std::size(lanes); ++i) {
            const Followed followed = sure_enemies(enemies, lanes[i]);
            if (followed.facts.empty()) {
                clear_return_tracker(state_.all_lanes[i]);
                continue;
            }
            follows_anybody = true;
            update_return_tracker(state_.all_lanes[i], lanes[i], followed.facts, moment_);
            add_timers(state_.all_lanes[i], lanes[i], followed);
        }
        show_timers(follows_anybody);
        state_.announced.clear();
    }

private:
    static Followed sure_enemies(const std::vector<LanePlayer>& enemies, std::string_view lane) {
        Followed followed;
        for (const LanePlayer& enemy : enemies) {
            if (role_lane_word(enemy.role) != lane || std::ranges::count(enemies, enemy.role, &LanePlayer::role) > 1)
                continue;
            LaneRespawnFacts facts = respawn_facts_from_player(*enemy.player);
            if (!facts.champion.empty() && facts.deaths) followed.add(enemy, std::move(facts));
        }
        return followed;
    }

    // What has lapsed, and whoever has died again since
    void forget_announced(const Followed& enemies) {
        std::erase_if(state_.announced, [&](const auto& known) {
            const Json& decision = known.second;
            const bool is_same_death = std::ranges::any_of(enemies.facts, [&](const LaneRespawnFacts& enemy) {
                return enemy.champion == text_of(decision["targetChampion"]) &&
                       enemy.deaths.value_or(0) == decision["deathCount"].as_u64();
            });
            return !is_same_death || decision["expiresAtMs"].as_u64().value_or(0) <= tick_.now_ms;
        });
    }

    Json decide(const ReturnEvent& event, std::string_view lane, std::string_view role) const {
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

    void add_timers(const ReturnTracker& tracker, std::string_view lane, const Followed& enemies) {
        for (const ReturnTimer& timer : active_return_timers(tracker, tick_.now_ms))
            timers_.push_back(Json::object({{"id", return_event_key(lane, timer.champion, timer.deaths)},
                                            {"role", enemies.role_of(timer.champion)},
                                            {"champion", timer.champion},
                                            {"championNames", champion_names(timer.champion)},
                                            {"expiresAtMs", timer.expires_at_ms},
                                            {"observedAtMs", tick_.now_ms},
                                            {"estimated", true},
                                            {"provesEnemyPosition", false}}));
    }

    void show_timers(bool available) {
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

bool has_lanes(const Json& snapshot) {
    const std::string_view mode = text_of(snapshot["gameData"]["gameMode"]);
    return !mode.empty() && !one_of(mode, {"ARAM", "KIWI", "TFT"});
}

// The latest timers but those that have run out since; null when they are too old to tell anything.
Json lane_return_display(const LaneOpportunityState& state, std::uint64_t now_ms) {
    const auto observed = state.timers_display["observedAtMs"].as_u64();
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
    const bool is_jungler = tick.role == MatchRole::jungle;
    const auto lane = role_lane_word(tick.role);
    const auto game_time = snapshot_game_time(tick.snapshot);
    const Json* player = active_player_roster_entry_by(tick.snapshot, tick.client_context);
    std::vector<LanePlayer> enemies;
    if ((lane || is_jungler) && game_time && player && has_lanes(tick.snapshot))
        enemies = assigned_players(tick.snapshot, text_of((*player)["team"]), tick.client_context);
    // A jungler is told of other people's lanes, so nothing about them may be a guess.
    std::erase_if(enemies, [&](const LanePlayer& each) { return each.is_ally || (is_jungler && each.is_drafted); });

    Followed opponents;
    if (lane)
        for (const LanePlayer& enemy : enemies)
            if (role_lane_word(enemy.role) == lane) opponents.add(enemy, respawn_facts_from_player(*enemy.player));
    if (is_jungler ? enemies.empty() : opponents.facts.empty()) {
        clear_lane_return_state(state);
        return {};
    }

    if (state.match_key != match_key) begin_lane_match(state, std::string(match_key));
    ReturnPass pass(state, tick, *game_time);
    if (lane) return pass.follow_own_lane(*lane, opponents);
    pass.follow_all_lanes(enemies);
    return {};
}

void clear_lane_return_state(LaneOpportunityState& state) {
    clear_return_tracker(state.own_lane);
    for (ReturnTracker& tracker : state.all_lanes) clear_return_tracker(tracker);
    state.announced.clear();
    state.timers_display = {};
}

bool lane_return_event(const LaneOpportunityState& state, const Json& decision, std::uint64_t now_ms) {
    const auto observed = decision["observedAtMs"].as_u64(), expires = decision["expiresAtMs"].as_u64();
    const auto known = state.announced.find(text_of(decision["eventKey"]));
    return observed && *observed <= now_ms && expires && *expires > now_ms && known != state.announced.end() &&
           json_values_equivalent(known->second, decision);
}

Json lane_return_timers(const LaneOpportunityState& state, std::string_view game_key, std::uint64_t now_ms,
                        bool has_timers) {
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
