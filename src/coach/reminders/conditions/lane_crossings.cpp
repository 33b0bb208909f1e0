/*
 * Turns the champion icons of one minimap frame into answers about who is over the river in each
 * lane, and remembers in the caller's map since when. track_lane_crossings lets through only a
 * fresh frame whose moment in the match is known; a CrossingWatch made for that frame sums up each
 * side of each lane in a LaneSide and derives the answers from it. The map is the only state that
 * outlasts a pass, and its entries are renewed or erased while the answers are made. So a short
 * gap in what the minimap shows doesn't restart a crossing.
 */
#include "coach/reminders/conditions/lane_crossings.hpp"
#include <algorithm>
#include <cmath>
#include <span>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/player_champion.hpp"
#include "coach/facts/lane_positions.hpp"
#include "coach/facts/live_champion_state.hpp"
#include "coach/facts/presence_readers.hpp"
#include "coach/reminders/conditions/condition_context.hpp"
#include "services/evidence/visual_evidence.hpp"

namespace tarnivel::coach {

namespace {

// By frame time, a crossing seen again within 3000 ms keeps its old start, and a watch within 2500
// ms. A frame that no longer shows the watch ends it once more than 1250 ms have passed.
constexpr std::uint64_t crossing_lasts_ms = 3000, watch_lasts_ms = 2500, watch_ends_ms = 1250;

struct Side {
    std::string_view name, team;  // as the readings and as the minimap's icons call it
};
constexpr Side enemy_side{"enemy", "enemy"}, own_side{"my", "ally"};

// Counts from the frame that showed the crossing last, not from its start, so a long crossing
// doesn't age while it is still seen.
bool is_over(const LaneCrossing& crossing, std::uint64_t now_ms) {
    return ms_since(crossing.seen_ms, now_ms) > crossing_lasts_ms;
}

// What a lane's icons say of one side
struct LaneSide {
    // Each laner seen gets an entry, also one who isn't over, so the size tells how many different
    // champions were found.
    std::map<std::string, bool> crossed;  // by champion
    bool is_covered = false;              // the player could come to an ally who has pushed
    bool is_past_middle = false;
    // Empty when no icon gave a place, but null when a second icon makes it doubtful; that null
    // goes into the readings too.
    std::optional<Json> progress;  // of its only player
    Json by_role = Json::object();
};

// Made for a single frame. It refers to the pass and to the caller's map without owning them, so
// it must not outlive either.
class CrossingWatch {
public:
    CrossingWatch(LaneCrossings& crossings, const ConditionContext& context, std::uint64_t observed_ms,
                  double observed_time)
        : crossings_(crossings),
          pass_(context.pass),
          evidence_(context.pass.receipt),
          own_champion_(context.player.me.champion),
          self_{context.player.team, own_champion_},
          lives_(context.player.me.dead == false),
          observed_ms_(observed_ms),
          observed_time_(observed_time),
          live_champions_(build_live_champion_state(context.pass.match)),
          icons_(frame_positions(evidence_).items()) {}

    Json watch() {
        Json found = Json::object();
        trace_minions(found);
        for (const Side side : {enemy_side, own_side})
            for (const std::string_view lane : {"top", "mid", "bot"}) watch_lane(found, side, lane);
        return found;
    }

private:
    void trace_minions(Json& found) const {
        constexpr std::uint64_t longest_age_ms = 750;
        const Json& waves = evidence_["minimap_waves"];
        const auto age = waves["frame_age_ms"].as_i64();
        // The frame and the waves read from it each have a limit of 750 ms; a missing wave age
        // counts as too old.
        if (waves["available"].as_bool() != true || pass_.now_ms - observed_ms_ > longest_age_ms || !age ||
            *age > static_cast<std::int64_t>(longest_age_ms))
            return;
        const Json& own = waves["by_side"][self_.team == "ORDER" ? "blue" : "red"];
        for (const std::string_view lane : {"top", "mid", "bot"})
            if (const Json& trace = own[lane]["priorityTrace"]; trace.is_object())
                found.member("laneTrace").set(lane, trace_of_players(trace, lane));
    }

