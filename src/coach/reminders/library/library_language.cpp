/*
 * Exchanges the stored words of ready-made reminders for those of another language, where they
 * still match the old ones. Decks of official packs are compared with the pack's documents in both
 * languages; after that, rules in all decks and the loose ones are compared with the built-in
 * templates. For the stored library this runs as a task under the lock that library commands use,
 * and a result is committed and announced only if something changed.
 */
#include "coach/reminders/library/library_language.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "coach/reminders/library/builtin_templates.hpp"
#include "coach/reminders/library/pack_installation.hpp"
#include "coach/reminders/library/reminder_rules_runtime.hpp"
#include "coach/reminders/library/stored_library.hpp"
#include "coach/reminders/packs/official_packs.hpp"
#include "coach/reminders/packs/pack_document.hpp"
#include "platform/web_view/application.hpp"
#include "services/settings/client_locale.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach::reminder_library"};

// The same rule in both languages
struct Wording {
    // Holds references only, so both records must outlive it.
    const Json &before, &now;
};

// Decides field by field: if the player renamed a rule but left its text, the text is translated
// and the name stays.
void reword(Json& record, const Wording& wording, std::string_view key) {
    if (std::as_const(record)[key] == wording.before[key] && wording.now[key].is_text())
        record.set(key, wording.now[key]);
}

void reword_rule(Json& rule, const Wording& wording) {
    reword(rule, wording, "name");
    reword(rule, wording, "text");
    if (std::as_const(rule)["capsule"].is_object())
        reword(rule.member("capsule"), {wording.before["capsule"], wording.now["capsule"]}, "label");
}

// A rule that the player has given other words or another occasion is his own.
bool is_worded_like(const Json& rule, const Json& ready_made) {
    // Name or text is enough, so a rule with one of them reworded is still recognised and gets the
    // other translated.
    return rule["conditions"] == ready_made["conditions"] &&
           (rule["text"] == ready_made["text"] || rule["name"] == ready_made["name"]);
}

void translate_deck(Deck& deck, std::string_view locale, std::string_view other_locale) {
    const Json source = deck.source.value_or(Json());
    const std::string_view pack_id = text_of(source["id"]);
    const Json& entry = official_pack(official_reminder_packs(), pack_id);
    // The words can only be compared with the revision at hand. A deck installed from revision 3
    // is left alone when the pack is at revision 4.
    if (!is_official_deck(deck, pack_id) || entry.is_null() || source["revision"] != entry["revision"]) return;
    const auto before = check_pack_document(entry["locales"][other_locale]);
    const auto now = check_pack_document(entry["locales"][locale]);
    // The hash shows which language the deck was installed in. One that is in `locale` already
    // doesn't match the other language's document and ends here.
    if (!before || !now || json_content_hash(*before) != text_of(source["contentHash"])) return;

    const std::string origin = official_origin(pack_id, entry["revision"]);
    const Json &old_rules = (*before)["rules"], &new_rules = (*now)["rules"];
    for (Json& rule : deck.rules.items()) {
        // Rules from elsewhere that the player put into this deck are passed over.
        if (std::as_const(rule)["origin"].as_text() != origin) continue;
        // Rules are paired by position: the translation of `old_rules[2]` is `new_rules[2]`. Both
        // language documents of a pack must therefore list their rules in the same order.
        for (std::size_t i = 0; i < old_rules.size(); ++i)
            if (is_worded_like(rule, old_rules[i])) {
                reword_rule(rule, {old_rules[i], new_rules[i]});
                break;
            }
    }
    if (deck.name == text_of((*before)["name"])) deck.name = text_of((*now)["name"]);
    // Records the new language's document as the source. With the old hash left in place, the
    // check above would refuse to translate the deck back later.
    deck.source = official_source(pack_id, entry["revision"], *now);
}

void translate_templates(Json& rules, std::string_view locale) {
    // Any locale other than `en-US` is treated as Chinese.
    const bool to_english = locale == "en-US";
    for (Json& rule : rules.items())
        for (const Json& ready_made : builtin_reminder_templates().items()) {
            // Gives the templates the field names of a rule, so `reword_rule` can work with them.
            // They have no capsule, and so a rule's capsule label stays as it is.
            const Json chinese = Json::object({{"name", ready_made["nameZh"]}, {"text", ready_made["textZh"]}}),
                       english = Json::object({{"name", ready_made["nameEn"]}, {"text", ready_made["textEn"]}});
            const Wording wording{to_english ? chinese : english, to_english ? english : chinese};
            // Conditions aren't compared here, so name and text must both match.
            if (std::as_const(rule)["name"] != wording.before["name"] ||
                std::as_const(rule)["text"] != wording.before["text"])
                continue;
            reword_rule(rule, wording);
            break;
        }
}

Result<> translate_stored_library(const bridge::ServiceContext& context) {
    auto* runtime = context.application.managed().find<ReminderRuntime>();
    // A new player's first library is made in the right language.
    if (!runtime || !stored_library_key(context.settings).exists) return {};
    // Keeps a page's command from committing between the reading and the commit below.
    const std::lock_guard one(runtime->library_command_lock);
    const SharedLibrary library = TRY(current_reminder_library(context));
    ReminderLibrary changed = *library;
    translate_ready_made_texts(changed, settings::client_locale_from_settings(context.settings));
    // When the words are in the right language already, nothing is stored and no page is told.
    if (changed == *library) return {};
    TRY(commit_reminder_library(context, std::move(changed), *library));
    publish_reminder_rules_changed(context);
    return {};
}

}

void translate_ready_made_texts(ReminderLibrary& library, std::string_view locale) {
    for (Deck& deck : library.decks) {
        translate_deck(deck, locale, locale == "en-US" ? "zh-CN" : "en-US");
        translate_templates(deck.rules, locale);
    }
    translate_templates(library.loose_rules, locale);
}

void translate_stored_reminders(const bridge::ServiceContext& context) {
    // The task holds `context` by reference, so that must outlive it. A failure is logged and goes
    // no further; the stored library then keeps its words.
    context.tasks.start("language of the reminders", [&context](Scope&) {
        if (const auto translated = translate_stored_library(context); !translated)
            log::warn(target, "reminders keep their language", {{"err", translated.error().text()}});
    });
}

}
