#pragma once
#include <filesystem>
#include <map>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/async.hpp"
#include "services/voice/speech_models.hpp"

namespace tarnivel::voice {

// The files that turn speech into text, as they lie on the disk. Each language has a folder of its own, "auto" has one
// for both, which serves any. Chinese does without the files for English.
class SpeechComponent {
public:
    SpeechComponent(const std::filesystem::path& data_folder, std::vector<Asset> files);

    static std::string asr_component_name(std::string_view language);
    std::vector<const Asset*> asr_manifest_assets(std::string_view language) const;
    std::uint64_t asr_manifest_total_bytes(std::string_view language) const;

    const std::filesystem::path& asr_root_dir() const { return root_; }
    std::filesystem::path asr_model_dir(std::string_view language) const;  // the one that serves it, or would

    // Both fail with a text for the user. The first one looks at sizes, and at what the second one has found: that
    // reads the files that it hasn't read in this run, a gigabyte a second.
    Result<> verify_asr_files(const std::filesystem::path& folder, std::string_view language) const;
    Result<> verify_asr_contents(const std::filesystem::path& folder, std::string_view language);

private:
    struct Content {
        std::filesystem::file_time_type written_at;
        bool is_intact = false;
    };
    std::optional<bool> known_content(const std::filesystem::path& file) const;

    const std::filesystem::path root_;
    const std::vector<Asset> files_;
    Guarded<std::map<std::filesystem::path, Content>> contents_;
};

}
