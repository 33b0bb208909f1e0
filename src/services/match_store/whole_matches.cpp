/*
 * Joins the match list with the stored matches, so a game counts only when it has a row in both
 * tables. whole_matches gives the ids, and read_whole_matches takes such ids and passes each
 * readable summary on with the result taken from the stored match.
 */
#include "services/match_store/whole_matches.hpp"
#include "base/core/json_selection.hpp"
#include "base/core/log.hpp"
#include "services/match_store/match_data_hub.hpp"

namespace tarnivel::match_store {

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::match_data_repository"};

// None when the list's own entry is damaged
std::optional<Json> summary_with_result(std::int64_t game_id, std::string_view summary_blob,
                                        std::string_view match_blob) {
    // Only this one field is picked from the stored match; the selection is built on the first
    // call and reused.
    static const auto result = JsonSelection::members({{"endOfGameResult", JsonSelection::whole()}});
    auto summary = decode_blob(summary_blob);
    if (!summary || !summary->is_object()) return {};
    const auto match = decode_blob(match_blob, *result);
    if (!match)
        log::warn(target, "a damaged match is listed without its result",
                  {{"game_id", game_id}, {"err", match.error().text()}});
    // The list's own result goes first, so that with a damaged match, or one without a text
    // result, none is shown rather than an unconfirmed one.
    summary->erase("endOfGameResult");
    if (match && (*match)["endOfGameResult"].is_text()) summary->set("endOfGameResult", (*match)["endOfGameResult"]);
    return *std::move(summary);
}

}

Result<std::set<std::int64_t>> whole_matches(std::string_view account_key) {
    Database database = TRY(open_match_data_hub());
    std::set<std::int64_t> games;
    TRY(
        database.each("SELECT game_id FROM match_index JOIN canonical_matches USING (account_key, game_id) WHERE "
                      "account_key=?1",
                      {std::string(account_key)}, [&](const SqlRow& row) {
                          games.insert(row.integer(0).value_or(0));
                          return true;
                      }));
    return games;
}

Result<> read_whole_matches(std::string_view account_key, std::span<const std::int64_t> games,
                            const std::function<void(std::int64_t game_id, Json summary)>& visit) {
    Database database = TRY(open_match_data_hub());
    // Ids are handled one by one in the given order: one given twice is visited twice, and one
    // without both rows is passed over silently. An error ends the walk after earlier games were
    // visited already.
    for (const std::int64_t game : games)
        TRY(database.each(
            "SELECT summary_blob, data_blob FROM match_index JOIN canonical_matches USING (account_key, "
            "game_id) WHERE account_key=?1 AND game_id=?2",
            {std::string(account_key), game}, [&](const SqlRow& row) {
                if (auto summary = summary_with_result(game, row.blob(0).value_or(""), row.blob(1).value_or("")))
                    visit(game, *std::move(summary));
                return false;
            }));
    return {};
}

}
