/*
 * Moves settings between the file, where sign-in secrets are sealed, and memory, where they are
 * plain. Reading parses the text and unseals the session; writing merges in what others have put
 * into the file meanwhile, seals a copy and replaces the file. Both ends share `seen_files`, which
 * remembers for each path what the file held after this process last read or wrote it. A file
 * should therefore be remembered after its first read, or the first write has nothing to compare
 * with.
 */
#include "services/settings/settings_file.hpp"
#include <algorithm>
#include <map>
#include "base/core/async.hpp"
#include "base/core/json_changes.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/kept_file.hpp"
#include "base/core/log.hpp"
#include "services/settings/secret_key.hpp"

namespace tarnivel::settings {

namespace {

constexpr log::Target target{"tarnivel_app_lib::settings"};
constexpr std::string_view secret_members[] = {"token", "access_token"};

std::string sealed_name(std::string_view secret) { return fmt::format("sealed_{}", secret); }

// The member under its usual name goes first; the `sealed_` one is what an earlier load set aside
// because the key couldn't be read.
std::string_view secret_in(const Json& session, std::string_view name) {
    const std::string_view text = text_of(session[name]);
    return text.empty() ? text_of(session[sealed_name(name)]) : text;
}

bool has_secret(const Json& session) {
    return std::ranges::any_of(secret_members, [&](auto name) { return !text_of(session[name]).empty(); });
}

Result<std::string> unseal(const fs::path& key_path, std::string_view text) {
    // Opens and never creates: a fresh key couldn't unseal anything.
    const SecretKey key = TRY(SecretKey::open(key_path));
    return key.unseal(text);
}

// What this process knows of a file that it writes. Some file servers don't pass on the lock that keeps two machines
// from using one folder: then what the other one has written stays, unless this one changes the same.
struct SeenFile {
    FileState state;
    // `content` is what the file holds, `own` what this process wanted in it. They differ by what
    // others had changed at the last write.
    SettingsDocument content, own;  // without the others' changes
};
Guarded<std::map<fs::path, SeenFile>> seen_files;

Result<FileState> state_of(const fs::path& path) {
    return TRY(FileReader::open(path))
    .state();
}

SettingsDocument with_changes_by_others(const fs::path& path, const SettingsDocument& wanted) {
    const auto files = seen_files.lock();
    const auto seen = files->find(path);
    if (seen == files->end()) return wanted;
    SettingsDocument content = seen->second.content;
    if (const auto state = state_of(path); state && *state != seen->second.state) {
        auto now = read_settings_file(path);
        // A file that changed but can't be read now has nothing to merge, so the wanted settings
        // go out as they are.
        if (!now) return wanted;
        content = std::move(now->document);
        log::warn(target, "somebody else has written the settings; his changes stay");
    }
    if (content.same_values(seen->second.own)) return wanted;
    // The step from `own` to `wanted` is what this process has changed since its last write, and
    // that alone is put onto `content`. If it went from volume 50 to 70 while another machine set
    // a different key, both changes end up in the file.
    return SettingsDocument(with_changes(content.to_json(), seen->second.own.to_json(), wanted.to_json()));
}

// Who signs in anew can't wait for a key that can't be read. It stays beside the new one.
Result<SecretKey> key_for_sealing(const fs::path& file) {
    auto key = SecretKey::open_or_create(file);
    std::error_code error;
    if (key || !fs::exists(file, error)) return key;
    fs::rename(file, file.string() + ".unreadable", error);
    // If the old key can't be moved away, its own error is reported and the file stays where it
    // is.
    return error ? std::move(key) : SecretKey::open_or_create(file);
}

}

Json without_secrets(Json session) {
    for (const std::string_view name : secret_members) {
        session.erase(name);
        session.erase(sealed_name(name));
    }
    return session;
}

bool waits_for_key(const Json& session) {
    return std::ranges::any_of(secret_members, [&](auto name) { return session.contains(sealed_name(name)); });
}

// Each settings file gets its own key beside it: "settings.json" has "settings.key",
// "settings.recovery.json" has "settings.recovery.key".
fs::path key_file(fs::path settings_file) { return settings_file.replace_extension(".key"); }

StoredSettings unseal_settings(Json document, const fs::path& path) {
    StoredSettings stored{.document = SettingsDocument(std::move(document))};
    const Json sealed = stored.document[session_key];
    // Edits go to this copy, because `text` below is a view into `sealed`.
    Json session = sealed;
    for (const std::string_view name : secret_members) {
        const std::string_view text = secret_in(sealed, name);
        if (text.empty()) continue;
        // Taken out in any case; it comes back at the end of the loop only when the key still
        // can't be read.
        session.erase(sealed_name(name));
        if (!SecretKey::is_sealed(text)) {
            stored.has_plain_secret = true;
            continue;
        }
        auto secret = unseal(key_file(path), text);
        if (secret) {
            session.set(name, *std::move(secret));
            continue;
        }
        log::warn(target, "stored sign-in can't be unsealed, signing in again is needed",
                  {{"err", secret.error().text()}});
        session.erase(name);
        // A missing key, or a text that this key doesn't open, won't get better by waiting, so
        // that secret is dropped. After other errors it is kept under the `sealed_` name, which
        // the next load tries again.
        if (!one_of(secret.error().cause(), {"not_found", "corrupt"})) session.set(sealed_name(name), text);
    }
    if (session != sealed) stored.document.set(session_key, std::move(session));
    return stored;
}

Result<StoredSettings> read_settings_file(const fs::path& path) {
    const std::string text = TRY(in("read " + path.string(), read_file(path)));
    Json document = TRY(in("parse " + path.string(), parse_json(text)));
    return unseal_settings(std::move(document), path);
}

void remember_settings_file(const fs::path& path, const SettingsDocument& document) {
    if (const auto state = state_of(path))
        seen_files.lock()->insert_or_assign(path, SeenFile{*state, document, document});
}

Result<> write_settings_file(const fs::path& path, const SettingsDocument& wanted) {
    if (path.empty()) return {};
    const SettingsDocument document = with_changes_by_others(path, wanted);
    SettingsDocument sealed = document;
    // Without a plain secret no key is needed, so such settings can be written even while the key
    // is out of reach. A secret that waits under its `sealed_` name goes out unchanged.
    if (const Json& plain = document[session_key]; has_secret(plain)) {
        const SecretKey key = TRY(in("seal sign-in for " + path.string(), key_for_sealing(key_file(path))));
        Json session = plain;
        for (const std::string_view name : secret_members)
            if (const auto secret = plain[name].as_text(); secret && !secret->empty())
                session.set(name, key.seal(*secret));
        sealed.set(session_key, std::move(session));
    }
    TRY(in("write " + path.string(), replace_kept_file(path, sealed.to_pretty_text(), {.only_owner = true})));
    if (const auto state = state_of(path))
        seen_files.lock()->insert_or_assign(path, SeenFile{*state, document, wanted});
    return {};
}

}
