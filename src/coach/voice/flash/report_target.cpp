/*
 * Decides which enemy role the subject of a report means. A SubjectReader eats the words from the
 * left, collects in roles_ each role they could stand for and notes whether enemies or allies were
 * named; target() then weighs these notes. The subject must be explained to its end, and just one
 * role must remain. resolve_flash_target reads freely, while resolve_marked_flash_target demands a
 * marker of the enemy first and reads with stricter rules.
 */
#include "coach/voice/flash/report_target.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "coach/voice/flash/report_text.hpp"

namespace tarnivel::coach {

namespace {

// The position is the role: the same index is used for the enemies' names and for
// known_match_roles, so the rows must keep that order.
const std::array<Words, team_size> role_words{
    Words{"上单", "上路", "上", "top", "top lane", "toplaner", "top laner", "toplane"},
    Words{"打野", "野", "jungle", "jungler", "jg", "jgl"},
    Words{"中单", "中路", "中", "mid", "middle", "mid lane", "middle lane", "midlane", "midlaner", "middle laner"},
    Words{"射手",      "下",           "marksman", "ad carry",   "bot carry", "bottom carry", "botlaner",
          "bot laner", "bottom laner", "botlane",  "bottomlane", "adc",       "ad",           "a d c",
          "a d",       "下路ad",       "下路",     "bot",        "bottom",    "bot lane",     "bottom lane"},
    Words{"下路的辅助", "下路辅助", "辅助", "辅", "supp", "support", "sup", "supporter"}};

const Words asian_markers{"对方", "对面", "敌方", "敌人", "敌军", "对手"};
const Words english_markers{"opposing", "the opposing", "opponent's", "the enemy", "enemy", "their", "opponent"};

// Compared with the key of the whole subject, hence written without spaces.
const Words bare_enemies{"enemy",
                         "theenemy",
                         "enemylaner",
                         "theenemylaner",
                         "theirlaner",
                         "their",
                         "opponentlaner",
                         "theopponent",
                         "theopponentlaner",
                         "laneenemy",
                         "opponent",
                         "laneopponent",
                         "opposinglaner",
                         "theopposinglaner",
                         "对面",
                         "对方",
                         "敌方",
                         "敌人",
                         "敌军",
                         "对面的",
                         "对方的",
                         "敌方的",
                         "对手",
                         "跟我对线的",
                         "和我对线的",
                         "对线对手",
                         "对线的对手",
                         "线上对手"};

const Words fillers{"刚刚",      "刚才", "已经", "现在",  "目前",  "那个", "这个",     "这边", "那边",  "的",
                    "也",        "又",   "刚",   "has",   "have",  "is",   "are",      "was",  "just",  "already",
                    "currently", "now",  "the",  "there", "laner", "lane", "champion", "team", "please"};
// The shorter list for guessed lines; a word such as "has" or "team" isn't skipped there.
const Words strict_fillers{"just", "already", "currently", "now", "the", "laner", "lane", "champion"};

// The words for each role, in the form in which names are compared
const std::array<NameKeys, team_size>& role_keys() {
    // Built once, at the first call, since the words don't change.
    static const auto keys = [] {
        std::array<NameKeys, team_size> all;
        for (std::size_t role = 0; role < team_size; ++role)
            for (const std::string_view word : role_words.at(role)) all.at(role).push_back(champion_name_key(word));
        return all;
    }();
    return keys;
}

bool match_any(std::string_view word_key, const NameKeys& names) {
    return std::ranges::any_of(names, [&](const std::string& name) { return names_match(word_key, name); });
}

// Reads the words from the left, each for what it is: a marker of the enemy, a name, a filler or a misheard name.
class SubjectReader {
public:
    SubjectReader(std::string_view subject, const SpokenNames& names, bool to_the_letter)
        : rest_(subject), names_(names), to_the_letter_(to_the_letter) {}