    // By role in place of by champion. A champion whose name stands there twice counts for nobody.
    Json trace_of_players(const Json& trace, std::string_view lane) const {
        Json found = Json::object({{"fronts", trace["fronts"]}});
        for (const std::string_view side : {"ally", "enemy"})
            for (const std::string_view role : lane_role_codes(lane)) {
                const Json& player = live_champions_[side][role];
                const Json* only = nullptr;
                int count = 0;
                for (const Json::Member& entry : trace[side].members())
                    if (player_matches_champion_key(player, normalize_champion_key(entry.key))) {
                        only = &entry.value;
                        ++count;
                    }
                // Two names that normalize to the same champion leave the role out, just as no
                // match does.
                if (count == 1) found.member(side).set(role, *only);
            }
        return found;
    }

    void watch_lane(Json& found, Side side, std::string_view lane) {
        const LaneSide seen = look_at(side, lane);
        if (seen.progress) found.member("laneProgress").member(lane).set(side.name, *seen.progress);
        for (const Json::Member& role : seen.by_role.members())
            found.member("bottomProgress").member(side.name).set(role.key, role.value);
        if (side.name == own_side.name) found.member("watch").set(lane, watched(seen, lane));

        // The map outlives this call but its keys are only views, so both parts must come from
        // string literals, as they do here.
        const LaneCrossings::key_type key{side.name, lane};
        const bool is_crossed = std::ranges::any_of(seen.crossed, [](const auto& champion) { return champion.second; });
        if (is_crossed) {
            found.member(side.name).set(lane, crossed(key, crossing_lasts_ms, player_is_near(lane)));
        } else if (seen.crossed.size() >= lane_role_codes(lane).size()) {
            // As many laners are in view as the lane has roles and none is over: the crossing has
            // ended, and the next one gets a new start.
            crossings_.erase(key);
            found.member(side.name).set(lane, not_crossed());
        } else if (const auto before = crossings_.find(key); before != crossings_.end()) {
            // Somebody is missing from view, so nothing is answered for this lane, but the start
            // is kept for a while in case he shows up again.
            if (is_over(before->second, pass_.now_ms)) crossings_.erase(before);
        }
    }

    LaneSide look_at(Side side, std::string_view lane) const {
        LaneSide seen;
        for (const Json& icon : icons_) {
            if (icon["team"].as_text() != side.team || evidence::evidence_lane_region(icon) != lane ||
                is_doubtful_icon(icon))
                continue;
            const std::string champion = icon_champion_key(icon);
            const auto roles = roles_of(champion, side, lane);
            const auto progress = lane_progress_of(icon);
            if (roles.empty() || !progress) continue;

            // An icon that is less sure, or has no confidence, still counts for the crossing but
            // gives no place.
            const bool is_sure = icon["confidence"].as_f64().value_or(0) >= sure_icon;
            // The icon's progress is turned round for a player who isn't on ORDER: 0.7 becomes
            // 0.3.
            const Json place = is_sure && *progress >= 0 && *progress <= 1
                                   ? Json(self_.team == "ORDER" ? *progress : 1 - *progress)
                                   : Json();
            // Has to come before the champion is entered in `crossed`, because note_progress takes
            // an empty map to mean the first icon of the lane.
            if (!place.is_null()) note_progress(seen, lane, roles, place);
            const bool is_crossed = side.name == own_side.name
                                        ? lane_progress_pushed_for_team(self_.team, *progress)
                                        : depth_in_own_half(self_.team, icon, *progress).has_value();
            // Once one ally is covered the others needn't be checked, since watched() then asks
            // for nothing else.
            if (side.name == own_side.name && lives_ && !seen.is_covered) {
                seen.is_past_middle |= self_.team == "ORDER" ? *progress > 0.5 : *progress < 0.5;
                seen.is_covered =
                    gank_setup_for_pushed_ally(evidence_, live_champions_, self_, lane, {icon, *progress, false});
            }
            // For a champion with two icons, one over the river is enough.
            seen.crossed[champion] |= is_crossed;
        }
        return seen;
    }

    // Only those who hold one of the lane's roles are found, so a visitor from elsewhere neither
    // counts as crossed nor fills up the number of laners seen.
    std::vector<std::string_view> roles_of(const std::string& champion, Side side, std::string_view lane) const {
        std::vector<std::string_view> roles;
        if (champion.empty()) return roles;
        for (const std::string_view role : lane_role_codes(lane))
            if (player_matches_champion_key(live_champions_[side.team][role], champion)) roles.push_back(role);
        return roles;
    }

