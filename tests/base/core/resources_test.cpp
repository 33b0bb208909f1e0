#include "base/core/resources.hpp"
#include <gtest/gtest.h>

namespace tarnivel {
namespace {

// Documents are read when they are first needed, and one that doesn't parse ends the program: long after it started.
TEST(Resources, EveryDocumentParses) {
    std::size_t documents = 0;
    for (const std::string_view path : resources_under("")) {
        if (!path.ends_with(".json")) continue;
        const auto parsed = parse_json(resource(path));
        EXPECT_TRUE(parsed) << path << ": " << parsed.error().text();
        ++documents;
    }
    EXPECT_GT(documents, 20u);
}

}
}
