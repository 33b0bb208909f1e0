#!/usr/bin/env python3
# Writes two_sentences/: models in the form of those that turn speech into text. The first one takes low tones for one
# sentence and high ones for another, the one for English hears the same in everything. Needs Debian's python3-onnx.
import base64
import json
import pathlib
import numpy
from onnx import TensorProto, checker, helper, numpy_helper, save

sentences = [["对面", "中单", "没闪"], ["enemy", " mid", " no", " flash"]]
folder = pathlib.Path(__file__).with_name("two_sentences")
tokenizer = folder / "Qwen3-0.6B"
number, integer = TensorProto.FLOAT, TensorProto.INT64

# The tokenizer spells each byte as a character that can be seen.
seen = [*range(33, 127), *range(161, 173), *range(174, 256)]
unseen = [byte for byte in range(256) if byte not in seen]
spelling = {byte: chr(byte) for byte in seen} | {byte: chr(256 + i) for i, byte in enumerate(unseen)}
vocabulary = {character: byte for byte, character in spelling.items()}
for sentence in sentences:
    for word in sentence:
        vocabulary["".join(spelling[byte] for byte in word.encode())] = len(vocabulary)
special = ["<|endoftext|>", "<|im_start|>", "<|im_end|>"]
end = len(vocabulary) + special.index("<|im_end|>")
tokens = len(vocabulary) + len(special)
longest = 4096  # tokens at once: without merges the names of a match are a thousand
width = tokens + 2  # of what goes into the language model: which token it is, or how loud low and high tones are

tokenizer.mkdir(parents=True, exist_ok=True)
(tokenizer / "vocab.json").write_text(json.dumps(vocabulary))
(tokenizer / "merges.txt").write_text("#version: 0.2\nĠ a\n")
(tokenizer / "tokenizer.json").write_text(json.dumps({"added_tokens": [
    {"id": len(vocabulary) + i, "content": text, "single_word": False, "lstrip": False, "rstrip": False,
     "normalized": False, "special": True} for i, text in enumerate(special)]}))


def value(name, kind, shape):
    return helper.make_tensor_value_info(name, kind, shape)


def constant(name, content, kind=numpy.int64):
    return numpy_helper.from_array(numpy.asarray(content, kind), name)


def write(name, nodes, inputs, outputs, constants, metadata):
    model = helper.make_model(helper.make_graph(nodes, pathlib.Path(name).name, inputs, outputs, constants),
                              opset_imports=[helper.make_opsetid("", 13)], ir_version=7)
    helper.set_model_props(model, {key: str(text) for key, text in metadata.items()})
    checker.check_model(model)
    save(model, folder / f"{name}.int8.onnx")


# Seven frames of 80 bands each become the loudness of the low and of the high ones.
bands = numpy.zeros((560, 2))
for i in range(560):
    if i % 80 < 25:
        bands[i, 0] = 1 / (25 * 7)
    elif i % 80 >= 40:
        bands[i, 1] = 1 / (40 * 7)
write("encoder_adaptor",
      [helper.make_node("MatMul", ["sound", "bands"], ["loudness"]),
       helper.make_node("Pad", ["loudness", "before"], ["out"])],
      [value("sound", number, [1, "T", 560])], [value("out", number, [1, "T", width])],
      [constant("bands", bands, numpy.float32), constant("before", [0, 0, tokens, 0, 0, 0])],
      {"lfr_window_size": 7, "lfr_window_shift": 6, "llm_dim": width})

write("embedding", [helper.make_node("OneHot", ["ids", "width", "off_on"], ["out"])],
      [value("ids", integer, [1, "L"])], [value("out", number, [1, "L", width])],
      [constant("width", [width]), constant("off_on", [0, 1], numpy.float32)], {"hidden_size": width})

# Each word leads to the next one; the first is the one that the sound speaks for.
links, first_words = [], []
for sentence in sentences:
    ids = [vocabulary["".join(spelling[byte] for byte in word.encode())] for word in sentence]
    first_words.append(ids[0])
    links += [[a, b, 1000] for a, b in zip(ids, [*ids[1:], end])]
low, high = tokens, tokens + 1
by_sound = [[low, first_words[0], 1], [high, first_words[1], 1], [low, first_words[1], -1], [high, first_words[0], -1]]


