/*
 * Wraps a compiled RE2 expression. The views that match() and find_all() return point into the
 * caller's text, so that text must outlive them.
 */
#include "base/core/patterns.hpp"
#include <re2/re2.h>
#include <stdexcept>

namespace tarnivel {

namespace {

std::vector<std::string_view> groups(const re2::RE2& expression, std::string_view text, re2::RE2::Anchor anchor) {
    // One more than the groups, as RE2 puts the whole match in the first place.
    std::vector<re2::StringPiece> found(static_cast<std::size_t>(expression.NumberOfCapturingGroups()) + 1);
    if (!expression.Match(text, 0, text.size(), anchor, found.data(), static_cast<int>(found.size()))) return {};
    return {found.begin(), found.end()};
}

}

// Quiet keeps RE2 from logging a bad expression itself; the exception carries its error instead.
Pattern::Pattern(std::string_view expression) : expression_(std::make_unique<re2::RE2>(expression, re2::RE2::Quiet)) {
    if (!expression_->ok()) throw std::invalid_argument("invalid pattern: " + expression_->error());
}

// Defined here because the header only declares RE2, and unique_ptr needs the whole type to delete
// it.
Pattern::~Pattern() = default;

bool Pattern::matches(std::string_view text) const { return re2::RE2::FullMatch(text, *expression_); }
bool Pattern::is_in(std::string_view text) const { return re2::RE2::PartialMatch(text, *expression_); }

std::vector<std::string_view> Pattern::match(std::string_view text) const {
    return groups(*expression_, text, re2::RE2::ANCHOR_BOTH);
}

std::vector<std::string_view> Pattern::find_all(std::string_view text) const {
    std::vector<std::string_view> found;
    re2::StringPiece match;
    // The whole text is passed with a start position instead of a cut-off rest, so \b and ^ still
    // see what comes before.
    for (std::size_t at = 0; expression_->Match(text, at, text.size(), re2::RE2::UNANCHORED, &match, 1);) {
        const auto begin = static_cast<std::size_t>(match.data() - text.data());
        if (!match.empty()) found.push_back(match);
        // An empty match moves on by one byte, or the loop would find it again for ever. With x*
        // on "ab" the search starts at 0, 1 and 2, and ends when it gets to 3.
        at = begin + std::max<std::size_t>(match.size(), 1);
        if (at > text.size()) break;
    }
    return found;
}

}
