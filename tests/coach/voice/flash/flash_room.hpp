/*
 * Holds a complete match in memory for the flash tests, so that they can set the time, the map and
 * the roster by hand. A tick passes the present fields to the FlashTimerState, reports go in
 * through a FlashReporter, and running reads the timers back. Changes to game, roster, map or
 * game_id reach the state at the next tick.
 */
#pragma once
#include "base/core/json_fields.hpp"
#include "coach/voice/flash/flash_reports.hpp"
#include "support/live_match.hpp"

namespace tarnivel::coach {

// Match 7001 at 600 s: the player is mid, against Garen, Zed, Ahri, Jinx and Lulu.
struct FlashRoom {
    // The members below have their initial values before this body runs, so the first tick sees a
    // whole match.
    FlashRoom() { tick(600); }

    void tick(std::optional<double> game_time) {
        // An empty game_time is written as null, which is how a test says that the game's clock
        // isn't known.
        game.set("gameData", Json::object({{"gameTime", game_time}, {"mapNumber", map}, {"gameMode", "CLASSIC"}}));
        state.begin_flash_tick(game_id, roster, now);
        state.observe_flash_match(live_match(game));
    }
    void pass(std::uint64_t seconds, std::optional<double> game_time) {
        // The time moves first, so that the tick is stamped with the new now.
        now += seconds * 1000;
        tick(game_time);
    }

    // Made anew for each call, so that it gets the present now.
    FlashReporter reporter(bool in_english = true) { return {state, now, in_english}; }
    Json say(std::string_view line, FlashReporter::Heard heard = FlashReporter::Heard::as_written) {
        return reporter().report_flash_from_text(line, heard);
    }
    // "Ahri 270" for each running timer, with the seconds left
    std::string running() const {
        std::string text;
        // Kept in a variable because the loop walks through a part of it, which has to outlive the
        // loop's first line.
        const Json snapshot = state.flash_timer_snapshot(now);
        for (const Json& timer : snapshot["timers"].items())
            text += fmt::format("{}{} {}", text.empty() ? "" : ", ", text_of(timer["champion"]),
                                static_cast<double>(timer["expiresAtMs"].as_u64().value() - now) / 1000);
        return text;
    }

    std::string game_id = "7001";
    std::uint64_t now = 1'000'000;
    int map = 11;
    // The entries differ on purpose in form: plain names, an object and a Chinese name must all
    // lead to the same champions as in the game below.
    Json roster = parsed(R"({"TOP": "Garen", "JUNGLE": {"championName": "Zed"}, "MID": "阿狸", "ADC": "Jinx",
                             "SUPPORT": "Lulu"})");
    Json game = parsed(R"({"activePlayer": {"riotId": "me#1"}, "allPlayers": [
        {"riotId": "me#1", "team": "ORDER", "championName": "Lux", "position": "MIDDLE"},
        {"team": "CHAOS", "championName": "Garen", "position": "TOP",
         "summonerSpells": {"summonerSpellOne": {"displayName": "Ghost"}, "summonerSpellTwo": {"displayName": "Teleport"}}},
        {"team": "CHAOS", "championName": "Zed", "position": "JUNGLE"},
        {"team": "CHAOS", "championName": "Ahri", "position": "MIDDLE"},
        {"team": "CHAOS", "championName": "Jinx", "position": "BOTTOM"},
        {"team": "CHAOS", "championName": "Lulu", "position": "UTILITY"}]})");
    FlashTimerState state;
};

}
