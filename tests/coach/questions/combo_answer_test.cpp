/*
 * Checks the combo answers from the player's words to the finished sentences, figures and
 * evidence. Many tests go through the fixture's ask(), which reads the intent from the words,
 * answers the question and keeps the plan, so that a later question can go on from the one before.
 * The others call the reading of intents, the telling of a combo or the duel verdict directly,
 * with figures of their own. Changes to a player have to come before the question that should see
 * them, and the order of the questions within a test matters.
 */
#include "coach/questions/combos/combo_answer.hpp"
#include <gmock/gmock.h>
#include "base/core/json_fields.hpp"
#include "coach/questions/combos/combo_advice.hpp"
#include "coach/questions/combos/combo_intent.hpp"
#include "coach/questions/combos/combo_target.hpp"
#include "coach/questions/combos/duel_telling.hpp"
#include "coach/questions/combos/duel_verdict.hpp"
#include "coach/questions/match_facts.hpp"
#include "coach/questions/question_match.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

using testing::HasSubstr;

// Garen with Ignite, who has learned everything, against Ahri
struct ComboAnswers : testing::Test, QuestionMatch {
    // The places are indexes into allPlayers, so 7 here is the "p7" of the plans. Later calls of
    // set() name just the fields that change; the rest, such as the Ignite given here, stays as it
    // was.
    ComboAnswers() {
        set(2,
            R"({"championName": "Garen", "rawChampionName": "game_character_displayname_Garen", "level": 18, "items": [],
            "summonerSpells": {"summonerSpellOne": {"displayName": "Flash"}, "summonerSpellTwo": {"displayName": "Ignite"}}})");
        set(7,
            R"({"championName": "Ahri", "rawChampionName": "game_character_displayname_Ahri", "level": 18, "items": [],
            "summonerSpells": {"summonerSpellOne": {"displayName": "Flash"}, "summonerSpellTwo": {"displayName": "Teleport"}}})");
        learn(5, 5, 5, 3);
    }
    // Writes the ranks together with the attack stats on which the expected figures rest, then
    // reads the changed document. The level stays 18 whatever the ranks are, so learn(1, 1, 0, 0)
    // gives a player of level 18 who has neither E nor R.
    void learn(int q, int w, int e, int r) {
        Json& player = document.member("activePlayer");
        player.set("level", 18);
        const std::pair<const char*, int> ranks[] = {{"Q", q}, {"W", w}, {"E", e}, {"R", r}};
        for (const auto& [slot, rank] : ranks) player.member("abilities").member(slot).set("abilityLevel", rank);
        player.member("championStats").set("attackDamage", 140.0);
        player.member("championStats").set("critChance", 0.0);
        player.member("championStats").set("attackSpeed", 0.9);
        read();
    }

    // Takes one question along the whole way and leaves its plan behind for the next. The planned
    // JSON stands for what was understood without the combo reading; a follow-up may pass
    // not_question there and still get a combo answer out of what plan remembers.
    Json ask(std::string_view words, const char* planned = R"({"family": "combat_budget", "targetRef": "p7"})",
             std::string_view locale = "zh-CN") {
        // The plan on the right is still that of the question before. It is how "加点燃" knows which
        // combo and which enemy are meant.
        plan = plan_with_combo_intent(words, parsed(planned), plan_with_combo_target(plan, context.match()));
        // The target is remembered while the player list is the one its reference was given for.
        // KeepTheirTargetWhenTheListChanges reorders the list afterwards and relies on this.
        remember_combo_target(plan, context.match());
        const Json facts = build_live_match_facts(context, 1000, 1000);
        const QuestionInputs inputs{context, plan, facts, "7:1000", locale, 2, 1000};
        // The combo answer is built on top of the ordinary one, so the ordinary question has to
        // succeed first.
        const Json answer = answer_with_combo(inputs, answer_question(inputs).value());
        // What the answer offered goes into the plan, so that a bare "Yes" can take it up. This
        // has to wait until the answer is done, since the plan is moved away here.
        plan = plan_after_advice(std::move(plan), answer);
        return answer;
    }
    std::string line(std::string_view words, std::string_view locale = "zh-CN") {
        return std::string(
            text_of(ask(words, R"({"family": "combat_budget", "targetRef": "p7"})", locale)["voiceLine"]));
    }

    // The conversation so far. A test that wants to begin a new one sets it to {} before it asks.
    Json plan;
};

