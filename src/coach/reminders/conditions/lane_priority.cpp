#include "coach/reminders/conditions/lane_priority.hpp"
#include <algorithm>
#include <cmath>
#include <optional>
#include <string_view>
#include "base/core/json_fields.hpp"
#include "base/game/lane_roles.hpp"
#include "coach/reminders/conditions/lane_trace.hpp"
#include "coach/reminders/conditions/truth.hpp"

namespace tarnivel::coach {

namespace {

using Team = std::optional<std::string_view>;  // "ally" or "enemy": whose minions push
constexpr std::string_view ally = "ally", enemy = "enemy";

constexpr std::uint64_t usable_ms = 2500, fresh_ms = 750;

// Places are parts of the lane as that team sees it whose push is in question: its own base lies at 0, the other one
// at 1. While nobody pushes, the minions fight around the middle, between 0.46 and 0.54. Who pushes has come to them,
// and his opponent keeps behind them.
constexpr double past_middle = 0.52;  // where minions meet who have surely left the middle
constexpr double behind_fight = 0.54;
constexpr double beside = 0.09;  // a laner and the minions that he stands with

struct Range {
    double from = 0, to = 1;
    bool contains(double value) const { return value >= from && value <= to; }
};

std::optional<double> progress_of(const Json& value) {
    const auto progress = value.as_f64();
    return progress && Range().contains(*progress) ? progress : std::nullopt;
}

bool at_least(std::optional<double> value, double limit) { return value && *value >= limit; }

// Of the two who play at the bottom, the one who counts; none when they stand too far from each other.
enum class Pick { furthest, nearest };
std::optional<double> bot_pair_progress(const Json& side, Pick pick) {
    constexpr double together = 0.17;
    const auto carry = side["ADC"].as_f64(), support = side["SUPPORT"].as_f64();
    if (!carry || !support) return carry ? carry : support;
    if (std::abs(*carry - *support) > together) return {};
    return pick == Pick::furthest ? std::max(*carry, *support) : std::min(*carry, *support);
}

// Whether one of those who play the lane for the player's team is dead, at home or badly hurt
bool lane_ally_unavailable(const Json& readings, std::string_view lane, std::uint64_t now_ms) {
    constexpr double hurt = 25;
    return std::ranges::any_of(lane_role_codes(lane), [&](std::string_view position) {
        if (readings["allyPositions"][position]["dead"].as_bool() == true) return true;
        const Json& state = readings["allies"][position];
        const bool is_current = state["expiresAtMs"].as_u64().value_or(0) > now_ms;
        const auto health = state["health"].as_f64();
        return is_current && (state["home"].as_bool() == true || (health && *health < hurt));
    });
}

class LanePriority {
public:
    LanePriority(const Json& readings, std::string_view lane, std::uint64_t evidence_age_ms, std::uint64_t now_ms)
        : readings_(readings),
          lane_(lane),
          wave_(readings["laneWaves"][lane]),
          trace_(readings["laneCrossings"]["laneTrace"][lane]),
          bottom_(readings["laneCrossings"]["bottomProgress"]),
          evidence_age_(evidence_age_ms),
          now_(now_ms),
          age_(wave_["ageMs"].as_u64()),
          push_(text_of(wave_["push"])),
          movement_(text_of(readings["waveMovement"][lane])),
          mine_(readings["laneCrossings"]["laneProgress"][lane]["my"].as_f64()),
          theirs_(readings["laneCrossings"]["laneProgress"][lane]["enemy"].as_f64()) {
        const auto contact_age = wave_["contactAgeMs"].as_u64();
        if (is_fresh() && lane == "mid" && contact_age && *contact_age <= fresh_ms)
            contact_ = progress_of(wave_["contact"]);
    }

    std::string_view priority() const {
        if (!age_ || *age_ > usable_ms || !wave_["push"].is_text()) return {};
        const Team estimate = estimated_push();
        if (!estimate) return shows_push() ? priority_by_minions() : std::string_view();
        if (shows_both_fronts() && push_ != *estimate && push_ != "even") return {};
        if (estimate == enemy) return is_over("my") != Truth::yes && movement_ != "toward_them" ? "priority_enemy" : "";
        return is_over("enemy") != Truth::yes && movement_ != "toward_us" && allies_are_there() ? "priority_ally" : "";
    }
    std::uint64_t priority_age_ms() const { return std::max(age_.value_or(0), evidence_age_); }

    std::string_view masked_priority() const {
        if (evidence_age_ > fresh_ms || wave_["bothFronts"].as_bool() == true) return {};
        if (!is_fresh() && !(lane_ == "bot" && !age_ && (own_carry_pushes() || enemy_carry_pushes()))) return {};
        const Seeming seeming = seeming_push();
        if (seeming.enemy) return masked_enemy(seeming);
        const bool is_own = seeming.ally || is_surely_over("my");
        if (lane_ == "bot" && enemy_carry_is_up()) return is_surely_over("my") ? masked_ally() : masked_enemy(seeming);
        return is_own || (lane_ == "bot" && own_carry_pushes()) ? masked_ally() : "";
    }

private:
    bool is_fresh() const { return age_ && *age_ <= fresh_ms; }
    bool is_observed() const { return text_of(wave_["positionSource"]) == "observed"; }
    bool is_from(std::string_view source) const { return text_of(wave_["source"]) == source; }
    bool shows_both_fronts() const { return is_observed() && is_from("dots") && wave_["bothFronts"].as_bool() == true; }
    bool allies_are_there() const { return !lane_ally_unavailable(readings_, lane_, now_); }

