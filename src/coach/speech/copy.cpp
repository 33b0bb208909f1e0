/*
 * Supplies the texts of short spoken lines and recognises them again in finished cards. Texts come
 * from JSON resources, loaded once on first use, or from the native texts where a name must be
 * filled in or no fixed line exists. attach_fixed_line goes the other way: locale and text lead to
 * a line's id and duration, provided that the decision is of a fitting kind. That match is exact,
 * so a builder and the resource must agree to the letter.
 */
#include "coach/speech/copy.hpp"
#include <algorithm>
#include <array>
#include <unordered_map>
#include "base/core/failures.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/resources.hpp"
#include "base/core/text.hpp"
#include "base/game/roles.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view zh = "zh-CN", en = "en-US";

const Json& fixed_lines() {
    static const Json lines = json_resource("voice/fixed_lines.json");
    return lines;
}
const Json& copy_references() {
    static const Json references = json_resource("voice/copy_reference.json");
    return references;
}

struct FixedLine {
    std::string_view id;
    std::int64_t duration_ms;
};
using FixedLines = std::unordered_map<std::string, FixedLine>;  // by locale and text

const FixedLines& fixed_voice_line_index() {
    // Only numbers are taken from the local durations; the ids are views into fixed_lines(), which
    // is static and outlives the index.
    static const FixedLines index = [] {
        const Json durations = json_resource("voice/fixed_line_durations.json");
        FixedLines lines;
        for (std::string_view locale : {zh, en})
            for (const Json& line : fixed_lines()["locales"][locale].items()) {
                const auto id = line["id"].as_text();
                const auto duration = id ? durations["locales"][locale][*id].as_i64() : std::nullopt;
                // A line without an id or a duration stops the program on first use of the index,
                // so both resources have to be changed together.
                if (!duration) panic("fixed voice duration");
                // Two lines with the same text in one locale share a key, and the later one
                // replaces the earlier.
                lines[fmt::format("{}\n{}", locale, line["text"].as_text().value_or(""))] = {*id, *duration};
            }
        return lines;
    }();
    return index;
}

// "notice.enemy.TOP"; without a role that is known, the text for any enemy
std::string text_of_role(std::string_view text, std::string_view role) {
    return fmt::format("{}.{}", text, is_match_role_label(role) ? role : "");
}

struct Objective {
    std::string_view key, en;
    int notice_lead;  // seconds
};
// notice_lead is the exact lead that an advisor notice must have to get a text, and the one that
// objective_advisory_lead_secs hands out, so both stay in step.
constexpr std::array<Objective, 5> objectives{{{"dragon", "Dragon", 35},
                                               {"elder", "Elder Dragon", 35},
                                               {"baron", "Baron", 65},
                                               {"herald", "Rift Herald", 35},
                                               {"voidgrubs", "Void Grubs", 35}}};

const Objective* objective_of(std::string_view key) {
    const auto found = std::ranges::find(objectives, key, &Objective::key);
    return found == objectives.end() ? nullptr : &*found;
}

// A fixed text may stand in a decision of another kind by chance.
bool fits(std::string_view id, const Json& speech) {
    const Json& decision = speech["decision"];
    // "ward:TOP" splits into family "ward:" and key "TOP". Without a colon, npos + 1 wraps to 0,
    // the family is empty and no case below fits.
    const std::string_view schema = text_of(decision["schemaVersion"]), kind = text_of(decision["kind"]),
                           event = text_of(decision["eventKey"]), family = id.substr(0, id.find(':') + 1),
                           key = id.substr(family.size());
    if (family == "resource:") return schema == "coach_resource_countdown_v1" || schema == "advisor_notice_v1";
    if (family == "return:") return speech["queuePolicy"].as_text() == "lane_return";
    if (family == "supply:") return kind == "supply_planning";
    if (family == "danger:") return speech["urgent"].as_bool() == true && decision["verdict"].as_text() == "danger";
    if (family == "opening:")
        return schema == "coach_notice_v1" && kind == "opening" && event.starts_with("notice:warding:");
    // A missing sighting time becomes -1 and fails, while 0 passes.
    if (family == "sighting:")
        return schema == "coach_notice_v1" && kind == "custom" && event.starts_with("notice:") &&
               decision["sightingGameTime"].as_f64().value_or(-1) >= 0;
    if (family == "ward:") return schema == "ward_notice_v1" && decision["targetRole"].as_text() == key;
    // The key has to agree in three places: "companion:win" needs kind "win" and an event key that
    // begins with "companion-event:win:".
    return family == "companion:" && schema == "companion_voice_event_v1" && kind == key &&
           decision["grantsActionPermission"].as_bool() == false &&
           event.starts_with(fmt::format("companion-event:{}:", key));
}

}

// The returned view points into the static resource, so it stays valid after the call; an unknown
// id gives an empty one.
std::string_view lookup_copy_text(std::string_view id, std::string_view locale) {
    for (const Json& line : fixed_lines()["locales"][locale].items())
        if (line["id"].as_text() == id) return text_of(line["text"]);
    return {};
}

const Json& copy_reference_entry(std::string_view key) {
    static const Json none;
    const Json& id = copy_references()["references"][key];
    // A key without a reference has a null id, which must not match a catalog entry that lacks a
    // transcriptId.
    for (const Json& entry : copy_references()["catalog"].items())
        if (!id.is_null() && entry["transcriptId"] == id) return entry;
    return none;
}

