/*
 * Adjusts the meanings of a sentence's words by their neighbours, so that a question can be told
 * from the news around it. leave_names_of_news() looks for a question after some news and moves it
 * to the front; failing that, it looks for a condition behind the question. Either way
 * leave_names() strips the news down to names and the like, so that its verbs don't count as what
 * is asked. The other three public methods change single words: friends who are called, enemies
 * who act, and the player's own ganks. The sentence is edited in place.
 */
#include "base/game/sentences/clauses.hpp"
#include <algorithm>
#include <span>
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "base/game/sentences/question_sentence.hpp"
#include "base/game/sentences/slots.hpp"

namespace tarnivel::sentences {

namespace {

using Sentence = std::vector<Word>;

bool begins_with_any(std::string_view text, Words beginnings) {
    return std::ranges::any_of(beginnings, [&](auto beginning) { return text.starts_with(beginning); });
}

bool asks_for_plan(const Word& word) { return word.as("now") && has_question_word(word); }

bool names_something(const Meaning& meaning) {
    static const Slot names(
        "foe|person|him|champion|role|side|opponent|jungler|any_objective|lane|place|fight|wave|self|unseen|teams|"
        "friend|mate|rival|ally|my_lane|enemy_lane|laner|other|small_word|stop|polite");
    return names.takes(meaning);
}

// "Am I right" asks nothing by itself.
bool says_more(const Word& word) {
    static const Slot little("i|may|about_now|asks|auxiliary|tail|particle|leading");
    return std::ranges::any_of(
        word.meanings, [](const Meaning& meaning) { return !names_something(meaning) && !little.takes(meaning); });
}

// "中塔", not "推中塔"
bool is_tower_of_lane(const Word& word) { return word.as("wave") && word.as("lane") && !word.as("push"); }

// Whether what is told ends with something that the next word belongs to: "拿了|大龙", "要放掉这条|小龙", "在|我"
bool lacks_object(std::span<const Word> told, bool is_thing) {
    static const Slot takes("beat|combo|take|push|join|gank|keep|against|let|either|passive"),
        is_whole("lane|objective|recall|living");
    // The words skipped here carry no object of their own. 了 and 完 are skipped only before a
    // thing; before a person 了 stays the last word, and as the list below lacks it, the clause can
    // count as finished.
    const auto last = std::ranges::find_if_not(told.rbegin(), told.rend(), [&](const Word& word) {
        return one_of(word.text, {"这", "那", "条", "个", "掉", "过"}) || (is_thing && one_of(word.text, {"了", "完"}));
    });
    if (last == told.rend()) return true;
    if (one_of(last->text, {"在", "比", "跟", "和", "与", "对", "给", "让", "被", "离", "把", "帮",
                            "找", "有", "没", "的", "是", "要", "想", "先", "从", "到", "去", "拿了"}))
        return true;
    // "小龙打不了了|大龙还要多久"
    const bool has_object = last != told.rbegin() && std::any_of(last, told.rend(), [](const Word& word) {
                                return word.as("objective") != nullptr;
                            });
    // An objective named at or before the last real word also completes the clause, but only if
    // fillers were skipped behind it.
    return takes.in(*last) && !is_whole.in(*last) && !has_object;
}

// "瞎子在旁边|我敢打狐狸吗": in Chinese, often without a comma, who or what comes next begins a clause of its own once
// something was told of another.
bool begins_with_topic(std::span<const Word> before, std::span<const Word> rest) {
    static const Slot topic("i|we|side|him|champion|role|objective"), asked("asks|may|advice");
    const Word& word = rest.front();
    const bool is_thing = word.as("objective") || word.as("wave");
    const bool is_topic = topic.in(word) || is_tower_of_lane(word) || begins_with_any(word.text, {"我", "咱"});
    if (!is_topic || word.as("asks") || before.size() < 2 || lacks_object(before, is_thing)) return false;
    // "诺手闪现过来我怎么办" and "打狐狸我有几成把握" are about what was told.
    if (before.front().as("beat") || (rest.size() > 1 && rest[1].as("helpless"))) return false;
    const auto has_asked = [](const Word& told) { return asked.in(told) != nullptr; };
    const auto tells = [](const Word& told) { return says_more(told) || one_of(told.text, {"在", "没", "有", "不"}); };
    return std::ranges::none_of(before, has_asked) && std::ranges::any_of(before, tells);
}

// "Can I", "should we"; or "我" and "能" after what has happened: "她没闪了能杀吗"
bool may_begin_question(std::span<const Word> before, std::span<const Word> rest) {
    const Word& word = rest.front();
    // The part before must not be empty, which find_question() ensures by starting at the second
    // word.
    const std::string_view text = word.text, last = before.back().text;
    // In English only a part of several words can begin a question, such as "can i"; a bare "i"
    // can't. After "or" it is the second half of a choice and not a new question.
    if (is_ascii(text))
        return text.contains(' ') && (word.as("i") || word.as("may") || asks_for_plan(word)) &&
               !ascii_equal(last, "or");
    if (last.ends_with("话")) return true;  // "的话"
    if (begins_with_topic(before, rest)) return true;
    const bool is_modal = begins_with_any(text, {"能", "还能", "该", "可以", "应该"});
    const bool is_subject = begins_with_any(text, {"我", "咱"});
    // 了, a comma or 之前 closes what was told, so more beginnings are accepted here than after other
    // words, where 我 needs a word like 能 behind it.
    if (last.ends_with("了") || one_of(last, {"，", ",", "之前"}))
        return is_modal || is_subject || begins_with_any(text, {"要", "现在", "是", "接下来", "怎么打", "怎么玩"});
    if (is_subject) return rest.size() > 1 && begins_with_any(rest[1].text, {"能", "该", "可以", "应该", "要", "是"});
    const auto has_happened = [](const Word& told) {
        return told.text.ends_with("了") || told.text.starts_with("没") || one_of(told.text, {"在", "刚"});
    };
    // A modal by itself needs something that has happened: in "她|没闪|能杀吗" 没闪 allows it. Behind 我 or
    // a lane's tower the modal belongs to that word.
    return is_modal && std::ranges::any_of(before, has_happened) && !begins_with_any(last, {"我", "咱", "现在"}) &&
           !is_tower_of_lane(before.back());
}

// "Can I take her if she has no ult": where a reason or a condition follows; the end where none does
std::size_t find_condition(std::span<const Word> sentence) {
    static const Slot begins_question("asks|auxiliary|i|may|objective");
    const auto joins = [](const Word& word) {
        return one_of(ascii_lower(word.text),
                      {"if", "since", "cuz", "because", "while", "after", "before", "now that"});
    };
    const auto found = std::ranges::find_if(sentence, joins);
    // Without a joining word this is the whole sentence, and its size is returned. With "if" as
    // the first word it is empty, and the result is again the end.
    const std::span before(sentence.begin(), found);
    const bool has_asked = !before.empty() && begins_question.in(before.front()) && !has_question_word(before.front());
    return has_asked && std::ranges::any_of(before, says_more) ? before.size() : sentence.size();
}

// Where the last question begins; 0 where nothing is told before it
std::size_t find_question(std::span<const Word> sentence) {
    static const Slot asks_already("wh|when|what|who|why|what_now|health|enough|damage");
    std::size_t found = 0;
    // Going on to the end keeps the last place that fits. The loop stops behind a word that asks
    // already, so in a sentence that begins with such a word nothing is split off.
    for (std::size_t at = 1; at < sentence.size() && !asks_already.in(sentence[at - 1]); ++at) {
        const auto rest = sentence.subspan(at);
        if (may_begin_question(sentence.first(at), rest) && std::ranges::any_of(rest, says_more)) found = at;
    }
    return found;
}

// Whether it isn't he whom one asks to fight: he is elsewhere ("lee on the other side so can i dive"), or he only may
// come ("can i kill him before lee comes").
bool tells_of_another(std::span<const Word> news, std::span<const Word> question) {
    static const Slot elsewhere("lane|place"), comes("coming|join|gank");
    const auto has = [](std::span<const Word> words, auto is_meant) { return std::ranges::any_of(words, is_meant); };
    const bool may_be = has(news, [](const Word& word) {
        return one_of(ascii_lower(word.text), {"if", "before", "之前", "前", "的话", "话"});
    });
    if (may_be && has(news, [](const Word& word) { return comes.in(word) || word.text.starts_with("来"); }))
        return true;
    // A place in the news speaks of somebody else, unless the question names him or has 我 at the
    // end of a word after its first. The first word is passed over, since 我 there is the one who
    // acts.
    return has(news, [](const Word& word) { return elsewhere.in(word) && !word.as("enemy_lane"); }) &&
           !has(question, [](const Word& word) { return word.as("him") != nullptr; }) &&
           !has(question.subspan(1), [](const Word& word) { return word.text.ends_with("我"); });  // "能杀我吗"
}

// Of what is told only names stay, and what the player has for a fight.
void leave_names(std::span<Word> news, std::span<const Word> question) {
    static const Slot own_means("combo|abilities|mana|gold"), enemy("foe|him|champion|jungler"),
        things("objective|wave|lane|place"), fight("beat|combo"), tower("wave|structure");
    const bool is_of_enemy = std::ranges::any_of(
        news, [](const Word& word) { return word.as("him") || (word.as("foe") && !word.as("lane")); });
    const bool is_another = tells_of_another(news, question);
    // "What do we do" is about all, "what do i do with it" about what was told.
    const bool is_about_all = std::ranges::any_of(question, asks_for_plan) &&
                              std::ranges::none_of(question, [](const Word& word) { return word.text == "it"; });
    // "他们魔抗多我出法穿吗" is about the player's own items.
    const bool is_purchase =
        std::ranges::any_of(question, [](const Word& word) { return word.as("build") && !is_ascii(word.text); });
    // "Can I kill her before she reaches her tower" is about her.
    const bool is_fight =
        std::ranges::any_of(question, [](const Word& word) { return fight.in(word) != nullptr; }) &&
        (is_of_enemy || std::ranges::any_of(question, [](const Word& word) { return word.as("him"); }));
    // The tests run in this order because the groups overlap: lane and wave are also names, so
    // without the earlier tests they would stay in a question about a plan. In a fight the tower
    // goes first. The player's own means, such as mana, stay only when the news isn't about an
    // enemy.
    const auto stays = [&](const Meaning& meaning) {
        if (is_fight && tower.takes(meaning)) return false;
        if ((is_another || is_about_all || is_purchase) && enemy.takes(meaning)) return false;
        if (things.takes(meaning)) return !is_about_all;
        return names_something(meaning) || (!is_of_enemy && own_means.takes(meaning));
    };
    for (Word& word : news) {
        // Words that never had a meaning are left as they are, while those that lose their last
        // one get small_word below, so the two stay apart.
        if (word.meanings.empty()) continue;
        std::erase_if(word.meanings, std::not_fn(stays));
        // Where an enemy went is where one may follow, not the lane that is asked about.
        for (Meaning& meaning : word.meanings)
            if (is_of_enemy && meaning.group == "lane") meaning.group = "went_to";
        if (word.meanings.empty()) word.meanings = {{"small_word", ""}};
    }
}

}

void tell_called_friends(Sentence& sentence) {
    for (std::size_t at = 1; at < sentence.size(); ++at) {
        Word& word = sentence[at];
        const bool is_called = one_of(ascii_lower(sentence[at - 1].text),
                                      {"叫", "让", "喊", "等", "帮", "救", "help", "ask", "tell", "call"});
        if (!is_called || !word.as("ally")) continue;
        // Just the lane survives, since "ask top" still names one; mate replaces ally and the
        // rest.
        std::erase_if(word.meanings, [](const Meaning& meaning) { return meaning.group != "lane"; });
        word.meanings.push_back({"mate", ""});
    }
}

void tell_enemies_doing(Sentence& sentence) {
    static const Slot others("him|opponent|ally|lane");
    for (std::size_t at = 0; at < sentence.size(); ++at) {
        Word& word = sentence[at];
        if (!word.as("foe") || others.in(word)) continue;
        const std::string before = at > 0 ? ascii_lower(sentence[at - 1].text) : "";
        const std::string_view after = at + 1 < sentence.size() ? sentence[at + 1].text : "";
        const bool takes =
            at == 0 && sentence.size() > 2 && means_any(sentence[1], {"take", "after"});  // "他们开小龙了吗"
        // English puts the auxiliary ahead of the foe, as in "can they", Chinese puts it behind,
        // as in "他们会". 打 or 被 in front makes the foe the object, and then he does nothing himself.
        // The meaning is added, and foe stays.
        const bool does =
            is_ascii(word.text)
                ? one_of(before,
                         {"can", "will", "are", "is", "do", "does", "did", "have", "has", "could", "would", "if"})
                : !one_of(before, {"打", "对", "跟", "和", "被", "比"}) &&
                      (takes || begins_with_any(after, {"要", "会", "是", "在", "想", "能", "可能", "看得", "知道"}));
        if (does) word.meanings.push_back({"enemy_does", ""});
    }
}

void tell_own_ganks(Sentence& sentence) {
    for (std::size_t at = 0; at < sentence.size(); ++at) {
        if (!one_of(ascii_lower(sentence[at].text), {"gank", "抓"})) continue;
        const Word before = at > 0 ? sentence[at - 1] : Word();
        const bool has_object = at + 1 < sentence.size() &&
                                (sentence[at + 1].as("champion") || sentence[at + 1].as("him")) && !before.as("foe") &&
                                !before.as("him");
        // Either side is enough: 我 before it or a champion after it. "they gank her" stays as it
        // was, because a foe in front rules the object out, and "am i" in front doesn't count as a
        // subject.
        const bool has_subject = before.as("i") ? !ascii_equal(before.text, "am i") : one_of(before.text, {"我", "去"});
        if (has_subject || has_object) sentence[at].meanings = {{"join", ""}};
    }
}

void leave_names_of_news(Sentence& sentence) {
    const std::size_t question = find_question(sentence);
    if (question > 0) {
        // The news is cut down before the rotation, while both parts are still where the index
        // points.
        leave_names(std::span(sentence).first(question), std::span(sentence).subspan(question));
        // With the question at 3 of 5 words, the order 0 1 2 3 4 becomes 3 4 0 1 2; each part
        // keeps its own order.
        std::ranges::rotate(sentence, sentence.begin() + static_cast<std::ptrdiff_t>(question));
    } else {
        const std::size_t condition = find_condition(sentence);
        // Without a condition the first span is empty, and nothing changes.
        leave_names(std::span(sentence).subspan(condition), std::span(sentence).first(condition));
    }
}

}
