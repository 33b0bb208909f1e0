#pragma once
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// What may have failed can't be ignored: who doesn't care says so with static_cast<void>. Only the first declaration
// can say this, so <expected> is included after it, here and nowhere earlier.
namespace std {
template <class T, class E>
class [[nodiscard]] expected;
}
#include <expected>

namespace tarnivel {

// Why something failed: a short code or text, and the chain of what it happened in. The texts are contracts; pages,
// logs and tests match on them.
class Error {
public:
    explicit Error(std::string cause) : chain_{std::move(cause)} {}

    // Puts what was being done in front: Error("file is locked").in("reading settings").
    Error&& in(std::string context) && {
        chain_.insert(chain_.begin(), std::move(context));
        return std::move(*this);
    }

    const std::string& message() const { return chain_.front(); }  // the outermost text
    const std::string& cause() const { return chain_.back(); }     // the innermost one, where the failure began
    const std::vector<std::string>& chain() const { return chain_; }
    std::string text() const;  // the whole chain, joined by ": "

    bool operator==(const Error&) const = default;

private:
    std::vector<std::string> chain_;
};

// The value of what has none: std::expected<void, ...> forgets that it can't be ignored.
struct Done {
    bool operator==(const Done&) const = default;
};

template <class T = Done>
using Result = std::expected<T, Error>;

inline std::unexpected<Error> fail(std::string cause) { return std::unexpected(Error(std::move(cause))); }

// Passes a result through; a failure gains the context: TRY(in("reading settings", read_file(path))).
template <class T>
Result<T> in(std::string_view context, Result<T> result) {
    if (!result) return std::unexpected(std::move(result).error().in(std::string(context)));
    return result;
}

// What waiting calls fail with when they are ended early; compare with error.cause().
inline constexpr std::string_view cancelled = "cancelled";
inline constexpr std::string_view timed_out = "timed_out";

}

// The value of a result, or an early return with its error. Not between the braces that fill a plain struct: g++ then
// forgets to destroy the members that were there before the return.
#define TN_JOIN_(a, b) a##b
#define TN_JOIN(a, b) TN_JOIN_(a, b)
#define TN_TRY(result, expression)                                      \
    ({                                                                  \
        auto&& result = (expression);                                   \
        if (!result) return std::unexpected(std::move(result).error()); \
        *std::move(result);                                             \
    })
#define TRY(expression) TN_TRY(TN_JOIN(tried_, __COUNTER__), expression)
