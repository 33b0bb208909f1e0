/*
 * Finds which of an enemy's abilities a question is about and puts it into the plan as a slot or
 * an effect. The asker's own abilities are first cut from a copy of the words, then what remains
 * is read by nickname, by key or "大", by effect, and last by a mention of the level. The first
 * usable reading wins; with none, the plan stays as it was.
 */
#include "coach/questions/abilities_named.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "coach/questions/said_numbers.hpp"

namespace tarnivel::coach {

namespace {

using Phrase = std::string_view;

// "我的Q", "when I Q him", "my stun": what remains speaks of others.
QuestionWords without_own_abilities(QuestionWords said) {
    // "大招" must stand before "大", or "我的大招" would leave "我招". "我" is put back because
    // add_ability_of still looks for it: "我大招到6级" becomes "我到6级", which it knows as his own level.
    constexpr Phrase own[] = {"我的", "我这个", "我开", "我放", "我用", "我交", "我"},
                     abilities[] = {"大招", "大", "Q", "W", "E", "R", "盾", "晕", "控", "钩", "勾"};
    for (const Phrase mine : own)
        for (const Phrase ability : abilities)
            said.all = replace_all(std::move(said.all), fmt::format("{}{}", mine, ability), "我");
    // After " MY " the whole next word goes, after " I " only a word of one letter: " WHEN I Q HIM
    // " becomes " WHEN I HIM ", but " I HIT " keeps its verb.
    for (const Phrase mine : {" MY ", " I "})
        for (std::size_t at = said.all.find(mine); at != std::string::npos; at = said.all.find(mine, at + 1)) {
            const std::size_t word = at + mine.size(), end = said.all.find(' ', word);
            if (end == std::string::npos) break;
            if (mine == " MY " || end == word + 1) said.all.erase(word, end + 1 - word);
        }
    return said;
}

// By what players call it; the longest name counts: "black shield" isn't "shield".
struct Nicknamed {
    std::string slot, called;
};
Nicknamed nicknamed_ability(const QuestionWords& said, std::string_view champion) {
    static const Json nicknames = json_resource("game/ability_nicknames.json");
    Nicknamed longest;
    for (const auto& [name, slots] : nicknames.members()) {
        if (!ascii_equal(name, champion)) continue;
        for (const auto& [slot, names] : slots.members())
            for (const Json& each : names.items()) {
                const Phrase called = text_of(each);
                // An English name needs a space on both sides, so that it can't match inside a
                // longer word. Chinese puts no spaces between words, so there a bare substring has
                // to do.
                const std::string phrase =
                    is_ascii(called) && !said.is_chinese ? fmt::format(" {} ", called) : std::string(called);
                if (called.size() > longest.called.size() && said.all.contains(phrase))
                    longest = {slot, ascii_lower(called)};
            }
    }
    return longest;
}

}

std::string_view ability_named(const QuestionWords& said) {
    constexpr Phrase slots[] = {"Q", "W", "E", "R"};
    const auto is_letter = [&](std::size_t at) {
        return at < said.all.size() && is_ascii_letter(static_cast<unsigned char>(said.all[at]));
    };
    // The keys are tried in this order, not in that of the question: "R THEN Q" gives "Q". The E
    // in "WHEN" has letters beside it and is no key.
    for (const Phrase slot : slots)
        for (std::size_t at = said.all.find(slot); at != std::string::npos; at = said.all.find(slot, at + 1))
            if (!is_letter(at + 1) && (at == 0 || !is_letter(at - 1))) return slot;
    // "大树" and "大嘴" are champions, and Corki's "大包" is no ultimate.
    constexpr Phrase others[] = {"概", "龙", "包", "形", "家", "哥", "佬", "树", "嘴", "虫", "头"};
    constexpr Phrase big = "大";
    // The search goes on past a "大" that belongs to another word: in "大嘴的大" the first is skipped
    // for its "嘴", and the second gives "R".
    for (std::size_t at = said.all.find(big); at != std::string::npos; at = said.all.find(big, at + 1)) {
        const std::string_view rest = std::string_view(said.all).substr(at + big.size());
        if (std::ranges::none_of(others, [&](Phrase word) { return rest.starts_with(word); })) return "R";
    }
    return "";
}

std::string_view effect_named(const QuestionWords& said) {
    struct Effect {
        std::string_view name;
        std::vector<Phrase> phrases;
    };
    // The first entry with a matching phrase wins: a question with both a shield and a stun gives
    // "shield".
    static const Effect effects[] = {
        {"passive", {"被动", " PASSIVE "}},
        {"shield", {"盾", " SHIELD ", " SHIELDS ", " SHIELDING "}},
        {"stun", {"晕", " STUN ", " STUNS ", " STUNNED ", " STUNNING "}},
        {"root", {"定身", "禁锢", "捆", " ROOT ", " ROOTS ", " ROOTED ", " ROOTING ", " SNARE ", " SNARES ", " BIND "}},
        {"pull", {"钩", "勾", " HOOK ", " HOOKS ", " HOOKED ", " HOOKING ", " PULL ", " PULLS ", " GRAB ", " GRABS "}},
        {"knockup", {"击飞", "顶", " KNOCKUP ", " KNOCK UP ", " KNOCKS "}},
        {"fear", {"恐惧", " FEAR ", " FEARS ", " FEARED ", " FEARING "}},
        {"charm", {"魅惑", " CHARM ", " CHARMS ", " CHARMED "}},
        {"taunt", {"嘲讽", " TAUNT ", " TAUNTS ", " TAUNTED "}},
        {"silence", {"沉默", " SILENCE ", " SILENCES ", " SILENCED "}},
        {"sleep", {"睡", " SLEEP ", " SLEEPS ", " ASLEEP "}},
        {"polymorph", {"变羊", " POLYMORPH "}},
        {"blind", {"致盲", " BLIND ", " BLINDS ", " BLINDED "}},
        {"heal", {"奶", "回血", " HEAL ", " HEALS "}},
        {"dash", {"位移", " DASH ", " DASHES ", " DASHED ", " DASHING "}}};
    const auto* found = std::ranges::find_if(effects, [&](const Effect& each) { return said.say(each.phrases); });
    return found == std::end(effects) ? Phrase() : found->name;
}

void add_ability_of(Json& plan, const Said& said, const Json& enemy) {
    // "大" alone is mostly no ultimate: "伤害好大".
    constexpr Phrase ultimates[] = {"大招", "开大", "放大", "有大", "交大", "的大", "·大", "他大", "大怎么", "大之后"};
    constexpr Phrase own_level[] = {" I HIT ", " IM ",   " I AM ", " I GET ", " WE ", " MY ", " BEFORE ",
                                    "级前",    "级之前", "我到",   "我六",    "我6",  "我们"};
    const QuestionWords words = without_own_abilities(said.words);
    const Nicknamed nickname = nicknamed_ability(words, text_of(enemy["token"]));
    // In Chinese, key may be "R" for a mere "大". It then counts only with the letter itself or one
    // of the ultimates phrases in the text; "伤害好大" has neither and falls through to the effect.
    const std::string_view key = ability_named(words), effect = effect_named(words);
    if (!nickname.slot.empty()) {
        plan.set("slot", nickname.slot);
        plan.set("called", nickname.called);
    } else if (!key.empty() && (!words.is_chinese || words.all.contains(key) || words.say(ultimates))) {
        plan.set("slot", key);
    } else if (!effect.empty()) {
        plan.set("effect", effect);
    } else if (ultimate_level_said(words) && !words.say(own_level)) {  // "what do I watch out for when Veigar is 6?"
        plan.set("slot", "R");
    }
}

}
