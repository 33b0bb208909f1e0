/*
 * Reads the reminder library from the settings, keeps the parsed result in a cache and writes
 * changes back. A reader gets the cached library as long as its key, made of storage key, presence
 * and revision, still fits; otherwise the document is parsed, or a first library is made from
 * older formats and the program's packs. Each write goes through commit_reminder_library, which
 * stamps the revision, picks the format and empties the cache. Libraries are handed out as shared
 * constants, so a change begins with a copy.
 */
#include "coach/reminders/library/stored_library.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "coach/reminders/library/library_edits.hpp"
#include "coach/reminders/library/library_loading.hpp"
#include "coach/reminders/library/pack_installation.hpp"
#include "platform/web_view/application.hpp"
#include "services/settings/client_locale.hpp"
#include "services/settings/setting_readers.hpp"
#include "services/settings/stand_in.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach::reminder_library"};

constexpr std::string_view key_v4 = "coachReminderLibraryV4", key_v3 = "coachReminderLibraryV3",
                           key_v2 = "coachReminderLibraryV2", key_v1 = "coachReminderLibraryV1",
                           key_custom = "coachCustomRemindersV1";

// The raw document with the key that tells whether a cached library still belongs to it.
struct StoredLibrary {
    StoredLibraryKey key;
    settings::SettingValue document;
};
StoredLibrary stored_library(const settings::SettingsDocument& settings) {
    // The newest format wins by its mere presence, even if its value can't be read; parse_stored
    // then judges it, without falling back to the older one.
    const std::string_view key = settings.contains(key_v4) ? key_v4 : key_v3;
    settings::SettingValue document = settings.read(key);
    StoredLibraryKey stored{std::string(key), static_cast<bool>(document), document["revision"].as_u64()};
    return {std::move(stored), std::move(document)};
}

Result<ReminderRuntime*> runtime_of(const bridge::ServiceContext& context) {
    if (auto* runtime = context.application.managed().find<ReminderRuntime>()) return runtime;
    return fail("runtime_unavailable");
}

Result<SharedLibrary> parse_stored(const StoredLibrary& stored) {
    // Only a document under the V4 key must name its schema. A revision is needed under either
    // key, as the cache relies on it to notice changes.
    const bool is_tagged = stored.key.storage_key != key_v4 || text_of(stored.document["schemaVersion"]) == library_v4;
    if (!is_tagged || !stored.key.revision) return fail("invalid_reminder_library");
    return std::make_shared<const ReminderLibrary>(TRY(load_reminder_library(*stored.document)));
}

LegacyReminders legacy_reminders(const settings::SettingsDocument& document) {
    return {.library_v3 = document[key_v3],
            .library_v2 = document[key_v2],
            .library_v1 = document[key_v1],
            .custom_rules = document[key_custom]};
}

// A new user begins with the program's own packs. Where that can't be stored, he begins without them.
Result<SharedLibrary> first_library(const bridge::ServiceContext& context, ReminderRuntime& runtime) {
    // Two first readers could both find nothing stored and each seed a library. The second waits
    // here, then finds in the fresh document below what the first has written.
    const std::lock_guard one(runtime.first_library_lock);
    const settings::SettingsDocument document = context.settings.document();
    if (const StoredLibrary stored = stored_library(document); stored.document) return parse_stored(stored);
    const auto made = std::make_shared<const ReminderLibrary>(TRY(upgrade_library_v3(legacy_reminders(document))));
    // Upgraded reminders are returned without being stored; they are written in the new form with
    // the first real change.
    if (settings::has_reminders(document)) return made;
    // Who only can't read his own reminders gets no others in their place.
    const bool stands_in = settings::stands_in(document);
    ReminderLibrary seeded = *made;
    if (!stands_in) seed_official_general_packs(seeded, settings::client_locale_from_settings(context.settings));
    // With no packs added there is nothing to store, unless the settings only stand in for
    // unreadable ones; then the library is committed all the same.
    if (seeded == *made && !stands_in) return made;
    seeded.schema_version = library_v4;
    // The upgraded library is the old state here, so the seeded one gets the revision after it.
    auto stored = commit_reminder_library(context, std::move(seeded), *made);
    const auto take_as_given = [](settings::SettingsDocument& changed) -> Result<> {
        settings::take_as_given(changed, key_v4);
        return {};
    };
    if (stored && stands_in) TRY(context.settings.change_settings(take_as_given, settings::Settings::Unwritten::kept));
    // A failed commit isn't passed on: the caller gets the unseeded library.
    return stored ? *stored : made;
}

// What a rule was saved from is kept as long as the rule.
void prune_review_sources(ReminderLibrary& library) {
    const RuleIds ids = library_rule_ids(library);
    std::erase_if(library.review_sources, [&](const ReviewSource& source) { return !ids.contains(source.rule_id); });
}

