/*
 * Scripts the whole outside world of one evening: the backend's fixed answers, the sidecar's
 * frames, and what the League client and the game tell. The constructor fills in all that doesn't
 * depend on a match, so the program can be started against it at once. The other methods then move
 * the evening on, mostly by updating the client's gameflow phase and the resources that go with
 * it. begin_match() makes the game and its window and numbers the match; tell(), fill_screen() and
 * tell_result() build on that, so it has to come first. tell_result() takes the game away again,
 * and the next begin_match() makes a new one.
 */
#include "support/evening/scripted_evening.hpp"
#include "base/core/json_fields.hpp"
#include "service/answers.hpp"
#include "services/lcu/client_http.hpp"
#include "services/recording/setup/recording_directories.hpp"
#include "services/recording/setup/recording_preferences.hpp"
#include "support/certificates.hpp"
#include "support/evening/player_stories.hpp"
#include "support/parsed.hpp"

namespace tarnivel::test {

namespace resource = lcu::resource;

namespace {

// What the backend recommends for the player's champion
void recommend_build(ScriptedBackend& backend) {
    backend.answer("GET /api/champions/ranked/by-hero/Ahri", parsed(R"({"entry":{"builds":[{
        "recommended_setup":{
            "runes":{"import_client_data":{"primaryStyleId":8100,"subStyleId":8200,
                     "selectedPerkIds":[8112,8139,8138,8135,8226,8210,5008,5008,5001]}},
            "summoner_spells":{"ids":[4,14]},
            "starter_items":{"ids":[1056,2003]}},
        "recommended_build":{"boots":{"ids":[3020]},"core_build":{"ids":[6655,3100,3157]},
                             "last_item_build":{"ids":[3089,3135]}}}]}})"));
}

// Whom to pick for the middle lane, and how the lanes would go
void advise_draft(ScriptedBackend& backend) {
    backend.answer("POST /api/algo/realtime", parsed(R"({"data": {"dashboard": {
        "top_picks": [{"hero": {"key": "Ahri"}, "matchupWinRate": 0.54},
                      {"hero": {"key": "Orianna"}, "matchupWinRate": 0.52},
                      {"hero": {"key": "Viktor"}, "matchupWinRate": 0.51}],
        "match_forecast": {"matchups": {"TOP": {"wr": 0.48}, "MID": {"wr": 0.53}, "ADC": {"wr": 0.5}}}}}})"));
}

// What the player's match is measured by: his lane at first, later what his team makes of it
Json tasks_of_phase(std::string_view phase, std::string_view locale) {
    // Only "post_laning_plan" gives the late tasks; every other phase, an empty one too, gets
    // those of the lane. Likewise every locale but "en-US" gets the Chinese texts.
    const bool is_english = locale == "en-US", is_late = phase == "post_laning_plan";
    const auto say = [&](const char* zh, const char* en) { return is_english ? en : zh; };
    Json plan =
        Json::object({{"schemaVersion", "quest_plan_v1"}, {"planId", phase}, {"role", "MID"}, {"locale", locale}});
    Json ids = Json::array();
    // Enters a task in both places at once: its id in the ordered list, its content under
    // tasksById. The phase group and the opening brief below name tasks by id alone, so an id
    // without its entry would point nowhere.
    const auto add = [&](const char* id, const char* name, const char* reason, Json methods) {
        ids.push(id);
        plan.member("tasksById")
            .set(id, Json::object({{"taskId", id},
                                   {"name", name},
                                   {"generatedReason", Json::array({reason})},
                                   {"completionMethods", std::move(methods)}}));
    };
    if (is_late) {
        add("lead_to_tower", say("拿下防御塔", "Take towers"), say("赢下团战后先推塔", "A won fight is worth a tower"),
            parsed(R"([{"id": "mid_tower_convert"}])"));
    } else {
        add("mid_not_behind", say("补刀", "Farm"), say("你六级后更强", "You are stronger from six on"),
            parsed(R"([{"id": "mid_cs_not_behind_minute"}, {"id": "mid_cs_lead_minute"},
                       {"id": "mid_level_not_behind_minute"}])"));
        add("mid_lane_pressure", say("赢下中路", "Win mid"), say("辛德拉怕被近身", "Syndra is weak up close"),
            parsed(R"([{"id": "mid_lane_kill_assist"}, {"id": "mid_lane_solo_kill"}, {"id": "mid_first_tower"}])"));
    }
    // Both lists take the ids in the order they were added: for the lane mid_not_behind, then
    // mid_lane_pressure; later lead_to_tower alone.
    plan.set("phaseGroups", Json::array({Json::object({{"phaseId", phase}, {"activeTaskIds", ids}})}));
    plan.set("openingTaskBrief", Json::object({{"schemaVersion", "quest_opening_task_brief_v1"},
                                               {"primaryTaskIds", ids},
                                               {"text", is_late ? say("抱团推塔", "Group up and take towers")
                                                                : say("先发育到六级", "Farm to six")}}));
    return plan;
}

