#pragma once
#include <cstdint>
#include <filesystem>
#include <memory>
#include <span>
#include <string>
#include <vector>
#include "base/core/result.hpp"

// Runs trained networks on the processor.
namespace tarnivel {

struct Tensor {
    std::vector<std::int64_t> shape;
    std::vector<float> values;
};
std::string shape_text(std::span<const std::int64_t> shape);  // "[1, 40, 6625]"

// One network with one input and one output. Used by one thread at a time; a run takes up to two cores.
class InferenceModel {
public:
    static Result<InferenceModel> from_buffer(std::span<const char> model);  // which it doesn't keep
    InferenceModel(InferenceModel&&) noexcept;
    ~InferenceModel();

    Result<Tensor> run(const Tensor& input);

private:
    struct Session;
    explicit InferenceModel(std::unique_ptr<Session> session);
    std::unique_ptr<Session> session_;
};

}
