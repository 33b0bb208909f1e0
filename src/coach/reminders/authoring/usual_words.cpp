/*
 * Says in a few everyday words when a reminder will come, with texts looked up by locale.
 * UsualWords::all picks the conditions worth saying, words_of puts each into words, and text_for
 * finds the pattern by keys that go from exact to general. Only the gaps that a pattern has are
 * filled, with a player, a thing or a place. If one of them can't be named, there are no words for
 * that condition, and mostly none for the moment. words_of_likely_event stands apart and rewords a
 * phrase about a named champion.
 */
#include "coach/reminders/authoring/usual_words.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/text.hpp"
#include "base/game/champion_identity.hpp"
#include "base/game/condition_kinds.hpp"
#include "base/game/sentences/moments.hpp"
#include "base/game/sentences/reminder_answer.hpp"
#include "base/game/summoner_spells.hpp"
#include "coach/reminders/phrases/phrase_words.hpp"
#include "coach/reminders/rules/item_catalogue.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t is_back = 300, is_soon_back = 120;  // seconds after an inhibitor or a dragon fell, or a Flash

bool is_any(const Json& field) { return text_of(field) == "any"; }
bool is_below(const Json& condition) { return one_of(condition["compare"], {"lt", "lte"}); }

// "0/3", "before minute 10", "against Teemo": under which circumstances something else happens
bool is_circumstance(const Json& condition) {
    // A stat counts only when it is to stay below a value: having fewer than three kills is a
    // state, while reaching three is something that happens.
    const ConditionKind kind = condition_kind(condition);
    return one_of(kind, {ConditionKind::roster, ConditionKind::opening_once, ConditionKind::at_time,
                         ConditionKind::before_time, ConditionKind::interval}) ||
           (kind == ConditionKind::stat && is_below(condition) && one_of(condition["metric"], {"kills", "deaths"}));
}

// Borrows the moment and the locale and copies neither, so it must not outlive the call that made
// it.
class UsualWords {
public:
    UsualWords(const UsualMoment& moment, std::string_view locale) : moment_(moment), locale_(locale) {}

    // When something happens, the circumstances around it are left out: a dragon kill before
    // minute 10 is told as the dragon kill alone. If there are only circumstances, they are said
    // themselves. In an either-or no condition is left out, since each can be the one that sets it
    // off.
    std::optional<std::string> all() const {
        const auto conditions = moment_.conditions.items();
        const bool are_all_circumstances = std::ranges::all_of(conditions, is_circumstance);
        std::vector<std::string> said;
        for (const Json& condition : conditions) {
            const bool is_beside = !moment_.is_either && is_circumstance(condition);
            if (is_beside && !are_all_circumstances) continue;
            auto words = words_of(condition);
            // A missing text for the thing that happens makes the whole answer empty. Among mere
            // circumstances the nameless one is skipped and the rest still told.
            if (!words && !is_beside) return {};
            if (words && std::ranges::find(said, *words) == said.end()) said.push_back(*std::move(words));
        }
        // Alternatives can be told only if they all come to the same words; joined, they would
        // read as if all had to hold.
        if (said.empty() || (moment_.is_either && said.size() > 1)) return {};
        return join(said, native_text(locale_, "usual.joint"));
    }

private:
    std::optional<std::string> words_of(const Json& condition) const {
        // In an either-or a point in time goes through the table like the other kinds, so that its
        // words can match theirs.
        if (condition_kind(condition) == ConditionKind::at_time && !moment_.is_either)
            return at_time(condition["value"].as_f64().value_or(0));
        const auto text = text_for(condition);
        if (!text) return {};
        // A gap that the pattern doesn't have gives an empty string, not a failure. So an unknown
        // player matters only where the pattern speaks of one.
        const auto filled = [&](std::string_view place, const auto& value) {
            return text->contains(place) ? value() : std::optional<std::string>("");
        };
        const auto who = filled("{who}", [&] { return player_of(condition); });
        const auto thing = filled("{thing}", [&] { return thing_of(condition); });
        const auto where = filled("{where}", [&] { return place_of(condition); });
        if (!who || !thing || !where) return {};
        // The number goes in without its sign: a lead of -1500 is written 1500. A name that is
        // itself "{champion}" stays as it is, because inserted text isn't searched for gaps again.
        const std::string said = fmt::format(fmt::runtime(*text), fmt::arg("who", *who), fmt::arg("thing", *thing),
                                             fmt::arg("where", *where), fmt::arg("n", std::abs(number_of(condition))));
        return sentences::capitalized(said);
    }

