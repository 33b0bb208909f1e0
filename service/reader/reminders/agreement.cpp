#include "service/reader/reminders/agreement.hpp"
#include <algorithm>
#include "service/reader/reminders/learned_reminder.hpp"

namespace tarnivel::reader {

namespace {

constexpr std::string_view people[] = {"person", "friend", "foe",     "rival",   "mate",
                                       "laner",  "ally",   "unsided", "jungler", "either"};

bool is_flash(const Word& word) {
    return ascii_equal(word.text, "flashed") || (word.as("spell") && word.as("spell")->value == "flash");
}

bool ends_clause(const Word& word) {
    return means_any(word, {"stop", "clause", "ask", "and"}) || ascii_equal(word.text, "say");
}

bool is_light(const Word& word) {
    return means_any(word, {"fill", "copula", "particle"}) && !means_any(word, {"not", "negation", "person", "has"});
}

bool is_somebody(const Word& word) { return word.as("person") && !ascii_lower(word.text).starts_with("it"); }

bool is_named(const Word& word) {
    return is_somebody(word) && means_any(word, {"champion", "role", "opponent", "him", "companion"});
}

Part clause_of(Part when, Place place) {
    Place first = place, last = place;
    while (first != when.begin() && !ends_clause(*(first - 1)) && !begins_anew(*(first - 1), *first)) --first;
    while (last != when.end() && (last == place || !(ends_clause(*last) || begins_anew(*(last - 1), *last)))) ++last;
    return {first, last};
}

const Word* first_in(Place from, Place to) {
    const auto found = std::find_if(from, to, is_somebody);
    return found == to ? nullptr : &*found;
}

const Word* last_in(Place from, Place to) {
    while (to != from)
        if (is_somebody(*--to)) return &*to;
    return nullptr;
}

// "Kayn | kills | our adc", "他 | 被 | 我 | 杀了", "zed gets killed | by | ahri"
struct Kill {
    const Word *killer = nullptr, *victim = nullptr;
};

Kill kill_in(Part when) {
    for (Place verb = when.begin(); verb != when.end(); ++verb) {
        if (!means_any(*verb, {"kill_verb", "kill", "die"})) continue;
        const Part clause = clause_of(when, verb);
        const auto is_by = [](const Word& word) { return reads(word, {"by", "被"}); };
        const Place by = std::find_if(clause.begin(), clause.end(), is_by),
                    object = std::ranges::find(clause.begin(), verb, "把", &Word::text);
        if (by != clause.end())
            return {first_in(by + 1, by < verb ? verb : clause.end()), last_in(clause.begin(), std::min(by, verb))};
        if (verb->as("die") && !verb->as("kill_verb")) continue;
        if (object != verb) return {last_in(clause.begin(), object), first_in(object, verb)};
        const Word* victim = first_in(verb + 1, clause.end());
        // "Our jungler | kills someone", "we | killed | both"
        const Word* killer = last_in(clause.begin(), verb);
        if (verb->as("kill") || (killer && !victim && killer->as("side") && !is_named(*killer))) return {killer};
        if (victim) return {killer, victim};
    }
    return {};
}

// "Zed kills | me", "对面小炮把我 | 杀了"
bool is_player_killed(Part when) {
    // "After a kill say leave, staying | kills | me"
    const auto is_kill = [](const Word& word) { return means_any(word, {"kill_verb", "kill", "kills"}); };
    if (std::ranges::count_if(when, is_kill) > 1) return false;
    const auto [killer, victim] = kill_in(when);
    if (killer && killer->as("self")) return false;
    // "I was killed by Zed", but "how many kills | I | have", "杀一个人奖励 | 自己"
    if (victim) return reads(*victim, {"me", "我"}) || (victim->as("self") && killer && victim < killer);
    // "被同一个人 | 杀三次": of nobody else is said who did it.
    const Place by = std::ranges::find(when, "被", &Word::text);
    return by != when.end() && says_any({by, when.end()}, {"kill_verb"}) &&
           std::all_of(clause_of(when, by).begin(), by, [](const Word& word) {
               return means_any(word, {"self", "fill", "particle", "when"});
           });
}

// "Twice", "for the third | time", "第三次"
bool is_several_times(Part when) {
    const auto is_nth_time = [](const Word& word, const Word& next) {
        return word.as("nth") &&
               (word.text.ends_with("次") || word.text.ends_with(" time") || ascii_equal(next.text, "time"));
    };
    return std::ranges::any_of(when,
                               [](const Word& word) { return word.as("times") && word.as("times")->value != "1"; }) ||
           std::ranges::adjacent_find(when, is_nth_time) != when.end();
}

bool is_counted(Part when) { return says_any(when, {"times", "nth", "number", "people", "foes", "friends", "kills"}); }

std::string_view kind_of_kill(std::string_view found, Part when) {
    if (!one_of(found,
                {"dies", "others_kills", "i_kill", "i_die", "kills", "multikill", "fewer_alive", "more_alive", "cant"}))
        return found;
    if (says_any(when, {"gives_kills"}) && is_counted(when)) return "deaths";  // "送了 | 三个人头"
    const bool is_several = is_several_times(when);
    if (!found.ends_with("_alive") && is_player_killed(when)) return is_several ? "deaths" : "i_die";
    if (is_several && says_any(when, {"die"}))  // "dies twice"
        return found == "i_die"                                       ? "deaths"
               : one_of(found, {"dies", "fewer_alive", "more_alive"}) ? "others_deaths"
                                                                      : found;
    if (is_counted(when) || one_of(found, {"multikill", "cant"})) return found;
    const auto [killer, victim] = kill_in(when);
    if (!killer) return found;
    if (!victim) return found == "dies" ? "others_kills" : found;
    if (!is_named(*victim)) return found;
    return killer->as("self") ? "i_kill" : "dies";
}

// Whether a word speaks of his own side; nothing where it names no side
std::optional<bool> is_ours(Part when, Place word) {
    // "His | team"
    const bool is_his = word != when.begin() && (word - 1)->as("him");
    if (word->as("side")) return word->as("side")->value != "enemy" && !is_his;
    if (means_any(*word, {"self", "we", "friend"})) return true;
    return word->as("foe") ? std::optional(false) : std::nullopt;
}

// "Their team gets an ace", "他们团灭了我们": whether his own team is wiped out; nothing where his words leave that
// open
std::optional<bool> are_we_aced(Part when) {
    const auto verb = first_of(when, {"ace", "aced"});
    if (verb == when.end()) return {};
    const std::string said = ascii_lower(verb->text);
    if (has_any(said, {"我们", " us"})) return true;
    // "Wipe | them", "对面团灭"; but "被 | 对面团灭"
    if (has_any(said, {"them", "their", "enem", "对面", "他们", "敌"}))
        return verb != when.begin() && (verb - 1)->as("by");
    const auto object =
        std::find_if_not(verb + 1, when.end(), [](const Word& word) { return means_any(word, {"particle"}); });
    if (object != when.end() && !ends_clause(*object))
        if (const auto ours = is_ours(when, object)) return ours;
    std::optional<bool> subject;
    for (auto word = verb; word != when.begin() && !ends_clause(*(word - 1)) && !subject; --word)
        subject = is_ours(when, word - 1);
    // "After | an | ace"
    if (verb != when.begin() && reads(*(verb - 1), {"a", "an", "the"})) return {};
    const bool is_done = said.ends_with("ace") || said.ends_with("aces") || said.ends_with("wipe") ||
                         has_any(said, {"打出", "打了", "拿到", "拿了", "拿团灭", "完成", "达成"});
    return subject && is_done ? std::optional(!*subject) : subject;
}

std::string_view kind_of_ace(std::string_view found, Part when) {
    const auto are_aced = one_of(found, {"we_ace", "they_ace", "cant"}) ? are_we_aced(when) : std::nullopt;
    return !are_aced ? found : *are_aced ? "they_ace" : "we_ace";
}

// "We're 4 and they're 5", "they have 3 alive", so that the others are dead
std::optional<bool> do_more_of_us_live(Part when) {
    std::optional<bool> whose;
    double ours = 0, theirs = 0;
    for (Place word = when.begin(); word != when.end(); ++word) {
        if (const auto side = is_ours(when, word)) whose = side;
        for (const char* count : {"number", "people"})
            if (whose && word->as(count)) (*whose ? ours : theirs) = value_in(*word, count);
    }
    if (ours == theirs) return {};
    if (ours > 0 && theirs > 0) return ours > theirs;
    return says_any(when, {"alive"}) && !says_any(when, {"die", "more"}) ? std::optional(theirs > 0) : std::nullopt;
}

// "They have | 2 more alive", "对面 | 少一个人", "对面人头 | 领先": whether his own side has more; nothing where his
// words leave that open
std::optional<bool> are_we_ahead(Part when) {
    if (const auto do_more_live = do_more_of_us_live(when)) return do_more_live;
    // "More than | 20 cs | behind" says how far, and not who.
    const Place amount = std::ranges::find_if(when, [&](const Word& word) {
        return means_any(word, {"more", "less", "fewer", "advantage", "ahead", "behind"}) &&
               !(word.as("above") && &word != &when.back() && is_count((&word)[1]));
    });
    if (amount == when.end()) return {};
    const bool is_more = means_any(*amount, {"more", "advantage", "ahead"});
    const Place first = clause_of(when, amount).begin();
    if (std::ranges::find(first, amount, "被", &Word::text) != amount) return {};
    for (Place word = first; word != amount; ++word) {
        if (word->text == "对位") continue;  // "对位落后一千": he himself, in his lane
        const auto ours = is_ours(when, word);
        const bool is_object = word != when.begin() && (word - 1)->as("than");  // "比 | 对面 | 多"
        if (ours) return (*ours != is_object) == is_more;
    }
    return {};
}

std::string_view kind_of_lead(std::string_view found, Part when) {
    constexpr std::pair<std::string_view, std::string_view> leads[] = {{"more_alive", "fewer_alive"},
                                                                       {"team_ahead", "team_behind"},
                                                                       {"gold_ahead", "gold_behind"},
                                                                       {"cs_ahead", "cs_behind"},
                                                                       {"level_ahead", "level_behind"}};
    for (const auto& [ahead, behind] : leads)
        if (one_of(found, {ahead, behind}))
            if (const auto are_ahead = are_we_ahead(when)) return *are_ahead ? ahead : behind;
    return found;
}

// "I | have no | Flash", "our jungler has no Flash"
bool is_own_flash(Part when, Place flash) {
    const Word* owner = last_in(clause_of(when, flash).begin(), flash);
    return owner && means_any(*owner, {"self", "friend"}) && !owner->as("foe");
}

// "Their adc | has | flash", "闪现 | 好了": he hasn't used it, or has it back.
bool has_flash(Part when) {
    const auto has_it = [](const Word& word, const Word& next) {
        return (word.as("has") && reads(next, {"it", "one"})) || (word.text == "一" && next.text == "有");
    };
    if (std::ranges::adjacent_find(when, has_it) != when.end()) return true;
    const auto ends = [](const Word& word) {
        return ends_clause(word) || means_any(word, {"then", "summon", "ready_word", "particle", "joint"});
    };
    for (Place flash = when.begin(); flash != when.end(); ++flash) {
        if (!is_flash(*flash)) continue;
        const Part rest(flash + 1, when.end());
        const bool speaks_of_other = says_any(rest, {"ability", "ultimate", "item"});
        const auto is_ready = [](const Word& word) {
            return means_any(word, {"ready", "ready_word"}) && !word.as("used");  // "在 | cd"
        };
        if (!speaks_of_other && std::ranges::any_of(rest, is_ready) && !says_any(rest, {"not"})) return true;
        if (flash + 1 != when.end() && !ends(flash[1])) continue;
        Place has = flash;
        while (has != when.begin() && reads(*(has - 1), {"his", "her", "their"})) --has;
        const bool is_said = has != when.begin() && (has - 1)->as("has");
        if (is_said && (has - 1 == when.begin() || !means_any(*(has - 2), {"not", "negation", "nobody"}))) return true;
    }
    return false;
}

// "Baron | is taken", "drake is taken | by | us", "baron | is up"
std::string_view kind_of_monster(std::string_view found, Part when) {
    // "Baron's buff | ends": some time after it was taken
    if (one_of(found, {"taken", "we_take", "they_take"}) && says_any(when, {"baron_buff"}) &&
        says_any(when, {"end", "expires", "lead_ends", "over", "used", "lose"}))
        return "cant";
    if (!one_of(found, {"spawned", "spawns_soon", "taken", "we_take", "they_take", "we_do"}) ||
        says_any(when,
                 {"structure", "my_structure", "enemy_structure", "hurt", "bar", "low", "before", "time", "notice"}))
        return found;
    for (Place monster = when.begin(); monster != when.end(); ++monster) {
        if (!monster->as("objective")) continue;
        const auto is_there = [](const Word& word) { return word.as("lives") || reads(word, {"在", "还在"}); };
        const Place fate = std::find_if_not(monster + 1, when.end(), [&](const Word& word) {
            return is_light(word) && !means_any(word, {"taken", "fall"}) && !is_there(word);
        });
        if (fate != when.end() && is_there(*fate) && found == "spawns_soon") return "spawned";
        if (fate == when.end() || !means_any(*fate, {"taken", "fall"}) || means_any(*fate, {"spawn", "lives"}))
            continue;
        const Place by = fate + 1;
        const Place taker = by != when.end() && by->as("by") ? by + 1 : when.end();
        if (taker != when.end() && taker->as("side"))
            return taker->as("side")->value == "enemy" ? "they_take" : "we_take";
        return one_of(found, {"spawned", "spawns_soon"}) ? "taken" : found;
    }
    return found;
}

std::string_view lane_of(const Word& player) {
    const Meaning* role = player.as("role");
    if (!role) return {};
    return role->value == "TOP" ? "top" : role->value == "MID" ? "mid" : role->value == "JUNGLE" ? "" : "bot";
}

// "Their top laner | is in | lane", "对面上单 | 在 | 线上", "their mid | is | mid": he is where he belongs.
bool is_in_lane(Part when) {
    if (says_any(when, {"alone_there"})) return false;  // "their adc | is alone | bot"
    for (Place player = when.begin(); player != when.end(); ++player) {
        const bool is_laner =
            is_named(*player) && player->as("foe") && (player->as("him") || !lane_of(*player).empty());
        if (!is_laner) continue;
        const Place place = std::find_if_not(player + 1, when.end(), [](const Word& word) {
            return (is_light(word) || means_any(word, {"in", "go"})) && !means_any(word, {"lane", "roam", "leave"}) &&
                   !ascii_equal(word.text, "of");  // "the middle | of | the lane"
        });
        if (place == when.end() || place == player + 1) continue;
        const Meaning* lane = place->as("lane");
        const bool is_own =
            ascii_equal(place->text, "lane") || place->text == "线上" || (lane && lane->value == lane_of(*player));
        if (is_own && (place + 1 == when.end() || !means_any(place[1], {"spell", "die", "structure", "tier"})))
            return true;
    }
    return false;
}

// "Mid | shows up": the one who plays there, and not their jungler in that lane
bool is_laner_shown(Part when) {
    if (says_any(when, {"champion", "him", "opponent", "people", "foes", "somebody", "anyone"})) return false;
    const auto is_jungler = [](const Word& word) { return word.as("role") && word.as("role")->value == "JUNGLE"; };
    const auto is_shown = [](const Word& word, const Word& next) {
        return word.as("person") && !lane_of(word).empty() && next.as("seen");
    };
    const auto shown = std::ranges::adjacent_find(when, is_shown);
    return shown != when.end() && std::ranges::none_of(when, is_jungler) && !first_in(when.begin(), shown) &&
           (shown + 2 == when.end() || !means_any(shown[2], {"lane", "place", "at"}));
}

std::string_view kind_of_sight(std::string_view found, Part when) {
    // "对面打野 | 在我这边"
    const auto is_foe = [](const Word& word) { return word.as("foe") && word.as("role") && !word.as("unsided"); };
    if (found == "ally_place" && !says_any(when, {"mate"}) && std::ranges::any_of(when, is_foe)) return "comes";
    if (!one_of(found, {"comes", "unseen", "returns", "jungler_seen", "recalls", "several_unseen", "cant"}))
        return found;
    // "对面下路 | 回来了"
    const bool is_back =
        found == "comes" && says_any(when, {"comes_back"}) && !says_any(when, {"self", "near", "missing"});
    if (is_back || is_in_lane(when)) return "returns";
    const bool is_hidden = says_any(when, {"missing", "not", "negation", "no", "nobody", "untold", "low", "time"});
    if (found == "unseen" && says_any(when, {"seen"}) && !is_hidden) return "jungler_seen";
    if (found != "jungler_seen") return found;
    if (is_laner_shown(when)) return "returns";
    const bool is_mate = std::ranges::any_of(when, [](const Word&word) { return word.as("mate") && word.as("role"); }),
               is_enemy = std::ranges::any_of(when, [](const Word&word) {
                   return word.as("foe") && means_any(word, {"champion", "role", "him"}) && !word.as("lane");
               });
    return is_mate && !is_enemy ? "ally_place" : found;
}

// "他没蓝了 | 我 | 残血": whoever is low
std::string_view kind_of_health(std::string_view found, Part when) {
    if (says_any(when, {"me_and"})) return "mates_health";
    // "Over half health"
    const auto is_healthy = [](const Word& word) {
        return std::ranges::find(word.plain, Meaning{"has_much", "mine"}) != word.plain.end();
    };
    if (found == "my_health" && !says_any(when, {"hurt"}) && std::ranges::any_of(when, is_healthy)) return "cant";
    const Word* owner = nullptr;
    for (Place low = when.begin(); low != when.end(); ++low) {
        // "辛德拉 | 血 | 少于一半"
        const bool is_bar = low->as("bar") && low + 1 != when.end() && low[1].as("short_of");
        const Meaning* health = low->as(is_bar ? "bar" : "hurt");
        if (!health || health->value != "血量") continue;
        const Word* each = last_in(clause_of(when, low).begin(), low);
        if (!each || owner) return found;
        owner = each;
    }
    if (!owner) return found;
    if (owner->as("self")) return "my_health";
    // "Heal when she's low" may be about a friend.
    if (owner->as("champion")) return owner->as("friend") ? "mates_health" : "his_health";
    return means_any(*owner, {"him", "opponent"}) && says_any(when, {"self"}) ? "his_health" : found;
}

// "Nobody | is dead", "没死"
std::string_view kind_of_life(std::string_view found, Part when) {
    if (!one_of(found, {"dies", "comes", "respawns", "we_ace", "they_ace", "more_alive", "fewer_alive"})) return found;
    const auto is_enemy = [](const Word& word) { return word.as("foe") && !word.as("unsided"); };
    if (says_any(when, {"last_alive"})) return std::ranges::any_of(when, is_enemy) ? "more_alive" : "fewer_alive";
    const Place nobody = first_of(when, {"nobody"});
    if (nobody != when.end() && says_any(clause_of({nobody, when.end()}, nobody), {"die"})) return "all_alive";
    // "Two of them are | at Baron"
    if (found == "more_alive" && says_any(when, {"objective"}) &&
        !says_any(when, {"alive", "die", "more", "less", "fewer", "advantage", "ahead", "behind"}))
        return "enemies_at";
    return one_of(found, {"dies", "comes"}) && says_any(when, {"alive", "lives", "not_dead"}) &&
                   !says_any(when, {"die"})
               ? "respawns"
               : found;
}

// "When | Lee | isn't 6"
const Word* owner_of_level(Part when) {
    const Place level = first_of(when, {"level", "small"});
    if (level == when.end()) return nullptr;
    Place begin = clause_of(when, level).begin();
    for (Place word = begin; word != level; ++word)
        if (word->as("then")) begin = word;  // "日女 | 的话 | 二级就上"
    return last_in(begin, level);
}

}

std::string_view agreeing_kind(std::string_view found, Part when) {
    if (one_of(found, {"my_health", "his_health"})) return kind_of_health(found, when);
    // "They | no longer | have mid tower": who is without it has lost it.
    const bool is_tower = one_of(found, {"our_tower", "their_tower", "tower"});
    // "他们中塔 | 还在"
    const auto stands = [](const Word& word, const Word& next) { return word.as("structure") && next.as("spawn"); };
    if (is_tower && std::ranges::adjacent_find(when, stands) != when.end()) return "cant";
    if (is_tower && says_any(when, {"not"}) && !says_any(when, {"take", "destroy", "taken", "fall"}))
        for (Place word = when.begin(); word != when.end(); ++word)
            if (means_any(*word, {"side", "we", "self"})) return *is_ours(when, word) ? "our_tower" : "their_tower";
    if (found == "has_spell" && std::ranges::any_of(when, is_flash)) return "cant";  // everybody has it, or will again
    if (found == "no_flash") {
        const Place flash = std::ranges::find_if(when, is_flash);
        if (flash == when.end() && says_any(when, {"die", "fall"})) return "dies";  // "对面中单没 | 阵亡"
        if (says_any(when, {"baron_buff"})) return "cant";
        return (flash != when.end() && is_own_flash(when, flash)) || has_flash(when) ? "cant" : found;
    }
    if (found == "cant" && says_any(when, {"healthy"}) && says_any(when, {"negation"})) return "my_health";
    if (found == "before_level" && says_any(when, {"not_before"})) found = "level";
    const Word* levelled = found == "level" ? owner_of_level(when) : nullptr;
    if (levelled && is_named(*levelled)) return "others_level";
    found = kind_of_lead(kind_of_life(found, when), when);
    return kind_of_ace(kind_of_sight(kind_of_monster(kind_of_kill(found, when), when), when), when);
}

void name_whom_it_meets(std::string_view kind, std::vector<Word>& when) {
    const auto forget = [&](const Word& word) {
        auto& meanings = when[static_cast<std::size_t>(&word - when.data())].meanings;
        std::erase_if(meanings,
                      [](const Meaning& each) { return std::ranges::find(people, each.group) != std::end(people); });
    };
    if (kind == "cant")
        for (Place word = Part(when).begin(); word != Part(when).end(); ++word)
            if (is_flash(*word) && is_own_flash(when, word))
                when[static_cast<std::size_t>(word - Part(when).begin())].meanings = {{"spell", "own"}};
    // "Our jungler | shows | bot": where he is
    if (one_of(kind, {"ally_place", "returns"}))
        for (Word& word : when)
            if (word.as("seen")) word.meanings = {{"fill", ""}};
    // "When | they're all | alive"
    if (kind == "all_alive")
        for (Word& word : when)
            if (means_any(word, {"all_of_them", "nobody"}) &&
                has_any(ascii_lower(word.text), {"they", "them", "their", "对面", "他们", "敌"}))
                word.meanings.push_back({"side", "enemy"});
    // "Before | I'm | 6" says nobody else's level.
    if (kind == "before_level") {
        const Word* owner = owner_of_level(when);
        for (const Word& word : when)
            if (&word != owner || owner->as("self")) forget(word);
    }
    // "He's out of mana and | I'm | low": his isn't mine.
    if (one_of(kind, {"my_health", "my_mana"}))
        for (Word& word : when) {
            const Place bar = Part(when).begin() + (&word - when.data());
            const Word* owner = means_any(word, {"bar", "hurt"}) ? last_in(clause_of(when, bar).begin(), bar) : nullptr;
            if (owner && owner->as("foe") && !owner->as("self")) word.meanings = {{"fill", ""}};
        }
    if (const auto [killer, victim] = kill_in(when); kind == "dies" && killer && victim && is_named(*victim))
        forget(*killer);
    // "My laner is missing but | the jungler | is visible", "their ADC is dead, | the support | lives"
    constexpr std::pair<std::string_view, std::string_view> states[] = {
        {"dies", "die"}, {"respawns", "alive"}, {"unseen", "missing"}};
    for (const auto& [of, wanted] : states) {
        if (kind != of) continue;
        for (std::size_t at = 0; at < when.size(); ++at) {
            if (!is_somebody(when[at]) && !when[at].as("everybody")) continue;
            const auto state =
                std::find_if(when.begin() + static_cast<std::ptrdiff_t>(at), when.end(), [](const Word& word) {
                    return means_any(word, {"alive", "die", "missing", "seen"}) ||
                           (word.as("lane") && !word.as("person"));
                });
            const bool is_other = state != when.end() && !state->as(wanted) &&
                                  std::ranges::any_of(when, [&](const Word& word) { return word.as(wanted); });
            if (!is_other) continue;
            forget(when[at]);
            when[at].plain.push_back({"in_other_state", ""});
            std::erase_if(when[at].meanings, [](const Meaning& each) { return each.group == "everybody"; });
        }
    }
}

void carry_on(std::vector<Word>& when) {
    const auto is_state = [](const Word& word) {
        return means_any(word, {"hurt", "low", "die", "alive", "missing", "seen", "spell", "level"}) &&
               !word.as("person");
    };
    const auto is_other = [](const Word& word) {
        return means_any(word, {"person", "side", "objective", "structure", "wave", "people", "foes", "friends"});
    };
    const Word* named = nullptr;
    for (std::size_t at = 0; at + 1 < when.size(); ++at) {
        // "女警六级了 | 我 | 又 | 残血"
        const bool is_himself = when[at].text == "我" && when[at + 1].text == "又";
        if (is_somebody(when[at]) || is_himself) named = &when[at];
        if (!when[at].as("and") || !named) continue;
        const auto next = when.begin() + static_cast<std::ptrdiff_t>(at) + 1;
        const auto state = std::find_if_not(next, when.end(), [](const Word& word) {
            return is_light(word) || means_any(word, {"has", "not", "negation"});
        });
        if (state == when.end() || !is_state(*state) ||
            std::any_of(next, std::find_if(next, when.end(), ends_clause), is_other))
            continue;
        Word subject = *named;
        when.insert(next, std::move(subject));
        named = &when[at + 1];
    }
}

}
