import { Button } from "../shared/parts";
import { open } from "../shared/router";
import { session } from "../shared/session";
import { source, useSource } from "../shared/source";
import { useTexts } from "../shared/texts";
import { connectionState, type Diagnostic, signedOut } from "./connection_state";
import * as texts from "./texts";

export const client = source<Diagnostic>({
    ask: "runtime_get_lcu_diagnostic",
    event: "tarn:lcu-diagnostic",
    brings: "value",
    everyones: true,
});

const useConnection = () => {
    const t = useTexts(texts);
    const { value, failure } = useSource(client);
    return value === undefined && !failure ? null : connectionState(value ?? null, t);
};

/** Who plays in the League client: empty while it isn't ready, undefined as long as that isn't known. */
export const usePlayer = () =>
    useSource(client, ({ status, currentSummoner }) => (status === "ready" ? JSON.stringify(currentSummoner ?? "") : "")).value;

/** In the window's bar: is the client there, and who plays? */
export const ClientState = () => {
    const state = useConnection();
    return <span class={`client ${state?.mood ?? ""}`}>{state?.short}</span>;
};

/** The product's mark, with the player where the lanes meet. It fills Home until there is something else to see. */
export const Connection = () => {
    const t = useTexts(texts);
    const connection = useConnection();
    const { value: user, failure } = useSource(session);
    const state = user === null ? signedOut(t) : user || failure ? connection : null;
    return (
        <section class={`connection ${state?.mood ?? ""}`}>
            <svg class="lanes" viewBox="0 0 432 248" preserveAspectRatio="xMidYMin slice" fill="none" aria-hidden="true">
                <path d="M-24 74C130 74 216 120 216 214V320M456 74C302 74 216 120 216 214" />
                <circle class="halo" cx="216" cy="48" r="30" />
                <circle class="player-light" cx="216" cy="48" r="13" />
            </svg>
            <div aria-live="polite">
                {state && (
                    <>
                        <h1>{state.title}</h1>
                        <p>{state.note}</p>
                        {state.action && (
                            <Button main do={() => open(state.action!.address)}>
                                {state.action.text}
                            </Button>
                        )}
                    </>
                )}
            </div>
        </section>
    );
};
