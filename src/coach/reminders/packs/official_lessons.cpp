/*
 * Turns published teaching cards into rules for the library. For an opening card,
 * build_opening_book feeds the paragraphs in order to OpeningLines, which remembers the level last
 * spoken of, so a paragraph's stage can depend on those before it. Situation cards come through
 * teaching_cards_to_rules and become branches with little change. Both ways end in checked_book,
 * and a lesson that fails there or earlier is left out. match_lessons joins both kinds, openings
 * first.
 */
#include "coach/reminders/packs/official_lessons.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/player_champion.hpp"
#include "coach/reminders/packs/teaching_rules.hpp"
#include "coach/reminders/rules/champion_books.hpp"
#include "coach/reminders/rules/reminder_books.hpp"
#include "coach/reminders/rules/rule_check.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t first_level = 1, last_level = 18;

// The digest covers the champion book as well as the text. A situation book's base text names just
// the role, so two groups for the same role and champion book get the same id, whatever rules they
// hold.
std::string book_id(std::string_view kind, std::string_view base_text, const Json& champion_book) {
    constexpr std::size_t digits = 24;
    return fmt::format("{}-{}", kind, book_identity_digest(base_text, champion_book).substr(0, digits));
}

std::string source_of(const Json& lines) {
    std::vector<std::string> sources;
    for (const Json& line : lines.items()) sources.emplace_back(text_of(line["sourceText"]));
    return join(sources, "\n\n");
}

// One bad line would keep every reminder of a match from being watched.
std::optional<Json> checked_book(Json book) {
    return validate_reminder_rules(std::as_const(book)["branches"]) ? std::optional(std::move(book)) : std::nullopt;
}

// The levels at which a paragraph is told
struct Stage {
    std::uint64_t from = first_level, to = last_level;
};

Json own_condition(std::string_view kind, std::string_view compare) {
    return Json::object({{"kind", kind}, {"team", "my"}, {"position", "self"}, {"compare", compare}});
}

// Gathers the branches of one book. The paragraphs must be added in the card's order, because
// level_ carries over from one to the next. It holds references to the id and the details, so both
// have to outlive it.
class OpeningLines {
public:
    OpeningLines(const std::string& id, std::string_view role, const Json& details)
        : id_(id), role_(role), details_(details) {}

    // False when the card can't be used.
    bool add(const Json& paragraph, std::size_t place) {
        constexpr std::size_t longest_voice = 66;
        // A paragraph that is only voice gives no line but still uses up its place: if the second
        // of three is such, the line ids end in -0 and -2, and the source sentences are 1 and 3.
        if (paragraph["voiceOnly"].as_bool() == true) return true;
        const std::string_view text = text_of(paragraph["text"]), voice = text_of(paragraph["voiceText"]);
        const bool is_voiced = !trim(voice).empty();
        // A voice of 66 characters passes, one of 67 makes the whole card unusable. A blank voice
        // is allowed and leaves the line as text.
        if (trim(text).empty() || !paragraph["id"].is_text() || (is_voiced && count_characters(voice) > longest_voice))
            return false;
        const auto stage = stage_of(paragraph);
        if (!stage) return false;
        lines.push(line(paragraph, place, *stage, is_voiced));
        return true;
    }

    Json lines = Json::array();

private:
    // A topic belongs to the level that the paragraph before it was about.
    std::optional<Stage> stage_of(const Json& paragraph) {
        const std::string_view kind = text_of(paragraph["kind"]);
        if (kind == "overview") return Stage{};
        // A topic after a paragraph for level 4 finds level_ at 3 and counts from 3 on; with
        // level_ at 1 or 2 it counts from 2.
        if (kind == "topic") return Stage{level_ < 3 ? 2 : level_, last_level};
        const auto levels = paragraph["levels"].items();
        if (kind != "level" || levels.empty()) return {};
        // Starts as an inverted range so that the first level replaces both ends. Levels 3 and 2
        // take it from {18, 1} through {3, 3} to {2, 3}.
        Stage stage{last_level, first_level};
        for (const Json& each : levels) {
            const auto level = each.as_u64();
            if (!level || *level < first_level || *level > last_level) return {};
            stage = {std::min(stage.from, *level), std::max(stage.to, *level)};
        }
        // One level below the stage. line() uses it for minimumLevel, so a card for level 4 can
        // already be chosen at level 3, as one that comes soon. For a stage from level 1, the 0 is
        // raised to 1.
        level_ = std::max(stage.from - 1, first_level);
        return stage;
    }

