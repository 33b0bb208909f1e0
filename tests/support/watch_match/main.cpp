#include <algorithm>
#include <csignal>
#include <cstdio>
#include "base/core/atomic_file.hpp"
#include "base/core/env_flags.hpp"
#include "platform/system/child_process.hpp"
#include "platform/system/monitors.hpp"
#include "platform/system/runtime_env.hpp"
#include "support/evening/player_stories.hpp"
#include "support/evening/scripted_evening.hpp"
#include "support/own_machine.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/played_match/made_up_match.hpp"
#include "support/played_match/match_stories.hpp"
#include "support/watch_match/drawn_game.hpp"
#include "support/watch_match/typed_question.hpp"

// Starts Tarnivel beside a League client, a game, a sidecar and a backend that only seem to be there, so that anybody
// can watch it at work: from the lobby through a draft and a match to its end, in about eight minutes. Ends with
// Tarnivel.
namespace tarnivel::test {
namespace {

constexpr std::int64_t own_player = 3;  // of the ten, in the middle lane

struct Player {
    std::string_view locale;
    bool wants_voice = true;
    std::string_view match = "";  // the name of a made-up one; empty for that with a draft
};

Program tarnivel_in(const fs::path& home, const std::string& program, const Player& player,
                    const ScriptedEvening& evening) {
    const fs::path data = home / "roaming" / app_identifier;
    fs::create_directories(data);
    fs::create_directories(home / "run");
    fs::permissions(home / "run", fs::perms(0700));
    replace_json(data / "settings.json",
                 Json::object({{"authSession", parsed(R"({"token": "t", "user": "watcher"})")},
                               {"clientLocale", player.locale},
                               {"activeVisualConfig", Json::object({{"coachVoiceEnabled", player.wants_voice},
                                                                    {"liveQuestionAnswersEnabled", true}})},
                               {"recordingPreferences", videos_in(home / "videos")}}))
        .value();
    Program tarnivel{.path = program, .environment = evening.environment()};
    tarnivel.environment.emplace_back("APPDATA", home / "roaming");
    tarnivel.environment.emplace_back("XDG_RUNTIME_DIR", home / "run");
    // Most desktops' sound server is found by that folder alone.
    if (const auto session = env("XDG_RUNTIME_DIR"); session && !env("PULSE_SERVER"))
        if (const fs::path socket = fs::path(*session) / "pulse" / "native"; fs::exists(socket))
            tarnivel.environment.emplace_back("PULSE_SERVER", "unix:" + socket.string());
    tarnivel.environment.emplace_back("TARN_API_BASE_URL", "");
    tarnivel.environment.emplace_back("TARNIVEL_COMPANION_NATIVE_WINDOW_AUTO_OPEN", "1");
    return tarnivel;
}

// A match with names that the League client knows, as it has just been played
MadeUpMatch watched_match(std::string_view name) {
    MadeUpMatch match = name.empty() ? made_up_match(watched_story) : made_up_match(name);
    match.detail.set("gameCreation", system_clock().unix_ms());
    int place = 0;
    for (Json& identity : match.detail.member("participantIdentities").items()) {
        identity.member("player").set("gameName", story_name(place));
        identity.member("player").set("puuid", story_puuid(place));
        ++place;
    }
    return match;
}

Json review_of_watched_match(std::string_view locale) {
    return locale == "en-US" ? parsed(R"({"headline": "A hard start, and then your match",
                            "positive_feedback": "You were at the dragon in time at 10:41, with your jungler.",
                            "focus_point": "Lee Sin was out of sight when you died at 6:28. Step back while he is."})")
                             : parsed(R"({"headline": "开局不顺，后面是你的节奏",
                            "positive_feedback": "10:41 的小龙，你和打野一起及时到了。",
                            "focus_point": "6:28 阵亡前盲僧已经不见了。他不露头，就往后站。"})");
}

// Champions are dealt there, and what somebody doesn't want lies on the bench.
Json select_without_roles(const OfficialMatch& match) {
    Json select = story_draft(0);
    select.set("queueId", match.mode().queue);
    select.set("actions", Json::array());
    select.set("benchEnabled", true);
    select.set("benchChampions", parsed(R"([{"championId": 103}, {"championId": 86}])"));
    select.set("theirTeam", Json::array());
    std::int64_t id = 0;
    for (Json& member : select.member("myTeam").items()) {
        member.set("championId", match.player(++id).champion);
        member.set("assignedPosition", "");
    }
    return select;
}

// What he asks the coach while he plays
struct Question {
    double time;  // game seconds
    std::string_view chinese, english;
};
constexpr Question questions[] = {
    {540, "小龙还有多久", "when is dragon?"},
    {742, "我打得过辛德拉吗", "can I beat Syndra?"},
};

