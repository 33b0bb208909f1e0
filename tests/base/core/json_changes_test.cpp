#include "base/core/json_changes.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel {
namespace {

TEST(JsonChanges, LeaveEverythingElseOfTheDocument) {
    struct Case {
        const char *name, *document, *before, *after, *expected;
    };
    const Case cases[] = {
        {"nothing changed", R"({"a": 2})", R"({"a": 1})", R"({"a": 1})", R"({"a": 2})"},
        {"a value", R"({"a": 2, "b": 1})", R"({"a": 1})", R"({"a": 3})", R"({"a": 3, "b": 1})"},
        {"both changed it", R"({"a": 2})", R"({"a": 1})", R"({"a": 3})", R"({"a": 3})"},
        {"a member taken out", R"({"a": 1, "b": 2})", R"({"a": 1, "b": 1})", R"({})", R"({"b": 2})"},
        {"inside a member", R"({"a": {"x": 1, "y": 5}})", R"({"a": {"x": 1}})", R"({"a": {"x": 2}})",
         R"({"a": {"x": 2, "y": 5}})"},
        {"an element added", R"(["a", "b"])", R"(["a"])", R"(["a", "c"])", R"(["a", "b", "c"])"},
        {"an element taken out", R"(["a", "b", "c"])", R"(["a", "b"])", R"(["b"])", R"(["b", "c"])"},
        {"an element that nobody changed stays out", R"([])", R"(["a"])", R"(["a", "b"])", R"(["b"])"},
        {"inside an element", R"([{"id": "1", "n": 1, "own": 1}, {"id": "2"}])", R"([{"id": "1", "n": 1}])",
         R"([{"id": "1", "n": 2}])", R"([{"id": "1", "n": 2, "own": 1}, {"id": "2"}])"},
        {"a changed element isn't taken out", R"([{"id": "1", "n": 2}])", R"([{"id": "1", "n": 1}])", "[]",
         R"([{"id": "1", "n": 2}])"},
        {"elements that nothing tells apart", "[1, 2]", "[1]", "[3]", "[3]"},
        {"nothing there", "null", "null", R"({"a": 1})", R"({"a": 1})"},
    };
    for (const Case& c : cases)
        EXPECT_EQ(with_changes(parsed(c.document), parsed(c.before), parsed(c.after)).to_text(),
                  parsed(c.expected).to_text())
            << c.name;
}

}
}
