#include "coach/questions/fights/group_fight.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/text.hpp"
#include "base/game/champion_identity.hpp"
#include "base/game/lane_roles.hpp"
#include "coach/facts/fight_odds.hpp"
#include "coach/questions/answer_phrases.hpp"

namespace tarnivel::coach {

namespace {

using Places = std::vector<std::size_t>;

class GroupFight {
public:
    GroupFight(const CoachLiveContext& context, const Json& plan, std::string_view locale)
        : match_(context.match()), locale_(locale) {
        for (const Json& id : plan["players"].items()) named_.push_back(parse_u64(text_of(id).substr(1)).value_or(0));
        const bool names_friend = std::ranges::any_of(
            named_, [&](std::size_t place) { return match_.at(place) && match_.is_ally(*match_.at(place)); });
        for (const LivePlayer& player : match_.players) {
            if (player.dead == true) continue;
            if (match_.is_ally(player) && (!names_friend || is_named(player) || &player == match_.me()))
                allies_.push_back(player.place);
            if (match_.is_enemy(player) && fights(player, names_friend)) enemies_.push_back(player.place);
        }
        odds_ = assess_fight_odds(
            {.match = match_, .game_time = context.game_time, .power_window = context.lane_meta["teamPowerContext"]},
            {allies_, enemies_});
    }

    LiveAnswer answer() const {
        constexpr int clear = 2;
        if (enemies_.empty()) return say("group.dead");
        if (!named_.empty() && match_.own_dead() == true)
            return say("score.respawn", fmt::arg("time", timing_phrase(match_.me()->respawns_in.value_or(0), locale_)));
        for (const std::size_t place : named_)
            if (const LivePlayer* mate = match_.at(place); mate && match_.is_ally(*mate) && mate->dead == true)
                return say("group.friend_dead", fmt::arg("name", everyday_champion_name(mate->champion_name, locale_)),
                           fmt::arg("time", timing_phrase(mate->respawns_in.value_or(0), locale_)));
        const int score = odds_.score() + for_numbers();
        if (std::abs(score) < clear) return say("group.even");
        const int sign = score > 0 ? 1 : -1;
        return say(sign > 0 ? "group.win" : "group.lose", fmt::arg("why", reasons(sign)));
    }

private:
    bool is_named(const LivePlayer& player) const { return std::ranges::find(named_, player.place) != named_.end(); }

    // "Can Teemo and I take these two" is about those who play where they do.
    bool fights(const LivePlayer& enemy, bool names_friend) const {
        const bool names_enemy = std::ranges::any_of(
            named_, [&](std::size_t place) { return match_.at(place) && match_.is_enemy(*match_.at(place)); });
        if (names_enemy) return is_named(enemy);
        if (!names_friend) return true;
        const auto lanes = roles_beside(match_.me() ? match_.me()->role : MatchRole::unknown);
        return lanes.empty() || std::ranges::find(lanes, enemy.role) != lanes.end();
    }

    // One player more weighs as much as clearly better items.
    int for_numbers() const { return 2 * (static_cast<int>(allies_.size()) - static_cast<int>(enemies_.size())); }

    std::string reasons(int sign) const {
        constexpr std::size_t most = 2;
        std::vector<std::pair<int, std::string_view>> all{{for_numbers(), "numbers"},
                                                          {odds_.equipment_points, "items"},
                                                          {odds_.level_points, "levels"},
                                                          {odds_.buff_points, "buffs"},
                                                          {odds_.phase_points, "phase"}};
        std::erase_if(all, [&](const auto& reason) { return reason.first * sign <= 0; });
        std::ranges::stable_sort(all, std::greater(), [](const auto& reason) { return std::abs(reason.first); });
        std::vector<std::string> told;
        for (const auto& [points, name] : all)
            if (told.size() < most)
                told.push_back(native_text(locale_, fmt::format("group.{}.{}", name, sign > 0 ? "ours" : "theirs"),
                                           fmt::arg("own", allies_.size()), fmt::arg("enemy", enemies_.size())));
        return join(told, native_text(locale_, "duel.comma"));
    }

    template <class... Parts>
    LiveAnswer say(std::string_view key, const Parts&... parts) const {
        LiveAnswer answer =
            plain_answer("fight_assessment", key, std::string(native_text(locale_, key, parts...)), locale_);
        if (named_.empty()) answer.situation = native_text(locale_, "group.everybody");
        return answer;
    }

    const LiveMatch& match_;
    const std::string_view locale_;
    Places named_, allies_, enemies_;
    FightOdds odds_;
};

}

LiveAnswer answer_group_fight(const CoachLiveContext& context, const Json& plan, std::string_view locale) {
    return GroupFight(context, plan, locale).answer();
}

}
