/*
 * Writes a fight around an objective into the question's context and into the answer, and judges
 * whether the player may act on it. evaluate_teamfight_trigger() takes the decision out of the
 * shown status, checks that it is about the episode's area and that decision, episode and current
 * time lie close together, and turns its verdict into a readiness status. If a check fails or the
 * verdict has no meaning here, the readiness is "unknown" and carries nothing of the decision. The
 * functions keep no state, so the caller must pass the episode and the time for each call.
 */
#include "coach/advice/teamfight_trigger.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/spellings.hpp"
#include "coach/guidance/status_authority.hpp"

namespace tarnivel::coach {

namespace {

bool is_team_readiness_gate(std::string_view gate) {
    return one_of(gate, {"carry_alive_near", "nearby_team_ready", "nearby_allies_ready", "ally_participation_ready",
                         "partner_alive_near_and_healthy"});
}

// "baron:…" and "纳什男爵" mean the same.
std::string_view objective_area(std::string_view target) {
    // Only the part before the first colon counts, and the whole text if there is none: " Baron:x"
    // becomes "baron". The name is a local string, so the function returns literals and never a
    // view into it.
    const std::string name = ascii_lower(trim(target.substr(0, target.find(':'))));
    if (one_of(name, {"baron", "大龙", "男爵", "纳什男爵"})) return "baron";
    if (one_of(name, {"dragon", "小龙", "元素龙"})) return "dragon";
    if (one_of(name, {"herald", "先锋", "峡谷先锋"})) return "herald";
    if (one_of(name, {"grubs", "voidgrubs", "巢虫", "虚空巢虫"})) return "voidgrubs";
    return {};
}

bool is_decision_for(const TeamfightEpisode& episode, const Json& decision, std::uint64_t now_ms) {
    // A missing time becomes 0, which the check for `issued > 0` then refuses.
    const std::uint64_t issued = decision["issuedAtMs"].as_u64().value_or(0);
    // The area must be non-empty as well as equal: an unknown target gives an empty area, which
    // would otherwise match an episode without one.
    return text_of(decision["schemaVersion"]) == "status_action_decision_v1" && !text_of(decision["epoch"]).empty() &&
           decision["revision"].as_u64() && issued > 0 && issued <= now_ms &&
           objective_area(text_of(decision["targetObjective"])) == episode.area && !episode.area.empty() &&
           one_of(text_of(decision["action"]), {"resource_support", "follow_fight", "back_off"});
}

// The decision, the fight and this moment belong together.
bool is_timely(const TeamfightEpisode& episode, const Json& decision, std::uint64_t now_ms) {
    constexpr std::uint64_t decision_holds_ms = 3000, episode_holds_ms = 1500;
    constexpr double ahead = 0.25, behind = 3;  // seconds of the game
    const std::uint64_t observed = decision["observedAtMs"].as_u64().value_or(0);
    const std::uint64_t expires = decision["expiresAtMs"].as_u64().value_or(0);
    const auto from = decision["gameTime"].as_f64(), until = decision["expiresAtGameTime"].as_f64();
    // The order matters: `observed <= now_ms < expires` is settled before the unsigned
    // subtraction, which could otherwise wrap round to a huge number. The same holds for the
    // episode's time. With observed 10000 and expires 13000, a now of 12999 passes and 13000
    // doesn't. In game time the decision may be up to 0.25 s ahead of the episode or 3 s behind
    // it: for an episode at 603, a start of 600 still passes and 599.9 doesn't.
    return observed > 0 && observed <= now_ms && now_ms < expires && expires - observed <= decision_holds_ms &&
           episode.observed_at_ms <= now_ms && now_ms - episode.observed_at_ms <= episode_holds_ms && from && until &&
           *from <= episode.game_time_sec + ahead && episode.game_time_sec < *until &&
           episode.game_time_sec - *from <= behind;
}

// Whether the team alone holds the player back. At least one blocked gate must be about the team;
// an empty or missing list gives false.
bool waits_for_team(const Json& decision) {
    auto is_gate = [](const Json& gate) { return is_team_readiness_gate(text_of(gate)); };
    const auto gates = decision["blockedGates"].items();
    if (std::ranges::none_of(gates, is_gate)) return false;
    // A named cause outranks the list: if it is a team gate, other blocked gates don't matter, and
    // if it isn't, team gates don't help.
    if (const auto cause = decision["limitingCause"].as_text()) return is_team_readiness_gate(*cause);
    // Without a named cause, one text gate of another sort is enough for false. Entries that
    // aren't text are passed over.
    return std::ranges::all_of(gates, [&](const Json& gate) { return !gate.is_text() || is_gate(gate); });
}

// Empty where the decision can't be about the fight
std::string_view readiness_status(const Json& decision) {
    const std::string_view verdict = text_of(decision["verdict"]);
    // "go" together with "back_off" contradicts itself, so it yields no status and ends as
    // "unknown".
    if (verdict == "go") return text_of(decision["action"]) == "back_off" ? "" : "can_take";
    if (verdict == "prepare") return waits_for_team(decision) ? "wait_for_team" : "watch";
    // "stable" and a "prepare" that doesn't wait for the team both become "watch". Verdicts not
    // listed here give the empty answer.
    return verdict == "danger" ? "do_not_take" : verdict == "stable" ? "watch" : "";
}

// Has the same schema, episode and area as a real readiness, so a reader finds them in either
// case, but none of the decision's times or actions.
Json unknown_fight_readiness(const TeamfightEpisode& episode) {
    return Json::object({{"schemaVersion", "teamfight_readiness_v1"},
                         {"episodeId", episode.episode_id},
                         {"area", episode.area},
                         {"status", "unknown"},
                         {"label", "信息不足"},
                         {"reason", "当前资源团信息不足"},
                         {"taskProgressEligible", false}});
}

Json fight_readiness(const TeamfightEpisode& episode, const Json& status, std::uint64_t now_ms) {
    const Json& decision = status_action_decision(status);
    const bool belongs = is_decision_for(episode, decision, now_ms) && is_timely(episode, decision, now_ms);
    // Empty both when the decision doesn't belong to the fight and when its verdict says nothing
    // usable; the two cases are treated alike.
    const std::string_view answer = belongs ? readiness_status(decision) : "";
    if (answer.empty()) return unknown_fight_readiness(episode);

    // Falls back by field, not by bubble: if "statusBubble" exists but has no "short", the reason
    // is still taken from "status_bubble".
    const Json* reason = status["statusBubble"].find("short");
    Json readiness = Json::object({{"schemaVersion", "teamfight_readiness_v1"},
                                   {"episodeId", episode.episode_id},
                                   {"area", episode.area},
                                   {"status", answer},
                                   {"taskProgressEligible", false},
                                   {"reason", text_of(reason ? *reason : status["status_bubble"]["short"])}});
    // The decision's identity and expiry go along, so that a reader can tell which decision this
    // rests on and when it ends.
    for (const char* copied : {"targetObjective", "action", "epoch", "revision", "issuedAtMs", "gameTime",
                               "observedAtMs", "expiresAtMs", "expiresAtGameTime"})
        readiness.set(copied, decision[copied]);
    const Json* bubble = first_member(status, {"statusBubble", "status_bubble"});
    // Here one bubble supplies all five fields, by the first spelling that is found. Without a
    // bubble they are set to null.
    for (const char* copied : {"copyId", "situation", "options", "label", "short"})
        readiness.set(copied, bubble ? (*bubble)[copied] : Json());
    return readiness;
}

}

void build_teamfight_context(const TeamfightEpisode& episode, Json& context) {
    // Fields that an existing context already has are kept, and those below are replaced. Anything
    // but an object is dropped for an empty one.
    Json fight = context["teamfightContext"].is_object() ? context["teamfightContext"] : Json::object();
    set_both(fight, "episodeId", "episode_id", episode.episode_id);
    set_both(fight, "triggerType", "trigger_type", episode.trigger_type);
    set_both(fight, "fightType", "fight_type", "objective_fight");
    // Evidence only: the counts describe what was seen at observedAtMs, and the flag keeps them
    // marked as not eligible for task progress.
    fight.set("localEvidence", Json::object({{"source", "fresh_hp_positions_and_live_client_events"},
                                             {"observedAtMs", episode.observed_at_ms},
                                             {"area", episode.area},
                                             {"allyCount", episode.ally_count},
                                             {"enemyCount", episode.enemy_count},
                                             {"localKillCount", episode.local_kill_count},
                                             {"taskProgressEligible", false}}));
    set_both(context, "teamfightContext", "teamfight_context", fight);
}

void teamfight_episode(const TeamfightEpisode& episode, Json& taskbar) {
    // How long the answer is to hold, apart from the 1.5 s for which is_timely() accepts an
    // observation.
    constexpr int holds_ms = 15'000;
    set_both(taskbar, "episodeId", "episode_id", episode.episode_id);
    taskbar.set("ttlMs", holds_ms);
    // The trigger is changed in place. evaluate_teamfight_trigger() adds other keys to the same
    // object, so the two calls can come in either order.
    Json& trigger = taskbar.member("trigger");
    set_both(trigger, "triggerType", "trigger_type", episode.trigger_type);
    set_both(trigger, "gameTimeSec", "game_time_sec", episode.game_time_sec);
}

void evaluate_teamfight_trigger(const TeamfightEpisode& episode, Json& taskbar, const Json& status,
                                std::uint64_t now_ms) {
    Json& trigger = taskbar.member("trigger");
    trigger.set("resourceArea", episode.area);
    set_both(trigger, "fightReadiness", "fight_readiness", fight_readiness(episode, status, now_ms));
}

}