Json build_copy_reference(const Json& entry) {
    Json reference = Json::object({{"kind", "velmora_audio_transcript"}});
    for (const char* key :
         {"transcriptId", "sourceUrl", "manifestUrl", "sourceSha256", "transcriptStatus", "remainingUncertainties",
          "probableIssueIds", "probableSelections", "humanListeningVerified"})
        reference.set(key, entry[key]);
    reference.set("adaptation", "reviewed_transcript_with_punctuation_and_tarnivel_tts");
    return reference;
}

std::string resource_copy_text(std::string_view objective, bool english) {
    if (!english) return std::string(lookup_copy_text(fmt::format("resource:{}", objective), zh));
    const Objective* known = objective_of(objective);
    if (!known) return {};
    // The spoken number comes from the copy reference and not from notice_lead. Where the
    // reference has none, "dragon" gives "Dragon will spawn in 30 seconds."
    const std::int64_t lead = copy_reference_entry(objective)["leadSeconds"].as_i64().value_or(30);
    return fmt::format("{} will spawn in {} seconds.", known->en, lead);
}

std::string return_copy_text(std::string_view role, std::string_view locale) {
    // Every locale other than en-US gets the Chinese line.
    if (locale != en) return std::string(lookup_copy_text(fmt::format("return:{}", role), zh));
    // JUNGLE is passed as no role and so gets the general text.
    return std::string(native_text(en, text_of_role("notice.returning", role == "JUNGLE" ? "" : role)));
}

std::string_view supply_copy_text(std::string_view cause, bool english) {
    return cause == "explicit" ? lookup_copy_text("supply:explicit", english ? en : zh) : std::string_view();
}

std::string advisor_notice_speech_text(const Json& notice, bool english) {
    const Objective* objective = objective_of(text_of(notice["objective"]));
    // The lead must match exactly: a dragon notice with 35 gets a text, one with 34 or without a
    // lead gets an empty string.
    return objective && notice["leadSeconds"].as_i64() == objective->notice_lead
               ? resource_copy_text(objective->key, english)
               : std::string();
}

std::optional<int> objective_advisory_lead_secs(std::string_view key) {
    const Objective* objective = objective_of(key);
    return objective ? std::optional(objective->notice_lead) : std::nullopt;
}

std::string ward_notice_speech_text(const Json& notice, bool english) {
    const std::string_view line =
        lookup_copy_text(fmt::format("ward:{}", text_of(notice["targetRole"])), english ? en : zh);
    // A role without a fixed line falls back to the general ward text.
    if (!line.empty()) return std::string(line);
    return std::string(native_text(locale_for(english), "notice.ward"));
}

std::string equipment_notice_speech_text(const Json& notice, bool english) {
    const std::string_view locale = locale_for(english), role = text_of(notice["targetRole"]);
    // A notice without an item name still makes a full sentence, with the general words for an
    // item.
    const auto name = notice["itemName"].as_text();
    return native_text(locale, "notice.equipment",
                       fmt::arg("enemy", native_text(locale, text_of_role("notice.enemy", role))),
                       fmt::arg("item", name.value_or(native_text(locale, "notice.some_item"))));
}

bool is_custom_sentence_notice(const Json& decision) {
    // A missing sentence number becomes 0 and falls outside the range, so such a notice isn't a
    // custom sentence.
    const std::uint64_t sentence = decision["sourceSentence"].as_u64().value_or(0);
    return decision["kind"].as_text() == "custom" && sentence >= 1 && sentence <= 1200;
}

std::size_t max_speech_chars(const Json& decision, bool english) {
    // A Chinese custom notice may have 120 characters when sourceSentence is 5, but 88 without it;
    // an English one may have 200 either way.
    if (decision["kind"].as_text() != "custom") return english ? 96 : 48;
    if (english) return 200;
    return is_custom_sentence_notice(decision) ? 120 : 88;
}

bool notice_speech_too_long(const Json& decision, bool english) {
    // Only coach notices are measured, and a text of exactly the limit still passes.
    return decision["schemaVersion"].as_text() == "coach_notice_v1" &&
           count_characters(text_of(decision["text"])) > max_speech_chars(decision, english);
}

Json voice_warmup_texts(std::string_view locale) {
    const bool english = locale == en;
    Json texts = Json::array();
    // The texts come from the same builders that serve the spoken lines, so a change of wording
    // there reaches the warm-up as well.
    for (std::string_view objective : {"dragon", "elder", "baron", "herald", "voidgrubs"})
        texts.push(resource_copy_text(objective, english));
    for (std::string_view role : {"TOP", "MID", "ADC", "SUPPORT"}) texts.push(return_copy_text(role, locale));
    texts.push(supply_copy_text("explicit", english));
    return texts;
}

void attach_fixed_line(Json& card) {
    Json& speech = card.member("speech");
    // Reading through a const reference picks the const subscript, so the lookup can't alter the
    // card.
    const Json& read = speech;
    const auto line =
        fixed_voice_line_index().find(fmt::format("{}\n{}", text_of(read["locale"]), text_of(read["text"])));
    // Without a matching line, or with one meant for another kind of decision, neither duration
    // nor id is set.
    if (line == fixed_voice_line_index().end() || !fits(line->second.id, speech)) return;
    speech.set("estimatedDurationMs", line->second.duration_ms);
    speech.set("fixedLineId", line->second.id);
}

}
