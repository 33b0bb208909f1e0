/*
 * Judges whether a match can be ended now, by either team. The fallen buildings come from the
 * match's events, the defenders from who lives or respawns in time, and the player's way from his
 * position on the map. For his own team a short-lived object gathers all this once and then picks
 * the first text that fits; two entry points share it and differ in the text for a refusal. For
 * the enemies a simpler count with the same margins is enough.
 */
#include "coach/questions/pushes/end_answer.hpp"
#include <algorithm>
#include <set>
#include <vector>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/game/lane_paths.hpp"
#include "coach/facts/battlefield.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/questions/answer_phrases.hpp"
#include "coach/questions/pushes/fallen_inhibitors.hpp"
#include "coach/reminders/conditions/buildings.hpp"

namespace tarnivel::coach {

namespace {

// What has fallen of the enemies' base and doesn't stand again yet
struct OpenBase {
    std::size_t inhibitors = 0, nexus_turrets = 0;

    // Two fallen turrets alone don't open the nexus: once the inhibitors stand again it counts as
    // closed.
    bool is_nexus_open() const { return inhibitors > 0 && nexus_turrets >= 2; }
};

OpenBase open_base_of(const LiveMatch& match, Team owner, double now) {
    constexpr double nexus_turret_returns = 180;  // seconds
    std::set<double> nexus_turrets;               // by when they fell: the two may share a name
    // A turret that fell at 1500 counts as down until just before 1680. Events later than the
    // given time are ignored.
    for (const LiveEvent& event : match.events)
        if (event.kind == LiveEvent::Kind::turret_killed && event.building && event.building->tier == "nexus" &&
            event.owner == owner && event.time <= now && now - event.time < nexus_turret_returns)
            nexus_turrets.insert(event.time);
    return {fallen_inhibitors(match, owner, now).size(), nexus_turrets.size()};
}

class EndQuestion {
public:
    EndQuestion(const CoachLiveContext& context, std::string_view locale)
        : match_(context.match()),
          now_(context.game_time),
          locale_(locale),
          base_(open_base_of(match_, other_team(match_.own_team), now_)),
          enemy_team_(team_label(other_team(match_.own_team))) {
        const Json view = battlefield_view(context.sightings, match_, now_);
        if (const auto x = view["me"][0].as_f64(), y = view["me"][1].as_f64(); x && y) at_ = MapPoint{*x, *y};
        // Whoever isn't known to be dead counts as alive. A dead enemy without a known respawn
        // time gets 0 seconds and is thus expected back at once, which errs on the careful side.
        for (const LivePlayer& player : match_.players) {
            if (player.dead != true)
                ++(match_.is_ally(player) ? allies_ : enemies_);
            else if (match_.is_enemy(player))
                back_in_.push_back(player.respawns_in.value_or(0));
        }
        // Sorted so that the first entry is the next to return, which the text about the dead
        // relies on.
        std::ranges::sort(back_in_);
    }

    // The order matters: a dead player waits whatever the numbers say, and ending goes before all
    // advice to hold. The argument is the text key for a refusal, which differs with what was
    // asked.
    LiveAnswer answer(std::string_view no) const {
        if (match_.own_dead() == true)
            return say("wait_respawn", base_.inhibitors == 0 ? "end.dead.closed" : "end.dead");
        if (can_end()) return say("end", base_.is_nexus_open() ? "end.yes.open" : "end.yes");
        // A lead of one is too little while the nexus is closed, but enough to look for a fight
        // first. With the nexus open it would already have counted as a chance to end.
        if (base_.inhibitors > 0) return say("hold", lead() > 0 ? "end.fight_first" : no);
        return lead() >= clear_lead ? say("push", "end.inhibitor_first") : say("hold", no);
    }

    bool can_end() const {
        if (match_.own_dead() == true || base_.inhibitors == 0) return false;
        // An open nexus needs one player more than the defenders, a closed one two, as turrets
        // still have to fall.
        return lead() >= (base_.is_nexus_open() ? 1 : clear_lead);
    }
    bool is_in_their_base() const { return match_.own_dead() != true && at_ && in_team_base_area(enemy_team_, *at_); }

private:
    static constexpr int clear_lead = 2;