// The two kinds of figure don't grow alike with Ignite: the damage goes from about 1030 to about
// 1500, but the kill threshold of R from 780 to 1120. So one can't be worked out from the other by
// adding a fixed amount.
TEST_F(ComboAnswers, TellWhatWasAskedFor) {
    struct Case {
        const char *words, *locale, *line;
    };
    // Each goes on from the one before, where it can.
    const Case cases[] = {
        {"R多少血能秒", "zh-CN", "技能就绪全中，已算阈值约780血，点燃可用1120血。"},
        {"我一套多少伤害", "zh-CN", "技能就绪全中已算部分约1030，点燃可用约1500；R随对方血量变化。"},
        {"E空了呢", "zh-CN", "E空了剩约530，全中约1030。"},
        {"加点燃", "zh-CN", "E空了剩约530伤害，点燃可用约1000。"},
        {"没大能秒吗", "zh-CN", "技能就绪全中，已算阈值约630血，点燃可用1080血。"},
        {"他的斩杀线", "zh-CN", "暂时不能计算对手的斩杀线。"},
        {"Can I kill Ahri with Q, R?", "en-US",
         "With skills ready and hits landed, modeled threshold 780 health; with Ignite ready 1120 health."},
        {"What does my combo do to her?", "en-US",
         "With skills ready and hits landed, known damage about 1030; R varies with hypothetical health."},
        {"What if E misses?", "en-US", "If E misses, about 530 is left; about 1030 if everything hits."},
    };
    // The cases can't be reordered. "加点燃" names neither a combo nor a miss, and its 530 comes from
    // the missed E of the question before it.
    for (const Case& c : cases) EXPECT_EQ(line(c.words, c.locale), c.line) << c.words;
    // The total is rounded to tens while its parts are not: 0 + 0 + 275 is told as about 280.
    EXPECT_EQ(
        text_of(ask("R多少血能秒", R"({"family": "combat_budget", "targetRef": "p7"})", "en-US")["caption"]),
        "Against Ahri, R: known damage about 280 (physical 0, magic 0, true 275). Modeled kill threshold about 780 "
        "health, 1120 with Ignite. Assumes all hits from estimated full health; some effects excluded; current "
        "enemy health unknown; not verified in game.");
}

TEST_F(ComboAnswers, GoOnWithoutTheUltimate) {
    for (const auto& [words, locale] : {std::pair("不用R", "zh-CN"), {"Without my ult?", "en-US"}}) {
        // Asked again in each round, so that both follow-ups start from the full combo and not
        // from one that has already lost its R.
        ask("我一套多少伤害");
        // This plan has no targetRef, so the p7 expected below can only come from the question
        // before.
        const Json answer = ask(words, R"({"family": "not_question"})", locale);
        EXPECT_THAT(answer["evidence"]["comboSequence"].to_text(), testing::Not(HasSubstr("R"))) << words;
        EXPECT_EQ(answer["targetRef"], Json("p7")) << words;
    }
}

TEST_F(ComboAnswers, SayThatAnAbilityCantMissOnlyWhereThatIsKnown) {
    // The total stays at the full 1030, because a Q that can't miss takes nothing off.
    EXPECT_EQ(line("Q空了呢"), "Q按不会打空算，这套全中约1030。") << "he asked for nothing else";
    EXPECT_THAT(text_of(ask("R空了呢")["caption"]), HasSubstr("R按不会打空算")) << "Garen's";
    set(2, R"({"championName": "Darius", "rawChampionName": "game_character_displayname_Darius"})");
    // For a champion whose miss hasn't been reviewed the answer has to say so, instead of giving a
    // figure as if the miss had cost nothing.
    EXPECT_THAT(line("What if E misses?", "en-US"), HasSubstr("not reviewed yet")) << "his pull, which deals nothing";
}

TEST_F(ComboAnswers, LeaveOutWhatNobodyKnows) {
    set(2, R"({"championName": "Zyra", "rawChampionName": "game_character_displayname_Zyra"})");
    // The damage of the seeds is left out of the figure, and the line has to admit it.
    EXPECT_THAT(line("W E Q多少伤害"), HasSubstr("种子伤害未计"));
}

