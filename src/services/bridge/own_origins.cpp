/*
 * Accepts two origins by comparing the whole text; the page address is compared without its last
 * character.
 */
#include "services/bridge/own_origins.hpp"
#include "platform/web_view/application.hpp"

namespace tarnivel::bridge {

bool is_own_origin(std::string_view origin) {
    const std::string own_page = Application::page_url("");
    return origin == "tarn-overlay://localhost" || origin == own_page.substr(0, own_page.size() - 1);
}

}