    Json line(const Json& paragraph, std::size_t place, Stage stage, bool is_voiced) const {
        constexpr std::uint64_t early = 6;
        constexpr std::size_t longest_text = 200;
        const Json& details = details_[text_of(paragraph["id"])];
        const auto until = paragraph["validUntilGameTime"].as_u64();
        // A stage of levels 2 to 3 without a time limit ends at level 4. One that reaches level 6
        // or beyond gets no end by level, nor does an overview or a topic.
        const bool ends_by_level = text_of(paragraph["kind"]) == "level" && !until && stage.to < early;
        const Json before_level = ends_by_level ? Json(stage.to + 1) : Json();

        Json conditions = Json::array({own_condition("reviewed_teaching", "gte")});
        if (until) conditions.push(own_condition("before_time", "lt")).set("value", *until);
        if (ends_by_level) {
            Json& level = conditions.push(own_condition("stat", "lt"));
            level.set("metric", "level");
            level.set("value", before_level);
        }
        const Json& text = paragraph["text"];
        // A voiced line takes its voice text as text; the others take the written one, cut after
        // 200 characters. The subtitle keeps the full text either way. turn_of in
        // teaching_cards.cpp reads _reviewedOpening to find the card's turn, so the member names
        // must agree.
        return Json::object(
            {{"id", fmt::format("{}-{}", id_, place)},
             {"text", is_voiced ? paragraph["voiceText"] : Json(first_characters(text_of(text), longest_text))},
             {"enabled", true},
             {"op", "and"},
             {"roles", Json::array({role_})},
             {"conditions", std::move(conditions)},
             {"cooldownSec", 0},
             {"maxPerGame", 1},
             {"speak", is_voiced},
             {"showText", true},
             {"sourceText", details["original"].is_text() ? details["original"] : text},
             {"teachingSubtitle", text},
             {"sourceSentence", place + 1},
             {"teachingOrigin", "builtin_opening"},
             {"teachingSources", paragraph["sources"]},
             {"teachingStage", paragraph["stage"]},
             {"teachingVoiceDeadline", details["speakBeforeLevel"].as_u64()},
             {"teachingMuteReason", is_voiced ? Json() : Json("原卡只提供字幕")},
             {"_reviewedOpening",
              Json::object(
                  {{"minimumLevel", std::max(level_, paragraph["minimumLevel"].as_u64().value_or(first_level))},
                   {"stageLevel", stage.from},
                   {"lastStageLevel", stage.to},
                   {"beforeLevel", before_level},
                   {"beforeTime", until},
                   {"requires", paragraph["requires"]},
                   {"speakBefore", paragraph["speakBefore"]}})}});
    }

    const std::string& id_;
    const std::string_view role_;
    const Json& details_;
    // One below the start of the last level paragraph, but at least 1. Overviews and topics leave
    // it unchanged.
    std::uint64_t level_ = first_level;
};

// Whom a card is for, where the book doesn't say
Json book_of_card(const Json& card) {
    Json book = Json::object();
    const auto names_champion = [&](const char* key) { return !champion_key_from_alias(text_of(card[key])).empty(); };
    // Without a known champion the opponent isn't looked at either, and the book stays empty.
    if (!names_champion("champion")) return book;
    book.set("ownChampion", card["champion"]);
    if (names_champion("opponent")) book.set("laneOpponent", card["opponent"]);
    return book;
}

}

