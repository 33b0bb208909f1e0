#include "services/settings/settings_load.hpp"
#include <algorithm>
#include "base/core/hashing.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "platform/system/folders.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/settings/beta_coach_features.hpp"
#include "services/settings/earlier_installs.hpp"
#include "services/settings/recording_defaults.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/settings/settings_file.hpp"
#include "services/settings/shortcut_bindings.hpp"

namespace tarnivel::settings {

namespace {

constexpr log::Target target{"tarnivel_app_lib::settings"};

// What one attempt has found and made of it. Everything is changed in memory first and written once.
struct Loaded {
    SettingsDocument document;
    bool must_write = false;
    Settings::CoachFeatures coach_features = Settings::CoachFeatures::as_stored;

    void change(SettingsDocument changed) {
        document = std::move(changed);
        must_write = true;
    }
};

bool is_there(const fs::path& path) {
    std::error_code unreadable;
    return fs::exists(path, unreadable);
}

bool has_earlier_settings() {
    const auto path = settings_path();
    return (path && is_there(*path)) || std::ranges::any_of(legacy_settings_candidates(), is_there);
}

SettingsDocument fresh_install() {
    SettingsDocument document;
    document.set("activeVisualConfig",
                 Json::object({{"coachVoiceEnabled", true}, {"liveQuestionAnswersEnabled", true}, {"volume", 50}}));
    return document;
}

// The same content gets the same name, so that another attempt makes no second copy.
Result<> keep_copy(const fs::path& path, std::string_view content) {
    fs::path copy = path;
    copy.replace_filename(path.stem().string() + ".unreadable-" + sha256_hex(content).substr(0, 12) + ".json");
    if (auto kept = create_file(copy, content, {.only_owner = true}); !kept && kept.error().cause() != "already_exists")
        return std::unexpected(std::move(kept).error().in("keep a copy of " + path.string()));
    return {};
}

Loaded take_over_earlier_settings() {
    std::optional<Error> unreadable;
    for (const fs::path& earlier : legacy_settings_candidates()) {
        if (!is_there(earlier)) continue;
        log::info(target, "migrating settings from legacy desktop path: " + earlier.string());
        auto stored = read_settings_file(earlier);
        if (stored) return {.document = std::move(stored->document), .must_write = true};
        if (!unreadable) unreadable = std::move(stored).error();
    }
    if (!unreadable) return {.document = fresh_install()};
    log::warn(target, "legacy settings.json unreadable, starting empty", {{"err", unreadable->text()}});
    return {.must_write = true};
}

Result<Loaded> find_settings(const fs::path& path) {
    const auto content = read_file(path);
    if (!content && content.error().cause() == "not_found") return take_over_earlier_settings();
    // Only what was read and makes no sense may be replaced. A file that can't be read now may be fine later.
    const std::string text = TRY(in("read " + path.string(), content));

    auto json = parse_json(text);
    if (json && !json->is_object()) json = fail("not an object");
    if (!json) {
        log::warn(target, "settings.json was unreadable, starting empty",
                  {{"err", std::move(json).error().in("parse " + path.string()).text()}});
        TRY(keep_copy(path, text));
        return Loaded{.must_write = true};
    }
    StoredSettings stored = TRY(unseal_settings(*std::move(json), path));
    return Loaded{.document = std::move(stored.document), .must_write = stored.has_plain_secret};
}

std::int64_t saved_at(const Json& session) {
    const Json* saved = session.find("savedAt");
    return (saved ? *saved : session["saved_at"]).as_i64().value_or(0);
}

// The newest session that an earlier installation still holds and that the user hasn't ended since.
Json find_earlier_session(const fs::path& path, std::int64_t cleared_at) {
    Json newest;
    for (const fs::path& earlier : legacy_settings_candidates()) {
        if (earlier == path) continue;
        const auto stored = read_settings_file(earlier);
        if (!stored) {
            log::debug(target, "legacy settings unavailable for auth-session restore",
                       {{"err", stored.error().text()}});
            continue;
        }
        const Json& session = stored->document["authSession"];
        const std::string_view token = auth_session_token(session);
        if (token.empty() || (cleared_at >= 1 && cleared_at >= saved_at(session))) continue;
        if (!newest.is_null() && saved_at(session) <= saved_at(newest)) continue;
        newest = session;
        if (!session.contains("token")) newest.set("token", token);
    }
    return newest;
}

void restore_session(Loaded& loaded, const fs::path& path) {
    if (!auth_session_token(loaded.document["authSession"]).empty()) return;
    Json session = find_earlier_session(path, loaded.document["authSessionClearedAt"].as_i64().value_or(0));
    if (session.is_null()) return;
    SettingsDocument restored = loaded.document;
    restored.set("authSession", std::move(session));
    restored.set("authSessionClearedAt", nullptr);
    loaded.change(std::move(restored));
    log::info(target, "restored authSession from legacy desktop settings");
}

// What a run changes that couldn't read the settings, without touching their file.
fs::path recovery_file(fs::path settings_file) { return settings_file.replace_filename("settings.recovery.json"); }

Json laid_over(Json below, const Json& above) {
    if (!below.is_object() || !above.is_object()) return above;
    for (const auto& [key, value] : above.members()) below.set(key, laid_over(below[key], value));
    return below;
}

// Such a run began with nothing: what it holds was changed in it, and what is null there took nothing away. Settings
// that were written later have taken it over already. False when there is nothing to take over.
bool take_over_recovery(Loaded& loaded, const fs::path& path) {
    const fs::path recovery = recovery_file(path);
    std::error_code missing, none;
    const auto changed_at = fs::last_write_time(recovery, missing), written_at = fs::last_write_time(path, none);
    if (missing || (!none && written_at > changed_at)) return false;
    const auto stored = read_settings_file(recovery);
    if (!stored) {
        log::warn(target, "changes of an earlier run are unreadable", {{"err", stored.error().text()}});
        return false;
    }
    SettingsDocument document = loaded.document;
    const Json changes = stored->document.to_json();
    for (const auto& [key, value] : changes.members()) {
        if (value.is_null()) continue;
        document.set(key, key == "authSession" ? value : laid_over(document[key], value));
    }
    loaded.change(std::move(document));
    log::info(target, "took over what was changed while the settings couldn't be read");
    return true;
}

struct Attempt {
    std::unique_ptr<Settings> settings;
    Result<> written;
};

Result<Attempt> migrate_settings_document(bool existing_install) {
    const fs::path path = TRY(settings_path());
    Loaded loaded = TRY(find_settings(path));
    const bool recovered = take_over_recovery(loaded, path);
    restore_session(loaded, path);
    if (auto changed = migrate_beta_coach_features(loaded.document)) {
        loaded.change(*std::move(changed));
        loaded.coach_features = Settings::CoachFeatures::migrated;
    }
    if (auto changed = migrate_left_hand_defaults(loaded.document)) loaded.change(*std::move(changed));
    if (auto changed = apply_recording_defaults(loaded.document, existing_install)) loaded.change(*std::move(changed));
    Result<> written = loaded.must_write ? write_settings_file(path, loaded.document) : Result<>();
    if (recovered && written) {
        std::error_code ignored;
        fs::remove(key_file(recovery_file(path)), ignored);
        fs::remove(recovery_file(path), ignored);
    }
    return Attempt{std::make_unique<Settings>(path, std::move(loaded.document), loaded.coach_features),
                   std::move(written)};
}

fs::path recovery_path() {
    if (auto path = settings_path()) return recovery_file(*path);
    return temporary_folder() / "tarnivel-settings.recovery.json";
}

}

Result<fs::path> settings_path() {
    return TRY(app_data_dir())
    / "settings.json";
}

std::unique_ptr<Settings> load_settings(const Scope& scope) {
    // Asked before the first attempt, which may already leave a file behind.
    const bool existing_install = has_earlier_settings();
    auto loaded = migrate_settings_document(existing_install);
    for (int attempt = 2; !(loaded && loaded->written) && attempt <= 3; ++attempt) {
        if (!scope.sleep(200ms)) break;
        loaded = migrate_settings_document(existing_install);
    }
    if (loaded) {
        // Most likely the disk is full. The next change that can be written takes everything along.
        if (!loaded->written)
            log::error(target, "settings can't be written; this run uses what it has read",
                       {{"err", loaded->written.error().text()}});
        return std::move(loaded->settings);
    }
    log::error(target, "settings load failed; continuing with empty document", {{"err", loaded.error().text()}});
    return std::make_unique<Settings>(recovery_path(), SettingsDocument());
}

}
