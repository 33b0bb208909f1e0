/*
 * Carries a match from one answer of the game to the next and works out who holds a baron or elder
 * buff. For each new answer a RosterStep compares it with the remembered one and decides whether
 * the two are close enough to draw conclusions. Inventory changes and buffs are then updated from
 * that, and only afterwards does the new answer replace the old. After a gap the holders become
 * "unknown", and a newer take of the same objective by the team starts a new entry.
 */
#include "coach/facts/teamfight_state.hpp"
#include <algorithm>
#include <set>
#include "base/core/numbers.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/patch_version.hpp"

namespace tarnivel::coach {

namespace {

constexpr double longest_step = 3;  // seconds between two answers that belong together
// Measured on the computer's clock beside the game's own: two answers a second apart in the game
// but ten seconds apart in reality don't belong together.
constexpr std::uint64_t longest_step_ms = 3000;

struct BuffKind {
    std::string_view objective;  // empty for every other event
    double lasts = 0;
};
// A dragon not known to be an elder gives no kind, and take() then skips the event.
BuffKind buff_of(const LiveEvent& event) {
    if (event.kind == LiveEvent::Kind::baron_killed) return {"baron", 180};
    if (event.kind == LiveEvent::Kind::dragon_killed && event.is_elder == true) return {"elder", 150};
    return {};
}

// Earlier deaths have taken away what they could.
double deaths_matter_since(const TeamfightFactsState& state) {
    // With a baron taken at 1200 that somebody still holds and the last answer at 1300, kills from
    // 1200 on are looked at; with no holder left, only those from 1300 on.
    double since = state.last_game_time.value_or(0);
    for (const auto& [_, buff] : state.objective_buffs)
        if (std::ranges::any_of(buff.holders, [](const auto& holder) { return holder.second == "held"; }))
            since = std::min(since, buff.event_time);
    return since;
}

// The order counts too. Holders are kept by place, and the earlier answer is read at the same
// place, so a changed order would mix up the players.
bool has_same_players(const LiveMatch& before, const LiveMatch& now) {
    return std::ranges::equal(before.players, now.players, [](const LivePlayer& earlier, const LivePlayer& player) {
        return earlier.id == player.id && earlier.team == player.team;
    });
}

// One answer after another
class RosterStep {
public:
    // The new answer must have a game time. The step refers to the state's match, so it has to be
    // done before that match is replaced.
    RosterStep(const TeamfightFactsState& state, const LiveMatch& now, std::uint64_t now_ms)
        : before_(state.match), now_(now), last_time_(state.last_game_time), time_(*now.game_time) {
        is_continuous_ = before_.tells_events && now_.tells_events && last_time_ &&
                         time_ - *last_time_ <= longest_step &&
                         ms_since(state.updated_at_ms, now_ms) <= longest_step_ms && has_complete_roster(now_) &&
                         has_same_players(before_, now_);
        const double since = deaths_matter_since(state);
        for (const LiveEvent& event : now_.events)
            if (event.kind == LiveEvent::Kind::champion_kill && event.time >= since && event.time <= time_ &&
                event.victim)
                deaths_.push_back({event.time, *event.victim});
    }

    bool is_continuous() const { return is_continuous_; }

    // First a gap wipes what was known, then new takes come in, and losses are noted last, so that
    // a death right after a take in the same step still costs the buff.
    void update_buffs(TeamfightFactsState& state) const {
        if (!is_continuous_)
            for (auto& [_, buff] : state.objective_buffs)
                for (auto& [place, status] : buff.holders) status = "unknown";
        for (const LiveEvent& event : now_.events)
            if (event.time <= time_) take(state, event);
        for (auto& [taken, buff] : state.objective_buffs) note_losses(buff, taken.second);
    }

private:
    struct Death {
        double time;
        std::size_t victim;
    };

    void take(TeamfightFactsState& state, const LiveEvent& event) const {
        const BuffKind kind = buff_of(event);
        const LivePlayer* killer = now_.at(event.killer);
        if (kind.objective.empty() || !killer || killer->team == Team::unknown) return;
        const std::pair key{kind.objective, killer->team};
        const auto known = state.objective_buffs.find(key);
        // An event that was already taken in, or an older one, changes nothing. Otherwise the
        // holders would be worked out anew with each answer that still lists it.
        if (known != state.objective_buffs.end() && known->second.event_time >= event.time) return;

        ObjectiveBuffEntry buff{.event_time = event.time, .expires_at = event.time + kind.lasts};
        for (const LivePlayer& player : now_.of(killer->team))
            buff.holders.emplace(player.place, status_at_take(player, event.time));
        state.objective_buffs.insert_or_assign(key, std::move(buff));
    }

