/*
 * Turns a trip to a great monster into advice: a call, a spoken line, a caption and the evidence
 * behind them. The decision weighs the arrival, the head count and the value from the tables; a
 * gate may then withhold it, and a warning of nearby enemies may replace what is said. Three entry
 * points share this: a full answer to a question, a compact call for going now or pushing first,
 * and a line with the value alone, which passes by decision and gate. Each first makes sure that
 * the tables are usable.
 */
#include "coach/questions/fights/trip_brief.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/numbers.hpp"
#include "base/game/lane_roles.hpp"
#include "coach/questions/answer_phrases.hpp"
#include "coach/questions/objectives/objective_lines.hpp"

namespace tarnivel::coach {

namespace {

constexpr double in_time = 10;       // so much later than the monster is still early enough
constexpr std::size_t hopeless = 3;  // so many more enemies than teammates

// Rounds up, so that nobody is said to arrive sooner than reckoned: 12.1 becomes 13. What lies in
// the past becomes 0.
std::int64_t seconds_up(double seconds) { return rounded_i64(std::ceil(std::max(seconds, 0.0))); }

// The call is the class that the gate and the callers go by, the verdict picks the text. They
// differ for "go", which is spoken as "push_first" or "go_now". The step tells in the evidence
// which rule decided.
struct Call {
    std::string_view call, verdict;
    int step;
};

// Pushing first needs 15 s to spare besides a wave that can be pushed. For a monster in 40 s, an
// arrival in 20 s leaves room (35), one in 30 s doesn't (45) and means going now. An arrival after
// 50 s is more than 10 s late and makes it even.
Call go_call(const ObjectiveTrip& trip) {
    constexpr double clearing_takes = 15;
    if (trip.arrival > trip.spawns_in + in_time) return {"even", "even", 6};
    const bool has_time = trip.arrival + clearing_takes <= trip.spawns_in && trip.can_push_first;
    return {"go", has_time ? "push_first" : "go_now", 5};
}

// The first rule that holds wins, so being too late outranks the numbers, and these outrank the
// value from the tables. A missing or indecisive value counts as "even".
Call decide(const ObjectiveTrip& trip, const std::optional<TripValue>& value) {
    const std::string_view known = value && value->is_decisive() ? std::string_view(value->conclusion) : "even";
    // Too late means having missed the fight as well. With the monster in 20 s and a fight of 15
    // s, an arrival in 32 s is past the 30 but within the 35, so the later rules still decide.
    if (trip.arrival > trip.spawns_in + in_time && trip.arrival > trip.lasts + trip.spawns_in)
        return {"too_late", "too_late", 1};
    // The teammates don't include the player: with 1 of them, 4 enemies are hopeless. Adding to
    // the smaller side avoids a subtraction of unsigned counts that could wrap around.
    if (trip.enemies >= trip.allies + hopeless || trip.should_skip) return {"dont_go", "dont_go", 3};
    if (trip.enemies < trip.allies && known == "stay") return {"not_needed", "not_needed", 4};
    return known == "go" ? go_call(trip) : Call{"even", "even", 6};
}

class BriefTexts {
public:
    // Keeps a reference to the trip and a view of the locale, so both must outlive this object.
    BriefTexts(const ObjectiveTrip& trip, std::string_view locale) : trip_(trip), locale_(locale) {}

    // As many of the verdict's parts as can be listened to; empty when not even the first one can.
    std::string voice_line(std::string_view verdict) const {
        // The limits are in characters, not bytes, which matters for Chinese.
        constexpr std::size_t most_english = 110, most_chinese = 36;
        const std::string parts = verdict_parts(verdict);
        std::string line;
        for (std::string_view part : split(parts, '|')) {
            if (part.empty()) continue;
            std::string longer =
                line.empty() ? std::string(part) : fmt::format("{}{}{}", line, is_english() ? " " : "，", part);
            // Chinese keeps one character free for the full stop added at the end, so 35
            // characters fit and 36 don't. The first part that is too long ends the line, even if
            // a shorter one follows; the parts must therefore stand in order of importance.
            if (count_characters(longer) + (is_english() ? 0 : 1) > (is_english() ? most_english : most_chinese)) break;
            line = std::move(longer);
        }
        return line.empty() || is_english() ? line : line + "。";
    }

