/*
 * Writes out answers whose voice line and caption came with the plan, after checking them and
 * fitting them to their limits. The caption may grow by a travel time taken from the facts and by
 * what was assumed of the player's place, and is then finished by rules that depend on the family.
 * Beside the words goes a piece of evidence that names their source. answer_in_its_words leads
 * through these steps, while finish_gank_caption also serves other callers.
 */
#include "coach/questions/families/service_words.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/text.hpp"
#include "coach/questions/answer_phrases.hpp"
#include "coach/questions/caption_texts.hpp"
#include "coach/questions/families/families.hpp"
#include "coach/questions/ganks/gank_timing.hpp"

namespace tarnivel::coach::families {

namespace {

// How long the player needs to where the plan sends him: to a place, or to a teammate who is seen
std::optional<std::uint64_t> travel_seconds_to(const Json& facts, std::string_view destination) {
    // Places are looked up first, as they have a table of their own. Otherwise the destination is
    // taken for a player's id, and an enemy with that id gives no time.
    if (const auto known = facts["travelFromSelf"]["seconds"][destination].as_u64()) return known;
    for (const Json& player : facts["players"].items())
        if (player["id"].as_text() == destination && player["side"].as_text() == "ally")
            return player["travelFromSelfSec"].as_u64();
    return {};
}

// Monsters that share a pit share a name: "elder" is told as the dragon's place, "herald" and
// "grubs" as the baron's. What isn't listed is taken for a teammate.
std::string_view place_key(std::string_view destination) {
    if (one_of(destination, {"dragon", "elder"})) return "place.dragon";
    if (one_of(destination, {"herald", "baron", "grubs"})) return "place.baron";
    if (destination == "top") return "place.top";
    if (destination == "mid") return "place.mid";
    return destination == "bot" ? "place.bot" : "place.ally";
}

// Empty when the time is unknown, so that the caller can append the result without a test.
std::string travel_sentence(const QuestionInputs& in, std::string_view destination) {
    const auto seconds = travel_seconds_to(in.facts, destination);
    if (!seconds) return {};
    return native_text(in.locale, "answer.travel",
                       fmt::arg("time", timing_phrase(static_cast<double>(*seconds), in.locale)),
                       fmt::arg("place", native_text(in.locale, place_key(destination))));
}

// What the answer assumes of the player's place comes first, whatever has to be cut for it.
std::string with_assumption(const QuestionInputs& in, std::string caption) {
    // Counted in characters and not in bytes, with the comma included. An assumption of 12
    // characters makes a prefix of 13 and leaves 47 for the caption.
    constexpr std::size_t most = 60;
    const std::string_view assumption = text_of(in.facts["selfPosition"]["assumption"]);
    if (assumption.empty() || caption.contains(assumption)) return caption;
    const std::string prefix = std::string(assumption) + "，";
    const std::size_t length = count_characters(prefix);
    // The length is compared before it is subtracted, because both numbers are unsigned and a
    // longer prefix would wrap around to a huge limit.
    return prefix + (length > most ? caption : clip_caption(caption, most - length));
}

// Starts as plain advice of the model. For the two families below the source is replaced when the
// plan holds an object with the assessment; a missing or malformed one leaves "model_advice"
// standing.
Json evidence_of_words(const QuestionInputs& in, std::string_view family) {
    Json evidence = Json::object({{"source", "model_advice"}, {"snapshotId", in.snapshot_id}});
    const auto rest_on = [&](std::string_view source, std::string_view key, const Json& value) {
        if (!value.is_object()) return;
        evidence.set("source", source);
        evidence.set(key, value);
    };
    if (family == "gank_risk") rest_on("bounded_gank_assessment", "gankRisk", in.plan["gankEvidence"]);
    if (family == "fight_assessment") rest_on("bounded_target_assessment", "target", in.plan["targetEvidence"]);
    return evidence;
}

}

// The timing sentence is taken off, the rest is finished, and the sentence is put back untouched,
// so that shortening can't cut into it. This works if the caption ends with exactly the text that
// gank_time_estimate gives now; otherwise the caption is finished as a whole.
std::string finish_gank_caption(const QuestionInputs& in, std::string_view caption) {
    const std::string timing = gank_time_estimate(in.facts, in.locale).value_or("");
    if (timing.empty() || !caption.ends_with(timing)) return finish_caption(caption, in.locale);
    caption.remove_suffix(timing.size());
    return finish_caption(caption, in.locale) + (in.locale == "en-US" ? " " : "") + timing;
}

Result<Json> answer_in_its_words(const QuestionInputs& in) {
    constexpr std::size_t longest_caption = 600;
    const std::string_view family = text_of(in.plan["family"]);
    const std::string_view line = trim(text_of(in.plan["voiceLine"])), told = trim(text_of(in.plan["caption"]));
    // Blank after trimming counts as missing. The limit applies to the caption as it came, before
    // a travel sentence is added.
    if (line.empty() || told.empty() || count_characters(told) > longest_caption) return std::unexpected(invalid());
    std::string caption(told);
    if (const auto destination = in.plan["destination"].as_text()) caption += travel_sentence(in, *destination);
    // Comes after the travel sentence, so when space runs out that sentence at the end is cut
    // first and the assumption in front stays.
    if (in.locale != "en-US" && family == "participation_brief") caption = with_assumption(in, std::move(caption));
    return answer_json(family, clip_voice_line(line, in.locale),
                       family == "gank_risk" ? finish_gank_caption(in, caption) : finish_caption(caption, in.locale),
                       evidence_of_words(in, family));
}

}
