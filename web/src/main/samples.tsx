import type { Samples } from "../../gallery/sample";

const ready = { status: "ready", currentSummoner: { gameName: "Lindenwald", tagLine: "2207" } };

export default {
    "client closed": { address: "/" },
    "client open": { address: "/", answers: { runtime_get_lcu_diagnostic: ready } },
    "client signed out": { address: "/", answers: { runtime_get_lcu_diagnostic: { status: "account_not_ready" } } },
    "several clients": { address: "/", answers: { runtime_get_lcu_diagnostic: { status: "ambiguous_client" } } },
    "the chosen client was closed": { address: "/", answers: { runtime_get_lcu_diagnostic: { status: "selection_required" } } },
    closing: { address: "/", events: { "tarn:main-close-requested": { requestId: 1, trayAvailable: true } }, answers: { window_close_prompt_ack: { accepted: true } } },
} satisfies Samples;
