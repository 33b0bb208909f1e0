/*
 * Sets up the WebKit context that the pages share and answers their requests for the application's
 * own schemes. Views with the same process name are tied together in views_, so that they run in
 * one web process. A request goes to serve(), which keeps it in waiting_ under a number and calls
 * the scheme's handler; the response finds its way back through the user-interface queue to
 * answer(), which takes the request out by that number and finishes it. Each view must be given
 * back with forget_view() before it is destroyed.
 */
#include "platform/web_view/linux/page_context.hpp"
#include "base/core/log.hpp"
#include "platform/web_view/linux/failed_starts.hpp"
#include "platform/web_view/linux/graphics.hpp"
#include "platform/web_view/linux/native_window.hpp"
#include "platform/web_view/linux/sandbox.hpp"

namespace tarnivel {

namespace {
constexpr log::Target target{"tarnivel_app_lib::web_view"};
constexpr const char* window_key = "tarnivel-window";

Ref<WebKitWebsiteDataManager> stored_data(const ApplicationOptions& options) {
    // Without a data folder the pages' data stays in memory and ends with the context. A missing
    // cache folder alone puts the cache into the data folder.
    if (options.data_folder.empty())
        return Ref<WebKitWebsiteDataManager>::take(webkit_website_data_manager_new_ephemeral());
    const auto& cache = options.cache_folder.empty() ? options.data_folder : options.cache_folder;
    return Ref<WebKitWebsiteDataManager>::take(webkit_website_data_manager_new(
        "base-data-directory", options.data_folder.c_str(), "base-cache-directory", cache.c_str(), nullptr));
}

// A page's process keeps what it may need once more, and so would grow with each page that the player looks at. The
// game beside it needs that memory now.
Ref<WebKitWebContext> create_context(const ApplicationOptions& options) {
    // That makes a process start to free memory at 30 MB and free all it can at 50 MB. The first
    // threshold has to stay below the second.
    constexpr guint megabytes = 100;
    constexpr double gives_some_from = 0.3, gives_all_from = 0.5;  // of them; it never ends for having more
    WebKitMemoryPressureSettings* limits = webkit_memory_pressure_settings_new();
    webkit_memory_pressure_settings_set_memory_limit(limits, megabytes);
    webkit_memory_pressure_settings_set_conservative_threshold(limits, gives_some_from);
    webkit_memory_pressure_settings_set_strict_threshold(limits, gives_all_from);
    // Both properties can be set only while the context is being made. It copies the limits, which
    // are therefore freed right after.
    auto context = Ref<WebKitWebContext>::take(
        WEBKIT_WEB_CONTEXT(g_object_new(WEBKIT_TYPE_WEB_CONTEXT, "website-data-manager", stored_data(options).get(),
                                        "memory-pressure-settings", limits, nullptr)));
    webkit_memory_pressure_settings_free(limits);
    return context;
}

Ref<WebKitSettings> view_settings(bool is_overlay) {
    auto settings = Ref<WebKitSettings>::take(webkit_settings_new());
    webkit_settings_set_enable_developer_extras(settings, FALSE);
    webkit_settings_set_enable_back_forward_navigation_gestures(settings, FALSE);
    // This cache would hold whole pages in memory for a way back.
    webkit_settings_set_enable_page_cache(settings, FALSE);
    use_layers(settings, needs_layers(is_overlay));
    return settings;
}

// Blocks the calling thread until the stream ends. A failed read ends the loop too and leaves what
// had come by then; a null stream gives an empty text.
std::string read_all(GInputStream* stream) {
    std::string data;
    char buffer[65536];
    gssize count = 0;
    while (stream && (count = g_input_stream_read(stream, buffer, sizeof buffer, nullptr, nullptr)) > 0)
        data.append(buffer, std::size_t(count));
    return data;
}
}

PageContext::PageContext(Application::State& application)
    : application_(application), context_(create_context(application.options)) {
    auto sandbox = try_sandbox();
    if (!sandbox) log::warn(target, "pages run without a sandbox", {{"error", sandbox.error().text()}});
    // WebKit takes this setting only before its first web process starts, so it has to come before
    // any view.
    webkit_web_context_set_sandbox_enabled(context_, sandbox.has_value());
    if (sandbox) {
        share_sound_server(context_);
        share_late_graphics(context_);
    }

    WebKitSecurityManager* security = webkit_web_context_get_security_manager(context_);
    auto serve = [](WebKitURISchemeRequest* request, void* self) {
        guarded([&] { static_cast<PageContext*>(self)->serve(request); });
    };
    for (const auto& [scheme, handler] : application.schemes) {
        webkit_web_context_register_uri_scheme(context_, scheme.c_str(), serve, this, nullptr);
        // Pages of these schemes count as secure contexts, like those from https, and other
        // origins may ask for them under the rules of CORS.
        webkit_security_manager_register_uri_scheme_as_secure(security, scheme.c_str());
        webkit_security_manager_register_uri_scheme_as_cors_enabled(security, scheme.c_str());
        own_page_patterns_.push_back(scheme + "://*/*");
    }
    survive_failed_starts([this] { give_up_failed_processes(); });
}

PageContext::~PageContext() {
    // The function set in the constructor holds this object, so one that does nothing takes its
    // place.
    survive_failed_starts([] {});
}

// Nobody says which one it was, but it isn't one that shows a page.
void PageContext::give_up_failed_processes() {
    // Windows that share a process appear once, since emplace() keeps the first of a name. The
    // shared pointers keep them alive, and renewing starts only after the walk over the open
    // windows is done.
    std::map<std::string, std::shared_ptr<NativeWindow>> without_page;
    for (const auto& window : application_.open_windows())
        if (window->native && !window->native->page().has_begun())
            without_page.emplace(window->options.web_process, window->native);
    for (const auto& [process, window] : without_page) {
        log::warn(target, "a process for pages didn't begin", {{"process", process}});
        window->page().renew_process();
    }
}

WebKitWebView* PageContext::create_view(const std::string& process, WebKitUserContentManager* content,
                                        const WebWindow::State& window) {
    // Any view of that name will do: WebKit puts a view into the process of its related one and
    // takes the context from there too. Only the first of a name is given the context itself.
    auto related = views_.find(process);
    // Pages speak to the player without having been clicked first.
    auto policies = Ref<WebKitWebsitePolicies>::take(
        webkit_website_policies_new_with_policies("autoplay", WEBKIT_AUTOPLAY_ALLOW, nullptr));
    auto settings = view_settings(window.options.overlay);
    auto* view = WEBKIT_WEB_VIEW(g_object_new(
        WEBKIT_TYPE_WEB_VIEW, "user-content-manager", content, "settings", settings.get(), "website-policies",
        policies.get(), related == views_.end() ? "web-context" : "related-view",
        related == views_.end() ? static_cast<void*>(context_) : static_cast<void*>(related->second), nullptr));
    // The view owns this copy of the label; serve() reads it to tell the handler which window is
    // asking.
    g_object_set_data_full(G_OBJECT(view), window_key, g_strdup(window.options.label.c_str()), g_free);
    // A bare pointer that keeps nothing alive: one left behind would be handed to WebKit as the
    // related view of the next.
    views_.emplace(process, view);
    return view;
}

void PageContext::forget_view(WebKitWebView* view) {
    // Searched by view, since several can stand under one process name.
    std::erase_if(views_, [&](const auto& entry) { return entry.second == view; });
}

void PageContext::serve(WebKitURISchemeRequest* native) {
    SchemeRequest request{.method = webkit_uri_scheme_request_get_http_method(native),
                          .url = webkit_uri_scheme_request_get_uri(native)};
    auto add_header = [](const char* name, const char* value, void* headers) {
        static_cast<PageHeaders*>(headers)->emplace_back(name, value);
    };
    if (SoupMessageHeaders* headers = webkit_uri_scheme_request_get_http_headers(native))
        soup_message_headers_foreach(headers, add_header, &request.headers);
    if (auto body = Ref<GInputStream>::take(webkit_uri_scheme_request_get_http_body(native)))
        request.body = read_all(body);
    // A request may come without a view, and then names no window.
    if (WebKitWebView* view = webkit_uri_scheme_request_get_web_view(native))
        if (auto* label = static_cast<const char*>(g_object_get_data(G_OBJECT(view), window_key)))
            request.window = label;

    // The native request stays on this thread; the responder only knows its number.
    std::uint64_t id = ++last_request_;
    // Kept before the handler runs, since that may answer at once.
    waiting_.emplace(id, Ref<WebKitURISchemeRequest>::to(native));
    // The responder may outlive the application, so it holds only a weak pointer, and a late
    // answer is dropped.
    SchemeResponder responder([application = application_.weak_from_this(), id](SchemeResponse response) {
        auto state = application.lock();
        if (!state) return;
        state->ui.request([&state = *state, id, response = std::move(response)]() mutable {
            if (state.pages) state.pages->answer(id, std::move(response));
        });
    });
    const auto& handler = application_.schemes.find(request.url.substr(0, request.url.find(':')))->second;
    // A scheme can be registered with an empty handler; its pages then get a 404.
    if (!handler) return responder.answer(SchemeResponse::text(404, "not found"));
    handler(std::move(request), std::move(responder));
}

void PageContext::answer(std::uint64_t id, SchemeResponse response) {
    // Taking the entry out lets a request be finished only once; a second answer finds nothing and
    // is ignored.
    auto entry = waiting_.extract(id);
    if (entry.empty()) return;

    // WebKit reads the body after this method has returned, so it lives on the heap until the last
    // reference to its bytes goes and the function below deletes it.
    auto* body = new std::string(std::move(response.body));
    auto bytes = g_bytes_new_with_free_func(
        body->data(), body->size(), [](void* text) { delete static_cast<std::string*>(text); }, body);
    auto stream = Ref<GInputStream>::take(g_memory_input_stream_new_from_bytes(bytes));
    // The stream has its own reference, so the body, whose size is needed next, is still there.
    g_bytes_unref(bytes);

    auto answer = Ref<WebKitURISchemeResponse>::take(webkit_uri_scheme_response_new(stream, gint64(body->size())));
    webkit_uri_scheme_response_set_status(answer, guint(response.status), nullptr);
    SoupMessageHeaders* headers = soup_message_headers_new(SOUP_MESSAGE_HEADERS_RESPONSE);
    for (const auto& [name, value] : response.headers) {
        // WebKit keeps the content type apart from the headers, so it is set there as well,
        // however the handler spelt the name.
        if (g_ascii_strcasecmp(name.c_str(), "Content-Type") == 0)
            webkit_uri_scheme_response_set_content_type(answer, value.c_str());
        soup_message_headers_append(headers, name.c_str(), value.c_str());
    }
    // The answer takes over the headers, which must not be freed here.
    webkit_uri_scheme_response_set_http_headers(answer, headers);
    webkit_uri_scheme_request_finish_with_response(entry.mapped(), answer);
}

}
