/*
 * Turns the newest sample of a running match, the map sightings and the game's events into chances
 * kept by the record's tracker. `advance_chances` builds a `ChanceStep` for each new sample; it
 * first applies what happened to the chances already there, then opens new ones. Coach calls and
 * heard reminders reach the same tracker by their own functions. Kind and target name a chance: a
 * lane from 1 to 3, an objective from 1 to 5, or 0 where there is no target.
 */
#include "services/telemetry/growth/chances.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/laning.hpp"
#include "base/game/player_champion.hpp"
#include "services/telemetry/growth/match_facts.hpp"

namespace tarnivel::telemetry {

namespace {

// Takes the words of the map and those of match roles alike: "mid" and "MIDDLE" are both 2.
// Anything else is 0, which callers test as "no lane".
int lane_code(std::string_view lane) {
    if (one_of(lane, {"top", "TOP"})) return 1;
    if (one_of(lane, {"mid", "MID", "MIDDLE"})) return 2;
    return one_of(lane, {"bot", "BOTTOM"}) ? 3 : 0;
}
int lane_at(MapPoint point) { return lane_code(map_area_of_point(point)); }

// The code is the place in the list plus one: "baron" is 4, "voidgrubs" counts as "grubs" and is
// 2, an unknown word is 0. Targets are also made from `ObjectiveKill::objective` and from the
// index of a timer, so the order here has to agree with both.
int objective_code(std::string_view text) {
    constexpr std::string_view names[] = {"dragon", "grubs", "herald", "baron", "elder"};
    const auto found = std::ranges::find(names, text == "voidgrubs" ? "grubs" : text);
    return found == std::end(names) ? 0 : static_cast<int>(found - std::begin(names)) + 1;
}

int lane_of(MatchRole role) { return lane_code(role_lane_word(role).value_or("")); }

// The role in the roster goes before the assigned one, which only fills in for an unknown role. If
// the two contradict each other the role is unknown, and then no chances are looked for.
MatchRole own_role(const LiveRecord& record) {
    const LivePlayer& own = record.roster[record.own_place];
    const MatchRole assigned = record.binding.assigned_role;
    if (own.contradicts(assigned)) return MatchRole::unknown;
    return own.role == MatchRole::unknown ? assigned : own.role;
}

// 1 stands for no accepted challenge, 2 for one accepted for this role, 0 for one accepted for
// another role or a word not known here.
int challenge_value(std::string_view decision, bool is_for_role) {
    if (one_of(decision, {"", "pending", "declined", "skipped"})) return 1;
    return decision == "accepted" && is_for_role ? 2 : 0;
}

struct Seen {
    MapPoint at;
    bool is_ally = false, is_self = false;
};

std::vector<Seen> seen_on_map(const Json& map, std::string_view champion_key) {
    constexpr double oldest_ms = 2500, map_end = 15'500;
    const auto age = first_present_key(map, {"ageMs", "age_ms"}).as_f64();
    // A map that doesn't say it is usable gives no sightings, nor does one older than 2.5 seconds.
    // A missing age counts as 0, so it passes.
    if (map["availability"]["usable"].as_bool() != true || age.value_or(0) > oldest_ms) return {};
    std::vector<Seen> seen;
    const std::string own = normalize_champion_key(champion_key);
    for (const Json& entry : map["minimap_positions"].items()) {
        const auto x = entry["game_coord"]["x"].as_f64(), y = entry["game_coord"]["y"].as_f64();
        const auto is_on = [&](std::optional<double> value) { return value && *value >= 0 && *value <= map_end; };
        // Only an explicit `xy_valid` of false rules an entry out; where the field is missing, the
        // coordinates decide.
        if (entry["xy_valid"] == false || entry["identityAmbiguous"] == true || entry["appearanceOnly"] == true ||
            !one_of(entry["team"], {"enemy", "ally", "self"}) || !is_on(x) || !is_on(y))
            continue;
        const bool is_ally = entry["team"] != "enemy";
        const auto champion = text_of(first_present_key(entry, {"champion", "champion_key"}));
        // The word "self" alone just makes an ally. Being the player takes his champion as well,
        // and an enemy with the same champion is never taken for him.
        seen.push_back({{*x, *y}, is_ally, is_ally && !own.empty() && normalize_champion_key(champion) == own});
    }
    return seen;
}

// Why something was a chance, and what of that the player could see, as the bits that the service knows the rule by
struct Grounds {
    int conditions, visible;
};
constexpr Grounds monster_due{3, 3}, weak_near_enemy{13, 13}, enemy_in_own_lane{21, 13}, fight_in_other_lane{37, 29};

// The work for one sample, used once. It refers to the last element of `record.samples`, so that
// list must not be empty, nor change while this object lives.
class ChanceStep {
public:
    ChanceStep(LiveRecord& record, const ChanceView& view, MatchRole role)
        : record_(record),
          tracker_(record.opportunities),
          sample_(record.samples.back()),
          now_(sample_.at_ms),
          role_(role),
          seen_(seen_on_map(view.map, view.champion_key)),
          challenge_(challenge_value(text_of(view.challenge["decision"]),
                                     match_role_named(text_of(view.challenge["role"])) == role)) {
        const auto is_self = [](const Seen& each) { return each.is_self; };
        // With no sighting of the player, or more than one, his place stays unknown, and whatever
        // needs a distance or his lane is left out.
        if (std::ranges::count_if(seen_, is_self) == 1) own_ = std::ranges::find_if(seen_, is_self)->at;
        own_lane_ = own_ ? lane_at(*own_) : 0;
    }

