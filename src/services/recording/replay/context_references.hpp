#pragma once
#include <cstdint>
#include <filesystem>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// Each sample carries what a replay of the coach needs to know of its moment, its `replayContext`. Most of that stays
// the same for minutes, so a field is written out only in the line where it has changed. Later lines refer to that one,
// by its place in the same file and its SHA-256.
namespace tarnivel::recording {

// The line that holds a field's last value
struct ReplayAnchor {
    std::string value_digest;  // of the value
    std::uint64_t offset = 0;  // where the line begins
    std::string sha256;        // of the line with its end
};

// By the field's path, such as "settings" or "references.questPlan". Belongs to who writes a file, and begins empty
// with it.
using ReplayContextDedupState = std::map<std::string, ReplayAnchor, std::less<>>;

struct ReplayContextChange {
    std::string path;
    std::string value_digest;
};

// Takes what hasn't changed out of the sample. The rest, which its line will hold, is returned.
Result<std::vector<ReplayContextChange>> dedupe_replay_context(const ReplayContextDedupState& state, Json& sample);

// Only once the line is in the file: nothing may refer to a line that isn't there.
void commit_replay_context_dedup(ReplayContextDedupState& state, std::vector<ReplayContextChange> changes,
                                 std::uint64_t offset, std::string_view line);

struct ContextFieldPath {
    std::string_view field;
    std::optional<std::string_view> member;  // of the field "references"
};
std::optional<ContextFieldPath> parse_context_field_path(std::string_view text);

using RowDecoder = std::function<Result<Json>(const Json& stored)>;

// The lines of one file that others refer to. Belongs to who reads the file; it may still be written.
class ContextAnchorSource {
public:
    explicit ContextAnchorSource(std::filesystem::path file) : file_(std::move(file)) {}

    // Puts back what was taken out of the sample, whose own line begins at the offset.
    Result<> expand_replay_context_ref(Json& sample, std::uint64_t offset, const RowDecoder& decode);

private:
    struct Anchor {
        std::string sha256;
        Json sample;  // whose it is, and its context
    };
    Result<const Anchor*> load_context_anchor(std::uint64_t offset, const RowDecoder& decode);  // until the next call
    Result<const Json*> referred_value(const Json& sample, std::uint64_t offset, const ContextFieldPath& path,
                                       const Json& reference, const RowDecoder& decode);

    std::filesystem::path file_;
    std::map<std::uint64_t, Anchor> anchors_;
};

}
