#pragma once
#include <webkit2/webkit2.h>
#include <cstdint>
#include <map>
#include <string>
#include "platform/web_view/application_state.hpp"
#include "platform/web_view/linux/gobject.hpp"

namespace tarnivel {

// What all pages share: the web engine's set-up, its processes and the custom addresses.
class PageContext {
public:
    explicit PageContext(Application::State& application);
    ~PageContext();
    PageContext(const PageContext&) = delete;

    // A view in the named web process, which the first one of that name starts.
    WebKitWebView* create_view(const std::string& process, WebKitUserContentManager* content,
                               const WebWindow::State& window);
    void forget_view(WebKitWebView* view);

    const std::vector<std::string>& own_page_patterns() const { return own_page_patterns_; }

private:
    void give_up_failed_processes();
    void serve(WebKitURISchemeRequest* native_request);
    void answer(std::uint64_t id, SchemeResponse response);

    Application::State& application_;
    Ref<WebKitWebContext> context_;
    std::vector<std::string> own_page_patterns_;
    std::multimap<std::string, WebKitWebView*> views_;  // by process
    std::map<std::uint64_t, Ref<WebKitURISchemeRequest>> waiting_;
    std::uint64_t last_request_ = 0;
};

}
