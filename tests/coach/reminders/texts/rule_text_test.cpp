/*
 * Checks how a rule's text is filled from the facts of a match, in Chinese and in English. A table
 * row holds a template, its facts and the two expected texts; expect_texts renders it once per
 * language through render, which builds the details that render_custom_rule_text reads. An
 * expectation of {} stands for no text at all: a placeholder that can't be told usually silences
 * the whole sentence instead of leaving a gap in it. The last test turns to place names and
 * expands one text into its variants.
 */
#include "coach/reminders/texts/rule_text.hpp"
#include <gtest/gtest.h>
#include "coach/reminders/texts/place_names.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

using Text = std::optional<std::string>;

// What the conditions, the match and the jungler's call tell; each may be left out.
struct Facts {
    // JSON source that render parses, so a row stays a plain literal. "{}" and "null" are
    // different facts: with null params {objective} falls back to a general word, while with an
    // empty object it yields nothing.
    const char* params = "{}";
    const char* metrics = "{}";
    // Null means that there is no call, which is not the same as an empty one: {lane} for the
    // jungle reads "a lane" without a call and gives nothing with "{}".
    const char* call = nullptr;
    std::optional<LivePlayer> player = {};
};

Text render(std::string_view text, const Facts& facts, bool is_english, const Json& values = {}) {
    const Json params = parsed(facts.params), metrics = parsed(facts.metrics);
    // Parsed even when there is no call, so that the local exists; the pointer in the details, not
    // this null value, tells that the call is absent.
    const Json call = parsed(facts.call ? facts.call : "null");
    // The details refer to these locals and to the caller's player, so they must not outlive this
    // function. The fixed clock and gold are what {game_time} and {gold} are tested with, and both
    // lose their fraction: 725.9 seconds reads 12:05 and 1234.9 gold reads 1234.
    const RuleMatchDetails details{.params = params,
                                   .metrics = metrics,
                                   .matched_player = facts.player ? &*facts.player : nullptr,
                                   .jungle_call = facts.call ? &call : nullptr,
                                   .game_time = 725.9,
                                   .current_gold = 1234.9};
    return render_custom_rule_text(Json::object({{"text", text}}), details, values, is_english);
}

struct Case {
    const char* text;
    Facts facts;
    // The two languages are expected apart because one can be known without the other: params with
    // just pit_zh give a Chinese text and no English one.
    Text chinese, english;
};
void expect_texts(std::span<const Case> cases) {
    for (const Case& c : cases) {
        // A failed EXPECT goes on to the next row, and all rows share this line, so the message
        // carries the template and the facts to tell which one failed.
        EXPECT_EQ(render(c.text, c.facts, false), c.chinese) << c.text << " " << c.facts.params << c.facts.metrics;
        EXPECT_EQ(render(c.text, c.facts, true), c.english) << c.text << " " << c.facts.params << c.facts.metrics;
    }
}

TEST(RuleText, SaysWhatIsKnownOrNothing) {
    // Covers three kinds of outcome. Known facts are filled in and outer spaces trimmed; a missing
    // or unknown fact, such as {no_such_fact}, drops the text; braces around a blank, a Chinese
    // character or nothing are no placeholders and stay as written. One stock sentence about the
    // enemy mid is swapped whole when roam_cue is "nearby", whereas "Mine." with the same facts is
    // left alone, so the wording of the rule matters and not just the cue.
    const Case cases[] = {
        {" Ward now. ", {}, "Ward now.", "Ward now."},
        {"{lane}: {objective}", {R"({"lane":"top","objective":"herald"})"}, "上路: 先锋", "Top: Rift Herald"},
        {"{lane}", {R"({"lane":"jungle"})"}, "边路", "a lane"},
        {"{lane}", {R"({"lane":"jungle"})", "{}", "{}"}, {}, {}},
        {"{objective}", {}, {}, {}},
        {"{objective}", {"null"}, "资源", "Objective"},
        {"{position} has {item}",
         {R"({"position":"JUNGLE","oppNewItems":true})"},
         "打野 has 新装备",
         "Jungler has new items"},
        {"{position}", {R"({"position":"BOTTOM"})"}, {}, {}},
        {"{pit}", {R"({"pit_zh":"大龙坑"})"}, "大龙坑", {}},
        {" 对面中单没露头，往前走之前先看一眼小地图。 ",
         {R"({"position":"MID","roam_cue":"nearby"})"},
         "对面中单就在附近，先别往前。",
         "Enemy mid is right nearby. Hold back."},
        {"Mine.", {R"({"position":"MID","roam_cue":"nearby"})"}, "Mine.", "Mine."},
        {"{no_such_fact}", {}, {}, {}},
        {"{ } {中} {}", {}, "{ } {中} {}", "{ } {中} {}"}};
    expect_texts(cases);
}