    // Whether the lane's players of a side are over the river
    Truth is_over(std::string_view side) const {
        const Json& crossing = readings_["laneCrossings"][side][lane_];
        return crossing["expiresAtMs"].as_u64().value_or(0) > now_ ? truth_of(crossing["over"].as_bool())
                                                                   : Truth::unknown;
    }
    bool is_surely_over(std::string_view side) const { return is_over(side) == Truth::yes; }

    static std::optional<double> seen_by(std::string_view team, std::optional<double> progress) {
        return team == ally || !progress ? progress : std::optional(1 - *progress);
    }
    struct Laners {
        std::optional<double> own, across;
    };
    static Laners seen_by(std::string_view team, Laners ours) {
        return team == ally ? ours : Laners{seen_by(team, ours.across), seen_by(team, ours.own)};
    }
    template <class Pushes>
    static Team who(Pushes pushes) {
        return pushes(enemy) ? Team(enemy) : pushes(ally) ? Team(ally) : std::nullopt;
    }

    std::uint64_t dots(std::string_view side) const {
        return wave_[side == ally ? "allyDots" : "enemyDots"].as_u64().value_or(0);
    }
    std::optional<double> front(std::string_view side) const {
        return progress_of(wave_[side == ally ? "allyFront" : "enemyFront"]);
    }
    // Whether a side's minions are seen in the half that the team pushes into. Those that come from there count once
    // they have passed their inner turret.
    bool has_front_ahead_of(std::string_view team, std::string_view side) const {
        constexpr double ahead = 0.55, inner_turret = 0.85;
        const auto at = seen_by(team, front(side));
        return dots(side) >= 2 && at && Range{ahead, side == team ? 1 : inner_turret}.contains(*at);
    }

    // The two laners face each other.
    bool have_met() const {
        constexpr double furthest = 0.2;
        return mine_ && theirs_ && Range{0, furthest}.contains(*theirs_ - *mine_);
    }
    bool have_surely_met() const {
        return have_met() && is_over("my") != Truth::unknown && is_over("enemy") != Truth::unknown;
    }

    Team estimated_push() const {
        const bool is_seen = is_from("laners") || is_from("dots");
        const Team trace = is_fresh() ? lane_trace_push(trace_, lane_, contact_) : std::nullopt;
        if (is_fresh() && lane_ == "bot" && is_seen) {
            const Team bottom = bottom_push();
            return bottom ? bottom : trace;
        }
        Team found;
        if (contact_ && have_surely_met()) found = push_by_contact();
        if (!contact_ && have_surely_met() && is_seen && !shows_both_fronts()) found = push_by_laners();
        return found ? found : trace;
    }

    Team push_by_contact() const {
        constexpr double keeps_up = 0.465;
        // Or the minions haven't left the middle yet, but both laners have already moved far.
        constexpr double nearly_past = 0.485, moved_up = 0.51, moved_back = 0.6;
        return who([&](std::string_view team) {
            const auto [own, across] = seen_by(team, {mine_, theirs_});
            const auto contact = seen_by(team, contact_);
            return (at_least(contact, past_middle) && at_least(own, keeps_up) && at_least(across, behind_fight)) ||
                   (at_least(contact, nearly_past) && at_least(own, moved_up) && at_least(across, moved_back));
        });
    }

    // One side's minions are at their own laner, and none of the other's are seen.
    Team push_by_laners() const {
        return who([&](std::string_view team) {
            const std::string_view others = team == ally ? enemy : ally;
            return dots(team) == 0 && both_moved_for(team) && has_front_ahead_of(team, others) &&
                   std::abs(*seen_by(team, {mine_, theirs_}).across - *seen_by(team, front(others))) <= beside;
        });
    }

    // Whether both laners have moved on: then they say enough without the place where the minions meet.
    bool both_moved_for(std::string_view team) const {
        constexpr double moved_up = 0.48, moved_back = 0.56;
        const auto [own, across] = seen_by(team, {mine_, theirs_});
        return at_least(own, moved_up) && at_least(across, moved_back);
    }

    // With two players on each side their places say less, so that the minions have to agree.
    Team bottom_push() const {
        constexpr double moved_up = 0.49, moved_back = 0.56, ahead = 0.55;
        constexpr Range apart{-0.03, 0.17};  // who fight stand in each other
        constexpr Range between_inner_turrets{0.15, 0.85};
        const auto mine = bot_pair_progress(bottom_["my"], Pick::furthest),
                   theirs = bot_pair_progress(bottom_["enemy"], Pick::nearest);
        const auto meet = wave_["meet"].as_f64(), carry = own_carry();
        if (!mine || !theirs || !apart.contains(*theirs - *mine) || (!carry && !enemy_carry()) || !meet ||
            !between_inner_turrets.contains(*meet) || !Range{*mine - beside, *theirs + beside}.contains(*meet) ||
            dots(ally) + dots(enemy) < 2)
            return {};
        const double other = enemy_carry().value_or(*theirs);
        return who([&](std::string_view team) {
            // That his own team pushes is only told where its carry is seen to.
            const auto [own, across] = seen_by(team, {team == ally ? carry : carry.value_or(*mine), other});
            return at_least(own, moved_up) && at_least(across, moved_back) && at_least(seen_by(team, meet), ahead);
        });
    }

