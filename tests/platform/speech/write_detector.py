#!/usr/bin/env python3
# Writes loud_is_speech.onnx: a model with the inputs and outputs of the one that tells speech from noise, which takes
# for speech whatever is loud. Needs Debian's python3-onnx.
import pathlib
from onnx import TensorProto, checker, helper, save

number = TensorProto.FLOAT
nodes = [
    helper.make_node("Abs", ["input"], ["loudness"]),
    helper.make_node("ReduceMean", ["loudness"], ["mean"], axes=[1], keepdims=1),
    helper.make_node("Greater", ["mean", "threshold"], ["is_loud"]),
    helper.make_node("Cast", ["is_loud"], ["output"], to=number),
    helper.make_node("Identity", ["state"], ["stateN"]),
]
graph = helper.make_graph(
    nodes, "loud_is_speech",
    [helper.make_tensor_value_info("input", number, [None, None]),
     helper.make_tensor_value_info("state", number, [2, None, 128]),
     helper.make_tensor_value_info("sr", TensorProto.INT64, [])],
    [helper.make_tensor_value_info("output", number, [None, 1]),
     helper.make_tensor_value_info("stateN", number, [2, None, 128])],
    [helper.make_tensor("threshold", number, [1], [0.01])])
model = helper.make_model(graph, opset_imports=[helper.make_opsetid("", 13)], ir_version=8)
checker.check_model(model)
save(model, pathlib.Path(__file__).with_name("loud_is_speech.onnx"))
