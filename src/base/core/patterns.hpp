#pragma once
#include <memory>
#include <string_view>
#include <vector>

namespace re2 {
class RE2;
}

namespace tarnivel {

// A regular expression in RE2's syntax, over UTF-8. Matching takes time in proportion to the text, whatever the
// expression and the text are. Compile it once and share it between threads:
//   static const Pattern tag(R"(^(.+)#(\w{2,5})$)");
// \b, \w and \d know ASCII only; use classes such as \p{L} and \p{Nd} where other scripts count.
class Pattern {
public:
    explicit Pattern(std::string_view expression);  // throws std::invalid_argument: a wrong expression is a defect
    ~Pattern();

    bool matches(std::string_view text) const;  // the whole text
    bool is_in(std::string_view text) const;    // some part of it

    // What was matched, then its groups; a group that took no part is empty. Nothing at all without a match.
    std::vector<std::string_view> match(std::string_view text) const;
    std::vector<std::string_view> find_all(std::string_view text) const;  // every match that isn't empty, no groups

private:
    std::unique_ptr<const re2::RE2> expression_;
};

}
