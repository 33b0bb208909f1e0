/*
 * Puts a yes or no in front of answers to questions that ask for one, in two steps around the
 * answering. First plan_with_yes_or_no reads the wording and leaves marks in the plan: that a yes
 * or no is wanted, whom it is about, and whether the question is put the other way round. Once an
 * answer exists, begin_with_yes_or_no weighs its "affirms" against those marks and rewrites the
 * lines to be told.
 */
#include "coach/questions/yes_or_no.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "coach/questions/people_asked.hpp"

namespace tarnivel::coach {

namespace {

using Phrase = std::string_view;

constexpr Phrase fillers[] = {"SO", "OK", "OKAY", "HEY", "AND", "BUT", "YO", "WAIT", "COACH", "UM", "UH"};
constexpr Phrase verbs[] = {"IS",   "ARE",   "AM",     "DO",  "DOES", "DID", "CAN", "COULD",
                            "WILL", "WOULD", "SHOULD", "HAS", "HAVE", "WAS", "WERE"};
constexpr Phrase them[] = {"THEY", "THEIR", "HE", "HIS", "SHE", "HER", "ENEMY", "THE"},
                 own[] = {"I", "WE", "MY", "OUR", "THERE", "IT", "THIS"}, anybody[] = {"ANYONE", "ANYBODY", "SOMEONE"};
constexpr Phrase beats_me[] = {"比我", "领先我", "过我", "赢我", "强我"}, soul_point[] = {" SOUL POINT ", "听牌"};
// The spaces around the English phrases are borders of words, so " LEAD " isn't found in "LEADER".
// Chinese has no such gaps and is matched as it stands.
constexpr Phrase leads[] = {" AHEAD ", " BEHIND ", " MORE ", " LEAD ", " WINNING ", " LOSING ", "领先", "落后", "多"};
constexpr Phrase chooses[] = {" OR ", " IF ", " MORE ", "如果", "要是", "还是", "谁", "哪",
                              "几",   "多少", "多久",   "什么", "啥",   "怎么", "咋"};
constexpr Phrase gives_up[] = {" GIVE UP ", " GIVING UP ", " SURRENDER ", " FF ", " FORFEIT ", "投", "放弃"};
constexpr Phrase asks[] = {"吗",   "么", "是不是", "有没有", "能不能", "会不会",
                           "没有", "没", "晚不晚", "够不够", "在不在"};
constexpr Phrase opposites[] = {" LOSE ", " LOSING ",   " LOST ",    " BEHIND ",    " WORSE ",     " DOWN ",
                                " GONE ", " WEAKER ",   " TAKEN ",   " FALLEN ",    " DESTROYED ", "输",
                                "落后",   "劣势",       "打不过",    "没了",        "掉了",        "破了",
                                "更弱",   " TOO LATE ", "晚了",      "太晚",        "晚不晚",      "来不及",
                                " BAIL ", " BACK OFF ", " RETREAT ", " DISENGAGE ", "撤"};
// "Am I useless?"
constexpr Phrase blames[] = {" USELESS ", " FAULT ", " PROBLEM ", " TO BLAME ", "没用", "太坑", "很坑", "算坑",
                             "坑不坑",    "拖后腿",  "崩了",      "的锅",       "废了", "很烂", "太菜", "很菜"};
// Whoever asks this means an enemy whom nobody has hurt yet.
constexpr Phrase at_full_health[] = {
    " ONE SHOT ",    " ONESHOT ", " 1 SHOT ", " ONE COMBO ", " FULL HP ", " FROM FULL ",
    " FULL HEALTH ", " ENOUGH ",  "满血",     "一套",        "秒",        "够"};
constexpr Phrase holds[] = {" AHEAD ", " WINNING ", " WIN ",      " WINNABLE ", " BEAT ",   " KILL ",
                            " TAKE ",  " FIGHT ",   " ENGAGE ",   " V ",        " VS ",     " STRONGER ",
                            " STILL ", " STAND ",   " STANDING ", " LEAD ",     " BETTER ", " HAVE ",
                            " UP ",    " SPAWNED ", " OURS ",     "领先",       "优势",     "赢",
                            "更强",    "还在",      "龙魂",       "还有",       "带走",     "带得走"};
// A yes repeats the question's verb.
constexpr Phrase can[] = {"能不能", "能赢", "能翻", "能带"}, has[] = {"有没有", "还有"}, is_so[] = {"是不是"};
constexpr Phrase us[] = {"我", "咱"}, soul[] = {" SOUL ", "龙魂"};
// Answers that say it themselves
constexpr Phrase plain[] = {"能", "别", "不", "没", "还没", "到了", "五五开", "还", "Not "};

// In Chinese whoever is named first is whom it is about.
bool begins_with_them(const QuestionWords& said) {
    // Finds the earliest place of any phrase, or npos if there is none. Since npos is the largest
    // value, a question that names just the enemies is about them, and one that names neither side
    // isn't.
    const auto first = [&](Phrases phrases) {
        std::size_t at = std::string::npos;
        for (const Phrase phrase : phrases) at = std::min(at, said.all.find(phrase));
        return at;
    };
    return first(the_enemies) < first(us);
}

}

// Returns the plan unmarked unless the wording has something to affirm or deny and offers no
// choice: "who is ahead?" or "fight or farm?" can't be answered with yes.
Json plan_with_yes_or_no(const Said& question, Json plan) {
    const QuestionWords& said = question.words;
    // Whoever asks whether to give up wants no "yes, you're ahead".
    if (!plan.is_object() || said.say(chooses) || said.say(gives_up) ||
        (!said.say(holds) && !said.say(opposites) && !said.say(blames) && !said.say(at_full_health)))
        return plan;
    bool is_about_them = false;
    if (said.is_chinese) {
        // Chinese doesn't put the verb first, so a question is known by its particles instead.
        if (!said.say(asks)) return plan;
        is_about_them = begins_with_them(said) || said.say(beats_me);
    } else {
        // "So, are they ahead?" has to begin with its verb once the fillers are gone. Two words at
        // least must be left, because the second one is read below.
        auto rest = split_white_space(said.core);
        while (!rest.empty() && is_one(rest.front(), fillers)) rest.erase(rest.begin());
        if (rest.size() < 2 || !is_one(rest.front(), verbs)) return plan;
        // "Is anyone ahead?" wants a name more than a yes.
        if (is_one(rest[1], anybody)) return plan;
        // "Is Ahri ahead of me?" is about her, and "is Jinx ahead of Ahri?" isn't.
        const auto players = players_named(question);
        const bool is_of_enemy = std::as_const(plan)["targetRef"].is_text();
        // With nobody named in the words, a target in the plan counts as the enemy meant, unless a
        // friend is there too. Otherwise the first player named decides.
        const bool names_enemy =
            players.empty() ? is_of_enemy && !plan.contains("allyRef")
                            : (*players.front())["side"] == Json("enemy") && (is_of_enemy || !said.say(his_team));
        constexpr Phrase ours[] = {" OURS "};  // "is the soul ours?"
        is_about_them = !said.say(ours) && (is_one(rest[1], them) || (names_enemy && !is_one(rest[1], own)));
    }
    // Without this mark begin_with_yes_or_no leaves the answer's lines as they are.
    plan.set("asksWhether", true);
    // A wish that is already set stays, and the soul point is kept apart from the soul itself.
    if (std::as_const(plan)["about"] == Json("dragons") && said.say(soul) && !said.say(soul_point) &&
        !plan.contains("wish"))
        plan.set("wish", "soul");
    if (std::as_const(plan)["about"] == Json("kills") && said.say(leads)) plan.set("wish", "lead");
    if (is_about_them) plan.set("isAboutThem", true);
    if (std::as_const(plan)["family"] == Json("combat_budget") && said.say(at_full_health))
        plan.set("isAtFullHealth", true);
    const bool is_taken = std::as_const(plan)["about"] == Json("taken");  // "has Baron been taken?"
    // Words like "taken" turn a question round, except where being taken is the very thing asked.
    // The verb to repeat is kept just for questions that aren't turned round, with "can" before
    // "has".
    if ((said.say(opposites) || said.say(blames)) && !is_taken)
        plan.set("isOpposite", true);
    else if (said.is_chinese && !said.say(is_so) && (said.say(can) || said.say(has)) &&
             (std::as_const(plan)["about"] != Json("lead") || plan.contains("wish")))
        plan.set("asksBy", said.say(can) ? "can" : "has");
    return plan;
}

Json begin_with_yes_or_no(const Json& plan, std::string_view locale, Json answer) {
    const auto affirms = std::as_const(answer)["affirms"].as_bool();
    // Erased before the early return, so the field doesn't get out with the answer even when no
    // yes or no was asked for.
    answer.erase("affirms");
    if (!affirms || plan["asksWhether"] != Json(true)) return answer;
    // "Are we behind?" is marked opposite: if the answer affirms that they're ahead, true against
    // true gives no.
    const bool is_yes = *affirms != (plan["isOpposite"] == Json(true));
    const std::string_view verb = plan["asksBy"].as_text().value_or("is"),
                           begin = native_text(locale, fmt::format("answer.{}.{}", is_yes ? "yes" : "no", verb));
    // Both lines are handled on their own, so one may be missing or already say it itself while
    // the other gets its yes or no.
    for (const char* key : {"voiceLine", "conclusion"}) {
        const auto line = std::as_const(answer)[key].as_text();
        if (!line || std::ranges::any_of(plain, [&](Phrase word) { return line->starts_with(word); })) continue;
        // The cut at an apostrophe makes "You" of "You're ahead", so it is found among the common
        // words.
        const std::string_view first = line->substr(0, line->find_first_of(" ,.'"));
        const bool is_common = one_of(first, {"You", "Your", "They", "Their", "It", "None", "Nobody", "The", "Dragon",
                                              "Grubs", "Kills"}),
                   goes_on = is_common || one_of(first, {"Baron", "Elder", "Herald"});
        // A common word loses its capital after the yes or no, while "Baron" keeps it. A line that
        // begins with something else, such as a champion's name, isn't continued but follows in
        // the "stop" form.
        const std::string told =
            is_common ? ascii_lower(line->substr(0, 1)) + std::string(line->substr(1)) : std::string(*line);
        answer.set(key, native_text(locale, goes_on ? "answer.begins" : "answer.begins.stop", fmt::arg("word", begin),
                                    fmt::arg("line", told)));
    }
    return answer;
}

}
