#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include "services/updates/offered_update.hpp"

// The installer that waits for the next start: one verified file and the record beside it.
namespace tarnivel::updates {

class PendingUpdate {
public:
    // In the program's data folder, where the base of the next patch has a folder, too
    explicit PendingUpdate(const std::filesystem::path& data_folder)
        : folder_(data_folder / "pending-update"), base_(data_folder / "update-base") {}

    // Takes the place of one from before. When the disk is full, the patches' base has to go.
    Result<> stage(std::string_view installer, const OfferedUpdate& update, const UpdaterConfig& config) const;

    struct Record {
        std::string version;
        Json document;  // with `date`, `body`, `channel` and `source`
    };
    // The one that is there, whole and newer than the running version
    std::optional<Record> find() const;

    // After an installation its installer becomes the base of the next patch. Whatever else can't be used goes. Copies
    // up to 512 MiB.
    void tidy() const;
    void clear() const;

    std::filesystem::path installer() const { return folder_ / "Tarnivel-Update-Setup.exe"; }
    const std::filesystem::path& base_folder() const { return base_; }

private:
    std::optional<Record> read() const;
    bool is_whole(const Record& record) const;
    std::filesystem::path record_file() const { return folder_ / "latest.json"; }

    const std::filesystem::path folder_, base_;
};

}
