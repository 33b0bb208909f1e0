/*
 * Sorts short lists of records with the comparison functions and joins their notes into a text, so
 * 21 means that the second record came first. Records that compare as equal have to keep their
 * places, hence the stable sort.
 */
#include "base/game/match_order.hpp"
#include <gtest/gtest.h>
#include <algorithm>
#include "support/parsed.hpp"

namespace tarnivel {
namespace {

TEST(MatchOrder, PutsTheNewestFirst) {
    struct Case {
        const char* name;
        bool (*before)(const Json&, const Json&);
        const char *records, *expected;  // the notes in their order
    };
    // A creation time of "6" beats 5 in the loose order; the strict one passes over text, so there
    // the 5 comes first. A record without an id goes last.
    const Case cases[] = {
        {"texts count", newest_match_first, R"([{"n":1,"gameCreation":5},{"n":2,"gameCreation":"6"}])", "21"},
        {"or not", newest_match_first_strict, R"([{"n":1,"gameCreation":"6"},{"n":2,"gameCreation":5}])", "21"},
        {"then by id", newest_match_first, R"([{"n":1,"gameId":5},{"n":2,"metadata":{"gameId":6}},{"n":3}])", "213"},
        {"by either name", newest_match_first_by_id_keys, R"([{"n":1,"gameId":5},{"n":2,"game_id":"6"}])", "21"},
        {"equal ones stay", newest_match_first, R"([{"n":1},{"n":2},{"n":3}])", "123"},
        {"partners", most_games_first, R"([{"n":1,"games":2},{"n":2,"games":3},{"n":3,"games":3,"wins":1}])", "321"},
    };
    for (const Case& c : cases) {
        Json::Items records = parsed(c.records).take_items();
        std::ranges::stable_sort(records, c.before);
        std::string notes;
        for (const Json& record : records) notes += record["n"].to_text();
        EXPECT_EQ(notes, c.expected) << c.name;
    }
}

}
}
