#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace tarnivel::architecture {

// Who may include whom. The libraries come in the order of src/libraries.txt, the lowest first.
class IncludeRules {
public:
    explicit IncludeRules(std::string_view libraries_txt);

    // What one file does against the rules: a sentence for each of its includes that breaks one. The path begins with
    // "src/" or "tests/"; a test keeps to what its own library may include.
    std::vector<std::string> broken_by(std::string_view path, std::string_view content) const;

private:
    struct Library {
        std::string folder;
        std::vector<std::string> subfolders;  // the lowest first; none when they have no order

        std::size_t level_of(std::string_view path) const;  // the position of its subfolder
        std::string broken_by_order(std::string_view path, std::string_view header) const;
    };

    std::size_t level_of(std::string_view path) const;  // the position of its library; the count when it has none
    std::string broken_by_include(std::size_t level, std::string_view header) const;
    std::string broken_by_system_include(std::size_t level, std::string_view header) const;

    std::vector<Library> libraries_;
};

}
