/*
 * Cuts out of a line the words that say whose Flash is gone. extract_flash_subject has the line
 * rewritten into a few fixed phrases, looks for the first marker and takes what stands before it,
 * or after it when nothing does. extract_homophone_subject works on the merely normalised line and
 * looks for "flash" behind a word that sounds like a verb of casting. Both give nothing when words
 * are left over that they can't explain, and neither checks whether the subject names anybody.
 */
#include "coach/voice/flash/report_subject.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "coach/voice/flash/report_text.hpp"

namespace tarnivel::coach {

namespace {

// These are matched after rewrite_report_text, so the phrases it produces, such as "没闪" and "flash
// on cooldown", must stay in this list.
const Words markers{"没有闪现",
                    "没有闪",
                    "没闪现",
                    "没闪",
                    "无闪现",
                    "无闪",
                    "交了闪现",
                    "交了个闪现",
                    "交了一个闪现",
                    "交了个闪",
                    "交闪了",
                    "交闪",
                    "把闪现交了",
                    "把闪交了",
                    "闪交了",
                    "闪现交了",
                    "闪现用了",
                    "闪现没了",
                    "闪现用掉了",
                    "闪现交掉了",
                    "闪用掉了",
                    "闪现了",
                    "闪了",
                    "闪走了",
                    "no flash",
                    "without flash",
                    "used flash",
                    "burned flash",
                    "burnt flash",
                    "popped flash",
                    "blew flash",
                    "spent flash",
                    "flashed",
                    "flash down",
                    "flashes down",
                    "flash missing",
                    "flash gone",
                    "flash burned",
                    "flash burnt",
                    "flash used",
                    "flash on cooldown",
                    "flash unavailable"};

// What may stand around the marker without saying more
const Words before_marker{"has", "have", "is", "was", "just", "already", "currently", "now"};
const Words introducers{"on ", "for ", "from ", "的是"};
const Words particles{"了啊",
                      "了呀",
                      "了",
                      "啦",
                      "啊",
                      "呀",
                      "哈",
                      "哦",
                      "喔",
                      "just now",
                      "now",
                      "currently",
                      "at the moment",
                      "anymore",
                      "left",
                      "right now",
                      "already",
                      "again",
                      "on me",
                      "at me"};
// The empty entry lets a line end right after the marker or its particles.
const Words requests{"",
                     "记一下",
                     "记录一下",
                     "记下",
                     "记上",
                     "记着",
                     "你记一下",
                     "帮我记一下",
                     "帮我记录一下",
                     "请记一下",
                     "请记录一下",
                     "please",
                     "please record it",
                     "please log it",
                     "record it",
                     "log it",
                     "track it",
                     "timer please",
                     "please start the timer",
                     "start the timer",
                     "start a timer"};
const Words determiners{"their", "his", "her", "the", "a"};

struct Found {
    std::size_t at = std::string_view::npos;
    std::string_view marker;
};

// The first marker; of several at one place, the longest
Found first_marker(std::string_view text) {
    Found first;
    for (const std::string_view marker : markers) {
        const std::size_t at = find_term(text, marker);
        if (at == text.npos) continue;
        // The longest must win: were "没有闪" taken from "没有闪现", the "现" left behind would count as
        // an unknown word and the line as no report.
        if (at < first.at || (at == first.at && marker.size() > first.marker.size())) first = {at, marker};
    }
    return first;
}

// The last of several words; empty when the text is a single one
std::string_view last_word(std::string_view text) {
    // Because a single word gives an empty result, stripping word by word stops before the subject
    // is used up: "just" alone stays "just".
    const std::size_t space = text.rfind(' ');
    return space == text.npos ? std::string_view() : text.substr(space + 1);
}

std::string_view without_last_word(std::string_view text) { return trim_end(text.substr(0, text.rfind(' '))); }

// Takes particles off until none fits; what is left must be a request as a whole. "right now
// please" loses "right now", and "please" is a known request. The loop ends because
// starts_with_term refuses empty terms, so each round shortens the text.
bool is_trailing_filler(std::string_view rest) {
    while (true) {
        const auto* const particle =
            std::ranges::find_if(particles, [&](std::string_view each) { return starts_with_term(rest, each); });
        if (particle == particles.end()) return one_of(rest, requests);
        rest = trim(rest.substr(particle->size()));
    }
}

// "no flash on zed"
std::optional<std::string> subject_after_marker(std::string_view rest) {
    for (const std::string_view introducer : introducers)
        if (rest.starts_with(introducer)) {
            rest.remove_prefix(introducer.size());
            // The text comes in trimmed, so "on " has something behind it; "的是" may stand at the
            // very end and then names nobody.
            return rest.empty() ? std::nullopt : std::optional<std::string>(rest);
        }
    return {};
}

// The word must be listed among the verb's homophones with a sound that is also one of the verb's
// own pronunciations.
bool sounds_like(const Json& form, std::string_view word) {
    const auto sounds = texts_of(form["pronunciations"]);
    return std::ranges::any_of(texts_of(form["homophones"][word]), [&](const std::string& sound) {
        return std::ranges::find(sounds, sound) != sounds.end();
    });
}

}

// Traced: "please record zed just used his flash" is rewritten to end in "used flash"; the request
// goes from the front and "just" from the end, which leaves "zed". Questions and denials have
// already been turned away by rewrite_report_text.
std::optional<std::string> extract_flash_subject(std::string_view line) {
    const auto text = rewrite_report_text(line);
    if (!text) return {};
    const Found found = first_marker(*text);
    if (found.marker.empty()) return {};

    // The pieces below are views into text, so the subject is copied into a string before it is
    // returned.
    const std::string_view all = *text;
    std::string_view subject = trim(strip_request_prefixes(all.substr(0, found.at)));
    while (one_of(last_word(subject), before_marker)) subject = without_last_word(subject);
    const std::string_view rest = trim(all.substr(found.at + found.marker.size()));
    if (subject.empty()) return subject_after_marker(rest);
    // Unknown words behind the marker may change what the line says, so it is dropped rather than
    // half understood.
    return is_trailing_filler(rest) ? std::optional<std::string>(subject) : std::nullopt;
}

// "enemy mid blue his flash" loses "his", then "blue" is taken for "blew", and "enemy mid" is the
// subject.
std::optional<std::string> extract_homophone_subject(std::string_view line) {
    constexpr std::string_view flash = "flash";
    const std::string normal = normalize_report_text(line);
    // rewrite_report_text isn't used here, so its test for questions, denials and the own team has
    // to be made separately.
    if (is_excluded_report(normal)) return {};

    const std::string_view text = normal;
    std::optional<std::string> subject;
    for (std::size_t at = find_word(text, flash); at != text.npos; at = find_word(text, flash, at + flash.size())) {
        if (!is_trailing_filler(trim(text.substr(at + flash.size())))) continue;
        std::string_view before = trim_end(text.substr(0, at));
        if (one_of(last_word(before), determiners)) before = without_last_word(before);
        const std::string_view verb = last_word(before);
        // With a single word or none before "flash" there is no room for both a name and a verb.
        if (verb.empty()) return {};
        if (!cast_verb_for_homophone(verb)) continue;
        if (subject) return {};  // which one is meant?
        subject = trim(strip_request_prefixes(without_last_word(before)));
    }
    return subject;
}

// A word that sounds like two of the verbs gives nothing, as does one that sounds like none. The
// word list is loaded at the first call and kept.
std::optional<std::string> cast_verb_for_homophone(std::string_view word) {
    static const Json lexicon = json_resource("voice/cast_verbs.json");
    std::optional<std::string> verb;
    for (const auto& [form, sounds] : lexicon["forms"].members()) {
        if (!sounds_like(sounds, word)) continue;
        if (verb) return {};
        verb = form;
    }
    return verb;
}

}
