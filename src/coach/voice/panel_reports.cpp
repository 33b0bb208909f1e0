/*
 * Writes to the log what the player does with two panels of the overlay. Each report is held
 * against fixed lists of words and must name a game; only then are a few chosen fields logged.
 * Nothing is stored, and a report that doesn't pass is answered as a success with `accepted`
 * false, not as an error.
 */
#include "coach/voice/panel_reports.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach::enemy_skill_panel"};

const Words quest_actions{"pinned", "unpinned"};
// A word missing from these three lists makes the whole report be refused, so a new action, source
// or reason has to be added here before the page sends it.
const Words skill_actions{"opened",       "closed",       "hinted",        "resumed",       "suspended",
                          "auto_skipped", "data_expired", "auto_deferred", "data_recovered"};
const Words skill_sources{"manual", "none", "auto", "hold"};
const Words skill_reasons{
    "tab_hold",           "user_open",          "user_close",          "user_input",          "audio_busy",
    "player_dead",        "auto_window",        "fresh_sample",        "auto_timeout",        "hold_released",
    "another_owner",      "sample_expired",     "window_expired",      "surface_hidden",      "context_changed",
    "context_cleared",    "first_available",    "setting_disabled",    "surface_unmounted",   "safety_unconfirmed",
    "player_unconfirmed", "recent_health_loss", "game_not_foreground", "foreground_restored", "catalog_unavailable"};

// The id has to be text of at most 32 bytes that reads as a number other than 0: "42" passes, "0"
// and "abc" don't.
bool names_game(const Json& id) {
    constexpr std::size_t longest = 32;
    const std::string_view text = text_of(id);
    return text.size() <= longest && parse_u64(text).value_or(0) != 0;
}

// A time that is missing, negative or a day and more is logged as null: 86399 is kept, 86400
// isn't. It doesn't cost the report its place in the log, as a wrong id would.
Json game_time_of(const Json& event) {
    constexpr double a_day = 86'400;
    const auto time = event["gameTime"].as_f64();
    return time && *time >= 0 && *time < a_day ? event["gameTime"] : Json();
}

Json accepted(bool value) { return Json::object({{"accepted", value}}); }

}

Result<Json> quest_panel_interaction(const VoiceCall& call) {
    const Json& event = call.payload["event"];
    if (!one_of(event["action"], quest_actions) || !names_game(event["gameId"])) return accepted(false);
    log::info(target, "quest panel interaction",
              {{"action", event["action"]}, {"gameId", event["gameId"]}, {"gameTime", game_time_of(event)}});
    return accepted(true);
}

Result<Json> skill_panel_presentation(const VoiceCall& call) {
    const Json& event = call.payload["event"];
    if (!one_of(event["action"], skill_actions) || !one_of(event["reason"], skill_reasons) ||
        !one_of(event["source"], skill_sources) || !names_game(event["gameId"]))
        return accepted(false);
    // The fields are named one by one, so whatever else the event carries stays out of the log.
    log::info(target, "skill panel presentation",
              {{"action", event["action"]},
               {"reason", event["reason"]},
               {"gameId", event["gameId"]},
               {"source", event["source"]},
               {"gameTime", game_time_of(event)}});
    return accepted(true);
}

}
