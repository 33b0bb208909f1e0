/*
 * Keeps a short list of running timers for one game, taken from notices and handed out as a JSON
 * document. The list stays sorted by end time, which both the insertion and the size limit rely
 * on. Reading it also removes what has expired, so the readers change the store too.
 */
#include "coach/notices/reminder_capsules.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::size_t max_capsules = 5;

std::uint64_t ends_at(const Json& capsule) { return capsule["expiresAtMs"].as_u64().value_or(0); }

// A capsule that rests on what was seen of a great monster holds no longer than its notice.
std::uint64_t capsule_end(const Json& notice) {
    const std::uint64_t end = ends_at(notice["capsule"]);
    return notice["resourceEvidence"].is_array() ? std::min(end, ends_at(notice)) : end;
}

}

void build_reminder_capsule(ReminderCapsuleStore& store, const Json& notice, std::string_view game_id,
                            std::uint64_t now_ms) {
    const Json& capsule = notice["capsule"];
    const std::string_view id = text_of(capsule["id"]);
    if (id.empty() || ends_at(capsule) <= now_ms) return;
    if (store.game_id != game_id) {
        store.game_id = game_id;
        store.capsules.clear();
    }
    // A newer capsule replaces the one with its id, so an id is never listed twice.
    std::erase_if(store.capsules, [&](const Json& stored) { return text_of(stored["id"]) == id; });

    const std::uint64_t end = capsule_end(notice);
    // The notice may end before its capsule does. The older capsule with this id is already gone
    // by then, and nothing takes its place.
    if (end <= now_ms) return;
    const auto later = std::ranges::upper_bound(store.capsules, end, {}, ends_at);
    Json taken = capsule;
    // The shortened end must be stored, since sorting and expiry read it from the capsule.
    taken.set("expiresAtMs", end);
    store.capsules.insert(later, std::move(taken));
    // The list is full at five, and the one that ends last gives way, which may be the capsule
    // just inserted.
    if (store.capsules.size() > max_capsules) store.capsules.pop_back();
}

Json reminder_capsule_json(ReminderCapsuleStore& store, std::string_view game_id, std::uint64_t now_ms) {
    // Another game's capsules are dropped, but the stored id changes only when a capsule is built.
    if (store.game_id != game_id) store.capsules.clear();
    std::erase_if(store.capsules, [&](const Json& capsule) { return ends_at(capsule) <= now_ms; });
    Json timers = Json::array();
    for (const Json& capsule : store.capsules) timers.push(capsule).set("observedAtMs", now_ms);
    return Json::object(
        {{"gameId", game_id}, {"available", true}, {"observedAtMs", now_ms}, {"timers", std::move(timers)}});
}

std::optional<Json> reminder_capsule_timers(ReminderCapsuleStore& store, std::string_view game_id,
                                            std::uint64_t now_ms) {
    Json document = reminder_capsule_json(store, game_id, now_ms);
    const bool has_timers = !document["timers"].empty();
    // Once the last timer is gone, one more document with an empty list goes out, so the receiver
    // can clear its display; after that there is none until a timer returns.
    const bool had_timers = std::exchange(store.had_timers, has_timers);
    return has_timers || had_timers ? std::optional(std::move(document)) : std::nullopt;
}

void prune_capsules_to_rules(ReminderCapsuleStore& store, const std::set<std::string, std::less<>>& active_rule_ids) {
    std::erase_if(store.capsules, [&](const Json& capsule) {
        // Capsules without a rule id stay, whatever rules are active.
        const auto rule_id = capsule["ruleId"].as_text();
        return rule_id && !active_rule_ids.contains(*rule_id);
    });
}

}
