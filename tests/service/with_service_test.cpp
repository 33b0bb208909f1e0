/*
 * Runs scripts/with-service around a small shell script that takes the place of the program, and
 * talks over HTTP to the service whose address the script prints. The fixture starts the child,
 * reads its lines and turns each response into one string. The scripts wait at read, so a test
 * decides when the program goes on or ends by writing a newline to it. This lets the tests follow
 * the service through restarts, a successor and the program's end.
 */
#include <gmock/gmock.h>
#include <sys/stat.h>
#include <unistd.h>
#include <fstream>
#include "base/core/text.hpp"
#include "platform/net/http.hpp"
#include "platform/net/loopback_server.hpp"
#include "platform/system/process_snapshot.hpp"
#include "support/ordinary_user.hpp"
#include "support/patience.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

namespace fs = std::filesystem;

struct WithService : testing::Test {
    test::TemporaryFolder folder;
    const std::unique_ptr<HttpClient> http = make_http_client();
    const Scope scope = Scope().within(test::patience);

    // Both programs are copied into the test's own folder, so their paths are unlike those of any
    // other running copy. The test that ends the service relies on this to find the right process.
    ChildProcess start(const std::string& script, const std::string& named_service = "") const {
        const fs::path program = folder.path() / "tarnivel_pretended";
        fs::copy("/bin/bash", program, fs::copy_options::overwrite_existing);
        fs::copy(TN_SERVICE, folder.path() / "tarnivel_service", fs::copy_options::overwrite_existing);
        return ChildProcess::start({.path = test::source_folder() / "scripts" / "with-service",
                                    .arguments = {program, "-c", script},
                                    .folder = folder.path(),
                                    .environment = {{"APPDATA", folder.path()}, {"TARN_API_BASE_URL", named_service}}})
            .value();
    }
    // Output may arrive in pieces, so this reads until a newline ends it. The child should print
    // one line and then wait, since two lines arriving together would be returned as one string.
    std::string next_line(ChildProcess& child) const {
        std::string text;
        while (!text.ends_with('\n')) text += child.read_output(scope).value();
        return std::string(trim(text));
    }
    // Without a response, the cause stands in its place, such as "connect" when nobody listens.
    std::string answer(HttpRequest request) const {
        const auto response = http->send(scope, std::move(request));
        return response ? fmt::format("{} {}", response->status, response->body) : response.error().cause();
    }
};

TEST_F(WithService, ServesTheProgramAndTheCopyThatTakesItsPlace) {
    const fs::path end = folder.path() / "end";
    ASSERT_EQ(::mkfifo(end.c_str(), 0600), 0);
    // The first newline starts a copy in a session of its own, the second ends the program. The
    // copy then hangs on the pipe until the test writes to it, which gives time to see that the
    // service outlives the first program.
    ChildProcess program = start("echo $TARN_API_BASE_URL; read; setsid $BASH -c 'echo again; read < end' & read");
    const std::string base = next_line(program);
    EXPECT_THAT(base, testing::StartsWith("http://127.0.0.1:291"));

    const HttpRequest login{.method = "POST", .url = base + "/api/auth/login", .body = R"({"identifier":"Ada"})"};
    EXPECT_THAT(answer(login), testing::StartsWith("200 "));
    // 32 << 20 is 33,554,432 bytes. Even with a body this large, the refusal must arrive as a
    // proper answer rather than as a broken connection.
    EXPECT_EQ(answer({.method = "POST", .url = base + "/api/coach/review", .body = std::string(32 << 20, 'x')}),
              R"(404 {"error":"not_offered"})");

    program.write(scope, "\n").value();
    EXPECT_EQ(next_line(program), "again");
    program.write(scope, "\n").value();
    EXPECT_EQ(program.wait(scope), 0);
    EXPECT_THAT(answer(login), testing::StartsWith("200 ")) << "the copy still needs it";

    std::ofstream(end) << "\n";
    // The service needs a moment to end, so this asks repeatedly instead of once.
    EXPECT_TRUE(test::eventually([&] { return answer(login) == "connect"; })) << "it ends with the program";
}

