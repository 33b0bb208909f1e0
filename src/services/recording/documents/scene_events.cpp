/*
 * Turns the events in a snapshot of the game into scenes of the session: the player's own kills,
 * assists and deaths, objectives taken by anyone, and fights with several deaths. Snapshots repeat
 * old events, so each scene leaves a key in session.scenes.seen_events, and the same snapshot
 * given twice adds nothing the second time. Both passes end in create_scene, which numbers and
 * scores the scene, copies the best picture out of the frame ring and appends the result to the
 * session.
 */
#include "services/recording/documents/scene_events.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/atomic_file.hpp"
#include "base/core/json_conversions.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/player_lookup.hpp"
#include "services/recording/documents/json_documents.hpp"

namespace tarnivel::recording {

namespace {

constexpr log::Target target{"tarnivel_app_lib::recording"};
// In seconds of game time: a scene reaches this far to both sides of its event, and a fight's
// kills lie at most fight_lasts after its first one.
constexpr double around = 20, fight_lasts = 12;
constexpr std::ptrdiff_t least_deaths_in_fight = 3;
using Names = std::set<std::string>;

struct Kind {
    std::string_view name, title, frame_rule;
    double frame_offset, score;  // when its picture is best taken, and how much it is worth seeing again
};
// create_scene looks a kind up by name and uses what it finds unchecked, so every name that
// kind_of returns, and "teamfight", needs its row here.
constexpr Kind kinds[] = {{"kill", "Kill", "kill_anchor", 0, 0.64},
                          {"death", "Death", "death_pre_1_to_2s", -1.5, 0.78},
                          {"objective", "Objective", "objective_pre_2_to_3s", -2.5, 0.86},
                          {"teamfight", "Teamfight", "teamfight_anchor", 0, 0.82}};

// Events come with either spelling of a key. The result refers into the event, as does the view
// from name_of, so neither may outlive it.
const Json& either(const Json& event, std::string_view key, std::string_view other) {
    const Json* found = first_member(event, {key, other});
    return found ? *found : event["none"];
}
std::string_view name_of(const Json& event) { return trim(text_of(either(event, "EventName", "eventName"))); }
std::optional<double> time_of(const Json& event) { return json_f64_or_text(either(event, "EventTime", "eventTime")); }

std::string recorded_event_key(const Json& event) {
    const auto id = json_i64_or_text(event["EventID"]);
    return fmt::format("{}@{:.1f}#{}", name_of(event), time_of(event).value_or(0), id ? std::to_string(*id) : "na");
}

// Each event comes again with every look at the game.
std::string seen_key(const Json& event) {
    // An id alone identifies the event. Only without one do name, time, killer and victim have to
    // tell two events apart.
    if (const auto id = json_i64_or_text(event["EventID"])) return fmt::format("event_id_{}", *id);
    return fmt::format("{}@{}:{}:{}", name_of(event), time_of(event).value_or(0), text_of(event["KillerName"]),
                       text_of(event["VictimName"]));
}

// Makes the spellings of one name comparable: " Some Name#AB1" becomes "somenameab1". Letters
// beyond ASCII keep their case.
std::string normalize_identity_name(std::string_view name) {
    std::string plain = ascii_lower(trim(name));
    std::erase_if(plain, [](char c) { return c == ' ' || c == '#'; });
    return plain;
}

// Collects every name an event might use for the player, champion names included, from both places
// where the snapshot describes them.
Names names_of_player(const Json& snapshot) {
    Names names;
    const auto add = [&](std::string_view name) {
        // An empty name must stay out, or each event whose victim or killer reads as empty would
        // count as the player's.
        if (std::string plain = normalize_identity_name(name); !plain.empty()) names.insert(std::move(plain));
    };
    for (const Json* player : {&snapshot["activePlayer"], &active_player_json(snapshot)}) {
        for (const char* key : {"summonerName", "riotId", "riotIdGameName", "championName", "championKey",
                                "rawChampionName", "localizedChampionName", "championDisplayName", "displayName"})
            add(text_of((*player)[key]));
        add(champion_name_of_player(*player));
    }
    return names;
}

bool assisted(const Json& assisters, const Names& player) {
    const auto is_player = [&](std::string_view name) { return player.contains(normalize_identity_name(name)); };
    // Assisters come either as one text with commas or as a list.
    if (assisters.is_text()) return std::ranges::any_of(split(text_of(assisters), ','), is_player);
    return std::ranges::any_of(assisters.items(), [&](const Json& name) { return is_player(text_of(name)); });
}

std::string_view kind_of(const Json& event, const Names& player) {
    const std::string_view name = name_of(event);
    if (one_of(name, {"DragonKill", "HeraldKill", "BaronKill", "HordeKill", "AtakhanKill"})) return "objective";
    if (name != "ChampionKill") return "";
    const auto is_player = [&](const Json& who) { return player.contains(normalize_identity_name(text_of(who))); };
    // The victim is tested first, so an event that names the player on both sides is a death.
    // Kills among others give "" here, though record_teamfights still counts them.
    if (is_player(event["VictimName"])) return "death";
    return is_player(event["KillerName"]) || assisted(event["Assisters"], player) ? "kill" : "";
}

// Null only for an empty ring. Frames without a game time are passed over unless no frame has one;
// then the last in the ring serves. Of two equally near frames the earlier in the ring wins.
const FrameRingEntry* nearest_frame(const std::vector<FrameRingEntry>& ring, double time) {
    const FrameRingEntry* nearest = nullptr;
    for (const FrameRingEntry& frame : ring)
        if (frame.game_time && (!nearest || std::abs(*frame.game_time - time) < std::abs(*nearest->game_time - time)))
            nearest = &frame;
    return nearest || ring.empty() ? nearest : &ring.back();
}

// A picture that can't be kept takes nothing else away. The game also tells of all that happened before the recording
// began, and of that there is no picture.
std::optional<SceneFrame> keep_frame(const RecordingSession& session, const SceneRecord& scene, double time,
                                     double now) {
    const FrameRingEntry* frame = nearest_frame(session.scenes.ring, time);
    // A frame without a game time is taken to be from now. For a scene at 100 s, which spans 80 to
    // 120, a nearest frame at 900 s is refused, since it would show something else.
    const double taken = frame ? frame->game_time.value_or(now) : 0;
    if (!frame || taken < scene.start || taken > scene.end) return {};
    const auto file = session.file(session_files::scenes) / (scene.id + "_frame.png");
    const auto picture = read_file(frame->file);
    const Result<> kept =
        picture ? replace_file(file, *picture, {.only_owner = true}) : std::unexpected(picture.error());
    // The scene keeps the frame's own game time, which may be absent, and not the assumed one.
    if (kept) return SceneFrame{file, frame->game_time};
    log::warn(target, "recording: representative frame could not be kept", {{"error", kept.error().text()}});
    return {};
}

// Needs at least one event; the first sets the scene's time, and all of them go into event_refs.
void create_scene(RecordingSession& session, std::string_view kind_name, std::span<const Json* const> events,
                  std::optional<double> now) {
    const Json& event = *events.front();
    const Kind& kind = *std::ranges::find(kinds, kind_name, &Kind::name);
    const double time = std::max(time_of(event).value_or(0), 0.0);
    // Counted per kind, so ids run kill_01, kill_02, death_01. The picture's file is named after
    // the id, so a number used twice would overwrite a picture.
    const std::uint32_t number_of_kind = ++session.scenes.counts[std::string(kind_name)];
    // Later events weigh more, from 10 and from 20 minutes on: a death at 1300 s scores 0.78 +
    // 0.06 = 0.84.
    const double late = time >= 1200 ? 0.06 : time >= 600 ? 0.03 : 0;
    SceneRecord scene{.id = fmt::format("{}_{:02}", kind_name, number_of_kind),
                      .kind = std::string(kind_name),
                      .title = fmt::format("{} #{}", kind.title, number_of_kind),
                      .frame_rule = std::string(kind.frame_rule),
                      .score_breakdown = Json::object({{"base", kind.score}, {"lateGameWeight", late}}),
                      .game_time = time,
                      .start = std::max(time - around, 0.0),
                      .end = time + around,
                      .score = std::min(kind.score + late, 0.98)};
    for (const Json* each : events) scene.event_refs.push_back(recorded_event_key(*each));
    // Comes after start and end are set, because keep_frame checks against them. A death at 300 s
    // asks for the picture nearest 298.5 s.
    scene.frame = keep_frame(session, scene, std::max(time + kind.frame_offset, 0.0), now.value_or(time));
    session.scenes.scenes.push_back(std::move(scene));
}

std::uint64_t record_single_events(RecordingSession& session, const Json& snapshot) {
    const Names player = names_of_player(snapshot);
    std::uint64_t created = 0;
    for (const Json& event : snapshot_events(snapshot)) {
        const std::string_view kind = kind_of(event, player);
        // The kind is tested before the key is stored, so an event that means nothing yet isn't
        // marked as seen and can still become a scene from a later snapshot, for example once the
        // player's names are known.
        if (kind.empty() || !session.scenes.seen_events.insert(seen_key(event)).second) continue;
        create_scene(session, kind, std::array{&event}, recording_snapshot_game_time(snapshot));
        ++created;
    }
    return created;
}

std::uint64_t record_teamfights(RecordingSession& session, const Json& snapshot) {
    std::vector<const Json*> kills;
    // Counts every champion's death, not just those around the player. Kills without a time are
    // left out, as the sorting below reads the time unchecked.
    for (const Json& event : snapshot_events(snapshot))
        if (name_of(event) == "ChampionKill" && time_of(event)) kills.push_back(&event);
    const auto time = [](const Json* event) { return *time_of(*event); };
    std::ranges::stable_sort(kills, {}, time);

    std::uint64_t created = 0;
    // Slides over the sorted kills. With kills at 100, 110, 113 and 115 s, the window from 100
    // holds only two, so it moves on; the one from 110 holds three and makes a fight.
    for (auto first = kills.begin(); first != kills.end();) {
        const auto end =
            std::find_if(first, kills.end(), [&](const Json* kill) { return time(kill) - time(*first) > fight_lasts; });
        if (end - first < least_deaths_in_fight) {
            ++first;
            continue;
        }
        // The prefix keeps this key apart from the single scene of the same kill, which may exist
        // too. A fight goes by its first kill, so one already recorded isn't extended when a later
        // snapshot shows more deaths in it.
        if (session.scenes.seen_events.insert("teamfight_" + seen_key(**first)).second) {
            create_scene(session, "teamfight", {first, end}, recording_snapshot_game_time(snapshot));
            ++created;
        }
        first = end;  // who fell in this fight begins no other one
    }
    return created;
}

}

std::uint64_t record_scene_events(RecordingSession& session, const Json& snapshot) {
    // Nothing is marked as seen while scenes are disabled.
    if (!session.scenes.enabled) return 0;
    return record_single_events(session, snapshot) + record_teamfights(session, snapshot);
}

}