    void advance(const Json& events) {
        read_events(events);
        read_objectives();
        // Being seen alive in a lane other than his own is itself the move, for the roles that
        // gank or roam.
        if (own_lane_ && own_lane_ != lane_of(role_) && sample_.is_dead == false && (is_jungler() || is_roamer()))
            updates_.push_back({now_, roaming(), own_lane_, ChanceAction::moved_there});
        // Objective kills are queued from the sample's whole list at each step, so this window
        // keeps old ones from counting again. With 60'000 processed and 61'000 now, an update at
        // 60'000 is dropped and one at 61'000 is taken.
        for (const ChanceUpdate& update : updates_)
            if (update.at_ms > tracker_.processed_ms && update.at_ms <= now_) tracker_.update(update);
        constexpr std::int64_t ahead_ms = 250;
        // Kills up to a quarter of a second ahead of the sample are let through. There is no lower
        // limit here, so older kills in the list are passed on again.
        for (const ObjectiveKill& kill : sample_.objectives)
            if (kill.at_ms <= now_ + ahead_ms) tracker_.note_objective(kill);
        // From here on, `advance_chances` turns down any sample that isn't later than this one.
        tracker_.processed_ms = now_;
        // `open` reads the health without a test of its own, so this condition has to stay before
        // it.
        if (sample_.is_dead == false && sample_.health) find_chances(*sample_.health);
        // Comes last, so that chances opened in this very step are already there for it.
        for (const auto& [at_ms, bit] : follow_ups_) tracker_.follow_up(at_ms, bit);
    }

private:
    bool is_jungler() const { return role_ == MatchRole::jungle; }
    bool is_roamer() const { return role_ == MatchRole::mid || role_ == MatchRole::support; }
    Chance roaming() const { return is_jungler() ? Chance::gank : Chance::roam; }
    // An unclear name gives an empty result, which never equals a place in the roster.
    bool is_own_name(const Json& name) const { return event_player(record_.roster, name) == record_.own_place; }

    void read_events(const Json& events) {
        constexpr std::int64_t oldest_ms = 3500;
        // Within one step, events with the same name and the same millisecond count once.
        std::set<std::pair<std::string_view, std::int64_t>> known;
        for (const Json& event : events.items()) {
            const std::string_view name = text_of(event["EventName"]);
            const bool is_kill = name == "ChampionKill", is_turret = name == "TurretKilled";
            const bool is_monster =
                one_of(name, {"VoidgrubKill", "HordeKill", "BaronKill", "VoidMonsterKill", "DragonKill", "HeraldKill"});
            const auto seconds = event["EventTime"].as_f64();
            if (!(is_kill || is_turret || is_monster) || !seconds) continue;
            const std::int64_t at_ms = game_ms(*seconds);
            // An event must be new to the tracker and also recent. With 95'000 processed and
            // 100'000 now, one at 96'000 is new but 4 seconds old, and is left out.
            if (at_ms <= tracker_.processed_ms || at_ms > now_ || now_ - at_ms > oldest_ms ||
                !known.emplace(name, at_ms).second)
                continue;
            const auto is_own = [&](const Json& who) { return is_own_name(who); };
            const bool took_part =
                is_own(event["KillerName"]) || std::ranges::any_of(event["Assisters"].items(), is_own);
            if (is_kill)
                read_kill(at_ms, is_own(event["VictimName"]), took_part);
            else if (is_jungler() && took_part)
                follow_ups_.emplace_back(at_ms, is_turret ? 8 : 16);
        }
    }