TEST_F(ComboAnswers, KnowWhatMaySaveTheEnemy) {
    set(7, R"({"items": [{"itemID": 3157, "slot": 0, "count": 1}]})");
    // Both texts are taken from one answer: the spoken line has room for a general warning, and
    // the caption names what to watch for.
    const Json stasis = ask("R多少血能秒");
    EXPECT_THAT(text_of(stasis["voiceLine"]), HasSubstr("未计对面保命"));
    EXPECT_THAT(text_of(stasis["caption"]), HasSubstr("留意对手金身。"));
    set(7, R"({"items": [{"itemID": 6333, "slot": 0, "count": 1}]})");
    // This item replaces the one before it. Here the evidence has to give a reason why the kill
    // line is told differently.
    EXPECT_EQ(ask("R多少血能秒")["evidence"]["killLinePresentation"]["reason"], Json("unmodeled_damage_delay"));
    set(7, R"({"items": [], "isDead": true, "respawnTimer": 12.5})");
    // 12.5 seconds are told as about 13, and the 280 is the rounded 275 of R alone, reckoned
    // against her full health.
    EXPECT_EQ(line("R能打多少"), "他阵亡中，约13秒复活；满血回来你一套约280。");
}

TEST_F(ComboAnswers, TellTheDeadWhatTheyWillDealOnceTheyAreBack) {
    // Both lines are taken while he is alive, as the answers after his death are compared with
    // them.
    const std::string alive = line("我一套多少伤害");
    const std::string in_english = line("What does my combo do?", "en-US");
    set(2, R"({"isDead": true, "respawnTimer": 20.0})");
    // The figures have to be the same as before; death adds nothing but the words in front.
    EXPECT_EQ(line("我一套多少伤害"), "等你复活：" + alive);
    const Json told = ask("What does my combo do?", R"({"family": "combat_budget", "targetRef": "p7"})", "en-US");
    // In English the spoken line stays unchanged, and the note about coming back goes into the
    // caption instead.
    EXPECT_EQ(text_of(told["voiceLine"]), in_english) << "there is no room for more";
    EXPECT_THAT(text_of(told["caption"]), testing::StartsWith("Once you're back: "));
}

// Whatever is known of the player's combo, he can't use it on her now.
TEST_F(ComboAnswers, SayThatTheEnemyIsDead) {
    set(7, R"({"isDead": true, "respawnTimer": 12.5})");
    constexpr const char* fight = R"({"family": "fight_assessment", "targetRef": "p7"})";
    EXPECT_EQ(text_of(ask("我打得过她吗", fight)["voiceLine"]), "他现在阵亡，约13秒后复活。");
    set(2, R"({"championName": "Zed", "rawChampionName": "game_character_displayname_Zed"})");
    // No combo can be estimated for this champion, as SayWhatIsMissing shows. Her death must be
    // told all the same, for either family, and ahead of that reason.
    for (const char* planned : {fight, R"({"family": "combat_budget", "targetRef": "p7"})"}) {
        const Json answer = ask("Can I kill her?", planned, "en-US");
        for (const char* text : {"voiceLine", "caption"})
            EXPECT_EQ(text_of(answer[text]), "They are dead; respawning in about 13 seconds.") << planned;
        EXPECT_EQ(answer["evidence"]["respawnSec"], Json(13));
    }
}

TEST_F(ComboAnswers, SayWhatTheFigureRestsOn) {
    struct Case {
        const char *champion, *words, *note;
    };
    // The notes say in turn that the added damage of W isn't counted, that the large form is
    // assumed, that E is charged briefly, that a Q without its reset isn't counted, and that Q
    // isn't counted. A figure without its note would claim more than was reckoned.
    const Case cases[] = {
        {"Jax", "WER多少伤害", "W附伤未计"},  {"Gnar", "Q多少伤害", "假设大纳尔"},
        {"Vladimir", "QER多少伤害", "E短蓄"}, {"Irelia", "QQ多少伤害", "未重置的Q未计"},
        {"Nasus", "QE多少伤害", "Q未计"},
    };
    // In the format below, doubled braces stand for single ones in the JSON; {0} puts the champion
    // into both names.
    for (const auto& [champion, words, note] : cases) {
        set(2,
            fmt::format(R"({{"championName": "{0}", "rawChampionName": "game_character_displayname_{0}"}})", champion)
                .c_str());
        EXPECT_THAT(line(words), HasSubstr(note)) << champion;
    }
}