    // Whether the minions that were seen say enough themselves
    bool shows_push() const {
        const bool by_laners = is_observed() && is_from("laners") && one_of(push_, {ally, enemy}) &&
                               (has_front_ahead_of(push_, ally) || has_front_ahead_of(push_, enemy));
        const bool by_screen = lane_ == "mid" && is_fresh() && text_of(wave_["positionSource"]) == "screen_contact";
        return by_laners || shows_both_fronts() || by_screen;
    }

    std::string_view priority_by_minions() const {
        const Truth mine = is_over("my"), theirs = is_over("enemy");
        if (push_ == enemy)
            return theirs == Truth::yes && mine != Truth::yes && movement_ != "toward_them" ? "priority_enemy" : "";
        if (!allies_are_there()) return {};
        if (push_ == ally)
            return mine == Truth::yes && theirs != Truth::yes && movement_ != "toward_us" ? "priority_ally" : "";
        const bool is_steady = movement_.empty() || movement_ == "steady";
        return push_ == "even" && mine == Truth::no && theirs == Truth::no && is_steady ? "priority_even" : "";
    }

    std::optional<double> own_carry() const { return bottom_["my"]["ADC"].as_f64(); }
    std::optional<double> enemy_carry() const { return bottom_["enemy"]["ADC"].as_f64(); }
    bool own_carry_pushes() const { return at_least(own_carry(), behind_fight) && !is_surely_over("enemy"); }
    bool enemy_carry_is_up() const { return at_least(seen_by(enemy, enemy_carry()), behind_fight); }
    bool enemy_carry_pushes() const { return enemy_carry_is_up() && !is_surely_over("my"); }

    // Whose push it looks like. Both can be.
    struct Seeming {
        bool enemy = false, ally = false;
    };
    Seeming seeming_push() const {
        return {.enemy = is_surely_over("enemy") || seems_to_push(enemy), .ally = seems_to_push(ally)};
    }
    bool seems_to_push(std::string_view team) const {
        // One laner who has moved with the minions is enough, an enemy only when he has come to the middle.
        const double keeps_up = team == ally ? 0.465 : 0.5;
        const auto [own, across] = seen_by(team, {mine_, theirs_});
        return (at_least(seen_by(team, contact_), past_middle) &&
                (at_least(own, keeps_up) || at_least(across, behind_fight))) ||
               (have_met() && both_moved_for(team) && (contact_ || push_ == team));
    }

    std::string_view masked_enemy(Seeming seeming) const {
        if (is_surely_over("my")) return is_surely_over("enemy") ? "" : masked_ally();
        const bool is_contradicted =
            push_ == ally || movement_ == "toward_them" || (contact_ && *contact_ > past_middle);
        if (!is_contradicted) return "priority_enemy";
        const bool is_own = seeming.ally ? !is_surely_over("enemy") : lane_ == "bot" && own_carry_pushes();
        return is_own ? masked_ally() : "";
    }
    std::string_view masked_ally() const {
        const bool is_contradicted = push_ == enemy || movement_ == "toward_us" ||
                                     (contact_ && *contact_ < 1 - past_middle) || !allies_are_there();
        return is_contradicted ? "" : "priority_ally";
    }

    const Json& readings_;
    const std::string_view lane_;
    const Json &wave_, &trace_, &bottom_;
    const std::uint64_t evidence_age_, now_;
    const std::optional<std::uint64_t> age_;
    const std::string_view push_, movement_;
    const std::optional<double> mine_, theirs_;  // how far the laners of top and mid are
    std::optional<double> contact_;              // where the minions meet on the screen, just now
};

}

void estimate_lane_wave_priority(Json& readings, const Json& visual_evidence, std::uint64_t now_ms) {
    const auto observed = visual_evidence["observedAtMs"].as_u64();
    if (!observed || *observed > now_ms || now_ms - *observed > usable_ms) return;
    for (const std::string_view lane : {"top", "mid", "bot"}) {
        if (!std::as_const(readings)["laneWaves"][lane].is_object()) continue;
        const LanePriority estimate(readings, lane, now_ms - *observed, now_ms);
        const std::string_view priority = estimate.priority();
        const std::string_view masked = priority.empty() ? estimate.masked_priority() : "";
        const std::uint64_t age_ms = estimate.priority_age_ms();
        Json& wave = readings.member("laneWaves").member(lane);
        if (!priority.empty()) {
            wave.set("priority", priority);
            wave.set("priorityAgeMs", age_ms);
        }
        if (!masked.empty()) wave.set("maskedPriority", masked);
    }
}

}
