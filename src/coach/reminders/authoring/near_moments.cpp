/*
 * Keeps a request's doubt and its usual wording in step with certain events in `said`: while
 * `meant` is marked as doubtful the reason is noted, and once it isn't, that same reason is taken
 * back.
 */
#include "coach/reminders/authoring/near_moments.hpp"
#include "base/core/json_fields.hpp"
#include "base/game/sentences/moments.hpp"
#include "coach/reminders/authoring/usual_words.hpp"

namespace tarnivel::coach {

void heed_near_moment(LocalReminderRequest& request, std::string_view said, std::string_view meant) {
    constexpr std::pair<std::string_view, std::string_view> reasons[] = {
        {"等级达到", "enemy_level"}, {"回家了", "recall_unseen"}, {"从现在起", "from_now"}};
    for (const auto& [event, why] : reasons) {
        if (!said.contains(event) || (why == "enemy_level" && said.starts_with("我方"))) continue;
        const std::string_view reason =
            text_of(sentences::reminder_table()["refusals"][why][request.locale == "en-US" ? "en" : "zh"]);
        if (!meant.starts_with(sentences::perhaps)) {
            // A doubt with another reason stays.
            if (request.doubt == reason) request.doubt.clear();
            continue;
        }
        if (request.doubt.empty()) request.doubt = reason;
        // Replaces usual words but not his own; clearing the flag keeps a later event from
        // replacing them again.
        if (auto words = request.has_usual_text ? words_of_likely_event(said, request.locale) : std::nullopt) {
            request.text = *std::move(words);
            request.has_usual_text = false;
        }
    }
}

}
