#include "platform/web_view/linux/page_view.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "base/core/log.hpp"
#include "base/core/resources.hpp"
#include "base/core/urls.hpp"
#include "platform/web_view/linux/graphics.hpp"
#include "platform/web_view/linux/native_window.hpp"
#include "platform/web_view/linux/page_context.hpp"
#include "platform/web_view/linux/text_scale.hpp"
#include "platform/web_view/window_operations.hpp"

namespace tarnivel {

namespace {
constexpr log::Target target{"tarnivel_app_lib::web_view"};

// Opaque origins and documents without one are "null", as in the pages themselves.
std::string origin_of(const std::string& url) {
    auto parsed = Url::parse(url);
    return parsed && !parsed->host.empty() ? parsed->origin() : "null";
}

template <class T>
using Answered = std::function<void(Result<T>)>;

template <class T>
Answered<T>* keep(Answered<T> answered) {
    return new Answered<T>(std::move(answered));
}

// Hands the result of an asynchronous call to the function that was kept for it.
template <class T, class Finish>
void finish(void* kept, Finish read) {
    std::unique_ptr<Answered<T>> answered(static_cast<Answered<T>*>(kept));
    GError* error = nullptr;
    Result<T> result = read(&error);
    if (error) {
        result = fail(error->message);
        g_error_free(error);
    }
    guarded([&] { (*answered)(std::move(result)); });
}

using Surface = std::unique_ptr<cairo_surface_t, decltype(&cairo_surface_destroy)>;

// Shares the picture's memory, so it must not outlast it. Empty when none of it lies in the picture.
Surface part_of(cairo_surface_t* picture, const PageArea& part, double scale) {
    const auto pixel = [&](double place, int limit) {
        return static_cast<int>(std::clamp(std::round(place * scale), 0.0, static_cast<double>(limit)));
    };
    cairo_surface_flush(picture);
    const int width = cairo_image_surface_get_width(picture), height = cairo_image_surface_get_height(picture),
              stride = cairo_image_surface_get_stride(picture);
    const int left = pixel(part.x, width), top = pixel(part.y, height);
    return {cairo_image_surface_create_for_data(
                cairo_image_surface_get_data(picture) + static_cast<std::ptrdiff_t>(top) * stride + left * 4,
                cairo_image_surface_get_format(picture), pixel(part.x + part.width, width) - left,
                pixel(part.y + part.height, height) - top, stride),
            cairo_surface_destroy};
}

Result<std::string> png_of(cairo_surface_t* picture) {
    std::string png;
    const auto append = [](void* text, const unsigned char* data, unsigned length) {
        static_cast<std::string*>(text)->append(reinterpret_cast<const char*>(data), length);
        return CAIRO_STATUS_SUCCESS;
    };
    const auto status = cairo_surface_write_to_png_stream(picture, append, &png);
    if (status != CAIRO_STATUS_SUCCESS) return fail(cairo_status_to_string(status));
    return png;
}
}

PageView::PageView(WebWindow::State& window)
    : window_(window),
      application_(*window.application.lock()),
      key_(to_hex(random_bytes(16))),
      content_(Ref<WebKitUserContentManager>::take(webkit_user_content_manager_new())) {
    connect<&PageView::on_message>(content_, "script-message-with-reply-received::tarnivel", this);
    webkit_user_content_manager_register_script_message_handler_with_reply(content_, "tarnivel", nullptr);
    add_scripts();
    create_view();
    load(window.options.page);
}

PageView::~PageView() {
    forget_view(view_);
    if (restart_) g_source_remove(restart_);
    g_signal_handlers_disconnect_by_data(content_, this);
    for (auto& [id, waiting] : waiting_) webkit_script_message_reply_unref(waiting.reply);
}

void PageView::create_view() {
    const WindowOptions& options = window_.options;
    in_layers_ = needs_layers(options.overlay);
    view_ = Ref<WebKitWebView>::to(application_.pages->create_view(options.web_process, content_, window_));
    connect<&PageView::on_load>(view_, "load-changed", this);
    connect<&PageView::on_load_failed>(view_, "load-failed", this);
    connect<&PageView::on_process_ended>(view_, "web-process-terminated", this);
    connect<&PageView::on_responsiveness>(view_, "notify::is-web-process-responsive", this);
    connect<&PageView::on_policy>(view_, "decide-policy", this);
    connect<&PageView::on_permission>(view_, "permission-request", this);
    set_zoom(window_.facts.lock()->zoom);
    gtk_drag_dest_unset(widget());  // a link that is dropped would take the page's place
    if (!options.transparent) return;
    const GdkRGBA nothing{0, 0, 0, 0};
    webkit_web_view_set_background_color(view_, &nothing);
    lie_on_black();
}

// Where nobody blends transparent windows they lie on black. An overlay that is drawn as one picture has that for its
// own ground, else what was drawn before would stay. The engine forgets it when it finds that the page is a dark one,
// and takes no notice of being told the same again.
void PageView::lie_on_black() {
    if (!window_.options.overlay || !window_.options.transparent || in_layers_) return;
    for (const double blue : {1.0 / 255, 0.0}) {
        const GdkRGBA ground{0, 0, blue, 1};
        webkit_web_view_set_background_color(view_, &ground);
    }
}

void PageView::forget_view(WebKitWebView* view) {
    application_.pages->forget_view(view);
    g_signal_handlers_disconnect_by_data(view, this);
}

// The engine leaves traces of what has gone when it begins to make layers only later. So the page begins anew, in
// another view, as after the end of its process.
bool PageView::follow_compositor() {
    if (in_layers_ || !needs_layers(window_.options.overlay)) return false;
    const auto before = std::move(view_);
    create_view();
    forget_view(before);
    gtk_widget_destroy(GTK_WIDGET(before.get()));
    forget_listeners();
    load(application_.is_own_page(committed_url_) ? committed_url_ : window_.options.page);
    return true;
}

void PageView::add_scripts() {
    std::vector<const char*> own_pages;
    for (const std::string& pattern : application_.pages->own_page_patterns()) own_pages.push_back(pattern.c_str());
    own_pages.push_back(nullptr);
    auto add = [&](const std::string& source) {
        WebKitUserScript* script =
            webkit_user_script_new(source.c_str(), WEBKIT_USER_CONTENT_INJECT_TOP_FRAME,
                                   WEBKIT_USER_SCRIPT_INJECT_AT_DOCUMENT_START, own_pages.data(), nullptr);
        webkit_user_content_manager_add_script(content_, script);
        webkit_user_script_unref(script);
    };
    add(fmt::format("({})({},{});", resource("web_view/page_script.js"), Json(key_).to_text(),
                    Json(window_.options.label).to_text()));
    for (const std::string& script : window_.options.scripts) add(script);
}

void PageView::load(const std::string& page) {
    bool is_whole = page.find(':') < page.find_first_of("/?#");
    webkit_web_view_load_uri(view_, (is_whole ? page : Application::page_url(page)).c_str());
    expected_url_ = webkit_web_view_get_uri(view_);  // as the engine writes it
}

void PageView::show_document(const std::string& html) {
    expected_url_ = "about:blank";
    webkit_web_view_load_html(view_, html.c_str(), nullptr);
}

// A page that can't keep up gets all that has come meanwhile at once, and draws once for it. Else each event of a flood
// would wait in the page's process, for minutes and in hundreds of megabytes.
void PageView::deliver(const std::string& event, const std::string& payload) {
    constexpr int at_once = 16;
    fmt::format_to(std::back_inserter(events_), "{}\n{}\n", event, payload);
    if (*hearing_ < at_once) hand_over_events();
}

// They travel as a value, never as a part of the script.
void PageView::hand_over_events() {
    GVariantDict values;
    g_variant_dict_init(&values, nullptr);
    g_variant_dict_insert(&values, "events", "s", std::exchange(events_, {}).c_str());
    GVariant* arguments = g_variant_ref_sink(g_variant_dict_end(&values));  // the engine reads it and leaves it
    ++*hearing_;
    call_function("window.tarnivel?.receive(events)", arguments, [this, hearing = std::weak_ptr(hearing_)] {
        const auto count = hearing.lock();
        if (!count) return;  // another page is there by now, or none
        --*count;
        if (!events_.empty()) hand_over_events();
    });
    g_variant_unref(arguments);
}

// Tells when the function has ended, in whatever way.
void PageView::call_function(const char* body, GVariant* arguments, std::function<void()> ended) {
    auto done = [](GObject* view, GAsyncResult* result, void* kept) {
        finish<Json>(kept, [&](GError** error) -> Result<Json> {
            Ref<JSCValue>::take(
                webkit_web_view_call_async_javascript_function_finish(WEBKIT_WEB_VIEW(view), result, error));
            return Json();
        });
    };
    webkit_web_view_call_async_javascript_function(
        view_, body, -1, arguments, nullptr, nullptr, nullptr, done,
        keep<Json>([ended = std::move(ended)](const Result<Json>&) { ended(); }));
}

void PageView::evaluate(const std::string& script, Answered<Json> answered) {
    auto done = [](GObject* view, GAsyncResult* result, void* kept) {
        finish<Json>(kept, [&](GError** error) -> Result<Json> {
            auto value =
                Ref<JSCValue>::take(webkit_web_view_evaluate_javascript_finish(WEBKIT_WEB_VIEW(view), result, error));
            if (!value || jsc_value_is_undefined(value)) return Json();
            return parse_json(take_text(jsc_value_to_json(value, 0)));
        });
    };
    webkit_web_view_evaluate_javascript(view_, script.data(), gssize(script.size()), nullptr, nullptr, nullptr, done,
                                        keep(std::move(answered)));
}

void PageView::take_picture(std::optional<PageArea> part, Answered<std::string> answered) {
    struct Asked {
        std::optional<PageArea> part;
        Answered<std::string> answered;
    };
    auto done = [](GObject* object, GAsyncResult* result, void* kept) {
        const std::unique_ptr<Asked> asked(static_cast<Asked*>(kept));
        auto* view = WEBKIT_WEB_VIEW(object);
        finish<std::string>(keep(std::move(asked->answered)), [&](GError** error) -> Result<std::string> {
            const Surface picture(webkit_web_view_get_snapshot_finish(view, result, error), cairo_surface_destroy);
            if (!picture) return fail("no picture");
            if (!asked->part) return png_of(picture.get());
            const double scale = text_scale() * webkit_web_view_get_zoom_level(view) *
                                 cairo_image_surface_get_width(picture.get()) /
                                 gtk_widget_get_allocated_width(GTK_WIDGET(view));
            return png_of(part_of(picture.get(), *asked->part, scale).get());
        });
    };
    webkit_web_view_get_snapshot(view_, WEBKIT_SNAPSHOT_REGION_VISIBLE, WEBKIT_SNAPSHOT_OPTIONS_TRANSPARENT_BACKGROUND,
                                 nullptr, done, new Asked{part, std::move(answered)});
}

gboolean PageView::on_message(JSCValue* message, WebKitScriptMessageReply* reply) {
    std::uint64_t id = ++last_call_;
    waiting_.emplace(
        id, Waiting{webkit_script_message_reply_ref(reply), Ref<JSCContext>::to(jsc_value_get_context(message))});
    std::string text = take_text(jsc_value_to_string(message));
    guarded([&] {
        if (!text.starts_with(key_)) return answer(id, "-\"not the window's own page\"");
        auto call = parse_json(std::string_view(text).substr(key_.size()));
        if (!call || !(*call)[0].is_text()) return answer(id, "-\"not a command\"");
        std::string command(*(*call)[0].as_text());
        invoke(std::move(command), call->size() > 1 ? std::move(call->item(1)) : Json(), id);
    });
    return TRUE;
}

void PageView::invoke(std::string command, Json arguments, std::uint64_t id) {
    Caller caller{.window = window_.options.label,
                  .origin = origin_of(committed_url_),
                  .own_page = application_.is_own_page(committed_url_)};
    const ApplicationOptions& options = application_.options;
    Result<> allowed =
        options.access ? options.access(command, caller) : fail(fmt::format("Command {} not allowed by ACL", command));

    // The window may be gone by the time of the answer; its waiting calls went with it.
    auto send = [window = window_.weak_from_this(), application = window_.application, id](const Result<Json>& result) {
        auto owner = application.lock();
        if (!owner) return;
        std::string text = result ? "+" + result->to_text() : "-" + Json(result.error().text()).to_text();
        owner->ui.request([window, id, text = std::move(text)] {
            auto state = window.lock();
            if (state && state->native) state->native->page().answer(id, text);
        });
    };
    Invocation invocation(std::move(command), std::move(arguments), std::move(caller),
                          WebWindow(window_.shared_from_this()), std::move(send));
    if (!allowed) return invocation.answer(std::unexpected(allowed.error()));
    if (run_window_operation(*application_.application, window_, invocation)) return;
    if (options.commands && options.commands(invocation)) return;
    if (!invocation.answered()) invocation.reject(fmt::format("Command {} not found", invocation.command()));
}

void PageView::answer(std::uint64_t id, const std::string& text) {
    auto entry = waiting_.extract(id);
    if (entry.empty()) return;
    auto value = Ref<JSCValue>::take(jsc_value_new_string(entry.mapped().context, text.c_str()));
    webkit_script_message_reply_return_value(entry.mapped().reply, value);
    webkit_script_message_reply_unref(entry.mapped().reply);
}

void PageView::on_load(WebKitLoadEvent event) {
    const char* uri = webkit_web_view_get_uri(view_);
    std::string url = uri ? uri : "";
    if (event == WEBKIT_LOAD_STARTED) {
        failed_ = false;
        load_ = std::make_shared<bool>();
        WindowEvent started{.kind = WindowEvent::Kind::load_started, .url = url};
        window_.tell(started);
    } else if (event == WEBKIT_LOAD_COMMITTED) {
        committed_url_ = url;
        has_begun_ = true;
        window_.facts.lock()->url = url;
        forget_listeners();
    } else if (event == WEBKIT_LOAD_FINISHED && !failed_) {
        if (const unsigned status = status_of_page(); status >= 400) {
            tell_failure(url, fmt::format("status {}", status));
        } else {
            tell_when_scripts_have_run(url);
        }
    }
}

// 0 for what no handler and no server answered.
unsigned PageView::status_of_page() const {
    WebKitWebResource* page = webkit_web_view_get_main_resource(view_);
    WebKitURIResponse* response = page ? webkit_web_resource_get_response(page) : nullptr;
    return response ? webkit_uri_response_get_status_code(response) : 0;
}

void PageView::tell_failure(const std::string& url, const std::string& reason) {
    WindowEvent failed{.kind = WindowEvent::Kind::load_failed, .url = url, .reason = reason};
    window_.tell(failed);
}

// The engine calls a load finished while the page's modules may still be waiting to run, and whoever hears of it then
// finds a page without its functions. The page's own load event comes after them.
void PageView::tell_when_scripts_have_run(const std::string& url) {
    constexpr const char* script =
        "if (document.readyState !== 'complete') await new Promise((loaded) => addEventListener('load', loaded));";
    call_function(script, nullptr, [this, url, load = std::weak_ptr(load_)] {
        if (load.expired()) return;  // the window shows something else by now, or is gone
        lie_on_black();
        WindowEvent finished{.kind = WindowEvent::Kind::load_finished, .url = url};
        window_.tell(finished);
    });
}

gboolean PageView::on_load_failed(WebKitLoadEvent, char* url, GError* error) {
    failed_ = true;
    bool replaced =
        g_error_matches(error, WEBKIT_NETWORK_ERROR, WEBKIT_NETWORK_ERROR_CANCELLED) ||
        g_error_matches(error, WEBKIT_POLICY_ERROR, WEBKIT_POLICY_ERROR_FRAME_LOAD_INTERRUPTED_BY_POLICY_CHANGE);
    if (!replaced) tell_failure(url, error->message);
    return TRUE;  // no error page of the engine's own
}

void PageView::on_process_ended(WebKitWebProcessTerminationReason reason) {
    static constexpr const char* reasons[] = {"crashed", "exceeded_memory_limit", "terminated"};
    WindowEvent ended{.kind = WindowEvent::Kind::process_ended,
                      .url = committed_url_,
                      .reason = reasons[reason],
                      .reason_code = reason};
    has_begun_ = false;
    forget_listeners();
    window_.tell(ended);
    start_again();
}

void PageView::on_responsiveness(GParamSpec*) {
    if (webkit_web_view_get_is_web_process_responsive(view_)) return;
    WindowEvent silent{.kind = WindowEvent::Kind::process_unresponsive, .url = committed_url_};
    window_.tell(silent);
}

// Without a process the window would show the last picture of its page for good. One that ends right after its start
// would only keep the machine busy.
void PageView::start_again() {
    constexpr int rest_sec = 10, most_failures = 3;
    const gint64 rested_at = restarted_at_ + rest_sec * G_USEC_PER_SEC;
    const bool has_rested = !restarted_at_ || g_get_monotonic_time() >= rested_at;
    failures_ = has_rested ? 1 : failures_ + 1;
    if (failures_ == most_failures) window_.tell(WindowEvent::Kind::page_lost);
    if (has_rested) return load_again();
    auto load_later = [](void* self) -> gboolean {
        static_cast<PageView*>(self)->restart_ = 0;
        static_cast<PageView*>(self)->load_again();
        return G_SOURCE_REMOVE;
    };
    // The engine keeps helpers of each process that never began, so the pauses grow, up to some ten minutes.
    constexpr int most_doublings = 6;
    const int pause_sec = rest_sec << std::clamp(failures_ - most_failures, 0, most_doublings);
    if (!restart_) restart_ = g_timeout_add_seconds(pause_sec, load_later, this);
}

void PageView::load_again() {
    restarted_at_ = g_get_monotonic_time();
    // What stood in for a page is gone with the process.
    application_.is_own_page(committed_url_) ? reload() : load(window_.options.page);
}

void PageView::forget_listeners() {
    window_.facts.lock()->events.clear();
    events_.clear();
    hearing_ = std::make_shared<int>(0);
}

gboolean PageView::on_policy(WebKitPolicyDecision* decision, WebKitPolicyDecisionType type) {
    if (type == WEBKIT_POLICY_DECISION_TYPE_RESPONSE) return FALSE;
    auto* action = webkit_navigation_policy_decision_get_navigation_action(WEBKIT_NAVIGATION_POLICY_DECISION(decision));
    std::string url = webkit_uri_request_get_uri(webkit_navigation_action_get_request(action));
    bool asked_for = url == expected_url_ || (origin_of(url) != "null" && origin_of(url) == origin_of(expected_url_));
    bool stays = asked_for || url.starts_with("about:") || application_.is_own_page(url);
    if (type == WEBKIT_POLICY_DECISION_TYPE_NAVIGATION_ACTION && stays) return FALSE;

    webkit_policy_decision_ignore(decision);
    log::info(target, "page may not go there", {{"window", window_.options.label}, {"url", url}});
    if (application_.options.leave)
        guarded([&] { application_.options.leave(WebWindow(window_.shared_from_this()), url); });
    return TRUE;
}

// Cameras, microphones, places and notifications are the native side's business.
gboolean PageView::on_permission(WebKitPermissionRequest* request) {
    webkit_permission_request_deny(request);
    return TRUE;
}

}
