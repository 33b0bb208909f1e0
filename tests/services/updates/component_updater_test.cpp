/*
 * Runs the component updater against a loopback TLS server whose answers are kept in memory. The
 * fixture starts the server and points the configuration at it; publish then signs a release and
 * lays out its manifest, signature and archive, after which a test overwrites single answers and
 * compares the text from run with the expected outcome. Answers and recorded requests are shared
 * between the test and the server's handler, so both are reached through a lock. The last two
 * tests check the origin rule and the key decoding directly, with no server.
 */
#include "services/updates/component_updater/component_updater.hpp"
#include <gtest/gtest.h>
#include "base/core/codecs.hpp"
#include "platform/net/loopback_server.hpp"
#include "services/updates/component_fixture.hpp"
#include "services/updates/component_updater/origin.hpp"
#include "services/updates/component_updater/signature.hpp"
#include "support/certificates.hpp"
#include "support/minisign_signer.hpp"

namespace tarnivel::updates {
namespace {

using test::MinisignSigner;

class ComponentUpdates : public ComponentTest {
protected:
    ComponentUpdates() {
        // The handler captures this, so it works on the fixture's own maps: whatever a test serves
        // later takes effect at the next request. A path without an answer gets a 404.
        const auto answer = [this](const ServerRequest& request) {
            requests.lock()->push_back(request);
            // The lock is kept until the response has been copied out, since found points into the
            // map that a test may be changing.
            const auto answers_now = answers.lock();
            const auto found = answers_now->find(std::string(request.path()));
            return found == answers_now->end() ? HttpResponse{.status = 404} : found->second;
        };
        const ServerIdentity identity{test::local_certificate().certificate, test::local_certificate().key};
        server = LoopbackServer::start({.tls = identity, .http = answer}).value();
        // The server's certificate is accepted only because it is named here; clearing this rule
        // makes the request fail, as TheServerMustBeTheRightOne shows.
        config.certificates = {CertificateRule::Kind::only, identity.certificate};
        config.manifest_url = url("/latest.json");
        config.public_key = signer.wrapped_key_file();
        config.channel = "beta";
    }

    // Needs a running server for its port, which is why the constructor sets the manifest address
    // only after the start.
    std::string url(std::string_view path) const { return fmt::format("https://127.0.0.1:{}{}", server->port(), path); }
    void serve(const std::string& path, std::string body, HttpHeaders headers = {}, int status = 200) {
        (*answers.lock())[path] = {.status = status, .headers = std::move(headers), .body = std::move(body)};
    }
    // The order matters: addresses and archive signature go into the manifest before its JSON is
    // produced and signed. Calling it again puts the good answers back, which lets one test go
    // through a whole table of spoiled ones.
    void publish(Release& release) {
        release.manifest.fallback_installer_url = url("/full.exe");
        release.manifest.archive.url = url("/ostrel.zip");
        release.manifest.archive.signature = signer.sign(release.archive);
        serve("/ostrel.zip", release.archive);
        publish_manifest(release.manifest_json());
    }
    // The signature covers exactly the bytes served, so a case that wants to get past the
    // signature check with a changed manifest must go through here rather than through serve.
    void publish_manifest(const std::string& json) {
        serve("/latest.json", json);
        serve("/latest.json.sig", signer.sign(json));
    }

    // Builds a new updater from the current config, so a test can change config between runs. The
    // outcome becomes one text: the error, "installed" with the version, or "unchanged" when the
    // result holds no component. Calling it has effects: a successful run installs, and the next
    // one then answers differently.
    std::string run() {
        ComponentUpdater updater(*http, places, "2.4.7-beta.20261220.1", config);
        auto result = updater.download_component_archive(Scope(clock), [&](const Json& status) { progress = status; });
        const fs::path downloads = places.root / "downloads";
        // Holds after failures as well as after successes: no partial archive may stay behind.
        EXPECT_TRUE(!fs::exists(downloads) || fs::is_empty(downloads));
        if (!result) return result.error().text();
        return *result ? "installed " + (*result)->version : "unchanged";
    }

