/*
 * Estimates the player's chance of winning a live match with an embedded model. Player stats and
 * replayed events become features that compare ORDER with CHAOS, and the numbers stay on ORDER's
 * side until chances_of_player() turns them to the player's. The gold difference is evaluated
 * first and fed back as a feature. A player value that isn't known leaves its feature out instead
 * of passing for zero, and the sample names the gaps that concern the model. MatchStateValueState
 * carries purchases and the clock from one call to the next.
 */
#include "coach/facts/match_state_value.hpp"
#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <set>
#include "base/game/great_monsters.hpp"
#include "base/game/live_snapshot.hpp"
#include "coach/facts/objective_buffs.hpp"
#include "coach/facts/value_model.hpp"

namespace tarnivel::coach {

namespace {

using great_monsters::dragons_for_soul;

std::optional<double> number(std::optional<std::uint64_t> count) {
    return count ? std::optional(static_cast<double>(*count)) : std::nullopt;
}

// ORDER is 0 and CHAOS is 1. An unknown team would also land on 0, so it has to be ruled out
// before, as fault_of() does for the players and taken_by() for the buildings.
std::size_t index_of(Team team) { return team == Team::chaos; }

// ORDER's and CHAOS's part of something
struct OfTeams {
    std::array<double, 2> part{};
    bool is_complete = true;

    // A missing value adds nothing but spoils is_complete for good, so that a lead with a gap in
    // it can be told from a whole one.
    void add(std::size_t team, std::optional<double> value) {
        is_complete &= value.has_value();
        part[team] += value.value_or(0);
    }
    double lead() const { return part[0] - part[1]; }
};

// Refusals share the schema of the results, with a reason in place of the numbers.
Json unusable(std::string_view reason) {
    return Json::object({{"schemaVersion", "match_state_value_sample_v1"}, {"usable", false}, {"reason", reason}});
}

// Why the players aren't those of a whole match; empty when they are
std::string_view fault_of(const LiveMatch& match) {
    if (match.players.empty()) return "roster_missing";
    if (match.players.size() != 2 * team_size) return "roster_not_ten";
    if (std::ranges::count(match.players, Team::unknown, &LivePlayer::team) > 0) return "team_unknown";
    const auto of_order = static_cast<std::size_t>(std::ranges::count(match.players, Team::order, &LivePlayer::team));
    return of_order == team_size ? "" : "team_size_invalid";
}

struct ItemsLook {
    std::optional<double> worth, since_purchase;
};

// The teams must be known by now, and player.place must be the position in match.players, because
// follow_purchases() fills items in that order.
void add_players(const ValueModel& model, const LiveMatch& match, std::span<const ItemsLook> items,
                 ValueFeatures& features) {
    OfTeams kills, levels, ultimates, alive, waiting, item_value, since_purchase, farm, takedowns, strength, scaling;
    for (const LivePlayer& player : match.players) {
        const std::size_t team = index_of(player.team);
        const auto level = number(player.level), killed = number(player.scores.kills);
        kills.add(team, killed);
        levels.add(team, level);
        // An unknown level counts as no ultimate, which leaves this sum complete all the same;
        // hence the check of levels before ult_count_diff is set.
        ultimates.add(team, level.value_or(0) >= 6);
        alive.add(team, player.dead ? std::optional<double>(!*player.dead) : std::nullopt);
        waiting.add(team, player.respawns_in);
        item_value.add(team, items[player.place].worth);
        since_purchase.add(team, items[player.place].since_purchase);
        farm.add(team, number(player.scores.creeps));
        const auto assists = number(player.scores.assists);
        // An assist is worth half a kill: 4 kills and 6 assists make 7.
        takedowns.add(team, killed && assists ? std::optional(*killed + *assists / 2) : std::nullopt);
        strength.add(team, model.champion_value("champion_strength", player.champion));
        scaling.add(team, model.champion_value("champion_scaling", player.champion));
    }
    // One player's missing value leaves the feature out. The factor scales the lead and may turn
    // it round: if ORDER waits 30 s in all and CHAOS 10 s, -1/10 makes it -2.
    const auto set = [&](const char* feature, const OfTeams& of, double factor) {
        if (of.is_complete) features[feature] = of.lead() * factor;
    };
    set("kill_diff", kills, 1);
    set("level_diff", levels, 1.0 / 5);
    if (levels.is_complete) set("ult_count_diff", ultimates, 1);
    set("alive_diff", alive, 1);
    set("respawn_wait_diff", waiting, -1.0 / 10);
    set("item_value_diff", item_value, 1);
    set("cs10_gold_diff", farm, 20);
    set("ka_gold_diff", takedowns, 300);
    set("level_gold_diff", levels, 250);
    set("since_buy_secs_diff", since_purchase, 1.0 / 60);
    set("champion_strength_diff", strength, 1);
    set("champion_scaling_diff", scaling, 1);
}

// What the teams have taken so far, replayed from the events
class Events {
public:
    // The events have to come in order of time, since streaks and fallen inhibitors depend on what
    // happened last. The object refers to match and mustn't outlive it.
    Events(const LiveMatch& match, double now) : match_(match), now_(now), streaks_(match.players.size()) {
        for (const LiveEvent& event : match.events)
            if (event.time <= now) take(event);
    }

