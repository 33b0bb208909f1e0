#include "services/settings/settings_load.hpp"
#include <algorithm>
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/kept_file.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/settings/beta_coach_features.hpp"
#include "services/settings/earlier_installs.hpp"
#include "services/settings/left_hand_defaults.hpp"
#include "services/settings/recording_defaults.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/settings/settings_file.hpp"
#include "services/settings/stand_in.hpp"

namespace tarnivel::settings {

namespace {

constexpr log::Target target{"tarnivel_app_lib::settings"};

// What one attempt has found and made of it. Everything is changed in memory first and written once.
struct Loaded {
    SettingsDocument document;
    bool must_write = false;
    Settings::CoachFeatures coach_features = Settings::CoachFeatures::as_stored;

    // The way for later steps to replace the document, so that none of them forgets to have it
    // written.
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
    // The search covers the current place and the earlier ones; a file counts by being there,
    // readable or not.
    const auto path = settings_path();
    return (path && is_there(*path)) || std::ranges::any_of(legacy_settings_candidates(), is_there);
}

SettingsDocument fresh_install() {
    SettingsDocument document;
    document.set("activeVisualConfig",
                 Json::object({{"coachVoiceEnabled", true}, {"liveQuestionAnswersEnabled", true}, {"volume", 50}}));
    return document;
}

Loaded take_over_earlier_settings() {
    std::optional<Error> unreadable;
    for (const fs::path& earlier : legacy_settings_candidates()) {
        if (!is_there(earlier)) continue;
        log::info(target, "migrating settings from legacy desktop path: " + earlier.string());
        auto stored = read_settings_file(earlier);
        // The first candidate that can be read wins, in the order of the list. Later ones aren't
        // looked at.
        if (stored) return {.document = std::move(stored->document), .must_write = true};
        if (!unreadable) unreadable = std::move(stored).error();
    }
    // No candidate exists, so this is a new user. `must_write` stays false: these defaults alone
    // don't create a file.
    if (!unreadable) return {.document = fresh_install()};
    log::warn(target, "legacy settings.json unreadable, starting empty", {{"err", unreadable->text()}});
    // Files exist but none could be read. The document starts empty, without the values of a new
    // install, and is written.
    return {.must_write = true};
}

Result<Loaded> find_settings(const fs::path& path) {
    auto kept = read_kept_json(path);
    // Only a file that isn't there leads to the earlier installations. Another read error goes up
    // to the caller, who tries again, so a file that is locked for a moment isn't replaced by old
    // settings.
    if (!kept && kept.error().cause() == "not_found") return take_over_earlier_settings();
    if (!kept) return std::unexpected(std::move(kept).error().in("read " + path.string()));

    StoredSettings stored = unseal_settings(std::move(kept->document), path);
    // Remembered before the migrations, so that the first write recognizes them as this process's
    // own changes.
    remember_settings_file(path, stored.document);
    Loaded loaded{.document = std::move(stored.document), .must_write = stored.has_plain_secret};
    if (kept->source == KeptJson::Source::file) return loaded;
    loaded.must_write = true;
    const bool has_copy = kept->source == KeptJson::Source::copy;
    log::warn(target,
              has_copy ? "settings.json was unreadable, its copy takes its place"
                       : "settings.json was unreadable, starting empty",
              {{"err", fmt::format("parse {}: {}", path.string(), kept->fault)}});
    // Neither file nor copy could be used; the document keeps the path of the damaged file.
    if (!has_copy) loaded.document.set(lost_settings, kept->damaged.string());
    return loaded;
}

std::int64_t saved_at(const Json& session) {
    // `savedAt` goes before `saved_at` as soon as it exists. A session with no usable time counts
    // as 0, older than any dated one.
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
        // A session saved at the very moment of signing out counts as ended: with 1000 as that
        // moment, one from 1000 is skipped and one from 1001 may return. Without such a moment all
        // of them may.
        if (token.empty() || (cleared_at >= 1 && cleared_at >= saved_at(session))) continue;
        // On equal times the candidate that comes first in the list stays.
        if (!newest.is_null() && saved_at(session) <= saved_at(newest)) continue;
        newest = session;
        // The token may have been found under another name; the restored session has it under
        // `token` as well.
        if (!session.contains("token")) newest.set("token", token);
    }
    return newest;
}

void restore_session(Loaded& loaded, const fs::path& path) {
    const Json& present = loaded.document["authSession"];
    // A token that waits for its key counts as signed in. Otherwise an older session would push it
    // out although it may be readable at the next start.
    if (!auth_session_token(present).empty() || waits_for_key(present)) return;
    Json session = find_earlier_session(path, loaded.document["authSessionClearedAt"].as_i64().value_or(0));
    if (session.is_null()) return;
    SettingsDocument restored = loaded.document;
    restored.set("authSession", std::move(session));
    restored.set("authSessionClearedAt", nullptr);
    loaded.change(std::move(restored));
    log::info(target, "restored authSession from legacy desktop settings");
}

// Where a run writes that can't read the settings, without touching their file
fs::path recovery_file(fs::path settings_file) { return settings_file.replace_filename("settings.recovery.json"); }

void remove_recovery(const fs::path& recovery) {
    std::error_code ignored;
    // The recovery file has a key of its own, which goes with it. That is right only after its
    // changes, token included, have been written to the settings.
    for (const fs::path& file : {recovery, copy_of(recovery), key_file(recovery)}) fs::remove(file, ignored);
}

// What an earlier release had changed: settings that were written later have taken it over.
bool is_out_of_date(const fs::path& recovery, const fs::path& settings) {
    std::error_code unknown;
    return fs::last_write_time(settings, unknown) > fs::last_write_time(recovery, unknown) && !unknown;
}

// In settings that took a recovery file over and couldn't be written at once: which one it was. It may still be there
// when they have changed since.
constexpr std::string_view taken_key = "recoveryTaken";
std::string mark_of(const fs::path& recovery) { return sha256_hex(read_file(recovery).value_or("")); }

// False when there is nothing to take over.
bool take_over_recovery(Loaded& loaded, const fs::path& path) {
    const fs::path recovery = recovery_file(path);
    if (!is_there(recovery)) return false;
    // These changes are in the settings already, from a run that couldn't write at first. Merging
    // them again would undo what the user has changed since; true still lets the caller remove the
    // file.
    if (text_of(loaded.document[taken_key]) == mark_of(recovery)) return true;
    const auto stored = read_settings_file(recovery);
    if (!stored) {
        log::warn(target, "changes of an earlier run are unreadable", {{"err", stored.error().text()}});
        return false;
    }
    // A document that stands in is merged whatever its age. Another one is judged by file time,
    // and settings written after it win.
    if (stands_in(stored->document)) {
        loaded.change(with_changes_of(loaded.document, stored->document));
    } else {
        if (is_out_of_date(recovery, path)) return false;
        loaded.change(with_changes_of_earlier_release(loaded.document, stored->document));
    }
    log::info(target, "took over what was changed while the settings couldn't be read");
    return true;
}

// Each step works on the result of the one before, and an empty result means that it had nothing
// to do. When all three come back empty, no write is asked for.
void bring_up_to_date(Loaded& loaded, bool existing_install) {
    if (auto changed = migrate_beta_coach_features(loaded.document)) {
        loaded.change(*std::move(changed));
        loaded.coach_features = Settings::CoachFeatures::migrated;
    }
    if (auto changed = migrate_left_hand_defaults(loaded.document)) loaded.change(*std::move(changed));
    if (auto changed = apply_recording_defaults(loaded.document, existing_install)) loaded.change(*std::move(changed));
}

struct Attempt {
    std::unique_ptr<Settings> settings;
    Result<> written;
};

Result<Attempt> migrate_settings_document(bool existing_install) {
    const fs::path path = TRY(settings_path());
    Loaded loaded = TRY(find_settings(path));
    // The order matters: a sign-in from the recovery file must be in place before an older one is
    // looked for, and the migrations come last so that they also cover what was taken over.
    const bool recovered = take_over_recovery(loaded, path);
    restore_session(loaded, path);
    bring_up_to_date(loaded, existing_install);
    Result<> written = loaded.must_write ? write_settings_file(path, loaded.document) : Result<>();
    // Removed only once the settings are written; before that the recovery file is the one place
    // on disk that holds these changes.
    if (recovered && written) remove_recovery(recovery_file(path));
    // Set after the failed write, so at first it is in memory alone. The next write that succeeds
    // takes it to the file together with the merged changes, and the next start then knows not to
    // merge them twice.
    if (recovered && !written) loaded.document.set(taken_key, mark_of(recovery_file(path)));
    return Attempt{std::make_unique<Settings>(path, std::move(loaded.document), loaded.coach_features),
                   std::move(written)};
}

// For a run that can't read the settings: what the last such run left, else the settings' copy, else those of a new
// user
std::unique_ptr<Settings> settings_that_stand_in() {
    const auto path = settings_path();
    const fs::path recovery = path ? recovery_file(*path) : fs::path();  // without one they live in memory alone
    auto earlier = read_settings_file(recovery);
    if (earlier && stands_in(earlier->document))
        return std::make_unique<Settings>(recovery, std::move(earlier->document));
    const auto copy = path ? read_json(copy_of(*path)) : fail("no folder");
    Loaded began{.document = copy ? unseal_settings(*copy, *path).document : fresh_install()};
    // Counts as an existing install even when the values are those of a new user, because settings
    // that can't be read may well be there.
    bring_up_to_date(began, true);
    SettingsDocument document = stand_in_from(std::move(began.document));
    // This run will write over what one of an earlier release has changed.
    if (earlier && !is_out_of_date(recovery, *path))
        document = with_changes_of_earlier_release(std::move(document), earlier->document);
    return std::make_unique<Settings>(recovery, std::move(document));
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
    // At most three attempts with 200 ms between them. Settings that were read but not written are
    // tried again too, each time from the file, and the last attempt's result is what counts. When
    // the sleep is cut short, what there is so far is used.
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
    log::error(target, "settings load failed; continuing with what stands in for them",
               {{"err", loaded.error().text()}});
    return settings_that_stand_in();
}

}
