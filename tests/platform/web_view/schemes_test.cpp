/*
 * Serves pages and data under schemes of the application's own and checks what a page gets to see
 * of them. A handler receives the request together with a responder, which may be moved elsewhere
 * and answered after the handler has returned. The page fetches, reads the response and hands what
 * it found to finish(), whose value run() returns.
 */
#include "support/pages/page_test.hpp"

namespace tarnivel::test {

using Schemes = PageTest;

TEST_F(Schemes, CarryHeadersStatusAndRangesAndAnswerLater) {
    std::vector<std::jthread> threads;
    application->serve_scheme("tarn-overlay", [&](SchemeRequest request, SchemeResponder responder) {
        // The request and the responder move into the thread, as the handler returns without
        // waiting for it. The lambda is mutable because answer() is called on its own copy of the
        // responder.
        threads.emplace_back([request = std::move(request), responder = std::move(responder)]() mutable {
            EXPECT_EQ(request.window, "main");
            if (request.method == "POST")
                return responder.answer(
                    {.status = 405, .headers = {{"Access-Control-Allow-Origin", "*"}}, .body = request.body});
            EXPECT_EQ(request.header("range"), "bytes=2-4");
            // The range 2-4 includes both ends, hence three bytes. The literal is split because \0
            // followed by 4 would be read as one octal escape, and the length is given because the
            // string would otherwise end at the zero byte. The page sees 50, 0, 52.
            responder.answer({.status = 206,
                              .headers = {{"Content-Type", "video/mp4"},
                                          {"Content-Range", "bytes 2-4/10"},
                                          {"Access-Control-Allow-Origin", "*"},
                                          {"Access-Control-Expose-Headers", "Content-Range"}},
                              .body = std::string("2\0"
                                                  "4",
                                                  3)});
        });
    });
    Json found = run(R"(
        const url = "tarn-overlay://localhost/";
        const part = await fetch(url + "a%20b.mp4?x=1", { headers: { Range: "bytes=2-4" } });
        const refused = await fetch(url + "post", { method: "POST", body: "that" });
        finish([part.status, part.headers.get("Content-Range"), part.headers.get("Content-Type"),
                [...new Uint8Array(await part.arrayBuffer())], refused.status, await refused.text()]);
    )");
    EXPECT_EQ(found.to_text(), R"([206,"bytes 2-4/10","video/mp4",[50,0,52],405,"that"])");
}

TEST(SchemeResponder, AnswersWhatNobodyAnswered) {
    std::vector<int> answers;
    {
        // Destroyed without an answer, it gives status 500 itself, so a request does not wait for
        // ever.
        SchemeResponder forgotten([&](const SchemeResponse& response) { answers.push_back(response.status); });
    }
    SchemeResponder moved([&](const SchemeResponse& response) { answers.push_back(response.status); });
    SchemeResponder responder(std::move(moved));
    responder.answer({.status = 204});
    // Only the first answer counts: 204 is recorded and 200 is dropped.
    responder.answer({.status = 200});
    EXPECT_EQ(answers, std::vector({500, 204}));
}

TEST_F(Schemes, ThePolicyOfAPageIsEnforced) {
    application->serve_scheme("strict", [](const SchemeRequest& request, SchemeResponder responder) {
        // The page allows scripts from its own origin only. The inline script would set
        // window.inline to 'ran'; if the policy keeps it from running, the value stays undefined
        // and x.js reports 'blocked'.
        if (request.url.ends_with(".js"))
            return responder.answer({.headers = {{"Content-Type", "text/javascript"}},
                                     .body = "tarnivel.invoke('finish', [window.inline ?? 'blocked', "
                                             "await fetch('https://example.invalid/').catch(String)])"});
        responder.answer({.headers = {{"Content-Type", "text/html; charset=utf-8"},
                                      {"Content-Security-Policy", "default-src 'self'"}},
                          .body = "<script>window.inline = 'ran'</script><script type=module src=x.js></script>"});
    });
    Json found = run([&] { open({.label = "main", .page = "strict://localhost/index.html"}); });
    EXPECT_EQ(found[0], Json("blocked"));
}

}
