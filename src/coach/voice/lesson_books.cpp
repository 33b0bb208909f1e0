/*
 * Answers the two questions of the lessons page by joining the reminders of the player's library
 * with the lessons that the backend publishes. Each request first takes the current library, then
 * the published books if they are wanted, and turns both into JSON of one shape: whole cards for
 * the catalog, single lines for the preview. A failed fetch mostly doesn't fail the request: the
 * published part counts as empty and flags in the answer tell of it. What the player has switched
 * off is marked in the catalog but left out of the preview.
 */
#include "coach/voice/lesson_books.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/player_champion.hpp"
#include "coach/context/runtime_features.hpp"
#include "coach/reminders/library/champion_lessons.hpp"
#include "coach/reminders/library/library_queries.hpp"
#include "coach/reminders/library/stored_library.hpp"
#include "coach/reminders/packs/official_lessons.hpp"
#include "coach/reminders/rules/reminder_books.hpp"
#include "coach/reminders/rules/rule_branches.hpp"
#include "services/backend/service.hpp"
#include "services/settings/client_locale.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::coach {

namespace {

// The first two are ways for the fetch to fail. The preview ends on `other_user` only and carries
// on without the published lessons on any other. `general` is a book that can be asked for in
// place of a champion.
constexpr const char *no_books = "teaching_books_unavailable", *other_user = "reminders_changed",
                     *bad_request = "invalid_teaching_book", *general = "general";

struct MatchUp {
    std::string champion, opponent;
};

// The program's own lessons, all of them or those for a match-up; an empty object when nobody is signed in.
Result<Json> fetch_teaching_books(const VoiceCall& call, backend::Service& backend, const MatchUp* match_up = nullptr) {
    const settings::Settings& settings = call.context.settings;
    const auto token = settings::runtime_auth_token(settings);
    // Signed out counts as success with nothing published, so the answer carries no
    // `catalogUnavailable`.
    if (!token) return Json::object();
    const bool has_openings = role_feature_enabled(settings, MatchRole::mid, "openingMainline");
    backend::Question question{.endpoint = backend::endpoint::lesson_books,
                               .query = {{"locale", std::string(settings::client_locale_from_settings(settings))},
                                         {"opening", has_openings ? "true" : "false"}},
                               .limit = 6s,
                               .addresses = backend::Addresses::of_session,
                               .insists = true,
                               .judge = [](const backend::Attempt& attempt) -> std::optional<Result<Json>> {
                                   // Status 0 and 404 get no verdict here; any other status
                                   // settles the question with what its JSON gives.
                                   constexpr int not_found = 404;
                                   if (attempt.status == 0 || attempt.status == not_found) return {};
                                   return attempt.json();
                               }};
    // Without a match-up the question names no champions and so asks for all books.
    if (match_up) {
        question.query.emplace_back("champion", match_up->champion);
        question.query.emplace_back("opponent", match_up->opponent);
    }
    auto books = backend.ask(call.scope, std::move(question));
    // Only `not_offered` keeps its own cause, because callers report it separately; all other
    // failures become one.
    if (!books)
        return fail(books.error().cause() == backend::not_offered ? std::string(backend::not_offered) : no_books);
    // The token is read again after the wait: if another user has signed in or the player has
    // signed out meanwhile, the books were fetched for someone else and are dropped.
    if (settings::runtime_auth_token(settings) != token) return fail(other_user);
    return books;
}

bool is_not_offered(const Result<Json>& books) { return !books && books.error().cause() == backend::not_offered; }

// Every reminder of the player's library, as it counts
Json rules_of_library(const ReminderLibrary& library) {
    Json rules = Json::array();
    walk_library_rules(library, [&](const Json& rule, const Deck* deck) {
        Json& copy = rules.push(rule);
        // Both fields are set on the copy inside the array, so the library itself stays as it was.
        // A rule outside any deck gets a null `deckId`, and `enabled` is overwritten with what
        // `book_rule_enabled` makes of library, deck and rule together.
        copy.set("deckId", deck ? Json(deck->id) : Json());
        copy.set("enabled", book_rule_enabled(library, deck, rule));
    });
    return rules;
}

bool is_switched_off(const ReminderLibrary& library, const Json& lesson) {
    return std::ranges::find(library.disabled_builtin_teaching_cards, text_of(lesson["id"])) !=
           library.disabled_builtin_teaching_cards.end();
}

Result<Json> catalog(const VoiceCall& call, backend::Service& backend) {
    const SharedLibrary library = TRY(current_reminder_library(call.context));
    const auto books = fetch_teaching_books(call, backend);
    const Json none = Json::object();
    // After a failed fetch this refers to an empty object, so the code below can read its fields
    // without asking again whether there are books.
    const Json& published = books ? *books : none;

    Json cards = rules_of_library(*library);
    const auto add = [&](std::vector<Json> lessons) {
        for (Json& lesson : lessons) {
            // A lesson that is switched off stays among the cards, with `enabled` false;
            // `lines_of_lessons` skips such lessons altogether.
            if (is_switched_off(*library, lesson)) lesson.set("enabled", false);
            cards.push(std::move(lesson));
        }
    };
    // Here `openings` is a list of books, each turned into lessons by itself. The answer for one
    // match-up is handed to `opening_lessons` whole instead.
    for (const Json& book : published["openings"].items()) add(opening_lessons(book));
    add(situation_lessons(published["situations"]));
    Json catalog = Json::object({{"cards", std::move(cards)},
                                 {"opponentClasses", published["opponentClasses"]},
                                 {"catalogUnavailable", !books},
                                 {"multiEnabled", settings::reminder_multi_enabled(call.context.settings)}});
    // Comes on top of `catalogUnavailable`, which is true here as well, since not being offered is
    // also a failed fetch.
    if (is_not_offered(books)) catalog.set("catalogNotOffered", true);
    return catalog;
}

// The lines of all lessons that could be told, each as a rule of its own
Json lines_of_lessons(const ReminderLibrary& library, const Json& published, bool with_library) {
    // A lesson with three branches gives up to three lines; a branch that `expand_book_branch`
    // returns nothing for is left out.
    Json lines = Json::array();
    const auto add = [&](const std::vector<Json>& lessons) {
        for (const Json& lesson : lessons) {
            if (is_switched_off(library, lesson)) continue;
            for (const Json& branch : lesson["branches"].items())
                if (auto line = expand_book_branch(lesson, branch)) lines.push(std::move(*line));
        }
    };
    add(opening_lessons(published));
    add(situation_lessons(published["bookSituationGroups"]));
    // From the library only rules with a `championBook` field take part, and those only when the
    // caller asks for them.
    if (!with_library) return lines;
    const Json own = rules_of_library(library);
    for (const Json& rule : own.items())
        if (rule.contains("championBook"))
            for (Json& line : expand_rule_branches(rule)) lines.push(std::move(line));
    return lines;
}

Result<Json> preview(const VoiceCall& call, backend::Service& backend) {
    const Json& request = call.payload;
    const std::string_view book = text_of(request["bookId"]), given_role = trim(text_of(request["role"]));
    // "general" is taken as it stands, while any other name must be found by its alias. An empty
    // key means that it wasn't found, and the request is refused below.
    const MatchUp match_up{book == general ? general : champion_key_from_alias(book),
                           champion_key_from_alias(text_of(request["opponent"]))};
    // A blank role is allowed and leaves the role open. One that is given but not known is
    // refused, as is a champion set against itself.
    const auto role = normalize_role(given_role);
    if (match_up.champion.empty() || match_up.opponent.empty() || match_up.opponent == match_up.champion ||
        (!role && !given_role.empty()))
        return fail(bad_request);

    const SharedLibrary library = TRY(current_reminder_library(call.context));
    const bool is_mid = role == "MID";
    // Published lessons are wanted for MID unless `includeOfficial` is false. With no role they
    // come only if it is true. For another known role such as TOP they never come, even if it is
    // true, nor do they for the general book.
    const bool with_official =
        request["includeOfficial"].as_bool().value_or(is_mid) && match_up.champion != general && (is_mid || !role);
    const auto published = with_official ? fetch_teaching_books(call, backend, &match_up) : Json::object();
    // The library was read before the fetch, so after a change of user it may no longer be the
    // right one, and the preview stops. After other failures it goes on with the player's own
    // lines.
    if (!published && published.error().text() == other_user) return fail(other_user);

    const Json none = Json::object();
    const Json& books = published ? *published : none;
    const ReminderBookContext match{
        .own_champion = match_up.champion, .role = std::string(role.value_or("")), .lane_opponent = match_up.opponent};
    const Json lines = lines_of_lessons(*library, books, settings::reminder_multi_enabled(call.context.settings));
    Json selection =
        preview_book_selection(lines, {match, library->disabled_champion_books, books["bookOpponentClass"]});
    // A fetch that was never wanted left an empty object, which is a success, so the flag is set
    // only when one was tried and failed.
    if (!published) selection.set("catalogUnavailable", true);
    if (is_not_offered(published)) selection.set("catalogNotOffered", true);
    return selection;
}

}

Result<Json> read_lesson_books(const VoiceCall& call, backend::Service& backend) {
    const std::string_view action = text_of(call.payload["action"]);
    if (action == "catalog") return catalog(call, backend);
    return action == "preview" ? preview(call, backend) : fail(bad_request);
}

}
