/*
 * Holds docs/service.md, the endpoint declarations and the code that uses them together. The first
 * test reads requests from the header and rows from the page's table, then pairs them in both
 * directions and looks into the file that each row names. The second test walks through src and
 * reports calls that ask for the service's address outside a few places.
 */
#include <gmock/gmock.h>
#include <filesystem>
#include <map>
#include "base/core/atomic_file.hpp"
#include "base/core/patterns.hpp"
#include "base/core/text.hpp"
#include "support/surroundings.hpp"

// docs/service.md tells what the program asks of a service, and one library knows where that is.
namespace tarnivel::architecture {
namespace {

// A file that can't be read counts as empty, so it shows up as a missing row or a missing text in
// the checks below.
std::string content_of(std::string_view path) { return read_file(test::source_folder() / path).value_or(""); }

// "POST /api/analyze" and the endpoint's name in the code
std::map<std::string, std::string> endpoints() {
    // Takes the name, skips the first string and takes the next two: Endpoint analyze{"x", "POST",
    // "/api/analyze" becomes "POST /api/analyze" with the name analyze.
    static const Pattern endpoint(R"re(Endpoint (\w+)\{\s*"[^"]*",\s*"([A-Z]+)",\s*"([^"]*)")re");
    const std::string header = content_of("src/services/backend/endpoints.hpp");
    std::map<std::string, std::string> found;
    for (const std::string_view one : endpoint.find_all(header)) {
        const auto parts = endpoint.match(one);
        // An endpoint with an empty path would leave a space after the method; trim removes it so
        // that the key equals the table's cell.
        found.emplace(trim(fmt::format("{} {}", parts[2], parts[3])), parts[1]);
    }
    return found;
}

TEST(ServicePage, NamesEverythingThatIsAskedAndWhere) {
    static const Pattern row(R"(^\| `([A-Z]+[^`]*)` \|.*\| `([^`]+)` \|$)");
    std::map<std::string, std::string> rows;
    const std::string page = content_of("docs/service.md");
    for (const std::string_view line : split(page, '\n'))
        if (const auto match = row.match(line); !match.empty()) rows.emplace(match[1], match[2]);

    const auto asked = endpoints();
    // Should the header's style change and the pattern find little, this fails in place of
    // checking next to nothing.
    ASSERT_GT(asked.size(), 20u);
    for (const auto& [request, name] : asked) {
        ASSERT_TRUE(rows.contains(request)) << request << " has no row in docs/service.md";
        const std::string& file = rows[request];
        // "POST /api/analyze" gives "/api/analyze". The min keeps substr from throwing when there
        // is no slash.
        const std::string path = request.substr(std::min(request.find('/'), request.size()));
        // A page in web/ spells out the path, while C++ code names the endpoint's constant.
        const bool is_page = file.starts_with("web/");
        EXPECT_THAT(content_of(file), testing::HasSubstr(is_page ? path : "endpoint::" + name)) << request;
        // What is left after the loop are rows without an endpoint.
        rows.erase(request);
    }
    for (const auto& [request, file] : rows) ADD_FAILURE() << request << " of docs/service.md isn't asked any more";
}

TEST(ServicePage, OneLibraryKnowsWhereTheServiceIs) {
    static const Pattern address(R"(\b(effective|compiled|candidate|runtime)_api_bases?(_url)?\()");
    const fs::path root = test::source_folder();
    // The pages must know it, too, and the servers of regions may be asked for elsewhere.
    const std::string others[] = {"src/services/settings/", "src/services/backend/", "src/app/main_window.cpp",
                                  "src/services/lcu/sgp_servers.cpp"};
    for (const auto& entry : fs::recursive_directory_iterator(root / "src")) {
        const std::string path = fs::relative(entry.path(), root).string();
        if (!entry.is_regular_file() || std::ranges::any_of(others, [&](auto& each) { return path.starts_with(each); }))
            continue;
        EXPECT_FALSE(address.is_in(read_file(entry.path()).value())) << path << ": ask by services/backend";
    }
}

}
}