    std::string caption(const TripBrief& brief) const {
        std::string text = brief.voice_line + "\n" + arrivals();
        if (trip_.position_age) text += "\n" + say("brief.position_age", fmt::arg("seconds", *trip_.position_age));
        return text + "\n" + samples(brief);
    }

private:
    bool is_english() const { return locale_ == "en-US"; }
    template <class... Arguments>
    std::string say(std::string_view key, const Arguments&... arguments) const {
        return std::string(native_text(locale_, key, arguments...));
    }
    std::string name_in(std::string_view group) const { return say(fmt::format("{}.{}", group, trip_.objective)); }

    // Adds the player to his teammates. The number of enemies who can come is called exact only
    // where it equals the number of sure ones; otherwise it is given as the most there may be.
    std::string count(bool is_exact) const {
        const std::string_view key = !is_exact                             ? "brief.count.about"
                                     : trip_.sure_enemies == trip_.enemies ? "brief.count.exact"
                                                                           : "brief.count.most";
        return say(key, fmt::arg("own", trip_.allies + 1), fmt::arg("enemies", trip_.enemies));
    }

    // A role without a lane falls back to the jungle text.
    std::string keep_doing() const {
        return say(fmt::format("brief.keep.{}", role_lane_word(trip_.role).value_or("jungle")));
    }

    std::string skip_reason() const {
        // Too many enemies are reason enough, whatever else speaks against it.
        if (trip_.skip_reason.empty() || trip_.enemies >= trip_.allies + hopeless)
            return is_english() ? begin_sentence(count(true), locale_) + "." : count(true);
        // The stored reason exists only in Chinese, so English goes without one here.
        return is_english() ? "" : trip_.skip_reason;
    }

    // Every verdict's text is offered the same arguments, whichever of them it uses. The trade is
    // on the other side of the map: the upper one for a dragon or elder, the lower one for the
    // rest.
    std::string verdict_parts(std::string_view verdict) const {
        std::string parts =
            say(fmt::format("brief.{}", verdict == "retreat_fact" ? "retreat" : verdict),
                fmt::arg("name", name_in("brief.name")), fmt::arg("pit", name_in("brief.pit")),
                fmt::arg("eta", seconds_up(trip_.arrival)), fmt::arg("count", count(false)),
                fmt::arg("keep", keep_doing()), fmt::arg("allies", trip_.allies), fmt::arg("enemies", trip_.enemies),
                fmt::arg("trade", say(trip_.is_lower() ? "brief.trade.upper" : "brief.trade.lower")),
                fmt::arg("reason", skip_reason()), fmt::arg("near", trip_.enemies_near_player));
        // Put last, so it is the first to be dropped when the line gets too long.
        if (verdict == "even" && trip_.can_push_first) parts += "|" + say("brief.even.push");
        return parts;
    }

    // A dead enemy with a known respawn is described by that, even if an arrival is known too.
    std::string enemy_item(const ObjectiveTrip::Enemy& enemy) const {
        const std::string name = player_word(enemy.role, locale_);
        if (enemy.is_dead && enemy.respawn)
            return say("brief.enemy.respawns", fmt::arg("name", name), fmt::arg("seconds", seconds_up(*enemy.respawn)));
        if (enemy.arrival)
            return say("brief.enemy.arrives", fmt::arg("name", name), fmt::arg("seconds", seconds_up(*enemy.arrival)));
        return say("brief.enemy.unknown", fmt::arg("name", name));
    }

