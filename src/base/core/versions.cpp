/*
 * Parses, prints and orders semantic versions, keeping numbers as digit strings so that their
 * length has no limit. Parsing eats the text from the front: three numbers, then the optional
 * pre-release, then the optional build metadata, and whatever is left over makes it fail. Ordering
 * goes through the same identifier comparison for both lists, with precedence first and build
 * metadata as the tie-breaker.
 */
#include "base/core/versions.hpp"
#include <algorithm>
#include "base/core/text.hpp"

namespace tarnivel {

namespace {

// True for empty text as well; parse stores no empty identifier, since take_identifiers refuses
// those.
bool is_number(std::string_view text) { return std::ranges::all_of(text, is_ascii_digit); }
bool has_leading_zero(std::string_view text) { return text.size() > 1 && text[0] == '0' && is_number(text); }

// Takes the identifiers up to the end or the first other character; false where one is empty.
bool take_identifiers(std::string_view& rest, std::vector<std::string>& identifiers) {
    // With "alpha.1+5" this adds "alpha" and "1" and leaves "+5" to the caller; "a..b" fails at
    // the empty second identifier, which has already been added.
    for (;;) {
        const auto end =
            std::ranges::find_if_not(rest, [](char c) { return is_ascii_digit(c) || is_ascii_letter(c) || c == '-'; });
        identifiers.emplace_back(rest.begin(), end);
        rest = {end, rest.end()};
        if (identifiers.back().empty()) return false;
        if (!rest.starts_with('.')) return true;
        rest.remove_prefix(1);
    }
}

// Without leading zeros the longer number is the larger, so "9" comes before "10"; at equal length
// the order of the characters is the numeric order. Nothing is converted, so nothing can overflow.
std::strong_ordering compare_numbers(std::string_view a, std::string_view b) {
    const auto without_zeros = [](std::string_view text) {
        // For "0" or "000" the search gives npos, which substr would throw on; clamped to the
        // size, it yields empty text as the value zero.
        return text.substr(std::min(text.find_first_not_of('0'), text.size()));
    };
    const std::string_view a_value = without_zeros(a), b_value = without_zeros(b);
    if (auto order = a_value.size() <=> b_value.size(); order != 0) return order;
    if (auto order = a_value <=> b_value; order != 0) return order;
    return a.size() <=> b.size();  // only build metadata may have leading zeros
}

// Numbers come before identifiers with letters or hyphens, so "2" is less than "1a"; two of the
// latter compare as text.
std::strong_ordering compare_identifiers(std::string_view a, std::string_view b) {
    const bool a_number = is_number(a), b_number = is_number(b);
    if (a_number && b_number) return compare_numbers(a, b);
    if (a_number != b_number) return a_number ? std::strong_ordering::less : std::strong_ordering::greater;
    return a <=> b;
}

// Where one list is the beginning of the other, the shorter comes first: "alpha" before "alpha.1".
std::strong_ordering compare_lists(const std::vector<std::string>& a, const std::vector<std::string>& b) {
    return std::lexicographical_compare_three_way(a.begin(), a.end(), b.begin(), b.end(), compare_identifiers);
}

std::vector<std::string> identifiers_of(std::string_view build) {
    std::vector<std::string> identifiers;
    if (!build.empty()) take_identifiers(build, identifiers);
    return identifiers;
}

std::string joined(const std::vector<std::string>& identifiers) {
    std::string text;
    for (const std::string& identifier : identifiers) text += (text.empty() ? "" : ".") + identifier;
    return text;
}

}

std::optional<SemanticVersion> SemanticVersion::parse(std::string_view text) {
    SemanticVersion version;
    std::string_view rest = text;
    for (std::string* number : {&version.major, &version.minor, &version.patch}) {
        // A dot is needed before the second and third number, not before the first; "1.2" fails
        // here in the third round.
        if (number != &version.major) {
            if (!rest.starts_with('.')) return {};
            rest.remove_prefix(1);
        }
        const auto end = std::ranges::find_if_not(rest, is_ascii_digit);
        number->assign(rest.begin(), end);
        rest = {end, rest.end()};
        if (number->empty() || has_leading_zero(*number)) return {};
    }
    if (rest.starts_with('-')) {
        rest.remove_prefix(1);
        if (!take_identifiers(rest, version.pre_release)) return {};
        // Refuses "1.0.0-01" but takes "1.0.0-0a", which isn't a number. Build metadata gets no
        // such check below, so "1.0.0+001" stays as written.
        if (std::ranges::any_of(version.pre_release, has_leading_zero)) return {};
    }
    if (rest.starts_with('+')) {
        rest.remove_prefix(1);
        std::vector<std::string> build;
        if (!take_identifiers(rest, build)) return {};
        version.build = joined(build);
    }
    if (!rest.empty()) return {};
    return version;
}

std::string SemanticVersion::text() const {
    std::string text = major + "." + minor + "." + patch;
    if (!pre_release.empty()) text += "-" + joined(pre_release);
    if (!build.empty()) text += "+" + build;
    return text;
}

std::strong_ordering SemanticVersion::compare_precedence(const SemanticVersion& other) const {
    for (auto number : {&SemanticVersion::major, &SemanticVersion::minor, &SemanticVersion::patch})
        if (auto order = compare_numbers(this->*number, other.*number); order != 0) return order;
    // A version comes after its own pre-releases.
    if (pre_release.empty() != other.pre_release.empty())
        return pre_release.empty() ? std::strong_ordering::greater : std::strong_ordering::less;
    return compare_lists(pre_release, other.pre_release);
}

std::strong_ordering SemanticVersion::operator<=>(const SemanticVersion& other) const {
    // "1.0.0+1" and "1.0.0+2" tie here and are told apart by their build identifiers.
    if (auto order = compare_precedence(other); order != 0) return order;
    return compare_lists(identifiers_of(build), identifiers_of(other.build));
}

Result<SemanticVersion> parse_version(std::string_view context, std::string_view text) {
    if (auto version = SemanticVersion::parse(text)) return *std::move(version);
    return std::unexpected(Error(fmt::format("not a version: {}", text)).in(std::string(context)));
}

}