TEST_F(ComboAnswers, ExplainMoreThanFitsIntoTheCaption) {
    set(2, R"({"championName": "Xerath", "rawChampionName": "game_character_displayname_Xerath"})");
    // This text goes to the evidence, not to the caption. It speaks of rank 3 because the fixture
    // has learned R three times.
    EXPECT_THAT(text_of(ask("R多少伤害")["evidence"]["captionDetail"]), HasSubstr("R3级最多"));
    set(2, R"({"championName": "Vi", "rawChampionName": "game_character_displayname_Vi",
               "items": [{"itemID": 3084, "slot": 0, "count": 1}]})");
    const Json vi = ask("Q多少伤害");
    // The main figure reckons Q with a short charge, as the next check demands; what a full charge
    // would deal is told beside it, so the two must not be mixed up.
    EXPECT_THAT(text_of(vi["evidence"]["captionDetail"]), HasSubstr("Q和心之钢蓄满时约"));
    EXPECT_THAT(text_of(vi["evidence"]["captionDetail"]), HasSubstr("Q基础按短蓄力"));
}

TEST_F(ComboAnswers, RecordWhatTheFiguresRestOn) {
    // The percentages are the share of armor that is left, not the share that is ignored: 0.7
    // leaves 70 of 100, and 1.0 changes nothing.
    Json& own = document.member("activePlayer").member("championStats");
    for (const auto& [stat, value] : {std::pair("armorPenetrationPercent", 0.7),
                                      {"bonusArmorPenetrationPercent", 1.0},
                                      {"armorPenetrationFlat", 0.0},
                                      {"physicalLethality", 10.0}})
        own.set(stat, value);
    set(2, R"({"items": [{"itemID": 6653, "slot": 0, "count": 1}]})");
    set(7, R"({"items": [{"itemID": 3143, "slot": 0, "count": 1}]})");
    const Json told = ask("E多少伤害")["evidence"];
    EXPECT_EQ(told["targetRef"], Json("p7"));
    EXPECT_EQ(told["liveVersion"], Json("16.15.1"));
    EXPECT_EQ(told["physicalPenetration"], parsed("[0.7, 1.0, 10.0]"));
    // The percentage comes before the flat part: 100 armor would give 100 * 0.7 - 10 = 60, whereas
    // the other order would give 63.
    EXPECT_DOUBLE_EQ(told["effectiveArmorVsPlayer"].as_f64().value(),
                     told["estimatedArmor"].as_f64().value() * 0.7 - 10);
    // The two have to agree: effective magic resistance is null exactly when the upper bound of
    // the magic damage is 0, as there is then nothing for it to reduce.
    EXPECT_EQ(told["effectiveMagicResistVsPlayer"].is_null(), told["magicRange"][1] == Json(0.0));
    EXPECT_EQ(told["targetRanduinEquipped"], Json(true));
    EXPECT_GT(told["targetItemHealthEstimate"].as_f64(), 0);
    EXPECT_EQ(told["sustainedDamageItems"], parsed(R"(["兰德里6%"])"));
    EXPECT_EQ(told["conditions"][1], Json("目标按估算满血且无护盾治疗"));
    const Json& hit = told["damageEvents"][0];
    EXPECT_EQ(hit["groupedStages"], Json(false));
    EXPECT_EQ(hit["magicResistScaleByDamageBound"], parsed("[1.0, 1.0]"));
    for (const char* bonus : {"bonusFlatArmorPenHigh", "conquerorBonusAD", "conquerorBonusAP"})
        EXPECT_EQ(hit[bonus], Json(0.0)) << bonus;
    // Ignite adds the same 475 to the lower and the upper bound. It is still his here, although
    // his items were set above.
    for (const std::size_t bound : {0, 1})
        EXPECT_EQ(told["totalWithIgniteRange"][bound].as_f64(), told["totalRange"][bound].as_f64().value() + 475);

    set(2, R"({"summonerSpells": {"summonerSpellOne": {"displayName": "Flash"},
                                  "summonerSpellTwo": {"displayName": "Heal"}}})");
    const Json without = ask("E多少伤害")["evidence"];
    EXPECT_EQ(without["igniteEquipped"], Json(false));
    // Without Ignite the range is null, not a copy of the plain total, so a reader can tell "no
    // Ignite" from "Ignite adds nothing".
    EXPECT_TRUE(without["totalWithIgniteRange"].is_null());
}