    FlashTarget target() {
        // The order of attempts matters: known words go first, and guessing at a misheard name
        // comes last, so that it doesn't swallow a marker or filler. Each attempt that succeeds
        // shortens the rest, which ends the loop.
        while (!(rest_ = trim(rest_)).empty()) {
            if (skip(asian_markers) || skip(english_markers)) {
                marker_seen_ = true;
                continue;
            }
            if (take_name() || skip(to_the_letter_ ? strict_fillers : fillers)) continue;
            const auto misheard = fuzzy_champion_prefix(rest_, names_);
            // One word that can't be read spoils the subject. After "enemy" it was surely about an
            // enemy, but which one stays open.
            if (!misheard) return {marker_seen_ ? FlashTarget::unclear_role : FlashTarget::not_enemy};
            // A misheard name that could be an ally's must not start an enemy's timer.
            if (misheard->may_be_ally) return {FlashTarget::unclear_role};
            roles_ |= misheard->enemies;
            enemy_named_ = true;
            rest_.remove_prefix(misheard->end);
        }
        // A champion who plays on both sides counts as the ally unless the enemy was mentioned:
        // "zed" alone is refused then, "enemy zed" isn't. A name that belongs to an ally alone
        // refuses the subject even with a marker.
        if (only_ally_named_ || (enemy_named_ && ally_named_ && !marker_seen_)) return {FlashTarget::not_enemy};
        // Repeating a role does no harm: "mid zed" is one role if Zed plays mid. If he is the
        // jungler there are two, and the answer is unclear. A marker alone leaves none.
        if (roles_.count() != 1) return {FlashTarget::unclear_role};
        for (std::size_t role = 0; role < team_size; ++role)
            if (roles_.test(role)) return {FlashTarget::one_role, known_match_roles.at(role)};
        return {};
    }

private:
    bool skip(Words words) {
        const auto* const word =
            std::ranges::find_if(words, [&](std::string_view each) { return starts_with_term(rest_, each); });
        if (word == words.end()) return false;
        rest_.remove_prefix(word->size());
        return true;
    }

    void measure(const NameKeys& names, std::size_t& longest) const {
        for (const std::string& name : names) {
            const auto end = match_name_prefix(rest_, name);
            // When reading to the letter, a prefix that merely resembles the name is passed over.
            if (end && *end > longest && (!to_the_letter_ || champion_name_key(rest_.substr(0, *end)) == name))
                longest = *end;
        }
    }

    // The longest of all names and words for roles; it may stand for several.
    bool take_name() {
        // The longest reading wins: "下路辅助" is the support, while "下路" and then "辅助" would set two
        // roles.
        std::size_t end = 0;
        for (std::size_t role = 0; role < team_size; ++role) {
            measure(role_keys().at(role), end);
            measure(names_.enemies.at(role), end);
        }
        measure(names_.allies, end);
        if (end == 0) return false;

        const std::string word = champion_name_key(rest_.substr(0, end));
        bool is_enemy = false;
        // The word found may fit several roles, so each is marked; a role word without a champion
        // sets a role but doesn't count as naming an enemy.
        for (std::size_t role = 0; role < team_size; ++role) {
            const bool is_champion = match_any(word, names_.enemies.at(role));
            if (is_champion || match_any(word, role_keys().at(role))) roles_.set(role);
            is_enemy |= is_champion;
        }
        enemy_named_ |= is_enemy;
        if (match_any(word, names_.allies)) {
            ally_named_ = true;
            only_ally_named_ |= !is_enemy;
        }
        rest_.remove_prefix(end);
        return true;
    }

    std::string_view rest_;
    // A reference, so the names must outlive the reader; both uses below read within one
    // expression.
    const SpokenNames& names_;
    const bool to_the_letter_;
    RoleFlags roles_;
    // only_ally_named_ stays set once a name was an ally's and no enemy's, whatever follows it.
    bool marker_seen_ = false, enemy_named_ = false, ally_named_ = false, only_ally_named_ = false;
};

}

FlashTarget resolve_flash_target(std::string_view subject, const SpokenNames& names) {
    // This comes before the reader, which would take the marker, find no role and answer
    // unclear_role.
    if (one_of(champion_name_key(subject), bare_enemies)) return {FlashTarget::unnamed_enemy};
    return SubjectReader(subject, names, false).target();
}

// Without a marker at the very start the answer is not_enemy. A bare "enemy" ends as unclear_role
// here, not as unnamed_enemy.
FlashTarget resolve_marked_flash_target(std::string_view subject, const SpokenNames& names) {
    const bool speaks_of_enemy = std::ranges::any_of(
        english_markers, [&](std::string_view marker) { return starts_with_term(subject, marker); });
    return speaks_of_enemy ? SubjectReader(subject, names, true).target() : FlashTarget();
}

}
