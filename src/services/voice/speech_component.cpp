/*
 * Decides which folder holds the speech files for a language, and whether they are complete and
 * intact. Both checks go through the same list from asr_manifest_assets: verify_asr_files compares
 * sizes and recalls earlier findings, while verify_asr_contents hashes what isn't known yet and
 * stores the findings in contents_. A finding holds as long as the file's write time stays the
 * same.
 */
#include "services/voice/speech_component.hpp"
#include <numeric>
#include "base/core/hashing.hpp"
#include "base/core/log.hpp"
#include "services/voice/voice_texts.hpp"

namespace tarnivel::voice {

namespace {

constexpr std::string_view both_languages = "auto";

// An error gives the smallest time instead of an exception.
std::filesystem::file_time_type written_at(const std::filesystem::path& file) {
    std::error_code error;
    return std::filesystem::last_write_time(file, error);
}

}

SpeechComponent::SpeechComponent(const std::filesystem::path& data_folder, std::vector<Asset> files)
    : root_(data_folder / "companion" / "asr"), files_(std::move(files)) {}

// With the revisions of the published models that are in it
std::string SpeechComponent::asr_component_name(std::string_view language) {
    if (language == "zh") return "tarnivel-asr-zh-v2-6f16bd378457";
    if (language == "en") return "tarnivel-asr-en-bilingual-v2-6f16bd378457-2ca6ff69fc87";
    return "tarnivel-bilingual-asr-v2-6f16bd378457-2ca6ff69fc87";
}

// The pointers lead into files_ and are good for as long as this component lives.
std::vector<const Asset*> SpeechComponent::asr_manifest_assets(std::string_view language) const {
    std::vector<const Asset*> assets;
    for (const Asset& file : files_)
        if (language != "zh" || !file.path.starts_with("english/")) assets.push_back(&file);
    return assets;
}

std::uint64_t SpeechComponent::asr_manifest_total_bytes(std::string_view language) const {
    const auto assets = asr_manifest_assets(language);
    return std::accumulate(assets.begin(), assets.end(), std::uint64_t{0},
                           [](std::uint64_t sum, const Asset* file) { return sum + file->bytes; });
}

std::filesystem::path SpeechComponent::asr_model_dir(std::string_view language) const {
    // The shared folder is checked for the files of the asked language, so it serves "zh" even
    // when its English files are missing.
    const auto both = root_ / asr_component_name(both_languages);
    return verify_asr_files(both, language) ? both : root_ / asr_component_name(language);
}

// Nothing means that the file wasn't read yet or was written since; otherwise it says whether the
// content matched.
std::optional<bool> SpeechComponent::known_content(const std::filesystem::path& file) const {
    const auto contents = contents_.lock();
    const auto known = contents->find(file);
    if (known == contents->end() || known->second.written_at != written_at(file)) return {};
    return known->second.is_intact;
}

Result<> SpeechComponent::verify_asr_files(const std::filesystem::path& folder, std::string_view language) const {
    for (const Asset* asset : asr_manifest_assets(language)) {
        const auto file = folder / asset->path;
        std::error_code error;
        // Comparing with false lets unknown files pass: an empty optional isn't equal to false, so
        // just those found damaged fail here.
        if (!std::filesystem::is_regular_file(file, error) || std::filesystem::file_size(file, error) != asset->bytes ||
            known_content(file) == false)
            return fail(voice_text("speech_missing"));
    }
    return {};
}

Result<> SpeechComponent::verify_asr_contents(const std::filesystem::path& folder, std::string_view language) {
    constexpr log::Target target{"tarnivel_app_lib::companion::local_asr"};
    TRY(verify_asr_files(folder, language));
    for (const Asset* asset : asr_manifest_assets(language)) {
        const auto file = folder / asset->path;
        // Asks whether a finding exists, not whether it is good, so damaged files aren't read
        // again either.
        if (known_content(file)) continue;
        // Taken before the file is read: if somebody writes to it meanwhile, the times differ
        // later and the finding is dropped.
        const auto time = written_at(file);
        const bool is_intact = file_sha256_hex(file).value_or("") == asset->sha256;
        if (!is_intact) log::warn(target, "a file of the speech component is damaged", {{"file", asset->path}});
        contents_.lock()->insert_or_assign(file, Content{time, is_intact});
    }
    // The loop goes on after a damaged file so that each gets logged; this second look turns the
    // findings into the answer.
    return verify_asr_files(folder, language);
}

}