TEST(RuleText, NamesThePlayerAndTheItem) {
    const LivePlayer player{.role = MatchRole::mid, .champion = "ahri"};
    const LiveItem item{.name = "Zhonya's Hourglass"};
    // Here position and champion come from the matched player instead of params, and the key
    // "ahri" is told as the name Ahri. The return time of 11.6 seconds is told as 12.
    const RuleMatchDetails details{.matched_player = &player, .matched_item = &item, .return_seconds = 11.6};
    const Json rule = parsed(R"({"text":"{position} {champion} bought {item}, back in {return}"})");
    EXPECT_EQ(render_custom_rule_text(rule, details, Json(), true), "Mid Ahri bought Zhonya's Hourglass, back in 12");
}

TEST(RuleText, QuotesByHowMuchATeamIsAhead) {
    // The amounts lie on both sides of the rounding steps: 1234 goes to the hundred below (1200),
    // 1250 to the one above (1300), 455 to the next ten (460) and 99.5 to 100. The sign is
    // dropped, since leadSide says who is ahead.
    const Json values = parsed(R"({"value1":{"diff":-1234,"leadSide":"enemy"},"value2":{"diff":99.5,"leadSide":"my"},
                                   "value3":{"diff":455,"leadSide":"my"},"value99":{"diff":1250,"leadSide":"my"}})");
    // value4 isn't among the values and leaves an empty string here, so the sentence survives;
    // most other placeholders would silence it.
    EXPECT_EQ(render("{value1_lead} {value1}, {value2}{value4} {value3} {value99}", {}, true, values),
              "Enemy team 1200, 100 460 1300");
    EXPECT_EQ(render("{value2_lead}", {}, false, values), "我方");
    // Two digits are the limit: value99 above is filled, but {value100} drops the text instead of
    // turning empty like value4.
    EXPECT_EQ(render("{value100}", {}, true, values), std::nullopt);
}

TEST(RuleText, ExplainsTheJunglersCall) {
    // With gank_skip and enemy_dead this whole template is replaced by a set sentence. With the
    // reason "escape" the same template is kept and its placeholders are filled.
    const char* skip = "{lane} isn't on. {reason}. Keep farming.";
    // The part after the colon is an argument of the reason. For numbers_up, 2 reads "two" and +7
    // is capped at "three", while 0, 300 and a missing number give nothing. lane_ally_down also
    // needs a reasonDetail it knows: "home" is told, "far" is not. {alt} names the half of the map
    // away from the objective, so dragon sends to the top side and herald to the bot side; the
    // objective may come from params or from the call.
    const Case cases[] = {{"{reason}", {.call = R"({"reason":"numbers_up:2"})"}, "我们多两个人", "We're up two"},
                          {"{reason}", {.call = R"({"reason":"numbers_up:+7"})"}, "我们多三个人", "We're up three"},
                          {"{reason}", {.call = R"({"reason":"numbers_up:0"})"}, {}, {}},
                          {"{reason}", {.call = R"({"reason":"numbers_up:300"})"}, {}, {}},
                          {"{reason}", {.call = R"({"reason":"numbers_up"})"}, {}, {}},
                          {"{reason}",
                           {.call = R"({"reason":"enemy_jg_seen_far:upper"})"},
                           "对面打野刚在上半区露头",
                           "Their jungler just showed top side"},
                          {"{reason}",
                           {.call = R"({"reason":"lane_ally_down:bot","reasonDetail":"home"})"},
                           "下路队友回家了",
                           "The bot laner has recalled"},
                          {"{reason}", {.call = R"({"reason":"lane_ally_down:bot","reasonDetail":"far"})"}, {}, {}},
                          {"{reason}", {.call = R"({"reason":"nobody_knows"})"}, {}, {}},
                          {"{reason}", {}, {}, {}},
                          {"{alt}", {R"({"objective":"dragon"})"}, "去上半区刷野", "Farm the top side instead"},
                          {"{alt}", {.call = R"({"objective":"herald"})"}, "去下半区刷野", "Farm the bot side instead"},
                          {"{alt}", {R"({"objective":"elder"})"}, {}, {}},
                          {skip,
                           {.call = R"({"call":"gank_skip","reason":"enemy_dead","lane":"top"})"},
                           "上路这波不用去了，对面已经死了。",
                           "Top's done, they're already dead."},
                          {skip,
                           {.call = R"({"call":"gank_skip","reason":"escape","lane":"top"})"},
                           "上路 isn't on. 对面血量健康还有位移. Keep farming.",
                           "Top isn't on. They're healthy and have an escape. Keep farming."}};
    expect_texts(cases);
}

