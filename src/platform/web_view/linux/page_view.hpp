#pragma once
#include <webkit2/webkit2.h>
#include <cstdint>
#include <map>
#include "platform/web_view/application_state.hpp"
#include "platform/web_view/linux/gobject.hpp"

namespace tarnivel {

// The page of one window: what it loads, what it calls and what it hears. On the user-interface thread alone.
class PageView {
public:
    explicit PageView(WebWindow::State& window);
    ~PageView();
    PageView(const PageView&) = delete;

    GtkWidget* widget() const { return GTK_WIDGET(view_.get()); }

    void load(const std::string& page);
    void show_document(const std::string& html);
    void reload() { webkit_web_view_reload(view_); }
    bool has_begun() const { return has_begun_; }
    void renew_process() { webkit_web_view_terminate_web_process(view_); }
    void set_zoom(double factor) { webkit_web_view_set_zoom_level(view_, factor * window_.enlargement()); }
    bool follow_compositor();  // one that has come; true when the page has another widget now
    void deliver(const std::string& event, const std::string& payload);
    void evaluate(const std::string& script, std::function<void(Result<Json>)> answered);
    void take_picture(std::optional<PageArea> part, std::function<void(Result<std::string>)> answered);

private:
    void create_view();
    void lie_on_black();
    void forget_view(WebKitWebView* view);
    void add_scripts();
    void hand_over_events();
    void forget_listeners();
    void call_function(const char* body, GVariant* arguments, std::function<void()> ended);

    gboolean on_message(JSCValue* message, WebKitScriptMessageReply* reply);
    void invoke(std::string command, Json arguments, std::uint64_t id);
    void answer(std::uint64_t id, const std::string& text);

    void on_load(WebKitLoadEvent event);
    void tell_when_scripts_have_run(const std::string& url);
    unsigned status_of_page() const;
    void tell_failure(const std::string& url, const std::string& reason);
    gboolean on_load_failed(WebKitLoadEvent event, char* url, GError* error);
    void on_process_ended(WebKitWebProcessTerminationReason reason);
    void on_responsiveness(GParamSpec* property);
    void start_again();
    void load_again();
    gboolean on_policy(WebKitPolicyDecision* decision, WebKitPolicyDecisionType type);
    gboolean on_permission(WebKitPermissionRequest* request);

    WebWindow::State& window_;
    Application::State& application_;
    const std::string key_;  // proves that a message comes from the window's own script, not from a frame inside it
    Ref<WebKitUserContentManager> content_;
    Ref<WebKitWebView> view_;
    bool in_layers_ = false;
    std::string expected_url_;   // what this program itself asked to load
    std::string committed_url_;  // what the page really is; the address that the view reports runs ahead of it
    bool failed_ = false;
    std::shared_ptr<bool> load_;  // one for each load, so that late news of an earlier one is recognised

    bool has_begun_ = false;   // its process has shown something
    gint64 restarted_at_ = 0;  // when it was last loaded again because its process had ended
    int failures_ = 0;         // processes that have ended soon after that, one after the other
    guint restart_ = 0;        // the timer of a page that has to wait for that

    std::string events_;  // that the page is still to hear, each as two lines: its name and its payload
    std::shared_ptr<int> hearing_ = std::make_shared<int>(0);  // how many times the page has been given some

    struct Waiting {
        WebKitScriptMessageReply* reply;
        Ref<JSCContext> context;
    };
    std::map<std::uint64_t, Waiting> waiting_;
    std::uint64_t last_call_ = 0;
};

}
