#include "coach/reminders/conditions/lane_trace.hpp"
#include <algorithm>
#include <cmath>

namespace tarnivel::coach {

namespace {

struct Laner {
    enum class Sight { remembered, now, none } sight = Sight::none;
    double progress = 0;

    bool is_known() const { return sight != Sight::none; }
};

Laner laner_of(const Json& trace, std::string_view side, std::string_view role) {
    constexpr std::uint64_t oldest_ms = 1000;    // he may have turned round since
    constexpr double first = 0.05, last = 0.95;  // beyond them he is at a base, not in the lane
    const Json& entry = trace[side][role];
    const auto age = entry["ageMs"].as_u64();
    const auto progress = entry["progress"].as_f64();
    if (!age || !progress || *age > oldest_ms || !(*progress >= first && *progress <= last)) return {};
    if (*age == 0) return {Laner::Sight::now, *progress};
    return {entry["occluded"].as_bool() == true ? Laner::Sight::remembered : Laner::Sight::none, *progress};
}

// Seen from one team: its own base lies at 0. While nobody pushes, the minions fight between 0.46 and 0.54.
class TeamView {
public:
    TeamView(const Json& trace, std::string_view side, std::optional<double> contact)
        : fronts_(trace["fronts"]), side_(side), contact_(contact ? std::optional(forward(*contact)) : std::nullopt) {}

    bool pushes(const Laner& laner, const Laner& opponent) const {
        constexpr double before_fight = 0.46, behind_fight = 0.54, past_middle = 0.52;
        constexpr double alone = 0.565;                     // so far he only comes with minions, whoever stands across
        constexpr double closest = -0.03, furthest = 0.22;  // who fight may stand in each other
        constexpr double reach = 0.045;                     // of a laner, to where the minions meet
        const double own = forward(laner.progress), other = forward(opponent.progress);
        if (!laner.is_known() || own < before_fight || (contact_ && *contact_ < before_fight)) return false;
        if (opponent.is_known()) {
            const bool both_remembered = laner.sight != Laner::Sight::now && opponent.sight != Laner::Sight::now;
            const double apart = other - own;
            if (both_remembered || apart < closest || apart > furthest || other < behind_fight) return false;
            if (contact_ && *contact_ >= past_middle && *contact_ >= own - reach && *contact_ <= other + reach)
                return true;
        } else if (laner.sight != Laner::Sight::now || own < alone) {
            return false;
        }
        const auto opponents_at = opponent.is_known() ? std::optional(other) : std::nullopt;
        const std::string_view others = side_ == "ally" ? "enemy" : "ally";
        constexpr double with_opponent = 0.115;  // the minions that he stands with
        return std::ranges::any_of(fronts_[side_].items(),
                                   [&](const Json& front) { return is_beside(front, own, opponent.is_known()); }) ||
               (opponents_at && std::ranges::any_of(fronts_[others].items(), [&](const Json& front) {
                    return is_beside(front, own, true) &&
                           std::abs(*opponents_at - forward(*front["progress"].as_f64())) <= with_opponent;
                }));
    }

private:
    double forward(double progress) const { return side_ == "ally" ? progress : 1 - progress; }

    bool is_beside(const Json& front, double own, bool knows_opponent) const {
        constexpr double past_fight = 0.54, behind = 0.085, ahead = 0.135;  // minions walk before their laner
        // The opponent's place confirms what is older than this moment.
        const std::uint64_t oldest_ms = knows_opponent ? 1800 : 750;
        const auto progress = front["progress"].as_f64();
        const auto age = front["ageMs"].as_u64();
        if (!progress || !(*progress >= 0 && *progress <= 1) || !age || *age > oldest_ms) return false;
        const double at = forward(*progress);
        return at >= past_fight && at >= own - behind && at <= own + ahead;
    }

    const Json& fronts_;
    const std::string_view side_;
    const std::optional<double> contact_;
};

}

std::optional<std::string_view> lane_trace_push(const Json& trace, std::string_view lane,
                                                std::optional<double> contact) {
    const std::string_view role = lane == "top" ? "TOP" : lane == "mid" ? "MID" : "ADC";
    const Laner ally = laner_of(trace, "ally", role), enemy = laner_of(trace, "enemy", role);
    // At the bottom a support stands in for a carry who isn't seen, but only as an opponent.
    auto as_opponent = [&](const Laner& laner, std::string_view side) {
        return laner.is_known() || lane != "bot" ? laner : laner_of(trace, side, "SUPPORT");
    };
    const bool ally_pushes = TeamView(trace, "ally", contact).pushes(ally, as_opponent(enemy, "enemy"));
    const bool enemy_pushes = TeamView(trace, "enemy", contact).pushes(enemy, as_opponent(ally, "ally"));
    if (ally_pushes == enemy_pushes) return {};
    return ally_pushes ? "ally" : "enemy";
}

}