// Rounding depends on what is told. Waiting times go up, so 7.2 seconds to respawn reads 8 and
// 12.1 to the dragon reads 13, while health of 24.6 goes to the nearest, 25. A larger seen_ago is
// made coarser: 47 reads 45, but 12.4 stays at 12.
TEST(RuleText, WritesNumbersAsTheyAreSpoken) {
    // Gaps are rounded before they are worded: an item gold gap of -151 reads "behind by 200" and
    // -49 "about even"; a CS gap of -4.6 reads 5 behind and 4.4 even. Empty lists differ by
    // meaning: no ready ultimates is an answer, "nobody", whereas no known spells gives nothing. A
    // role that isn't a string is skipped, and a spell without a key is told by its name, if that
    // isn't empty.
    const Case cases[] = {
        {"{seen_ago} {reach_count}", {R"({"seen_ago":47,"reach_count":47})"}, "45 47", "45 47"},
        {"{seen_ago}", {R"({"seen_ago":12.4})"}, "12", "12"},
        {"{spawn_in}", {R"({"spawn_in":151.7})"}, "152", "152"},
        {"{hp_pct}", {R"({"hp_pct":-3})"}, {}, {}},
        {"{hp_pct}", {R"({"hp_pct":"3"})"}, {}, {}},
        {"{respawn_in} {level}", {.player = LivePlayer{.respawns_in = 7.2, .level = 9}}, "8 9", "8 9"},
        {"{respawn_in}", {.player = LivePlayer{.respawns_in = 0}}, {}, {}},
        {"{gold}", {}, "1234", "1234"},
        {"{my_hp}% {dragon_in}s", {.metrics = R"({"my_hp":24.6,"dragon_in":12.1})"}, "25% 13s", "25% 13s"},
        {"{dragon_score}", {.metrics = R"({"dragon_score":"2比1","dragon_score_en":"2-1"})"}, "2比1", "2-1"},
        {"{item_gold_gap}", {.metrics = R"({"item_gold_gap":-49})"}, "差不多", "about even"},
        {"{item_gold_gap}", {.metrics = R"({"item_gold_gap":-151})"}, "落后200", "behind by 200"},
        {"{gold_gap}", {.metrics = R"({"gold_gap":250})"}, "领先300", "ahead by 300"},
        {"{cs_gap}", {.metrics = R"({"cs_gap":-4.6})"}, "落后5刀", "5 CS behind"},
        {"{cs_gap}", {.metrics = R"({"cs_gap":4.4})"}, "差不多", "about even"},
        {"{level_gap}", {.metrics = R"({"level_gap":1})"}, "领先1级", "1 level ahead"},
        {"{level_gap}", {.metrics = R"({"level_gap":-2})"}, "落后2级", "2 levels behind"},
        {"{level_gap}", {.metrics = R"({"level_gap":0.4})"}, "持平", "even"},
        {"{enemy_mid_kda} {my_kda}",
         {.metrics = R"({"enemy_mid_kda":"1/2/3","my_kda":"0/0/0"})"},
         "1/2/3 0/0/0",
         "1/2/3 0/0/0"},
        {"{enemy_mid_cs}", {}, {}, {}},
        {"{ally_ult_ready}", {.metrics = R"({"ally_ult_ready_roles":[]})"}, "没有人", "nobody"},
        {"{ally_ult_ready}",
         {.metrics = R"({"ally_ult_ready_roles":["TOP",5,"SUPPORT"]})"},
         "上单、辅助",
         "Top, Support"},
        {"{opponent_spells}",
         {.metrics = R"({"opponent_spells":[{"key":"flash","name":"x"},{"key":null,"name":"Mark"}]})"},
         "闪现加Mark",
         "Flash and Mark"},
        {"{opponent_spells}", {.metrics = R"({"opponent_spells":[{"key":"dash","name":""}]})"}, {}, {}},
        {"{opponent_spells}", {.metrics = R"({"opponent_spells":[]})"}, {}, {}}};
    expect_texts(cases);
}

