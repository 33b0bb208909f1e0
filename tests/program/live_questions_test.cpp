#include <gmock/gmock.h>
#include "base/core/json_fields.hpp"
#include "services/lcu/client_http.hpp"
#include "support/backend/scripted_backend.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/net/match_story.hpp"
#include "support/parsed.hpp"
#include "support/program/coached_match.hpp"

namespace tarnivel::test {
namespace {

constexpr const char *question = "POST /api/coach/live-question", *receipt = "POST /api/coach/live-question/receipt";

// Four minutes into the match, the player asks the coach, as the overlay's page does.
struct LiveQuestions : CoachedMatch {
    LiveQuestions() { setenv("DISPLAY", display.name().c_str(), 1); }

    static Json match_at(double game_time) {
        Json match = story_at(game_time);
        match.member("activePlayer").member("championStats").set("moveSpeed", 345.0);
        return match;
    }
    void begin(Json match = match_at(250), const char* locale = "en-US") {
        Json settings = parsed(R"({"activeVisualConfig":
            {"coachVoiceEnabled": true, "liveQuestionAnswersEnabled": true, "volume": 50}})");
        settings.set("clientLocale", locale);
        program.reset(new StartedProgram(start(settings)));
        program->wait_for_main_window();
        begin_match();
        play(std::move(match));
        program->wait_until("overlay-main", "Boolean(window.tarnivel)");
        program->evaluate("overlay-main", R"(void window.tarnivel.listen("tarn:live-question-answer",
            (answer) => ((window.answers ??= {})[answer.requestId] = answer.result)))");
    }
    Json control(std::initializer_list<Json::Field> payload) {
        return program->invoke("overlay-main", "coach_voice_control",
                               Json::object({{"payload", Json::object(payload)}}));
    }
    Json wait_for_answer(const std::string& id) {
        const std::string answer = fmt::format("window.answers?.[{:?}]", id);
        program->wait_until("overlay-main", fmt::format("Boolean({})", answer));
        return program->evaluate("overlay-main", answer);
    }
    Json ask(std::string_view words) {
        const std::string id = next_id();
        control({{"op", "live_question"}, {"requestId", id}, {"rawText", words}});
        return wait_for_answer(id);
    }
    std::string next_id() { return fmt::format("lq-1000-{}", ++asked); }
    Json last_request() const {
        Json last;
        for (const ServerRequest& request : backend.seen())
            if (request.path() == "/api/coach/live-question") last = parsed(request.body);
        return last;
    }
    void plan(const char* text, const char* more = "{}") {
        backend.answer_with(question, [plan = parsed(text), more = std::string(more)](const Json& request) {
            return changed(Json::object({{"schemaVersion", "live_question_plan_v1"},
                                         {"requestId", request["requestId"]},
                                         {"snapshotId", request["snapshotId"]},
                                         {"plan", plan}}),
                           more);
        });
    }

    ScriptedBackend backend;
    std::unique_ptr<StartedProgram> program;
    int asked = 0;
};

TEST_F(LiveQuestions, AreAnsweredByTheMatchAndByTheService) {
    begin();
    const std::string id = next_id();
    control({{"op", "live_question"}, {"requestId", id}, {"question", parsed(R"({"kind": "objective_timer"})")}});
    Json answer = wait_for_answer(id);
    ASSERT_EQ(answer["answered"], Json(true)) << answer.to_text();
    EXPECT_EQ(answer["answer"]["voiceLine"], Json("dragon in 50 seconds. Based on the current kill announcements."));
    EXPECT_EQ(answer["answer"]["evidence"]["spawnAt"], Json(300));
    EXPECT_EQ(answer["entry"]["speech"]["enabled"], Json(true));

    plan(R"({"family": "team_plan", "destination": "dragon", "voiceLine": "Group for dragon.",
             "caption": "Walk to the pit together."})",
         R"({"trace": true})");
    backend.answer(receipt, Json::object());
    answer = ask("what now");
    ASSERT_EQ(answer["answer"]["voiceLine"], Json("Group for dragon.")) << answer.to_text();
    EXPECT_EQ(answer["answer"]["caption"], Json("Walk to the pit together. Estimated travel from your position: 14s."));
    Json request = last_request();
    EXPECT_EQ(request["myTeam"].size(), 5u);
    EXPECT_EQ(request["enemyTeam"].size(), 5u);
    EXPECT_EQ(request["planVersion"], Json(2));
    EXPECT_TRUE(request.contains("previous") && request["previous"].is_null());
    EXPECT_FALSE(request.contains("mode") || request.contains("locale"));

    // The page may tell twice what became of it.
    const Json& decision = answer["entry"]["liveQuestionDecision"];
    const Json report = Json::object({{"schemaVersion", "live_question_timing_v1"},
                                      {"requestId", fmt::format("lq-1000-{}", asked)},
                                      {"eventKey", decision["eventKey"]},
                                      {"outcome", "played"}});
    for (int i = 0; i < 2; ++i) control({{"op", "live_question_report"}, {"report", report}});
    EXPECT_TRUE(backend.wait_for(receipt));

    ask("and then");
    request = last_request();
    EXPECT_EQ(request["previous"], parsed(R"({"destination": "dragon", "family": "team_plan"})"));
    EXPECT_EQ(backend.times_seen(receipt), 1);
}

