#include "coach/facts/match_state_value.hpp"
#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/player_lookup.hpp"
#include "base/game/player_names.hpp"
#include "base/game/structures.hpp"
#include "coach/facts/objective_buffs.hpp"
#include "coach/facts/value_model.hpp"

namespace tarnivel::coach {

namespace {

constexpr int soul_dragons = 4;

std::optional<double> amount(const Json& value) {
    const auto number = value.as_f64();
    return number && *number >= 0 ? number : std::nullopt;
}

std::optional<std::size_t> team_index(std::string_view team) {
    return is_side(team) ? std::optional<std::size_t>(team == "CHAOS") : std::nullopt;
}

// ORDER's and CHAOS's part of something
struct OfTeams {
    std::array<double, 2> part{};
    bool is_complete = true;

    void add(std::size_t team, std::optional<double> value) {
        is_complete &= value.has_value();
        part[team] += value.value_or(0);
    }
    double lead() const { return part[0] - part[1]; }
};

Json unusable(std::string_view reason) {
    return Json::object({{"schemaVersion", "match_state_value_sample_v1"}, {"usable", false}, {"reason", reason}});
}

struct Roster {
    std::span<const Json> players;
    std::vector<std::size_t> teams;  // by the player's place
};

Result<Roster> read_roster(const Json& snapshot) {
    Roster roster{.players = snapshot_all_players(snapshot)};
    if (roster.players.size() != 2 * team_size) return fail("roster_not_ten");
    for (const Json& player : roster.players) {
        const auto team = team_index(text_of(player["team"]));
        if (!team) return fail("team_unknown");
        roster.teams.push_back(*team);
    }
    if (std::ranges::count(roster.teams, 0u) != static_cast<std::ptrdiff_t>(team_size))
        return fail("team_size_invalid");
    return roster;
}

void add_players(const ValueModel& model, const Roster& roster, std::span<const ItemPurchases::Look> items,
                 ValueFeatures& features) {
    OfTeams kills, levels, ultimates, alive, waiting, item_value, since_purchase, farm, takedowns, strength, scaling;
    for (std::size_t i = 0; i < roster.players.size(); ++i) {
        const Json& player = roster.players[i];
        const std::size_t team = roster.teams[i];
        const Json& scores = player["scores"];
        const auto level = amount(player["level"]), killed = amount(scores["kills"]);
        const auto dead = player["isDead"].as_bool();
        kills.add(team, killed);
        levels.add(team, level);
        ultimates.add(team, level.value_or(0) >= 6);
        alive.add(team, dead ? std::optional<double>(!*dead) : std::nullopt);
        waiting.add(team, amount(player["respawnTimer"]));
        item_value.add(team, items[i].value);
        since_purchase.add(team, items[i].since_purchase);
        farm.add(team, amount(scores["creepScore"]));
        const auto assists = amount(scores["assists"]);
        takedowns.add(team, killed && assists ? std::optional(*killed + *assists / 2) : std::nullopt);
        const std::string champion = ascii_lower(champion_name_of_player(player));
        strength.add(team, model.champion_value("champion_strength", champion));
        scaling.add(team, model.champion_value("champion_scaling", champion));
    }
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
    Events(const Roster& roster, double now) : roster_(roster), now_(now), streaks_(roster.players.size()) {}

    void read(const Json& snapshot) {
        std::vector<std::pair<double, const Json*>> events;
        for (const Json& event : snapshot_events(snapshot)) {
            if (!counts(text_of(event["EventName"]))) continue;
            const auto time = amount(event["EventTime"]);
            is_valid_ &= time.has_value();
            if (time && *time <= now_) events.emplace_back(*time, &event);
        }
        std::ranges::stable_sort(events, {}, &std::pair<double, const Json*>::first);
        for (const auto& [time, event] : events) {
            const Json& id = (*event)["EventID"];
            if ((id.is_text() || id.as_u64()) && !handled_.insert(id.to_text()).second) continue;
            take(*event, time);
        }
    }

    void add_to(const Json& snapshot, ValueFeatures& features) const {
        if (!is_valid_) return;
        constexpr std::pair<const char*, const char*> tiers[] = {{"outer_tower_diff", "outer"},
                                                                 {"inner_tower_diff", "inner"},
                                                                 {"base_tower_diff", "base"},
                                                                 {"nexus_tower_diff", "nexus"}};
        for (const auto& [feature, tier] : tiers) features[feature] = lead_of(tier);
        features["tower_gold_diff"] = 250 * lead_of("tower");
        features["inhibitor_diff"] = lead_of("inhibitor");
        features["inhibitor_down_diff"] = inhibitors_down();
        if (knows_killers_) features["shutdown_heads_diff"] = long_streaks();
        if (knows_dragons_) add_dragons(features);
        const auto buffs = team_buffs_at(snapshot, now_);
        if (!buffs) return;
        const auto add = [&](const char* feature, const std::array<std::optional<bool>, 2>& holds) {
            if (holds[0] && holds[1]) features[feature] = *holds[0] - *holds[1];
        };
        add("baron_diff", buffs->baron);
        if (knows_dragons_) add("elder_diff", buffs->elder);
    }

    bool has_unknown_team() const { return has_unknown_team_; }

private:
    static bool counts(std::string_view name) {
        return one_of(name, {"DragonKill", "BaronKill", "HordeKill", "VoidMonsterKill", "VoidgrubKill", "HeraldKill",
                             "RiftHeraldKill", "AtakhanKill", "TurretKilled", "TurretKill", "InhibKilled",
                             "InhibRespawned", "ChampionKill"});
    }

    // The same ten names come in hundreds of events.
    std::optional<std::size_t> place_of(const Json& name) {
        const auto [known, is_new] = places_.try_emplace(text_of(name));
        if (!is_new) return known->second;
        if (const Json* player = find_player_by_name(known->first, roster_.players))
            known->second = static_cast<std::size_t>(player - roster_.players.data());
        return known->second;
    }

    void take(const Json& event, double time) {
        const std::string_view name = text_of(event["EventName"]);
        const auto killer = place_of(event["KillerName"]);
        if (name == "ChampionKill") return take_kill(event, killer);
        if (name.starts_with("Turret")) return take_tower(event["TurretKilled"]);
        if (name.starts_with("Inhib")) return take_inhibitor(event, time);
        if (name == "DragonKill" && text_of(event["DragonType"]).empty()) {
            knows_dragons_ = false;
        } else if (!killer) {
            has_unknown_team_ = true;
            if (name == "DragonKill") knows_dragons_ = false;
        } else if (name == "DragonKill" && !ascii_equal(text_of(event["DragonType"]), "elder")) {
            ++taken_["dragon"][roster_.teams[*killer]];
        }
    }

    // A turret or a minion ends a streak, and begins none.
    void take_kill(const Json& event, std::optional<std::size_t> killer) {
        const auto victim = place_of(event["VictimName"]);
        if (victim) streaks_[*victim] = 0;
        if (killer) ++streaks_[*killer];
        knows_killers_ &= victim && (killer || names_no_player(text_of(event["KillerName"])));
    }

    std::optional<std::size_t> taken_by(std::string_view structure) {
        const auto owner = team_index(structure_team(structure));
        if (owner) return 1 - *owner;
        has_unknown_team_ = true;
        is_valid_ = false;
        return {};
    }

    void take_tower(const Json& structure) {
        const auto team = taken_by(text_of(structure));
        if (!team) return;
        ++taken_["tower"][*team];
        if (const auto place = parse_structure_name(text_of(structure), false)) ++taken_[place->tier][*team];
    }

    void take_inhibitor(const Json& event, double time) {
        const std::string_view name = text_of(event["EventName"]);
        const Json* structure = first_member(event, {name, "InhibKilled"});
        const auto team = taken_by(structure ? text_of(*structure) : "");
        if (!team) return;
        const std::string which(text_of(*structure));
        if (name == "InhibRespawned") {
            down_.erase(which);
        } else {
            ++taken_["inhibitor"][*team];
            down_[which] = {*team, time};
        }
    }

    double lead_of(std::string_view what) const {
        const auto found = taken_.find(what);
        return found == taken_.end() ? 0 : found->second[0] - found->second[1];
    }
    double inhibitors_down() const {
        constexpr double back_after = 300;
        OfTeams down;
        for (const auto& [name, fall] : down_) down.add(fall.team, fall.time + back_after > now_);
        return down.lead();
    }
    double long_streaks() const {
        OfTeams heads;
        for (std::size_t i = 0; i < streaks_.size(); ++i) heads.add(roster_.teams[i], streaks_[i] >= 3);
        return heads.lead();
    }
    void add_dragons(ValueFeatures& features) const {
        const auto found = taken_.find("dragon");
        const auto dragons = found == taken_.end() ? std::array<int, 2>{} : found->second;
        const bool nobody_has_soul = std::ranges::max(dragons) < soul_dragons;
        const auto lead = [&](int count) { return (dragons[0] == count) - (dragons[1] == count); };
        features["dragon_diff"] = dragons[0] - dragons[1];
        features["soul_diff"] = (dragons[0] >= soul_dragons) - (dragons[1] >= soul_dragons);
        features["soul_point_diff"] = nobody_has_soul ? lead(soul_dragons - 1) : 0;
    }

    struct Fall {
        std::size_t team = 0;
        double time = 0;
    };

    const Roster& roster_;
    const double now_;
    std::map<std::string_view, std::optional<std::size_t>> places_;  // of players, by the names in the events
    std::map<std::string_view, std::array<int, 2>> taken_;
    std::map<std::string, Fall, std::less<>> down_;
    std::vector<int> streaks_;  // kills without a death in between
    std::set<std::string> handled_;
    bool is_valid_ = true, knows_dragons_ = true, knows_killers_ = true, has_unknown_team_ = false;
};

void note_absent(const ValueModel& model, std::string_view form, const ValueFeatures& features,
                 std::set<std::string>& missing) {
    if (const auto found = model.forms.find(form); found != model.forms.end())
        for (const auto& term : found->second.terms)
            if (!features.contains(term.feature)) missing.insert(term.feature);
}

Json names_of(const std::set<std::string>& missing) { return Json::Items(missing.begin(), missing.end()); }

// From the player's side
Json chances_of_player(const Json& snapshot, const ValueModel& model, const ValueFeatures& features, double minute,
                       const std::set<std::string>& missing) {
    const Json* player = active_player_roster_entry_by(snapshot, {});
    if (!player) return unusable("active_player_unresolved");
    const auto team = team_index(text_of((*player)["team"]));
    if (!team) return unusable("active_team_unknown");
    const auto result = model.evaluate("win_live", features, minute);
    if (!result || !result->probability) return unusable("evaluation_unavailable");

    const double sign = *team == 0 ? 1 : -1;
    Json groups = Json::object();
    for (const auto& [group, part] : result->groups) groups.set(group, part * sign);
    return Json::object({{"schemaVersion", "match_state_value_sample_v1"},
                         {"modelVersion", model.version},
                         {"usable", true},
                         {"p", *team == 0 ? *result->probability : 1 - *result->probability},
                         {"groups", std::move(groups)},
                         {"side", model.forms.find("win_live")->second.intercept * sign},
                         {"goldDiffLive", features.find("gold_diff_live")->second * sign},
                         {"missing", names_of(missing)}});
}

std::vector<ItemPurchases::Look> follow_purchases(const Json& snapshot, double now, MatchStateValueState& state) {
    constexpr double clock_stumbles = 5;
    if (state.last_game_time && *state.last_game_time > now + clock_stumbles) state.purchases.forget();
    state.last_game_time = now;
    std::vector<ItemPurchases::Look> looks;
    for (const Json& player : snapshot_all_players(snapshot))
        looks.push_back(state.purchases.look_at(player, looks.size(), now));
    return looks;
}

}

Json evaluate_match_state_value(const Json& snapshot, MatchStateValueState& state) {
    const ValueModel* model = ValueModel::embedded();
    if (!model) return unusable("model_unavailable");
    const auto now = amount(snapshot["gameData"]["gameTime"]);
    if (!now) return unusable("game_time_missing");
    if (!snapshot["allPlayers"].is_array()) return unusable("roster_missing");
    const auto items = follow_purchases(snapshot, *now, state);
    const auto roster = read_roster(snapshot);
    if (!roster) return unusable(roster.error().cause());

    ValueFeatures features;
    std::set<std::string> missing;
    add_players(*model, *roster, items, features);
    Events events(*roster, *now);
    if (snapshot["events"]["Events"].is_array()) {
        events.read(snapshot);
        events.add_to(snapshot, features);
    }

    const double minute = *now / 60;
    note_absent(*model, "gold_diff_live", features, missing);
    if (missing.empty())
        if (const auto gold = model->evaluate("gold_diff_live", features, minute))
            features["gold_diff_live"] = gold->sum;
    note_absent(*model, "win_live", features, missing);
    if (events.has_unknown_team()) missing.insert("event_team_unknown");
    if (!features.contains("gold_diff_live")) {
        missing.insert("gold_diff_live");
        Json sample = unusable("economy_unavailable");
        sample.set("missing", names_of(missing));
        return sample;
    }
    return chances_of_player(snapshot, *model, features, minute, missing);
}

}
