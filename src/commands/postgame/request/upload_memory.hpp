#pragma once
#include <cstddef>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "base/core/json.hpp"

namespace tarnivel::commands {

// What services have said about uploads, until the program ends: how large one may be, and who doesn't take compressed
// ones. All addresses of one service count as the same.
class UploadMemory {
public:
    std::size_t budget(std::string_view url) const;
    std::size_t remember_budget(std::string_view url, std::size_t bytes);  // the smallest of all counts
    bool may_compress(std::string_view url) const;
    void remember_plain(std::string_view url, std::string_view transport);

private:
    struct Known {
        std::map<std::string, std::size_t> budgets;
        std::set<std::string> plain;
    };
    Guarded<Known> known_;
};

std::optional<std::string> service_of_url(std::string_view url);  // what its addresses have in common
std::size_t budget_after_too_large(const Json& answer);           // to a 413
bool is_encoding_rejection(int status, const Json& answer);

}