// The plan for the match, another one when it turns, a lesson about the lane, and the player's tasks
void coach_match(ScriptedBackend& backend, std::string_view locale) {
    const auto say = [is_english = locale == "en-US"](const char* zh, const char* en) { return is_english ? en : zh; };
    const auto plan = [](const char* title, const char* summary) {
        return Json::object({{"opening_brief", Json::object({{"title", title}, {"summary", summary}})}});
    };
    // The counter lives in the handler, which is why that is mutable: times++ is 0 for the first
    // request alone, so this gets "first" and all later ones get "next". It isn't set back between
    // matches: once a plan was asked for, a second match of the same evening starts with "next".
    backend.answer_with(
        "POST /api/coach/mainline",
        [first = plan(say("靠中路赢", "Win through mid"),
                      say("六级前先发育，之后找机会打架。", "Farm to six, then look for fights.")),
         next = plan(say("围着小龙打", "Play around dragon"),
                     say("先推中线，再和打野一起过去。", "Push mid first, then move with your jungler.")),
         times = 0](const Json&) mutable { return times++ ? next : first; });

    const auto paragraph = [](const char* id, const char* text) {
        return Json::object({{"id", id}, {"kind", "topic"}, {"text", text}, {"voiceText", text}});
    };
    // paragraph() makes everything a "topic"; this one is turned into a "level" paragraph for
    // levels 1 to 3, while p2 stays a topic without levels.
    Json behind = paragraph("p1", say("站在小兵后面", "Stay behind your minions"));
    behind.set("kind", "level");
    behind.set("levels", Json::array({1, 2, 3}));
    const Json queue = Json::object(
        {{"cardId", "c1"},
         {"revision", "r1"},
         {"paragraphs", Json::array({std::move(behind),
                                     paragraph("p2", say("先升二级，再换血", "Reach level two before you trade"))})}});
    backend.answer("POST /api/coach/mainline/teaching",
                   Json::object({{"source", "reviewed_lane"}, {"available", true}, {"teachingQueue", queue}}));

    // The handler is called long after the constructor has returned, so it keeps a string of its
    // own; the view could by then point at text that is gone. The phase comes from each request,
    // so one handler serves both kinds of plan.
    backend.answer_with("POST /api/coach/quest-plan", [locale = std::string(locale)](const Json& context) {
        return tasks_of_phase(text_of(context["phase"]), locale);
    });
    // His own words are understood as by the service that runs beside the program.
    for (const auto& [request, answer] : {std::pair("POST /api/coach/live-question", &service::answer_to_question),
                                          std::pair("POST /api/coach/reminder-parse", &service::answer_to_reminder)})
        backend.answer_with(request, [answer](const Json& asked) { return parsed(answer(asked).body); });
}

// Made anew for each caller, so that what see_on_minimap() adds to one frame doesn't carry over
// into the next.
Json usual_frame() { return parsed(R"({"camera_lane": "mid", "heroes": [], "minions": []})"); }

// The client takes what is written into it, and tells it from then on.
void keep_builds(ScriptedLeagueClient& client) {
    client.answer("/lol-perks/v1/inventory", Json::object({{"canAddCustomPage", true}}));
    client.keep("/lol-perks/v1/pages", Json::array());
    client.keep("/lol-item-sets/v1/item-sets/31/sets", Json::object({{"itemSets", Json::array()}}));
    // Starts with spells 4 and 7, while recommend_build() names 4 and 14, so that taking over the
    // build makes a visible difference.
    client.keep("/lol-champ-select/v1/session/my-selection", parsed(R"({"spell1Id":4,"spell2Id":7})"));
}

}

