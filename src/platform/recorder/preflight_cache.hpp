#pragma once
#include <array>
#include <filesystem>
#include <optional>
#include <string>
#include "platform/recorder/mp4_sink.hpp"

namespace tarnivel::recorder {

// The encoder that a trial found to write clean videos
struct EncoderChoice {
    EncoderTuning mode{};
    std::string name;
    bool nv12 = true;        // the form in which it takes pictures
    bool corrected = false;  // its videos are clean only once their header was mended
    bool operator==(const EncoderChoice&) const = default;
};

// What a choice holds for: this machine with these drivers, and videos like this one
struct PreflightProfile {
    std::uint32_t system = 0;            // the version of what all encoders are used through
    std::array<std::uint32_t, 4> pci{};  // of the graphics card
    std::uint64_t driver = 0;
    std::uint32_t width = 0, height = 0, fps = 0, bitrate = 0;
    bool audio = false;

    // Nothing on a machine without a card: there is nothing that a driver could change.
    static std::optional<PreflightProfile> of(const SinkSettings& settings);
};

// Keeps a choice in a small file of its own, so that the next recording begins without a trial. Never fails: without a
// file that can be read and fits, there is just no choice. An encoder that needs no card stood in for one that may have
// been busy, so it is never kept, and the next recording tries the card again.
class PreflightCache {
public:
    PreflightCache(const std::filesystem::path& folder, const PreflightProfile& profile);

    std::optional<EncoderChoice> find() const;
    void keep(const EncoderChoice& choice) const;
    void forget() const;
    const std::filesystem::path& file() const { return file_; }

private:
    std::filesystem::path file_;
    std::string profile_;  // as it stands in the file
};

}
