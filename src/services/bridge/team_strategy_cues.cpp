/*
 * Filters the cues of a plan down to those that fit the ten champions and can be spoken, then
 * makes sure that one strong ally's third completed item is told. accepted_cues checks each cue
 * for its moment, id, roles and text, and drops a failing one without an error.
 * reserve_core_items_cue works on such a list: it picks the ally, then marks a cue that is there
 * or appends one of its own. The functions share no state; all they need comes in as arguments,
 * and champions are matched through the lower-case tokens of the line-up.
 */
#include "services/bridge/team_strategy_cues.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/champion_identity.hpp"
#include "base/game/roles.hpp"

namespace tarnivel::bridge {

namespace {

// Bounds both the length of the accepted list and the number in a cue's id, so cue-5 is the last
// id that passes.
constexpr std::size_t most_cues = 5;
constexpr std::size_t longest_line = 110, longest_cjk_line = 48;

// A value that is missing or no whole number has no as_i64 and matches nothing.
bool is_one_of(const Json& value, std::initializer_list<std::int64_t> numbers) {
    const auto number = value.as_i64();
    return number && std::ranges::find(numbers, *number) != numbers.end();
}

// Any side other than "ally" selects the enemies here, but the check of the side below then
// refuses it. The champion is put in lower case first because the line-up holds lower-case tokens.
bool names_a_pick(const Json& cue, const LineupSignature& lineup) {
    const auto& side = cue["side"].as_text() == "ally" ? lineup.allies : lineup.enemies;
    return one_of(cue["side"], {"ally", "enemy"}) && is_match_role_label(text_of(cue["role"])) &&
           std::ranges::find(side, to_lower(text_of(cue["champion"]))) != side.end();
}

// A moment that isn't listed here is refused, and so is a listed one whose details are out of
// range. "fight_objective_soon" needs no details.
bool has_known_moment(const Json& cue, const LineupSignature& lineup) {
    const std::string_view when = text_of(cue["when"]);
    if (when == "game_stage") return one_of(cue["stage"], {"mid", "late"});
    if (when == "objective_soon") return one_of(cue["objective"], {"baron", "voidgrubs", "dragon", "herald"});
    if (when == "fight_objective_soon") return true;
    if (when == "ally_outer_turret_down" || when == "enemy_outer_turret_down")
        return one_of(cue["lane"], {"TOP", "MID", "BOT"});
    // Levels are told for allies only, while items may be told for both sides.
    if (when == "champion_level")
        return cue["side"].as_text() == "ally" && names_a_pick(cue, lineup) && is_one_of(cue["level"], {6, 11, 16});
    if (when == "champion_items") return names_a_pick(cue, lineup) && is_one_of(cue["count"], {1, 2, 3});
    return false;
}

// "cue-3" passes; "cue-0", "cue-6" and "3" don't.
bool has_valid_id(const Json& cue) {
    std::string_view id = text_of(cue["id"]);
    if (!id.starts_with("cue-")) return false;
    const auto number = parse_u64(id.substr(4));
    return number && *number >= 1 && *number <= most_cues;
}

// Digits, brackets and quotation marks come out wrong when they are spoken.
bool can_be_spoken(std::string_view line) {
    constexpr std::u32string_view unspeakable = U"0123456789()（）[]［］【】{}｛｝<>《》〈〉「」『』\"“”";
    // English needs the apostrophe, as in "don't", so these are refused only in a line with CJK
    // characters.
    constexpr std::u32string_view unspeakable_in_cjk = U"'‘’";
    const bool cjk = contains_cjk(line);
    const auto characters_of_line = characters(line);
    // The length is counted in characters, not in UTF-8 bytes, where one Chinese character takes
    // three. A single CJK character puts the whole line under the limit of 48: an English line of
    // 60 passes, the same line with one Chinese name in it fails.
    return !trim(line).empty() && characters_of_line.size() <= (cjk ? longest_cjk_line : longest_line) &&
           std::ranges::none_of(characters_of_line, [&](char32_t character) {
               return unspeakable.contains(character) || (cjk && unspeakable_in_cjk.contains(character));
           });
}

bool is_accepted(const Json& cue, const LineupSignature& lineup) {
    // "to" must be an array but may be empty; an empty one is treated as meant for every role.
    return has_known_moment(cue, lineup) && has_valid_id(cue) && cue["to"].is_array() &&
           std::ranges::all_of(cue["to"].items(), is_match_role_label, text_of) && can_be_spoken(text_of(cue["say"]));
}

bool is_ally_items_cue(const Json& cue, std::int64_t count) {
    return cue["when"].as_text() == "champion_items" && cue["side"].as_text() == "ally" &&
           cue["count"].as_i64() == count;
}

// Gives the first match, or null. The pointer goes into the vector, so it holds only until the
// vector grows.
const Json* ally_items_cue_for(const std::vector<Json>& cues, std::int64_t count, std::string_view role) {
    const auto found = std::ranges::find_if(cues, [&](const Json& cue) {
        const auto to = cue["to"].items();
        return is_ally_items_cue(cue, count) &&
               (to.empty() || std::ranges::any_of(to, [&](const Json& each) { return each.as_text() == role; }));
    });
    return found == cues.end() ? nullptr : &*found;
}

// True also means that the id is present and known to the catalog, so a caller may then
// dereference both.
bool is_ally(const LineupSignature& lineup, std::optional<std::int64_t> champion) {
    const auto key = champion ? champion_key_by_id(*champion) : std::nullopt;
    return key && std::ranges::any_of(lineup.allies, [&](const std::string& pick) { return ascii_equal(pick, *key); });
}

// Takes the first core entry that is an ally, so the order of the overview decides. An entry is
// either the name itself or an object, whose fields are tried from "key" to "hero" until one has
// text. Enemies and unknown names are passed over.
std::optional<std::int64_t> strongest_ally(const Json& overview, const LineupSignature& lineup) {
    for (const Json& entry : overview.at_pointer("/key_scores/core").items()) {
        auto name = entry.as_text();
        for (const char* field : {"key", "name_cn", "name", "hero"})
            if (!name) name = entry[field].as_text();
        const auto champion = champion_id_by_name(name.value_or(""));
        if (is_ally(lineup, champion)) return champion;
    }
    return {};
}

}

// The range covers the Chinese ideographs. Kana, Hangul and full-width punctuation lie outside it
// and don't count.
bool contains_cjk(std::string_view text) {
    return std::ranges::any_of(characters(text), [](char32_t c) { return c >= 0x3400 && c <= 0x9FFF; });
}

std::vector<Json> accepted_cues(const Json& cues, const LineupSignature& lineup) {
    std::vector<Json> accepted;
    for (const Json& cue : cues.items()) {
        if (accepted.size() == most_cues) break;
        const auto has_same_id = [&](const Json& other) { return other["id"] == cue["id"]; };
        // The first valid cue with an id wins: of cue-1, cue-1, cue-2 the first and the third are
        // kept. An invalid cue doesn't use up its id.
        if (!is_accepted(cue, lineup) || std::ranges::any_of(accepted, has_same_id)) continue;
        Json& kept = accepted.emplace_back(cue);
        // These two fields are set by reserve_core_items_cue alone, so values that came with the
        // plan must not get through.
        kept.erase("reservedCoreItems");
        kept.erase("sayEn");
    }
    return accepted;
}

void reserve_core_items_cue(std::vector<Json>& cues, const LineupSignature& lineup, std::string_view role,
                            const Json& overview) {
    const Json* two_items = ally_items_cue_for(cues, 2, role);
    const Json* three_items = ally_items_cue_for(cues, 3, role);
    const auto champion_of = [](const Json& cue) { return champion_id_by_name(text_of(cue["champion"])); };
    auto champion = two_items ? champion_of(*two_items) : std::nullopt;  // none: newer than this program
    // The ally of the two-item cue comes first, as its third item continues that story; then the
    // overview's strongest, and last the ally of a three-item cue.
    if (!champion) champion = strongest_ally(overview, lineup);
    if (!champion && three_items) champion = champion_of(*three_items);
    // Without a known ally the cues stay as they are. This check also makes the dereferences below
    // valid.
    if (!is_ally(lineup, champion)) return;

    const std::string_view key = *champion_key_by_id(*champion);
    // Any role's three-item cue for this champion will do, as "to" isn't compared here. Only the
    // first is marked, and no second one is added.
    for (Json& cue : cues)
        if (is_ally_items_cue(cue, 3) && ascii_equal(text_of(std::as_const(cue)["champion"]), key)) {
            cue.set("reservedCoreItems", true);
            return;
        }
    const auto name = [&](std::string_view locale) { return champion_localized_name(*champion, locale).value_or(key); };
    // The id lacks the "cue-" form, so it can't clash with an accepted one. The list may now hold
    // six cues. The new cue is built in full before the vector grows, so two_items is still valid
    // while its "to" is read; after this call it may not be.
    cues.push_back(Json::object({{"id", "core-three-items"},
                                 {"when", "champion_items"},
                                 {"side", "ally"},
                                 {"champion", key},
                                 {"count", 3},
                                 {"to", two_items ? (*two_items)["to"] : Json::array()},
                                 {"reservedCoreItems", true},
                                 {"say", fmt::format("{}三件套了。", name("zh-CN"))},
                                 {"sayEn", fmt::format("{} has three completed items.", name("en-US"))}}));
}

}