    void add_to(ValueFeatures& features) const {
        // One building of unknown owner holds back all the event features, dragons and buffs
        // included.
        if (!is_valid_ || !match_.tells_events) return;
        constexpr std::pair<const char*, const char*> tiers[] = {{"outer_tower_diff", "outer"},
                                                                 {"inner_tower_diff", "inner"},
                                                                 {"base_tower_diff", "base"},
                                                                 {"nexus_tower_diff", "nexus"}};
        for (const auto& [feature, tier] : tiers) features[feature] = lead_of(tier);
        features["tower_gold_diff"] = 250 * lead_of("tower");
        features["inhibitor_diff"] = lead_of("inhibitor");
        features["inhibitor_down_diff"] = inhibitors_down();
        // Kills and dragons are judged apart, so a gap in one leaves the features of the other in
        // place.
        if (knows_killers_) features["shutdown_heads_diff"] = long_streaks();
        if (knows_dragons_) add_dragons(features);
        const auto buffs = team_buffs_at(match_, now_);
        if (!buffs) return;
        const auto add = [&](const char* feature, const std::array<std::optional<bool>, 2>& holds) {
            if (holds[0] && holds[1]) features[feature] = *holds[0] - *holds[1];
        };
        add("baron_diff", buffs->baron);
        if (knows_dragons_) add("elder_diff", buffs->elder);
    }

    bool has_unknown_team() const { return has_unknown_team_; }

private:
    using Kind = LiveEvent::Kind;

    void take(const LiveEvent& event) {
        const bool is_dragon = event.kind == Kind::dragon_killed;
        const LivePlayer* killer = match_.at(event.killer);
        if (event.kind == Kind::champion_kill) return take_kill(event);
        if (event.kind == Kind::turret_killed) return take_tower(event);
        if (event.kind == Kind::inhibitor_killed || event.kind == Kind::inhibitor_respawned)
            return take_inhibitor(event);
        if (!is_great_monster(event.kind)) return;
        // A great monster without a known killer is reported as a gap, but doesn't set is_valid_
        // to false as a building of unknown owner does.
        has_unknown_team_ |= !killer && (!is_dragon || event.is_elder);
        if (!is_dragon) return;
        // A single dragon of unknown killer keeps the dragon, soul and elder features out. Elder
        // dragons don't add to the count that leads to the soul.
        knows_dragons_ &= killer && event.is_elder;
        if (killer && event.is_elder == false) ++taken_["dragon"][index_of(killer->team)];
    }

    // A turret or a minion ends a streak, and begins none.
    void take_kill(const LiveEvent& event) {
        if (event.victim) streaks_[*event.victim] = 0;
        if (event.killer) ++streaks_[*event.killer];
        // A kill must name its victim, and its killer unless the event says that it was nobody.
        // Otherwise somebody's streak may be off, and shutdown_heads_diff is left out.
        knows_killers_ &= event.victim && (event.killer || event.is_by_nobody());
    }