    // By its kind, what of it makes a difference, whose it is and how many there are: the nearest text that is there
    std::optional<std::string_view> text_for(const Json& condition) const {
        // The mark for "below" comes before the detail, as in "usual.stat.below.kills".
        std::vector<std::string> kinds{
            fmt::format("usual.{}{}", text_of(condition["kind"]), is_below(condition) ? ".below" : "")};
        if (const std::string_view what = what_of(condition); !what.empty())
            kinds.insert(kinds.begin(), fmt::format("{}.{}", kinds[0], what));
        // The first key with a text wins. For the player's own first kill the tries are
        // "usual.stat.kills.own.one", "usual.stat.kills.own", "usual.stat.kills.one" and
        // "usual.stat.kills", then the same four endings on "usual.stat". Giving up the owner is
        // thus tried before giving up what it is about.
        for (const std::string& kind : kinds)
            for (const std::string& whose : {whose_is(condition), std::string()})
                for (const std::string_view detail : details_of(condition))
                    if (const auto text = find_native_text(locale_, fmt::format("{}{}{}", kind, whose, detail)))
                        return text;
        return {};
    }

    // The part of a condition that picks a pattern of its own, or empty. The view may point into
    // the condition's own text, so it is valid only as long as that is.
    static std::string_view what_of(const Json& condition) {
        // When nobody in particular is meant, it is about how many come back, and number_of then
        // reads "count" in place of "value".
        if (condition_kind(condition) == ConditionKind::respawn_within)
            return is_any(condition["position"]) && !condition.contains("championKey") ? "count" : "";
        if (condition_kind(condition) == ConditionKind::enemy_jungler_reach && text_of(condition["target"]) != "self")
            return "objective";
        // The order decides where a condition has several of these: an event goes before a metric,
        // and the side comes last.
        for (const char* field : {"event", "phase", "result", "call", "state", "metric", "mode", "area", "side"})
            if (const auto what = condition[field].as_text()) return *what;
        // Here the name of the field is the key, not its value: there is one pattern for all
        // spells, and thing_of puts in which one.
        for (const char* trait : {"summoner", "tag", "damage"})
            if (condition.contains(trait)) return trait;
        return "";
    }

    // The ending of the key that tells whose it is; empty where that makes no difference.
    std::string whose_is(const Json& condition) const {
        const bool is_own = text_of(condition["position"]) == "self" && text_of(condition["team"]) == "my";
        const ConditionKind kind = condition_kind(condition);
        // An event belongs to the side that did it. It is the player's own only if the condition
        // also asks for him as the one who acted.
        if (kind == ConditionKind::event) {
            if (moment_.delay >= is_back) return "";  // who took the last one is old news
            const std::string_view side = text_of(condition["byTeam"]);
            return is_own && condition["actorFilter"].as_bool() == true ? ".own"
                   : side.empty()                                       ? ""
                                                                        : fmt::format(".{}", side);
        }
        // A comparison has no single owner, so the first entry of "my" decides: the whole team,
        // nobody in particular, or one mate.
        if (kind == ConditionKind::team_diff) {
            const std::string_view whose = text_of(condition["my"][0]["position"]);
            return whose == "team" ? ".team" : whose.empty() || whose == "any" ? "" : ".mate";
        }
        // A building is nobody's own, even if the fields would say so; it goes by its team.
        const bool is_player = kind != ConditionKind::structure_state;
        return is_own && is_player ? ".own" : fmt::format(".{}", text_of(condition["team"]));
    }

    // The order is the order of search, from the most telling detail to none. The empty one at the
    // end lets a pattern without details be found.
    std::vector<std::string_view> details_of(const Json& condition) const {
        std::vector<std::string_view> details;
        if (moment_.is_either) details.push_back(".any");
        if (condition_kind(condition) == ConditionKind::flash_down && moment_.delay > 0)
            details.push_back(".back");  // "he flashed 30 seconds ago"
        else if (moment_.delay >= is_soon_back && comes_back(condition))
            details.push_back(moment_.delay >= is_back ? ".back" : ".soon");
        // The sign doesn't matter, so a difference of -1 is one as well.
        const bool is_one = std::abs(number_of(condition)) == 1;
        constexpr std::int64_t minute = 60;  // who wants to know it later than that counts the seconds
        // A spawn in 30 seconds gets ".seconds", one in 60 or 90 does not.
        if (condition_kind(condition) == ConditionKind::objective_spawn && !is_one && number_of(condition) < minute)
            details.push_back(".seconds");
        if (is_one && is_any(condition["lane"]) && is_any(condition["tier"])) details.push_back(".some");
        // A condition without a number gives 0 as well and gets this detail; a kind that has no
        // such text just passes on to the next.
        if (number_of(condition) == 0) details.push_back(".even");
        details.push_back(is_one ? ".one" : ".several");
        details.push_back("");
        return details;
    }

