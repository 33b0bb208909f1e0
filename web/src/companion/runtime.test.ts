import { expect, test, vi } from "vitest";
import type { Runtime } from "./runtime";

vi.stubGlobal("window", {});
const { postureOf } = await import("./runtime");
const { steadyNow } = await import("../shared/clock");

const atStart = { muted: true, muteControlObserved: false, listening: false, capturePhase: "idle", preflightStatus: "unknown" } as const;
const known = (audio: Partial<Runtime["audioIngress"]>, phase: Runtime["session"]["phase"] = "idle") =>
    ({ session: { phase }, audioIngress: { ...atStart, ...audio } }) as Runtime;

test.each([
    ["rest", known({})],
    ["quiet", known({ muteControlObserved: true })],
    ["rest", known({ muted: false, muteControlObserved: true, preflightStatus: "ready" })],
    ["listening", known({ muted: false, listening: true })],
    ["listening", known({ capturePhase: "recording", preflightStatus: "no_input_device" })],
    ["thinking", known({ capturePhase: "transcribing" })],
    ["thinking", known({}, "queueing")],
    ["deaf", known({ capturePhase: "failed", preflightStatus: "capture_initialization_failed", preflightCheckedAtMs: steadyNow() })],
    ["rest", known({ preflightStatus: "no_input_device", preflightCheckedAtMs: steadyNow() - 60_000 })],
    ["answering", known({ listening: true }, "replying")],
    ["asleep", known({ listening: true }, "suspended")],
])("%s", (posture, now) => expect(postureOf(now)).toBe(posture));