    void read_kill(std::int64_t at_ms, bool died, bool took_part) {
        // A death counts wherever the player was, even if his place isn't known.
        if (died) updates_.push_back({at_ms, Chance::retreat, 0, ChanceAction::none, ChanceOutcome::died});
        // The lane is the one he is seen in now, not at the time of the kill, which may be up to
        // 3.5 seconds back.
        if (!own_lane_ || !took_part) return;
        // A laner in his own lane made a trade. Elsewhere it is a gank for a jungler and a roam
        // for mid or support, with the lane as target; other roles get nothing for it.
        const bool is_at_home = !is_jungler() && own_lane_ == lane_of(role_);
        if (!is_at_home && !is_jungler() && !is_roamer()) return;
        updates_.push_back(
            {at_ms, is_at_home ? Chance::trade : roaming(), own_lane_, ChanceAction::took_part, ChanceOutcome::kill});
    }

    void read_objectives() {
        const std::int64_t own_team = record_.roster[record_.own_place].team;
        for (const ObjectiveKill& kill : sample_.objectives)
            if (kill.team == 100 || kill.team == 200)
                updates_.push_back(
                    {std::min(now_, kill.at_ms), Chance::objective, static_cast<int>(kill.objective),
                     ChanceAction::none,
                     kill.team == own_team ? ChanceOutcome::own_objective : ChanceOutcome::enemy_objective});
    }

    void open(Chance kind, int target, const Grounds& grounds) {
        tracker_.open({.kind = kind,
                       .target = target,
                       .at_ms = now_,
                       .conditions = grounds.conditions,
                       .visible = grounds.visible,
                       .challenge = challenge_},
                      *sample_.health);
    }

    // The player's own place must be known. Lane 0 means any lane.
    bool sees_enemy(double within, int lane = 0) const {
        return std::ranges::any_of(seen_, [&](const Seen& each) {
            return !each.is_ally && distance(each.at, *own_) <= within && (!lane || lane_at(each.at) == lane);
        });
    }

    void find_chances(double health) {
        constexpr std::int64_t soon_ms = 35'000, laning_from_ms = 180'000;
        constexpr double near = 1800, weak = 0.35, fit_to_trade = 0.65, fit_to_gank = 0.55;
        // A timer counts from 35 seconds before it is due until that moment: one due at 300'000
        // opens from 265'000. This needs no position, so it stands before the test for one.
        for (std::size_t code = 0; code < tracker_.timers.next.size(); ++code)
            if (const auto& next = tracker_.timers.next[code]; next && *next >= now_ && *next - now_ <= soon_ms)
                open(Chance::objective, static_cast<int>(code), monster_due);
        if (!own_) return;
        // In the base a retreat has reached its end, and no chance that depends on position is
        // opened.
        if (map_area_of_point(*own_) == "base")
            return tracker_.update({now_, Chance::retreat, 0, ChanceAction::went_back, ChanceOutcome::reached_base});
        if (health <= weak && sees_enemy(near)) open(Chance::retreat, 0, weak_near_enemy);
        // Objectives and retreats count throughout the match, but trades, ganks and roams only
        // within the laning phase.
        if (now_ < laning_from_ms || now_ >= laning_ends_ms) return;
        const int lane = lane_of(role_);
        if (!is_jungler() && own_lane_ == lane && health >= fit_to_trade && sees_enemy(near, lane))
            open(Chance::trade, lane, enemy_in_own_lane);
        // With health at 0.6 a mid laner is fit to roam, yet not to trade. The lane he stands in
        // is left out as well as his own.
        if ((is_jungler() || is_roamer()) && health >= fit_to_gank)
            for (int other = 1; other <= 3; ++other)
                if (other != lane && other != own_lane_ && can_gank(other)) open(roaming(), other, fight_in_other_lane);
    }

    // An enemy within reach, with an ally beside him
    bool can_gank(int lane) const {
        constexpr double reach = 5000, beside = 2000;
        // An enemy 4800 away with an ally 1500 from him is enough; an ally 2500 from him isn't.
        // Both must be in the lane asked for, and the player doesn't count as that ally.
        return std::ranges::any_of(seen_, [&](const Seen& enemy) {
            return !enemy.is_ally && lane_at(enemy.at) == lane && distance(enemy.at, *own_) <= reach &&
                   std::ranges::any_of(seen_, [&](const Seen& ally) {
                       return ally.is_ally && !ally.is_self && lane_at(ally.at) == lane &&
                              distance(ally.at, enemy.at) <= beside;
                   });
        });
    }

