/*
 * Checks the readers that turn loosely typed JSON values into integers, numbers, flags and ids. A
 * table gives the same value to several readers, so that a row shows where they differ. These
 * differences are intended: making two readers agree would change what their callers get.
 */
#include "base/game/match_fields.hpp"
#include <gtest/gtest.h>
#include <limits>
#include "support/parsed.hpp"

namespace tarnivel {
namespace {

constexpr std::int64_t largest = std::numeric_limits<std::int64_t>::max();

TEST(MatchFields, EachReaderOfIntegersTakesWhatItsCallersRelyOn) {
    struct Case {
        const char* json;
        std::int64_t or_zero;
        std::optional<std::int64_t> rounded;
        std::int64_t coerced, lenient;
    };
    // For 3.5 one reader gives 0, one nothing, one cuts to 3 and one rounds to 4, away from zero
    // as -4 shows. 3.0000004 is close enough to be 3. One above the largest integer is held at the
    // largest, but as a text only by two readers. 1e30 is refused by the rounding reader, which
    // takes the smaller excess.
    const Case cases[] = {
        {"7", 7, 7, 7, 7},
        {R"("-7")", -7, -7, -7, -7},
        {R"("+7")", 7, 7, 7, 7},
        {R"(" 7 ")", 0, 7, 7, 7},
        {"3.0000004", 0, 3, 3, 3},
        {"3.5", 0, {}, 3, 4},
        {"-3.5", 0, {}, -3, -4},
        {R"("7e0")", 0, 7, 0, 7},
        {R"("3.2")", 0, {}, 0, 3},
        {R"("12a")", 0, {}, 0, 0},
        {R"("+")", 0, {}, 0, 0},
        {R"("")", 0, {}, 0, 0},
        {R"("NaN")", 0, {}, 0, 0},
        {"true", 0, {}, 1, 1},
        {"null", 0, {}, 0, 0},
        {"[7]", 0, {}, 0, 0},
        {"9223372036854775808", 0, largest, largest, largest},
        {R"("9223372036854775808")", 0, largest, 0, largest},
        {"1e30", 0, {}, largest, largest},
    };
    for (const Case& c : cases) {
        const Json value = parsed(c.json);
        EXPECT_EQ(json_i64_or_zero(value), c.or_zero) << c.json;
        EXPECT_EQ(json_i64_rounded(value), c.rounded) << c.json;
        EXPECT_EQ(json_i64_coerced(value), c.coerced) << c.json;
        EXPECT_EQ(lenient_integer(value), c.lenient) << c.json;
    }
}

TEST(MatchFields, WholeFloatsAreIntegersWhereTextsMustBeExact) {
    // This reader never clamps: a number beyond the range gives nothing. A number may be written
    // 7.0, a text may not, nor may it hold spaces.
    const std::pair<const char*, std::optional<std::int64_t>> cases[] = {
        {"7.0", 7},   {"7.5", {}},     {R"("+7")", 7}, {R"("7.0")", {}},
        {"1e30", {}}, {R"(" 7")", {}}, {R"("-")", {}}, {"9223372036854775808", {}}};
    for (const auto& [json, expected] : cases) EXPECT_EQ(json_i64_untrimmed(parsed(json)), expected) << json;
}

TEST(MatchFields, ReadsNumbersFlagsAndIds) {
    struct Case {
        const char* json;
        std::optional<double> number;
        const char* true_for;  // of the three readers: lenient, coerced, truthy
        const char* id;
    };
    // 2 is true for all three readers and 1.0 for none. "Yes" and "Victory" are each known to a
    // single one.
    const Case cases[] = {
        {"2", 2.0, "lct", "2"},
        {"1.0", 1.0, "", ""},
        {R"(" 12.5 ")", 12.5, "", "12.5"},
        {R"("infinity")", {}, "", "infinity"},
        {R"("1")", 1.0, "lct", "1"},
        {R"(" WIN ")", {}, "lct", "WIN"},
        {R"("Yes")", {}, "c", "Yes"},
        {R"("Victory")", {}, "t", "Victory"},
        {"true", {}, "lct", ""},
        {"18446744073709551615", 18446744073709551615.0, "", "18446744073709551615"},
        {"{}", {}, "", ""},
    };
    for (const Case& c : cases) {
        const Json value = parsed(c.json);
        EXPECT_EQ(json_finite_f64(value), c.number) << c.json;
        EXPECT_EQ(json_id_text(value), c.id) << c.json;
        // The letters are added in the order l, c, t, so the rows have to list them that way.
        std::string true_for;
        if (json_bool_lenient(value)) true_for += 'l';
        if (json_flag_coerced(value)) true_for += 'c';
        if (json_truthy(value)) true_for += 't';
        EXPECT_EQ(true_for, c.true_for) << c.json;
    }
    // Unlike json_finite_f64, which gives nothing for true, this reader counts it as 1.
    EXPECT_EQ(lenient_number(true), 1);
}

}
}