    // Credits the side opposing the owner, whoever struck the last blow, so a building that falls
    // to minions counts too.
    std::optional<std::size_t> taken_by(const LiveEvent& event) {
        if (event.owner != Team::unknown) return index_of(other_team(event.owner));
        has_unknown_team_ = true;
        is_valid_ = false;
        return {};
    }

    void take_tower(const LiveEvent& event) {
        const auto team = taken_by(event);
        if (!team) return;
        ++taken_["tower"][*team];
        if (event.building) ++taken_[event.building->tier][*team];
    }

    void take_inhibitor(const LiveEvent& event) {
        const auto team = taken_by(event);
        if (!team) return;
        // Without a known building the lane is empty, and such inhibitors of one owner share an
        // entry.
        const std::pair which{event.owner, event.building ? event.building->lane : std::string_view()};
        if (event.kind == Kind::inhibitor_respawned) {
            down_.erase(which);
        } else {
            // The same inhibitor counts anew each time it falls, while down_ keeps its latest
            // fall.
            ++taken_["inhibitor"][*team];
            down_[which] = {*team, event.time};
        }
    }

    double lead_of(std::string_view what) const {
        const auto found = taken_.find(what);
        return found == taken_.end() ? 0 : found->second[0] - found->second[1];
    }
    double inhibitors_down() const {
        constexpr double back_after = 300;
        OfTeams down;
        // An inhibitor that fell at 1200 counts as down until just before 1500, unless its respawn
        // event removed it earlier. The credit goes to the team that took it.
        for (const auto& [name, fall] : down_) down.add(fall.team, fall.time + back_after > now_);
        return down.lead();
    }
    double long_streaks() const {
        OfTeams heads;
        // A streak of 3 or more counts as one head, however long it is.
        for (std::size_t i = 0; i < streaks_.size(); ++i) heads.add(index_of(match_.players[i].team), streaks_[i] >= 3);
        return heads.lead();
    }
    void add_dragons(ValueFeatures& features) const {
        const auto found = taken_.find("dragon");
        const auto dragons = found == taken_.end() ? std::array<int, 2>{} : found->second;
        // Once either side has the soul, the soul point counts for nobody.
        const bool nobody_has_soul = std::ranges::max(dragons) < dragons_for_soul;
        // 1 if only ORDER stands at exactly this count, -1 if only CHAOS does, otherwise 0.
        const auto lead = [&](int count) { return (dragons[0] == count) - (dragons[1] == count); };
        features["dragon_diff"] = dragons[0] - dragons[1];
        features["soul_diff"] = (dragons[0] >= dragons_for_soul) - (dragons[1] >= dragons_for_soul);
        features["soul_point_diff"] = nobody_has_soul ? lead(great_monsters::soul_point) : 0;
    }

    struct Fall {
        std::size_t team = 0;
        double time = 0;
    };