// Whole families, as pages name them and as the service plans them
TEST_F(LiveQuestions, DecideMatches) {
    Json match = match_at(700);
    match.set("events", parsed(R"({"Events": []})"));
    Json& players = match.member("allPlayers");
    for (Json& player : players.items()) {
        player.set("isDead", false);
        player.set("respawnTimer", 0.0);
    }
    for (const std::size_t enemy : {5u, 6u, 7u}) {
        players.item(enemy).set("isDead", true);
        players.item(enemy).set("respawnTimer", enemy == 7 ? 30.0 : 60.0);
    }
    match.member("activePlayer").set("abilities", parsed(R"({"Q": {"abilityLevel": 1}})"));
    begin(std::move(match));
    const auto ask_about = [&](const char* about) {
        const std::string id = next_id();
        control({{"op", "live_question"}, {"requestId", id}, {"question", parsed(about)}});
        return wait_for_answer(id)["answer"];
    };
    const Json dragon = ask_about(R"({"kind": "objective_fight", "objective": "dragon"})");
    EXPECT_EQ(dragon["copyId"], Json("live_question.objective.scoreboard")) << dragon.to_text();
    EXPECT_EQ(dragon["voiceLine"], Json("Can contest. Neither team's positions are visible."));
    EXPECT_EQ(ask_about(R"({"kind": "push_wave"})")["voiceLine"], Json("Push. Your opponent respawns in 30s."));

    plan(R"({"family": "gank_risk"})", R"({"schemaVersion": "live_question_plan_v2"})");
    EXPECT_EQ(ask("ganked?")["answer"]["voiceLine"], Json("Medium risk; finish this wave without crossing the river."));
    plan(R"({"family": "mana_budget", "skills": ["Q"]})", R"({"schemaVersion": "live_question_plan_v2"})");
    const Json mana = ask("mana?")["answer"];
    EXPECT_EQ(mana["voiceLine"], Json("Known cost: 55 mana.")) << mana.to_text();
}

// Garen against Ahri, both with all of their levels and no items
TEST_F(LiveQuestions, TellBelowWhichHealthAComboKills) {
    Json match = match_at(1500);
    match.set("events", parsed(R"({"Events": []})"));
    constexpr const char* champions[] = {"Shen",   "Vi",     "Garen", "Jinx",    "Thresh",
                                         "Darius", "LeeSin", "Ahri",  "Caitlyn", "Nautilus"};
    std::size_t place = 0;
    for (Json& player : match.member("allPlayers").items()) {
        const std::string champion = champions[place++];
        player.set("championName", champion);
        player.set("rawChampionName", "game_character_displayname_" + champion);
        player.set("level", 18);
        player.set("items", Json::array());
        player.set("isDead", false);
        player.set(
            "summonerSpells",
            parsed(
                R"({"summonerSpellOne": {"displayName": "Flash"}, "summonerSpellTwo": {"displayName": "Teleport"}})"));
    }
    match.member("allPlayers")
        .item(2)
        .set(
            "summonerSpells",
            parsed(R"({"summonerSpellOne": {"displayName": "Flash"}, "summonerSpellTwo": {"displayName": "Ignite"}})"));
    Json& own = match.member("activePlayer");
    own.set("level", 18);
    own.set(
        "abilities",
        parsed(
            R"({"Q": {"abilityLevel": 5}, "W": {"abilityLevel": 5}, "E": {"abilityLevel": 5}, "R": {"abilityLevel": 3}})"));
    own.set("championStats",
            changed(own.member("championStats"),
                    R"({"attackDamage": 140.0, "abilityPower": 0.0, "critChance": 0.0, "attackSpeed": 0.9,
            "armorPenetrationPercent": 1.0, "bonusArmorPenetrationPercent": 1.0, "armorPenetrationFlat": 0.0,
            "physicalLethality": 0.0})"));
    begin(match, "zh-CN");
    const char* version = R"({"schemaVersion": "live_question_plan_v2"})";
    plan(R"({"family": "combat_budget", "targetRef": "p7", "assassinTargetGuardVersion": 1})", version);
    const Json answer = ask("R多少血能秒")["answer"];
    EXPECT_EQ(answer["voiceLine"], Json("技能就绪全中，已算阈值约780血，点燃可用1120血。")) << answer.to_text();
    EXPECT_EQ(last_request()["snapshot"]["computedCapabilities"]["assassinComboV1"], Json(true));

    // What follows is about the same enemy, whether or not the service understands it.
    plan(R"({"family": "not_question", "assassinTargetGuardVersion": 1})", version);
    EXPECT_EQ(ask("加点燃")["answer"]["targetRef"], Json("p7"));
    EXPECT_FALSE(last_request()["previous"].contains("_assassinIntent"));

    // The game may list its players in another order, and places in that list are all that the service hears of them.
    std::swap(match.member("allPlayers").item(7), match.member("allPlayers").item(8));
    play(std::move(match));
    EXPECT_EQ(ask("加点燃")["answer"]["targetRef"], Json("p8"));
    EXPECT_EQ(last_request()["previous"]["targetRef"], Json("p8"));

    const Json told = ask("连招怎么打")["answer"]["evidence"];
    EXPECT_EQ(told["offerNext"], Json(true)) << told.to_text();
    const Json offered = told["offerSequence"];
    EXPECT_EQ(ask("好的")["answer"]["evidence"]["comboSequence"], offered);
    EXPECT_EQ(last_request()["previous"]["comboSequenceOffer"], Json(true));
    EXPECT_NE(ask("再来一个")["answer"]["evidence"]["comboSequence"], offered);
    EXPECT_EQ(ask("再来一个")["answer"]["voiceLine"], Json("目前没有其他符合条件的参考连招了。"));

    plan(R"({"family": "combat_budget", "targetRef": "p7"})", version);
    EXPECT_EQ(ask("R多少血能秒")["answer"]["evidence"]["reason"], Json("server_target_guard_unavailable"));
}