    std::string arrivals() const {
        // The player's own arrival leads, then up to 4 enemies who come and up to 2 dead ones who
        // don't. A dead enemy who will still make it belongs to the first group, so nobody is
        // listed twice.
        constexpr std::size_t most_coming = 4, most_dead = 2;
        std::vector<std::string> items{say("brief.arrival", fmt::arg("eta", seconds_up(trip_.arrival)))};
        std::size_t coming = 0, dead = 0;
        for (const auto& enemy : trip_.enemy_rows)
            if (enemy.comes && coming++ < most_coming) items.push_back(begin_sentence(enemy_item(enemy), locale_));
        for (const auto& enemy : trip_.enemy_rows)
            if (!enemy.comes && enemy.is_dead && enemy.respawn && dead++ < most_dead)
                items.push_back(say("brief.enemy.dead", fmt::arg("name", player_word(enemy.role, locale_)),
                                    fmt::arg("seconds", seconds_up(*enemy.respawn))));
        return join(items, is_english() ? "; " : "；") + (is_english() ? "." : "。");
    }

    std::string samples(const TripBrief& brief) const {
        // The figures are shown only for calls that the table value can bear on; being too late or
        // hopelessly outnumbered is decided without it.
        if (!brief.value || !one_of(brief.call, {"go", "even", "not_needed"})) return say("brief.no_samples");
        // Shares become signed percentage points: 0.042 is shown as "+4.2".
        const auto points = [](double share) { return fmt::format("{:+.1f}", share * 100); };
        return say("brief.samples", fmt::arg("count", brief.value->situations),
                   fmt::arg("mean", points(brief.value->gain)), fmt::arg("low", points(brief.value->low)),
                   fmt::arg("high", points(brief.value->high)));
    }

