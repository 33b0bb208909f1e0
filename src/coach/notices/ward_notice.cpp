/*
 * Tells a player that the opponent in the same role holds fewer control wards than at the last
 * look, going by item counts alone. evaluate_ward_notice settles match and role, removes expired
 * notices and lets WardPass compare the opponents' counts with those kept in the state. New
 * notices go both to the caller and into state.active, where ward_notice_is_current later looks
 * them up. The counts are replaced at the end of the pass, so that a fall is seen once.
 */
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "coach/notices/match_notices.hpp"

namespace tarnivel::coach {

namespace {

// After one of the two outer turrets has fallen, nobody wards that lane as before.
bool lane_has_opened(const TickView& tick) {
    // A jungler has no lane of their own here, so fallen turrets don't end these notices for them.
    // The roles other than top, mid and jungle share BOT.
    if (tick.role == MatchRole::jungle) return false;
    const std::string_view lane =
        one_of(tick.role, {MatchRole::top, MatchRole::mid}) ? match_role_label(tick.role) : "BOT";
    return std::ranges::any_of(tick.match.events, [&](const LiveEvent& event) {
        return event.building && event.building->tier == "outer" && event.building->lane == lane;
    });
}

Json notice_of(const OpponentItems& opponent, std::uint64_t before, std::uint64_t after, std::string event_key,
               const TickView& tick) {
    // There are two ends: five seconds for the display, fifteen for the notice itself. before must
    // be greater than after, since the difference is unsigned: 2 and 0 give 2.
    constexpr std::uint64_t holds_ms = 15'000, shown_ms = 5000;
    return Json::object({{"schemaVersion", "ward_notice_v1"},
                         {"gameId", tick.game_key},
                         {"role", match_role_label(tick.role)},
                         {"eventKey", std::move(event_key)},
                         {"kind", "control_ward_inventory_decrease"},
                         {"itemId", control_ward},
                         {"targetChampion", opponent.champion},
                         {"targetRole", opponent.lane},
                         {"beforeCount", before},
                         {"afterCount", after},
                         {"itemCount", before - after},
                         {"evidence", "inventory_decrease"},
                         {"placementConfirmed", false},
                         {"wardLocationKnown", false},
                         {"grantsActionPermission", false},
                         {"observedAtMs", tick.now_ms},
                         {"observedGameTime", tick.match.game_time.value_or(0)},
                         {"displayExpiresAtMs", tick.now_ms + shown_ms},
                         {"expiresAtMs", tick.now_ms + holds_ms}});
}

class WardPass {
public:
    WardPass(WardNoticeState& state, const TickView& tick)
        : state_(state), tick_(tick), lane_is_open_(lane_has_opened(tick)) {}

    std::vector<Json> run(const std::vector<OpponentItems>& opponents) {
        std::vector<Json> notices;
        std::map<std::string, std::uint64_t, std::less<>> wards;
        for (const OpponentItems& opponent : opponents) {
            const auto held = opponent.items.find(control_ward);
            const std::uint64_t now = held == opponent.items.end() ? 0 : held->second;
            const auto before = state_.control_wards.find(opponent.champion);
            // An opponent seen for the first time has no earlier count and gives no notice. The
            // new count is kept even when tell stays silent, so a fall within the pause isn't told
            // later.
            if (before != state_.control_wards.end() && before->second > now)
                if (Json notice = tell(opponent, before->second, now); !notice.is_null())
                    notices.push_back(std::move(notice));
            wards.emplace(opponent.champion, now);
        }
        std::erase_if(state_.active, [&](const auto& entry) {
            return !std::ranges::any_of(opponents, [&](const OpponentItems& opponent) {
                return opponent.champion == text_of(entry.second["targetChampion"]) && concerns(opponent);
            });
        });
        state_.control_wards = std::move(wards);
        return notices;
    }

private:
    bool concerns(const OpponentItems& opponent) const {
        return !lane_is_open_ && opponent.lane == match_role_label(tick_.role);
    }

    Json tell(const OpponentItems& opponent, std::uint64_t before, std::uint64_t now) {
        constexpr std::uint64_t pause_ms = 8000;
        // The older notice on this opponent goes even if the pause then keeps a new one from being
        // made.
        std::erase_if(state_.active,
                      [&](const auto& entry) { return entry.second["targetChampion"].as_text() == opponent.champion; });
        if (!concerns(opponent)) return {};
        const auto last = state_.told_at_ms.find(opponent.champion);
        if (last != state_.told_at_ms.end() && !has_passed(last->second, tick_.now_ms, pause_ms)) return {};
        state_.told_at_ms.insert_or_assign(opponent.champion, tick_.now_ms);
        // The growing number keeps the keys of repeated notices on one champion apart.
        std::string key = fmt::format("ward-use:{}:{}", opponent.champion, ++state_.sequence);
        Json notice = notice_of(opponent, before, now, key, tick_);
        state_.active.insert_or_assign(std::move(key), notice);
        return notice;
    }

    WardNoticeState& state_;
    const TickView& tick_;
    const bool lane_is_open_;
};

}

std::vector<Json> evaluate_ward_notice(WardNoticeState& state, const TickView& tick) {
    if (!tick.game_key.empty() && state.game_id != tick.game_key) state = {.game_id = std::string(tick.game_key)};
    const auto opponents = opponents_can_be_followed(tick) ? opponents_with_items(tick.match) : std::nullopt;
    if (!opponents) {
        // With the counts gone, the next usable tick just sets a new starting point, and a change
        // during the gap isn't taken for a fall. told_at_ms stays, so a running pause goes on.
        state.control_wards.clear();
        state.active.clear();
        state.observed_at_ms.reset();
        return {};
    }
    // The counts stay, because they are kept for the opponents of other roles too and can be
    // compared at once after the change.
    if (state.role != match_role_label(tick.role)) state.active.clear();
    state.role = match_role_label(tick.role);
    state.observed_at_ms = tick.now_ms;
    drop_expired_notices(state.active, tick.now_ms);
    return WardPass(state, tick).run(*opponents);
}

bool ward_notice_is_current(const WardNoticeState& state, const Json& notice, std::uint64_t now_ms) {
    // With an observation at 10,000, a notice can hold up to 12,999. That now isn't earlier is
    // checked first, because the unsigned difference would wrap.
    constexpr std::uint64_t observation_holds_ms = 2999;
    return state.observed_at_ms && now_ms >= *state.observed_at_ms &&
           now_ms - *state.observed_at_ms <= observation_holds_ms && notice["gameId"].as_text() == state.game_id &&
           notice["role"].as_text() == state.role && is_active_notice(state.active, notice, now_ms);
}

}