TEST_F(ComboAnswers, SayWhatIsMissing) {
    const auto reason = [&](const char* planned) {
        return std::string(text_of(ask("我一套多少伤害", planned)["evidence"]["reason"]));
    };
    constexpr const char* about_ahri = R"({"family": "combat_budget", "targetRef": "p7"})";
    // This comes first, while plan holds no target. A later question can take over the target of
    // the one before, and the opponent would then no longer be unresolved.
    EXPECT_EQ(reason(R"({"family": "combat_budget"})"), "opponent_unresolved");
    set(7, R"({"items": [{"itemID": 999999, "slot": 0, "count": 1}]})");
    // One item that isn't known is enough to withhold the figure. The items are emptied again
    // below, or they would hide the reason of the next case.
    EXPECT_EQ(reason(about_ahri), "insufficient_inputs") << "an item that may save her";
    set(7, R"({"items": []})");
    set(2, R"({"championName": "Zed", "rawChampionName": "game_character_displayname_Zed"})");
    EXPECT_EQ(reason(about_ahri), "reference_over");
}

TEST_F(ComboAnswers, StandBesideWhoIsStronger) {
    constexpr const char* fight = R"({"family": "fight_assessment", "targetRef": "p7"})";
    const Json answer = ask("Can I beat her?", fight, "en-US");
    // The combo and the verdict about the fight share one spoken line; neither may push the other
    // out.
    EXPECT_EQ(
        text_of(answer["voiceLine"]),
        "With skills ready and hits landed, known damage about 1030; R varies with hypothetical health; It is close.");
    EXPECT_THAT(text_of(answer["caption"]), HasSubstr("Your combo: about 1030 known damage, about 1500 with Ignite"));
    set(7, R"({"summonerSpells": {"summonerSpellOne": {"displayName": "Flash"},
                                  "summonerSpellTwo": {"displayName": "Heal"}}})");
    const Json hers = ask("Can she kill me?", fight, "en-US");
    // When her combo can't be reckoned, the line still gives what is certain, his own health: 800,
    // which the caption calls 80%.
    EXPECT_EQ(text_of(hers["voiceLine"]), "Their combo can't be estimated yet; you have about 800 health.");
    EXPECT_THAT(text_of(hers["caption"]), testing::EndsWith("You have about 800 health (80%).")) << "not of her Heal";
    // Naming R in a question about the fight doesn't narrow the combo to R. The figure stays at
    // about 1030 and doesn't drop to the 280 of R alone.
    EXPECT_THAT(text_of(ask("Can I beat her with my R up?", fight, "en-US")["caption"]), HasSubstr("about 1030 known"))
        << "with all that he has";

    document.member("activePlayer").member("championStats").set("currentHealth", 300.0);
    set(7, R"({"items": [{"itemID": 3157, "slot": 0, "count": 1}]})");
    // The fragment spans three parts on purpose: it fixes that the warning about low health stands
    // after the combo's assumptions and before the note on her item.
    EXPECT_THAT(text_of(ask("Can I beat her?", fight, "en-US")["caption"]),
                HasSubstr("not verified in game). Your health is low; be careful. Watch for"));
}

TEST_F(ComboAnswers, TellTheMoreSpecialOfTwoEqualConditions) {
    // Built without ask(), because the analysis has to be changed by hand before it is told.
    const Json asked =
        plan_with_combo_intent("我一套多少伤害", parsed(R"({"family": "combat_budget", "targetRef": "p7"})"), {});
    const auto question = combo_question(context.match(), asked);
    auto analysis = analyze_combo(question->fight(), false);
    analysis->ignite.reset();
    // The first two tie at 2000 and the third is lower. As "isolated" comes first, simply taking
    // the first of the largest would tell the wrong one; the wall has to win the tie.
    analysis->variants = {{"isolated", 2000, 900}, {"e_wall", 2000, 900}, {"critical", 1900, 800}};
    EXPECT_THAT(tell_combo({*question, *analysis, {}, "zh-CN"}).line, HasSubstr("E撞墙时约2000"));
}

