/*
 * Turns the JSON of a review question into a checked request. The shape is read first, with
 * unknown members refused, then the game id, then the ranges, so later code can rely on an
 * ordered, bounded window and a positive id. Apart from a bad game id, everything that doesn't fit
 * ends in the same error.
 */
#include "services/recording/research/research_request.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/record_reader.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::recording {

namespace {

constexpr const char* invalid_query = "review_query_invalid";

Result<ResearchRequest::Query> read_query(const Json& record) {
    RecordReader read(record);
    ResearchRequest::Query query{.id = read.text("query_id"),
                                 .kind = read.text("kind"),
                                 .start_ms = read.u64("start_ms"),
                                 .end_ms = read.u64("end_ms"),
                                 .reason = read.find_text("reason")};
    // An explicit null means the same as no limit; any other value must read as an unsigned number
    // or the query fails at result().
    if (const Json* limit = read.find("limit"); limit && !limit->is_null()) query.limit = read.u64("limit");
    read.refuse_others({"query_id", "kind", "start_ms", "end_ms", "limit", "reason"});
    TRY(read.result());
    return query;
}

bool is_query_id(std::string_view id) {
    constexpr std::size_t longest = 128;
    const auto fits = [](char c) {
        return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') ||
               std::string_view("_.:-").contains(c);
    };
    return !id.empty() && id.size() <= longest && std::ranges::all_of(id, fits);
}

bool is_account(std::string_view account) {
    constexpr std::size_t longest = 180;
    return account.starts_with("riot:") && account != settings::unbound_account && account.size() <= longest;
}

bool is_within_limits(const ResearchRequest::Query& query) {
    constexpr std::uint64_t latest_ms = 86'400'000, longest_ms = 180'000, most_results = 512;
    constexpr std::size_t longest_reason = 240;
    if (!one_of(query.kind,
                {"overview", "state_window", "events", "coach_notes", "visual_overview", "visual_window"}) ||
        query.end_ms > latest_ms || query.end_ms < query.start_ms)
        return false;
    if (query.limit && (*query.limit < 1 || *query.limit > most_results)) return false;
    // The length is counted in characters, not bytes: the text is too long when cutting it to 240
    // characters makes it shorter.
    if (query.reason && first_characters(*query.reason, longest_reason).size() < query.reason->size()) return false;
    // A window from 600000 to 780000 is exactly 180000 long and passes; one more millisecond
    // fails. An overview may span the whole permitted time.
    return query.is_overview() || query.end_ms - query.start_ms <= longest_ms;
}

}

Result<ResearchRequest> parse_review_request(const Json& record) {
    RecordReader read(record);
    const Json& game = read.value("gameId");
    ResearchRequest request{.told_game_id = game, .account = read.text("accountKey")};
    auto query = read_query(read.value("query"));
    read.refuse_others({"gameId", "accountKey", "query"});
    // Reader errors are looked at before the game id, so a malformed question is
    // "review_query_invalid" even when its game id is bad too.
    if (!read.result() || !query) return fail(invalid_query);
    request.game_id = TRY(review_game_id(game));
    request.query = *std::move(query);
    if (!is_account(request.account) || !is_query_id(request.query.id) || !is_within_limits(request.query))
        return fail(invalid_query);
    return request;
}

Result<std::int64_t> review_game_id(const Json& value) {
    const auto text = value.as_text();
    const auto id = text ? parse_i64(*text) : value.as_i64();
    // An unreadable id becomes 0 and is refused together with zero and negative ones.
    if (id.value_or(0) <= 0) return fail("review_game_id_invalid");
    return *id;
}

}
