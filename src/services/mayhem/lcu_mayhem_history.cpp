/*
 * Takes the player's final augments out of a match's details, and gives an empty list rather than
 * a doubtful one. The match must have the wanted id and be a Mayhem one, one participant must
 * clearly be the player, and his augment list and numbered slots must agree wherever they are
 * told. A zero stands for an empty slot until the very end, when zeros are dropped and a repeated
 * augment voids the whole answer.
 */
#include "services/mayhem/lcu_mayhem_history.hpp"
#include <algorithm>
#include <optional>
#include <set>
#include "base/core/text.hpp"
#include "base/game/match_queues.hpp"

namespace tarnivel::mayhem {

namespace {

constexpr std::int64_t largest_augment = 1'000'000;
constexpr std::size_t slots = 6;

using Augment = std::optional<std::int64_t>;
using Augments = std::vector<std::int64_t>;

Augment augment_id_from_json(const Json& value) {
    const auto text = value.as_text();
    const Augment id = text ? parse_i64(*text) : value.as_i64();
    return id && *id >= 0 && *id <= largest_augment ? id : std::nullopt;
}

bool is_mayhem_match(const Json& detail) {
    const std::int64_t queue = detail["queueId"].as_i64().value_or(0);
    // A queue id other than zero decides alone; the mode's name is asked only without one.
    if (queue != 0) return is_mayhem_queue_id(queue);
    return ascii_equal(detail["gameMode"].as_text().value_or(""), "KIWI");
}

// The one element that passes; nothing when several do.
const Json* only_one(const Json& list, auto test) {
    const Json* found = nullptr;
    for (const Json& each : list.items()) {
        if (!test(each)) continue;
        if (found) return nullptr;
        found = &each;
    }
    return found;
}

const Json* find_player(const Json& detail, std::string_view puuid) {
    const Json &participants = detail["participants"], &identities = detail["participantIdentities"];
    const auto is_his = [&](const Json& participant) { return participant["puuid"] == puuid; };
    // Without identities the puuid must be found in the participants themselves. With them it
    // leads to a participantId, which has to be unique in both lists.
    if (identities.items().empty()) return only_one(participants, is_his);

    const Json* identity = only_one(identities, [&](const Json& each) { return each["player"]["puuid"] == puuid; });
    const auto id = identity ? (*identity)["participantId"].as_i64() : std::nullopt;
    if (!id || *id < 1) return nullptr;
    const auto has_id = [&](const Json& each) { return each["participantId"].as_i64() == id; };
    const Json* player = only_one(participants, has_id);
    if (!player || !only_one(identities, has_id)) return nullptr;
    // A participant without a puuid is accepted. One with somebody else's puuid isn't, nor is a
    // match where the player's puuid stands at another participant.
    const bool contradicts =
        ((*player)["puuid"].is_text() && !is_his(*player)) ||
        std::ranges::any_of(participants.items(), [&](const Json& each) { return is_his(each) && !has_id(each); });
    return contradicts ? nullptr : player;
}

// A participant and his statistics may both tell the same thing. What they tell must be readable and equal.
template <class T>
struct Told {
    std::optional<T> value;
    bool is_sound = true;

    void add(std::optional<T> more) {
        // Once unsound, it stays so, even if the next record reads well. Records that lack the key
        // don't get here, so silence is no contradiction.
        if (!more || (value && *value != *more)) is_sound = false;
        value = std::move(more);
    }
};

std::optional<Augments> read_list(const Json& list) {
    if (!list.is_array() || list.empty() || list.size() > slots) return {};
    Augments ids;
    for (const Json& each : list.items()) {
        const Augment id = augment_id_from_json(each);
        if (!id) return {};
        ids.push_back(*id);
    }
    return ids;
}

template <class T>
Told<T> told_by(std::initializer_list<const Json*> records, std::string_view key,
                std::optional<T> (*read)(const Json&)) {
    Told<T> told;
    for (const Json* record : records)
        if (const Json* value = record ? record->find(key) : nullptr) told.add(read(*value));
    return told;
}

std::optional<Augments> all_augments(const Json& player) {
    const Json* stats = player.find("stats");
    Told<Augments> list = told_by<Augments>({&player, stats}, "augmentIds", read_list);
    if (!list.is_sound) return {};
    Augments in_slots;
    for (std::size_t slot = 0; slot < slots; ++slot) {
        const auto told =
            told_by<std::int64_t>({&player, stats}, fmt::format("playerAugment{}", slot + 1), augment_id_from_json);
        if (!told.is_sound) return {};
        // Without a list, all six slots must be told. With one they may be missing, but those told
        // must match it, and be 0 beyond its end: for the list 11, 12 the second slot must say 12
        // and the third 0.
        if (!list.value && !told.value) return {};
        if (!list.value)
            in_slots.push_back(*told.value);
        else if (told.value && *told.value != (slot < list.value->size() ? (*list.value)[slot] : 0))
            return {};
    }
    return list.value ? std::move(list.value) : in_slots;
}

}

std::vector<std::int64_t> mayhem_history_augments(const Json& detail, std::int64_t game_id, std::string_view puuid) {
    puuid = trim(puuid);
    if (puuid.empty() || game_id < 1 || detail["gameId"].as_i64() != game_id || !is_mayhem_match(detail)) return {};
    const Json* player = find_player(detail, puuid);
    Augments augments = player ? all_augments(*player).value_or(Augments()) : Augments();
    // Has to come before the search for repeats, or two empty slots would count as one.
    std::erase(augments, 0);
    const bool repeats = std::set(augments.begin(), augments.end()).size() != augments.size();
    return repeats ? Augments() : augments;
}

}
