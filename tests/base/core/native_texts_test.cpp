/*
 * Checks the translated texts in the resources and the functions that look them up. The first test
 * walks through the documents under texts/ and compares the English and Chinese entry of each key.
 * The others look up single keys, fill in a value, and go back from a Chinese text to the English
 * one.
 */
#include "base/core/native_texts.hpp"
#include <gtest/gtest.h>
#include <regex>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"

namespace tarnivel {
namespace {

// Collects the placeholders of a text with their braces. A multiset keeps repeats, so "{} of {}"
// gives "{}" twice and can be counted.
std::multiset<std::string> places(std::string_view text) {
    static const std::regex place(R"(\{[^}]*\})");
    // The regex iterator needs iterators of a std::string and keeps pointing into it, so the copy
    // must live as long as the loop.
    const std::string copy(text);
    std::multiset<std::string> found;
    for (std::sregex_iterator each(copy.begin(), copy.end(), place), end; each != end; ++each)
        found.insert(each->str());
    return found;
}

TEST(NativeTexts, HaveBothLanguages) {
    std::size_t texts = 0;
    for (const std::string_view path : resources_under("texts/")) {
        const Json area = json_resource(path);
        for (const auto& [key, languages] : area.members()) {
            EXPECT_EQ(languages.size(), 2u) << key;
            EXPECT_FALSE(text_of(languages["en"]).empty()) << key;
            // Named parts may differ, as languages say different things; those without a name are counted.
            const auto unnamed = [&](const char* language) { return places(text_of(languages[language])).count("{}"); };
            EXPECT_EQ(unnamed("en"), unnamed("zh")) << key;
            for (const char32_t c : characters(text_of(languages["en"]))) EXPECT_LT(c, U'\u2E80') << key << ": Chinese";
            ++texts;
        }
    }
    // Without this the test would also pass if no document were found and the loops never ran.
    EXPECT_GT(texts, 50u);
}

TEST(NativeTexts, AreFilledIn) {
    EXPECT_EQ(native_text("en-US", "tray.scale", 125), "125%");
    EXPECT_EQ(native_text("fr-FR", "tray.exit"), native_text("zh-CN", "tray.exit"));
    EXPECT_THROW(native_text("en-US", "tray.nothing"), std::logic_error);
}

TEST(NativeTexts, OfOneAreaAreTranslatedWhole) {
    const std::string_view chinese = native_text("zh-CN", "tray.exit");
    EXPECT_EQ(native_text_in_english("tray.", chinese), native_text("en-US", "tray.exit"));
    EXPECT_EQ(native_text_in_english("review.", chinese), "") << "of another area";
    // One more character and the text is no longer found: the whole text has to match, not its
    // beginning.
    EXPECT_EQ(native_text_in_english("tray.", std::string(chinese) + "!"), "");
}

}
}