Result<ReminderLibrary> bump_reminder_library_revision(ReminderLibrary changed, const ReminderLibrary& old) {
    // Pruning comes before the comparison, so that dropping a source counts as a change of its
    // own.
    prune_review_sources(changed);
    if (changed == old) return changed;
    // Whatever revision the changed copy carries, the new one follows from the old: 7 becomes 8,
    // and an unchanged library keeps 7.
    changed.revision = old.revision;
    TRY(bump_revision(changed));
    return changed;
}

// An older version of the program may still want to read the library.
void store_library(settings::SettingsDocument& document, const ReminderLibrary& library, bool has_branches) {
    if (library.schema_version == library_v4) {
        document.set(key_v4, reminder_library_json(library));
        return;
    }
    // The V2 form is written only while branches are off and no V3 document exists, since V3 would
    // be read in preference to it. A library that V2 can't express goes to V3.
    auto older = has_branches || document.contains(key_v3) ? std::nullopt : library_as_v2_document(library);
    if (older)
        document.set(key_v2, std::move(*older));
    else
        document.set(key_v3, reminder_library_json(library));
}

}

StoredLibraryKey stored_library_key(const settings::Settings& settings) {
    return stored_library(settings.document()).key;
}

Result<SharedLibrary> current_reminder_library(const bridge::ServiceContext& context) {
    ReminderRuntime& runtime = *TRY(runtime_of(context));
    settings::SettingsDocument settings = context.settings.document();
    StoredLibrary stored = stored_library(settings);
    // The lock ends with this statement. It must, because first_library can commit, and that locks
    // the cache again. Without a stored document there is no revision to go by, so the settings
    // themselves are compared.
    if (const auto cache = runtime.library_cache.lock();
        cache->library && cache->stored == stored.key && (stored.document || cache->settings.same_values(settings)))
        return *cache->library;

    auto library = stored.document ? parse_stored(stored) : first_library(context, runtime);
    if (!library) log::warn(target, "reminder library refused", {{"error", library.error().text()}});
    // A refusal is cached like a library, so the same broken document is parsed and logged once,
    // not at each call.
    if (stored.document) settings = {};  // its revision will tell of a change
    *runtime.library_cache.lock() = {
        .library = library, .stored = std::move(stored.key), .settings = std::move(settings)};
    return library;
}

Result<SharedLibrary> commit_reminder_library(const bridge::ServiceContext& context, ReminderLibrary changed,
                                              const ReminderLibrary& old) {
    ReminderRuntime& runtime = *TRY(runtime_of(context));
    // Read before change_settings, so that the callback works on its document alone.
    const bool has_branches = settings::reminder_multi_enabled(context.settings);
    ReminderLibrary stamped = TRY(bump_reminder_library_revision(std::move(changed), old));
    const bool was_v4 = old.schema_version == library_v4, has_changed = stamped.revision != old.revision;
    TRY(context.settings.change_settings([&](settings::SettingsDocument& document) -> Result<> {
        // If a V4 library has appeared since the caller read an older one, writing would replace
        // it with a change of outdated rules.
        if (!was_v4 && document.contains(key_v4)) return fail("reminders_changed");
        if (!has_changed) return {};
        // Taken once, on the move to V4, from the same document that is being written. Later
        // commits keep it, which lets legacy_reminders_changed notice when the older data is
        // edited afterwards.
        if (stamped.schema_version == library_v4 && !was_v4)
            stamped.legacy_fingerprint = legacy_library_fingerprint_v3(legacy_reminders(document));
        store_library(document, stamped, has_branches);
        return {};
    }));
    // Emptied only after the settings have taken the change, so a failed write leaves the cache
    // valid.
    if (has_changed) *runtime.library_cache.lock() = {};
    return std::make_shared<const ReminderLibrary>(std::move(stamped));
}

bool legacy_reminders_changed(const settings::Settings& settings, const ReminderLibrary& library) {
    // Without a fingerprint there is nothing to compare with, which counts as unchanged.
    if (!library.legacy_fingerprint) return false;
    const LegacyReminders legacy = legacy_reminders(settings.document());
    return *library.legacy_fingerprint != (library.schema_version == library_v4 ? legacy_library_fingerprint_v3(legacy)
                                                                                : legacy_library_fingerprint(legacy));
}

Result<> advance_reminder_execution_epoch(const bridge::ServiceContext& context) {
    // Held from reading to commit, so that no other command that takes this lock can store a
    // library in between and have its change overwritten.
    const std::lock_guard one(TRY(runtime_of(context))->library_command_lock);
    const SharedLibrary library = TRY(current_reminder_library(context));
    ReminderLibrary changed = *library;
    TRY(bump_execution_epoch(changed));
    TRY(commit_reminder_library(context, std::move(changed), *library));
    return {};
}

}
