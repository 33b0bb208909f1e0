#pragma once

namespace tarnivel {
class Application;
class TaskPool;
}
namespace tarnivel::settings {
class Settings;
}

namespace tarnivel::bridge {

class BridgeState;

// What every long-lived part of the program is started with. All of it outlives them.
struct ServiceContext {
    Application& application;
    BridgeState& bridge;
    settings::Settings& settings;
    TaskPool& tasks;
};

}
