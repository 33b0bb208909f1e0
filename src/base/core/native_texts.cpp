/*
 * Looks up texts by key in one map, merged from the documents under texts/ at the first lookup and
 * unchanged from then on. Lookups by key go through find_native_text, which picks the language;
 * the way back from Chinese to English searches the same map by value.
 */
#include "base/core/native_texts.hpp"
#include <map>
#include <stdexcept>
#include "base/core/resources.hpp"

namespace tarnivel {

namespace {

using Texts = std::map<std::string, Json, std::less<>>;  // by key: {en, zh}

// A key may occur only once across all documents, not just within its own, because they end up in
// one map.
Texts read_native_texts() {
    Texts texts;
    for (const std::string_view path : resources_under("texts/")) {
        const Json area = json_resource(path);
        for (const auto& [key, languages] : area.members())
            if (!texts.emplace(key, languages).second) throw std::logic_error("two texts named " + key);
    }
    return texts;
}

// The static is filled once even when several threads ask first; if reading throws, the next call
// tries again.
const Texts& native_texts() {
    static const Texts texts = read_native_texts();
    return texts;
}

}

std::optional<std::string_view> find_native_text(std::string_view locale, std::string_view key) {
    const auto found = native_texts().find(key);
    if (found == native_texts().end()) return {};
    return found->second[locale == "en-US" ? "en" : "zh"].as_text();
}

std::string_view native_text(std::string_view locale, std::string_view key) {
    const auto text = find_native_text(locale, key);
    if (!text) throw std::logic_error("no text named " + std::string(key));
    return *text;
}

std::string_view native_text_in_english(std::string_view area, std::string_view chinese) {
    const Texts& texts = native_texts();
    // Keys that share a prefix are neighbours in the sorted map, so the walk starts at the first
    // one and stops at the first key outside the area. Where two keys have the same Chinese, the
    // first in key order decides.
    for (auto text = texts.lower_bound(area); text != texts.end() && text->first.starts_with(area); ++text)
        if (text->second["zh"].as_text() == chinese) return *text->second["en"].as_text();
    return {};
}

}
