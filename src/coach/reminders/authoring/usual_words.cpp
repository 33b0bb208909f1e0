#include "coach/reminders/authoring/usual_words.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/text.hpp"
#include "base/game/champion_identity.hpp"
#include "base/game/condition_kinds.hpp"
#include "coach/reminders/phrases/phrase_words.hpp"
#include "coach/reminders/rules/item_catalogue.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t inhibitor_is_back = 300, inhibitor_is_soon_back = 120;  // seconds after its fall

class UsualWords {
public:
    UsualWords(const Json& conditions, std::uint64_t delay, std::string_view locale)
        : conditions_(conditions), delay_(delay), locale_(locale) {}

    std::optional<std::string> all() const {
        std::string said;
        for (const Json& condition : conditions_.items()) {
            if (condition_kind(condition) == ConditionKind::roster) continue;  // it only says whom another one is about
            const auto words = words_of(condition);
            if (!words) return {};
            said += fmt::format("{}{}", said.empty() ? "" : native_text(locale_, "usual.joint"), *words);
        }
        return said.empty() ? std::nullopt : std::optional(std::move(said));
    }

private:
    std::optional<std::string> words_of(const Json& condition) const {
        switch (condition_kind(condition)) {
            case ConditionKind::stat:
                return of_player(condition, text_of(condition["metric"]));
            case ConditionKind::death:
            case ConditionKind::respawn:
            case ConditionKind::item:
                return of_player(condition, text_of(condition["kind"]));
            case ConditionKind::enemy_role_unseen:
            case ConditionKind::enemy_jungler_unseen:
                return condition.contains("mode") ? std::nullopt : about(condition, "unseen");
            case ConditionKind::enemy_jungler_seen:
                return about(condition, "jungler_seen");
            case ConditionKind::at_time:
                return at_time(condition["value"].as_f64().value_or(0));
            case ConditionKind::objective_spawn:
                return about(condition, "spawns_soon");
            case ConditionKind::objective_state:
                return text_of(condition["state"]) == "up" ? about(condition, "is_up") : std::nullopt;
            case ConditionKind::structure_state:
                return about(condition, structure_event(condition));
            default:
                return {};
        }
    }

    std::string structure_event(const Json& condition) const {
        const bool is_inhibitor = text_of(condition["metric"]) == "inhib_open";
        return fmt::format("{}_{}", text_of(condition["team"]),
                           !is_inhibitor                      ? "turret"
                           : delay_ >= inhibitor_is_back      ? "inhibitor_back"
                           : delay_ >= inhibitor_is_soon_back ? "inhibitor_soon"
                                                              : "inhibitor");
    }

    std::optional<std::string> of_player(const Json& condition, std::string_view event) const {
        if (one_of(condition["compare"], {"lt", "lte"})) return {};  // "less than 60 CS" has no usual words
        const bool is_own = text_of(condition["position"]) == "self" && text_of(condition["team"]) == "my";
        return about(condition, fmt::format("{}{}", is_own ? "own_" : "", event));
    }

    std::optional<std::string> about(const Json& condition, std::string_view event) const {
        const auto text = find_native_text(locale_, fmt::format("usual.{}", event));
        const auto thing = thing_of(condition);
        if (!text || !thing) return {};
        const auto who = text->contains("{who}") ? player_of(condition) : "";
        const double count = condition["value"].as_f64().value_or(0);
        if (!who || (count == 1 && text->contains("{n}"))) return {};  // "1 kills"
        const std::string said = fmt::format(fmt::runtime(*text), fmt::arg("who", *who), fmt::arg("thing", *thing),
                                             fmt::arg("n", fmt::format("{:.0f}", count)));
        return ascii_upper(said.substr(0, 1)) + said.substr(1);
    }

    // Conditions about a role stand beside one that names the champion whom it is about.
    std::optional<std::string> player_of(const Json& condition) const {
        const auto conditions = conditions_.items();
        const auto champion = std::ranges::find_if(conditions, [](const Json& each) {
            return condition_kind(each) == ConditionKind::roster && each.contains("championKey");
        });
        const Json& named = condition.contains("championKey") || champion == conditions.end() ? condition : *champion;
        if (const auto key = named["championKey"].as_text()) return everyday_champion_name(*key, locale_);
        constexpr PhraseWord roles[] = {
            {"TOP", "top"}, {"JUNGLE", "jungler"}, {"MID", "mid"}, {"ADC", "adc"}, {"SUPPORT", "support"}};
        const bool is_jungler = condition_kind(condition) == ConditionKind::enemy_jungler_unseen;
        const std::string_view position = is_jungler ? "JUNGLE" : text_of(condition["position"]);
        if (position == "any") return "{champion}";  // whoever it will be
        const char* side = text_of(condition["team"]) == "my" ? "ally" : "enemy";
        const auto role = meaning_of(roles, position);
        const auto name = position == "self" ? find_native_text(locale_, "word.player.opponent")
                          : role             ? find_native_text(locale_, fmt::format("word.player.{}_{}", side, *role))
                                             : std::nullopt;
        return name ? std::optional(std::string(*name)) : std::nullopt;
    }

    // The item or the monster; nothing where it has no name, and empty where there is none
    std::optional<std::string_view> thing_of(const Json& condition) const {
        if (const auto objective = condition["objective"].as_text())
            return find_native_text(locale_, fmt::format("word.objective.{}", *objective));
        if (condition_kind(condition) != ConditionKind::item) return "";
        if (const auto category = condition["category"].as_text())
            return find_native_text(locale_, fmt::format("usual.thing.{}", *category));
        const auto id = condition["itemId"].as_u64();
        return id ? item_display_name(*id, locale_ == "en-US") : std::nullopt;
    }

    std::string at_time(double seconds) const {
        constexpr std::int64_t minute = 60;
        const auto whole = static_cast<std::int64_t>(std::round(seconds));
        return native_text(locale_, whole % minute == 0 ? "usual.minute" : "usual.time",
                           fmt::arg("minutes", whole / minute), fmt::arg("seconds", whole % minute));
    }

    const Json& conditions_;
    const std::uint64_t delay_;
    const std::string_view locale_;
};

}

std::optional<std::string> usual_words(const Json& conditions, std::uint64_t delay, std::string_view locale) {
    return UsualWords(conditions, delay, locale).all();
}

std::optional<std::string> words_of_likely_event(std::string_view phrase, std::string_view locale) {
    const std::size_t name = phrase.find("「");
    const auto named = name == phrase.npos ? std::nullopt : unquote(phrase.substr(name));
    if (!named) return {};
    const std::string who = everyday_champion_name(named->first, locale);
    std::string_view event = named->second;
    if (event == "回家了") return native_text(locale, "usual.may_have_recalled", fmt::arg("who", who));
    if (!take_start(event, "等级达到")) return {};
    return native_text(locale, "usual.may_be_level", fmt::arg("who", who), fmt::arg("n", event));
}

}