    // Whether what fell or was used is there again after so long; of the Herald only his Eye has to be thought of.
    bool comes_back(const Json& condition) const {
        // Asked only from 120 seconds on. A Herald killed 200 seconds ago still counts, after 300
        // no longer, while dragon and Baron count at any delay. Of the buildings only inhibitors
        // and the nexus tier do; a fallen outer turret stays down.
        switch (condition_kind(condition)) {
            case ConditionKind::structure_state:
                return text_of(condition["metric"]) == "inhib_open" || text_of(condition["tier"]) == "nexus";
            case ConditionKind::event:
                return one_of(condition["event"], {"DragonKill", "BaronKill"}) ||
                       (text_of(condition["event"]) == "HeraldKill" && moment_.delay < is_back);
            default:
                return true;
        }
    }

    // Rounded to a whole number, halves away from zero: 2.5 becomes 3 and -2.5 becomes -3. A
    // missing number is 0.
    static std::int64_t number_of(const Json& condition) {
        const bool is_count =
            condition_kind(condition) == ConditionKind::respawn_within && what_of(condition) == "count";
        return std::llround(condition[is_count ? "count" : "value"].as_f64().value_or(0));
    }

    // Conditions about a role stand beside one that names the champion whom it is about.
    std::optional<std::string> player_of(const Json& condition) const {
        const auto conditions = moment_.conditions.items();
        const auto champion = std::ranges::find_if(conditions, [](const Json& each) {
            return condition_kind(each) == ConditionKind::roster && each.contains("championKey") &&
                   text_of(each["team"]) != "my";  // of his own team that is mostly he himself
        });
        // The champion in the condition itself goes first, then the one from the line-up, and only
        // without either is the player named by his role.
        const Json& named = condition.contains("championKey") || champion == conditions.end() ? condition : *champion;
        if (const auto key = named["championKey"].as_text()) return everyday_champion_name(*key, locale_);
        constexpr PhraseWord roles[] = {{"TOP", "top"},           {"JUNGLE", "jungler"},       {"MID", "mid"},
                                        {"ADC", "adc"},           {"SUPPORT", "support"},      {"self", "opponent"},
                                        {"opponent", "opponent"}, {"enemy_jungler", "jungler"}};
        const ConditionKind kind = condition_kind(condition);
        // Each kind keeps the role elsewhere. The unseen jungler has none in its fields, so it is
        // fixed here.
        const std::string_view position = kind == ConditionKind::enemy_jungler_unseen ? "JUNGLE"
                                          : kind == ConditionKind::duel_odds          ? text_of(condition["target"])
                                          : kind == ConditionKind::team_diff ? text_of(condition["my"][0]["position"])
                                                                             : text_of(condition["position"]);
        // Whoever it will be; of a line-up nobody is meant alone.
        if (position == "any") return kind == ConditionKind::roster ? std::nullopt : std::optional("{champion}");
        const auto role = meaning_of(roles, position);
        // The two ally kinds are about his own team by their nature, so they count even without a
        // team field.
        const bool is_ally = text_of(condition["team"]) == "my" ||
                             one_of(kind, {ConditionKind::ally_area, ConditionKind::ally_lane_state});
        // The opponent has a text without a side. The others join side and role, as in
        // "word.player.enemy_mid". A role that the table doesn't know leaves the end of the key
        // empty.
        const auto name = find_native_text(
            locale_, role == "opponent" && !is_ally
                         ? "word.player.opponent"
                         : fmt::format("word.player.{}_{}", is_ally ? "ally" : "enemy", role.value_or("")));
        return name ? std::optional(std::string(*name)) : std::nullopt;
    }