    int lead() const { return allies_ - defenders(); }
    // Who lives before the nexus can have fallen; all of them are believed to be there.
    int defenders() const {
        constexpr double usual_way = 10, for_nexus = 10, for_a_turret = 6;
        // The lower limit of 1 keeps a speed of 0 from dividing the distance by zero.
        const auto speed = std::max(match_.own.steady_speed(), 1.0);
        const double way = at_ ? distance(*at_, team_fountain(enemy_team_)) / speed : usual_way;
        // Limited to 2 before subtracting, because the count is unsigned and three recorded falls
        // would wrap around.
        const double turrets = static_cast<double>(2 - std::min<std::size_t>(base_.nexus_turrets, 2));
        // With an unknown position and both turrets up this is 10 + 10 + 2 * 6 = 32 seconds: an
        // enemy back in 31 defends, one back in 32 comes too late.
        const double takes = way + for_nexus + turrets * for_a_turret;
        const auto back = std::ranges::count_if(back_in_, [&](double seconds) { return seconds < takes; });
        return enemies_ + static_cast<int>(back);
    }

    // Who is dead now and defends then has to be spoken of, or the number sounds wrong.
    std::string their_defenders() const {
        return native_text(locale_, defenders() > enemies_ ? "end.defenders.back" : "end.defenders",
                           fmt::arg("enemies", defenders()));
    }
    // "3 of them are dead, the first is back in 12s"
    std::string their_dead() const {
        if (back_in_.empty()) return std::string(native_text(locale_, "end.all_alive"));
        return native_text(locale_, back_in_.size() == 1 ? "end.one_dead" : "end.dead_enemies",
                           fmt::arg("count", back_in_.size()),
                           fmt::arg("time", timing_phrase(back_in_.front(), locale_)));
    }
    std::string their_base() const {
        if (base_.is_nexus_open()) return std::string(native_text(locale_, "end.base.nexus"));
        return native_text(locale_, base_.inhibitors == 0 ? "end.base.closed" : "end.base.inhibitors",
                           fmt::arg("count", base_.inhibitors), fmt::arg("is", base_.inhibitors == 1 ? "is" : "are"));
    }

    LiveAnswer say(std::string_view stance, std::string_view key) const {
        // All texts get the same values, whichever they use; a respawn time that isn't known
        // becomes 0.
        const auto respawn = match_.me() ? match_.me()->respawns_in : std::nullopt;
        LiveAnswer answer = plain_answer(
            "team_plan", stance,
            native_text(locale_, key, fmt::arg("dead", their_dead()), fmt::arg("defenders", their_defenders()),
                        fmt::arg("time", timing_phrase(respawn.value_or(0), locale_))),
            locale_);
        answer.copy_id = "live_question.end";
        answer.situation = their_base();
        // The enemies alive are those of this moment, so the number can be lower than the
        // defenders in the text, which include those who return in time.
        answer.evidence = Json::object({{"inhibitorsDown", base_.inhibitors},
                                        {"nexusTurretsDown", base_.nexus_turrets},
                                        {"alliesAlive", allies_},
                                        {"enemiesAlive", enemies_}});
        return answer;
    }

    // The constructor fills the fields in this order, and the open base is worked out from the
    // match and the time: both have to stay declared before it.
    const LiveMatch& match_;
    const double now_;
    const std::string_view locale_;
    const OpenBase base_;
    const std::string_view enemy_team_;
    std::optional<MapPoint> at_;
    int allies_ = 0, enemies_ = 0;  // who live
    std::vector<double> back_in_;   // seconds, of the dead enemies
};

}

LiveAnswer answer_end(const CoachLiveContext& context, std::string_view locale) {
    return EndQuestion(context, locale).answer("end.no");
}

LiveAnswer answer_whether_they_end(const CoachLiveContext& context, std::string_view locale) {
    constexpr double usual_way = 20;  // to the nexus, and through it
    const LiveMatch& match = context.match();
    const OpenBase base = open_base_of(match, match.own_team, context.game_time);
    // The time for the way goes only into the count of defenders; the attackers are counted as
    // they are now.
    const LivingPlayers defenders = count_living_players(match, usual_way);
    const int attackers = count_living_players(match).enemy;
    const bool is_open = base.inhibitors > 0;
    // Four attackers against three defenders end it only through an open nexus; with turrets left
    // they need five.
    const bool can_end = is_open && attackers > defenders.own + (base.is_nexus_open() ? 0 : 1);
    const std::string_view key = can_end ? "end.they.yes" : is_open ? "end.they.defended" : "end.they.closed";
    LiveAnswer answer = plain_answer(
        "team_plan", key,
        native_text(locale, key, fmt::arg("attackers", attackers), fmt::arg("defenders", defenders.own)), locale);
    answer.affirms = can_end;
    return answer;
}

std::optional<LiveAnswer> end_in_reach(const CoachLiveContext& context, std::string_view locale) {
    const EndQuestion question(context, locale);
    // Both tests fail for a dead player, so he gets nothing here and the wait for his respawn is
    // never the answer.
    if (!question.can_end() && !question.is_in_their_base()) return {};
    return question.answer("end.leave");  // he hasn't asked whether he can
}

}