    // Members are initialised in this order, and `now_` reads `sample_`, so `sample_` must stay
    // before it.
    LiveRecord& record_;
    OpportunityTracker& tracker_;
    const LiveSample& sample_;
    const std::int64_t now_;
    const MatchRole role_;
    const std::vector<Seen> seen_;
    const int challenge_;
    std::optional<MapPoint> own_;
    int own_lane_ = 0;
    std::vector<ChanceUpdate> updates_;
    std::vector<std::pair<std::int64_t, int>> follow_ups_;
};

}

// Rounds, so that a product just under a whole number doesn't lose a millisecond.
std::int64_t game_ms(double seconds) { return rounded_i64(seconds * 1000); }

// Looks for the full name first, then for the part before '#'. Either way exactly one player must
// fit: if two share the part before '#', nobody is meant. Only the wanted name is put in lower
// case, so the roster's names must already be.
std::optional<std::size_t> event_player(const std::vector<LivePlayer>& roster, const Json& name) {
    const std::string wanted = to_lower(text_of(name));
    if (wanted.empty()) return {};
    const auto only = [&](const auto& has_name) -> std::optional<std::size_t> {
        const auto is_meant = [&](const LivePlayer& player) { return std::ranges::any_of(player.names, has_name); };
        if (std::ranges::count_if(roster, is_meant) != 1) return {};
        return static_cast<std::size_t>(std::ranges::find_if(roster, is_meant) - roster.begin());
    };
    const auto found = only([&](const std::string& own) { return own == wanted; });
    // A name that has its tag is never matched by the shorter part, which could point to another
    // player.
    if (found || wanted.contains('#')) return found;
    return only([&](const std::string& own) { return std::string_view(own).substr(0, own.find('#')) == wanted; });
}

// Does nothing without a known role, or when the newest sample has already been processed.
void advance_chances(LiveRecord& record, const ChanceView& view) {
    const MatchRole role = own_role(record);
    if (role == MatchRole::unknown || record.samples.empty() ||
        record.samples.back().at_ms <= record.opportunities.processed_ms)
        return;
    ChanceStep(record, view, role).advance(view.snapshot["events"]["Events"]);
}

void note_coach_call(LiveRecord& record, const Json& call, double game_time, std::string_view challenge_decision) {
    constexpr int counter_gank_bit = 64, objective_bit = 128;
    constexpr std::int64_t late_ms = 2500;
    // "objective_go" needs a known objective and "countergank" a known lane; for any other call
    // the target stays 0 and nothing is noted.
    const bool is_objective = call["call"] == "objective_go";
    const int target = is_objective                    ? objective_code(text_of(call["objective"]))
                       : call["call"] == "countergank" ? lane_code(text_of(call["lane"]))
                                                       : 0;
    if (!target || own_role(record) != MatchRole::jungle || record.samples.empty()) return;
    const LiveSample& sample = record.samples.back();
    const std::int64_t at_ms = game_ms(game_time), processed_ms = record.opportunities.processed_ms;
    // The call must fall between the last processed sample and 2.5 seconds after it, as the health
    // of that sample is noted with it. After 600'000, calls up to 602'500 count.
    if (sample.is_dead != false || !sample.health || at_ms < processed_ms || at_ms > processed_ms + late_ms) return;
    record.opportunities.note_coach_call({.kind = is_objective ? Chance::objective : Chance::gank,
                                          .target = target,
                                          .at_ms = at_ms,
                                          .challenge = challenge_value(challenge_decision, true)},
                                         is_objective ? objective_bit : counter_gank_bit, *sample.health);
}

// Notes at most one chance, the first that fits in the order below. The lane and objective of the
// jungle call go before those told elsewhere in the decision.
void note_heard_reminder(LiveRecord& record, const Json& decision, double game_time) {
    const Json &notice = decision["coachNoticeDecision"], &call = notice["jungleCall"],
               &action = decision.at_pointer("/statusBubble/evidence/actionDecision");
    const int called_lane = lane_code(text_of(call["lane"])),
              called_objective = objective_code(text_of(call["objective"]));
    const int lane = called_lane ? called_lane : lane_code(text_of(action["targetLane"]));
    const int objective = called_objective ? called_objective : objective_code(text_of(notice["objective"]));
    const std::int64_t at_ms = game_ms(game_time);
    const auto note = [&](Chance kind, int target) { record.opportunities.note_playback(at_ms, kind, target); };
    if (one_of(call["call"], {"gank", "countergank"}) && lane) return note(Chance::gank, lane);
    if (objective) return note(Chance::objective, objective);
    if (one_of(action["action"], {"recall", "back_off"})) return note(Chance::retreat, 0);
    if (lane && action["action"] == "short_trade") return note(Chance::trade, lane);
    if (lane && one_of(action["action"], {"roam", "follow_fight"})) note(Chance::roam, lane);
}

}
