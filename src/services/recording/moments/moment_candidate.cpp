/*
 * Reads the decision events line by line and pairs what fired with what was played, by the
 * reminder's key. A fired reminder becomes a candidate if its sound was heard soon after, or if
 * the live moments or its delivery show that it was noticed in another way. The candidates are
 * sorted at the end, and later steps that take the first ones depend on that order.
 */
#include "services/recording/moments/moment_candidate.hpp"
#include <algorithm>
#include <istream>
#include <map>
#include <tuple>
#include "base/core/json_fields.hpp"
#include "services/recording/moments/highlight_kind.hpp"

namespace tarnivel::recording {

namespace {

constexpr std::size_t most_read = 67'108'864, longest_line = 65'536, most_events = 4'096;
constexpr std::uint64_t longest_game_ms = 21'600'000, longest_sound_delay_ms = 10'000;
constexpr std::string_view fired_schema = "coach_reminder_fired_v1", sound_schema = "coach_reminder_sound_v1";

using Events = std::map<LiveMomentKey, Json>;

struct ReminderEvents {
    Events fired, played;

    void read(std::istream& lines, std::int64_t game_id, std::string_view session) {
        std::size_t read = 0;
        for (std::string line; fired.size() + played.size() <= most_events && std::getline(lines, line);) {
            // Counts skipped lines too, with the line break that getline removes, so a long file
            // without fitting events also comes to an end.
            read += line.size() + 1;
            if (read > most_read) return;
            if (line.ends_with('\r')) line.pop_back();
            // Looking for the schema's name in the raw text spares parsing other events. It may
            // match elsewhere in the line, so add() compares the field itself.
            if (line.size() > longest_line || !(line.contains(fired_schema) || line.contains(sound_schema))) continue;
            auto event = parse_json(line);
            if (event && (*event)["gameId"].as_i64() == game_id && (*event)["recordingSessionId"].as_text() == session)
                add(std::move(*event));
        }
    }

private:
    // The first one of a reminder counts.
    void add(Json event) {
        auto key = live_moment_key(event);
        const std::string_view schema = text_of(event["schemaVersion"]);
        if (!key) return;
        // A reminder that wasn't admitted to the surface is dropped here, and so is a sound with
        // any status but played. Neither takes the place of a later event with the same key.
        if (schema == fired_schema && event["surfaceAdmitted"].as_bool() == true)
            fired.try_emplace(std::move(*key), std::move(event));
        else if (schema == sound_schema && event["status"].as_text() == "played")
            played.try_emplace(std::move(*key), std::move(event));
    }
};

std::string kind_of(const Json& fired) {
    // The clip target decides before the conditions do, and a roam before a cover. Coming from a
    // review counts last: such a reminder with "lane_over_river" alone is a "review", but with
    // "enemy_jungler_unseen" as well it is a "cover".
    const std::string_view warned_of = text_of(fired["clipTarget"]);
    if (is_lane_highlight(warned_of)) return "cover";
    if (is_roam_highlight(warned_of)) return "roam";
    const std::vector<std::string> conditions = texts_of(fired["conditionKinds"]);
    const auto has = [&](std::string_view kind) { return std::ranges::find(conditions, kind) != conditions.end(); };
    if (std::ranges::any_of(conditions, [](const auto& kind) { return kind.starts_with("enemy_role_unseen:roam:"); }))
        return "roam";
    if (has("lane_over_river") && has("enemy_jungler_unseen")) return "cover";
    return fired["fromReview"].as_bool() == true ? "review" : "other";
}

// When its own sound was heard, soon after it had fired; in game time
std::optional<std::uint64_t> sound_time(const Json& fired, const Json& played, std::uint64_t fired_at) {
    const auto time = played["gameTimeMs"].as_u64();
    // The order matters, as the unsigned difference would wrap for a sound before the firing.
    // Fired at 600000 and played at 604000 gives 604000; played at 611000 gives nothing.
    if (!time || played["sound"] != fired["delivery"]["sound"] || *time < fired_at ||
        *time - fired_at > longest_sound_delay_ms)
        return {};
    return time;
}

// Whether a reminder without a proven sound reached the player otherwise: spoken, or as a text that was meant to be
// silent.
bool was_noticed(const Json& delivery, const LiveMoment* moment) {
    // A collected spoken line is proof enough. Without it, the delivery must have shown text,
    // named no sound and set speak to a plain false; a missing speak isn't enough.
    if (moment && moment->audio_of(true)) return true;
    return !delivery["sound"].is_text() && delivery["showText"].as_bool() == true &&
           delivery["speak"].as_bool() == false;
}

}

std::vector<MomentCandidate> gather_moment_candidates(std::istream& events, std::int64_t game_id,
                                                      std::string_view session, const LiveMoments& moments) {
    ReminderEvents reminders;
    reminders.read(events, game_id, session);
    std::vector<MomentCandidate> candidates;
    for (const auto& [key, fired] : reminders.fired) {
        const std::uint64_t fired_at = fired["gameTimeMs"].as_u64().value_or(0);
        // A missing game time reads as 0 and is dropped with it. The upper bound is six hours.
        if (fired_at == 0 || fired_at > longest_game_ms) continue;
        const Json& delivery = fired["delivery"];
        const auto played = reminders.played.find(key);
        // The delivery must name a sound, since two missing names would otherwise compare as
        // equal.
        const auto heard = played != reminders.played.end() && delivery["sound"].is_text()
                               ? sound_time(fired, played->second, fired_at)
                               : std::nullopt;
        if (!heard && !was_noticed(delivery, moments.find(key))) continue;
        candidates.push_back({.key = key,
                              .clip_target = fired["clipTarget"].as_text().transform(
                                  [](std::string_view target) { return std::string(target); }),
                              .kind = kind_of(fired),
                              .at = heard.value_or(fired_at),
                              .played = heard.has_value(),
                              .from_review = fired["fromReview"].as_bool() == true});
    }
    std::ranges::stable_sort(candidates, {}, [](const MomentCandidate& candidate) {
        // False sorts before true, so these negations put heard sounds first, then known kinds,
        // then those from a review, and the earliest of equals. A heard "cover" at 900000 comes
        // before an unheard "roam" at 300000.
        return std::tuple(!candidate.played, candidate.kind == "other", !candidate.from_review, candidate.at);
    });
    return candidates;
}

}
