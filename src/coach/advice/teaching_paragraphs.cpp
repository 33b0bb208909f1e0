/*
 * Decides which paragraphs of a lesson fit the present signal, and draws the opening card and the
 * best text for a level from them. paragraph_eligible() is the common gate: it applies one set of
 * rules on the loading screen and another during the game. The card and the level text then narrow
 * its answer further, because a paragraph may be eligible a level early or long after the level it
 * is about. Nothing is kept between calls.
 */
#include "coach/advice/teaching_paragraphs.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t highest_level = 18;
constexpr std::uint64_t laning_ends = 5;  // what is told from level 6 on holds for the rest of the lesson

// Starts with the bounds reversed, so the first level replaces both. Levels 3, 1, 2 give lowest 1
// and highest 3.
struct Levels {
    std::uint64_t lowest = UINT64_MAX, highest = 0;
};
// None unless there are some, and nothing else.
std::optional<Levels> levels_of(const Json& paragraph) {
    if (paragraph["levels"].empty()) return {};
    Levels levels;
    for (const Json& each : paragraph["levels"].items()) {
        const auto level = each.as_u64();
        if (!level) return {};
        levels = {std::min(levels.lowest, *level), std::max(levels.highest, *level)};
    }
    return levels;
}

bool is_level_paragraph(const Json& paragraph) { return paragraph["kind"].as_text() == "level"; }
bool is_loading(const Json& signal) { return signal["loading"].as_bool() == true; }

// A level outside 1 to 18 is treated as unknown, which rules out every paragraph during the game.
std::optional<std::uint64_t> level_in(const Json& signal) {
    const auto level = signal["level"].as_u64();
    return level && *level >= 1 && *level <= highest_level ? level : std::nullopt;
}

bool fits_loading_screen(const Json& paragraph) {
    // Even an empty set of requirements keeps a paragraph off the loading screen; it must be null.
    if (!paragraph["requires"].is_null()) return false;
    if (paragraph["kind"].as_text() == "overview" && one_of(paragraph["id"], {"voice-plan", lineup_paragraph_id}))
        return true;
    const auto levels = levels_of(paragraph);
    // The paragraph must begin with level 1: levels 1 to 3 fit, 2 to 3 don't. A missing minimum
    // counts as 0.
    return is_level_paragraph(paragraph) && paragraph["minimumLevel"].as_u64().value_or(0) < 2 && levels &&
           levels->lowest == 1 && levels->highest <= highest_level;
}

// What the lesson doesn't know how to ask can't be known to hold.
bool meets(const Json& signal, const Json::Member& requirement) {
    const std::string_view key = requirement.key;
    // Keystones are compared directly, while the single spell required is looked for in the list
    // of the opponent's spells.
    if (key == "selfKeystone" || key == "opponentKeystone") return signal[key] == requirement.value;
    const auto spells = signal["opponentSummonerSpells"].items();
    return key == "opponentSummonerSpell" && std::ranges::find(spells, requirement.value) != spells.end();
}

bool fits_level(const Json& paragraph, std::uint64_t level) {
    const auto levels = levels_of(paragraph);
    // Adding to the level, not subtracting from the lowest, avoids an unsigned wrap at 0.
    if (!levels || level + 1 < levels->lowest) return false;  // one level early, so that he hears it in time
    // Levels 3 to 4 are told from level 2 to 4, and levels 5 to 6 from level 4 on without an upper
    // end. With a numeric end time, that time takes the place of the upper level.
    return paragraph["validUntilGameTime"].is_number() || levels->highest > laning_ends || level <= levels->highest;
}

