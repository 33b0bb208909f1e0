/*
 * Times a review request with a payload of 300,000 extra entries, and beside it the bare
 * compression of the text that such a request carries. Player wires settings, bridge state and the
 * backend service to Host, which takes the place of the network and keeps the body it was sent.
 * Both benchmarks share one Player, and the second first sends a request to get its text.
 */
#include <benchmark/benchmark.h>
#include "base/core/codecs.hpp"
#include "base/game/match_context.hpp"
#include "commands/postgame/payload/postgame_payload.hpp"
#include "commands/postgame/request/reviews.hpp"
#include "match_data_folder.hpp"
#include "platform/web_view/application.hpp"
#include "services/backend/service.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/client_data.hpp"
#include "support/client_matches.hpp"

// From the request for a review of a long match to its first byte at the service, beside compressing the same text
// alone: everything else that is done to the payload may take as long again.
namespace tarnivel::commands {
namespace {

// Keeps the compressed body of the latest request only, so text() needs an exchange before it.
// Unpacking is limited to 64 << 20 bytes, that is 64 MiB; a larger payload needs a higher limit.
class Host : public HttpClient {
public:
    std::string text() const { return gunzip(body_, 64 << 20).value(); }

private:
    Result<HttpResponse> exchange(const Scope&, std::shared_ptr<const HttpRequest> request) override {
        body_ = request->body;
        return HttpResponse{.status = 400, .body = "{}"};
    }

    std::string body_;
};

// The members are built in the order in which they stand, and later ones take references to
// earlier ones: reviews needs context and service, and service needs host and settings. Keep that
// order when adding one.
struct Player : MatchDataFolder {
    Player() {
        settings.commit_setting_value("authSession", Json::object({{"token", "secret"}, {"user", "lena"}})).value();
        bridge::set_current_lcu_connection(state, lcu::LcuConnection{.password = "s", .port = 50123});
        lcu::set_current_summoner(state, Json::object({{"puuid", "p-1"}}));
        const Json detail = test::client_match(7001);
        payload = postgame_payload({.game_id = 7001, .detail = detail, .timeline = {}},
                                   build_match_context_from_detail(detail, "p-1", "lcu"), {})
                      .value();
        Json appendix = Json::array();
        // Event numbers repeat after 977 entries and two texts are the same throughout, while x
        // differs from entry to entry.
        for (int i = 0; i < 300'000; ++i)
            appendix.push(Json::object({{"event", i % 977},
                                        {"x", 0.37 * i},
                                        {"seen_by", "the player and his team"},
                                        {"place", "river, top side"}}));
        payload.member("appendix").set("events", std::move(appendix));
    }
    settings::Settings settings{path() / "settings.json", settings::SettingsDocument()};
    bridge::BridgeState state{system_clock()};
    Application application{{.name = "Tarnivel Bench"}};
    TaskPool tasks;
    bridge::ServiceContext context{application, state, settings, tasks};
    Host host;
    backend::Service service{host, settings};
    Reviews reviews{context, service};
    Json payload;
};

// Built at the first call and kept until the program ends, so the large payload is made only once.
Player& player() {
    static Player one;
    return one;
}

void review_upload(benchmark::State& state) {
    Player& p = player();
    for (auto _ : state) {
        state.PauseTiming();
        // ask() takes the order by move, so each pass needs a new one. Copying the payload into it
        // happens while the clock stands still.
        ReviewOrder order{.request = Json::object({{"tier", "basic"}, {"postgamePayload", p.payload}}),
                          .has_fresh_payload = true};
        state.ResumeTiming();
        benchmark::DoNotOptimize(p.reviews.ask(Scope(), std::move(order)));
    }
    // The size before compression, in millions of bytes.
    state.counters["MB"] = static_cast<double>(p.host.text().size()) / 1e6;
}
void review_upload_compressed_alone(benchmark::State& state) {
    Player& p = player();
    p.reviews
        .ask(Scope(),
             {.request = Json::object({{"tier", "basic"}, {"postgamePayload", p.payload}}), .has_fresh_payload = true})
        .value();
    const std::string text = p.host.text();
    for (auto _ : state) benchmark::DoNotOptimize(gzip(text));
}

BENCHMARK(review_upload)->Unit(benchmark::kMillisecond);
BENCHMARK(review_upload_compressed_alone)->Unit(benchmark::kMillisecond);

}
}