ScriptedEvening::ScriptedEvening(std::string_view locale, std::string display, Bounds place)
    : display_(std::move(display)), place_(place) {
    folder_.write("authority.pem", local_certificate().certificate);
    recommend_build(backend_);
    advise_draft(backend_);
    coach_match(backend_, locale);
    // What the backend doesn't offer gets 404. 405 says instead that the path exists and only GET
    // is wrong for it; the POST has its answer from review_with() on.
    backend_.answer("GET /api/review/analyze", Json(), 405);  // matches are reviewed
    sidecar_.show(usual_frame());
    tell_of_players(client_);
    keep_builds(client_);
}

std::vector<std::pair<std::string, std::string>> ScriptedEvening::environment() const {
    // The certificate was written by the constructor and lies in folder_, so the evening has to
    // outlive the program that is given this path.
    return {{"TARNIVEL_LIVE_CLIENT_CA", folder_.path() / "authority.pem"}, {"TARNIVEL_OSTREL_EXE", sidecar_.program()}};
}

// Empty bounds have a width of 0, which the window's program takes as the whole screen; place_
// leads back to where begin_match() put it. Needs an open window.
void ScriptedEvening::fill_screen(bool on) { window_->move(on ? Bounds() : place_); }

void ScriptedEvening::show_draft(int steps) {
    client_.update(resource::gameflow_phase, "ChampSelect");
    client_.update(resource::champ_select_session, story_draft(steps));
}

void ScriptedEvening::show_select(Json session, Json gameflow) {
    // The phase stands both in the gameflow session and in a resource of its own, and the two have
    // to agree. The session goes first, so that whoever reads it when the phase changes finds this
    // match.
    gameflow.set("phase", "ChampSelect");
    client_.update(resource::gameflow_session, std::move(gameflow));
    client_.update(resource::gameflow_phase, "ChampSelect");
    client_.update(resource::champ_select_session, std::move(session));
}

void ScriptedEvening::begin_match(Json session, Json told_by_game) {
    // tell() speaks through game_, so the game is made first. It has its first state before the
    // client says "InProgress", so a program that turns to the game at that word finds something
    // to read.
    game_ = std::make_unique<ScriptedGame>();
    tell(std::move(told_by_game));
    // 0 means no match yet: the first one gets 7001, the next 7002. The number goes into the
    // session here and is used again by tell_result(), so both speak of the same match.
    match_ = match_ ? match_ + 1 : story_id;
    session.member("gameData").set("gameId", match_);
    client_.update(resource::gameflow_session, std::move(session));
    client_.remove(resource::champ_select_session);
    client_.update(resource::gameflow_phase, "InProgress");
    // Returns only once the window is shown, and throws if it doesn't appear, so window() can be
    // used straight after begin_match().
    window_ = std::make_unique<ScriptedGameWindow>(place_, display_);
}

void ScriptedEvening::see_on_minimap(Json champions) {
    Json frame = usual_frame();
    frame.set("minimap_champions", std::move(champions));
    sidecar_.show(std::move(frame));
}

void ScriptedEvening::tell_result() {
    // The game falls silent before the client announces the end, and the history is filled before
    // the phase changes, so that the finished match can be looked up at once. The window stays
    // open until close_game().
    game_.reset();
    tell_of_finished_matches(client_, match_);
    client_.update(resource::gameflow_phase, "EndOfGame");
}

void ScriptedEvening::tell_result(const Json& detail, const Json& timeline) {
    game_.reset();
    tell_of_finished_match(client_, detail);
    // Filed under the number that begin_match() gave the match, and before "EndOfGame", for the
    // same reason as the detail.
    client_.answer(fmt::format("/lol-match-history/v1/game-timelines/{}", match_), timeline);
    client_.update(resource::gameflow_phase, "EndOfGame");
}

void ScriptedEvening::return_to_lobby() { client_.update(resource::gameflow_phase, "None"); }

Json videos_in(const std::filesystem::path& parent) {
    std::filesystem::create_directories(parent);
    // The directory is derived from the parent and prepared before the preferences name it, both
    // as the one in use and as the only managed one.
    const auto folder =
        recording::prepare_recording_directory(recording::managed_directory_for_parent(parent).value()).value();
    const recording::RecordingPreferences preferences{.quality = "480p20",
                                                      .directory = folder,
                                                      .max_storage_gib = 20,
                                                      .completed = true,
                                                      .managed_directories = {folder}};
    return preferences.to_json();
}

}