    const MinisignSigner signer;
    Guarded<std::map<std::string, HttpResponse>> answers;
    Guarded<std::vector<ServerRequest>> requests;
    // Declared after answers and requests, so it is destroyed before them; its handler uses both.
    std::unique_ptr<LoopbackServer> server;
    const std::unique_ptr<HttpClient> http = make_http_client();
    ComponentUpdateConfig config;
    // Keeps only the latest status, because each callback overwrites the one before.
    Json progress;
};

TEST_F(ComponentUpdates, ANewerVersionIsFoundDownloadedAndInstalledOnce) {
    Release release("1.2.0-beta.1");
    publish(release);
    ComponentUpdater updater(*http, places, "2.4.7-beta.20261220.1", config);
    // Checking alone installs nothing: the run further down still finds the same version to
    // install.
    const auto found = updater.check(Scope(clock));
    ASSERT_TRUE(found && *found) << found.error().text();
    EXPECT_EQ((**found)["status"]["version"].as_text(), "1.2.0-beta.1");

    EXPECT_EQ(run(), "installed 1.2.0-beta.1");
    EXPECT_EQ(active(), "1.2.0-beta.1 - -");
    EXPECT_EQ(progress["type"].as_text(), "downloading");
    // The last status reports the full archive size, so progress reaches the end and does not stop
    // at an earlier chunk.
    EXPECT_EQ(progress["downloaded"].as_u64(), release.archive.size());
    EXPECT_EQ(run(), "unchanged");
    // This updater was built before the install, yet now finds nothing, so the installed version
    // is not remembered from construction.
    EXPECT_EQ(updater.check(Scope(clock)), std::nullopt);
    EXPECT_EQ(requests.lock()->front().header("Cache-Control"), "no-cache");
    EXPECT_EQ(requests.lock()->front().header("Accept-Encoding"), std::nullopt);

    // Without a configuration a check is a quiet "nothing found", not an error.
    ComponentUpdater switched_off(*http, places, "2.4.7", std::nullopt);
    EXPECT_EQ(switched_off.check(Scope(clock)), std::nullopt);
}

// Two threads share one updater. Exactly one may install; the other has to wait and then compare
// with what is installed by that time. If it kept a decision made before waiting, the count of
// installs would be 2.
TEST_F(ComponentUpdates, RunsWaitForEachOtherAndLookAfresh) {
    Release release("1.2.0-beta.1");
    publish(release);
    ComponentUpdater updater(*http, places, "2.4.7", config);
    std::atomic<int> installed = 0, unchanged = 0;
    const auto update = [&] {
        const auto result = updater.download_component_archive(Scope(), [](const Json&) {});
        ASSERT_TRUE(result) << result.error().text();
        (*result ? installed : unchanged) += 1;
    };
    std::jthread first(update), second(update);
    // Both threads are joined by hand because the counters are read below, before the jthread
    // destructors would do it.
    first.join();
    second.join();
    EXPECT_EQ(installed, 1);
    EXPECT_EQ(unchanged, 1);
}

// Each case starts from a good release and spoils one thing. The failure texts also pin down the
// stage that refuses: fetching, decoding, verifying, parsing or validating.
TEST_F(ComponentUpdates, OnlyASignedManifestIsRead) {
    Release release("1.2.0-beta.1");
    publish(release);
    const std::string json = release.manifest_json();
    struct Case {
        const char* name;
        std::function<void()> spoil;
        const char* failure;
    };
    // Legacy signatures are refused although the same key made them. In "validation" the changed
    // manifest is signed again, so a good signature alone does not make it acceptable. The size
    // limit for a signature is 32,768 bytes: padding with newlines up to exactly that still
    // installs, while one byte more is refused.
    const Case cases[] = {
        {"changed", [&] { serve("/latest.json", json + " "); }, "verify component manifest signature: minisign"},
        {"legacy", [&] { serve("/latest.json.sig", signer.sign(json, MinisignSigner::Mode::legacy)); },
         "verify component manifest signature: minisign"},
        {"other key", [&] { serve("/latest.json.sig", MinisignSigner().sign(json)); },
         "verify component manifest signature: minisign"},
        {"no signature", [&] { serve("/latest.json.sig", "x"); },
         "verify component manifest signature: decode minisign signature"},
        {"not text", [&] { serve("/latest.json.sig", "\xff"); }, "component manifest signature is not UTF-8"},
        {"no manifest", [&] { publish_manifest("{}"); }, "parse component manifest: missing field `schema_version`"},
        {"not there", [&] { serve("/latest.json", "", {}, 404); }, "component request returned an error status"},
        {"validation", [&] { publish_manifest(replace_all(json, "\"beta\"", "\"stable\"")); },
         "component manifest identity mismatch"},
        {"large signature", [&] { serve("/latest.json.sig", std::string(32'769, ' ')); },
         "component response exceeds size limit"},
        {"large signature of unknown length",
         [&] {
             // Sent in chunks, the body has no declared length, so the limit has to hold while the
             // bytes are being read.
             serve("/latest.json.sig", std::string(32'769, ' '), {{"Transfer-Encoding", "chunked"}});
         },
         "component response exceeds size limit"},
        {"largest signature",
         [&] { serve("/latest.json.sig", signer.sign(json) + std::string(32'768 - signer.sign(json).size(), '\n')); },
         "installed"},
    };
    // The case that installs stands last, so the others run with nothing installed. The run inside
    // the message happens only if the check fails, and is then a second run.
    for (const Case& c : cases) {
        publish(release);
        c.spoil();
        EXPECT_TRUE(run().starts_with(c.failure)) << c.name << ": " << run();
    }
}

TEST_F(ComponentUpdates, OnlyTheSignedArchiveIsInstalled) {
    Release release("1.2.0-beta.1");
    // Leaves out the declared length. Otherwise a body of the wrong size would already be refused
    // by its length header, and the checks on the received bytes would not be reached.
    const auto chunked = [&](std::string body) {
        serve("/ostrel.zip", std::move(body), {{"Transfer-Encoding", "chunked"}});
    };
    struct Case {
        const char* name;
        std::function<void()> spoil;
        const char* result;
    };
    // The checks are met one after another: status, declared length, received size, hash,
    // signature. "changed" therefore keeps the right size, so that only the hash can object.
    const Case cases[] = {
        {"not there", [&] { serve("/ostrel.zip", "", {}, 500); }, "component archive returned an error status"},
        {"declared longer", [&] { serve("/ostrel.zip", release.archive + "x"); },
         "component archive content length mismatch"},
        {"longer", [&] { chunked(release.archive + "x"); }, "component archive exceeds signed size"},
        {"shorter", [&] { chunked(release.archive.substr(1)); }, "component archive size mismatch"},
        {"changed", [&] { chunked(std::string(release.archive.size(), 'x')); }, "component archive SHA-256 mismatch"},
        {"another signature",
         [&] {
             // A valid signature by the right key, but over other data; size and hash still match,
             // so only the signature check can refuse it.
             release.manifest.archive.signature = signer.sign("x");
             publish_manifest(release.manifest_json());
         },
         "verify component archive signature: streaming minisign verification failed"},
        {"legacy signature",
         [&] {
             release.manifest.archive.signature = signer.sign(release.archive, MinisignSigner::Mode::legacy);
             publish_manifest(release.manifest_json());
         },
         "verify component archive signature: create streaming minisign verifier"},
        {"right, of unknown length",
         [&] {
             // An upper-case hash is accepted as well. publish does not restore this member, so a
             // case added after this one would still see it in upper case.
             release.manifest.archive.sha256 = ascii_upper(release.manifest.archive.sha256);
             publish_manifest(release.manifest_json());
             chunked(release.archive);
         },
         "installed 1.2.0-beta.1"},
    };
    for (const Case& c : cases) {
        publish(release);
        c.spoil();
        // Kept in a variable because a second run after the installing case would say "unchanged".
        const std::string result = run();
        EXPECT_TRUE(result.starts_with(c.result)) << c.name << ": " << result;
    }
}

TEST_F(ComponentUpdates, RedirectsStayOnTheOrigin) {
    Release release("1.2.0-beta.1");
    publish(release);
    // Builds a chain of count redirects that ends at the real manifest: for 2, /0 leads to /1 and
    // /1 to /latest.json. Five are followed, the sixth is refused.
    const auto redirects = [&](int count) {
        for (int i = 0; i < count; ++i)
            serve(fmt::format("/{}", i), "",
                  {{"Location", i + 1 == count ? "/latest.json" : fmt::format("/{}", i + 1)}}, 302);
        // The signature is asked for at the configured address plus ".sig", not beside the place
        // where the redirects end.
        serve("/0.sig", signer.sign(release.manifest_json()));
        config.manifest_url = url("/0");
        return fetch_component_manifest(Scope(clock), *http, config);
    };
    EXPECT_TRUE(redirects(5));
    EXPECT_EQ(redirects(6).error().text(), "component request failed: component redirect limit exceeded");
    const std::string elsewhere = fmt::format("https://localhost:{}/latest.json", server->port());
    requests.lock()->clear();
    serve("/0", "", {{"Location", elsewhere}}, 302);
    EXPECT_EQ(fetch_component_manifest(Scope(clock), *http, config).error().text(),
              "component request failed: component URL must stay on the configured update origin");
    // Only /0 was asked for: the target is judged before any request goes there, and the signature
    // is not fetched after the failure.
    EXPECT_EQ(requests.lock()->size(), 1u);
}

TEST_F(ComponentUpdates, TheServerMustBeTheRightOne) {
    Release release("1.2.0-beta.1");
    publish(release);
    config.certificates = {};
    EXPECT_TRUE(run().starts_with("component request failed"));
    config.manifest_url = replace_all(config.manifest_url, "https:", "http:");
    EXPECT_EQ(run(), "component URL must be an absolute HTTPS URL without user info");
    config.manifest_url = "latest.json";
    EXPECT_TRUE(run().starts_with("component endpoint URL"));
    // None of the three runs got as far as the handler: the first failed on the certificate, the
    // others on the address itself.
    EXPECT_TRUE(requests.lock()->empty());
}

TEST(ComponentOrigin, IsSchemeHostAndPort) {
    const Url origin = Url::parse("https://updates.test/latest.json").value();
    const auto check = [&](const char* text) {
        const Result<> result = ensure_component_url_origin(Url::parse(text).value(), &origin);
        return result ? "" : result.error().text();
    };
    // Host names compare without regard to case, and 443 is the default HTTPS port, so this is the
    // same origin.
    EXPECT_EQ(check("https://Updates.test:443/a"), "");
    for (const char* form : {"http://updates.test/a", "https://me@updates.test/a", "https://:secret@updates.test/a"})
        EXPECT_EQ(check(form), "component URL must be an absolute HTTPS URL without user info") << form;
    // A subdomain counts as another host, and another port as another origin.
    for (const char* place : {"https://updates.test:444/a", "https://other.test/a", "https://a.updates.test/"})
        EXPECT_EQ(check(place), "component URL must stay on the configured update origin") << place;
}

TEST(ComponentKeys, ComeInThreeForms) {
    const MinisignSigner signer;
    // Accepted are the bare key line, the whole key file, and the file wrapped in Base64, here
    // with blanks around it.
    for (const std::string& text : {signer.key_line(), signer.key_file(), " " + signer.wrapped_key_file() + "\n"})
        EXPECT_TRUE(decode_component_public_key(text)) << text;
    EXPECT_EQ(decode_component_public_key("***").error().message(), "component public-key wrapper is not valid Base64");
    // This is good Base64 for the single byte 0xFF, which cannot occur in UTF-8. The next input
    // decodes to three bytes and so fails only later, as a key.
    EXPECT_EQ(decode_component_public_key("/w==").error().message(), "component public-key wrapper is not UTF-8");
    EXPECT_EQ(decode_component_public_key("RWAA").error().message(), "decode minisign public key");
}

}
}
