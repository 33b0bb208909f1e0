#include "platform/ocr/inference.hpp"
#include <dlfcn.h>
#include <algorithm>
#include <functional>
#include <mutex>
#include <numeric>
#include <thread>
#include "platform/ocr/text_reader.hpp"

namespace tarnivel {

namespace {

// The engine comes without a header. Its first interface is a table of C functions whose places never change.
enum class Call : std::size_t {
    create_environment = 3,
    create_session_from_memory = 8,
    run = 9,
    create_options = 10,
    set_threads = 24,
    input_name = 36,
    output_name = 37,
    create_tensor_over_memory = 49,
    tensor_data = 51,
    dimension_count = 61,
    dimensions = 62,
    tensor_shape = 65,
    create_memory_info = 69,
    allocator_free = 76,
    default_allocator = 78,
    release_status = 93,
    release_session = 95,
    release_tensor = 96,
    release_shape = 99,
    release_options = 100,
    set_option = 130,
};

using Object = void*;  // each belongs to the engine

struct EngineEntry {
    void* const* (*functions)(std::uint32_t version);
    const char* (*version)();
};

// Loaded once and kept: such a library can't be unloaded safely while its threads may still end.
class Engine {
public:
    static Result<const Engine*> get() {
        static std::mutex loading;
        static const Engine* loaded = nullptr;
        const std::lock_guard one(loading);
        if (!loaded) loaded = TRY(load())
        .release();
        return loaded;
    }

    template <class... A>
    bool call(Call function, A... arguments) const {
        const Object status = reinterpret_cast<Object (*)(A...)>(entry(function))(arguments...);
        if (status) release(Call::release_status, status);
        return !status;
    }
    void release(Call function, Object object) const {
        if (object) reinterpret_cast<void (*)(Object)>(entry(function))(object);
    }

    Object environment() const { return environment_; }
    Object memory_info() const { return memory_info_; }
    Object allocator() const { return allocator_; }

private:
    static Result<std::unique_ptr<const Engine>> load() {
        const auto unsupported = [](const char* why) {
            return fail(std::string("Unsupported operation: ") + (why ? why : "the engine can't be used"));
        };
        void* const library = ::dlopen(inference_engine_path().c_str(), RTLD_NOW | RTLD_LOCAL);
        void* const base = library ? ::dlsym(library, "OrtGetApiBase") : nullptr;
        if (!base) return unsupported(::dlerror());
        const auto* found = reinterpret_cast<const EngineEntry* (*)()>(base)();
        auto engine = std::make_unique<Engine>();
        engine->functions_ = found->functions(1);
        constexpr int only_errors = 3;
        if (!engine->functions_ ||
            !engine->call(Call::create_environment, only_errors, "tarnivel", &engine->environment_) ||
            !engine->call(Call::create_memory_info, 0, 0, &engine->memory_info_) ||
            !engine->call(Call::default_allocator, &engine->allocator_))
            return unsupported(nullptr);
        return engine;
    }

    void* entry(Call function) const { return functions_[static_cast<std::size_t>(function)]; }

    void* const* functions_ = nullptr;
    Object environment_ = nullptr, memory_info_ = nullptr, allocator_ = nullptr;
};

// Something of the engine's that ends with its block
class Owned {
public:
    Owned(const Engine& engine, Call release) : engine_(engine), release_(release) {}
    Owned(const Owned&) = delete;
    ~Owned() { engine_.release(release_, object_); }
    Object get() const { return object_; }
    Object* place() { return &object_; }

private:
    const Engine& engine_;
    const Call release_;
    Object object_ = nullptr;
};

int thread_count() { return std::clamp(static_cast<int>(std::thread::hardware_concurrency()), 1, 2); }

std::size_t value_count(std::span<const std::int64_t> shape) {
    return static_cast<std::size_t>(std::accumulate(shape.begin(), shape.end(), std::int64_t{1}, std::multiplies()));
}

}

std::string shape_text(std::span<const std::int64_t> shape) { return fmt::format("[{}]", fmt::join(shape, ", ")); }

struct InferenceModel::Session {
    explicit Session(const Engine& used) : engine(used) {}

    std::string name_of(Call which) const {
        char* name = nullptr;
        if (!engine.call(which, session.get(), std::size_t{0}, engine.allocator(), &name)) return {};
        std::string copy = name;
        engine.call(Call::allocator_free, engine.allocator(), static_cast<void*>(name));
        return copy;
    }

    const Engine& engine;
    Owned session{engine, Call::release_session};
    std::string input, output;
};

InferenceModel::InferenceModel(std::unique_ptr<Session> session) : session_(std::move(session)) {}
InferenceModel::InferenceModel(InferenceModel&&) noexcept = default;
InferenceModel::~InferenceModel() = default;

Result<InferenceModel> InferenceModel::from_buffer(std::span<const char> model) {
    if (model.empty()) return fail("Invalid model: Model data is empty");
    const Engine& engine = *TRY(Engine::get());
    Owned options(engine, Call::release_options);
    // Threads that spin while they wait for the next run cost three times what the runs do.
    if (!engine.call(Call::create_options, options.place()) ||
        !engine.call(Call::set_threads, options.get(), thread_count()) ||
        !engine.call(Call::set_option, options.get(), "session.intra_op.allow_spinning", "0"))
        return fail("Session error: Failed to create session");

    auto session = std::make_unique<Session>(engine);
    if (!engine.call(Call::create_session_from_memory, engine.environment(), static_cast<const void*>(model.data()),
                     model.size(), options.get(), session->session.place()))
        return fail("Invalid model: Failed to load model from memory");
    session->input = session->name_of(Call::input_name);
    session->output = session->name_of(Call::output_name);
    if (session->input.empty()) return fail("Tensor error: No input tensor found");
    if (session->output.empty()) return fail("Tensor error: No output tensor found");
    return InferenceModel(std::move(session));
}

Result<Tensor> InferenceModel::run(const Tensor& input) {
    if (input.values.empty()) return fail("Empty data provided");
    const Engine& engine = session_->engine;
    const auto failed = [] { return fail("Internal error: Execution error during inference"); };
    Owned given(engine, Call::release_tensor), result(engine, Call::release_tensor), shape(engine, Call::release_shape);
    constexpr int floats = 1;
    if (value_count(input.shape) != input.values.size() ||
        !engine.call(Call::create_tensor_over_memory, engine.memory_info(),
                     static_cast<void*>(const_cast<float*>(input.values.data())), input.values.size() * sizeof(float),
                     input.shape.data(), input.shape.size(), floats, given.place()))
        return failed();
    const char* const input_name = session_->input.c_str();
    const char* const output_name = session_->output.c_str();
    const Object inputs[] = {given.get()};
    if (!engine.call(Call::run, session_->session.get(), Object{}, &input_name, &inputs[0], std::size_t{1},
                     &output_name, std::size_t{1}, result.place()))
        return failed();

    Tensor output;
    std::size_t dimensions = 0;
    if (!engine.call(Call::tensor_shape, result.get(), shape.place()) ||
        !engine.call(Call::dimension_count, shape.get(), &dimensions))
        return failed();
    output.shape.resize(dimensions);
    float* values = nullptr;
    if (!engine.call(Call::dimensions, shape.get(), output.shape.data(), dimensions) ||
        !engine.call(Call::tensor_data, result.get(), reinterpret_cast<void**>(&values)) || !values)
        return fail("Tensor error: Tensor has no host data");
    output.values.assign(values, values + value_count(output.shape));
    return output;
}

}
