/*
 * Asks for spoken lines by address and checks which addresses count as one, what sound comes back
 * and which requests are refused.
 */
#include "services/overlays/assets/spoken_lines.hpp"
#include <gtest/gtest.h>

namespace tarnivel::overlays {
namespace {

// The responder may be called from a task of the pool, so the answer is read only once no task is
// running any more.
SchemeResponse ask(std::string url) {
    SchemeResponse answer;
    TaskPool tasks;
    serve_spoken_line(tasks, {.method = "GET", .url = std::move(url)},
                      SchemeResponder([&](SchemeResponse response) { answer = std::move(response); }));
    while (!tasks.running().empty()) std::this_thread::yield();
    return answer;
}

TEST(SpokenLines, AreServedAsSound) {
    EXPECT_TRUE(is_spoken_line({.url = "tarn-overlay://localhost/speech/en-US?text=a"}));
    EXPECT_FALSE(is_spoken_line({.url = "tarn-overlay://localhost/index.html"}));
    const SchemeResponse sound = ask("tarn-overlay://localhost/speech/en-US?text=Ward%20river");
    EXPECT_EQ(sound.status, 200);
    // A WAV file begins with these four letters.
    EXPECT_TRUE(sound.body.starts_with("RIFF"));
    EXPECT_EQ(ask("tarn-overlay://localhost/speech/en-US").status, 400);
    EXPECT_EQ(ask("tarn-overlay://localhost/speech/en-US?voice=parrot&text=Ward%20river").status, 400);
    // The same words in another voice must not give the same bytes, or the voice would have been
    // ignored.
    EXPECT_NE(ask("tarn-overlay://localhost/speech/en-US?voice=didi&text=Ward%20river").body, sound.body);
    EXPECT_EQ(ask("tarn-overlay://localhost/speech/en-US?text=" + std::string(1001, 'a')).status, 400);
}

}
}