// What the service has planned is answered, whatever he has said: his words plan none of it anew.
TEST_F(LiveQuestions, FollowThePlanOfTheService) {
    struct Case {
        const char *plan, *said;
        const char* of;  // what shows in the answer that the plan was taken as it came
        Json expected;
    };
    const Case cases[] = {
        {R"({"family": "objective_timer", "objective": "baron"})", "when is dragon", "/evidence/objective", "baron"},
        {R"({"family": "objective_fight", "objective": "baron"})", "do we take dragon", "/evidence/askedObjective",
         "baron"},
        {R"({"family": "push_wave", "lane": "top"})", "push bot?", "/evidence/lane", "top"},
        {R"({"family": "combat_budget", "targetRef": "p7", "assassinTargetGuardVersion": 1})", "how much do I deal",
         "/targetRef", "p7"},
        {R"({"family": "mana_budget", "skills": ["E"]})", "enough mana for my ult?", "/evidence/skills",
         parsed(R"(["E"])")},
        {R"({"family": "gank_risk"})", "do I beat Darius late game", "/evidence/source", "native_gank_assessment"},
        {R"({"family": "fight_assessment", "targetRef": "p9"})", "do I beat Darius late game", "/evidence/source",
         "native_strength_assessment"},
        {R"({"family": "participation_brief", "destination": "top"})", "go bot?", "/evidence/destination", "top"},
        {R"({"family": "team_plan", "voiceLine": "Group.", "caption": "All of you, now."})", "who has Flash",
         "/voiceLine", "Group."},
    };
    Json match = match_at(700);
    match.member("activePlayer")
        .set("abilities", parsed(R"({"Q": {"abilityLevel": 1}, "W": {"abilityLevel": 1}, "E": {"abilityLevel": 1}})"));
    for (Json& player : match.member("allPlayers").items()) player.set("isDead", false);
    begin(std::move(match));
    for (const Case& c : cases) {
        plan(c.plan, R"({"schemaVersion": "live_question_plan_v2"})");
        const Json reply = ask(c.said);
        EXPECT_EQ(reply["answer"]["kind"], parsed(c.plan)["family"]) << reply.to_text();
        EXPECT_EQ(reply["answer"].at_pointer(c.of), c.expected) << reply.to_text();
        EXPECT_EQ(last_request()["text"], Json(c.said));
    }
}

TEST_F(LiveQuestions, SayWhyThereIsNoAnswer) {
    begin();
    const auto reason_of = [&](std::string_view words) { return std::string(text_of(ask(words)["reason"])); };
    backend.answer(question, Json::object(), 429);
    EXPECT_EQ(reason_of("push?"), "question_busy");
    plan(R"({"family": "team_plan", "voiceLine": "x", "caption": "y"})", R"({"snapshotId": "7001:1"})");
    EXPECT_EQ(reason_of("push?"), "service_unavailable");
    plan(R"({"family": "not_question"})");
    EXPECT_EQ(reason_of("hello"), "not_question");
    plan(R"({"family": "cooking"})");
    EXPECT_EQ(reason_of("soup?"), "question_invalid");

    backend.hold(question);
    const auto begun = std::chrono::steady_clock::now();
    EXPECT_EQ(reason_of("push?"), "service_unavailable");
    const auto waited = std::chrono::steady_clock::now() - begun;
    EXPECT_GE(waited, 3500ms);
    EXPECT_LE(waited, 6s);
}

TEST_F(LiveQuestions, BelongToTheirMatch) {
    begin();
    backend.hold(question);
    const std::string id = next_id();
    control({{"op", "live_question"}, {"requestId", id}, {"rawText", "what now"}});
    ASSERT_TRUE(backend.wait_for(question));
    Json session = story_session();
    session.member("gameData").set("gameId", 7002);
    client.update(lcu::resource::gameflow_session, std::move(session));
    EXPECT_EQ(wait_for_answer(id)["reason"], Json("question_stale_or_invalid"));
}

}
}
