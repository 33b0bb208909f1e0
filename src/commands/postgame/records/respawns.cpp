/*
 * Compares each recorded sample with the one right before it to find when the reviewed player was
 * alive again. Every sample is first reduced to his own state, or to nothing when it can't be
 * read, and a step from dead to alive gives one entry. The states only point into the samples,
 * which must stay in place meanwhile.
 */
#include "commands/postgame/records/respawns.hpp"
#include "base/core/json_fields.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/participant_match.hpp"
#include "commands/postgame/records/rift_sample.hpp"

namespace tarnivel::commands {

namespace {

struct OwnLife {
    RiftSample at;
    std::string_view team, champion;
    bool is_dead = false;
};

std::optional<OwnLife> own_life(std::int64_t game_id, const Json& sample) {
    const auto at = rift_sample(game_id, sample);
    // Without a usable sample there is nobody to look for, so both failures end in the one check
    // below.
    const auto place = at ? match_participant(at->players, sample["allGameData"]["activePlayer"]) : std::nullopt;
    if (!place) return {};
    const Json& player = at->players[*place];
    const std::string_view team = text_of(player["team"]), champion = text_of(player["championName"]);
    const auto dead = seen_dead(player);
    if (!is_side(team) || trim(champion).empty() || !dead) return {};
    return OwnLife{*at, team, champion, *dead};
}

// With a longer pause in between, the moment of it isn't known well enough to be shown.
bool comes_back(const OwnLife& before, const OwnLife& now) {
    constexpr std::uint64_t longest_step_ms = 2500;
    // The times are unsigned, so the later one must be known to be greater before they are
    // subtracted. From 600000 to 602500 still counts, to 602501 no longer.
    return before.is_dead && !now.is_dead && before.at.recording == now.at.recording &&
           before.at.segment == now.at.segment && before.at.id != now.at.id && before.team == now.team &&
           before.champion == now.champion && now.at.time_ms > before.at.time_ms &&
           now.at.time_ms - before.at.time_ms <= longest_step_ms;
}

}

Json postgame_respawns(std::int64_t game_id, std::span<const Json> samples) {
    Json respawns = Json::array();
    std::optional<OwnLife> before;  // in the sample right before
    for (const Json& sample : samples) {
        const auto now = own_life(game_id, sample);
        if (before && now && comes_back(*before, *now))
            respawns.push(Json::object({{"sampleId", now->at.id}, {"team", now->team}}));
        // Taken over even when it is empty, so that dead, unreadable, alive gives no entry.
        before = now;
    }
    return respawns;
}

}
