#pragma once
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include "base/core/json.hpp"
#include "services/bridge/service_context.hpp"

// What pages tell the native side, in the form in which it tells them: a channel and a list of arguments.
namespace tarnivel::bridge {

class WebviewEvents {
public:
    // Most channels use only the first argument; it is null when the page gave none.
    using Handler = std::function<void(const Json& first, const Json::Items& arguments)>;

    explicit WebviewEvents(const ServiceContext& context);

    // For owners above the bridge. All are added before pages exist; a channel with two handlers is a defect.
    void add(std::string_view channel, Handler handler);

    // Requests for current state are answered by emitting it. Fails with the channel's name when nobody knows it.
    Result<> handle_webview_event(std::string_view channel, const Json::Items& arguments) const;

private:
    std::map<std::string, Handler, std::less<>> handlers_;
};

}