bool fits_moment(const Json& paragraph, const Json& signal) {
    const auto level = level_in(signal);
    // The line-up belongs to the loading screen alone, so it is refused here whatever the level.
    if (paragraph["id"].as_text() == lineup_paragraph_id || !level) return false;
    if (const auto until = paragraph["validUntilGameTime"].as_f64()) {
        const auto now = signal["gameTime"].as_f64();
        // The end time itself is already too late, and without a known game time a paragraph that
        // has an end is refused.
        if (!now || *now >= *until) return false;
    }
    return *level >= paragraph["minimumLevel"].as_u64().value_or(0) &&
           std::ranges::all_of(paragraph["requires"].members(),
                               [&](const Json::Member& each) { return meets(signal, each); }) &&
           (!is_level_paragraph(paragraph) || fits_level(paragraph, *level));
}

bool is_about(const Json& paragraph, std::uint64_t level) {
    return std::ranges::any_of(paragraph["levels"].items(), [&](const Json& each) { return each.as_u64() == level; });
}

bool level_paragraph_current(const Json& paragraph, const Json& paragraphs, const Json& signal) {
    const auto level = signal["level"].as_u64();
    if (!level || !is_level_paragraph(paragraph) || !paragraph_eligible(paragraph, paragraphs, signal)) return false;
    const auto levels = levels_of(paragraph);
    // Stricter than eligibility: a paragraph told one level early isn't current yet. At level 9,
    // one that ends with level 6 still counts, but one for levels 7 to 8 doesn't, although it is
    // eligible.
    return is_about(paragraph, *level) || (*level > laning_ends && levels && levels->highest == laning_ends + 1);
}

}

// A single paragraph with the key is enough to make this false, whatever the key holds. An empty
// list gives true.
bool queue_lacks_voice_text(const Json& paragraphs) {
    return std::ranges::none_of(paragraphs.items(), [](const Json& paragraph) {
        return paragraph["id"].as_text() != lineup_paragraph_id && paragraph.contains("voiceText");
    });
}

bool paragraph_eligible(const Json& paragraph, const Json& paragraphs, const Json& signal) {
    if (!is_loading(signal)) return fits_moment(paragraph, signal);
    // Without voice texts, only the line-up can be told on the loading screen.
    return (paragraph["id"].as_text() == lineup_paragraph_id || !queue_lacks_voice_text(paragraphs)) &&
           fits_loading_screen(paragraph);
}

Json opening_card_of(const Json& queue, const Json& signal) {
    Json card = Json::object();
    for (const char* key : {"cardId", "revision", "champion", "opponent", "role", "lane_judgment", "cooldown_claims"})
        card.set(key, queue[key]);
    const Json& paragraphs = queue["paragraphs"];
    Json& ids = card.set("eligibleParagraphIds", Json::array());
    for (const Json& paragraph : paragraphs.items())
        if (level_paragraph_current(paragraph, paragraphs, signal)) ids.push(paragraph["id"]);
    return card;
}

std::optional<std::string> best_level_text(const Json& queue, const Json& signal) {
    constexpr std::size_t longest = 300;
    const auto level = level_in(signal);
    if (is_loading(signal) || !level) return {};
    const Json& paragraphs = queue["paragraphs"];
    const Json* best = nullptr;
    std::pair<bool, std::uint64_t> best_rank;  // about this very level; from which level on
    for (const Json& paragraph : paragraphs.items()) {
        const auto levels = levels_of(paragraph);
        // Leaves out what is eligible a level early: a paragraph for level 3 is no answer at level
        // 2.
        if (!levels || *level < levels->lowest || !is_level_paragraph(paragraph) ||
            !paragraph_eligible(paragraph, paragraphs, signal))
            continue;
        const std::pair rank(is_about(paragraph, *level), levels->lowest);
        // Being about this very level outweighs everything else, then the higher first level wins.
        // At level 7, levels 6 to 7 beat level 6 alone. Of two equal ranks the later paragraph is
        // taken.
        if (best && rank < best_rank) continue;
        best = &paragraph;
        best_rank = rank;
    }
    const std::string_view text = best ? text_of((*best)["text"]) : std::string_view();
    // The choice is made before the text is looked at, so a blank best paragraph gives nothing and
    // no other takes its place.
    if (trim(text).empty()) return {};
    return std::string(first_characters(text, longest));
}

}
