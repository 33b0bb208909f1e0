import { clickOn, refused, type Samples } from "../../../gallery/sample";

type Asked = { payload: { op: string } };
const connected = { status: "ready", currentSummoner: { gameName: "Lindenwald", tagLine: "2207" } };
const inMatch = (answers: object) => ({
    address: "/",
    answers: { runtime_get_lcu_diagnostic: connected, overlay_get_runtime_snapshot: { rawPhase: "InProgress" }, ...answers },
});

export default {
    "a coach that speaks": inMatch({}),
    "a coach that is switched off": inMatch({ settings_get_visuals: { coachVoiceEnabled: false, volume: 0 } }),
    "a coach that sees the match": inMatch({
        ostrel_get_health: () => ({ status: "running", visual_ready: true, observedAtMs: Date.now(), freshForMs: 60_000 }),
    }),
    "a coach whose sight doesn't work": { address: "/settings/coach", answers: { ostrel_get_health: { status: "failed" } } },
    "a coach whose sight isn't installed": { address: "/settings/coach", answers: { ostrel_get_health: { status: "missing_exe" } } },
    "a coach that can't be heard": inMatch({ settings_get_visuals: { coachVoiceEnabled: true, volume: 0 } }),
    "a coach without a voice": inMatch({ speech: 503 }),
    "a voice that can't be heard now": {
        address: "/settings/coach",
        answers: {
            coach_voice_control: ({ payload }: Asked) =>
                ({ voice_profile: { voiceId: "partner", revision: 3 }, voice_sample: refused("audio_busy") })[payload.op] ?? [],
        },
        after: clickOn(".long-choice .quiet"),
    },
} satisfies Samples;
