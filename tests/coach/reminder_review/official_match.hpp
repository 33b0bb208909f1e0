/*
 * Builds a small official match that yields usable evidence as it stands, so that a test has to
 * add or change only what it is about. The documents are open members, and the evidence is built
 * from their state at the moment of the call, so changes must come before it.
 */
#pragma once
#include "coach/reminder_review/official_evidence.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {

// A match as its official record tells it: the player is number 3 of the blue team. Nobody gets beyond his first level,
// so that deaths last ten seconds.
struct OfficialMatch {
    Json timeline = parsed(R"({"gameId": 7001, "frames": [{"timestamp": 0, "events": []}]})");
    Json detail = parsed(R"({"gameId": 7001, "mapId": 11, "gameMode": "CLASSIC", "gameType": "MATCHED_GAME",
        "queueId": 420, "gameDuration": 1800, "endOfGameResult": "GameComplete", "gameVersion": "16.20.1"})");
    ReviewedMatch match{.game_id = "7001", .complete = true};

    OfficialMatch() {
        constexpr int champions[] = {86, 254, 103, 222, 412, 122, 64, 134, 51, 111};
        Json participants = Json::array(), identities = Json::array(), levels = Json::object();
        // Numbers 1 to 5 become team 100 and the others team 200. Each puuid is p and the number,
        // which must agree with the account riot:p3 used for the evidence below.
        for (int id = 1; id <= 10; ++id) {
            participants.push(Json::object({{"participantId", id},
                                            {"teamId", id <= 5 ? 100 : 200},
                                            {"championId", champions[id - 1]},
                                            {"stats", parsed(R"({"gameEndedInEarlySurrender": false})")}}));
            const std::string name = fmt::format("p{}", id);
            identities.push(Json::object(
                {{"participantId", id}, {"player", Json::object({{"puuid", name}, {"summonerName", name}})}}));
            levels.set(std::to_string(id), Json::object({{"level", 1}}));
        }
        detail.set("participants", std::move(participants));
        detail.set("participantIdentities", std::move(identities));
        timeline.member("frames").item(0).set("participantFrames", std::move(levels));
        // The red team wins by default, because a victory of the player's own team soon after a
        // moment would rule it out.
        add(1800, R"({"type": "GAME_END", "winningTeam": 200})");
    }

    // Seconds become milliseconds, so 450.5 is stored as 450500. Events are kept in the order of
    // the calls: the end added by the constructor stands before all kills, although it is later in
    // time.
    void add(double second, const char* event) {
        Json made = parsed(event);
        made.set("timestamp", static_cast<std::int64_t>(second * 1000));
        timeline.member("frames").item(0).member("events").push(std::move(made));
    }
    // In the base of the red team
    void kill(double second, int victim, int killer, int x = 13'500) {
        Json event = parsed(R"({"type": "CHAMPION_KILL"})");
        event.set("victimId", victim);
        event.set("killerId", killer);
        event.set("position", Json::object({{"x", x}, {"y", 13'500}}));
        // The event goes through text because that is what the shared function takes; it also sets
        // the timestamp.
        add(second, event.to_text().c_str());
    }

    Json evidence() const { return build_official_evidence(match, "riot:p3", {timeline, detail, "lcu"}); }
};

}
