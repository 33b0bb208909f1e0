/*
 * Checks that each listed file can be fetched at its stated size, and that the table's script
 * hashes match its .js files in the same order, each a quoted base64 SHA-256 as a Content Security
 * Policy takes it.
 */
#include <gmock/gmock.h>
#include "app/asset_table.hpp"
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"

namespace tarnivel::app {
namespace {

TEST(FrontEnd, EveryFileCanBeReadAndEveryScriptIsAdmitted) {
    const AssetTable table = front_end();
    std::vector<std::string> hashes;
    for (const AssetTable::File& file : table.files) {
        const auto text = table.get(file.key);
        ASSERT_TRUE(text) << file.key;
        EXPECT_EQ(text->size(), file.size) << file.key;
        if (file.key.ends_with(".js")) hashes.push_back("'sha256-" + to_base64(digest(Digest::sha256, *text)) + "'");
    }
    EXPECT_THAT(table.script_hashes, testing::ElementsAreArray(hashes));
    for (const char* page : {"/index.html", "/launcher.html", "/launcher.js"}) EXPECT_TRUE(table.get(page)) << page;
}

}
}
