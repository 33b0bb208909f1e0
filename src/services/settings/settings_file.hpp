#pragma once
#include "base/core/atomic_file.hpp"
#include "services/settings/settings_document.hpp"

// The settings document in its file. The sign-in token is sealed there and plain text in memory; files of older
// versions hold it in plain text.
namespace tarnivel::settings {

struct StoredSettings {
    SettingsDocument document;
    bool has_plain_secret = false;  // the file should be written anew
};

// From a file's content. The path tells where the key lies. A token that can't be unsealed any more is left out; one
// whose key can't be read right now stays sealed, beside where it belongs, until that can be read again.
StoredSettings unseal_settings(Json document, const fs::path& path);

inline constexpr std::string_view session_key = "authSession";
Json without_secrets(Json session);
bool waits_for_key(const Json& session);  // it has such a token

fs::path key_file(fs::path settings_file);  // seals that file's token

Result<StoredSettings> read_settings_file(const fs::path& path);
void remember_settings_file(const fs::path& path, const SettingsDocument& document);  // as it was just read
// Without a path there is no file: the document lives in memory alone.
Result<> write_settings_file(const fs::path& path, const SettingsDocument& document);

}
