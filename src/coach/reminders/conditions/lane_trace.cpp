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
    constexpr std::uint64_t oldest_ms = 1000;
    constexpr double first = 0.05, last = 0.95;
    const Json& entry = trace[side][role];
    const auto age = entry["ageMs"].as_u64();
    const auto progress = entry["progress"].as_f64();
    if (!age || !progress || *age > oldest_ms || !(*progress >= first && *progress <= last)) return {};
    if (*age == 0) return {Laner::Sight::now, *progress};
    return {entry["occluded"].as_bool() == true ? Laner::Sight::remembered : Laner::Sight::none, *progress};
}

// Seen from one team: its own base lies at 0.
class TeamView {
public:
    TeamView(const Json& trace, std::string_view side, std::optional<double> contact)
        : fronts_(trace["fronts"]), side_(side), contact_(contact ? std::optional(forward(*contact)) : std::nullopt) {}

    bool pushes(const Laner& laner, const Laner& opponent) const {
        constexpr double middle = 0.46, well_forward = 0.565, opponents_half = 0.54;
        const double own = forward(laner.progress), other = forward(opponent.progress);
        if (!laner.is_known() || own < middle || (contact_ && *contact_ < middle)) return false;
        if (opponent.is_known()) {
            const bool both_remembered = laner.sight != Laner::Sight::now && opponent.sight != Laner::Sight::now;
            const double apart = other - own;
            if (both_remembered || apart < -0.03 || apart > 0.22 || other < opponents_half) return false;
            if (contact_ && *contact_ >= 0.52 && *contact_ >= own - 0.045 && *contact_ <= other + 0.045) return true;
        } else if (laner.sight != Laner::Sight::now || own < well_forward) {
            return false;
        }
        const auto opponents_at = opponent.is_known() ? std::optional(other) : std::nullopt;
        const std::string_view others = side_ == "ally" ? "enemy" : "ally";
        return std::ranges::any_of(fronts_[side_].items(),
                                   [&](const Json& front) { return is_beside(front, own, opponent.is_known()); }) ||
               (opponents_at && std::ranges::any_of(fronts_[others].items(), [&](const Json& front) {
                    return is_beside(front, own, true) &&
                           std::abs(*opponents_at - forward(*front["progress"].as_f64())) <= 0.115;
                }));
    }

private:
    double forward(double progress) const { return side_ == "ally" ? progress : 1 - progress; }

    bool is_beside(const Json& front, double own, bool knows_opponent) const {
        const std::uint64_t oldest_ms = knows_opponent ? 1800 : 750;
        const auto progress = front["progress"].as_f64();
        const auto age = front["ageMs"].as_u64();
        if (!progress || !(*progress >= 0 && *progress <= 1) || !age || *age > oldest_ms) return false;
        const double at = forward(*progress);
        return at >= 0.54 && at >= own - 0.085 && at <= own + 0.135;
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