// The key is looked up in _assassinIntent, and expected is JSON text: true is a boolean, "Q" in
// its own quotes is a string, and null means that nothing was read.
struct Intent {
    const char *words, *key, *expected;
};
// Much here turns on whose ability is meant and on word boundaries. "他没大了" is about the enemy's
// ultimate, "没大问题" is no ultimate at all, "If he misses" isn't the player's miss, and the letters
// in "We are" are no W, E and R.
TEST(ComboIntent, ReadsThePlayersWords) {
    const Intent cases[] = {
        {"我没大了，这套能秒吗", "withoutR", "true"},
        {"他没大了", "withoutR", "false"},
        {"没大问题", "withoutR", "false"},
        {"如果没R呢", "withoutR", "true"},
        {"Can I kill him without my ult?", "withoutR", "true"},
        {"q没打中能杀吗", "missedSlot", R"("Q")"},
        {"q没打中能杀吗", "killLineRequested", "true"},
        {"What if we miss?", "missedSlot", "null"},
        {"If he misses, can I kill him?", "missedSlot", "null"},
        {"Can I kill her if I miss Q?", "missedSlot", R"("Q")"},
        {"Can I kill her if I miss Q?", "sequence", "null"},
        {"How much do Q, W, E do?", "sequence", R"(["Q", "W", "E"])"},
        {"Can I kill Ahri with Q, R?", "sequence", R"(["Q", "R"])"},
        {"We are a team, we were ahead", "sequence", "null"},
        {"E接Q两次再R", "sequence", R"(["E", "Q", "Q", "R"])"},
        {"EQ两次", "sequence", R"(["E", "Q"])"},
        {"平A接Q", "sequence", R"(["AA", "Q"])"},
        {"不用R EQ", "sequence", R"(["E", "Q"])"},
        {"瑞文连招", "comboBrowse", "true"},
        {"EQ连招", "comboBrowse", "false"},
        {"EQ连招怎么用", "comboBrowse", "true"},
        {"Which combo should I use?", "comboBrowse", "true"},
        {"What's my fastest combo?", "comboBrowse", "true"},
        {"Which combo deals the most damage?", "comboBrowse", "true"},
        {"What combo can do the most damage to Zed?", "comboBrowse", "true"},
        {"Which combo can deal maximum damage to Zed?", "comboBrowse", "true"},
        {"What's my max damage combo?", "comboBrowse", "true"},
        {"What's my best damage combo?", "comboBrowse", "true"},
        {"What's the max damage my combo does to Ahri?", "comboBrowse", "false"},
        {"Tell me the highest damage my combo deals", "comboBrowse", "false"},
        {"What's the most damage my full combo can do to Zed?", "comboBrowse", "false"},
        {"What's the max damage my combo will do to Zed?", "comboBrowse", "false"},
        {"Max damage of my combo against Zed?", "comboBrowse", "false"},
        {"What does my max damage combo do to Zed?", "comboBrowse", "false"},
        {"What's the max damage combo I can do to Zed?", "comboBrowse", "true"},
        {"How much damage does my short combo do?", "comboBrowse", "false"},
        {"对面一套打我多少", "enemyDamageRequested", "true"},
        {"对面一套打我多少", "killLineRequested", "false"},
    };
    // The empty last argument means that there is no earlier plan, so each case is read from its
    // words alone.
    for (const Intent& c : cases)
        EXPECT_EQ(
            plan_with_combo_intent(c.words, parsed(R"({"family": "combat_budget"})"), {})["_assassinIntent"][c.key],
            parsed(c.expected))
            << c.words;
    // Nearly the same words give false above, where the family is combat_budget and a figure can
    // be told.
    const Json unread = plan_with_combo_intent("What is the max damage my combo does to Ahri?",
                                               parsed(R"({"family": "not_question"})"), {});
    EXPECT_EQ(unread["_assassinIntent"]["comboBrowse"], Json(true)) << "else he would get no answer";
    // Words that say nothing about a combo have to leave the plan exactly as it was, even when it
    // is null.
    for (const char* other : {R"({"family": "participation_brief"})", R"({"family": "not_question"})", "null"})
        EXPECT_EQ(plan_with_combo_intent("能到吗", parsed(other), {}), parsed(other));
}