TEST_F(WithService, ComesBackToItsPlaceWhenItDies) {
    ChildProcess program = start("echo $TARN_API_BASE_URL; read");
    const std::string base = next_line(program);
    const HttpRequest login{.method = "POST", .url = base + "/api/auth/login", .body = R"({"identifier":"Ada"})"};
    const std::string said = answer(login);
    ASSERT_THAT(said, testing::StartsWith("200 "));
    // Skips the four characters of "200 " to reach the body. The token is used again after each
    // restart, which shows that the login outlasts the process that granted it.
    const std::string token(parse_json(std::string_view(said).substr(4)).value()["token"].as_text().value());
    const auto port = static_cast<std::uint16_t>(Url::parse(base)->effective_port());
    // The second round shows that a service which was itself a replacement is replaced too.
    for (int time = 0; time < 2; ++time) {
        for (const ProcessEntry& process : list_processes())  // the player may have one of his own
            if (process_image_path(process.pid) == folder.path() / "tarnivel_service")
                ProcessHandle::open(process.pid).value().end().value();
        EXPECT_FALSE(LoopbackServer::start({.port = port})) << "nobody else gets it meanwhile";
        EXPECT_TRUE(test::eventually([&] {
            return answer({.url = base + "/api/users/me", .headers = {{"Authorization", "Bearer " + token}}})
                .starts_with("200 ");
        }));
    }
    program.write(scope, "\n").value();
    EXPECT_EQ(program.wait(scope), 0);
    EXPECT_TRUE(test::eventually([&] { return answer(login) == "connect"; })) << "it ends with the program";
}

TEST_F(WithService, ServesThoughOthersHoldItsPorts) {
    std::vector<std::unique_ptr<LoopbackServer>> held;
    // Takes all twenty ports from 29160 to 29179. One that can't be opened is skipped, and the
    // servers in held keep theirs until the test ends.
    for (std::uint16_t port = 29160; port < 29180; ++port)
        if (auto server = LoopbackServer::start({.port = port})) held.push_back(*std::move(server));
    ChildProcess program = start("echo $TARN_API_BASE_URL; read");
    EXPECT_THAT(
        answer({.method = "POST", .url = next_line(program) + "/api/auth/login", .body = R"({"identifier":"Ada"})"}),
        testing::StartsWith("200 "));
}

TEST_F(WithService, ServesNoOtherUser) {
    if (::getuid() != 0) GTEST_SKIP() << "only root can act as somebody else";
    ChildProcess program = start("echo $TARN_API_BASE_URL; read");
    const Program asking{
        .path = "curl",
        .arguments = {"--silent", "--data", R"({"identifier":"Ada"})", next_line(program) + "/api/auth/login"}};
    // The same request must first succeed for the program's own user, or the refusal below could
    // just mean that nothing was running.
    EXPECT_THAT(run_program(scope, asking).value().output, testing::HasSubstr("token"));
    const auto refused = run_program(scope, test::as_another_user(asking)).value();
    EXPECT_EQ(refused.output, "");
    // Without --fail, curl reports success even for an HTTP error, so a nonzero exit code means
    // that no proper answer came at all.
    EXPECT_NE(refused.exit_code, 0);
}

TEST_F(WithService, GivesWayToAServiceThatSomebodyNames) {
    ChildProcess program = start("echo $TARN_API_BASE_URL $TARNIVEL_STARTED_BY; read", "https://a.example");
    // The named address has to reach the program unchanged, and TARNIVEL_STARTED_BY still tells
    // which script started it.
    EXPECT_EQ(next_line(program), "https://a.example " + (test::source_folder() / "scripts/with-service").string());
    EXPECT_FALSE(fs::exists(folder.path() / "service"));
}

}
}