TEST(RuleText, CallsAnUnknownChampionByTheLane) {
    // A name is looked for by key, then by the given name, then by the lane. The lane form brings
    // its own "their" or "敌方", which is left out right after a word that already says so: "Enemy
    // {enemy_top}" becomes "Enemy top laner", yet the later {enemy_mid} becomes "their mid laner".
    // English drops it after "对面" too, but Chinese keeps it after the English word "Enemy".
    const Case cases[] = {
        {"{enemy_mid}!", {.metrics = R"({"enemy_mid_key":"monkeyking"})"}, "猴子!", "Wukong!"},
        {"对面{enemy_top}，小心{enemy_top}", {}, "对面上单，小心敌方上单", "对面top laner，小心their top laner"},
        {"Enemy {enemy_top} and {enemy_mid}", {}, "Enemy 敌方上单 and 敌方中单", "Enemy top laner and their mid laner"},
        {"enemy {ally_top}", {}, "enemy 上单", "enemy top laner"},
        {"{opponent}", {.metrics = R"({"opponent_key":"new","opponent_name":"New One"})"}, "New One", "New One"},
        {"{opponent}", {}, "对位", "your lane opponent"}};
    expect_texts(cases);
}

TEST(RuleText, TellsEventsAndPlaces) {
    // Several rows fix which source wins. killerKey goes before killer, a known place before its
    // area, and params before metrics: wave 0 in params gives nothing although metrics hold 5. An
    // item id that isn't known falls back to the given name. Zero is told for unseen_count but
    // silences unknown_enemies and gold_short; 301 gold short is raised to 310. Keys are
    // case-sensitive, so "Fire" and "MID" are told while "fire" and "mid" are not.
    const Case cases[] = {
        {"{killer} {victim}", {R"({"killerKey":"ahri","killer":"x","victim":"Bob"})"}, "阿狸 Bob", "Ahri Bob"},
        {"{victim}", {R"({"allyGanked":true})"}, "队友", "a teammate"},
        {"{killer}", {R"({"allyGanked":true})"}, {}, {}},
        {"{side} {dragon}", {R"({"side":"my","dragon":"Fire"})"}, "我方 火龙", "We Infernal"},
        {"{side}", {R"({"side":"neutral"})"}, "They", "They"},
        {"{dragon}", {R"({"dragon":"fire"})"}, {}, {}},
        {"{game_time}", {}, "12分5秒", "12:05"},
        {"{place}", {R"({"place":"top_river","area":"upper"})"}, "上路河道", "the top river"},
        {"{place} {area}", {R"({"place":"moon","area":"upper"})"}, "上半区 上半区", "top side top side"},
        {"{place}", {R"({"place":"moon"})"}, {}, {}},
        {"{wave}", {R"({"wave":0})", R"({"wave":5})"}, {}, {}},
        {"{wave}", {"{}", R"({"wave":5})"}, "5", "5"},
        {"{turret_lane}", {R"({"turret_lane":"TOP","turret_tier":"outer"})"}, "上路外塔", "top outer turret"},
        {"{turret_lane}", {R"({"turret_lane":"MID","turret_tier":"nexus"})"}, "门牙塔", "Nexus turret"},
        {"{turret_lane}", {R"({"turret_lane":"mid","turret_tier":"nexus"})"}, {}, {}},
        {"{target_item}",
         {.metrics = R"({"target_item_id":3157,"target_item":"x"})"},
         "中娅沙漏",
         "Zhonya's Hourglass"},
        {"{target_item}", {.metrics = R"({"target_item_id":1,"target_item":"x"})"}, "x", "x"},
        {"{gold_short}", {.metrics = R"({"gold_short":301})"}, "310", "310"},
        {"{gold_short}", {.metrics = R"({"gold_short":0})"}, {}, {}},
        {"{enemy_next_respawn}", {.metrics = R"({"enemy_next_respawn":7.1})"}, "8", "8"},
        {"{unseen_count}", {R"({"unseen_count":0})"}, "0", "0"},
        {"{unknown_enemies}", {R"({"unknown_enemies":0})"}, {}, {}},
        {"{sighted_area}", {R"({"sighted_area":"opposite_side"})"}, "另一边", "the other side"},
        {"{my_gold_rank}", {R"({"my_gold_rank":2})"}, "第二", "2nd"},
        {"{my_gold_rank}", {R"({"my_gold_rank":6})"}, {}, {}},
        {"{damage_type}", {R"({"damage_type":"magic"})"}, "法术", "magic"},
        {"{local_reason}",
         {R"({"local_reason_few":false,"local_reason_odds":true})"},
         "打不过",
         "we'd lose this fight"},
        {"{sweeper_ally}", {.metrics = R"({"sweeper_ally_key":"ahri"})"}, "阿狸", "Ahri"}};
    expect_texts(cases);
}