TEST_F(ComboAnswers, OfferOneComboAfterTheOther) {
    constexpr const char* nothing = R"({"family": "not_question"})";
    for (const std::string_view locale : {"zh-CN", "en-US"}) {
        const bool is_english = locale == "en-US";
        // Each language starts a new conversation; otherwise the combos heard in the first would
        // count as used up in the second.
        plan = {};
        Json answer = ask(is_english ? "Which combo should I use?" : "连招怎么打", nothing, locale);
        EXPECT_EQ(text_of(answer["voiceLine"]), is_english ? "Example combo: Q, auto, E, R. Want the short combo?"
                                                           : "示例连招：Q、普攻、E、R。还想听短连招吗？");
        std::vector<Json> heard{answer["evidence"]["comboSequence"]};
        Json offered = answer["evidence"]["offerSequence"];
        for (const char* word : is_english ? std::vector{"Yes", "another one", "another one"}
                                           : std::vector{"好的", "再来一个", "再来一个"}) {
            // The first word accepts the offer and the other two ask for more. Either way the next
            // combo has to be exactly the one offered before.
            answer = ask(word, nothing, locale);
            // Leaves with the last answer still in hand, since its line is checked after the loop.
            if (answer["evidence"]["available"] != Json(true)) break;
            EXPECT_EQ(answer["evidence"]["comboSequence"], offered);
            EXPECT_THAT(heard, testing::Not(testing::Contains(offered)));
            heard.push_back(offered);
            offered = answer["evidence"]["offerSequence"];
        }
        // The opening combo and two more. The third follow-up finds nothing left, which is why
        // three words are asked for two further combos.
        EXPECT_EQ(heard.size(), 3);
        EXPECT_EQ(text_of(answer["voiceLine"]), is_english ? "There are no more matching reference combos right now."
                                                           : "目前没有其他符合条件的参考连招了。");
    }
    for (const char* kind : {"最大伤害", "最快", "最少动作"}) {
        // Each kind is tried as the first follow-up after a fresh opening, so that none can fail
        // because another has used up the combos.
        plan = {};
        ask("连招怎么打", nothing);
        EXPECT_EQ(ask(kind, nothing)["evidence"]["available"], Json(true)) << kind;
    }
    set(2, R"({"championName": "Twitch", "rawChampionName": "game_character_displayname_Twitch"})");
    plan = {};
    ask("连招怎么打", nothing);
    for (const char* word : {"好的", "再来一个"})
        EXPECT_EQ(ask(word, nothing)["evidence"]["available"], Json(true)) << "he has two examples";
    set(2, R"({"championName": "Garen", "rawChampionName": "game_character_displayname_Garen"})");
    // Without E and R no reference combo can be played, so the answer needs a reason of its own
    // instead of an offer.
    learn(1, 1, 0, 0);
    plan = {};
    EXPECT_EQ(ask("连招怎么打", nothing)["evidence"]["reason"], Json("no_matching_candidate"));
}

// Keeps two kinds of silence apart: "none" means that there is no verdict, "nothing to say" that
// there is a verdict but no line for it.
std::string duel(const DuelFigures& figures, std::string_view locale = "zh-CN", std::string kill_line = "") {
    const auto verdict = duel_verdict(figures);
    if (!verdict) return "none";
    return duel_line({figures, *verdict, {}, std::move(kill_line), "", true}, locale).value_or("nothing to say");
}
TEST(DuelVerdict, SaysWhoWinsWhereBothCombosAreTrusted) {
    DuelFigures figures{.our_ratio = 0.75,
                        .their_ratio = 0.30,
                        .their_now = 300,
                        .their_all_in = 300,
                        .our_health = 1000,
                        .key_spell = {},
                        .ours = Trust::full,
                        .theirs = Trust::full};
    // Shares are told in whole tenths and not rounded up: 0.75 becomes seven tenths, or 70% in
    // English.
    EXPECT_EQ(duel(figures), "技能都在时，拼得过，你一套打他七成，他打你三成。");
    EXPECT_EQ(duel(figures, "en-US"), "With skills ready, You have the edge: your combo 70%, theirs 30%.");
    // Possible stacks make the figures too uncertain to tell, though the verdict itself still
    // exists.
    figures.may_have_stacks = true;
    EXPECT_EQ(duel(figures), "nothing to say");
    figures.may_have_stacks = false;
    // 950 of 1000 health is close to death without being it, so the line warns against the fight
    // but doesn't speak of a kill.
    figures.their_now = figures.their_all_in = 950;
    EXPECT_EQ(duel(figures), "他技能都在、你没保命时，别硬拼，一套接近打残。");
    figures.key_spell = "E";
    // Avoiding E would leave 550 of the 950, enough of a difference for the advice to change from
    // staying away to dodging E first.
    figures.key_spell_gain = 400;
    EXPECT_EQ(duel(figures), "他技能都在时，先躲他E再打。");
    // With no health there is nothing to take a share of, so even the verdict is missing.
    figures.our_health = 0;
    EXPECT_EQ(duel(figures), "none");
}