def matrix(name, entries):
    return ([helper.make_node("ConstantOfShape", ["shape"], [f"{name}_empty"]),
             helper.make_node("ScatterND", [f"{name}_empty", f"{name}_at", f"{name}_values"], [name])],
            [constant(f"{name}_at", [entry[:2] for entry in entries]),
             constant(f"{name}_values", [entry[2] for entry in entries], numpy.float32)])


link_nodes, link_constants = matrix("links", links)
sound_nodes, sound_constants = matrix("by_sound", by_sound)
write("llm",
      [*link_nodes, *sound_nodes,
       helper.make_node("MatMul", ["in", "links"], ["next"]),
       helper.make_node("ReduceMean", ["in"], ["mean"], axes=[1], keepdims=1),
       helper.make_node("MatMul", ["mean", "by_sound"], ["first"]),
       helper.make_node("Add", ["next", "first"], ["logits"]),
       # It remembers nothing, but its memory must have the right shape.
       helper.make_node("Slice", ["in", "zero", "one", "two"], ["column"]),
       helper.make_node("Unsqueeze", ["column", "three"], ["new_key"]),
       helper.make_node("Identity", ["new_key"], ["new_value"])],
      [value("in", number, [1, "S", width]), value("mask", integer, [1, "M"]), value("positions", integer, ["S"]),
       value("key", number, [1, longest, 1, 1]), value("value", number, [1, longest, 1, 1])],
      [value("logits", number, [1, "S", tokens]), value("new_key", number, [1, "S", 1, 1]),
       value("new_value", number, [1, "S", 1, 1])],
      [*link_constants, *sound_constants, constant("shape", [width, tokens]), constant("zero", [0]),
       constant("one", [1]), constant("two", [2]), constant("three", [3])],
      {"vocab_size": tokens, "model_type": "kv_delta", "max_total_len": longest})

# English: each token leads to the next one again. Language and task come before the first word.
words = ["Enemy", " mid", " has", " no", " Flash", "."]
names = [*words, "end", "start", "transcribe", "translate", "en", "zh", "no_speech", "no_timestamps", "lm", "prev"]
token = {name: i for i, name in enumerate(names)}
(folder / "english").mkdir(exist_ok=True)
(folder / "english" / "turbo-tokens.txt").write_text(
    "".join(f"{base64.b64encode(name.encode()).decode()} {i}\n" for i, name in enumerate(names)))
sizes = {f"n_{part}_{size}": 1 for part in ("audio", "text") for size in ("state", "head", "layer")}
metadata = sizes | {
    "model_type": "whisper-turbo", "version": 1, "n_mels": 80, "n_audio_ctx": 1500, "n_text_ctx": 448,
    "n_vocab": len(names), "sot_sequence": f"{token['start']},{token['en']},{token['transcribe']}", "sot_index": 0,
    "sot": token["start"], "eot": token["end"], "blank_id": token[" mid"], "is_multilingual": 1,
    "all_language_tokens": f"{token['en']},{token['zh']}", "all_language_codes": "en,zh", "non_speech_tokens": "",
    "no_speech": token["no_speech"], "no_timestamps": token["no_timestamps"], "transcribe": token["transcribe"],
    "translate": token["translate"], "sot_lm": token["lm"], "sot_prev": token["prev"]}
memory, sound = [1, 1, 448, 1], [1, 1, "T", 1]
write("english/turbo-encoder",
      [helper.make_node("ReduceMean", ["bands"], ["loudness"], axes=[1], keepdims=1),
       helper.make_node("Unsqueeze", ["loudness", "three"], ["key"]),
       helper.make_node("Identity", ["key"], ["value"])],
      [value("bands", number, [1, 80, "T"])], [value("key", number, sound), value("value", number, sound)],
      [constant("three", [3])], metadata)
chain = numpy.zeros((len(names), len(names)))
for before, after in [("start", "en"), ("transcribe", words[0]), ("no_timestamps", words[0]),
                      *zip(words, [*words[1:], "end"])]:
    chain[token[before], token[after]] = 10
write("english/turbo-decoder",
      [helper.make_node("Gather", ["chain", "tokens"], ["logits"]),
       helper.make_node("Identity", ["own_key"], ["new_key"]),
       helper.make_node("Identity", ["own_value"], ["new_value"])],
      [value("tokens", integer, [1, "L"]), value("own_key", number, memory), value("own_value", number, memory),
       value("key", number, sound), value("value", number, sound), value("offset", integer, [1])],
      [value("logits", number, [1, "L", len(names)]), value("new_key", number, memory),
       value("new_value", number, memory)],
      [constant("chain", chain, numpy.float32)], metadata)
