#pragma once
#include "services/bridge/service_context.hpp"
#include "services/settings/recording_defaults.hpp"

namespace tarnivel::recording {

// Something about recordings that the user should know; the main window is told when it is news.
void raise_notice(const bridge::ServiceContext& context, settings::RecordingNotice notice);

}