    // The item, the monster, the building or the spell
    std::optional<std::string> thing_of(const Json& condition) const {
        const auto named = [](std::optional<std::string_view> name) {
            return name ? std::optional(std::string(*name)) : std::nullopt;
        };
        // Events are named after the kill, the texts after the monster, so one is turned into the
        // other.
        constexpr PhraseWord killed[] = {
            {"DragonKill", "dragon"}, {"BaronKill", "baron"}, {"HeraldKill", "herald"}, {"HordeKill", "voidgrubs"}};
        switch (condition_kind(condition)) {
            case ConditionKind::structure_state:
                return structure_of(condition);
            case ConditionKind::roster:
                return named(summoner_spell_label(text_of(condition["summoner"]), locale_ == "en-US"));
            case ConditionKind::item:
                // A category goes before a single item, whose id isn't looked at then.
                if (const auto category = condition["category"].as_text())
                    return named(find_native_text(locale_, fmt::format("usual.thing.{}", *category)));
                return named(item_display_name(condition["itemId"].as_u64().value_or(0), locale_ == "en-US"));
            default: {
                // For all other kinds: the monster of a kill, else the target, else the objective.
                const std::string_view objective =
                    meaning_of(killed, text_of(condition["event"]))
                        .value_or(text_of(condition[condition.contains("target") ? "target" : "objective"]));
                // The everyday name is preferred, the general one is the fallback; without both
                // the condition gets no words if its pattern asks for a thing.
                const auto usual = find_native_text(locale_, fmt::format("usual.thing.{}", objective));
                return named(usual ? usual : find_native_text(locale_, fmt::format("word.objective.{}", objective)));
            }
        }
    }

    std::optional<std::string> structure_of(const Json& condition) const {
        // An open inhibitor is named as one, whatever tier the condition gives.
        const std::string_view tier =
            text_of(condition["metric"]) == "inhib_open" ? "inhib" : text_of(condition["tier"]);
        const auto usual = find_native_text(locale_, fmt::format("usual.thing.{}_turret", tier));
        const auto name = usual ? usual : find_native_text(locale_, fmt::format("word.structure.{}", tier));
        const auto lane = find_native_text(locale_, fmt::format("word.structure_lane.{}", text_of(condition["lane"])));
        // Without a text for the lane the building is named alone; without a name for the building
        // there is nothing to say.
        if (!name || !lane) return name ? std::optional(std::string(*name)) : std::nullopt;
        return native_text(locale_, "word.structure_of_lane", fmt::arg("lane", *lane), fmt::arg("structure", *name));
    }

    // The half of the map, or the lane of a wave: his own is just "the wave"
    std::optional<std::string> place_of(const Json& condition) const {
        // A lane, once given, decides alone: if it has no text, the area isn't tried in its place.
        const auto lane = condition["lane"].as_text();
        const auto place = lane ? find_native_text(locale_, fmt::format("usual.wave.{}", *lane))
                                : find_native_text(locale_, fmt::format("word.area.{}", text_of(condition["area"])));
        return place ? std::optional(std::string(*place)) : std::nullopt;
    }

    std::string at_time(double seconds) const {
        constexpr std::int64_t minute = 60;
        // Rounded first, so that 839.6 seconds is 840 and reads as minute 14, not as 13 minutes
        // and 59 seconds.
        const auto whole = static_cast<std::int64_t>(std::round(seconds));
        // A time with a text of its own, kept under its seconds, goes before the general wording.
        // Otherwise 840 becomes minute 14, and 210 becomes 3 minutes and 30 seconds.
        if (const auto known = find_native_text(locale_, fmt::format("usual.at_time.{}", whole)))
            return std::string(*known);
        return native_text(locale_, whole % minute == 0 ? "usual.minute" : "usual.time",
                           fmt::arg("minutes", whole / minute), fmt::arg("seconds", whole % minute));
    }

    const UsualMoment& moment_;
    const std::string_view locale_;
};

}

std::optional<std::string> usual_words(const UsualMoment& moment, std::string_view locale) {
    return UsualWords(moment, locale).all();
}

// Understands two events, going home and reaching a level, and gives nothing for another one or
// for a phrase without a quoted name.
std::optional<std::string> words_of_likely_event(std::string_view phrase, std::string_view locale) {
    const std::size_t name = phrase.find("「");
    const auto named = name == phrase.npos ? std::nullopt : unquote(phrase.substr(name));
    if (!named) return {};
    const std::string who = everyday_champion_name(named->first, locale);
    const std::string_view event_or_others = named->second;
    // Of several events joined by "either" only the first is told. Without that word the search
    // finds nothing and the whole rest is the event.
    std::string_view event = event_or_others.substr(0, event_or_others.find(sentences::either));
    if (event == "回家了") return native_text(locale, "usual.may_have_recalled", fmt::arg("who", who));
    if (!take_start(event, "等级达到")) return {};
    // take_start has cut the opening words off, so "等级达到6" leaves "6", which goes into the text as
    // it stands.
    return native_text(locale, "usual.may_be_level", fmt::arg("who", who), fmt::arg("n", event));
}

}