    // Only who was alive got it. Whoever died or came back just then may have missed it.
    std::string_view status_at_take(const LivePlayer& player, double at) const {
        // The take must lie between the two answers: with answers at 1200 and 1202 one at 1201
        // counts, while one at 1200 belongs to the step before and gives "unknown".
        const bool is_recent = is_continuous_ && at > *last_time_ && time_ - at <= longest_step;
        if (!is_recent) return "unknown";
        const auto was_dead = before_.players[player.place].dead;
        const bool died_before = std::ranges::any_of(deaths_, [&](const Death& death) {
            return death.victim == player.place && death.time > *last_time_ && death.time <= at;
        });
        // Whoever was dead before the take and is dead now is taken to have missed it. If he is
        // alive now, he came back at a moment nobody told, before or after the take.
        if (died_before || was_dead == true) return player.dead == true ? "not_granted" : "unknown";
        // Asks whether the earlier state was known, not whether he was dead: that case has
        // returned above, so a known value here means alive.
        return was_dead ? "held" : "unknown";
    }

    void note_losses(ObjectiveBuffEntry& buff, Team team) const {
        for (const LivePlayer& player : now_.of(team)) {
            if (!player.dead) {
                // Can't be undone by a later answer, since only "held" is followed further; a new
                // take has to come first.
                buff.holders[player.place] = "unknown";
                continue;
            }
            const auto holder = buff.holders.find(player.place);
            if (holder != buff.holders.end() && holder->second == "held" &&
                (*player.dead || has_died(player, buff.event_time)))
                holder->second = "lost_on_death";
        }
    }

    // Finds deaths that fall between two answers. A player who is alive in both but whose deaths
    // went from 3 to 4 has died, even if no kill event names him.
    bool has_died(const LivePlayer& player, double since) const {
        const LivePlayer* earlier = before_.at(player.place);
        const auto count = player.scores.deaths, count_before = earlier ? earlier->scores.deaths : std::nullopt;
        return (count && count_before && *count > *count_before) ||
               std::ranges::any_of(
                   deaths_, [&](const Death& death) { return death.victim == player.place && death.time >= since; });
    }

    const LiveMatch &before_, &now_;
    std::optional<double> last_time_;
    double time_;
    std::vector<Death> deaths_;
    bool is_continuous_ = false;
};

}

// Ids are gathered in a set, so an empty id or one that occurs twice leaves fewer ids than players
// and the roster doesn't count as complete.
bool has_complete_roster(const LiveMatch& match) {
    std::set<std::string_view> ids;
    for (const LivePlayer& player : match.players)
        if (!player.id.empty()) ids.insert(player.id);
    return match.players.size() == 2 * team_size && ids.size() == match.players.size() &&
           std::ranges::count(match.players, Team::order, &LivePlayer::team) == team_size &&
           std::ranges::count(match.players, Team::chaos, &LivePlayer::team) == team_size;
}

void update_teamfight_state(TeamfightFactsState& state, std::string_view game_id, const LiveMatch& match,
                            std::uint64_t now_ms) {
    const auto time = match.game_time;
    if (game_id.empty() || !time) {
        state = {};
        return;
    }
    // A game time that runs backwards is treated as a new match. A state without a time compares
    // as smaller, so the first answer doesn't get here by that.
    if (state.game_id != game_id || state.last_game_time > *time) state = {.game_id = std::string(game_id)};
    // While the game clock stands still nothing is taken in, and updated_at_ms stays too, so the
    // facts go stale after three seconds.
    if (state.last_game_time == *time) return;

    const RosterStep step(state, match, now_ms);
    update_inventory_changes(state.inventory_changes, match, step.is_continuous());
    step.update_buffs(state);

    // Replaced only now, because the step above still reads the old match.
    state.match = match;
    state.last_game_time = time;
    state.updated_at_ms = now_ms;
}

}
