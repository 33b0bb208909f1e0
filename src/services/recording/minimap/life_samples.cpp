/*
 * Reads the life files of a match's recordings into samples ordered by game time, and turns a
 * sample into bit masks of who was alive and who was dead. Each line must pass sample_of and then
 * belong to the wanted game, its recording's session and one of that session's segments.
 * life_masks finds the participants by name and team and collects them in a LifeMasksBuilder,
 * which leaves out whoever is listed twice.
 */
#include "services/recording/minimap/life_samples.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "services/recording/minimap/session_lines.hpp"

namespace tarnivel::recording {

namespace {

constexpr std::uintmax_t largest_file = 6'291'456;
constexpr std::size_t longest_line = 2048, most_players = 10, longest_name = 32;
constexpr std::uint64_t last_game_ms = 86'400'000, longest_uncertainty_ms = 1500;

std::optional<LifeObservation::Player> player_of(const Json& value) {
    const std::string_view name = text_of(value[0]);
    const auto team = value[1].as_u64();
    const auto dead = value[2].as_bool();
    const bool plain = std::ranges::all_of(
        name, [](char c) { return (c >= 'a' && c <= 'z') || is_ascii_digit(static_cast<unsigned char>(c)); });
    // A missing team differs from both 100 and 200, so it is refused here too and the value below
    // is there to be read.
    if (value.size() != 3 || name.empty() || name.size() > longest_name || !plain || (team != 100u && team != 200u) ||
        !dead)
        return {};
    return LifeObservation::Player{std::string(name), static_cast<std::uint16_t>(*team), *dead};
}

std::optional<LifeSample> sample_of(const Json& line) {
    const auto game_id = line["gameId"].as_u64(), time = line["timeMs"].as_u64(),
               observed = line["observedAtMs"].as_u64(), uncertainty = line["uncertaintyMs"].as_u64();
    const Json& players = line["players"];
    if (!game_id || !time || *time > last_game_ms || !observed || *observed == 0 || !uncertainty ||
        *uncertainty > longest_uncertainty_ms || !players.is_array() || players.size() > most_players)
        return {};
    LifeSample sample{*game_id,
                      std::string(text_of(line["sessionId"])),
                      std::string(text_of(line["segmentId"])),
                      {.time_ms = *time, .observed_at_ms = *observed, .uncertainty_ms = *uncertainty}};
    for (const Json& entry : players.items()) {
        auto player = player_of(entry);
        // One bad player makes the whole sample unusable; a list without one would look complete.
        if (!player) return {};
        sample.life.players.push_back(std::move(*player));
    }
    return sample;
}

}

std::vector<LifeSample> load_minimap_life_samples(std::uint64_t game_id, std::span<const Json> recordings) {
    std::vector<LifeSample> samples;
    for (const Json& recording : recordings) {
        const std::string_view session = text_of(recording["sessionId"]);
        std::uint64_t last_observed_ms = 0;
        read_session_lines(recording, {session_files::life, largest_file}, [&](std::string_view line) {
            // True goes on to the next line, so a line that is too long or invalid costs just
            // itself.
            if (line.size() > longest_line) return true;
            auto sample = sample_of(parse_json(line).value_or(Json()));
            // Within one file the observation times must rise, so a repeated or older line is left
            // out. The count starts anew for each recording.
            if (sample && sample->game_id == game_id && sample->session_id == session &&
                is_segment_of(sample->segment_id, session) && sample->life.observed_at_ms > last_observed_ms) {
                last_observed_ms = sample->life.observed_at_ms;
                samples.push_back(std::move(*sample));
            }
            return true;
        });
    }
    // Samples of the same game time are ordered by when they were observed, and if that is equal
    // too they stay in the order of reading.
    std::ranges::stable_sort(samples, {}, [](const LifeSample& sample) {
        return std::pair(sample.life.time_ms, sample.life.observed_at_ms);
    });
    return samples;
}

void LifeMasksBuilder::add(std::uint8_t participant, std::optional<bool> dead) {
    // Participant 3 gets bit 8. The number is cut to its low four bits to fit the 16-bit mask, so
    // 19 would share that bit.
    const auto bit = static_cast<std::uint16_t>(1u << (participant & 15u));
    // This must come before the bit is added to listed_, or everybody would count as repeated at
    // once. If participant 3 is added first as dead and then as alive, bit 8 is in both masks, and
    // masks() takes it out of both.
    repeated_ |= listed_ & bit;
    listed_ |= bit;
    // Without a known state the participant still counts as listed, so a second entry makes him
    // repeated.
    if (dead) (*dead ? seen_.dead : seen_.alive) |= bit;
}

LifeMasks LifeMasksBuilder::masks() const {
    const auto once = [&](std::uint16_t mask) { return static_cast<std::uint16_t>(mask & ~repeated_); };
    return {once(seen_.alive), once(seen_.dead)};
}

std::optional<LifeMasks> life_masks(const LifeSample& sample, std::uint64_t game_id,
                                    const ChampionTable& participants) {
    if (sample.game_id != game_id) return {};
    LifeMasksBuilder seen;
    // Players who aren't in the table are passed over. If none is known the masks are 0, which
    // differs from the empty result for another game.
    for (const LifeObservation::Player& player : sample.life.players)
        if (const auto known = participants.find({player.name, player.team}); known != participants.end())
            seen.add(known->second, player.dead);
    return seen.masks();
}

}