    const ObjectiveTrip& trip_;
    const std::string_view locale_;
};

Json optional_text(const std::optional<std::string_view>& text) { return text ? Json(*text) : Json(); }

// Times stay unrounded here, unlike in the texts. "etaSec" includes the margin for an uncertain
// position and "rawEtaSec" doesn't; an indecisive table value is left out as null.
Json trip_evidence(const ObjectiveTrip& trip, const TripBrief& brief) {
    const TripSituation& at = trip.situation;
    return Json::object({{"objective", trip.objective},
                         {"group", at.group},
                         {"class", brief.call},
                         {"variant", brief.verdict},
                         {"step", brief.step},
                         {"spawnInSec", trip.spawns_in},
                         {"etaSec", trip.arrival},
                         {"rawEtaSec", trip.way},
                         {"fightSec", trip.lasts},
                         {"u0", trip.allies},
                         {"eDefinite", trip.sure_enemies},
                         {"eMax", trip.most_enemies},
                         {"eReach", trip.enemies},
                         {"reachReasons", trip.reach_reasons},
                         {"resourceSkip", trip.should_skip},
                         {"convergingEnemies", trip.enemies_near_player},
                         {"waveCanPush", trip.can_push_first},
                         {"bins", Json::object({{"gold", optional_text(at.gold)},
                                                {"position", optional_text(at.position)},
                                                {"tower", optional_text(at.tower)}})},
                         {"cell", brief.value && brief.value->is_decisive() ? brief.value->to_json() : Json()},
                         {"gate", brief.gate}});
}

}

std::optional<TripBrief> trip_brief(const ObjectiveTrip& trip, const TripTables& tables, std::string_view locale) {
    TripBrief brief{.value = trip_value(tables.values, trip.situation)};
    const Call decided = decide(trip, brief.value);
    brief.call = decided.call;
    brief.verdict = decided.verdict;
    brief.step = decided.step;
    // The gate is asked about the call as decided, before a warning can change the verdict.
    GateDecision gate = trip_gate(tables, trip.situation.group, brief.call);
    if (!gate.is_open) return {};
    brief.gate = std::move(gate.details);
    // Whoever is about to be attacked has to hear that first.
    if (trip.enemies_near_player >= 2 && one_of(brief.call, {"go", "not_needed"})) {
        // Only the verdict and step change; the call stays. So the evidence can show "go" with
        // this variant, and objective_call, which accepts only "push_first" and "go_now", then
        // gives no call.
        brief.verdict = "retreat_fact";
        brief.step = 2;
    }
    const BriefTexts texts(trip, locale);
    brief.voice_line = texts.voice_line(brief.verdict);
    // A brief that can't be spoken is dropped altogether, caption included.
    if (brief.voice_line.empty()) return {};
    brief.caption = texts.caption(brief);
    return brief;
}

// Gives nothing on any failure, without passing on the reason.
std::optional<Json> answer_objective_trip(const FightQuestion& question, const TripTables& tables,
                                          std::string_view snapshot_id) {
    if (!are_trip_values_usable(tables.values)) return {};
    const auto trip = objective_trip(question);
    const auto brief = trip ? trip_brief(*trip, tables, question.locale) : std::nullopt;
    if (!brief) return {};
    return Json::object({{"kind", "participation_brief"},
                         {"voiceLine", brief->voice_line},
                         {"caption", brief->caption},
                         {"evidence", Json::object({{"source", "native_participation_v4"},
                                                    {"snapshotId", snapshot_id},
                                                    {"fromParticipation", true},
                                                    {"requestedDestination", question.plan["destination"]},
                                                    {"participationV4", trip_evidence(*trip, *brief)}})}});
}

// Has three outcomes: an error when the player himself couldn't be placed, a null value when there
// is nothing to call, and otherwise the call.
Result<Json> objective_call(const FightQuestion& question, const TripTables& tables) {
    constexpr double leave_by = 30;
    if (!are_trip_values_usable(tables.values)) return Json();
    const auto trip = objective_trip(question);
    if (!trip && is_about_player(trip.error().cause())) return std::unexpected(trip.error());
    // The waiting time is 0 for a monster that is already up, so this leaves only those still to
    // come.
    const auto brief = trip && trip->spawns_in > 0 ? trip_brief(*trip, tables, question.locale) : std::nullopt;
    if (!brief || brief->call != "go") return Json();
    const bool pushes_first = brief->verdict == "push_first";
    // Going now is called only when he would be there at most 30 s early. Due in 80 s with an
    // arrival in 40 is too soon to call; due in 60 s leaves 20 and is called. Pushing first isn't
    // held back by this.
    if (!pushes_first && (brief->verdict != "go_now" || trip->spawns_in - trip->arrival > leave_by)) return Json();
    const std::string pit = fmt::format("brief.pit.{}", trip->objective);
    Json call = Json::object({{"call", pushes_first ? "push_first" : "go"},
                              {"objective", trip->objective == "grubs" ? "voidgrubs" : trip->objective},
                              {"group", trip->situation.group},
                              {"spawnAt", question.game_time() + trip->spawns_in},
                              {"pitZh", native_text("zh-CN", pit)},
                              {"pitEn", native_text("en-US", pit)}});
    // The arrival and the head count accompany only the call to go now.
    if (pushes_first) return call;
    call.set("etaSec", seconds_up(trip->arrival));
    call.set("allies", trip->allies + 1);
    call.set("enemies", trip->enemies);
    return call;
}

std::optional<std::pair<double, std::string>> trip_value_line(const FightQuestion& question, const TripTables& tables) {
    if (!are_trip_values_usable(tables.values)) return {};
    const auto trip = objective_trip(question);
    const auto value = trip && trip->spawns_in > 0 ? trip_value(tables.values, trip->situation) : std::nullopt;
    // The gain is a share, so a size above 1 can't be right, and its sign must agree with the
    // conclusion. Zero needs its own test, as "stay" with a gain of 0 would pass the comparison of
    // signs.
    if (!value || !value->is_decisive() || std::abs(value->gain) > 1 ||
        (value->conclusion == "go") != (value->gain > 0) || value->gain == 0)
        return {};
    // The seconds until the monster appears go with the text. The sign is dropped because the
    // conclusion already picks the wording: a gain of -0.034 for "stay" is told as 3 points.
    return std::pair(trip->spawns_in,
                     native_text(question.locale, fmt::format("value.{}.{}", value->conclusion, trip->objective),
                                 fmt::arg("points", rounded_i64(std::abs(value->gain) * 100))));
}

}
