#include "services/settings/settings_file.hpp"
#include <algorithm>
#include "base/core/log.hpp"
#include "services/settings/secret_key.hpp"

namespace tarnivel::settings {

namespace {

constexpr log::Target target{"tarnivel_app_lib::settings"};
constexpr std::string_view session_key = "authSession";
constexpr std::string_view secret_members[] = {"token", "access_token"};

bool has_secret(const Json& session) {
    return std::ranges::any_of(secret_members,
                               [&](auto name) { return !session[name].as_text().value_or("").empty(); });
}

Result<std::string> unseal(const fs::path& key_path, std::string_view text) {
    const SecretKey key = TRY(SecretKey::open(key_path));
    return key.unseal(text);
}

}

fs::path key_file(fs::path settings_file) { return settings_file.replace_extension(".key"); }

Result<StoredSettings> unseal_settings(Json document, const fs::path& path) {
    StoredSettings stored{.document = SettingsDocument(std::move(document))};
    if (!has_secret(stored.document[session_key])) return stored;

    Json session = stored.document[session_key];
    for (const std::string_view name : secret_members) {
        const std::string text(session[name].as_text().value_or(""));
        if (text.empty()) continue;
        if (!SecretKey::is_sealed(text)) {
            stored.has_plain_secret = true;
            continue;
        }
        auto secret = unseal(key_file(path), text);
        if (secret) {
            session.set(name, *std::move(secret));
        } else if (secret.error().cause() == "not_found" || secret.error().cause() == "corrupt") {
            log::warn(target, "stored sign-in can't be unsealed, signing in again is needed",
                      {{"err", secret.error().text()}});
            session.erase(name);
        } else {
            return std::unexpected(std::move(secret).error().in("read " + key_file(path).string()));
        }
    }
    stored.document.set(session_key, std::move(session));
    return stored;
}

Result<StoredSettings> read_settings_file(const fs::path& path) {
    const std::string text = TRY(in("read " + path.string(), read_file(path)));
    Json document = TRY(in("parse " + path.string(), parse_json(text)));
    return unseal_settings(std::move(document), path);
}

Result<> write_settings_file(const fs::path& path, const SettingsDocument& document) {
    if (path.empty()) return {};
    SettingsDocument sealed = document;
    if (const Json& plain = document[session_key]; has_secret(plain)) {
        const SecretKey key = TRY(in("seal sign-in for " + path.string(), SecretKey::open_or_create(key_file(path))));
        Json session = plain;
        for (const std::string_view name : secret_members)
            if (const auto secret = plain[name].as_text(); secret && !secret->empty())
                session.set(name, key.seal(*secret));
        sealed.set(session_key, std::move(session));
    }
    return in("write " + path.string(), replace_file(path, sealed.to_pretty_text(), {.only_owner = true}));
}

}
