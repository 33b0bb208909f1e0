#pragma once
#include "base/core/atomic_file.hpp"

// Documents that the player made himself and nobody could make again. Beside each lies a copy, for when it is damaged.
namespace tarnivel {

struct KeptJson {
    enum class Source { file, copy, neither };
    Json document;  // an object, empty when neither the file nor its copy holds one
    Source source = Source::file;
    std::string fault;  // why it isn't the file's
    fs::path damaged;   // where the file's bytes are kept then
};

// Fails where there is no file ("not_found"): who deletes it begins anew. Also where it is there and can't be read now:
// it may be fine later, so nobody may write in its place.
Result<KeptJson> read_kept_json(const fs::path& file);

Result<> replace_kept_file(const fs::path& file, std::string_view content, const WriteOptions& options = {});

Result<bool> remove_kept_file(const fs::path& file);  // false when there was none

fs::path copy_of(fs::path file);  // where a file's copy lies

}