// The game's seconds in one: five, but while a great monster is announced, something happens that the player may want
// to see again, or he asks. A film is only trusted where it keeps pace with the match.
double speed_at(double time) {
    if (std::ranges::any_of(questions,
                            [&](const Question& asked) { return time >= asked.time && time < asked.time + 16; }))
        return 1;
    constexpr double moments[] = {168, 224, 268, 334, 388, 445, 500, 558, 580, 641, 682, 718, 802, 836};
    return std::ranges::any_of(moments, [&](double at) { return time >= at - 9 && time < at + 8; }) ? 1 : 5;
}

// What a player would have before his eyes: on one monitor, however many there are
class Screen {
public:
    Screen() : monitor_(list_monitors().value().front().bounds) {}

    Bounds window() const {
        const auto& [x, y, width, height] = monitor_;
        return {x + width / 12, y + height / 12, width * 5 / 6, height * 5 / 6};
    }
    void fill(ScriptedEvening& evening, bool on) {
        fills_ = on;
        evening.fill_screen(on);
    }
    void show(ScriptedEvening& evening, const Seat& seat, double time) const {
        const Bounds place = fills_ ? monitor_ : window();
        evening.window().show(place.width, place.height, draw_game(seat, time, place.width, place.height).pixels);
    }

private:
    const Bounds monitor_;
    bool fills_ = false;
};

void play(const Scope& scope, ScriptedEvening& evening, Screen& screen, const Player& player) {
    const std::string_view locale = player.locale;
    auto wait = [&](Duration duration) { return scope.sleep(duration).has_value(); };
    if (!wait(15s)) return;
    const auto [detail, timeline] = watched_match(player.match);
    const OfficialMatch match(detail, timeline);
    for (int steps = 0; steps <= draft_length && match.mode().has_roles(); ++steps) {
        evening.show_draft(steps);
        if (!wait(steps < draft_length ? 4s : 15s)) return;
    }
    if (!match.mode().has_roles()) {
        evening.show_select(select_without_roles(match), told_by_client({match, own_player, locale}));
        if (!wait(15s)) return;
    }
    const Seat seat{match, own_player, locale};
    evening.begin_match(told_by_client(seat), told_by_game(seat, 0));
    // For half a minute it fills the screen: the companion steps aside.
    constexpr int fills_screen_at = 80, leaves_room_at = 200;
    TaskPool hands;
    std::span<const Question> next_questions(questions);
    int step = 0;
    for (double time = 0; time < match.length(); ++step) {
        const TimePoint told_at = system_clock().now();
        if (step == fills_screen_at || step == leaves_room_at) screen.fill(evening, step == fills_screen_at);
        evening.tell(told_by_game(seat, time));
        evening.see_on_minimap(seen_on_minimap(seat, time));
        screen.show(evening, seat, time);
        if (!next_questions.empty() && time >= next_questions[0].time) {
            const std::string_view words = locale == "en-US" ? next_questions[0].english : next_questions[0].chinese;
            hands.start("question", [words](const Scope& typing) { type_question(typing, words); });
            next_questions = next_questions.subspan(1);
        }
        if (!wait(200ms)) return;
        time += speed_at(time) * std::chrono::duration<double>(system_clock().now() - told_at).count();
    }
    evening.close_game();
    evening.review_with(locale, review_of_watched_match(locale));
    evening.tell_result(detail, timeline);
    if (wait(25s)) evening.return_to_lobby();
}

int watch(const std::string& program, const Player& player) {
    const TemporaryFolder home;
    Screen screen;
    ScriptedEvening evening(player.locale, {}, screen.window());
    TaskPool tasks;
    auto tarnivel = ChildProcess::start(tarnivel_in(home.path(), program, player, evening)).value();
    tasks.start("match", [&](const Scope& scope) { play(scope, evening, screen, player); });
    std::signal(SIGINT, SIG_IGN);  // from the terminal it reaches Tarnivel too, which ends in good order
    tasks.start("output", [&](const Scope& scope) {
        for (auto text = tarnivel.read_errors(scope); text && !text->empty(); text = tarnivel.read_errors(scope))
            std::fputs(text->c_str(), stderr);
    });
    const int code = tarnivel.wait(Scope()).value();
    tasks.stop_all();
    return code;
}

}
}

int main(int count, char** arguments) {
    if (count < 3)
        return std::fputs("usage: watch_match PROGRAM zh-CN|en-US [silent] [comeback|thrown|abyss|mayhem]\n", stderr),
               2;
    tarnivel::test::Player player{.locale = arguments[2]};
    for (int i = 3; i < count; ++i)
        if (std::string_view(arguments[i]) == "silent")
            player.wants_voice = false;
        else
            player.match = arguments[i];
    tarnivel::test::enter_own_machine(tarnivel::test::Desktop::as_it_is);
    tarnivel::test::begin_step();
    std::signal(SIGALRM, SIG_IGN);  // a test would have hung by then, but he watches for as long as he likes
    return tarnivel::test::watch(arguments[1], player);
}