// Stands in for combo_coverage and has to keep its signature, as meet() takes a pointer of that
// type. It ignores its arguments and calls every ability fully known, so that the test doesn't
// depend on what is known of a champion.
ComboCoverage well_known(std::string_view, std::span<const std::string>, const LivePlayer&, const OwnState&) {
    return {"matched", {}, {}, parsed(R"({"Q": "full", "W": "full", "E": "full", "R": "full"})")};
}
// Differs from well_known in E alone, so a different result can be put down to that one ability.
ComboCoverage known_but_for_e(std::string_view, std::span<const std::string>, const LivePlayer&, const OwnState&) {
    return {"matched", {}, {}, parsed(R"({"Q": "full", "W": "full", "E": "first_stage", "R": "full"})")};
}
// Garen against Darius, both in the top lane
TEST_F(ComboAnswers, LetBothCombosMeet) {
    set(2, R"({"position": "TOP"})");
    set(7, R"({"championName": "Darius", "rawChampionName": "game_character_displayname_Darius", "position": "TOP",
               "runes": {"keystone": {"id": 8010}}})");
    // Taken after the players are set and followed by read(), since these values are written
    // straight into the document.
    Json& own = document.member("activePlayer").member("championStats");
    for (const auto& [stat, value] :
         {std::pair("armor", 110.0), {"magicResist", 60.0}, {"maxHealth", 2600.0}, {"currentHealth", 2600.0}})
        own.set(stat, value);
    read();
    // Does by hand what ask() would do, because the coverage of both combos has to be replaced:
    // his own in the analysis, the enemy's through the pointer given to tell_duel. That call
    // extends the telling made by tell_combo, so the combo has to be told first.
    const auto meet = [&](std::string_view words, std::string_view locale,
                          decltype(combo_coverage)* known = well_known) {
        const Json asked = plan_with_combo_intent(
            words, parsed(R"({"family": "fight_assessment", "targetRef": "p7", "duelMode": "trade"})"), {});
        const auto question = combo_question(context.match(), asked);
        auto analysis = analyze_combo(question->fight(), false);
        analysis->coverage = well_known({}, {}, {}, {});
        const ReckonedCombo combo{*question, *analysis, enemy_defenses(question->enemy), locale};
        ComboTelling telling = tell_combo(combo);
        const QuestionInputs inputs{context, asked, {}, "7:1000", locale, 2, 1000};
        EXPECT_TRUE(tell_duel(telling, combo, inputs, {}, {known, SpellRanks({5, 5, 5, 3})}));
        return telling;
    };
    const ComboTelling duel = meet("我打得过他吗", "zh-CN");
    EXPECT_EQ(duel.line, "技能都在时，拼不过，你一套打他三成，他打你七成。");
    const Json& told = duel.evidence["duelExchange"];
    EXPECT_EQ(told["opponentSkillRanks"], parsed("[5, 5, 5, 3]"));
    EXPECT_EQ(told["danger"], Json(false));
    const ComboTelling alone = meet("Can he kill me?", "en-US");
    // Even the higher figure of the caption, 1580, stays below 2600, so "not enough to kill you"
    // holds with the extra effects too.
    EXPECT_EQ(alone.line, "You have 2600 health. Their combo hits for about 1380, not enough to kill you.");
    EXPECT_EQ(alone.caption(), alone.line + " About 1580 with modeled extra effects.");
    // Asking to count his abilities calls for both figures side by side, not for a verdict.
    EXPECT_EQ(meet("算上他的技能", "en-US").line,
              "With skills ready and hits landed, their known damage is about 1380; yours about 920.");

    set(7, R"({"championName": "Urgot", "rawChampionName": "game_character_displayname_Urgot", "runes": {}})");
    // Returns just the advice on a short trade, which names the enemy ability to wait for.
    const auto trade = [&](auto* known) {
        return meet("我打得过他吗", "zh-CN", known).evidence["duelExchange"]["trade"];
    };
    EXPECT_EQ(trade(well_known)["enemySlot"], Json("E"));
    EXPECT_TRUE(trade(known_but_for_e).is_null()) << "nobody trades with an ability that can't be reckoned";
}

TEST_F(ComboAnswers, KeepTheirTargetWhenTheListChanges) {
    ask("R多少血能秒");
    Json& players = document.member("allPlayers");
    // Moves Ahri from place 7 to place 9. The follow-up has to find her again by who she is; a
    // kept "p7" would now mean somebody else.
    std::swap(players.item(7), players.item(9));
    read();
    EXPECT_EQ(ask("加点燃", R"({"family": "not_question"})")["targetRef"], Json("p9"));
}

}
}