TEST(RuleText, TellsWhatWasSeenOfGreatMonstersAndEnemies) {
    // Spawn times go to a step of five, 33 to 35, but 0.4 reads 1 and not 0. Of four lineup keys
    // two are named and the rest becomes "等" or "…". A key of the wrong type is skipped, while an
    // unknown champion such as "nobody" drops the whole text. A kill can be told without a lane,
    // an inhibitor without one can't.
    const Case cases[] = {
        {"{objective_state}",
         {R"({"objective_state":{"objective":"baron","state":"spawn_within","spawnIn":33}})"},
         "大龙35秒后刷新",
         "Baron spawns in 35 seconds"},
        {"{objective_state}",
         {R"({"objective_state":{"objective":"baron","state":"spawn_within","spawnIn":0.4}})"},
         "大龙1秒后刷新",
         "Baron spawns in 1 seconds"},
        {"{objective_state}",
         {R"({"objective_state":{"objective":"herald","state":"up"}})"},
         "先锋还在",
         "Rift Herald is up"},
        {"{objective_state}", {R"({"objective_state":{"objective":"voidgrubs","state":"up"}})"}, {}, {}},
        {"{tag_names}", {R"({"lineup_keys":["ahri","annie","garen","ashe"]})"}, "阿狸、安妮等", "Ahri, Annie, …"},
        {"{fast_arrival_names}", {R"({"fast_arrival_keys":["ahri",1,"annie"]})"}, "阿狸、安妮", "Ahri and Annie"},
        {"{tag_names}", {R"({"lineup_keys":["ahri","nobody"]})"}, {}, {}},
        {"{tag_names}", {R"({"lineup_keys":[]})"}, {}, {}},
        {"{enemy_last_place}", {R"({"enemy_last_place":{"source":"dragon"}})"}, "刚拿完小龙", "just took Dragon"},
        {"{enemy_last_place}",
         {R"({"enemy_last_place":{"source":"turret","lane":"bot"}})"},
         "刚在下路拆完塔",
         "just took a tower in bot"},
        {"{enemy_last_place}", {R"({"enemy_last_place":{"source":"inhib"}})"}, {}, {}},
        {"{enemy_last_place}",
         {R"({"enemy_last_place":{"source":"kill"}})"},
         "刚杀了我们的人",
         "just killed one of us"},
        {"{enemy_last_place}",
         {R"({"enemy_last_place":{"source":"assist","lane":"top","victimRole":"JUNGLE"}})"},
         "刚在上路杀了我们打野",
         "just killed our Jungle in top"}};
    expect_texts(cases);
}

TEST(PlaceNames, ATextWithAPlaceHasOneVariantForEach) {
    const auto variants = expand_place_variants("At {place}, {place}", true);
    // Two placeholders still give 32 variants and not 32 times 32, because both take the same
    // place within a variant. ASSERT stops the test here, as front() and back() must not be called
    // on an empty result.
    ASSERT_EQ(variants.size(), 32u);
    EXPECT_EQ(variants.front(), "At Baron, Baron");
    EXPECT_EQ(variants.back(), "At top side, top side");
}

}
}