    // Null where two icons could be meant
    static void note_progress(LaneSide& seen, std::string_view lane, const std::vector<std::string_view>& roles,
                              const Json& place) {
        if (lane != "bot") {
            // An earlier icon makes this one doubtful even if it was too unsure to give a place
            // itself.
            seen.progress = seen.crossed.empty() ? place : Json();
            return;
        }
        for (const std::string_view role : roles) seen.by_role.set(role, seen.by_role.contains(role) ? Json() : place);
    }

    // Whether the player follows an ally who has pushed up
    Json watched(const LaneSide& seen, std::string_view lane) {
        const LaneCrossings::key_type key{"watch", lane};
        if (seen.is_covered) return crossed(key, watch_lasts_ms, true);
        // The answer is "not over" at once, but the start may stay. With cover last seen at 10000,
        // a frame at 11000 keeps it if an ally is still past the middle, and cover at 11200 then
        // goes on from the old start. A frame at 11251 without cover erases it.
        const auto before = crossings_.find(key);
        if (before != crossings_.end() &&
            (!seen.is_past_middle || observed_ms_ > before->second.seen_ms + watch_ends_ms))
            crossings_.erase(before);
        return not_crossed();
    }

    Json crossed(const LaneCrossings::key_type& key, std::uint64_t lasts_ms, const Json& is_player_near) {
        double since = observed_time_;
        if (const auto before = crossings_.find(key); before != crossings_.end()) {
            const auto& [seen_ms, began] = before->second;
            // Seen at 10000 and again at 12800, a crossing goes on, as 2800 is within 3000; at
            // 13001 it starts anew. A frame older than the last one, or a game time before the old
            // start, also begins a new crossing.
            if (observed_ms_ >= seen_ms && observed_ms_ - seen_ms <= lasts_ms && began <= since) since = began;
        }
        crossings_.insert_or_assign(key, LaneCrossing{observed_ms_, since});
        // The priority estimate accepts an answer only while its expiry lies after now, so one
        // more millisecond makes it hold for this pass alone.
        return Json::object({{"over", true},
                             {"sinceGameTime", since},
                             {"observedGameTime", observed_time_},
                             {"expiresAtMs", pass_.now_ms + 1},
                             {"selfNearby", is_player_near}});
    }
    Json not_crossed() const { return Json::object({{"over", false}, {"expiresAtMs", pass_.now_ms + 1}}); }

    // True when a position source places the player at the lane, false when only his own icon
    // gives a position, and null when neither tells.
    Json player_is_near(std::string_view lane) const {
        if (!self_position_source(evidence_, {}, self_, lane).empty()) return true;
        const Json* icon = champion_minimap_position(evidence_, self_.team, self_.name);
        return icon && entity_game_coord(*icon) ? Json(false) : Json();
    }

    LaneCrossings& crossings_;
    const ReminderPass& pass_;
    const Json& evidence_;
    // Stands before self_, which is built from it, as evidence_ stands before icons_: members are
    // initialized in the order of declaration.
    const std::string own_champion_;
    const OwnChampion self_;
    const bool lives_;
    const std::uint64_t observed_ms_;
    const double observed_time_;
    const Json live_champions_;
    const std::span<const Json> icons_;
};

// The moment of the match that the frame shows; none when that can't be.
std::optional<double> observed_game_time(const Json& evidence, std::uint64_t age_ms, double game_time) {
    // Without a time of its own the frame is dated back by its age: at game time 600 and an age of
    // 500 ms it shows 599.5.
    const double time = evidence["sourceGameTimeSec"].as_f64().value_or(game_time - static_cast<double>(age_ms) / 1000);
    return std::isfinite(time) && time >= 0 && time <= game_time ? std::optional(time) : std::nullopt;
}

}

Json track_lane_crossings(LaneCrossings& crossings, const ConditionContext& context) {
    const ReminderPass& pass = context.pass;
    if (!evidence::fresh_evidence_frame(pass.receipt, pass.now_ms)) {
        // Without a fresh frame nothing new is learned, so entries only age out here, those of
        // "watch" included.
        std::erase_if(crossings, [&](const auto& entry) { return is_over(entry.second, pass.now_ms); });
        return Json::object();
    }
    const auto observed = evidence::evidence_observed_at_ms(pass.receipt);
    // Must precede the subtraction below: the times are unsigned, and a frame from the future
    // would get a huge age.
    if (!observed || *observed > pass.now_ms) return Json::object();
    const auto time = observed_game_time(pass.receipt, pass.now_ms - *observed, context.player.game_time);
    return time ? CrossingWatch(crossings, context, *observed, *time).watch() : Json::object();
}

}