std::optional<Json> build_opening_book(const Json& card, const Json& champion_book, const Json& details) {
    constexpr std::size_t most_paragraphs = 40;
    const auto card_id = card["cardId"].as_text();
    const auto paragraphs = card["paragraphs"].items();
    if (!card_id || paragraphs.empty() || paragraphs.size() > most_paragraphs) return {};
    const std::string_view role = normalize_role(text_of(card["role"])).value_or("MID");
    Json book = is_valid_champion_book_condition(champion_book) ? champion_book : book_of_card(card);
    const std::string id = book_id("opening-book", *card_id, book);

    OpeningLines opening(id, role, details);
    for (std::size_t place = 0; place < paragraphs.size(); ++place)
        if (!opening.add(paragraphs[place], place)) return {};
    // Reached when the paragraphs were all voice only: add accepted them but made no lines.
    if (opening.lines.empty()) return {};
    // Read before the lines are moved into the book.
    std::string source = source_of(opening.lines);
    return checked_book(Json::object({{"id", id},
                                      {"name", card["title"].is_text() ? card["title"] : Json("开局对线教学")},
                                      {"enabled", true},
                                      {"roles", Json::array({role})},
                                      {"teachingOrigin", "builtin_opening"},
                                      {"teachingCardSource", std::move(source)},
                                      {"championBook", std::move(book)},
                                      {"branches", std::move(opening.lines)}}));
}

std::optional<Json> build_situation_book(const Json& champion_book, Json rules) {
    // A copy, since the rules are changed and moved below. It comes from the first rule, and the
    // others must list exactly this one role too.
    const Json role = std::as_const(rules)[0]["roles"][0];
    const bool is_for_one = one_of(role, {"JUNGLE", "MID"}) &&
                            std::ranges::all_of(std::as_const(rules).items(),
                                                [&](const Json& rule) { return rule["roles"] == Json::array({role}); });
    if (!is_for_one || !is_valid_champion_book_condition(champion_book)) return {};
    std::uint64_t sentence = 0;
    for (Json& rule : rules.items()) {
        if (!std::as_const(rule)["sourceText"].is_text()) rule.set("sourceText", Json(std::as_const(rule)["text"]));
        rule.set("sourceSentence", ++sentence);
    }
    const std::string_view base_text = text_of(role) == "MID" ? "mid-situations" : "jungle-situations";
    std::string source = source_of(rules);
    return checked_book(Json::object({{"id", book_id("situation-book", base_text, champion_book)},
                                      {"name", "局内情况教学"},
                                      {"enabled", true},
                                      {"roles", Json::array({role})},
                                      {"teachingOrigin", "builtin_situation"},
                                      {"teachingCardSource", std::move(source)},
                                      {"championBook", champion_book},
                                      {"branches", std::move(rules)}}));
}

std::vector<Json> opening_lessons(const Json& book) {
    std::vector<Json> lessons;
    const auto add = [&](const Json& each) {
        auto lesson = build_opening_book(each["teachingQueue"], each["championBook"], each["bookOpeningDetails"]);
        if (!lesson) return;
        if (each["bookTitle"].is_text()) lesson->set("name", each["bookTitle"]);
        lessons.push_back(std::move(*lesson));
    };
    // The book's own card goes first: match_lessons takes the champion book of the first lesson
    // for loose situation cards.
    add(book);
    for (const Json& fallback : book["bookOpeningFallbacks"].items()) add(fallback);
    return lessons;
}

std::vector<Json> situation_lessons(const Json& groups) {
    std::vector<Json> lessons;
    for (const Json& group : groups.items())
        if (auto rules = teaching_cards_to_rules(group["rules"]))
            if (auto lesson = build_situation_book(group["championBook"], std::move(*rules)))
                lessons.push_back(std::move(*lesson));
    return lessons;
}

std::vector<Json> match_lessons(const Json& teaching_queue, const Json& response) {
    Json book = response;
    book.set("teachingQueue", teaching_queue);
    std::vector<Json> lessons = opening_lessons(book);
    // Without an opening lesson the situations are left out too, and front() below can rely on
    // there being one.
    if (lessons.empty()) return lessons;
    // Groups bring their own champion books and take precedence: where the member exists, even
    // with no groups in it, situationReminders isn't looked at.
    if (const Json* groups = response.find("bookSituationGroups")) {
        std::ranges::move(situation_lessons(*groups), std::back_inserter(lessons));
    } else if (const Json* cards = response.find("situationReminders")) {
        const Json group = Json::object({{"championBook", lessons.front()["championBook"]}, {"rules", *cards}});
        std::ranges::move(situation_lessons(Json::array({group})), std::back_inserter(lessons));
    }
    return lessons;
}

}