    const LiveMatch& match_;
    const double now_;
    // Towers, their tiers, inhibitors and dragons share this map, each under its own name.
    std::map<std::string_view, std::array<int, 2>> taken_;
    std::map<std::pair<Team, std::string_view>, Fall> down_;  // by whose it was and its lane
    std::vector<int> streaks_;                                // kills without a death in between
    // The first three can only turn false and the last only true, so a gap is remembered to the
    // end of the replay.
    bool is_valid_ = true, knows_dragons_ = true, knows_killers_ = true, has_unknown_team_ = false;
};

void note_absent(const ValueModel& model, std::string_view form, const ValueFeatures& features,
                 std::set<std::string>& missing) {
    // A form that the model doesn't have adds no names.
    if (const auto found = model.forms.find(form); found != model.forms.end())
        for (const auto& term : found->second.terms)
            if (!features.contains(term.feature)) missing.insert(term.feature);
}

Json names_of(const std::set<std::string>& missing) { return Json::Items(missing.begin(), missing.end()); }

// From the player's side
Json chances_of_player(const LiveMatch& match, const ValueModel& model, const ValueFeatures& features, double minute,
                       const std::set<std::string>& missing) {
    if (!match.me()) return unusable("active_player_unresolved");
    if (match.own_team == Team::unknown) return unusable("active_team_unknown");
    const bool is_order = match.own_team == Team::order;
    // The features must hold gold_diff_live, which is read below without a check; the caller
    // returns early when it is absent.
    const auto result = model.evaluate("win_live", features, minute);
    if (!result || !result->probability) return unusable("evaluation_unavailable");

    // For a CHAOS player a probability of 0.6 becomes 0.4, and the signed numbers change their
    // sign.
    const double sign = is_order ? 1 : -1;
    Json groups = Json::object();
    for (const auto& [group, part] : result->groups) groups.set(group, part * sign);
    return Json::object({{"schemaVersion", "match_state_value_sample_v1"},
                         {"modelVersion", model.version},
                         {"usable", true},
                         {"p", is_order ? *result->probability : 1 - *result->probability},
                         {"groups", std::move(groups)},
                         {"side", model.forms.find("win_live")->second.intercept * sign},
                         {"goldDiffLive", features.find("gold_diff_live")->second * sign},
                         {"missing", names_of(missing)}});
}

// By the tags that the game puts on his items; the model's weights were found with these.
std::optional<std::int64_t> tagged_worth(const LivePlayer& player) {
    // Unknown items give no worth, while an empty list is worth 0.
    if (!player.items) return {};
    double total = 0;
    for (const LiveItem& item : *player.items) {
        // One item without a usable price leaves the whole sum unknown instead of too low. Counts
        // multiply: 2 items at 50 and one at 1100 make 1200.
        if (!item.price || *item.price < 0) return {};
        total += *item.price * static_cast<double>(item.count);
    }
    return std::llround(total);
}

std::vector<ItemsLook> follow_purchases(const LiveMatch& match, double now, MatchStateValueState& state) {
    constexpr double clock_stumbles = 5;
    // When the clock falls back by more than 5 s, the remembered purchases no longer fit. After
    // 1200, a time of 1196 keeps them and 1194 forgets them.
    if (state.last_game_time && *state.last_game_time > now + clock_stumbles) state.purchases.forget();
    state.last_game_time = now;
    std::vector<ItemsLook> looks;
    for (const LivePlayer& player : match.players) {
        const auto worth = tagged_worth(player);
        looks.push_back({worth, state.purchases.since_purchase(player, worth, now)});
    }
    return looks;
}

}

Json evaluate_match_state_value(const LiveMatch& match, MatchStateValueState& state) {
    const ValueModel* model = ValueModel::embedded();
    if (!model) return unusable("model_unavailable");
    const auto now = match.game_time;
    if (!now) return unusable("game_time_missing");
    // Comes before the roster check, so that purchases and the clock are followed even when the
    // roster is refused.
    const auto items = follow_purchases(match, *now, state);
    if (const std::string_view fault = fault_of(match); !fault.empty()) return unusable(fault);

    ValueFeatures features;
    std::set<std::string> missing;
    add_players(*model, match, items, features);
    const Events events(match, *now);
    events.add_to(features);

    const double minute = *now / 60;
    note_absent(*model, "gold_diff_live", features, missing);
    // So far missing holds the gaps of the gold form alone, and a single one prevents its
    // evaluation. The result has to be in place before win_live is checked and evaluated.
    if (missing.empty())
        if (const auto gold = model->evaluate("gold_diff_live", features, minute))
            features["gold_diff_live"] = gold->sum;
    // Gaps found here don't end the evaluation by themselves; they are named beside the result.
    note_absent(*model, "win_live", features, missing);
    if (events.has_unknown_team()) missing.insert("event_team_unknown");
    if (!features.contains("gold_diff_live")) {
        missing.insert("gold_diff_live");
        Json sample = unusable("economy_unavailable");
        sample.set("missing", names_of(missing));
        return sample;
    }
    return chances_of_player(match, *model, features, minute, missing);
}

}
